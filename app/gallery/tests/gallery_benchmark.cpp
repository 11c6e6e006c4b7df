#include "gallery/tests/archive.h"
#include "gallery/tests/gallery_booth.h"
#include "ui/thumbnail_provider.h"

#include <QElapsedTimer>
#include <QGuiApplication>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QQuickItem>
#include <QQuickView>
#include <benchmark/benchmark.h>
#include <malloc.h>

// A booth after years: 100 events with 50,000 prints. Each figure is a median of some runs.

namespace {

struct Fixture {
    QTemporaryDir folder;
    std::unique_ptr<GalleryBooth> booth;
    double memory = 0, firstScan = 0; // MB, s

    Fixture() {
        booth = std::make_unique<GalleryBooth>(folder.path());
        const Archive archive(booth->booth, 100, 50'000, 1);
        const double before = used();
        QElapsedTimer timer;
        timer.start();
        async::wait(booth->gallery.refresh());
        firstScan = double(timer.nsecsElapsed()) / 1e9;
        memory = used() - before;
    }
    static double used() {
        ::malloc_trim(0);
        return double(::mallinfo2().uordblks) / 1e6;
    }
    std::unique_ptr<GalleryService> restarted() {
        return std::make_unique<GalleryService>(booth->booth.events, booth->booth.folders, booth->booth.composites,
                                                booth->sidecars, booth->history, folder.filePath("cache/list"));
    }
};

Fixture &fixture() {
    static int count = 1;
    static char name[] = "benchmark", *arguments[] = {name};
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_QUICK_BACKEND", "software");
    static QGuiApplication application(count, arguments);
    static Fixture fixture;
    return fixture;
}

double medianOf(int times, const std::function<double()> &measure) {
    QList<double> values;
    for (int i = 0; i < times; ++i)
        values << measure();
    std::sort(values.begin(), values.end());
    return values[times / 2];
}

double secondsOf(const std::function<void()> &work) {
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) / 1e9;
}

// From the tap on "相册", as the first thing after a start, until the first cards have their pictures.
double firstCards() {
    Fixture &f = fixture();
    const std::unique_ptr<GalleryService> gallery = f.restarted();
    QQuickView view;
    view.engine()->addImportPath("qrc:/qt/qml");
    view.engine()->addImageProvider(ThumbnailProvider::name, new ThumbnailProvider(f.folder.filePath("thumbnails")));
    view.resize(1280, 800);
    view.show();
    QQmlComponent component(view.engine(), QUrl("qrc:/qt/qml/Kiosk/Gallery/GalleryPage.qml"));
    GalleryPageModel::Services services{*gallery,
                                        f.booth->prints,
                                        f.booth->booth.events,
                                        f.booth->notices,
                                        f.booth->shown.navigator,
                                        f.booth->printers,
                                        f.booth->services().import,
                                        f.booth->services().edit};
    const double time = secondsOf([&] {
        GalleryPageModel model(services);
        std::unique_ptr<QObject> page(component.createWithInitialProperties({{"model", QVariant::fromValue(&model)}}));
        auto *const item = qobject_cast<QQuickItem *>(page.get());
        item->setSize(view.size());
        item->setParentItem(view.contentItem());
        const std::function<int(QQuickItem *)> pictures = [&](QQuickItem *from) {
            int ready = from->inherits("QQuickImage") && from->implicitWidth() > 0;
            for (QQuickItem *child : from->childItems())
                ready += pictures(child);
            return ready;
        };
        while (pictures(item) < 8)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 5);
    });
    async::wait(gallery->refresh()); // its first scan still runs
    return time;
}

double search() {
    Fixture &f = fixture();
    GalleryList list(f.booth->gallery, f.booth->booth.events, f.booth->templates);
    static int number = 0;
    return secondsOf([&] { list.setQuery(QString::number(++number)); });
}

double printToCard() {
    Fixture &f = fixture();
    GalleryList list(f.booth->gallery, f.booth->booth.events, f.booth->templates);
    const Event event = f.booth->booth.events.events().first();
    const PhotoGroup group = f.booth->booth.start(event);
    const QByteArray print = readFile(f.booth->gallery.prints().front()->path());
    const int before = list.count();
    double time = 0;
    QElapsedTimer timer;
    QObject::connect(&f.booth->booth.composites, &CompositeStore::compositeSaved, &list, [&] { timer.start(); });
    async::wait(f.booth->booth.composites.save(
        {.content = print, .eventId = event.id, .folder = group.folder, .batch = group.batch}));
    while (list.count() == before)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
    time = double(timer.nsecsElapsed()) / 1e9;
    return time;
}

double unchangedScan() {
    Fixture &f = fixture();
    return secondsOf([&] { async::wait(f.booth->gallery.refresh()); });
}

[[maybe_unused]] const auto registered = [] {
    const auto add = [](const char *name, double goal, const std::function<double()> &measure) {
        benchmark::RegisterBenchmark(name,
                                     [=](benchmark::State &state) {
                                         for (auto _ : state)
                                             state.SetIterationTime(measure());
                                         state.counters["goal"] = goal;
                                     })
            ->UseManualTime()
            ->Iterations(1)
            ->Unit(benchmark::kMillisecond);
    };
    add("gallery/scan_50000_prints", 2000, [] { return fixture().firstScan; });
    add("gallery/scan_again", 500, [] { return medianOf(3, unchangedScan); });
    add("gallery/memory_of_the_list_in_MB", 60, [] { return fixture().memory / 1000; }); // shown as "ms"
    add("gallery/first_cards_after_a_start", 300, [] { return medianOf(3, firstCards); });
    add("gallery/number_typed", 50, [] { return medianOf(9, search); });
    add("gallery/guests_print_to_card", 200, [] { return medianOf(3, printToCard); });
    return true;
}();

} // namespace
