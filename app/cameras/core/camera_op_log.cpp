#include "cameras/core/camera_op_log.h"

#include "base/async.h"
#include "cameras/core/host_lease.h"

#include <QDebug>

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
    switch (hostKindOf(driver)) {
    case HostKind::canonDaemon:
        return "canondaemon";
    case HostKind::edsdkWorker:
        return "edsdk";
    case HostKind::nativePtp:
        return "nativeptp";
    case HostKind::gphoto2:
        return "gphoto2";
    case HostKind::uvc:
        return "uvc";
    case HostKind::systemApi:
        break;
    }
    return driver;
}

QString shortCode(const std::exception_ptr &error) {
    return visit(error, [](const std::exception &failure) -> QString {
        if (dynamic_cast<const async::TimedOut *>(&failure)) return "TIMEOUT";
        const auto *known = dynamic_cast<const Problem *>(&failure);
        return known && !known->code().isEmpty() ? known->code() : "StateError";
    });
}

QString shortMessage(const std::exception_ptr &error) {
    const QString text =
        visit(error, [](const std::exception &failure) { return QString::fromUtf8(failure.what()).simplified(); });
    return text.size() > 120 ? text.left(117) + "..." : text;
}

CameraError classify(const std::exception_ptr &error, const QString &stage) {
    return visit(error, [&](const std::exception &failure) -> CameraError {
        if (const auto *known = dynamic_cast<const CameraError *>(&failure)) return *known;
        const Problem problem = Problem::of(failure);
        const QString rest = problem.logged().mid(problem.text().size()); // " (reason)"
        const QString reason = rest.isEmpty() ? rest : rest.mid(2).chopped(1);
        const auto as = [&](const QString &code, ErrorKind category, bool recoverable) {
            return CameraError(code, category, stage, recoverable, problem.text(), reason);
        };
        const QString code = shortCode(error);
        if (dynamic_cast<const HostLeaseConflict *>(&failure)) return as(code, ErrorKind::protocol, false);
        if (dynamic_cast<const async::TimedOut *>(&failure)) return as(code, ErrorKind::timeout, true);
        if (code == deviceBusy) return as(code, ErrorKind::busy, true);
        return as("NATIVE_" + code, ErrorKind::unknown, false);
    });
}
