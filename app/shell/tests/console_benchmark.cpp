/*
 * Runs a whole booth application in the test process and measures how long pages take to open, how
 * far memory grows when one is reopened, and how long a touch waits under heavy logging. Each
 * benchmark builds its own Booth, steers it through the navigator and hands its figure to the
 * library with SetIterationTime, hence manual time and a single iteration.
 */
#include "base/wait.h"
#include "core/process_status.h"
#include "platform/capture_devices/simulated_capture_devices.h"
#include "platform/fake_eos_camera/fake_eos_bus.h"
#include "runner/camera_method_bridge/eos_camera_methods.h"
#include "runner/eos/ic_ptp_frame_stream_handler.h"
#include "runner/eos/ic_ptp_live_view.h"
#include "shell/application.h"
#include "testing/signed_in.h"

#include <QElapsedTimer>
#include <QQuickWindow>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <thread>

namespace {

// The sleep is a timer in the event loop, so pages, camera and log go on working meanwhile; a
// plain thread sleep would freeze them.
void rest(int milliseconds) { async::wait(QCoro::sleepFor(std::chrono::milliseconds(milliseconds))); }

// The whole booth on a folder of its own, drawn in software, with a scripted EOS camera at its cable.
struct Booth {
    // The order of the members matters: the runner takes the folder's path and makes its browser
    // from usb. Destruction runs backwards, so the application goes first and the folder last.
    QTemporaryDir folder;
    Channels channels;
    FakeEosBus usb;
    ICPtpLiveView runner{{.makeBrowser = [this] { return usb.makeBrowser(); }, .dataFolder = folder.path()}};
    ICPtpFrameStreamHandler stream{runner, channels.liveFrames};
    CameraMethodBridge bridge{channels.cameraMethods};
    QQuickWindow window;
    SimulatedCaptureDevices webcams{QString()};
    PtpPorts noCameras;
    // A pointer, because the folder must be prepared, the camera added and the window shown before
    // the application is built.
    std::unique_ptr<Application> application;

    Booth() {
        prepareSignedInBooth(folder.path());
        usb.add({});
        addEosCameraMethods(bridge, runner);
        window.resize(1280, 800);
        window.show();
        application = std::make_unique<Application>(AppPaths(folder.path()), channels, webcams, noCameras, window);
        while (core().navigator.currentRoute().isEmpty())
            rest(10);
        core().mode.set(AppMode::admin);
        async::finishAll(std::chrono::seconds(60)); // what warms up
    }
    // Everything here happens while the members are still alive. The window's disappearance is the
    // sign that the exit has run; then pages, camera and remaining work end in turn.
    ~Booth() {
        application->requestExit();
        while (window.isVisible())
            rest(10);
        deleteClosedPages(); // while their services live
        async::wait(runner.resetCameraBeforeExit());
        async::finishAll(std::chrono::seconds(60));
    }
    // As the program's own event loop does.
    static void deleteClosedPages() { QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); }
    Core &core() { return application->core(); }

    // From the tap until its picture can be drawn; the median of five.
    double open(const QString &route) {
        QList<qint64> times;
        for (int i = 0; i < 5; ++i) {
            // Going back first makes each round a real change of page, and the 200 ms let the
            // dashboard settle before the clock starts.
            core().navigator.replaceRoute("/dashboard");
            rest(200);
            QElapsedTimer timer;
            timer.start();
            core().navigator.replaceRoute(route);
            // This renders the scene and returns with the finished picture, so the time covers
            // both building the page and drawing it.
            window.grabWindow();
            times << timer.nsecsElapsed();
        }
        // Sorted, index 2 is the middle: 300, 90, 95, 100 and 92 ms give 95, so a slow first
        // opening doesn't decide the result.
        std::sort(times.begin(), times.end());
        return double(times[2]) / 1e9;
    }
};

void openPage(benchmark::State &state, const char *route) {
    Booth booth;
    for (auto _ : state)
        state.SetIterationTime(booth.open(route));
    // Reported beside the time; nothing here fails when it is exceeded.
    state.counters["goal"] = 150;
}
BENCHMARK_CAPTURE(openPage, settings, "/settings")
    ->Name("console/open_settings")
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(openPage, devices, "/device-center")
    ->Name("console/open_devices")
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

// How much more memory the booth has after 200 openings of the devices page than after 20.
void reopenDevices(benchmark::State &state) {
    Booth booth;
    double after20 = 0, after200 = 0;
    for (int opening = 1; opening <= 200; ++opening) {
        booth.core().navigator.replaceRoute("/device-center");
        rest(100); // the camera answers, and its picture comes
        booth.core().navigator.replaceRoute("/dashboard");
        rest(50);
        booth.deleteClosedPages();
        // Opening 20 is the baseline, so what is loaded once at the beginning doesn't count as
        // growth.
        if (opening != 20 && opening != 200) continue;
        async::finishAll(std::chrono::seconds(10));
        (opening == 20 ? after20 : after200) = double(readProcessMemory()->resident);
    }
    // A percentage passed off as time: growth from 200 to 206 MB gives 0.03 / 10 = 0.003 s, shown
    // as 3 ms and read with the label as 3 %.
    for (auto _ : state)
        state.SetIterationTime((after200 / after20 - 1) / 10);
    state.SetLabel("%");
    state.counters["goal"] = 5;
}
BENCHMARK(reopenDevices)
    ->Name("console/devices_memory_growth")
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

// The longest time that a touch waits while a thousand lines a second come in.
void touchLog(benchmark::State &state) {
    Booth booth;
    booth.core().navigator.replaceRoute("/app-log");
    // Declared after the booth, so it is stopped and joined before the log it writes to is
    // destroyed.
    std::jthread writer([&log = booth.core().log](const std::stop_token &end) {
        for (int line = 0; !end.stop_requested(); ++line) {
            log.append(QStringLiteral("[CAM] line %1 tells at some length what a camera has done").arg(line));
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    });
    rest(1000);
    for (auto _ : state) {
        qint64 longest = 0;
        for (int touch = 0; touch < 300; ++touch) {
            QElapsedTimer timer;
            timer.start();
            rest(7);
            // What exceeds the 7 ms asked for is time in which the event loop was busy: a rest of
            // 19 ms counts as 12.
            longest = std::max(longest, timer.nsecsElapsed() - 7'000'000);
        }
        state.SetIterationTime(double(longest) / 1e9);
    }
    state.counters["goal"] = 50;
}
BENCHMARK(touchLog)->Name("console/touch_log")->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
