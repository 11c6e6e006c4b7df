/*
 * Asks the feed for a photo, waits for it within a time limit, and has a worker write it into a
 * folder whose name is fixed at construction. Failures of either step reach the caller as a
 * CameraError, with a stage that tells taking from saving.
 */
#include "runner/webcam/photo_capture_controller.h"

#include "base/files.h"
#include "base/worker.h"

#include <QBuffer>
#include <QDateTime>
#include <QDir>
#include <QElapsedTimer>
#include <QImageReader>

namespace runner {

namespace {

// Takes its own copy of the photo because QBuffer needs a pointer it may write through. When
// QImageReader finds no size in the bytes, the answer is 1920 x 1080 and the file stays written.
QSize save(const QString &path, QByteArray photo) {
    QDir().mkpath(QFileInfo(path).path());
    replaceFile(path, photo);
    QBuffer buffer(&photo);
    const QSize size = QImageReader(&buffer).size();
    return size.isValid() ? size : QSize(1920, 1080);
}

} // namespace

// The quoted parts of the format are taken literally; at 14:07:09 the folder's name ends in
// _140709/raw.
PhotoCaptureController::PhotoCaptureController(QString saveFolder)
    : folder_(saveFolder + QDateTime::currentDateTime().toString("'/sessions/session_'yyyyMMdd_HHmmss'/raw'")) {}

QCoro::Task<QVariantMap> PhotoCaptureController::capturePhoto(std::shared_ptr<CameraFeed> feed, QString deviceId,
                                                              QString deviceName) {
    if (inFlight_) throw CameraError({"CAPTURE_IN_FLIGHT", "正在拍照中，请稍候", "capture", true, deviceId});
    inFlight_ = true;
    // A failed photo uses up its number too. 7 becomes capture_007.jpg, while 1000 just grows to
    // four digits.
    const QString path = folder_ + QString("/capture_%1.jpg").arg(++index_, 3, 10, QChar('0'));
    QElapsedTimer elapsed;
    elapsed.start();

    QByteArray photo;
    // The handlers note the problem instead of throwing, so that inFlight_ is reset first;
    // otherwise one failure would block the photos after it.
    std::optional<CameraErrorInfo> problem;
    auto shot = async::withTimeout(feed->takePhoto(), limit_);
    try {
        photo = co_await shot;
        if (photo.isEmpty()) problem = {"CAPTURE_FAILED", "无法获取图片数据", "capture", true, deviceId};
    } catch (const async::TimedOut &) {
        problem = {"CAPTURE_TIMEOUT", "摄像头没有交出照片", "capture", true, deviceId};
    } catch (const std::exception &error) {
        problem = {"CAPTURE_FAILED", QString::fromUtf8(error.what()), "capture", true, deviceId};
    }
    inFlight_ = false; // the next one may be taken while this one is written
    if (problem) throw CameraError(*problem);

    QSize size;
    auto saving = async::inWorker([path, photo] { return save(path, photo); });
    try {
        size = co_await saving;
    } catch (const std::exception &error) {
        problem = {"SAVE_FAILED", QString::fromUtf8(error.what()), "save", true, deviceId};
    }
    if (problem) throw CameraError(*problem);
    co_return QVariantMap{{"success", true},
                          {"rawPath", path},
                          {"width", size.width()},
                          {"height", size.height()},
                          {"elapsedMs", elapsed.elapsed()},
                          {"deviceId", deviceId},
                          {"deviceName", deviceName}};
}

} // namespace runner
