/*
 * Measures how long it takes to delete an event into the recycle bin and to bring it back. Bin
 * sets up a booth with one event and fills its folder with files; the benchmarks then do the work
 * once and hand over the times they took themselves. One group stays on a single disk, the other
 * moves large files to a second one and compares this with shell commands.
 */
#include "events/recycle_bin.h"
#include "photos/tests/booth.h"

#include <QDir>
#include <QElapsedTimer>
#include <QProcess>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>
#include <unistd.h>

namespace {

// The order of the members matters: the folder is needed by the booth and the booth by the bin,
// and they are torn down the other way round.
struct Bin {
    explicit Bin(const QString &root) {
        booth.setRoot(root);
        event = booth.add("婚礼");
        photos = booth.start(event).folder + "/" + photoKindLabel(PhotoKind::Original);
    }
    void fill(int count, int size) {
        const QByteArray photo(size, 'x');
        for (int i = 0; i < count; ++i) {
            // Written straight into the folder, past the archive, as the saving is not what is
            // measured. The number in front makes every file different, so each is a little longer
            // than the given size.
            QFile file(photos + QStringLiteral("/P%1.jpg").arg(i));
            file.open(QIODevice::WriteOnly);
            file.write(QByteArray::number(i) + photo);
        }
        ::sync(); // an event's photos are long on the disk when it is deleted
    }

    QTemporaryDir folder;
    Booth booth{folder.path()};
    RecycleBin bin{booth.events, booth.folders, folder.path(), 0};
    Event event;
    QString photos;
};

// The values are indexes into the times array and choose at compile time which of them is
// reported.
enum Part { Hidden, Moved, Back };

// An event with 20 000 photos on the booth's own disk.
template <Part part>
void deleteEvent(benchmark::State &state) {
    // This root and the bin's temporary folder both lie below the system's temporary path, so
    // files needn't change disks.
    Bin bin(QDir::tempPath() + "/event_benchmark");
    bin.fill(20'000, 1000);
    QElapsedTimer timer;
    timer.start();
    qint64 times[3] = {};
    QObject::connect(&bin.booth.events, &EventService::changed, [&] {
        // Just the first signal counts: it comes when the event leaves the list, while the files
        // may still be on their way.
        if (times[Hidden] == 0) times[Hidden] = timer.nsecsElapsed();
    });
    const auto deletion = async::wait(bin.bin.remove(bin.event.id, true));
    times[Moved] = timer.nsecsElapsed();
    // Started again, so that Back holds reading the records and restoring, but not the deletion.
    timer.start();
    const auto record = async::wait(bin.bin.records()).first();
    async::wait(bin.bin.restore(record));
    times[Back] = timer.nsecsElapsed();
    if (!deletion.kept.isEmpty()) state.SkipWithError("photos could not be moved");
    // All the work is done by now. The loop runs once and merely reports the chosen time, in
    // seconds as the library expects.
    for (auto _ : state)
        state.SetIterationTime(double(times[part]) / 1e9);
    state.counters["goal"] = part == Hidden ? 300 : 2000;
    QDir(QDir::tempPath() + "/event_benchmark").removeRecursively();
}

// To another disk, against `cp` and `sha256sum` of both copies in the same run.
void moveAcross(benchmark::State &state) {
    const QTemporaryDir disk("/dev/shm/disk-XXXXXX");
    Bin bin(disk.path() + "/photos");
    // 200 files of about 8 MB are some 1.6 GB, written to memory and copied from there to the
    // bin's disk.
    bin.fill(200, 8'000'000);
    const auto run = [](const QString &command) { QProcess::execute("sh", {"-c", command}); };
    QElapsedTimer timer;
    timer.start();
    const QString copy = bin.folder.path() + "/copy";
    run("cp -r '" + bin.photos + "' '" + copy + "' && sha256sum '" + bin.photos + "'/* '" + copy + "'/* >/dev/null");
    // In milliseconds, the unit in which the result is shown, so that the goal can be read beside
    // it.
    const double shell = double(timer.nsecsElapsed()) / 1e6;
    // The copy is removed and the disk brought to rest, or its pending writes would be charged to
    // the deletion that is timed next.
    run("rm -r '" + copy + "'; sync");
    timer.start();
    async::wait(bin.bin.remove(bin.event.id, true));
    for (auto _ : state)
        state.SetIterationTime(double(timer.nsecsElapsed()) / 1e9);
    state.counters["goal"] = shell;
}

BENCHMARK(deleteEvent<Hidden>)
    ->Name("events/delete_20000")
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(deleteEvent<Moved>)
    ->Name("events/into_bin_20000")
    ->UseManualTime()
    ->Iterations(1)
    ->Unit(benchmark::kMillisecond);
BENCHMARK(deleteEvent<Back>)->Name("events/back_20000")->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(moveAcross)->Name("events/to_other_disk")->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);

} // namespace
