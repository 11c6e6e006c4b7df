#pragma once

#include "base/async.h"

#include <QElapsedTimer>
#include <QHash>
#include <QSet>

// The newest live picture of each camera, as JPEG, and the one channel that all who want its frames listen to.
class LiveFrameCache : public QObject {
    Q_OBJECT

public:
    using Clock = std::function<std::chrono::milliseconds()>;

    explicit LiveFrameCache(Clock clock = steadyClock);

    void put(const QString &deviceKey, const QByteArray &jpeg);
    // Under two seconds old, and of a camera that is still there; else none: an older one may show the guest before.
    QByteArray frame(const QString &deviceKey) const;
    bool isFresh(const QString &deviceKey) const { return !frame(deviceKey).isEmpty(); }
    void drop(const QString &deviceKey) { newest_.remove(deviceKey); }
    void setListed(const QStringList &deviceKeys) { listed_ = {deviceKeys.begin(), deviceKeys.end()}; }

    static std::chrono::milliseconds steadyClock();

signals:
    void arrived(const QString &deviceKey, const QByteArray &jpeg);

private:
    struct Frame {
        QByteArray jpeg;
        std::chrono::milliseconds at{};
    };

    Clock clock_;
    QHash<QString, Frame> newest_;
    QSet<QString> listed_;
};
