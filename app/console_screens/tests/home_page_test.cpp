#include "console_screens/home_model.h"
#include "guest_screens/tests/guest_booth.h"

#include <QImage>
#include <QPainter>

namespace {

struct KioskHomePage : GuestBooth {
    QWindow window;
    WindowTrace trace{folder.path()};
    WindowControl control{window};
    WindowService windowService{control, trace};
    PrinterList printers{{}};
    LocaleService locale{preferences, {}};
    NoticeService notices;
    PageHandle page{navigator, navigator.pages().last()};

    std::unique_ptr<HomeModel> home() {
        return std::make_unique<HomeModel>(
            navigator, mode, windowService, [] {},
            HomeModel::Parts{std::make_unique<WelcomeModel>(events, live, camera, navigator),
                             std::make_unique<DeviceSummary>(service, printers, page),
                             std::make_unique<DisplayModel>(display, locale, notices),
                             [] { return std::make_unique<CardList>(); }});
    }
};

} // namespace

TEST_F(KioskHomePage, InvitesGuests) {
    const auto model = home();
    ASSERT_TRUE(QTest::qWaitFor([&] { return model->devices()->cameras().size() == 1; }));
    savePictures("ConsoleScreens/HomePage", *model, "home", showsGuests);
    QQuickView view;
    ASSERT_TRUE(page::open(view, "ConsoleScreens/HomePage", *model));
    ASSERT_TRUE(page::click(view, "previewScale"));
    ASSERT_TRUE(page::click(view, "previewScale-2"));
    EXPECT_TRUE(QTest::qWaitFor([this] { return display.scale() == PreviewDisplaySettings::Complete; }));
    ASSERT_TRUE(page::click(view, "startButton"));
    EXPECT_EQ(navigator.currentRoute(), "/template-select");
}

TEST_F(KioskHomePage, ShowsTheHostsOwnPicture) {
    const QString picture = folder.filePath("flowers #1.jpg");
    ASSERT_TRUE(QFile::copy("/usr/share/doc/libdlib19.1/examples/faces/2008_002470.jpg", picture));
    Event wedding;
    wedding.welcome.backgroundImagePath = picture;
    wedding.welcome.titleZh = "林晓先生与陈默女士的婚礼";
    wedding.welcome.titleEn = "Our wedding day";
    wedding.welcome.sloganZh = "留下今天的笑容";
    start(wedding);
    const auto model = home();
    savePictures("ConsoleScreens/HomePage", *model, "home_host", showsGuests);
    QFile::remove(picture);
    EXPECT_TRUE(model->welcome()->picture().isEmpty());
    EXPECT_TRUE(model->welcome()->hasTitle());
}

TEST_F(KioskHomePage, WaitsForACamera) {
    played.plugged = false;
    const auto model = home();
    ASSERT_TRUE(QTest::qWaitFor([&] { return !model->welcome()->camera()->isSearching(); }));
    savePictures("ConsoleScreens/HomePage", *model, "home_no_camera", [](QQuickView &) { return true; });
}
