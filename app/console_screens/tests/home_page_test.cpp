/*
 * The tests build the home page's models on a test booth, open the QML page on them and check
 * where clicks lead, what the models answer and that pictures can be saved. The fixture supplies
 * the services and home() joins them into one model. Cameras and drawing finish later than the
 * call that starts them, so the tests wait for a condition before going on. The last two tests
 * open no page: they ask the workbench's model and the camera tile directly.
 */
#include "cloud/core/tests/steered_booth.h"
#include "console_screens/current_event_model.h"
#include "console_screens/home_model.h"
#include "console_screens/status_tile_model.h"
#include "guest_screens/tests/guest_booth.h"
#include "testing/full_disk.h"
#include "testing/wait.h"

#include <QImage>
#include <QPainter>
#include <QQuickItem>

namespace {

// The order of the members matters: services are built from ones above them, as remote from api
// and api from http, and they die in reverse order. The navigator must already have a page,
// because page takes its last one.
struct KioskHomePage : GuestBooth {
    QWindow window;
    WindowTrace trace{folder.path()};
    WindowControl control{window};
    WindowService windowService{control, trace};
    PrinterList printers{{}};
    LocaleService locale{preferences, {}};
    NoticeService notices;
    PageHandle page{navigator, navigator.pages().last()};
    HttpClient http;
    VendorApi api{http, config};
    RemoteBooth remote{api, config, mode, [] { return std::nullopt; }, {}};

    std::unique_ptr<HomeModel> home() { return home(remote); }
    std::unique_ptr<HomeModel> home(RemoteBooth &phones) {
        return std::make_unique<HomeModel>(
            navigator, mode, windowService, [] {},
            HomeModel::Parts{std::make_unique<WelcomeModel>(events, today, carousel, live, camera, navigator),
                             std::make_unique<DeviceSummary>(hub, printers, page),
                             std::make_unique<DisplayModel>(display, locale, notices),
                             [] { return std::make_unique<CardList>(); },
                             std::make_unique<PhoneCardModel>(phones, events, today)});
    }
};

} // namespace

TEST_F(KioskHomePage, InvitesGuests) {
    const auto model = home();
    // The camera list fills after the model is made, so a picture taken at once could still lack
    // the camera.
    ASSERT_TRUE(waitFor([&] { return model->devices()->cameras().size() == 1; }));
    savePictures("ConsoleScreens/HomePage", *model, "home", showsGuests);
    QQuickView view;
    ASSERT_TRUE(page::open(view, "ConsoleScreens/HomePage", *model));
    ASSERT_TRUE(page::click(view, "previewScale"));
    ASSERT_TRUE(page::click(view, "previewScale-2"));
    EXPECT_TRUE(waitFor([this] { return display.scale() == PreviewDisplaySettings::Complete; }));
    ASSERT_TRUE(page::click(view, "deviceCount"));
    ASSERT_TRUE(page::placeOf(view, "deviceCentre"));
    EXPECT_TRUE(page::savePicture(view, "home_devices"));
    ASSERT_TRUE(page::click(view, "closeDevices"));
    Event wish{.name = "婚礼", .date = QDateTime::currentDateTime(), .templateIds = {"tpl-002"}};
    // Stored while the disk still has room and dated now, so that the start button finds an event
    // for today.
    async::wait(events.create(wish));
    const FullDisk disk; // stops nobody
    ASSERT_TRUE(page::click(view, "startButton"));
    EXPECT_TRUE(waitFor([this] { return navigator.currentRoute() == "/template-select"; }));
    EXPECT_EQ(navigator.pages().last().arguments["templateIds"].toStringList(), wish.templateIds);
}

TEST_F(KioskHomePage, ShowsTheHostsOwnPicture) {
    // The blank and the # are on purpose: in a URL a bare # starts the fragment, so a path that is
    // pasted into one unescaped would lose "1.jpg".
    const QString picture = folder.filePath("flowers #1.jpg");
    ASSERT_TRUE(QFile::copy("/usr/share/doc/libdlib19.1/examples/faces/2008_002470.jpg", picture));
    Event wedding;
    wedding.welcome.backgroundImagePath = picture;
    wedding.welcome.titleZh = "林晓先生与陈默女士的婚礼";
    wedding.welcome.titleEn = "Our wedding day";
    wedding.welcome.sloganZh = "留下今天的笑容";
    wedding.welcome.remoteControlEnabled = true;
    start(wedding);
    const SteeredBooth phones({std::chrono::milliseconds(30), std::chrono::milliseconds(200)});
    const auto model = home(*phones.remote_);
    savePictures("ConsoleScreens/HomePage", *model, "home_host", showsGuests);
    {
        // The view ends with this block, so no page is showing the picture when it is deleted
        // below.
        QQuickView view;
        ASSERT_TRUE(page::open(view, "ConsoleScreens/HomePage", *model, {3840, 2160}));
        const auto *code = view.rootObject()->findChild<QQuickItem *>("phoneCode");
        // Measured in the scene, which includes the scaling of the items around the code. Its 146
        // units must be drawn twice as large on this screen, 292 wide; the width of the item alone
        // would not show the scaling.
        const auto isAsLargeAsOnSmallScreens = [code] {
            return code->isVisible() && code->mapRectToScene(code->boundingRect()).width() == 2 * 146;
        };
        EXPECT_TRUE(waitFor(isAsLargeAsOnSmallScreens));
        EXPECT_TRUE(waitFor([&] { return showsGuests(view); }));
        EXPECT_TRUE(page::savePicture(view, "home_3840"));
    }
    QFile::remove(picture);
    // Asked right after the removal, with no wait between, so the model has to notice the missing
    // file by itself. The title doesn't depend on the picture and stays.
    EXPECT_TRUE(model->welcome()->picture().isEmpty());
    EXPECT_TRUE(model->welcome()->hasTitle());
}

TEST_F(KioskHomePage, WaitsForACamera) {
    // Unplugged before the model exists, so that its first search already finds nothing.
    played.plug(false);
    const auto model = home();
    // An empty camera id proves something only once the search is over.
    ASSERT_TRUE(waitFor([&] { return !model->welcome()->camera()->isSearching(); }));
    EXPECT_EQ(model->welcome()->camera()->cameraId(), QString());
    savePictures("ConsoleScreens/HomePage", *model, "home_no_camera", [](QQuickView &) { return true; });
}

TEST_F(KioskHomePage, TheWorkbenchLeadsToTheGuests) {
    navigator.setRoutes({"/dashboard", "/events", "/template-select"});
    CurrentEventModel model(events, today, navigator);
    EXPECT_EQ(model.name(), "");
    model.start(); // without any event the operator makes one
    EXPECT_EQ(navigator.currentRoute(), "/events");
    Event wish;
    wish.name = "婚礼";
    wish.templateIds = {"tpl-002"};
    const QString wedding = async::wait(events.create(wish)).id;
    model.start();
    EXPECT_EQ(navigator.currentRoute(), "/template-select");
    EXPECT_EQ(navigator.pages().last().arguments["templateIds"].toStringList(), wish.templateIds);
    EXPECT_EQ(model.name(), "婚礼");

    // Somebody has ended it. Next week's couple must not get tonight's guests.
    async::wait(events.setStatus(wedding, EventStatus::Completed));
    wish.name = "下周的婚礼";
    wish.date = QDateTime::currentDateTime().addDays(7);
    async::wait(events.create(wish));
    // Without going back first, the route would still be /template-select from the earlier start,
    // and the check below would pass even if start() did nothing.
    navigator.openRoute("/dashboard");
    model.start();
    EXPECT_EQ(model.name(), "");
    EXPECT_EQ(navigator.currentRoute(), "/template-select");
    // The guests still reach the templates, but with no event: the only open one is seven days
    // away.
    EXPECT_EQ(navigator.pages().last().arguments["eventId"], "");
}

TEST(StatusTiles, NameTheCameraThatTakesPhotos) {
    const CameraDescriptor webcam{.id = "webcam:1", .name = "Webcam"};
    CameraDescriptor canon{.id = "icc:1", .name = "EOS", .model = "EOS R100", .manufacturer = "Canon Inc."};
    EXPECT_EQ(cameraState({}).nameKey, "home_no_camera");
    // The second camera wins over the webcam before it, and its model is shown rather than its
    // name "EOS". Once disconnected it loses to the webcam, even from first place, and alone it
    // leaves the tile not ready.
    EXPECT_EQ(cameraState({webcam, canon}).name, "EOS R100");
    canon.status = camera::Availability::disconnected;
    EXPECT_EQ(cameraState({canon, webcam}).name, "Webcam");
    EXPECT_FALSE(cameraState({canon}).isReady);
}
