/*
 * Moves regular files to new paths, by a rename where that works and otherwise by a checked copy
 * that ends with removing the source. A first pass renames at once and sorts what must go to
 * another disk into whole copies and further hard links to them. These go through in batches: copy
 * beside the target, rename into place, sync the folders, remove the old files. A failure is noted
 * on its own move, which then skips its later steps and is returned to the caller, while the
 * others go on.
 */
#include "events/file_moves.h"

#include "base/files.h"
#include "base/problem.h"

#include <QFile>
#include <QFileInfo>
#include <QScopeGuard>
#include <QSet>
#include <QtConcurrent>
#include <fcntl.h>
#include <openssl/evp.h>
#include <span>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>

namespace {

const char taken[] = "目标位置已存在，未覆盖";
constexpr int copiesAtOnce = 4; // so that one's sync passes while others are read

// The default argument reads errno at the call, so nothing that may set errno can stand between
// the failed system call and this one.
[[noreturn]] void fail(int error = errno) { throw Problem(fileProblem(error)); }

class File {
public:
    File(const QString &path, int flags, mode_t mode = 0600)
        : handle_(::open(QFile::encodeName(path).constData(), flags | O_CLOEXEC, mode)) {
        // As the constructor throws, the destructor doesn't run, and close() never gets a negative
        // handle.
        if (handle_ < 0) fail();
    }
    ~File() { ::close(handle_); }
    Q_DISABLE_COPY(File)
    operator int() const { return handle_; }

private:
    const int handle_;
};

// Reads a file to its end, hands each piece on, and returns the digest of them all.
template <class Take>
QByteArray readThrough(int file, Take take) {
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> digest(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    EVP_DigestInit_ex(digest.get(), EVP_sha256(), nullptr);
    std::vector<char> piece(1 << 20);
    for (;;) {
        const ssize_t size = ::read(file, piece.data(), piece.size());
        if (size < 0) fail();
        if (size == 0) break;
        EVP_DigestUpdate(digest.get(), piece.data(), size_t(size));
        take(piece.data(), size);
    }
    // Room for the longest digest there is; the result is cut to the 32 bytes that SHA-256 fills.
    QByteArray result(EVP_MAX_MD_SIZE, 0);
    unsigned length = 0;
    EVP_DigestFinal_ex(digest.get(), reinterpret_cast<unsigned char *>(result.data()), &length);
    return result.first(length);
}

QByteArray digestOf(const QString &path) {
    const File file(path, O_RDONLY);
    return readThrough(file, [](const char *, ssize_t) {});
}

void syncFolder(const QString &path) {
    const File folder(path, O_RDONLY | O_DIRECTORY);
    if (::fsync(folder) != 0) fail();
}

// False if the target lies on another disk.
bool renameTo(const QString &from, const QString &to) {
    const QByteArray source = QFile::encodeName(from), target = QFile::encodeName(to);
    if (::renameat2(AT_FDCWD, source, AT_FDCWD, target, RENAME_NOREPLACE) == 0) return true;
    if (errno == EINVAL || errno == ENOSYS) { // this file system can't promise it
        struct stat present;
        if (::lstat(target, &present) == 0)
            errno = EEXIST;
        else if (::rename(source, target) == 0)
            return true;
    }
    // The kernel's refusal and the lstat check above both end here, as that check sets the same
    // errno.
    if (errno == EEXIST) throw Problem(taken);
    if (errno != EXDEV) fail();
    return false;
}

// In the target's own folder, so that the last rename stays on one disk, and with a fixed name, so
// that a later run finds what was left.
QString copyOf(const FileMove &move) { return move.to + ".copying"; }

struct Copy {
    FileMove move;
    qint64 size = 0;
    QString link = {}; // the new place of the same file, moved before under another name
    QString problem = {};
};

void copy(const Copy &one) {
    const FileMove &move = one.move;
    const QString target = copyOf(move);
    QFile::remove(target); // left by a power cut; it may be a link to a whole photo
    // If the first name didn't arrive or the disk knows no hard links, this fails and the photo is
    // copied whole.
    if (!one.link.isEmpty() && ::link(QFile::encodeName(one.link), QFile::encodeName(target)) == 0) return;
    auto discard = qScopeGuard([&] { QFile::remove(target); });
    const File from(move.from, O_RDONLY), to(target, O_WRONLY | O_CREAT | O_TRUNC);
    const QByteArray digest = readThrough(from, [&to](const char *piece, ssize_t size) {
        while (size > 0) {
            // It may take less than it was given: of 1048576 bytes perhaps 1000000, and the next
            // round hands over the other 48576.
            const ssize_t written = ::write(to, piece, size_t(size));
            if (written < 0) fail();
            piece += written;
            size -= written;
        }
    });
    struct stat facts;
    if (::fstat(from, &facts) != 0) fail();
    // Set after the last write, which would change the modification time again, and before the
    // sync.
    const timespec times[] = {facts.st_atim, facts.st_mtim}; // the gallery goes by them
    ::futimens(to, times);
    ::fchmod(to, facts.st_mode & 0777); // some disks know neither
    if (::fsync(to) != 0) fail();
    if (digestOf(target) != digest) throw Problem("复制校验失败，原文件已保留");
    discard.dismiss();
}

qint64 freeSpace(const QString &folder) {
    struct statvfs disk;
    if (::statvfs(QFile::encodeName(folder), &disk) != 0) fail();
    return qint64(disk.f_bavail) * qint64(disk.f_frsize);
}

// A copy that has a problem is skipped by all later steps, so its old file is never removed. The
// first problem is the one that is told.
void attempt(Copy &copy, const std::function<void()> &step) {
    if (!copy.problem.isEmpty()) return;
    try {
        step();
    } catch (const std::exception &error) {
        copy.problem = Problem::of(error).text();
    }
}

// The old files go only when the names of the new ones are on the disk.
void moveAcross(std::span<Copy> copies) {
    QThreadPool threads;
    threads.setMaxThreadCount(copiesAtOnce);
    QtConcurrent::blockingMap(&threads, copies.begin(), copies.end(),
                              [](Copy &one) { attempt(one, [&one] { copy(one); }); });
    QMap<QString, QString> folders; // with what went wrong
    for (Copy &one : copies)
        attempt(one, [&] {
            auto discard = qScopeGuard([&] { QFile::remove(copyOf(one.move)); });
            renameTo(copyOf(one.move), one.move.to);
            discard.dismiss();
            // Only makes an entry, whose empty text means no problem so far. 64 photos bound for
            // one folder cost one sync.
            folders[QFileInfo(one.move.to).path()];
        });
    for (auto folder = folders.begin(); folder != folders.end(); ++folder)
        try {
            syncFolder(folder.key());
        } catch (const std::exception &error) {
            *folder = Problem::of(error).text();
        }
    for (Copy &one : copies)
        attempt(one, [&] {
            const QString problem = folders.value(QFileInfo(one.move.to).path());
            // One failed sync keeps the old files of all copies in that folder.
            if (!problem.isEmpty()) throw Problem(problem);
            if (!QFile::remove(one.move.from)) throw Problem("已复制，但原文件无法移除");
        });
}

} // namespace

QList<FileMoveProblem> moveFiles(const QList<FileMove> &moves, qint64 reserve) {
    QList<FileMoveProblem> problems;
    std::vector<Copy> copies, links;
    QHash<std::pair<quint64, quint64>, QString> linked; // new places by device and file
    QSet<QString> folders, changed;
    qint64 rest = 0;
    for (const FileMove &move : moves) {
        try {
            struct stat facts;
            // Not stat(), so that a symbolic link is judged itself and refused, instead of the
            // file it points to.
            if (::lstat(QFile::encodeName(move.from), &facts) != 0) fail();
            if (!S_ISREG(facts.st_mode)) throw Problem("仅移动普通文件");
            const QString folder = QFileInfo(move.to).path();
            if (!folders.contains(folder)) makeFolderSynced(folder);
            folders << folder;
            if (renameTo(move.from, move.to)) {
                changed << folder << QFileInfo(move.from).path();
            } else if (QFileInfo::exists(move.to)) {
                // Across disks renameTo only says false, so a taken target must be found here,
                // before anything is copied.
                throw Problem(taken);
            } else if (QString &first = linked[{facts.st_dev, facts.st_ino}]; !first.isEmpty()) {
                // Looking it up makes an empty entry, which marks the first name. Of three names
                // for one 10 MB file, the first is copied and adds 10 MB to the rest; the other
                // two become links of size 0.
                links.push_back({move, 0, first});
            } else {
                first = move.to;
                copies.push_back({move, facts.st_size});
                rest += facts.st_size;
            }
        } catch (const std::exception &error) {
            problems << FileMoveProblem{move.from, Problem::of(error).text()};
        }
    }
    for (const QString &folder : changed)
        try {
            syncFolder(folder);
        } catch (const std::exception &) { // each file is at one of its places all the same
        }
    const auto moveSome = [&](std::span<Copy> some) {
        bool isRoom = false;
        try {
            // The rest counts this batch and all later ones. With 10 GB free, 6 GB to copy and 4
            // GB in reserve it just fits; after a batch of 1 GB it is 9 - 5, again 4.
            isRoom = freeSpace(QFileInfo(some.front().move.to).path()) - rest >= reserve;
        } catch (const std::exception &) { // the disk is gone, as copying will tell
            isRoom = true;
        }
        if (isRoom)
            moveAcross(some);
        else
            for (Copy &one : some)
                one.problem = "磁盘空间不足";
        for (const Copy &one : some) {
            rest -= one.size;
            if (!one.problem.isEmpty()) problems << FileMoveProblem{one.move.from, one.problem};
        }
        // Every later batch that can measure its disk then finds no room. Half the maximum keeps
        // the subtraction above from overflowing.
        if (!isRoom) rest = std::numeric_limits<qint64>::max() / 2; // all or none: a part would help nobody
    };
    constexpr size_t together = 64;
    // Links come after all copies, since they need the first name at its new place. 150 copies go
    // as 64, 64 and 22.
    for (std::vector<Copy> *const part : {&copies, &links})
        for (size_t first = 0; first < part->size(); first += together)
            moveSome(std::span(*part).subspan(first, std::min(together, part->size() - first)));
    return problems;
}

// Climbs to the first folder that exists, then makes them from the top down. For a/b/c with only a
// present, b is made and a synced, then c is made and b synced.
void makeFolderSynced(const QString &folder) {
    if (QFileInfo(folder).isDir()) return;
    const QString above = QFileInfo(folder).path();
    makeFolderSynced(above);
    if (::mkdir(QFile::encodeName(folder), 0777) != 0 && errno != EEXIST) fail();
    syncFolder(above);
}
