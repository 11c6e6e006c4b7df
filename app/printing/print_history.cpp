/*
 * Keeps print records in one list in the order in which their keys first arrived, and finds them
 * through hashes that hold positions in that list. Records are replaced in place and not removed,
 * so a position stays valid. Each put() keeps the lookups and the running counts in step with the
 * list. Reading a file first swaps repeated profiles for numbers, then rebuilds the history
 * through the same put(), oldest record first.
 */
#include "printing/print_history.h"

#include "base/json.h"

#include <QByteArrayMatcher>
#include <QJsonDocument>

namespace {

constexpr QLatin1String profileKey("submittedProfile");

// A history's file with a number in the place of each record's profile.
struct ShortenedFile {
    QByteArray text;
    QList<QJsonObject> profiles;
    // Swaps made in the text. readHistory() must undo exactly as many, or its result is thrown
    // away.
    qsizetype replaced = 0;
};

// How long the JSON object is with which the text begins; the whole text if it doesn't end.
qsizetype lengthOfObject(QByteArrayView text) {
    int depth = 0;
    bool isQuoted = false;
    for (qsizetype i = 0; i < text.size(); ++i) {
        const char sign = text[i];
        // Skips the escaped sign, or \" would seem to end the string.
        if (isQuoted && sign == '\\')
            ++i;
        else if (sign == '"')
            isQuoted = !isQuoted;
        else if (!isQuoted && sign == '{')
            ++depth;
        else if (!isQuoted && sign == '}' && --depth == 0)
            return i + 1;
    }
    return text.size();
}

// Most of a year's file are the same few profiles again and again; each is parsed once. Nothing if one is damaged.
std::optional<ShortenedFile> shortened(const QByteArray &file) {
    const QByteArray key = QByteArray("\"") + profileKey.data() + "\":";
    // Matches only where the brace follows the colon directly. Text written with a space there
    // stays as it is, and its profiles are parsed with the rest.
    const QByteArrayMatcher matcher(key + '{');
    ShortenedFile result;
    QHash<QByteArrayView, QByteArray> numbers;
    QByteArrayView profile; // the latest: neighbours mostly have the same one
    QByteArray number;
    qsizetype done = 0;
    for (qsizetype found; (found = matcher.indexIn(file, done)) >= 0; ++result.replaced) {
        const qsizetype start = found + key.size();
        const QByteArrayView rest = QByteArrayView(file).sliced(start);
        // A prefix is enough for equality: a complete object ends at its matching brace, so it
        // can't be the beginning of a longer one.
        if (profile.isEmpty() || !rest.startsWith(profile)) {
            profile = rest.first(lengthOfObject(rest));
            number = numbers.value(profile);
            // A known profile has at least one digit here, so empty means that it is new.
            if (number.isEmpty()) {
                const auto parsed = json::parseObject(profile.toByteArray());
                if (!parsed) return {};
                number = numbers[profile] = QByteArray::number(result.profiles.size());
                result.profiles << *parsed;
            }
        }
        // Copies everything since the last profile, including the key, and puts the number where
        // the object was.
        result.text.append(file.constData() + done, start - done).append(number);
        done = start + profile.size();
    }
    result.text.append(file.constData() + done, file.size() - done);
    return result;
}

// Nothing if the file is damaged, or has numbers elsewhere.
std::optional<PrintHistory> readHistory(const ShortenedFile &file) {
    const QJsonDocument document = QJsonDocument::fromJson(file.text);
    if (document.isNull()) return {};
    PrintHistory history;
    const QJsonObject object = document.object();
    for (const QJsonValue &key : object["dismissedQueueIds"].toArray()) {
        if (!key.isString()) return {};
        history.dismiss(key.toString());
    }
    const QJsonObject baselines = object["baselines"].toObject();
    for (auto entry = baselines.begin(); entry != baselines.end(); ++entry) {
        if (!entry.value().isDouble()) return {};
        history.setBaseline(entry.key(), int(entry.value().toDouble()));
    }
    const QJsonArray records = document.isArray() ? document.array() : object["records"].toArray(); // newest first
    RecordedProfiles profiles;
    qsizetype restored = 0;
    // The file has the newest first, while records_ needs the oldest first, so this goes
    // backwards.
    for (qsizetype i = records.size() - 1; i >= 0; --i) {
        QJsonObject record = records[i].toObject();
        const qint64 number = record[profileKey].toInteger(-1);
        // Not one of the numbers from shortened(): the record goes in as it stands.
        if (number < 0 || number >= file.profiles.size()) {
            history.put(records[i], profiles);
            continue;
        }
        record[profileKey] = file.profiles[number];
        history.put(record, profiles);
        ++restored;
    }
    // If the key also stood at a deeper level, say 3 were replaced and 2 restored here, a bare
    // number would be left in the data. The caller then reads the unshortened text.
    return restored == file.replaced ? std::optional(std::move(history)) : std::nullopt;
}

QString keyOf(const PrintJob &job, PrintHistory::Subject subject) {
    switch (subject) {
    case PrintHistory::Subject::Photo:
        return photoKey(job);
    case PrintHistory::Subject::Number:
        return job.photoNumber;
    case PrintHistory::Subject::Session:
        return job.sessionRef;
    case PrintHistory::Subject::Event:
        return job.eventId;
    }
    return {};
}

} // namespace

PrintJobRef PrintHistory::byKey(const QString &recordKey) const {
    const auto found = byKey_.find(recordKey);
    return found == byKey_.end() ? nullptr : records_[*found];
}

std::vector<PrintJobRef> PrintHistory::ofRequest(const QString &key) const { return at(byRequest_.values(key)); }

// Built at the first question and then extended by index(). Positions go in ascending, which
// latestOf() needs to find the newest first.
const PrintHistory::Positions &PrintHistory::positionsBy(Subject subject) const {
    std::optional<Positions> &positions = bySubject_[size_t(subject)];
    if (!positions) {
        positions.emplace();
        positions->reserve(qsizetype(records_.size()));
        for (size_t position = 0; position < records_.size(); ++position)
            positions->insert(keyOf(*records_[position], subject), position);
    }
    return *positions;
}

std::vector<PrintJobRef> PrintHistory::of(Subject subject, const QString &key) const {
    return at(positionsBy(subject).values(key));
}

PrintJobRef PrintHistory::latestOf(Subject subject, const QString &key) const {
    const Positions &positions = positionsBy(subject);
    const auto latest = positions.find(key); // of equal keys the one that came last is found first
    return latest == positions.end() ? nullptr : records_[*latest];
}

// Higher positions came later, so 2, 7, 4 become 7, 4, 2: newest first.
std::vector<PrintJobRef> PrintHistory::at(QList<size_t> positions) const {
    std::sort(positions.begin(), positions.end(), std::greater());
    std::vector<PrintJobRef> jobs;
    for (const size_t position : positions)
        jobs.push_back(records_[position]);
    return jobs;
}

// A replaced record keeps its position, so an edit doesn't make it the newest. Its old counts are
// taken back before the new ones are added.
void PrintHistory::put(const PrintJobRef &job) {
    const QString key = recordKey(*job);
    const auto known = byKey_.find(key);
    if (known == byKey_.end()) {
        records_.push_back(job);
        index(records_.size() - 1);
        return;
    }
    PrintJobRef &place = records_[*known];
    count(*place, -1);
    count(*job, 1);
    for (size_t subject = 0; subject < bySubject_.size(); ++subject) {
        std::optional<Positions> &positions = bySubject_[subject];
        // Drops the whole lookup instead of moving one entry: with positions 0 and 5 under one
        // key, inserting 0 again would make latestOf() answer 0. This has to come before the
        // assignment below, while the old record can still be compared.
        if (positions && keyOf(*place, Subject(subject)) != keyOf(*job, Subject(subject))) positions.reset();
    }
    place = job; // keys of requests and groups never change
}

void PrintHistory::put(const QJsonValue &record, RecordedProfiles &profiles) {
    if (auto job = PrintJob::fromJson(record.toObject(), profiles))
        put(std::make_shared<PrintJob>(std::move(*job)));
    else if (!unreadable_.contains(record)) // a change may be applied twice
        unreadable_ << record;
}

// The record must already be in records_. Lookups that nobody has asked for are left out;
// positionsBy() will find the record there.
void PrintHistory::index(size_t position) {
    const PrintJob &job = *records_[position];
    byKey_[recordKey(job)] = position;
    for (const QString &key : {job.requestKey, job.copyGroupId})
        if (!job.remote && !key.isEmpty()) byRequest_.insert(key, position);
    if (job.remote && !job.sourceMachineId.isEmpty()) otherBooths_ << job.sourceMachineId;
    for (size_t subject = 0; subject < bySubject_.size(); ++subject)
        if (bySubject_[subject]) bySubject_[subject]->insert(keyOf(job, Subject(subject)), position);
    count(job, 1);
}

// The sign is 1 or -1. Dismissed records still count as printed, but not on the queue's list. An
// event gets its entry even with a count of 0, so events() names it too.
void PrintHistory::count(const PrintJob &job, int sign) {
    if (!job.eventId.isEmpty()) printed_[job.eventId] += sign * completedCount(job);
    if (!isDismissed(recordKey(job))) countOnList(job, sign);
}

void PrintHistory::countOnList(const PrintJob &job, int sign) {
    if (!job.isOver() && !job.remote) open_ += sign;
    if (job.status == PrintJobStatus::Done) done_ += sign;
}

// The count goes down only at the first dismissal. A key without a record is remembered as well,
// and count() then leaves that record off the list when it arrives.
void PrintHistory::dismiss(const QString &recordKey) {
    const PrintJobRef job = isDismissed(recordKey) ? nullptr : byKey(recordKey);
    if (job) countOnList(*job, -1);
    dismissed_.insert(recordKey);
}

std::optional<int> PrintHistory::baseline(const QString &eventId) const {
    const auto found = baselines_.find(eventId);
    return found == baselines_.end() ? std::nullopt : std::optional(*found);
}

std::optional<PrintHistory> PrintHistory::fromJson(const QByteArray &file) {
    if (const auto shorter = shortened(file))
        if (auto history = readHistory(*shorter)) return history;
    // No profiles are passed, so no number is taken for a swapped one.
    return readHistory({file, {}}); // damaged, or not as toJson() writes it
}

// Record by record: the whole history as one JSON tree would need several times its size.
QByteArray PrintHistory::toJson() const {
    QJsonObject baselines;
    for (auto entry = baselines_.begin(); entry != baselines_.end(); ++entry)
        baselines[entry.key()] = entry.value();
    QByteArray file = R"({"version":2,"baselines":)" + json::compact(baselines) + R"(,"dismissedQueueIds":)" +
                      json::compact(QJsonArray::fromStringList(dismissed_.values())) + R"(,"records":[)";
    for (auto job = records_.rbegin(); job != records_.rend(); ++job)
        file += json::compact((*job)->toJson()) + ',';
    // Wrapped in an array to be written, then stripped of its brackets: [5] becomes 5.
    for (const QJsonValue &record : unreadable_)
        file += json::compact(QJsonArray{record}).sliced(1).chopped(1) + ',';
    // Without records the text ends in a bracket and nothing is cut.
    if (file.endsWith(',')) file.chop(1);
    return file + "]}";
}
