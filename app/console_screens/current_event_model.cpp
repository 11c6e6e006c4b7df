/*
 * Shows name, date and place of today's event and leads on to the guests' pages. Nothing is stored
 * here: each getter asks anew, and changes of the events are passed on as changed().
 */
#include "console_screens/current_event_model.h"

#include "guest_screens/start/template_selection_model.h"

CurrentEventModel::CurrentEventModel(EventService &events, EventOfToday &today, Navigator &navigator)
    : events_(events), today_(today), navigator_(navigator) {
    connect(&events_, &EventService::changed, this, &CurrentEventModel::changed);
    connect(&events_, &EventService::activeEventChanged, this, &CurrentEventModel::changed);
}

QString CurrentEventModel::name() const {
    const Event *event = today_.event();
    return event ? event->name : QString();
}

QString CurrentEventModel::date() const {
    const Event *event = today_.event();
    return event ? event->date.toString("yyyy.MM.dd") : QString();
}

QString CurrentEventModel::place() const {
    const Event *event = today_.event();
    return event ? event->location : QString();
}

void CurrentEventModel::start() {
    // Only a booth without any events goes to their page. If there are some but none is today's,
    // the templates open all the same.
    if (events_.events().isEmpty()) return openEvents();
    openTemplates(today_, navigator_);
}
