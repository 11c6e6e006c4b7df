#include "photographer/photographer_pipeline.h"

#include "base/background.h"
#include "base/single_flight.h"
#include "photographer/job_settings.h"
#include "photographer/whole_photo.h"
#include "photos/gallery_sidecars.h"
#include "photos/photo_number_mark.h"
#include "photos/shared_file.h"
#include "pictures/photo_codec.h"
#include "templates/template_json.h"

#include <QDir>
#include <QElapsedTimer>

using namespace std::chrono_literals;

namespace {

void log(const QString &line) { qInfo().noquote() << "[PhotographerIngest]" << line; }

QList<QByteArray> readAll(const QStringList &paths) {
    QList<QByteArray> photos;
    for (const QString &path : paths)
        photos << readPhoto(path);
    return photos;
}

// The photo itself as its print.
QByteArray printOf(const QByteArray &photo, const std::optional<PhotoNumber> &number) {
    const QByteArray print = readableEverywhere(photo);
    const bool needsMark = number && photoFormat(print) == "jpeg" && !readPhotoNumber(print);
    return needsMark ? embedPhotoNumber(*number, print) : print;
}

} // namespace

PhotographerPipeline::PhotographerPipeline(const Services &services)
    : services_(services), numbers_(services.archive, services.numbering), deliveries_(services.archive, services.jobs),
      prints_(services.printers, services.profiles) {
    connect(&services_.printers, &PrinterService::jobsChanged, this, &PhotographerPipeline::noteCancelled);
    connect(&services_.events, &EventService::eventReturned, this,
            [this] { async::detach(this, resume(), [](const Problem &problem) { log(problem.logged()); }); });
}

void PhotographerPipeline::add(const JobDocument &document) {
    if (document.isOver()) return;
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
    waiting_.insert(std::upper_bound(waiting_.begin(), waiting_.end(), waiting, isEarlier), waiting);
    if (!isWorking_) async::detach(this, work(), [](const Problem &problem) { log(problem.logged()); });
}

PrintPlaceRef PhotographerPipeline::reservePlace(const JobDocument &document) {
    const PhotographerJob &job = document.job;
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
        async::detach(this, showInQueue(place, job.photos.first()),
                      [](const Problem &problem) { log("桌面待打印队列缩略图待重试: " + problem.logged()); });
        return place;
    } catch (const Problem &problem) { // the booth is about to be updated; the print finds its place later
        log(problem.logged());
    }
    return {};
}

QCoro::Task<> PhotographerPipeline::showInQueue(PrintPlaceRef place, QString photo) {
    auto reading = async::inBackground([photo] { return readPhoto(photo); });
    const QByteArray picture = co_await reading;
    auto showing = services_.printers.showPhoto(place, picture);
    co_await showing;
}

QCoro::Task<> PhotographerPipeline::resume() { return discarded(takeUp({})); }

QCoro::Task<> PhotographerPipeline::retry(QString eventId) {
    if (isWorking_) {
        setStatus("后台正在处理照片，请稍后查看状态");
        co_return;
    }
    auto takingUp = takeUp(eventId);
    const int jobs = co_await takingUp;
    setStatus(jobs > 0 ? QStringLiteral("正在重试 %1 组任务").arg(jobs)
                       : QStringLiteral("没有可自动重试的任务；打印中断请在相册核对后补打"));
}

QCoro::Task<int> PhotographerPipeline::takeUp(QString eventId) {
    co_await services_.events.load();
    auto listing = services_.jobs.open();
    const QStringList keys = co_await listing;
    int jobs = 0;
    for (const QString &key : keys) {
        if (has(key) && !away_.contains(key)) continue;
        try {
            auto reading = services_.jobs.read(key);
            const std::optional<JobDocument> document = co_await reading;
            if (!document) continue; // its photos never got further than the inbox
            const QString &event = document->job.eventId;
            if (services_.events.isDeleted(event) || (!eventId.isEmpty() && event != eventId)) continue;
            auto looking = async::inBackground([mark = markOfCancelled(key)] { return QFile::exists(mark); });
            const bool isCancelled = co_await looking;
            if (isCancelled) cancelled_ << key;
            add(*document);
            ++jobs;
        } catch (const std::exception &error) {
            log(QStringLiteral("任务恢复失败，记录已保留: ") + error.what());
        }
    }
    co_return jobs;
}

// While one photo is kept and ordered, the next one is being made: the first waits for the disk, the second for the
// processor.
QCoro::Task<> PhotographerPipeline::work() {
    isWorking_ = true;
    const auto end = qScopeGuard([this] { isWorking_ = false; });
    while (!waiting_.isEmpty() && !isStopped_) {
        const QString key = waiting_.takeFirst().key;
        const auto inTurn = [this, key] { return workOn(key); };
        co_await steps_.run(inTurn);
        if (waiting_.isEmpty()) co_await delivered();
    }
    retoucher_.reset();
}

QCoro::Task<> PhotographerPipeline::delivered() {
    if (!delivering_) co_return;
    const QFuture<void> end = delivering_->future();
    co_await end;
}

QCoro::Task<> PhotographerPipeline::workOn(QString key) {
    const auto job = std::make_shared<JobDocument>();
    Next next = Next::Leave;
    std::exception_ptr problem;
    auto making = make(key, job);
    try {
        next = co_await making;
    } catch (const std::exception &) {
        problem = std::current_exception();
    }
    if (problem) {
        auto noting = noteFailure(job, problem);
        co_await noting;
    }
    switch (next) {
    case Next::Leave:
        leave(key);
        break;
    case Next::Wait: // it keeps its place
        away_ << key;
        break;
    case Next::Deliver:
        co_await delivered();
        delivering_.emplace(deliver(job));
    }
}

QCoro::Task<> PhotographerPipeline::deliver(JobRef job) {
    std::exception_ptr problem;
    auto delivering = deliverNow(job);
    try {
        co_await delivering;
    } catch (const std::exception &) {
        problem = std::current_exception();
    }
    if (problem) {
        auto noting = noteFailure(job, problem);
        co_await noting;
    }
    leave(job->key);
}

QCoro::Task<> PhotographerPipeline::noteFailure(JobRef job, std::exception_ptr failure) {
    if (isStopped_) co_return; // the next start goes on
    try {
        std::rethrow_exception(failure);
    } catch (const std::exception &error) {
        job->error = Problem::of(error).text();
        log("处理未完成: " + job->key + " " + error.what());
    }
    if (!job->key.isEmpty()) {
        try {
            auto saving = services_.jobs.save(*job);
            co_await saving;
        } catch (const std::exception &error) { // a full disk: the job is as it was before this step
            log(QStringLiteral("任务记录未能保存: ") + error.what());
        }
    }
    setStatus("处理未完成，原图和已处理结果均已保留: " + job->error);
    emit failed(job->name() + "：" + status_);
}

// Retouches and composes.
QCoro::Task<PhotographerPipeline::Next> PhotographerPipeline::make(QString key, JobRef job) {
    auto reading = services_.jobs.read(key);
    const std::optional<JobDocument> stored = co_await reading;
    if (!stored) throw Problem("任务记录不存在");
    *job = *stored;
    if (job->isOver() || services_.events.isDeleted(job->job.eventId)) // it goes on when the event is back
        co_return Next::Leave;
    const std::optional<Event> event = eventOf(*job);
    if (job->phase == JobPhase::PrintDispatching) {
        job->error = "上次打印提交被中断，请核对打印记录后补打，避免重复出纸";
        auto saving = save(job, JobPhase::NeedsPrintReview);
        co_await saving;
        setStatus(job->error);
        reviews_ << job->name();
        emit reviewNeeded(reviews_);
        co_return Next::Leave;
    }
    if (event && job->photoNumber.isEmpty()) {
        auto numbering = numbers_.assign(*job, {event->id, event->name});
        *job = co_await numbering;
    }
    if (job->processed.isEmpty()) {
        auto retouching = retouch(job);
        co_await retouching;
        if (job->phase == JobPhase::AwaitingRetouch) co_return Next::Wait;
    }
    if (!job->isDesignChosen) {
        auto choosing = chooseDesign(job, event);
        co_await choosing;
    }
    if (job->composite.isEmpty() || !QFile::exists(job->composite)) {
        auto composing = compose(job, event);
        co_await composing;
    }
    co_return Next::Deliver;
}

// Keeps and prints.
QCoro::Task<> PhotographerPipeline::deliverNow(JobRef job) {
    const std::optional<Event> event = eventOf(*job);
    if (event && job->archiveVersion != 1) {
        auto keeping = keep(job, *event);
        co_await keeping;
    }
    auto printing = print(job, event);
    co_await printing;
    auto finishing = finish(job);
    co_await finishing;
}

std::optional<Event> PhotographerPipeline::eventOf(const JobDocument &job) const {
    if (const auto event = eventIn(job.job.settings)) return event;
    const Event *event = services_.events.find(job.job.eventId);
    return event ? std::optional(*event) : std::nullopt;
}

QCoro::Task<> PhotographerPipeline::save(JobRef job, JobPhase phase) {
    job->phase = phase;
    auto saving = services_.jobs.save(*job);
    co_await saving;
}

// Composing takes all cores: whoever stands at the booth comes first.
QCoro::Task<> PhotographerPipeline::letGuestsPass() {
    QElapsedTimer time;
    time.start();
    while (services_.isServing() && time.elapsed() < 20'000 && !isStopped_)
        co_await QCoro::sleepFor(50ms);
    if (isStopped_) throw Problem("程序正在退出");
}

QCoro::Task<> PhotographerPipeline::retouch(JobRef job) {
    const QString mode = job->job.settings["mode"].toString();
    if (mode == "thirdParty") {
        const std::optional<Event> event = eventOf(*job);
        if (!event) throw Problem("第三方修图任务缺少活动");
        if (!handOff_) throw Problem("请先配置第三方修图的导出目录和回片目录");
        auto handing = handOff_(*job, *event);
        co_await handing;
        auto saving = save(job, JobPhase::AwaitingRetouch);
        co_await saving;
        const QString program = event->thirdPartyRetouchApp;
        setStatus("已送" +
                  QString(program == "pixelCake"     ? "像素蛋糕"
                          : program == "magicMirror" ? "魔镜修图"
                                                     : "未指定软件") +
                  "，等待回片");
        co_return;
    }
    if (mode == "local") {
        auto retouching = retouchHere(job);
        try {
            co_await retouching;
        } catch (const std::exception &error) {
            setRetouchStatus("本地美颜失败，原图已保留，可重试: " + Problem::of(error).text());
            throw;
        }
    } else {
        auto sharing = shareAsProcessed(job->key, job->job.photos);
        job->processed = co_await sharing;
    }
    auto saving = save(job, JobPhase::Processed);
    co_await saving;
}

QCoro::Task<QStringList> PhotographerPipeline::shareAsProcessed(QString key, QStringList photos) {
    const auto share = [photos, folder = services_.jobs.folderOf(key)] {
        QStringList shared;
        for (const QString &photo : photos) {
            shared << QStringLiteral("%1/processed_%2.%3")
                          .arg(folder, QString::number(shared.size()), QFileInfo(photo).suffix());
            shareFile(photo, shared.last());
        }
        return shared;
    };
    auto sharing = async::inBackground(share);
    co_return co_await sharing;
}

// By the engine alone: what stands in for it would give a paying customer a plainer photo.
QCoro::Task<> PhotographerPipeline::retouchHere(JobRef job) {
    const auto read = [settings = job->job.settings] { return photographerLook(settings); };
    auto reading = async::inBackground(read);
    const PhotoLook look = co_await reading;
    auto loading = services_.beauty.engine();
    const auto engine = co_await loading;
    if (!retoucher_) retoucher_ = std::make_unique<EngineWorker>(engine, 0, 60s);
    QStringList retouched;
    int faces = 0;
    for (const QString &photo : job->job.photos) {
        co_await letGuestsPass();
        auto opening = async::inBackground([photo] { return readableEverywhere(readPhoto(photo)); });
        const QByteArray original = co_await opening;
        QElapsedTimer time;
        time.start();
        constexpr int wholeSide = 8192; // these are printed large, and cropped
        EngineContext::Photo result{original};
        if (look.changesPhotos()) {
            auto run = retoucher_->retouch(original, photoParams(look, wholeSide));
            result = co_await run;
        }
        faces += result.faces;
        const QString path =
            QStringLiteral("%1/processed_%2.jpg").arg(services_.jobs.folderOf(job->key)).arg(retouched.size());
        auto writing = async::inBackground([path, jpeg = result.jpeg] { replaceFile(path, jpeg); });
        co_await writing;
        qInfo().noquote() << QStringLiteral("[PhotographerRetouch] 本地美颜完成 %1B → %2B (%3ms)")
                                 .arg(original.size())
                                 .arg(result.jpeg.size())
                                 .arg(time.elapsed());
        retouched << path;
    }
    job->processed = retouched;
    setRetouchStatus(faces > 0 || !hasBeauty(look.retouch) ? "本地美颜完成"
                                                           : "未检出人脸，人脸美颜未应用；已保留其他处理结果");
}

QCoro::Task<> PhotographerPipeline::chooseDesign(JobRef job, std::optional<Event> event) {
    struct Known {
        QList<Template> designs;
        QSize size;
    };
    const auto look = [settings = job->job.settings, photo = job->processed.first()] {
        return Known{templatesIn(settings), photoSize(readFile(photo))};
    };
    auto looking = async::inBackground(look);
    const Known known = co_await looking;
    const QString &wished = job->job.templateId;
    std::optional<Template> design;
    if (job->processed.size() < 2 || wished.isEmpty()) {
        const auto choice = templates_.choose(event, wished, isLandscapePhoto(known.size), known.designs);
        if (!choice.note.isEmpty()) log(choice.note);
        design = choice.design;
    } else {
        for (const Template &candidate : known.designs)
            if (candidate.id == wished) design = candidate;
        if (!design) throw Problem("组图指定的模板不存在，已保留照片");
    }
    const int wanted = design ? photoSlotCount(design->elements) : 1;
    if (wanted != job->processed.size()) throw Problem("组图照片数量与模板槽位数量不一致，请核对模板；全部照片已保留");
    job->design = design ? templateToJson(*design) : QJsonObject();
    job->isDesignChosen = true;
}

QCoro::Task<> PhotographerPipeline::compose(JobRef job, std::optional<Event> event) {
    co_await letGuestsPass();
    auto reading = async::inBackground([paths = job->processed] { return readAll(paths); });
    const QList<QByteArray> photos = co_await reading;
    std::optional<PhotoNumber> number;
    if (event && !job->photoId.isEmpty()) number = PhotoNumber{job->photoId, job->photoNumber, event->id};
    QByteArray print;
    if (job->design.isEmpty()) {
        auto making = async::inBackground([photo = photos.first(), number] { return printOf(photo, number); });
        print = co_await making;
    } else {
        const PrintOptions options{
            .eventId = event ? event->id : QString(), .sourceTag = "pho_" + job->job.id, .givenNumber = number};
        auto composing = services_.composer.composeWithCodes(templateFromJson(job->design), photos, options);
        print = co_await composing;
    }
    job->composite = services_.jobs.folderOf(job->key) + "/composite" + photoExtension(print);
    auto writing = async::inBackground([path = job->composite, print] { replaceFile(path, print); });
    co_await writing;
    auto saving = save(job, JobPhase::Composed);
    co_await saving;
}

// Brings the print and its photos into the event.
QCoro::Task<> PhotographerPipeline::keep(JobRef job, Event event) {
    if (services_.events.isDeleted(event.id)) throw Problem("活动已删除，停止处理");
    if (job->albumPath.isEmpty()) {
        auto reading = async::inBackground([path = job->composite] { return readPhoto(path); });
        const QByteArray print = co_await reading;
        const NewComposite composite{.content = print,
                                     .eventId = event.id,
                                     .templateId = job->design["id"].toString(),
                                     .folder = job->folder,
                                     .batch = job->batch,
                                     .extension = "." + QFileInfo(job->composite).suffix(),
                                     .identityKey = job->key,
                                     .capturedAt = job->job.receivedAt.toMSecsSinceEpoch()};
        auto storing = services_.composites.save(composite);
        job->albumPath = co_await storing;
        auto saving = save(job, JobPhase::Saved);
        co_await saving;
    }
    auto storing = deliveries_.store(*job, {event.id, event.name});
    co_await storing;
    const PrintReference reference{event.id, "pho_" + job->job.id, job->photoId, job->sourceNumber, job->photoNumber};
    const auto refer = [path = job->albumPath, reference] { GallerySidecars::writePrintReference(path, reference); };
    auto referring = async::inBackground(refer);
    co_await referring;
    job->archiveVersion = 1;
    auto saving = save(job, job->phase);
    co_await saving;
}

QCoro::Task<> PhotographerPipeline::print(JobRef job, std::optional<Event> event) {
    const bool isOrdered = !job->printJobId.isEmpty(), isReprint = !job->job.reprintOf.isEmpty();
    // The mark counts by itself: a photo may come back before takeUp() has seen its job.
    const bool isCancelled = cancelled_.contains(job->key) || QFile::exists(markOfCancelled(job->key));
    if (isOrdered || isCancelled || (job->job.copies() == 0 && isReprint)) co_return;
    auto reading = async::inBackground([path = job->composite] { return readPhoto(path); });
    const QByteArray picture = co_await reading;
    const QString eventId = event ? event->id : QString();
    PhotographerPrint::Print print{.job = job->job,
                                   .photoId = job->photoId.isEmpty() ? "received-" + job->key : job->photoId,
                                   .photoNumber = job->photoNumber,
                                   .picture = picture,
                                   .eventId = eventId,
                                   .eventName = event ? event->name : QString()};
    if (!job->design.isEmpty()) print.design = templateFromJson(job->design);
    if (job->job.copies() == 0) {
        auto recording = prints_.record(print);
        co_await recording;
        co_return;
    }
    const QString taskEvent = eventId.isEmpty() ? "local" : eventId;
    auto registering = services_.tasks.registerTask(std::nullopt, taskEvent, job->job.id);
    const CaptureTask task = co_await registering;
    const CaptureTaskStep step{.filePath = job->albumPath, .fileLength = print.picture.size()};
    auto advancing = services_.tasks.advanceTask(task.taskId, CaptureTaskStatus::Composed, step);
    co_await advancing;
    print.taskId = task.taskId;

    if (isStopped_) throw Problem("程序正在退出");
    const JobPhase before = job->phase;
    auto beginning = save(job, JobPhase::PrintDispatching);
    co_await beginning;
    std::exception_ptr problem;
    try {
        auto ordering = prints_.order(print, places_.value(job->key));
        job->printJobId = co_await ordering;
    } catch (const PrintCancelled &) {
        cancelled_ << job->key;
    } catch (const std::exception &) {
        problem = std::current_exception();
    }
    auto saving = save(job, job->printJobId.isEmpty() ? before : JobPhase::PrintQueued);
    co_await saving;
    if (problem) std::rethrow_exception(problem);
}

QCoro::Task<> PhotographerPipeline::finish(JobRef job) {
    job->error.clear();
    auto saving = save(job, JobPhase::Done);
    co_await saving;
    auto clearing = deliveries_.clearInbox(*job);
    co_await clearing;
    const QString print = !job->printJobId.isEmpty() ? "，已加入打印队列"
                          : job->job.copies() > 0    ? "，打印已取消"
                                                     : "（只存不印）";
    setStatus("已保存 " + job->job.id + print);
}

QCoro::Task<> PhotographerPipeline::takeBack(QString key, QStringList photos) {
    const auto inTurn = [this, key, photos] { return takeBackNow(key, photos); };
    co_await steps_.run(inTurn);
}

QCoro::Task<> PhotographerPipeline::takeBackNow(QString key, QStringList photos) {
    co_await services_.events.load(); // or a deleted event's photos would print after a start
    auto reading = services_.jobs.read(key);
    std::optional<JobDocument> job = co_await reading;
    if (!job) throw Problem("摄影师任务不存在");
    if (!job->processed.isEmpty() || job->isOver()) co_return; // they came before
    if (photos.size() != job->job.photos.size()) throw Problem("修图文件数量与原图不一致，保留任务等待核对");
    auto sharing = shareAsProcessed(key, photos);
    job->processed = co_await sharing;
    job->phase = JobPhase::Processed;
    job->error.clear();
    auto saving = services_.jobs.save(*job);
    co_await saving;
    add(*job);
}

void PhotographerPipeline::noteCancelled() {
    for (auto place = places_.begin(); place != places_.end(); ++place) {
        if (!*place || !(*place)->cancelled || cancelled_.contains(place.key())) continue;
        cancelled_ << place.key();
        async::detach(this, keepCancelled(place.key()), [](const Problem &problem) { log(problem.logged()); });
    }
}

// Or it would come out after the next start.
QCoro::Task<> PhotographerPipeline::keepCancelled(QString key) {
    auto writing = async::inBackground([mark = markOfCancelled(key)] { replaceFile(mark, "cancelled"); });
    co_await writing;
}

void PhotographerPipeline::leave(const QString &key) {
    if (const PrintPlaceRef place = places_.take(key)) services_.printers.releasePlace(place);
}

void PhotographerPipeline::setStatus(const QString &status) {
    log(status);
    status_ = status;
    emit statusChanged();
}

void PhotographerPipeline::setRetouchStatus(const QString &status) {
    retouchStatus_ = status;
    emit statusChanged();
}
