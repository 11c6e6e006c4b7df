// Times the print page with the records of a busy year: see benchmarks/printing-cups.
// print_page_timing FOLDER PHOTO, beside a print server with an "inkjet" that offers many papers.

#include "print_screens/print_centre_view_model.h"
#include "print_screens/records/print_data_csv.h"

#include "base/wait.h"
#include "core/tests/shown_page.h"
#include "platform/app_paths/app_paths.h"
#include "printing/tests/busy_year.h"
#include "printing/tests/print_booth.h"
#include "printing/tests/timing.h"
#include "testing/wait.h"

#include <QGuiApplication>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickItem>
#include <QQuickView>

namespace {

constexpr int reprints = 200;

void process() { QCoreApplication::processEvents(QEventLoop::AllEvents); }

// How long the GUI thread works until this has happened and the page has shown it.
double workUntil(const std::function<bool()> &condition) {
    // Passes of the event loop that take no longer than this count as idle, or hundreds of empty
    // turns would swell the sum: passes of 0.04, 0.3 and 2 give 2.3.
    constexpr double idle = 0.05;
    double work = 0;
    QElapsedTimer timer;
    timer.start();
    // Both must be over, the condition and the 600 ms, so even a condition that already holds gets
    // 600 ms of events. What the page does late, after the change itself, is counted that way too.
    while (!condition() || timer.elapsed() < 600)
        if (const double time = timeOf(process); time > idle) work += time;
    return work;
}

struct PrintPage {
    explicit PrintPage(const QString &folder)
        : booth(folder), preferences(folder + "/preferences.sqlite"), events(preferences, folder),
          profiles(preferences), paper(folder + "/paper", booth.store),
          locale(preferences, AppPaths::shipped("lib/l10n")) {
        // These loads are waited for here, so that open() is timed without them.
        async::wait(locale.load());
        async::wait(profiles.load());
        async::wait(booth.store.load());
        async::wait(booth.printers.refresh());
        view.engine()->addImportPath("qrc:/qt/qml");
        QQmlComponent finder(view.engine());
        // A throwaway object hands the QML singleton Texts to C++. The table set on it stays with
        // this engine, which the page uses as well.
        finder.setData("import QtQuick; import Kiosk.Ui; QtObject { property QtObject texts: Texts }", {});
        const std::unique_ptr<QObject> found(finder.create());
        found->property("texts").value<QObject *>()->setProperty("table", locale.texts().table());
        view.resize(1280, 800);
        view.show();
        page =
            std::make_unique<QQmlComponent>(view.engine(), QUrl("qrc:/qt/qml/Kiosk/PrintScreens/PrintCentrePage.qml"));
    }

    // From the tap to the page with what it shows first.
    void open() {
        close();
        const PrintDesk desk{booth.service, profiles, notices, locale};
        model =
            std::make_unique<PrintCentreViewModel>(PrintCentreViewModel::Booth{desk, paper, events, {}}, shown.handle);
        // The model goes in with the creation: set afterwards, it would come too late for the
        // first run of the bindings.
        item.reset(qobject_cast<QQuickItem *>(
            page->createWithInitialProperties({{"model", QVariant::fromValue(model.get())}})));
        if (!item) qFatal("%s", qPrintable(page->errorString()));
        item->setSize(view.size());
        item->setParentItem(view.contentItem());
        // Grabbing draws a whole frame before it returns, so the time of open() holds layout and
        // painting as well.
        view.grabWindow();
    }
    void close() {
        // The item goes first, as its bindings still read the model.
        item.reset();
        model.reset();
    }
    void show(int section) {
        model->setSection(section);
        view.grabWindow();
    }

    // Members are destroyed from the last to the first, so item, model, page and view go before
    // the services above them, which the model was given. Keep that order when you add one.
    PrintBooth booth;
    PreferencesStore preferences;
    EventService events;
    PrinterProfileService profiles;
    PaperLedger paper;
    LocaleService locale;
    NoticeService notices;
    ShownPage shown;
    QQuickView view;
    std::unique_ptr<QQmlComponent> page;
    std::unique_ptr<PrintCentreViewModel> model;
    std::unique_ptr<QQuickItem> item;
};

// The operator's way to the driver's papers.
double driverDialog(PrintPage &page) {
    const QString name = "inkjet", id = "mac_cups:" + name;
    const PrinterProfile profile = async::wait(page.profiles.create(name, id, name));
    page.show(PrintCentreViewModel::Settings);
    PrinterProfilesModel &profiles = *page.model->profiles();
    profiles.edit(profile.id);
    PrinterProfileEditorModel &editor = *profiles.editor();
    // The first reading of the paper is over before the clock starts, so it isn't part of the
    // dialog's time.
    waitFor([&] { return !editor.property("readingPaper").toBool(); });
    return median([&] {
        editor.openSettings();
        waitFor([&] { return editor.settings()->isReady(); });
        page.view.grabWindow();
        // An empty list would open quickly and give a time that says nothing.
        if (editor.settings()->rowCount() == 0) qFatal("the driver offers nothing");
        editor.closeSettings();
    });
}

void addPrints(PrintPage &page, const QByteArray &photo) {
    const QString source = async::wait(page.booth.store.saveSource("again", photo));
    for (int i = 0; i < reprints; ++i) {
        PrintJob job = *printOfBusyYear(1'000'000 + i);
        job.eventId = "again";
        job.srcAsset = source;
        PrinterProfile profile = profileOf("photo");
        job.submittedProfile = std::make_shared<PrinterProfile>(profile);
        // Waiting for each add keeps them in turn. main() relies on the last record of the history
        // being one of these.
        async::wait(page.booth.store.add(job));
    }
}

} // namespace

int main(int argc, char **argv) {
    // Qt Quick picks its renderer with the first window, so this has to be set before there is
    // one.
    qputenv("QT_QUICK_BACKEND", "software");
    const QGuiApplication application(argc, argv);
    const QString folder = application.arguments().value(1);
    writeBusyYear(folder);
    PrintPage page(folder);
    const PrintHistory &history = page.booth.store.history();

    page.open(); // once, so that its QML is compiled
    tell("page_open", median([&] { page.open(); }), 100);
    page.show(PrintCentreViewModel::Records);
    page.show(PrintCentreViewModel::Settings);
    // Each section has been shown once by now, and Queue is left on the page. The timed calls
    // below so switch to another section each time, and to one that isn't new.
    page.show(PrintCentreViewModel::Queue);
    tell("page_records", timeOf([&] { page.show(PrintCentreViewModel::Records); }), 50);
    tell("page_settings", timeOf([&] { page.show(PrintCentreViewModel::Settings); }), 50);
    tell("page_queue", timeOf([&] { page.show(PrintCentreViewModel::Queue); }), 50);
    int event = 0;
    tell("page_other_event", median([&] {
             page.model->monitor()->setEventIndex(++event);
             page.view.grabWindow();
         }),
         50);

    const QString record = recordKey(*history.records().back());
    for (const auto &[section, name] : {std::pair(PrintCentreViewModel::Queue, "job_change_on_queue"),
                                        std::pair(PrintCentreViewModel::Records, "job_change_on_records")}) {
        page.show(section);
        // The result is dropped: this lets the work of changing the section run out before a job
        // is changed.
        workUntil([] { return true; });
        const auto edit = [](PrintJob &job) { job.pageProgress++; };
        std::array<double, 5> work;
        for (double &one : work) {
            // The change is started but not waited for. workUntil() runs the events that bring it
            // to its end, and measures them.
            const async::Shared<void> changing(page.booth.store.change(record, edit));
            one = workUntil([&] { return changing.future().isFinished(); });
        }
        tell(name, median(work), 2);
    }
    tell("csv_50000", median([&] { printDataCsv(history, {}, history.events(), {}); }), 1000);
    tell("driver_dialog", driverDialog(page), 100);

    QFile photo(application.arguments().value(2));
    if (!photo.open(QIODevice::ReadOnly)) return 1;
    addPrints(page, photo.readAll());
    page.open();
    PrintTaskMonitorModel &monitor = *page.model->monitor();
    monitor.find(recordKey(*history.records().back()));
    monitor.tickAll(true);
    if (monitor.ticked() != reprints) qFatal("%d photos to print again", monitor.ticked());
    // history refers to the store's own records, so the loop below sees new ones arrive: with 200
    // more than now it ends.
    const size_t before = history.records().size();
    double longest = 0;
    const double time = timeOf([&] {
        monitor.reprintTicked(1);
        while (history.records().size() < before + reprints)
            longest = std::max(longest, timeOf(process));
    });
    tell("reprint_200", time, 5000);
    tell("reprint_200_longest_wait_for_a_tap", longest, 50);
    page.close();
    page.booth.service.stop();
    async::finishAll(std::chrono::seconds(20));
}
