/*
 * Checks how a DriverPreview turns a camera's live frames into pictures: when it starts and
 * restarts the stream, which frames it drops and when it has them retouched. The test plays the
 * camera itself by emitting signals on the stream the preview asked for. Frames are decoded in the
 * background, so a picture is waited for, while state that changes at once is checked directly. A
 * preview looks at its camera between acquire() and release(), but the stream may outlive that.
 * The last test covers the policy for the decoding width, which needs no camera.
 */
#include "cameras/driver_preview.h"
#include "testing/wait.h"

#include <QSignalSpy>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

QByteArray coloured(QColor colour) {
    QImage picture(640, 480, QImage::Format_RGB32);
    picture.fill(colour);
    return encodeLiveFrame(picture);
}

// A camera whose live view the test plays.
class PlayedCamera : public CameraDriver {
public:
    QString id() const override { return "played"; }
    QString displayName() const override { return "played"; }
    QCoro::Task<CameraList> listDevices() override { co_return CameraList(); }
    QCoro::Task<CameraList> discover() override { co_return CameraList(); }
    QCoro::Task<> connectCamera(QString) override { co_return; }
    QCoro::Task<QByteArray> capture(QString, ShotWish) override { co_return QByteArray(); }
    std::unique_ptr<LiveFrames> liveViewFrames(const QString &) override {
        // Counts the streams that were asked for, which is how the tests tell a restart from a
        // stream that went on.
        ++starts;
        auto frames = std::make_unique<LiveFrames>();
        stream = frames.get();
        return frames;
    }
    // The caller owns the stream; this pointer only watches it and turns null when it is deleted.
    QPointer<LiveFrames> stream;
    int starts = 0;
};

class Preview : public testing::Test {
protected:
    // The cache is told that the camera exists before any frame for it arrives.
    Preview() { cache.setListed({"played:1"}); }
    // A camera goes on sending, so a dropped frame doesn't matter.
    bool showsSending(QColor colour) {
        return waitFor([&] {
            // Sends a new frame at each look, because one that comes during decoding is dropped.
            // Where a single frame must be enough, the tests use shows().
            emit camera.stream->frame(coloured(colour));
            return showsNow(colour);
        });
    }
    bool shows(QColor colour) {
        return waitFor([&] { return showsNow(colour); });
    }
    bool showsNow(QColor colour) const {
        const QColor shown = preview.picture().isNull() ? QColor() : preview.picture().pixelColor(10, 10);
        // Allows a difference of 4 per channel, since encoding and decoding may shift a colour
        // slightly.
        return std::abs(shown.red() - colour.red()) < 5 && std::abs(shown.green() - colour.green()) < 5;
    }
    PlayedCamera camera;
    LiveFrameCache cache;
    bool shooting = false;
    // Declared last because it is built on the camera and the cache and asks the shooting flag
    // through the callback.
    DriverPreview preview{"played:1", camera, cache, [this] { return shooting; }};
};

} // namespace

TEST_F(Preview, TheStreamOutlivesTheViewAndServesTheNextOne) {
    preview.acquire();
    EXPECT_TRUE(preview.isLoading());
    emit camera.stream->frame(coloured(Qt::red));
    EXPECT_TRUE(shows(Qt::red));
    EXPECT_FALSE(preview.isLoading());

    preview.release();
    // Nobody looks now, but the frame must be kept: after the next acquire() green appears without
    // another frame being sent.
    emit camera.stream->frame(coloured(Qt::green)); // kept, not decoded
    preview.acquire();
    EXPECT_TRUE(preview.picture().isNull()); // never the guest from before
    EXPECT_TRUE(shows(Qt::green));
    // Still the first stream, so the second view didn't have to wait for the camera to start
    // again.
    EXPECT_EQ(camera.starts, 1);
}

TEST_F(Preview, AnEndedStreamStartsAgainOnlyWhileSomebodyLooks) {
    preview.acquire();
    const QPointer<LiveFrames> first = camera.stream;
    emit first->frame(coloured(Qt::red));
    ASSERT_TRUE(shows(Qt::red));
    // A failure clears the picture and the cached frame as well, so that no stale image passes for
    // a live one.
    emit first->failed(Problem("相机没有回答"));
    EXPECT_EQ(preview.error(), "相机没有回答");
    EXPECT_TRUE(preview.picture().isNull());
    EXPECT_TRUE(cache.frame("played:1").isEmpty());
    // Restarts the stream right away: the count is checked on the next line without a wait.
    preview.cameraIsBack();
    EXPECT_EQ(camera.starts, 2);
    emit camera.stream->frame(coloured(Qt::blue));
    EXPECT_TRUE(shows(Qt::blue));

    emit camera.stream->ended();
    EXPECT_TRUE(waitFor([&] { return camera.starts == 3; })); // by itself
    emit camera.stream->ended();
    // With nobody looking, even the news that the camera is back must not start a stream.
    preview.release();
    preview.cameraIsBack();
    EXPECT_EQ(camera.starts, 3);
}

TEST_F(Preview, ACameraWithoutALivePictureSaysSoUntilItHasOne) {
    preview.acquire();
    emit camera.stream->failed(Problem("此机型没有实时预览", LiveFrames::unsupported));
    EXPECT_TRUE(preview.isUnsupported());
    // Stays true once any change reported during the retries shows the preview as loading. The
    // hint would flicker on the page if that happened at each attempt.
    bool blinks = false;
    QObject::connect(&preview, &DriverPreview::changed, [&] { blinks |= preview.isLoading(); });
    // The preview goes on trying after "unsupported", because a camera may offer a live picture
    // later.
    ASSERT_TRUE(waitFor([&] { return camera.starts == 2; }));
    emit camera.stream->failed(Problem("此机型没有实时预览", LiveFrames::unsupported));
    ASSERT_TRUE(waitFor([&] { return camera.starts == 3; }));
    EXPECT_FALSE(blinks);
    emit camera.stream->frame(coloured(Qt::red));
    EXPECT_TRUE(shows(Qt::red));
    EXPECT_FALSE(preview.isUnsupported());
}

TEST_F(Preview, DropsFramesWhileItDecodesAndIgnoresDamagedOnes) {
    QSignalSpy pictures(&preview, &DriverPreview::pictureChanged);
    preview.acquire();
    // These bytes are no image. The frames after them must still be shown.
    emit camera.stream->frame("no picture");
    ASSERT_TRUE(showsSending(Qt::red));
    ASSERT_TRUE(waitFor([&] { return pictures.size() > 0; }));
    pictures.clear();
    // The frames are sent without returning to the event loop, faster than they can be shown, so
    // the surplus has to be dropped and not queued.
    for (int i = 0; i < 50; ++i)
        emit camera.stream->frame(coloured(Qt::green));
    EXPECT_TRUE(showsSending(Qt::green));
    EXPECT_LT(pictures.size(), 10);
}

TEST_F(Preview, RetouchedFramesAreShownWhileTheyAreFresh) {
    quint64 settings = 1;
    int asked = 0;
    // The retouched picture is yellow whatever comes in, so the colour on show tells whether a
    // frame went through retouching.
    preview.setRetouch({.settings = [&] { return settings; },
                        .isBusy = [] { return false; },
                        .retouch = [&](QByteArray, QString) -> QCoro::Task<QImage> {
                            ++asked;
                            QImage picture(64, 48, QImage::Format_RGB32);
                            picture.fill(Qt::yellow);
                            co_return std::move(picture);
                        }});
    preview.acquire();
    emit camera.stream->frame(coloured(Qt::red));
    EXPECT_TRUE(shows(Qt::yellow));
    EXPECT_EQ(asked, 1);
    // During a shot the frames must be shown as they come: green appears, and the retoucher isn't
    // asked a second time.
    shooting = true;
    EXPECT_TRUE(showsSending(Qt::green));
    EXPECT_EQ(asked, 1);
}

TEST(DecodeWidth, FollowsTheViewAndThisMachine) {
    DecodeWidthPolicy widths;
    EXPECT_EQ(widths.width(), 1280);
    // One slow window changes nothing; the second in a row lowers the width from 1280 to 960 and
    // returns a text about it.
    EXPECT_EQ(widths.adapt(90, 10), "");
    EXPECT_NE(widths.adapt(90, 10), "");
    EXPECT_EQ(widths.width(), 960);
    widths.adapt(90, 10);
    EXPECT_EQ(widths.adapt(90, 10), ""); // not below
    // Three good windows aren't enough to go up again.
    for (int window = 0; window < 3; ++window)
        EXPECT_EQ(widths.adapt(10, 25), "");
    EXPECT_EQ(widths.adapt(10, 19), ""); // too few frames to judge: begins anew
    // The short window above cleared the count, so four good ones in a row are needed here to get
    // back to 1280.
    for (int window = 0; window < 4; ++window)
        widths.adapt(10, 25);
    EXPECT_EQ(widths.width(), 1280);

    // A wider view isn't followed at once: the next 20 frames keep 640, and the one after them is
    // decoded at 1600. Calling next() is what counts them.
    widths.setShownWidth(640);
    widths.setShownWidth(1600);
    for (int frame = 0; frame < 20; ++frame)
        EXPECT_EQ(widths.next(), 640);
    EXPECT_EQ(widths.next(), 1600);
}
