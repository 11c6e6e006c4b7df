#include "shell/application/beauty.h"

#include "beauty/beauty_page_model.h"

static void setBack(BeautyChoices &choices) {
    const BeautyChoices before = std::exchange(choices, {});
    choices.customPresets = before.customPresets;
    choices.damagedPresets = before.damagedPresets;
}

BeautyRoom::BeautyRoom(Core &core, TemplateRoom &templates)
    : settings(core.preferences), composer_(templates.composer) {
    core.startup.add(StartupStep::Configuration, [this] { return settings.load(); });
    core.exit.add([this] { return settings.saveAdjusted(); });
    core.factoryReset.add([this] { return FactoryReset::saved(settings.change(setBack)); });
    core.startup.add(StartupStep::BeautyPreview, [this] { return service.warmUp(); });
    core.routes.setPage("/beauty-filter", "Beauty/BeautyPage", [this, &core](PageHandle &) {
        return std::make_unique<BeautyPageModel>(settings, service, core.notices);
    });
}

LiveRetouch BeautyRoom::liveRetouch() {
    return {.settings = [this] { return follow.revision(); },
            .isBusy = [this] { return session.isRunning() || composer_.isBusy() || live.isBusy(); },
            .retouch = [this](QByteArray jpeg, QString stream) { return follow.retouch(jpeg, stream); }};
}
