#include "app/start_app.h"
#include "app_delegate.h"
#include "platform/app_paths/app_paths.h"
#include "platform/screen_awake/screen_awake.h"
#include "platform/single_instance/single_instance.h"

#include <QFile>
#include <QGuiApplication>
#include <QQuickWindow>
#include <QSocketNotifier>
#include <csignal>
#include <malloc.h>
#include <sys/eventfd.h>

using namespace std::chrono_literals;

namespace {

const int endSignal = ::eventfd(0, EFD_CLOEXEC);

// Photos come and go in blocks of many megabytes. Between small things on many heaps they would let the booth grow with
// each guest: so they get pages of their own, which go back to the system, and few heaps serve all threads.
void keepMemorySmall() {
    constexpr int large = 4 << 20;
    ::mallopt(M_MMAP_THRESHOLD, large);
    ::mallopt(M_TRIM_THRESHOLD, 2 * large);
    ::mallopt(M_ARENA_MAX, 4);
}

// When the machine shuts down or the session ends, the booth ends as cleanly as when its window is closed. A signal
// handler may do almost nothing, so the event loop does it.
void onEndSignals(const std::function<void()> &end) {
    auto *notifier = new QSocketNotifier(endSignal, QSocketNotifier::Read, qApp);
    QObject::connect(notifier, &QSocketNotifier::activated, qApp, [notifier, end] {
        notifier->setEnabled(false);
        end();
    });
    for (int signal : {SIGTERM, SIGINT, SIGHUP})
        if (std::signal(signal, SIG_IGN) != SIG_IGN) // it is ignored already when nohup started the booth
            std::signal(signal, [](int) { ::eventfd_write(endSignal, 1); });
}

// "--simulate" plays an EOS, "--simulate nikon,sony" these in its place. Nothing: the machine's own devices are used.
std::optional<QStringList> simulatedCameras(const QStringList &arguments) {
    const qsizetype place = arguments.indexOf("--simulate");
    if (place < 0) return {};
    const QString names = arguments.value(place + 1);
    return names.isEmpty() || names.startsWith('-') ? QStringList{"eos"} : names.split(',');
}

} // namespace

int main(int argc, char **argv) {
    keepMemorySmall();
    // A press that follows a tap at once stays a press, or the drag that it begins would be lost. Buttons know double
    // taps all the same.
    qputenv("QT_DBL_TAP_DIST", "-1");
    QGuiApplication gui(argc, argv);
    QGuiApplication::setQuitOnLastWindowClosed(false); // the devices come first
    const AppPaths paths = AppPaths::ofThisUser();
    qputenv("TMPDIR", QFile::encodeName(paths.usableTemporaryFolder()));
    SingleInstance instance(paths.dataFolder());
    if (!instance.isFirst()) {
        if (!instance.isAnswered()) {
            qCritical("[runner] the booth runs already, but it doesn't answer: end it with killall -9 snapkiosk_app "
                      "and start anew");
            return EXIT_FAILURE;
        }
        qInfo("[runner] the booth runs already: its window comes to the front");
        return EXIT_SUCCESS;
    }

    Channels channels;
    AppDelegate delegate(channels, paths.dataFolder(), simulatedCameras(QGuiApplication::arguments()));
    QQuickWindow window;
    QObject::connect(&gui, &QGuiApplication::lastWindowClosed, &instance, &SingleInstance::leave);
    QObject::connect(&gui, &QGuiApplication::lastWindowClosed, &delegate, &AppDelegate::terminate);
    const StartedApp app = startApp(paths, channels, delegate.webcams(), delegate.usbCameras(), window);
    delegate.tellWhatIsSimulated(); // now that the application keeps a log
    keepScreenAwake();
    onEndSignals(app.requestExit);
    QObject::connect(&instance, &SingleInstance::knocked, &window, app.raise);
    const int result = QGuiApplication::exec();
    instance.leave(); // the window never came

    // Work that still runs will wake up in objects of `app`: they die after it, or not at all.
    if (async::finishAll(15s)) return result;
    qCritical("[runner] some work doesn't end: leaving without cleaning up");
    std::_Exit(EXIT_FAILURE);
}
