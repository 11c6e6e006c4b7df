/*
 * Gives photos their numbers and records them in a ledger, so that the same source gets the same
 * number again. allocate() holds the mutex while decide() picks a number from the present
 * sequences and returns the change to record. apply() merges such a change with the same reader
 * that loads the whole file. Each scope has its own sequence, and a photo can be filed there under
 * two keys. Folding the ledger, in the background or at destruction, takes the same mutex.
 */
#include "photos/photo_number_allocator.h"

#include "base/json.h"
#include "base/problem.h"
#include "photos/numbers_on_disk.h"
#include "photos/photo_names.h"

#include <QDir>
#include <QRegularExpression>
#include <QUuid>
#include <QtConcurrent>

namespace {

using Request = PhotoNumberAllocator::Request;

QString freshId() { return QUuid::createUuid().toString(QUuid::WithoutBraces); }
QString fourDigits(qint64 number) { return QString::number(number).rightJustified(4, '0'); }

// What can be read of a scope; false if that is not all of it.
bool readSequence(const QJsonObject &object, NumberSequence &sequence) {
    // Unreadable entries are skipped and don't end the loop, so a damaged scope still gives up its
    // good numbers. A number that isPhotoNumber() refuses is dropped without making the scope
    // count as damaged.
    bool isWhole = object[u"last"].isDouble() && object[u"issued"].isObject();
    const QJsonObject issued = object[u"issued"].toObject();
    for (auto entry = issued.begin(); entry != issued.end(); ++entry) {
        const auto number = photoNumberFromJson(entry->toObject());
        if (!number)
            isWhole = false;
        else if (isPhotoNumber(number->number)) // once photographers could give a photo any text for its number
            sequence.add(entry.key(), *number);
    }
    // The larger one wins, for several sources can be read into one sequence: with 40 from the
    // entries and 12 in the record it stays 40.
    sequence.last = std::max(sequence.last, json::integer(object, u"last"));
    sequence.hasEarlierNumbers = json::flag(object, u"activityMigrated");
    return isWhole;
}

bool readSequences(const QByteArray &content, NumberSequences &sequences) {
    const auto object = json::parseObject(content);
    if (!object) return false;
    // A damaged scope doesn't stop the others: readSequence() stands before the && so that it runs
    // for each.
    bool isWhole = true;
    for (auto scope = object->begin(); scope != object->end(); ++scope)
        isWhole = readSequence(scope->toObject(), sequences[scope.key()]) && isWhole;
    return isWhole;
}

QJsonObject issuedToJson(const QHash<QString, PhotoNumber> &issued) {
    QStringList keys = issued.keys();
    keys.sort(); // a JSON object is sorted: each one goes to its end
    QJsonObject object;
    for (const QString &key : keys)
        object.insert(key, toJson(issued[key]));
    return object;
}

QByteArray toFile(const NumberSequences &sequences) {
    QJsonObject object;
    for (auto scope = sequences.begin(); scope != sequences.end(); ++scope)
        object[scope.key()] = QJsonObject{{"last", scope->last},
                                          {"issued", issuedToJson(scope->issued)},
                                          {"activityMigrated", scope->hasEarlierNumbers}};
    return json::compact(object);
}

void apply(NumberSequences &sequences, const QJsonObject &change) {
    NumberSequence &sequence = sequences[json::text(change, u"scope")];
    readSequence(change, sequence);
    // A change carries no "activityMigrated", so readSequence() has just cleared the flag. Left
    // so, decide() would read the earlier numbers again.
    sequence.hasEarlierNumbers = true;
}

// A photo that already has a number of the event keeps it in every scope.
std::optional<PhotoNumber> numberInOtherScopes(const NumberSequences &sequences, const QString &eventId,
                                               const QString &key) {
    std::optional<PhotoNumber> found;
    for (auto scope = sequences.begin(); scope != sequences.end(); ++scope) {
        const auto number = scope->issued.find(key);
        if (number == scope->issued.end() || !scope.key().startsWith("source:" + eventId + ":")) continue;
        // Scopes that disagree on the photo's id leave nothing to choose by; decide() then goes on
        // to a new number.
        if (found && found->id != number->id) return {};
        found = *number;
    }
    return found;
}

PhotoNumber confirm(const NumberSequence &sequence, const PhotoNumber &existing, const QString &eventId) {
    if (existing.eventId != eventId) throw PhotoNumberConflict("照片编号不属于当前活动");
    const QString owner = sequence.taken.value(existing.number);
    if (!owner.isEmpty() && owner != existing.id) throw PhotoNumberConflict("照片编号冲突，请核对原图编号");
    return existing;
}

PhotoNumber next(const NumberSequence &sequence, const Request &request) {
    bool isNumber = false;
    const qint64 wished = request.wishedDigits.toLongLong(&isNumber);
    constexpr qint64 highest = 999'999'999; // more digits count as no number
    QString number = request.prefix + fourDigits(wished);
    // A wish is granted only if its number is free: 7 with prefix D gives D0007. Otherwise
    // counting goes on from the last one: after 12, with D0013 taken, comes D0014. Past 999999999
    // it starts again at 1.
    if (!isNumber || wished < 0 || wished > highest || sequence.taken.contains(number)) {
        qint64 last = sequence.last;
        do {
            last = last < highest ? last + 1 : 1;
            number = request.prefix + fourDigits(last);
        } while (sequence.taken.contains(number));
    }
    return {freshId(), number, request.eventId};
}

// Sets `result`, and gives the change that makes it last, if it needs one.
std::optional<QJsonObject> decide(const NumberSequences &sequences, const Request &request,
                                  const std::function<QJsonObject()> &earlierNumbers, PhotoNumber &result) {
    const QString scope = request.scope.isEmpty() ? request.eventId : request.scope;
    NumberSequence sequence = sequences.value(scope); // shares its tables unless earlier numbers come in
    QJsonObject issued;
    // Earlier numbers come in until a recorded change sets the flag through apply(). They join
    // that change, but an entry the sequence already has for a key wins over them.
    if (request.scope.isEmpty() && !sequence.hasEarlierNumbers) {
        NumberSequence earlier;
        readSequence(earlierNumbers(), earlier);
        for (auto entry = earlier.issued.begin(); entry != earlier.issued.end(); ++entry)
            if (!sequence.issued.contains(entry.key())) {
                sequence.add(entry.key(), *entry);
                issued[entry.key()] = toJson(*entry);
            }
        sequence.last = std::max(sequence.last, earlier.last);
    }

    const QString source = !request.source.isEmpty()     ? request.source
                           : !request.extraKey.isEmpty() ? request.extraKey
                                                         : freshId();
    const QString key = PhotoNumberAllocator::keyOf(source);
    const NumberSequence &present = sequence; // reading through it copies no table
    const auto known = [&](const QString &key) { return present.issued.find(key); };
    // The order matters: a number that the photo brings along is checked and kept; then come its
    // key, the hash of the whole source and the event's other scopes, and only last a new number.
    if (request.existing) {
        result = confirm(sequence, *request.existing, request.eventId);
    } else if (auto found = known(key); found != present.issued.end()) {
        result = {found->id, found->number, request.eventId};
    } else if (auto byWholeSource = known(sha256Hex(source)); byWholeSource != present.issued.end()) {
        // For 20240815_101010|x, keyOf() hashes only the batch, but the number may be filed under
        // the hash of the full text. file() below then adds it under the batch's key.
        result = {byWholeSource->id, byWholeSource->number, request.eventId};
    } else if (const auto elsewhere = request.scope.isEmpty() && !request.source.isEmpty()
                                          ? numberInOtherScopes(sequences, request.eventId, key)
                                          : std::nullopt) {
        result = *elsewhere;
        // Nothing is recorded here, not even earlier numbers just read; the next call looks
        // through the scopes again.
        return {};
    } else {
        result = next(sequence, request);
    }

    const auto file = [&](const QString &key) {
        if (sequence.issued.value(key) != result) issued[key] = toJson(result);
    };
    file(key);
    if (!request.extraKey.isEmpty()) file(PhotoNumberAllocator::keyOf(request.extraKey));
    if (issued.isEmpty()) return {};
    // A wished number moves the count too: if 500 is granted while the last was 12, the next photo
    // without a wish tries 501.
    return QJsonObject{
        {"scope", scope}, {"last", std::max(sequence.last, digitsOfNumber(result.number))}, {"issued", issued}};
}

} // namespace

void NumberSequence::add(const QString &key, const PhotoNumber &number) {
    issued[key] = number;
    // The lookup itself marks the number as taken, even without an id. Nothing is removed here, so
    // a number stays taken when its key gets another one.
    if (QString &owner = taken[number.number]; !number.id.isEmpty()) owner = number.id;
    last = std::max(last, digitsOfNumber(number.number));
}

PhotoNumberAllocator::PhotoNumberAllocator(const QString &folder, std::function<QStringList()> photoRoots)
    : folder_(folder), ledger_(folder + "/sequence.json",
                               {.read = [](const QByteArray &content) -> std::optional<NumberSequences> {
                                    NumberSequences sequences;
                                    return readSequences(content, sequences) ? std::optional(sequences) : std::nullopt;
                                },
                                .write = toFile,
                                .apply = apply,
                                .rebuild =
                                    [photoRoots, backup = folder + "/sequence.json.bak"](const QString &aside) {
                                        // Whatever readSequences() could read stays in
                                        // `sequences`, even when it returns false. For the same
                                        // key a later source overwrites an earlier one: first the
                                        // disk, then the backup, then the file set aside.
                                        NumberSequences sequences = numbersOnDisk(photoRoots());
                                        readSequences(readFile(backup), sequences);
                                        if (!aside.isEmpty()) readSequences(readFile(aside), sequences);
                                        return sequences;
                                    }}) {}

PhotoNumberAllocator::~PhotoNumberAllocator() {
    // A fold in the background uses this object's members, so it must end before they go.
    folding_.waitForFinished();
    if (isUsed_) fold();
}

void PhotoNumberAllocator::fold() {
    const QMutexLocker lock(&mutex_);
    try {
        ledger_.fold();
    } catch (const std::exception &) { // a full disk: the numbers are safe in the log
    }
}

void PhotoNumberAllocator::readAhead() {
    const QMutexLocker lock(&mutex_);
    try {
        ledger_.readAhead();
    } catch (const std::exception &) { // the first number tells of it
    }
}

PhotoNumber PhotoNumberAllocator::allocate(const Request &request) {
    const QMutexLocker lock(&mutex_);
    QDir().mkpath(folder_);
    isUsed_ = true;
    const auto earlierNumbers = [&] {
        const QByteArray content = readFile(QFileInfo(folder_).path() + "/activity_file_numbers/sequence.json");
        return json::object(json::parseObject(content).value_or(QJsonObject()), request.eventId);
    };
    PhotoNumber result;
    // The choice and its record happen under one lock, so no other call can pick the same number
    // in between.
    ledger_.change(
        [&](const NumberSequences &sequences) { return decide(sequences, request, earlierNumbers, result); });
    // While one fold runs, no second is started. It needs the mutex, so it waits until this call
    // returns.
    if (ledger_.isLong() && !folding_.isRunning()) folding_ = QtConcurrent::run([this] { fold(); }); // no photo waits
    return result;
}

QString PhotoNumberAllocator::keyOf(const QString &source) {
    // A batch keeps one number, whatever is asked for behind the "|".
    const QString batch = source.section('|', 0, 0);
    // 20240815_101010|a and 20240815_101010|b share one key, while import|5 is hashed whole.
    return sha256Hex(isBatchFolderName(batch) ? batch : source);
}
