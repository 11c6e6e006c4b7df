/*
 * Paints numbered pictures in place of photos and reports live view as unsupported.
 */
#include "cameras/mock_camera_driver.h"

#include "base/worker.h"
#include "pictures/jpeg_codec.h"

#include <QPainter>

static QByteArray paint(int number) {
    QImage picture(2400, 1600, QImage::Format_RGB32);
    QPainter painter(&picture);
    QLinearGradient light(0, 0, 0, picture.height());
    light.setColorAt(0, "#E9C9A8");
    light.setColorAt(1, "#7A8C74");
    painter.fillRect(picture.rect(), light);
    QFont font = painter.font();
    font.setPixelSize(240);
    painter.setFont(font);
    painter.drawText(picture.rect(), Qt::AlignCenter, QString("模拟照片 %1").arg(number));
    // The painter must let go of the picture before it is compressed.
    painter.end();
    return compressJpeg(picture, 92);
}

std::unique_ptr<LiveFrames> MockCameraDriver::liveViewFrames(const QString &) {
    auto frames = std::make_unique<LiveFrames>();
    // Emitted from the event loop, not from this call, so that the caller can connect to the
    // signal first. With the frames as context, nothing is emitted once they are destroyed.
    QTimer::singleShot(0, frames.get(), [listener = frames.get()] {
        emit listener->failed(Problem("模拟相机不支持实时预览", LiveFrames::unsupported));
    });
    return frames;
}

QCoro::Task<QByteArray> MockCameraDriver::capture(QString, ShotWish) {
    // The number is drawn before the work goes to the worker, so photos_ is not touched in there.
    auto work = async::inWorker([number = ++photos_] { return paint(number); });
    co_return co_await work;
}
