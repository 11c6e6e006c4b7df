/*
 * Drives the print centre, its records, the paper card and the printer try-out as an operator
 * would, with clicks and keys on real pages. The fixture joins a real history, service and model
 * to two printers: SlowPrinter, whose answers a test sets through its fields, and a virtual one
 * that writes files. A test sets the printer's state, orders something, and waits until counts,
 * notices or the history show the result, since the service learns of changes by polling. Pages
 * that show a test's own local models must be closed before those models go.
 */
#include "print_screens/output/print_output_model.h"
#include "print_screens/print_centre_view_model.h"

#include "base/files.h"
#include "base/wait.h"
#include "core/tests/shown_page.h"
#include "platform/app_paths/app_paths.h"
#include "printing/virtual_print_driver.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <QBuffer>
#include <QDir>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// A printer that keeps its jobs until the test lets them go, but may give up the first ones.
struct SlowPrinter : PrintDriver {
    PrinterInfo printer{.id = "slow:DS620", .name = "DS620 迎宾区", .manufacturer = "DNP", .location = "大厅"};
    // What is reported for every job beyond the given up ones, so changing it moves them all.
    DriverJobState state;
    // Jobs are numbered from 1, and the number is part of their id; the first givenUp of them are
    // reported as failed.
    int jobs = 0, givenUp = 0;
    bool isComingOut = false;

    QString id() const override { return "slow"; }
    bool laysOutItself() const override { return true; }
    QCoro::Task<QList<PrinterInfo>> listPrinters() override { co_return QList<PrinterInfo>{printer}; }
    QCoro::Task<PrinterProfile> resolvePage(PrinterProfile profile) override {
        // Only strips printed in pairs get a paper and a resolution; other profiles pass
        // unchanged.
        if (profile.printMode != "2x6x2") co_return profile;
        profile.driverPaper = {"dnp6x4", 152.4, 101.6, 3};
        profile.ppdOverrides["Resolution"] = "300x300dpi";
        co_return profile;
    }
    QCoro::Task<QString> submit(PrintOrder) override { co_return "DS620-" + QString::number(++jobs); }
    QCoro::Task<DriverJobState> jobState(QString, QString job) override {
        // With givenUp at 2, "DS620-2" yields 2 and fails, while "DS620-3" yields 3 and gets the
        // common state.
        if (job.section('-', 1).toInt() > givenUp) co_return DriverJobState(state);
        co_return DriverJobState{PrintJobStatus::Error, "系统放弃了打印任务，请核对出纸", {}};
    }
    QCoro::Task<DriverJobState> stateOfOrder(QString, QString) override { co_return DriverJobState(state); }
    QCoro::Task<> cancel(QString, QString) override {
        // A sheet that is coming out can't be stopped: the request is accepted, but the state
        // stays as it was.
        if (!isComingOut) state = {PrintJobStatus::Cancelled, {}};
        co_return;
    }
};

QCoro::Task<FinishedPrint> answer(FinishedPrint print) {
    // Thrown inside a coroutine, so it reaches whoever awaits the print, not the one who merely
    // asks for it.
    if (print.picture.isEmpty()) throw Problem("还没有可以打印的成片", "no_print");
    co_return print;
}

// Ignores what it is asked and always names the slow printer, so reprints go there too.
QCoro::Task<QList<PrinterProfile>> onSlowPrinter(PrintJobRef, int, QByteArray) {
    PrinterProfile profile;
    profile.printerId = "slow:DS620";
    co_return QList{profile};
}

// Another colour gives other bytes, for tests that need two different photos.
QByteArray smallPhoto(const QColor &colour = Qt::darkCyan) {
    QImage photo(600, 400, QImage::Format_RGB32);
    photo.fill(colour);
    QByteArray jpeg;
    QBuffer buffer(&jpeg);
    photo.save(&buffer, "JPEG");
    return jpeg;
}

// The members depend on those above them and are destroyed from the bottom up: the view goes
// before the model, and the model before the services.
struct PrintCentrePageTest : testing::Test {
    QTemporaryDir folder;
    PrintHistoryStore store{folder.path()};
    // The driver list takes ownership below; this pointer only lets tests change the printer's
    // state.
    SlowPrinter *slow = new SlowPrinter;
    PrinterList printers{[this] {
        std::vector<std::unique_ptr<PrintDriver>> drivers;
        // The slow printer comes first and the one that writes files second; the tests choose them
        // by the indexes 0 and 1.
        drivers.emplace_back(slow);
        drivers.push_back(std::make_unique<VirtualPrintDriver>(folder.path() + "/prints"));
        return drivers;
    }()};
    // Short intervals, so that changes in the printer's state are soon noticed.
    PrinterService service{store, printers, {}, {.jobs = 20ms, .printers = 50ms, .secondTap = 0ms}};
    PreferencesStore preferences{folder.filePath("preferences.sqlite")};
    EventService events{preferences, folder.path()};
    PrinterProfileService profiles{preferences};
    PaperLedger paper{folder.filePath("paper"), store};
    NoticeService notices;
    LocaleService locale{preferences, AppPaths::shipped("lib/l10n")};
    ShownPage shown;
    FinishedPrint latestPrint;
    PrintDesk desk{service, profiles, notices, locale};
    PrintCentreViewModel model{{desk, paper, events, [this] { return answer(latestPrint); }}, shown.handle};
    PrintTaskMonitorModel &monitor = *model.monitor();
    // Optional, so that a test can close the page early or open another in its place.
    std::optional<QQuickView> view{std::in_place};

    void SetUp() override {
        // Chosen before the page opens; the texts that the tests compare are those of zh-CN.
        async::wait(locale.choose(qEnvironmentVariable("PAGE_LANGUAGE", "zh-CN")));
        ASSERT_TRUE(page::open(*view, "PrintScreens/PrintCentrePage", model));
    }
    ~PrintCentrePageTest() override {
        // Runs before any member is destroyed, so that no coroutine is left using one.
        service.stop();
        EXPECT_TRUE(async::finishAll(30s));
    }
    bool sees(PrintTaskMonitorModel::Tab tab, int jobs) const {
        return waitFor([&] { return monitor.counts()[tab] == jobs; });
    }
    // At the end of what has to be scrolled.
    bool clickInSettings(const char *button) {
        // Looked up at each try, because the page may not have made it yet.
        const auto column = [this] {
            return view->contentItem()->findChild<QQuickItem *>("unified-print-settings-scroll");
        };
        if (!waitFor([&] { return column() && column()->property("contentHeight").toDouble() > 0; })) return false;
        // Content 1500 high in a view of 900 is moved to 600, which brings its end into sight.
        column()->setProperty("contentY", column()->property("contentHeight").toDouble() - column()->height());
        return page::click(*view, button);
    }
    void order(const QString &number = {}) {
        PrintRequest request;
        if (!number.isEmpty()) request.photo = PhotoNumber{{}, number, {}};
        request.image = smallPhoto();
        // Orders go straight to the slow printer, whatever is chosen on the page.
        request.profiles = async::wait(onSlowPrinter({}, 1, {}));
        async::wait(service.submitPrint(request));
    }
    // The printer's own test page, as the operator orders it.
    bool printTestPage(int printer) {
        // Both printers must be listed before one is chosen by index, and an earlier test page
        // must be through.
        const auto isReady = [&] {
            return model.printers().size() == 2 && !model.options()->property("testing").toBool();
        };
        if (!waitFor(isReady)) return false;
        model.setProperty("section", PrintCentreViewModel::Settings);
        model.options()->setPrinterIndex(printer);
        const bool clicked = clickInSettings("printTestPage");
        // Back to the queue even when the click failed, since the tests go on with the rows there.
        model.setProperty("section", PrintCentreViewModel::Queue);
        return clicked;
    }
};

} // namespace

TEST_F(PrintCentrePageTest, PrintsATestPageAndCancelsAJob) {
    // Shows up below as GRAY in the name of the file.
    model.options()->setProperty("colorPrint", false);
    ASSERT_TRUE(printTestPage(1)); // the one that writes files
    ASSERT_TRUE(sees(PrintTaskMonitorModel::Printed, 1));
    EXPECT_TRUE(waitFor([&] { return notices.tone() == NoticeService::Success; }));
    const QStringList prints = QDir(folder.path() + "/prints").entryList({"*.png"});
    ASSERT_EQ(prints.size(), 1);
    EXPECT_TRUE(prints.first().contains("GRAY"));
    EXPECT_EQ(QImage(folder.path() + "/prints/" + prints.first()).size(), QSize(1800, 1200)); // turned to fit 4x6

    for (const int waiting : {1, 2, 3}) { // the third has no place yet
        order();
        ASSERT_TRUE(sees(PrintTaskMonitorModel::Waiting, waiting));
    }
    // The lack of paper is reported twice, by the printer for the list of printers and by the job
    // for its message.
    slow->printer.status = PrinterStatus::PaperOut;
    slow->state.obstacle = Obstacle::NoPaper;
    EXPECT_TRUE(waitFor([&] { return model.printers().first().status == "Paper Out"; }));

    ASSERT_TRUE(page::click(*view, "print-task-row-2"));
    EXPECT_TRUE(monitor.shown().isWaiting);
    EXPECT_EQ(monitor.shown().message, "打印机缺纸");
    EXPECT_TRUE(page::savePicture(*view, "print_centre"));
    ASSERT_TRUE(page::click(*view, "print-task-cancel"));
    ASSERT_TRUE(sees(PrintTaskMonitorModel::Attention, 1));
    EXPECT_FALSE(monitor.isSettled()); // a second press was meant for the same job
    ASSERT_TRUE(page::click(*view, "print-tab-2"));
    EXPECT_EQ(monitor.shown().reprint, "print_again");
    ASSERT_TRUE(page::click(*view, "print-task-delete"));
    ASSERT_TRUE(page::click(*view, "dialogConfirm"));
    ASSERT_TRUE(sees(PrintTaskMonitorModel::Attention, 0));
    // Deleting took the job off the list only: the test page and the three orders are all still in
    // the history.
    EXPECT_EQ(store.history().records().size(), 4u);

    // Back to the waiting jobs, which the pictures are to show and of which one is cancelled
    // below.
    monitor.setTab(0);
    view.reset(); // a larger window beside it shows rubbish
    for (const auto &[name, size] :
         {std::pair("print_centre_wide", QSize(1920, 1080)), std::pair("print_centre_upright", QSize(1080, 1920))}) {
        QQuickView other;
        ASSERT_TRUE(page::open(other, "PrintScreens/PrintCentrePage", model, size));
        ASSERT_TRUE(QTest::qWaitForWindowExposed(&other));
        EXPECT_TRUE(page::savePicture(other, name));
    }
    // Clears the lack of paper. As the sheet is coming out now, the cancelling stays a request,
    // and the notice says so.
    slow->state = {};
    slow->isComingOut = true;
    monitor.cancel(monitor.shown().recordKey);
    EXPECT_TRUE(waitFor([&] { return notices.text().startsWith("已请求取消"); }));
}

TEST_F(PrintCentrePageTest, PrintsTheLatestPhotoAtOnce) {
    async::wait(profiles.load()); // those that the booth starts with write files
    async::wait(profiles.create("迎宾区 4x6", slow->printer.id, slow->printer.name));
    ASSERT_TRUE(waitFor([&] { return model.printers().size() == 2; }));
    PrintOptionsModel &options = *model.options();
    // Starts on the other printer, so that the next check proves that choosing a profile brings
    // its printer along.
    options.setPrinterIndex(1);
    options.setProfileIndex(int(profiles.profiles().size()) - 1);
    EXPECT_EQ(options.printerIndex(), 0); // the profile's
    PrinterProfile edited = profiles.profiles().last();
    // First 1, then 0: both are real changes, and the profile ends on the slow printer, where the
    // strip below is to print.
    for (const int printer : {1, 0}) {
        edited.printerId = printers.printers()[printer].id;
        async::wait(profiles.update(edited));
        EXPECT_EQ(options.printerIndex(), printer);
    }
    model.setProperty("section", PrintCentreViewModel::Settings);
    ASSERT_TRUE(clickInSettings("duplex")); // what the test page can have is offered for each printer
    EXPECT_TRUE(options.property("duplex").toBool());
    ASSERT_TRUE(clickInSettings("printNow"));
    // There is no finished print yet, so nothing may get into the history.
    EXPECT_TRUE(waitFor([&] { return notices.text() == "当前没有可打印的照片"; }));
    EXPECT_TRUE(store.history().records().empty());
    EXPECT_TRUE(page::savePicture(*view, "print_options"));

    // A strip, which is one of two on its sheet.
    latestPrint = {smallPhoto(), Template(), QtFuture::makeReadyFuture(QString("/photos/D0001.jpg"))};
    latestPrint.design->id = "strips";
    // Two strips share a sheet, so the job is expected in the mode 2x6x2, although the profile
    // doesn't ask for it.
    latestPrint.design->duplexStrip = true;
    latestPrint.event = {"yesterday", "Anna"};
    ASSERT_TRUE(clickInSettings("printNow"));
    // Number 1, because the attempt without a photo never got to the printer.
    ASSERT_TRUE(waitFor([&] { return notices.text() == "打印任务已提交: DS620-1"; }));
    const PrintJobRef job = store.history().records().front();
    EXPECT_EQ(job->submittedProfile->displayName, "迎宾区 4x6");
    // The history keeps the picture byte for byte, not a copy compressed anew.
    EXPECT_EQ(readFile(store.sourcePath(job->srcAsset)), latestPrint.picture);
    EXPECT_EQ(job->eventId, "yesterday");
    EXPECT_EQ(job->submittedProfile->printMode + " " + job->templateId, "2x6x2 strips");
    EXPECT_EQ(job->photoFile, "/photos/D0001.jpg");

    options.setPrinterIndex(1);
    options.printNow();
    // Checked without waiting: the answer is there when printNow returns.
    EXPECT_TRUE(notices.text().contains("虚拟打印机"));
}

TEST_F(PrintCentrePageTest, EnterPrintsTheTypedNumberAndMakesRoomForTheNext) {
    // The number has to be in the history before it can be found by typing.
    order("D0007");
    ASSERT_TRUE(page::click(*view, "print-inline-numberInput"));
    for (const QChar sign : QString("D0007"))
        QTest::sendKeyEvent(QTest::Click, &*view, Qt::Key_unknown, sign, {});
    // Return is pressed only when the typed number has found its one photo.
    ASSERT_TRUE(waitFor([&] { return model.numberReprint()->count() == 1; }));
    QTest::keyClick(&*view, Qt::Key_Return);
    EXPECT_TRUE(waitFor([&] { return store.history().records().size() == 2; }));
    EXPECT_TRUE(waitFor([&] { return !model.numberReprint()->isSubmitting(); }));
    // The number stays in the field but is selected, so typing the next one replaces it.
    EXPECT_EQ(view->activeFocusItem()->property("selectedText"), "D0007");
}

TEST_F(PrintCentrePageTest, PrintsTickedRecordsAgain) {
    // Set before anything is ordered, so each job counts as printed at the next look.
    slow->state.status = PrintJobStatus::Done;
    ASSERT_TRUE(waitFor([&] { return model.printers().size() == 2; }));
    for (const int prints : {1, 2}) {
        latestPrint = {smallPhoto(prints == 1 ? Qt::darkCyan : Qt::darkRed)};
        model.options()->printNow();
        ASSERT_TRUE(sees(PrintTaskMonitorModel::Printed, prints));
        // The order must be through before the next round gives another.
        ASSERT_TRUE(waitFor([&] { return !model.options()->property("submitting").toBool(); }));
    }
    model.setSection(PrintCentreViewModel::Records);
    ASSERT_TRUE(page::click(*view, "print-event-toggle-"));
    ASSERT_TRUE(page::click(*view, "print-photo-view-0"));
    ASSERT_TRUE(page::placeOf(*view, "enlargedPhoto"));
    EXPECT_TRUE(page::savePicture(*view, "print_photo_enlarged"));
    ASSERT_TRUE(page::click(*view, "closePhoto"));

    for (const char *box : {"print-photo-select-0", "print-photo-select-1"})
        ASSERT_TRUE(page::click(*view, box));
    EXPECT_EQ(model.records()->ticked(), 2);
    EXPECT_TRUE(page::savePicture(*view, "print_records_ticked"));
    ASSERT_TRUE(page::click(*view, "records-reprint-ticked"));
    ASSERT_TRUE(page::click(*view, "startReprint"));
    // Two first prints and one more of each ticked photo make 4.
    EXPECT_TRUE(sees(PrintTaskMonitorModel::Printed, 4));
    EXPECT_EQ(model.records()->ticked(), 0);
}

TEST_F(PrintCentrePageTest, TriesAPrinterWithTheLatestPrint) {
    AppModeHolder mode;
    Navigator navigator(mode);
    navigator.setRoutes({"/hardware-test"});
    QStringList said;
    const auto open = [&] {
        return std::make_unique<PrintOutputModel>(PrintOutputModel::Booth{
            desk, navigator, [this] { return answer(latestPrint); }, [&](const QString &cue) { said << cue; }});
    };
    const auto isLoaded = [](const PrintOutputModel &output) {
        return waitFor([&] { return output.property("loaded").toBool(); });
    };
    const auto empty = open();
    ASSERT_TRUE(isLoaded(*empty));
    EXPECT_FALSE(empty->hasPicture());
    // Must order nothing without a picture; the single record and the single cue below prove it.
    empty->print();
    latestPrint = {smallPhoto()};
    // A new model, since the first one had loaded before there was a picture.
    const auto output = open();
    ASSERT_TRUE(isLoaded(*output));
    EXPECT_EQ(output->printers(), QStringList{slow->printer.name}); // the other one writes files
    view.emplace();
    ASSERT_TRUE(page::open(*view, "PrintScreens/output/PrintOutputPage", *output));
    slow->state.status = PrintJobStatus::Done;
    ASSERT_TRUE(page::click(*view, "printOutput"));
    EXPECT_TRUE(waitFor([&] { return output->property("job").toString() == "DS620-1"; }));
    EXPECT_EQ(said, QStringList{"printSubmitted"});
    EXPECT_EQ(store.history().records().size(), 1u);
    EXPECT_TRUE(page::savePicture(*view, "print_output"));
    ASSERT_TRUE(page::click(*view, "shootAgain"));
    EXPECT_EQ(navigator.currentRoute(), "/hardware-test");
    // The page shows a model that is local to this test, so it has to go first; the fixture's view
    // would outlive it.
    view.reset();
}

TEST_F(PrintCentrePageTest, OrdersAFailedPrintAnewOnce) {
    // The two test pages fail, and the reprint, being the third job, stays waiting.
    slow->givenUp = 2;
    for (const int failed : {1, 2}) {
        ASSERT_TRUE(printTestPage(0));
        ASSERT_TRUE(sees(PrintTaskMonitorModel::Attention, failed));
    }
    ASSERT_TRUE(page::click(*view, "print-tab-2"));
    // Kept because the failed job is selected again after the reprint, to see that it is marked as
    // ordered anew.
    const QString failed = monitor.shown().recordKey;
    ASSERT_TRUE(page::click(*view, "print-task-reprint"));
    ASSERT_TRUE(sees(PrintTaskMonitorModel::Waiting, 1));
    EXPECT_TRUE(waitFor([&] { return notices.text().startsWith("补打已加入待打印队列："); }));
    monitor.select(failed);
    EXPECT_TRUE(monitor.shown().resubmitted);
    EXPECT_TRUE(page::savePicture(*view, "print_centre_failed"));
}

// A printer that is read meanwhile shows another roll.
TEST_F(PrintCentrePageTest, CountsThePaperThatWasChosenWhenTheDialogOpened) {
    const QString printer = "slow:SELPHY";
    async::wait(paper.calibrate({.printerId = printer, .media = "Postcard"}, 30));
    PaperStockModel stock(paper, desk, printer, "SELPHY");
    stock.setProperty("chosen", "Postcard");
    view.emplace();
    ASSERT_TRUE(page::open(*view, "PrintScreens/paper/PaperStockCard", stock));
    ASSERT_TRUE(page::click(*view, "calibratePaper"));
    // Changes the paper while the dialog is open. The 20 typed next must go to the Postcard roll,
    // and no entry for 6x8 may appear.
    stock.setProperty("chosen", "6x8");
    for (const char digit : {'2', '0'})
        QTest::keyClick(&*view, digit);
    EXPECT_TRUE(page::savePicture(*view, "paper_count"));
    ASSERT_TRUE(page::click(*view, "savePaper"));
    EXPECT_TRUE(waitFor([&] { return paper.book().find(printer, "Postcard")->remaining == 20; }));
    EXPECT_FALSE(paper.book().find(printer, "6x8"));
    // The card shows the local stock model and must not outlive it.
    view.reset();
}

// A photographer's photo waits for somebody who wants it printed. Then its print stands for it.
TEST_F(PrintCentrePageTest, ListsAReceivedPhotoOnceWhenItHasPrinted) {
    slow->state.status = PrintJobStatus::Done;
    service.setReprintRoute(onSlowPrinter);
    PrintJob received{.id = "received-1", .photoId = "1", .photoNumber = "1", .title = "婚礼", .sessionRef = "pho_1"};
    // No copies and the status Unprinted make it a photo that has only been received; it is listed
    // under the printed ones all the same.
    received.copies = 0;
    received.status = PrintJobStatus::Unprinted;
    received.createdAt = QDateTime::currentDateTime();
    received.srcAsset = async::wait(store.saveSource("received", smallPhoto()));
    async::wait(store.add(received));
    ASSERT_TRUE(sees(PrintTaskMonitorModel::Printed, 1));
    ASSERT_TRUE(page::click(*view, "print-tab-1"));
    EXPECT_EQ(monitor.shown().reprint, "print_again_first");
    ASSERT_TRUE(page::click(*view, "print-task-reprint"));
    // The received record stays unprinted, so a last record that is done is the new print.
    ASSERT_TRUE(waitFor([&] { return store.history().records().back()->status == PrintJobStatus::Done; }));
    EXPECT_TRUE(waitFor([&] { return monitor.shown().reprint == "print_one_more"; }));
    // Still one entry, though the history now holds two records: the print has taken the place of
    // the received photo.
    EXPECT_EQ(monitor.counts(), QList({0, 1, 0}));
    EXPECT_TRUE(page::savePicture(*view, "print_centre_printed"));
    ASSERT_TRUE(page::click(*view, "print-task-reprint"));
    ASSERT_TRUE(sees(PrintTaskMonitorModel::Printed, 2));
    monitor.tickAll(true);
    // The second print adds an entry to the tab, but both belong to one photo, and ticks count
    // photos.
    EXPECT_EQ(monitor.ticked(), 1); // photos
}

TEST_F(PrintCentrePageTest, TellsWhyTheJobsCannotBeRead) {
    const QTemporaryDir damaged;
    // mkpath makes a folder with the name of the index file, so reading it fails on each platform
    // without changing permissions.
    ASSERT_TRUE(QDir(damaged.path()).mkpath("ledger/index.json")); // a folder in its place can't be read
    PrintHistoryStore unreadable(damaged.path());
    PrinterService other(unreadable, printers, {});
    PrintCentreViewModel page({{other, profiles, notices, locale}, paper, events, {}}, shown.handle);
    EXPECT_TRUE(waitFor([&] { return !page.problem().isEmpty(); }));
    // The printers are listed even though the history can't be read.
    EXPECT_TRUE(waitFor([&] { return page.printers().size() == 2; }));
}

TEST_F(PrintCentrePageTest, NamesPrintersAsPeopleDo) {
    PrintJob job;
    // The job carries only the printer's id; its readable name comes from the list, which has to
    // be there first.
    job.printerName = "slow:DS620"; // nobody set it up
    ASSERT_TRUE(waitFor([&] { return model.printers().size() == 2; }));
    EXPECT_EQ(printerAssignmentLabel(job, desk), "DS620 迎宾区");
}
