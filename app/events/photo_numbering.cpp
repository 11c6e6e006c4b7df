/*
 * Gives photos, prints and loose pictures their numbers and keeps those of a batch in its record.
 * The coroutines all pass through run, which refreshes settings and photo roots and then queues
 * the work for a worker, one piece after the other. That order lets the plain functions above
 * read, change and write a record without locking it. The record's version decides how numberNow
 * finds a number; where a photo has none yet, assignNow gets one from the allocator and writes it
 * down.
 */
#include "events/photo_numbering.h"

#include "base/json.h"
#include "base/worker.h"
#include "events/photo_number_mark.h"

#include <QCryptographicHash>
#include <QDir>
#include <QRegularExpression>

namespace {

// In the order of PhotoSource: photoSourceKey uses the enum's value as the index, and
// photoSourceFromKey casts the position back. The keys are stored in records, so a renamed one
// would make older records read as Desktop.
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

// The last four digits of the name without its extension: "DSC_0042.JPG" gives "0042",
// "IMG_12345.jpg" gives "2345", and "a12.jpg" an empty string.
QString cameraSuffix(const QString &originalName) {
    static const QRegularExpression form("(\\d{4})$");
    return form.match(QFileInfo(originalName).completeBaseName().trimmed()).captured(1);
}

QString eventOfFolder(const QString &folder) {
    const auto manifest = readEventManifest(folder);
    if (!manifest) throw std::runtime_error("照片缺少活动归属");
    return manifest->eventId;
}

void check(const PhotoPlace &place) {
    if (!isBatchId(place.batch)) throw std::runtime_error("照片批次无效");
    if (place.index < 1) throw std::runtime_error("照片序号无效");
}

// A damaged record is set aside: the allocator still knows the numbers in it.
BatchRecord recordOf(const PhotoPlace &place) {
    try {
        // A batch without a record gives an empty one, as a damaged record does below.
        return readBatchRecord(place.folder, place.batch).value_or(BatchRecord());
    } catch (const std::exception &) {
        const QString aside = setFileAside(batchRecordFile(place.folder, place.batch));
        qWarning().noquote() << "[PhotoNumbering] 照片批次记录已损坏，保留为" << aside;
        return {};
    }
}

void write(const PhotoPlace &place, const BatchRecord &record) {
    QDir(place.folder).mkdir(".batches");
    replaceFile(batchRecordFile(place.folder, place.batch), json::compact(record.json()));
}

// Gives one photo its number and stores it in the batch's record. Repeating a call is harmless:
// the record is returned untouched if the photo has a number, the name is empty or the same, and a
// given number has the same id. Another name or another given number leads to a new request and
// replaces the entry.
BatchRecord assignNow(PhotoNumberAllocator &allocator, const PhotoPlace &place, PhotoSource source,
                      const QString &originalName, const std::optional<PhotoNumber> &given,
                      const PhotoNumberPrefixes &prefixes) {
    check(place);
    BatchRecord record = recordOf(place);
    const auto present = record.version() == 4 ? record.photo(place.index) : std::nullopt;
    if (present && (originalName.isEmpty() || present->originalName == originalName) &&
        (!given || given->id == present->id))
        return record;

    const QString eventId = eventOfFolder(place.folder);
    const QString prefix = prefixOf(source, prefixes), suffix = cameraSuffix(originalName);
    // The source is built from batch and index alone, so a repeated request for a photo names the
    // same source, even if writing the record failed after the first. The scope joins event and
    // prefix, and the camera's digits are passed as a wish.
    const PhotoNumber number =
        allocator.allocate({.source = QStringLiteral("source-photo:%1:%2").arg(place.batch).arg(place.index),
                            .eventId = eventId,
                            .prefix = prefix,
                            .scope = PhotoNumberAllocator::scopeOf(eventId, prefix),
                            .existing = given,
                            .wishedDigits = suffix});
    record.setPhoto(place.index, {number.id, number.number, originalName, suffix}, photoSourceKey(source));
    write(place, record);
    return record;
}

// Finds the number for a photo by the version of its batch's record. Versions 3 and 2 have forms
// of their own; with the others, each photo has its entry, which is made here if it is absent.
PhotoNumbering::Numbers numberNow(PhotoNumberAllocator &allocator, const PhotoPlace &place, PhotoKind kind,
                                  const QString &originalName, const PhotoNumberPrefixes &prefixes) {
    check(place);
    BatchRecord record = recordOf(place);
    if (record.version() == 3) {
        // Version 3 holds two numbers for the whole batch: composed pictures and GIFs take the
        // composite one, other kinds the source one. Nothing is allocated.
        const bool isPrint = kind == PhotoKind::Composed || kind == PhotoKind::AiComposed || kind == PhotoKind::Gif;
        return {record.text(isPrint ? "compositeNumber" : "sourceNumber"), record.text("sourceNumber")};
    }
    if (record.version() == 2) {
        // Version 2 has one number for the batch, so the source is the batch id without an index,
        // and no source number is returned.
        return {allocator.allocate({.source = place.batch, .eventId = eventOfFolder(place.folder)}).number, {}};
    }
    if (!record.photo(place.index)) {
        // The field that names the source depends on the version. A text that is no known key
        // counts as Desktop.
        const char *const key = record.version() == 4 ? "numberSource" : "source";
        record = assignNow(allocator, place, photoSourceFromKey(record.text(key)), originalName, {}, prefixes);
    }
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

PhotoNumbering::PhotoNumbering(const QString &dataFolder, AppConfig &config, std::function<QStringList()> photoRoots)
    : config_(config), photoRoots_(std::move(photoRoots)), allocator_(dataFolder + "/photo_numbers", [this] {
          // The allocator asks from the worker, while run may be replacing the roots for the next
          // piece of work; hence the lock and the copy.
          const QMutexLocker lock(&rootsMutex_);
          return roots_;
      }) {}

// One after the other, in a worker.
template <class Work>
auto PhotoNumbering::run(Work work) -> QCoro::Task<std::invoke_result_t<Work, const PhotoNumberPrefixes &>> {
    // Without this the prefixes below might be read before the stored settings are there.
    co_await config_.load();
    {
        const QMutexLocker lock(&rootsMutex_);
        roots_ = photoRoots_();
    }
    // The prefixes are copied before the work is queued, so the worker doesn't touch config_, and
    // a change made meanwhile counts from the next request.
    const auto prefixed = [work, prefixes = config_.settings().photoNumberPrefixes] { return work(prefixes); };
    // The chain gets a function rather than a running task, so that the worker starts only when
    // its turn comes. Two pieces at once could read the same record, and the later write would
    // drop the number of the earlier.
    auto task = chain_.run([prefixed] { return async::inWorker(prefixed); });
    co_return co_await task;
}

QCoro::Task<PhotoNumbering::Numbers> PhotoNumbering::numberOf(PhotoPlace place, PhotoKind kind, QString originalName) {
    return run([this, place, kind, originalName](const PhotoNumberPrefixes &prefixes) {
        return numberNow(allocator_, place, kind, originalName, prefixes);
    });
}

QCoro::Task<BatchRecord> PhotoNumbering::assign(PhotoPlace place, PhotoSource source, QString originalName,
                                                std::optional<PhotoNumber> given) {
    return run([this, place, source, originalName, given](const PhotoNumberPrefixes &prefixes) {
        return assignNow(allocator_, place, source, originalName, given, prefixes);
    });
}

QCoro::Task<PhotoNumbering::PrintNumbers> PhotoNumbering::numberOfPrint(QString folder, BatchId batch,
                                                                        QByteArray picture) {
    return run([this, place = PhotoPlace{folder, batch}, picture](const PhotoNumberPrefixes &prefixes) {
        PrintNumbers numbers;
        // A number that the picture carries goes into the batch's record first, with the source
        // and name already known there. numberNow then finds it instead of asking for another.
        const auto given = readPhotoNumber(picture);
        if (given) {
            const BatchRecord record = recordOf(place);
            const PhotoSource source = photoSourceFromKey(record.text("numberSource"));
            assignNow(allocator_, place, source, record.text("originalName"), given, prefixes);
        }
        static_cast<Numbers &>(numbers) = numberNow(allocator_, place, PhotoKind::Composed, {}, prefixes);
        // Read anew, since numberNow may have just written the record.
        numbers.print = recordOf(place).compositeNumber(eventOfFolder(place.folder));
        return numbers;
    });
}

QCoro::Task<> PhotoNumbering::addFacts(QString folder, BatchId batch, QJsonObject facts) {
    return run([place = PhotoPlace{folder, batch}, facts](const PhotoNumberPrefixes &) {
        check(place);
        // Reading and writing happen in one queued piece, so numbers that were assigned before
        // stay in the record.
        BatchRecord record = recordOf(place);
        record.setFacts(facts);
        write(place, record);
    });
}

QCoro::Task<PhotoNumber> PhotoNumbering::numberOfPicture(QByteArray picture, QString eventId, QString source) {
    return run([this, picture, eventId, source](const PhotoNumberPrefixes &prefixes) {
        const QByteArray hash = QCryptographicHash::hash(picture, QCryptographicHash::Sha256).toHex();
        PhotoNumberAllocator::Request request;
        request.eventId = eventId;
        request.source = source;
        // Made from the content, so the same bytes give the same key whatever source they are
        // requested for.
        request.extraKey = "image:" + QString::fromLatin1(hash);
        request.existing = readPhotoNumber(picture);
        // Without a given event, the one in the picture's own number is used, and that number is
        // kept.
        if (request.existing && eventId.isEmpty()) request.eventId = request.existing->eventId;
        // A number from another event isn't taken over: a picture numbered in event A and
        // requested for event B asks for a new one, with the prefix for composed pictures.
        if (!request.existing || request.existing->eventId != request.eventId) {
            request.existing.reset();
            request.prefix = prefixes.composed;
            request.scope = PhotoNumberAllocator::scopeOf(eventId, prefixes.composed);
        }
        return allocator_.allocate(request);
    });
}

QCoro::Task<PhotoNumber> PhotoNumbering::numberOfSet(QString setId, QString eventId) {
    return run([this, setId, eventId](const PhotoNumberPrefixes &prefixes) {
        PhotoNumberAllocator::Request request;
        request.eventId = eventId;
        // Built from the set's id, so that repeated calls for a set name the same source.
        request.source = "standalone-compose:" + setId;
        request.prefix = prefixes.composed;
        request.scope = PhotoNumberAllocator::scopeOf(eventId, prefixes.composed);
        return allocator_.allocate(request);
    });
}
