#include "shell/application/welcome.h"

#include "guest_screens/start/template_selection_model.h"

WelcomeRoom::WelcomeRoom(Core &core, EventsRoom &events, TemplateRoom &templates, CamerasRoom &cameras,
                         SoundRoom &sounds, SessionRoom &session)
    : makeModel(
          [&] { return std::make_unique<WelcomeModel>(events.events, cameras.live, session.camera, core.navigator); }) {
    core.routes.setPage("/template-select", "GuestScreens/start/TemplateSelectionPage", [&](PageHandle &page) {
        return std::make_unique<TemplateSelectionModel>(templates.templates, cameras.live, session.camera,
                                                        sounds.sounds, core.navigator, page.arguments());
    });
}
