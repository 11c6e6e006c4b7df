/*
 * Takes in a group of delivered photos and turns it into a saved job that the pipeline can work
 * on. take() first asks whether the files already belong to a job, then settles the event and
 * queues takeNow() by job key. There a known key goes through takeAgain(), while a new one gets
 * its settings from describe() and its copies, number and record from keep(). A new job reaches
 * the pipeline after keep() has succeeded; when keep() fails, the job's folder is removed and the
 * exception goes on to the caller.
 */
#include "photographer/photographer_ingest.h"

#include "base/background.h"
#include "base/file_names.h"
#include "photographer/whole_photo.h"
#include "photos/shared_file.h"
#include "platform/file_digest/file_digest.h"

#include <QDir>

namespace {

// One after the other: a card brings hundreds.
QStringList copyPhotos(const QStringList &photos, const QString &folder, const QString &incoming) {
    QDir().mkpath(folder);
    QStringList copies;
    try {
        for (const QString &photo : photos) {
            // For a photo from the incoming folder the content isn't used, but the call still runs
            // and can end the copying by throwing.
            const QByteArray content = readWholePhoto(photo);
            // The number is the count before this copy is appended: the first photo becomes
            // original_0, the third original_2.
            copies << folder + "/original_" + QString::number(copies.size()) + copyExtension(photo);
            // The added slash keeps a neighbouring folder whose name merely begins the same from
            // counting as the incoming one.
            if (photo.startsWith(incoming + "/"))
                shareFile(photo, copies.last());
            else // somebody else may still write to it
                replaceFile(copies.last(), content);
        }
    } catch (const std::exception &) {
        // If the third photo fails, the first two copies go as well, so a half-copied group never
        // stays behind.
        QDir(folder).removeRecursively();
        throw;
    }
    return copies;
}

// Also when the booth's own copies have made room. A file that is gone was moved by the booth itself meanwhile.
bool areSamePhotos(const JobDocument &known, const QStringList &photos) {
    const QStringList &kept = known.job.photos;
    // Photos are compared place by place, so the same ones in another order count as different.
    if (kept.size() != photos.size()) return false;
    for (int i = 0; i < kept.size(); ++i) {
        if (!QFile::exists(photos[i])) continue;
        if (!QFile::exists(kept[i])) {
            // Without the booth's copy the stored digest at the same place decides. If there is
            // none, "-" stands in for it, which no digest equals, and the photo counts as
            // different.
            if (known.digests.value(i, "-") != QString(sha256OfFile(photos[i]))) return false;
        } else if (!haveSameContent(kept[i], photos[i]))
            return false;
    }
    return true;
}

// Reads the name from the event kept in the job's settings, for events that the service no longer
// finds. Empty if the settings hold none.
QString nameOfEvent(const JobDocument &job) {
    const std::optional<Event> event = eventIn(job.job.settings);
    return event ? event->name : QString();
}

} // namespace

// IMG_1.JPG gives .jpg; a name without a suffix, or with one outside the list such as .tiff, gives
// .jpg too.
QString copyExtension(const QString &photo) {
    const QString extension = "." + QFileInfo(photo).suffix().toLower();
    return QStringList{".jpg", ".jpeg", ".png", ".webp", ".heic"}.contains(extension) ? extension : ".jpg";
}

QCoro::Task<JobDocument> PhotographerIngest::take(PhotographerJob job) {
    if (!isPlainFileName(job.id)) throw Problem("入片任务号无效，请重新上传");
    if (job.photos.isEmpty()) throw Problem("入片任务没有照片");
    // Must come before ownerOf() and eventOf(), which ask for deleted and existing events.
    co_await services_.events.load();
    auto looking = ownerOf(job.photos);
    const std::optional<JobDocument> owner = co_await looking;
    if (owner) {
        pipeline_.add(*owner);
        co_return *owner;
    }
    // Settled before the event id is filled in below, because an empty id is what shows that the
    // sender named no event.
    const bool isFromCard = job.eventId.isEmpty() && job.source == PhotographerSource::Folder;
    if (job.eventId.isEmpty()) co_await services_.today.follow();
    const std::optional<Event> event = eventOf(job);
    if (event) job.eventId = event->id;
    const auto inTurn = [this, job, isFromCard] { return takeNow(job, isFromCard); };
    // A second delivery of the same key waits here, then finds the record that the first one saved
    // and goes through takeAgain() instead of creating the job twice.
    auto taking = takes_.run(jobKey(job.eventId, job.id), inTurn);
    co_return co_await taking;
}

// Files that lie in the inbox stay with the job that took them, whichever event is the guests' by now.
QCoro::Task<std::optional<JobDocument>> PhotographerIngest::ownerOf(QStringList photos) {
    // The first photo stands for the whole group: if it lies in no inbox, the ledger isn't asked.
    if (inboxOf(photos.first()).isEmpty()) co_return std::nullopt;
    auto looking = services_.jobs.inHand();
    const JobsInHand known = co_await looking;
    const QString key = known.files.value(photos.first());
    if (key.isEmpty()) co_return std::nullopt;
    auto reading = services_.jobs.read(key);
    const std::optional<JobDocument> owner = co_await reading;
    // A job of a deleted event isn't returned as the owner; take() then goes on as with new
    // photos.
    if (!owner || services_.events.isDeleted(owner->job.eventId)) co_return std::nullopt;
    auto comparing = async::inBackground([owner, photos] { return areSamePhotos(*owner, photos); });
    const bool isSame = co_await comparing;
    if (!isSame) co_return std::nullopt; // another photo, under the same name
    co_return owner;
}

// An empty id leads to the event of the cards, and having none there is allowed. An id that was
// given but isn't found throws, so the photos never slip into another event.
std::optional<Event> PhotographerIngest::eventOf(const PhotographerJob &job) const {
    const Event *const event =
        job.eventId.isEmpty() ? services_.today.eventOfCards() : services_.events.find(job.eventId);
    if (!event && !job.eventId.isEmpty()) throw Problem("指定活动不存在，停止入片，防止归入其他活动", unknownEvent);
    return event ? std::optional(*event) : std::nullopt;
}

QCoro::Task<JobDocument> PhotographerIngest::takeNow(PhotographerJob job, bool isFromCard) {
    // Asked again, because the event may have been deleted while this job waited for its turn.
    const std::optional<Event> event = eventOf(job);
    auto reading = services_.jobs.read(jobKey(job.eventId, job.id));
    const std::optional<JobDocument> known = co_await reading;
    if (known) {
        auto taking = takeAgain(*known, job);
        co_return co_await taking;
    }
    if (isFromCard) {
        auto leaving = leaveToOtherEvent(job);
        co_await leaving;
    }
    auto describing = describe(job, event);
    JobDocument document = co_await describing;
    auto keeping = keep(document, event);
    std::exception_ptr problem;
    try {
        document = co_await keeping;
    } catch (const std::exception &) {
        // co_await isn't allowed inside a catch block, so the exception is kept and the clearing
        // is done after it.
        problem = std::current_exception();
    }
    if (problem) {
        // The folder must go before the exception does: with a record left in it, the next try
        // would be taken for a known job.
        auto clearing =
            async::inBackground([folder = services_.jobs.folderOf(document.key)] { QDir(folder).removeRecursively(); });
        co_await clearing;
        std::rethrow_exception(problem);
    }
    pipeline_.add(document);
    co_return document;
}

// Cards still hold what they brought to earlier parties: that is delivered there once more, which prints nothing.
QCoro::Task<> PhotographerIngest::leaveToOtherEvent(PhotographerJob job) {
    QStringList others = services_.events.deletedEvents().keys();
    for (const Event &event : services_.events.events())
        if (event.id != job.eventId) others << event.id;
    // The same id is tried at the other events, deleted ones included, and a key without a folder
    // is dropped before any record is read.
    const auto find = [others, job, &jobs = services_.jobs] {
        QStringList keys;
        for (const QString &eventId : others)
            if (const QString key = jobKey(eventId, job.id); QFile::exists(jobs.folderOf(key))) keys << key;
        return keys;
    };
    auto finding = async::inBackground(find);
    const QStringList keys = co_await finding;
    for (const QString &key : keys) {
        auto reading = services_.jobs.read(key);
        const std::optional<JobDocument> known = co_await reading;
        if (!known) continue;
        const auto compare = [known, job] { return areSamePhotos(*known, job.photos); };
        auto comparing = async::withTimeout(async::inBackground(compare), std::chrono::seconds(30), "磁盘没有响应");
        const bool isThere = co_await comparing;
        if (!isThere) continue;
        const Event *const event = services_.events.find(known->job.eventId);
        const QString name = event ? event->name : nameOfEvent(*known);
        // The photos go back to their own job first, which also notes inbox files there; the throw
        // then ends take() for the current event.
        auto taking = takeAgain(*known, job);
        co_await taking;
        throw Problem("活动「" + name + "」已有的照片未再次打印。如需归入当前活动，请在相册中导入", otherEvent);
    }
}

QCoro::Task<JobDocument> PhotographerIngest::keep(JobDocument document, std::optional<Event> event) {
    const QStringList photos = document.delivered.photos;
    const auto copy = [photos, folder = services_.jobs.folderOf(document.key),
                       incoming = services_.jobs.incomingFolder()] { return copyPhotos(photos, folder, incoming); };
    // Started here but awaited further down, so that a number can be assigned while the disk is
    // busy.
    auto copying = async::inBackground(copy);
    if (document.job.source == PhotographerSource::Lan) { // a phone waits for its number
        auto numbering = number(document, event);
        document = co_await numbering;
    }
    document.job.photos = co_await copying;
    QStringList files = photos;
    // Files from elsewhere needn't be moved away later, so the ledger doesn't note them.
    files.removeIf([](const QString &photo) { return inboxOf(photo).isEmpty(); });
    auto opening = services_.jobs.open(document.key, files);
    // For a LAN job this is a second attempt, for the other sources the first.
    auto numbering = number(document, event);
    document = co_await numbering;
    // Has to end before save(): takeUp() finds jobs through the ledger's open keys, so a record
    // that was saved without one would not be resumed after a crash.
    co_await opening;
    auto saving = services_.jobs.save(document);
    co_await saving;
    co_return document;
}

QCoro::Task<JobDocument> PhotographerIngest::number(JobDocument document, std::optional<Event> event) {
    // Without an event there is nothing to number in, and a reprint already carries the number
    // that asReprint() copied from its source.
    if (!event || !document.job.reprintOf.isEmpty()) co_return document;
    try {
        auto numbering = numbers_.assign(document, {event->id, event->name});
        co_return co_await numbering;
    } catch (const std::exception &error) { // the next step tries again
        qWarning().noquote() << "[PhotographerIngest] 稍后重试分配照片编号:" << error.what();
    }
    co_return document;
}

// A job that failed gets another try.
QCoro::Task<JobDocument> PhotographerIngest::takeAgain(JobDocument known, PhotographerJob job) {
    auto comparing = async::inBackground([known, photos = job.photos] { return areSamePhotos(known, photos); });
    const bool isSame = co_await comparing;
    if (!isSame) throw Problem("同一任务内容已改变，请创建新任务", otherPhoto);
    // Done for a job that is over too: while it is open in the ledger, takeUp() can still pass it
    // to add() after a restart, which clears the inbox.
    if (!inboxOf(job.photos.first()).isEmpty()) {
        auto opening = services_.jobs.open(known.key, job.photos);
        co_await opening;
    }
    // The stored record goes on, not the new delivery: another print count or template sent with
    // the same id changes nothing.
    pipeline_.add(known);
    co_return known;
}

QCoro::Task<JobDocument> PhotographerIngest::describe(PhotographerJob job, std::optional<Event> event) {
    JobDocument document;
    document.key = jobKey(job.eventId, job.id);
    // Both start out equal; later job gets the booth's copies and the settings, while delivered
    // keeps the original paths.
    document.delivered = document.job = job;
    if (!job.reprintOf.isEmpty()) { // it is made like the first print
        auto reprinting = asReprint(document);
        co_return co_await reprinting;
    }
    auto freezing = settings_.freeze(event, job.templateId);
    document.job.settings = co_await freezing;
    co_return document;
}

QCoro::Task<JobDocument> PhotographerIngest::asReprint(JobDocument document) {
    // Built with the reprint's own event, so a source at another event isn't found and ends in the
    // same message as an unfinished one.
    const QString sourceKey = jobKey(document.job.eventId, document.job.reprintOf);
    auto reading = services_.jobs.read(sourceKey);
    const std::optional<JobDocument> source = co_await reading;
    const Problem unfinished("原接收任务尚未处理完成或不属于此活动，请稍后再补打");
    if (!source || source->albumPath.isEmpty()) throw unfinished;
    if (source->job.photos.size() != document.job.photos.size()) throw Problem("补打照片与原接收记录不一致");
    const auto check = [source, photos = document.job.photos, unfinished] {
        if (!QFile::exists(source->print())) throw unfinished;
        if (!areSamePhotos(*source, photos)) throw Problem("补打照片内容已改变，请作为新照片上传");
    };
    auto checking = async::withTimeout(async::inBackground(check), std::chrono::seconds(30), "磁盘没有响应");
    co_await checking;
    // Starts from the whole source, so that design, composite, album path, digests and numbers
    // come along, and then replaces what belongs to the new job.
    JobDocument reprint = *source;
    reprint.key = document.key;
    reprint.job = document.job;
    // Must follow the line above, which overwrote the settings with those of the new job.
    reprint.job.settings = source->job.settings;
    reprint.delivered = document.delivered;
    reprint.reprintSourceKey = sourceKey;
    reprint.phase = JobPhase::Saved;
    // With the old id still there, reservePlace() would give the reprint no place in the print
    // queue.
    reprint.printJobId.clear();
    reprint.error.clear();
    co_return reprint;
}
