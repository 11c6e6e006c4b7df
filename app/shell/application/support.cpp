#include "shell/application/support.h"

#include "cloud/feedback_model.h"
#include "core/build_info.h"
#include "core/log_report.h"

// What the log doesn't say by itself.
static QCoro::Task<QString> gatherLogs(Core *core, AccountRoom *account, BeautyRoom *beauty) {
    const bool retouches = co_await beauty->service.isReady();
    const Settings &settings = core->config.settings();
    const auto word = [](bool isOn) { return isOn ? "on" : "off"; };
    const QString diagnostics =
        QStringLiteral("beauty.preview: %1\nbeauty.capture: %2\n")
            .arg(beauty->live.latest(), beauty->service.latest()) +
        QStringLiteral("retouching: %1\nsounds: %2\nvoice: %3, %4\nversion: %5 (%6)\nsystem: %7, %8\nmachine: %9")
            .arg(retouches ? "ready" : "not available", word(settings.soundEnabled), word(settings.voiceEnabled),
                 settings.voicePack, build::version(), build::number(), QSysInfo::prettyProductName(),
                 QSysInfo::kernelVersion(), account->api.machineId());
    auto building = buildLogReport(core->log, diagnostics);
    co_return co_await building;
}

SupportRoom::SupportRoom(Core &core, AccountRoom &account, BeautyRoom &beauty) {
    core.routes.setPage("/support", "Cloud/FeedbackPage", [&](PageHandle &) {
        return std::make_unique<FeedbackModel>(account.account, account.api, core.locale, core.navigator,
                                               [&] { return gatherLogs(&core, &account, &beauty); });
    });
}
