/*
 * Turns calls on the method channel into recording work and answers each with its result or with
 * an error that carries the problem's text. A call is first translated into a closure, which then
 * runs on the writer's queue, where starts, frames, stops and the microphone's sound follow one
 * another and so need no lock. Frames come as JPEG or as raw 32-bit pixels and become a QImage
 * before the writer gets them.
 */
#include "runner/video/desktop_video_recorder_plugin.h"

#include "base/problem.h"
#include "platform/channel/method_channel.h"
#include "platform/live_jpeg/live_jpeg.h"

#include <limits>

static DesktopVideoWriter::Settings settingsFrom(const QVariantMap &values) {
    const auto number = [&](const char *key) { return values.value(key).toInt(); };
    return {.size = {number("width"), number("height")},
            .quarterTurns = number("quarterTurns"),
            .hasSound = values.value("recordAudio", true).toBool(),
            .microphone = values.value("audioDeviceId").toString(),
            .overlay = values.value("overlay").toString(),
            .slot = {number("slotX"), number("slotY"), number("slotW"), number("slotH")}};
}

DesktopVideoRecorderPlugin::DesktopVideoRecorderPlugin(MethodChannel &channel, Microphones &microphones,
                                                       const QString &folder)
    : microphones_(microphones), writer_(microphones, folder) {
    channel.setHandler([this](const QString &method, const QVariant &arguments, const ChannelAnswer &answer) {
        const Work work = workFor(method, arguments.toMap());
        // An empty Work means an unknown name, which is answered at once without taking a turn in
        // the queue.
        if (!work) return answer.notImplemented();
        writer_.queue().post([work, answer] {
            try {
                answer.value(work());
            } catch (const std::exception &problem) {
                answer.error("VIDEO_RECORDING", Problem::of(problem).text());
            }
        });
    });
}

DesktopVideoRecorderPlugin::Work DesktopVideoRecorderPlugin::workFor(const QString &method,
                                                                     const QVariantMap &arguments) {
    if (method == "audioDevices") return [this] { return listMicrophones(); };
    if (method == "audioStatus") return [this] { return QVariantMap{{"level", writer_.soundLevel()}}; };
    if (method == "start")
        return [this, settings = settingsFrom(arguments)] {
            writer_.start(settings);
            return true;
        };
    if (method == "frame")
        return [this, arguments, now = DesktopVideoWriter::Clock::now()] { return addFrame(arguments, now); };
    // The time is taken when the call arrives, not when the queue reaches it, so a picture that
    // waits behind a slow one keeps its true place in the video.
    if (method == "stop")
        return [this] {
            const DesktopVideoWriter::Video video = writer_.stop();
            return QVariantMap{{"bytes", video.bytes}, {"audio", video.hasSound}};
        };
    if (method == "cancel")
        return [this] {
            writer_.cancel();
            return QVariant();
        };
    return {};
}

QVariant DesktopVideoRecorderPlugin::addFrame(const QVariantMap &frame, DesktopVideoWriter::Clock::time_point time) {
    // A frame that comes after stop or cancel is answered with nothing instead of an error.
    if (!writer_.isRecording()) return {};
    const QByteArray jpeg = frame.value("jpeg").toByteArray(), pixels = frame.value("bgra").toByteArray();
    QImage picture;
    if (!jpeg.isEmpty()) {
        try {
            picture = decodeLiveFrame(jpeg, std::numeric_limits<int>::max()).picture;
        } catch (const std::exception &) {
            throw Problem("收到的相机预览帧无效");
        }
    } else if (!pixels.isEmpty()) {
        const qint64 width = frame.value("width").toInt(), height = frame.value("height").toInt(),
                     stride = frame.value("stride").toInt();
        // Computed in 64 bits, so that large numbers don't overflow before they are refused. A
        // picture 640 pixels wide needs a stride of at least 2560, and 480 such rows need 1228800
        // bytes.
        if (width <= 0 || height <= 0 || stride < 4 * width || pixels.size() < height * stride)
            throw Problem("摄像头视频帧尺寸无效");
        // This QImage only points into pixels, so the array must live until addPicture() has
        // returned, which paints before it does.
        picture = QImage(reinterpret_cast<const uchar *>(pixels.constData()), int(width), int(height), stride,
                         QImage::Format_RGB32);
    } else {
        return {};
    }
    writer_.addPicture(picture, time);
    return {};
}

QVariant DesktopVideoRecorderPlugin::listMicrophones() {
    QVariantList list;
    for (const Microphones::Device &device : microphones_.devices())
        list << QVariantMap{{"id", device.id}, {"name", device.name}};
    return list;
}
