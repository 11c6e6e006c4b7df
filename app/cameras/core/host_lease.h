#pragma once

#include "cameras/core/camera_types.h"

#include <QDateTime>
#include <QHash>
#include <functional>

namespace camera {
HostKind hostKindOf(const QString &driver);
}

struct HostLeaseGrant {
    QString deviceKey, owner;
    camera::HostKind kind = camera::HostKind::systemApi;
    QDateTime acquiredAt, expiresAt;
    bool pinned = false; // never expires
    bool expiredAt(const QDateTime &now) const { return !pinned && now > expiresAt; }
};

struct HostLeaseConflict : Problem {
    HostLeaseConflict(const HostLeaseGrant &held, const QString &requester, camera::HostKind requesterKind);
};

// One camera can be reached by several roads. This keeps a second one from opening it while the first one holds it, so
// the key must be the same on all of them.
class HostLease {
public:
    using Clock = std::function<QDateTime()>;

    explicit HostLease(Clock clock = QDateTime::currentDateTimeUtc) : clock_(std::move(clock)) {}

    // Throws HostLeaseConflict. The same owner renews what it has.
    HostLeaseGrant acquire(const QString &deviceKey, const QString &owner, camera::HostKind kind, bool pinned = false);
    bool release(const QString &deviceKey, const QString &owner);
    void checkHeld(const QString &deviceKey, const QString &owner) const; // throws if somebody else has it

private:
    Clock clock_;
    QHash<QString, HostLeaseGrant> grants_;
};
