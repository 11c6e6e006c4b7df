#pragma once

#include "core/navigator.h"
#include "events/event_of_today.h"
#include "session/session_flow.h"
#include "templates/template_service.h"

// The way to the capture page: a guest's session begins before it opens, or goes on with photos that are taken again.
// Without a template the choice of one comes first.
class SessionEntrance {
public:
    SessionEntrance(SessionFlow &session, const EventOfToday &today, const TemplateService &templates)
        : session_(session), today_(today), templates_(templates) {}

    static constexpr int allPhotos = -1;

    // `arguments`: retakeIndex, which may be allPhotos, or templateId (else the event's usual one).
    Navigator::Target open(const QVariantMap &arguments);

private:
    SessionFlow &session_;
    const EventOfToday &today_;
    const TemplateService &templates_;
};
