/*
 * Keeps the log beside a ledger's file: changes are appended as synced lines, and folding replaces
 * the file and then empties the log. `read_` marks how far the log is known, and append() writes
 * there, so readNewLines() must come first under the same lock, or lines of another process would
 * be overwritten. A stamp of the file tells when another process has replaced it.
 */
#include "base/ledger_file.h"

#include "base/json.h"
#include "base/problem.h"

#include <QFile>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// Reads errno, so nothing may change it between the failed call and this one.
void require(bool done, const QString &path) {
    if (done) return;
    throw Problem(QStringLiteral("无法访问 %1：%2").arg(path, fileProblem(errno)));
}

} // namespace

LedgerLog::LedgerLog(QString path) : path_(std::move(path)) {}

LedgerLog::~LedgerLog() {
    if (log_ >= 0) ::close(log_);
}

// The folder may appear later (an external disk), so the log is opened at the first use.
LedgerLog::Lock::Lock(LedgerLog &log) : log_(log) {
    const QString path = log.path_ + ".log";
    // Closed on exec, since a child program that inherited the descriptor could keep the lock
    // held.
    if (log.log_ < 0) log.log_ = ::open(QFile::encodeName(path).constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
    require(log.log_ >= 0, path);
    int result;
    // The lock belongs to the open file: a second Lock on the same object would not wait here.
    while ((result = ::flock(log.log_, LOCK_EX)) != 0 && errno == EINTR) {
    }
    require(result == 0, path);
}

LedgerLog::Lock::~Lock() { ::flock(log_.log_, LOCK_UN); }

LedgerLog::Stamp LedgerLog::stampOfFile() const {
    struct stat info;
    // A missing file has size -1, which no real one has, so it equals only another missing one.
    if (::stat(QFile::encodeName(path_).constData(), &info) != 0) return {};
    return {info.st_ino, qint64(info.st_mtim.tv_sec) * 1'000'000'000 + info.st_mtim.tv_nsec, info.st_size};
}

bool LedgerLog::wasReplaced() const { return !file_ || *file_ != stampOfFile(); }

std::optional<QByteArray> LedgerLog::reread() {
    read_ = 0;
    lines_ = 0;
    // Taken before the reading: a file replaced after this shows up as a new stamp.
    file_ = stampOfFile();
    QFile file(path_);
    if (!file.exists()) return {};
    if (!file.open(QIODevice::ReadOnly)) file_.reset(); // a file that can't be read now is not a damaged one
    require(file.isOpen(), path_);
    return file.readAll();
}

QList<QJsonObject> LedgerLog::readNewLines() {
    QFile log;
    require(log.open(log_, QIODevice::ReadOnly) && log.seek(read_), path_ + ".log");
    const QByteArray added = log.readAll();
    // Without a line break this is 0. With 100 bytes known, 30 added and the last break at index
    // 19, 20 are whole and the log is cut at 120.
    const qsizetype whole = added.lastIndexOf('\n') + 1;
    if (whole < added.size()) // a crash cut the last line short: its change was never confirmed
        require(::ftruncate(log_, read_ + whole) == 0, path_ + ".log");
    read_ += whole;

    QList<QJsonObject> changes;
    for (const QByteArray &line : added.first(whole).split('\n')) {
        if (line.isEmpty()) continue;
        // Damaged lines count too, as fold() compares the number with the log's length.
        ++lines_;
        if (const auto change = json::parseObject(line))
            changes << *change;
        else
            qWarning().noquote() << "[ledger]" << path_ << "skips a damaged line";
    }
    return changes;
}

void LedgerLog::append(const QJsonObject &change) {
    const QByteArray line = json::compact(change) + '\n';
    errno = ENOSPC; // stays where the disk takes only a part of the line
    const bool written = ::pwrite(log_, line.constData(), line.size(), read_) == line.size() && ::fdatasync(log_) == 0;
    if (!written) {
        const int reason = errno;
        // Takes the failed line away again, so that nobody reads a change that was reported as
        // failed.
        if (::ftruncate(log_, read_) != 0) qWarning().noquote() << "[ledger]" << path_ << "keeps half a line";
        errno = reason;
    }
    require(written, path_ + ".log");
    read_ += line.size();
    ++lines_;
}

void LedgerLog::fold(const QByteArray &content) {
    // The log is emptied last. After a crash before that, its changes are applied once more to a
    // file that has them.
    replaceFile(path_, content);
    replaceFile(path_ + ".bak", content);
    require(::ftruncate(log_, 0) == 0 && ::fsync(log_) == 0, path_ + ".log");
    read_ = 0;
    lines_ = 0;
    file_ = stampOfFile();
}

void LedgerLog::fold(const QString &written, int lines) {
    moveSynced(written, path_);
    file_ = stampOfFile();
    // With 1200 lines folded and 1203 there now, three are missing from the file, so the whole log
    // stays.
    if (lines_ > lines) return;
    require(::ftruncate(log_, 0) == 0 && ::fsync(log_) == 0, path_ + ".log");
    read_ = 0;
    lines_ = 0;
}
