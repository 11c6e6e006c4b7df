/*
 * Loads the looks and beauty settings at startup, saves adjustments at exit, and opens the
 * retouching page under two routes. While that page is open the cameras' live pictures rest,
 * through a hook that the cameras' room fills in later. The same settings feed the retouching of
 * live pictures, which liveRetouch hands to the cameras as a set of functions.
 */
#include "shell/application/beauty.h"

#include "beauty/beauty_page_model.h"

// Returns the choices to their defaults but keeps both preset lists, the damaged ones included.
// The exchange hands out the old choices while putting fresh ones in their place.
static void setBack(BeautyChoices &choices) {
    const BeautyChoices before = std::exchange(choices, {});
    choices.customPresets = before.customPresets;
    choices.damagedPresets = before.damagedPresets;
}

BeautyRoom::BeautyRoom(Core &core, EventsRoom &events, TemplateRoom &templates)
    : filters(AppPaths::shipped("assets/filters/didur"), core.paths.dataFolder() + "/filters"),
      settings(core.preferences, filters), service(core.paths.dataFolder() + "/graphics_chip_at_work"),
      composer_(templates.composer) {
    core.installGuard.add(
        [this] { return QString(session.isRunning() || composer_.isBusy() ? "update_busy_photos" : ""); });
    core.startup.add(StartupStep::Configuration, [this] { return settings.load(); });
    core.startup.add(StartupStep::FilmLooks, [this] { return filters.loadFilms(); });
    core.startup.add(StartupStep::CustomLooks, [this] { return filters.custom().load(); });
    core.exit.add([this] { return settings.saveAdjusted(); });
    core.factoryReset.add([this] { return FactoryReset::saved(settings.change(setBack)); });
    core.startup.add(StartupStep::BeautyPreview, [this, &core] {
        if (service.isChipResting()) core.notices.warn("graphics chip", core.locale.text("beauty_chip_rests"));
        return service.warmUp();
    });
    for (const char *route : {"/beauty-filter", "/beauty"})
        core.routes.setPage(route, {"Beauty/BeautyPage", "beauty_title"},
                            [this, &core, &events](PageHandle &page) { return openPage(core, events, page); });
}

static QCoro::Task<QString> photosOf(EventsRoom &events) {
    const Event *event = events.today.event();
    if (!event) co_return QString();
    // The event pointer is read before the coroutine first waits and not afterwards, so a change
    // of today's event meanwhile can't leave it dangling here.
    auto finding = events.folders.ensure({event->id, event->name});
    co_return co_await finding;
}

std::unique_ptr<QObject> BeautyRoom::openPage(Core &core, EventsRoom &events, PageHandle &page) {
    const BeautyPageModel::Place place{.sample = AppPaths::shipped("assets/ai_styles/none.jpg"),
                                       .photoFolder = [&events] { return photosOf(events); },
                                       .photo = page.arguments()["photo"].toString()};
    auto model = std::make_unique<BeautyPageModel>(
        BeautyPageModel::Services{settings, service, core.notices, core.locale, core.navigator}, page, place);
    restCameras(true);
    // destroyed comes from the QObject destructor, when the model's own part is already gone, so
    // the handler touches the room and not the model. It saves what was adjusted without waiting,
    // drops a failure, and lets the live pictures run again.
    QObject::connect(model.get(), &QObject::destroyed, &core.navigator, [this, &trace = core.windowTrace] {
        trace.write("beauty: dispose 开始");
        async::detach(&settings, settings.saveAdjusted(), [](const Problem &) {});
        restCameras(false);
        trace.write("beauty: dispose 结束");
    });
    return model;
}

// The functions keep references to this room and to `display`, so both must outlive the cameras'
// use of them. The rotation is read at each call, so a new setting counts from the next picture.
LiveRetouch BeautyRoom::liveRetouch(const PreviewDisplaySettings &display) {
    return {.settings = [this] { return follow.revision(); },
            .isBusy = [this] { return service.isAtWork() || composer_.isBusy() || live.isBusy(); },
            .retouch = [this, &display](QByteArray jpeg,
                                        QString stream) { return follow.retouch(jpeg, stream, display.rotation()); }};
}
