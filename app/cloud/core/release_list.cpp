/*
 * Finds the newest macOS package in the server's list and tells whether it is newer than the
 * running build. newestRelease() skips entries for other platforms and unpublished ones, has
 * releaseOf() check and convert the rest, and keeps the best by isNewerThan(). One malformed entry
 * among those makes the whole list fail. isNewer() then compares the result with the present build
 * by similar steps.
 */
#include "cloud/core/release_list.h"

#include "base/json.h"
#include "base/problem.h"

#include <QRegularExpression>
#include <QVersionNumber>

namespace {

const QString folder = "/site/downloads/";

// The group keeps alternatives together, so that both anchors hold for each of them.
bool matches(const QString &text, const char *form) {
    return QRegularExpression("\\A(?:" + QString(form) + ")\\z").match(text).hasMatch();
}

// "12" gives 12, while "1.2", an empty text or seven digits give 0. Six digits also keep the
// differences taken below within an int.
int buildNumber(const QString &text) { return matches(text, "[0-9]{1,6}") ? text.toInt() : 0; }

// Parts are compared as numbers, so 1.10.0 is above 1.9.0.
int compareVersions(const QString &one, const QString &other) {
    return QVersionNumber::compare(QVersionNumber::fromString(one), QVersionNumber::fromString(other));
}

// The version decides, then the build, then stable before beta. Full equals give false, so
// newestRelease() keeps the one listed first.
bool isNewerThan(const Release &one, const Release &other) {
    if (const int versions = compareVersions(one.version, other.version)) return versions > 0;
    const int builds = buildNumber(one.build) - buildNumber(other.build);
    return builds != 0 ? builds > 0 : one.isStable && !other.isStable;
}

QString textOrNothing(const QJsonObject &entry, QStringView key) {
    const QJsonValue value = entry[key];
    if (!value.isString() && !value.isUndefined() && !value.isNull())
        throw Problem("更新列表格式异常", "release_list", key.toString());
    return value.toString();
}

// Without a word it is stable.
bool isStable(const QJsonObject &entry) {
    const QString channel = textOrNothing(entry, u"channel");
    return channel != "beta" && !channel.contains("内测") && !channel.contains("体验");
}

Release releaseOf(const QJsonObject &entry, const QUrl &server) {
    const QString file = json::text(entry, u"file");
    // The date isn't kept; the call is there to throw if it is no text.
    textOrNothing(entry, u"date");
    Release release{.version = json::text(entry, u"version"),
                    .build = entry["build"].toVariant().toString(),
                    .displayVersion = textOrNothing(entry, u"displayVersion").left(80),
                    .notes = textOrNothing(entry, u"notes").left(4000),
                    .sha256 = json::text(entry, u"sha256"),
                    .isStable = isStable(entry),
                    .bytes = json::integer(entry, u"bytes"),
                    .path = json::text(entry, u"downloadPath")};
    // A file name can hold no slash, and the path must be the folder plus that name, so it can't
    // lead elsewhere on the server.
    const bool isSound = matches(release.version, "[0-9]{1,9}\\.[0-9]{1,9}\\.[0-9]{1,9}") &&
                         matches(file, "[A-Za-z0-9_.-]+\\.(deb|dmg|pkg|zip|exe|apk)") &&
                         release.path == folder + file && matches(release.sha256, "[a-f0-9]{64}") && release.bytes > 0;
    if (!isSound) throw Problem("更新列表格式异常", "release_list", file);
    const QString channel = release.isStable ? "stable" : "beta";
    release.page = server.resolved(QUrl("/site/pages/download.html?channel=" + channel));
    return release;
}

} // namespace

bool isNewer(const Release &release, const PresentBuild &present) {
    if (const int versions = compareVersions(release.version, present.version)) return versions > 0;
    // An equal label at an equal version means the same release, whatever the build numbers say.
    if (!release.displayVersion.isEmpty() && release.displayVersion == present.label) return false;
    const int builds = buildNumber(release.build) - buildNumber(present.number);
    return builds != 0 ? builds > 0 : release.isStable; // the final package replaces the trial of the same build
}

Release newestRelease(const QJsonObject &answer, const QUrl &server) {
    std::optional<Release> newest;
    for (const QJsonValue &value : json::array(answer, u"packages")) {
        const QJsonObject entry = value.toObject();
        if (json::text(entry, u"platform") != "macOS" || !json::flag(entry, u"published", true)) continue;
        const Release release = releaseOf(entry, server);
        if (!newest || isNewerThan(release, *newest)) newest = release;
    }
    if (!newest) throw Problem("更新列表为空", "release_list");
    return *newest;
}

// The limit is 4 GiB, 4,294,967,296 bytes; without LL the shift would overflow an int.
bool isInstallable(const Release &release) {
    return matches(release.path, "/site/downloads/[A-Za-z0-9_.-]+\\.deb") && release.bytes > 0 &&
           release.bytes <= 4LL << 30;
}
