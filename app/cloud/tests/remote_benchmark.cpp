/*
 * Measures the remote control of a booth: from a tap on the phone to the booth, from a new step to
 * the phone, the loading of the page, and how long sending templates holds up the booth's own
 * thread. The benchmarks share one Evening, built at first use, so each of them finds the page as
 * the ones before have left it. Times are taken by hand and exclude the waits that only bring
 * phone and booth back into step.
 */
#include "cloud/core/tests/steered_booth.h"
#include "cloud/tests/phone_figures.h"
#include "platform/app_paths/app_paths.h"
#include "testing/wait.h"

#include <QBuffer>
#include <QImage>
#include <benchmark/benchmark.h>

namespace {

// At the pace of a real one.
struct Evening : SteeredBooth {
    Evening() : SteeredBooth({}), link(token()) {}

    static Evening &running() {
        static auto *const evening = new Evening; // the process ends with it
        return *evening;
    }
    // Sleeping would stop the booth along with the test, so the time is filled with its events, up
    // to 5 ms at a go.
    void rest(int milliseconds) {
        QElapsedTimer time;
        time.start();
        while (!time.hasExpired(milliseconds))
            QCoreApplication::processEvents(QEventLoop::AllEvents, 5);
    }

    // From the tap on a phone to what the page does then.
    double press() {
        // The page has acted once this list is longer than now, whatever it held before.
        const qsizetype before = page_.done.size();
        const QJsonObject command{
            {"token", link}, {"id", newPressId()}, {"action", "next"}, {"scope", QString::number(page_.step)}};
        QElapsedTimer time;
        time.start();
        const async::Shared<QJsonObject> answer(ask("command", command));
        waitFor([&] { return page_.done.size() > before; });
        // The clock stops here. The two waits below let the answer arrive and the state catch up
        // with the page, so that the next press doesn't start on an old scope.
        const double seconds = double(time.nsecsElapsed()) / 1e9;
        waitFor([&] { return answer.future().isFinished(); });
        waitFor([&] { return look(link)["state"].toObject()["scope"] == QString::number(page_.step); });
        return seconds;
    }
    // From a new step on the screen to the phone.
    double show() {
        ++page_.step;
        // Looked up before the clock starts, so that only the request for the state is timed.
        const QString known = look(link)["known"].toString();
        QElapsedTimer time;
        time.start();
        async::wait(ask("state", {{"token", link}, {"known", known}, {"templates", ""}}));
        return double(time.nsecsElapsed()) / 1e9;
    }

    const QString link;
};

void measure(benchmark::State &state, double (Evening::*figure)(), double goal) {
    Evening &evening = Evening::running();
    for (auto _ : state) {
        evening.rest(137 * int(state.iterations() % 7)); // at any moment of the booth's pace
        // The member pointer picks press() or show(). Both return seconds, as the library expects,
        // while the goal is in milliseconds.
        state.SetIterationTime((evening.*figure)());
    }
    state.counters["goal"] = goal;
}
BENCHMARK_CAPTURE(measure, press, &Evening::press, 150)
    ->Name("remote/tap_to_booth")
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(15);
BENCHMARK_CAPTURE(measure, show, &Evening::show, 1100)
    ->Name("remote/step_to_phone")
    ->Unit(benchmark::kMillisecond)
    ->UseManualTime()
    ->Iterations(15);

QByteArray liveFrame() {
    const QImage camera(AppPaths::shipped("assets/ai_styles/none.jpg"));
    QByteArray jpeg;
    QBuffer buffer(&jpeg);
    // A shipped picture plays the camera's part, reduced to a height of 480 and kept in memory as
    // a JPEG.
    camera.scaledToHeight(480, Qt::SmoothTransformation).save(&buffer, "JPEG", 82);
    return jpeg;
}

void openPage(benchmark::State &state, const char *phone, int figure, double goal, const char *unit) {
    Evening &evening = Evening::running();
    // Phase, actions and picture are set before the script runs, because its figures are taken
    // only once, on the first call.
    evening.page_.phase = "ready";
    evening.page_.actions = {"capture", "return"};
    evening.page_.picture = liveFrame();
    // What follows the # stays in the browser and isn't part of the request, so the page itself
    // has to read the token there.
    static const auto figures = phoneFigures("remote_speed.js", evening.server_.address() + "/remote#" + evening.link);
    tellFigure(state, figures.value(phone), figure, goal, unit);
}
// What a state costs the booth's pages while a hundred templates with their pictures go out: the longest pause, without
// what other programs take of the processor.
void holdPages(benchmark::State &state) {
    Evening &evening = Evening::running();
    QJsonArray templates;
    constexpr int pictureSize = 20'000;
    // A hundred previews of 20,000 letters make about 2 MB to send out.
    for (int each = 0; each < 100; ++each)
        templates << QJsonObject{{"id", each}, {"name", "模板"}, {"preview", QString(pictureSize, 'A')}};
    const auto now = [] {
        timespec time{};
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
    };
    for (auto _ : state) {
        // Offers an empty list and rests for a second, so that a round doesn't begin with the
        // templates of the one before.
        evening.remote_->offerTemplates({}, false);
        evening.rest(1000);
        evening.remote_->offerTemplates(templates, true);
        double longest = 0;
        QElapsedTimer time;
        time.start();
        while (!time.hasExpired(2000)) {
            const double begin = now();
            QCoreApplication::processEvents(QEventLoop::AllEvents);
            // One pass of the event loop is one pause for the pages: passes of 0.4, 1.7 and 0.9 ms
            // are reported as 1.7.
            longest = std::max(longest, now() - begin);
        }
        state.SetIterationTime(longest);
    }
    state.counters["goal"] = 2;
}
BENCHMARK(holdPages)->Name("remote/pages_held")->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(5);

PHONE_FIGURE("remote/page_readable_on_old_phone", openPage, "old", 0, 1000, "ms");
PHONE_FIGURE("remote/page_readable_on_new_phone", openPage, "new", 0, 1000, "ms");
PHONE_FIGURE("remote/page_usable_on_old_phone", openPage, "old", 1, 2000, "ms");
PHONE_FIGURE("remote/page_usable_on_new_phone", openPage, "new", 1, 2000, "ms");
PHONE_FIGURE("remote/page_without_pictures", openPage, "new", 2, 20'000, "bytes");

} // namespace
