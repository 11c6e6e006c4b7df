/*
 * Turns files that appear in the inbox into jobs for ingest_. follow() picks the folder, watch()
 * sets folder watches on it and on the booth's own spare, and their photos go to coming_, which
 * calls takeFrom() with a folder and its photos. takeFrom() reads the folder's manifest and builds
 * one job per photo or one for a whole group, and takeOne() hands it over. The outcome goes back
 * to coming_ as taken or postponed. Slow file access runs on other threads, so some state is
 * checked again after a wait.
 */
#include "photographer/photographer_watcher.h"

#include "base/background.h"
#include "base/single_flight.h"
#include "photographer/whole_photo.h"
#include "platform/file_digest/file_digest.h"

#include <QDir>
#include <QRegularExpression>
#include <deque>

using namespace std::chrono_literals;

namespace {

// Nothing hidden: Macs put a small "._IMG_1.JPG" beside each photo on foreign disks, phones keep ".thumbnails" among
// their photos, and cards what was deleted on a computer.
bool isPhotoFile(const QString &path) {
    static const QRegularExpression form("\\.(jpe?g|png|webp|heic)\\z", QRegularExpression::CaseInsensitiveOption);
    // Only the part below the inbox is searched, so a hidden folder above it doesn't shut out all
    // photos.
    return form.match(path).hasMatch() && !path.sliced(inboxOf(path).size()).contains("/.");
}

QString openIn(const QList<PhotoRoot> &roots) {
    for (const PhotoRoot &root : roots) {
        const QString inbox = root.path + "/" + inboxName;
        // mkdir makes just the last folder of the path, so a root whose parent is missing is
        // passed over instead of being built from nothing. The booth's own root skips this, and
        // mkpath makes all of it.
        const bool isThere = !isAway(root) && (root.isOwn || QDir(root.path).exists() || QDir().mkdir(root.path));
        if (isThere && QDir().mkpath(inbox + "/done") && QDir().mkpath(inbox + "/failed")) return inbox;
    }
    throw Problem("摄影师收件箱无法写入");
}

// Some chosen photos may come first, and then the whole card: whatever folder it lies in, it is the same photo.
PhotographerJob looseJob(const QString &photo, qint64 size) {
    static const QRegularExpression odd("[^A-Za-z0-9_-]");
    PhotographerJob job;
    job.originalName = QFileInfo(photo).fileName();
    // "IMG 1.JPG" with 5000 bytes becomes "sd_IMG_1_JPG_5000".
    job.id = "sd_" + QString(job.originalName).replace(odd, "_") + "_" + QString::number(size);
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

PhotographerWatcher::PhotographerWatcher(AppConfig &config, EventFolders &folders, PhotographerIngest &ingest,
                                         SettlingFiles::Pace pace)
    : config_(config), folders_(folders), ingest_(ingest),
      coming_(pace, [this](QString folder, QStringList photos) { return takeFrom(folder, photos); }) {
    connect(&config_, &AppConfig::changed, this, [this] {
        // watched_ is empty until start() has loaded the settings, so a change during loading
        // starts nothing early.
        if (!watched_.isEmpty() && inbox() != watched_) follow();
    });
}

QCoro::Task<> PhotographerWatcher::start() {
    co_await config_.load();
    follow();
}

void PhotographerWatcher::follow() {
    // Set before watch() starts, since that compares it after its wait to see whether a later
    // follow() has replaced it.
    watched_ = inbox();
    async::detach(this, watch(watched_),
                  [](const Problem &problem) { qWarning().noquote() << "[PhotographerWatcher]" << problem.logged(); });
    emit inboxChanged();
}

// The folder is made first: one that isn't there is only looked for now and then.
QCoro::Task<> PhotographerWatcher::watch(QString wanted) {
    auto opening = openInbox();
    try {
        co_await opening;
    } catch (const std::exception &error) {
        // A failure here doesn't end the coroutine: the watches below are set up all the same.
        qWarning().noquote() << "[PhotographerWatcher] 启动失败:" << error.what();
    }
    if (wanted != watched_) co_return; // it is another one by now
    watches_.clear();
    const QString spare = folders_.fallback() + "/" + inboxName; // while the other one's disk is away
    // The set leaves one folder where both paths are equal, so its files aren't reported twice.
    for (const QString &folder : QSet{wanted, spare}) {
        watches_.push_back(std::make_unique<FolderWatch>(folder, QStringList{"done", "failed"}));
        connect(watches_.back().get(), &FolderWatch::changed, this, [this](QStringList files) {
            files.removeIf([](const QString &file) { return !isPhotoFile(file); });
            coming_.add(files);
        });
    }
    qInfo().noquote() << "[PhotographerWatcher] 已监听" << wanted;
}

QCoro::Task<QString> PhotographerWatcher::openInbox() {
    const PhotoRoot own{folders_.fallback(), true};
    const QList<PhotoRoot> all{folders_.mainRoot(), own};
    try {
        auto opening = async::withTimeout(async::inOwnThread([all] { return openIn(all); }), folders_.diskPatience());
        co_return co_await opening;
    } catch (const async::TimedOut &) { // that disk hangs
    }
    // The first attempt may still be stuck in the main root and never reach the second, so this
    // one is given the booth's own root alone.
    auto opening = async::inOwnThread([own] { return openIn({own}); });
    co_return co_await opening;
}

QCoro::Task<> PhotographerWatcher::takeFrom(QString folder, QStringList photos) {
    struct Seen {
        std::optional<DeliveryManifest> manifest;
        bool isManifestNew = false; // it may still be coming
        QString problem;            // with it
        QList<qint64> sizes;
    };
    const auto look = [folder, photos, quiet = coming_.pace().quiet] {
        Seen seen;
        const QFileInfo manifest(folder + "/" + manifestName);
        // The distance counts in both directions, so a file stamped slightly ahead of the booth's
        // clock is new too, while one stamped far ahead isn't held back until then.
        seen.isManifestNew = manifest.exists() &&
                             std::abs(manifest.lastModified().msecsTo(QDateTime::currentDateTime())) < quiet.count();
        for (const QString &photo : photos)
            seen.sizes << QFileInfo(photo).size();
        try {
            seen.manifest = readManifest(folder);
        } catch (const std::exception &error) {
            seen.problem = Problem::of(error).text();
        }
        return seen;
    };
    auto looking = async::inBackground(look);
    const Seen seen = co_await looking;
    if (seen.isManifestNew) co_return;
    if (!seen.problem.isEmpty()) {
        postpone(photos, seen.problem);
        co_return;
    }
    if (seen.manifest && seen.manifest->isGroup) {
        PhotographerJob job = seen.manifest->wishes;
        for (const QString &name : seen.manifest->photos)
            job.photos << folder + "/" + name;
        // Photos of the manifest that weren't handed over in this call count too: the group goes
        // in as one job, and only when each of them has settled.
        const bool isComplete =
            !job.photos.isEmpty() && std::all_of(job.photos.begin(), job.photos.end(),
                                                 [this](const QString &photo) { return coming_.isSettled(photo); });
        if (!isComplete) co_return;
        auto taking = takeOne(job);
        co_await taking;
        co_return;
    }
    std::deque<QCoro::Task<>> takes; // two at once: each mostly waits for the disk
    for (int i = 0; i < photos.size(); ++i) {
        const QString &photo = photos[i];
        if (!coming_.isSettled(photo)) continue; // somebody has written to it meanwhile
        PhotographerJob job = seen.manifest ? listedJob(*seen.manifest, photo) : looseJob(photo, seen.sizes[i]);
        job.photos = {photo};
        takes.push_back(takeOne(job));
        // With three photos, 1 and 2 start, 3 starts once 1 is done, and the loop then waits for
        // 2; 3 is awaited below.
        if (takes.size() < 2) continue;
        co_await takes.front();
        takes.pop_front();
    }
    for (auto &taking : takes)
        co_await taking;
}

QCoro::Task<> PhotographerWatcher::takeOne(PhotographerJob job) {
    job.receivedAt = QDateTime::currentDateTime();
    QString reason;
    // The first round keeps the id as it came. Only otherPhoto leads to the second, where part of
    // the file's digest sets two photos with equal ids apart; other errors end the loop.
    for (const bool isOther : {false, true}) {
        if (isOther) { // cameras and phones give a name more than once
            auto reading = async::inBackground([photo = job.photos.first()] { return QString(sha256OfFile(photo)); });
            const QString digest = co_await reading;
            job.id += "-" + digest.left(12);
        }
        try {
            auto taking = ingest_.take(job);
            co_await taking;
            coming_.taken(job.photos);
            co_return;
        } catch (const std::exception &error) {
            const Problem problem = Problem::of(error);
            reason = problem.text();
            if (problem.code() == PhotographerIngest::otherEvent) {
                // Reported to coming_ as taken rather than postponed, so this refusal doesn't go
                // through postpone() and its retries.
                coming_.taken(job.photos);
                qInfo().noquote() << "[PhotographerWatcher]" << job.photos.join(" ") << reason;
                emit failed(reason); // the same words for all of a card
                co_return;
            }
            if (problem.code() != PhotographerIngest::otherPhoto) break;
        }
    }
    postpone(job.photos, reason);
}

void PhotographerWatcher::postpone(const QStringList &photos, const QString &reason) {
    // A false from coming_ keeps the failure silent.
    if (!coming_.postpone(photos)) return;
    qWarning().noquote() << "[PhotographerWatcher] 处理" << photos.join(" ") << "失败:" << reason;
    // Three photos that begin with IMG_1.JPG are told as "IMG_1.JPG +2".
    const QString others = photos.size() > 1 ? QStringLiteral(" +%1").arg(photos.size() - 1) : QString();
    emit failed(QFileInfo(photos.first()).fileName() + others + "：" + reason);
}
