#include "ui/notice_service.h"

NoticeService::NoticeService() {
    end_.setSingleShot(true);
    connect(&end_, &QTimer::timeout, this, [this] { show({}, Info); });
}

void NoticeService::show(const QString &text, Tone tone, std::chrono::milliseconds time, Action action) {
    text_ = text;
    tone_ = tone;
    action_ = std::move(action);
    if (text_.isEmpty())
        end_.stop();
    else
        end_.start(time);
    emit changed();
}

void NoticeService::act() {
    const Action action = std::move(action_);
    show({}, Info);
    if (action.run) action.run();
}
