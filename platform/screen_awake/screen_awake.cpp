/*
 * Asks the desktop's screen saver service over the session bus not to switch the screen off, and
 * logs a warning if it refuses.
 */
#include "platform/screen_awake/screen_awake.h"

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>

void keepScreenAwake() {
    QDBusMessage call = QDBusMessage::createMethodCall("org.freedesktop.ScreenSaver", "/org/freedesktop/ScreenSaver",
                                                       "org.freedesktop.ScreenSaver", "Inhibit");
    call << QString("Snap Kiosk") << QString("guests may come at any time");
    // Owned by `qApp`, so the application object must exist first; the answer arrives through its
    // event loop.
    const auto *answer = new QDBusPendingCallWatcher(QDBusConnection::sessionBus().asyncCall(call), qApp);
    QObject::connect(answer, &QDBusPendingCallWatcher::finished, [](QDBusPendingCallWatcher *call) {
        if (call->isError())
            qWarning().noquote() << "[runner] the desktop may switch the screen off:" << call->error().message();
    });
}
