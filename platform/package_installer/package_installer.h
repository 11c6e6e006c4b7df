#pragma once

#include "base/async.h"

#include <QStringList>

// Packages of this program for Debian: proves that its maker has signed them, and lets the system install them while
// the program is closed.
class PackageInstaller {
public:
    // `keys` holds the maker's public key, as it came with the installed program. Without it no package is good.
    explicit PackageInstaller(QString keys) : keys_(std::move(keys)) {}

    QCoro::Task<bool> isSigned(QString package) const;

    static constexpr const char *noHelper = "no_helper"; // the code of a Problem: it doesn't even start

    // Starts a helper and returns when it waits for this program's end. Then it proves the package once more, lets the
    // system install it with an administrator's consent, and opens the program again, whatever came of that.
    QCoro::Task<> handOver(QString package, QByteArray sha256) const;

    // Whether a helper still works on the package in this folder.
    static bool isInstalling(const QString &folder);

    // How that ended: "installed", or "changed", "refused", "open" and "cut_off" if the program is as it was. Once;
    // then empty.
    static QString takeOutcome(const QString &folder);

private:
    const QString keys_;
};
