#include "print_screens/queue/print_task_monitor_model.h"

#include "print_screens/queue/reprint.h"

#include <QFile>
#include <QPointer>

using namespace std::chrono_literals;

namespace {

constexpr int jobsOnPage = 10;

void logProblem(const Problem &problem) { qWarning().noquote() << "[PrintQueue]" << problem.logged(); }

QDateTime endOf(const PrintJobRef &job) { return job->finishedAt.isValid() ? job->finishedAt : job->createdAt; }

PrintTaskMonitorModel::Tab tabOf(const PrintJob &job) {
    if (job.status == PrintJobStatus::Error || job.status == PrintJobStatus::Cancelled)
        return PrintTaskMonitorModel::Attention;
    return job.isOver() ? PrintTaskMonitorModel::Printed : PrintTaskMonitorModel::Waiting;
}

// What the printers have comes first, then the rest in the order in which it will print.
void sortForPrinting(std::vector<PrintJobRef> &jobs, const QStringList &waiting) {
    const auto place = [&](const PrintJobRef &job) {
        return std::pair(waiting.indexOf(recordKey(*job)), job->createdAt);
    };
    std::sort(jobs.begin(), jobs.end(), [&](const auto &one, const auto &other) { return place(one) < place(other); });
}

QUrl urlOf(const QString &path) { return QFile::exists(path) ? QUrl::fromLocalFile(path) : QUrl(); }

} // namespace

PrintTaskMonitorModel::PrintTaskMonitorModel(PrinterService &service, EventService &events, NoticeService &notices)
    : service_(service), eventService_(events), notices_(notices), jobs_(service) {
    // Many jobs may change at once.
    sorting_.setSingleShot(true);
    sorting_.setInterval(50ms);
    connect(&sorting_, &QTimer::timeout, this, &PrintTaskMonitorModel::listEvents);
    connect(&service_, &PrinterService::jobsChanged, this, [this] {
        if (!sorting_.isActive()) sorting_.start();
    });
    settling_.setSingleShot(true);
    settling_.setInterval(500ms);
    connect(&settling_, &QTimer::timeout, this, &PrintTaskMonitorModel::changed);
    connect(&eventService_, &EventService::changed, this, &PrintTaskMonitorModel::listEvents);
    connect(&service_.printers(), &PrinterList::changed, this, &PrintTaskMonitorModel::changed);
    listEvents();
}

// The booth's events, and those that only the records know any more.
void PrintTaskMonitorModel::listEvents() {
    events_.clear();
    for (const Event &event : eventService_.events())
        events_ << KnownEvent{event.id, event.name.trimmed().isEmpty() ? "未命名活动" : event.name.trimmed()};
    for (const QString &id : service_.history().history().events()) {
        if (eventService_.find(id)) continue;
        const auto jobs = service_.history().history().of(PrintHistory::Subject::Event, id);
        const QString name = jobs.empty() ? QString() : jobs.front()->eventName.trimmed();
        events_ << KnownEvent{id, name.isEmpty() ? "未分类活动" : name};
    }
    if (!service_.jobsOf({}).empty()) events_ << KnownEvent{{}, "未分类活动"}; // test pages belong to none
    if (const Event *active = eventService_.activeEvent(); active && !eventIsChosen_) eventId_ = active->id;
    const auto &records = service_.history().history().records();
    if (eventIndex() < 0 && !records.empty()) eventId_ = records.back()->eventId;
    if (eventIndex() < 0 && !events_.isEmpty()) eventId_ = events_.first().id;
    sortJobs();
}

QStringList PrintTaskMonitorModel::events() const {
    QHash<QString, int> named;
    for (const KnownEvent &event : events_)
        ++named[event.name];
    QStringList names;
    for (const KnownEvent &event : events_)
        names << (named[event.name] < 2 ? event.name : event.name + " · " + (event.id.isEmpty() ? "旧记录" : event.id));
    return names;
}

int PrintTaskMonitorModel::eventIndex() const {
    for (int i = 0; i < events_.size(); ++i)
        if (events_[i].id == eventId_) return i;
    return -1;
}

void PrintTaskMonitorModel::setEventIndex(int index) {
    if (index < 0 || index >= events_.size()) return;
    eventIsChosen_ = true;
    eventId_ = events_[index].id;
    page_ = 0;
    selected_.clear();
    ticked_.clear();
    sortJobs();
}

void PrintTaskMonitorModel::sortJobs() {
    for (auto &jobs : sorted_)
        jobs.clear();
    for (const PrintJobRef &job : service_.jobsOf(eventId_))
        sorted_[tabOf(*job)].push_back(job);
    sortForPrinting(sorted_[Waiting], service_.waiting());
    std::stable_sort(sorted_[Printed].begin(), sorted_[Printed].end(),
                     [](const auto &one, const auto &other) { return endOf(one) > endOf(other); });
    showPage();
}

void PrintTaskMonitorModel::showPage() {
    const std::vector<PrintJobRef> &all = sorted_[size_t(tab_)];
    page_ = std::clamp(page_, 0, pages() - 1);
    const auto first = all.begin() + page_ * jobsOnPage;
    const std::vector<PrintJobRef> visible(first, first + std::min<qsizetype>(jobsOnPage, all.end() - first));
    const bool isThere =
        std::any_of(all.begin(), all.end(), [&](const PrintJobRef &job) { return recordKey(*job) == selected_; });
    if (!isThere) {
        if (!selected_.isEmpty()) settling_.start(); // the next press was meant for the job that has gone
        selected_ = visible.empty() ? QString() : recordKey(*visible.front());
    }
    jobs_.show(visible);
    jobs_.setMarks({ticked_, selected_});
    emit changed();
}

void PrintTaskMonitorModel::setTab(int tab) {
    tab_ = tab;
    setPage(0);
}

void PrintTaskMonitorModel::setPage(int page) {
    page_ = page;
    selected_.clear();
    showPage();
}

int PrintTaskMonitorModel::pages() const {
    return std::max(1, (int(sorted_[size_t(tab_)].size()) + jobsOnPage - 1) / jobsOnPage);
}

QList<int> PrintTaskMonitorModel::counts() const {
    QList<int> counts;
    for (const auto &jobs : sorted_)
        counts << int(jobs.size());
    return counts;
}

PrintJobRef PrintTaskMonitorModel::job(const QString &recordKey) const {
    for (const auto &jobs : sorted_)
        for (const PrintJobRef &job : jobs)
            if (::recordKey(*job) == recordKey) return job;
    return nullptr;
}

ShownPrintJob PrintTaskMonitorModel::shown() const {
    const PrintJobRef job = this->job(selected_);
    ShownPrintJob shown;
    if (!job) return shown;
    const bool isBusy = busy_.contains(selected_);
    const QString event = job->eventName.trimmed().isEmpty() ? "未分类活动" : job->eventName;
    shown.recordKey = selected_;
    shown.title = job->title + " · " + numberText(*job);
    shown.state = jobStatusLabel(*job);
    shown.details = job->status == PrintJobStatus::Unprinted
                        ? event + " · 照片已接收，尚未打印"
                        : event + " · " + printerAssignmentLabel(*job, service_.printers().printers());
    shown.message = job->outputMessage;
    shown.removal =
        event + " · " + numberText(*job) + "\n" +
        (job->status == PrintJobStatus::Queued ? "此任务将取消并从待打印队列移除。" : "此任务将从队列列表移除。") +
        "\n照片文件、打印记录与统计会保留。";
    shown.picture = urlOf(service_.history().sourcePath(job->srcAsset));
    shown.thumbnail = urlOf(service_.history().thumbnailPath(job->previewAsset));
    shown.isWaiting = !isBusy && service_.waiting().contains(selected_);
    shown.canCancel = !isBusy && !job->isOver() && !job->remote;
    shown.canRemove = !isBusy && (job->isOver() || shown.isWaiting);
    if (job->status == PrintJobStatus::Done)
        shown.reprint = "print_one_more";
    else if (job->mayBeOrderedAnew())
        shown.reprint = job->status == PrintJobStatus::Unprinted ? "print_again_first" : "print_again";
    shown.canReprint = !isBusy && (job->status == PrintJobStatus::Done || service_.canReprint(*job));
    return shown;
}

void PrintTaskMonitorModel::select(const QString &recordKey) {
    selected_ = recordKey;
    jobs_.setMarks({ticked_, selected_});
    emit changed();
}

void PrintTaskMonitorModel::tick(const QString &recordKey) {
    if (!ticked_.remove(recordKey)) ticked_.insert(recordKey);
    jobs_.setMarks({ticked_, selected_});
    emit changed();
}

void PrintTaskMonitorModel::tickAll() {
    QSet<QString> all;
    for (const PrintJobRef &job : sorted_[Printed])
        all << recordKey(*job);
    ticked_ = ticked_ == all ? QSet<QString>() : all;
    jobs_.setMarks({ticked_, selected_});
    emit changed();
}

void PrintTaskMonitorModel::run(const QString &recordKey, Action action) {
    if (busy_.contains(recordKey) || !job(recordKey)) return;
    async::detach(this, guarded(recordKey, action), logProblem);
}

QCoro::Task<> PrintTaskMonitorModel::guarded(QString recordKey, Action action) {
    const QPointer self = this;
    busy_.insert(recordKey);
    emit changed();
    auto running = action();
    co_await running;
    if (!self) co_return;
    busy_.remove(recordKey);
    emit changed();
}

void PrintTaskMonitorModel::reprint(const QString &recordKey) {
    const PrintJobRef job = this->job(recordKey);
    run(recordKey, [this, job] { return reprintAndTell(service_, notices_, job, 1); });
}

void PrintTaskMonitorModel::reprintTicked(int copies) {
    std::vector<PrintJobRef> jobs;
    for (const PrintJobRef &job : sorted_[Printed])
        if (ticked_.contains(recordKey(*job))) jobs.push_back(job);
    ticked_.clear();
    jobs_.setMarks({ticked_, selected_});
    emit changed();
    async::detach(this, reprintAllAndTell(service_, notices_, jobs, copies), logProblem);
}

void PrintTaskMonitorModel::moveToFront(const QString &recordKey) {
    const PrintJobRef job = this->job(recordKey);
    if (job && service_.move(recordKey, true))
        notices_.success("「" + job->title + "」已移到待打印最前面，已发送的任务继续完成");
    else
        notices_.info("任务已发送打印机，无法调整；只可调整软件中的待打印任务");
}

void PrintTaskMonitorModel::moveToBack(const QString &recordKey) {
    const PrintJobRef job = this->job(recordKey);
    if (job && service_.move(recordKey, false))
        notices_.info("「" + job->title + "」已移到待打印最后");
    else
        notices_.info("任务已发送打印机，无法调整");
}

void PrintTaskMonitorModel::cancel(const QString &recordKey) {
    run(recordKey, [this, recordKey] { return cancelNow(recordKey); });
}

QCoro::Task<> PrintTaskMonitorModel::cancelNow(QString recordKey) {
    NoticeService &notices = notices_;
    const QString id = job(recordKey)->id; // as the operator saw it
    try {
        auto cancelling = service_.cancelJob(recordKey);
        co_await cancelling;
        notices.info("已取消任务: " + id);
    } catch (const std::exception &error) {
        notices.problem("取消失败: " + Problem::of(error).text());
    }
}

void PrintTaskMonitorModel::remove(const QString &recordKey) {
    run(recordKey, [this, recordKey] { return removeNow(recordKey); });
}

QCoro::Task<> PrintTaskMonitorModel::removeNow(QString recordKey) {
    NoticeService &notices = notices_;
    try {
        auto removing = service_.removeJob(recordKey);
        co_await removing;
        notices.success("任务已移出队列，照片与打印记录已保留");
    } catch (const std::exception &error) {
        notices.problem("删除失败：" + Problem::of(error).text());
    }
}
