/*
 * Finds the folders of mounted sticks and cards, and the disk that a path lies on, in the text of
 * the system's mount table. The object reads that table when it is made and again whenever the
 * notifier fires. The folders are renewed before changed() goes out, so whoever listens reads the
 * new list.
 */
#include "ui/plugged_disks.h"

// The table writes blanks and the like as \040.
static QString unescaped(const QByteArray &path) {
    QByteArray result;
    for (qsizetype i = 0; i < path.size(); ++i) {
        bool isNumber = false;
        const int code = path[i] == '\\' ? path.mid(i + 1, 3).toInt(&isNumber, 8) : 0;
        result += isNumber ? char(code) : path[i];
        // \040 is octal for 32, a blank; its three digits are passed over.
        if (isNumber) i += 3;
    }
    return QString::fromUtf8(result);
}

QStringList pluggedDisks(const QByteArray &mounts) {
    QStringList disks;
    for (const QByteArray &line : mounts.split('\n')) {
        const QString path = unescaped(line.split(' ').value(1));
        for (const char *root : {"/media/", "/run/media/"})
            if (path.startsWith(QLatin1String(root))) disks << path;
    }
    disks.removeDuplicates();
    return disks;
}

QString diskOf(const QString &path, const QByteArray &mounts) {
    QString disk = "/";
    for (const QByteArray &line : mounts.split('\n')) {
        const QString folder = unescaped(line.split(' ').value(1));
        // The longest folder wins. The added slashes keep /mnt/photos from matching
        // /mnt/photos2/a.jpg.
        if (folder.size() > disk.size() && (path + "/").startsWith(folder + "/")) disk = folder;
    }
    return disk;
}

PluggedDisks::PluggedDisks() : mounts_("/proc/self/mounts") {
    if (mounts_.open(QIODevice::ReadOnly)) {
        // Linux reports a changed mount table as an exceptional condition, not as new data to
        // read.
        mountsChanged_ = std::make_unique<QSocketNotifier>(mounts_.handle(), QSocketNotifier::Exception);
        connect(mountsChanged_.get(), &QSocketNotifier::activated, this, [this] {
            read();
            emit changed();
        });
    }
    read();
}

void PluggedDisks::read() {
    mounts_.seek(0);
    folders_ = pluggedDisks(mounts_.readAll());
}
