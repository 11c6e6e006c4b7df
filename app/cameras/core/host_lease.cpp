#include "cameras/core/host_lease.h"

#include <QDebug>

using namespace camera;

HostKind camera::hostKindOf(const QString &driver) {
    const QString name = driver.toLower();
    if (name.startsWith("canon_daemon")) return HostKind::canonDaemon;
    if (name == "canon") return HostKind::edsdkWorker;
    if (name.startsWith("native_ptp")) return HostKind::nativePtp;
    if (name.startsWith("gphoto2")) return HostKind::gphoto2;
    if (name.startsWith("uvc") || name.startsWith("webcam")) return HostKind::uvc;
    return HostKind::systemApi;
}

HostLeaseConflict::HostLeaseConflict(const HostLeaseGrant &held, const QString &requester, HostKind requesterKind)
    : Problem("相机正在被另一个连接使用，请先断开", "LEASE_CONFLICT",
              QString("[HostLease] 冲突: deviceKey=%1 已被 %2(%3) 持有，%4(%5) 无法获取")
                  .arg(held.deviceKey, held.owner, nameOf(held.kind), requester, nameOf(requesterKind))) {}

HostLeaseGrant HostLease::acquire(const QString &deviceKey, const QString &owner, HostKind kind, bool pinned) {
    const QDateTime now = clock_();
    HostLeaseGrant grant{deviceKey, owner, kind, now, now.addSecs(30), pinned};
    const auto held = grants_.find(deviceKey);
    QString evicted;
    if (held != grants_.end() && !held->expiredAt(now)) {
        if (held->owner != owner) throw HostLeaseConflict(*held, owner, kind);
        grant.acquiredAt = held->acquiredAt;
        grant.pinned = pinned || held->pinned;
        *held = grant;
        qInfo().noquote() << "[HostLease] acquire(幂等续租)" << deviceKey << "owner=" + owner << "kind=" + nameOf(kind);
        return grant;
    }
    if (held != grants_.end()) evicted = "（驱逐过期租约: " + held->owner + "）";
    grants_[deviceKey] = grant;
    qInfo().noquote() << "[HostLease] acquire" << deviceKey << "owner=" + owner << "kind=" + nameOf(kind)
                      << "ttl=30s" + evicted;
    return grant;
}

bool HostLease::release(const QString &deviceKey, const QString &owner) {
    const auto held = grants_.find(deviceKey);
    if (held == grants_.end() || held->owner != owner) return false;
    grants_.erase(held);
    qInfo().noquote() << "[HostLease] release" << deviceKey << "owner=" + owner;
    return true;
}

void HostLease::checkHeld(const QString &deviceKey, const QString &owner) const {
    const auto held = grants_.find(deviceKey);
    if (held == grants_.end() || held->expiredAt(clock_()) || held->owner == owner) return;
    throw HostLeaseConflict(*held, owner, held->kind);
}
