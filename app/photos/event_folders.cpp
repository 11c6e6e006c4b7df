/*
 * Decides where an event's photos are kept, and searches the places where photos have been kept
 * before. Making a folder runs in a worker and falls back to the booth's data when the disk
 * doesn't answer; the root and its mount point are then remembered in the preferences, so that a
 * pulled disk can be recognised later. The searches share one helper that asks the roots side by
 * side and returns one answer for each, in the order of roots(). Problems are kept by place and
 * announced only when they change.
 */
#include "photos/event_folders.h"

#include "base/worker.h"
#include "photos/outside_inbox.h"
#include "platform/app_paths/app_paths.h"

#include <QStandardPaths>
#include <unistd.h>

namespace {

const QString rootsKey = "kio_photo_roots";   // all that ever held photos, each with its disk in a second line
const QString placesKey = "kio_event_places"; // in the same form, folders that events name
const QString rootName = QStringLiteral("晴岚映像拍摄记录");

// An unknown folder yields an empty disk, which isAway never takes for a pulled one.
QString diskIn(const QList<PhotoRoot> &known, const QString &folder) {
    const auto found =
        std::find_if(known.begin(), known.end(), [&](const PhotoRoot &one) { return one.path == folder; });
    return found == known.end() ? QString() : found->disk;
}

} // namespace

EventFolders::EventFolders(AppConfig &config, PreferencesStore &preferences, KnownEvents &events,
                           const QString &dataFolder, std::chrono::milliseconds diskPatience)
    : config_(config), preferences_(preferences), events_(events), dataFolder_(dataFolder),
      diskPatience_(diskPatience) {}

QString EventFolders::ownChoice() const { return expandHome(config_.settings().storageRoot.trimmed()); }

QString EventFolders::fallback() const { return dataFolder_ + "/" + rootName; }

QStringList EventFolders::usedRoots() const {
    QStringList roots;
    for (const PhotoRoot &root : remembered(rootsKey))
        roots << root.path;
    return roots;
}

QString EventFolders::diskOf(const QString &root) const { return diskIn(remembered(rootsKey), root); }

// Each entry is the folder, a line break and its disk: "/mnt/a/shots\n/mnt/a" gives that path and
// "/mnt/a". An entry without a second line gives an empty disk.
QList<PhotoRoot> EventFolders::remembered(const QString &key) const {
    QList<PhotoRoot> folders;
    for (const QString &lines : preferences_.readTextList(key).value_or(QStringList()))
        folders << PhotoRoot{lines.section('\n', 0, 0), false, lines.section('\n', 1)};
    return folders;
}

// Keeps one entry for each folder: a new disk replaces the old entry and moves the folder to the
// end. An unchanged pair costs no write.
QCoro::Task<> EventFolders::remember(QString key, QString folder, QString disk) {
    const QString lines = folder + "\n" + disk;
    QStringList known = preferences_.readTextList(key).value_or(QStringList());
    if (known.contains(lines)) co_return;
    known.removeIf([&](const QString &other) { return other.section('\n', 0, 0) == folder; });
    auto remembering = preferences_.writeTextList(key, known << lines);
    co_await remembering;
}

// The slash keeps a neighbour out: with data in "/data", "/data/composites" is the booth's own and
// "/data2/x" is not.
PhotoRoot EventFolders::placeOf(const QString &folder) const {
    return {folder, folder.startsWith(dataFolder_ + "/"), diskIn(knownPlaces(), folder)};
}

QList<PhotoRoot> EventFolders::knownPlaces() const { return remembered(placesKey); }

QCoro::Task<> EventFolders::notePlace(QString folder, QString disk) {
    // An empty disk would overwrite a known one, and the booth's own folders need no disk
    // remembered.
    if (disk.isEmpty() || placeOf(folder).isOwn) co_return;
    auto remembering = remember(placesKey, folder, disk);
    co_await remembering;
}

// Only the default root is marked as the booth's own, so that folders above it are made too. For
// the operator's choice they must exist already, and its remembered disk is checked.
PhotoRoot EventFolders::mainRoot() const {
    const QString path = roots().first();
    return ownChoice().isEmpty() ? PhotoRoot{path, true} : PhotoRoot{path, false, diskOf(path)};
}

// An empty path returns to the default without any check. Otherwise everything that can refuse the
// folder runs before the setting is changed.
QCoro::Task<bool> EventFolders::setMainRoot(QString path) {
    if (!path.isEmpty()) { // its disk may be pulled before the first photo
        const auto find = [path] {
            checkOutsideInbox(path);
            // Asks about a file that would lie directly in the folder, to learn whether the folder
            // is part of an event.
            if (eventOfFile(path + "/new")) throw Problem("该文件夹属于某个活动", folderTaken);
            return mountPointOf(path);
        };
        auto finding = async::withTimeout(async::inOwnThread(find), diskPatience_, "磁盘没有响应");
        const QString disk = co_await finding;
        // Remembered before the setting is saved, so that mainRoot already knows the disk when it
        // first returns this path.
        auto remembering = remember(rootsKey, path, disk);
        co_await remembering;
    }
    auto saving = config_.change([path](Settings &settings) { settings.storageRoot = path; });
    co_return co_await saving;
}

// removeDuplicates keeps the first occurrence, so the current main root stays first, as mainRoot
// requires, and the fallback follows it.
QStringList EventFolders::roots() const {
    const QString documents = QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation);
    QStringList roots{ownChoice().isEmpty() ? documents + "/" + rootName : ownChoice(), fallback()};
    roots += usedRoots();
    roots.removeDuplicates();
    return roots;
}

// Must keep the length and order of roots(), because album matches answers to roots by index.
QList<PhotoRoot> EventFolders::knownRoots() const {
    QList<PhotoRoot> known;
    for (const QString &root : roots())
        known << PhotoRoot{root, false, diskOf(root)};
    return known;
}

QStringList EventFolders::photoRoots() const {
    QStringList roots = this->roots() << dataFolder_ + "/composites";
    roots += events_.compositeFolders();
    roots.removeDuplicates();
    return roots;
}

QCoro::Task<QString> EventFolders::ensure(EventManifest event) {
    co_await config_.load();
    co_await events_.load();
    if (events_.isDeleted(event.eventId)) throw Problem("活动已删除");
    // Only these two may receive a new folder; roots remembered from earlier are searched but not
    // written to here.
    const QList<PhotoRoot> roots{mainRoot(), {fallback(), true}};
    const char *const problem = "磁盘没有响应";
    try {
        // Only a timeout leads to the fallback below. A disk that refuses at once is dealt with in
        // ensureEventFolder, which goes on to the next root by itself.
        auto making = async::withTimeout(ensureIn(event, roots, QString()), diskPatience_, problem);
        co_return co_await making;
    } catch (const async::TimedOut &) { // it goes on, and when the disk answers, the next guest's photos go there
    }
    // Stands after the handler because C++ allows no co_await inside a catch block.
    auto making = ensureFallback(event, problem);
    co_return co_await making;
}

QCoro::Task<QString> EventFolders::ensureFallback(EventManifest event, QString reason) {
    const QList<PhotoRoot> roots{{fallback(), true}};
    auto making = ensureIn(event, roots, reason);
    co_return co_await making;
}

QCoro::Task<QString> EventFolders::ensureIn(EventManifest event, QList<PhotoRoot> roots, QString reason) {
    // The mark is read here, so that the worker doesn't touch events_.
    const auto make = [event, roots, mark = events_.folderMarkOf(event.eventId)] {
        return ensureEventFolder(event, roots, mark);
    };
    // The key is the first root, so the fallback made after a timeout doesn't share a key with the
    // main root's making that still hangs.
    auto making = making_.run(roots.first().path, [make] { return async::inOwnThread(make); });
    const EventFolder folder = co_await making;
    auto remembering = remember(rootsKey, folder.root, folder.disk);
    co_await remembering;
    // With the fallback as the only root, ensureEventFolder doesn't see that the folder lies
    // elsewhere, so the caller's reason takes precedence.
    const QString problem = reason.isEmpty() ? folder.problem : reason;
    setProblem(Photos, problem.isEmpty() ? QString() : "照片正保存到备用文件夹 " + folder.path + "（" + problem + "）");
    co_return folder.path;
}

// A place without a problem reads as empty, so clearing it twice, or reporting the same text with
// each photo, neither logs nor signals again.
void EventFolders::setProblem(Place place, const QString &problem) {
    if (problem == problems_.value(place)) return;
    if (problem.isEmpty()) {
        problems_.remove(place);
    } else {
        problems_[place] = problem;
        qWarning().noquote() << "[EventFolders] ⚠️" << problem;
    }
    emit problemChanged(problem, place);
}

// One root doesn't wait for the others' disks. Nothing comes from one that doesn't answer.
template <class Search>
auto EventFolders::inEachRoot(Search search)
    -> QCoro::Task<QList<std::optional<std::invoke_result_t<Search, PhotoRoot>>>> {
    using Found = std::invoke_result_t<Search, PhotoRoot>;
    // All searches are started before the first is awaited; awaiting each as it is made would add
    // up the waits.
    std::vector<QCoro::Task<Found>> searches;
    for (const PhotoRoot &root : knownRoots()) {
        const auto searchHere = [search, root] { return search(root); };
        searches.push_back(async::withTimeout(async::inOwnThread(searchHere), 3 * diskPatience_, "磁盘没有响应"));
    }
    QList<std::optional<Found>> answers;
    for (auto &searching : searches) {
        std::optional<Found> answer;
        try {
            answer = co_await searching;
        } catch (const async::TimedOut &) {
        }
        // Added even when empty, so that answer i belongs to root i. Errors other than a timeout
        // end the whole search.
        answers << answer;
    }
    co_return answers;
}

QCoro::Task<QList<FoundPhoto>> EventFolders::photosOf(QString eventId, QList<PhotoKind> kinds) {
    const auto search = [eventId, kinds](const PhotoRoot &root) {
        QList<FoundPhoto> found;
        for (const QString &folder : findEventFolders(eventId, {root.path}))
            found += photosIn(folder, kinds);
        return found;
    };
    auto searching = inEachRoot(search);
    const QList<std::optional<QList<FoundPhoto>>> answers = co_await searching;
    QList<FoundPhoto> photos;
    // A root that didn't answer adds nothing, and the caller isn't told.
    for (const auto &found : answers)
        photos += found.value_or(QList<FoundPhoto>());
    co_return photos;
}

// The folder name only narrows the search, as it may end in a mark or an id; the name in the
// manifest decides. For "a", a folder "ab" is listed too, then dropped. An event with folders in
// several roots appears more than once.
QCoro::Task<QStringList> EventFolders::eventsNamed(QString name) {
    const auto search = [name](const PhotoRoot &root) {
        QStringList ids;
        const QString folderName = eventFolderName({{}, name});
        for (const QFileInfo &folder : QDir(root.path).entryInfoList({folderName + "*"}, QDir::Dirs))
            if (const auto event = readEventManifest(folder.filePath()); event && event->eventName == name)
                ids << event->eventId;
        return ids;
    };
    auto searching = inEachRoot(search);
    const QList<std::optional<QStringList>> answers = co_await searching;
    QStringList ids;
    for (const auto &found : answers)
        ids += found.value_or(QStringList());
    co_return ids;
}

QCoro::Task<EventFolders::Album> EventFolders::album(QList<PhotoKind> kinds) {
    co_await events_.load();
    const auto scan = [kinds](const PhotoRoot &root) -> std::optional<QList<AlbumFolder>> {
        std::ignore = ::nice(10); // this thread only: guests at the booth come first
        // Without this, a pulled disk would look like an empty root instead of a missing one.
        if (isAway(root)) return {};
        return albumFolders(root.path, kinds);
    };
    // Taken right before the search with no wait in between, so that both see the same roots.
    const QStringList roots = this->roots();
    auto scanning = inEachRoot(scan);
    const QList<std::optional<std::optional<QList<AlbumFolder>>>> answers = co_await scanning;
    Album album;
    // The outer optional is empty after a timeout, the inner one for a pulled disk; both end up
    // among the missing.
    for (qsizetype i = 0; i < answers.size(); ++i)
        if (const auto found = answers[i].value_or(std::nullopt))
            album.folders += *found;
        else
            album.missing << roots[i];
    album.folders.removeIf([&](const AlbumFolder &folder) {
        const QString &eventId = folder.event.eventId;
        const bool isRoot = eventId.isEmpty() && roots.contains(folder.path); // in another one
        return isRoot || events_.isDeleted(eventId);
    });
    // Newest first; folders of the same date keep the order of their roots.
    std::stable_sort(album.folders.begin(), album.folders.end(),
                     [](const auto &a, const auto &b) { return a.date > b.date; });
    co_return album;
}

QCoro::Task<EventFolders::ShotCounts> EventFolders::countShots() {
    struct Shots {
        QHash<QString, QSet<QString>> ofEvent;
        bool isAway;
    };
    // The members are filled from left to right, so isAway is asked after the search and notices a
    // disk pulled meanwhile.
    const auto search = [](const PhotoRoot &root) { return Shots{shotsBelow(root.path), isAway(root)}; };
    auto searching = inEachRoot(search);
    const QList<std::optional<Shots>> answers = co_await searching;
    ShotCounts counts;
    // Sets, so that a shot found in two roots counts once: {1, 2} and {2, 3} make 3, not 4.
    QHash<QString, QSet<QString>> shots;
    for (const auto &found : answers) {
        // What was found below a pulled disk's path still counts, but the result is marked
        // incomplete.
        if (!found || found->isAway) counts.isComplete = false;
        if (!found) continue;
        for (auto event = found->ofEvent.begin(); event != found->ofEvent.end(); ++event)
            shots[event.key()] += *event;
    }
    for (auto event = shots.begin(); event != shots.end(); ++event)
        counts.ofEvent[event.key()] = event->size();
    co_return counts;
}
