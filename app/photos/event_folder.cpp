#include "photos/event_folder.h"

#include "base/file_names.h"
#include "base/files.h"
#include "base/problem.h"

#include <QDir>
#include <QDirIterator>
#include <QRegularExpression>
#include <QStorageInfo>
#include <QtConcurrent>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

[[noreturn]] void fail(const QString &folder, int error) {
    throw Problem(QStringLiteral("无法写入 %1：%2").arg(folder, fileProblem(error)));
}

// Only a real write tells whether a disk is full, read-only or gone.
void probe(const QString &folder) {
    const QByteArray file = QFile::encodeName(folder + "/.capture-write-probe-" + QString::number(::getpid()));
    const int handle = ::open(file.constData(), O_WRONLY | O_CREAT | O_CLOEXEC, 0600);
    if (handle < 0) fail(folder, errno);
    const bool isWritten = ::write(handle, "\1", 1) == 1 && ::fsync(handle) == 0;
    const int error = errno;
    ::close(handle);
    ::unlink(file.constData());
    if (!isWritten) fail(folder, error);
}

void makeFolder(const QString &path) {
    if (::mkdir(QFile::encodeName(path).constData(), 0777) != 0 && errno != EEXIST) fail(path, errno);
}

void makeWritable(const QString &folder) {
    makeFolder(folder);
    probe(folder);
    for (PhotoKind kind : allPhotoKinds) {
        makeFolder(folder + "/" + photoKindLabel(kind));
        probe(folder + "/" + photoKindLabel(kind));
    }
}

// Keeps another booth on the same disk from making the same event's folder at the same time.
class RootLock {
public:
    explicit RootLock(const QString &root)
        : handle_(::open(QFile::encodeName(root).constData(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
        if (handle_ >= 0) ::flock(handle_, LOCK_EX); // a network disk without locks is used all the same
    }
    ~RootLock() {
        if (handle_ >= 0) ::close(handle_);
    }
    Q_DISABLE_COPY(RootLock)

private:
    int handle_;
};

// By another event or by files of the operator's, which would go with this one's. A start that failed leaves none.
bool isTaken(const QString &folder) {
    constexpr QDir::Filters anyFile = QDir::Files | QDir::Hidden | QDir::System;
    return QDirIterator(folder, anyFile, QDirIterator::Subdirectories).hasNext();
}

QString newFolder(const EventManifest &event, const QString &root, const QString &mark) {
    const QString path = root + "/" + eventFolderName(event) + mark;
    return isTaken(path) ? path + "_" + safeFileName(event.eventId, "event") : path;
}

} // namespace

QString mountPointOf(const QString &root) {
    QString there = root;
    while (!QFileInfo::exists(there) && there != QFileInfo(there).path())
        there = QFileInfo(there).path();
    return QStorageInfo(there).rootPath();
}

bool isAway(const PhotoRoot &root) {
    const QString disk = mountPointOf(root.path);
    return disk != root.disk && root.disk.startsWith(disk); // the other way round it came later
}

void makeRoot(const PhotoRoot &root) {
    if (isAway(root)) fail(root.path, ENOENT);
    if (root.isOwn) QDir().mkpath(QFileInfo(root.path).path());
    makeFolder(root.path);
}

QString eventFolderName(const EventManifest &event) {
    static const QRegularExpression forbidden("[\\\\/:*?\"<>|\\s]");
    const QString name = event.eventName.trimmed().replace(forbidden, "_");
    return safeFileName(name, safeFileName(event.eventId, "event"));
}

EventFolder ensureEventFolder(const EventManifest &event, const QList<PhotoRoot> &roots, const QString &mark) {
    QString problem;
    const auto isUsable = [&](const std::function<void()> &prepare) {
        try {
            prepare();
            return true;
        } catch (const std::exception &error) {
            if (problem.isEmpty()) problem = QString::fromUtf8(error.what());
            return false;
        }
    };
    // The last root first: the event may get a folder there while the disk of an earlier one wakes up, and then that
    // one must not keep it for good.
    QMap<QString, QStringList> found;
    for (auto root = roots.rbegin(); root != roots.rend(); ++root)
        found[root->path] = findEventFolders(event.eventId, {root->path});
    for (const PhotoRoot &root : roots)
        for (const QString &folder : found[root.path]) {
            const auto prepare = [&] {
                makeRoot(root);
                makeWritable(folder);
            };
            if (!isUsable(prepare)) continue;
            const bool isElsewhere = root.path != roots.first().path; // which is told even if nothing has failed now
            if (isElsewhere && isUsable([&] { makeRoot(roots.first()); }) && problem.isEmpty())
                problem = "该活动的照片此前已存放在那里";
            return {folder, root.path, mountPointOf(root.path), problem};
        }
    for (const PhotoRoot &root : roots) {
        QString folder;
        const auto make = [&] {
            makeRoot(root);
            const RootLock lock(root.path);
            folder = findEventFolders(event.eventId, {root.path}).value(0);
            if (!folder.isEmpty()) return makeWritable(folder);
            folder = newFolder(event, root.path, mark);
            makeWritable(folder);
            writeEventManifest(folder, event);
        };
        if (isUsable(make)) return {folder, root.path, mountPointOf(root.path), problem};
    }
    throw Problem(("没有可写的拍摄目录。" + problem));
}

QStringList findEventFolders(const QString &eventId, const QStringList &roots) {
    QStringList folders;
    for (const QString &root : roots) {
        QDirIterator below(root, QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks);
        while (below.hasNext())
            folders << below.next();
    }
    // At once, since each of these small files costs a slow disk a search of its own; and a disk that hangs must not
    // keep everybody's threads.
    QThreadPool threads;
    return QtConcurrent::blockingFiltered(&threads, folders, [eventId](const QString &folder) {
        const auto manifest = readEventManifest(folder);
        return manifest && manifest->eventId == eventId;
    });
}
