#pragma once

#include "base/async.h"

#include <map>
#include <optional>

// Tokens and passwords, in the user's keyring. Where no keyring answers they live as long as this program: they never
// go to a plain file.
class SecureStore {
public:
    explicit SecureStore(QString service = "snapkiosk_app") : service_(std::move(service)) {}

    QCoro::Task<std::optional<QString>> read(QString key);
    QCoro::Task<bool> write(QString key, QString secret); // false: kept for this run only
    QCoro::Task<bool> remove(QString key);                // false: the keyring may still have it

private:
    const QString service_;
    std::map<QString, QString> withoutKeyring_;
};
