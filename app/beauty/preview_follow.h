#pragma once

#include "beauty/beauty_settings.h"
#include "beauty/preview_beauty.h"

// Lets the live picture look as the photos will, as long as the operator wants that.
class PreviewFollow : public QObject {
public:
    PreviewFollow(const BeautySettings &settings, PreviewBeauty &live);

    // Another number after each change; 0: frames are shown as they are.
    quint64 revision() const { return follows_ ? revision_ : 0; }
    QCoro::Task<QImage> retouch(QByteArray jpeg, QString stream) { return live_.request(jpeg, look_, stream); }

private:
    void update();

    const BeautySettings &settings_;
    PreviewBeauty &live_;
    PhotoLook look_;
    quint64 revision_ = 1;
    bool follows_ = false;
};
