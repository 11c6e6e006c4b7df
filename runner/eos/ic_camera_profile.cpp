/*
 * Decides how to treat a camera from its name, its product id and the live-view outputs that it
 * offers. Two models have entries of their own; for the others isMirrorless picks between two ids,
 * and the timing stays at the defaults of the struct.
 */
#include "runner/eos/ic_camera_profile.h"

#include "platform/ptp_usb/ptp_device_info.h"

#include <QRegularExpression>
#include <algorithm>

ICCameraCompatibilityProfile ICCameraCompatibilityProfile::resolve(const QString &name, std::optional<int> productId) {
    static const QRegularExpression blanks("^[ \\t]+|[ \\t]+$");
    // Every match is removed, so blanks go at both ends; a double blank inside the name still
    // prevents a match below.
    const QString key = name.toUpper().remove(blanks);
    if (key == "CANON EOS 200D II" || key == "EOS 200D II")
        return {.id = "canon-200dii-icc", .version = 2, .evidence = "field-log-20261110", .firstFrameBudget = 15};
    if (key == "CANON EOS R100" || key == "EOS R100") return {.id = "canon-r100-icc", .evidence = "field-log-20261103"};
    const bool mirrorless = ICCameraPreviewPolicy::isMirrorless(name, productId);
    return {.id = mirrorless ? "canon-mirrorless-icc-baseline" : "canon-icc-conservative",
            .evidence = "existing-policy-not-model-validated"};
}

QString ICCameraCompatibilityProfile::diagnostic() const {
    return QString("%1@%2 backend=icc_ptp os=linux evidence=%3 firmware=unverified").arg(id).arg(version).arg(evidence);
}

bool ICCameraPreviewPolicy::isMirrorless(const QString &name, std::optional<int> productId) {
    // Matches "EOS R50", "EOS M" and "EOS R6 MARK II", where a blank follows the model, but not
    // "EOS 200D".
    static const QRegularExpression model("EOS (R([0-9]+|P|A)?|M[0-9]*)(\\s|$)");
    static const QSet<int> products{0x3250, 0x3252, 0x325C, 0x32EF, 0x32F1, 0x3312, 0x3314,
                                    0x3315, 0x3316, 0x3333, 0x3334, 0x3346, 0x3348};
    const QString upper = name.toUpper();
    // A name with EOS in it settles the matter, even against the product id, which counts only for
    // other names.
    if (upper.contains("EOS")) return upper.contains(model);
    return productId && products.contains(*productId);
}

bool ICCameraPreviewPolicy::shouldUseCanonEosProtocol(const QString &name) {
    return name.contains("CANON", Qt::CaseInsensitive) && name.contains("EOS", Qt::CaseInsensitive);
}

std::optional<quint32> ICCameraPreviewPolicy::pcOutput(const QList<quint32> &options) {
    const auto firstWith = [&](quint32 bits) -> std::optional<quint32> {
        const auto found = std::ranges::find_if(options, [bits](quint32 value) { return (value & bits) == bits; });
        return found == options.end() ? std::nullopt : std::optional(*found);
    };
    // Options 1, 2 and 7 give 7, the first with both low bits; 1 and 2 give 2; 1 and 6 give 6. An
    // empty list still gives 2, while 1 alone gives nothing.
    if (options.contains(3)) return 3;
    if (const auto both = firstWith(3)) return both;
    if (options.isEmpty() || options.contains(2)) return 2;
    return firstWith(2);
}

std::optional<QSet<quint16>> ICCameraDeviceInfo::operations(const QByteArray &deviceInfo) {
    const auto *bytes = reinterpret_cast<const uint8_t *>(deviceInfo.constData());
    const auto codes = PtpDeviceInfo::parse({bytes, size_t(deviceInfo.size())}).operations;
    if (!codes) return {};
    return QSet<quint16>(codes->begin(), codes->end());
}
