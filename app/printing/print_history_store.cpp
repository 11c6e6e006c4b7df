/*
 * Joins a print history in memory to a ledger on the disk and to folders of pictures. Changes are
 * small JSON objects: write() appends them to the ledger, apply() carries them out on a history
 * read from there, and the methods here make the same change in memory. Loading comes before the
 * first append, repairs records that a restart cut short and may remove old pictures. Slow disk
 * work runs in workers on copies of what it needs, and signals follow once the history in memory
 * is up to date.
 */
#include "printing/print_history_store.h"

#include "base/json.h"
#include "base/worker.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"
#include "printing/inside/kept_document.h"
#include "printing/printed_photo.h"

#include <QDir>
#include <QStorageInfo>

namespace {

constexpr int thumbnailWidth = 360;
// With fewer free bytes than this the disk counts as short; exactly this many is enough.
constexpr qint64 spareBytes = 5'000'000'000;

qint64 freeBytes(const QString &folder) { return QStorageInfo(folder).bytesAvailable(); }
bool isShort(const QString &folder) { return freeBytes(folder) < spareBytes; }

// A change sets one record, or one fact about the history, so it may be applied twice.
void apply(PrintHistory &history, const QJsonObject &change) {
    RecordedProfiles profiles;
    if (const QJsonValue record = change["record"]; !record.isUndefined()) history.put(record, profiles);
    for (const QJsonValue &record : json::array(change, u"records"))
        history.put(record, profiles);
    if (const QString key = json::text(change, u"dismiss"); !key.isEmpty()) history.dismiss(key);
    if (const QString event = json::text(change, u"event"); !event.isEmpty())
        history.setBaseline(event, int(json::integer(change, u"baseline")));
}

// Keeps ASCII letters, digits, dots, underscores and hyphens, and turns the rest into underscores:
// "A 1/2" becomes "A_1_2". A second pass changes nothing, which assetPath() relies on to recognise
// such names.
QString safeAssetName(QString name) {
    for (QChar &character : name) {
        const char16_t code = character.unicode();
        if (code > 127 || !(character.isLetterOrNumber() || code == '.' || code == '_' || code == '-')) character = '_';
    }
    return name;
}

QByteArray makeThumbnail(const QByteArray &image) {
    try {
        const QSize size = photoSize(image);
        // Chosen so that the width comes to 360: a picture of 3000 x 4000 gets a long side of 360
        // * 4000 / 3000 = 480, one of 4000 x 3000 gets 360. The inner maximum prevents a division
        // by zero.
        const int longSide = thumbnailWidth * std::max(size.width(), size.height()) / std::max(1, size.width());
        return compressJpeg(decodePhoto(image, longSide), 80);
    } catch (const std::exception &) {
        return {};
    }
}

} // namespace

void removeOldPrints(const QString &folder, const PrintHistory &history, const QDateTime &now,
                     const std::function<qint64()> &freeBytes) {
    if (freeBytes() >= spareBytes) return; // as at most starts: nobody looks through a season's pictures then
    QSet<QString> needed;
    for (const PrintJobRef &job : history.records()) {
        const bool mayPrint =
            job->status == PrintJobStatus::Unprinted ? lacksPrint(history, *job) : canResubmit(history, *job);
        // Pictures of a job that isn't over are kept even if it was dismissed. Those of a finished
        // one are kept only while it may still be printed and stands on the list.
        if (!job->isOver() || (mayPrint && !history.isDismissed(recordKey(*job))))
            needed << job->srcAsset << job->documentAsset;
    }
    // Goes through all panoramas before the first source picture, and through those before the
    // first document.
    for (const char *kind : {panoramasBeside, "src", "documents"}) {
        const auto prints =
            QDir(folder + "/" + kind)
                .entryInfoList(QDir::Files | QDir::Dirs | QDir::NoDotAndDotDot, QDir::Time | QDir::Reversed);
        for (const QFileInfo &print : prints) { // the oldest first
            // Asked anew before each entry, so no more goes than the room requires.
            if (freeBytes() >= spareBytes) return;
            // A folder changed less than an hour ago may still be in use: at 3599 seconds it
            // stays, at 3600 it may go.
            const bool isPrinting = print.isDir() && print.lastModified().secsTo(now) < 3600;
            // Names are compared without their folder, so a needed name is kept in each of the
            // three places.
            if (isPrinting || needed.contains(print.fileName())) continue;
            print.isDir() ? QDir(print.filePath()).removeRecursively() : QFile::remove(print.filePath());
        }
    }
}

PrintHistoryStore::PrintHistoryStore(QString folder, std::function<QString()> earlierIndex)
    : folder_(std::move(folder)), earlierIndex_(std::move(earlierIndex)) {
    quiet_.setSingleShot(true);
    // Every write() starts the timer again, so folding waits for five seconds without a change:
    // after writes at 0 and 3 seconds it begins at 8.
    quiet_.setInterval(5000);
    connect(&quiet_, &QTimer::timeout, this, [this] {
        async::detach(this, fold(), [](const Problem &problem) {
            qWarning().noquote() << "[PrintHistoryStore]" << problem.logged();
        });
    });
}

PrintHistoryStore::~PrintHistoryStore() = default;

QCoro::Task<> PrintHistoryStore::load() {
    return loading_.run([this] { return loadNow(); });
}

QCoro::Task<> PrintHistoryStore::loadNow() {
    struct Loaded {
        std::shared_ptr<Ledger> ledger;
        PrintHistory history;
        QString aside;
        QStringList interrupted;
    };
    const QString folder = folder_;
    const QByteArray earlier = earlierIndex_().toUtf8();
    // Works on copies, so the worker doesn't touch members. What setFirstToGo() sets after this
    // point has no effect on this loading.
    const auto read = [folder, earlier, firstToGo = firstToGo_] {
        for (const char *name : {"ledger", "thumbs", "src", "documents"})
            if (!QDir().mkpath(folder + "/" + name)) throw Problem("打印账本目录不可用");
        const QString index = folder + "/ledger/index.json";
        // Shared, because the function below is kept in the form and writes the name there for the
        // result.
        const auto aside = std::make_shared<QString>();
        const Ledger::Form form{PrintHistory::fromJson, &PrintHistory::toJson, apply,
                                [index, aside, earlier](const QString &damaged) {
                                    *aside = damaged;
                                    // Without a damaged file the earlier index is the source,
                                    // otherwise the backup. If that can't be read either, the
                                    // history starts empty.
                                    const QByteArray last = damaged.isEmpty() ? earlier : readFile(index + ".bak");
                                    return PrintHistory::fromJson(last).value_or(PrintHistory());
                                }};
        const auto ledger = std::make_shared<Ledger>(index, form);
        firstToGo([&] { return isShort(folder); }); // a full disk takes no repaired record
        const PrintHistory stored = ledger->read();
        // Judged by the records before their repair, so a job that was still open when the booth
        // stopped keeps its pictures.
        removeOldPrints(folder, stored, QDateTime::currentDateTime(), [&] { return freeBytes(folder); });
        QStringList interrupted;
        for (const PrintJobRef &job : stored.records())
            if (const auto repaired = repairedAfterRestart(*job, QDateTime::currentDateTime())) {
                ledger->change([&](const PrintHistory &) { return QJsonObject{{"record", repaired->toJson()}}; });
                interrupted << recordKey(*repaired);
            }
        // Read again, since the snapshot above lacks the repairs.
        return Loaded{ledger, ledger->read(), *aside, interrupted};
    };
    Loaded loaded = co_await async::inWorker(read);
    // Reached only if the worker succeeded; after a failure the members are as before.
    ledger_ = std::make_unique<LedgerQueue<PrintHistory>>(loaded.ledger);
    history_ = std::move(loaded.history);
    qInfo().noquote() << "[PrintHistoryStore] ✅ 加载" << history_.records().size() << "条打印历史";
    if (!loaded.aside.isEmpty()) emit damageFound(loaded.aside);
    std::vector<PrintJobRef> jobs;
    // Looked up in the new history, so that listeners get the records it holds.
    for (const QString &key : loaded.interrupted)
        jobs.push_back(history_.byKey(key));
    if (!jobs.empty()) emit interrupted(jobs);
    emit changed();
}

QCoro::Task<> PrintHistoryStore::write(QJsonObject change) {
    // Until this has succeeded there is no ledger to append to.
    co_await load();
    quiet_.start();
    co_await ledger_->append(change);
}

QCoro::Task<> PrintHistoryStore::add(PrintJob job) {
    // Made before the job is moved away below.
    const QJsonObject line{{"record", job.toJson()}};
    co_await write(line);
    history_.put(std::make_shared<PrintJob>(std::move(job)));
    emit changed();
}

// The history in memory changes before the first wait, so a second edit made meanwhile builds on
// this one. Before loading, every key is unknown and nothing happens.
QCoro::Task<> PrintHistoryStore::change(QString recordKey, Edit edit) {
    const PrintJobRef before = history_.byKey(recordKey);
    if (!before) co_return;
    // A copy, since others may hold the old record.
    PrintJob job = *before;
    // With another key, put() would add a second record instead of replacing this one.
    job.recordId = recordKey; // old records have a key made from what may change now
    edit(job);
    const QJsonObject line{{"record", job.toJson()}};
    history_.put(std::make_shared<PrintJob>(std::move(job)));
    emit changed();
    co_await write(line);
}

QCoro::Task<> PrintHistoryStore::dismiss(QString recordKey) {
    const QJsonObject line{{"dismiss", recordKey}};
    co_await write(line);
    history_.dismiss(recordKey);
    emit changed();
}

QCoro::Task<> PrintHistoryStore::setBaselineIfAbsent(QString eventId, int printedBefore) {
    co_await load();
    if (eventId.isEmpty() || history_.baseline(eventId)) co_return;
    int counted = 0;
    // printedCopies() adds counted records to the baseline, so the copies of these older ones are
    // taken out of it first. With 120 printed before and two such jobs of 3 and 2 copies the
    // baseline is 115; with 4 printed before it is 0, not -1.
    for (const PrintJobRef &job : history_.of(PrintHistory::Subject::Event, eventId))
        if (job->auditVersion < 2 && job->status == PrintJobStatus::Done) counted += job->copies;
    const int baseline = std::max(0, printedBefore - counted);
    // Set before the write, so a second call that comes meanwhile finds it and ends.
    history_.setBaseline(eventId, baseline);
    const QJsonObject line{{"event", eventId}, {"baseline", baseline}};
    co_await write(line);
}

QCoro::Task<> PrintHistoryStore::takeRemote(QString eventId, QList<PrintJob> jobs, int baseline) {
    co_await load();
    // A missing baseline doesn't equal 0, so a first baseline of 0 is still written.
    if (jobs.isEmpty() && history_.baseline(eventId) == baseline) co_return;
    QJsonArray records;
    for (const PrintJob &job : jobs)
        records << job.toJson();
    // One change for everything, so the records and their baseline are appended together.
    const QJsonObject line{{"records", records}, {"event", eventId}, {"baseline", baseline}};
    co_await write(line);
    for (const PrintJob &job : jobs)
        history_.put(std::make_shared<PrintJob>(job));
    history_.setBaseline(eventId, baseline);
    emit changed();
}

// A year's history takes seconds to write. No order waits for that.
QCoro::Task<> PrintHistoryStore::fold() {
    // Before loading there is nothing to fold.
    if (ledger_) co_await ledger_->fold();
}

// A booth that runs for days fills its disk. Looking through a season's pictures takes long, so after a search the next
// one waits until a twentieth of the free room is used up, not only until the next order.
QCoro::Task<> PrintHistoryStore::makeRoom() {
    const auto look = [folder = folder_] { return freeBytes(folder); };
    const qint64 free = co_await async::inWorker(look);
    mostFree_ = std::max(mostFree_, free);
    // The highest possible start value lets the first call on a short disk search. If that leaves
    // 4 GB free, the next search comes at 3.8 GB or less; at 3.9 GB this returns.
    if (free >= spareBytes || free > mostFree_ - mostFree_ / 20) co_return;
    // What is needed less goes first, and removeOldPrints() then looks at the free room again.
    const auto begin = [folder = folder_, firstToGo = firstToGo_] { firstToGo([&] { return isShort(folder); }); };
    co_await async::inWorker(begin);
    const auto work = [folder = folder_](Ledger &ledger) {
        removeOldPrints(folder, ledger.read(), QDateTime::currentDateTime(), [&] { return freeBytes(folder); });
    };
    co_await ledger_->inTurn(work);
    mostFree_ = co_await async::inWorker(look);
}

QCoro::Task<QString> PrintHistoryStore::saveSource(QString baseName, QByteArray image) {
    co_await makeRoom();
    const QString name = safeAssetName(baseName) + "_input.jpg", path = folder_ + "/src/" + name;
    const auto work = [path, image] { replaceFile(path, image); };
    co_await async::inWorker(work);
    co_return name;
}

QCoro::Task<QString> PrintHistoryStore::keepSource(QString name) {
    const QString path = sourcePath(name);
    const auto work = [path] {
        QFile picture(path);
        // The new time puts the picture last in the order in which removeOldPrints() deletes.
        // ExistingOnly prevents an empty file from being created for a missing one, and an
        // unacceptable name gives an empty path, which can't be opened.
        const bool isKept = picture.open(QIODevice::ReadWrite | QIODevice::ExistingOnly) &&
                            picture.setFileTime(QDateTime::currentDateTime(), QFile::FileModificationTime);
        if (!isKept) throw Problem("打印原图无法读取，请检查磁盘");
    };
    co_await async::inWorker(work);
    co_return name;
}

QCoro::Task<QString> PrintHistoryStore::saveThumbnail(QString jobId, QByteArray image) {
    const QString name = safeAssetName(jobId) + ".jpg", path = folder_ + "/thumbs/" + name;
    const auto work = [path, image] {
        // If no thumbnail can be made, a file already under this name is left alone and the answer
        // is empty.
        const QByteArray thumbnail = makeThumbnail(image);
        if (!thumbnail.isEmpty()) replaceFile(path, thumbnail);
        return !thumbnail.isEmpty();
    };
    const bool made = co_await async::inWorker(work);
    co_return made ? name : QString();
}

QCoro::Task<QStringList> PrintHistoryStore::removePictures(std::vector<PrintJobRef> records) {
    QStringList files;
    for (const PrintJobRef &record : records)
        files << sourcePath(record->srcAsset) << keptDocument(*this, *record) << thumbnailPath(record->previewAsset);
    const auto remove = [files] {
        QStringList left;
        // A file that is already gone is no failure; only one that still exists after the attempt
        // is reported.
        for (const QString &file : files)
            if (!file.isEmpty() && !QFile::remove(file) && QFile::exists(file)) left << file;
        return left;
    };
    const QStringList left = co_await async::inWorker(remove);
    const Edit forget = [](PrintJob &job) {
        job.photoId = photoKey(job); // which may be made of these names
        for (QString *name : {&job.previewAsset, &job.srcAsset, &job.inputAsset, &job.documentAsset})
            name->clear();
    };
    for (const PrintJobRef &record : records) {
        const QString key = recordKey(*record);
        // Edits the record as it is now, not the one passed in. The names are cleared even where a
        // file could not be removed.
        co_await change(key, forget);
    }
    co_return QStringList(left);
}

QString PrintHistoryStore::assetPath(const QString &folder, const QString &name) const {
    // A name equal to its cleaned form has no slash and can't lead out of the folder: "../x.jpg"
    // would become ".._x.jpg" and is refused. "." and ".." pass that test unchanged, so they are
    // excluded by name.
    const bool own = !name.isEmpty() && name == safeAssetName(name) && name != "." && name != "..";
    return own ? folder_ + "/" + folder + "/" + name : QString();
}
