/*
 * Checks that a ScreensaverService finds its pictures and settings again, replaces themes and runs
 * its timer only while watched, and how welcome pictures are kept or refused. The fixture owns a
 * folder, a preferences store and one service; a test imitates a restart by putting a new service,
 * loaded from the same two places, in its place. Tasks are waited for with async::wait, which
 * throws the Problem of a failed one.
 */
#include "events/screensaver_service.h"

#include "base/files.h"
#include "base/wait.h"
#include "events/welcome_pictures.h"
#include "testing/full_disk.h"

#include <QImage>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

struct ScreensaverTest : testing::Test {
    // The order matters: the store lies in the folder and started() uses both, so they are made
    // first and destroyed last.
    QTemporaryDir folder;
    PreferencesStore preferences{folder.filePath("preferences.sqlite")};
    std::unique_ptr<ScreensaverService> carousel = started();

    // Runs before the members go, so work still under way has up to 10 seconds in which service,
    // store and folder exist.
    ~ScreensaverTest() override { async::finishAll(std::chrono::seconds(10)); }
    std::unique_ptr<ScreensaverService> started() {
        auto service = std::make_unique<ScreensaverService>(preferences, folder.path());
        async::wait(service->load());
        return service;
    }
    QString picture(const QString &name) {
        QImage image(40, 30, QImage::Format_RGB32);
        image.fill(Qt::red);
        image.save(folder.filePath(name));
        return folder.filePath(name);
    }
    QStringList names() const {
        QStringList names;
        for (const ScreensaverImage &image : carousel->images())
            names << image.name;
        return names;
    }
};

} // namespace

TEST_F(ScreensaverTest, KeepsPicturesAndSettingsOverARestart) {
    async::wait(carousel->add(picture("a.png"), "a.png"));
    async::wait(carousel->add(picture("b.jpg"), "b.jpg"));
    EXPECT_THROW(async::wait(carousel->add(folder.filePath("preferences.sqlite"), "no picture")), Problem);
    carousel->change({false, 7, ScreensaverTransition::KenBurns, false, true});
    // Nothing has waited for change(), so what it writes has to be finished here before a new
    // service reads the store.
    ASSERT_TRUE(async::finishAll(std::chrono::seconds(10)));
    const ScreensaverService::Settings settings = carousel->settings();
    carousel = started();
    EXPECT_EQ(names(), (QStringList{"a.png", "b.jpg"}));
    EXPECT_EQ(carousel->settings(), settings);
    EXPECT_FALSE(carousel->isShown());

    carousel->step(-1);
    EXPECT_EQ(carousel->current()->name, "b.jpg");
    async::wait(carousel->remove(carousel->current()->id));
    EXPECT_EQ(carousel->current()->name, "a.png");

    // Written past the service: neither 90 nor -1 is taken over on loading, which falls back to 30
    // seconds and Fade, not to the 7 and KenBurns from before.
    async::wait(preferences.writeInt("ss_interval_seconds", 90));
    async::wait(preferences.writeInt("ss_transition", -1));
    carousel = started();
    EXPECT_EQ(carousel->settings().seconds, 30);
    EXPECT_EQ(carousel->settings().transition, ScreensaverTransition::Fade);
}

TEST_F(ScreensaverTest, AThemeTakesAnothersPlaceOnceItIsStored) {
    async::wait(carousel->add(picture("a.png"), "a.png"));
    async::wait(carousel->applyTheme("retro_film", picture("film.jpg"), "复古胶片"));
    {
        // Storing fails only inside these braces. film.jpg was saved before, so the Problem is
        // that of applyTheme, and the earlier theme has to stay in the list.
        const FullDisk full;
        EXPECT_THROW(async::wait(carousel->applyTheme("neon_party", folder.filePath("film.jpg"), "霓虹派对")), Problem);
    }
    EXPECT_EQ(names(), (QStringList{"a.png", "复古胶片"}));
    async::wait(carousel->applyTheme("neon_party", picture("neon.jpg"), "霓虹派对"));
    EXPECT_EQ(names(), (QStringList{"a.png", "霓虹派对"}));
    EXPECT_EQ(carousel->current()->name, "霓虹派对");
    carousel = started();
    EXPECT_EQ(carousel->images().size(), 2);
}

TEST_F(ScreensaverTest, PicturesChangeOnlyWhileSomebodySeesThem) {
    async::wait(carousel->add(picture("a.png"), "a.png"));
    async::wait(carousel->add(picture("b.png"), "b.png"));
    const QTimer *const timer = carousel->findChild<QTimer *>();
    ASSERT_TRUE(timer);
    EXPECT_FALSE(timer->isActive());
    carousel->setWatched(this->carousel.get(), true);
    EXPECT_TRUE(timer->isActive());
    carousel->setWatched(this->carousel.get(), false);
    EXPECT_FALSE(timer->isActive());
}

TEST(WelcomePictures, LieInTheBoothsFolderOnce) {
    const QTemporaryDir folder;
    QImage image(40, 30, QImage::Format_RGB32);
    image.fill(Qt::red);
    image.save(folder.filePath("a.png"));
    image.save(folder.filePath("b.png"));
    const QString kept = keepWelcomeBackground(folder.filePath("a.png"), folder.path());
    EXPECT_EQ(keepWelcomeBackground(folder.filePath("b.png"), folder.path()), kept);
    EXPECT_EQ(readFile(kept), readFile(folder.filePath("a.png")));

    const QByteArray photo = readFile(kept);
    struct {
        qint64 size;
        const char *problem;
    } const cases[] = {{0, "请选择非空且不超过 25 MB 的图片"},
                       {26'214'401, "请选择非空且不超过 25 MB 的图片"},
                       {26'214'400, ""}, // the rest is ignored
                       {60, "无法识别这张图片，请使用 PNG、JPG 或 WebP"}};
    for (const auto &[size, problem] : cases) {
        // Pads the photo with spaces or, as the last argument is true, cuts it. 25 MB is 25 * 1024
        // * 1024 = 26,214,400 bytes, so that size passes and one byte more doesn't; 60 bytes leave
        // a torn picture.
        replaceFile(folder.filePath("c.png"), photo.leftJustified(size, ' ', true));
        QString told;
        try {
            readWelcomePicture(folder.filePath("c.png"));
        } catch (const Problem &caught) {
            told = caught.text();
        }
        EXPECT_EQ(told, problem) << size;
    }
}
