/*
 * Measures how fast an update is fetched and how soon a newly published one is noticed. A large
 * package is published and then fetched three times in turns, by curl with an openssl digest and
 * by the installer, while timers watch memory and the event loop. Then a small package is
 * published, and the time until the checker names another release is taken. Each result is one
 * line with its goal.
 */
#include "base/wait.h"
#include "cloud/core/update_checker.h"
#include "cloud/core/update_installer.h"
#include "core/process_status.h"

#include <QElapsedTimer>
#include <QGuiApplication>
#include <QProcess>
#include <QTemporaryDir>
#include <cstdio>

using namespace std::chrono_literals;

namespace {

// Waits without a time limit and ends the whole program on failure, since no figure after a failed
// step would mean anything.
void run(const QString &program, const QStringList &arguments) {
    QProcess process;
    process.start(program, arguments);
    if (!process.waitForFinished(-1) || process.exitCode() != 0)
        qFatal("%s: %s", qPrintable(program), process.readAllStandardError().constData());
}

// Smaller is better for every value told here, and one equal to its goal still meets it.
void tell(const char *name, double value, const char *unit, double goal) {
    std::printf("cloud %s %.2f %s %g %s\n", name, value, unit, goal, value <= goal ? "met" : "missed");
}

// The longest time for which the event loop had no turn.
class Pulse {
public:
    Pulse() {
        // restart() gives the time since the last turn and begins the next one. If something holds
        // the loop for 12 ms, the timer fires late and a gap of about 12 is kept.
        QObject::connect(&timer_, &QTimer::timeout, [this] { longest_ = std::max(longest_, since_.restart()); });
        timer_.setTimerType(Qt::PreciseTimer);
        timer_.start(1ms);
        since_.start();
    }
    qint64 longest() const { return longest_; }

private:
    QTimer timer_;
    QElapsedTimer since_;
    qint64 longest_ = 0;
};

} // namespace

// Publishes two packages, a large and a small one, at the server that BOOTH_SERVER and MAKER_SERVER name.
int main(int argc, char **argv) {
    const QGuiApplication application(argc, argv);
    const QStringList packages = QGuiApplication::arguments().mid(1);
    const QString authority = qEnvironmentVariable("BOOTH_SERVER_CA");
    const QTemporaryDir folder(QDir::currentPath() + "/build-release/update");
    PreferencesStore preferences(folder.filePath("preferences.sqlite"));
    AppConfig config(preferences);
    async::wait(config.load());
    HttpClient http(authority);
    VendorApi api(http, config);
    UpdateChecker checker(api, preferences, {"1.0.0", "1", ""});
    InstallGuard guard;
    UpdateInstaller installer(api, guard, PackageInstaller({}), folder.filePath("updates"), [] {});
    run("scripts/maker-server", {"publish", packages.value(0)});
    async::wait(checker.check());
    const Release release = *checker.newer();

    // The start values are larger than any real time, so the first turn replaces them. Taking
    // turns lets a slow spell of the machine hit both ways.
    double times[2] = {1e9, 1e9}; // the best of three, in turns
    qint64 memory = 0, wait = 0;
    for (int turn = 0; turn < 3; ++turn) {
        QElapsedTimer time;
        time.start();
        const QString file = folder.filePath("curl");
        run("curl", {"-sS", "--cacert", authority, "-o", file, api.resolved(release.path).toString()});
        run("openssl", {"dgst", "-sha256", file});
        times[0] = std::min(times[0], double(time.elapsed()));
        QFile::remove(file);

        // Each turn must fetch the whole package, with nothing left from the one before.
        QDir(folder.filePath("updates")).removeRecursively();
        const qint64 before = readProcessMemory()->resident;
        const Pulse pulse;
        QTimer watch;
        // Growth over the resident memory before the download, sampled every 50 ms; a shorter peak
        // may go by unseen.
        QObject::connect(&watch, &QTimer::timeout,
                         [&] { memory = std::max(memory, qint64(readProcessMemory()->resident) - before); });
        watch.start(50ms);
        time.start();
        async::wait(installer.download(release));
        times[1] = std::min(times[1], double(time.elapsed()));
        wait = std::max(wait, pulse.longest());
        if (installer.state() != UpdateInstaller::Ready) qFatal("the package does not arrive");
    }
    // A ratio, so it depends less on the machine: 600 ms against 500 ms gives 1.2 and is just met.
    tell("update_fetched_and_proven", times[1] / times[0], "of_curl_and_openssl", 1.2);
    tell("memory_while_fetching", double(memory) / (1 << 20), "MB", 20);
    tell("longest_wait_of_pages", double(wait), "ms", 8);

    checker.start();
    checker.checkIfDue();
    async::wait(checker.check());
    QElapsedTimer listening;
    // Runs the event loop for a second, so that what the checker has started can get going before
    // the clock starts.
    for (listening.start(); !listening.hasExpired(1000);)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
    QElapsedTimer time;
    time.start();
    QProcess::startDetached("scripts/maker-server", {"publish", packages.value(1)});
    // Ends when the checker names a release other than the first. The time includes starting the
    // script and publishing.
    while (checker.newer() == release)
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    tell("publish_to_notice", double(time.elapsed()), "ms", 500);
    http.close();
    async::finishAll(10s);
}
