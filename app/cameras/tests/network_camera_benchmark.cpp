/*
 * Measures in milliseconds how long network cameras keep a person waiting: a PTP/IP camera until
 * it is listed, a CCAPI camera until its first live picture and from frame to frame, and one more
 * camera added beside three silent ones. The cameras are simulated by WifiCamera objects. A
 * benchmark puts its steps into lambdas, medianOf() times them, and report() passes the number
 * with its goal to Google Benchmark.
 */
#include "base/wait.h"
#include "cameras/ccapi_driver.h"
#include "ptp/ptpip_driver.h"
#include "testing/wait.h"
#include "testing/wifi_camera.h"

#include <QElapsedTimer>
#include <benchmark/benchmark.h>

using namespace std::chrono_literals;

namespace {

// Declared first in a benchmark and so destroyed last: pending work is waited for after the
// drivers and cameras are gone.
struct Ending {
    ~Ending() { async::finishAll(10s); }
};

// Takes the middle of five sorted runs, so one slow run doesn't count: 90, 95, 100, 110 and 900 ms
// give 100. What before() does stays outside the timer.
double medianOf(
    const std::function<void()> &measured, const std::function<void()> &before = [] {}) {
    std::array<double, 5> times;
    for (double &time : times) {
        before();
        QElapsedTimer timer;
        timer.start();
        measured();
        time = double(timer.nsecsElapsed()) / 1e6;
    }
    std::ranges::sort(times);
    return times[2];
}

// SetIterationTime() wants seconds, hence the division. With Iterations(1) the loop runs once, so
// the value is shown as measured. The goal is a counter beside it and isn't enforced here.
void report(benchmark::State &state, double value, double goal) {
    for (auto _ : state)
        state.SetIterationTime(value / 1000);
    state.counters["goal"] = goal;
}

// From the question to the camera in the list.
void listed(benchmark::State &state) {
    const Ending ending;
    qputenv("BOOTH_NETWORK_CAMERAS", "1");
    const WifiCamera nikon({}, "ptpip");
    std::unique_ptr<PtpIpDriver> driver;
    const auto isListed = [&] { return findCamera(async::wait(driver->listDevices()), nikon.deviceKey()); };
    const auto list = [&] {
        driver = std::make_unique<PtpIpDriver>();
        driver->start();
        waitFor(isListed);
    };
    list(); // the camera needs a moment until it tells of itself
    report(state, medianOf(list), 100);
}
BENCHMARK(listed)->Name("cameras/network_listed")->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

// A Canon on the Wi-Fi: added and tapped until it shows itself, and then from frame to frame.
void livePicture(benchmark::State &state) {
    const Ending ending;
    const WifiCamera canon;
    std::unique_ptr<CanonCcapiDriver> driver;
    std::unique_ptr<LiveFrames> live;
    int frames = 0;
    const auto show = [&] {
        async::wait(driver->add("127.0.0.1", canon.port()));
        live = driver->liveViewFrames(canon.deviceKey());
        QObject::connect(live.get(), &LiveFrames::frame, [&] { ++frames; });
        waitFor([&] { return frames > 0; });
    };
    // The live frames go before the driver they came from is replaced. The count restarts, or
    // show() would end at once on old frames.
    const auto renew = [&] {
        live.reset();
        driver = std::make_unique<CanonCcapiDriver>();
        frames = 0;
    };
    if (state.range(0) == 0) return report(state, medianOf(show, renew), 1000);
    renew();
    show();
    waitFor([&] { return frames > 60; }); // the camera has drawn all its pictures
    frames = 0;
    QElapsedTimer timer;
    timer.start();
    waitFor([&] { return frames == 100; });
    report(state, double(timer.elapsed()) / 100, 40);
}
BENCHMARK(livePicture)
    ->Name("cameras/wifi_first_picture")
    ->Arg(0)
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(livePicture)
    ->Name("cameras/wifi_frame_interval")
    ->Arg(1)
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

// How much longer another camera needs to be listed beside three that are added and never answer.
void besideDeadOnes(benchmark::State &state) {
    const Ending ending;
    const WifiCamera canon;
    std::array<WifiCamera, 3> dead;
    CanonCcapiDriver driver;
    const auto add = [&] { async::wait(driver.add("127.0.0.1", canon.port())); };
    const double alone = medianOf(add);
    // They answer while they are added and fall silent afterwards; otherwise add() itself would
    // have to wait for them.
    for (WifiCamera &camera : dead) {
        async::wait(driver.add("127.0.0.1", camera.port()));
        camera.goWrong("deviceinformation times 1000 silent");
    }
    async::detach(&driver, discarded(driver.discover()), [](const Problem &) {});
    QTest::qWait(100);
    // Noise can make the second median the smaller one: 10 ms beside 12 ms alone counts as 0, not
    // as -2.
    report(state, std::max(0.0, medianOf(add) - alone), 5);
}
BENCHMARK(besideDeadOnes)
    ->Name("cameras/wifi_listed_beside_dead")
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

} // namespace
