/*
 * Brings print orders to the printers' drivers and follows them to their end, with one shared Run
 * for each. start queues a run, the dispatcher answers through begin, and submit and handOver
 * prepare and send it. accepted records the driver's job, which a timer then lets follow ask about
 * until end closes it or giveBack queues it again. The caller's future is answered once, at the
 * first of acceptance, end or stop. A run, the flags and the store can change during any co_await,
 * so they are looked at again afterwards.
 */
#include "printing/print_submission.h"

#include "printing/inside/kept_document.h"
#include "printing/inside/print_steps.h"
#include "printing/printer_choice.h"

#include <QTemporaryDir>

using namespace std::chrono_literals;

namespace {

const QString autoPrinter = "auto"; // the key of "pending:auto"
constexpr std::chrono::milliseconds slowAfter = 1h, slowPause = 30s;

// Not derived from std::exception, so that submit can tell it from a failure.
struct Cancelled {};
using Edit = PrintHistoryStore::Edit;

// What the printer tells about a job.
void note(PrintJob &job, const DriverJobState &state) {
    // Message and doubt are replaced each time, but a state without a count leaves the last known
    // count in place.
    job.outputMessage = state.message;
    job.paperUncertainUnits = state.uncertainUnits;
    if (state.completedCopies) job.completedCopies = state.completedCopies;
}

} // namespace

// Coroutines hold it by shared pointer, also after end has taken it out of runs_. Its stage shows
// in two fields: neither place nor systemJob while it waits, a place while it is prepared, a
// systemJob once a driver has it.
struct PrintSubmission::Run {
    QString key, jobRef;
    QStringList printers;                    // keys, in the order of the profiles
    QHash<QString, PrinterProfile> profiles; // by printer key
    bool turnToFit = false;
    // Set when somebody asks to cancel, when the driver cannot tell whether a sheet went out, and
    // when the second chance at a working printer is used up.
    bool cancelled = false, uncertain = false, refused = false;
    int refusals = 0;  // by printers that had taken it
    QDateTime begunAt; // by the print server
    // What the printer last reported, and what tellObstacles last announced, kept to notice a
    // change.
    Obstacle atPrinter = Obstacle::None, told = Obstacle::None;
    std::optional<PrinterGate::Place> place;
    QString printer, printerId, systemJob; // once it is assigned, and taken
    PrintDriver *driver = nullptr;
    std::shared_ptr<const PrinterProfile> used; // with the paper and the driver's settings of its print
    QElapsedTimer sinceOrdered, sinceTaken, sinceAsked;
    QPromise<DispatchOutcome> outcome;

    void add(const PrinterProfile &profile) {
        // Of several profiles for one printer the first stays.
        const QString key = printerKey(profile.printerId);
        if (profiles.contains(key)) return;
        printers << key;
        profiles.insert(key, profile);
    }
    void answer(const DispatchOutcome &result) {
        // accepted, end and stop may all come here for one run. The first answer stands.
        if (outcome.future().isFinished()) return;
        outcome.addResult(result);
        outcome.finish();
    }
};

PrintSubmission::PrintSubmission(PrintHistoryStore &store, PrinterList &printers, SavedProfile saved, QString iccFolder,
                                 Pace pace)
    : store_(store), printers_(printers), saved_(std::move(saved)), iccFolder_(std::move(iccFolder)),
      dispatcher_([this](const QString &job, const QString &printer) { begin(job, printer); }) {
    jobTimer_.setInterval(pace.jobs);
    printerTimer_.setInterval(pace.printers);
    // A round may take longer than the interval, and following_ keeps a second one from starting
    // beside it.
    connect(&jobTimer_, &QTimer::timeout, this, [this] {
        if (!following_) work(follow());
    });
    connect(&printerTimer_, &QTimer::timeout, this, [this] {
        work(lookForPrinters());
        doors_.askAgain();
    });
    // Printers and holds change what the dispatcher may use, so they go through applyPrinters.
    // Doors change only what is told about the waiting jobs.
    connect(&printers_, &PrinterList::changed, this, &PrintSubmission::applyPrinters);
    connect(&holds_, &PrinterHolds::changed, this, &PrintSubmission::applyPrinters);
    connect(&doors_, &PanoramaDoors::changed, this, &PrintSubmission::tellObstacles);
}

QFuture<DispatchOutcome> PrintSubmission::start(const PrintJob &job, const QList<PrinterProfile> &profiles,
                                                bool turnToFit) {
    const auto run = std::make_shared<Run>();
    run->key = recordKey(job);
    run->jobRef = job.id;
    run->turnToFit = turnToFit;
    for (const PrinterProfile &profile : profiles)
        run->add(profile);
    run->sinceOrdered.start();
    run->outcome.start();
    const QFuture<DispatchOutcome> outcome = run->outcome.future();
    if (stopped_) {
        run->answer({.jobId = {}, .error = {}, .cancelled = true});
        return outcome;
    }
    // Must come before the dispatcher hears of the order, because begin looks the run up by its
    // key.
    runs_[run->key] = run;
    const bool isPanorama = std::any_of(profiles.begin(), profiles.end(), [](const PrinterProfile &profile) {
        return isPanoramaMode(profile.printMode);
    });
    const int places = isPanorama ? PrintDispatcher::placesOfPrinter : 1; // one is a row of prints without a cut
    dispatcher_.enqueue(run->key, {.printers = run->printers, .orderedAt = job.createdAt, .places = places});
    applyPrinters();
    return outcome;
}

// An order that has ended is no longer found. One in doubt is, until settle has cleared it.
std::optional<QFuture<DispatchOutcome>> PrintSubmission::outcomeOf(const QString &recordKey) const {
    const auto run = runs_.find(recordKey);
    return run == runs_.end() ? std::nullopt : std::optional(run->second->outcome.future());
}

Obstacle PrintSubmission::obstacleOf(const QString &recordKey) const {
    const auto run = runs_.find(recordKey);
    return run == runs_.end() ? Obstacle::None : obstacleOf(*run->second);
}

bool PrintSubmission::isHeldUp(const QString &recordKey) const {
    return dispatcher_.isWaiting(recordKey) && obstacleOf(recordKey) != Obstacle::None;
}

void PrintSubmission::work(QCoro::Task<> task) {
    async::detach(this, std::move(task),
                  [](const Problem &problem) { qWarning().noquote() << "[PrinterService]" << problem.logged(); });
}

QCoro::Task<> PrintSubmission::lookForPrinters() { co_await printers_.refresh(0ms); }

// Of a job that waits for any of several printers it is what the staff can change.
Obstacle PrintSubmission::obstacleOf(const Run &run) const {
    // A job at a printer has the obstacle reported there, an assigned one that of its printer's
    // hold. Only a waiting one is judged by its candidates below.
    if (!run.systemJob.isEmpty()) return run.atPrinter;
    if (run.place) return holds_.of(run.printer);
    QList<PrinterInfo> candidates = printers_.printers();
    candidates.removeIf([&](const PrinterInfo &printer) { return !run.profiles.contains(printerKey(printer.id)); });
    if (candidates.isEmpty() && run.profiles.contains(autoPrinter)) candidates = photoPrinters(printers_.printers());
    Obstacle reason = Obstacle::NotReady;
    for (const PrinterInfo &printer : candidates) {
        Obstacle own = holds_.of(printer);
        const auto profile = run.profiles.constFind(printerKey(printer.id));
        if (own == Obstacle::None && profile != run.profiles.cend() && isPanoramaMode(profile->printMode))
            own = doors_.of(profile.key());
        // One free printer is enough. If one candidate is held for the staff and another merely
        // not ready, the staff's reason is returned; if several need staff, the last of them
        // counts.
        if (own == Obstacle::None) return own;
        if (needsStaff(own)) reason = own;
    }
    return reason;
}

// Tells the dispatcher what can print, and the jobs that no printer has yet whether anything can.
void PrintSubmission::applyPrinters() {
    QSet<QString> available;
    for (const PrinterInfo &printer : printers_.printers())
        if (holds_.of(printer) == Obstacle::None) available << printerKey(printer.id);

    const QStringList waiting = dispatcher_.waiting();
    for (const QString &key : waiting) {
        const RunRef run = runs_.at(key);
        // A copy, because run->add appends to the list during the loop. Compared below, it also
        // shows whether anything was added.
        const QStringList named = run->printers;
        for (const QString &name : named) { // as people write it
            // The profile is added again under the id of the printer that its written name leads
            // to.
            const PrinterInfo *const meant = printers_.find(run->profiles[name].printerId);
            if (!meant || run->profiles.contains(printerKey(meant->id))) continue;
            PrinterProfile profile = run->profiles[name];
            profile.printerId = meant->id;
            run->add(profile);
        }
        const bool isForAny = run->profiles.contains(autoPrinter);
        // Each usable photo printer gets a copy of the automatic profile. add ignores printers
        // that are already there, so a profile made for one goes before the automatic one.
        for (const PrinterInfo &printer : photoPrinters(printers_.printers())) {
            if (!isForAny || !printer.canPrint()) continue;
            PrinterProfile profile = run->profiles[autoPrinter];
            profile.id = "auto-" + printer.id;
            profile.printerId = printer.id;
            profile.displayName = profile.printerName = printer.name;
            run->add(profile);
        }
        if (run->printers != named) dispatcher_.setPrinters(key, run->printers);
    }
    // Comes after the lists of the jobs are complete, so that the dispatcher chooses with the new
    // printers in them. Jobs may start by this, so the waiting ones are asked for again below.
    dispatcher_.setAvailable(available);
    if (dispatcher_.waiting().isEmpty())
        printerTimer_.stop();
    else if (!printerTimer_.isActive() && !stopped_)
        printerTimer_.start();
    tellObstacles();
}

void PrintSubmission::tellObstacles() {
    bool isNews = false;
    for (const auto &[key, run] : runs_) {
        const Obstacle obstacle = obstacleOf(*run);
        // The exchange stands first in the condition so that it runs for each run, also after a
        // change was found. One signal then serves them all.
        isNews = std::exchange(run->told, obstacle) != obstacle || isNews;
    }
    if (isNews) emit obstaclesChanged();
}

void PrintSubmission::begin(const QString &recordKey, const QString &printer) {
    const RunRef run = runs_.at(recordKey);
    run->printer = printer;
    // The place at the gate is taken before the slow preparation. From here on the run counts as
    // assigned in obstacleOf and cancel.
    run->place.emplace(gate_, printer);
    work(submit(run, printer));
}

QCoro::Task<> PrintSubmission::submit(RunRef run, QString printer) {
    // An error unless a handler below says otherwise. An empty systemJob means that no driver has
    // confirmed the job.
    DriverJobState failure{PrintJobStatus::Error, {}};
    QString systemJob;
    try {
        PrinterProfile profile = run->profiles[printer];
        for (const PrinterInfo &known : printers_.printers()) // old profiles hold its name as people write it
            if (printerKey(known.id) == printer) profile.printerId = known.id;
        run->printerId = profile.printerId;
        const Edit assign = [profile](PrintJob &job) {
            job.profileId = profile.id;
            job.submittedProfile = std::make_shared<PrinterProfile>(profile);
            job.printerId = job.printerName = profile.printerId;
            job.assignmentConfirmed = true;
            job.awaitingDispatch = false;
            job.outputMessage.clear();
        };
        // QCoro tasks start when they are called, so the assignment is being saved while the print
        // is prepared. handOver waits for it before it sends.
        QCoro::Task<> recorded = store_.change(run->key, assign);
        QCoro::Task<QString> handingOver = handOver(run, profile, std::move(recorded));
        systemJob = co_await handingOver;
    } catch (const Cancelled &) {
        failure.status = PrintJobStatus::Cancelled;
    } catch (const UncertainPrintError &error) {
        // The run then keeps its place at the dispatcher and its printer is held until settle has
        // asked what happened.
        run->uncertain = true;
        holds_.hold(printer, Obstacle::SheetInDoubt);
        failure.message = error.text();
    } catch (const std::exception &error) {
        const Problem problem = Problem::of(error);
        failure.message = problem.text();
        qWarning().noquote() << "[PrinterService] 提交失败" << run->jobRef + ":" << problem.logged();
    }
    // Given up before the next waits, so that they do not block the gate for other jobs.
    run->place.reset();
    const bool refused = systemJob.isEmpty() && !run->uncertain && failure.status == PrintJobStatus::Error;
    if (refused && co_await returnToQueue(run)) co_return;
    // The cancellation came while the attempt was failing, so the job ends as cancelled and
    // without an error message.
    if (refused && run->cancelled) failure = {PrintJobStatus::Cancelled, {}};
    if (stopped_ && systemJob.isEmpty() && !run->uncertain) co_return; // the next start tells the operator
    if (systemJob.isEmpty())
        co_await end(run, failure);
    else
        co_await accepted(run, systemJob);
}

// Nothing was handed over. If that is because the printer has gone (stopped, deleted, its server down), the job waits
// for the next chance. It gets one more if the printer is well: its server may have been away for a moment.
QCoro::Task<bool> PrintSubmission::returnToQueue(RunRef run, bool isReady) {
    co_await printers_.refresh(0ms);
    const auto &printers = printers_.printers();
    const bool canPrint = isReady && std::any_of(printers.begin(), printers.end(), [&](const PrinterInfo &printer) {
                              return printer.canPrint() && printerKey(printer.id) == run->printer;
                          });
    // The exchange is evaluated last, so the one extra chance is used up only at a printer that
    // can print. A first refusal there queues the job again, a second one ends it. Refusals by
    // printers that have gone are not counted.
    if (run->cancelled || stopped_ || (canPrint && std::exchange(run->refused, true))) co_return false;
    // Back to the state before the assignment, with the booth's own id. Unassigned, waiting and
    // without a paper attempt is also what repairedAfterRestart takes for a job that reached no
    // printer.
    const Edit wait = [id = run->jobRef](PrintJob &job) {
        job.id = id;
        job.status = PrintJobStatus::Queued;
        job.outputMessage.clear();
        job.assignmentConfirmed = false;
        job.awaitingDispatch = true;
        job.paperAttempted = false;
    };
    // Saving begins before applyPrinters, which may assign the job again at once, so that the
    // edits are started in the right order.
    QCoro::Task<> saving = store_.change(run->key, wait);
    dispatcher_.takeBack(run->key);
    applyPrinters();
    co_await saving;
    co_return true;
}

// A job was taken, and refused before anything was sent. Another printer may be ready for it.
QCoro::Task<> PrintSubmission::giveBack(RunRef run, DriverJobState refusal) {
    const QString mode = run->profiles[run->printer].printMode;
    // Without a systemJob follow leaves the run alone. The old start time has to go too, or the
    // next attempt would look like a job begun twice.
    run->systemJob.clear();
    run->begunAt = {};
    bool isReady = false;
    if (isPanoramaMode(mode)) {
        isReady = co_await doors_.check(run->driver, run->printerId, panelsPerPrint(mode));
    } else {
        // Whoever tries a printer looks after it, and tries again at once.
        const bool isTest = originOf(store_.history().byKey(run->key)->sessionRef) == PrintOrigin::TestPage;
        // Only a cancelled test page leaves the printer as it is. After other refusals it rests,
        // so that the job does not go straight back to it.
        if (!run->cancelled || !isTest) rest(run->printer, refusal.obstacle);
        // The print server takes an order only once.
        run->jobRef = run->jobRef.section('.', 0, 0) + '.' + QString::number(++run->refusals);
    }
    const bool waits = co_await returnToQueue(run, isReady);
    if (waits) co_return;
    if (run->cancelled) refusal.status = PrintJobStatus::Cancelled;
    co_await end(run, refusal);
}

// Only its next job shows whether the printer is ready again, so it gets one after a while.
void PrintSubmission::rest(const QString &printer, Obstacle reason) {
    holds_.hold(printer, reason);
    // With an interval of 5 s the printer rests for 50 s. As this object is the timer's context,
    // nothing is called after its destruction.
    QTimer::singleShot(printerTimer_.intervalAsDuration() * 10, this,
                       [this, printer, reason] { holds_.release(printer, reason); });
}

// A reprint has the settings of the first print. If the printer's driver no longer knows them, it takes those that the
// profile has by now, or the printer's own.
QCoro::Task<PrinterProfile> PrintSubmission::resolvePage(PrintDriver *driver, PrinterProfile profile, bool mayChange) {
    try {
        co_return co_await driver->resolvePage(profile);
    } catch (const Problem &problem) {
        // Other problems, and prints that must keep their settings, go to the caller. The second
        // try stands after the handler because C++ allows no co_await inside one.
        if (!mayChange || problem.code() != outdatedSettings) throw;
    }
    const std::optional<PrinterProfile> saved = saved_(profile.id);
    // The saved profile may belong to another printer by now, whose settings would not fit. Empty
    // overrides stand for the printer's own.
    const bool isSamePrinter = saved && printerKey(saved->printerId) == printerKey(profile.printerId);
    profile.ppdOverrides = isSamePrinter ? saved->ppdOverrides : QMap<QString, QString>();
    co_return co_await driver->resolvePage(profile);
}

// Prepares the print, waits for its turn and gives it to the driver, but not before the disk knows that it may print:
// `recorded` ends then.
QCoro::Task<QString> PrintSubmission::handOver(RunRef run, PrinterProfile profile, QCoro::Task<> recorded) {
    // Called before the work starts and again after the waits, during which a cancellation or stop
    // may have come.
    const auto stopIfCancelled = [this, run] {
        if (run->cancelled || stopped_) throw Cancelled();
    };
    stopIfCancelled();
    run->driver = printers_.driverFor(profile.printerId, profile.printMode);
    if (!run->driver) throw Problem(("未找到打印机 " + profile.printerId + " 的驱动"));
    const PrintJobRef job = store_.history().byKey(run->key);

    const bool hasDocument = !job->documentAsset.isEmpty();
    PrintOrder order{.profile = {},
                     .file = hasDocument ? keptDocument(store_, *job) : store_.sourcePath(job->srcAsset),
                     .copies = job->copies,
                     .autoRotate = profile.autoRotate || run->turnToFit,
                     .jobRef = run->jobRef};
    const bool mayChange = !job->reprintOf.isEmpty() && !hasDocument; // that one was laid out for its paper
    QCoro::Task<PrinterProfile> resolving = resolvePage(run->driver, profile, mayChange);
    order.profile = co_await resolving;
    // Kept for later: accepted takes the paper from it, and end the whole profile if the print
    // succeeds.
    run->used = std::make_shared<PrinterProfile>(order.profile);
    // Holds the prepared file and is deleted with this coroutine, so the driver's submit must be
    // awaited within it.
    const QTemporaryDir folder;
    QCoro::Task<PrintOrder> preparing = prepareForPrinter(order, run->driver, iccFolder_, folder.path());
    order = co_await preparing;
    co_await recorded;
    // cancel and stop wake this wait as well, so its end does not yet mean that the job may print.
    co_await run->place->wait();
    stopIfCancelled();
    // If the booth dies now, the sheet is in doubt: a panorama has no print server that could tell.
    const Edit attempt = [](PrintJob &changed) { changed.paperAttempted = true; };
    if (isPanoramaMode(profile.printMode)) co_await store_.change(run->key, attempt);
    co_return co_await run->driver->submit(order);
}

QCoro::Task<> PrintSubmission::accepted(RunRef run, QString systemJob) {
    // From here on follow and cancel find the job at its driver.
    run->systemJob = systemJob;
    run->sinceTaken.start();
    run->sinceAsked.start();
    qInfo().noquote() << "[PrinterService] ⏱ 提交完成" << run->jobRef << "→" << systemJob
                      << QString::number(run->sinceOrdered.elapsed()) + "ms";
    if (!jobTimer_.isActive()) jobTimer_.start();
    // Only the paper is taken from the resolved settings. The others stay as ordered, so that a
    // failed job is reprinted with them.
    const Edit printing = [systemJob, paper = run->used->driverPaper](PrintJob &job) {
        PrinterProfile profile = *job.submittedProfile;
        profile.driverPaper = paper; // the roll that it counts on, also if the booth doesn't see its end
        job.submittedProfile = std::make_shared<PrinterProfile>(profile);
        job.id = systemJob;
        job.status = PrintJobStatus::Printing;
        job.paperAttempted = true;
    };
    const QString key = run->key, printerId = run->printerId;
    run->answer({.jobId = systemJob, .error = {}, .cancelled = run->cancelled});
    QCoro::Task<> saving = store_.change(key, printing);
    if (const PrintJobRef job = store_.history().byKey(key)) emit taken(*job);
    // A cancellation during the driver's submit found no systemJob to cancel, so it is passed on
    // here.
    if (run->cancelled) co_await run->driver->cancel(printerId, systemJob);
    co_await saving;
}

QCoro::Task<> PrintSubmission::end(RunRef run, DriverJobState state) {
    // Sheets in doubt hold the printer for review, but not if the job is done.
    if (state.uncertainUnits > 0 && state.status != PrintJobStatus::Done)
        holds_.holdForReview(run->printer, state.message);
    // A run in doubt stays in runs_ and with the dispatcher until settle removes it.
    if (!run->uncertain) {
        runs_.erase(run->key);
        dispatcher_.finish(run->key);
    }
    // What failed is reprinted as it was ordered, with the settings that the printer has by then.
    const Edit finish = [state, used = run->used](PrintJob &job) {
        job.status = state.status;
        if (state.status == PrintJobStatus::Done) job.submittedProfile = used;
        job.finishedAt = QDateTime::currentDateTime();
        job.awaitingDispatch = false;
        if (state.hasOnlyWaited) job.paperAttempted = false; // ordered anew, it finds its printer anew
        note(job, state);
    };
    const QString key = run->key;
    QCoro::Task<> saving = store_.change(key, finish);
    if (state.status == PrintJobStatus::Error)
        qWarning().noquote() << "[PrinterService] 打印未完成" << run->jobRef + ":" << state.message;
    // Without effect if the driver had accepted the job. It answers the orders that never got that
    // far.
    run->answer({.jobId = {},
                 .error = state.message,
                 .cancelled = state.status == PrintJobStatus::Cancelled,
                 .uncertain = run->uncertain});
    if (const PrintJobRef job = store_.history().byKey(key)) emit ended(*job);
    co_await saving;
}

// Asks the printers what became of their jobs. After an hour in which one did not end, more slowly.
QCoro::Task<> PrintSubmission::follow() {
    following_ = true;
    // Collected first, because runs may be added or removed while the printers are asked.
    std::vector<RunRef> open;
    for (const auto &[key, run] : runs_)
        if (!run->systemJob.isEmpty()) open.push_back(run);
    for (const RunRef &run : open) {
        const bool slow = run->sinceTaken.hasExpired(slowAfter.count());
        // A job taken 61 minutes ago and last asked about 10 s ago is passed over. It is asked
        // about once more than 30 s have gone by.
        if (slow && !run->sinceAsked.hasExpired(slowPause.count())) continue;
        run->sinceAsked.start();
        QString problem;
        try {
            co_await followOne(run);
        } catch (const std::exception &error) {
            problem = Problem::of(error).logged();
        }
        // A success resets the text to empty, so the same problem is logged again when it returns.
        if (std::exchange(problem_, problem) != problem && !problem.isEmpty()) // once, not every second
            qWarning().noquote() << "[PrinterService] ⚠️ 查询任务状态失败(" + run->systemJob + "):"
                                 << problem;
    }
    following_ = false;
    // accepted starts the timer again with the next job.
    if (open.empty()) jobTimer_.stop();
}

QCoro::Task<> PrintSubmission::followOne(RunRef run) {
    DriverJobState state = co_await run->driver->jobState(run->printerId, run->systemJob);
    if (stopped_) co_return; // the next start tells the operator
    // The first valid start time is kept. If 10:00 was kept and 10:05 is reported, the job has
    // begun again, which matters unless it is already done.
    if (!run->begunAt.isValid()) run->begunAt = state.begunAt;
    if (state.begunAt.isValid() && state.begunAt != run->begunAt && state.status != PrintJobStatus::Done) {
        // The print server was started anew, as it is each night, and prints the whole job again.
        co_await run->driver->cancel(run->printerId, run->systemJob);
        state = {PrintJobStatus::Error, "系统重新开始了此任务，请核对出纸"};
    }
    const QString key = run->key;
    if (state.status == PrintJobStatus::Printing) {
        run->atPrinter = state.obstacle;
        tellObstacles();
        const PrintJobRef job = store_.history().byKey(key);
        // After a cancellation the message about it has to stay, so the printer's text is no
        // longer noted.
        if (!job || run->cancelled) co_return;
        // The state is tried on a copy first, so that an unchanged answer causes no write. The
        // edit itself works on the stored record.
        PrintJob told = *job;
        note(told, state);
        const bool isNews = told.outputMessage != job->outputMessage || told.completedCopies != job->completedCopies ||
                            told.paperUncertainUnits != job->paperUncertainUnits;
        const Edit tell = [state](PrintJob &changed) { note(changed, state); };
        if (isNews) co_await store_.change(key, tell);
        co_return;
    }
    if (state.wasUnready) {
        work(giveBack(run, state)); // others go on meanwhile
        co_return;
    }
    if (state.status == PrintJobStatus::Done) qInfo().noquote() << "[PrinterService] ✅ 任务已完成:" << run->systemJob;
    co_await end(run, state);
}

QCoro::Task<> PrintSubmission::cancel(QString recordKey) {
    const auto found = runs_.find(recordKey);
    if (found == runs_.end()) co_return;
    const RunRef run = found->second;
    // Set before the cases are told apart, because the coroutines under way read it. A waiting job
    // ends at once, a taken one when its driver reports the end, and one in preparation at its
    // next check in handOver.
    run->cancelled = true;
    if (dispatcher_.remove(recordKey)) {
        const DriverJobState state{PrintJobStatus::Cancelled, {}};
        co_await end(run, state);
    } else if (!run->systemJob.isEmpty()) {
        co_await run->driver->cancel(run->printerId, run->systemJob);
        const Edit tell = [](PrintJob &job) {
            const bool isPanorama = isPanoramaMode(job.submittedProfile->printMode);
            // The job may have ended while the driver was asked, and its final message must not be
            // overwritten.
            if (!job.isOver())
                job.outputMessage =
                    isPanorama ? "已请求取消，等待设备确认；已输出部分仍计入耗材" : "已请求取消，等待系统打印队列确认";
        };
        co_await store_.change(recordKey, tell);
    } else if (run->place) {
        run->place->wake();
    }
}

QCoro::Task<> PrintSubmission::settle(QString recordKey) {
    const PrintJobRef job = store_.history().byKey(recordKey);
    if (!job || job->remote || job->status != PrintJobStatus::Error) co_return;
    const QString printerId = effectivePrinterId(*job), id = job->id;
    const QString mode = job->submittedProfile ? job->submittedProfile->printMode : PrinterProfile().printMode;
    PrintDriver *driver = printers_.driverFor(printerId, mode);
    // Here Queued means that nothing was learned, as when there is no driver. The record then
    // stays as it is.
    DriverJobState state{PrintJobStatus::Queued, {}};
    if (driver) state = co_await stateAt(*driver, job);
    // A job stuck at an obstacle would not end by itself, so it is cancelled and settled as such.
    if (state.status == PrintJobStatus::Printing && state.obstacle != Obstacle::None) {
        co_await driver->cancel(printerId, id);
        state.status = PrintJobStatus::Cancelled;
    }
    const auto found = runs_.find(recordKey);
    // The exchange lets only one caller clear the doubt. That frees the dispatcher's place and the
    // hold which submit had set.
    if (found != runs_.end() && std::exchange(found->second->uncertain, false)) { // its printer has answered
        const QString printer = found->second->printer;
        runs_.erase(found);
        dispatcher_.finish(recordKey);
        holds_.release(printer, Obstacle::SheetInDoubt);
    }
    if (state.status == PrintJobStatus::Printing) throw Problem("打印机尚未处理完这张，请稍后重试");
    // Read again because another call may have settled it during the waits above.
    if (store_.history().byKey(recordKey)->status != PrintJobStatus::Error) co_return; // somebody else asked, too
    const bool isOut = state.status == PrintJobStatus::Done;
    const Edit learn = [isOut, hasOnlyWaited = state.hasOnlyWaited](PrintJob &changed) {
        // Any answer settles whether paper was tried. A cancelled job that had only waited gets
        // false here and keeps its error status.
        changed.paperAttempted = !hasOnlyWaited;
        if (!isOut) return;
        changed.status = PrintJobStatus::Done;
        changed.finishedAt = QDateTime::currentDateTime();
        changed.outputMessage.clear();
    };
    if (state.status != PrintJobStatus::Queued) co_await store_.change(recordKey, learn);
    if (isOut) emit ended(*store_.history().byKey(recordKey));
}

void PrintSubmission::stop() {
    // Set first, so that the coroutines woken below see it and send nothing more.
    stopped_ = true;
    jobTimer_.stop();
    printerTimer_.stop();
    for (const auto &[key, run] : runs_) {
        if (run->place) run->place->wake();
        // A job held up at its printer is cancelled, since nobody follows it from now on. Those
        // printing without an obstacle are left to finish.
        if (!run->systemJob.isEmpty() && run->atPrinter != Obstacle::None)
            work(run->driver->cancel(run->printerId, run->systemJob));
        run->answer({.jobId = {}, .error = {}, .cancelled = true});
    }
}
