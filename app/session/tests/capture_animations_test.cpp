/*
 * Checks that the booth's two animations are fetched, drawn and cached, and that a failure leaves
 * an empty address instead of an error. Each load builds the whole chain from preferences to
 * animations anew, as a restart would, while the folder and the server last for the whole test.
 * What is asked of the server afterwards therefore shows what the cache has saved. The last test
 * checks by itself how one wish from the server is read.
 */
#include "session/capture_animations.h"

#include "base/files.h"
#include "base/json.h"
#include "base/wait.h"
#include "testing/maker_server.h"

#include <QImageReader>
#include <gtest/gtest.h>

namespace {

const QString settings = "/api/machine/capture-settings", files = "/animations/";

// A booth that has just been started. Its cache stays.
struct CaptureAnimationsTest : testing::Test {
    MakerServer server;
    QTemporaryDir folder;

    // Set before load() builds an AppConfig, and removed afterwards so that later tests in this
    // process don't see this server.
    CaptureAnimationsTest() { qputenv("BOOTH_SERVER", server.address().toUtf8()); }
    ~CaptureAnimationsTest() override { qunsetenv("BOOTH_SERVER"); }

    // Loads `times` times with the same objects and returns the waiting animation first, then the
    // celebrating one. A failed load shows as an empty string.
    QStringList load(int times = 1) {
        PreferencesStore preferences(folder.filePath("preferences.sqlite"));
        AppConfig config(preferences);
        async::wait(config.load());
        HttpClient http(server.authority());
        VendorApi api(http, config);
        CaptureAnimations animations(api, http, folder.filePath("capture_anims"));
        for (int i = 0; i < times; ++i)
            async::wait(animations.load());
        // Closed and waited for while the local objects still live, as tasks left over would
        // otherwise outlast them.
        http.close();
        EXPECT_TRUE(async::finishAll(std::chrono::minutes(1)));
        return {animations.wait(), animations.celebrate()};
    }
    QString cached(const QString &name) const { return folder.filePath("capture_anims/" + name); }
};

} // namespace

TEST_F(CaptureAnimationsTest, AreDrawnOnceAndThenAlwaysThere) {
    const QStringList loaded = load(2);
    for (const QString &address : loaded) {
        QImageReader picture(QUrl(address).toLocalFile());
        EXPECT_GT(picture.imageCount(), 20) << address.toStdString();
        int painted = 0;
        for (QImage frame; picture.read(&frame);) {
            EXPECT_EQ(frame.pixelColor(0, 0).alpha(), 0);
            // Adds one for a frame whose centre is opaque. The corner must stay transparent, so a
            // frame filled from edge to edge fails too.
            painted += frame.pixelColor(frame.rect().center()).alpha() == 255;
        }
        EXPECT_GT(painted, 0);
    }
    // Two loads in one run ask for the settings once.
    EXPECT_EQ(server.requests(settings).size(), 1);
    EXPECT_EQ(load(), loaded);
    EXPECT_EQ(server.requests(files).size(), 2) << "they lie here already";
}

TEST_F(CaptureAnimationsTest, AreMissedByNobody) {
    const QStringList none{"", ""};
    for (const QString fault : {"login-page", "503", "cut"}) {
        server.fault(settings, fault);
        EXPECT_EQ(load(2), none) << fault.toStdString();
    }
    // One file that fails must not take the other with it: the first address is empty, the second
    // is there.
    server.fault(files, "503");
    const QStringList second = load();
    EXPECT_EQ(second[0], "");
    EXPECT_NE(second[1], "");

    QDir(cached("")).removeRecursively();
    load();
    // Without the drawn picture the next load has to go back to its source, which is now cut to
    // 500 bytes. The result must equal the one where that file could not be fetched.
    QFile::remove(cached("waiting-1.json.webp"));
    replaceFile(cached("waiting-1.json"), readFile(cached("waiting-1.json")).left(500));
    EXPECT_EQ(load(), second) << "one that is damaged";
}

TEST(AnimationWish, NamesAFileInItsFolder) {
    // Spaces around the address and the extension go, and " PNG " becomes png. Lottie gives json
    // and sets the flag; with no extension it is gif. An id or extension that would lead out of
    // the folder, an id that is no string and a blank address give nothing.
    const struct {
        QJsonObject wish;
        std::optional<AnimationWish> read;
    } cases[] = {
        {{{"id", "w1"}, {"url", " https://x/y "}, {"type", "lottie"}}, {{"w1.json", "https://x/y", true}}},
        {{{"id", "w1"}, {"url", "/y"}, {"ext", " PNG "}}, {{"w1.png", "/y", false}}},
        {{{"id", "w1"}, {"url", "/y"}}, {{"w1.gif", "/y", false}}},
        {{{"id", "../../x"}, {"url", "/y"}}, {}},
        {{{"id", "x"}, {"url", "/y"}, {"ext", "/../../x"}}, {}},
        {{{"id", "x"}, {"url", " "}}, {}},
        {{{"id", 1}, {"url", "/y"}}, {}},
        {{}, {}},
    };
    for (const auto &[wish, read] : cases)
        EXPECT_EQ(readAnimationWish(wish), read) << json::compact(wish).toStdString();
}
