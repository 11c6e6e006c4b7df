/*
 * Drives the recorder through its channel with simulated microphones and painted camera pictures,
 * then inspects a finished video with ffprobe and ffmpeg. Light and sound both follow isOn(), so
 * they can be compared in the result. call() lets an error end the test, while failure() turns it
 * into its text, so that expected refusals can be checked. The last test mixes calls, microphone
 * faults and a killed encoder process at random.
 */
#include "runner/video/desktop_video_recorder_plugin.h"

#include "base/files.h"
#include "base/wait.h"
#include "platform/channel/method_channel.h"
#include "platform/live_jpeg/live_jpeg.h"
#include "platform/microphone/simulated_microphones.h"

#include <QDir>
#include <QPainter>
#include <QProcess>
#include <QTemporaryDir>
#include <QThread>
#include <QtEndian>
#include <csignal>
#include <gtest/gtest.h>
#include <random>

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

// The camera lies on its side: its left half, which is red, is the upper one of the video.
QImage sideways(bool isFlash) {
    QImage picture(640, 480, QImage::Format_RGB32);
    picture.fill(isFlash ? Qt::white : Qt::blue);
    if (!isFlash) QPainter(&picture).fillRect(0, 0, 320, 480, Qt::red);
    return picture;
}

// On during the first of every two seconds of the steady clock. Tone and flash ask this same
// function, which is what ties the sound to the light.
bool isOn(Clock::time_point time) { return time.time_since_epoch() % 2s < 1s; }

void killEncoder() { // this program's only child
    // The kernel lists children under the thread that started them, so each thread has to be
    // asked. An empty entry converts to 0 and must be skipped, as kill() on 0 would hit the test's
    // own process group.
    for (const QString &thread : QDir("/proc/self/task").entryList(QDir::Dirs | QDir::NoDotAndDotDot))
        for (const QByteArray &child : readFile("/proc/self/task/" + thread + "/children").split(' '))
            if (child.toInt() > 0) ::kill(child.toInt(), SIGKILL);
}

struct VideoRecorder : testing::Test {
    QTemporaryDir folder;
    MethodChannel channel{"booth/video/method"};
    std::atomic<bool> isMuted = false;
    SimulatedMicrophones microphones{[this](Clock::time_point begin, size_t samples) {
        std::vector<int16_t> sound(samples);
        // A block is loud or zero as a whole, by its begin. A square wave of 8000 has 8000 as its
        // root mean square too, hence the level of 0.244 expected below.
        for (size_t i = 0; i < samples && isOn(begin) && !isMuted; ++i)
            sound[i] = i % 100 < 50 ? 8000 : -8000;
        return sound;
    }};
    // Declared last so that it ends first: it uses the channel, the microphones and the folder.
    DesktopVideoRecorderPlugin plugin{channel, microphones, folder.path()};

    QVariant call(const QString &method, const QVariantMap &arguments = {}) {
        return async::wait(channel.call(method, arguments));
    }
    QString failure(const QString &method, const QVariantMap &arguments = {}) {
        try {
            call(method, arguments);
        } catch (const ChannelError &error) {
            EXPECT_EQ(error.code, "VIDEO_RECORDING");
            return QString::fromUtf8(error.what());
        }
        return {};
    }
    static QVariantMap raw(const QImage &picture) {
        // Copies the pixels, so the map stays valid after the picture is gone.
        return {{"bgra", QByteArray(reinterpret_cast<const char *>(picture.constBits()), picture.sizeInBytes())},
                {"width", picture.width()},
                {"height", picture.height()},
                {"stride", picture.bytesPerLine()}};
    }
    QString output(const QString &command) const {
        QProcess process;
        process.setWorkingDirectory(folder.path());
        process.start("sh", {"-c", command});
        process.waitForFinished();
        return QString::fromUtf8(process.readAllStandardOutput()).trimmed();
    }
};

} // namespace

TEST_F(VideoRecorder, RecordsAnUprightVideoInItsTemplate) {
    QImage overlay(300, 401, QImage::Format_ARGB32);
    overlay.fill(Qt::green);
    const QRect slot(50, 100, 200, 200);
    QPainter painter(&overlay);
    // Clear makes the slot transparent whatever the brush, so the camera's picture shows through
    // there.
    painter.setCompositionMode(QPainter::CompositionMode_Clear);
    painter.fillRect(slot, Qt::black);
    painter.end();
    const QString file = folder.filePath("overlay.png");
    ASSERT_TRUE(overlay.save(file));

    EXPECT_EQ(call("audioDevices").toList().size(), 1);
    call("start",
         {{"overlay", file}, {"slotX", 50}, {"slotY", 100}, {"slotW", 200}, {"slotH", 200}, {"quarterTurns", 1}});
    // This refusal must leave the running recording alone, since the frames below go into it.
    EXPECT_EQ(failure("start", {{"width", 640}, {"height", 480}}), "正在录像或保存，请稍候");
    EXPECT_EQ(failure("frame", {{"bgra", QByteArray(100, 0)}, {"width", 640}, {"height", 480}, {"stride", 2559}}),
              "摄像头视频帧尺寸无效");
    EXPECT_EQ(failure("frame", {{"jpeg", QByteArray("no picture")}}), "收到的相机预览帧无效");
    // It is light when the microphone hears something.
    double loudest = 0;
    bool isRaw = false;
    // Four seconds hold two whole periods of isOn(), so light and dark, loud and silent parts all
    // occur. Raw and JPEG frames take turns.
    for (const auto begin = Clock::now(); Clock::now() < begin + 4s; isRaw = !isRaw) {
        const QImage picture = sideways(isOn(Clock::now()));
        call("frame", isRaw ? raw(picture) : QVariantMap{{"jpeg", encodeLiveFrame(picture)}});
        loudest = std::max(loudest, call("audioStatus").toMap()["level"].toDouble());
        QThread::msleep(20); // a camera's pace
    }
    EXPECT_NEAR(loudest, 0.244, 0.01);
    const QVariantMap video = call("stop").toMap();
    EXPECT_TRUE(video["audio"].toBool());
    EXPECT_TRUE(QDir(folder.path()).entryList({"*.mp4"}).isEmpty());
    EXPECT_EQ(failure("stop"), "当前没有正在录制的视频");

    replaceFile(folder.filePath("video.mp4"), video["bytes"].toByteArray());
    EXPECT_EQ(output("ffprobe -v error -select_streams v -show_entries stream=width,height -of csv=p=0 video.mp4"),
              "300,400");
    output("ffmpeg -v error -i video.mp4 -vf fps=5 %d.png");
    const QImage picture = [&] { // one without a flash
        // Near the slot's top the picture is red with hardly any blue, while a flash is white with
        // much of it. The search ends at the first picture without a flash or, when the files run
        // out, at a null one.
        for (int number = 1;; ++number)
            if (const QImage one(folder.filePath(QString::number(number) + ".png"));
                one.isNull() || qBlue(one.pixel(150, 110)) < 100)
                return one;
    }();
    ASSERT_FALSE(picture.isNull());
    const auto isNear = [&](QPoint place, QColor colour) {
        const QColor seen = picture.pixelColor(place);
        return std::abs(seen.red() - colour.red()) + std::abs(seen.green() - colour.green()) +
                   std::abs(seen.blue() - colour.blue()) <
               60;
    };
    EXPECT_TRUE(isNear({20, 200}, Qt::green));
    EXPECT_TRUE(isNear({150, 130}, Qt::red)) << "the camera's left side is up";
    EXPECT_TRUE(isNear({150, 270}, Qt::blue));

    // Whenever the sound is steady for a while, so is the light.
    output("ffmpeg -v error -i video.mp4 -af aresample=async=1:first_pts=0 -f s16le -ar 1000 sound");
    const QByteArray sound = readFile(folder.filePath("sound"));
    // One second is 1000 samples of 2 bytes. This looks at 20 of them, which is 20 ms, and asks
    // for a mean above 300.
    const auto isLoud = [&](double time) {
        int power = 0;
        for (int i = 0; i < 20; ++i)
            power += std::abs(qFromLittleEndian<qint16>(sound.constData() + 2 * (int(time * 1000) + i)));
        return power > 20 * 300;
    };
    // Measures the brightness of a 20 x 20 patch around (150, 270), which is blue in the dark and
    // white in a flash. The output is read in pairs of lines, the first with a picture's time and
    // the second with its value.
    const QStringList lights = output("ffmpeg -v error -i video.mp4 -vf \"crop=20:20:140:260,signalstats,"
                                      "metadata=print:key=lavfi.signalstats.YAVG:file=-\" -f null -")
                                   .split('\n');
    int compared = 0;
    for (qsizetype i = 0; i + 1 < lights.size(); i += 2) {
        const double time = lights[i].section("pts_time:", 1).toDouble();
        // Leaves room for looking 0.15 s back and ahead: at 1.5 s the sound must have (1.5 + 0.3)
        // * 2000 = 3600 bytes.
        if (time < 0.2 || (time + 0.3) * 2000 > double(sound.size())) continue;
        const bool loud = isLoud(time);
        // Pictures near a switch between loud and silent are left out, as a small shift would
        // decide the result there.
        if (loud != isLoud(time - 0.15) || loud != isLoud(time + 0.15)) continue;
        EXPECT_EQ(lights[i + 1].section('=', 1).toDouble() > 120, loud) << time;
        ++compared;
    }
    // Without this the test would pass even if every picture had been skipped.
    EXPECT_GT(compared, 0) << lights.join('\n').toStdString();
}

TEST_F(VideoRecorder, KeepsTheVideoOfASilentMicrophone) {
    microphones.setSilent(true);
    call("start", {{"width", 640}, {"height", 480}});
    call("frame", raw(sideways(false)));
    const QVariantMap video = call("stop").toMap();
    EXPECT_GT(video["bytes"].toByteArray().size(), 1000);
    EXPECT_FALSE(video["audio"].toBool());

    microphones.setSilent(false);
    isMuted = true; // on the desktop: zeros come all the same
    call("start", {{"width", 640}, {"height", 480}});
    for (const auto begin = Clock::now(); Clock::now() < begin + 200ms; QThread::msleep(20))
        call("frame", raw(sideways(false)));
    // Blocks of zeros have no power, so hasHeard_ stays false although sound was delivered.
    EXPECT_FALSE(call("stop").toMap()["audio"].toBool());

    microphones.setPlugged(false);
    const QVariantMap silent{{"width", 640}, {"height", 480}, {"recordAudio", false}};
    EXPECT_EQ(failure("start", {{"width", 640}, {"height", 480}}), "未检测到可用麦克风，请连接录音设备或关闭录制声音");
    // That this start is accepted also shows that the failed one has left no recording behind.
    call("start", silent);
    EXPECT_EQ(failure("stop"), "没有收到有效预览画面，请检查相机连接");
    // Had the failed stop kept the recording, the answer would be that one is running.
    EXPECT_EQ(failure("start"), "录像画面尺寸无效，请等待预览出画后重试") << "it has no size";
}

TEST_F(VideoRecorder, BeginsNoneThatTheDiskHasNoRoomFor) {
    DesktopVideoWriter writer(microphones, "/proc"); // is always full
    EXPECT_THROW(writer.queue().run([&] { writer.start({.size = {640, 480}}); }), Problem);
    EXPECT_FALSE(writer.isRecording());
}

// Whatever happens in whatever order, the next recording works, and nothing stays on the disk.
TEST_F(VideoRecorder, SurvivesARandomWalk) {
    // A fixed seed gives the same sequence of dice in each run.
    std::mt19937 random(7);
    const QVariantMap size{{"width", 320}, {"height", 240}};
    for (int step = 0; step < 150; ++step) {
        const auto dice = random() % 10;
        if (dice == 0) microphones.setPlugged(random() % 4);
        if (dice == 1) microphones.setSilent(random() % 2);
        if (dice == 2) killEncoder();
        if (dice == 3) failure("cancel");
        if (dice == 4) failure("stop");
        if (dice == 5) failure("start", size);
        if (dice > 5) failure("frame", raw(sideways(dice == 6)));
    }
    microphones.setPlugged(true);
    microphones.setSilent(false);
    // A cancel is accepted without a recording too. From here on call() is used, so an error fails
    // the test.
    call("cancel");
    call("start", size);
    call("frame", raw(sideways(false)));
    EXPECT_FALSE(call("stop").toMap()["bytes"].toByteArray().isEmpty());
    EXPECT_TRUE(QDir(folder.path()).isEmpty());
}
