/*
 * Times the operator's panel against a simulated camera whose live picture keeps running. Each
 * function plays its five rounds with its own clock and then hands a single figure to the library
 * as manual time, in seconds. The argument picks which of two figures is reported, so each
 * registered name plays the whole scene again. The goal is only a counter beside the result;
 * nothing fails when it is missed.
 */
#include "camera_control/tests/control_booth.h"

#include "pictures/jpeg_codec.h"
#include "testing/wait.h"

#include <benchmark/benchmark.h>

using namespace std::chrono_literals;
using Stage = SceneCalibration::Stage;

namespace {

// The operator's panel beside the live picture of a played EOS, which takes photos of 24 megapixels.
struct Panel {
    // The order of the members matters: they are destroyed from the last to the first, so the
    // model and the live frames go before the booth they come from, and the photo folder goes
    // last.
    const QTemporaryDir photos;
    std::optional<ControlBooth> booth;
    std::unique_ptr<LiveFrames> frames;
    std::unique_ptr<CameraSettingsModel> model;
    double longestGap = 0;
    QElapsedTimer sinceFrame;

    Panel() {
        const QImage group("/usr/share/doc/libdlib19.1/examples/faces/2007_007763.jpg");
        // Expanding makes the picture cover at least 6000 by 4000; a group that is not 3:2 gets
        // one longer side instead of a border or a distortion.
        const QImage large = group.scaled(6000, 4000, Qt::KeepAspectRatioByExpanding, Qt::SmoothTransformation);
        QFile file(photos.filePath("group.jpg"));
        if (file.open(QFile::WriteOnly)) file.write(compressJpeg(large, 92));
        file.close();
        booth.emplace(FakeEosCamera::Setup{.photoFolder = photos.path()});
        booth->start();
        frames = booth->drivers.tethered().liveViewFrames(booth->eosId);
        // The first frame only starts the clock, as there is no gap before it. From then on each
        // frame closes one gap and opens the next.
        QObject::connect(frames.get(), &LiveFrames::frame, [this] {
            if (sinceFrame.isValid()) longestGap = std::max(longestGap, double(sinceFrame.elapsed()));
            sinceFrame.start();
        });
        waitFor([this] { return sinceFrame.isValid(); });
        model = std::make_unique<CameraSettingsModel>(booth->control, booth->eosId);
        rest();
    }
    void rest() {
        waitFor([this] { return model->isIdle(); });
    }
    bool comesTo(Stage stage) {
        return waitFor([=, this] { return model->calibration()->stage() == stage; });
    }
};

// Sorts its own copy. Of five values it returns the third, and of an even number the upper of the
// two in the middle. There must be at least one value.
double median(std::vector<double> values) {
    std::ranges::sort(values);
    return values[values.size() / 2];
}

// From the end of the written pause to the camera's own confirmation.
void confirmChange(benchmark::State &state) {
    Panel panel;
    // Forgets the gaps that arose while the model read the camera for the first time.
    panel.longestGap = 0;
    std::vector<double> times;
    for (int round = 0; round < 5; ++round) {
        QElapsedTimer time;
        time.start();
        // Another index in each round, so that each one asks for a value the round before did not.
        panel.model->choose(camera_param::iso, 5 + round);
        const QString done = panel.booth->locale.text("params_applied");
        // The model may report a change several times with the same status. Comparing the count
        // with the round keeps the first report only: in round 2 there are two times so far, and
        // the third one closes the round. The pause of 450 ms is taken off, so 600 ms on the clock
        // count as 150.
        const auto connection = QObject::connect(panel.model.get(), &CameraSettingsModel::changed, [&] {
            if (panel.model->status() == done && times.size() == size_t(round))
                times.push_back(double(time.nsecsElapsed()) / 1e6 - 450);
        });
        panel.rest();
        QObject::disconnect(connection);
    }
    for (auto _ : state)
        state.SetIterationTime((state.range(0) ? panel.longestGap : median(times)) / 1000);
    state.counters["goal"] = state.range(0) ? 150 : 200;
}
BENCHMARK(confirmChange)
    ->Name("control/change_confirmed")
    ->Arg(0)
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(confirmChange)
    ->Name("control/live_gap_meanwhile")
    ->Arg(1)
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

// From the test shot's file to the dialog with its faces, and from a tap on another face to the advice.
void calibrate(benchmark::State &state) {
    Panel panel;
    std::vector<double> toFaces, toAdvice;
    for (int round = 0; round < 5; ++round) {
        QElapsedTimer time;
        SceneCalibration &calibration = *panel.model->calibration();
        const auto connection =
            QObject::connect(&calibration, &SceneCalibration::told, [&] { time.start(); }); // the last word counts
        panel.model->calibrate();
        calibration.shoot();
        panel.comesTo(Stage::Region);
        toFaces.push_back(double(time.nsecsElapsed()) / 1e6);
        time.start();
        calibration.pick(0.5, 0.4);
        panel.comesTo(Stage::Advice);
        toAdvice.push_back(double(time.nsecsElapsed()) / 1e6);
        // The advice is left unapplied, so the next round meets the same exposure settings.
        calibration.cancel();
        QObject::disconnect(connection);
    }
    for (auto _ : state)
        state.SetIterationTime(median(state.range(0) ? toAdvice : toFaces) / 1000);
    state.counters["goal"] = state.range(0) ? 100 : 150;
}
BENCHMARK(calibrate)
    ->Name("control/test_shot_to_metering")
    ->Arg(0)
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(calibrate)
    ->Name("control/tap_to_advice")
    ->Arg(1)
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);

} // namespace
