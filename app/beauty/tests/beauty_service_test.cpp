#include "beauty/preview_beauty.h"
#include "beauty/session_retouch.h"

#include "base/files.h"
#include "base/wait.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

const QString faces = "/usr/share/doc/libdlib19.1/examples/faces/";

struct BeautyServiceTest : testing::Test {
    const QByteArray photo = readFile(faces + "2007_007763.jpg");
    const BeautyConfig natural = systemPresets()[1].beauty;
    BeautyService beauty;
};

} // namespace

TEST_F(BeautyServiceTest, RetouchesAPhotoAndLeavesANeutralOneAlone) {
    EXPECT_EQ(async::wait(beauty.processImage({}, photo)), photo);
    const QImage before = QImage::fromData(photo);
    const QImage after = QImage::fromData(async::wait(beauty.processImage(natural, photo)));
    EXPECT_EQ(after.size(), before.size());
    EXPECT_NE(after, before);
    EXPECT_THROW(async::wait(beauty.processImage(natural, "no photo")), std::runtime_error);
    EXPECT_FALSE(async::wait(beauty.processImage(natural, photo)).isEmpty()); // a fresh engine after the failure
}

TEST_F(BeautyServiceTest, LiveFramesAreNeverQueued) {
    PreviewBeauty live(beauty, 1min); // the first frame loads the faces
    auto first = live.request(photo, natural, "camera:1");
    EXPECT_TRUE(async::wait(live.request(photo, natural, "camera:1")).isNull());
    EXPECT_EQ(async::wait(std::move(first)).width(), 480);
    EXPECT_TRUE(async::wait(live.request("no frame", natural, "camera:1")).isNull());
    EXPECT_FALSE(async::wait(live.request(photo, natural, "camera:2")).isNull());
}

TEST_F(BeautyServiceTest, AFailedRetouchLeavesTheShot) {
    const QTemporaryDir folder;
    PreferencesStore store(folder.filePath("preferences.sqlite"));
    BeautySettings settings(store);
    async::wait(settings.load());
    SessionRetouch retouch(beauty, settings);
    EXPECT_EQ(async::wait(retouch.retouch(photo)), photo);
    async::wait(settings.applyPreset("__sys_natural__"));
    EXPECT_NE(async::wait(retouch.retouch(photo)), photo);
    EXPECT_EQ(async::wait(retouch.retouch("damaged")), "damaged");
    EXPECT_FALSE(retouch.isRunning());
}

// The engine is stuck in a run: the caller goes on, and the next photo gets another engine.
TEST_F(BeautyServiceTest, ATimeoutLeavesTheEngineToItself) {
    auto loading = beauty.engine();
    EngineWorker worker(async::wait(std::move(loading)), 0, 1ms);
    EXPECT_THROW(async::wait(worker.retouch(photo, configToParams(natural, false, 4096))), async::TimedOut);
    EXPECT_THROW(async::wait(worker.retouch(photo, configToParams(natural, false, 4096))), async::TimedOut);
    EXPECT_TRUE(async::finishAll(1min));
}
