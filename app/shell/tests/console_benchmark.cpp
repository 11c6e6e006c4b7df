#include "base/wait.h"
#include "platform/capture_devices/simulated_capture_devices.h"
#include "shell/application.h"
#include "testing/signed_in.h"

#include <QElapsedTimer>
#include <QGuiApplication>
#include <QQuickWindow>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <thread>

namespace {

void rest(int milliseconds) { async::wait(QCoro::sleepFor(std::chrono::milliseconds(milliseconds))); }

// One for the whole process.
void makeGui() {
    static int count = 1;
    static char name[] = "benchmark", *arguments[] = {name};
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_QUICK_BACKEND", "software");
    static const auto *const gui = new QGuiApplication(count, arguments);
    Q_UNUSED(gui)
}

// The whole booth on a folder of its own, drawn in software.
struct Booth {
    QTemporaryDir folder;
    Channels channels;
    QQuickWindow window;
    SimulatedCaptureDevices webcams{QString()};
    std::unique_ptr<Application> application;

    Booth() {
        prepareSignedInBooth(folder.path());
        window.resize(1280, 800);
        window.show();
        application = std::make_unique<Application>(AppPaths(folder.path()), channels, webcams, window);
        while (core().navigator.currentRoute().isEmpty())
            rest(10);
        core().mode.set(AppMode::admin);
        async::finishAll(std::chrono::seconds(60)); // what warms up
    }
    ~Booth() {
        application->requestExit();
        while (window.isVisible())
            rest(10);
        async::finishAll(std::chrono::seconds(60));
    }
    Core &core() { return application->core(); }

    // From the tap until its picture can be drawn; the median of five.
    double open(const QString &route) {
        QList<qint64> times;
        for (int i = 0; i < 5; ++i) {
            core().navigator.replaceRoute("/dashboard");
            rest(200);
            QElapsedTimer timer;
            timer.start();
            core().navigator.replaceRoute(route);
            window.grabWindow();
            times << timer.nsecsElapsed();
        }
        std::sort(times.begin(), times.end());
        return double(times[2]) / 1e9;
    }
};

void openSettings(benchmark::State &state) {
    makeGui();
    Booth booth;
    for (auto _ : state)
        state.SetIterationTime(booth.open("/settings"));
    state.counters["goal"] = 150;
}
BENCHMARK(openSettings)->Name("console/open_settings")->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

// The longest time that a touch waits while a thousand lines a second come in.
void touchLog(benchmark::State &state) {
    makeGui();
    Booth booth;
    booth.core().navigator.replaceRoute("/app-log");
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
            longest = std::max(longest, timer.nsecsElapsed() - 7'000'000);
        }
        state.SetIterationTime(double(longest) / 1e9);
    }
    state.counters["goal"] = 50;
}
BENCHMARK(touchLog)->Name("console/touch_log")->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
