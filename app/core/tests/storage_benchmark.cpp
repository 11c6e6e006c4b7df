#include "core/storage_tools.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

static void countPhotos(benchmark::State &state) {
    const QTemporaryDir folder;
    for (int event = 0; event < 100; ++event) {
        const QString photos = folder.filePath(QString::number(event));
        QDir().mkdir(photos);
        for (int photo = 0; photo < 1000; ++photo) {
            QFile file(photos + QStringLiteral("/D%1.jpg").arg(photo, 4, 10, QLatin1Char('0')));
            if (!file.open(QFile::WriteOnly) || file.write("photo") != 5) return state.SkipWithError("no space");
        }
    }
    for (auto _ : state)
        if (storage::measure(folder.path()).files != 500'000) state.SkipWithError("photos are missing");
    state.counters["goal"] = 1000;
}
BENCHMARK(countPhotos)->Name("console/count_100000_photos")->Unit(benchmark::kMillisecond)->Iterations(5);
