/*
 * Registers the operator's event list, schedule and business overview as pages, and two workbench
 * cards that share one way of making their model. The constructor only bundles services and hands
 * factories to the core; a model is made later, when its factory is called. The factories keep
 * references to the rooms, so the rooms must outlive the routes.
 */
#include "shell/application/event_pages.h"

#include "event_screens/business_overview_model.h"
#include "event_screens/event_list_model.h"
#include "event_screens/recent_events_model.h"
#include "event_screens/schedule_model.h"

EventPagesRoom::EventPagesRoom(Core &core, EventsRoom &events, PrintingRoom &printing, TemplateRoom &templates,
                               AlbumRoom &album, PhotographerRoom &photographer, AlbumScreensRoom &albumScreens) {
    // The code is shown in a detached task whose failure is dropped here: the event list never
    // hears of it.
    const auto showCode = [&codes = albumScreens.codes](const QString &eventId) {
        async::detach(&codes, codes.showEvent(eventId), [](const Problem &) {});
    };
    const PhotographerTabModel::Services photographers{
        album.album,           events.events,        templates.templates,
        photographer.pipeline, photographer.watcher, photographer.uploads,
        photographer.sync,     core.notices,         core.locale};
    const EventEditorModel::Services editor{events.events,          events.today, templates.templates,
                                            core.notices,           core.locale,  core.paths.dataFolder(),
                                            albumScreens.blessings, photographers};
    // editor and showCode are locals and must be copied: the factory runs after this constructor
    // has returned, when a reference to them would dangle.
    core.routes.setPage("/events", "EventScreens/EventListPage", [&, editor, showCode](PageHandle &) {
        return std::make_unique<EventListModel>(
            EventListModel::Services{editor, events.folders, events.bin, printing.profiles, core.navigator, showCode});
    });
    core.routes.setPage("/schedule", "EventScreens/SchedulePage",
                        [&](PageHandle &) { return std::make_unique<ScheduleModel>(events.events, core.navigator); });
    core.routes.setPage("/business-overview", "EventScreens/BusinessOverviewPage", [&](PageHandle &) {
        return std::make_unique<BusinessOverviewModel>(events.events, core.navigator);
    });
    // Each call makes its own model, so the card and the button below share the factory but not a
    // model.
    const auto makeRecent = [&core, editor](PageHandle &) {
        return std::make_unique<RecentEventsModel>(editor, core.navigator);
    };
    core.workbenchCards.add(WorkbenchPlace::RecentEvents, "EventScreens/RecentEventsCard", makeRecent);
    core.workbenchCards.add(WorkbenchPlace::QuickStart, "EventScreens/NewEventButton", makeRecent);
}
