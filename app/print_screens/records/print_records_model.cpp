#include "print_screens/records/print_records_model.h"

#include "base/files.h"
#include "base/worker.h"
#include "print_screens/queue/reprint.h"
#include "print_screens/records/print_data_csv.h"

#include <QFile>
#include <QPointer>

using namespace std::chrono_literals;
using Subject = PrintHistory::Subject;

namespace {

constexpr int eventsAtFirst = 10, photosAtFirst = 24;

void logProblem(const Problem &problem) { qWarning().noquote() << "[PrintRecords]" << problem.logged(); }

QString timeText(const QDateTime &time) { return time.toLocalTime().toString("yyyy-MM-dd HH:mm:ss"); }

} // namespace

PrintRecordsModel::PrintRecordsModel(const PrintDesk &desk, EventService &events)
    : desk_(desk), service_(desk.service), eventService_(events) {
    sorting_.setSingleShot(true);
    sorting_.setInterval(200ms); // many jobs may change at once
    connect(&sorting_, &QTimer::timeout, this, &PrintRecordsModel::listEvents);
    connect(&service_, &PrinterService::jobsChanged, this, [this] {
        isBehind_ = true;
        if (isShown_ && !sorting_.isActive()) sorting_.start();
    });
    listEvents();
}

QString PrintRecordsModel::stateOf(const PrintJob &job) const {
    static const char *const states[]{"record_queued",    "record_printing",  "record_done",
                                      "record_unprinted", "record_cancelled", "record_failed"};
    return desk_.text(states[int(job.status)]);
}

QString PrintRecordsModel::printerOf(const PrintJob &job) const {
    const QString name = job.submittedProfile ? job.submittedProfile->printerName : QString();
    return !name.isEmpty() ? name : !job.printerName.isEmpty() ? job.printerName : effectivePrinterId(job);
}

QString PrintRecordsModel::describe(const PrintJob &job) const {
    const QString kind = desk_.text(job.reprintOf.isEmpty() ? "record_first" : "record_again");
    QStringList lines{desk_.text("copies_of", {{"count", job.copies}}) + " · " + stateOf(job) + " · " + kind,
                      timeText(job.createdAt), printerOf(job), desk_.text("record_job", {{"job", recordKey(job)}})};
    if (job.finishedAt.isValid()) lines << desk_.text("record_end", {{"time", timeText(job.finishedAt)}});
    return lines.join('\n');
}

void PrintRecordsModel::setShown(bool shown) {
    isShown_ = shown;
    if (shown && isBehind_) listEvents();
}

void PrintRecordsModel::listEvents() {
    isBehind_ = false;
    const PrintHistory &history = service_.history().history();
    QList<std::pair<QDateTime, QString>> events;
    const QStringList known = history.events() + QStringList{{}}; // test pages belong to none
    for (const QString &id : known)
        if (const PrintJobRef job = history.latestOf(Subject::Event, id)) events << std::pair(job->createdAt, id);
    std::sort(events.rbegin(), events.rend());
    const QString filtered = eventIds_.value(filter_ - 1);
    eventIds_.clear();
    for (const auto &[newest, id] : events)
        eventIds_ << id;
    if (filter_ > 0) filter_ = int(eventIds_.indexOf(filtered)) + 1;
    const QStringList names = namesOfEvents();
    if (std::exchange(eventNames_, names) != names) emit eventsChanged();
    refreshRows();
}

QStringList PrintRecordsModel::shown() const {
    return filter_ == 0 ? eventIds_ : QStringList{eventIds_.value(filter_ - 1)};
}

bool PrintRecordsModel::hasRowsOf(const QStringList &ids) const {
    return std::equal(ids.begin(), ids.end(), rows_.begin(), rows_.end(),
                      [](const QString &id, const Row &row) { return row.id == id; });
}

void PrintRecordsModel::refreshRows() {
    if (!hasRowsOf(shown().mid(0, visible_))) return fillRows();
    const PrintHistory &history = service_.history().history();
    for (int i = 0; i < rowCount(); ++i) {
        Row &row = rows_[size_t(i)];
        const bool isSame = row.jobs == history.of(Subject::Event, row.id) && row.shots == shotsOf(row.id) &&
                            row.before == history.baseline(row.id).value_or(0);
        if (isSame) continue;
        row = rowOf(row.id);
        emit dataChanged(index(i), index(i));
    }
    emit changed();
}

// Rows that are there already only change, so that the list stays where it was scrolled to.
void PrintRecordsModel::fillRows() {
    const QStringList ids = shown().mid(0, visible_);
    const bool isSame = hasRowsOf(ids);
    if (!isSame) beginResetModel();
    rows_.clear();
    for (const QString &id : ids)
        rows_.push_back(rowOf(id));
    if (!isSame)
        endResetModel();
    else if (!rows_.empty())
        emit dataChanged(index(0), index(rowCount() - 1));
    emit changed();
}

PrintRecordsModel::Row PrintRecordsModel::rowOf(const QString &eventId) const {
    const PrintHistory &history = service_.history().history();
    Row row;
    row.id = eventId;
    row.before = history.baseline(eventId).value_or(0);
    row.shots = shotsOf(eventId);
    row.jobs = history.of(Subject::Event, eventId);
    const std::vector<PrintJobRef> jobs = byPhotoNumber(row.jobs);
    if (jobs.empty()) return row;
    row.name = desk_.eventNameOf(*jobs.front());
    int done = row.before, waiting = 0;
    QStringList printers;
    for (const PrinterTotal &printer : printerTotals(jobs)) {
        done += printer.copies;
        const QString copies = desk_.text("copies_of", {{"count", printer.copies}});
        printers << (printer.name.isEmpty() ? printer.key : printer.name) + " · " + copies;
    }
    for (const PrintJobRef &job : jobs)
        if (!job->isOver()) waiting += job->copies;
    row.photos = photosOf(jobs, row.photoCount, open_.value(eventId));
    row.counts = desk_.text("records_counts",
                            {{"shots", row.shots}, {"prints", row.photoCount}, {"done", done}, {"waiting", waiting}});
    row.printers = printers.join("   ");
    return row;
}

QList<PhotoRecord> PrintRecordsModel::photosOf(const std::vector<PrintJobRef> &jobs, int &count, int most) const {
    QHash<QString, qsizetype> places;
    std::vector<std::vector<PrintJobRef>> groups;
    for (const PrintJobRef &job : jobs) {
        const QString key = photoKey(*job);
        if (!places.contains(key)) {
            places[key] = qsizetype(groups.size());
            groups.emplace_back();
        }
        groups[size_t(places[key])].push_back(job);
    }
    count = int(groups.size());
    QList<PhotoRecord> photos;
    for (const auto &group : groups) {
        if (photos.size() >= most) break;
        const auto source = std::find_if(group.begin(), group.end(), [&](const PrintJobRef &job) {
            return !job->remote && QFile::exists(service_.history().sourcePath(job->srcAsset));
        });
        const PrintJob &first = *group.front(), &seen = source == group.end() ? first : **source;
        const QString thumbnail = service_.history().thumbnailPath(seen.previewAsset);
        PhotoRecord photo;
        int copies = 0;
        for (const PrintJobRef &job : group) {
            copies += completedCount(*job);
            photo.prints << describe(*job);
        }
        if (source != group.end()) {
            photo.recordKey = recordKey(seen);
            photo.picture = QUrl::fromLocalFile(service_.history().sourcePath(seen.srcAsset));
        }
        photo.number = desk_.numberOf(first);
        photo.total = desk_.text("records_total", {{"copies", copies}, {"prints", qulonglong(group.size())}});
        photo.latest = timeText(first.createdAt) + " · " + desk_.text("copies_of", {{"count", first.copies}}) + '\n' +
                       printerOf(first) + " · " + stateOf(first);
        if (QFile::exists(thumbnail)) photo.thumbnail = QUrl::fromLocalFile(thumbnail);
        photo.ordering = ordering_.contains(photo.recordKey);
        photo.ticked = ticked_.contains(photo.recordKey);
        photos << photo;
    }
    return photos;
}

int PrintRecordsModel::shotsOf(const QString &eventId) const {
    const Event *const event = eventService_.find(eventId);
    return event ? int(event->shotCount) : 0;
}

QStringList PrintRecordsModel::namesOfEvents() const {
    QStringList names{desk_.text("records_all_events")};
    for (const QString &id : eventIds_)
        if (const PrintJobRef job = service_.history().history().latestOf(Subject::Event, id))
            names << desk_.eventNameOf(*job);
    return names;
}

void PrintRecordsModel::setFilter(int filter) {
    filter_ = filter;
    ticked_.clear();
    visible_ = eventsAtFirst;
    fillRows();
}

void PrintRecordsModel::showMore() {
    visible_ += eventsAtFirst;
    fillRows();
}

void PrintRecordsModel::setAllOpen(bool open) {
    open_.clear();
    for (const QString &id : open ? shown() : QStringList())
        open_[id] = photosAtFirst;
    fillRows();
}

void PrintRecordsModel::toggle(const QString &eventId) {
    if (!open_.remove(eventId)) open_[eventId] = photosAtFirst;
    fillRows();
}

void PrintRecordsModel::showMorePhotos(const QString &eventId) {
    open_[eventId] += photosAtFirst;
    fillRows();
}

void PrintRecordsModel::reprint(const QString &recordKey, int copies) {
    if (!ordering_.contains(recordKey)) async::detach(this, reprintNow(recordKey, copies), logProblem);
}

QCoro::Task<> PrintRecordsModel::reprintNow(QString recordKey, int copies) {
    const QPointer self = this;
    const PrintJobRef job = service_.history().history().byKey(recordKey);
    if (!job) co_return;
    ordering_ << recordKey;
    fillRows();
    auto ordering = reprintAndTell(desk_, job, copies);
    co_await ordering;
    if (!self) co_return;
    ordering_.remove(recordKey);
    fillRows();
}

void PrintRecordsModel::tick(const QString &recordKey) {
    if (!ticked_.removeOne(recordKey)) ticked_ << recordKey;
    fillRows();
}

void PrintRecordsModel::reprintTicked(int copies) {
    std::vector<PrintJobRef> jobs;
    for (const QString &key : std::exchange(ticked_, {}))
        if (const PrintJobRef job = service_.history().history().byKey(key)) jobs.push_back(job);
    fillRows();
    async::detach(this, reprintAllAndTell(desk_, jobs, copies), logProblem);
}

void PrintRecordsModel::exportTables(const QString &folder, const QStringList &events) {
    if (!exporting_) async::detach(this, exportNow(folder, events), logProblem);
}

// A stick may be pulled at any time: the table gets its name when it is whole.
QCoro::Task<> PrintRecordsModel::exportNow(QString folder, QStringList events) {
    const QPointer self = this;
    const PrintDesk desk = desk_;
    QHash<QString, qint64> shots;
    for (const Event &event : eventService_.events())
        shots[event.id] = event.shotCount;
    const QString path = folder + QString("/打印数据_%1.csv").arg(QDateTime::currentMSecsSinceEpoch());
    const auto write = [history = service_.history().history(), events, shots, path] {
        replaceFile(path, printDataCsv(history, events, shots));
    };
    exporting_ = true;
    emit changed();
    try {
        co_await async::inOwnThread(write);
        desk.notices.success(desk.text("records_exported", {{"file", path}}));
    } catch (const std::exception &error) {
        desk.notices.problem(desk.text("records_not_exported", {{"reason", Problem::of(error).text()}}));
    }
    if (!self) co_return;
    exporting_ = false;
    emit changed();
}

QVariant PrintRecordsModel::data(const QModelIndex &index, int role) const {
    const Row &row = rows_[size_t(index.row())];
    switch (role) {
    case EventId:
        return row.id;
    case Name:
        return row.name;
    case Counts:
        return row.counts;
    case Printers:
        return row.printers;
    case Before:
        return row.before;
    case IsOpen:
        return open_.contains(row.id);
    case Photos:
        return QVariant::fromValue(row.photos);
    case PhotoCount:
        return row.photoCount;
    default:
        return {};
    }
}

QHash<int, QByteArray> PrintRecordsModel::roleNames() const {
    return {{EventId, "eventId"}, {Name, "name"},     {Counts, "counts"}, {Printers, "printers"},
            {Before, "before"},   {IsOpen, "isOpen"}, {Photos, "photos"}, {PhotoCount, "photoCount"}};
}
