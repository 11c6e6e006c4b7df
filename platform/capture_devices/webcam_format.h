#pragma once

#include <QtGlobal>
#include <memory>

typedef struct _GstCaps GstCaps;

// One kind of picture that a webcam can send.
struct WebcamFormat {
    std::shared_ptr<GstCaps> caps; // null: it has none that we can use
    int width = 0, height = 0;
    bool isJpeg = false;

    qint64 pixels() const { return qint64(width) * height; }
};

// The largest one that can be shown at 25 pictures a second or more, if the camera has such a format.
WebcamFormat liveFormat(const GstCaps *offered);

// The largest one at all.
WebcamFormat photoFormat(const GstCaps *offered);
