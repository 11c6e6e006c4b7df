#include "events/negative_folders.h"

#include "base/background.h"
#include "base/files.h"
#include "base/single_flight.h"
#include "base/worker.h"
#include "events/event_files.h"
#include "photos/outside_inbox.h"
#include "photos/place_in_event.h"
#include "platform/app_paths/app_paths.h"

#include <QDir>
#include <sys/stat.h>
#include <unistd.h>

namespace {

const QString missingKey = "kio_missing_negatives"; // event, batch, place in it and path, in a line each

QStringList toLines(const QMap<QString, SavedPhoto> &photos) {
    QStringList lines;
    for (const SavedPhoto &photo : photos)
        lines << QStringList{photo.group.event.eventId, photo.group.batch, QString::number(photo.index), photo.path}
                     .join('\n');
    return lines;
}

// Several events may share a folder, and their numbers repeat.
QString nameOf(const SavedPhoto &photo) {
    if (photo.group.batch.isEmpty()) return photo.group.event.eventId; // all of its photos
    return nameWithoutNumber(photo.group.batch, photo.kind, photo.index, {}, "." + QFileInfo(photo.path).suffix());
}

// exFAT, as many disks for photos have it, knows no second name for a file.
bool takesLinks(const QString &photo) {
    const QByteArray file = QFile::encodeName(photo), second = file + ".new";
    return ::link(file, second) == 0 && ::unlink(second) == 0;
}

// Links by name won't do where the photos have a disk of their own: who copies the folder for the couple copies these
// as they are. And whole copies would fill the system's disk. So the folder lies in the booth's data only if the photos
// are on that disk too; and it follows them when their folder has moved.
QString usualFolder(const QString &photo, const PhotoRoot &present) {
    const bool isFit = present.isOwn ? mountPointOf(present.path) == mountPointOf(photo)
                                     : QFileInfo::exists(QFileInfo(present.path).path());
    return isFit || (present.isOwn && !takesLinks(photo)) ? present.path : negativesBeside(photo);
}

QByteArray readWhole(const QString &photo) {
    const QByteArray content = readFile(photo);
    if (content.isEmpty() || content.size() != QFileInfo(photo).size()) throw Problem(("无法读取 " + photo));
    return content;
}

// The booth's own folders get links only, since copies would fill the system's disk.
void keep(const QString &photo, const PhotoRoot &folder, const QString &name) {
    checkOutsideInbox(folder.path);
    makeRoot(folder);
    const QString target = folder.path + "/" + name, fresh = target + ".new";
    const QByteArray from = QFile::encodeName(photo), to = QFile::encodeName(fresh);
    QFile::remove(fresh);
    const bool isLinked = ::link(from, to) == 0 || (folder.isOwn && QFile::exists(photo) && ::symlink(from, to) == 0);
    if (!isLinked) return replaceFile(target, readWhole(photo));
    ::chmod(from, 0444); // a program that changes the negative in place would change the archive's photo
    moveSynced(fresh, target);
    QFile::remove(fresh); // left if the target is a link to this photo already
}

// Its disk may have another path since it was taken, where another party may have a photo of that name.
QString fileOf(const SavedPhoto &photo, const QStringList &roots) {
    if (QFileInfo(photo.path).dir().exists()) return photo.path;
    const QString now = whereItLies(photo.path, roots);
    return batchOfPhoto(now) == photo.group.batch ? now : photo.path;
}

void keepAll(const QList<FoundPhoto> &photos, const PhotoRoot &folder) {
    for (const auto &[photo, kind] : photos) {
        const QString negative = negativeOf(photo, folder.path);
        const bool isWanted = !negative.isEmpty() && QFileInfo(photo).size() > 0; // it may be deleted meanwhile
        if (isWanted && !companionsOf(photo, {folder.path}).contains(negative))
            keep(photo, folder, QFileInfo(negative).fileName());
    }
}

// Or a photo that is deleted later would stay there. What somebody has changed is his.
void clear(const QString &folder, const QList<FoundPhoto> &photos) {
    for (const auto &[photo, kind] : photos)
        if (const QString negative = negativeOf(photo, folder);
            negative != photo && companionsOf(photo, {folder}).contains(negative))
            QFile::remove(negative);
}

QList<FoundPhoto> shotsOf(const QString &eventId, const QStringList &roots) {
    QList<FoundPhoto> photos;
    for (const QString &folder : findEventFolders(eventId, roots))
        photos += photosIn(folder, {PhotoKind::Original});
    return photos;
}

// What somebody has changed there is his.
QList<SavedPhoto> missingIn(const QString &folder, const QString &eventId, const QList<FoundPhoto> &photos) {
    QList<SavedPhoto> missing;
    for (const auto &[path, kind] : photos) {
        const BatchId batch = batchOfPhoto(path).value_or(BatchId());
        const auto index = batch.isEmpty() ? std::nullopt : originalIndexInBatch(path, batch);
        if (!index || QFileInfo(path).size() == 0) continue;
        const SavedPhoto photo{.path = path, .group = {{eventId, {}}, {}, batch}, .index = *index};
        if (!QFileInfo::exists(folder + "/" + nameOf(photo))) missing << photo;
    }
    return missing;
}

} // namespace

NegativeFolders::NegativeFolders(PreferencesStore &preferences, EventService &events, EventFolders &folders,
                                 PhotoArchive &archive)
    : preferences_(preferences), events_(events), folders_(folders) {
    connect(&archive, &PhotoArchive::photoSaved, this, &NegativeFolders::copy);
    connect(&events, &EventService::eventReturned, this, &NegativeFolders::settle);
    connect(&events, &EventService::changed, this, &NegativeFolders::follow);
    follow();
    retry_.setSingleShot(true);
    retry_.setInterval(6 * folders.diskPatience());
    connect(&retry_, &QTimer::timeout, this, [this] {
        giveUpLate();
        copyMissing();
    });
    async::detach(this, rememberMissing(), [](const Problem &) {});
}

QCoro::Task<> NegativeFolders::rememberMissing() {
    co_await events_.load(); // with the settings
    const QStringList missing = preferences_.readTextList(missingKey).value_or(QStringList());
    for (const QString &lines : missing) {
        const QStringList parts = lines.split('\n');
        SavedPhoto photo{parts.value(3), {{parts.value(0), {}}, {}, parts.value(1)}};
        photo.index = parts.value(2).toInt();
        missing_.insert(nameOf(photo), photo);
    }
    giveUpLate();
    copyMissing();
}

// A couple's stick has gone with them, and the next couple's may be at the same place.
bool NegativeFolders::isLate(const SavedPhoto &photo) const {
    const Event *const event = events_.find(photo.group.event.eventId);
    const QString folder = event ? expandHome(event->negativeFolder) : QString();
    if (folder.isEmpty() || isUsual(folders_.placeOf(folder))) return false;
    const Event *const active = events_.activeEvent();
    if (active && active != event && expandHome(active->negativeFolder) == folder) return true;
    const QDateTime shot = batchTime(photo.group.batch).value_or(event->date);
    const auto edited = QDateTime::fromMSecsSinceEpoch(event->updatedAt.value_or(0)); // the folder may be new
    return std::max(shot, edited).addDays(1) < QDateTime::currentDateTime();
}

void NegativeFolders::giveUpLate(const QString &chosen) {
    const auto missing = missing_;
    for (auto photo = missing.begin(); photo != missing.end(); ++photo) {
        const QString &eventId = photo->group.event.eventId;
        if (eventId == chosen || filling_.contains(eventId) || !isLate(*photo)) continue;
        givenUp_[eventId] = "活动「" + events_.find(eventId)->name + "」的部分底片未能存入其文件夹，已停止补存";
        folders_.setProblem(EventFolders::Negatives, givenUp_[eventId]);
        setMissing(photo.key(), {});
    }
}

void NegativeFolders::copyMissing() {
    QSet<QString> events;
    for (const SavedPhoto &photo : std::as_const(missing_))
        events << photo.group.event.eventId;
    for (const QString &eventId : std::as_const(events))
        async::detach(this, copyMissingOf(eventId), [](const Problem &) {});
    if (running_ == 0) settle();
}

// Until one fails: on a full stick all of them would, each minute, beside guests. Next time the others come first, as
// it may be that photo's own fault.
QCoro::Task<> NegativeFolders::copyMissingOf(QString eventId) {
    ++running_;
    const auto end = qScopeGuard([this] {
        if (--running_ == 0) settle();
    });
    QStringList names;
    for (auto photo = missing_.cbegin(); photo != missing_.cend(); ++photo)
        if (photo->group.event.eventId == eventId) names << photo.key();
    const auto isNext = [last = failed_.take(eventId)](const QString &name) { return name > last; };
    std::stable_partition(names.begin(), names.end(), isNext);
    for (const QString &name : std::as_const(names)) {
        if (!missing_.contains(name)) continue;
        auto copying = name == eventId ? fill(eventId) : copyInTurn(missing_[name]);
        co_await copying;
        if (!missing_.contains(name)) continue;
        failed_[eventId] = name;
        co_return;
    }
}

void NegativeFolders::setMissing(const QString &name, const std::optional<SavedPhoto> &photo) {
    const auto known = missing_.constFind(name);
    const bool isKnown = known != missing_.cend();
    if (photo ? isKnown && known->path == photo->path : !isKnown) return;
    if (photo)
        missing_[name] = *photo;
    else
        missing_.remove(name);
    async::detach(this, discarded(preferences_.writeTextList(missingKey, toLines(missing_))), [](const Problem &) {});
}

void NegativeFolders::copy(const SavedPhoto &photo) {
    if (photo.kind != PhotoKind::Original) return;
    async::detach(this, photo.group.batch.isEmpty() ? fill(photo.group.event.eventId) : copyInTurn(photo),
                  [](const Problem &) {});
}

// Where the operator has named another folder, in the middle of a party or after it.
void NegativeFolders::follow() {
    for (const Event &event : events_.events()) {
        const QString folder = expandHome(event.negativeFolder), former = known_.value(event.id, folder);
        known_[event.id] = folder;
        if (former == folder) continue;
        giveUpLate(event.id);
        givenUp_.remove(event.id);
        setMissing(event.id, SavedPhoto{former, {{event.id, {}}, {}, {}}});
        copyMissing();
    }
}

QString NegativeFolders::folderOf(const QString &eventId) const {
    const Event *const event = events_.find(eventId);
    return event ? expandHome(event->negativeFolder) : QString();
}

QCoro::Task<> NegativeFolders::copyInTurn(SavedPhoto photo) {
    const QString eventId = photo.group.event.eventId, folder = folderOf(eventId), name = nameOf(photo);
    if (events_.isDeleted(eventId)) { // until it returns
        setMissing(name, photo);
        co_return;
    }
    if (folder.isEmpty() || folder == QFileInfo(photo.path).path()) {
        setMissing(name, {});
        co_return;
    }
    ++running_;
    const auto inTurn = [this, photo, folder, name] { return copyNow(photo, folder, name); };
    auto copying = copies_.run(folder, inTurn);
    co_await copying;
}

// One by one, so that new photos needn't wait for a slow stick to have all. Where one can't be copied, the others wait
// for the next try, which leaves that one aside. In a folder that the operator chose nothing is touched.
QCoro::Task<> NegativeFolders::fill(QString eventId) {
    if (events_.isDeleted(eventId) || filling_.contains(eventId)) co_return;
    filling_ << eventId;
    ++running_;
    const auto end = qScopeGuard([this, eventId] {
        filling_.remove(eventId);
        if (--running_ == 0) settle();
    });
    QString folder;
    while (folder != folderOf(eventId)) { // it may change again
        folder = folderOf(eventId);
        const QString former = missing_.value(eventId).path;
        const bool isCleared = former != folder && isUsual(folders_.placeOf(former));
        const auto compare = [=, roots = folders_.roots()] {
            const QList<FoundPhoto> photos = shotsOf(eventId, roots);
            if (isCleared) clear(former, photos);
            return missingIn(folder, eventId, photos);
        };
        auto comparing = async::inBackground(compare); // their disks may sleep
        const QList<SavedPhoto> missing = co_await comparing;
        for (const SavedPhoto &photo : missing) {
            const QString name = nameOf(photo);
            if (missing_.contains(name)) continue;
            auto copying = copyInTurn(photo);
            co_await copying;
            if (missing_.contains(name)) co_return;
            if (folder != folderOf(eventId)) break;
        }
    }
    setMissing(eventId, {});
}

// What the operator didn't choose.
bool NegativeFolders::isUsual(const PhotoRoot &folder) const {
    const QStringList roots = folders_.roots();
    return folder.isOwn || (folder.path == negativesBeside(folder.path + "/photo") &&
                            std::any_of(roots.begin(), roots.end(),
                                        [&](const QString &root) { return folder.path.startsWith(root + "/"); }));
}

// With what the event has shot before; only then its record changes.
QCoro::Task<> NegativeFolders::moveFolder(QString eventId, QString from, QString to) {
    const Event *const event = events_.find(eventId);
    if (!event || expandHome(event->negativeFolder) != from) co_return; // done by an earlier photo
    auto finding = folders_.photosOf(eventId, {PhotoKind::Original});
    const QList<FoundPhoto> photos = co_await finding;
    auto filling = async::inOwnThread([photos, place = folders_.placeOf(to)] { keepAll(photos, place); });
    co_await filling;
    known_[eventId] = to;
    auto moving = events_.moveNegatives(eventId, from, to);
    co_await moving;
    const Event *const now = events_.find(eventId);
    if (!now || now->negativeFolder != to) co_return;
    auto clearing = async::inOwnThread([photos, from] { clear(from, photos); });
    co_await clearing;
}

// Waits as long as the disk takes, or a late copy could replace a newer one.
QCoro::Task<> NegativeFolders::copyNow(SavedPhoto photo, QString folder, QString name) {
    const auto tell = [this](const QString &problem) {
        if (std::exchange(isTold_, true)) return;
        folders_.setProblem(EventFolders::Negatives, "底片未能存入活动的文件夹：" + problem);
    };
    QTimer patience;
    patience.setSingleShot(true);
    connect(&patience, &QTimer::timeout, this, [tell] { tell("磁盘没有响应"); });
    patience.start(3 * folders_.diskPatience());
    try {
        const PhotoRoot place = folders_.placeOf(folder);
        const bool mayMove = isUsual(place) && !folders_.placeOf(photo.path).isOwn;
        const auto keepNow = [photo, roots = folders_.roots(), place, name, mayMove] {
            const QString file = fileOf(photo, roots);
            const QString usual = mayMove ? usualFolder(file, place) : place.path;
            const bool isDeleted = !QFile::exists(file) && QFileInfo(file).dir().exists();
            if (!isDeleted && usual == place.path) keep(file, place, name);
            return std::pair(usual, isDeleted ? place.disk : mountPointOf(place.path));
        };
        auto copying = async::inOwnThread(keepNow);
        const auto [usual, disk] = co_await copying;
        if (usual == folder) {
            auto noting = folders_.notePlace(folder, disk);
            co_await noting;
            setMissing(name, {}); // nor an earlier shot in its place
        } else {
            patience.stop();
            auto moving = moveFolder(photo.group.event.eventId, folder, usual);
            co_await moving;
            copy(photo);
        }
    } catch (const std::exception &error) {
        tell(QString::fromUtf8(error.what()));
        setMissing(name, photo);
    }
    if (--running_ == 0) settle();
}

void NegativeFolders::settle() {
    const auto isWanted = [this](const SavedPhoto &photo) { return !events_.isDeleted(photo.group.event.eventId); };
    if (std::any_of(missing_.begin(), missing_.end(), isWanted)) {
        if (!retry_.isActive()) retry_.start();
        return;
    }
    isTold_ = false;
    folders_.setProblem(EventFolders::Negatives, QStringList(givenUp_.values()).join("；"));
}
