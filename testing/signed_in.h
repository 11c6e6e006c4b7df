#pragma once

#include "base/wait.h"
#include "platform/preferences/preferences_store.h"

// For tests of the whole application in a folder of its own: a booth on which somebody has signed in before. It finds
// no server and no keyring, least of all the developer's own.
inline void prepareSignedInBooth(const QString &dataFolder) {
    qputenv("BOOTH_SERVER", "https://127.0.0.1:1");
    qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere");
    PreferencesStore preferences(dataFolder + "/preferences.sqlite");
    async::wait(preferences.writeBool("account.first_login_completed.v1", true));
}
