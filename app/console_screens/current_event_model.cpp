#include "console_screens/current_event_model.h"

#include "core/still_here.h"
#include "events/event_of_today.h"
#include "guest_screens/start/template_selection_model.h"

#include <QPointer>

CurrentEventModel::CurrentEventModel(EventService &events, Navigator &navigator, NoticeService &notices)
    : events_(events), navigator_(navigator), notices_(notices) {
    connect(&events_, &EventService::changed, this, &CurrentEventModel::changed);
    connect(&events_, &EventService::activeEventChanged, this, &CurrentEventModel::changed);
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

// Guests' photos must not get among another party's.
static QStringList plannedForNow(const QList<Event> &events) {
    const QDateTime now = QDateTime::currentDateTime();
    const QDateTime earlier = now.addSecs(-longestBreak);
    QStringList planned;
    for (const Event &event : events) {
        const QDateTime start = scheduleTime(event);
        const bool isOver = event.end ? *event.end < earlier : start.date() < earlier.date();
        if (start.date() <= now.date() && !isOver && isOpen(event.status)) planned << event.id;
    }
    return planned;
}

void CurrentEventModel::start() {
    if (events_.events().isEmpty()) return openEvents();
    if (events_.activeEvent()) return openTemplates();
    const QStringList planned = plannedForNow(events_.events());
    if (planned.isEmpty()) return openTemplates(); // the first photo begins the day's event
    if (planned.size() > 1) return openEvents();
    if (std::exchange(starting_, true)) return;
    async::detach(this, activate(planned.first()), [this](const Problem &problem) {
        starting_ = false;
        notices_.problem(problem.text());
    });
}

QCoro::Task<> CurrentEventModel::activate(QString eventId) {
    const QPointer self = this;
    const auto isHere = stillHere(navigator_);
    auto activating = events_.activate(eventId);
    co_await activating;
    if (!self) co_return;
    starting_ = false;
    if (isHere()) openTemplates();
}

void CurrentEventModel::openTemplates() {
    navigator_.openRoute("/template-select", TemplateSelectionModel::argumentsFor(events_.activeEvent()));
}
