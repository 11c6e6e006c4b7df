#include "shell/application/beauty.h"

#include "beauty/beauty_page_model.h"

BeautyRoom::BeautyRoom(Core &core, TemplateRoom &templates)
    : settings(core.preferences), composer_(templates.composer) {
    QObject::connect(&settings, &BeautySettings::changed, &settings, [this] {
        ++revision_;
        if (!settings.choices().previewFollow) live.stop();
    });
    core.startup.add(StartupStep::Configuration, [this] { return settings.load(); });
    core.startup.add(StartupStep::BeautyPreview, [this] { return service.warmUp(); });
    core.routes.setPage("/beauty-filter", "Beauty/BeautyPage", [this, &core](PageHandle &) {
        return std::make_unique<BeautyPageModel>(settings, service, core.notices);
    });
}

LiveRetouch BeautyRoom::liveRetouch() {
    return {.settings = [this]() -> quint64 {
                const BeautyChoices &choices = settings.choices();
                return choices.autoBeauty && choices.previewFollow && hasBeauty(choices.config) ? revision_ : 0;
            },
            .isBusy = [this] { return session.isRunning() || composer_.isBusy() || live.isBusy(); },
            .retouch = [this](QByteArray jpeg,
                              QString stream) { return live.request(jpeg, settings.choices().config, stream); }};
}
