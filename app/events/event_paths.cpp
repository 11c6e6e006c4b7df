#include "events/event_paths.h"

#include "base/file_names.h"
#include "base/problem.h"
#include "photos/outside_inbox.h"
#include "platform/app_paths/app_paths.h"

#include <QDir>
#include <QRegularExpression>

QString defaultNegativeFolder(const QString &dataFolder, const QString &eventName) {
    static const QRegularExpression other("[^\\w\\x{4e00}-\\x{9fff}]");
    const QString name = safeFileName(QString(eventName).replace(other, "_"), "_"); // also cuts it
    return dataFolder + "/snapkiosk_events/" + name + "/negatives";
}

QString compositeFolderOf(const Event &event) {
    if (!event.compositeFolder.isEmpty()) return expandHome(event.compositeFolder);
    if (event.negativeFolder.isEmpty()) return {};
    return QFileInfo(expandHome(event.negativeFolder)).path() + "/composite";
}

void makeNegativeFolder(const QString &folder) {
    const QString path = expandHome(folder);
    checkOutsideInbox(path);
    const bool isUsable = QDir().mkpath(path) && QFileInfo(path).isWritable();
    if (!isUsable) throw Problem(("无法写入文件夹 " + path));
}

bool followMovedFolders(Event &event, const QString &dataFolder) {
    static const QString oldBase = QStringLiteral("Documents/snapkiosk_events/");
    bool hasChanged = false;
    for (QString *folder : {&event.negativeFolder, &event.compositeFolder}) {
        const qsizetype at = folder->indexOf(oldBase);
        if (at < 0) continue;
        const QString moved = dataFolder + "/snapkiosk_events/" + folder->sliced(at + oldBase.size());
        if (QFileInfo::exists(expandHome(*folder)) || !QFileInfo::exists(moved)) continue;
        *folder = moved;
        hasChanged = true;
    }
    return hasChanged;
}
