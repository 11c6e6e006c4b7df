/*
 * Finds or gives the numbers of photos, prints and sets, and keeps those of a batch in the batch's
 * record. The public methods wrap their work in a lambda that `run` starts in a thread of its own,
 * in turn with other work on the same folder and with a time limit. What concerns a photo's number
 * in a batch goes through `runFor`, which tries again without the folder when the disk fails. The
 * allocator is asked before the record is written, so a failed write loses no number: the same key
 * finds it again.
 */
#include "photos/photo_numbering.h"

#include "base/json.h"
#include "base/worker.h"
#include "photos/photo_number_mark.h"

#include <QCryptographicHash>
#include <QDir>
#include <QRegularExpression>

namespace {

// In the order of PhotoSource, whose values serve as the index. The keys are stored in batch
// records; a renamed one would be read back as Desktop.
constexpr const char *sourceKeys[] = {"desktop", "photographer", "cloud", "composed"};

QString prefixOf(PhotoSource source, const PhotoNumberPrefixes &prefixes) {
    switch (source) {
    case PhotoSource::Photographer:
        return prefixes.photographer;
    case PhotoSource::Cloud:
        return prefixes.cloud;
    case PhotoSource::Composed:
        return prefixes.composed;
    case PhotoSource::Desktop:
        break;
    }
    return prefixes.desktop;
}

// The digits a camera put at the end of the name: "IMG_1234.JPG" gives "1234", "IMG_12345.JPG"
// gives "2345", "IMG_12.JPG" nothing, and then no digits are wished for.
QString cameraSuffix(const QString &originalName) {
    static const QRegularExpression form("(\\d{4})$");
    return form.match(QFileInfo(originalName).completeBaseName().trimmed()).captured(1);
}

void check(const PhotoPlace &place) {
    if (place.eventId.isEmpty()) throw Problem("照片缺少活动归属");
    if (!isBatchId(place.batch)) throw Problem("照片批次无效");
    if (place.index < 1) throw Problem("照片序号无效");
}

// Marks a record that may lack photos which the allocator has numbered.
const QJsonObject partial{{"isPartial", true}};
const QString outOfReach = "record_out_of_reach"; // the code of a Problem with a batch's record that is no damage

// A damaged record is set aside: the allocator still knows the numbers in it.
BatchRecord recordOf(const PhotoPlace &place) {
    // An empty record sends the caller on to the allocator, which knows the number by batch and
    // index.
    if (place.folder.isEmpty()) return {};
    const QString path = batchRecordFile(place.folder, place.batch);
    try {
        return readBatchRecord(place.folder, place.batch).value_or(BatchRecord());
    } catch (const Problem &problem) {
        const QString aside = problem.code() == damagedRecord ? setFileAside(path) : QString();
        // Still there means either that it couldn't be read or that setting it aside failed. Going
        // on with an empty record would end in a write over the numbers it holds.
        if (QFile::exists(path)) throw Problem(problem.text(), outOfReach); // and must not be replaced
        qWarning().noquote() << "[PhotoNumbering] 照片批次记录已损坏，保留为" << aside;
    }
    BatchRecord rest;
    rest.setFacts(partial);
    return rest;
}

void write(const PhotoPlace &place, const BatchRecord &record) {
    // Also fails if the folder exists, so the result says nothing; a real failure shows when the
    // file is written.
    QDir(place.folder).mkdir(".batches");
    try {
        replaceFile(batchRecordFile(place.folder, place.batch), json::compact(record.json()));
    } catch (const Problem &problem) {
        throw Problem(problem.text(), outOfReach);
    }
}

// What the record says counts: a batch may be opened again by somebody who doesn't know where it came from.
PhotoSource sourceOf(const BatchRecord &record, const PhotoPlace &place) {
    // "numberSource" goes first, as setPhoto wrote it along with a number. A key that isn't known
    // counts as Desktop, not as the place's source.
    for (const char *key : {"numberSource", "source"})
        if (const QString source = record.text(key); !source.isEmpty()) return photoSourceFromKey(source);
    return place.source;
}

BatchRecord assignNow(PhotoNumberAllocator &allocator, const PhotoPlace &place, PhotoSource source,
                      const QString &originalName, const std::optional<PhotoNumber> &given,
                      const PhotoNumberPrefixes &prefixes) {
    check(place);
    BatchRecord record = recordOf(place);
    // Nothing to do if the photo has a number and neither the name nor the given number says
    // otherwise. A new name alone goes on: the allocator returns the same number for the same key,
    // and the record gets the name.
    const auto present = record.version() == 4 ? record.photo(place.index) : std::nullopt;
    if (present && (originalName.isEmpty() || present->originalName == originalName) &&
        (!given || given->id == present->id))
        return record;

    const QString prefix = prefixOf(source, prefixes), suffix = cameraSuffix(originalName);
    const PhotoNumber number =
        allocator.allocate({.source = QStringLiteral("source-photo:%1:%2").arg(place.batch).arg(place.index),
                            .eventId = place.eventId,
                            .prefix = prefix,
                            .scope = PhotoNumberAllocator::scopeOf(place.eventId, prefix),
                            .existing = given,
                            .wishedDigits = suffix});
    // This makes the record one of version 4, also if it was of version 2 or 3. Without a folder
    // the caller still gets the number, but nothing is written.
    record.setPhoto(place.index, {number.id, number.number, originalName, suffix}, photoSourceKey(source));
    if (!place.folder.isEmpty()) write(place, record);
    return record;
}

// The batch's record, in which the photo has a number; those of older releases have one for the whole batch.
BatchRecord numberedRecord(PhotoNumberAllocator &allocator, const PhotoPlace &place, const QString &originalName,
                           const PhotoNumberPrefixes &prefixes) {
    check(place);
    const BatchRecord record = recordOf(place);
    const int version = record.version();
    if (version == 2 || version == 3 || record.photo(place.index)) return record;
    return assignNow(allocator, place, sourceOf(record, place), originalName, {}, prefixes);
}

PhotoNumbering::Numbers numbersIn(const BatchRecord &record, PhotoNumberAllocator &allocator, const PhotoPlace &place,
                                  PhotoKind kind) {
    // Here a print and the photo behind it have different numbers: with source 0012 and composite
    // 0013, a Gif gets 0013 and 0012, an original 0012 twice.
    if (record.version() == 3) {
        const bool isPrint = kind == PhotoKind::Composed || kind == PhotoKind::AiComposed || kind == PhotoKind::Gif;
        return {record.text(isPrint ? "compositeNumber" : "sourceNumber"), record.text("sourceNumber")};
    }
    // Such a record holds no number; the allocator finds it by the batch alone, without an index.
    if (record.version() == 2)
        return {allocator.allocate({.source = place.batch, .eventId = place.eventId}).number, {}};
    const QString number = record.sourceNumber(place.index);
    return {number, number};
}

} // namespace

QString photoSourceKey(PhotoSource source) { return sourceKeys[int(source)]; }

PhotoSource photoSourceFromKey(const QString &key) {
    for (int i = 0; i < int(std::size(sourceKeys)); ++i)
        if (key == sourceKeys[i]) return PhotoSource(i);
    return PhotoSource::Desktop;
}

// The allocator may ask for the roots from a worker, so it gets the copy that `run` keeps under a
// lock instead of calling `photoRoots` there. `roots_` and its mutex are declared before the
// allocator and so outlive it.
PhotoNumbering::PhotoNumbering(const QString &dataFolder, AppConfig &config, std::function<QStringList()> photoRoots,
                               std::chrono::milliseconds diskPatience)
    : config_(config), photoRoots_(std::move(photoRoots)),
      allocator_(dataFolder + "/photo_numbers", [this] { return lastRoots(); }), diskPatience_(diskPatience) {}

QCoro::Task<> PhotoNumbering::readAhead() {
    const auto read = [this] { allocator_.readAhead(); };
    return async::inWorker(read);
}

QStringList PhotoNumbering::lastRoots() {
    const QMutexLocker lock(&rootsMutex_);
    return roots_;
}

// The settings are loaded and the roots noted before the work starts, since it may need both; the
// prefixes are copied for the other thread. The limit covers waiting for the turn as well as the
// work: with 10 seconds, one that waits 7 has 3 left. A thread of its own keeps a hanging disk
// from holding up a shared worker.
template <class Work>
auto PhotoNumbering::run(QString folder, Work work)
    -> QCoro::Task<std::invoke_result_t<Work, const PhotoNumberPrefixes &>> {
    co_await config_.load();
    {
        const QMutexLocker lock(&rootsMutex_);
        roots_ = photoRoots_();
    }
    const auto prefixed = [work, prefixes = config_.settings().photoNumberPrefixes] { return work(prefixes); };
    const auto inTurn = [prefixed] { return async::inOwnThread(prefixed); };
    auto limited = async::withTimeout(turns_.run(folder, inTurn), diskPatience_, "磁盘没有响应");
    co_return co_await limited;
}

// Where the batch's record is out of reach, the allocator alone must do: it gives the same number again.
template <class Work>
auto PhotoNumbering::runFor(PhotoPlace place, Work work)
    -> QCoro::Task<std::invoke_result_t<Work, const PhotoPlace &, const PhotoNumberPrefixes &>> {
    const QString record = batchRecordFile(place.folder, place.batch);
    try {
        // While the record was out of reach, a photo was numbered without it, so it is marked
        // before it is used again. If that fails too, the entry stays for the next request.
        if (partialRecords_.contains(record)) {
            auto marking = addFacts(place, partial);
            co_await marking;
            partialRecords_.remove(record);
        }
        // The work holds its own copy of the place: after a timeout it still runs, while the
        // folder is cleared below.
        auto working = run(place.folder, [=](const PhotoNumberPrefixes &prefixes) { return work(place, prefixes); });
        co_return co_await working;
    } catch (const async::TimedOut &) { // it goes on, and notes the number when the disk answers
    } catch (const Problem &problem) {
        // An invalid place or a PhotoNumberConflict isn't the disk's fault and goes to the caller.
        if (problem.code() != outOfReach) throw;
        qWarning().noquote() << "[PhotoNumbering] 照片批次记录暂时无法读写:" << problem.logged();
        partialRecords_ << record;
    }
    // Outside the handlers, where C++ allows no co_await. Without a folder the record is neither
    // read nor written, and the turn is another one than that of the hanging folder.
    place.folder.clear();
    auto working = run(QString(), [=](const PhotoNumberPrefixes &prefixes) { return work(place, prefixes); });
    co_return co_await working;
}

QCoro::Task<PhotoNumbering::Numbers> PhotoNumbering::numberOf(PhotoPlace place, PhotoKind kind, QString originalName) {
    return runFor(place, [=, this](const PhotoPlace &place, const PhotoNumberPrefixes &prefixes) {
        return numbersIn(numberedRecord(allocator_, place, originalName, prefixes), allocator_, place, kind);
    });
}

QCoro::Task<BatchRecord> PhotoNumbering::assign(PhotoPlace place, QString originalName,
                                                std::optional<PhotoNumber> given) {
    // The source is the place's, not the record's as in numberOf. The lambda takes the place as a
    // parameter, because the second try passes it without its folder.
    return runFor(place, [=, this](const PhotoPlace &place, const PhotoNumberPrefixes &prefixes) {
        return assignNow(allocator_, place, place.source, originalName, given, prefixes);
    });
}

QCoro::Task<PhotoNumbering::PrintNumbers> PhotoNumbering::numberOfPrint(PhotoPlace place, QByteArray picture) {
    return runFor(place, [=, this](const PhotoPlace &place, const PhotoNumberPrefixes &prefixes) {
        // The carried number is tied to the photo first, so that numberedRecord then finds it, in
        // the record or through the allocator. The name is handed over from the record, since an
        // empty one would replace it there.
        if (const auto given = readPhotoNumber(picture)) {
            const BatchRecord record = recordOf(place);
            assignNow(allocator_, place, sourceOf(record, place), record.text("originalName"), given, prefixes);
        }
        const BatchRecord record = numberedRecord(allocator_, place, {}, prefixes);
        PrintNumbers numbers;
        static_cast<Numbers &>(numbers) = numbersIn(record, allocator_, place, PhotoKind::Composed);
        numbers.print = record.compositeNumber(place.eventId);
        return numbers;
    });
}

QCoro::Task<> PhotoNumbering::addFacts(PhotoPlace place, QJsonObject facts) {
    // Not through runFor: the allocator can't keep facts, so the caller must learn of a failure.
    return run(place.folder, [place, facts](const PhotoNumberPrefixes &) {
        check(place);
        BatchRecord record = recordOf(place);
        record.setFacts(facts);
        write(place, record);
    });
}

QCoro::Task<PhotoNumber> PhotoNumbering::numberOfPicture(QByteArray picture, QString eventId, QString source) {
    return run(QString(), [this, picture, eventId, source](const PhotoNumberPrefixes &prefixes) {
        const QByteArray hash = QCryptographicHash::hash(picture, QCryptographicHash::Sha256).toHex();
        PhotoNumberAllocator::Request request;
        request.eventId = eventId;
        request.source = source;
        request.extraKey = "image:" + QString::fromLatin1(hash);
        if (source.isEmpty()) request.existing = readPhotoNumber(picture);
        if (request.existing && eventId.isEmpty()) request.eventId = request.existing->eventId;
        // A mark from another event doesn't count here: for event E2, a picture marked in E1 gets
        // a new number from the sequence of E2's prints. If the caller names no event, that of the
        // mark was taken above and the mark holds.
        if (!request.existing || request.existing->eventId != request.eventId) {
            request.existing.reset();
            request.prefix = prefixes.composed;
            request.scope = PhotoNumberAllocator::scopeOf(eventId, prefixes.composed);
        }
        return allocator_.allocate(request);
    });
}

QCoro::Task<PhotoNumber> PhotoNumbering::numberOfSet(QString setId, QString eventId) {
    return run(QString(), [this, setId, eventId](const PhotoNumberPrefixes &prefixes) {
        PhotoNumberAllocator::Request request;
        request.eventId = eventId;
        // No record notes this number; the same set id is what finds it again.
        request.source = "standalone-compose:" + setId;
        request.prefix = prefixes.composed;
        request.scope = PhotoNumberAllocator::scopeOf(eventId, prefixes.composed);
        return allocator_.allocate(request);
    });
}
