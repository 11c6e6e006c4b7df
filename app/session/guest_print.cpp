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
                       CompositeVariants &variants, NoticeService &notices, const LocaleService &locale,
                       std::chrono::milliseconds patience)
    : session_(session), folder_(folder), composition_(composition), variants_(variants), notices_(notices),
      locale_(locale), design_(session.design()), shots_(session.shots()), look_(session.look()),
      recordId_(session.recordId()), group_(folder.group()) {
    slow_.setSingleShot(true);
    slow_.setInterval(650ms);
    connect(&slow_, &QTimer::timeout, this, [this] { say("processing"); });
    tooSlow_.setSingleShot(true);
    tooSlow_.setInterval(patience);
    connect(&tooSlow_, &QTimer::timeout, this, [this] {
        composing_ = false;
        if (!print_.isEmpty()) ++run_; // the guest is told that the earlier one stays
        fail("合成时间过长");
    });
}

void GuestPrint::compose() {
    if (run_ > 0) composition_.drop();
    if (run_ > 0 && print_.isEmpty()) group_ = async::Shared<PhotoGroup>(folder_.group()); // it may be what failed
    ++run_;
    composing_ = true;
    error_.clear();
    slow_.start();
    tooSlow_.start();
    emit changed();
    async::detach(this, run(shared_from_this(), run_), logProblem);
}

void GuestPrint::leave() {
    leftWhileComposing_ = composing_;
    isOpen_ = false;
    slow_.stop();
    tooSlow_.stop();
}

QStringList GuestPrint::taskIds() const {
    QStringList ids;
    for (const SessionShotPtr &shot : shots_)
        if (shot && !shot->taskId.isEmpty()) ids << shot->taskId;
    return ids;
}

QCoro::Task<> GuestPrint::run(Self self, int run) {
    QByteArray print;
    QImage picture;
    QString problem;
    try {
        auto taking = takePrint(self);
        print = co_await taking;
        auto reading = async::inWorker([print] { return screenPicture(print, {}, screenSide); });
        picture = co_await reading;
    } catch (const std::exception &error) {
        problem = QString::fromUtf8(error.what());
    }
    if (run != self->run_) co_return;
    self->composing_ = false;
    self->slow_.stop();
    self->tooSlow_.stop();
    if (!problem.isEmpty()) {
        self->fail(problem);
        co_return;
    }
    self->error_.clear(); // it came late
    self->print_ = print;
    self->picture_ = picture;
    self->stored_.emplace(store(self));
    emit self->changed();
    self->say("processed");
}

QCoro::Task<QByteArray> GuestPrint::takePrint(Self self) {
    const PreComposition::Shots &shots = self->shots_;
    if (shots.empty() || std::count(shots.begin(), shots.end(), nullptr)) throw Problem("还没有拍摄照片");
    const QFuture<PhotoGroup> ready = self->group_.future();
    const PhotoGroup group = co_await ready;
    auto taking = self->composition_.take(self->design_, shots, self->look_, group);
    co_return co_await taking;
}

QCoro::Task<QString> GuestPrint::store(Self self) {
    QString path;
    try {
        const QFuture<PhotoGroup> group = self->group_.future();
        const CompositeVariants::Print print{self->print_,    group.result(),  self->design_.id,
                                             self->taskIds(), self->recordId_, self->look_};
        auto storing = self->variants_.store(print);
        path = co_await storing;
    } catch (const std::exception &error) {
        log(QStringLiteral("合成图落盘失败(non-fatal): ") + error.what());
    }
    if (path.isEmpty())
        self->notices_.problem(self->locale_.text("picture_unsaved"));
    else if (self->leftWhileComposing_)
        self->notices_.tellGuests("notice_picture_ready", NoticeService::Success);
    co_return path;
}

void GuestPrint::fail(const QString &reason) {
    log("❌ 合成失败: " + reason);
    if (print_.isEmpty()) error_ = reason;
    emit changed();
    say("composeFailed");
    if (!print_.isEmpty())
        notices_.tellGuests("notice_old_picture_kept", NoticeService::Problem);
    else if (leftWhileComposing_) {
        notices_.tellGuests("notice_picture_failed", NoticeService::Problem);
        notices_.problem(locale_.text("picture_unfinished"));
    }
}

void GuestPrint::say(const char *cue) const {
    if (isOpen_) session_.cues().say(cue);
}
