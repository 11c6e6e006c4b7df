/*
 * Keeps, in a JSON file beside a print, the path, style and SHA-256 of the AI picture in each
 * frame. Writing takes the digests from the pictures in memory; reading loads the listed files
 * again and drops an entry whose file lies outside the allowed folders or no longer fits.
 * replacePicture orders its steps on the disk so that a record doesn't come to stand beside a
 * picture it wasn't made for.
 */
#include "photos/ai_frames.h"

#include "base/files.h"
#include "base/json.h"
#include "photos/place_in_event.h"

#include <QCryptographicHash>
#include <QFileInfo>
#include <QScopeGuard>

namespace {

const QString folderEnding = QStringLiteral(".aiframes");

QString recordOf(const QString &print) { return print + folderEnding + ".json"; }

QString digestOf(const QByteArray &picture) {
    return QString::fromLatin1(QCryptographicHash::hash(picture, QCryptographicHash::Sha256).toHex());
}

QByteArray recordFor(const AiFrames &frames) {
    QJsonObject entries;
    for (auto frame = frames.begin(); frame != frames.end(); ++frame)
        entries[frame.key()] =
            QJsonObject{{"path", frame->path}, {"style", frame->style}, {"sha256", digestOf(frame->picture)}};
    return json::compact(QJsonObject{{"version", 1}, {"frames", entries}});
}

} // namespace

bool hasAiFrames(const QString &print) { return QFile::exists(recordOf(print)); }

AiFrames readAiFrames(const QString &print, const QStringList &roots) {
    const auto record = json::parseObject(readFile(recordOf(print)));
    if (!record) return {};
    const qint64 version = json::integer(*record, u"version");
    if (version != 1 && version != 2) return {};
    QStringList folders;
    // A root that doesn't exist gives an empty text and is skipped: with the slash added it would
    // be "/" and let in every path. The slash keeps "/photos" from matching "/photos2/a.jpg".
    for (const QString &root : roots + QStringList{aiFramesFolder(print)})
        if (const QString folder = QFileInfo(root).canonicalFilePath(); !folder.isEmpty()) folders << folder + "/";
    AiFrames frames;
    const QJsonObject entries = (*record)["frames"].toObject();
    for (auto entry = entries.begin(); entry != entries.end(); ++entry) {
        const QJsonObject frame = entry->toObject();
        const QString written = json::text(frame, u"path"), now = whereItLies(written, roots);
        const QString path = QFileInfo(now).canonicalFilePath(); // empty if it is gone
        const bool isOurs =
            std::any_of(folders.begin(), folders.end(), [&](const QString &folder) { return path.startsWith(folder); });
        const QByteArray picture = isOurs ? readFile(path) : QByteArray();
        const QString digest = json::text(frame, u"sha256"); // older records have none
        // A digest vouches for the content wherever the file lies now. Without one, only a file
        // still at its written path counts.
        const bool isSame = digest.isEmpty() ? now == written : digest == digestOf(picture);
        if (picture.isEmpty() || !isSame) continue;
        frames[entry.key()] = {picture, json::text(frame, u"style"), path};
    }
    return frames;
}

void writeAiFrames(const QString &print, const AiFrames &frames) { replaceFile(recordOf(print), recordFor(frames)); }

void removeAiFrames(const QString &print) { QFile::remove(recordOf(print)); }

void replacePicture(const QString &written, const QString &place, const AiFrames &frames) {
    const QString record = recordOf(written);
    // After success the record has been moved away and this finds nothing; after an exception it
    // clears what was left beside `written`.
    const auto removal = qScopeGuard([&] { QFile::remove(record); });
    if (!frames.isEmpty()) writeSynced(record, recordFor(frames));
    // The old record goes before the new picture comes, and the new record follows last: a break
    // in between leaves a picture without frames, not with another's.
    removeAiFrames(place);
    moveSynced(written, place);
    if (!frames.isEmpty()) moveSynced(record, recordOf(place));
}

QString aiFramesFolder(const QString &print) { return print + folderEnding; }

bool isAiFramesFolder(const QString &name) { return name.endsWith(folderEnding); }
