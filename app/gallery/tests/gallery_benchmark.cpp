/*
 * Measures how fast the gallery scans, opens, scrolls, searches and shows a new print when it
 * holds very many of them. One Fixture with the filled folders is shared by all measures, while
 * each screen measure opens a view of its own with OpenGallery and turns the event loop by hand
 * until the pictures it waits for are there. The measures return seconds, and the list at the end
 * registers them with a name and a goal. The shared data isn't reset between them: printToCard()
 * leaves a new print behind each time.
 */
#include "gallery/tests/archive.h"
#include "gallery/tests/gallery_booth.h"
#include "gallery/tests/large_photo.h"
#include "gallery/tests/measures.h"
#include "ui/thumbnail_provider.h"

#include <QElapsedTimer>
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
        // Taken after the archive is made, so that the difference below holds what the scan added
        // and not what filling the folders took.
        const double before = used();
        QElapsedTimer timer;
        timer.start();
        async::wait(booth->gallery.refresh());
        firstScan = double(timer.nsecsElapsed()) / 1e9;
        memory = used() - before;
    }
    // Free memory is handed back first, then the bytes in use are counted, in millions.
    static double used() {
        ::malloc_trim(0);
        return double(::mallinfo2().uordblks) / 1e6;
    }
    // A second service over the same folders and stores stands for a start of the application: it
    // has no prints in memory yet, but can find the list file in the cache folder.
    std::unique_ptr<GalleryService> restarted() {
        return std::make_unique<GalleryService>(booth->booth.events, booth->booth.folders, booth->booth.composites,
                                                booth->sidecars, booth->history, folder.filePath("cache/list"));
    }
};

// Built at the first call, so whichever measure comes first waits for it. The time of that isn't
// in a result, because the measures start their own clocks.
Fixture &fixture() {
    static Fixture fixture;
    return fixture;
}

// The middle value after sorting: index 1 of 3, 2 of 5, 4 of 9. One slow run doesn't move it. It
// needs at least one run, and an odd number for a true middle.
double medianOf(int times, const std::function<double()> &measure) {
    QList<double> values;
    for (int i = 0; i < times; ++i)
        values << measure();
    std::sort(values.begin(), values.end());
    return values[times / 2];
}

// Gives the event loop up to some milliseconds. The waiting loops here need it, since pictures and
// scans arrive through events.
void work(int milliseconds = 2) { QCoreApplication::processEvents(QEventLoop::AllEvents, milliseconds); }

// The gallery's page on a screen.
struct OpenGallery {
    Fixture &f = fixture();
    QQuickView view;
    std::unique_ptr<GalleryPageModel> model;
    std::unique_ptr<QQuickItem> page;

    OpenGallery() {
        view.engine()->addImportPath("qrc:/qt/qml");
        view.engine()->addImageProvider(ThumbnailProvider::name,
                                        new ThumbnailProvider(f.folder.filePath("thumbnails")));
        view.resize(1280, 800);
        view.show();
    }
    // The page goes while its model, the engine and the image provider still exist, because its
    // items use all three.
    ~OpenGallery() {
        page.reset();
        view.engine()->removeImageProvider(ThumbnailProvider::name);
    }
    std::unique_ptr<QQuickItem> make(const QString &name, const QVariantMap &properties) {
        QQmlComponent component(view.engine(), QUrl("qrc:/qt/qml/Kiosk/Gallery/" + name + ".qml"));
        std::unique_ptr<QQuickItem> item(qobject_cast<QQuickItem *>(component.createWithInitialProperties(properties)));
        // A missing or broken QML file gives no item, and the component's own message tells why.
        if (!item) throw std::runtime_error(component.errorString().toStdString());
        item->setSize(view.size());
        item->setParentItem(view.contentItem());
        return item;
    }
    // Takes the booth's services but for the gallery, which is the caller's, so that a restarted
    // one can be shown in the same way.
    void open(GalleryService &gallery) {
        GalleryPageModel::Services services = f.booth->services();
        model = std::make_unique<GalleryPageModel>(
            GalleryPageModel::Services{gallery, services.printing, services.events, services.notices,
                                       services.navigator, services.import, services.edit, services.styles});
        page = make("GalleryPage", {{"model", QVariant::fromValue(model.get())}});
    }
    QQuickItem *grid() const { return page->findChild<QQuickItem *>("prints"); }

    // The pictures on the screen, and how many of them have come.
    struct Pictures {
        int shown = 0, ready = 0;
    };
    // Walks down the tree of items and adds up what lies below. A hidden item ends the walk there,
    // so its children don't count. An image counts if it has a source and touches the window,
    // which leaves out cards that the list keeps ready beyond the edge.
    Pictures pictures(const QQuickItem *from) const {
        Pictures found;
        if (!from->isVisible()) return found;
        if (from->inherits("QQuickImage") && !from->property("source").toUrl().isEmpty() &&
            QRectF({}, view.size()).intersects(from->mapRectToScene(from->boundingRect()))) {
            ++found.shown;
            // Status 1 is Image.Ready. One that still loads or has failed is shown but not ready.
            found.ready += from->property("status").toInt() == 1;
        }
        for (const QQuickItem *child : from->childItems()) {
            const Pictures below = pictures(child);
            found.shown += below.shown;
            found.ready += below.ready;
        }
        return found;
    }
};

// From the tap on "相册", as the first thing after a start, until the first cards have their pictures.
double firstCards() {
    OpenGallery screen;
    // Made before the clock starts, so the time covers the page and its pictures and not the
    // service's constructor.
    const std::unique_ptr<GalleryService> gallery = screen.f.restarted();
    const double time = secondsOf([&] {
        screen.open(*gallery);
        while (screen.pictures(screen.page.get()).ready < 8)
            work();
    });
    // The gallery was declared after the screen and would be destroyed before it. Page and model
    // use it, so they are taken down here, the page first.
    screen.page.reset();
    screen.model.reset();
    async::wait(gallery->refresh()); // its first scan still runs
    return time;
}

// To a part of the list that was never seen, until all cards on the screen have their pictures.
double jump() {
    OpenGallery screen;
    screen.open(screen.f.booth->gallery);
    QQuickItem *const grid = screen.grid();
    // The first cards have to be done, or their loading would be counted as part of the jump.
    while (screen.pictures(grid).ready < 8)
        work();
    // Goes on over all runs, so each lands somewhere new: the first at 1/17 of the list's height,
    // the fifth at 5/17.
    static int jumps = 0;
    return secondsOf([&] {
        grid->setProperty("contentY", grid->property("contentHeight").toDouble() * ++jumps / 17);
        OpenGallery::Pictures now;
        // Right after the jump there may be no cards at all, and 0 ready of 0 shown would look
        // finished. Hence at least 8 must be shown, and all of them ready.
        do {
            work();
            now = screen.pictures(grid);
        } while (now.shown < 8 || now.ready < now.shown);
    });
}

// The longest that the page is busy with anything but drawing, over 400 steps of a quick scroll.
double scroll() {
    OpenGallery screen;
    screen.open(screen.f.booth->gallery);
    QQuickItem *const grid = screen.grid();
    while (screen.pictures(grid).ready < 8)
        work();
    // Between the two signals the window synchronizes and renders. That time is summed up per step
    // and taken off, so a step of 20 ms with 15 ms of drawing counts as 5 ms.
    double drawing = 0, longest = 0;
    QElapsedTimer frame;
    QObject::connect(&screen.view, &QQuickWindow::beforeSynchronizing, [&] { frame.start(); });
    QObject::connect(&screen.view, &QQuickWindow::afterRendering,
                     [&] { drawing += double(frame.nsecsElapsed()) / 1e9; });
    // Each step moves the list by 120 pixels, 48,000 in all, and handles the events that are
    // waiting.
    for (int step = 0; step < 400; ++step) {
        drawing = 0;
        const double time = secondsOf([&] {
            grid->setProperty("contentY", grid->property("contentY").toDouble() + 120);
            QCoreApplication::processEvents(QEventLoop::AllEvents);
        });
        if (step > 20) longest = std::max(longest, time - drawing); // the first ones still make its cards
    }
    return longest;
}

// From the tap on a photo until it is sharp on the whole screen.
double tapToSharp(const QString &photo) {
    OpenGallery screen;
    auto item = std::make_shared<GalleryItem>();
    item->folder = QFileInfo(photo).path();
    item->name = item->title = QFileInfo(photo).fileName();
    PhotoViewerModel model({item}, PhotoViewerModel::Photos, 0, screen.f.booth->prints);
    QQmlComponent component(screen.view.engine());
    // The loader stays empty until the page gets its model, so the viewer is built within the
    // measured time, as it is after a tap.
    component.setData(
        "import QtQuick\nimport Kiosk.Gallery\n"
        "Item { id: page; property PhotoViewerModel viewed: null\n"
        "Loader { active: page.viewed; sourceComponent: PhotoViewer { model: page.viewed; visible: true } } }",
        {});
    const std::unique_ptr<QQuickItem> page(qobject_cast<QQuickItem *>(component.create()));
    page->setParentItem(screen.view.contentItem());
    // Lets the empty window settle, so that its first events don't fall into the measured time.
    for (int frame = 0; frame < 50; ++frame)
        work();
    // The photo counts as sharp once an item named after it with wholePhoto- is anywhere in the
    // tree. The function calls itself for the children, which is why it has a declared type.
    const std::function<bool(const QQuickItem *)> isSharp = [&](const QQuickItem *from) {
        const QList<QQuickItem *> below = from->childItems();
        return from->objectName() == "wholePhoto-" + item->name || std::any_of(below.begin(), below.end(), isSharp);
    };
    return secondsOf([&] {
        page->setProperty("viewed", QVariant::fromValue(&model));
        while (!isSharp(screen.view.contentItem()))
            work();
    });
}

// Steps of 997 spread the picks over the list: of 50,000 prints, number 1 takes index 997, number
// 2 index 1994. So neighbouring taps don't open the same print.
QString printOf(int number) {
    const GalleryItems &prints = fixture().booth->gallery.prints();
    return prints[size_t(number) * 997 % prints.size()]->path();
}

QString largePhoto() {
    const QString path = fixture().folder.filePath("large.jpg");
    if (!QFile::exists(path)) writeLargePhoto(path);
    return path;
}

double search() {
    Fixture &f = fixture();
    GalleryList list(f.booth->gallery, f.booth->booth.events, f.booth->templates);
    // The number goes up with each run, so no query is typed twice. Making the list isn't timed.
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
    // The clock starts when the store reports the file as saved, so writing it is left out and the
    // way from there to the list is measured.
    QObject::connect(&f.booth->booth.composites, &CompositeStore::compositeSaved, &list, [&] { timer.start(); });
    async::wait(f.booth->booth.composites.save(
        {.content = print, .eventId = event.id, .folder = group.folder, .batch = group.batch}));
    // Short turns of 1 ms, so that little is added to the time after the print has arrived.
    while (list.count() == before)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
    time = double(timer.nsecsElapsed()) / 1e9;
    return time;
}

double unchangedScan() {
    Fixture &f = fixture();
    return secondsOf([&] { async::wait(f.booth->gallery.refresh()); });
}

// Runs before main() and just registers. The fixture is first asked for inside the measures, so
// nothing is built here. Each measure times and repeats itself, hence manual time and one
// iteration. The goal is printed beside the result and compared with nothing.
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
    // A result is taken as seconds and shown in milliseconds, so 45 MB go in as 0.045 and come out
    // as 45.
    add("gallery/memory_of_the_list_in_MB", 60, [] { return fixture().memory / 1000; }); // shown as "ms"
    add("gallery/first_cards_after_a_start", 300, [] { return medianOf(3, firstCards); });
    add("gallery/jump_to_unseen", 250, [] { return medianOf(5, jump); });
    add("gallery/scroll_longest_beside_drawing", 16, [] { return medianOf(3, scroll); });
    add("gallery/tap_to_sharp_print", 100, [] {
        // Five runs open five different prints, so none is helped by a picture that an earlier run
        // has read.
        static int taps = 0;
        return medianOf(5, [] { return tapToSharp(printOf(++taps)); });
    });
    add("gallery/tap_to_sharp_24_megapixels", 200, [] {
        largePhoto();
        return medianOf(5, [] { return tapToSharp(largePhoto()); });
    });
    add("gallery/number_typed", 50, [] { return medianOf(9, search); });
    add("gallery/guests_print_to_card", 200, [] { return medianOf(3, printToCard); });
    return true;
}();

} // namespace
