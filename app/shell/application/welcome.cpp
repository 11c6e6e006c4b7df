/*
 * Offers the guests' first pages: a factory for the start page's model, kept for others to call,
 * and the routes for the screensaver settings and the choice of a template. The models share the
 * session's camera and the live picture with the rest of the booth.
 */
#include "shell/application/welcome.h"

#include "guest_screens/carousel/screensaver_model.h"
#include "guest_screens/phone/phone_screens.h"
#include "guest_screens/start/template_selection_model.h"

WelcomeRoom::WelcomeRoom(Core &core, EventsRoom &events, TemplateRoom &templates, CamerasRoom &cameras,
                         SoundRoom &sounds, SessionRoom &session, PhoneRoom &phones)
    : makeModel([&] {
          // The [&] around this refers to the rooms themselves, since the constructor's parameters
          // are references. A parameter taken by value would be gone when the function is called
          // later.
          return std::make_unique<WelcomeModel>(events.events, events.today, events.carousel, cameras.live,
                                                session.camera, core.navigator);
      }) {
    core.routes.setPage("/screensaver", "GuestScreens/carousel/ScreensaverSettingsPage", [&](PageHandle &) {
        return std::make_unique<ScreensaverModel>(events.carousel, core.notices, core.locale, core.navigator);
    });
    core.routes.setPage("/template-select",
                        {"GuestScreens/start/TemplateSelectionPage", "page_template_select", RouteTable::Guests},
                        [&](PageHandle &page) {
                            events.recount(); // while nobody takes photos
                            auto model = std::make_unique<TemplateSelectionModel>(
                                templates.templates, cameras.live, session.camera, sounds.sounds, core.navigator,
                                page.arguments(), core.patience);
                            // Needs the finished model, so it comes after make_unique. Returning
                            // the pointer hands over ownership but does not move the object, so
                            // the address given here stays right.
                            phones.booth.add(model.get(), templatesOnPhones(phones.booth, *model, page));
                            return model;
                        });
}
