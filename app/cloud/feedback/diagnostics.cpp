/*
 * Writes settings, retouching state, build and system as plain text, one "name: value" line for
 * each topic.
 */
#include "cloud/feedback/diagnostics.h"

#include "core/build_info.h"

QString diagnosticsOf(const Settings &settings, const RetouchState &retouching, const QString &machineId) {
    const auto word = [](bool isOn) { return isOn ? "on" : "off"; };
    // The two literals are filled separately, so the placeholders of the second begin at %1 again.
    return QStringLiteral("beauty.preview: %1\nbeauty.capture: %2\n")
               .arg(retouching.latestLive, retouching.latestPhoto) +
           QStringLiteral("retouching: %1\nsounds: %2\nvoice: %3, %4\nversion: %5 (%6)\nsystem: %7, %8\nmachine: %9")
               .arg(retouching.isReady ? "ready" : "not available", word(settings.soundEnabled),
                    word(settings.voiceEnabled), settings.voicePack, build::version(), build::number(),
                    QSysInfo::prettyProductName(), QSysInfo::kernelVersion(), machineId);
}
