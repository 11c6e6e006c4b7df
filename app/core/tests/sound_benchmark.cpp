#include "testing/sound_server.h"

#include "base/wait.h"
#include "core/sound/voice_cues.h"
#include "core/sound/voice_service.h"
#include "platform/app_paths/app_paths.h"

#include <benchmark/benchmark.h>

using namespace std::chrono_literals;

// From the choice of another voice until it is heard, as the settings do it; the median of five.
static void speakWithAnotherVoice(benchmark::State &state) {
    const QTemporaryDir folder;
    PreferencesStore preferences(folder.filePath("preferences.sqlite"));
    AppConfig config(preferences);
    async::wait(config.load());
    SoundService sounds(AppPaths::shipped("assets/sounds"), config);
    VoiceService voice(AppPaths::shipped("assets/voice"), config, sounds);
    const SoundServer server;
    std::vector<double> times;
    for (int round = 1; round <= 5; ++round) {
        const qint64 before = server.heardBytes();
        QElapsedTimer time;
        time.start();
        async::wait(config.change([round](Settings &settings) { settings.voicePack = voicePacks()[round % 5]; }));
        voice.cue({"captureReady"});
        while (!server.hasSoundSince(before) && time.elapsed() < 10'000)
            async::wait(QCoro::sleepFor(2ms));
        times.push_back(double(time.nsecsElapsed()) / 1e9);
        voice.stop();
        async::wait(QCoro::sleepFor(1s)); // until it is silent again
    }
    std::ranges::sort(times);
    for (auto _ : state)
        state.SetIterationTime(times[2]);
    state.counters["goal"] = 300;
}
BENCHMARK(speakWithAnotherVoice)
    ->Name("core/chosen_voice_speaks")
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
