/*
 * Makes one guest's print in up to two rounds: first without the AI, then, if styles were chosen,
 * with the frames the AI has painted. Each start raises `run_`, and a coroutine that finds another
 * number after a wait drops its result, so only the newest run changes what is shown. take() shows
 * a result and starts storing it at once. Two timers watch over composing: one for the cue that it
 * takes a while, one for the guest's patience. Coroutines hold a shared pointer to the object,
 * which must therefore be owned by one before compose() or choose() is called.
 */
#include "session/guest_print.h"

#include "base/worker.h"
#include "session/shot_photo.h"

using namespace std::chrono_literals;

namespace {

constexpr int screenSide = 1600;

void log(const QString &problem) { qWarning().noquote() << "[ComposePreview]" << problem; }
void logProblem(const Problem &problem) { log(problem.logged()); }

} // namespace

GuestPrint::GuestPrint(SessionFlow &session, SessionFolder &folder, PreComposition &composition,
                       CompositeVariants &variants, AiStyle &ai, NoticeService &notices, const LocaleService &locale,
                       std::chrono::milliseconds patience)
    : session_(session), folder_(folder), composition_(composition), variants_(variants), ai_(ai), notices_(notices),
      locale_(locale), design_(session.design()), shots_(session.shots()), look_(session.look()),
      recordId_(session.recordId()), group_(folder.group()), choice_(session.aiChoice()) {
    connect(&session_, &SessionFlow::completed, this, &GuestPrint::giveUpReplaced);
    slow_.setSingleShot(true);
    slow_.setInterval(650ms);
    connect(&slow_, &QTimer::timeout, this, [this] { say("processing"); });
    tooSlow_.setSingleShot(true);
    tooSlow_.setInterval(patience);
    // With a print on show, the raised `run_` discards whatever comes late. Without one the run
    // stays valid, and its late result still replaces the error.
    connect(&tooSlow_, &QTimer::timeout, this, [this] {
        composing_ = painting_ = false;
        if (!print_.isEmpty()) ++run_; // the guest is told that the earlier one stays
        fail("合成时间过长");
    });
}

// The first call may use the print composed ahead. A repeated one drops it and the plain print, so
// that everything is made anew.
void GuestPrint::compose() {
    if (run_ > 0) composition_.drop();
    if (run_ > 0 && print_.isEmpty()) group_ = async::Shared<PhotoGroup>(folder_.group()); // it may be what failed
    plain_.reset();
    start();
}

void GuestPrint::choose(const AiChoice &choice) {
    // The same choice is ignored while it is being worked on or already shown. If the AI failed on
    // a frame, showsChoice() is false and the call tries again; `plain_` is kept, so that part
    // isn't repeated.
    if (choice == choice_ && (composing_ || showsChoice())) return;
    choice_ = choice;
    session_.chooseAi(choice);
    start();
}

void GuestPrint::start() {
    ++run_;
    composing_ = true;
    painting_ = false;
    error_.clear();
    slow_.start();
    tooSlow_.start();
    async::detach(this, run(shared_from_this(), run_), logProblem);
    emit changed();
}

// With the timers stopped, patience no longer limits the work.
void GuestPrint::leave() {
    state_ = State::Left;
    slow_.stop();
    tooSlow_.stop();
}

// Whoever goes back to the camera may come home with another photo or with none, or begin a new set. Only a print of
// the same set replaces this one; until then it goes on, since the AI may have been paid for it.
void GuestPrint::giveUpReplaced() {
    // A shot counts if it was replaced by another or is still in the session's set. A wholly new
    // set has neither, so this print is then finished as usual.
    const auto isOfNextPrint = [this](const SessionShotPtr &shot) {
        return shot && (shot->isReplaced || std::ranges::count(session_.shots(), shot) > 0);
    };
    isLatest_ = false;
    if (std::ranges::none_of(shots_, isOfNextPrint)) return;
    leave();
    state_ = State::GivenUp;
    // Makes the runs under way stale; store() looks at the state for itself.
    ++run_;
    composing_ = painting_ = false;
}

bool GuestPrint::isLatest() const { return isLatest_ && session_.recordId() == recordId_; }

// Compares frame ids: if "a" and "b" were to be styled and only "a" was painted, the lists differ.
bool GuestPrint::showsChoice() const {
    return frameStyles(design_, int(shots_.size()), choice_).keys() == styledFrames_;
}

QStringList GuestPrint::taskIds() const {
    QStringList ids;
    for (const SessionShotPtr &shot : shots_)
        if (shot && !shot->taskId.isEmpty()) ids << shot->taskId;
    return ids;
}

QCoro::Task<> GuestPrint::run(Self self, int run) {
    const SessionFolder::Writing writing = self->folder_.startWriting();
    QString problem;
    auto making = makeFor(self, run);
    try {
        co_await making;
    } catch (const std::exception &error) {
        problem = QString::fromUtf8(error.what());
    }
    // A stale run leaves flags and timers alone, as they belong to a newer run or were already
    // settled.
    if (run != self->run_) co_return;
    self->composing_ = self->painting_ = false;
    self->slow_.stop();
    self->tooSlow_.stop();
    if (!problem.isEmpty()) {
        self->fail(problem);
        co_return;
    }
    self->error_.clear(); // it came late
    emit self->changed();
    self->say("processed");
}

// The AI works while the print is made without it.
QCoro::Task<> GuestPrint::makeFor(Self self, int run) {
    if (self->shots_.empty() || std::count(self->shots_.begin(), self->shots_.end(), nullptr))
        throw Problem("还没有拍摄照片");
    const Styles styles = frameStyles(self->design_, int(self->shots_.size()), self->choice_);
    std::optional<async::Shared<PhotoLook>> painting;
    // Begun before the plain print is awaited, so that the two overlap.
    if (!styles.isEmpty()) painting.emplace(paint(self, styles));
    if (!self->plain_) self->plain_.emplace(make(self, self->look_));
    // A future of its own, since compose() may reset `plain_` during the wait.
    const QFuture<Made> plainMade = self->plain_->future();
    const Made plain = co_await plainMade;
    if (run != self->run_) co_return;
    // A guest who already has a print keeps seeing it until the AI is done; the plain one comes
    // forward only if there is nothing else to show.
    if (!painting || self->print_.isEmpty()) self->take(plain);
    if (!painting) co_return;

    self->painting_ = true;
    self->slow_.stop();
    // The AI may take minutes, so patience pauses here and starts afresh for composing the styled
    // print, unless the guest has left.
    self->tooSlow_.stop();
    emit self->changed();
    const QFuture<PhotoLook> painted = painting->future();
    const PhotoLook look = co_await painted;
    if (run != self->run_) co_return;
    if (self->state_ == State::Open) self->tooSlow_.start();
    self->tellOfAi(styles.size(), look.framePictures.size());
    // Nothing was painted, so the plain print is the result, unless it is on show already.
    if (look.framePictures.isEmpty()) {
        if (self->print_ != plain.print) self->take(plain);
        co_return;
    }
    auto making = make(self, look);
    const Made styled = co_await making;
    if (run == self->run_) self->take(styled);
}

QCoro::Task<GuestPrint::Made> GuestPrint::make(Self self, PhotoLook look) {
    const QFuture<PhotoGroup> ready = self->group_.future();
    const PhotoGroup group = co_await ready;
    auto taking = self->composition_.take(self->design_, self->shots_, look, group);
    const QByteArray print = co_await taking;
    // Decoding a print is slow, so the screen's smaller picture is made in a worker.
    auto reading = async::inWorker([print] { return screenPicture(print, {}, screenSide); });
    const QImage picture = co_await reading;
    co_return Made{look, print, picture};
}

// The look with the pictures that the AI has made.
QCoro::Task<PhotoLook> GuestPrint::paint(Self self, Styles styles) {
    auto waiting = PreComposition::retouched(self->shots_);
    const QList<QByteArray> photos = co_await waiting;
    auto painting = self->ai_.stylizeFrames(self->design_, photos, styles);
    const AiStyle::Frames frames = co_await painting;
    qInfo().noquote() << "[ComposePreview] AI 按画框应用:" << styles.values().join(' ')
                      << "失败=" + frames.failed.join(' ');
    PhotoLook look = self->look_;
    // Only painted frames enter the look; their number is what tellOfAi() compares with the wish.
    for (auto frame = frames.pictures.begin(); frame != frames.pictures.end(); ++frame)
        look.framePictures[frame.key()] = {*frame, styles[frame.key()]};
    co_return std::move(look);
}

QList<int> GuestPrint::styledPhotos() const {
    QList<int> photos;
    for (const TemplateElement &frame : design_.elements)
        if (styledFrames_.contains(frame.id)) photos << slotIndexOf(frame);
    return photos;
}

void GuestPrint::take(const Made &made) {
    print_ = made.print;
    styledFrames_ = made.look.framePictures.keys();
    picture_ = made.picture;
    const bool isPlain = made.look.framePictures.isEmpty();
    // A styled print waits for the plain one's path, so that storing it spares that file. There
    // always is one: the first print taken is plain, because makeFor() takes it whenever none is
    // shown.
    stored_.emplace(store(shared_from_this(), made, isPlain ? QFuture<QString>() : plainStored_->future()));
    if (isPlain) plainStored_ = stored_;
}

QCoro::Task<QString> GuestPrint::store(Self self, Made made, QFuture<QString> plain) {
    const SessionFolder::Writing writing = self->folder_.startWriting();
    // Noted before the waits: a guest who leaves during them has already seen the print and needs
    // no notice.
    const bool isLate = self->state_ == State::Left;
    QString path;
    try {
        QString plainPath;
        if (plain.isValid()) plainPath = co_await plain;
        // Checked after the wait, as the print may have been given up meanwhile. That is no
        // failure, so nobody is told.
        if (self->state_ == State::GivenUp) co_return QString();
        const CompositeVariants::Print print{.jpeg = made.print,
                                             .group = self->group_.future().result(),
                                             .design = self->design_,
                                             .taskIds = self->taskIds(),
                                             .recordId = self->recordId_,
                                             .look = made.look,
                                             .plainPath = plainPath};
        auto storing = self->variants_.store(print);
        path = co_await storing;
    } catch (const std::exception &error) {
        log(QStringLiteral("合成图落盘失败(non-fatal): ") + error.what());
    }
    if (path.isEmpty())
        self->notices_.problem(self->locale_.text("picture_unsaved"));
    else if (isLate && !self->composing_ && self->session_.stage() == SessionFlow::Stage::Closed) // nobody poses
        self->notices_.tellGuests("notice_picture_ready", NoticeService::Success);
    co_return path;
}

// Reached from a failed run or from the patience timer. An error is kept only if there is no
// print; otherwise the earlier one stays on show.
void GuestPrint::fail(const QString &reason) {
    log("❌ 合成失败: " + reason);
    if (print_.isEmpty()) error_ = reason;
    emit changed();
    say("composeFailed");
    if (state_ == State::Left)
        notices_.problem(locale_.text("picture_unfinished"));
    else if (!print_.isEmpty())
        notices_.tellGuests("notice_old_picture_kept", NoticeService::Problem);
}

// The store's credit may be used up, which the operator can mend for all who come later.
void GuestPrint::tellOfAi(qsizetype wished, qsizetype painted) const {
    // The warning follows each outcome. Of 3 frames wished, 3 painted give it an empty text, 2
    // tell the guest of a partial failure, and 0 of a complete one.
    if (painted == wished) return notices_.warn("ai", {});
    if (state_ == State::Open) notices_.tellGuests(painted == 0 ? "notice_ai_failed" : "notice_ai_partly_failed");
    notices_.warn("ai", locale_.text("alarm_ai_failed", {{"reason", ai_.problem()}}));
}

void GuestPrint::say(const char *cue) const {
    if (state_ == State::Open) session_.cues().say(cue);
}
