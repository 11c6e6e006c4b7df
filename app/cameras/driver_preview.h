#pragma once

#include "cameras/core/camera_driver.h"
#include "cameras/core/live_frame_cache.h"
#include "cameras/preview_statistics.h"
#include "platform/live_jpeg/live_jpeg.h"
#include "platform/serial_queue/serial_queue.h"

#include <QTimer>

// Retouches live frames. The pages' own pictures don't wait for it: what comes late is not shown.
struct LiveRetouch {
    std::function<quint64()> settings; // another number after each change; 0: frames are shown as they are
    std::function<bool()> isBusy;      // with photos, which come first
    std::function<QCoro::Task<QImage>(QByteArray jpeg, QString stream)> retouch; // an empty picture: not this one
};

// The live picture of one camera, for as long as the application runs. Its stream goes on when the last view closes, so
// that the next page has a picture at once. Frames are decoded one at a time in a thread of their own; what arrives
// meanwhile is dropped. A stream that ends or fails is started again while anybody looks.
class DriverPreview : public QObject {
    Q_OBJECT

public:
    // `isShooting`: no frames are expected while photos are taken or retouched.
    DriverPreview(QString deviceKey, CameraDriver &driver, LiveFrameCache &cache, std::function<bool()> isShooting);

    void acquire(); // a view shows the picture
    void release();
    void suspend(); // no decoding, while another page needs the machine
    void resume();
    void stop();         // the operator wants no live picture from this camera
    void cameraIsBack(); // doesn't wait for the next try
    void setShownWidth(int width) { widths_.setShownWidth(width); }
    void setRetouch(LiveRetouch retouch) { retouch_ = std::move(retouch); }

    const QImage &picture() const { return picture_; }
    bool isLoading() const { return loading_; }
    QString error() const { return error_ ? error_->text() : QString(); }
    bool isUnsupported() const;             // by the camera, which shoots all the same
    bool isStale() const { return stale_; } // no frame for 3 s
    QSize frameSize() const { return frameSize_; }

signals:
    void changed();
    void pictureChanged();

private:
    struct Decoded {
        LiveFrame frame;
        qint64 ms = 0;
        QString problem;
    };

    void startFresh();
    void start();
    void onFrame(const QByteArray &jpeg);
    void onEnd(const std::optional<Problem> &error);
    void endStream();
    void scheduleRestart(const QString &reason);
    void watch();

    void route(const QByteArray &jpeg, qint64 arrival);
    QCoro::Task<> retouchFrame(QByteArray jpeg, qint64 arrival);
    void decode(const QByteArray &jpeg, std::optional<qint64> arrival);
    void finishDecoding(const Decoded &decoded, std::optional<qint64> arrival, int generation);
    bool mayShow(std::optional<qint64> arrival, int generation) const;
    void show(const QImage &picture, std::optional<qint64> arrival);
    void clearPicture();
    static qint64 now();

    const QString deviceKey_;
    CameraDriver &driver_;
    LiveFrameCache &cache_;
    const std::function<bool()> isShooting_;

    int viewers_ = 0;
    bool suspended_ = false;
    int generation_ = 0; // raised whenever what is being decoded must no longer be shown
    std::unique_ptr<LiveFrames> frames_;
    bool live_ = false; // a frame has come on this stream
    int restarts_ = 0;
    QTimer restart_, watchdog_;

    QImage picture_;
    bool loading_ = true;
    std::optional<Problem> error_;
    bool stale_ = false;
    QSize frameSize_;
    qint64 lastFrameAt_ = 0, lastShootingAt_ = 0;
    std::optional<qint64> startedAt_; // until the first picture is shown
    std::optional<qint64> lastShown_; // when the shown frame arrived

    std::optional<LiveRetouch> retouch_;
    bool retouching_ = false;
    qint64 retouchMs_ = 60;
    std::optional<qint64> lastRetouchStart_, lastRetouchShown_;

    PreviewStatistics statistics_;
    DecodeWidthPolicy widths_;
    bool decoding_ = false;
    SerialQueue decoder_; // ends before everything above
};
