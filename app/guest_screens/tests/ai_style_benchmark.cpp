/*
 * Plays whole guest sessions against a local AI server and reports the measured figures through
 * Google Benchmark. One run of the Figures constructor measures everything; the first benchmark
 * that asks for a figure starts it, and the others read fields of the same object. InstantAi
 * stamps each upload with the steady clock that is also read at the tap, so the two can be
 * subtracted. Pauses watches the event loop while photos are being styled. The order inside the
 * constructor matters: the server's address is set before the session is built, and background
 * work is finished before the next figure is taken.
 */
#include "guest_screens/compose/compose_preview_model.h"

#include "pictures/jpeg_codec.h"
#include "platform/http_server/http_server.h"
#include "session/tests/played_session.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <QQuickItem>
#include <benchmark/benchmark.h>

// A guest with photos of 24 megapixels, and an AI that answers at once.

namespace {

using Clock = std::chrono::steady_clock;

double msSince(Clock::time_point start, Clock::time_point end = Clock::now()) {
    return std::chrono::duration<double, std::milli>(end - start).count();
}

// Notes when each request has come whole.
class InstantAi {
public:
    // The server was set up with port 0, which leaves the choice of a free port to the system, so
    // the real number has to be asked for here. Members are built before this body runs, so
    // server_ can already be asked.
    InstantAi() {
        QImage picture(1024, 1280, QImage::Format_RGB32);
        picture.fill(Qt::darkCyan);
        jpeg_ = compressJpeg(picture, 90);
        qputenv("BOOTH_SERVER", "http://127.0.0.1:" + QByteArray::number(server_.port(0)));
    }
    // Gives a copy made under the lock, because an upload may add to the list meanwhile. Callers
    // take back() of it, so a request must have come before.
    std::vector<Clock::time_point> asked() {
        const std::lock_guard lock(mutex_);
        return asked_;
    }

private:
    // Throws the uploaded bytes away and notes the time when the answer is wanted. It refers to
    // the InstantAi, which must outlive it.
    struct Photo : WebUpload {
        explicit Photo(InstantAi &ai) : ai(ai) {}
        void take(const char *, qint64) override {}
        WebAnswer answer() override {
            const std::lock_guard lock(ai.mutex_);
            ai.asked_.push_back(Clock::now());
            return {.headers = {{"Content-Type", "image/jpeg"}}, .body = ai.jpeg_};
        }
        InstantAi &ai;
    };

    std::mutex mutex_;
    std::vector<Clock::time_point> asked_;
    QByteArray jpeg_;
    // Stays the last member: it is destroyed first, while the mutex, the list and the picture its
    // handlers use still exist. Uploads get a Photo, other requests a 404.
    HttpServer server_{{{.port = 0, .isLocal = true}},
                       [](const WebRequest &) { return WebAnswer{.status = 404}; },
                       [this](const WebRequest &) { return std::make_unique<Photo>(*this); }};
};

// The longest time in which nothing moves on the screen.
class Pauses {
public:
    // Ticks each millisecond on the event loop and counts what a gap has beyond that: ticks 9 ms
    // apart make a pause of 8. A stall counts once the next tick arrives.
    Pauses() {
        QObject::connect(&timer_, &QTimer::timeout, [this] {
            const auto now = Clock::now();
            longest = std::max(longest, msSince(last_, now) - 1);
            last_ = now;
        });
        // The ticks are the measure, so a coarse timer's own drift would look like pauses.
        timer_.setTimerType(Qt::PreciseTimer);
        timer_.start(1);
    }
    double longest = 0;

private:
    QTimer timer_;
    Clock::time_point last_ = Clock::now();
};

// Reads the anonymous memory of this process, without mapped files. A line such as "RssAnon:
// 204800 kB" has its number in the second place and gives 200. Without such a line the result is
// 0.
double usedMegabytes() {
    for (const QByteArray &line : readFile("/proc/self/status").split('\n'))
        if (line.startsWith("RssAnon:")) return line.simplified().split(' ')[1].toDouble() / 1024;
    return 0;
}

struct Figures {
    // Milliseconds, except ratio, which is a quotient, and memory, which is in megabytes.
    double request = 0, fourRequests = 0, pause = 0, ratio = 0, back = 0, picker = 0, memory = 0;

    Figures() {
        InstantAi ai;
        PlayedSession session;
        session.api.setMachine({.id = "benchmark", .base = session.api.base(), .secret = {}, .token = {}});
        NoticeService notices;
        // The red part (40, 80, 120, 160) tells the four photos apart. The green part ends at 3999
        // / 16 = 249, still within a byte.
        const auto large = [](int number) {
            QImage photo(6000, 4000, QImage::Format_RGB32);
            for (int y = 0; y < photo.height(); ++y)
                std::fill_n(reinterpret_cast<QRgb *>(photo.scanLine(y)), photo.width(),
                            qRgb(40 * number, y / 16, y % 200));
            return compressJpeg(photo, 95);
        };
        const QList<QByteArray> photos{large(1), large(2), large(3), large(4)};
        // Plays one guest up to a finished print without AI, so that what is timed afterwards
        // starts from a print that is there.
        const auto guest = [&](int shots) {
            session.ai.clear();
            session.begin(shots);
            for (int slot = 0; slot < shots; ++slot) {
                session.played.photo = photos[slot];
                if (slot == 0) session.flow.shoot();
                waitFor([&] { return session.flow.currentSlot() == slot && session.flow.isReviewOpen(); });
                // Laid ready before keepShot(), which starts the next shot by itself; shoot() is
                // called for the first slot alone. The remainder keeps the index in range after
                // the fourth photo.
                session.played.photo = photos[(slot + 1) % 4];
                session.flow.keepShot();
            }
            waitFor([&] { return session.flow.isComplete() && session.flow.stage() == SessionFlow::Stage::Ready; });
            const auto print = std::make_shared<GuestPrint>(session.flow, session.sessionFolder, session.composition,
                                                            session.variants, session.ai, notices, session.locale);
            print->compose();
            waitFor([&] { return !print->isComposing(); });
            async::finishAll(std::chrono::minutes(1)); // nothing else works
            return print;
        };
        const auto leave = [&](const std::shared_ptr<GuestPrint> &print) {
            print->leave();
            session.flow.end(SessionStatus::Completed);
            async::finishAll(std::chrono::minutes(1));
        };
        // Returns the time of the tap, not a duration, since callers measure from it to different
        // ends.
        const auto choose = [&](GuestPrint &print, const AiChoice &choice) {
            const auto start = Clock::now();
            print.choose(choice);
            waitFor([&] { return !print.isComposing(); });
            return start;
        };

        { // one photo
            const auto print = guest(1);
            const auto start = choose(*print, {.followTemplate = false, .style = "anime"});
            // The request was noted before choose() came back, so the answer and the composing
            // after it are not counted.
            request = msSince(start, ai.asked().back());
            leave(print);
        }
        const auto print = guest(4);
        auto start = Clock::now();
        print->compose(); // anew
        waitFor([&] { return !print->isComposing(); });
        const double plain = msSince(start);
        async::finishAll(std::chrono::minutes(1));
        // Frames are named "0" to "3", each with a style of its own, which makes four requests.
        AiChoice four;
        for (int frame = 0; frame < 4; ++frame)
            four.frames[QString::number(frame)] = aiStyles()[frame];
        {
            const Pauses pauses;
            start = choose(*print, four);
            pause = pauses.longest;
        }
        const auto last = ai.asked().back();
        fourRequests = msSince(start, last);
        // From the last request to the finished print, against a print without AI: 330 ms after
        // 300 ms plain would give 1.1, just the goal.
        ratio = msSince(last) / plain;
        const size_t asked = ai.asked().size();
        start = choose(*print, {.followTemplate = false});
        back = msSince(start);
        if (ai.asked().size() != asked) back = 1e6; // it has cost money
        leave(print);

        picker = openPicker(session, notices, guest(1));
        session.flow.end(SessionStatus::Completed);

        double first = 0;
        const int guests = qEnvironmentVariable("AI_GUESTS", "30").toInt();
        for (int number = 0; number < guests; ++number) {
            const auto styled = guest(1);
            choose(*styled, {.followTemplate = false, .style = aiStyles()[number % 30]});
            leave(styled);
            // The first guest sets the base, so what is loaded once and kept is not taken for
            // growth.
            if (number == 0) first = usedMegabytes();
        }
        memory = usedMegabytes() - first;
    }

private:
    static double openPicker(PlayedSession &session, NoticeService &notices, const std::shared_ptr<GuestPrint> &print) {
        PrintHistoryStore history(session.folder.filePath("history"));
        PrinterList printers({});
        PrinterService printing(history, printers, {}, {});
        PrinterProfileService profiles(session.preferences);
        AppModeHolder mode;
        Navigator navigator(mode);
        ComposePreviewModel model(session.flow, print, {printing, profiles, notices, session.locale}, session.config,
                                  navigator);
        waitFor([&] { return !model.isComposing(); });
        QQuickView view;
        page::open(view, "GuestScreens/compose/ComposePreviewPage", model, {1280, 800});
        page::placeOf(view, "aiEffectButton");
        // Tiles below the visible part of the grid are passed over. At least one must be ready, or
        // an empty grid would end the wait at once.
        const auto isShown = [&view] { // all pictures that can be seen
            const auto *const grid = find(*view.contentItem(), "styles");
            if (!grid || !grid->isVisible()) return false;
            int ready = 0;
            for (const QQuickItem *tile : grid->property("contentItem").value<QQuickItem *>()->childItems())
                if (tile->objectName().startsWith("style-") && tile->y() < grid->height()) {
                    if (!isReady(*tile)) return false;
                    ++ready;
                }
            return ready > 0;
        };
        const auto start = Clock::now();
        QMetaObject::invokeMethod(find(*view.contentItem(), "aiEffectButton"), "clicked");
        waitFor(isShown);
        printing.stop();
        return msSince(start);
    }
    static QQuickItem *find(QQuickItem &from, const QString &name) {
        if (from.objectName() == name) return &from;
        for (QQuickItem *child : from.childItems())
            if (QQuickItem *const found = find(*child, name)) return found;
        return nullptr;
    }
    // Looks through the whole tree below a tile. An image has status 0 without a source, 1 when
    // ready, 2 while loading and 3 after an error.
    static bool isReady(const QQuickItem &item) {
        const QVariant status = item.property("status");
        if (item.inherits("QQuickImage") && status.toInt() > 1) return false; // loading, or broken
        const QList<QQuickItem *> below = item.childItems();
        return std::all_of(below.begin(), below.end(), [](const QQuickItem *child) { return isReady(*child); });
    }
};

// Measures at the first call; later calls get the same object.
const Figures &figures() {
    static const Figures figures;
    return figures;
}

// The library wants seconds and shows milliseconds, so a figure of 150 goes in as 0.15 and comes
// out as 150. Ratio and megabytes take the same way, and the label tells their unit. One iteration
// is enough, as another would read the same number.
void add(const char *name, double Figures::*figure, double goal, const char *unit) {
    const auto show = [=](benchmark::State &state) {
        for (auto _ : state)
            state.SetIterationTime(figures().*figure / 1000);
        state.SetLabel(unit);
        state.counters["goal"] = goal;
    };
    benchmark::RegisterBenchmark(name, show)->UseManualTime()->Iterations(1)->Unit(benchmark::kMillisecond);
}

// Runs while the program's globals are initialized, so the benchmarks are registered before main()
// starts them.
const bool areAdded = [] {
    add("ai/tap_to_request", &Figures::request, 200, "ms");
    add("ai/tap_to_four_requests", &Figures::fourRequests, 400, "ms");
    add("ai/answer_to_print", &Figures::ratio, 1.1, "plain_prints");
    add("ai/back_to_plain", &Figures::back, 100, "ms");
    add("ai/picker", &Figures::picker, 100, "ms");
    add("ai/longest_pause", &Figures::pause, 8, "ms");
    add("ai/memory_of_30_guests", &Figures::memory, 80, "MB");
    return true;
}();

} // namespace
