// eos_try SECONDS [PHOTOS]: measures live view and photos of a scripted EOS camera, which has the JPEGs of the folder
// PHOTOS in front of it. Prints one line for each figure, as benchmarks do.

#include "base/wait.h"
#include "platform/channel/channels.h"
#include "runner/eos/eos_cameras.h"

#include <QGuiApplication>
#include <QTemporaryDir>
#include <algorithm>
#include <cstdio>
#include <ctime>
#include <sys/resource.h>

namespace {

using Clock = std::chrono::steady_clock;

double ms(Clock::duration time) { return std::chrono::duration<double, std::milli>(time).count(); }

double median(std::vector<double> values) {
    std::ranges::nth_element(values, values.begin() + std::ptrdiff_t(values.size() / 2));
    return values[values.size() / 2];
}

double cpuSeconds(clockid_t clock) {
    timespec time{};
    clock_gettime(clock, &time);
    return double(time.tv_sec) + double(time.tv_nsec) / 1e9;
}

void print(const char *name, double value, const char *unit, double goal, bool met) {
    std::fprintf(stderr, "eos %s %.2f %s %g %s\n", name, value, unit, goal, met ? "met" : "missed");
}

int interruptions() {
    rusage usage{};
    getrusage(RUSAGE_THREAD, &usage);
    return int(usage.ru_nivcsw);
}

// Knows for how long events held up the GUI thread. When another program took the processor meanwhile, only our own
// share counts.
class MeasuredApplication : public QGuiApplication {
public:
    using QGuiApplication::QGuiApplication;

    bool notify(QObject *receiver, QEvent *event) override {
        const auto start = Clock::now();
        const double cpu = cpuSeconds(CLOCK_THREAD_CPUTIME_ID);
        const int before = interruptions();
        const bool result = QGuiApplication::notify(receiver, event);
        const double own = (cpuSeconds(CLOCK_THREAD_CPUTIME_ID) - cpu) * 1000;
        longestTurn_ = std::max(longestTurn_, interruptions() == before ? ms(Clock::now() - start) : own);
        return result;
    }
    double longestTurn() const { return longestTurn_; } // ms

private:
    double longestTurn_ = 0;
};

class Try {
public:
    Try(const QString &photos, double cameraPace)
        : camera_(bus_.add({.photoFolder = photos, .pace = cameraPace})),
          driver_({.makeBrowser = [this] { return bus_.makeBrowser(); }, .dataFolder = folder_.path()}) {
        driver_.onFrame = [this](const QByteArray &) { ++frames_; };
        while (frames_ == 0)
            QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    ~Try() {
        async::wait(driver_.resetCameraBeforeExit());
        async::finishAll(std::chrono::seconds(10));
    }

    void measureLiveView(int seconds) {
        run(3); // the scripted camera draws its pictures once
        const int before = frames_;
        const double cpu = ownCpuSeconds();
        const auto start = Clock::now();
        run(seconds);
        const double elapsed = ms(Clock::now() - start) / 1000;
        const double rate = (frames_ - before) / elapsed;
        const double load = (ownCpuSeconds() - cpu) / elapsed * 100;
        driver_.stopLiveView(); // what is on its way when it stops is not shown any more
        const int given = camera_.inspect([](const FakeEosBody &body) { return body.framesGiven(); });
        const int lost = std::max(0, given - frames_ - 1);
        print("live_view_rate", rate, "frames/s", 20, rate >= 20);
        print("live_view_lost_frames", lost, "frames", 0, lost == 0);
        print("live_view_load", load, "%", 3, load <= 3);
    }

    // Of a camera without delays, so that all of the time is ours.
    void measurePhotos() {
        std::vector<double> times;
        for (int shot = 0; shot < 5; ++shot) {
            async::wait(driver_.preFocus());
            run(1);
            const auto start = Clock::now();
            async::wait(driver_.capturePhoto());
            times.push_back(ms(Clock::now() - start));
        }
        print("shutter_to_file", median(times), "ms", 100, median(times) <= 100);
    }

private:
    static void run(int seconds) {
        QEventLoop loop;
        QTimer::singleShot(std::chrono::seconds(seconds), &loop, &QEventLoop::quit);
        loop.exec();
    }
    // Without the scripted camera's thread.
    double ownCpuSeconds() {
        const double camera = camera_.inspect([](const FakeEosBody &) { return cpuSeconds(CLOCK_THREAD_CPUTIME_ID); });
        return cpuSeconds(CLOCK_PROCESS_CPUTIME_ID) - camera;
    }

    QTemporaryDir folder_;
    FakeEosBus bus_;
    FakeEosCamera &camera_;
    ICPtpLiveView driver_;
    int frames_ = 0;
};

} // namespace

int main(int argc, char **argv) {
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    const MeasuredApplication app(argc, argv);
    const int seconds = app.arguments().value(1).toInt();
    const QString photos = app.arguments().value(2);
    if (seconds < 1) {
        std::fputs("usage: eos_try SECONDS [PHOTOS]\n", stderr);
        return 2;
    }
    Try(photos, 1).measureLiveView(seconds);
    Try(photos, 0).measurePhotos();
    // From the first sight of the camera to its end.
    print("longest_gui_turn", app.longestTurn(), "ms", 4, app.longestTurn() <= 4);
}
