/*
 * Takes one video at a time from the recorder to the archive. start() leads through startNow() to
 * Recording, where tick() watches length, stalls and sound; stop() fetches the video into video_,
 * and store() writes the cover and then the video. A failed save leads to Held, from where pause_
 * calls saveHeld() again. Since start() needs Idle, a new recording can't overwrite place_ or
 * video_ while an older one still waits.
 */
#include "session/session_video.h"

#include "base/worker.h"

#include <QDebug>

using namespace std::chrono_literals;

static void log(const QString &line) { qInfo().noquote() << "[SessionFlow]" << line; }

SessionVideo::SessionVideo(VideoRecorderClient &recorder, SessionFolder &folder, PhotoArchive &archive,
                           MakeOverlay makeOverlay, std::chrono::milliseconds pause)
    : recorder_(recorder), folder_(folder), archive_(archive), makeOverlay_(std::move(makeOverlay)) {
    ticks_.setInterval(1s);
    connect(&ticks_, &QTimer::timeout, this, &SessionVideo::tick);
    pause_.setSingleShot(true);
    pause_.setInterval(pause);
    connect(&pause_, &QTimer::timeout, this, [this] { async::detach(this, saveHeld(), [](const Problem &) {}); });
}

void SessionVideo::setStage(Stage stage) {
    stage_ = stage;
    if (stage != Stage::Recording) ticks_.stop();
    emit changed();
}

void SessionVideo::start(const QObject &page, const QString &cameraId, const Template &design, const Sound &sound) {
    if (stage_ != Stage::Idle) return;
    page_ = &page;
    isUnwanted_ = isStalled_ = false;
    wantsSound_ = sound.isOn;
    place_ = folder_.place();
    seconds_ = 0;
    soundLevel_ = 0;
    waiting_.start();
    setStage(Stage::Starting);
    async::detach(this, startNow(cameraId, design, sound), [this](const Problem &problem) { fail(problem, true); });
}

void SessionVideo::fail(const Problem &problem, bool atStart) {
    setStage(Stage::Idle);
    // A start that fails after discard() is kept quiet, as nobody waits for it.
    if (atStart && isUnwanted_) return;
    emit failed(atStart);
    emit lost(problem, atStart);
}

QCoro::Task<> SessionVideo::startNow(QString cameraId, Template design, Sound sound) {
    beforeStart_();
    VideoRecorderClient::Wish wish{.hasSound = sound.isOn, .microphone = sound.microphone};
    try {
        auto drawing = makeOverlay_(design);
        const VideoOverlay overlay = co_await drawing;
        wish.overlay = overlay.picture;
        wish.slot = overlay.slot;
    } catch (const std::exception &problem) {
        log(QStringLiteral("⚠️ 生成录像模板覆盖层失败，本次录像无模板: ") + problem.what());
    }
    auto starting = startRecorder(cameraId, wish);
    co_await starting;
    recording_.start();
    ticks_.start();
    setStage(Stage::Recording);
    log("🎬 录像已开始");
    qInfo("[Timing] record button to REC %lld ms", waiting_.elapsed());
    // While the recorder was starting, discard() could only set the flag. Now that the stage is
    // Recording, calling it again really cancels.
    if (isUnwanted_) discard();
}

// A booth without a microphone records all the same. Its guest hears of it before three minutes of words are lost.
QCoro::Task<> SessionVideo::startRecorder(QString cameraId, VideoRecorderClient::Wish wish) {
    // Carried out of the catch block, because co_await is not allowed inside one and the second
    // start must be awaited. If no sound was wished for, there is nothing to leave out, and the
    // first problem is thrown on.
    std::optional<Problem> problem;
    auto starting = recorder_.start(cameraId, wish);
    try {
        co_await starting;
        co_return;
    } catch (const std::exception &error) {
        problem = Problem::of(error);
    }
    if (!wish.hasSound) throw *problem;
    wish.hasSound = false;
    auto startingAgain = recorder_.start(cameraId, wish);
    co_await startingAgain;
    log("🔇 无法录制声音: " + problem->logged());
    emit silent();
}

void SessionVideo::tick() {
    seconds_ = int(recording_.elapsed() / 1000);
    // A stall must show at two ticks in a row: false then true goes on, true then true stops.
    // Whole seconds are compared with the limit, so 179.9 s still counts as 179.
    const bool wasStalled = std::exchange(isStalled_, recorder_.isStalled()); // once may be this program's own hiccup
    if (seconds_ >= longest || (wasStalled && isStalled_)) return stop();
    // At most one question about the sound is open, even if an answer takes longer than a tick.
    // The flag falls in pollSound(), or here if that fails.
    if (wantsSound_ && !std::exchange(isPolling_, true))
        async::detach(this, pollSound(), [this](const Problem &) { isPolling_ = false; });
    emit changed();
}

QCoro::Task<> SessionVideo::pollSound() {
    soundLevel_ = co_await recorder_.soundLevel();
    isPolling_ = false;
    emit changed();
}

void SessionVideo::discard() {
    isUnwanted_ = true;
    if (stage_ == Stage::Recording) async::detach(this, drop(), [](const Problem &) {});
}

QCoro::Task<> SessionVideo::drop() {
    auto cancelling = recorder_.cancel();
    // Not Idle yet, so that start() is refused until the cancel is answered.
    setStage(Stage::Saving);
    co_await cancelling;
    log("🎬 录像已取消（结果丢弃）");
    setStage(Stage::Idle);
}

void SessionVideo::stop() {
    if (stage_ != Stage::Recording) return;
    waiting_.start();
    // A recorder that fails to stop ends in fail(), while a failed save is caught in tryStore()
    // and keeps the video.
    async::detach(this, finish(), [this](const Problem &problem) { fail(problem, false); });
}

// The recorder lets go of the camera at once, or, if that records by itself, when it has the video.
QCoro::Task<> SessionVideo::finish() {
    const SessionFolder::Writing writing = folder_.startWriting();
    auto stopping = recorder_.stop();
    setStage(Stage::Saving);
    RecordedVideo video = co_await stopping;
    video_ = std::move(video);
    emit changed();
    co_await saveHeld();
}

QCoro::Task<> SessionVideo::saveHeld() {
    if (video_.bytes.isEmpty()) co_return;
    auto saving = saving_.run([this] { return tryStore(); });
    co_await saving;
}

QCoro::Task<> SessionVideo::tryStore() {
    // A retry by pause_ comes without the one that finish() holds.
    const SessionFolder::Writing writing = folder_.startWriting();
    try {
        co_await store();
    } catch (const std::exception &error) {
        const Problem problem = Problem::of(error);
        log("⚠️ 录像暂时无法保存: " + problem.logged());
        // video_ is still full here, since store() empties it only after the archive has taken the
        // video.
        setStage(Stage::Held);
        emit held(problem.text());
        pause_.start();
    }
}

static QCoro::Task<> removeCover(QString path) {
    const auto remove = [path] {
        QFile::remove(path);
        QFile::remove(photoInfoFile(path));
    };
    auto removing = async::inOwnThread(remove);
    co_await removing;
}

// Never in the video's way.
QCoro::Task<std::optional<SavedPhoto>> SessionVideo::saveCover(PhotoGroup group, int index) {
    if (video_.cover.isEmpty()) co_return std::nullopt;
    const NewPhoto cover{.content = video_.cover, .kind = PhotoKind::Videos, .index = index};
    auto saving = archive_.save(group, cover);
    try {
        const SavedPhoto saved = co_await saving;
        co_return saved;
    } catch (const std::exception &problem) {
        log(QStringLiteral("⚠️ 录像封面保存失败: ") + problem.what());
    }
    co_return std::nullopt;
}

// The cover comes first, so that the album has it as soon as it shows the video. It lies beside it, where whoever
// deletes the video finds it, also when the disk had room for the cover only.
QCoro::Task<> SessionVideo::store() {
    auto finding = folder_.groupAt(place_);
    PhotoGroup group = co_await finding;
    // counts_ goes up only after the video is saved, so a failed try takes the same number again:
    // with 2 stored in this batch, each try uses 3.
    const int index = counts_.value(group.batch) + 1;
    auto covering = saveCover(group, index);
    const std::optional<SavedPhoto> cover = co_await covering;
    // The archive may have put the cover into another folder; the video follows it there.
    if (cover) group = cover->group;
    const NewPhoto video{.content = video_.bytes, .kind = PhotoKind::Videos, .index = index, .extension = ".mp4"};
    auto saving = archive_.save(group, video);
    const SavedPhoto saved = co_await saving;
    // The cover fitted but the video had to go to another folder, so the cover is saved again
    // beside it and the first copy is removed.
    if (cover && saved.group.folder != group.folder) {
        auto coveringAgain = saveCover(saved.group, index);
        co_await coveringAgain;
        async::detach(this, removeCover(cover->path), [](const Problem &) {}); // that disk may hang
    }
    counts_ = {{group.batch, index}};
    // From here on saveHeld() finds nothing to do; done keeps the cover for the signal below.
    const RecordedVideo done = std::exchange(video_, {});
    const bool lacksSound = wantsSound_ && !done.hasSound;
    if (lacksSound) log("🔇 本次录像无音轨（daemon 未采到麦克风）");
    log("🎬 录像已保存: " + saved.path);
    qInfo("[Timing] stop button to saved video %lld ms", waiting_.elapsed());
    // Idle comes before held() and saved(), so a listener of these can call start() at once.
    setStage(Stage::Idle);
    emit held({});
    emit this->saved(saved.path, done.cover, lacksSound);
}
