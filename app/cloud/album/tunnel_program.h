#pragma once

#include <QCoroTask>
#include <QUrl>
#include <functional>

// A release of the tunnel program as its maker offers it: one plain file.
struct TunnelRelease {
    QString version;
    QUrl address;
    qint64 bytes = 0;
    QByteArray sha256; // in hex
};

// What the booth fetches where no such program is installed. None is chosen yet: fill it in with a release that
// somebody has tried.
inline const TunnelRelease tunnelRelease;

// One that somebody has installed, in the folder or in the system, or else the release if it was fetched before. Empty
// if there is neither.
QString findTunnelProgram(const QString &folder, const TunnelRelease &release);

// Fetches the release into the folder, and lets nobody run it unless it is the one that is meant. Returns its path.
// `progress` hears the percentage.
QCoro::Task<QString> fetchTunnelProgram(TunnelRelease release, QString folder, std::function<void(int)> progress);
