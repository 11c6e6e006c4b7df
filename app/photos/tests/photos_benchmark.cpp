/*
 * Measures loading events, finding photos, giving numbers and saving photos in a large store, and
 * reports each time beside a goal. The first benchmark that runs builds the store, and the others
 * share it, with all that was added in between. Numbers and saving are measured in a small event
 * and in the large one, which shows whether the cost grows with the event. The code takes the
 * times itself and hands the library one result per benchmark.
 */
#include "base/json.h"
#include "photos/tests/booth.h"

#include <QDir>
#include <QElapsedTimer>
#include <QTemporaryDir>
#include <benchmark/benchmark.h>

// A booth after years: 200 events with 100 000 photos, 20 000 of them of one event.

namespace {

void write(const QString &path, const QByteArray &content) {
    QFile file(path);
    if (file.open(QIODevice::WriteOnly)) file.write(content);
}

void addPhotos(const QString &folder, const EventManifest &event, int count) {
    // QFile makes no folders, so they must exist before the photos are written. Only originals are
    // added below; the other kinds stay empty.
    for (PhotoKind kind : allPhotoKinds)
        QDir().mkpath(folder + "/" + photoKindLabel(kind) + "/.photo-info");
    QDir().mkpath(folder + "/.batches");
    write(folder + "/event.json",
          json::compact(QJsonObject{{"eventId", event.eventId}, {"eventName", event.eventName}}));
    for (int i = 1; i <= count; ++i) {
        // Padding never cuts: 7 becomes D0007 and 20000 becomes D20000.
        const QString path = folder + "/原图/D" + QString::number(i).rightJustified(4, '0') + ".jpg";
        PhotoInfo info;
        // Each photo gets a batch of its own, one second after the one before.
        info.batch = batchIdOf(QDateTime({2024, 1, 1}, {0, 0}).addSecs(i));
        info.kind = PhotoKind::Original;
        info.index = 1;
        write(path, "a photo");
        write(photoInfoFile(path), toJson(info));
    }
}

struct OldBooth {
    QTemporaryDir folder;
    std::unique_ptr<Booth> booth;
    QList<Event> events; // the large one first

    OldBooth() {
        booth = std::make_unique<Booth>(folder.path());
        // Waits until the new storage root is in force, before events are added.
        async::wait(
            booth->config.change([this](Settings &settings) { settings.storageRoot = folder.filePath("photos"); }));
        QDir(folder.path()).mkdir("photos");
        // 199 events with 402 photos are 79 998; with the 20 000 of the first that makes 99 998.
        for (int i = 0; i < 200; ++i) {
            // The id that the booth gives is written into the folder's event.json, which ties the
            // two together.
            events << booth->add(QStringLiteral("活动 %1").arg(i));
            addPhotos(folder.filePath(QStringLiteral("photos/%1").arg(i)), {events[i].id, events[i].name},
                      i == 0 ? 20'000 : 402);
        }
        // Done here, so that this one-time reading doesn't land in a benchmark's time.
        booth->save(booth->start(events[0]), "the first one reads all numbers");
    }
};

OldBooth &oldBooth() {
    // Built at the first call, not at the program's start, and kept for all benchmarks until the
    // program ends.
    static OldBooth booth;
    return booth;
}

double medianOf(int times, const std::function<void()> &work) {
    QList<double> seconds;
    for (int i = 0; i < times; ++i) {
        QElapsedTimer timer;
        timer.start();
        work();
        seconds << double(timer.nsecsElapsed()) / 1e9;
    }
    std::sort(seconds.begin(), seconds.end());
    // The middle value, so a single slow run doesn't count. Of 5 it is the third, of 200 the upper
    // of the two in the middle, and of 1 the only one.
    return seconds[times / 2];
}

void report(benchmark::State &state, double goal, const std::function<double()> &measure) {
    for (auto _ : state)
        state.SetIterationTime(measure());
    state.counters["goal"] = goal;
}

void loadEvents(benchmark::State &state) {
    OldBooth &old = oldBooth();
    report(state, 50, [&] {
        return medianOf(5, [&] {
            // A new store and service for each run, so nothing that an earlier run loaded in them
            // can help.
            PreferencesStore preferences(old.folder.filePath("preferences.sqlite"));
            EventService events(preferences, old.folder.path());
            async::wait(events.load());
        });
    });
}

void findPhotos(benchmark::State &state) {
    OldBooth &old = oldBooth();
    report(state, 20, [&] {
        return medianOf(5, [&] {
            // One of the events with 402 photos, searched for all kinds.
            async::wait(old.booth->folders.photosOf(old.events[100].id, {allPhotoKinds.begin(), allPhotoKinds.end()}));
        });
    });
}

void newNumber(benchmark::State &state, int event) {
    OldBooth &old = oldBooth();
    async::wait(old.booth->config.change([](Settings &settings) {
        settings.photoNumberPrefixes.composed = "D"; // with the 20 000
    }));
    report(state, 3, [&] {
        // Counts on over all calls, in both benchmarks that use it, because a set that already has
        // a number would only be looked up.
        static int set = 0;
        return medianOf(
            200, [&] { async::wait(old.booth->numbering.numberOfSet(QString::number(++set), old.events[event].id)); });
    });
}

// What a photo costs beside writing its own file.
void savePhoto(benchmark::State &state, int event) {
    OldBooth &old = oldBooth();
    const QByteArray photo(6'000'000, 'x');
    const PhotoGroup group = old.booth->start(old.events[event]);
    report(state, 10, [&] {
        QList<double> saving, writing; // in turns, since other programs use the disk too
        for (int i = 1; i <= 40; ++i) {
            // With a single run medianOf is just a stopwatch. The medians are taken over all 40
            // turns below.
            saving << medianOf(1, [&] { old.booth->save(group, photo, i); });
            writing << medianOf(1, [&] { replaceFile(old.folder.filePath(QString::number(i)), photo); });
        }
        std::sort(saving.begin(), saving.end());
        std::sort(writing.begin(), writing.end());
        // Both medians vary a little, so the difference could fall below 0, which would be no
        // sensible time.
        return std::max(saving[20] - writing[20], 0.0);
    });
}

// The constant exists for its initialiser, which registers the benchmarks before main runs.
[[maybe_unused]] const auto registered = [] {
    const auto add = [](const char *name, auto function) {
        // UseManualTime makes the library take the time set in report, and one iteration is enough
        // since the work is repeated inside it.
        benchmark::RegisterBenchmark(name, function)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
    };
    add("events/load_200_events", loadEvents);
    add("events/find_an_events_photos", findPhotos);
    add("events/new_number", [](benchmark::State &state) { newNumber(state, 100); });
    add("events/new_number_in_event_of_20000", [](benchmark::State &state) { newNumber(state, 0); });
    add("events/save_photo", [](benchmark::State &state) { savePhoto(state, 100); });
    add("events/save_photo_in_event_of_20000", [](benchmark::State &state) { savePhoto(state, 0); });
    return true;
}();

} // namespace
