/*
 * Tests the carousel twice: as the QML view that guests watch, driven through ScreensaverService,
 * and as the settings page, driven by clicks through ScreensaverModel. The fixture builds both on
 * one service and one temporary folder, so what a click changes can be read back from the service.
 * Pictures are plain colours, and a test recognises the one on show by the middle pixel of the
 * grabbed window.
 */
#include "guest_screens/carousel/screensaver_model.h"

#include "base/files.h"
#include "base/wait.h"
#include "platform/app_paths/app_paths.h"
#include "testing/page.h"
#include "testing/wait.h"
#include "ui/thumbnail_provider.h"

#include <QPainter>
#include <QQmlEngine>
#include <QQuickItem>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

struct CarouselTest : testing::Test {
    QTemporaryDir folder;
    PreferencesStore preferences{folder.filePath("preferences.sqlite")};
    ScreensaverService carousel{preferences, folder.path()};
    NoticeService notices;
    AppModeHolder mode;
    Navigator navigator{mode};
    LocaleService locale{preferences, AppPaths::shipped("lib/l10n")};
    ScreensaverModel model{carousel, notices, locale, navigator};
    QQuickView view;

    CarouselTest() {
        async::wait(carousel.load());
        async::wait(locale.load());
    }
    // Tasks still running get up to ten seconds to end while the members they may use exist;
    // members are destroyed only after this body.
    ~CarouselTest() override { async::finishAll(std::chrono::seconds(10)); }

    // Each call overwrites the same picture.png, so it waits until the service has taken the
    // picture in before the next one can come.
    void add(QColor colour, QSize size = {1200, 800}) {
        QImage image(size, QImage::Format_RGB32);
        image.fill(colour);
        image.save(folder.filePath("picture.png"));
        async::wait(carousel.add(folder.filePath("picture.png"), colour.name() + ".png"));
    }
    // Waits until the middle of the window has the colour.
    bool shows(QColor colour) {
        return waitFor([&] {
            const QImage picture = view.grabWindow();
            return picture.pixelColor(picture.rect().center()) == colour;
        });
    }
};

} // namespace

TEST_F(CarouselTest, ShowsOnePictureAfterTheOther) {
    // Each of the four values goes through change(), and the last, 3, is in force when the view
    // opens.
    for (int transition = 0; transition < 4; ++transition) {
        ScreensaverService::Settings settings = carousel.settings();
        settings.transition = ScreensaverTransition(transition);
        carousel.change(settings);
    }
    add("#3060a0");
    add("#a06030", {300, 900});
    view.engine()->addImportPath("qrc:/qt/qml");
    page::showTexts(*view.engine(), "zh-CN");
    QQmlComponent component(view.engine(), QUrl("qrc:/qt/qml/Kiosk/GuestScreens/carousel/CarouselView.qml"));
    QObject *const shown = component.createWithInitialProperties({{"carousel", QVariant::fromValue(&carousel)}});
    ASSERT_TRUE(shown) << component.errorString().toStdString();
    view.setContent({}, nullptr, shown);
    view.setResizeMode(QQuickView::SizeRootObjectToView);
    view.resize(800, 500);
    view.show();
    EXPECT_TRUE(shows("#3060a0"));
    carousel.step(1);
    EXPECT_TRUE(shows("#a06030"));
    EXPECT_TRUE(page::savePicture(view, "carousel"));
    // With two pictures the second step leads back to the first, whose file can no longer be
    // decoded.
    replaceFile(carousel.images().first().path, "damaged");
    carousel.step(1);
    EXPECT_TRUE(shows("#3060a0")); // it was decoded before
    carousel.step(1);
    EXPECT_TRUE(shows("#a06030"));
}

TEST_F(CarouselTest, AnOperatorChoosesWhatGuestsSee) {
    view.engine()->addImageProvider(ThumbnailProvider::name, new ThumbnailProvider(folder.filePath("thumbnails")));
    ASSERT_TRUE(page::open(view, "GuestScreens/carousel/ScreensaverSettingsPage", model, {1280, 800}));
    EXPECT_TRUE(page::savePicture(view, "screensaver_empty"));
    ASSERT_TRUE(page::click(view, "apply-wedding_garden"));
    EXPECT_TRUE(waitFor([&] { return notices.text() == "已应用「花园婚礼」欢迎屏主题"; }));
    add("#3060a0");
    add("#a06030");
    ASSERT_TRUE(page::click(view, "transition-zoom"));
    EXPECT_EQ(carousel.settings().transition, ScreensaverTransition::KenBurns);
    ASSERT_TRUE(page::click(view, "toggleCarousel"));
    EXPECT_FALSE(carousel.isShown());
    EXPECT_TRUE(page::savePicture(view, "screensaver"));
    // The database is no picture, so of the two files one is saved and one refused, as the notice
    // counts them.
    model.add({folder.filePath("picture.png"), folder.filePath("preferences.sqlite")});
    EXPECT_TRUE(waitFor([&] { return notices.text().startsWith("已保存 1 张，1 张未导入"); }));
}
