/*
 * Takes a job from its received photos to the order for a print, in two halves. make() numbers,
 * retouches, chooses the design and composes; deliver() takes the bytes from make(), writes them,
 * stores them in the event, orders the print and marks the job done. Both work on one shared
 * JobDocument, whose filled fields tell which steps to skip when a job is tried again. With a
 * third-party program make() ends early at AwaitingRetouch, and takeBack() has to fill in the
 * processed photos before make() can go further.
 */
#include "photographer/job_steps.h"

#include "base/background.h"
#include "base/json.h"
#include "photographer/job_settings.h"
#include "photographer/whole_photo.h"
#include "photos/photo_number_mark.h"
#include "photos/shared_file.h"
#include "pictures/photo_codec.h"
#include "templates/cut_out.h"
#include "templates/template_json.h"

#include <QElapsedTimer>

using namespace std::chrono_literals;

namespace {

void log(const QString &line) { qInfo().noquote() << "[PhotographerIngest]" << line; }

// For the events' photos, whose disk may hang: the job waits for its next try, and the others go on.
template <class Work>
auto onDisk(Work work) {
    return async::withTimeout(async::inBackground(std::move(work)), 30s, "磁盘没有响应");
}

QList<QByteArray> readAll(const QStringList &paths) {
    QList<QByteArray> photos;
    for (const QString &path : paths)
        photos << readPhoto(path);
    return photos;
}

// The photo itself as its print.
QByteArray printOf(const QByteArray &photo, const std::optional<PhotoNumber> &number) {
    // A number that the photo brought along is taken out first, so a job without one doesn't pass
    // on a foreign number. Only a JPEG gets the job's own number embedded.
    const QByteArray print = withoutPhotoNumber(readableEverywhere(photo));
    return number && photoFormat(print) == "jpeg" ? embedPhotoNumber(*number, print) : print;
}

} // namespace

QCoro::Task<std::optional<QByteArray>> JobSteps::make(JobRef job) {
    const std::optional<Event> event = eventOf(*job);
    if (event && job->photoNumber.isEmpty()) {
        // assign() works on a copy that then replaces the whole document, so a change made to the
        // job during this wait would be lost. Jobs without an event stay unnumbered.
        auto numbering = numbers_.assign(*job, {event->id, event->name});
        *job = co_await numbering;
    }
    if (job->processed.isEmpty()) {
        auto retouching = retouch(job);
        co_await retouching;
        // After a hand-off the processed photos are still missing, and nothing below could work
        // without them.
        if (job->phase == JobPhase::AwaitingRetouch) co_return std::nullopt;
    }
    if (!job->isDesignChosen) {
        auto choosing = chooseDesign(job, event);
        co_await choosing;
    }
    // An empty print, unlike nullopt, lets deliver() go on: the composite is on the disk, or the
    // job is in the event's archive already.
    if (job->archiveVersion == 1 || QFile::exists(job->composite)) co_return QByteArray();
    auto composing = compose(job, event);
    co_return co_await composing;
}

QCoro::Task<> JobSteps::deliver(JobRef job, QByteArray print, PrintPlaceRef place) {
    if (!print.isEmpty()) {
        job->composite = services_.jobs.folderOf(job->key) + "/composite" + photoExtension(print);
        auto writing = async::inBackground([path = job->composite, print] { replaceFile(path, print); });
        co_await writing;
        // The record names the composite only after the file is written. If the booth ends before
        // this, the old record has no path to a half-written print, and the job composes again.
        auto saving = save(job, JobPhase::Composed);
        co_await saving;
    }
    const std::optional<Event> event = eventOf(*job);
    if (event && job->archiveVersion != 1) {
        auto keeping = keep(job, *event);
        co_await keeping;
    }
    // The parameter has the same name as the method and hides it, hence this->.
    auto ordering = this->print(job, event, place);
    co_await ordering;
    job->error.clear();
    auto saving = save(job, JobPhase::Done);
    co_await saving;
    // Comes after Done is on the disk, so the inbox isn't cleared for a job whose record still
    // counts as open.
    deliveries_.clearInbox(*job);
    const QString outcome = !job->printJobId.isEmpty() ? "，已加入打印队列"
                            : job->job.copies() > 0    ? "，打印已取消"
                                                       : "（只存不印）";
    emit told("已保存 " + job->job.id + outcome);
}

std::optional<Event> JobSteps::eventOf(const JobDocument &job) const {
    // The event frozen with the job goes before the present one, so later changes by the operator
    // don't reach it. It is returned by value, because callers hold it across waits in which the
    // service's own events may change.
    if (const auto event = eventIn(job.job.settings)) return event;
    const Event *event = services_.events.find(job.job.eventId);
    return event ? std::optional(*event) : std::nullopt;
}

QCoro::Task<> JobSteps::save(JobRef job, JobPhase phase) {
    job->phase = phase;
    // The store gets a copy, so later changes to the job don't reach the record being written. The
    // phase in memory has moved on even when the writing fails.
    auto saving = services_.jobs.save(*job);
    co_await saving;
}

// Composing takes all cores: whoever stands at the booth comes first.
QCoro::Task<> JobSteps::letGuestsPass() {
    QElapsedTimer time;
    time.start();
    // Looks again every 50 ms and gives up waiting after 20 seconds, so a booth that is busy
    // without a break slows the photographer's jobs but doesn't stop them. A stop ends the wait
    // early and throws.
    while (services_.isServing() && time.elapsed() < 20'000 && !isStopped_)
        co_await QCoro::sleepFor(50ms);
    if (isStopped_) throw Problem("程序正在退出");
}

QCoro::Task<> JobSteps::retouch(JobRef job) {
    const QString mode = json::text(job->job.settings, u"mode");
    if (mode == "thirdParty") {
        const std::optional<Event> event = eventOf(*job);
        if (!event) throw Problem("第三方修图任务缺少活动");
        if (!handOff_) throw Problem("请先配置第三方修图的导出目录和回片目录");
        // Its folders may have been wrong when the photo came.
        const Event *const present = services_.events.find(event->id);
        // The present event is used only while it is still in third-party mode. If the operator
        // has since switched the mode or deleted the event, the frozen one still says where the
        // photos go.
        const bool hasProgram = present && present->photographerRetouchMode == mode;
        auto handing = handOff_(*job, hasProgram ? *present : *event);
        co_await handing;
        // Saved after the hand-off: if that throws, the job isn't recorded as waiting for photos
        // that no program has received.
        auto saving = save(job, JobPhase::AwaitingRetouch);
        co_await saving;
        const QString program = event->thirdPartyRetouchApp;
        emit told("已送" +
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
            emit retouchTold("本地美颜失败，原图已保留，可重试: " + Problem::of(error).text());
            // The operator has been told, but the caller must know too. The processed photos are
            // still empty, so the next make() retouches again.
            throw;
        }
    } else {
        auto sharing = shareAsProcessed(job->key, job->job.photos);
        job->processed = co_await sharing;
        // A job can come here from AwaitingRetouch when its mode is no longer thirdParty. Its
        // record must then be saved at once, or after a restart it would still be waiting for
        // photos.
        const bool mayComeBack = job->phase == JobPhase::AwaitingRetouch;
        job->phase = JobPhase::Processed;
        if (!mayComeBack) co_return; // done again in no time if the booth ends now
    }
    auto saving = save(job, JobPhase::Processed);
    co_await saving;
}

QCoro::Task<> JobSteps::takeBack(JobRef job, QStringList photos) {
    // Checked before anything is shared, so a wrong count leaves the job as it was. Only the
    // number is compared; the caller must give the photos in the order of the originals.
    if (photos.size() != job->job.photos.size()) throw Problem("修图文件数量与原图不一致，保留任务等待核对");
    auto sharing = shareAsProcessed(job->key, photos);
    job->processed = co_await sharing;
    job->error.clear();
    auto saving = save(job, JobPhase::Processed);
    co_await saving;
}

QCoro::Task<QStringList> JobSteps::shareAsProcessed(QString key, QStringList photos) {
    const auto share = [photos, folder = services_.jobs.folderOf(key)] {
        QStringList shared;
        for (const QString &photo : photos) {
            // The number is the count of those shared so far: a.jpg and b.png become
            // processed_0.jpg and processed_1.png. The order of the photos is kept, which the
            // template's slots rely on.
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
QCoro::Task<> JobSteps::retouchHere(JobRef job) {
    const auto read = [settings = job->job.settings] { return photographerLook(settings); };
    auto reading = async::inBackground(read);
    const PhotoLook look = co_await reading;
    auto loading = services_.beauty.engine();
    const auto engine = co_await loading;
    // Made for the first photo that needs it and kept for later jobs until rest() drops it.
    if (!retoucher_) retoucher_ = std::make_unique<EngineWorker>(engine, 0, 60s);
    QStringList retouched;
    int faces = 0;
    for (const QString &photo : job->job.photos) {
        // Asked before each photo and not once per job, so a guest who comes during a group waits
        // for one photo at most, not for the whole group.
        co_await letGuestsPass();
        auto opening = async::inBackground([photo] { return asJpeg(readPhoto(photo)); }); // in the screen's colours
        const QByteArray original = co_await opening;
        QElapsedTimer time;
        time.start();
        constexpr int wholeSide = 8000; // these are printed large, and cropped
        // Starts out as the original, which is what gets written when the look changes nothing.
        EngineContext::Photo result{original};
        if (look.changesPhotos()) {
            // Held until the end of this block, so that it covers the wait for the engine and not
            // the writing afterwards.
            const auto end = services_.beauty.countAsAtWork();
            auto run = retoucher_->retouch(original, photoParams(look, wholeSide));
            result = co_await run;
        }
        faces += result.faces;
        const QString stem =
            QStringLiteral("%1/processed_%2").arg(services_.jobs.folderOf(job->key)).arg(retouched.size());
        const auto write = [photo, stem, jpeg = result.jpeg] { return writeRetouched(photo, jpeg, stem); };
        auto writing = async::inBackground(write);
        const QString path = co_await writing;
        qInfo().noquote() << QStringLiteral("[PhotographerRetouch] 本地美颜完成 %1B → %2B (%3ms)")
                                 .arg(original.size())
                                 .arg(result.jpeg.size())
                                 .arg(time.elapsed());
        retouched << path;
    }
    // Set only when the whole group is done. If the second of three photos fails, the list stays
    // empty and the next try begins with the first again, writing to the same names.
    job->processed = retouched;
    // One face in any photo of the group is enough for the plain message. Missing faces are
    // mentioned only when the look has beauty settings that would have needed them.
    emit retouchTold(faces > 0 || !hasBeauty(look.retouch) ? "本地美颜完成"
                                                           : "未检出人脸，人脸美颜未应用；已保留其他处理结果");
}

QCoro::Task<> JobSteps::chooseDesign(JobRef job, std::optional<Event> event) {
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
    // A single photo, or a group without a wish, may get whatever template suits the event and the
    // first photo's orientation. A group that names its template gets that one or fails, as
    // another would have different slots.
    if (job->processed.size() < 2 || wished.isEmpty()) {
        const auto choice = templates_.choose(event, wished, isLandscapePhoto(known.size), known.designs);
        if (!choice.note.isEmpty()) log(choice.note);
        design = choice.design;
    } else {
        for (const Template &candidate : known.designs)
            if (candidate.id == wished) design = candidate;
        if (!design) throw Problem("组图指定的模板不存在，已保留照片");
    }
    // Without a design the photo is its own print, which works for exactly one. So two photos
    // without a template stop here, just as two photos for three slots do.
    const int wanted = design ? photoSlotCount(design->elements) : 1;
    if (wanted != job->processed.size()) throw Problem("组图照片数量与模板槽位数量不一致，请核对模板；全部照片已保留");
    job->design = design ? templateToJson(*design) : QJsonObject();
    // Needed beside the design, because an empty design is also a valid choice; without the flag
    // the next make() would choose again.
    job->isDesignChosen = true;
}

QCoro::Task<QByteArray> JobSteps::compose(JobRef job, std::optional<Event> event) {
    co_await letGuestsPass();
    auto reading = async::inBackground([paths = job->processed] { return readAll(paths); });
    const QList<QByteArray> photos = co_await reading;
    std::optional<PhotoNumber> number;
    // Stays empty when the job has no event or its numbering gave no photo id; the print is then
    // made without a given number.
    if (event && !job->photoId.isEmpty()) number = PhotoNumber{job->photoId, job->photoNumber, event->id};
    if (job->design.isEmpty()) {
        // first() is the whole job here: chooseDesign() lets no group through without a design.
        auto making = async::inBackground([photo = photos.first(), number] { return printOf(photo, number); });
        co_return co_await making;
    }
    const PrintOptions options{.eventId = event ? event->id : QString(),
                               .batch = job->batch,
                               .sourceTag = "pho_" + job->job.id,
                               .givenNumber = number};
    auto composing = services_.composer.composeWithCodes(templateFromJson(job->design), photos, options);
    co_return co_await composing;
}

// Brings the print and its photos into the event.
QCoro::Task<> JobSteps::keep(JobRef job, Event event) {
    // Asked before the album path, so a job whose print is already stored also stops when its
    // event has been deleted.
    if (services_.events.isDeleted(event.id)) throw Problem("活动已删除，停止处理");
    if (job->albumPath.isEmpty()) {
        auto reading = async::inBackground([path = job->composite] { return readPhoto(path); });
        const QByteArray print = co_await reading;
        const PrintReference reference{event.id, "pho_" + job->job.id, job->photoId, job->sourceNumber,
                                       job->photoNumber};
        const NewComposite composite{.content = print,
                                     .eventId = event.id,
                                     .templateId = json::text(job->design, u"id"),
                                     .design = job->design,
                                     .folder = job->folder,
                                     .batch = job->batch,
                                     .extension = "." + QFileInfo(job->composite).suffix(),
                                     .identityKey = job->key,
                                     .jobs = reference,
                                     .capturedAt = job->job.receivedAt.toMSecsSinceEpoch()};
        auto storing = services_.composites.save(composite);
        job->albumPath = co_await storing;
        // Puts the album path on the disk before the delivery is stored. If that fails, the next
        // try finds the path and doesn't save the composite a second time.
        auto saving = save(job, JobPhase::Saved);
        co_await saving;
    }
    auto storing = deliveries_.store(*job, {event.id, event.name});
    co_await storing;
    // Set only after store() has succeeded. From then on make() composes nothing and deliver()
    // skips this method.
    job->archiveVersion = 1;
    auto saving = save(job, job->phase);
    co_await saving;
}

QCoro::Task<> JobSteps::print(JobRef job, std::optional<Event> event, PrintPlaceRef place) {
    const bool isOrdered = !job->printJobId.isEmpty(), isReprint = !job->job.reprintOf.isEmpty();
    // The flag in the place and the mark in the job's folder are two ways to cancel, and either is
    // enough. The mark also holds after a restart, when there may be no place.
    const bool isCancelled = (place && place->cancelled) || QFile::exists(services_.jobs.cancelMarkOf(job->key));
    // A reprint of zero copies leaves nothing to do, while a new photo with zero copies goes on
    // and is recorded without being ordered.
    if (isOrdered || isCancelled || (job->job.copies() == 0 && isReprint)) co_return;
    auto reading = onDisk([path = job->print()] { return readPhoto(path); });
    const QByteArray picture = co_await reading;
    const QString eventId = event ? event->id : QString();
    PhotographerPrint::Print print{.job = job->job,
                                   .photoId = job->photoId.isEmpty() ? "received-" + job->key : job->photoId,
                                   .photoNumber = job->photoNumber,
                                   .picture = picture,
                                   .eventId = eventId,
                                   .eventName = event ? event->name : QString()};
    if (!job->design.isEmpty()) print.design = templateFromJson(job->design);
    // What is left of an earlier day would lie among the prints of the next party's guests.
    const bool isLeftOver = event && !isReprint && job->job.copies() > 0 &&
                            boothDay(job->job.receivedAt) < boothDay() && !services_.today.isOn(event->id);
    auto giving = job->job.copies() == 0 || isLeftOver ? prints_.record(print) : order(job, print, place);
    co_await giving;
    if (isLeftOver) // the same words for all of a card
        emit heldBack("活动「" + event->name + "」已结束，留下的照片未自动打印，已存入相册。如需打印，请在相册补打");
}

QCoro::Task<> JobSteps::order(JobRef job, PhotographerPrint::Print print, PrintPlaceRef place) {
    const QString taskEvent = print.eventId.isEmpty() ? "local" : print.eventId;
    auto registering = services_.tasks.registerTask(std::nullopt, taskEvent, job->job.id);
    const CaptureTask task = co_await registering;
    const CaptureTaskStep step{.filePath = job->albumPath, .fileLength = print.picture.size()};
    auto advancing = services_.tasks.advanceTask(task.taskId, CaptureTaskStatus::Composed, step);
    co_await advancing;
    print.taskId = task.taskId;

    // Last way out before the record says PrintDispatching. A job stopped here keeps its earlier
    // phase and can be ordered at the next start.
    if (isStopped_) throw Problem("程序正在退出");
    const JobPhase before = job->phase;
    // On the disk before the printer is asked: if the booth ends in between, the record shows that
    // an order may have gone out.
    auto beginning = save(job, JobPhase::PrintDispatching);
    co_await beginning;
    std::exception_ptr problem;
    try {
        auto ordering = prints_.order(print, place);
        job->printJobId = co_await ordering;
    } catch (const PrintCancelled &) { // the photo is kept all the same
    } catch (const std::exception &) {
        // Kept for later, because the phase has to be saved first and co_await can't stand in a
        // catch block.
        problem = std::current_exception();
    }
    // Without a print job the phase goes back to what it was, so the record doesn't claim an order
    // under way. After a cancellation there is no problem to rethrow, and deliver() finishes the
    // job.
    auto saving = save(job, job->printJobId.isEmpty() ? before : JobPhase::PrintQueued);
    co_await saving;
    if (problem) std::rethrow_exception(problem);
}
