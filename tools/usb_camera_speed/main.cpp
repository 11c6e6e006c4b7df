// usb_camera_speed SHOTS: see benchmarks/cameras-usb. One line each: area, name, value, unit, goal, and whether it was
// met.

#include "platform/played_usb/played_usb_device.h" // before Qt, whose keywords are names in GLib

#include "base/wait.h"
#include "platform/scripted_cameras/scripted_ports.h"
#include "ptp/native_ptp_driver.h"

#include <QElapsedTimer>
#include <QFile>
#include <QGuiApplication>
#include <QTemporaryDir>
#include <QTimer>
#include <algorithm>
#include <cstdio>
#include <ctime>
#include <malloc.h>

using namespace std::chrono_literals;

namespace {

void tell(const char *name, double value, const char *unit, double goal, bool isMet) {
    std::printf("cameras %s %.4g %s %g %s\n", name, value, unit, goal, isMet ? "met" : "missed");
    // Each line is out at once, even if a later measurement hangs or aborts.
    std::fflush(stdout);
}
void tellMost(const char *name, double value, const char *unit, double goal) {
    tell(name, value, unit, goal, value <= goal);
}

// The condition is checked only after events have been handled, and the wait between them has no
// end of its own. One that depends on time alone needs the timer in main() to wake the loop.
void waitUntil(const std::function<bool()> &condition) {
    while (!condition())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

// The middle of five, so a single outlier has no weight: 3, 9, 4, 5, 4 is sorted to 3, 4, 4, 5, 9
// and gives 4.
double medianOf(const std::function<double()> &measure) { // in milliseconds
    std::array<double, 5> times;
    for (double &time : times)
        time = measure();
    std::ranges::sort(times);
    return times[2];
}
double since(const QElapsedTimer &timer) { return double(timer.nsecsElapsed()) / 1e6; }

// On the tests' USB bus, which the system's own USB layer takes for a real one.
void measureExchange() {
    PlayedUsbCamera camera;
    camera.received = [&](uint8_t, const PtpBytes &command) {
        // The answer carries the transaction id of its command, by which PTP pairs the two.
        PtpBytes response = ptpCommand(PtpCode::Ok, PtpContainer::parse(command).transactionId);
        // Byte 4 is the low byte of the container's type, after the four bytes of its length. It
        // turns the command just built into a response.
        response[4] = PtpContainer::Response;
        camera.send(camera.pictures, response);
    };
    PtpUsbPipe pipe(camera.bus, camera.address);
    uint32_t transaction = 0;
    const double time = medianOf([&] {
        // One exchange is too short to time well alone, so each of the five measures is the mean
        // of 50.
        constexpr int times = 50;
        QElapsedTimer timer;
        timer.start();
        for (int i = 0; i < times; ++i)
            ptpTransact(pipe, 0x1001, ++transaction, {}, {}, 1s);
        return since(timer) / times;
    });
    tellMost("usb-exchange", time, "ms", 3);
}

// A JPEG stays one with whatever follows its end.
QString folderWithLargePhoto(const QTemporaryDir &folder) {
    QImage picture(3000, 2000, QImage::Format_RGB32);
    picture.fill(Qt::gray);
    const QString path = folder.filePath("1.jpg");
    picture.save(path, "JPG");
    // A plain grey picture compresses to far less, so the file is padded to the size that the
    // measurement is about.
    QFile(path).resize(16'000'000);
    return folder.path();
}

double heapInUse() { // in MB
    const struct mallinfo2 heap = mallinfo2();
    // Small blocks are counted in the first figure and large ones, which malloc maps on their own,
    // in the second. Photos of this size would be missed without the latter.
    return double(heap.uordblks + heap.hblkhd) / 1e6;
}

class Booth {
public:
    // The key can be read only once the driver lists the camera, so the constructor waits for
    // that.
    explicit Booth(const QString &photos)
        : camera_(makeScriptedCamera("nikon", {.photoFolder = photos, .pace = 0.05})) {
        ports_.add(camera_);
        driver_.start();
        waitUntil([this] { return isListed(); });
        key_ = async::wait(driver_.listDevices()).front().id;
    }

    double plugIn() {
        ports_.unplug(*camera_);
        // The camera must be gone from the list first, or the wait below would end at once and
        // measure nothing.
        waitUntil([this] { return !isListed(); });
        QElapsedTimer timer;
        timer.start();
        ports_.plug(*camera_);
        waitUntil([this] { return isListed(); });
        return since(timer);
    }

    // From the camera's word that a photo is there to the photo.
    double fetchPhoto() {
        shoot();
        // The camera's own clock is used, as its announcement was stamped with it.
        return std::chrono::duration<double, std::milli>(ScriptedCamera::Clock::now() - camera_->announcedAt()).count();
    }
    void shoot() { async::wait(driver_.capture(key_, {})); }

    void measureLiveView() {
        int frames = 0;
        const auto live = driver_.liveViewFrames(key_);
        QObject::connect(live.get(), &LiveFrames::frame, live.get(), [&] { ++frames; });
        waitUntil([&] { return frames > 60; }); // the camera has drawn all its pictures
        frames = 0;
        // Processor time of the whole process, all threads together, so the scripted camera's
        // share is in it too.
        const std::clock_t busy = std::clock();
        QElapsedTimer timer;
        timer.start();
        waitUntil([&] { return timer.elapsed() > 5000; });
        const double seconds = since(timer) / 1000;
        // 30 frames a second are 100 %. In 5 seconds that is 150 frames: 143 give 95.3 and meet
        // the goal, 142 give 94.7 and miss it.
        const double share = 100 * frames / (30 * seconds);
        tell("usb-live-frames", share, "%", 95, share >= 95);
        tellMost("usb-live-processor", 100 * double(std::clock() - busy) / CLOCKS_PER_SEC / seconds, "%", 5);
    }

private:
    bool isListed() { return !async::wait(driver_.listDevices()).empty(); }

    std::shared_ptr<ScriptedCamera> camera_;
    ScriptedPorts ports_;
    // Declared after the ports it is built on, and so destroyed before them.
    NativePtpDriver driver_{ports_, [](QString) -> QCoro::Task<std::optional<bool>> { co_return false; }};
    QString key_;
};

} // namespace

int main(int argc, char **argv) {
    // Read when the application is made, so it must be set before that.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication application(argc, argv);
    QTimer heartbeat; // for what is waited for without an event of its own
    heartbeat.start(5ms);
    measureExchange();

    const QTemporaryDir folder;
    Booth booth(folderWithLargePhoto(folder));
    tellMost("usb-listed", medianOf([&] { return booth.plugIn(); }), "ms", 300);
    tellMost("usb-photo-16mb", medianOf([&] { return booth.fetchPhoto(); }), "ms", 60);
    booth.measureLiveView();

    const int shots = argc > 1 ? std::atoi(argv[1]) : 500;
    double early = 0;
    for (int shot = 1; shot <= shots; ++shot) {
        booth.shoot();
        // The first tenth lets caches fill before the heap is measured: with 500 shots this is
        // after shot 50. Growth from 100 MB to 104 MB is then told as 4 %.
        if (shot == shots / 10) early = heapInUse();
    }
    tellMost("usb-memory-after-shots", 100 * heapInUse() / early - 100, "%", 5);
    async::finishAll(10s);
}
