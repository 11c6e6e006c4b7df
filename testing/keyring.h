#pragma once

#include <QCoreApplication>
#include <QProcess>

// Closes and opens the keyring that testing/with-keyring has made for a test.
namespace keyring {

inline bool close() {
    return QProcess::execute("dbus-send", {"--print-reply=literal", "--dest=org.freedesktop.secrets",
                                           "/org/freedesktop/secrets", "org.freedesktop.Secret.Service.Lock",
                                           "array:objpath:/org/freedesktop/secrets/collection/login"}) == 0;
}

inline bool open() {
    return QProcess::execute(QCoreApplication::applicationDirPath() + "/../../testing/open-keyring") == 0;
}

} // namespace keyring
