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

QString stateOf(const PrintJob &job) {
    static const QStringList states{"排队中", "已提交，待确认", "已完成", "未打印 · 0 张", "已取消", "失败/中断"};
    return states[int(job.status)];
}

QString printerOf(const PrintJob &job) {
    const QString name = job.submittedProfile ? job.submittedProfile->printerName : QString();
    return !name.isEmpty() ? name : !job.printerName.isEmpty() ? job.printerName : effectivePrinterId(job);
}

QString timeText(const QDateTime &time) { return time.toLocalTime().toString("yyyy-MM-dd HH:mm:ss"); }

QString describe(const PrintJob &job) {
    QStringList lines{
        QString("%1 份 · %2 · %3").arg(job.copies).arg(stateOf(job), job.reprintOf.isEmpty() ? "首次打印" : "补打"),
        timeText(job.createdAt), printerOf(job), "任务：" + recordKey(job)};
    if (job.finishedAt.isValid()) lines << "完成：" + timeText(job.finishedAt);
    return lines.join('\n');
}

} // namespace

PrintRecordsModel::PrintRecordsModel(PrinterService &service, EventService &events, NoticeService &notices)
    : service_(service), eventService_(events), notices_(notices) {
    sorting_.setSingleShot(true);
    sorting_.setInterval(200ms); // many jobs may change at once
    connect(&sorting_, &QTimer::timeout, this, &PrintRecordsModel::listEvents);
    connect(&service_, &PrinterService::jobsChanged, this, [this] {
        if (!sorting_.isActive()) sorting_.start();
    });
    listEvents();
}

void PrintRecordsModel::listEvents() {
    const PrintHistory &history = service_.history().history();
    QList<std::pair<QDateTime, QString>> events;
    const QStringList known = history.events() + QStringList{{}}; // test pages belong to none
    for (const QString &id : known) {
        const auto jobs = history.of(Subject::Event, id);
        if (!jobs.empty()) events << std::pair(jobs.front()->createdAt, id);
    }
    std::sort(events.rbegin(), events.rend());
    const QString filtered = eventIds_.value(filter_ - 1);
    eventIds_.clear();
    for (const auto &[newest, id] : events)
        eventIds_ << id;
    if (filter_ > 0) filter_ = int(eventIds_.indexOf(filtered)) + 1;
    fillRows();
}

QStringList PrintRecordsModel::shown() const {
    return filter_ == 0 ? eventIds_ : QStringList{eventIds_.value(filter_ - 1)};
}

// Rows that are there already only change, so that the list stays where it was scrolled to.
void PrintRecordsModel::fillRows() {
    const QStringList ids = shown().mid(0, visible_);
    const bool isSame = std::equal(ids.begin(), ids.end(), rows_.begin(), rows_.end(),
                                   [](const QString &id, const Row &row) { return row.id == id; });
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
    const std::vector<PrintJobRef> jobs = byPhotoNumber(history.of(Subject::Event, eventId));
    Row row{.id = eventId, .before = history.baseline(eventId).value_or(0)};
    if (jobs.empty()) return row;
    row.name = jobs.front()->eventName.trimmed().isEmpty() ? "未分类活动" : jobs.front()->eventName.trimmed();
    int done = row.before, waiting = 0;
    QStringList printers;
    for (const PrinterTotal &printer : printerTotals(jobs)) {
        done += printer.copies;
        printers << QString("%1 · %2 份").arg(printer.name.isEmpty() ? printer.key : printer.name).arg(printer.copies);
    }
    for (const PrintJobRef &job : jobs)
        if (!job->isOver()) waiting += job->copies;
    row.photos = photosOf(jobs, row.photoCount, open_.value(eventId));
    const Event *event = eventService_.find(eventId);
    row.counts = QString("拍摄 %1 张 · 成片 %2 张 · 已完成 %3 份 · 待完成 %4 份")
                     .arg(event ? event->shotCount : 0)
                     .arg(row.photoCount)
                     .arg(done)
                     .arg(waiting);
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
        photo.number = first.photoNumber.isEmpty() ? "编号生成中" : first.photoNumber;
        photo.total = QString("累计 %1 份 · %2 次记录").arg(copies).arg(group.size());
        photo.latest = timeText(first.createdAt) + " · " + QString::number(first.copies) + "份\n" + printerOf(first) +
                       " · " + stateOf(first);
        if (QFile::exists(thumbnail)) photo.thumbnail = QUrl::fromLocalFile(thumbnail);
        photo.ordering = ordering_.contains(photo.recordKey);
        photo.ticked = ticked_.contains(photo.recordKey);
        photos << photo;
    }
    return photos;
}

QStringList PrintRecordsModel::events() const {
    QStringList names{"全部活动"};
    for (const QString &id : eventIds_) {
        const auto jobs = service_.history().history().of(Subject::Event, id);
        const QString name = jobs.empty() ? QString() : jobs.front()->eventName.trimmed();
        names << (name.isEmpty() ? "未分类活动" : name);
    }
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
    auto ordering = reprintAndTell(service_, notices_, job, copies);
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
    async::detach(this, reprintAllAndTell(service_, notices_, jobs, copies), logProblem);
}

void PrintRecordsModel::exportTables(const QString &folder, const QStringList &events) {
    if (!exporting_) async::detach(this, exportNow(folder, events), logProblem);
}

// A stick may be pulled at any time: the table gets its name when it is whole.
QCoro::Task<> PrintRecordsModel::exportNow(QString folder, QStringList events) {
    const QPointer self = this;
    NoticeService &notices = notices_;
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
        notices.success("打印数据已导出：" + path);
    } catch (const std::exception &error) {
        notices.problem("导出失败：" + Problem::of(error).text());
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
