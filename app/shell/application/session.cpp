/*
 * Builds a guest's session from the camera to the print and registers its pages. The pages share
 * one flow: the capture page takes the shots, and the compose page makes the print from them. Each
 * change hands the photos, and later the finished print, to the latest group, from which the
 * enhance page, the print result page and the operator's print queue work. While a session is open
 * or its files are being written, the recycle bin is held back; unsaved photos, writing and a
 * running video hold back an update.
 */
#include "shell/application/session.h"

#include "guest_screens/capture_screen_model.h"
#include "guest_screens/compose/compose_preview_model.h"
#include "guest_screens/enhance/enhance_model.h"
#include "guest_screens/phone/phone_screens.h"
#include "guest_screens/start/template_selection_model.h"
#include "print_screens/output/print_output_model.h"

// The code that leads to the photos or the video of the guest at the booth.
static QCoro::Task<> showSession(AlbumQrModel *codes, QCoro::Task<PhotoGroup> finding,
                                 QCoro::Task<> (AlbumQrModel::*show)(QString, BatchId)) {
    // The caller's task finds the group, and show picks the code, for photos or for video. codes
    // is a plain pointer and must outlive both waits.
    const PhotoGroup group = co_await finding;
    auto showing = (codes->*show)(group.event.eventId, group.batch);
    co_await showing;
}

// The photos that a guest has just taken, and the print of them once there is one.
static void keepLatest(const std::vector<SessionShotPtr> &shots, const FinishedPrint &print, FilterPageState &latest) {
    // Empty places among the shots are passed over: three places with the second empty give two
    // photos. With no photo at all nothing is set, so latest keeps the photos and the print that
    // it had.
    QList<QByteArray> photos;
    for (const SessionShotPtr &shot : shots)
        if (shot) photos << shot->best();
    if (!photos.isEmpty()) latest.setGroup(photos, print);
}

// For the operator, who prints nothing of an event that was deleted since.
static QCoro::Task<FinishedPrint> latestPrint(const FilterPageState *latest, const EventService *events) {
    auto colouring = latest->colouredPrint();
    const FinishedPrint print = co_await colouring;
    // Asked after the colouring and not before it, because the event may be deleted while the
    // coroutine waits.
    if (events->isDeleted(print.event.eventId)) throw Problem("最新成片的活动已被删除", "no_print");
    co_return print;
}

SessionRoom::SessionRoom(Core &core, AccountRoom &account, EventsRoom &events, TemplateRoom &templates,
                         CamerasRoom &cameras, CameraControlRoom &control, BeautyRoom &beauty, AiRoom &ai,
                         PrintingRoom &printing, AlbumQrModel &codes, PhoneRoom &phones)
    : folder(events.today, events.archive, events.tasks), camera(cameras.hub, cameras.config),
      composition(templates.composer, folder, events.numbering),
      variants(events.archive, events.composites, events.tasks, records, core.paths.dataFolder() + "/prints"),
      flow(camera, folder, beauty.session, composition, records, core.config),
      gif(flow, folder, composition, events.archive),
      video(cameras.recorder, folder, events.archive,
            [&templates](const Template &design) { return templates.compose.videoOverlay(design); }),
      animations(account.api, account.http, core.paths.dataFolder() + "/capture_anims"),
      entrance(flow, events.today, templates.templates), alarms(folder, events.folders, core.notices, core.locale) {
    // The alarms hear of trouble through signals alone, so the flow, the video, the camera hub and
    // the printers needn't know of them.
    QObject::connect(&flow, &SessionFlow::shotFailed, &alarms, &SessionAlarms::hearOfShot);
    QObject::connect(&video, &SessionVideo::held, &alarms, &SessionAlarms::hearOfVideo);
    QObject::connect(&video, &SessionVideo::lost, &alarms, &SessionAlarms::hearOfLostVideo);
    QObject::connect(&cameras.hub, &CameraHub::cardRefused, &alarms, &SessionAlarms::hearOfCard);
    QObject::connect(&printing.service, &PrinterService::jobEnded, &alarms, &SessionAlarms::hearOfPrint);
    QObject::connect(&printing.service, &PrinterService::jobEnded, &records, &SessionRecords::countPrint);
    // A disk that hangs must leave some time for what comes last, the log.
    core.exit.add([this] { return async::withTimeout(folder.saveHeld(), std::chrono::seconds(2)); });
    // The video has its own two seconds, so photos that hang don't use up its time.
    core.exit.add([this] { return async::withTimeout(video.saveHeld(), std::chrono::seconds(2)); });
    // A video asks the guard before it starts, and the guard is told below of a video that isn't
    // Idle: update and video keep each other out.
    video.setBeforeStart([&core] { core.installGuard.refuseWork(); });
    // Photos that wait to be saved count even when nothing is being written at the moment.
    core.installGuard.add([this] { return QString(unsaved() > 0 || folder.isWriting() ? "update_busy_unsaved" : ""); });
    core.installGuard.add(
        [this] { return QString(video.stage() == SessionVideo::Stage::Idle ? "" : "update_busy_shooting"); });
    // Holds for whatever event is asked about: as long as the flow isn't Closed, and after that
    // until the folder has finished writing.
    events.bin.addWriter(
        [this](const QString &) { return flow.stage() != SessionFlow::Stage::Closed || folder.isWriting(); });
    core.navigator.setEntrance("/session-flow",
                               [this](const QVariantMap &arguments) { return entrance.open(arguments); });
    core.routes.setPage(
        "/session-flow", {"GuestScreens/CaptureScreen", "nav_camera", RouteTable::Guests}, [&, this](PageHandle &page) {
            // May be null: the page then opens without an event's templates and with an empty
            // name.
            const Event *event = eventOf(page, events.events, events.today);
            const Settings &settings = core.config.settings();
            // Stays an empty function unless one of the two cloud settings is on or the album
            // runs. This is decided when the page opens, so a later change counts from the next
            // opening.
            CaptureTools::ShowCode showCode;
            if (settings.vendorCloudEnabled || settings.cloudAutoStart || codes.isAlbumRunning())
                showCode = [&codes, this] { return showSession(&codes, folder.group(), &AlbumQrModel::showSession); };
            // Handed over in either case, unlike the code above. It finds the group by the place
            // of the video, not by the folder's present group.
            const auto showVideoCode = [&codes, this] {
                return showSession(&codes, folder.groupAt(video.place()), &AlbumQrModel::showVideo);
            };
            const CaptureTools::Services services{
                flow,        camera,       video,      control.control, templates.templates,
                core.config, core.notices, animations, showVideoCode,   showCode};
            auto tools = std::make_unique<CaptureTools>(services, event ? event->templateIds : QStringList());
            auto model = std::make_unique<CaptureScreenModel>(std::move(tools), flow, camera, cameras.live,
                                                              core.navigator, event ? event->name : QString(),
                                                              phoneSessionOf(page.arguments()), core.patience);
            // Returning the model moves only the owning pointer, so the address that the phones
            // get here stays good.
            phones.join(*model, page);
            return model;
        });
    // Until the next guest comes, the last one's print may get its style in the gallery, too.
    QObject::connect(&flow, &SessionFlow::groupStarted, &flow, [this, &ai, guest = QString()]() mutable {
        // Clears the styles only when the record changes. The first group of record A differs from
        // the empty start and clears them, a second group of A leaves them, and the first of
        // record B clears them again.
        if (std::exchange(guest, flow.recordId()) != guest) ai.styles.clear();
    });
    addPrintPage(core, printing, ai.styles, beauty.latestGroup, codes, phones);
    // Fills the function that PrintingRoom leaves empty; the print queue and the print result page
    // both get their picture from it.
    printing.latestPrint = [&beauty, &events] { return latestPrint(&beauty.latestGroup, &events.events); };
    // No button leads to this page or to the next: they are opened by their names alone.
    core.routes.setPage("/print-result",
                        {"PrintScreens/output/PrintOutputPage", "page_print_result", RouteTable::Guests},
                        [this, &core, &printing](PageHandle &) {
                            const auto say = [this](const QString &cue) { flow.cues().say(cue); };
                            return std::make_unique<PrintOutputModel>(PrintOutputModel::Booth{
                                {printing.service, printing.profiles, core.notices, core.locale},
                                core.navigator,
                                printing.latestPrint,
                                say});
                        });
    // The latest group follows the flow: here it learns the event of the new group, and the
    // connection below hands it the photos at each change.
    QObject::connect(&flow, &SessionFlow::groupStarted, &beauty.latestGroup,
                     [&latest = beauty.latestGroup](const PhotoGroup &group) { latest.begin(group.event); });
    // The print that is already there is passed back in, so a change in the shots renews the
    // photos without dropping the print.
    QObject::connect(&flow, &SessionFlow::changed, &beauty.latestGroup,
                     [this, &latest = beauty.latestGroup] { keepLatest(flow.shots(), latest.print(), latest); });
    core.routes.setPage(
        "/enhance", {"GuestScreens/enhance/EnhancePage", "enhance_title"}, [&core, &beauty](PageHandle &) {
            return std::make_unique<EnhanceModel>(beauty.latestGroup, beauty.filters, core.notices, core.navigator);
        });
}

// Each opening of the page makes its own GuestPrint on the shared flow. The method's locals end
// before that, so services and showCode are copied into the factory, while the rooms' objects are
// held by reference and must outlive the route.
void SessionRoom::addPrintPage(Core &core, PrintingRoom &printing, AiStyle &styles, FilterPageState &latest,
                               AlbumQrModel &codes, PhoneRoom &phones) {
    const ComposeReviewPrinting::Services services{printing.service, printing.profiles, core.notices, core.locale};
    const auto showCode = [&codes](const PhotoGroup &group) {
        return codes.showSession(group.event.eventId, group.batch);
    };
    core.routes.setPage(
        "/compose", {"GuestScreens/compose/ComposePreviewPage", "compose_title", RouteTable::Guests},
        [this, &core, &styles, &latest, &phones, services, showCode](PageHandle &page) {
            // Shared, because both the page's model and the phones' screen are given it.
            const auto print =
                std::make_shared<GuestPrint>(flow, folder, composition, variants, styles, core.notices, core.locale);
            // The handler holds a plain pointer: a shared one, stored in a connection of the print
            // itself, would keep the print alive for as long as that connection stands.
            QObject::connect(print.get(), &GuestPrint::changed, &latest, [&latest, print = print.get()] {
                // A print that isn't the latest, or is still being composed, must not replace what
                // the other pages work from.
                if (!print->isLatest() || print->isComposing()) return;
                // With no picture yet, finished stays empty and is passed on like that, so an
                // older print isn't kept beside these shots.
                FinishedPrint finished;
                if (!print->print().isEmpty()) finished = {print->print(), print->design(), print->stored()};
                keepLatest(print->shots(), finished, latest);
            });
            // Without a "patience" argument, toInt gives 0.
            auto model = std::make_unique<ComposePreviewModel>(flow, print, services, core.config, core.navigator,
                                                               showCode, phoneSessionOf(page.arguments()),
                                                               page.arguments()["patience"].toInt());
            phones.join(*model, print, page);
            return model;
        });
}
