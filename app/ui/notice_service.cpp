/*
 * Keeps the notice on screen in shown_ and the operator's unread ones in waiting_. Each notice
 * runs on the timer end_; when it fires, presentNext() brings up the next waiting one, or clears
 * the screen if none waits or guests are present. An empty text in shown_ means that nothing is on
 * screen.
 */
#include "ui/notice_service.h"

NoticeService::NoticeService() {
    end_.setSingleShot(true);
    connect(&end_, &QTimer::timeout, this, &NoticeService::presentNext);
}

void NoticeService::show(const QString &text, Tone tone, std::chrono::milliseconds time, Action action) {
    tellOperator({text, tone, time, std::move(action)}, !guestsPresent_);
}

void NoticeService::Answer::show(const QString &text, Tone tone, std::chrono::milliseconds time) const {
    service_->tellOperator({text, tone, time}, !service_->guestsPresent_ || service_->page_ == page_);
}

void NoticeService::warn(const QString &thing, const QString &text) {
    // Only waiting notices are withdrawn; one already on screen runs to its end.
    if (text.isEmpty())
        waiting_.removeIf([&thing](const Notice &notice) { return notice.thing == thing; });
    else
        tellOperator({.text = text, .tone = Problem, .time = std::chrono::seconds(10), .thing = thing},
                     !guestsPresent_);
}

void NoticeService::tellOperator(const Notice &notice, bool isThere) {
    const auto saysTheSame = [&notice](const Notice &other) {
        return other.text == notice.text || (!other.thing.isEmpty() && other.thing == notice.thing);
    };
    const auto earlier = std::find_if(waiting_.begin(), waiting_.end(), saysTheSame);
    // While the operator is away, a notice with the same text or thing is replaced where it
    // stands, so it keeps its turn.
    if (!isThere) {
        if (earlier == waiting_.end())
            waiting_ << notice;
        else
            *earlier = notice;
        return;
    }
    if (earlier != waiting_.end()) waiting_.erase(earlier);
    // What comes now answers the last tap; what the operator hasn't read to its end comes again after it.
    if (shown_.hasWaited && !saysTheSame(shown_)) waiting_.prepend(shown_);
    present(notice);
}

void NoticeService::tellGuests(const QString &key, Tone tone, std::chrono::milliseconds time,
                               const QVariantMap &values) {
    // One from the queue goes back to its front; a fresh one is simply replaced.
    if (shown_.hasWaited) waiting_.prepend(shown_);
    present({.text = key, .tone = tone, .time = time, .forGuests = true, .values = values});
}

void NoticeService::setGuestsPresent(bool present) {
    if (std::exchange(guestsPresent_, present) == present) return;
    if (present)
        hideFromGuests();
    else if (shown_.text.isEmpty())
        presentNext();
}

void NoticeService::setPage(int page) {
    if (std::exchange(page_, page) != page && guestsPresent_) hideFromGuests();
}

// A success was seen well enough; what is wrong must be read.
void NoticeService::hideFromGuests() {
    if (shown_.text.isEmpty() || shown_.forGuests) return;
    if (shown_.hasWaited || shown_.tone == Problem) waiting_.prepend(shown_);
    // Callers make sure that guests are present, so this clears the screen and leaves the queue
    // alone.
    presentNext();
}

void NoticeService::act() {
    // Taken out and cleared before it runs, since the action may show a notice of its own, which
    // must then stay.
    const Action action = std::move(shown_.action);
    shown_ = {};
    if (action.run) action.run();
    if (shown_.text.isEmpty()) presentNext();
}

void NoticeService::present(const Notice &notice) {
    shown_ = notice;
    end_.start(notice.time);
    emit changed();
}

void NoticeService::presentNext() {
    if (!guestsPresent_ && !waiting_.isEmpty()) {
        Notice next = waiting_.takeFirst();
        // Marks it as unread news, so that it returns to the queue if something displaces it.
        next.hasWaited = true;
        present(next);
        return;
    }
    end_.stop();
    shown_ = {};
    emit changed();
}
