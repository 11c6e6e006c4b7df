#include "core/app_config.h"

#include "base/wait.h"

#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// How long the pages stand still while a setting is saved: the disk itself works in another thread.
static void changeSetting(benchmark::State &state) {
    const QTemporaryDir folder;
    PreferencesStore store(folder.filePath("preferences.sqlite"));
    AppConfig config(store);
    async::wait(config.load());
    qint64 seconds = 0;
    for (auto _ : state) {
        auto saving = config.change([&](Settings &settings) { settings.countdownSeconds = ++seconds; });
        state.PauseTiming();
        async::wait(std::move(saving));
        state.ResumeTiming();
    }
    state.counters["goal"] = 5;
}
BENCHMARK(changeSetting)->Name("house/change_setting")->Unit(benchmark::kMillisecond)->Iterations(200);
