#include "console_screens/current_event_model.h"

#include "core/still_here.h"
#include "guest_screens/start/template_selection_model.h"

#include <QPointer>

CurrentEventModel::CurrentEventModel(EventService &events, EventOfToday &today, Navigator &navigator,
                                     NoticeService &notices)
    : events_(events), today_(today), navigator_(navigator), notices_(notices) {
    connect(&events_, &EventService::changed, this, &CurrentEventModel::changed);
    connect(&events_, &EventService::activeEventChanged, this, &CurrentEventModel::changed);
    async::detach(this, today_.follow(), [](const Problem &) {}); // the start tells what is wrong
}

QString CurrentEventModel::name() const {
    const Event *event = events_.activeEvent();
    return event ? event->name : QString();
}

QString CurrentEventModel::date() const {
    const Event *event = events_.activeEvent();
    return event ? event->date.toString("yyyy.MM.dd") : QString();
}

QString CurrentEventModel::place() const {
    const Event *event = events_.activeEvent();
    return event ? event->location : QString();
}

void CurrentEventModel::start() {
    if (events_.events().isEmpty()) return openEvents();
    if (std::exchange(starting_, true)) return;
    async::detach(this, startNow(), [this](const Problem &problem) {
        starting_ = false;
        notices_.problem(problem.text());
    });
}

QCoro::Task<> CurrentEventModel::startNow() {
    const QPointer self = this;
    const auto isHere = stillHere(navigator_);
    const bool isClear = co_await today_.openForOperator();
    if (!self) co_return;
    if (isClear && isHere()) {
        auto opening = openTemplates(today_, events_, navigator_);
        co_await opening;
        if (!self) co_return;
    }
    starting_ = false;
    if (!isClear && isHere()) openEvents();
}
