/*
 * Holds one camera session and runs live view, shots and the search for late photos on it, as
 * tasks of `queue_` that take turns. Live view is a chain of pullFrame() tasks; raising
 * `liveTurn_` makes those already posted do nothing. A shot is put down in `owed_` before the
 * shutter is released and struck out when its photo arrives, so that a photo that comes too late
 * can still be given to its shot, even by a later session. What interrupt() and takeBack() change
 * is guarded by `mutex_`, the rest is not.
 */
#include "ptp/native_ptp_worker.h"

#include "cameras/core/camera_driver.h"

#include <QDebug>
#include <QFileInfo>
#include <QScopeGuard>

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

static QByteArray toByteArray(const PtpBytes &bytes) {
    return {reinterpret_cast<const char *>(bytes.data()), qsizetype(bytes.size())};
}

NativePtpWorker::NativePtpWorker(Events events) : events_(std::move(events)) {}

NativePtpWorker::~NativePtpWorker() {
    {
        const std::lock_guard lock(mutex_);
        // Set under the same lock as the stop: an open() that is still queued would otherwise
        // replace `stop_` by a fresh one, and connect after all.
        isEnding_ = true;
        stop_.request_stop();
    }
    queue_.run([this] { close(); });
}

void NativePtpWorker::interrupt() {
    const std::lock_guard lock(mutex_);
    stop_.request_stop();
}

void NativePtpWorker::takeBack(const QString &shotId) {
    const std::lock_guard lock(mutex_);
    takenBack_ = shotId;
}

bool NativePtpWorker::isTakenBack(const QString &shotId) {
    const std::lock_guard lock(mutex_);
    // A shot without an id can't be taken back, or an empty `takenBack_` would cancel it.
    return takenBack_ == shotId && !shotId.isEmpty();
}

PtpSession &NativePtpWorker::camera() const {
    if (!camera_) throw Problem("相机没有连接", PtpProblem::silent);
    return *camera_;
}

void NativePtpWorker::open(const QString &key, const Connect &connect) {
    // The old session goes first, before the new connection is made.
    close();
    std::stop_token stop;
    {
        const std::lock_guard lock(mutex_);
        if (isEnding_) return;
        // A stop source that was once asked to stop stays so; without a new one an earlier
        // interrupt() would end this session, too.
        stop_ = {};
        stop = stop_.get_token();
    }
    camera_ = PtpSession::open(connect(stop), stop);
    camera_->keepFile = [this](const std::string &name, const PtpBytes &file) {
        constexpr int longest = 60; // it is a file's name here, too
        // Directories are dropped, and of a long name the end is kept, with its extension: one of
        // 70 characters loses the first 10.
        events_.keepFile(QFileInfo(QString::fromStdString(name)).fileName().right(longest), toByteArray(file));
    };
    key_ = key;
    // The debt outlives a session, but only for the same body, and only if the session can take up
    // what was known before the shot. Else another photo might be taken for the owed one.
    if (owesPhoto() && (camera_->info().serial != owed_->serial || !camera_->remember(owed_->before))) owed_.reset();
    lookForPhotosLater();
}

void NativePtpWorker::close() {
    isLiveWanted_ = false;
    // Tasks still posted for the old session find another turn and return. `owed_` is left alone
    // on purpose.
    ++liveTurn_;
    camera_.reset();
    key_.clear();
}

void NativePtpWorker::startLiveView() {
    isLiveWanted_ = true;
    showLive();
}

void NativePtpWorker::showLive() {
    camera().startLiveView();
    // Gives the first frame the full 6 s, however long ago the last one came.
    lastFrameAt_ = Clock::now();
    queue_.post([this, turn = ++liveTurn_] { pullFrame(turn); });
}

void NativePtpWorker::stopLiveView() {
    isLiveWanted_ = false;
    ++liveTurn_;
    if (camera_) camera_->stopLiveView();
}

void NativePtpWorker::pullFrame(int turn) {
    if (turn != liveTurn_ || !camera_) return;
    try {
        const auto frame = camera_->liveFrame();
        if (frame) {
            lastFrameAt_ = Clock::now();
            events_.frame(toByteArray(*frame));
        }
        constexpr auto longestGap = 6s;
        if (Clock::now() > lastFrameAt_ + longestGap)
            throw Problem("相机已打开，但未收到有效预览首帧：" + QString::fromStdString(camera_->info().model),
                          PtpProblem::silent);
        // Posts its successor instead of looping, so that other tasks get their turn between two
        // frames. The 5 ms keep it from asking without pause while there is none.
        queue_.postAfter(frame ? 0ms : 5ms, [this, turn] { pullFrame(turn); });
    } catch (const Problem &problem) {
        ++liveTurn_;
        events_.liveViewFailed(problem);
    }
}

bool NativePtpWorker::autoFocus() { return camera().autoFocus(); }

QByteArray NativePtpWorker::capture(const QString &shotId, PtpSession::Limit limit) {
    PtpSession &session = camera();
    // Also runs when the shot fails. Live view is posted, not resumed here, so that the caller
    // gets the photo first.
    const auto atTheEnd = qScopeGuard([this] {
        queue_.post([this] { resumeLiveView(); }); // after the photo has gone its way
        lookForPhotosLater();
    });
    // `isLiveWanted_` stays as it is: by it resumeLiveView() knows whether to start again.
    ++liveTurn_;
    session.stopLiveView();
    // Before settle(), which would hand over the owed photo as one that belongs to no shot.
    deliverOwedPhoto();
    owed_.reset(); // what comes from now on can't be told from the next one
    session.settle([this](const PtpBytes &photo) { keepFound(photo); });
    // The last moment for it: from fire() on, taking the shot back has no effect here.
    if (isTakenBack(shotId)) throw Problem("拍摄已取消，快门没有释放", "SHOT_TAKEN_BACK");

    // Noted before fire(), because the connection may break while the shutter is already released.
    owed_ = {key_, shotId, session.info().serial, session.known(), Clock::now()};
    bool hasFired = false;
    std::optional<PtpBytes> photo;
    try {
        session.fire();
        hasFired = true;
        photo = session.awaitPhoto(limit);
    } catch (const Problem &problem) {
        // Else its photo may still come. What somebody takes at the camera must not be taken for it.
        const bool isRefused = !hasFired && problem.code() != PtpProblem::silent;
        if (isRefused || problem.code() == PtpProblem::noFocus || problem.code() == PtpProblem::otherCard)
            owed_.reset();
        throw;
    }
    // `owed_` is kept here, and lookForPhotos() goes on looking for the photo.
    if (!photo) throw Problem("相机已按下快门，但照片还没有传来", "NO_PHOTO");
    owed_.reset();
    return toByteArray(*photo);
}

void NativePtpWorker::resumeLiveView() {
    if (!camera_) return;
    try {
        // Needed after each shot, whether or not live view is wanted again.
        camera_->endShot();
        if (isLiveWanted_) showLive();
    } catch (const Problem &problem) {
        if (isLiveWanted_) events_.liveViewFailed(problem);
    }
}

void NativePtpWorker::deliverOwedPhoto() {
    if (!owesPhoto()) return;
    try {
        // With no time to wait: it takes what is there already.
        const auto photo = camera().awaitPhoto(0ms);
        if (!photo) return;
        events_.photoCameLate(owed_->key, owed_->shotId, toByteArray(*photo));
        owed_.reset();
    } catch (const Problem &problem) {
        qWarning().noquote() << "[NativePtpWorker] late photo:" << problem.logged();
        if (problem.code() == PtpProblem::otherCard) owed_.reset();
        // These end the caller's work as well: capture() doesn't fire, and lookForPhotos() stops
        // looking. Other problems are only logged, and the debt stays for the next look.
        if (problem.code() == PtpProblem::silent || problem.code() == PtpProblem::cancelled) throw;
    }
}

void NativePtpWorker::keepFound(const PtpBytes &photo) { events_.photoCameLate(key_, {}, toByteArray(photo)); }

void NativePtpWorker::lookForPhotosLater() {
    // One look is pending at most, however many callers ask for it.
    if (std::exchange(isLooking_, true)) return;
    queue_.postAfter(1s, [this] { lookForPhotos(); });
}

void NativePtpWorker::lookForPhotos() {
    // Cleared first, or the call at the end would find a look pending and post none.
    isLooking_ = false;
    if (!camera_) return;
    constexpr auto longest = 10min;
    if (owed_ && Clock::now() > owed_->since + longest) owed_.reset();
    try {
        // While a photo is owed, nothing is collected: collect() would hand it over without its
        // shot's id.
        if (owesPhoto())
            deliverOwedPhoto();
        else
            camera_->collect([this](const PtpBytes &photo) { keepFound(photo); });
    } catch (const Problem &problem) {
        if (problem.code() == PtpProblem::silent || problem.code() == PtpProblem::cancelled)
            return; // the next session looks again
    }
    lookForPhotosLater();
}
