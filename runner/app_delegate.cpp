#include "app_delegate.h"

#include <QCoreApplication>

using namespace std::chrono_literals;

AppDelegate::AppDelegate(Channels &) {}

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
