/*
 * Lines from any thread enter two lists under a mutex: one for the log page, one waiting for the
 * file. A timer hands the waiting lines to a worker every two seconds, and lines that couldn't be
 * written come back. Writing and clearing share one chain, so they never touch the file at the
 * same time. The file is used only after setUpFile() has succeeded.
 */
#include "core/app_log.h"

#include "base/worker.h"

#include <QDir>
#include <QFile>

using namespace std::chrono_literals;

namespace {

constexpr int keptLines = 800;
constexpr qint64 MiB = 1024 * 1024;
// A start begins a new file soon, so that reports stay short. While the booth runs, a night at rest must not push the
// evening before it out.
constexpr qint64 fullAtStart = 2 * MiB, fullWhileRunning = 64 * MiB;

// A message handler is a plain function, so it finds the log here.
std::atomic<AppLog *> capturing = nullptr;
QtMessageHandler printBefore = nullptr;

void capture(QtMsgType type, const QMessageLogContext &context, const QString &text) {
    AppLog *log = capturing;
    if (log && !text.isEmpty()) log->append(text);
    printBefore(type, context, text);
}

// Keeps one older file. It has to be removed first, because QFile::rename() doesn't overwrite.
void rotate(const QString &path, qint64 fullSize) {
    if (QFile(path).size() <= fullSize) return;
    QFile::remove(path + ".old");
    QFile::rename(path, path + ".old");
}

bool appendLines(const QString &path, const QStringList &lines) {
    rotate(path, fullWhileRunning);
    QFile file(path);
    if (!file.open(QFile::WriteOnly | QFile::Append)) return false;
    file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
    const QByteArray content = lines.isEmpty() ? QByteArray() : (lines.join('\n') + '\n').toUtf8();
    // A full disk may show only when the buffer is flushed, so both results count.
    return file.write(content) == content.size() && file.flush();
}

} // namespace

AppLog::AppLog(QString folder) : file_(std::move(folder) + "/app.log") {
    flushing_.setInterval(2s);
    connect(&flushing_, &QTimer::timeout, this, [this] { async::detach(this, flush(), [](const Problem &) {}); });
}

AppLog::~AppLog() {
    // Another log may have taken over the capturing since; then its handler stays.
    if (capturing == this) {
        qInstallMessageHandler(printBefore);
        capturing = nullptr;
    }
    if (!filePath_.isEmpty()) appendLines(filePath_, pending_); // how the cameras were released
}

void AppLog::capturePrints() {
    capturing = this;
    const QtMessageHandler before = qInstallMessageHandler(capture);
    // On a second call the previous handler is capture() itself; stored here, it would call itself
    // without end.
    if (before != capture) printBefore = before;
}

QCoro::Task<> AppLog::setUpFile() {
    if (std::exchange(setUp_, true)) co_return;
    const auto opening = async::inWorker([file = file_] {
        QDir().mkpath(QFileInfo(file).path());
        rotate(file, fullAtStart);
        // No lines: this only creates the file and tells whether it can be written.
        return appendLines(file, {});
    });
    if (!co_await opening) {
        append(QStringLiteral("日志文件初始化失败: 无法写入 %1").arg(file_));
        co_return;
    }
    filePath_ = file_;
    flushing_.start();
    append(QStringLiteral("===== 应用启动，日志文件: %1 =====").arg(filePath_));
}

void AppLog::append(const QString &text) {
    const QMutexLocker lock(&mutex_);
    entries_ << Entry{QTime::currentTime(), text};
    pending_ << formatLine(entries_.last());
    if (entries_.size() > keptLines) entries_.removeFirst();
    if (pending_.size() > keptLines) pending_.removeFirst(); // the file can't be written
    ++totalCount_;
    // One queued call serves all lines that come before it runs, so a burst of 1000 lines doesn't
    // send 1000 signals.
    if (std::exchange(announced_, true)) return;
    QMetaObject::invokeMethod(
        this,
        [this] {
            qint64 count;
            {
                const QMutexLocker lock(&mutex_);
                announced_ = false;
                count = totalCount_;
            }
            // Outside the lock: a listener that calls latest() would otherwise wait for a mutex
            // its own thread holds.
            emit changed(count);
        },
        Qt::QueuedConnection);
}

QCoro::Task<> AppLog::flush() {
    return writes_.run([this] { return writePending(); });
}

QCoro::Task<> AppLog::writePending() {
    if (filePath_.isEmpty()) co_return;
    QStringList lines;
    {
        const QMutexLocker lock(&mutex_);
        // Taken out under the lock but written without it, so append() never waits for the disk.
        lines.swap(pending_);
    }
    if (lines.isEmpty()) co_return;
    const auto writing = async::inWorker([path = filePath_, lines] { return appendLines(path, lines); });
    if (co_await writing) co_return;
    const QMutexLocker lock(&mutex_);
    // The failed lines are older, so they go in front and the oldest are cut: 700 failed and 300
    // new ones lose the first 200.
    pending_ = (lines + pending_).mid(qMax<qsizetype>(0, lines.size() + pending_.size() - keptLines));
}

QCoro::Task<> AppLog::clear() {
    {
        const QMutexLocker lock(&mutex_);
        entries_.clear();
        pending_.clear();
    }
    if (!filePath_.isEmpty()) {
        const auto empty = [path = filePath_, older = oldFilePath()] {
            QFile::resize(path, 0);
            QFile::remove(older);
        };
        auto emptying = writes_.run([empty] { return async::inWorker(empty); });
        co_await emptying;
    }
    // Comes after the emptying, so it stands in the new file, and it also tells listeners, as
    // clearing sends no signal. The total count goes on rising.
    append("===== 日志已清空 =====");
}

AppLog::Latest AppLog::latest() const {
    // One lock for both, so that the count belongs to exactly these entries.
    const QMutexLocker lock(&mutex_);
    return {entries_, totalCount_};
}

QString AppLog::formatLine(const Entry &entry) { return entry.time.toString("HH:mm:ss.zzz") + "  " + entry.text; }
