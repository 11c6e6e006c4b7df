// look_speed PHOTO: how long an operator waits on the beauty page, and what a look costs a guest's photo. One line
// each: area, name, value, unit, goal, and whether it was met.

#include "base/files.h"
#include "base/wait.h"
#include "beauty/page_preview.h"
#include "looks/cube_file.h"
#include "platform/app_paths/app_paths.h"

#include <QGuiApplication>
#include <QTemporaryDir>
#include <cstdio>
#include <malloc.h>

namespace {

using Work = std::function<void()>;

// In milliseconds, the median of five; `between` isn't counted.
double medianOf(
    const Work &work, const Work &between = [] {}) {
    std::array<double, 5> times;
    for (double &time : times) {
        between();
        QElapsedTimer timer;
        timer.start();
        work();
        time = double(timer.nsecsElapsed()) / 1e6;
    }
    std::sort(times.begin(), times.end());
    return times[2];
}

void tell(const char *name, double value, const char *unit, double goal) {
    std::printf("looks %s %.4g %s %g %s\n", name, value, unit, goal, value <= goal ? "met" : "missed");
    std::fflush(stdout);
}

// Each pass sleeps until an event arrives, and the condition is checked again only after that.
// Whatever makes it true must therefore bring an event to this thread, or the wait doesn't end.
void waitUntil(const std::function<bool()> &condition) {
    while (!condition())
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
}

double heapInUse() { // in MB
    // The first field counts blocks in use within malloc's arenas, the second those mapped on
    // their own, which is where large buffers such as pictures usually go. Either one alone would
    // miss much.
    const struct mallinfo2 heap = mallinfo2();
    return double(heap.uordblks + heap.hblkhd) / 1e6;
}

// Notes how long one event held the GUI thread at most, in nanoseconds.
class Application : public QGuiApplication {
public:
    using QGuiApplication::QGuiApplication;
    // Every event the application delivers on the GUI thread passes through here. If a handler
    // delivers further events itself, their time counts towards the outer one too, as the page is
    // held for all of it.
    bool notify(QObject *receiver, QEvent *event) override {
        QElapsedTimer turn;
        turn.start();
        const bool handled = QGuiApplication::notify(receiver, event);
        longestTurn = std::max(longestTurn, turn.nsecsElapsed());
        return handled;
    }
    qint64 longestTurn = 0;
};

// A finger moves a slider with every frame, for three seconds.
void drag(BeautySettings &settings, const PagePreview &page) {
    // The cast holds because main creates an Application and no other kind.
    auto &application = static_cast<Application &>(*qApp);
    application.longestTurn = 0;
    QObject watcher;
    QElapsedTimer time;
    int pictures = 0;
    qint64 shown = page.result().cacheKey();
    QObject::connect(&page, &PagePreview::changed, &watcher,
                     [&] { pictures += std::exchange(shown, page.result().cacheKey()) != shown; });
    QTimer frames;
    QObject::connect(&frames, &QTimer::timeout, &watcher, [&] {
        // The strength follows the clock, so every tick asks for a different look. At the end it
        // is about 3000 / 3100 = 0.97 and never stops at a limit, where the look would no longer
        // change.
        settings.adjust([&](BeautyChoices &choices) { choices.config.skinWhitening = time.elapsed() / 3100.0; });
    });
    // About 60 moves a second. The first tick can't come before the event loop runs in waitUntil,
    // so the clock started on the next line is running by then.
    frames.start(16);
    time.start();
    waitUntil([&] { return time.elapsed() > 3000; });
    // Twenty pictures in three seconds make 150 ms. With none at all, the max keeps the division
    // valid and gives 3000 ms, a clear miss.
    tell("dragging_between_pictures", 3000.0 / std::max(pictures, 1), "ms", 200);
    tell("dragging_holds_the_page", double(application.longestTurn) / 1e6, "ms", 16);
}

// A table of 65 * 65 * 65 = 274625 points, with the first channel running fastest. That channel is
// divided by 70, not 64, and so ends at 64 / 70 = 0.91: the table changes colours and isn't the
// identity.
QByteArray largestCube() {
    ColorTable table{.size = 65, .title = "large"};
    table.values.clear();
    for (int point = 0; point < 65 * 65 * 65; ++point)
        table.values << float(point % 65) / 70 << float(point / 65 % 65) / 64 << float(point / 65 / 65) / 64;
    return toCube(table);
}

// The films must be loaded before the first of them is chosen, and the service is warmed up before
// any figure, so that no run pays for the start.
void measure(const QByteArray &photo) {
    const QTemporaryDir folder;
    FilterService filters(AppPaths::shipped("assets/filters/didur"), folder.filePath("filters"));
    async::wait(filters.films().load());
    BeautyChoices choices;
    choices.use(systemPresets()[0]);
    choices.filterId = filters.films().films()[0].id;
    BeautySettings settings(choices, filters);
    BeautyService beauty;
    async::wait(beauty.warmUp());

    {
        PagePreview page(beauty, settings);
        const auto isShown = [&] { return page.isShowing(settings.look()); };
        // Setting the photo is the uncounted step. The clock runs from its return until the page
        // shows the current look.
        tell("page_to_first_picture", medianOf([&] { waitUntil(isShown); }, [&] { page.setPhoto(photo); }), "ms", 1000);
        double strength = 0.5;
        const auto pause = [] {
            async::wait([]() -> QCoro::Task<> { co_await QCoro::sleepFor(std::chrono::milliseconds(150)); }());
        };
        const auto slide = [&] {
            // Each run moves the strength on by 0.01, from 0.51 to 0.55. With an unchanged value
            // the page would already show the look, and the wait would end at once.
            settings.adjust([&](BeautyChoices &choices) { choices.config.skinWhitening = strength += 0.01; });
            waitUntil(isShown);
        };
        tell("slider_to_picture", medianOf(slide, pause), "ms", 200);
        drag(settings, page);
    }

    PhotoLook look = settings.look();
    const double withFilm = medianOf([&] { async::wait(beauty.processImage(look, photo)); });
    // Keeps the retouching and drops the film, so the ratio shows what the film adds: 230 ms
    // against 200 ms is 1.15, just within the goal.
    PhotoLook plain{.retouch = look.retouch};
    tell("retouch_with_film", withFilm / medianOf([&] { async::wait(beauty.processImage(plain, photo)); }), "times",
         1.15);
    FallbackProcessor fallback;
    tell("without_engine", medianOf([&] { async::wait(fallback.process(look, photo)); }), "ms", 1000);

    replaceFile(folder.filePath("large.cube"), largestCube());
    const auto import = [&] { async::wait(filters.custom().import(folder.filePath("large.cube"), "large")); };
    tell("import_largest_table", medianOf(import), "ms", 300);
    // The five timed imports and these 45 make 50. The start figure below reads them from the same
    // folder.
    for (int i = 5; i < 50; ++i)
        import();
    CustomFilters atStart(folder.filePath("filters"));
    tell("start_with_50_filters", medianOf([&] { async::wait(atStart.load()); }), "ms", 30);

    // A second service is filled while the first still lives, so the difference is what its films,
    // its custom filters and their prepared looks hold. It is read before `all` goes out of scope.
    const double before = heapInUse();
    FilterService all(AppPaths::shipped("assets/filters/didur"), folder.filePath("filters"));
    async::wait(all.loadFilms());
    async::wait(all.custom().load());
    for (int i = 0; i < 10; ++i) { // more than are kept
        all.look(all.films().films()[i].id, 1);
        async::wait(all.custom().prepare(all.custom().filters()[i].id));
    }
    tell("memory_of_all_looks", heapInUse() - before, "MB", 60);
}

} // namespace

int main(int argc, char **argv) {
    // Has to be set before the application is made, because its constructor picks the platform.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    // Qt takes its own options out of argc and argv here, so the check that follows counts only
    // what is left.
    const Application app(argc, argv);
    if (argc != 2) return std::fputs("usage: look_speed PHOTO\n", stderr), 2;
    measure(readFile(argv[1]));
    // Work still running after a minute makes the exit code 1, even when all figures were printed.
    return async::finishAll(std::chrono::minutes(1)) ? 0 : 1;
}
