/*
 * Measures one import of a whole card and reports four figures from it through the benchmark
 * library. The constructor of Figures does all the work in a fixed order: it composes the sheets
 * without the import as a yardstick, resets the memory peak, lets the import model make its
 * previews, stores the prints, and last copies the same photos plainly. The benchmarks registered
 * at the end just hand out the finished figures, so they share one run and can't be measured apart
 * from each other.
 */
#include "gallery/tests/gallery_booth.h"
#include "gallery/tests/large_photo.h"
#include "gallery/tests/measures.h"
#include "testing/wait.h"

#include <benchmark/benchmark.h>

// A card with 400 photos of 24 megapixels becomes 100 prints of four. IMPORT_PHOTOS takes another number.

namespace {

struct Figures {
    double firstPreview = 0, previews = 0, storing = 0, memory = 0; // s, times, times, MB

    Figures() {
        becomeBooth();

        const QTemporaryDir folder;
        GalleryBooth booth(folder.path());
        const Event wedding = booth.booth.add("婚礼");
        async::wait(booth.booth.events.activate(wedding.id));
        const QStringList photos = card(folder.path());
        Template design;
        for (const Template &other : booth.templates.templates())
            if (photoSlotCount(other.elements) == 4 && !hasVisibleQr(other)) design = other;

        compose(booth, design, photos.first(4), "warm"); // fonts and codecs
        const double alone = secondsOf([&] {
            for (qsizetype first = 0; first < photos.size(); first += 4)
                compose(booth, design, photos.mid(first, 4), QString::number(first));
        });

        ::malloc_trim(0);
        // The peak has to be reset here, or a higher one from the composing above would hide what
        // the import takes.
        Memory::forget();
        const double before = Memory::most();
        ImportModel model(booth.services().import, [&] { return wedding.id; });
        bool isAsked = false;
        QObject::connect(&model, &ImportModel::templateWanted, [&] { isAsked = true; });
        model.choosePhotos(ImportModel::Batch, photos);
        waitFor([&] { return isAsked; });
        // The time of the first preview lies within that of all, so previews compares the whole
        // wait with composing alone.
        const double all = secondsOf([&] {
            firstPreview = secondsOf([&] {
                model.chooseTemplate(design.id);
                waitFor([&] { return model.preview() && model.preview()->ready() > 0; });
            });
            waitFor([&] { return !model.preview()->isBusy(); });
        });
        previews = all / alone;

        const double imported = secondsOf([&] {
            model.preview()->import(0);
            // The total is still 0 until the import has begun; waiting for 0 alone could end
            // before anything is stored.
            waitFor([&] { return model.total() > 0; });
            waitFor([&] { return model.total() == 0; });
        });
        memory = Memory::most() - before;
        const double copied = secondsOf([&] {
            QDir(folder.path()).mkdir("copies");
            for (const QString &photo : photos)
                writeSynced(folder.filePath("copies/" + QFileInfo(photo).fileName()), readFile(photo));
        });
        storing = imported / copied;
    }

private:
    static QStringList card(const QString &folder) {
        QDir(folder).mkdir("card");
        // Needs at least 4, as the constructor takes the first four photos to warm up.
        const int count = qEnvironmentVariable("IMPORT_PHOTOS", "400").toInt();
        QStringList photos;
        // Eight pictures are drawn and the others are copies of them: photo 9 (i = 8) repeats
        // photo 1, photo 10 repeats photo 2.
        for (int i = 0; i < count; ++i) {
            photos << QStringLiteral("%1/card/IMG_%2.jpg").arg(folder).arg(i + 1, 4, 10, QChar('0'));
            if (i < 8)
                writeLargePhoto(photos.last(), i + 1);
            else
                QFile::copy(photos[i % 8], photos.last());
        }
        return photos;
    }
    static void compose(GalleryBooth &booth, const Template &design, const QStringList &paths, const QString &tag) {
        QList<QByteArray> photos;
        for (const QString &path : paths)
            photos << readFile(path);
        PrintOptions options;
        options.eventId = booth.booth.events.activeEvent()->id;
        options.sourceTag = "alone-" + tag;
        async::wait(booth.composer.composeWithCodes(design, photos, options));
    }
};

[[maybe_unused]] const auto registered = [] {
    const auto add = [](const char *name, double goal, double Figures::*figure) {
        benchmark::RegisterBenchmark(name,
                                     [=](benchmark::State &state) {
                                         // The inner lambda is one type however often add() runs,
                                         // so this static is built once, by the first benchmark
                                         // that runs, and serves all four.
                                         static const Figures figures;
                                         // With manual time the stored figure is what gets
                                         // reported, not the time that this loop takes.
                                         for (auto _ : state)
                                             state.SetIterationTime(figures.*figure);
                                         state.counters["goal"] = goal;
                                     })
            ->UseManualTime()
            ->Iterations(1)
            ->Unit(benchmark::kSecond);
    };
    add("gallery/import_first_preview", 1, &Figures::firstPreview);
    add("gallery/import_previews_to_composing_alone", 1.3, &Figures::previews); // times, shown as "s"
    add("gallery/import_to_copying", 1.3, &Figures::storing);                   // the same
    add("gallery/import_memory_in_MB", 400, &Figures::memory);                  // the same
    return true;
}();

} // namespace
