/*
 * Works out the folders that an event's record names, makes the one for the camera, and corrects
 * stored paths after the data has moved.
 */
#include "events/event_paths.h"

#include "base/file_names.h"
#include "base/problem.h"
#include "photos/outside_inbox.h"
#include "platform/app_paths/app_paths.h"

#include <QDir>
#include <QRegularExpression>

QString defaultNegativeFolder(const QString &dataFolder, const QString &eventName) {
    // Without Unicode properties \w means ASCII letters, digits and the underscore, so "A&B" turns
    // into "A_B", while characters in the added range stay.
    static const QRegularExpression other("[^\\w\\x{4e00}-\\x{9fff}]");
    const QString name = safeFileName(QString(eventName).replace(other, "_"), "_"); // also cuts it
    return dataFolder + "/snapkiosk_events/" + name + "/negatives";
}

QString compositeFolderOf(const Event &event) {
    if (!event.compositeFolder.isEmpty()) return expandHome(event.compositeFolder);
    if (event.negativeFolder.isEmpty()) return {};
    // The prints lie beside the negatives: ".../A/negatives" gives ".../A/composite".
    return QFileInfo(expandHome(event.negativeFolder)).path() + "/composite";
}

void makeNegativeFolder(const QString &folder) {
    const QString path = expandHome(folder);
    checkOutsideInbox(path);
    const bool isUsable = QDir().mkpath(path) && QFileInfo(path).isWritable();
    if (!isUsable) throw Problem(("无法写入文件夹 " + path));
}

QString followMovedData(const QString &path, const QString &dataFolder) {
    const QString name = "/" + QFileInfo(dataFolder).fileName() + "/";
    // With today's data in /new/data, /old/data/x/a.jpg becomes /new/data/x/a.jpg, provided that
    // /old/data/ has gone. The last match is taken, as a folder further up may bear the same name.
    const qsizetype at = path.lastIndexOf(name);
    if (at < 0 || QFileInfo::exists(path.first(at + name.size()))) return path;
    return dataFolder + "/" + path.sliced(at + name.size());
}

bool followMovedFolders(Event &event, const QString &dataFolder) {
    static const QString oldBase = QStringLiteral("Documents/snapkiosk_events/");
    const Event before = event;
    for (QString *path : {&event.negativeFolder, &event.compositeFolder, &event.welcome.backgroundImagePath}) {
        *path = followMovedData(*path, dataFolder);
        const qsizetype at = path->indexOf(oldBase);
        if (at < 0) continue;
        const QString moved = dataFolder + "/snapkiosk_events/" + path->sliced(at + oldBase.size());
        // Both tests are needed: a path whose files still lie at the old place, or haven't arrived
        // at the new one, stays as it is.
        if (!QFileInfo::exists(expandHome(*path)) && QFileInfo::exists(moved)) *path = moved;
    }
    return event != before;
}
