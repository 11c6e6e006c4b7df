#include "app_delegate.h"

#include <QCoreApplication>

using namespace std::chrono_literals;

AppDelegate::AppDelegate(Channels &, bool simulate) : simulate_(simulate) {}

void AppDelegate::tellWhatIsSimulated() const {
    if (!simulate_) return;
    const QString names = simulated_.isEmpty() ? "none, no device has a simulation yet" : simulated_.join(", ");
    qWarning().noquote() << "[runner] SIMULATED DEVICES:" << names;
}

void AppDelegate::terminate() {
    if (std::exchange(terminating_, true)) return;
    QTimer::singleShot(3s, qApp, &QCoreApplication::quit);
    async::detach(this, releaseDevices(),
                  [](const QString &problem) { qWarning().noquote() << "[runner]" << problem; });
}

QCoro::Task<> AppDelegate::releaseDevices() {
    QCoreApplication::quit();
    co_return;
}
