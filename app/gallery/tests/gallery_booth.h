/*
 * Puts the gallery and its services together for tests and benchmarks, with a printer in memory as
 * the driver. GalleryBooth holds every service as a member, wired through the member initialisers,
 * and its constructor finishes what needs waiting or a callback: the photo folder, the templates,
 * the language, the way of reprints and the counting of sheets. Tests reach into the members
 * directly, and hand the result of services() or styles() to the models under test.
 */
#pragma once

#include "core/tests/shown_page.h"
#include "gallery/gallery_page_model.h"
#include "photos/tests/booth.h"
#include "platform/app_paths/app_paths.h"

#include <QTemporaryDir>

// A printer that takes each job at once, or none while it is off.
struct InstantPrinter : PrintDriver {
    // Tests empty this list to turn the printer off. The services learn of it at their next look.
    QList<PrinterInfo> printers{{.id = "instant:DS620", .name = "DS620 迎宾区", .manufacturer = "DNP"}};
    int jobs = 0;
    QStringList orders;
    int stuck = 0; // so many first ones

    QString id() const override { return "instant"; }
    bool laysOutItself() const override { return true; }
    QCoro::Task<QList<PrinterInfo>> listPrinters() override { co_return QList<PrinterInfo>(printers); }
    // Jobs are named by their count, DS620-1, DS620-2 and so on. jobState() reads the number back
    // from the name, so the form must stay the same in both.
    QCoro::Task<QString> submit(PrintOrder order) override {
        orders << order.jobRef;
        co_return "DS620-" + QString::number(++jobs);
    }
    QCoro::Task<DriverJobState> jobState(QString, QString job) override {
        // With stuck = 1, DS620-1 ends in an error and DS620-2 is done, so a job that is ordered
        // anew gets through.
        const bool isStuck = job.section('-', 1).toInt() <= stuck;
        co_return DriverJobState{isStuck ? PrintJobStatus::Error : PrintJobStatus::Done};
    }
    // An order counts as done once submit() has seen its reference, even if its job was a stuck
    // one. One that never came is still queued.
    QCoro::Task<DriverJobState> stateOfOrder(QString, QString order) override {
        co_return DriverJobState{orders.contains(order) ? PrintJobStatus::Done : PrintJobStatus::Queued};
    }
    QCoro::Task<> cancel(QString, QString) override { co_return; }
};

// The gallery with all that it works with, as the application puts it together.
struct GalleryBooth {
    // It knows the maker's server by BOOTH_SERVER and its certificate; mostly there is none.
    explicit GalleryBooth(const QString &folder, const QString &authority = {}) : booth(folder), http(authority) {
        // The folder must exist before it becomes the root for photos.
        QDir(folder).mkdir("photos");
        booth.setRoot(folder + "/photos");
        async::wait(templates.ensureLoaded());
        // PAGE_LANGUAGE lets the same tests run, and take their pictures, in another language.
        async::wait(locale.choose(qEnvironmentVariable("PAGE_LANGUAGE", "zh-CN")));
        printers.setReprintRoute([this](const PrintJobRef &record, int copies, const QByteArray &picture) {
            return printersForReprint(profiles, printers, templates, record, copies, picture);
        });
        gallery.countPrintsOf(printers);
    }
    // Printing is stopped and running tasks get up to 20 seconds to end while the members still
    // exist. Later they would reach into services that are gone.
    ~GalleryBooth() {
        printers.stop();
        async::finishAll(std::chrono::seconds(20));
    }

    // Members are built from top to bottom, and those below take their settings and folders from
    // this one. A new member has to stand after all that its initialiser uses.
    Booth booth;
    GallerySidecars sidecars{booth.preferences};
    PrintHistoryStore history{booth.folder + "/history"};
    // The list below takes ownership of it through a unique_ptr. This pointer stays for the tests,
    // to set and read the printer, and must not be deleted.
    InstantPrinter *printer = new InstantPrinter;
    PrinterList printerList{[this] {
        std::vector<std::unique_ptr<PrintDriver>> drivers;
        drivers.emplace_back(printer);
        return drivers;
    }()};
    PrinterProfileService profiles{booth.preferences};
    // Looks after jobs every 20 ms and after printers every 50 ms, so tests see a change soon.
    PrinterService printers{
        history,
        printerList,
        {.identify = [this](QByteArray image, QString eventId) -> QCoro::Task<std::optional<PhotoNumber>> {
            auto asking = booth.numbering.numberOfPicture(image, eventId);
            co_return co_await asking;
        }},
        {.jobs = std::chrono::milliseconds(20), .printers = std::chrono::milliseconds(50)}};
    TemplateService templates{booth.preferences, booth.folder + "/templates"};
    FontCatalog fonts;
    TemplateCompose compose{templates, fonts, [](const Template &) { return 0; }};
    // Numbers come from the booth's own numbering, and the address is the same fixed one for
    // whatever is asked.
    PrintComposer composer{compose,
                           [this](QByteArray photo, QString eventId, QString source) {
                               return booth.numbering.numberOfPicture(photo, eventId, source);
                           },
                           [](const QString &) { return QUrl("https://album.test/"); }};
    BeautyService beauty;
    FilterService filters{{}, booth.folder + "/filters"};
    BeautySettings looks{booth.preferences, filters};
    NoticeService notices;
    GalleryService gallery{booth.events, booth.folders, booth.composites,
                           sidecars,     history,       booth.folder + "/cache/list"};
    LocaleService locale{booth.preferences, AppPaths::shipped("lib/l10n")};
    GalleryPrinting prints{{{printers, profiles, notices, locale}, templates, booth.events}};
    ImportArchive archive{booth.events, booth.today, booth.archive, booth.numbering, booth.composites, booth.folders};
    PhotoImport import{archive, prints};
    Rebeauty rebeauty{
        {booth.archive, booth.numbering, booth.composites, booth.folders, booth.events, beauty, composer}};
    HttpClient http;
    VendorApi api{http, booth.config};
    StyleRequests styleRequests{api, http};
    AiStyle ai{styleRequests};
    CaptureTaskStore tasks{booth.folder};
    SessionRecords records;
    CompositeVariants variants{booth.archive, booth.composites, tasks, records, booth.folder + "/last"};
    StyledPrints styled{{ai, composer, templates, booth.events, booth.folders, variants}};
    ShownPage shown;
    int cameraReturns = 0;

    // In place of a real way back to the camera, a call is counted, which a test can check.
    AiEffectModel::Services styles() {
        return {styled, prints.desk(), [this] { ++cameraReturns; }};
    }
    // The callbacks in here hold on to this booth, so a model made with them has to go before it
    // does.
    GalleryPageModel::Services services() {
        return {gallery,
                prints,
                booth.events,
                notices,
                shown.navigator,
                {{{composer, beauty, looks}, import, prints, booth.folder + "/cache/tmp", styles()},
                 archive,
                 booth.events,
                 templates},
                {rebeauty, booth.events, templates, shown.navigator, prints.desk(),
                 [this](const QVariantMap &settings) { return looks.lookOf(settings); }},
                styles()};
    }
};
