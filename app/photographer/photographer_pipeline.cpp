/*
 * Carries taken jobs through to the printer. add() sorts them into waiting_; work() takes the
 * earliest, has steps_ make its print and starts the delivery, which runs on while the next job is
 * made. Making, renewing the retouch settings and taking back retouched photos all go through
 * turns_, so they don't change a record at the same time. A key in places_ means that the job is
 * in hand, even if its place is empty, and away_ marks those of them that wait for something
 * outside. A job that is left can be brought back from its record by takeUp() or another add().
 */
#include "photographer/photographer_pipeline.h"

#include "base/background.h"
#include "base/files.h"
#include "base/json.h"
#include "base/single_flight.h"
#include "photos/shared_file.h"

static void log(const QString &line) { qInfo().noquote() << "[PhotographerIngest]" << line; }

PhotographerPipeline::PhotographerPipeline(const Services &services, JobSettings &settings)
    : services_(services), settings_(settings), deliveries_(services.archive, services.jobs),
      steps_(services, deliveries_) {
    connect(&steps_, &JobSteps::told, this, &PhotographerPipeline::setStatus);
    connect(&steps_, &JobSteps::retouchTold, this, &PhotographerPipeline::setRetouchStatus);
    connect(&steps_, &JobSteps::heldBack, this, &PhotographerPipeline::failed);
    connect(&services_.printers, &PrinterService::jobsChanged, this, &PhotographerPipeline::noteCancelled);
    // Jobs of a deleted event were left by make() or passed over by takeUp(), so they have to be
    // taken up again when it returns.
    connect(&services_.events, &EventService::eventReturned, this,
            [this] { async::detach(this, resume(), [](const Problem &problem) { log(problem.logged()); }); });
}

void PhotographerPipeline::stop() {
    // Set before the steps are stopped, so that noteFailure() finds it and doesn't record their
    // interruption as an error.
    isStopped_ = true;
    steps_.stop();
}

void PhotographerPipeline::add(const JobDocument &document) {
    if (document.isOver()) { // it was delivered once more, or the booth ended before its files were moved
        deliveries_.clearInbox(document);
        return;
    }
    // A new key gets a place and is queued; one that was away keeps its place and is queued again;
    // one already waiting or being worked on is ignored, or it would be made twice.
    if (!has(document.key))
        places_[document.key] = reservePlace(document);
    else if (!away_.remove(document.key))
        return;
    const PhotographerJob &job = document.job;
    log(QStringLiteral("PhotographerIngestItem(%1, %2, %3张, x%4)")
            .arg(job.id, jobPhaseKey(document.phase))
            .arg(job.photos.size())
            .arg(job.copies()));
    const Waiting waiting{job.receivedAt, job.id, document.key};
    const auto isEarlier = [](const Waiting &one, const Waiting &other) { return one.order() < other.order(); };
    // Keeps the list sorted; a job that compares equal goes behind those already there.
    waiting_.insert(std::upper_bound(waiting_.begin(), waiting_.end(), waiting, isEarlier), waiting);
    // work() sets isWorking_ before it first suspends, so a second add() doesn't start a second
    // loop.
    if (!isWorking_) async::detach(this, work(), [](const Problem &problem) { log(problem.logged()); });
}

PrintPlaceRef PhotographerPipeline::reservePlace(const JobDocument &document) {
    const PhotographerJob &job = document.job;
    // Nothing is reserved for a job that prints no copies, already has a print job or was
    // cancelled. add() stores the empty place all the same, so the job still counts as in hand.
    if (job.copies() == 0 || !document.printJobId.isEmpty() || cancelled_.contains(document.key)) return {};
    try {
        PrintPlaceRef place =
            services_.printers.reservePlace("摄影师照片处理中，等待打印", job.copies(), job.receivedAt);
        if (const Event *event = services_.events.find(job.eventId)) {
            place->eventId = event->id;
            place->eventName = event->name;
        }
        place->photoId = document.photoId;
        place->photoNumber = document.photoNumber;
        // The weak pointer lets the place go while its picture still waits; showInQueue() then
        // finds nothing to show it in.
        const auto inTurn = [this, waiting = std::weak_ptr(place), photo = job.photos.first()] {
            return showInQueue(waiting, photo);
        };
        async::detach(this, pictures_.run(inTurn),
                      [](const Problem &problem) { log("桌面待打印队列缩略图待重试: " + problem.logged()); });
        return place;
    } catch (const Problem &problem) { // the booth is about to be updated; the print finds its place later
        log(problem.logged());
    }
    return {};
}

QCoro::Task<> PhotographerPipeline::showInQueue(std::weak_ptr<PrintPlace> waiting, QString photo) {
    const PrintPlaceRef place = waiting.lock();
    if (!place || isStopped_) co_return; // it prints already
    auto reading = async::inBackground([photo] { return readPhoto(photo); });
    const QByteArray picture = co_await reading;
    auto showing = services_.printers.showPhoto(place, picture);
    co_await showing;
}

QCoro::Task<> PhotographerPipeline::resume() { return discarded(takeUp({}, false)); }

QCoro::Task<> PhotographerPipeline::retry(QString eventId) {
    if (isWorking_) {
        setStatus("后台正在处理照片，请稍后查看状态");
        co_return;
    }
    auto takingUp = takeUp(eventId, true);
    const int jobs = co_await takingUp;
    setStatus(jobs > 0 ? QStringLiteral("正在重试 %1 组任务").arg(jobs)
                       : QStringLiteral("没有可自动重试的任务；打印中断请在相册核对后补打"));
}

QCoro::Task<int> PhotographerPipeline::takeUp(QString eventId, bool isAsked) {
    co_await services_.events.load();
    auto listing = services_.jobs.inHand();
    const JobsInHand known = co_await listing;
    int jobs = 0;
    for (const QString &key : known.open) {
        // Jobs that are away are taken up although they are in hand: a retry must reach those that
        // still wait for their retouched photos.
        if (has(key) && !away_.contains(key)) continue;
        try {
            auto reading = services_.jobs.read(key);
            const std::optional<JobDocument> document = co_await reading;
            if (!document) continue; // its photos never got further than the inbox
            const QString &event = document->job.eventId;
            if (services_.events.isDeleted(event) || (!eventId.isEmpty() && event != eventId)) continue;
            if (isAsked && document->processed.isEmpty()) {
                const auto inTurn = [this, key] { return renewRetouch(key); };
                // Takes its turn, so that the record isn't rewritten while workOn() is using it.
                co_await turns_.run(inTurn);
            }
            auto looking =
                async::inBackground([mark = services_.jobs.cancelMarkOf(key)] { return QFile::exists(mark); });
            const bool isCancelled = co_await looking;
            // Before add(), because reservePlace() looks into cancelled_.
            if (isCancelled) cancelled_ << key;
            // This document was read before renewRetouch(), which does no harm: add() merely
            // queues by it, and make() reads the record again.
            add(*document);
            // Adds 1 for a job that still has work to do; one that is over just had its inbox
            // cleared and isn't counted.
            jobs += !document->isOver();
        } catch (const std::exception &error) {
            // One record that can't be read doesn't keep the others from being taken up.
            log(QStringLiteral("任务恢复失败，记录已保留: ") + error.what());
        }
    }
    co_return jobs;
}

// The retouching program is gone, or the engine fails, and the operator has chosen another way for the event. A photo
// that no program was to have goes to none.
QCoro::Task<> PhotographerPipeline::renewRetouch(QString key) {
    auto reading = services_.jobs.read(key);
    std::optional<JobDocument> job = co_await reading;
    const Event *event = job ? services_.events.find(job->job.eventId) : nullptr;
    if (!event || !job->processed.isEmpty() || job->isOver()) co_return;
    const QString mode = event->photographerRetouchMode;
    if (mode == "thirdParty" || mode == json::text(job->job.settings, u"mode")) co_return;
    auto choosing = settings_.retouch(mode);
    const QJsonObject retouch = co_await choosing;
    // Laid over the existing settings: keys that the new mode doesn't bring keep their values.
    for (auto setting = retouch.begin(); setting != retouch.end(); ++setting)
        job->job.settings[setting.key()] = setting.value();
    auto saving = services_.jobs.save(*job);
    co_await saving;
}

// While one photo is kept and ordered, the next one is being made: the first waits for the disk, the second for the
// processor.
QCoro::Task<> PhotographerPipeline::work() {
    isWorking_ = true;
    // Runs on an exception as well; if the flag stayed set, add() would never start the loop
    // again.
    const auto end = qScopeGuard([this] { isWorking_ = false; });
    while (!waiting_.isEmpty() && !isStopped_) {
        const QString key = waiting_.takeFirst().key;
        const auto inTurn = [this, key] { return workOn(key); };
        co_await turns_.run(inTurn);
        // Waiting inside the loop lets jobs that are added during the last delivery still be seen
        // by its condition.
        if (waiting_.isEmpty()) co_await delivered();
    }
    steps_.rest();
}

QCoro::Task<> PhotographerPipeline::delivered() {
    if (!delivering_) co_return;
    const QFuture<void> end = delivering_->future();
    co_await end;
}

// Covers the job being made and the one being delivered; those that merely wait don't count.
bool PhotographerPipeline::isWorkingFor(const QString &eventId) const {
    return std::any_of(atWork_.begin(), atWork_.end(),
                       [&](const JobSteps::JobRef &job) { return job->job.eventId == eventId; });
}

QCoro::Task<> PhotographerPipeline::workOn(QString key) {
    const auto job = std::make_shared<JobDocument>();
    atWork_ << job;
    const auto end = qScopeGuard([this, job] { atWork_.removeOne(job); });
    // Leave is the default, so a job whose making throws gives up its place.
    Made made{Next::Leave, {}};
    std::exception_ptr problem;
    auto making = make(key, job);
    try {
        made = co_await making;
    } catch (const std::exception &) {
        problem = std::current_exception();
    }
    if (problem) {
        auto noting = noteFailure(job, problem);
        co_await noting;
    }
    switch (made.first) {
    case Next::Leave:
        leave(key);
        break;
    case Next::Wait: // it keeps its place
        away_ << key;
        break;
    case Next::Deliver:
        // The earlier delivery has to end before delivering_ is replaced, so there is never more
        // than one.
        co_await delivered();
        // Not awaited here, which frees the turn for the next job; deliver() calls leave() itself.
        delivering_.emplace(deliver(job, made.second));
    }
}

QCoro::Task<PhotographerPipeline::Made> PhotographerPipeline::make(QString key, JobSteps::JobRef job) {
    auto reading = services_.jobs.read(key);
    const std::optional<JobDocument> stored = co_await reading;
    if (!stored) throw Problem("任务记录不存在");
    *job = *stored;
    if (job->isOver() || services_.events.isDeleted(job->job.eventId)) // it goes on when the event is back
        co_return Made(Next::Leave, {});
    // This phase in the record means that the ordering was cut off. NeedsPrintReview counts as
    // over, so the job isn't ordered again by itself.
    if (job->phase == JobPhase::PrintDispatching) {
        job->error = "上次打印提交被中断，请核对打印记录后补打，避免重复出纸";
        auto saving = steps_.save(job, JobPhase::NeedsPrintReview);
        co_await saving;
        deliveries_.clearInbox(*job);
        setStatus(job->error);
        reviews_ << job->name();
        emit reviewNeeded(reviews_);
        co_return Made(Next::Leave, {});
    }
    auto making = steps_.make(job);
    const std::optional<QByteArray> print = co_await making;
    // No print means that the job has to wait; an empty but present one would still be delivered.
    co_return Made(print ? Next::Deliver : Next::Wait, print.value_or(QByteArray()));
}

QCoro::Task<> PhotographerPipeline::deliver(JobSteps::JobRef job, QByteArray print) {
    // Entered while workOn() still has its own entry. Each guard removes one, so the job stays in
    // atWork_ without a gap.
    atWork_ << job;
    const auto end = qScopeGuard([this, job] { atWork_.removeOne(job); });
    std::exception_ptr problem;
    auto delivering = steps_.deliver(job, print, places_.value(job->key));
    try {
        co_await delivering;
    } catch (const std::exception &) {
        problem = std::current_exception();
    }
    if (problem) {
        auto noting = noteFailure(job, problem);
        co_await noting;
    }
    // After a failure too: once out of places_, the job can be queued again by a retry.
    leave(job->key);
}

QCoro::Task<> PhotographerPipeline::noteFailure(JobSteps::JobRef job, std::exception_ptr failure) {
    if (isStopped_) co_return; // the next start goes on
    try {
        std::rethrow_exception(failure);
    } catch (const std::exception &error) {
        job->error = Problem::of(error).text();
        log("处理未完成: " + job->key + " " + error.what());
    }
    // The key is empty if make() failed before it had the record; there is nothing to save then.
    if (!job->key.isEmpty()) {
        try {
            auto saving = services_.jobs.save(*job);
            co_await saving;
        } catch (const std::exception &error) { // a full disk: the job is as it was before this step
            log(QStringLiteral("任务记录未能保存: ") + error.what());
        }
    }
    // Comes before the signal, which passes on the status_ that is set here.
    setStatus("处理未完成，原图和已处理结果均已保留: " + job->error);
    emit failed(job->name() + "：" + status_);
}

QCoro::Task<bool> PhotographerPipeline::takeBack(QString key, QStringList photos) {
    // In turn with the making, so that both don't write the same record.
    return turns_.run([this, key, photos] { return takeBackNow(key, photos); });
}

QCoro::Task<bool> PhotographerPipeline::takeBackNow(QString key, QStringList photos) {
    co_await services_.events.load(); // or a deleted event's photos would print after a start
    auto reading = services_.jobs.read(key);
    const std::optional<JobDocument> known = co_await reading;
    if (!known) throw Problem("摄影师任务不存在");
    // Nothing is done twice for photos that are already processed; the answer then says whether
    // the job was meant for a retouching program at all.
    if (!known->processed.isEmpty() || known->isOver()) // they came before, or the booth didn't wait for them
        co_return json::text(known->job.settings, u"mode") == "thirdParty";
    const auto job = std::make_shared<JobDocument>(*known);
    auto taking = steps_.takeBack(job, photos);
    co_await taking;
    // Queues the job again if it was away, or gives it a new place if it was no longer in hand.
    add(*job);
    co_return true;
}

void PhotographerPipeline::noteCancelled() {
    for (auto place = places_.begin(); place != places_.end(); ++place) {
        // The signal can come many times for one cancelled print; cancelled_ makes sure that its
        // mark is written once per run.
        if (!*place || !(*place)->cancelled || cancelled_.contains(place.key())) continue;
        cancelled_ << place.key();
        async::detach(this, keepCancelled(place.key()), [](const Problem &problem) { log(problem.logged()); });
    }
}

// Or it would come out after the next start.
QCoro::Task<> PhotographerPipeline::keepCancelled(QString key) {
    // takeUp() asks whether the mark exists, not what is in it.
    auto writing = async::inBackground([mark = services_.jobs.cancelMarkOf(key)] { replaceFile(mark, "cancelled"); });
    co_await writing;
}

void PhotographerPipeline::leave(const QString &key) {
    // take() removes the key even if its place is empty; then there is nothing to release.
    if (const PrintPlaceRef place = places_.take(key)) services_.printers.releasePlace(place);
}

void PhotographerPipeline::setStatus(const QString &status) {
    log(status);
    status_ = status;
    emit statusChanged();
}

void PhotographerPipeline::setRetouchStatus(const QString &status) {
    // Kept apart from status_, so that neither message replaces the other.
    retouchStatus_ = status;
    emit statusChanged();
}
