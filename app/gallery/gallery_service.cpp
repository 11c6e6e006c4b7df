/*
 * Keeps one list of finished prints in step with the disks. A scan reads the places in threads,
 * compares what it found with the list in another thread and then swaps the new list in; views
 * hear either one reset or the single changes. Between scans, a composite saved or removed, or a
 * changed count, has just that print read again. Its path also goes into touched_, so that a scan
 * under way reads the file afresh when it compares. The same list serves to find the file for
 * which a finished print job counts.
 */
#include "gallery/gallery_service.h"

#include "base/worker.h"

#include <QDir>

using namespace std::chrono_literals;

namespace {

// A difference of 100 is still told print by print; from 101 on, show() sends a single reset
// instead.
constexpr size_t fewChanges = 100; // of which views hear one by one

void log(const QString &line) { qInfo().noquote() << "[Gallery]" << line; }

using Change = std::pair<GalleryItemRef, GalleryItemRef>;

// What a reading means for the list. Each change has the old item first and the new one second: if
// the list held a, b and c, and the folders now hold a, an altered b and d, the changes are (b,
// altered b), (null, d) and (c, null).
struct Difference {
    GalleryItems now; // keeps the old item of each unchanged print
    std::vector<Change> changes;
};

// `touched` are the prints that may have changed since `now` was read.
Difference differenceOf(const GalleryItems &before, GalleryItems now, const QSet<QString> &touched) {
    // A touched print may have been written or removed after its folder was scanned, so the scan's
    // item is taken out and the file read again. A file that is no print any more gives null and
    // stays out.
    if (!touched.isEmpty()) {
        QHash<QString, GalleryItemRef> scanned;
        std::erase_if(now, [&](const GalleryItemRef &print) {
            if (!touched.contains(print->path())) return false;
            scanned[print->path()] = print;
            return true;
        });
        for (const QString &path : touched)
            if (const GalleryItemRef print = readPrint(path, scanned.value(path))) now.push_back(print);
    }
    // Starts as the old list and shrinks as the new prints claim their old items. What remains
    // after the loop was not found again and goes out as lost.
    QHash<std::pair<QString, QString>, GalleryItemRef> left;
    left.reserve(qsizetype(before.size()));
    for (const GalleryItemRef &print : before)
        left.insert({print->folder, print->name}, print);
    Difference difference;
    for (GalleryItemRef &print : now) {
        // take() gives null for a print that the old list didn't have, which makes it a new one.
        // An equal print keeps its old item, so it stays the same object through a scan.
        const GalleryItemRef old = left.take({print->folder, print->name});
        if (old && *old == *print)
            print = old;
        else
            difference.changes.emplace_back(old, print);
    }
    for (const GalleryItemRef &lost : std::as_const(left))
        difference.changes.emplace_back(lost, nullptr);
    difference.now = std::move(now);
    return difference;
}

// Makes a task of a scan's future, as withTimeout needs one. The coroutine holds the future by
// value, and the pass after a timeout waits for the same scan once more.
QCoro::Task<ScannedFolders> resultOf(QFuture<ScannedFolders> scan) { co_return co_await scan; }

} // namespace

GalleryService::GalleryService(EventService &events, EventFolders &folders, CompositeStore &composites,
                               GallerySidecars &sidecars, PrintHistoryStore &history, QString cacheFile)
    : events_(events), folders_(folders), sidecars_(sidecars), history_(history), cacheFile_(std::move(cacheFile)) {
    // Saved and removed take the same way: reading the path again shows whether there is a print.
    const auto followOne = [this](const QString &, const QString &path) { followPrint(path); };
    connect(&composites, &CompositeStore::compositeSaved, this, followOne);
    connect(&composites, &CompositeStore::compositeRemoved, this, followOne);
    connect(&sidecars_, &GallerySidecars::countChanged, this, &GalleryService::followPrint);
    // A disk that comes back brings its prints.
    connect(&disks_, &PluggedDisks::changed, this, [this] {
        // Before the first list there is nothing to bring up to date; the first refresh asks the
        // disks anyway.
        if (hasList_) async::detach(this, lookAgain(), [](const Problem &problem) { log(problem.logged()); });
    });
}

QList<GalleryPlace> GalleryService::places() const {
    QList<GalleryPlace> places;
    for (const QString &root : folders_.roots())
        places << GalleryPlace{root, true};
    // A photo root that is also a root would be read twice. The comparison covers isRoot as well,
    // so the search has to ask for the entry with true.
    for (const QString &path : folders_.photoRoots())
        if (!places.contains(GalleryPlace{path, true})) places << GalleryPlace{path, false};
    return places;
}

QCoro::Task<> GalleryService::refresh() {
    return scans_.run([this] { return scan(false); });
}

// A scan that runs already may have passed what has changed.
QCoro::Task<> GalleryService::lookAgain() {
    co_await scans_.settled();
    co_await refresh();
}

QCoro::Task<> GalleryService::readAnew() {
    // A plain scan under way still relies on remembered folders, so it has to end before the full
    // reading starts.
    co_await scans_.settled();
    favourites_.clear();
    auto reading = scans_.run([this] { return scan(true); });
    co_await reading;
}

// Bridges the time until the disks have answered with the list of the last run. If the cache
// yields nothing, hasList_ stays false and the list counts as loading until the scan has a result
// of its own.
QCoro::Task<> GalleryService::showRemembered() {
    const auto read = [file = cacheFile_] { return readScan(file); };
    auto reading = async::inWorker(read);
    const ScannedFolders folders = co_await reading;
    if (folders.isEmpty()) co_return;
    auto showing = show(folders, true);
    co_await showing;
}

QCoro::Task<> GalleryService::scan(bool everything) {
    QElapsedTimer timer;
    timer.start();
    co_await events_.load();
    // Cleared before this scan reads a folder: what changed earlier is on the disk by now, and
    // what changes from here on is collected for show().
    touched_.clear();
    if (!hasList_ && !everything) co_await showRemembered();
    QHash<QString, QString> eventsByFolder;
    for (const Event &event : events_.events())
        eventsByFolder[eventFolderName({event.id, event.name})] = event.id;

    // The threads share this copy, since show() may replace scanned_ while they read. With
    // `everything` it is empty, so no folder can pass as unchanged.
    const auto known = std::make_shared<const ScannedFolders>(everything ? ScannedFolders() : scanned_);
    const QList<GalleryPlace> places = this->places();
    std::vector<async::Shared<ScannedFolders>> scans; // no disk waits for another
    for (const GalleryPlace &place : places) {
        const auto scanThis = [place, known, eventsByFolder] { return scanPlace(place, *known, eventsByFolder); };
        scans.emplace_back(async::inOwnThread(scanThis));
    }
    // What comes soon is shown soon. What a disk that hangs holds stays as it was.
    const std::array<std::chrono::milliseconds, 2> patiences{2s, 3 * folders_.diskPatience()};
    // Both passes wait for the same scans. The first gives them two seconds together, the second
    // starts a new deadline of three times the disks' patience, and `found` is built anew in each.
    for (const std::chrono::milliseconds patience : patiences) {
        const QDeadlineTimer deadline(patience);
        ScannedFolders found;
        bool isComplete = true;
        for (size_t i = 0; i < scans.size(); ++i) {
            try {
                // The deadline belongs to the pass, not to the place: if the first place takes 1.5
                // of the 2 seconds, 0.5 are left for the others. Once it is over, 1 ms still lets
                // a scan that has ended hand in its result.
                const std::chrono::milliseconds rest(std::max<qint64>(deadline.remainingTime(), 1));
                auto waiting = async::withTimeout(resultOf(scans[i].future()), rest);
                const ScannedFolders inPlace = co_await waiting;
                found.insert(inPlace);
            } catch (const async::TimedOut &) {
                isComplete = false;
                const QString place = places[qsizetype(i)].path;
                // Without its old folders, the prints of a silent disk would go out as lost. The
                // slashes keep neighbours apart: /photos/a takes in itself and /photos/a/b, but
                // not /photos/ab.
                for (auto folder = scanned_.constBegin(); folder != scanned_.constEnd(); ++folder)
                    if ((folder.key() + "/").startsWith(place + "/")) found[folder.key()] = *folder;
            }
        }
        // After the last pass the list counts as whole even if a disk is still silent, or it would
        // be loading forever.
        const bool isLast = isComplete || patience == patiences.back();
        auto showing = show(found, isLast);
        co_await showing;
        if (isComplete) break;
        log("⚠️ 有磁盘没有响应，其照片稍后补录");
    }
    log(QStringLiteral("📸 扫描完成 %1 张 （%2ms）").arg(prints_.size()).arg(timer.elapsed()));
    const auto remember = [file = cacheFile_, folders = scanned_] {
        QDir().mkpath(QFileInfo(file).path());
        writeScan(file, folders);
    };
    auto remembering = async::inWorker(remember);
    try {
        co_await remembering;
    } catch (const std::exception &problem) { // the next start takes longer, that's all
        log("⚠️ 照片列表缓存未能写入: " + Problem::of(problem).logged());
    }
}

// Compares in a thread, then takes over folders, prints and flags with no wait in between, so that
// nobody meets a half-changed state.
QCoro::Task<> GalleryService::show(ScannedFolders folders, bool isWhole) {
    Difference difference;
    // While the comparison runs, follow() may alter prints_, on whose copy it works. The path is
    // in touched_ then, and the comparison starts over from the current list.
    do {
        const QSet<QString> touched = std::exchange(touched_, {});
        const auto compare = [before = prints_, folders, touched] {
            return differenceOf(before, printsIn(folders), touched);
        };
        auto comparing = async::inOwnThread(compare);
        difference = co_await comparing;
    } while (!touched_.isEmpty());
    scanned_ = std::move(folders);
    prints_ = std::move(difference.now);
    const bool isFirst = !std::exchange(hasList_, true), wasLoading = isLoading_;
    if (isWhole) isLoading_ = false;
    // The end of loading needs a reset even without a changed print, since views would otherwise
    // not hear of it.
    if (isFirst || isLoading_ != wasLoading || difference.changes.size() > fewChanges) {
        emit reset();
        co_return;
    }
    for (const auto &[before, now] : difference.changes)
        emit changed(before, now);
}

void GalleryService::followPrint(const QString &path) {
    // Noted even without a list, as the first scan may be running already.
    touched_ << path;
    if (!hasList_) return;
    async::detach(this, follow(path), [](const Problem &problem) { log(problem.logged()); });
}

QCoro::Task<> GalleryService::follow(QString path) {
    const auto read = [path, before = find(path)] { return readPrint(path, before); };
    auto reading = follows_.run(path, [read] { return async::inOwnThread(read); });
    const GalleryItemRef now = co_await reading;
    // Looked up after the wait, because a scan may have replaced prints_ meanwhile and other
    // prints may have come or gone. An iterator from before would be invalid.
    const auto place = std::find_if(prints_.begin(), prints_.end(),
                                    [&](const GalleryItemRef &print) { return print->path() == path; });
    const GalleryItemRef before = place == prints_.end() ? nullptr : *place;
    // The first test covers a print that is neither in the list nor on the disk, so that erase()
    // below has a valid place.
    if (before == now || (before && now && *before == *now)) co_return;
    if (before && now)
        *place = now;
    else if (now)
        prints_.push_back(now);
    else
        prints_.erase(place);
    emit changed(before, now);
}

GalleryItemRef GalleryService::find(const QString &path) const {
    // "/a/b/1.jpg" becomes the folder "/a/b" and the name "1.jpg", the two parts that an item
    // keeps.
    const QString folder = path.section('/', 0, -2), name = path.section('/', -1);
    for (const GalleryItemRef &print : prints_)
        if (print->name == name && print->folder == folder) return print;
    return {};
}

GalleryItemRef GalleryService::findNumber(const QString &eventId, const QString &number) const {
    // An empty number finds nothing, or a record without one would get the first print that has
    // none either.
    for (const GalleryItemRef &print : prints_)
        if (print->eventId == eventId && !number.isEmpty() && print->printNumber == number) return print;
    return {};
}

// Those of a photographer are printed by orders that name them, on any booth.
int GalleryService::printCount(const GalleryItem &print) const {
    if (!print.jobs) return print.printCount;
    const PrintReference &reference = *print.jobs;
    const QString photo = reference.photoId.value_or(QString());
    // Without a photo id the orders of the whole session count.
    const auto jobs = photo.isEmpty() ? history_.history().of(PrintHistory::Subject::Session, reference.sessionRef)
                                      : history_.history().of(PrintHistory::Subject::Photo, photo);
    int copies = 0;
    for (const PrintJobRef &job : jobs)
        if (job->eventId == reference.eventId) copies += completedCount(*job);
    // Both counts may include the same copies, so the larger one holds and not the sum: 2 with the
    // print and 3 in the history make 3.
    return std::max(print.printCount, copies);
}

// With 5 unprinted photos and 3 prints, the 3 newest are marked and `wanted` is 3; if one can't be
// written, `written` is 2. The selection is a list of its own, so prints_ may change during the
// waits.
QCoro::Task<GalleryService::Marked> GalleryService::markPrinted(QString eventId, qint64 prints) {
    GalleryItems unprinted;
    for (const GalleryItemRef &print : prints_)
        if (print->eventId == eventId && printCount(*print) == 0) unprinted.push_back(print);
    std::sort(unprinted.begin(), unprinted.end(),
              [](const auto &a, const auto &b) { return comesBefore(*a, *b, GalleryOrder::Newest); });
    if (prints < qint64(unprinted.size())) unprinted.resize(size_t(prints));
    Marked marked{int(unprinted.size())};
    for (const GalleryItemRef &print : unprinted) {
        auto marking = sidecars_.setPrintedCount(print->path(), 1);
        marked.written += co_await marking;
    }
    co_return marked;
}

void GalleryService::countPrintsOf(PrinterService &printers) {
    const auto countIt = [this](const PrintJob &job) {
        async::detach(this, count(job), [](const Problem &problem) { log("打印份数未能记录: " + problem.logged()); });
    };
    // A job that ends without a photo file is passed over by count() unless it is a reprint. The
    // second signal gives it another chance.
    connect(&printers, &PrinterService::jobEnded, this, countIt);
    connect(&printers, &PrinterService::photoFiled, this, countIt);
}

QCoro::Task<> GalleryService::count(PrintJob job) {
    const int copies = completedCount(job);
    const bool isReprint = !job.reprintOf.isEmpty(); // perhaps of a print that lies elsewhere by now
    if (copies == 0 || (job.photoFile.isEmpty() && !isReprint)) co_return;
    // The search for a reprint's file goes through prints_, which must be there first.
    if (isReprint && !hasList_) co_await refresh();
    QString path = job.photoFile;
    if (isReprint && !find(path)) {
        // One of the photos in a print may have been printed alone. It is called like the print, and lies elsewhere.
        const auto isThere = [path] { return QFile::exists(path); };
        auto looking = async::inOwnThread(isThere);
        // A file that exists but isn't in the list still gets the copies; the list is searched
        // when there is no such file.
        if (!co_await looking) path = fileOf(job);
    }
    if (path.isEmpty()) co_return;
    auto counting = sidecars_.addPrintedCount(path, copies);
    co_await counting;
}

// Two prints may have one number: with the AI's photos and without. It tells only where a record names no file.
QString GalleryService::fileOf(const PrintJob &job) const {
    const QString name = job.photoFile.section('/', -1);
    // Such an order names no file, but its session reference can be compared with the one that
    // belongs to a print's path.
    const bool isOldOrder = name.isEmpty() && job.sessionRef.startsWith("photo_");
    for (const GalleryItemRef &print : prints_) {
        if (print->eventId != job.eventId) continue;
        if (print->name == name || (isOldOrder && job.sessionRef == printRefOf(print->path()))) return print->path();
    }
    const GalleryItemRef numbered = findNumber(job.eventId, job.photoNumber);
    return numbered ? numbered->path() : QString();
}

void GalleryService::toggleFavourite(const QString &path) {
    // remove() says whether the mark was there, so one call both tests and clears it. The same
    // item goes out as before and after, since nothing but the mark has changed.
    if (!favourites_.remove(path)) favourites_ << path;
    if (const GalleryItemRef print = find(path)) emit changed(print, print);
}
