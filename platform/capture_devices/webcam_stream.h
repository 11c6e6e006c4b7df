#pragma once

#include "platform/capture_devices/webcam_format.h"

#include <QImage>
#include <functional>

typedef struct _GstBuffer GstBuffer;
typedef struct _GstDevice GstDevice;
typedef struct _GstElement GstElement;

// A webcam that sends pictures of one format for as long as this object lives. Making it and ending it block, and for
// ever if the driver hangs.
class WebcamStream {
public:
    struct Listener { // called in threads of the stream
        // The picture has BGRA in memory and may be smaller than the photo, which is the JPEG as the camera made it;
        // empty: it made none.
        std::function<void(const QImage &picture, const QByteArray &photo)> frame;
        std::function<void(const QString &reason)> failure;
    };

    WebcamStream(GstDevice *device, const WebcamFormat &format, Listener listener);
    ~WebcamStream();

private:
    void read(GstBuffer *buffer) const;

    const WebcamFormat format_;
    const Listener listener_;
    GstElement *const pipeline_;
};

// Webcams leave out the tables that every JPEG of theirs shares, and not all programs know them by heart.
QByteArray withHuffmanTables(const QByteArray &jpeg);
