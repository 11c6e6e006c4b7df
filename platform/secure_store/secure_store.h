#pragma once

#include "base/async.h"
#include "base/secret.h"

#include <map>
#include <optional>

// Tokens and passwords, in the user's keyring. They never go to a plain file: while the keyring is locked or missing,
// what is written lives as long as this program.
//
// A locked keyring asks for its password in a dialog of its own. Only unlock() may lead to that, so that no guest ever
// sees it.
class SecureStore {
public:
    explicit SecureStore(QString service = "snapkiosk_app") : service_(std::move(service)) {}

    // While a person is there who can type its password. Takes over what was written meanwhile. False: it stays closed.
    QCoro::Task<bool> unlock();

    QCoro::Task<std::optional<Secret>> read(QString key); // empty: there is none; nothing: the keyring doesn't answer
    QCoro::Task<bool> write(QString key, Secret secret);  // false: kept for this run only
    QCoro::Task<bool> remove(QString key);                // false: the keyring may still have it

private:
    QCoro::Task<bool> isOpen() const; // the keyring answers by itself
    QCoro::Task<bool> writeToKeyring(QString key, Secret secret, std::chrono::milliseconds limit);

    const QString service_;
    std::map<QString, Secret> withoutKeyring_;
};
