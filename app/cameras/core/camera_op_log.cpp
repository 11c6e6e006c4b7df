#include "cameras/core/camera_op_log.h"

#include "base/async.h"
#include "cameras/core/host_lease.h"

#include <QDebug>
#include <QRegularExpression>

using namespace camera;

namespace {

QString orDash(const QString &text) { return text.isEmpty() ? "-" : text; }

template <class Visit>
auto visit(const std::exception_ptr &error, Visit visit) {
    try {
        std::rethrow_exception(error);
    } catch (const std::exception &failure) {
        return visit(failure);
    } catch (...) {
        return visit(std::runtime_error("未知错误"));
    }
}

} // namespace

QString OpLogContext::text() const {
    return QString("req=%1 dev=%2 conn=%3 e=%4 drv=%5 cmd=%6")
        .arg(orDash(requestId), orDash(deviceKey), orDash(connectionId), epoch ? QString::number(*epoch) : "-", driver,
             command);
}

void writeOpLine(const OpLogContext &context, std::optional<CommandKind> kind, const QString &result,
                 const QString &duration, const QString &extra) {
    qInfo().noquote() << "[CAM] " + context.text() + " stage=" + (kind ? nameOf(*kind) : "-") +
                             " dur=" + orDash(duration) + " rc=" + result + (extra.isEmpty() ? "" : " " + extra);
}

OpTimer::OpTimer(OpLogContext context, std::optional<CommandKind> kind) : context_(std::move(context)), kind_(kind) {
    elapsed_.start();
    writeOpLine(context_, kind_, "start");
}

void OpTimer::ok(const QString &extra) const {
    writeOpLine(context_, kind_, "ok", QString::number(elapsed_.elapsed()), extra);
}

void OpTimer::failed(const std::exception_ptr &error) const {
    writeOpLine(context_, kind_, "err:" + shortCode(error), QString::number(elapsed_.elapsed()),
                "msg=" + shortMessage(error));
}

QString driverToken(const QString &driver) {
    const QString name = driver.toLower();
    if (name.startsWith("canon_daemon")) return "canondaemon";
    if (name.startsWith("canon")) return "edsdk";
    if (name.startsWith("native_ptp")) return "nativeptp";
    if (name.startsWith("gphoto2")) return "gphoto2";
    if (name.startsWith("uvc") || name.startsWith("webcam")) return "uvc";
    return name == "avf" ? name : driver;
}

QString textOf(const std::exception_ptr &error) {
    return visit(error, [](const std::exception &failure) { return QString::fromUtf8(failure.what()); });
}

QString shortCode(const std::exception_ptr &error) {
    return visit(error, [](const std::exception &failure) -> QString {
        if (const auto *known = dynamic_cast<const CameraError *>(&failure)) return known->code;
        if (dynamic_cast<const async::TimedOut *>(&failure)) return "TIMEOUT";
        static const QRegularExpression hexadecimal("0[xX][0-9A-Fa-f]{2,8}"), number("rc=(-?\\d+)");
        const QString text = QString::fromUtf8(failure.what());
        if (const auto match = hexadecimal.match(text); match.hasMatch()) return match.captured();
        if (const auto match = number.match(text); match.hasMatch()) return "rc" + match.captured(1);
        return "StateError";
    });
}

QString shortMessage(const std::exception_ptr &error) {
    const QString text = textOf(error).simplified();
    return text.size() > 120 ? text.left(117) + "..." : text;
}

bool isBusyText(const QString &text) {
    return text.contains("0x128") || text.contains("0x00000081") || text.contains("BUSY", Qt::CaseInsensitive) ||
           text.contains("claim interface failed");
}

CameraError classify(const std::exception_ptr &error, const QString &stage, const QString &deviceKey) {
    return visit(error, [&](const std::exception &failure) -> CameraError {
        if (const auto *known = dynamic_cast<const CameraError *>(&failure)) return *known;
        const QString text = QString::fromUtf8(failure.what());
        if (dynamic_cast<const HostLeaseConflict *>(&failure))
            return {"LEASE_CONFLICT", ErrorKind::protocol, stage, false, text};
        if (dynamic_cast<const async::TimedOut *>(&failure))
            return {"TIMEOUT", ErrorKind::timeout, stage, true, "命令超时: " + deviceKey};
        if (isBusyText(text)) return {"DEVICE_BUSY", ErrorKind::busy, stage, true, "设备忙: " + text};
        return {"NATIVE_" + shortCode(error), ErrorKind::unknown, stage, false, text};
    });
}
