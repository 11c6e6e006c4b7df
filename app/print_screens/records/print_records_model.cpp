/*
 * Turns the print history into one row per event and carries out the reprints and table exports
 * ordered from those rows. A change of jobs marks the model as behind and starts a short timer;
 * listEvents then sorts the events anew and hands over to refreshRows, which rebuilds what differs
 * or leaves it all to fillRows. What the operator has chosen (filter, ticks, opened events,
 * reprints under way) is kept outside the rows, so an action changes that state first and then
 * calls fillRows to show it. Reprints and exports are coroutines that may outlive the model, so
 * they check that it still exists before they touch it again.
 */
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
        // A running timer is not started again, so a steady stream of changes can't put the
        // listing off for ever. While hidden, only the mark is set.
        if (isShown_ && !sorting_.isActive()) sorting_.start();
    });
    listEvents();
}

QString PrintRecordsModel::stateOf(const PrintJob &job) const {
    // Indexed by the number of the status: the order must follow PrintJobStatus, and a new status
    // needs an entry here.
    static const char *const states[]{"record_queued",    "record_printing",  "record_done",
                                      "record_unprinted", "record_cancelled", "record_failed"};
    return desk_.text(states[int(job.status)]);
}

QString PrintRecordsModel::printerOf(const PrintJob &job) const {
    const QString name = desk_.printerOf(job);
    return name.isEmpty() ? desk_.text("job_printer_unknown") : name;
}

// Gives four lines, and a fifth with the end time once the job has finished.
QString PrintRecordsModel::describe(const PrintJob &job) const {
    const QString kind = desk_.text(job.reprintOf.isEmpty() ? "record_first" : "record_again");
    QStringList lines{desk_.text("copies_of", {{"count", job.copies}}) + " · " + stateOf(job) + " · " + kind,
                      timeText(job.createdAt), printerOf(job), desk_.text("record_job", {{"job", recordKey(job)}})};
    if (job.finishedAt.isValid()) lines << desk_.text("record_end", {{"time", timeText(job.finishedAt)}});
    return lines.join('\n');
}

void PrintRecordsModel::setShown(bool shown) {
    isShown_ = shown;
    // Lists at once, without the timer, so that the screen doesn't come up with old rows.
    if (shown && isBehind_) listEvents();
}

void PrintRecordsModel::listEvents() {
    isBehind_ = false;
    const PrintHistory &history = service_.history().history();
    QList<std::pair<QDateTime, QString>> events;
    const QStringList known = history.events() + QStringList{{}}; // test pages belong to none
    for (const QString &id : known)
        if (const PrintJobRef job = history.latestOf(Subject::Event, id)) events << std::pair(job->createdAt, id);
    // Sorting through reverse iterators puts the newest print first; events with equal times go by
    // id, descending.
    std::sort(events.rbegin(), events.rend());
    // The filter is a position, 1 for the first event, and positions move when events are sorted
    // anew. So its event is remembered by id: if filter_ is 2 and that event gets the newest
    // print, filter_ becomes 1. If the event is gone, indexOf gives -1 and the filter falls back
    // to 0, all events.
    const QString filtered = eventIds_.value(filter_ - 1);
    eventIds_.clear();
    for (const auto &[newest, id] : events)
        eventIds_ << id;
    if (filter_ > 0) filter_ = int(eventIds_.indexOf(filtered)) + 1;
    const QStringList names = namesOfEvents();
    // The exchange stores the new names and returns the old ones, so the signal goes out only when
    // the names differ.
    if (std::exchange(eventNames_, names) != names) emit eventsChanged();
    refreshRows();
}

QStringList PrintRecordsModel::shown() const {
    return filter_ == 0 ? eventIds_ : QStringList{eventIds_.value(filter_ - 1)};
}

bool PrintRecordsModel::hasRowsOf(const QStringList &ids) const {
    // With both ends given, a different number of rows also counts as unequal, as does another
    // order.
    return std::equal(ids.begin(), ids.end(), rows_.begin(), rows_.end(),
                      [](const QString &id, const Row &row) { return row.id == id; });
}

void PrintRecordsModel::refreshRows() {
    // Rows can be changed one by one only while the same events stand in the same order. Only
    // jobs, shots and the baseline are compared below, so a change to ticks, opened events or
    // running reprints has to go through fillRows.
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
    // Must be found out before the rows are cleared, since it decides between a reset and a mere
    // change of data.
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
    // Without jobs there is no front() to take the name from; the texts stay empty.
    if (row.jobs.empty()) return row;
    row.name = desk_.eventNameOf(*row.jobs.front());
    // The baseline counts as done already: with 20 before and printers that made 30 and 5 copies,
    // done is 55. Waiting adds up copies, not jobs.
    int done = row.before, waiting = 0;
    QStringList printers;
    for (const PrinterTotal &printer : printerTotals(row.jobs, service_.printers().printers())) {
        done += printer.copies;
        const QString copies = desk_.text("copies_of", {{"count", printer.copies}});
        printers << (printer.name.isEmpty() ? printer.key : printer.name) + " · " + copies;
    }
    for (const PrintJobRef &job : row.jobs)
        if (!job->isOver()) waiting += job->copies;
    std::vector<PrintedPhoto> photos = printedPhotos(row.jobs);
    row.photoCount = int(photos.size());
    // A closed event has no entry in open_, which gives 0 and so no photos. With 24 allowed and 10
    // there, 10 are shown.
    const int open = std::min(row.photoCount, open_.value(eventId));
    // Puts just the photos that will be shown in order; those after them stay unsorted, which
    // spares work at large events.
    std::partial_sort(photos.begin(), photos.begin() + open, photos.end(),
                      [](const PrintedPhoto &one, const PrintedPhoto &other) {
                          return placeByNumber(*one.records.back()) < placeByNumber(*other.records.back());
                      });
    for (int i = 0; i < open; ++i)
        row.photos << recordOf(photos[size_t(i)]);
    row.counts = desk_.text("records_counts",
                            {{"shots", row.shots}, {"prints", row.photoCount}, {"done", done}, {"waiting", waiting}});
    row.printers = printers.join("   ");
    return row;
}

PhotoRecord PrintRecordsModel::recordOf(const PrintedPhoto &photo) const {
    const PrintHistoryStore &history = service_.history();
    const PrintJobRef source = sourceOf(history, photo);
    // Without a source nothing can be printed again: the key and picture stay empty, and the
    // thumbnail is looked for with the newest print.
    const PrintJob &newest = photo.newest(), &seen = source ? *source : newest;
    PhotoRecord record;
    for (const PrintJobRef &print : photo.records)
        record.prints << describe(*print);
    if (source) {
        record.recordKey = recordKey(seen);
        record.picture = QUrl::fromLocalFile(history.sourcePath(seen.srcAsset));
    }
    record.number = desk_.numberOf(newest);
    record.total =
        desk_.text("records_total", {{"copies", photo.copies()}, {"prints", qulonglong(photo.records.size())}});
    record.latest = timeText(newest.createdAt) + " · " + desk_.text("copies_of", {{"count", newest.copies}}) + '\n' +
                    printerOf(newest) + " · " + stateOf(newest);
    if (const QString thumbnail = history.thumbnailPath(seen.previewAsset); QFile::exists(thumbnail))
        record.thumbnail = QUrl::fromLocalFile(thumbnail);
    record.ordering = ordering_.contains(photo.key());
    record.ticked = ticked_.contains(photo.key());
    return record;
}

int PrintRecordsModel::shotsOf(const QString &eventId) const {
    const Event *const event = eventService_.find(eventId);
    return event ? int(event->shotCount) : 0;
}

QStringList PrintRecordsModel::namesOfEvents() const {
    // The entry for all events comes first, so that an index in this list is a value for filter_.
    QStringList names{desk_.text("records_all_events")};
    for (const QString &id : eventIds_)
        if (const PrintJobRef job = service_.history().history().latestOf(Subject::Event, id))
            names << desk_.eventNameOf(*job);
    return names;
}

void PrintRecordsModel::setFilter(int filter) {
    filter_ = filter;
    // Ticked photos might not be among the rows of the new filter, so none stay ticked; opened
    // events stay open.
    ticked_.clear();
    visible_ = eventsAtFirst;
    fillRows();
}

void PrintRecordsModel::showMore() {
    visible_ += eventsAtFirst;
    fillRows();
}

void PrintRecordsModel::setAllOpen(bool open) {
    // Closing reaches every event, even those outside the filter. Opening starts each event that
    // passes it at 24 photos again, also those not yet listed.
    open_.clear();
    for (const QString &id : open ? shown() : QStringList())
        open_[id] = photosAtFirst;
    fillRows();
}

void PrintRecordsModel::toggle(const QString &eventId) {
    // remove() tells whether the event was open. One that is opened again starts at 24 photos,
    // however many it showed before.
    if (!open_.remove(eventId)) open_[eventId] = photosAtFirst;
    fillRows();
}

void PrintRecordsModel::showMorePhotos(const QString &eventId) {
    open_[eventId] += photosAtFirst;
    fillRows();
}

void PrintRecordsModel::reprint(const QString &recordKey, int copies) {
    async::detach(this, reprintNow(recordKey, copies), logProblem);
}

// The key is taken by value because the coroutine goes on after its caller has returned.
QCoro::Task<> PrintRecordsModel::reprintNow(QString recordKey, int copies) {
    const QPointer self = this;
    const PrintJobRef job = service_.history().history().byKey(recordKey);
    const QString photo = job ? photoOf(service_.history().history(), *job).key() : QString();
    // The mark is on the photo, not the print, so a second press on any print of it does nothing
    // while the first is under way.
    if (!job || ordering_.contains(photo)) co_return;
    ordering_ << photo;
    fillRows();
    auto ordering = reprintAndTell(desk_, job, copies);
    co_await ordering;
    // The model may have gone while the order ran; its members must not be used then.
    if (!self) co_return;
    ordering_.remove(photo);
    fillRows();
}

void PrintRecordsModel::tick(const QString &recordKey) {
    const PrintHistory &history = service_.history().history();
    const PrintJobRef job = history.byKey(recordKey);
    const QString photo = job ? photoOf(history, *job).key() : QString();
    // Ticks are kept by photo: ticking another print of a ticked photo unticks it. An unknown key
    // changes nothing.
    if (job && !ticked_.removeOne(photo)) ticked_ << photo;
    fillRows();
}

void PrintRecordsModel::reprintTicked(int copies) {
    const PrintHistory &history = service_.history().history();
    std::vector<PrintJobRef> jobs;
    // The ticks are emptied before fillRows so that the rows show them gone. Each photo gives one
    // job, in the order of ticking.
    for (const QString &photo : std::exchange(ticked_, {}))
        if (const PrintJobRef first = history.byKey(photo)) jobs.push_back(photoOf(history, *first).records.front());
    fillRows();
    async::detach(this, reprintAllAndTell(desk_, jobs, copies), logProblem);
}

void PrintRecordsModel::exportTables(const QString &folder, const QStringList &events) {
    if (!exporting_) async::detach(this, exportNow(folder, events), logProblem);
}

// A stick may be pulled at any time: the table gets its name when it is whole.
QCoro::Task<> PrintRecordsModel::exportNow(QString folder, QStringList events) {
    const QPointer self = this;
    // A copy, since the result is still told when the model has gone meanwhile.
    const PrintDesk desk = desk_;
    QHash<QString, qint64> shots;
    for (const Event &event : eventService_.events())
        shots[event.id] = event.shotCount;
    const QString path = folder + QString("/打印数据_%1.csv").arg(QDateTime::currentMSecsSinceEpoch());
    // Everything is captured by value: the thread works on its own copies while the booth goes on
    // printing.
    const auto write = [history = service_.history().history(), printers = service_.printers().printers(), events,
                        shots, path] { replaceFile(path, printDataCsv(history, printers, events, shots)); };
    exporting_ = true;
    emit changed();
    try {
        co_await async::inOwnThread(write);
        desk.notices.success(desk.text("records_exported", {{"file", path}}));
    } catch (const std::exception &error) {
        // A failure ends here as a notice, so that exporting_ is reset below and another export
        // can start.
        desk.notices.problem(desk.text("records_not_exported", {{"reason", Problem::of(error).text()}}));
    }
    if (!self) co_return;
    exporting_ = false;
    emit changed();
}

QVariant PrintRecordsModel::data(const QModelIndex &index, int role) const {
    // Needs a valid index. IsOpen is read from open_ itself, the other roles from what rowOf
    // prepared.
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
