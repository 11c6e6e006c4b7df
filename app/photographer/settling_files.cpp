#include "photographer/settling_files.h"

#include "base/background.h"

#include <QFileInfo>
#include <QPointer>

SettlingFiles::SettlingFiles(Pace pace, Offer offer) : pace_(pace), offer_(std::move(offer)) {
    timer_.setSingleShot(true);
    connect(&timer_, &QTimer::timeout, this, [this] {
        if (!isChecking_)
            async::detach(this, check(), [](const Problem &problem) {
                qWarning().noquote() << "[PhotographerWatcher]" << problem.logged();
            });
    });
}

void SettlingFiles::add(const QStringList &files) {
    for (const QString &file : files)
        coming_[file] = {.next = QDeadlineTimer(pace_.quiet)};
    wake();
}

void SettlingFiles::wake() {
    if (coming_.isEmpty() || isChecking_) return;
    qint64 soonest = pace_.longest.count();
    for (const Coming &file : qAsConst(coming_))
        soonest = std::min(soonest, file.next.remainingTime());
    timer_.start(std::chrono::milliseconds(soonest));
}

QCoro::Task<> SettlingFiles::check() {
    using Seen = std::tuple<QDateTime, QString, qint64>;
    const QPointer self = this;
    isChecking_ = true;
    const auto end = qScopeGuard([self] {
        if (!self) return;
        self->isChecking_ = false;
        self->wake();
    });
    QMap<QString, QStringList> due; // by folder
    for (auto file = coming_.begin(); file != coming_.end(); ++file)
        if (file->next.hasExpired()) due[QFileInfo(file.key()).path()] << file.key();
    for (auto folder = due.begin(); folder != due.end(); ++folder) {
        const auto look = [files = folder.value()] {
            QList<Seen> seen;
            for (const QString &file : files)
                if (const QFileInfo info(file); info.exists()) seen << Seen{info.lastModified(), file, info.size()};
            std::sort(seen.begin(), seen.end());
            return seen;
        };
        auto looking = async::inBackground(look);
        const QList<Seen> seen = co_await looking;
        if (!self) co_return;
        QStringList settled, gone = folder.value();
        for (const auto &[changed, path, size] : seen) {
            gone.removeOne(path);
            Coming &file = coming_[path];
            const bool isSame = file.size == size && file.changed == changed;
            if (!isSame) file.tries = 0;
            file = {size, changed, QDeadlineTimer(pace_.quiet), file.tries, isSame && size > 0};
            if (file.isSettled) settled << path;
        }
        for (const QString &file : gone) // unless it has come back meanwhile
            if (coming_[file].next.hasExpired()) coming_.remove(file);
        if (settled.isEmpty()) continue;
        auto offering = offer_(folder.key(), settled);
        co_await offering;
        if (!self) co_return;
    }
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
        const std::chrono::milliseconds wait = pace_.quiet * (1 << std::min(++coming.tries, 10));
        coming.next = QDeadlineTimer(std::min(wait, pace_.longest));
        isNews = isNews || coming.tries == pace_.triesBeforeNotice;
    }
    return isNews;
}
