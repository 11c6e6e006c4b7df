/*
 * Measures what the separate process of a maker's SDK costs the booth: the time for a large photo,
 * how long the event loop is held meanwhile, the memory kept after many photos, and the rhythm of
 * live pictures with and without a crash. The photo and memory benchmarks talk to a shell script
 * through SdkHostProcess; the live picture comes from a simulated Sony host through SdkHostDriver
 * and a DriverPreview.
 */
#include "base/files.h"
#include "booth_cameras.h"
#include "cameras/makers/sdk_host_driver.h"
#include "core/process_status.h"
#include "pictures/jpeg_codec.h"
#include "testing/wait.h"

#include <QRandomGenerator>
#include <benchmark/benchmark.h>

using namespace std::chrono_literals;

namespace {

// A photo of 12 MB, as Base64.
QByteArray largePhoto() {
    // Random pixels hardly compress, which is what makes the JPEG this large.
    QImage noise(3400, 2200, QImage::Format_RGB32);
    for (int y = 0; y < noise.height(); ++y)
        QRandomGenerator::global()->fillRange(reinterpret_cast<quint32 *>(noise.scanLine(y)), noise.width());
    return compressJpeg(noise, 92).toBase64();
}

// The folder comes before the host, whose program runs in it. The shell counts the lines it reads,
// so the first request is answered with id 1 and the second with id 2, and it reads the photo file
// anew each time.
struct Booth {
    const QTemporaryDir folder;

    // A host that answers whatever it is asked with the same photo, as fast as the pipe takes it.
    SdkHostProcess host{
        {.path = "/bin/sh",
         .arguments = {"-c",
                       "n=0; while read line; do n=$((n+1)); "
                       "printf '{\"id\":%d,\"ok\":true,\"result\":{\"jpeg\":\"' $n; cat photo; echo '\"}}'; done"},
         .folder = folder.path()}};

    Booth() { replaceFile(folder.filePath("photo"), largePhoto()); }
    ~Booth() { async::finishAll(10s); }
    void shoot() {
        if (async::wait(host.request("capture")).jpeg.isEmpty()) throw std::runtime_error("no photo");
    }
};

double since(const QElapsedTimer &time) { return double(time.nsecsElapsed()) / 1e6; }

void report(benchmark::State &state, double value, double goal) {
    for (auto _ : state)
        state.SetIterationTime(value / 1000);
    state.counters["goal"] = goal;
}

void photo(benchmark::State &state) {
    Booth booth;
    // This first photo isn't timed, so the start of the host doesn't count.
    booth.shoot();
    QElapsedTimer sinceTick, time;
    QTimer ticks;
    double longest = 0;
    QObject::connect(&ticks, &QTimer::timeout, [&] {
        longest = std::max(longest, since(sinceTick));
        sinceTick.start();
    });
    sinceTick.start();
    // A timer of 0 ms fires whenever the event loop is free, so the longest gap between two ticks
    // tells how long a photo kept the thread busy.
    ticks.start(0);
    std::vector<double> times;
    for (int round = 0; round < 5; ++round) {
        time.start();
        booth.shoot();
        times.push_back(since(time));
    }
    std::ranges::sort(times);
    state.range(0) ? report(state, longest, 8) : report(state, times[2], 100);
}
BENCHMARK(photo)->Name("sdk/photo_12mb")->Arg(0)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(photo)->Name("sdk/photo_holds_gui")->Arg(1)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

// What 450 more photos leave behind, in percent.
void memory(benchmark::State &state) {
    Booth booth;
    const auto after = [&](int photos) {
        for (int photo = 0; photo < photos; ++photo)
            booth.shoot();
        return double(readProcessMemory()->resident);
    };
    // The first 50 photos let the memory settle. Growth from 200 MB to 206 MB is 3 percent; a
    // shrinking process counts as 0.
    const double after50 = after(50), after500 = after(450);
    // report() treats the percentage as milliseconds, so 3 is printed as 3; the label names the
    // real unit.
    report(state, std::max(0.0, 100 * (after500 / after50 - 1)), 5);
    state.SetLabel("%");
}
BENCHMARK(memory)->Name("sdk/memory_after_500")->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

// The live picture of a Sony on the booth: the time between two frames, and how long it is away after a crash.
void livePicture(benchmark::State &state) {
    const bool crashes = state.range(0);
    const QTemporaryDir folder;
    replaceFile(folder.filePath("script"), crashes ? "frame skip 60 die" : "");
    qputenv("BOOTH_CAMERA_SCRIPT", folder.filePath("script").toUtf8());
    const QString package = QCoreApplication::applicationDirPath() + "/../simulated_hosts/sony";
    MakerClaims claims;
    SdkHostDriver driver({SdkHostPackage::makers()[0], package}, claims,
                         [] { return std::vector<UsbDevice>{{.vendorId = 0x054C, .interfaceClasses = {6}}}; });
    BoothCameras booth;
    booth.registry.add(driver);
    async::wait(booth.service.listDevices());
    DriverPreview &preview = booth.service.previewSession("sony_sdk:0", driver);
    preview.acquire();
    QElapsedTimer time;
    std::vector<double> gaps;
    QObject::connect(&preview, &DriverPreview::pictureChanged, [&] {
        // An empty picture doesn't restart the clock, so the gap around a crash reaches from the
        // last picture before it to the first one after it.
        if (preview.picture().isNull()) return;
        if (time.isValid()) gaps.push_back(since(time));
        time.start();
    });
    if (!waitFor([&] { return gaps.size() >= 100; })) return state.SkipWithError("no live picture");
    preview.release();
    const double all = std::accumulate(gaps.begin(), gaps.end(), 0.0);
    // With a crash the longest gap counts, otherwise the average: 100 gaps that make 4000 ms are
    // 40 ms each.
    crashes ? report(state, std::ranges::max(gaps), 5000) : report(state, all / double(gaps.size()), 50);
}
BENCHMARK(livePicture)
    ->Name("sdk/frame_interval")
    ->Arg(0)
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(livePicture)
    ->Name("sdk/back_after_crash")
    ->Arg(1)
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

} // namespace
