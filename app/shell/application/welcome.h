#pragma once

#include "guest_screens/start/welcome_model.h"
#include "shell/application/session.h"
#include "shell/application/sounds.h"

// The guests' way in: what invites them, and the choice of a template.
struct WelcomeRoom {
    WelcomeRoom(Core &core, EventsRoom &events, TemplateRoom &templates, CamerasRoom &cameras, SoundRoom &sounds,
                SessionRoom &session, PhoneRoom &phones);

    const std::function<std::unique_ptr<WelcomeModel>()> makeModel; // for the start page
};
