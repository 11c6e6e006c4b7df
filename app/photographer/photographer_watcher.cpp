#include "photographer/photographer_watcher.h"

#include "base/background.h"
#include "base/single_flight.h"
#include "photographer/whole_photo.h"
#include "platform/file_digest/file_digest.h"

#include <QDir>
#include <QRegularExpression>

using namespace std::chrono_literals;

namespace {

// Macs put a small "._IMG_1.JPG" beside each photo on foreign disks.
bool isPhotoFile(const QString &path) {
    static const QRegularExpression form("/[^./][^/]*\\.(jpe?g|png|webp|heic)\\z",
                                         QRegularExpression::CaseInsensitiveOption);
    return form.match(path).hasMatch();
}

QString openIn(const QList<PhotoRoot> &roots) {
    for (const PhotoRoot &root : roots) {
        const QString inbox = root.path + "/" + inboxName;
        const bool isThere = !isAway(root) && (root.isOwn || QDir(root.path).exists() || QDir().mkdir(root.path));
        if (isThere && QDir().mkpath(inbox + "/done") && QDir().mkpath(inbox + "/failed")) return inbox;
    }
    throw Problem("摄影师收件箱无法写入");
}

PhotographerJob looseJob(const QString &photo, qint64 size) {
    static const QRegularExpression odd("[^A-Za-z0-9_-]");
    PhotographerJob job;
    QString path = photo.mid(inboxOf(photo).size() + 1);
    job.id = "sd_" + path.replace(odd, "_") + "_" + QString::number(size);
    job.originalName = QFileInfo(photo).fileName();
    return job;
}

PhotographerJob listedJob(const DeliveryManifest &manifest, const QString &photo) {
    const QString name = QFileInfo(photo).fileName();
    PhotographerJob job = manifest.wishes;
    job.id = manifest.idOf(name);
    if (manifest.photos != QStringList{name}) { // what was said of one photo can't hold for several
        job.originalName.clear();
        job.photoId.clear();
        job.photoNumber.clear();
        job.sourceNumber.clear();
    }
    if (job.originalName.isEmpty()) job.originalName = name;
    return job;
}

} // namespace

// What lies in one folder of the inbox.
struct PhotographerWatcher::Seen {
    QMap<QString, std::pair<qint64, QDateTime>> photos; // size and time of those that are there
    std::optional<DeliveryManifest> manifest;
    bool isManifestNew = false; // it may still be coming
    QString problem;            // with the manifest
};

PhotographerWatcher::PhotographerWatcher(AppConfig &config, EventFolders &folders, PhotographerIngest &ingest)
    : PhotographerWatcher(config, folders, ingest, Pace()) {}

PhotographerWatcher::PhotographerWatcher(AppConfig &config, EventFolders &folders, PhotographerIngest &ingest,
                                         Pace pace)
    : config_(config), folders_(folders), ingest_(ingest), pace_(pace) {
    timer_.setSingleShot(true);
    connect(&timer_, &QTimer::timeout, this, [this] {
        if (!isChecking_)
            async::detach(this, check(), [](const Problem &problem) {
                qWarning().noquote() << "[PhotographerWatcher]" << problem.logged();
            });
    });
    connect(&config_, &AppConfig::changed, this, [this] {
        if (!watches_.empty() && inbox() != watched_) follow();
    });
}

QCoro::Task<> PhotographerWatcher::start() {
    co_await config_.load();
    follow();
}

// Photos also come into the booth's own inbox, when the disk of the other one is away.
void PhotographerWatcher::follow() {
    watched_ = inbox();
    watches_.clear();
    QStringList inboxes{watched_, folders_.fallback() + "/" + inboxName};
    inboxes.removeDuplicates();
    for (const QString &folder : inboxes) {
        watches_.push_back(std::make_unique<FolderWatch>(folder, QStringList{"done", "failed"}));
        connect(watches_.back().get(), &FolderWatch::changed, this, &PhotographerWatcher::hear);
    }
    qInfo().noquote() << "[PhotographerWatcher] 已监听" << watched_;
    async::detach(this, discarded(openInbox()), [](const Problem &problem) {
        qWarning().noquote() << "[PhotographerWatcher] 启动失败:" << problem.logged();
    });
    emit inboxChanged();
}

QCoro::Task<QString> PhotographerWatcher::openInbox() {
    const PhotoRoot own{folders_.fallback(), true};
    const QList<PhotoRoot> all{folders_.mainRoot(), own};
    try {
        auto opening = async::withTimeout(async::inOwnThread([all] { return openIn(all); }), folders_.diskPatience());
        co_return co_await opening;
    } catch (const async::TimedOut &) { // that disk hangs
    }
    auto opening = async::inOwnThread([own] { return openIn({own}); });
    co_return co_await opening;
}

void PhotographerWatcher::hear(const QStringList &files) {
    for (const QString &file : files)
        if (isPhotoFile(file)) coming_[file] = {.next = QDeadlineTimer(pace_.quiet)};
    wake();
}

void PhotographerWatcher::wake() {
    if (coming_.isEmpty() || isChecking_) return;
    qint64 soonest = pace_.longest.count();
    for (const Coming &photo : qAsConst(coming_))
        soonest = std::min(soonest, photo.next.remainingTime());
    timer_.start(std::chrono::milliseconds(soonest));
}

QCoro::Task<> PhotographerWatcher::check() {
    isChecking_ = true;
    const auto end = qScopeGuard([this] {
        isChecking_ = false;
        wake();
    });
    QMap<QString, QStringList> due; // by folder
    for (auto photo = coming_.begin(); photo != coming_.end(); ++photo)
        if (photo->next.hasExpired()) due[QFileInfo(photo.key()).path()] << photo.key();
    for (auto folder = due.begin(); folder != due.end(); ++folder) {
        const auto look = [path = folder.key(), photos = folder.value(), quiet = pace_.quiet] {
            Seen seen;
            for (const QString &photo : photos)
                if (const QFileInfo file(photo); file.exists()) seen.photos[photo] = {file.size(), file.lastModified()};
            const QFileInfo manifest(path + "/" + manifestName);
            seen.isManifestNew =
                manifest.exists() &&
                std::abs(manifest.lastModified().msecsTo(QDateTime::currentDateTime())) < quiet.count();
            try {
                seen.manifest = readManifest(path);
            } catch (const std::exception &error) {
                seen.problem = Problem::of(error).text();
            }
            return seen;
        };
        auto looking = async::inBackground(look);
        const Seen seen = co_await looking;
        for (const QString &photo : folder.value())
            if (!seen.photos.contains(photo)) coming_.remove(photo);
        auto taking = takeFrom(folder.key(), seen);
        co_await taking;
    }
}

QCoro::Task<> PhotographerWatcher::takeFrom(QString folder, Seen seen) {
    QStringList ready;
    for (auto photo = seen.photos.begin(); photo != seen.photos.end(); ++photo) {
        const auto &[size, changed] = *photo;
        Coming &coming = coming_[photo.key()];
        coming.isQuiet = size > 0 && coming.size == size && coming.changed == changed && !seen.isManifestNew;
        if (coming.size != size || coming.changed != changed) coming.tries = 0;
        coming.size = size;
        coming.changed = changed;
        coming.next = QDeadlineTimer(pace_.quiet);
        if (coming.isQuiet) ready << photo.key();
    }
    if (!seen.problem.isEmpty()) {
        postpone(ready, seen.problem);
        co_return;
    }
    if (seen.manifest && seen.manifest->isGroup) {
        PhotographerJob job = seen.manifest->wishes;
        for (const QString &name : seen.manifest->photos)
            job.photos << folder + "/" + name;
        const bool isComplete =
            !job.photos.isEmpty() && std::all_of(job.photos.begin(), job.photos.end(),
                                                 [this](const QString &photo) { return coming_.value(photo).isQuiet; });
        if (!isComplete) co_return;
        auto taking = takeOne(job);
        co_await taking;
        co_return;
    }
    for (const QString &photo : ready) {
        if (!coming_.value(photo).isQuiet) continue; // somebody has written to it meanwhile
        PhotographerJob job =
            seen.manifest ? listedJob(*seen.manifest, photo) : looseJob(photo, seen.photos[photo].first);
        job.photos = {photo};
        auto taking = takeOne(job);
        co_await taking;
    }
}

QCoro::Task<> PhotographerWatcher::takeOne(PhotographerJob job) {
    job.receivedAt = QDateTime::currentDateTime();
    const auto forget = [this, photos = job.photos] { // but for those that somebody has written to meanwhile
        for (const QString &photo : photos)
            if (coming_.value(photo).isQuiet) coming_.remove(photo);
    };
    QString reason;
    for (const bool isOther : {false, true}) {
        if (isOther) { // cameras and phones give a name more than once
            auto reading = async::inBackground([photo = job.photos.first()] { return QString(sha256OfFile(photo)); });
            const QString digest = co_await reading;
            job.id += "-" + digest.left(12);
        }
        try {
            auto taking = ingest_.take(job);
            co_await taking;
            forget();
            co_return;
        } catch (const std::exception &error) {
            const Problem problem = Problem::of(error);
            reason = problem.text();
            if (problem.code() != PhotographerIngest::otherPhoto) break;
        }
    }
    postpone(job.photos, reason);
}

void PhotographerWatcher::postpone(const QStringList &photos, const QString &reason) {
    for (const QString &photo : photos) {
        Coming &coming = coming_[photo];
        const std::chrono::milliseconds wait = pace_.quiet * (1 << std::min(++coming.tries, 10));
        coming.next = QDeadlineTimer(std::min(wait, pace_.longest));
        if (coming.tries != pace_.triesBeforeNotice) continue;
        qWarning().noquote() << "[PhotographerWatcher] 处理" << photo << "失败:" << reason;
        emit failed(QFileInfo(photo).fileName() + "：" + reason);
    }
}
