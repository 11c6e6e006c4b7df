#pragma once

#include "beauty/beauty_settings.h"
#include "beauty/preview_beauty.h"

// Lets the live picture look as the photos will, as long as the operator wants that: faces by the engine, frame by
// frame, and colours by the view that draws them.
class PreviewFollow : public QObject {
    Q_OBJECT

public:
    PreviewFollow(const BeautySettings &settings, PreviewBeauty &live);

    // Another number after each change; 0: frames are shown as they are.
    quint64 revision() const { return follows_ ? revision_ : 0; }
    // The picture lies as the frame does. `quarterTurns` bring it upright: a camera may stand on its side, and faces
    // are found on upright people only.
    QCoro::Task<QImage> retouch(QByteArray jpeg, QString stream, int quarterTurns);

    const ColorMatrix &colors() const { return colors_; }

signals:
    void colorsChanged();

private:
    void update();

    const BeautySettings &settings_;
    PreviewBeauty &live_;
    PhotoLook look_;
    quint64 revision_ = 1;
    bool follows_ = false;
    ColorMatrix colors_ = identityMatrix;
};
