#include "ui/notice_service.h"

NoticeService::NoticeService() {
    end_.setSingleShot(true);
    connect(&end_, &QTimer::timeout, this, &NoticeService::presentNext);
}

void NoticeService::show(const QString &text, Tone tone, std::chrono::milliseconds time, Action action) {
    const Notice notice{text, tone, time, std::move(action)};
    const auto equal = findWaiting(text);
    if (guestsPresent_) {
        if (equal == waiting_.end()) waiting_ << notice;
        return;
    }
    if (equal != waiting_.end()) waiting_.erase(equal);
    // What comes now answers the operator's last tap; what he hasn't read to its end comes again after it.
    if (shown_.hasWaited && shown_.text != text) waiting_.prepend(shown_);
    present(notice);
}

void NoticeService::tellGuests(const QString &key, Tone tone, std::chrono::milliseconds time,
                               const QVariantMap &values) {
    if (shown_.hasWaited) waiting_.prepend(shown_);
    present({.text = key, .tone = tone, .time = time, .forGuests = true, .values = values});
}

void NoticeService::setGuestsPresent(bool present) {
    if (std::exchange(guestsPresent_, present) == present) return;
    const bool isFree = shown_.text.isEmpty();
    if (present && !isFree && !shown_.forGuests) {
        // A success was seen well enough; what is wrong must be read.
        if (shown_.hasWaited || shown_.tone == Problem) waiting_.prepend(shown_);
        presentNext();
    } else if (!present && isFree) {
        presentNext();
    }
}

void NoticeService::act() {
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
        next.hasWaited = true;
        present(next);
        return;
    }
    end_.stop();
    shown_ = {};
    emit changed();
}

QList<NoticeService::Notice>::iterator NoticeService::findWaiting(const QString &text) {
    return std::find_if(waiting_.begin(), waiting_.end(),
                        [&text](const Notice &notice) { return notice.text == text; });
}
