#include "shell/application/session.h"

#include "guest_screens/capture_screen_model.h"
#include "guest_screens/compose/compose_preview_model.h"

SessionRoom::SessionRoom(Core &core, EventsRoom &events, TemplateRoom &templates, CamerasRoom &cameras,
                         BeautyRoom &beauty, PrintingRoom &printing)
    : folder(events.events, events.archive, events.tasks), camera(cameras.hub, cameras.config),
      composition(templates.composer, folder, events.numbering),
      variants(events.archive, events.composites, events.tasks, records, events.sidecars,
               core.paths.dataFolder() + "/prints"),
      flow(camera, folder, beauty.session, composition, records, core.config),
      entrance(flow, events.events, templates.templates) {
    const auto warn = [&core](const QString &text) {
        core.notices.tellGuests("notice_photo_unsaved", NoticeService::Problem, std::chrono::seconds(10));
        core.notices.show(text, NoticeService::Problem, std::chrono::seconds(10));
    };
    QObject::connect(&folder, &SessionFolder::heldChanged, &events.folders, [&events](int photos) {
        const QString problem = photos ? QString("%1 张照片还未保存，请勿关机").arg(photos) : QString();
        events.folders.setProblem(EventFolders::Unsaved, problem);
    });
    QObject::connect(&folder, &SessionFolder::photoHeld, &core.notices,
                     [warn](const QString &reason) { warn("照片暂时无法保存，请勿关机，系统会自动重试：" + reason); });
    QObject::connect(&folder, &SessionFolder::photoLost, &core.notices,
                     [warn] { warn("未保存的照片过多，最早的一张已丢失，请立即检查磁盘"); });
    // A disk that hangs must not keep the rest from being saved.
    core.exit.add([this] { return async::withTimeout(folder.saveHeld(), std::chrono::seconds(2)); });
    core.navigator.setEntrance("/session-flow",
                               [this](const QVariantMap &arguments) { return entrance.open(arguments); });
    core.routes.setPage("/session-flow", "GuestScreens/CaptureScreen", [&, this](PageHandle &) {
        const Event *event = events.events.activeEvent();
        return std::make_unique<CaptureScreenModel>(flow, camera, cameras.live, core.navigator,
                                                    event ? event->name : QString());
    });
    addPrintPage(core, printing);
}

void SessionRoom::addPrintPage(Core &core, PrintingRoom &printing) {
    const ComposeReviewPrinting::Services services{printing.service, printing.profiles, variants, core.notices};
    // "Sent" is not "printed": a guest may be waiting at the printer.
    QObject::connect(&printing.service, &PrinterService::jobEnded, &core.notices, [&core](const PrintJob &job) {
        if (job.status != PrintJobStatus::Error || !job.paperAttempted) return;
        if (originOf(job.sessionRef) != PrintOrigin::Guest) return;
        core.notices.tellGuests("notice_print_incomplete", NoticeService::Problem, std::chrono::seconds(10));
        core.notices.show("照片没有打印完成：" + job.outputMessage, NoticeService::Problem, std::chrono::seconds(10));
    });
    core.routes.setPage("/compose", "GuestScreens/compose/ComposePreviewPage", [this, &core, services](PageHandle &) {
        const auto print = std::make_shared<GuestPrint>(flow, folder, composition, variants, core.notices);
        return std::make_unique<ComposePreviewModel>(flow, print, services, core.config, core.navigator);
    });
}
