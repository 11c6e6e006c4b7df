/*
 * Finds out by repeated looks when files have stopped changing, and offers them folder by folder.
 * One timer serves them all: wake() sets it for the earliest look, check() starts checkFolder()
 * for each folder with files that are due, and the end of that calls wake() again. coming_ holds
 * what was last seen of each file, and busy_ keeps a folder from being looked at twice at once.
 */
#include "photographer/settling_files.h"

#include "base/background.h"

#include <QFileInfo>
#include <QPointer>

static QString folderOf(const QString &file) { return QFileInfo(file).path(); }

SettlingFiles::SettlingFiles(Pace pace, Offer offer) : pace_(pace), offer_(std::move(offer)) {
    timer_.setSingleShot(true);
    connect(&timer_, &QTimer::timeout, this, &SettlingFiles::check);
}

void SettlingFiles::add(const QStringList &files) {
    // Forgets what was seen before. If a file changes during its offer, it is no longer settled,
    // and taken() leaves it in.
    for (const QString &file : files)
        coming_[file] = {.next = QDeadlineTimer(pace_.quiet)};
    wake();
}

void SettlingFiles::wake() {
    std::optional<qint64> soonest;
    for (auto file = coming_.begin(); file != coming_.end(); ++file)
        if (!busy_.contains(folderOf(file.key())))
            soonest = std::min(soonest.value_or(pace_.longest.count()), file->next.remainingTime());
    if (soonest) timer_.start(std::chrono::milliseconds(*soonest));
}

void SettlingFiles::check() {
    QMap<QString, QStringList> due; // by folder
    for (auto file = coming_.begin(); file != coming_.end(); ++file)
        if (const QString folder = folderOf(file.key()); file->next.hasExpired() && !busy_.contains(folder))
            due[folder] << file.key();
    for (auto folder = due.begin(); folder != due.end(); ++folder) {
        busy_ << folder.key();
        async::detach(this, checkFolder(folder.key(), folder.value()), [](const Problem &problem) {
            qWarning().noquote() << "[PhotographerWatcher]" << problem.logged();
        });
    }
    wake();
}

QCoro::Task<> SettlingFiles::checkFolder(QString folder, QStringList files) {
    using Seen = std::tuple<QDateTime, QString, qint64>;
    const QPointer self = this;
    // Runs after a failed offer, too, or the folder would stay busy for good.
    const auto end = qScopeGuard([self, folder] {
        if (!self) return;
        self->busy_.remove(folder);
        self->wake();
    });
    const auto look = [files] {
        QList<Seen> seen;
        for (const QString &file : files)
            if (const QFileInfo info(file); info.exists()) seen << Seen{info.lastModified(), file, info.size()};
        std::sort(seen.begin(), seen.end());
        return seen;
    };
    auto looking = async::inBackground(look);
    const QList<Seen> seen = co_await looking;
    if (!self) co_return;
    QStringList settled, gone = files;
    for (const auto &[changed, path, size] : seen) {
        gone.removeOne(path);
        Coming &file = coming_[path];
        // A new file has the size -1, so its first look never settles it. With 1.5 s of quiet it
        // is offered after about 3 s at the earliest. An empty file isn't offered.
        const bool isSame = file.size == size && file.changed == changed;
        if (!isSame) file.tries = 0;
        file = {size, changed, QDeadlineTimer(pace_.quiet), file.tries, isSame && size > 0};
        if (file.isSettled) settled << path;
    }
    for (const QString &file : gone) // unless it has come back meanwhile
        if (coming_[file].next.hasExpired()) coming_.remove(file);
    if (settled.isEmpty()) co_return;
    auto offering = offer_(folder, settled);
    co_await offering;
}

// But for those that somebody has written to meanwhile.
void SettlingFiles::taken(const QStringList &files) {
    for (const QString &file : files)
        if (isSettled(file)) coming_.remove(file);
}

bool SettlingFiles::postpone(const QStringList &files) {
    bool isNews = false;
    for (const QString &file : files) {
        Coming &coming = coming_[file];
        // With 1.5 s of quiet the waits are 3, 6, 12, 24 and 48 s, then 60 s. The limit of 10
        // keeps the shift from overflowing.
        const std::chrono::milliseconds wait = pace_.quiet * (1 << std::min(++coming.tries, 10));
        coming.next = QDeadlineTimer(std::min(wait, pace_.longest));
        // Equal, not greater, so that it's news once until the file changes.
        isNews = isNews || coming.tries == pace_.triesBeforeNotice;
    }
    return isNews;
}
