#pragma once

#include <QJsonObject>
#include <QUrl>

// A published package of the booth.
struct Release {
    QString version, build, displayVersion, notes, sha256;
    bool isStable = false; // and not for trial
    qint64 bytes = 0;
    QString path; // of the package, at the server that named it
    QUrl page;    // for a browser, where people can fetch it themselves

    QString label() const { return displayVersion.isEmpty() ? version : displayVersion; }
    QString identity() const { return version + ":" + sha256; }
    bool operator==(const Release &) const = default;
};

// The build that runs.
struct PresentBuild {
    QString version, number, label;
};
bool isNewer(const Release &release, const PresentBuild &present);

// The newest package for booths in a server's answer. Throws when there is none, or when one of them is described
// wrongly: then the whole list can't be trusted.
Release newestRelease(const QJsonObject &answer, const QUrl &server);

// Whether this booth can install it: a Debian package of a possible size, where the server keeps its packages.
bool isInstallable(const Release &release);
