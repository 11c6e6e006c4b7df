#include "shell/application/session.h"

#include "guest_screens/compose/compose_preview_model.h"

SessionRoom::SessionRoom(Core &core, EventsRoom &events, TemplateRoom &templates, CamerasRoom &cameras,
                         BeautyRoom &beauty, PrintingRoom &printing)
    : folder(events.events, events.archive, events.tasks), camera(cameras.hub, cameras.config),
      composition(templates.composer, folder, events.numbering),
      variants(events.archive, events.composites, events.tasks, records, core.paths.dataFolder() + "/prints"),
      flow(camera, folder, beauty.session, composition, records, core.config) {
    QObject::connect(&flow, &SessionFlow::photoNotSaved, &core.notices, [&core](const QString &reason) {
        core.notices.show("照片未能保存：" + reason, NoticeService::Problem, std::chrono::seconds(10));
    });
    addPrintPage(core, events, printing);
}

void SessionRoom::addPrintPage(Core &core, EventsRoom &events, PrintingRoom &printing) {
    const ComposeReviewPrinting::Services services{printing.service, printing.profiles, events.sidecars, records,
                                                   core.notices};
    core.routes.setPage(
        "/compose", "GuestScreens/compose/ComposePreviewPage", [this, &core, services](const QVariantMap &) {
            const auto print = std::make_shared<ComposePreviewFlow>(flow, folder, composition, variants, core.notices);
            return std::make_unique<ComposePreviewModel>(flow, print, services, core.config, core.navigator);
        });
}
