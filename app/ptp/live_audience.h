#pragma once

#include "cameras/core/camera_driver.h"

#include <QPointer>
#include <QTimer>

// Those who watch the live picture of a driver that shows one camera at a time.
class LiveAudience : public QObject {
    Q_OBJECT

public:
    LiveAudience();

    // Whoever watched another camera has to make room.
    std::unique_ptr<LiveFrames> admit(const QString &deviceKey);
    const QString &deviceKey() const { return deviceKey_; } // empty: nobody watches

    void show(const QByteArray &jpeg);
    void fail(const Problem &problem);
    void end();

signals:
    void wanted(const QString &deviceKey); // by the first one, who hears of a refusal at once
    void abandoned();                      // by the last one

private:
    std::vector<QPointer<LiveFrames>> dismiss();
    void oneLeft();

    QString deviceKey_;
    std::vector<QPointer<LiveFrames>> listeners_;
    QTimer coming_, leaving_;
};
