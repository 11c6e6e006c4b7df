/*
 * Leads a guest from the chosen template to a complete set of photos. shoot() starts a run, in
 * which press() goes from slot to slot: countdown, capture, display and review, until none is
 * empty. Each run carries a number, and raising run_ makes older coroutines give up at their next
 * isCurrent() check, so that check belongs after every wait that precedes a change to the session.
 * Photos themselves are delivered to the folder even when their run is over. The print is begun
 * ahead as soon as the set is complete, and dropped when a photo is to change.
 */
#include "session/session_flow.h"

#include "base/worker.h"

using namespace std::chrono_literals;

namespace {

constexpr int screenSide = 1920;

} // namespace

SessionFlow::SessionFlow(SessionCamera &camera, SessionFolder &folder, SessionRetouch &retouch,
                         PreComposition &composition, SessionRecords &records, const AppConfig &config)
    : camera_(camera), folder_(folder), retouch_(retouch), composition_(composition), records_(records),
      config_(config) {
    connect(&camera_, &SessionCamera::changed, this, &SessionFlow::changed);
    connect(&camera_, &SessionCamera::photoFound, this, [this](const QString &cameraKey, const QByteArray &photo) {
        // Such a photo belongs to no set: it gets a new place, and its own counter makes it number
        // 1.
        detach(keepLatePhoto(folder_.newPlace(), std::make_shared<int>(0), cameraKey, photo));
    });
    connect(&folder_, &SessionFolder::groupStarted, this, &SessionFlow::groupStarted);
}

void SessionFlow::begin(const Template &design) {
    // A session still open is closed as cancelled first; if none is open, this does nothing.
    end(SessionStatus::Cancelled);
    look_ = retouch_.look();
    record_ = records_.begin(design.name);
    startBatch();
    useDesign(design);
    // The session is Ready before the search is over, which is why shoot() checks for a camera
    // itself.
    detach(camera_.find());
}

void SessionFlow::startBatch() {
    hasPhotos_ = false;
    detach(folder_.start());
}

void SessionFlow::useDesign(const Template &design) {
    design_ = design;
    // A template without photo slots still gets one.
    shots_.assign(std::max(1, photoSlotCount(design.elements)), nullptr);
    aiChoice_ = {};
    slot_ = 0;
    // Photos of the set are numbered by slot, extra ones after them: with 4 slots the first extra
    // is number 5. A new counter is made instead of setting the old one, which late photos of the
    // previous set still share.
    lastNumber_ = std::make_shared<int>(shots_.size());
    sinceCompleted_.invalidate();
    setStage(Stage::Ready);
    detach(composition_.prepare(design));
}

void SessionFlow::changeDesign(const Template &design) {
    if (stage_ == Stage::Closed) return;
    again_.reset();
    // Must come before startBatch() and replaceDesign(), which change the folder's place and clear
    // the shots. Only a complete set can be taken back.
    if (isComplete()) earlier_ = Set{design_, shots_, lastNumber_, aiChoice_, folder_.place()};
    // A batch without photos is used again for the new design.
    if (hasPhotos_) startBatch();
    replaceDesign(design);
}

void SessionFlow::replaceDesign(const Template &design) {
    // The run is ended before dropShots() answers an open review, so that press() wakes up, sees
    // it is no longer current and stops.
    abandonShot();
    dropShots();
    records_.setTemplate(record_, design.name);
    qInfo().noquote() << "[SessionFlow] 已切换到模板:" << design.name;
    useDesign(design);
}

void SessionFlow::takeBack(const Set &set) {
    folder_.goBack(set.place);
    hasPhotos_ = true;
    // This empties the slots and makes a new counter, so the old set is put back only afterwards.
    replaceDesign(set.design);
    shots_ = set.shots;
    lastNumber_ = set.lastNumber;
    aiChoice_ = set.aiChoice;
}

void SessionFlow::end(SessionStatus how) {
    if (stage_ == Stage::Closed) return;
    records_.end(record_, how);
    abandonShot();
    dropShots();
    earlier_.reset();
    setStage(Stage::Closed);
    emit ended(how);
}

void SessionFlow::dropShots() {
    decide(Decision::Keep); // whoever waits for it sees that its turn is over
    composition_.drop();
    shots_.clear();
    again_.reset();
    picture_ = {};
}

void SessionFlow::abandonShot() {
    ++run_;
    // The last second of a countdown warms the camera up for a shot that now won't come.
    if (countdown_ > 0) camera_.cancelWarmUp();
    countdown_ = 0;
    cues_.silence();
    camera_.hold(false);
    error_.clear();
}

void SessionFlow::shoot() {
    // A complete set takes no more photos unless a slot was chosen to be shot again.
    if (stage_ != Stage::Ready || (isComplete() && !again_)) return;
    error_.clear();
    if (!hasCamera()) return;
    cues_.silence();
    composition_.drop();
    const int run = ++run_;
    // Captures nothing: the coroutine outlives this lambda, and captures would die with it, while
    // parameters are kept in the coroutine's frame.
    const auto guarded = [](SessionFlow *self, int run) -> QCoro::Task<> {
        std::optional<Problem> problem;
        try {
            co_await self->press(run);
        } catch (const std::exception &error) {
            problem = Problem::of(error);
        }
        // A failure in a run that was given up concerns nobody at the booth any more.
        if (!problem || !self->isCurrent(run)) co_return;
        qWarning().noquote() << "[SessionFlow] 拍照失败:" << problem->logged();
        self->cues_.say("captureFailed");
        self->fail("shot_failed");
        emit self->shotFailed(problem->text());
    };
    detach(guarded(this, run));
}

bool SessionFlow::hasCamera() {
    if (!camera_.key().isEmpty()) return true;
    cues_.say("cameraUnavailable");
    qWarning("[SessionFlow] 未检测到相机，请检查连接");
    fail("shot_no_camera");
    return false;
}

// Takes the photos one after another. What is kept stays, whatever happens to the next one.
QCoro::Task<> SessionFlow::press(int run) {
    camera_.hold(true);
    bool isFirst = true, isRetake = false;
    // nextSlot() is asked anew each time: after a retake of slot 1 it gives 1 again, and then the
    // first empty one.
    for (int slot = nextSlot(); slot >= 0; slot = nextSlot()) {
        auto taking = takeShot(run, slot, isFirst, isRetake);
        const bool taken = co_await taking;
        // Whatever ended the run, abandonShot() or fail(), has released the camera already.
        if (!taken) co_return;
        isFirst = false;
        isRetake = false;
        if (isComplete()) composition_.start(design_, shots_, look_);
        if (sinceCompleted_.isValid() && isComplete()) continue; // the finished print shows it next
        auto reviewing = review(slot);
        const Decision decision = co_await reviewing;
        if (!isCurrent(run)) co_return;
        if (decision == Decision::Retake) {
            composition_.drop();
            // The refused photo stays in its slot until put() replaces it, so a failed retake
            // loses nothing.
            again_ = slot;
            isRetake = true;
        }
    }
    camera_.hold(false);
    cues_.play("success");
    sinceCompleted_.start();
    setStage(Stage::Ready);
    emit completed();
}

QCoro::Task<bool> SessionFlow::takeShot(int run, int slot, bool isFirst, bool isRetake) {
    slot_ = slot;
    const int seconds = int(config_.settings().countdownSeconds);
    const char *prompt = isFirst || seconds <= 3 ? "" : isRetake ? "retake" : "afterShooting";
    // With 0 seconds set, the first photo comes at once and each later one after 2. With 5 set,
    // all get 5, and the later ones a prompt.
    auto counting = countDown(run, isFirst || seconds > 0 ? seconds : 2, prompt); // nobody is ready again at once
    const bool counted = co_await counting;
    if (!counted) co_return false;

    QElapsedTimer time;
    time.start();
    setStage(Stage::Shooting);
    cues_.play("shutter");
    hasPhotos_ = true;
    const SessionFolder::Place place = folder_.place(); // this guest's, however long the camera takes
    const QString cameraKey = camera_.key();
    const auto number = lastNumber_;
    // Holds copies of place, counter and camera, so a late photo finds its own set even if another
    // guest has begun.
    const auto keepLate = [=, this](const QByteArray &late) { detach(keepLatePhoto(place, number, cameraKey, late)); };
    auto shooting = camera_.shoot(keepLate);
    const QByteArray raw = co_await shooting;
    qInfo("[Timing] shutter to file %lld ms", time.elapsed());

    QImage picture;
    // The error is held back until the photo has been delivered below, then thrown on to shoot().
    std::exception_ptr problem;
    try {
        auto showing = showNewShot(run, raw);
        picture = co_await showing;
    } catch (const std::exception &) {
        problem = std::current_exception();
    }
    const auto shot = std::make_shared<SessionShot>();
    auto turning = upright(raw);
    shot->photo = co_await turning;
    // followRetouch() replaces `picture` later; `plainPicture` keeps the one without retouching.
    shot->picture = shot->plainPicture = picture;
    // Asked again, since the guest may have left during the waits above.
    const bool isTaken = isCurrent(run) && !problem;
    if (isTaken) {
        put(slot, shot);
        again_.reset();
        if (look_.changesPhotos()) {
            shot->retouch = async::Shared<QByteArray>(retouch_.retouch(look_, shot->photo)).future();
            detach(followRetouch(shot));
        } else {
            retouch_.logSkipped();
        }
    }
    // Every photo is kept. One that came too late, or can't be shown, replaces none of the set.
    folder_.deliver({place, shot, isTaken ? slot + 1 : ++*number, cameraKey});
    if (problem) std::rethrow_exception(problem);
    if (!isTaken) co_return false;
    emit shotTaken(slot);
    emit changed();
    // The signals just sent may have ended the run.
    co_return isCurrent(run);
}

// It goes where its guest's photos are, though nobody waits for it any more.
QCoro::Task<> SessionFlow::keepLatePhoto(SessionFolder::Place place, std::shared_ptr<int> number, QString cameraKey,
                                         QByteArray raw) {
    const auto shot = std::make_shared<SessionShot>();
    auto turning = upright(raw);
    shot->photo = co_await turning;
    folder_.deliver({place, shot, ++*number, cameraKey});
}

// Nothing if the guest has gone.
QCoro::Task<QImage> SessionFlow::showNewShot(int run, QByteArray raw) {
    if (!isCurrent(run)) co_return QImage();
    sincePhoto_.start();
    const ShotView view = camera_.view();
    auto reading = async::inWorker([raw, view] { return screenPicture(raw, view, screenSide); });
    const QImage picture = co_await reading;
    // The guest may have gone while the worker was reading, and the picture must not appear in the
    // next session.
    if (!isCurrent(run)) co_return QImage();
    picture_ = picture;
    setStage(Stage::Review);
    co_return picture;
}

// The camera's own photo if it can't be turned.
QCoro::Task<QByteArray> SessionFlow::upright(QByteArray raw) {
    const ShotView view = camera_.view();
    try {
        auto turning = async::inWorker([raw, view] { return guestPhoto(raw, view); });
        const QByteArray photo = co_await turning;
        co_return photo;
    } catch (const std::exception &error) {
        qWarning().noquote() << "[SessionFlow] 照片方向校正失败，保留原始照片:" << error.what();
    }
    co_return raw;
}

// Each step lies on a whole second from the start, however long the one before took.
QCoro::Task<bool> SessionFlow::countDown(int run, int seconds, const char *prompt) {
    QElapsedTimer time;
    time.start();
    for (int left = seconds; left > 0; --left) {
        countdown_ = left;
        setStage(Stage::Countdown);
        if (left == seconds && *prompt) cues_.say(prompt);
        cues_.play("tick");
        cues_.count(left);
        if (left == 1) {
            camera_.warmUp();
            retouch_.warm(look_);
        }
        // With 3 seconds the steps end at 1, 2 and 3 seconds from the start. If the first wakes at
        // 1.1, the second waits only 0.9.
        const auto next = std::chrono::seconds(seconds - left + 1);
        const auto pause = std::max(next - std::chrono::milliseconds(time.elapsed()), 0ms);
        co_await QCoro::sleepFor(pause);
        if (!isCurrent(run)) co_return false;
    }
    if (!hasCamera()) co_return false; // not before: a cable may slip for a moment
    countdown_ = 0;
    // Without a countdown there was no last second in which to warm up.
    if (seconds == 0) {
        camera_.warmUp();
        retouch_.warm(look_);
    }
    co_return true;
}

QCoro::Task<> SessionFlow::followRetouch(SessionShotPtr shot) {
    const QFuture<QByteArray> retouch = shot->retouch;
    const QByteArray photo = co_await retouch;
    // The same bytes mean that nothing was retouched, so the picture on the screen needn't be read
    // again.
    if (photo == shot->photo) {
        emit changed(); // it stays as it was taken
        co_return;
    }
    // The view is left empty because retouching started from the photo that upright() gave;
    // turning it here would turn it twice.
    auto reading = async::inWorker([photo] { return screenPicture(photo, {}, screenSide); });
    shot->picture = co_await reading;
    if (shot->isReplaced) co_return;
    const bool isShown = stage_ == Stage::Review && !again_; // else the new one is, already
    // The slots may have been cleared or filled anew during the retouching, hence the check of
    // size and shot.
    if (isShown && slot_ < int(shots_.size()) && shots_[slot_] == shot) picture_ = shot->picture;
    emit changed();
}

QCoro::Task<SessionFlow::Decision> SessionFlow::review(int slot) {
    slot_ = slot;
    decision_.emplace();
    decision_->start();
    // Taken before anything can answer, because decide() moves the promise away.
    const QFuture<Decision> decision = decision_->future();
    cues_.say("photoReview");
    startReviewTime();
    co_return co_await decision;
}

void SessionFlow::startReviewTime() {
    const Settings &settings = config_.settings();
    // Holding and letting go both come through here, so after a hold the guest gets the full time
    // again.
    reviewTime_.start(
        settings.reviewAutoAdvance && !isHeld_ ? int(settings.reviewAutoAdvanceSeconds) : 0,
        [this](int left) {
            secondsLeft_ = left;
            emit changed();
        },
        [this] { decide(Decision::Keep); });
}

void SessionFlow::holdReview(bool isHeld) {
    isHeld_ = isHeld;
    if (decision_) startReviewTime();
}

void SessionFlow::keepShot() { decide(Decision::Keep); }
void SessionFlow::retakeShot() { decide(Decision::Retake); }

// Only the first answer counts, however often the guest taps.
void SessionFlow::decide(Decision decision) {
    if (!decision_) return;
    reviewTime_.cancel();
    secondsLeft_ = 0;
    // Moved out and cleared before it is finished, so that whatever wakes up, or a second tap,
    // finds no open question.
    QPromise<Decision> open = std::move(*decision_);
    decision_.reset();
    open.addResult(decision);
    open.finish();
    emit changed();
}

void SessionFlow::shootAgain(int slot) {
    if (stage_ != Stage::Ready || slot < 0 || slot >= int(shots_.size())) return;
    // Only marks the slot. Its old photo stays until a new one is taken, so keepOldShots() can
    // still go back.
    again_ = slot;
    slot_ = slot;
    emit changed();
}

// True if a complete set stands again, either the one from before the change of design or the
// present one without its retake. Otherwise the session goes on at the first empty slot.
bool SessionFlow::keepOldShots() {
    if (!again_ && !earlier_) return false;
    if (earlier_) takeBack(*std::exchange(earlier_, std::nullopt));
    again_.reset();
    if (isComplete()) {
        abandonShot();
        sinceCompleted_.start();
        setStage(Stage::Ready);
        emit completed();
        return true;
    }
    slot_ = nextSlot();
    emit changed();
    return false;
}

void SessionFlow::put(int slot, SessionShotPtr shot) {
    // Tells followRetouch() not to show the old photo when its retouching ends.
    if (shots_[slot]) shots_[slot]->isReplaced = true;
    shots_[slot] = std::move(shot);
    // With a photo in the new design there is no way back to the earlier set, and an AI choice
    // made for the old photos no longer fits.
    earlier_.reset();
    aiChoice_ = {};
}

int SessionFlow::nextSlot() const {
    // A slot to be shot again goes first, then the first empty one: with only the middle of three
    // missing, the result is 1. A full set gives -1.
    if (again_) return *again_;
    const auto missing = std::find(shots_.begin(), shots_.end(), nullptr);
    return missing == shots_.end() ? -1 : int(missing - shots_.begin());
}

// Photos already kept stay in their slots, so the next shoot() goes on where this one failed.
void SessionFlow::fail(const QString &key) {
    camera_.hold(false);
    countdown_ = 0;
    error_ = key;
    setStage(Stage::Ready);
}

void SessionFlow::setStage(Stage stage) {
    stage_ = stage;
    // Sent even if the stage is the same, since countDown() relies on it to show each new second.
    emit changed();
}

// For work that nobody waits for: what it throws ends up in the log only.
void SessionFlow::detach(QCoro::Task<> task) {
    async::detach(this, std::move(task),
                  [](const Problem &problem) { qWarning().noquote() << "[SessionFlow]" << problem.logged(); });
}
