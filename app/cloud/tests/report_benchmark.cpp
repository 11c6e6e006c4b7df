/*
 * Measures the processor time that the calling thread spends on reporting a single changed print
 * out of a long history. The history is written to disk and reported once in full; then each round
 * changes one record, reports again and counts only the second step.
 */
#include "cloud/tests/store_booth.h"

#include <benchmark/benchmark.h>
#include <ctime>

namespace {

// What this thread has worked, without what it has waited.
double worked() {
    timespec time;
    ::clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

// An event with 5,000 prints, of which one has changed: what the pages lose to the report.
void reportOneChange(benchmark::State &state) {
    const MakerServer server;
    qputenv("BOOTH_SERVER", server.address().toUtf8());
    qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere");
    const QTemporaryDir folder;
    StoreBooth booth(server, folder.path());
    const QString event = booth.add("婚礼").id;
    PrintHistory prints;
    PrintJob job;
    for (int number = 0; number < 5000; ++number) {
        job.id = job.recordId = QStringLiteral("print-%1").arg(number);
        job.eventId = event;
        job.createdAt = job.finishedAt = QDateTime::currentDateTime();
        prints.put(std::make_shared<PrintJob>(job));
    }
    QDir().mkpath(folder.filePath("prints/ledger"));
    // Writing the index in one go saves adding 5,000 prints one at a time.
    replaceFile(folder.filePath("prints/ledger/index.json"), prints.toJson());
    // This first report has the whole history to deal with and isn't timed, so the loop pays for
    // one change only.
    if (!async::wait(booth.reports.report(event))) return state.SkipWithError("the server doesn't take it");

    int copies = 0;
    for (auto _ : state) {
        // job still holds the last record, print-4999. Its copies go 3, 2, 3 and so on, so each
        // round has a real change to report.
        async::wait(booth.history.change(job.recordId, [&](PrintJob &job) { job.copies = 2 + ++copies % 2; }));
        const double before = worked();
        if (!async::wait(booth.reports.report(event))) state.SkipWithError("the server doesn't take it");
        state.SetIterationTime(worked() - before);
    }
    state.counters["goal"] = 2;
}
BENCHMARK(reportOneChange)
    ->Name("cloud/gui_time_of_report_with_5000_prints")
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(10);

} // namespace
