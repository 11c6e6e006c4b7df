/*
 * Runs the whole application in one window on a temporary folder and plays guests and operators:
 * items are found by their object names, clicked or sent events with chosen times, and then the
 * route, the notices, the settings or the visible texts are checked. start() makes the application
 * and waits for its first route; end() lets it exit, waits for its background work and searches
 * the log before destroying it. Calling both again on the same folder is a restart. Data that must
 * be there from the beginning is written before start().
 */
#include "shell/application.h"

#include "base/wait.h"
#include "console_screens/language_model.h"
#include "core/factory_cloud.h"
#include "platform/capture_devices/simulated_capture_devices.h"
#include "testing/page.h"
#include "testing/signed_in.h"
#include "testing/wait.h"

#include <QDirIterator>
#include <QRegularExpression>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// The whole application on a folder of its own.
struct ApplicationTest : testing::Test {
    QTemporaryDir folder;
    Channels channels;
    QQuickWindow window;
    SimulatedCaptureDevices webcams{QString()};
    PtpPorts noCameras;
    // Last of the members, so it is destroyed first, while the window, the channels and the
    // devices that were given to it still exist.
    std::unique_ptr<Application> application;

    ApplicationTest() { prepareSignedInBooth(folder.path()); }

    // The default is long enough that a slow test isn't sent back to the guests' pages; the test
    // of that very return passes 500ms.
    Core &start(std::chrono::milliseconds consolePatience = 15min) {
        application = std::make_unique<Application>(AppPaths(folder.path()), channels, webcams, noCameras, window);
        application->core().consolePatience = consolePatience;
        EXPECT_TRUE(waitFor([this] { return !application->core().navigator.currentRoute().isEmpty(); }));
        return application->core();
    }
    // The order matters: the log can be read completely only after the background work has ended,
    // and no longer after reset(), which destroys it with the application.
    void end() {
        application->requestExit();
        EXPECT_TRUE(waitFor([this] { return !window.isVisible(); }));
        EXPECT_TRUE(async::finishAll(60s)); // the retouch engine may still warm up
        for (const AppLog::Entry &entry : application->core().log.entries())
            EXPECT_FALSE(entry.text.contains("[Crash]")) << entry.text.toStdString();
        application.reset();
    }
    void resize(QSize size) { // guests had the whole screen
        EXPECT_TRUE(QTest::qWaitForWindowExposed(&window));
        window.showNormal();
        window.resize(size);
    }
    // Goes straight to the window with a time in milliseconds that the test chooses, so the pause
    // between two taps doesn't depend on the speed of the machine. Press and release carry the
    // same time, and at the release no button is held any more.
    void tap(QPointF place, quint64 time) {
        for (const auto type : {QEvent::MouseButtonPress, QEvent::MouseButtonRelease}) {
            const Qt::MouseButtons held = type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton;
            QMouseEvent event(type, place, place, Qt::LeftButton, held, {});
            event.setTimestamp(time);
            QCoreApplication::sendEvent(&window, &event);
        }
    }
    // isHeld marks the events as repeats, such as a keyboard sends while a key stays down.
    void press(Qt::Key key, quint64 time, bool isHeld = false) {
        for (const auto type : {QEvent::KeyPress, QEvent::KeyRelease}) {
            QKeyEvent event(type, key, {}, {}, isHeld);
            event.setTimestamp(time);
            QCoreApplication::sendEvent(&window, &event);
        }
    }
    bool reads(const QString &text) const;
};

// An invisible item ends the search with all that lies below it, so covered pages add nothing.
// Text that is merely scrolled out of sight still counts.
void collectTexts(const QQuickItem &item, QStringList &texts) {
    if (!item.isVisible()) return;
    if (item.inherits("QQuickText")) texts << item.property("text").toString();
    for (const QQuickItem *child : item.childItems())
        collectTexts(*child, texts);
}

// What is seen and has a name that begins so.
qsizetype countOf(const QQuickItem &item, const QString &name) {
    if (!item.isVisible()) return 0;
    // The bool counts as 0 or 1. The children are searched after a match too, so a matching item
    // inside another one counts as well.
    qsizetype count = item.objectName().startsWith(name);
    for (const QQuickItem *child : item.childItems())
        count += countOf(*child, name);
    return count;
}

// Finds a text only as a whole: a part of a longer one isn't enough.
bool ApplicationTest::reads(const QString &text) const {
    QStringList texts;
    collectTexts(*window.contentItem(), texts);
    return texts.contains(text);
}

} // namespace

TEST_F(ApplicationTest, EveryRouteShowsAPageWithoutRawKeys) {
    Core &core = start();
    // A key that found no text: lower-case words or digits joined by underscores. exit_question
    // matches; a single word such as exit doesn't, as one underscore is required.
    static const QRegularExpression rawKey("^[a-z0-9]+(_[a-z0-9]+)+$");
    core.mode.set(AppMode::admin);
    for (const QString &route : core.routes.names()) {
        core.navigator.replaceRoute(route);
        // For other routes the left side is already true; the settings have many cards, and
        // finding the last one shows that none has stopped the page from being built.
        const bool isWhole = route != "/settings" || page::placeOf(window, "openLog"); // on its last card
        EXPECT_TRUE(isWhole);
        QStringList texts;
        // Called again until more than two texts are visible. It clears the list first, so the
        // loop below checks the texts of the last try alone.
        const auto isShown = [&] {
            texts.clear();
            collectTexts(*window.contentItem(), texts);
            return texts.size() > 2;
        };
        EXPECT_TRUE(waitFor(isShown)) << route.toStdString();
        for (const QString &text : texts)
            EXPECT_FALSE(rawKey.match(text).hasMatch()) << route.toStdString() << ": " << text.toStdString();
    }
    end();
}

TEST_F(ApplicationTest, ConsolePagesLeadOn) {
    Core &core = start();
    core.mode.set(AppMode::admin);
    for (const auto &[from, button, next] : {std::tuple("/device-center", "openHardwareTest", "/hardware-test"),
                                             {"/hardware-test", "back", "/device-center"},
                                             {"/settings", "openFeedback", "/support"},
                                             {"/app-log", "sendLog", "/support"}}) {
        // Each row begins at its own page, so one that fails doesn't spoil the next; hence EXPECT
        // and not ASSERT.
        core.navigator.replaceRoute(from);
        EXPECT_TRUE(page::click(window, button)) << from;
        EXPECT_EQ(core.navigator.currentRoute(), next) << from;
    }
    window.resize(1280, 1100);
    core.navigator.replaceRoute("/dashboard");
    ASSERT_TRUE(page::placeOf(window, "importPhotos"));
    EXPECT_TRUE(page::savePicture(window, "workbench"));
    ASSERT_TRUE(page::click(window, "importPhotos"));
    EXPECT_TRUE(page::placeOf(window, "import-single"));
    // An hour, so that the notice can't vanish before its place is measured.
    core.notices.show("已保存", NoticeService::Success, 1h);
    const auto notice = page::placeOf(window, "notice");
    // Without a notice the height is taken as 1000, which fails the check as well.
    EXPECT_LT(notice.value_or(QPoint(0, 1000)).y(), 100); // not on the dialog's buttons
    end();
}

// Not those of all weddings that this booth ever saw.
TEST_F(ApplicationTest, TheEmptyGalleryLeadsToTheEventsTemplates) {
    const QStringList own{"tpl-001", "tpl-002"};
    {
        // Store and service live in a block of their own, so they are gone before start() opens
        // the same folder.
        PreferencesStore preferences(folder.filePath("preferences.sqlite"));
        EventService events(preferences, folder.path());
        async::wait(events.load());
        Event wedding;
        wedding.name = "婚礼";
        wedding.templateIds = own;
        // The inner wait comes first: it gives the created event with its id, which activate
        // needs.
        async::wait(events.activate(async::wait(events.create(wedding)).id));
    }
    Core &core = start();
    core.navigator.openRoute("/kiosk-gallery");
    ASSERT_TRUE(page::click(window, "kioskShoot"));
    EXPECT_EQ(core.navigator.currentRoute(), "/template-select");
    // The button has to hand over the ids of the active event, in their order, and not just lead
    // to the right route.
    EXPECT_EQ(core.navigator.pages().last().arguments["templateIds"], own);
    end();
}

TEST_F(ApplicationTest, KeepsTheOperatorsChoicesOverARestart) {
    start();
    ASSERT_TRUE(page::click(window, "consoleSettings"));
    ASSERT_TRUE(page::click(window, "language-en-US"));
    // The notice is awaited in English, which shows that the texts have changed already.
    ASSERT_TRUE(waitFor([this] { return application->core().notices.text() == "The language has changed"; }));
    ASSERT_TRUE(page::click(window, "open-screen-layout"));
    ASSERT_TRUE(page::click(window, "layout-option-portrait"));
    ASSERT_TRUE(page::click(window, "layout-save"));
    ASSERT_TRUE(waitFor([this] { return application->core().notices.text() == "Portrait pages from now on"; }));
    end();

    // A second application on the same folder: the choices can come back only from what the first
    // one stored.
    EXPECT_EQ(start().locale.preference(), "en-US");
    EXPECT_EQ(application->core().screenLayout.layout(), ScreenLayout::portrait);
    ASSERT_TRUE(page::click(window, "startButton"));
    EXPECT_EQ(application->core().navigator.currentRoute(), "/template-select");
    end();
}

TEST_F(ApplicationTest, AFactoryResetKeepsWhatWasMade) {
    Core &core = start();
    const QString photos = folder.filePath("photos");
    // Two kinds are mixed here. The storage folder and the countdown must return to their
    // defaults; the store id, the cloud switches, the upload kinds and the port must survive.
    async::wait(core.config.change([photos](Settings &settings) {
        settings.storageRoot = photos;
        settings.countdownSeconds = 10;
        settings.vendorStoreId = "42";
        settings.vendorCloudEnabled = settings.cloudLiveMode = false; // the photos stay at home
        settings.vendorUploadKinds = QStringList{"composed"};
        settings.cloudPort = 9090;
    }));
    async::wait(core.locale.choose("en-US"));
    async::wait(core.screenLayout.setLayout(ScreenLayout::portrait));
    // Entries that the reset must leave alone. The last key belongs to nobody, so a reset that
    // deletes all that it doesn't know would be found out.
    const PreferencesStore::Changes made{{"kio_photo_roots", QStringList{photos + "\n/"}},
                                         {"kio_events", core.preferences.readAny("kio_events").value_or("[]")},
                                         {"a room to come", "keeps its own"}};
    async::wait(core.preferences.writeAll(made));

    core.mode.set(AppMode::admin);
    core.navigator.openRoute("/settings");
    ASSERT_TRUE(page::click(window, "factoryReset"));
    ASSERT_TRUE(page::click(window, "dialogConfirm"));
    EXPECT_TRUE(waitFor([&] { return core.notices.text() == "已恢复出厂设置"; }));
    // Begins with the defaults and adds what may stay. Comparing the whole settings also finds a
    // field that was wrongly kept, such as the countdown of 10.
    Settings expected;
    applyFactoryCloud(expected);
    expected.vendorStoreId = "42";
    expected.vendorCloudEnabled = expected.cloudLiveMode = false;
    expected.vendorUploadKinds = QStringList{"composed"};
    expected.cloudPort = 9090;
    EXPECT_EQ(core.config.settings(), expected);
    EXPECT_EQ(core.screenLayout.layout(), ScreenLayout::landscape);
    for (auto kept = made.begin(); kept != made.end(); ++kept)
        EXPECT_EQ(core.preferences.readAny(kept.key()), *kept) << kept.key().toStdString();
    end();
}

TEST_F(ApplicationTest, APageOfTheConsoleOpensWithTheWayBack) {
    qputenv("SK_ROUTE", "/settings");
    start();
    // Unset as soon as the application has started, or the later tests in this process would open
    // at the settings too.
    qunsetenv("SK_ROUTE");
    // The program began in the console, with no guests' page before it. The three clicks must
    // still lead to the start page, where startButton is.
    ASSERT_TRUE(page::click(window, "nav/dashboard"));
    ASSERT_TRUE(page::click(window, "leaveConsole"));
    EXPECT_TRUE(page::click(window, "startButton"));
    end();
}

TEST_F(ApplicationTest, ALatePhotoJoinsTheEventUnseenByTheGuests) {
    Core &core = start();
    const QString photos = folder.filePath("photos");
    async::wait(core.config.change([photos](Settings &settings) { settings.storageRoot = photos; }));
    // Listens before the photo is announced, so a notice at any moment until the file is found
    // would be counted.
    QSignalSpy notices(&core.notices, &NoticeService::changed);
    const QString late = folder.filePath("late.jpg");
    // Needs a picture from the examples of dlib on the machine; without it the copy fails and the
    // test stops here.
    ASSERT_TRUE(QFile::copy("/usr/share/doc/libdlib19.1/examples/faces/2008_001322.jpg", late));
    channels.liveFrames.send(QVariantMap{{"event", "iccPhotoRescued"}, {"path", late}});
    // Looks through the folders anew at each call, as the file appears while the test waits. The
    // photo counts once its path goes through the folder for originals.
    const auto isInAnEvent = [photos] {
        for (QDirIterator files(photos, {"*.jpg"}, QDir::Files, QDirIterator::Subdirectories); files.hasNext();)
            if (files.next().contains("/原图/")) return true;
        return false;
    };
    EXPECT_TRUE(waitFor(isInAnEvent));
    EXPECT_EQ(notices.size(), 0);
    end();
}

// Who has left after the first of several photos can get that on paper.
TEST_F(ApplicationTest, TheOperatorHasAGuestsPhotosAlsoWithoutAPrint) {
    Core &core = start();
    // With a countdown of 0 nothing delays the shot after the shutter button is pressed.
    async::wait(core.config.change([photos = folder.filePath("photos")](Settings &settings) {
        settings.storageRoot = photos;
        settings.countdownSeconds = settings.reviewAutoAdvanceSeconds = 0;
    }));
    for (const char *button : {"startButton", "template-selection-proceed", "shutterButton"})
        ASSERT_TRUE(page::click(window, button)) << button;
    // The button proves that the photo is there, but nobody presses it. Going home then plays the
    // guest who leaves without keeping or printing anything.
    ASSERT_TRUE(page::placeOf(window, "keepButton"));
    core.navigator.enterKioskHome();
    core.mode.set(AppMode::admin);
    core.navigator.openRoute("/enhance");
    EXPECT_TRUE(page::placeOf(window, "enhancePicture"));
    end();
}

TEST_F(ApplicationTest, GuestsWhomTheOperatorLetsInReadNothingOfHis) {
    Core &core = start();
    core.mode.set(AppMode::admin);
    core.navigator.replaceRoute("/dashboard");
    core.navigator.openRoute("/template-select"); // as the workbench does
    // Reported while a guests' page is in front, though the test has set the mode to admin: the
    // page decides who is reading.
    core.notices.problem("磁盘已满");
    EXPECT_EQ(core.notices.text(), "");
    EXPECT_EQ(core.installGuard.busyReason(), "update_busy_guests");
    // The problem was held back and not lost: it is read as soon as a console page is in front
    // again, and the reason against an update is gone.
    core.navigator.replaceRoute("/dashboard");
    EXPECT_TRUE(waitFor([&] { return core.notices.text() == "磁盘已满"; }));
    EXPECT_EQ(core.installGuard.busyReason(), "");
    end();
}

TEST_F(ApplicationTest, GuestsGetTheWholeScreenWhateverTheOperatorLeft) {
    Core &core = start();
    ASSERT_TRUE(page::click(window, "consoleSettings"));
    async::wait(core.window.toggleKiosk());
    // Makes sure that the window really is small now; otherwise the check at the end would prove
    // nothing.
    ASSERT_FALSE(core.window.isFullScreenOrMaximized());
    core.navigator.enterKioskHome(); // as an event does that is started from its list
    EXPECT_TRUE(waitFor([&] { return core.window.isFullScreenOrMaximized(); }));
    end();
}

TEST_F(ApplicationTest, WhatNobodyUsesIsTheGuestsAgain) {
    Core &core = start(500ms);
    // Waits twice as long as the patience of 500ms, so a console that gives up too early is
    // caught.
    const auto stays = [&] {
        QTest::qWait(1000);
        return core.navigator.currentRoute() == "/settings";
    };
    ASSERT_TRUE(page::click(window, "consoleSettings"));
    // Opens a dialog, and while the page stack has one, the console counts as used.
    core.exit.ask();
    EXPECT_TRUE(stays()) << "somebody thinks about a question";
    ASSERT_TRUE(page::click(window, "dialogCancel"));
    QWindow other;
    other.show();
    // Takes the focus away from the booth's window, which counts as use as well, since the
    // operator can't be seen to have left.
    other.requestActivate();
    EXPECT_TRUE(stays()) << "the operator works in another program";
    // Active again, with no dialog and nothing unsaved: from now on the patience runs out.
    window.requestActivate();
    EXPECT_TRUE(waitFor([&] { return core.mode.isKiosk(); }));
    EXPECT_EQ(core.navigator.currentRoute(), Navigator::startPage);

    // For guests it is the other way round: a minimized window is what counts as unused, and the
    // same patience brings it back.
    core.window.minimize();
    EXPECT_TRUE(core.window.isMinimized());
    EXPECT_TRUE(waitFor([&] { return !core.window.isMinimized(); }));
    end();
}

TEST_F(ApplicationTest, APageMayLeadOnWhileItOpens) {
    Core &core = start();
    // This runs while the settings page is being made and changes the route from within. The model
    // is returned all the same, for a page that is no longer the current one.
    core.settingsCards.add(SettingsPlace::Language, "ConsoleScreens/LanguageCard", [&core](PageHandle &) {
        core.navigator.replaceRoute("/dashboard");
        return std::make_unique<LanguageModel>(core.locale, core.notices);
    });
    // The route is taken, so a second page for it is refused, and the first one is still there to
    // be opened below.
    EXPECT_THROW(core.routes.setPage("/settings", "ConsoleScreens/LanguageCard", {}), std::logic_error);
    core.navigator.openRoute("/settings");
    EXPECT_EQ(core.navigator.currentRoute(), "/dashboard");
    // Clicking shows that the stack has followed the navigator and really displays the other page.
    EXPECT_TRUE(page::click(window, "startButton"));
    end();
}

TEST_F(ApplicationTest, ASecondTapMeansThePageBefore) {
    Core &core = start();
    QPointF place = page::placeOf(window, "startButton").value();
    tap(place, 1'000'000);
    ASSERT_EQ(core.navigator.currentRoute(), "/template-select");
    // A second later, on the next page. The tap after this one is measured against it.
    tap(place, 1'001'000);
    core.navigator.enterKioskHome(); // as after an order
    // Comes 500ms after the last tap, but the page has changed in between, so it was meant for the
    // one before and does nothing. The next tap is again 500ms later, now on an unchanged page,
    // and counts.
    tap(place, 1'001'500);
    EXPECT_EQ(core.navigator.currentRoute(), "/dashboard");
    tap(place, 1'002'000); // as children do, twice a second
    EXPECT_EQ(core.navigator.currentRoute(), "/template-select");

    core.navigator.enterKioskHome();
    place = page::placeOf(window, "windowExit").value();
    tap(place, 2'000'000);
    // Only 200ms after the tap that opened the dialog. It mustn't close it again, or there would
    // be no dialogCancel to click.
    tap(place, 2'000'200); // beside the dialog that has opened
    EXPECT_TRUE(page::click(window, "dialogCancel"));
    end();
}

namespace {

// Searches depth first and gives the first stack, or null. The tests use the result unchecked, so
// they call it after start(), when a page is shown.
PageStack *pagesBelow(QQuickItem &item) {
    if (auto *pages = qobject_cast<PageStack *>(&item)) return pages;
    for (QQuickItem *child : item.childItems())
        if (PageStack *pages = pagesBelow(*child)) return pages;
    return nullptr;
}

// A row of a list that makes all its rows anew when one is chosen.
struct Row : QQuickItem {
    int &presses;

    // Takes the size of its parent, so a tap anywhere on the page meets it. The counter is a
    // reference because a row lasts for one press and its successor must go on counting.
    Row(QQuickItem *list, int &presses) : QQuickItem(list), presses(presses) {
        setSize(list->size());
        setAcceptedMouseButtons(Qt::LeftButton);
    }
    void mousePressEvent(QMouseEvent *) override {
        ++presses;
        // Hidden at once, so that the next tap meets the new row, but deleted later, because its
        // own event handler is still running.
        setVisible(false);
        deleteLater();
        new Row(parentItem(), presses);
    }
};

// Touches tell the time that they are given, however slow the machine is.
struct TouchClock : QObject {
    quint64 time = 0;

    TouchClock() { qApp->installEventFilter(this); }
    bool eventFilter(QObject *, QEvent *event) override {
        // While one finger rests on the glass, another one's press and release both arrive as
        // updates, so the start and end of the whole touch can keep their own time.
        if (event->type() == QEvent::TouchUpdate) static_cast<QTouchEvent *>(event)->setTimestamp(time);
        return false;
    }
};

} // namespace

TEST_F(ApplicationTest, AnOperatorMayTapWhatChangesUnderTheFinger) {
    Core &core = start();
    core.mode.set(AppMode::admin);
    core.navigator.openRoute("/settings");
    int presses = 0;
    QQuickItem *const page = pagesBelow(*window.contentItem())->childItems().last();
    new Row(page, presses);
    // The second tap follows after 200ms and meets a row that didn't exist at the first. Both have
    // to count.
    for (const quint64 time : {1'000'000, 1'000'200})
        tap({600, 400}, time);
    EXPECT_EQ(presses, 2);

    QQmlComponent component(qmlEngine(page)); // nor is a button's hint in their way
    component.setData("import Kiosk.Ui\nHint { text: 'x'; delay: 0 }", {});
    const std::unique_ptr<QObject> hint(component.create());
    // An item made by a component stands in no scene until it gets a parent. This one is only
    // visual: the unique_ptr still owns the object.
    hint->setProperty("parent", QVariant::fromValue(page));
    hint->setProperty("visible", true);
    ASSERT_TRUE(waitFor([&] { return hint->property("opened").toBool(); }));
    // The open hint lies over the page, and the tap comes 200ms after the last one. It must reach
    // the row nevertheless, as the third press.
    tap({600, 400}, 1'000'400);
    EXPECT_EQ(presses, 3);
    end();
}

TEST_F(ApplicationTest, TwoQuickPressesAreOneOrder) {
    Core &core = start();
    core.mode.set(AppMode::admin);
    core.navigator.openRoute("/settings");
    QQuickItem *const page = pagesBelow(*window.contentItem())->childItems().last();
    QQmlComponent component(qmlEngine(page));
    // orders counts an ordinary button and the text line; steps counts a button with once: false,
    // on which quick presses are all meant.
    component.setData(R"(import QtQuick; import Kiosk.Ui
                         Row { id: row; x: 400; y: 300; z: 1; property int orders; property int steps
                               AppButton { objectName: "order"; onClicked: ++row.orders }
                               AppButton { objectName: "step"; once: false; onClicked: ++row.steps }
                               InputField { objectName: "line"; onAccepted: ++row.orders } })",
                      {});
    const std::unique_ptr<QObject> row(component.create());
    ASSERT_TRUE(row) << component.errorString().toStdString();
    row->setProperty("parent", QVariant::fromValue(page));
    // Without an active window the buttons and the line couldn't get the focus, and the keys would
    // miss them.
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    const QPointF order = page::placeOf(window, "order").value(), step = page::placeOf(window, "step").value();

    quint64 time = 1'000'000;
    // For each pause, three taps and two presses of each key. At 550 the third tap comes 1100ms
    // after the first and still adds nothing, so the pause is measured from the tap before it.
    for (const int pause : {150, 300, 550}) {
        for (const QPointF place : {order, step}) {
            tap(place, time += 10'000);
            tap(place, time + pause);
            tap(place, time + 2 * pause);
        }
        for (const Qt::Key key : {Qt::Key_Space, Qt::Key_Return})
            for (const char *name : {"order", "step"}) {
                // Keys have no place; they go to what has the focus.
                row->findChild<QQuickItem *>(name)->forceActiveFocus();
                press(key, time += 10'000);
                press(key, time + pause);
            }
    }
    // For each pause the taps make one order and the two keys one each: 3 times 3 is 9. The steps
    // take everything, 3 taps and 2 times 2 key presses: 3 times 7 is 21.
    EXPECT_EQ(row->property("orders"), 9);
    EXPECT_EQ(row->property("steps"), 21);
    // A quick tap on the neighbour is no repetition, so the step counts after 200ms. The order
    // does so again 800ms after that: 11 and 22.
    tap(order, time += 10'000);
    tap(step, time + 200); // its neighbour
    tap(order, time + 1000);
    EXPECT_EQ(row->property("orders"), 11);
    EXPECT_EQ(row->property("steps"), 22);

    QPointingDevice *const glass = QTest::createTouchDevice();
    TouchClock clock;
    // Finger 0 stays down through both taps of finger 1, so a resting hand must neither block the
    // order nor hide that the second tap, 200ms later, is a repetition: one more, 12.
    QTest::touchEvent(&window, glass).press(0, {5, 700}, &window); // the edge of a hand rests there
    for (const int pause : {10'000, 200}) {
        clock.time = time += pause;
        QTest::touchEvent(&window, glass).stationary(0).press(1, order.toPoint(), &window);
        QTest::touchEvent(&window, glass).stationary(0).release(1, order.toPoint(), &window);
    }
    QTest::touchEvent(&window, glass).release(0, {5, 700}, &window);
    EXPECT_EQ(row->property("orders"), 12);

    row->findChild<QQuickItem *>("lineInput")->forceActiveFocus();
    press(Qt::Key_Return, time += 10'000);
    press(Qt::Key_Return, time += 300);
    // These are a second apart, long enough for new orders; that they are repeats of a held key is
    // what rules them out. With the doubled Return before them they make one order, 13.
    for (int repeat = 0; repeat < 3; ++repeat)
        press(Qt::Key_Return, time += 1000, true);
    EXPECT_EQ(row->property("orders"), 13);
    // Typing between two Returns makes the second one a new order, although only 200ms have passed
    // since the last repeat.
    press(Qt::Key_7, time += 100); // what follows is another one
    press(Qt::Key_Return, time += 100);
    EXPECT_EQ(row->property("orders"), 14);

    auto *const button = row->findChild<QQuickItem *>("order"); // as for a photo that is still on its way
    // A disabled button takes no tap, so the two in vain don't count as the first of a pair. The
    // third, 500ms later, makes the order, and the fourth is its repetition: 15.
    button->setEnabled(false);
    tap(order, time += 10'000);
    tap(order, time += 500);
    button->setEnabled(true);
    tap(order, time += 500);
    tap(order, time += 500);
    EXPECT_EQ(row->property("orders"), 15) << "impatient people needn't pause";
    end();
}

TEST_F(ApplicationTest, DialogsStandOverTheirOwnPageOnly) {
    Core &core = start();
    const QString question = core.locale.text("exit_question");
    // Listens before the click, as the signal comes as soon as the dialog opens.
    const QSignalSpy opened(pagesBelow(*window.contentItem()), &PageStack::dialogOpened);
    ASSERT_TRUE(page::click(window, "windowExit"));
    EXPECT_TRUE(reads(question));
    EXPECT_EQ(opened.size(), 1);
    // Another page comes over the one that asked, and the question mustn't stand above it.
    core.navigator.openRoute("/template-select"); // by the next guest's phone
    EXPECT_FALSE(reads(question));

    core.navigator.enterKioskHome();
    QQuickItem *const page = pagesBelow(*window.contentItem())->childItems().last();
    QQmlComponent component(qmlEngine(page));
    component.setData("import QtQuick; import Kiosk.Ui\nItem { ConfirmDialog { objectName: 'late'; title: 'x' } }", {});
    const std::unique_ptr<QObject> item(component.create());
    item->setProperty("parent", QVariant::fromValue(page));
    // First the dialog's own page is in front and the text is read. Then another page covers it,
    // and the dialog that opens only now must not be seen.
    for (const bool isCovered : {false, true}) { // an answer that comes late
        if (isCovered) core.navigator.openRoute("/template-select");
        QMetaObject::invokeMethod(item->findChild<QObject *>("late"), "open");
        // Lets whatever the opening has put into the event queue happen before the texts are read.
        QCoreApplication::processEvents();
        EXPECT_EQ(reads("x"), !isCovered);
    }
    end();
}

// Also where the first tap has changed the list around it.
TEST_F(ApplicationTest, TwoQuickTapsOnAnIconMakeOneThing) {
    Core &core = start();
    resize({1800, 1300}); // whole lists at once
    core.mode.set(AppMode::admin);
    quint64 time = 1'000'000;
    // The route, the tab to open there, the icon that makes something, and how the names of the
    // things made begin.
    for (const auto &[route, tab, icon, row] :
         {std::tuple("/template-editor", "propertiesTab", "createBlank", "template-tpl-"),
          {"/print-queue", "section-2", "copyProfile0", "copyProfile"}}) {
        core.navigator.replaceRoute(route);
        ASSERT_TRUE(page::click(window, tab)) << route;
        for (const int pause : {150, 550}) {
            // Looked up anew for each pause, since the list has grown. Both taps then use this
            // place, even if the first one has moved the icon.
            const QPointF place = page::placeOf(window, icon).value();
            const qsizetype before = countOf(*window.contentItem(), row);
            tap(place, time += 10'000);
            EXPECT_TRUE(waitFor([&] { return countOf(*window.contentItem(), row) > before; })) << icon;
            // Counted from the time of the first tap, not from the moment when the new row was
            // seen, so a slow machine doesn't lengthen the pause.
            tap(place, time + quint64(pause));
            // Nothing tells that a second thing will not come, so a moment is given in which it
            // would show up.
            QTest::qWait(100);
            EXPECT_EQ(countOf(*window.contentItem(), row), before + 1) << icon << " " << pause;
        }
    }
    end();
}

TEST_F(ApplicationTest, WhatTheOperatorBeganOpensNothingOverOtherPages) {
    QString party;
    {
        PreferencesStore preferences(folder.filePath("preferences.sqlite"));
        EventService events(preferences, folder.path());
        async::wait(events.load());
        Event wedding;
        wedding.name = "婚礼";
        // Created but not activated, unlike in the test of the empty gallery, so the button has to
        // start the event before it can lead on.
        party = async::wait(events.create(wedding)).id;
    }
    Core &core = start();
    core.mode.set(AppMode::admin);
    core.navigator.replaceRoute("/dashboard");
    window.resize(1300, 3000);
    ASSERT_TRUE(page::click(window, "goOn-" + party));
    ASSERT_EQ(core.navigator.currentRoute(), "/dashboard") << "the event starts first";
    // The operator goes elsewhere while the event is still starting.
    core.navigator.openRoute("/settings");
    // Now the start is over, and the page that it would have led to mustn't replace the settings.
    EXPECT_TRUE(async::finishAll(60s));
    EXPECT_EQ(core.navigator.currentRoute(), "/settings");

    async::wait(core.screenLayout.setLayout(ScreenLayout::portrait));
    core.navigator.replaceRoute("/dashboard");
    resize({800, 1280});
    ASSERT_TRUE(page::click(window, "portrait-open-menu"));
    ASSERT_TRUE(page::placeOf(window, "leaveConsole"));
    // The menu is still open when the guests' page returns; none of its buttons may remain visible
    // there.
    core.navigator.enterKioskHome();
    EXPECT_EQ(countOf(*window.contentItem(), "leaveConsole"), 0);
    end();
}

TEST_F(ApplicationTest, AsksBeforeItEnds) {
    Core &core = start();
    int asked = 0;
    // Counts the questions themselves, so a click that asks twice would be noticed even if one
    // dialog is seen.
    QObject::connect(&core.exit, &ExitSequence::asked, [&] { ++asked; });
    ASSERT_TRUE(page::click(window, "windowExit"));
    EXPECT_EQ(asked, 1);
    ASSERT_TRUE(page::click(window, "dialogCancel"));
    // Asking ends nothing by itself: after the refusal the window is still there, and end() makes
    // the real exit.
    EXPECT_TRUE(window.isVisible());
    end();
}
