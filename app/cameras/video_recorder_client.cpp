/*
 * Takes one recording from start() to stop() or cancel(). A driver that is a MovieRecording
 * records by itself; for other cameras the recorder behind the channel gets "start" and then
 * pictures, one "frame" call after another. Those pictures come from a webcam's session or from
 * the live frame cache, and isSending_ holds back what arrives while one is on its way. stop() and
 * cancel() first end the frames, then turn to whichever side was recording. isBusy_ spans all of
 * it, so a second start is refused until the first has ended.
 */
#include "cameras/video_recorder_client.h"

#include "base/worker.h"

#include <QDir>
#include <QScopeGuard>
#include <limits>

namespace {

constexpr int whole = std::numeric_limits<int>::max(); // as wide as the camera sends it

// It stands upright, as the video does.
QByteArray coverOf(const QImage &picture, const QByteArray &jpeg, int quarterTurns) {
    // Without a turn the JPEG passes through byte for byte and loses nothing to another encoding.
    // An empty one also comes back as it is, since there is nothing to decode.
    if (picture.isNull() && (jpeg.isEmpty() || quarterTurns == 0)) return jpeg;
    const QImage source = picture.isNull() ? decodeLiveFrame(jpeg, whole).picture : picture;
    return encodeLiveFrame(source.transformed(QTransform().rotate(90 * quarterTurns)), 90);
}

// A picture fills its place. In one of another shape, those who stand at the sides of a group would be cut off.
bool showsGroup(const QSize &place, const QSize &picture) {
    // The slot's shape is fitted into the picture, and more than 80% of both sides must remain.
    // For a 1920x1080 picture, a 900x600 slot becomes 1620x1080 and passes, as 1620 is above 1536;
    // a square one becomes 1080x1080 and fails.
    const QSize seen = place.scaled(picture, Qt::KeepAspectRatio);
    return seen.width() > 0.8 * picture.width() && seen.height() > 0.8 * picture.height();
}

// Gives an empty size for a missing or unreadable JPEG, which startRecorder() reports as a camera
// without a picture.
QSize sizeOf(const QByteArray &jpeg) {
    try {
        return jpeg.isEmpty() ? QSize() : decodeLiveFrame(jpeg, 1).frameSize;
    } catch (const std::exception &) {
        return {};
    }
}

} // namespace

// Callers deal with Problem alone: a ChannelError keeps its text and code but changes its type
// here.
QCoro::Task<QVariant> VideoRecorderClient::ask(QString method, QVariantMap arguments) {
    try {
        auto call = channel_.call(method, arguments);
        co_return co_await call;
    } catch (const ChannelError &error) {
        throw Problem(QString::fromUtf8(error.what()), error.code);
    }
}

// Both refusals come before isBusy_ is set, so they leave a running recording alone. After a
// successful start the flag stays set.
QCoro::Task<> VideoRecorderClient::start(QString cameraId, Wish wish) {
    if (isBusy_) throw Problem("正在录像或保存，请先结束当前录制");
    if (!canRecord(cameraId)) throw Problem("当前设备暂不支持录像");
    isBusy_ = true;
    // C++ allows no co_await inside a catch block, so the exception is kept until cancel() can be
    // awaited below it. The caller then gets the first problem, not one from the clean-up.
    std::exception_ptr problem;
    try {
        auto starting = startNow(cameraId, wish);
        co_await starting;
    } catch (const std::exception &) {
        problem = std::current_exception();
    }
    if (!problem) co_return;
    co_await cancel();
    std::rethrow_exception(problem);
}

// Null means that the driver can't record by itself, and the callers then turn to the channel.
MovieRecording *VideoRecorderClient::moviesOf(const QString &cameraId) const {
    return dynamic_cast<MovieRecording *>(cameras_.service().driverFor(cameraId));
}

QCoro::Task<> VideoRecorderClient::startNow(QString cameraId, Wish wish) {
    MovieWish movie{.hasSound = wish.hasSound, .microphone = wish.microphone};
    if (!wish.overlay.isNull()) {
        // Replacing the folder deletes the one from an earlier recording. This one has to stay
        // after the start, because the recorder is given a path and not the picture.
        folder_.emplace(); // whoever clears the cache takes one that lies there for long
        const QString file = folder_->filePath("overlay.png");
        auto saving = async::inWorker([overlay = wish.overlay, file] { return overlay.save(file, "PNG", 100); });
        const bool isSaved = co_await saving;
        if (!isSaved) throw Problem("录像模板无法读取，请重新选择模板");
        movie.overlay = {file, wish.overlay.size(), wish.slot};
    }
    // Kept for two uses: it tells the size of a camera that is no webcam, and latestPicture()
    // falls back on it.
    firstPicture_ = cameras_.service().frames().frame(cameraId);
    MovieRecording *const movies = moviesOf(cameraId);
    if (!movies) {
        auto starting = startRecorder(cameraId, movie);
        co_await starting;
        co_return;
    }
    auto starting = movies->startMovie(movie);
    const bool isStarted = co_await starting;
    if (!isStarted) throw Problem("相机没有开始录像");
    cameraId_ = cameraId;
    movies_ = movies;
    hasMovieSound_ = wish.hasSound; // without a microphone it wouldn't have started
    isRecording_ = true;
}

// Needs a picture before it can start, because the recorder is told the size of the video up
// front. `wish` is a copy, so dropping the overlay here changes nothing for the caller.
QCoro::Task<> VideoRecorderClient::startRecorder(QString cameraId, MovieWish wish) {
    QSize size;
    if (UvcWebcamDriver *const webcams = cameras_.webcamDriverFor(cameraId)) {
        auto opening = webcams->openSession(cameraId);
        const UvcWebcamDriver::Session session = co_await opening;
        // The member holds the session while frames are wanted; follow() connects to it and
        // sendWebcamPicture() reads from it.
        webcam_ = session;
        size = webcam_->picture().size();
    } else {
        size = sizeOf(firstPicture_);
    }
    if (size.isEmpty()) throw Problem("请等待相机预览出画后再开始录像");
    const int turns = cameras_.quarterTurns();
    // An odd number of quarter turns swaps the sides: 1920x1080 with 1 or 3 turns is recorded as
    // 1080x1920. This must come before the slot is compared, as the slot is meant for the upright
    // picture.
    if (turns % 2) size.transpose();
    // A template that would cut off too much is left out, and the recording goes on without it.
    if (wish.overlay && !showsGroup(wish.overlay->slot.size(), size)) wish.overlay.reset();

    QVariantMap arguments{{"width", size.width()},
                          {"height", size.height()},
                          {"quarterTurns", turns},
                          {"recordAudio", wish.hasSound},
                          {"audioDeviceId", wish.microphone}};
    if (wish.overlay) {
        const QRect &slot = wish.overlay->slot;
        arguments.insert({{"overlay", wish.overlay->file},
                          {"slotX", slot.x()},
                          {"slotY", slot.y()},
                          {"slotW", slot.width()},
                          {"slotH", slot.height()}});
    }
    auto starting = ask("start", arguments);
    co_await starting;
    // Comes after the recorder's answer, so no frame reaches it before "start" is done.
    follow(cameraId);
}

void VideoRecorderClient::follow(const QString &cameraId) {
    cameraId_ = cameraId;
    isRecording_ = true;
    framesSeen_ = framesSent_ = 0;
    // Gives the first frame the full patience of isStalled(), counted from here.
    sinceFrame_.start();
    if (webcam_) {
        frames_ = connect(webcam_.get(), &CameraFeed::pictureArrived, this, &VideoRecorderClient::sendWebcamPicture);
        return sendWebcamPicture();
    }
    const auto sendJpeg = [this](const QString &camera, const QByteArray &jpeg) {
        // The cache announces pictures of other cameras too.
        if (camera == cameraId_) send({{"jpeg", jpeg}}, {});
    };
    frames_ = connect(&cameras_.service().frames(), &LiveFrameCache::arrived, this, sendJpeg);
    send({{"jpeg", latestPicture()}}, {}); // the next one may take a moment
}

// The camera may have sent none for a while.
QByteArray VideoRecorderClient::latestPicture() const {
    const QByteArray latest = cameras_.service().frames().frame(cameraId_);
    return latest.isEmpty() ? firstPicture_ : latest;
}

void VideoRecorderClient::sendWebcamPicture() {
    // Asked before the conversion, so a picture that can't be sent costs next to nothing. It is
    // counted here because send() isn't reached.
    if (isSending_) {
        ++framesSeen_;
        return;
    }
    const QImage picture = webcam_->picture().convertToFormat(QImage::Format_RGB32); // mostly as it is
    const auto *const bytes = reinterpret_cast<const char *>(picture.constBits());
    // fromRawData() copies nothing: the bytes still belong to `picture`, which therefore travels
    // along. Format_RGB32 lies in memory as blue, green, red and a filler byte on little-endian
    // machines, and a row may be padded, hence the stride.
    send({{"bgra", QByteArray::fromRawData(bytes, picture.sizeInBytes())},
          {"width", picture.width()},
          {"height", picture.height()},
          {"stride", int(picture.bytesPerLine())}},
         picture);
}

void VideoRecorderClient::send(const QVariantMap &frame, const QImage &pixels) {
    ++framesSeen_;
    // The exchange claims the single place and tells whether it was taken. When nothing is
    // recorded it isn't evaluated, so the flag can't be left set by a picture that is never sent.
    if (!isRecording_ || std::exchange(isSending_, true)) return;
    ++framesSent_;
    // A failed frame has to free the place as well, or no later one would be sent. It doesn't
    // restart sinceFrame_, so lasting failures show up in isStalled().
    async::detach(this, deliver(frame, pixels), [this](const Problem &) { isSending_ = false; });
}

// `pixels` owns the memory that the frame points to.
QCoro::Task<> VideoRecorderClient::deliver(QVariantMap frame, [[maybe_unused]] QImage pixels) {
    auto sending = ask("frame", frame);
    co_await sending;
    isSending_ = false;
    sinceFrame_.start();
}

// True once more than 5000 ms have passed since the recorder last took a frame. A camera that
// records by itself is left out, as none of its frames pass through here.
bool VideoRecorderClient::isStalled() const {
    constexpr int patience = 5000;
    return isRecording_ && !movies_ && sinceFrame_.hasExpired(patience);
}

void VideoRecorderClient::endFrames() {
    isRecording_ = false;
    disconnect(frames_);
    webcam_.reset();
}

QCoro::Task<RecordedVideo> VideoRecorderClient::takeVideo() {
    if (movies_) {
        // Clears movies_ even if stopMovie() throws; otherwise usesCamera() would stay true.
        const auto end = qScopeGuard([this] { movies_ = nullptr; });
        auto stopping = movies_->stopMovie();
        const QByteArray bytes = co_await stopping;
        co_return RecordedVideo{bytes, {}, hasMovieSound_};
    }
    auto stopping = ask("stop");
    const QVariant answer = co_await stopping;
    const QVariantMap video = answer.toMap();
    co_return RecordedVideo{video["bytes"].toByteArray(), {}, video["audio"].toBool()};
}

QCoro::Task<RecordedVideo> VideoRecorderClient::stop() {
    if (!isRecording_) throw Problem("当前相机没有正在录制的视频");
    // Both are read before endFrames(), which lets go of the webcam's session.
    const QImage picture = webcam_ ? webcam_->picture() : QImage();
    const QByteArray jpeg = webcam_ ? QByteArray() : latestPicture();
    endFrames();
    if (!movies_) qInfo("[VideoRecorder] 录像画面 %d / %d", framesSent_, framesSeen_);
    // Frees the recorder on each way out from here, also when the video is empty or can't be
    // fetched. Until the cover is drawn, a new start is still refused.
    const auto end = qScopeGuard([this] { isBusy_ = false; });
    auto taking = takeVideo();
    RecordedVideo video = co_await taking;
    if (video.bytes.isEmpty()) throw Problem("录像没有有效画面");
    try {
        // The turns are read while the lambda is made, on this side, so the worker touches no
        // member.
        const auto work = [picture, jpeg, turns = cameras_.quarterTurns()] { return coverOf(picture, jpeg, turns); };
        auto drawing = async::inWorker(work);
        video.cover = co_await drawing;
    } catch (const std::exception &problem) { // the video is what counts
        qWarning().noquote() << "[VideoRecorder] 录像封面生成失败:" << problem.what();
    }
    co_return std::move(video);
}

// A camera's own movie can only be ended by taking it, so its bytes are fetched and dropped.
// Errors are swallowed so that isBusy_ is cleared after them too.
QCoro::Task<> VideoRecorderClient::cancel() {
    endFrames();
    try {
        if (movies_) {
            co_await takeVideo();
        } else {
            auto cancelling = ask("cancel");
            co_await cancelling;
        }
    } catch (const std::exception &) { // nothing runs then
    }
    isBusy_ = false;
}

QCoro::Task<double> VideoRecorderClient::soundLevel() {
    if (movies_) co_return co_await movies_->soundLevel();
    auto asking = ask("audioStatus");
    const QVariant answer = co_await asking;
    // A missing or unreadable level counts as 0, and one of 1.3 becomes 1.
    co_return std::clamp(answer.toMap()["level"].toDouble(), 0.0, 1.0);
}

QCoro::Task<QList<Microphone>> VideoRecorderClient::microphones(QString cameraId) {
    if (MovieRecording *const movies = moviesOf(cameraId)) co_return co_await movies->microphones();
    auto asking = ask("audioDevices");
    const QVariant answer = co_await asking;
    QList<Microphone> list;
    for (const QVariant &device : answer.toList())
        list << Microphone{device.toMap()["id"].toString(), device.toMap()["name"].toString()};
    co_return list;
}
