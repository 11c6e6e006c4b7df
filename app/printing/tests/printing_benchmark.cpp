/*
 * Times three uses of the print history: loading 50,000 records, adding one record, and adding one
 * while a fold runs. The three share one folder that is filled once per process. Loading is
 * registered first, so it is timed before the other two add their own records.
 */
#include "base/wait.h"
#include "printing/print_history_store.h"
#include "printing/tests/busy_year.h"

#include <QElapsedTimer>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

namespace {

constexpr int records = 50'000;

const QString &busyYear() {
    static const QTemporaryDir folder;
    // Runs once, after folder exists. As statics end in reverse order, the folder is removed only
    // at exit.
    static const QString path = [] {
        writeBusyYear(folder.path(), records);
        return folder.path();
    }();
    return path;
}

void historyLoad(benchmark::State &state) {
    // Fills the folder before the clock starts, or the first timed load would include the writing.
    busyYear();
    for (auto _ : state) {
        PrintHistoryStore store(busyYear());
        async::wait(store.load());
    }
    state.counters["goal"] = 3000;
}

void historyAdd(benchmark::State &state) {
    PrintHistoryStore store(busyYear());
    async::wait(store.load());
    int number = records;
    for (auto _ : state)
        async::wait(store.add(*printOfBusyYear(++number)));
    state.counters["goal"] = 5;
}

// The longest that an order waits for its record while the whole file is written anew.
void historyAddWhileFolding(benchmark::State &state) {
    PrintHistoryStore store(busyYear());
    async::wait(store.load());
    for (int i = 0; i < 1'100; ++i)
        async::wait(store.add(*printOfBusyYear(2 * records + i)));
    // Timed records count from 150,001, clear of the 100,000 to 101,099 added above.
    int number = 3 * records;
    for (auto _ : state) {
        const async::Shared<void> folding(store.fold());
        double longest = 0;
        while (!folding.future().isFinished()) {
            QElapsedTimer timer;
            timer.start();
            async::wait(store.add(*printOfBusyYear(++number)));
            longest = std::max(longest, double(timer.nsecsElapsed()) / 1e9);
        }
        // In seconds, as manual time expects: the slowest single add, not the whole fold.
        state.SetIterationTime(longest);
    }
    state.counters["goal"] = 50;
}

} // namespace

BENCHMARK(historyLoad)->Name("printing/history_load_50000")->Unit(benchmark::kMillisecond);
BENCHMARK(historyAdd)->Name("printing/history_add")->Unit(benchmark::kMillisecond);
BENCHMARK(historyAddWhileFolding)
    ->Name("printing/history_add_while_folding")
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
