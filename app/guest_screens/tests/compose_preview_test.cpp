/*
 * Tests the page where a guest sees the finished print, from the photos to the driver.
 * takePhotos() plays a session until it is ready, openPage() puts a GuestPrint and its
 * ComposePreviewModel on top, and the tests then act through the model or by clicks. They read the
 * outcome in the printer's orders, the session records, the notices and the stored files. Printer,
 * photos and AI server are played, so a test can slow them down or make them fail. Waiting runs
 * the event loop, so what is set before a wait decides what the page meets.
 */
#include "guest_screens/compose/compose_preview_model.h"

#include "cloud/core/tests/steered_booth.h"
#include "guest_screens/phone/print_on_phones.h"
#include "guest_screens/session_entrance.h"
#include "pictures/jpeg_codec.h"
#include "session/tests/played_session.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <QRandomGenerator>

using namespace std::chrono_literals;

namespace {

// A printer that does what the test says.
struct PlayedPrinter : PrintDriver {
    PrinterInfo printer{.id = "played:DS620", .name = "DS620", .manufacturer = "DNP", .location = {}};
    QList<PrinterInfo> others;
    // Without `isThere` the list is empty, `others` included.
    bool isThere = true, losesAnswers = false;
    std::chrono::milliseconds delay{0};
    // What reached submit(), in the order of arrival, also when the answer was lost.
    QList<PrintOrder> orders;

    QString id() const override { return "played"; }
    bool laysOutItself() const override { return true; }
    // The state is read after the delay, so a change made while a listing sleeps still shows in
    // its answer.
    QCoro::Task<QList<PrinterInfo>> listPrinters() override {
        co_await QCoro::sleepFor(delay);
        co_return isThere ? others + QList{printer} : QList<PrinterInfo>();
    }
    // The order is kept before the throw, so a test can tell an order that arrived without an
    // answer from one that was not sent. The ids count from DS620-1.
    QCoro::Task<QString> submit(PrintOrder order) override {
        orders << order;
        if (losesAnswers) throw UncertainPrintError("没有答复");
        co_return "DS620-" + QString::number(orders.size());
    }
    // A job is done the first time it is asked about, so the tests need not play the printing
    // itself.
    QCoro::Task<DriverJobState> jobState(QString, QString) override { co_return done(); }
    QCoro::Task<DriverJobState> stateOfOrder(QString, QString) override { co_return done(); }
    QCoro::Task<> cancel(QString, QString) override { co_return; }
    static DriverJobState done() { return {PrintJobStatus::Done, {}}; }
};

// Picks a built-in template by its place in the list: 1 gives entry 4, 2 gives entry 0 and any
// other number entry 2, which is used here for four photos. Another order of the built-in ones
// would change what the tests photograph.
Template weddingTemplate(int photos) {
    const QList<Template> all = buildDefaultTemplates();
    return photos == 1 ? all[4] : photos == 2 ? all[0] : all[2];
}

// The maker's AI, and a booth whose store may use it.
struct PaintingServer : MakerServer {
    // Members are destroyed from the last to the first, so the styles go before the client they
    // were given, and the client before the booth whose api and http it was given.
    QTemporaryDir store;
    std::unique_ptr<Booth> booth;
    std::unique_ptr<StyleRequests> client;
    std::unique_ptr<AiStyle> styles;

    PaintingServer() {
        // The address goes into the environment of the whole process before the booth is built,
        // and the destructor takes it out again so that later tests do not inherit it.
        qputenv("BOOTH_SERVER", address().toUtf8());
        booth = std::make_unique<Booth>(*this, store.path());
        async::wait(booth->account.signIn(phone(), Secret(password())));
        async::wait(booth->machine.heartbeat());
        client = std::make_unique<StyleRequests>(booth->api, booth->http);
        styles = std::make_unique<AiStyle>(*client);
    }
    ~PaintingServer() {
        // Ends the booth while the server still exists and its address is still set.
        booth->end();
        qunsetenv("BOOTH_SERVER");
    }
};

// A guest who has kept all photos, and the page that comes next.
struct ComposePreviewTest : testing::Test, PlayedSession {
    // Owned by `printers` below, which takes it in a unique_ptr. This raw pointer lets a test
    // change the printer's state and must not be deleted.
    PlayedPrinter *printer = new PlayedPrinter;
    PrintHistoryStore history{folder.filePath("history")};
    PrinterList printers{[this] {
        std::vector<std::unique_ptr<PrintDriver>> drivers;
        drivers.emplace_back(printer);
        return drivers;
    }()};
    // Intervals this short let a finished job or a printer that is back show up soon after a test
    // has changed the printer.
    PrinterService printing{history, printers, {}, {.jobs = 20ms, .printers = 50ms}};
    PrinterProfileService profiles{preferences};
    NoticeService notices;
    AppModeHolder mode;
    Navigator navigator{mode};
    std::unique_ptr<ComposePreviewModel> model;
    // A test with a PaintingServer points this at its styles before openPage(), because the print
    // is given what it points to at that moment.
    AiStyle *styles = &ai;
    // Weak, so that the fixture does not keep a print alive that the page and its work have let
    // go.
    std::weak_ptr<GuestPrint> print_; // of the latest page

    ComposePreviewTest() {
        navigator.setRoutes({"/session-flow", "/compose", "/dashboard"});
        // Carries ended jobs into the session records, where the tests read `printedCopies`.
        QObject::connect(&printing, &PrinterService::jobEnded, &records, &SessionRecords::countPrint);
    }
    // The model goes first because it is built on the flow and the services. Then the printing
    // stops, the session closes, and the remaining tasks have to end within 30 seconds or the test
    // fails. The members are destroyed only after that.
    ~ComposePreviewTest() override {
        model.reset();
        printing.stop();
        flow.end(SessionStatus::Cancelled);
        EXPECT_TRUE(async::finishAll(30s));
    }

    // `first`: in place of the first face.
    void takePhotos(const Template &design, const QByteArray &first = {}) {
        const QStringList faces = QDir("/usr/share/doc/libdlib19.1/examples/faces").entryList({"2008_*.jpg"});
        flow.begin(design);
        // A failed ASSERT leaves takePhotos() alone and not the test that called it, which then
        // goes on with a session that is not ready.
        ASSERT_TRUE(waitFor([this] { return !camera.key().isEmpty(); }));
        // Only the first photo is asked for with shoot(). keepShot() leads on to the next slot,
        // and each round waits for the review of its own slot, so four slots need one shoot() and
        // four keepShot().
        for (int slot = 0; slot < int(flow.shots().size()); ++slot) {
            played.photo = readFile("/usr/share/doc/libdlib19.1/examples/faces/" + faces[slot % faces.size()]);
            if (slot == 0 && !first.isEmpty()) played.photo = first;
            if (slot == 0) flow.shoot();
            ASSERT_TRUE(waitFor([=, this] { return flow.currentSlot() == slot && flow.isReviewOpen(); }));
            // The next photo is laid ready before keepShot(), since it may be taken right after.
            // The faces start over when there are more slots than files.
            played.photo = readFile("/usr/share/doc/libdlib19.1/examples/faces/" + faces[(slot + 1) % faces.size()]);
            flow.keepShot();
        }
        ASSERT_TRUE(waitFor([this] { return flow.stage() == SessionFlow::Stage::Ready && flow.isComplete(); }));
    }
    // Makes a fresh GuestPrint and a fresh model over the current session. The reference is valid
    // until the next openPage() or model.reset(). A short `patience` makes the page report that
    // composing takes too long; `untouched` is handed to the model as it is.
    ComposePreviewModel &openPage(std::chrono::milliseconds patience = 1min, int untouched = 0) {
        const auto print = std::make_shared<GuestPrint>(flow, sessionFolder, composition, variants, *styles, notices,
                                                        locale, patience);
        print_ = print;
        const ComposeReviewPrinting::Services services{printing, profiles, notices, locale};
        navigator.openRoute("/compose");
        model = std::make_unique<ComposePreviewModel>(flow, print, services, config, navigator, &showNoCode,
                                                      QVariantMap(), untouched);
        return *model;
    }
    static QCoro::Task<> showNoCode(PhotoGroup) { co_return; }
    // Asks for one page alone: a dashboard on top of a page that was left open does not count.
    bool isHome() const { return navigator.pages().size() == 1 && navigator.currentRoute() == "/dashboard"; }
    // Waits rather than asks: true as soon as a finished print can be ordered, false when the time
    // runs out.
    bool isReady() {
        return waitFor([this] { return !model->isComposing() && model->canPrint(); });
    }
    void picture(const QString &name, QSize size = {1280, 800}) {
        QQuickView view;
        ASSERT_TRUE(page::open(view, "GuestScreens/compose/ComposePreviewPage", *model, size));
        ASSERT_TRUE(QTest::qWaitForWindowExposed(&view));
        EXPECT_TRUE(page::savePicture(view, name));
    }
};

// The same guest, who holds the booth in the hand.
struct SteeredPrint : ComposePreviewTest, SteeredBooth {
    SteeredPrint() : SteeredBooth({30ms, 200ms}) {}

    std::unique_ptr<PageHandle> page;

    // Like openPage(), but the route carries the session of the phones, and the model is added to
    // the remote together with its screen. The handle is made from the last page, so the route has
    // to be opened first.
    void openPageOnPhones() {
        const auto print =
            std::make_shared<GuestPrint>(flow, sessionFolder, composition, variants, *styles, notices, locale);
        const ComposeReviewPrinting::Services services{printing, profiles, notices, locale};
        navigator.openRoute("/compose", {{phoneSession, remote_->session()}});
        page = std::make_unique<PageHandle>(navigator, navigator.pages().last());
        model = std::make_unique<ComposePreviewModel>(flow, print, services, config, navigator);
        const auto noAlbum = [](const PhotoGroup &, bool) { return QJsonObject(); };
        remote_->add(model.get(), PrintOnPhones::screen(std::make_shared<PrintOnPhones>(*remote_, *model, print, locale,
                                                                                        noAlbum, *page)));
        page_.isInFront = false;
    }
    QJsonObject shown(const QString &link) { return look(link)["state"].toObject(); }
};

} // namespace

// Two phones and a finger, in any order.
TEST_F(SteeredPrint, AGroupIsOrderedOnceWhoeverPresses) {
    const QString link = token();
    // A fixed seed gives the same gaps and the same turn for the finger in each run.
    QRandomGenerator dice(3);
    for (int guest = 0; guest < 4; ++guest) {
        takePhotos(weddingTemplate(1));
        openPageOnPhones();
        ASSERT_TRUE(isReady());
        ASSERT_TRUE(waitFor([&] { return shown(link)["actions"].toArray().contains("print"); }));
        // Read once before the first press, so both phones send the same scope even when an
        // earlier press has already ordered the print.
        const QJsonValue scope = shown(link)["scope"];
        const qsizetype before = printer->orders.size();
        QList<QFuture<QJsonObject>> answers;
        // One of the three presses is the finger's and the other two come from phones; with 1 the
        // order is phone, finger, phone.
        const int finger = int(dice.bounded(3));
        for (int press = 0; press < 3; ++press) {
            if (press == finger)
                model->orderPrint();
            else
                answers << async::Shared(ask("command", {{"token", link},
                                                         {"id", newPressId()},
                                                         {"action", "print"},
                                                         {"scope", scope},
                                                         {"copies", 1}}))
                               .future();
            QTest::qWait(int(dice.bounded(60)));
        }
        ASSERT_TRUE(waitFor([this] { return isHome(); }));
        page_.isInFront = true;
        for (const auto &answer : answers)
            ASSERT_TRUE(waitFor([&] { return answer.isFinished(); }));
        // First an order has to arrive and the phones have to read the result, and only then is
        // the count compared. By that time a second order has had its chance to appear.
        ASSERT_TRUE(waitFor([&] { return printer->orders.size() > before; }));
        const auto isKept = [&] { return shown(link)["lastResult"].toObject()["title"] == "这一刻，已为你留住"; };
        ASSERT_TRUE(waitFor(isKept));
        EXPECT_EQ(printer->orders.size(), before + 1);
        model.reset();
    }
}

TEST_F(SteeredPrint, NamesTheTemplatesStylesAndSetsCopiesWithoutPrinting) {
    // Without leave to print, the phones are offered setCopies but not print.
    event_->mayPrint = false;
    const QString link = token();
    Template design = weddingTemplate(2);
    // The first photo frame alone gets a style, so the second one reports follow.
    const auto frame = std::ranges::find(design.elements, ElementType::Photo, &TemplateElement::type);
    frame->aiStyle = "anime";
    takePhotos(design);
    openPageOnPhones();
    ASSERT_TRUE(waitFor([&] { return shown(link)["actions"].toArray().contains("setCopies"); }));
    EXPECT_FALSE(shown(link)["actions"].toArray().contains("print"));
    QStringList styles;
    for (const QJsonValue &frame : shown(link)["frames"].toArray())
        styles << frame["styleId"].toString();
    EXPECT_EQ(styles, (QStringList{"anime", "follow"}));
    EXPECT_EQ(model->generalStyle(), "follow");
    // A choice for one frame turns aiStyle() into frames, while generalStyle() keeps what was
    // chosen for all.
    model->chooseFrameStyle(frame->id, "none");
    EXPECT_EQ(model->aiStyle(), "frames");
    EXPECT_EQ(model->generalStyle(), "follow") << "is marked among those for all frames";
    model.reset();
}

TEST_F(ComposePreviewTest, ShowsThePrintAndPrintsItOnce) {
    takePhotos(weddingTemplate(4));
    // The list puts `others` first, so simply taking the first printer would choose the one that
    // is switched off. The order checked below must name the DS620.
    printer->others = {{.id = "played:switched-off", .status = PrinterStatus::Offline}};
    // Held here because the session is closed by the time its task is looked up.
    const SessionShotPtr shot = flow.shots()[0];
    openPage();
    ASSERT_TRUE(isReady());
    EXPECT_FALSE(model->print().value<QImage>().isNull());
    picture("print-1920", {1920, 1080}); // not beside another window, or it shows rubbish
    picture("print-portrait", {1080, 1920});
    QQuickView view;
    ASSERT_TRUE(page::open(view, "GuestScreens/compose/ComposePreviewPage", *model));
    EXPECT_TRUE(page::savePicture(view, "print"));

    ASSERT_TRUE(page::click(view, "photo1"));
    QTest::qWait(100);
    EXPECT_TRUE(page::savePicture(view, "print-photo"));
    ASSERT_TRUE(page::click(view, "keepPhotoButton"));

    ASSERT_TRUE(page::click(view, "copiesPlus"));
    EXPECT_EQ(model->copies(), 2);
    // The slow listing keeps the first order in submission long enough for the second tap to fall
    // into it.
    printer->delay = 300ms;
    ASSERT_TRUE(page::click(view, "printButton"));
    model->orderPrint(); // a second tap
    EXPECT_TRUE(model->isSubmitting());
    EXPECT_TRUE(page::savePicture(view, "print-submitting"));
    ASSERT_TRUE(waitFor([this] { return isHome(); }));
    // A further try after the session has closed, which must not print either.
    model->orderPrint();
    EXPECT_EQ(flow.stage(), SessionFlow::Stage::Closed);

    ASSERT_TRUE(waitFor([this] { return records.records()[0].printedCopies == 2; }));
    ASSERT_TRUE(waitFor([&] { return tasks.find(shot->taskId)->status >= CaptureTaskStatus::Composed; }));
    EXPECT_TRUE(async::finishAll(5s));
    // One order for each copy: two copies make two orders, and the two further calls of
    // orderPrint() add none.
    ASSERT_EQ(printer->orders.size(), 2);
    EXPECT_EQ(printer->orders[0].profile.printerId, "played:DS620");
    EXPECT_TRUE(isHome());
    EXPECT_EQ(records.records()[0].status, SessionStatus::Completed);
    for (const PrintJobRef &copy : history.history().records())
        EXPECT_EQ(copy->photoFile, records.records()[0].compositePath);
}

TEST_F(ComposePreviewTest, NeitherPrintsNorCountsAPhotoAgain) {
    takePhotos(weddingTemplate(1));
    openPage();
    ASSERT_TRUE(isReady());
    PrintRequest earlier;
    // The earlier request has other bytes as its image, but shares the shot's task, the event and
    // the printer with the print of the page. So the repeat has to be recognised without comparing
    // pictures.
    earlier.image = "a print";
    earlier.profiles = {PrinterProfile{.printerId = "played:DS620"}};
    earlier.sourceRefs = QStringList{flow.shots()[0]->taskId};
    earlier.eventId = async::wait(sessionFolder.group()).event.eventId;
    async::wait(printing.submitPrint(earlier));
    model->orderPrint();
    ASSERT_TRUE(waitFor([this] { return isHome(); }));
    EXPECT_TRUE(notices.text() == "notice_print_repeated");
    EXPECT_TRUE(async::finishAll(10s));
    EXPECT_EQ(printer->orders.size(), 1);
    // Neither the earlier job nor the refused one is counted for this session.
    EXPECT_EQ(records.records()[0].printedCopies, 0);
}

TEST_F(ComposePreviewTest, GoesOnWithoutAPrinterThatIsReady) {
    takePhotos(weddingTemplate(1));
    printer->isThere = false;
    openPage();
    QQuickView view;
    ASSERT_TRUE(page::open(view, "GuestScreens/compose/ComposePreviewPage", *model));
    ASSERT_TRUE(isReady());
    // Chosen before the failed try, to see below that the number survives it.
    model->setCopies(3);
    ASSERT_TRUE(page::click(view, "printButton"));
    EXPECT_EQ(notices.text(), "未检测到可用打印机，请先连接打印机");
    EXPECT_FALSE(isHome());

    printer->isThere = true;
    // Back in the list, but offline. That is enough for an order to be accepted and held, whereas
    // the empty list kept the guest on the page.
    printer->printer.status = PrinterStatus::Offline;
    async::wait(printers.refresh(0ms));
    model->orderPrint(); // looks again
    ASSERT_TRUE(isReady());
    EXPECT_EQ(model->copies(), 3);
    model->setCopies(1);
    ASSERT_TRUE(page::click(view, "printButton"));
    ASSERT_TRUE(waitFor([this] { return isHome(); }));
    EXPECT_TRUE(notices.text() == "notice_print_held");

    // The held job goes out once the printer is ready, and submit() notes the order before it
    // throws. As it is uncertain whether paper came out, the job is not sent again: one order, no
    // counted copy, and a notice that asks to look at the paper first.
    printer->losesAnswers = true;
    printer->printer.status = PrinterStatus::Ready;
    ASSERT_TRUE(waitFor([this] { return notices.tone() == NoticeService::Problem; }));
    EXPECT_TRUE(notices.text().contains("先核对出纸"));
    EXPECT_EQ(printer->orders.size(), 1);
    EXPECT_EQ(records.records()[0].printedCopies, 0);
}

TEST_F(ComposePreviewTest, WaitsForPaperBesideAnOfficePrinter) {
    takePhotos(weddingTemplate(1));
    // The photo printer has no paper, and a laser printer stands beside it. The job waits for the
    // first instead of going to the second, so the first order must name the photo printer.
    printer->others = {{.id = "played:photos", .type = PrinterType::DyeSublimation, .status = PrinterStatus::PaperOut}};
    printer->printer.type = PrinterType::Laser;
    openPage();
    ASSERT_TRUE(isReady());
    model->orderPrint();
    ASSERT_TRUE(waitFor([this] { return isHome(); }));
    EXPECT_TRUE(notices.text() == "notice_print_needs_staff") << notices.text().toStdString();
    printer->others[0].status = PrinterStatus::Ready;
    ASSERT_TRUE(waitFor([this] { return !printer->orders.isEmpty(); }));
    EXPECT_EQ(printer->orders[0].profile.printerId, "played:photos");
}

TEST_F(ComposePreviewTest, SaysWhenThePrintCannotBeMadeAndLeadsOn) {
    Template design = weddingTemplate(1);
    TemplateElement code;
    code.id = "code";
    code.type = ElementType::Qr; // leads nowhere without an album
    // Sizes are fractions of the print: a fifth of its width and of its height.
    code.w = code.h = 0.2;
    design.elements << code;
    takePhotos(design);
    openPage();
    QQuickView view;
    ASSERT_TRUE(page::open(view, "GuestScreens/compose/ComposePreviewPage", *model));
    ASSERT_TRUE(waitFor([this] { return !model->error().isEmpty(); }));
    EXPECT_TRUE(page::savePicture(view, "print-failed"));
    // The second try meets the same code, so the error has to be there again, and the page still
    // has to offer the way out.
    ASSERT_TRUE(page::click(view, "retryButton"));
    ASSERT_TRUE(waitFor([this] { return !model->isComposing(); }));
    EXPECT_FALSE(model->error().isEmpty());
    ASSERT_TRUE(page::click(view, "finishButton"));
    EXPECT_TRUE(isHome());
    // A session whose print could not be made ends as Error and not as Completed.
    EXPECT_EQ(records.records()[0].status, SessionStatus::Error);
}

TEST_F(ComposePreviewTest, KeepsThePrintWhenItCannotBeMadeAgain) {
    takePhotos(weddingTemplate(1));
    openPage();
    ASSERT_TRUE(isReady());
    // A retouch that ends with an exception makes the next composition fail although a good print
    // is already on show.
    QPromise<QByteArray> broken;
    broken.start();
    broken.setException(std::make_exception_ptr(std::runtime_error("坏了")));
    broken.finish();
    flow.shots()[0]->retouch = broken.future();
    model->recompose();
    ASSERT_TRUE(waitFor([this] { return !model->isComposing(); }));
    EXPECT_EQ(notices.text(), "notice_old_picture_kept");
    // The failure is told as a notice and not as the page's error, because the earlier print can
    // still be ordered, as happens next.
    EXPECT_TRUE(model->error().isEmpty());
    model->orderPrint();
    EXPECT_TRUE(waitFor([this] { return isHome(); }));
}

TEST_F(ComposePreviewTest, ShowsAndKeepsAPrintThatComesLate) {
    takePhotos(weddingTemplate(1));
    // An unfinished promise holds the composition back until the test gives the result.
    QPromise<QByteArray> retouch;
    retouch.start();
    const QByteArray photo = flow.shots()[0]->photo;
    flow.shots()[0]->retouch = retouch.future();
    // Lets go of what was composed before the retouch was replaced, so that the page has to wait
    // for the new one.
    composition.drop();
    // After 50 ms the page reports that it takes too long, but the work goes on behind it: when
    // the retouch comes, the error goes away without a retry and the print is stored.
    openPage(50ms);
    ASSERT_TRUE(waitFor([this] { return model->error() == "合成时间过长"; }));
    EXPECT_FALSE(model->isComposing());
    retouch.addResult(photo);
    retouch.finish();
    ASSERT_TRUE(waitFor([this] { return model->error().isEmpty(); }));
    EXPECT_FALSE(model->print().value<QImage>().isNull());
    EXPECT_TRUE(waitFor([this] { return !records.records()[0].compositePath.isEmpty(); }));
}

// The next guest is there before the print is made: it must neither be lost nor get among the other one's photos.
TEST_F(ComposePreviewTest, FinishesThePrintOfAGuestWhoHasLeft) {
    takePhotos(weddingTemplate(1));
    // Asked for now, since later the folder's group is that of the next guest.
    const PhotoGroup group = async::wait(sessionFolder.group());
    QPromise<QByteArray> retouch;
    retouch.start();
    const QByteArray photo = flow.shots()[0]->photo;
    flow.shots()[0]->retouch = retouch.future();
    composition.drop();
    openPage();
    // An optional, so that the window can be closed in the middle of the test, before the model it
    // shows.
    std::optional<QQuickView> view(std::in_place);
    ASSERT_TRUE(page::open(*view, "GuestScreens/compose/ComposePreviewPage", *model));
    ASSERT_TRUE(page::placeOf(*view, "leaveButton")); // it has begun to fade in
    EXPECT_TRUE(page::savePicture(*view, "print-composing"));
    ASSERT_TRUE(page::click(*view, "leaveButton"));
    EXPECT_TRUE(isHome());
    EXPECT_EQ(notices.text(), "notice_composing_behind");
    EXPECT_TRUE(print_.lock()->isLatest());

    takePhotos(weddingTemplate(2));
    EXPECT_FALSE(print_.lock()->isLatest()) << "the operator's print at once is the next guest's";
    view.reset();
    // Window and model are gone before the retouch arrives, so what finishes the print must not
    // depend on them.
    model.reset();
    EXPECT_EQ(flow.stage(), SessionFlow::Stage::Ready);
    retouch.addResult(photo);
    retouch.finish();
    // The newest record comes first: 1 is the guest who has left, and 0 the next one, whose record
    // must stay without a print.
    ASSERT_TRUE(waitFor([this] { return !records.records()[1].compositePath.isEmpty(); }));
    EXPECT_TRUE(async::finishAll(30s));
    const auto reference = GallerySidecars::readGroupReference(records.records()[1].compositePath);
    EXPECT_EQ(reference.value_or(GroupReference()).batch, group.batch);
    EXPECT_TRUE(records.records()[0].compositePath.isEmpty());
}

TEST_F(ComposePreviewTest, LeadsBackToTheCameraOrHome) {
    // After one second the page goes home by itself. The first two pages are left at once by a
    // retake, and the third is left alone to see it happen.
    async::wait(config.change([](Settings &settings) { settings.composeAutoReturnSeconds = 1; }));
    takePhotos(weddingTemplate(2));
    openPage().retake(1);
    EXPECT_EQ(navigator.currentRoute(), "/session-flow");
    EXPECT_EQ(navigator.pages().last().arguments, QVariantMap({{"retakeIndex", 1}}));
    openPage().retakeAll();
    EXPECT_EQ(navigator.pages().last().arguments, QVariantMap({{"retakeIndex", SessionEntrance::allPhotos}}));
    EXPECT_EQ(flow.stage(), SessionFlow::Stage::Ready); // the session goes on
    openPage();
    ASSERT_TRUE(waitFor([this] { return isHome(); }));
    EXPECT_EQ(flow.stage(), SessionFlow::Stage::Closed);

    // With the automatic return off, it is the `untouched` of 1 that has to lead home.
    async::wait(config.change([](Settings &settings) { settings.composeAutoReturn = false; }));
    takePhotos(weddingTemplate(1));
    openPage(1min, 1); // whose guests had gone before
    EXPECT_TRUE(waitFor([this] { return isHome(); }));
}

// The guest has the plain print while the AI works, and both lie in the album at the end.
TEST_F(ComposePreviewTest, AStyleMakesAnotherPrintBesideThePlainOne) {
    PaintingServer server;
    server.call({"ai-sketch", "3"});
    styles = server.styles.get();

    takePhotos(weddingTemplate(2));
    openPage();
    ASSERT_TRUE(isReady());
    const QImage plain = model->print().value<QImage>();
    {
        // The view lives in its own block, so it is closed before the stored files are looked at.
        QQuickView view;
        ASSERT_TRUE(page::open(view, "GuestScreens/compose/ComposePreviewPage", *model));
        ASSERT_TRUE(page::click(view, "aiEffectButton"));
        ASSERT_TRUE(page::placeOf(view, "style-retro_comic"));
        EXPECT_TRUE(page::savePicture(view, "print-styles"));
        ASSERT_TRUE(page::click(view, "style-retro_comic"));
        ASSERT_TRUE(waitFor([this] { return model->isPainting(); }));
        EXPECT_EQ(model->print().value<QImage>(), plain);
        EXPECT_TRUE(page::savePicture(view, "print-painting"));
        ASSERT_TRUE(waitFor([this] { return !model->isComposing(); }));
        EXPECT_NE(model->print().value<QImage>(), plain);
        EXPECT_TRUE(page::savePicture(view, "print-styled"));

        ASSERT_TRUE(page::click(view, "photo1"));
        ASSERT_TRUE(page::click(view, "photoStyleButton"));
        ASSERT_TRUE(page::placeOf(view, "style-none"));
        EXPECT_TRUE(page::savePicture(view, "print-frame-styles"));
        ASSERT_TRUE(page::click(view, "style-none"));
        EXPECT_EQ(model->aiStyle(), "frames");
        ASSERT_TRUE(waitFor([this] { return !model->isComposing(); })); // the other picture is still there
    }
    // Choosing none for one of the two frames leaves a single painted picture, so the print is
    // stored again and the picture no longer used has to go. Waiting for exactly one file tells
    // this state from the earlier one with two.
    const auto isStored = [this] {
        return records.records()[0].compositePath.contains(effectCode("ai")) && files("AI特效").size() == 1;
    };
    ASSERT_TRUE(waitFor(isStored));
    EXPECT_EQ(files("合成图").size(), 1);
    EXPECT_EQ(files("AI合成图").size(), 2); // with the record of its frames
    EXPECT_EQ(files("AI特效").size(), 1);
    const QString print = records.records()[0].compositePath;
    // The record lies beside the print, under its full name with .aiframes.json added, and names
    // just the frame that is still painted.
    const QJsonObject frames = QJsonDocument::fromJson(readFile(print + ".aiframes.json"))["frames"].toObject();
    ASSERT_EQ(frames.size(), 1);
    for (const QJsonValue &frame : frames)
        EXPECT_FALSE(readFile(frame["path"].toString()).isEmpty());
    const QString event = async::wait(sessionFolder.group()).event.eventId;
    EXPECT_EQ(async::wait(composites.compositesOf(event)).size(), 2);

    // Counted here, so that the requests of the failing try can be told from those before.
    const qsizetype asked = server.requests("/api/ai/stylize").size();
    model->chooseStyle("none");
    EXPECT_FALSE(model->isComposing()); // the plain print is there at once
    EXPECT_EQ(model->print().value<QImage>(), plain);

    // Both frames are asked for anew, so the two faults are used up by one try: it ends with the
    // plain print, and the next try succeeds.
    server.fault("/api/ai/stylize", "402", 2);
    // With guests present the notice says just that the AI failed; the status comes to light once
    // they are gone and the notice is acted on.
    notices.setGuestsPresent(true);
    model->chooseStyle("anime");
    ASSERT_TRUE(waitFor([this] { return !model->isComposing(); }));
    EXPECT_EQ(notices.text(), "notice_ai_failed");
    notices.setGuestsPresent(false);
    notices.act(); // the guests have read it
    EXPECT_TRUE(notices.text().endsWith("status 402")) << "the operator reads why: " << notices.text().toStdString();
    EXPECT_EQ(model->print().value<QImage>(), plain);
    EXPECT_EQ(server.requests("/api/ai/stylize").size(), asked + 2);
    model->chooseStyle("anime"); // once more
    ASSERT_TRUE(waitFor([this] { return !model->isComposing(); }));
    EXPECT_NE(model->print().value<QImage>(), plain);
    model->chooseStyle("childlike_crayon"); // the longest name
    picture("print-long-style");
    // The style just chosen may still be painting, and `server` is a local that is destroyed
    // before the fixture, so the model is dropped first.
    model.reset();
}

// Whoever looks at the camera page again and takes no photo has lost nothing, and the store pays nothing.
TEST_F(ComposePreviewTest, APaintedPrintOutlivesALookAtTheCamera) {
    PaintingServer server;
    server.call({"ai-sketch", "1"});
    styles = server.styles.get();
    takePhotos(weddingTemplate(1));
    openPage();
    ASSERT_TRUE(isReady());
    model->chooseStyle("retro_comic");
    ASSERT_TRUE(waitFor([this] { return !model->isComposing(); }));
    const QImage painted = model->print().value<QImage>();
    const auto isStored = [this] { return files("AI合成图").size() == 2; }; // with the record of its frames
    ASSERT_TRUE(waitFor(isStored));
    const qsizetype asked = server.requests("/api/ai/stylize").size();

    model->retake(0);
    model.reset();
    // shootAgain() opens the slot again and keepOldShots() brings the old photo back, so for the
    // print nothing has changed.
    flow.shootAgain(0);
    EXPECT_TRUE(flow.keepOldShots());
    openPage();
    // The new model finds the style and the painted picture again: the same image, and not one
    // request more.
    EXPECT_EQ(model->aiStyle(), "retro_comic");
    ASSERT_TRUE(waitFor([this] { return !model->isComposing(); }));
    EXPECT_EQ(model->print().value<QImage>(), painted);
    EXPECT_EQ(server.requests("/api/ai/stylize").size(), asked);
    EXPECT_TRUE(async::finishAll(30s));
    EXPECT_TRUE(isStored());
    EXPECT_TRUE(records.records()[0].compositePath.contains(effectCode("ai")));

    // Going back to the plain print takes the painted one out of the album, so one composite is
    // left.
    model->chooseStyle("none");
    ASSERT_TRUE(waitFor([this] { return files("AI合成图").isEmpty() || !model->isComposing(); }));
    EXPECT_TRUE(async::finishAll(30s));
    EXPECT_EQ(async::wait(composites.compositesOf(async::wait(sessionFolder.group()).event.eventId)).size(), 1)
        << "as the guest wants it: the plain one alone";
}

// The store has paid for it, and no other print takes its place.
TEST_F(ComposePreviewTest, APaintedPrintStaysWithItsPhotosWhenANewSetBegins) {
    PaintingServer server;
    server.call({"ai-sketch", "4"});
    styles = server.styles.get();
    SessionEntrance entrance(flow, today, templates);
    // Two ways to give up a set: take all photos again, or go back for one and change the template
    // there. Both hand the arguments that the model left on the opened page to the entrance.
    const std::function<void()> newSets[] = {
        [&] {
            model->retakeAll();
            entrance.open(navigator.pages().last().arguments);
        },
        [&] {
            model->retake(1);
            entrance.open(navigator.pages().last().arguments);
            flow.changeDesign(weddingTemplate(1));
        },
    };
    for (const auto &beginNewSet : newSets) {
        takePhotos(weddingTemplate(2));
        // The old set's batch, by which its painted print is found at the end.
        const PhotoGroup group = async::wait(sessionFolder.group());
        openPage();
        ASSERT_TRUE(isReady());
        // The delay keeps the painting under way while the new set begins.
        server.call({"ai-delay", "1"});
        model->chooseStyle("retro_comic");
        ASSERT_TRUE(waitFor([this] { return model->isPainting(); }));
        beginNewSet();
        model.reset();
        flow.shoot();
        // The check itself keeps each photo, so the same wait serves two slots after retakeAll()
        // and a single one after the change of template.
        ASSERT_TRUE(waitFor([this] {
            flow.keepShot();
            return flow.stage() == SessionFlow::Stage::Ready && flow.isComplete();
        }));
        EXPECT_TRUE(async::finishAll(30s));
        int painted = 0;
        // The event holds the prints of several sets, so the batch decides which ones count:
        // exactly one painted print has to carry the old one.
        for (const QString &print : async::wait(composites.compositesOf(group.event.eventId)))
            painted += print.contains(effectCode("ai")) &&
                       GallerySidecars::readGroupReference(print).value_or(GroupReference()).batch == group.batch;
        EXPECT_EQ(painted, 1);
    }
}

// x and y of an element are its centre, in fractions of the print: x = 0.5 and w = 0.4 give a
// place from 0.3 to 0.7.
static QRectF placeOf(const TemplateElement &frame) {
    return {frame.x - frame.w / 2, frame.y - frame.h / 2, frame.w, frame.h};
}

// `part` is in fractions, so 0.25 of a picture 1200 wide is pixel 300. The part is shrunk to one
// pixel, roughly its average, and a grey below 40 of 255 counts as dark, so a few dark details in
// a bright face do not matter.
static bool isDark(const QString &file, const QRectF &part) {
    const QImage picture(file);
    const QRectF place(part.x() * picture.width(), part.y() * picture.height(), part.width() * picture.width(),
                       part.height() * picture.height());
    return qGray(picture.copy(place.toRect()).scaled(1, 1, {}, Qt::SmoothTransformation).pixel(0, 0)) < 40;
}

// Guests change their minds, take photos again and leave whenever they like, while the AI fails in every way it can,
// and the next ones are there at once. Each has the plain print in the album, at most one in styles, and frames of
// their own only; photos that were taken again, which are dark here, are in none. Nobody hears or reads of another's
// print. KIOSK_GUESTS sets how many there are.
TEST_F(ComposePreviewTest, AnEveningWithAnUnreliableAi) {
    PaintingServer server;
    server.call({"ai-sketch", "12"});
    styles = server.styles.get();
    // The fixed seed repeats the guests' choices, though not the timing of the tasks.
    QRandomGenerator random(26);
    const auto oneOf = [&random](const QStringList &texts) { return texts[random.bounded(texts.size())]; };
    const int guests = qEnvironmentVariable("KIOSK_GUESTS", "4").toInt();
    QString event;
    QImage night(900, 600, QImage::Format_RGB32);
    night.fill(Qt::black);
    // The current photo is copied before takePhotos() replaces it, for the second try of those who
    // take theirs again.
    const QByteArray dark = compressJpeg(night, 90), face = played.photo;
    const auto isTheirs = [this] { return model && flow.stage() == SessionFlow::Stage::Ready && flow.isComplete(); };
    // Checks spoken cues and notices alike. Words about a print may come only while a page is open
    // over a complete session; before the page, at the camera or after leaving they would belong
    // to another print. Other words pass at any time.
    const auto expectOwn = [&](const QString &word) {
        const bool isOfPrint = word.startsWith("notice_ai") || word == "notice_old_picture_kept" ||
                               QStringList{"processing", "processed", "composeFailed"}.contains(word);
        EXPECT_TRUE(!isOfPrint || isTheirs()) << word.toStdString();
    };
    flow.setCues({.say = expectOwn});
    QObject::connect(&notices, &NoticeService::changed, &notices, [&] { expectOwn(notices.text()); });
    for (int guest = 0; guest < guests; ++guest) {
        // About two guests in three take the first photo again, and theirs is dark at first.
        const bool takesAgain = random.bounded(3) > 0;
        takePhotos(weddingTemplate(guest % 2 + 1), takesAgain ? dark : QByteArray());
        event = async::wait(sessionFolder.group()).event.eventId;
        openPage();
        ASSERT_TRUE(waitFor([this] { return !model->print().value<QImage>().isNull(); }));
        for (int wish = 0; wish < 3; ++wish) {
            // Fault and spoilt answer are drawn separately, each for about half of the wishes, so
            // one wish can set up both, either or neither.
            if (random.bounded(2)) server.fault("/api/ai/stylize", oneOf({"402", "500", "cut", "login-page"}));
            if (random.bounded(2)) server.call({"ai-spoil", oneOf({"half", "base64", "huge"})});
            const QString style = oneOf({"none", "follow", "charcoal_sketch", "retro_comic", "pop_naive"});
            const QVariantList frames = model->framesOf(0);
            if (random.bounded(2))
                model->chooseStyle(style);
            else
                model->chooseFrameStyle(frames[0].toMap()["id"].toString(), style);
            if (random.bounded(4) == 0) model->recompose();
            // About half of the wishes are waited for; the others can be overtaken by the next one
            // while the AI is still at work.
            const bool isPatient = random.bounded(2);
            ASSERT_TRUE(waitFor([=, this] { return !isPatient || !model->isComposing(); }));
            // Whatever the AI did, the guest has a print to look at and no error.
            EXPECT_FALSE(model->print().value<QImage>().isNull());
            EXPECT_EQ(model->error(), "");
        }
        if (takesAgain) {
            server.call({"ai-delay", "2"}); // it still paints when the next print is there
            model->chooseStyle("pop_naive");
            QTest::qWait(200);
            model->retake(0);
            model.reset();
            server.call({"ai-delay", "0"});
            played.photo = face;
            // isComplete() alone could still refer to the old photo, so the wait goes on until
            // another shot stands in its place.
            const SessionShotPtr rejected = flow.shots()[0];
            flow.shootAgain(0);
            flow.shoot();
            ASSERT_TRUE(waitFor([&] { return flow.isComplete() && flow.shots()[0] != rejected; }));
            ASSERT_TRUE(waitFor([&] { return flow.stage() == SessionFlow::Stage::Ready; }));
            openPage();
            if (random.bounded(2)) model->chooseStyle("retro_comic");
            ASSERT_TRUE(waitFor([this] { return !model->print().value<QImage>().isNull(); }));
        }
        // The painting is not waited for: a print still in work has to be finished behind the next
        // guest.
        model->finish();
        model.reset();
        EXPECT_TRUE(isHome());
    }
    EXPECT_TRUE(async::finishAll(1min));
    // The cue refers to locals of this test, and the fixture's destructor still ends the session
    // after they are gone.
    flow.setCues({});

    // Sorted by batch, one for each guest, also for those who took a photo again. The variant is
    // empty for the plain print and ai for the one in styles.
    QMap<BatchId, QStringList> prints;
    for (const QString &print : async::wait(composites.compositesOf(event)))
        prints[readPhotoInfo(print)->batch] << readPhotoInfo(print)->variant;
    EXPECT_EQ(prints.size(), guests);
    for (const QStringList &variants : prints) {
        EXPECT_EQ(variants.count(""), 1);
        EXPECT_LE(variants.count("ai"), 1);
    }
    for (const QString &print : async::wait(composites.compositesOf(event))) {
        // A plain print must have no record of AI frames, and one in styles must have at least
        // one.
        const AiFrames frames = readAiFrames(print, folders.roots());
        EXPECT_EQ(frames.isEmpty(), readPhotoInfo(print)->variant.isEmpty()) << print.toStdString();
        for (const AiFrame &frame : frames)
            EXPECT_EQ(readPhotoInfo(frame.path)->batch, readPhotoInfo(print)->batch);
    }
    // Goes through the JPEG files in the folder and below. A file that names one of the two
    // templates is checked where the first photo lies, since bright paper or a second photo would
    // hide a dark one in the average. A file without photo information is checked as a whole.
    for (QDirIterator files(folder.path(), {"*.jpg"}, QDir::Files, QDirIterator::Subdirectories); files.hasNext();) {
        const QString file = files.next();
        const PhotoInfo info = readPhotoInfo(file).value_or(PhotoInfo());
        QRectF place(0, 0, 1, 1); // of the first photo
        for (const Template &design : {weddingTemplate(1), weddingTemplate(2)})
            if (design.id == info.templateId) place = placeOf(photoFrames(design, 1).first());
        EXPECT_FALSE(isDark(file, place)) << file.toStdString();
    }
}
