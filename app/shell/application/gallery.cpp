/*
 * Builds the gallery's services for finding, printing, importing and restyling photos, and opens
 * them through pages for the operator and for guests. The pages share these services, so an import
 * or a restyling belongs to the room and not to one page. One test, whether such work is running,
 * keeps guests from being sent home, an update from starting and the recycle bin from touching
 * files. The room also tells the print service how to choose printers for a reprint.
 */
#include "shell/application/gallery.h"

#include "gallery/photo_group_model.h"
#include "gallery/session_history_model.h"
#include "guest_screens/start/template_selection_model.h"
#include "ui/guest_patience.h"

#include <QDir>

static void logProblem(const Problem &problem) { qWarning().noquote() << "[Gallery]" << problem.logged(); }

// import is built from imports and prints, so both must stay declared before it.
GalleryRoom::GalleryRoom(Core &core, EventsRoom &events, PrintingRoom &printing, TemplateRoom &templates,
                         BeautyRoom &beauty, AiRoom &ai, SessionRoom &session)
    : service(events.events, events.folders, events.composites, events.sidecars, printing.history,
              core.paths.cacheFolder() + "/gallery_list_v1"),
      prints({{printing.service, printing.profiles, core.notices, core.locale}, templates.templates, events.events}),
      imports(events.events, events.today, events.archive, events.numbering, events.composites, events.folders),
      import(imports, prints), rebeauty({events.archive, events.numbering, events.composites, events.folders,
                                         events.events, beauty.service, templates.composer}),
      styled({ai.styles, templates.composer, templates.templates, events.events, events.folders, session.variants}) {
    // Goes to the kiosk's home and opens the templates of today's event only if that led to the
    // start page; with another home, the guest stays there.
    const auto returnToCamera = [&core, &events] {
        core.navigator.enterKioskHome();
        if (core.navigator.currentRoute() == Navigator::startPage) openTemplates(events.today, core.navigator);
    };
    const AiEffectModel::Services styles{styled, prints.desk(), returnToCamera};
    // The bundle ends with this constructor, so the page factories below take copies of it.
    const GalleryPageModel::Services services{
        service,
        prints,
        events.events,
        core.notices,
        core.navigator,
        {{{templates.composer, beauty.service, beauty.settings}, import, prints, QDir::tempPath(), styles},
         imports,
         events.events,
         templates.templates},
        {rebeauty, events.events, templates.templates, core.navigator, prints.desk(),
         [&beauty](const QVariantMap &settings) { return beauty.settings.lookOf(settings); }},
        styles};
    core.routes.setPage("/gallery", "Gallery/GalleryPage",
                        [services](PageHandle &) { return std::make_unique<GalleryPageModel>(services); });
    // The next guests find no photos of those who have gone. Whoever waits for a print is still there.
    const auto isWriting = [this] { return import.total() > 0 || rebeauty.isRunning() || styled.isRunning(); };
    const auto goHome = [&core] { core.navigator.enterKioskHome(); };
    core.routes.setPage("/kiosk-gallery", {"Gallery/KioskGalleryPage", "gallery_title", RouteTable::Guests},
                        [&core, services, isWriting, goHome](PageHandle &page) {
                            auto model = std::make_unique<GalleryPageModel>(services);
                            // Returning the model moves only the owning pointer, not the object,
                            // so this plain pointer stays good for as long as the model lives.
                            // Besides the room's own work, the import of this page counts as busy.
                            const auto isBusy = [isWriting, model = model.get()] {
                                return isWriting() || model->import()->isBusy();
                            };
                            new GuestPatience(page, core.patience, *model, isBusy, goHome);
                            return model;
                        });
    core.workbenchCards.add(WorkbenchPlace::QuickStart, "Gallery/ImportPhotosButton", [services](PageHandle &) {
        return std::make_unique<ImportModel>(services.import, [] { return QString(); }); // into the present event
    });
    core.routes.setPage("/photo-group", {"Gallery/PhotoGroupPage", "group_detail_title", RouteTable::FullWindow},
                        [&, this, styles, isWriting, goHome](PageHandle &page) {
                            auto model = std::make_unique<PhotoGroupModel>(service, events.events, events.folders,
                                                                           prints, styles, page);
                            // Guests are sent home from here only in kiosk mode; an operator
                            // outside it may leave the group open.
                            if (core.mode.isKiosk()) new GuestPatience(page, core.patience, *model, isWriting, goHome);
                            return model;
                        });
    core.routes.setPage("/session-history", "Gallery/SessionHistoryPage", [&](PageHandle &) {
        return std::make_unique<SessionHistoryModel>(events.events, templates.templates, core.navigator);
    });
    // The print service exists before the gallery, so the choice of printers is put in from here.
    // It is made anew at each call, from the record, the number of copies and the picture.
    printing.service.setReprintRoute([&](const PrintJobRef &record, int copies, const QByteArray &picture) {
        return printersForReprint(printing.profiles, printing.service, templates.templates, record, copies, picture);
    });
    service.countPrintsOf(printing.service);
    core.installGuard.add([isWriting] { return QString(isWriting() ? "update_busy_photos" : ""); });
    // The event's id is not looked at: while an import into event A runs, the room counts as
    // writing for event B, too.
    events.bin.addWriter([isWriting](const QString &) { return isWriting(); });
    // The repair is detached: the startup step doesn't wait for it, and a failure is only logged.
    core.startup.add(StartupStep::PrintPath,
                     [this] { async::detach(&service, discarded(imports.repair()), logProblem); });
}
