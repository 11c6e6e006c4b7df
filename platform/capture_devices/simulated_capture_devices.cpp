/*
 * Plays webcams without hardware. Each feed runs a thread that takes a JPEG frame from a scene
 * every 40 ms, decodes it and delivers it; photos come from a folder or are painted. The devices
 * and their feeds share the flags `held` and `silent`, so a change also reaches feeds that are
 * already open. Unplugging travels through the `detached` signal to the feed concerned, which
 * stops its thread and reports the failure.
 */
#include "platform/capture_devices/simulated_capture_devices.h"

#include "base/files.h"
#include "base/worker.h"
#include "platform/live_jpeg/live_jpeg.h"

#include <QDir>
#include <QPainter>
#include <condition_variable>
#include <thread>

using namespace std::chrono_literals;

namespace {

// The number sets the hue, 14 degrees further each time, and the place of the dot, which crosses
// the picture in 25 steps.
QByteArray paint(QSize size, int number, const QString &text, int quality) {
    QImage picture(size, QImage::Format_RGB32);
    QPainter painter(&picture);
    QLinearGradient light(0, 0, size.width(), size.height());
    light.setColorAt(0, QColor::fromHsv(number * 14 % 360, 90, 230));
    light.setColorAt(1, QColor::fromHsv((number * 14 + 120) % 360, 120, 120));
    painter.fillRect(picture.rect(), light);
    painter.setPen(Qt::white);
    QFont font = painter.font();
    font.setPixelSize(size.height() / 6);
    painter.setFont(font);
    painter.drawText(picture.rect(), Qt::AlignCenter, text);
    painter.setBrush(Qt::white);
    painter.drawEllipse(QPoint(size.width() * (number % 25) / 25, size.height() * 4 / 5), 30, 30);
    painter.end();
    return encodeLiveFrame(picture, quality);
}

SimulatedCaptureDevices::Scene paintedScene() {
    // Painted once, at first use, and shared by all scenes; the counter below belongs to one
    // scene. 25 frames last a second.
    static const std::vector<QByteArray> frames = [] {
        std::vector<QByteArray> all;
        for (int number = 0; number < 25; ++number)
            all.push_back(paint({1280, 853}, number, QString("模拟摄像头 %1").arg(number + 1), 85));
        return all;
    }();
    return [number = size_t(0)](std::chrono::steady_clock::time_point) mutable {
        return frames[number++ % frames.size()];
    };
}

class SimulatedFeed : public CameraFeed {
public:
    using Flag = std::shared_ptr<std::atomic<bool>>;

    SimulatedFeed(const CaptureDevice &device, QString photoFolder, SimulatedCaptureDevices::Scene scene, Flag held,
                  Flag silent)
        : CameraFeed(device), photoFolder_(std::move(photoFolder)), scene_(std::move(scene)), held_(std::move(held)),
          silent_(std::move(silent)) {}
    // The thread uses members of this object, and destroying a thread that wasn't joined would end
    // the program.
    ~SimulatedFeed() override { end(); }

    void unplugged() {
        // The thread ends first, so no picture can follow the failure.
        end();
        fail("摄像头已断开");
    }

    QCoro::Task<QByteArray> takePhoto() override {
        while (*silent_) {
            const auto moment = 50ms;
            co_await QCoro::sleepFor(moment);
        }
        const int number = ++photos_;
        // The worker gets copies and never touches the feed. With three files, photo 4 is the
        // first file again.
        auto work = async::inWorker([folder = photoFolder_, number] {
            const QStringList names = QDir(folder).entryList({"*.jpg"}, QDir::Files, QDir::Name);
            if (!folder.isEmpty() && !names.isEmpty())
                return readFile(folder + '/' + names[(number - 1) % names.size()]);
            return paint({1920, 1280}, number, QString("模拟照片 %1").arg(number), 95);
        });
        co_return co_await work;
    }

protected:
    void switchOn() override {
        if (*held_) return fail("摄像头正被其他程序占用");
        // A feed may be switched on again after an interruption. Assigning to a thread that is
        // still joinable would end the program.
        end();
        ending_ = false;
        thread_ = std::thread([this] { run(); });
    }
    void switchOff() override { end(); }

private:
    void end() {
        {
            const std::lock_guard lock(mutex_);
            // Set under the mutex, so that run() can't miss it between its check and its sleep.
            // The join comes after unlocking, as run() needs the mutex to return.
            ending_ = true;
        }
        wake_.notify_all();
        if (thread_.joinable()) thread_.join();
    }

    void run() {
        const SimulatedCaptureDevices::Scene scene = scene_ ? scene_ : paintedScene();
        auto next = std::chrono::steady_clock::now();
        for (;;) {
            const QByteArray frame = scene(std::chrono::steady_clock::now());
            if (!*silent_) deliver(decodeLiveFrame(frame, 1920).picture);
            // Counted from the last due time and not from now, so that slow frames don't shift the
            // rhythm.
            next += 40ms;
            std::unique_lock lock(mutex_);
            if (wake_.wait_until(lock, next, [this] { return ending_; })) return;
        }
    }

    const QString photoFolder_;
    const SimulatedCaptureDevices::Scene scene_;
    const Flag held_, silent_;
    int photos_ = 0;
    std::mutex mutex_;
    std::condition_variable wake_;
    bool ending_ = false;
    std::thread thread_;
};

} // namespace

SimulatedCaptureDevices::SimulatedCaptureDevices(QString photoFolder, Scene scene)
    : photoFolder_(std::move(photoFolder)), scene_(std::move(scene)) {
    devices_.push_back(firstDevice());
}

CaptureDevice SimulatedCaptureDevices::firstDevice() {
    return {"simulated-webcam-1", "模拟摄像头", "SIM-1280", "模拟"};
}

void SimulatedCaptureDevices::plug(const CaptureDevice &device) {
    // The list changes before the signal, so whoever hears it finds the device already there.
    devices_.push_back(device);
    emit attached(device.uniqueId);
}

void SimulatedCaptureDevices::unplug(const QString &uniqueId) {
    const auto removed = std::erase_if(devices_, [&](const auto &device) { return device.uniqueId == uniqueId; });
    if (removed > 0) emit detached(uniqueId);
}

std::shared_ptr<CameraFeed> SimulatedCaptureDevices::makeFeed(const CaptureDevice &device) {
    const auto feed = std::make_shared<SimulatedFeed>(device, photoFolder_, scene_, held_, silent_);
    // A shared pointer inside the feed's own connection would keep the feed alive for as long as
    // the connection lasts.
    const std::weak_ptr<SimulatedFeed> weak = feed;
    connect(this, &CaptureDevices::detached, feed.get(), [weak](const QString &uniqueId) {
        const auto open = weak.lock();
        if (open && open->device().uniqueId == uniqueId) open->unplugged();
    });
    return feed;
}
