/*
 * Runs real photos through the service, the live preview and the session's retouching, and checks
 * what happens when the engine fails or hangs. The tests need the engine and the example photos of
 * dlib on the machine. For a hanging engine, stuckEngine() blocks runs on a semaphore shared by
 * the tests, so each test that uses it releases the run, waits for all work to end and takes the
 * permit back.
 */
#include "beauty/preview_follow.h"
#include "beauty/session_retouch.h"

#include "base/files.h"
#include "base/wait.h"
#include "testing/wait.h"

#include <QBuffer>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <semaphore>

using namespace std::chrono_literals;

namespace {

const QString faces = "/usr/share/doc/libdlib19.1/examples/faces/";

// Made anew for each test, so no engine or filter is carried over from one to the next.
struct BeautyServiceTest : testing::Test {
    const QByteArray photo = readFile(faces + "2007_007763.jpg");
    const PhotoLook natural{.retouch = systemPresets()[1].beauty};
    BeautyService beauty;
    FilterService filters{{}, {}};
};

} // namespace

TEST_F(BeautyServiceTest, RetouchesAPhotoAndLeavesANeutralOneAlone) {
    EXPECT_EQ(async::wait(beauty.processImage({}, photo)), photo);
    const QImage before = QImage::fromData(photo);
    // The work starts with the call, not with the wait, so isAtWork() is true before anything is
    // awaited.
    auto retouching = beauty.processImage(natural, photo);
    EXPECT_TRUE(beauty.isAtWork()); // live pictures rest
    const QImage after = QImage::fromData(async::wait(std::move(retouching)));
    EXPECT_FALSE(beauty.isAtWork());
    EXPECT_EQ(after.size(), before.size());
    EXPECT_NE(after, before);
    EXPECT_THROW(async::wait(beauty.processImage(natural, "no photo")), std::runtime_error);
    EXPECT_FALSE(async::wait(beauty.processImage(natural, photo)).isEmpty()); // a fresh engine after the failure
}

// Without any retouching. The table that takes the red away stands above the filter that takes the green.
TEST_F(BeautyServiceTest, GivesPhotosTheirColours) {
    // Eight triples with red running fastest. Red is 0 in all of them, while green and blue stay
    // as they come in.
    const ColorTable noRed{.values = {0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 1, 0, 0, 0, 1, 0, 0, 1, 0, 1, 1, 0, 1, 1}};
    ColorMatrix noGreen = identityMatrix;
    // The matrix has four rows of five, so index 6 is the second number of the second row: what
    // green keeps of itself.
    noGreen[6] = 0;
    // Scaling to a single pixel gives the average colour, which is enough to see that a channel is
    // gone.
    const auto colour = [&](const PhotoLook &look) {
        const QImage picture = QImage::fromData(async::wait(beauty.processImage(look, photo)));
        return picture.scaled(1, 1, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).pixelColor(0, 0);
    };
    const QColor filtered = colour({.matrix = noGreen});
    EXPECT_LT(filtered.green(), 10);
    EXPECT_GT(filtered.red(), 40);
    // Red is gone and green is still there: with a table in the look, the filter's matrix is not
    // applied.
    const QColor film = colour({.matrix = noGreen, .table = noRed});
    EXPECT_LT(film.red(), 10);
    EXPECT_GT(film.green(), 40);
    const QImage grainy = QImage::fromData(async::wait(beauty.processImage({.grain = 1}, photo)));
    EXPECT_NE(grainy, QImage::fromData(photo));
}

TEST_F(BeautyServiceTest, AnotherProcessorStandsInForTheEngine) {
    // Declared before the service that refers to it, and so destroyed after it.
    struct : PhotoProcessor {
        QCoro::Task<QByteArray> process(PhotoLook, QByteArray jpeg) override { co_return jpeg + " by another"; }
    } other;
    BeautyService service;
    // With nobody to stand in, the engine's failure reaches the caller.
    EXPECT_THROW(async::wait(service.processImage(natural, "no photo")), std::exception);
    service.add(other);
    EXPECT_EQ(async::wait(service.processImage(natural, "no photo")), "no photo by another");
    // For a photo the engine can read, its own result is taken and the other processor's is not.
    EXPECT_NE(async::wait(service.processImage(natural, photo)), photo + " by another");
}

TEST_F(BeautyServiceTest, TheLivePictureFollowsWhereTheOperatorWantsIt) {
    const QTemporaryDir folder;
    PreferencesStore store(folder.filePath("preferences.sqlite"));
    BeautySettings settings(store, filters);
    PreviewBeauty live(beauty);
    const PreviewFollow follow(settings, live);
    async::wait(settings.load());
    EXPECT_EQ(follow.revision(), 0);
    async::wait(settings.applyPreset("__sys_natural__"));
    const quint64 natural = follow.revision();
    EXPECT_NE(natural, 0);
    // Another retouch needs another number, or frames made for the last one would pass as current.
    async::wait(settings.applyPreset("__sys_wedding_portrait__"));
    EXPECT_NE(follow.revision(), natural);
    // This preset has no filter, so the view must draw the colours as they are.
    EXPECT_EQ(follow.colors(), identityMatrix);
    async::wait(settings.applyPreset("__sys_default__")); // with a filter
    EXPECT_EQ(follow.colors(), settings.look().matrix);
    EXPECT_NE(follow.colors(), identityMatrix);
    async::wait(settings.change([](BeautyChoices &choices) { choices.previewFollow = false; }));
    EXPECT_EQ(follow.revision(), 0);
    EXPECT_EQ(follow.colors(), identityMatrix);
}

TEST_F(BeautyServiceTest, LiveFramesAreNeverQueued) {
    PreviewBeauty live(beauty, 1min); // the first frame loads the faces
    // The request runs up to its first wait at once and marks itself as running, so the next one
    // gets a null picture immediately and is not queued.
    auto first = live.request(photo, natural, "camera:1");
    EXPECT_TRUE(async::wait(live.request(photo, natural, "camera:1")).isNull());
    // The result has the size of the live preview, not that of the photo.
    EXPECT_EQ(async::wait(std::move(first)).width(), 480);
    // One broken frame is a failure but no reason to pause, which takes three in a row. The frame
    // after it is therefore retouched again.
    EXPECT_TRUE(async::wait(live.request("no frame", natural, "camera:1")).isNull());
    EXPECT_FALSE(async::wait(live.request(photo, natural, "camera:2")).isNull());
}

// It stands on its side, for portraits.
TEST_F(BeautyServiceTest, LiveGuestsOfAnUprightCameraAreRetouched) {
    const QTemporaryDir folder;
    PreferencesStore store(folder.filePath("preferences.sqlite"));
    BeautySettings settings(store, filters);
    PreviewBeauty live(beauty, 1min);
    PreviewFollow follow(settings, live);
    async::wait(settings.load());
    async::wait(settings.applyPreset("__sys_natural__"));
    const QImage upright = QImage::fromData(photo);
    const QImage expected = async::wait(follow.retouch(photo, "camera:1", 0));
    // The picture is laid on its side by as many quarter turns as retouch() has to undo: for 1 it
    // is turned by -90 degrees here and by +90 there.
    for (const int turns : {1, 3}) {
        QBuffer frame;
        upright.transformed(QTransform().rotate(-90 * turns)).save(&frame, "JPG", 95);
        const QImage picture = async::wait(follow.retouch(frame.data(), "camera:1", turns));
        // What follows "faces=" is the count. A note about a failure has no such part and reads as
        // 0, so its text is printed.
        EXPECT_GT(live.latest().section("faces=", 1).toInt(), 0) << live.latest().toStdString();
        EXPECT_EQ(picture.size(), expected.size().transposed()) << "as the frame lies";
    }
}

TEST_F(BeautyServiceTest, AFailedRetouchLeavesTheShot) {
    const QTemporaryDir folder;
    PreferencesStore store(folder.filePath("preferences.sqlite"));
    BeautySettings settings(store, filters);
    async::wait(settings.load());
    SessionRetouch retouch(beauty, settings, 1min);
    // No preset is applied yet, so there is nothing to change and the very same bytes come back.
    EXPECT_EQ(async::wait(retouch.retouch(retouch.look(), photo)), photo);
    async::wait(settings.applyPreset("__sys_natural__"));
    EXPECT_NE(async::wait(retouch.retouch(retouch.look(), photo)), photo);
    EXPECT_EQ(async::wait(retouch.retouch(retouch.look(), "damaged")), "damaged");
    // The count must be back at 0 after the failed shot too, or the session would seem busy from
    // then on.
    EXPECT_FALSE(retouch.isRunning());
}

// Its runs end when `runs` lets them.
static std::binary_semaphore runs(0);
// A copy of the real engine in which two functions are replaced. The run waits for the semaphore
// and then returns a single zero byte; as that comes from calloc, the buffer must be given back
// with free. The function captures nothing, since it has to fit a plain C pointer, and reaches the
// semaphore because that is static.
static std::shared_ptr<const EngineBinding> stuckEngine(BeautyService &beauty) {
    EngineBinding engine = *async::wait(beauty.engine());
    engine.beauty_free_buffer = std::free;
    engine.beauty_context_capture_process = [](uint64_t, const uint8_t *, int32_t, uint8_t **jpeg, int32_t *length,
                                               const BeautyParams *, BeautyResult *result) {
        runs.acquire();
        *jpeg = static_cast<uint8_t *>(std::calloc(1, 1));
        *length = result->ok = 1;
        // Passes the permit on, so one release by the test frees this run and those after it. It
        // also leaves the permit for the test to take back.
        runs.release();
        return 0;
    };
    return std::make_shared<EngineBinding>(engine);
}

// While the engine is stuck in a run, photos don't wait for it, and when the run ends they are retouched again.
TEST_F(BeautyServiceTest, AStuckRunHoldsUpNoOtherPhoto) {
    EngineWorker worker(stuckEngine(beauty), 0, 100ms);
    // Gives the error's text, or an empty one when the retouch went through.
    const auto problem = [&]() -> QString {
        try {
            async::wait(worker.retouch(photo, photoParams(natural, 4096)));
            return {};
        } catch (const std::exception &error) {
            return error.what();
        }
    };
    EXPECT_EQ(problem(), "操作超时，请重试");
    // The first photo was given up after 100ms, but its run still holds the engine. The second is
    // told so instead of being left to wait for it.
    EXPECT_EQ(problem(), "引擎仍停在之前的一张照片上");
    runs.release();
    // The run needs a moment to end after the release, so the photo is tried again until it
    // passes.
    EXPECT_TRUE(waitFor([&] { return problem().isEmpty(); }));
    EXPECT_TRUE(async::finishAll(1min));
    // Brings the semaphore back to 0; otherwise the next test's engine would not get stuck.
    runs.acquire();
}

TEST_F(BeautyServiceTest, AnOperatorsPhotoMayTakeLongerAndNoGuestWaitsForIt) {
    BeautyService service(stuckEngine(beauty), 50ms);
    // Shared keeps the operator's photo going while the guest's is handled. The service's 50ms
    // don't end this one.
    const async::Shared<QByteArray> imported(service.processByEngine(natural, photo));
    const QByteArray plainer = async::wait(FallbackProcessor().process(natural, photo));
    EXPECT_EQ(async::wait(service.processImage(natural, photo)), plainer);
    EXPECT_FALSE(imported.future().isFinished());
    runs.release();
    EXPECT_TRUE(async::finishAll(1min));
    // The single byte from the stuck run: the operator's photo came from the engine after all.
    EXPECT_EQ(imported.future().result().size(), 1);
    runs.acquire();
}

// The session's own limit stays as it is: it must leave time for the one that stands in.
TEST_F(BeautyServiceTest, AGuestOfAStuckEngineGetsAPlainerRetouch) {
    const QTemporaryDir folder;
    PreferencesStore store(folder.filePath("preferences.sqlite"));
    BeautySettings settings(store, filters);
    BeautyService service(stuckEngine(beauty), 1ms);
    SessionRetouch session(service, settings);
    const QByteArray plainer = async::wait(FallbackProcessor().process(natural, photo));
    EXPECT_NE(plainer, photo);
    EXPECT_EQ(async::wait(session.retouch(natural, photo)), plainer);
    // The first shot runs into the limit of 1ms, the second finds the engine still held by it.
    // Both must end at the plainer retouch, not at the untouched photo.
    EXPECT_EQ(async::wait(session.retouch(natural, photo)), plainer);
    runs.release();
    EXPECT_TRUE(async::finishAll(1min));
    runs.acquire();
}
