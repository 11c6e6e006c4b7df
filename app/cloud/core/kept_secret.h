#pragma once

#include "platform/preferences/preferences_store.h"
#include "platform/secure_store/secure_store.h"

// Reads a secret from the keyring. Earlier releases kept some among the settings, where anybody can read them: such a
// one moves over as soon as the keyring is open.
inline QCoro::Task<std::optional<Secret>> readKeptSecret(SecureStore &secrets, PreferencesStore &preferences,
                                                         QString key) {
    const auto plain = preferences.readAny(key);
    if (!plain || !std::holds_alternative<QString>(*plain)) {
        auto reading = secrets.read(key);
        co_return co_await reading;
    }
    const Secret secret(std::get<QString>(*plain));
    auto moving = secrets.write(key, secret);
    const bool isMoved = co_await moving;
    if (isMoved) co_await preferences.removeKey(key);
    co_return secret;
}
