/*
 * Sorts the jobs of one event into the tabs Waiting, Printed and Attention, shows one page of one
 * tab, and passes the operator's commands to the printer service. A refresh runs in a chain:
 * listEvents() settles the event and calls sortJobs(), which fills the tabs and calls showPage(),
 * which settles page and selection and fills jobs_. State that a step reads has to be set before
 * that step is called. Cancelling, removing and reprinting a single job go through run() and
 * guarded(), which keep its key in busy_ meanwhile.
 */
#include "print_screens/queue/print_task_monitor_model.h"

#include "print_screens/queue/reprint.h"
#include "printing/printed_photo.h"

#include <QFile>
#include <QPointer>

using namespace std::chrono_literals;

namespace {

constexpr int jobsOnPage = 10;

void logProblem(const Problem &problem) { qWarning().noquote() << "[PrintQueue]" << problem.logged(); }

// A record without a finishing time is placed by its creation time.
QDateTime endOf(const PrintJobRef &job) { return job->finishedAt.isValid() ? job->finishedAt : job->createdAt; }

PrintTaskMonitorModel::Tab tabOf(const PrintJob &job) {
    // Tested before isOver(), so failed and cancelled jobs go to Attention whatever that says.
    if (job.status == PrintJobStatus::Error || job.status == PrintJobStatus::Cancelled)
        return PrintTaskMonitorModel::Attention;
    return job.isOver() ? PrintTaskMonitorModel::Printed : PrintTaskMonitorModel::Waiting;
}

// What the printers have comes first, then the rest in the order in which it will print.
void sortForPrinting(std::vector<PrintJobRef> &jobs, const QStringList &waiting) {
    // indexOf() gives -1 for a job that is not in the waiting list, which puts it before the
    // places 0, 1 and so on. Jobs with equal places go by creation time, then by copy.
    const auto place = [&](const PrintJobRef &job) {
        return std::tuple(waiting.indexOf(recordKey(*job)), job->createdAt, job->copyIndex);
    };
    std::sort(jobs.begin(), jobs.end(), [&](const auto &one, const auto &other) { return place(one) < place(other); });
}

QUrl urlOf(const QString &path) { return QFile::exists(path) ? QUrl::fromLocalFile(path) : QUrl(); }

} // namespace

PrintTaskMonitorModel::PrintTaskMonitorModel(const PrintDesk &desk, EventService &events)
    : desk_(desk), service_(desk.service), eventService_(events), notices_(desk.notices), jobs_(desk) {
    // Many jobs may change at once.
    sorting_.setSingleShot(true);
    sorting_.setInterval(50ms);
    connect(&sorting_, &QTimer::timeout, this, &PrintTaskMonitorModel::listEvents);
    connect(&service_, &PrinterService::jobsChanged, this, [this] {
        // A running timer is not restarted, so a steady stream of changes cannot put the refresh
        // off for longer than 50 ms.
        if (!sorting_.isActive()) sorting_.start();
    });
    // showPage() starts this timer when the selected job has gone. Its end emits changed, so that
    // QML reads the properties again.
    settling_.setSingleShot(true);
    settling_.setInterval(500ms);
    connect(&settling_, &QTimer::timeout, this, &PrintTaskMonitorModel::changed);
    connect(&eventService_, &EventService::changed, this, &PrintTaskMonitorModel::listEvents);
    connect(&service_.printers(), &PrinterList::changed, this, &PrintTaskMonitorModel::changed);
    listEvents();
}

// A job without an event id gets a legacy event, known by the name that the desk gives it.
PrintTaskMonitorModel::KnownEvent PrintTaskMonitorModel::eventOf(const PrintJob &job) const {
    return {job.eventId, desk_.eventNameOf(job), job.eventId.isEmpty()};
}

// The booth's events, and those that only the records know any more.
void PrintTaskMonitorModel::listEvents() {
    events_.clear();
    for (const Event &event : eventService_.events()) {
        const QString name = event.name.trimmed();
        events_ << KnownEvent{event.id, name.isEmpty() ? desk_.text("job_event_unnamed") : name};
    }
    const PrintHistory &history = service_.history().history();
    // An event that the service no longer has takes its name from its latest record, and is left
    // out if there is none.
    for (const QString &id : history.events())
        if (!eventService_.find(id))
            if (const PrintJobRef job = history.latestOf(PrintHistory::Subject::Event, id)) events_ << eventOf(*job);
    for (const PrintJobRef &job : service_.jobsOf({})) { // old records, and test pages, which belong to none
        const KnownEvent event = eventOf(*job);
        // Many old records can belong to one event, which is to be listed once.
        const auto isSame = [&](const KnownEvent &known) { return known.isSame(event); };
        if (std::none_of(events_.begin(), events_.end(), isSame)) events_ << event;
    }
    // The active event is adopted once. The flag is set only if there is one, and setEventIndex()
    // and find() set it too, so a later change of the active event does not pull the operator
    // away.
    if (const Event *active = eventService_.activeEvent(); active && !std::exchange(eventIsChosen_, true))
        event_ = {active->id, {}};
    const auto &records = history.records();
    // If the shown event is not in the list, the event of the last record is tried, then the first
    // in the list.
    if (eventIndex() < 0 && !records.empty()) event_ = eventOf(*records.back());
    if (eventIndex() < 0 && !events_.isEmpty()) event_ = events_.first();
    const QStringList names = namesOfEvents();
    if (std::exchange(eventNames_, names) != names) emit eventsChanged();
    // Runs even if the events are the same, because a change of jobs arrives here as well.
    sortJobs();
}

// Only names that occur more than once get an addition: two events named "Party" with the ids 7
// and 9 become "Party · 7" and "Party · 9".
QStringList PrintTaskMonitorModel::namesOfEvents() const {
    QHash<QString, int> named;
    for (const KnownEvent &event : events_)
        ++named[event.name];
    QStringList names;
    for (const KnownEvent &event : events_) {
        const QString more = event.isLegacy ? desk_.text("job_event_old_records") : event.id;
        names << (named[event.name] < 2 ? event.name : event.name + " · " + more);
    }
    return names;
}

int PrintTaskMonitorModel::eventIndex() const {
    for (int i = 0; i < events_.size(); ++i)
        if (events_[i].isSame(event_)) return i;
    // listEvents() takes -1 as the sign to fall back to another event.
    return -1;
}

void PrintTaskMonitorModel::setEventIndex(int index) {
    if (index < 0 || index >= events_.size()) return;
    eventIsChosen_ = true;
    event_ = events_[index];
    // Page, selection, remembered choices and ticks all refer to jobs of the event that is being
    // left.
    page_ = 0;
    selected_.clear();
    chosen_ = {};
    ticked_.clear();
    sortJobs();
}

void PrintTaskMonitorModel::sortJobs() {
    // Taken before the tabs are emptied, so that countsChanged is emitted only for a real
    // difference.
    const QList<int> before = counts();
    for (auto &jobs : sorted_)
        jobs.clear();
    const PrintHistory &history = service_.history().history();
    for (const PrintJobRef &job : service_.jobsOf(event_.id)) {
        // Old events and test pages share the empty id, so their jobs have to be told apart by the
        // event itself.
        if (event_.id.isEmpty() && !eventOf(*job).isSame(event_)) continue;
        // An unprinted record is listed only as long as the history still lacks a print for it.
        if (job->status == PrintJobStatus::Unprinted && !lacksPrint(history, *job)) continue;
        sorted_[tabOf(*job)].push_back(job);
    }
    sortForPrinting(sorted_[Waiting], service_.waiting());
    // The latest end comes first; the stable sort leaves jobs with equal times in the service's
    // order.
    std::stable_sort(sorted_[Printed].begin(), sorted_[Printed].end(),
                     [](const auto &one, const auto &other) { return endOf(one) > endOf(other); });
    // Failed jobs go before cancelled ones, and both groups keep their order.
    std::stable_partition(sorted_[Attention].begin(), sorted_[Attention].end(),
                          [](const PrintJobRef &job) { return job->status == PrintJobStatus::Error; });
    if (!ticked_.isEmpty()) { // what has gone is no longer meant
        QSet<QString> printed;
        for (const PrintJobRef &job : sorted_[Printed])
            printed << recordKey(*job);
        ticked_.intersect(printed);
    }
    if (counts() != before) emit countsChanged();
    showPage();
}

void PrintTaskMonitorModel::showPage() {
    const std::vector<PrintJobRef> &all = sorted_[size_t(tab_)];
    // pages() is at least 1, so the upper bound cannot fall below 0. When the last page
    // disappears, the one before it is shown.
    page_ = std::clamp(page_, 0, pages() - 1);
    // With 23 jobs, page 2 starts at job 20 and holds the remaining three.
    const auto first = all.begin() + page_ * jobsOnPage;
    const std::vector<PrintJobRef> visible(first, first + std::min<qsizetype>(jobsOnPage, all.end() - first));
    // Searches the whole tab, not just the page, so a selected job that slips to another page
    // stays selected.
    const bool isThere =
        std::any_of(all.begin(), all.end(), [&](const PrintJobRef &job) { return recordKey(*job) == selected_; });
    if (!isThere) {
        // An empty selection comes from turning a page or changing the event, not from a job that
        // vanished, and needs no pause.
        if (!selected_.isEmpty()) settling_.start(); // the next press was meant for the job that has gone
        // Not stored in chosen_, which remembers only jobs that were picked on purpose.
        selected_ = visible.empty() ? QString() : recordKey(*visible.front());
    }
    jobs_.show(visible);
    jobs_.setMarks({ticked_, selected_});
    emit changed();
}

void PrintTaskMonitorModel::setTab(int tab) {
    tab_ = tab;
    page_ = 0;
    // Brings back the job last picked in this tab; showPage() takes the first one instead if it
    // has gone.
    selected_ = chosen_[size_t(tab)];
    showPage();
}

void PrintTaskMonitorModel::setPage(int page) {
    page_ = page;
    // With the selection forgotten, showPage() selects the first job of the new page.
    selected_.clear();
    chosen_[size_t(tab_)].clear();
    showPage();
}

int PrintTaskMonitorModel::pages() const {
    // Rounds up: 20 jobs make 2 pages and 21 make 3. An empty tab still has one page.
    return std::max(1, (int(sorted_[size_t(tab_)].size()) + jobsOnPage - 1) / jobsOnPage);
}

QList<int> PrintTaskMonitorModel::counts() const {
    QList<int> counts;
    for (const auto &jobs : sorted_)
        counts << int(jobs.size());
    return counts;
}

// Looks through all tabs of the shown event and returns null for a job that is in none of them.
// The parameter hides the function of the same name, hence the :: in the comparison.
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
    // While a command for this job is running, the flags below that offer another one stay off.
    const bool isBusy = busy_.contains(selected_);
    describe(*job, shown);
    shown.picture = urlOf(service_.history().sourcePath(job->srcAsset));
    shown.thumbnail = urlOf(service_.history().thumbnailPath(job->previewAsset));
    shown.isWaiting = !isBusy && service_.canMove(selected_);
    shown.canCancel = !isBusy && !job->isOver() && !job->remote;
    // A job can be removed once it is over or while the service can still move it; one in between
    // can at most be cancelled.
    shown.canRemove = !isBusy && (job->isOver() || shown.isWaiting);
    const PrintHistoryStore &history = service_.history();
    if (tabOf(*job) == Printed) {
        shown.reprint = job->status == PrintJobStatus::Unprinted ? "print_again_first" : "print_one_more";
        // Another print needs the source of the photo to which this record belongs.
        shown.canReprint = !isBusy && sourceOf(history, photoOf(history.history(), *job));
    } else if (tabOf(*job) == Attention) {
        // A job that cannot be resubmitted gets an empty reprint text instead of an offer to print
        // again.
        shown.resubmitted = !canResubmit(history.history(), *job);
        shown.reprint = shown.resubmitted ? "" : "print_again";
        shown.canReprint = !isBusy && canPrintFrom(history, *job);
    }
    return shown;
}

void PrintTaskMonitorModel::describe(const PrintJob &job, ShownPrintJob &shown) const {
    const QString event = eventOf(job).name, number = desk_.numberOf(job);
    const QVariantMap values{{"event", event}, {"number", number}, {"count", job.copies}};
    // shown() found the job by this key, so the two agree.
    shown.recordKey = selected_;
    shown.title = job.title.isEmpty() ? number : job.title + " · " + number;
    shown.heading =
        QStringList{job.title.isEmpty() ? number : job.title, event, desk_.text("copies_of", values)}.join(" · ");
    shown.removal =
        desk_.text(job.status == PrintJobStatus::Queued ? "job_remove_waiting" : "job_remove_ended", values);
    switch (job.status) {
    case PrintJobStatus::Done: {
        shown.good = true;
        // Counts the copies that were completed, which may differ from the number ordered.
        shown.state = desk_.text("job_done", {{"count", completedCount(job)}});
        const QString printer = desk_.printerOf(job);
        QStringList details{job.templateName, event, printer.isEmpty() ? desk_.text("job_printer_unknown") : printer};
        // Takes out an empty template or event name, which would leave a stray separator.
        details.removeAll(QString());
        shown.details = details.join(" · ");
        break;
    }
    case PrintJobStatus::Unprinted:
        shown.state = desk_.text("job_unprinted");
        shown.details = job.submittedProfile ? event + " · " + job.outputMessage : desk_.text("job_received", values);
        break;
    case PrintJobStatus::Queued:
    case PrintJobStatus::Printing:
        shown.state = desk_.text(job.status == PrintJobStatus::Queued ? "job_waiting" : "job_printing", values);
        // What the job itself reports goes before the plain assignment.
        shown.details = job.outputMessage.isEmpty() ? printerAssignmentLabel(job, desk_) : job.outputMessage;
        shown.message = desk_.text(service_.obstacleOf(recordKey(job)));
        break;
    default:
        shown.state = desk_.text(jobStatusLabel(job));
        shown.details = printerAssignmentLabel(job, desk_);
        shown.message = job.outputMessage;
    }
}

void PrintTaskMonitorModel::select(const QString &recordKey) {
    // Also remembered for the tab, so that setTab() can return to it. The rows stay as they are;
    // only the marks change.
    selected_ = chosen_[size_t(tab_)] = recordKey;
    jobs_.setMarks({ticked_, selected_});
    emit changed();
}

// Leads to a record anywhere in the history, changing event, tab and page as needed. An unknown
// key changes nothing.
void PrintTaskMonitorModel::find(const QString &recordKey) {
    const PrintJobRef job = service_.history().history().byKey(recordKey);
    if (!job) return;
    if (const KnownEvent event = eventOf(*job); !event.isSame(event_)) {
        eventIsChosen_ = true;
        event_ = event;
        chosen_ = {};
        ticked_.clear();
        // Has to run before the search below, which looks through the tabs of the new event.
        sortJobs();
    }
    const std::vector<PrintJobRef> &printed = sorted_[Printed];
    const auto place = std::find(printed.begin(), printed.end(), job);
    if (place == printed.end()) return; // it waits, or is no longer on the list
    tab_ = Printed;
    // The job at place 23 is on page 2, counted from 0.
    page_ = int(place - printed.begin()) / jobsOnPage;
    selected_ = chosen_[Printed] = recordKey;
    showPage();
}

void PrintTaskMonitorModel::tick(const QString &recordKey) {
    // remove() returns false if the key was not ticked, which makes this a toggle.
    if (!ticked_.remove(recordKey)) ticked_.insert(recordKey);
    jobs_.setMarks({ticked_, selected_});
    emit changed();
}

void PrintTaskMonitorModel::tickAll(bool on) {
    ticked_.clear();
    // Ticks the whole Printed tab, including pages that are not shown.
    for (const PrintJobRef &job : on ? sorted_[Printed] : std::vector<PrintJobRef>())
        ticked_ << recordKey(*job);
    jobs_.setMarks({ticked_, selected_});
    emit changed();
}

void PrintTaskMonitorModel::run(const QString &recordKey, Action action) {
    // A second press during a running command is ignored, as is a press for a job that has left
    // the list.
    if (busy_.contains(recordKey) || !job(recordKey)) return;
    async::detach(this, guarded(recordKey, action), logProblem);
}

// Key and action are taken by value, so they live in the coroutine until the action has finished.
QCoro::Task<> PrintTaskMonitorModel::guarded(QString recordKey, Action action) {
    const QPointer self = this;
    // Entered before the action starts, so that run() refuses a second one from the first moment.
    busy_.insert(recordKey);
    emit changed();
    auto running = action();
    co_await running;
    // The action may outlast the model, whose members are then gone.
    if (!self) co_return;
    busy_.remove(recordKey);
    emit changed();
}

void PrintTaskMonitorModel::reprint(const QString &recordKey) {
    const PrintJobRef job = this->job(recordKey);
    // The lambda keeps the record as it was when pressed, even if the list gets a newer one. run()
    // returns before calling it if the job is null. Failed and cancelled jobs are submitted again;
    // others get one more copy.
    run(recordKey,
        [this, job] { return tabOf(*job) == Attention ? resubmitAndTell(desk_, job) : reprintAndTell(desk_, job, 1); });
}

std::vector<PrintJobRef> PrintTaskMonitorModel::tickedPhotos() const {
    std::vector<PrintJobRef> ticked, jobs;
    for (const PrintJobRef &job : sorted_[Printed])
        if (ticked_.contains(recordKey(*job)) && !job->remote)
            ticked.push_back(job); // or another booth has its picture
    // One record, the first, stands for each photo that printedPhotos() finds among the ticked
    // ones.
    for (const PrintedPhoto &photo : printedPhotos(ticked))
        jobs.push_back(photo.records.front());
    return jobs;
}

void PrintTaskMonitorModel::reprintTicked(int copies) {
    // Collected before the ticks are cleared, since tickedPhotos() reads them. Clearing them at
    // once means that a second press finds nothing to print.
    const std::vector<PrintJobRef> jobs = tickedPhotos();
    ticked_.clear();
    jobs_.setMarks({ticked_, selected_});
    emit changed();
    async::detach(this, reprintAllAndTell(desk_, jobs, copies), logProblem);
}

void PrintTaskMonitorModel::moveToFront(const QString &recordKey) {
    const PrintJobRef job = this->job(recordKey);
    // A job that has left the list and a move that the service refuses are told in the same way.
    if (job && service_.move(recordKey, true))
        notices_.success(desk_.text("told_moved_front", {{"title", job->title}}));
    else
        notices_.info(desk_.text("told_not_moved_front"));
}

void PrintTaskMonitorModel::moveToBack(const QString &recordKey) {
    const PrintJobRef job = this->job(recordKey);
    if (job && service_.move(recordKey, false))
        notices_.info(desk_.text("told_moved_back", {{"title", job->title}}));
    else
        notices_.info(desk_.text("told_not_moved_back"));
}

void PrintTaskMonitorModel::cancel(const QString &recordKey) {
    run(recordKey, [this, recordKey] { return cancelNow(recordKey); });
}

QCoro::Task<> PrintTaskMonitorModel::cancelNow(QString recordKey) {
    // A copy in the coroutine, so the outcome can still be told if the model is destroyed during
    // the wait.
    const PrintDesk desk = desk_;
    // Read before the wait, after which the job may no longer be listed. run() has just checked
    // that it is there.
    const QString id = job(recordKey)->id; // as the operator saw it
    try {
        auto cancelling = desk.service.cancelJob(recordKey);
        co_await cancelling;
        const PrintJobRef record = desk.service.history().history().byKey(recordKey); // none while it was prepared
        // A record that is not over yet is still being stopped, so the operator is told that
        // cancelling is under way.
        const bool isOver = !record || record->isOver();
        desk.notices.info(desk.text(isOver ? "told_cancelled" : "told_cancelling", {{"job", id}}));
    } catch (const std::exception &error) {
        desk.notices.problem(desk.text("told_not_cancelled", {{"reason", Problem::of(error).text()}}));
    }
}

void PrintTaskMonitorModel::remove(const QString &recordKey) {
    run(recordKey, [this, recordKey] { return removeNow(recordKey); });
}

QCoro::Task<> PrintTaskMonitorModel::removeNow(QString recordKey) {
    // As in cancelNow(), only this copy is used after the wait, not the model.
    const PrintDesk desk = desk_;
    try {
        auto removing = desk.service.removeJob(recordKey);
        co_await removing;
        desk.notices.success(desk.text("told_removed"));
    } catch (const std::exception &error) {
        desk.notices.problem(desk.text("told_not_removed", {{"reason", Problem::of(error).text()}}));
    }
}
