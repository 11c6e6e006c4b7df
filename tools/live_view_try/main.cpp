/*
 * Opens a live view in a real window again and again and times the simulated webcam's pictures on
 * their way to the screen. A Page hooks into the window's render signals: before a frame is
 * synchronized it notes the time of the feed's picture, and after the swap it turns that time into
 * ages. The main function then compares the number of pictures with and without a look, and at
 * last hides the window to measure the processor time of the pictures alone. Render thread and GUI
 * thread share the figures, which is why they are atomic. The report comes at the end, as medians
 * of five runs.
 */
#include "cameras/live_cameras.h"
#include "cameras/platform_camera_drivers.h"
#include "platform/capture_devices/simulated_capture_devices.h"
#include "platform/live_picture/live_picture.h"

#include <QDir>
#include <QGuiApplication>
#include <QQmlComponent>
#include <QQuickWindow>
#include <QTemporaryDir>
#include <QTest>
#include <algorithm>
#include <sys/resource.h>

// Measures the live picture of the simulated webcam, from the camera to the screen. Prints a line for each figure.

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

namespace {

double msSince(Clock::time_point start) {
    return std::chrono::duration<double, std::milli>(Clock::now() - start).count();
}

// Takes a copy, so sorting leaves the caller's runs in their order. The list must not be empty; of
// five values it returns the third.
double median(std::vector<double> values) {
    std::sort(values.begin(), values.end());
    return values[values.size() / 2];
}

void report(const char *name, const std::vector<double> &runs, const char *unit, double goal) {
    const double value = median(runs);
    std::printf("cameras %s %.1f %s %g %s\n", name, value, unit, goal, value <= goal ? "met" : "missed");
}

// User and system time of the whole process, all threads together, so decoding on a worker thread
// is counted too.
double processorSeconds() {
    rusage usage{};
    getrusage(RUSAGE_SELF, &usage);
    const auto seconds = [](const timeval &time) { return double(time.tv_sec) + double(time.tv_usec) / 1e6; };
    return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

// A page with nothing but the live picture. It notes when the first one is on the screen, and how old each one gets
// until the next one takes its place.
class Page {
public:
    // Members are initialised in the order of their declaration, and opened_ stands before item_.
    // The opening time therefore includes creating the QML item.
    Page(QQmlComponent &view, LiveCameras &live, QQuickWindow &window, const std::shared_ptr<CameraFeed> &feed,
         bool filtered = false)
        : opened_(Clock::now()),
          item_(qobject_cast<QQuickItem *>(view.createWithInitialProperties({{"cameras", QVariant::fromValue(&live)},
                                                                             {"cameraId", "webcam:simulated-webcam-1"},
                                                                             {"filtered", filtered}}))) {
        item_->setSize(window.size());
        item_->setParentItem(window.contentItem());
        // With a threaded render loop this signal comes on the render thread while the GUI thread
        // is held, so the time noted belongs to the picture this frame is about to draw. A queued
        // connection would run later and could note a newer one. An empty time point means that
        // there is no picture yet.
        synced_ = QObject::connect(
            &window, &QQuickWindow::beforeSynchronizing, &window,
            [this, feed] { drawing_ = feed->picture().isNull() ? Clock::time_point() : feed->pictureTime(); },
            Qt::DirectConnection);
        swapped_ = QObject::connect(
            &window, &QQuickWindow::frameSwapped, &window, [this] { onSwapped(); }, Qt::DirectConnection);
    }
    // The window is the context of both connections and outlives the page. Unless they are cut
    // here, the next frame would call into a destroyed page.
    ~Page() {
        QObject::disconnect(synced_);
        QObject::disconnect(swapped_);
    }

    // Runs the event loop while waiting, and returns false if no picture came before the time
    // limit of qWaitFor.
    bool waitForPicture() {
        return QTest::qWaitFor([this] { return openingMs > 0; });
    }

    // Written on the render thread, read and reset on the GUI thread.
    std::atomic<double> openingMs = 0, firstPictureMs = 0, arrivalMs = 0, oldestMs = 0;
    std::atomic<int> pictures = 0; // that came on the screen

private:
    void onSwapped() { // on the render thread
        const auto shown = drawing_.load();
        if (shown == Clock::time_point()) return;
        // Only the first frame with a picture sets these two: one counts from the making of the
        // page, the other from the time of the picture itself.
        if (openingMs == 0) {
            openingMs = msSince(opened_);
            firstPictureMs = msSince(shown);
        }
        // A frame may be drawn again with the same picture. It counts once, and its age goes on
        // growing until another replaces it.
        if (shown == onScreen_) return;
        ++pictures;
        // Two ages, each kept at its worst. With pictures taken at 0 and 33 ms and shown at 20 and
        // 53 ms, each is 20 ms old on arrival, but the first has reached 53 ms when the second
        // replaces it.
        arrivalMs = std::max(arrivalMs.load(), msSince(shown));
        if (onScreen_ != Clock::time_point()) oldestMs = std::max(oldestMs.load(), msSince(onScreen_));
        onScreen_ = shown;
    }

    const Clock::time_point opened_;
    std::unique_ptr<QQuickItem> item_;
    std::atomic<Clock::time_point> drawing_;
    // Needs no atomic, as only onSwapped touches it.
    Clock::time_point onScreen_;
    QMetaObject::Connection synced_, swapped_;
};

} // namespace

int main(int argc, char **argv) {
    QGuiApplication gui(argc, argv);
    // Drops Qt's own messages, so they don't mix with the figures.
    qInstallMessageHandler([](QtMsgType, const QMessageLogContext &, const QString &) {});
    const QTemporaryDir folder;
    SimulatedCaptureDevices webcams;
    PreferencesStore preferences(folder.filePath("preferences"));
    QueuedFileWriter writer;
    CameraConfigStore config(folder.filePath("camera.cfg"), writer);
    PreviewDisplaySettings display(preferences);
    BrightPreviewStore bright(preferences);
    CameraDriverRegistry registry;
    UvcWebcamDriver driver(webcams);
    registry.add(driver);
    HostLease leases;
    CameraService service(registry, folder.path());
    CameraHub hub(service, leases, config);
    LiveCameras live(hub, display, bright);

    QQuickWindow window;
    window.resize(1280, 800);
    window.show();
    if (!QTest::qWaitForWindowExposed(&window)) return EXIT_FAILURE;
    QQmlEngine engine;
    engine.addImportPath("qrc:/qt/qml");
    QQmlComponent view(&engine, QUrl("qrc:/qt/qml/Kiosk/Cameras/LiveCameraView.qml"));
    const auto feed = webcams.open("simulated-webcam-1");

    std::vector<double> first, arrival, oldest, reopened, load;
    for (int run = 0; run < 5; ++run) {
        {
            // The inner scope destroys this page before the pause, so that the next one is opened
            // anew, as after a visit to another page.
            Page page(view, live, window, feed);
            if (!page.waitForPicture()) return EXIT_FAILURE;
            first.push_back(page.firstPictureMs);
        }
        QTest::qWait(300); // another page, without a camera
        Page page(view, live, window, feed);
        if (!page.waitForPicture()) return EXIT_FAILURE;
        reopened.push_back(page.openingMs);
        QTest::qWait(100);
        page.arrivalMs = page.oldestMs = 0; // opening the page has a figure of its own
        QTest::qWait(4000);
        arrival.push_back(page.arrivalMs);
        oldest.push_back(page.oldestMs);
        // The camera is let go at the end of each run, so the next run's first page doesn't simply
        // follow on from this one. Nobody waits for the release itself; the pause after it gives
        // it time.
        async::detach(&driver, driver.release("webcam:simulated-webcam-1"), [](const Problem &) {});
        QTest::qWait(100);
    }

    // In the colours of a film, and without them.
    live.setLook({0.9, 0.1, 0, 0, 5, 0, 0.95, 0.05, 0, 3, 0.05, 0, 0.85, 0, 8, 0, 0, 0, 1, 0});
    // Counts the pictures shown in two seconds. The count is reset after the first picture, so the
    // time for opening the page stays out of it.
    const auto pictures = [&](bool filtered) {
        Page page(view, live, window, feed, filtered);
        page.waitForPicture();
        page.pictures = 0;
        QTest::qWait(2000);
        return double(page.pictures);
    };
    std::vector<double> fewer;
    for (int run = 0; run < 5; ++run) {
        const double plain = pictures(false);
        // The share of pictures lost in percent: 57 with the look against 60 without gives 100 *
        // (1 - 0.95) = 5. It turns negative if the look happened to show more.
        fewer.push_back(100 * (1 - pictures(true) / plain));
    }

    // The same without a window: all but the drawing.
    window.hide();
    window.releaseResources();
    LivePicture picture;
    // The handler does on each arrival what is left without a window: it takes the picture from
    // the feed and shows it in a LivePicture that nothing draws.
    QObject::connect(feed.get(), &CameraFeed::pictureArrived, &picture, [&] { picture.show(feed->picture()); });
    async::detach(&driver, feed->start(), [](const Problem &) {});
    for (int run = 0; run < 5; ++run) {
        QTest::qWait(200);
        const double before = processorSeconds();
        const auto start = Clock::now();
        QTest::qWait(2000);
        // Seconds of work over milliseconds of time, as a percentage of one core: 0.3 s in 2000 ms
        // is 0.3 * 1e5 / 2000 = 15. Dividing by the measured time, not by 2000, allows for a wait
        // that ran over.
        load.push_back((processorSeconds() - before) * 1e5 / msSince(start));
    }
    feed->stop();

    report("webcam-first-picture", first, "ms", 100);
    report("webcam-picture-age-shown", arrival, "ms", 80);
    report("webcam-picture-age-replaced", oldest, "ms", 80);
    report("webcam-page-switch", reopened, "ms", 40);
    report("webcam-pictures-lost-to-a-look", fewer, "%", 5);
    report("webcam-decoding-one-core", load, "%", 15);
    std::fflush(stdout);
    async::finishAll(5s);
}
