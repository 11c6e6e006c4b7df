#include "base/wait.h"
#include "printing/print_history_store.h"

#include <QCoreApplication>
#include <QDir>
#include <QTemporaryDir>
#include <QUuid>
#include <benchmark/benchmark.h>

namespace {

constexpr int records = 50'000;

PrintJobRef record(int number) {
    PrintJob job;
    job.id = "DS620-" + QString::number(number);
    job.recordId = QUuid::createUuid().toString(QUuid::WithoutBraces);
    job.photoId = QString(64, 'a');
    job.photoNumber = "H" + QString::number(number);
    job.title = "婚礼 ×1";
    job.templateName = "婚礼";
    job.sessionRef = "session-" + QString::number(number / 3);
    job.createdAt = job.finishedAt = QDateTime::currentDateTime();
    job.printerId = job.printerName = "mac_cups:DS620";
    job.previewAsset = job.srcAsset = job.inputAsset = "pj-1700000000000-" + QString::number(number) + ".jpg";
    job.eventId = "event-" + QString::number(number / 500);
    job.eventName = "婚礼";
    job.auditVersion = 2;
    PrinterProfile profile;
    profile.id = "pp-1";
    profile.displayName = "4R";
    profile.printerId = job.printerId;
    profile.ppdOverrides = {{reserved_option::ticket, QString(4000, 'a')}};
    profile.createdAt = profile.updatedAt = job.createdAt;
    job.submittedProfile = std::make_shared<PrinterProfile>(profile);
    return std::make_shared<PrintJob>(job);
}

// Waiting needs an event loop.
void makeApplication() {
    static int count = 1;
    static char name[] = "printing_benchmarks", *arguments[] = {name, nullptr};
    static const QCoreApplication application(count, arguments);
}

// A history of a busy year, on the disk.
const QString &busyYear() {
    static const QTemporaryDir folder;
    static const QString path = [] {
        PrintHistory history;
        for (int i = 0; i < records; ++i)
            history.put(record(i));
        QDir(folder.path()).mkpath("ledger");
        replaceFile(folder.path() + "/ledger/index.json", history.toJson());
        return folder.path();
    }();
    return path;
}

void historyLoad(benchmark::State &state) {
    makeApplication();
    busyYear();
    for (auto _ : state) {
        PrintHistoryStore store(busyYear());
        async::wait(store.load());
    }
    state.counters["goal"] = 3000;
}

void historyAdd(benchmark::State &state) {
    makeApplication();
    PrintHistoryStore store(busyYear());
    async::wait(store.load());
    int number = records;
    for (auto _ : state)
        async::wait(store.add(*record(++number)));
    state.counters["goal"] = 5;
}

} // namespace

BENCHMARK(historyLoad)->Name("printing/history_load_50000")->Unit(benchmark::kMillisecond);
BENCHMARK(historyAdd)->Name("printing/history_add")->Unit(benchmark::kMillisecond);
