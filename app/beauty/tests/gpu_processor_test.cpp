/*
 * Holds the GPU retouch to the results of the engine, and checks how the two cover for each other.
 * The first test compares average colours for several looks, the second breaks the engine and
 * expects the GPU's picture from BeautyService, and the third follows the mark file that tells a
 * new GpuProcessor of a run that never ended. The processors get a limit of one minute where a
 * photo is really worked on, so that a slow machine doesn't fail them.
 */
#include "beauty/beauty_preset.h"
#include "beauty/beauty_service.h"

#include "base/files.h"
#include "base/wait.h"
#include "testing/wait.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

static const QByteArray photo = readFile("/usr/share/doc/libdlib19.1/examples/faces/2007_007763.jpg");

// Smooth scaling to a single pixel averages the picture, so the comparison sees the overall tone
// and not where details lie.
static QColor colourOf(const QByteArray &jpeg) {
    return QImage::fromData(jpeg).scaled(1, 1, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).pixelColor(0, 0);
}

// A guest's photos belong together, whoever retouched them.
TEST(GpuProcessorTest, GivesPhotosTheEnginesColours) {
    qputenv("BOOTH_GPU", "software");
    EngineProcessor engine(async::wait(EngineProcessor().engine()), 1min);
    GpuProcessor gpu({}, {}, 1min);
    BeautyConfig picture = systemPresets()[1].beauty;
    picture.imageBrightness = 0.6;
    picture.imageContrast = 0.4;
    picture.imageSaturation = 0.8;
    picture.imageWarmth = 0.9;
    ColorMatrix lessBlue = identityMatrix;
    lessBlue[12] = 0.5;
    const ColorTable green{.values = {0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 0, 1, 0}};
    for (const PhotoLook &look : {PhotoLook{.retouch = picture},
                                  {.retouch = picture, .matrix = lessBlue},
                                  {.matrix = lessBlue, .table = green},
                                  {.grain = 1}}) {
        const QColor wanted = colourOf(async::wait(engine.process(look, photo)));
        const QColor colour = colourOf(async::wait(gpu.process(look, photo)));
        // Four steps of 255 are allowed per channel: a wanted red of 120 passes from 116 to 124.
        EXPECT_NEAR(colour.red(), wanted.red(), 4);
        EXPECT_NEAR(colour.green(), wanted.green(), 4);
        EXPECT_NEAR(colour.blue(), wanted.blue(), 4);
    }
}

TEST(GpuProcessorTest, StandsInBeforeThePlainRetouch) {
    qputenv("BOOTH_GPU", "software");
    // A copy of the binding, so that swapping a function below doesn't reach the engine others
    // use.
    EngineBinding broken = *async::wait(EngineProcessor().engine());
    // A context of 0 means that none was made, so the engine can't deliver the retouch.
    broken.beauty_context_create = [](const BeautyEngineConfig *) { return uint64_t(0); };
    BeautyService service(std::make_shared<EngineBinding>(broken), 1min);
    const PhotoLook natural{.retouch = systemPresets()[1].beauty};
    // Compared byte by byte further down, so a match shows that the service's picture came by way
    // of the GPU.
    const QByteArray wanted = async::wait(GpuProcessor({}, {}, 1min).process(natural, photo));
    // On a busy machine the first ones may take longer than a guest waits.
    EXPECT_TRUE(waitFor([&] { return async::wait(service.processImage(natural, photo)) == wanted; }));
}

TEST(GpuProcessorTest, RestsForOneRunAfterItTookTheBoothDown) {
    const QTemporaryDir folder;
    // Static because the lambda below becomes a plain function pointer and can't capture anything.
    static const QString mark = folder.filePath("at_work");
    GpuBinding bridge = *GpuBinding::load();
    // Answers "no chip" only while the mark exists, which turns the error text into proof that the
    // mark was laid before the chip was asked for.
    bridge.bridge_describe_chip = [](char *, int32_t) -> int32_t { return QFile::exists(mark) ? BRIDGE_NO_CHIP : 0; };
    const auto problem = [](GpuProcessor &gpu) -> QString {
        try {
            async::wait(gpu.process({.grain = 1}, photo));
            return {};
        } catch (const std::exception &error) {
            return error.what();
        }
    };
    GpuProcessor healthy(mark, std::make_shared<GpuBinding>(bridge), 1min);
    EXPECT_EQ(problem(healthy), "没有可用的显卡"); // so the mark lay there
    // A run that fails in the ordinary way still clears its mark; only one that never returns
    // leaves it.
    EXPECT_FALSE(QFile::exists(mark));

    replaceFile(mark, {}); // as a crash would leave it
    GpuProcessor resting(mark);
    EXPECT_TRUE(resting.isResting());
    EXPECT_NE(problem(resting), problem(healthy));
    // The resting processor has used up the mark, so the next one built on the same path works
    // again.
    EXPECT_FALSE(GpuProcessor(mark).isResting());
}
