/*
 * Turns each order for a photo into one recorded job per copy and hands the jobs on to be printed.
 * submitPrint() checks a request and queues it in orders_, so accept() works on one order at a
 * time: it looks for an earlier order with the same request key, gathers what the copies share,
 * then saves and starts them one by one. Reprints and resubmits build their request from an old
 * record in printAgain() and take the same path. A place stands in the list for a photo still in
 * preparation, until its first job is saved. Results come back as signals, from which
 * markSources() tells what became of the source photos.
 */
#include "printing/printer_service.h"

#include "base/files.h"
#include "base/json.h"
#include "base/worker.h"
#include "printing/inside/kept_document.h"
#include "printing/printed_photo.h"

#include <QCryptographicHash>
#include <QUuid>

using namespace std::chrono_literals;

namespace {

QString newRecordId() { return QUuid::createUuid().toString(QUuid::WithoutBraces); }

QString sha256(const QByteArray &bytes) { return QCryptographicHash::hash(bytes, QCryptographicHash::Sha256).toHex(); }

// The same for every order of the same photo; empty if it may print again, as reprints do.
QString requestKeyOf(const PrintRequest &request) {
    // Without source refs only a photographer's session ref identifies the photo. Other requests
    // get no key, so they print as often as they are ordered.
    const bool known = !request.sourceRefs.isEmpty() || originOf(request.sessionRef) == PrintOrigin::Photographer;
    if (request.reprintOf || !known) return {};
    QStringList refs = request.sourceRefs;
    // The refs "b", "a" and "a", "b" must give the same hash.
    refs.sort();
    // An empty event goes in as JSON null, so the array has two elements either way.
    const QJsonValue event = request.eventId.isEmpty() ? QJsonValue() : request.eventId;
    // Refs go in as an array and a session ref as a plain string, so the one ref "a" and the
    // session ref "a" give different keys.
    const QJsonValue photo = refs.isEmpty() ? QJsonValue(request.sessionRef) : QJsonArray::fromStringList(refs);
    return sha256(json::compact(QJsonArray{event, photo}));
}

// Each record is one sheet, hence the fixed ×1. Copy 2 of 3 without a template name gives "照片 ×1 ·
// 第 2/3 份"; a single copy gets no suffix.
QString titleOf(const QString &templateName, int copy, int copies) {
    const QString title = (templateName.isEmpty() ? "照片" : templateName) + " ×1";
    return copies < 2 ? title : title + QString(" · 第 %1/%2 份").arg(copy).arg(copies);
}

// The outcome of an order is the outcome of all its copies.
QCoro::Task<DispatchOutcome> joined(QList<QFuture<DispatchOutcome>> copies) {
    // The copies are awaited in their order, so this ends with the slowest one. The first job id
    // and the first error that aren't empty are kept, while one cancelled or uncertain copy marks
    // the whole order.
    DispatchOutcome outcome;
    for (const QFuture<DispatchOutcome> &copy : copies) {
        const DispatchOutcome one = co_await copy;
        if (outcome.jobId.isEmpty()) outcome.jobId = one.jobId;
        if (outcome.error.isEmpty()) outcome.error = one.error;
        outcome.cancelled = outcome.cancelled || one.cancelled;
        outcome.uncertain = outcome.uncertain || one.uncertain;
    }
    co_return outcome;
}

} // namespace

// What all copies of an order share.
struct PrinterService::Order {
    PrintRequest request;
    // requestKey is empty for an order that may print again. firstId also names the stored
    // original and the thumbnail. groupId is the request key or, without one, firstId.
    QString requestKey, firstId, groupId;
    QStringList replaced; // the records whose place the copies take, one each
    QDateTime createdAt;
    int copies = 1;
    PhotoNumber photo;
    QString source; // the stored photo
};

// submission_ is built from surroundings_, not from the parameter, which has been moved from by
// then. This relies on surroundings_ being declared before submission_.
PrinterService::PrinterService(PrintHistoryStore &store, PrinterList &printers, Surroundings surroundings,
                               PrintSubmission::Pace pace)
    : store_(store), printers_(printers), surroundings_(std::move(surroundings)),
      submission_(store, printers, surroundings_.savedProfile, surroundings_.iccFolder, pace),
      secondTap_(pace.secondTap), askAgain_(10 * pace.printers) {
    connect(&store_, &PrintHistoryStore::changed, this, &PrinterService::jobsChanged);
    // Both signals lead to markSources(), which tells them apart by isOver(). Slots run in the
    // order they were connected, so at an end the sources are marked before jobEnded goes out.
    connect(&submission_, &PrintSubmission::taken, this, &PrinterService::markSources);
    connect(&submission_, &PrintSubmission::ended, this, &PrinterService::markSources);
    connect(&submission_, &PrintSubmission::ended, this, &PrinterService::jobEnded);
    connect(&places_, &PrintPlaces::changed, this, &PrinterService::jobsChanged);
    connect(&submission_, &PrintSubmission::obstaclesChanged, this, &PrinterService::jobsChanged);
    connect(&submission_.holds(), &PrinterHolds::reviewNeeded, this, &PrinterService::printerHeld);
    connect(&submission_.holds(), &PrinterHolds::changed, this, &PrinterService::holdsChanged);
}

// The counter tells apart ids made in the same millisecond, such as pj-1000-1 and pj-1000-2. It
// starts anew with each service; the time tells those runs apart.
QString PrinterService::newJobId() {
    return QString("pj-%1-%2").arg(QDateTime::currentMSecsSinceEpoch()).arg(++jobCounter_);
}

// The ids made here pass to the first copy in describe() and describeCopy(), so whoever holds the
// place's record id finds the job by it later. Throws while an update forbids printing.
PrintPlaceRef PrinterService::reservePlace(const QString &title, int copies, const QDateTime &receivedAt) {
    surroundings_.refuseDuringUpdate();
    const auto place = std::make_shared<PrintPlace>();
    place->id = newJobId();
    place->recordId = newRecordId();
    const Event event = surroundings_.event({});
    place->eventId = event.id;
    place->eventName = event.name;
    place->title = title;
    place->createdAt = receivedAt;
    place->copies = copies;
    places_.add(place);
    return place;
}

// accept() waits for the same two things, so having them done early shortens the first order.
QCoro::Task<> PrinterService::warmUp() {
    co_await store_.load();
    co_await printers_.refresh();
}

QCoro::Task<> PrinterService::takeOutForgotten() {
    constexpr int days = 30; // what was given up earlier was looked at by an earlier start
    co_await store_.load();
    QStringList keys;
    // Takes failed jobs that are still on the list and ended at most 30 days ago: one of 31 days
    // is left alone. An invalid end time gives 0 days in Qt, so such a job is included.
    for (const PrintJobRef &job : store_.history().records())
        if (job->status == PrintJobStatus::Error && job->finishedAt.daysTo(QDateTime::currentDateTime()) <= days &&
            !store_.history().isDismissed(recordKey(*job)))
            keys << recordKey(*job);
    auto settling = settleForgotten(keys, askAgain_);
    co_await settling;
}

// Asks again about what is left, less and less often: the print server may start later than the booth.
QCoro::Task<> PrinterService::settleForgotten(QStringList keys, std::chrono::milliseconds pause) {
    // One job that can't be settled doesn't stop the others; it only goes into the next round.
    QStringList left;
    for (const QString &key : keys) {
        try {
            co_await submission_.settle(key);
        } catch (const std::exception &error) {
            left << key;
            if (pause == askAgain_) // once
                qWarning().noquote() << "[PrinterService] 旧任务仍在打印机" << key + ":" << Problem::of(error).logged();
        }
    }
    if (left.isEmpty() || isStopped()) co_return;
    // Each round passes on only what is left and doubles the pause up to an hour: from 10 s it
    // would go 20 s, 40 s and so on. The timer belongs to this object, so no round starts after
    // its end.
    QTimer::singleShot(pause, this, [this, left, pause] {
        async::detach(this, settleForgotten(left, std::min<std::chrono::milliseconds>(2 * pause, 1h)),
                      [](const Problem &) {});
    });
}

QCoro::Task<SubmissionReceipt> PrinterService::submitPrint(PrintRequest request) {
    // A request without profiles counts as 0 copies and is refused by the same check. Only the
    // first profile's number matters.
    const int copies = request.profiles.isEmpty() ? 0 : request.profiles.first().copies;
    if (copies < 1 || copies > 999) throw Problem("打印份数须为1–999");
    if (request.image.size() < 2) throw Problem("打印照片或份数无效");
    for (const PrinterProfile &profile : request.profiles)
        checkPanorama(profile);
    if (request.place && request.place->cancelled) throw PrintCancelled();
    // A place serves one request. The mark is set and tested in one step, and stays set if the
    // order fails later. The guard that releases the place comes after this line, so a refused
    // second request doesn't take the first one's row off the list.
    if (request.place && std::exchange(request.place->used, true)) throw Problem("打印顺序预留已失效");
    const bool isTest = originOf(request.sessionRef) == PrintOrigin::TestPage; // which belongs to no event
    // The event is fixed before the order queues, so a change of event during the wait doesn't
    // move the photo. A reprint keeps its record's event, even an empty one.
    if (request.eventId.isEmpty() && !request.reprintOf && !isTest) {
        const Event present = surroundings_.event({});
        request.eventId = present.id;
        request.eventName = present.name;
    }
    // The place stays on the list until the job takes it.
    const auto leave = qScopeGuard([this, place = request.place] { releasePlace(place); });
    // accept() looks for earlier copies and records new ones with many waits between. Run side by
    // side, two orders of one photo could both find nothing and print twice.
    const auto inTurn = [this, request] { return accept(request); };
    co_return co_await orders_.run(inTurn);
}

QCoro::Task<SubmissionReceipt> PrinterService::accept(PrintRequest request) {
    // An update may have begun since the place was reserved or while the order waited its turn.
    surroundings_.refuseDuringUpdate();
    co_await store_.load();
    // Tested in turn, so that jobs recorded by the orders before this one count. takesItsPlace
    // needs reprintOf to be set.
    if (request.takesItsPlace && !canResubmit(store_.history(), *request.reprintOf))
        throw Problem("此任务已出纸或已重新提交，不会重复打印");
    const QString requestKey = requestKeyOf(request);
    const std::vector<PrintJobRef> known =
        requestKey.isEmpty() ? std::vector<PrintJobRef>() : store_.history().ofRequest(requestKey);
    // A set, so that an index found twice counts once. With a total of 3 and copies 1 and 2
    // recorded, the loop below prints only copy 3; with all three recorded nothing new prints.
    QSet<int> recorded;
    for (const PrintJobRef &job : known)
        recorded << job->copyIndex;
    if (!known.empty() && recorded.size() >= known.front()->copyTotal) co_return knownReceipt(known);

    const auto order = std::make_shared<Order>(co_await describe(request));
    order->requestKey = requestKey;
    // The first order's number rules here, not that of this request: if 3 were ordered then and 1
    // now, the total stays 3.
    if (!known.empty()) order->copies = known.front()->copyTotal; // the order broke off: only the rest prints
    // With a request key the rest of a broken-off order joins its old group, although firstId is
    // new.
    order->groupId = requestKey.isEmpty() ? order->firstId : requestKey;
    const int printedBefore = surroundings_.event(request.eventId).printedBefore;
    co_await store_.setBaselineIfAbsent(request.eventId, printedBefore);
    co_await lookForPrinters();
    // cancelJob() sets the flag on the shared place, so it is read afresh at each call. Up to here
    // nothing is recorded and the order can simply be dropped.
    const auto isCancelled = [place = request.place] { return place && place->cancelled; };
    if (isCancelled()) throw PrintCancelled();

    QList<QFuture<DispatchOutcome>> outcomes;
    QStringList records;
    for (int copy = 1; copy <= order->copies; ++copy) {
        if (recorded.contains(copy)) continue;
        const PrintJob job = describeCopy(*order, copy);
        try {
            co_await store_.add(job); // on the disk before it can reach a printer
        } catch (const std::exception &error) {
            // If the very first save fails, nothing has started and the caller gets the error.
            // Later the failure becomes one more outcome, and the copies still missing stay
            // unrecorded.
            if (outcomes.isEmpty()) throw;
            // The first copies print already: a refused order would be placed again.
            outcomes << QtFuture::makeReadyFuture(DispatchOutcome{.jobId = {}, .error = Problem::of(error).text()});
            break;
        }
        // Only now does the job stand in the list itself. Released earlier, the photo would vanish
        // from it while the record is being saved.
        releasePlace(request.place);
        outcomes << submission_.start(job, order->request.profiles, !request.templateName.trimmed().isEmpty());
        records << recordKey(job);
        // A cancel during the save found only the place, so it is passed on to the job here. The
        // loop goes on, so that the other copies are recorded and cancelled too.
        if (isCancelled()) co_await submission_.cancel(records.last());
    }
    // toFront is unset if nobody moved the place. To the front the copies go last to first: of a,
    // b, c first c, then b, then a, which leaves a, b, c. To the back they go in their own order.
    if (request.place && request.place->toFront)
        for (qsizetype i = 0; i < records.size(); ++i) // the first copy stays the first
            move(records[*request.place->toFront ? records.size() - 1 - i : i], *request.place->toFront);
    async::detach(this, makePreview(records, order->firstId, request.image), [](const Problem &problem) {
        qWarning().noquote() << "[PrintHistoryStore] ⚠️ 生成缩略图失败(不影响打印):"
                             << problem.logged();
    });
    if (request.file.isValid())
        async::detach(this, noteFile(records, request.file), [](const Problem &problem) {
            qWarning().noquote() << "[PrinterService] 打印份数未能记录:" << problem.logged();
        });
    const async::Shared<DispatchOutcome> outcome(joined(outcomes));
    // A continued order answers with the id of a copy recorded earlier, picked as in
    // knownReceipt().
    const QString jobId = known.empty() ? order->firstId : known.back()->id;
    // records has at least one entry here: a complete order returned above, and a failed first
    // save threw.
    co_return SubmissionReceipt{.jobId = jobId,
                                .records = records,
                                .outcome = outcome.future(),
                                .isHeldUp = submission_.isHeldUp(records.first()),
                                .needsStaff = needsStaff(submission_.obstacleOf(records.first()))};
}

// A print server that hangs holds up no order: its job waits for a printer like any other.
QCoro::Task<> PrinterService::lookForPrinters() {
    // Only the timeout is swallowed. Another error would leave accept() before a job is recorded.
    try {
        QCoro::Task<> refreshing = printers_.refresh(1s);
        co_await async::withTimeout(std::move(refreshing), 2s);
    } catch (const async::TimedOut &) {
        qWarning("[PrinterService] 打印机没有及时答复");
    }
}

SubmissionReceipt PrinterService::knownReceipt(const std::vector<PrintJobRef> &known) const {
    // known must not be empty.
    const PrintJobRef first = known.back();
    DispatchOutcome outcome{first->id, {}, false};
    for (const PrintJobRef &job : known) {
        // A copy that is still under way answers for the order with its live outcome. Only if none
        // is does the receipt carry a finished one, put together from the records.
        if (const auto running = submission_.outcomeOf(recordKey(*job)))
            return {.jobId = first->id, .records = {}, .outcome = *running, .orderedBefore = true};
        if (job->hasFailed()) outcome.error = "此照片已有打印记录，请核对出纸后使用补打";
        outcome.cancelled = outcome.cancelled || job->status == PrintJobStatus::Cancelled;
    }
    return {.jobId = first->id, .records = {}, .outcome = QtFuture::makeReadyFuture(outcome), .orderedBefore = true};
}

// More copies of a photo are first of all those that it lacks, or nobody would know that a failed one has been made up
// for.
QStringList PrinterService::replacedBy(const PrintRequest &request) const {
    if (request.takesItsPlace) return {recordKey(*request.reprintOf)};
    if (!requestKeyOf(request).isEmpty()) return {}; // it prints only once
    // Not a real job: it carries just the event, file and photo by which printsLike() finds the
    // prints of the same photo.
    PrintJob order;
    order.eventId = request.eventId;
    // result() would block on a file that isn't stored yet, hence the look at resultCount().
    if (request.file.resultCount() > 0) order.photoFile = request.file.result();
    if (request.photo) {
        order.photoId = request.photo->id;
        order.photoNumber = request.photo->number;
    }
    const std::vector<PrintJobRef> prints =
        request.reprintOf ? photoOf(store_.history(), *request.reprintOf).records : printsLike(store_.history(), order);
    QStringList keys;
    for (const PrintJobRef &record : prints) {
        // A job that failed here is a candidate if it can be resubmitted; other records, remote
        // ones included, if they lack a print.
        const bool hasFailed = record->status == PrintJobStatus::Error && !record->remote;
        if (hasFailed ? canResubmit(store_.history(), *record) : lacksPrint(store_.history(), *record))
            keys.prepend(recordKey(*record));
    }
    const QString own = request.reprintOf ? recordKey(*request.reprintOf) : QString();
    // The pressed record goes first only if it is among those that lack a print. Then copy 1 takes
    // its place, as describeCopy() goes through the list by copy number.
    if (keys.removeOne(own)) keys.prepend(own); // the one that somebody has pressed
    return keys;
}

QCoro::Task<PrinterService::Order> PrinterService::describe(PrintRequest request) {
    Order order;
    // Read before the loop below sets each profile to one copy: every job prints a single sheet,
    // and the number of jobs makes up the order.
    order.copies = request.profiles.first().copies;
    order.firstId = request.place ? request.place->id : newJobId();
    order.createdAt = request.place ? request.place->createdAt : QDateTime::currentDateTime();
    for (PrinterProfile &profile : request.profiles)
        profile.copies = 1;
    order.replaced = replacedBy(request);
    const QString name = request.storedPicture, newName = order.firstId + "-original";
    // A QCoro task starts when it is called, so the picture is being stored while the photo is
    // identified; it is awaited at the end. A picture that the history has already isn't saved
    // again.
    QCoro::Task<QString> saving = name.isEmpty() ? store_.saveSource(newName, request.image) : store_.keepSource(name);
    if (request.reprintOf) {
        order.photo = {photoKey(*request.reprintOf), request.reprintOf->photoNumber};
    } else if (originOf(request.sessionRef) != PrintOrigin::TestPage) {
        const QByteArray image = request.image;
        const QString eventId = request.eventId;
        std::optional<PhotoNumber> known = request.photo;
        if (!known) known = co_await surroundings_.identify(image, eventId);
        // The same picture gets the same id within an event and a different one in another event.
        const auto derive = [image, eventId] { return sha256((eventId + "|" + sha256(image)).toUtf8()); };
        order.photo = known.value_or(PhotoNumber());
        if (order.photo.id.isEmpty()) order.photo.id = co_await async::inWorker(derive);
        // A number made up from the id: "ab12…" becomes "P-AB12…", with 24 characters after the
        // dash. Identified photos keep their own number, and a test page gets neither id nor
        // number.
        if (order.photo.number.isEmpty()) order.photo.number = "P-" + order.photo.id.left(24).toUpper();
    }
    order.source = co_await saving;
    order.request = std::move(request);
    co_return order;
}

PrintJob PrinterService::describeCopy(const Order &order, int copy) {
    const PrintRequest &request = order.request;
    // The record names only the first profile; accept() hands the whole list to start().
    const PrinterProfile &profile = request.profiles.first();
    const bool group = order.copies > 1;
    PrintJob job;
    job.id = copy == 1 ? order.firstId : newJobId();
    // Only the first copy takes over the place's ids; the others need their own, as two records
    // can't share a key.
    job.recordId = copy == 1 && request.place ? request.place->recordId : newRecordId();
    job.photoId = order.photo.id;
    job.photoNumber = order.photo.number;
    if (request.reprintOf) {
        job.reprintOf = recordKey(*request.reprintOf);
        job.photoFile = request.reprintOf->photoFile;
        job.documentAsset = request.reprintOf->documentAsset;
        job.documentSha256 = request.reprintOf->documentSha256;
    }
    // Asked with isFinished() because result() would wait. A file that comes later is added by
    // noteFile().
    if (request.file.isValid() && request.file.isFinished()) job.photoFile = request.file.result();
    job.requestKey = order.requestKey;
    // With key K and three copies the jobs get K-copy-1 to K-copy-3 and the group K, by which
    // markSources() finds them together. A single copy keeps K itself and has no group.
    if (group) {
        job.copyGroupId = order.groupId;
        if (!job.requestKey.isEmpty()) job.requestKey += "-copy-" + QString::number(copy);
    }
    // Without a key of its own, the field names the record that this copy makes up for. With two
    // such records and three copies, the third gets an empty string and replaces none.
    if (order.requestKey.isEmpty()) job.requestKey = order.replaced.value(copy - 1);
    job.copyIndex = copy;
    job.copyTotal = order.copies;
    job.assignmentConfirmed = false;
    job.auditVersion = 2;
    job.title = titleOf(request.templateName, copy, order.copies);
    job.sessionRef = request.sessionRef;
    job.templateName = request.templateName;
    job.templateId = request.templateId;
    job.status = PrintJobStatus::Queued;
    job.createdAt = order.createdAt;
    job.printerId = job.printerName = profile.printerId;
    job.srcAsset = job.inputAsset = order.source;
    job.eventId = request.eventId;
    job.eventName = request.eventName;
    job.profileId = profile.id;
    job.submittedProfile = std::make_shared<PrinterProfile>(profile);
    job.awaitingDispatch = true;
    job.sourceRefs = request.sourceRefs;
    return job;
}

QCoro::Task<> PrinterService::makePreview(QStringList records, QString jobId, QByteArray image) {
    // One thumbnail serves all copies. An empty name leaves the records as they are.
    const QString name = co_await store_.saveThumbnail(jobId, image);
    const PrintHistoryStore::Edit show = [name](PrintJob &job) { job.previewAsset = name; };
    for (const QString &record : records)
        if (!name.isEmpty()) co_await store_.change(record, show);
}

QCoro::Task<> PrinterService::noteFile(QStringList records, QFuture<QString> file) {
    const QString path = co_await file;
    const PrintHistoryStore::Edit note = [path](PrintJob &job) { job.photoFile = path; };
    for (const QString &record : records) {
        const PrintJobRef job = store_.history().byKey(record);
        if (job->photoFile == path) continue; // it was known when the job was recorded
        QCoro::Task<> saving = store_.change(record, note);
        // jobEnded went out for this job before its file was known, so the path is told
        // separately. The record is fetched anew, as job was read before the change.
        if (job->isOver()) emit photoFiled(*store_.history().byKey(record));
        co_await saving;
    }
}

// Tells what became of the photos that a job was made from, once for all copies of an order.
void PrinterService::markSources(const PrintJob &job) {
    if (job.sourceRefs.isEmpty()) return;
    // This doesn't wait for the other copies; only the final result does.
    if (!job.isOver()) {
        emit sourcesMarked(job.sourceRefs, PrintMark::Submitted, {});
        return;
    }
    int done = 0;
    const auto copies = job.copyGroupId.isEmpty() ? std::vector{store_.history().byKey(recordKey(job))}
                                                  : store_.history().ofRequest(job.copyGroupId);
    for (const PrintJobRef &copy : copies) {
        // The end of that copy leads here again, so the last one to end speaks for the order.
        if (!copy->isOver()) return;
        done += copy->status == PrintJobStatus::Done;
    }
    // Of 3 copies with 2 done and 1 failed, the order counts as failed, with the text for a
    // partial result. If only 2 of 3 were ever recorded, neither branch applies and nothing is
    // told yet.
    if (done == job.copyTotal) {
        emit sourcesMarked(job.sourceRefs, PrintMark::Completed, {});
    } else if (int(copies.size()) >= job.copyTotal) {
        // For a single copy the text tells apart a cancelled job, one that had got as far as
        // paper, and one that failed before that.
        const QString one = job.status == PrintJobStatus::Cancelled ? "打印任务已取消"
                            : job.paperAttempted                    ? "打印出错"
                                                                    : "提交打印失败: " + job.outputMessage;
        const QString some = "部分打印份数未完成，请按各子任务核对，避免重复打印";
        emit sourcesMarked(job.sourceRefs, PrintMark::Failed, job.copyTotal > 1 ? some : one);
    }
}

std::vector<PrintJobRef> PrinterService::jobs() const {
    std::vector<PrintJobRef> jobs = places_.rows();
    // Read from the back, so that the latest record comes first, after the places.
    const auto &records = store_.history().records();
    for (auto job = records.rbegin(); job != records.rend(); ++job)
        if (!store_.history().isDismissed(recordKey(**job))) jobs.push_back(*job);
    return jobs;
}

std::vector<PrintJobRef> PrinterService::jobsOf(const QString &eventId) const {
    std::vector<PrintJobRef> jobs = places_.rows();
    std::erase_if(jobs, [&](const PrintJobRef &row) { return row->eventId != eventId; });
    for (const PrintJobRef &job : store_.history().of(PrintHistory::Subject::Event, eventId))
        if (!store_.history().isDismissed(recordKey(*job))) jobs.push_back(job);
    return jobs;
}

bool PrinterService::canMove(const QString &recordKey) const {
    return places_.find(recordKey) || waiting().contains(recordKey);
}

bool PrinterService::move(const QString &recordKey, bool toFront) {
    if (const PrintPlaceRef place = places_.find(recordKey)) {
        // A place has no job to move yet. The wish is kept here and accept() carries it out once
        // the copies are recorded.
        place->toFront = toFront;
        return true;
    }
    const bool moved = toFront ? submission_.moveToFront(recordKey) : submission_.moveToBack(recordKey);
    if (moved) emit jobsChanged();
    return moved;
}

PrintJobRef PrinterService::jobOf(const QString &recordKey) const {
    const PrintJobRef job = store_.history().byKey(recordKey);
    if (!job) throw Problem("打印任务已移除");
    return job;
}

QCoro::Task<> PrinterService::cancelJob(QString recordKey) {
    if (const PrintPlaceRef place = places_.find(recordKey)) {
        // The order may be waiting in accept(), which shares this place and sees the flag at its
        // next check. Releasing takes the row off the list at once.
        place->cancelled = true;
        releasePlace(place);
        co_return;
    }
    if (jobOf(recordKey)->isOver()) throw Problem("打印任务已结束");
    if (jobOf(recordKey)->remote) throw Problem("任务在另一台设备上打印，请在那里取消");
    co_await submission_.cancel(recordKey);
}

QCoro::Task<> PrinterService::removeJob(QString recordKey) {
    if (places_.find(recordKey)) { // there is no record yet
        auto cancelling = cancelJob(recordKey);
        co_await cancelling;
        co_return;
    }
    const PrintJobRef job = jobOf(recordKey);
    if (job->remote) { // only the list is ours
        co_await store_.dismiss(recordKey);
        co_return;
    }
    if (job->status == PrintJobStatus::Printing) throw Problem("任务正在打印，请先取消并等待系统确认");
    if (job->status == PrintJobStatus::Queued) {
        co_await submission_.cancel(recordKey);
        // Asked afresh, since job is from before the cancel. A job that is already with the
        // printer may not have ended yet, and then it stays on the list.
        if (!jobOf(recordKey)->isOver()) throw Problem("任务已下发，等待系统确认取消后再删除");
    }
    // If this throws, the job isn't dismissed, so what may still print remains visible.
    co_await submission_.settle(recordKey);
    co_await store_.dismiss(recordKey);
}

QCoro::Task<SubmissionReceipt> PrinterService::resubmit(QString recordKey) {
    auto printing = printAgain(jobOf(recordKey), 1, true);
    co_return co_await printing;
}

QCoro::Task<SubmissionReceipt> PrinterService::reprint(QString recordKey, int copies) {
    PrintJobRef job = jobOf(recordKey);
    // If no other print has a picture either, job stays as it is and printAgain() reports what is
    // missing.
    if (!canPrintFrom(store_, *job))
        if (const PrintJobRef source = sourceOf(store_, photoOf(store_.history(), *job))) job = source;
    auto &latest = latestReprint_;
    // An order that went through counts as the same tap until secondTap_ has passed since the
    // press; one still under way counts however long it takes. A failed one has no result, so the
    // next tap orders anew.
    const bool isOrdered = latest.receipt.resultCount() > 0 && !latest.since.hasExpired(secondTap_.count());
    const bool isSecondTap =
        latest.record == recordKey && latest.copies == copies && (isOrdered || !latest.receipt.isFinished());
    if (!isSecondTap) {
        latest.record = recordKey;
        latest.copies = copies;
        latest.since.start();
        latest.receipt = async::Shared(printAgain(job, copies, false)).future();
    }
    // A copy of the future, because another reprint may overwrite latest during the wait.
    QFuture<SubmissionReceipt> receipt = latest.receipt;
    co_return co_await receipt;
}

QCoro::Task<SubmissionReceipt> PrinterService::printAgain(PrintJobRef job, int copies, bool takesItsPlace) {
    const QString key = recordKey(*job), picture = store_.sourcePath(job->srcAsset);
    // The picture is read in a worker, so that a large file doesn't hold up the event loop.
    const auto read = [picture, document = keptDocument(store_, *job), job] {
        checkKeptDocument(document, *job);
        return readFile(picture);
    };
    PrintRequest request;
    request.image = co_await async::inWorker(read);
    if (request.image.isEmpty()) throw Problem("打印原图已不存在（可能已被清理），无法补打");
    try {
        // For a resubmit the old job must be settled first, or both could print. That is why its
        // failure is passed on only then.
        co_await submission_.settle(key);
    } catch (const std::exception &) { // more copies are wanted whatever becomes of this one
        if (takesItsPlace) throw;
    }
    job = jobOf(key); // its sheet may be out
    request.storedPicture = job->srcAsset;
    // This also leaves the request without a key, so the reprint isn't taken for the order that
    // printed before.
    request.reprintOf = job;
    request.takesItsPlace = takesItsPlace;
    // The route may choose other printers than last time. Without one, the profile stored with the
    // job is used again.
    if (reprintRoute_) {
        auto choosing = reprintRoute_(job, copies, request.image);
        request.profiles = co_await choosing;
    } else if (job->submittedProfile) {
        request.profiles = {*job->submittedProfile};
    }
    if (request.profiles.isEmpty()) throw Problem("该打印记录缺少打印机信息，无法补打");
    request.profiles.first().copies = copies; // the record holds the number that was ordered then
    request.templateName = job->templateName;
    request.templateId = job->templateId;
    request.sessionRef = job->sessionRef;
    request.eventId = job->eventId;
    request.eventName = job->eventName;
    co_return co_await submitPrint(request);
}
