#include "photographer/photographer_ingest.h"

#include "base/background.h"
#include "base/file_names.h"
#include "photographer/whole_photo.h"
#include "photos/shared_file.h"

#include <QDir>

namespace {

// One after the other: a card brings hundreds.
QStringList copyPhotos(const QStringList &photos, const QString &folder, const QString &incoming) {
    QDir().mkpath(folder);
    QStringList copies;
    try {
        for (const QString &photo : photos) {
            const QByteArray content = readWholePhoto(photo);
            copies << folder + "/original_" + QString::number(copies.size()) + copyExtension(photo);
            if (photo.startsWith(incoming + "/"))
                shareFile(photo, copies.last());
            else // somebody else may still write to it
                replaceFile(copies.last(), content);
        }
    } catch (const std::exception &) {
        QDir(folder).removeRecursively();
        throw;
    }
    return copies;
}

bool areSamePhotos(const QStringList &one, const QStringList &other) {
    if (one.size() != other.size()) return false;
    for (int i = 0; i < one.size(); ++i)
        if (QFileInfo(one[i]).size() != QFileInfo(other[i]).size() || readFile(one[i]) != readFile(other[i]))
            return false;
    return true;
}

} // namespace

QString copyExtension(const QString &photo) {
    const QString extension = "." + QFileInfo(photo).suffix().toLower();
    return QStringList{".jpg", ".jpeg", ".png", ".webp", ".heic"}.contains(extension) ? extension : ".jpg";
}

QCoro::Task<JobDocument> PhotographerIngest::take(PhotographerJob job) {
    if (!isPlainFileName(job.id)) throw Problem("入片任务号无效，请重新上传");
    if (job.photos.isEmpty()) throw Problem("入片任务没有照片");
    co_await services_.events.load();
    const std::optional<Event> event = eventOf(job);
    if (event) job.eventId = event->id;
    const auto inTurn = [this, job] { return takeNow(job); };
    auto taking = takes_.run(jobKey(job.eventId, job.id), inTurn);
    co_return co_await taking;
}

std::optional<Event> PhotographerIngest::eventOf(const PhotographerJob &job) const {
    const EventService &events = services_.events;
    const Event *event = job.eventId.isEmpty() ? events.activeEvent() : events.find(job.eventId);
    if (!event && !job.eventId.isEmpty()) throw Problem("指定活动不存在，停止入片，防止归入其他活动", unknownEvent);
    return event ? std::optional(*event) : std::nullopt;
}

QCoro::Task<JobDocument> PhotographerIngest::takeNow(PhotographerJob job) {
    const std::optional<Event> event = eventOf(job);
    auto reading = services_.jobs.read(jobKey(job.eventId, job.id));
    const std::optional<JobDocument> known = co_await reading;
    if (known) {
        auto taking = takeAgain(*known, job);
        co_return co_await taking;
    }
    auto describing = describe(job, event);
    JobDocument document = co_await describing;
    const QString folder = services_.jobs.folderOf(document.key);
    const auto copy = [photos = job.photos, folder, incoming = services_.jobs.incomingFolder()] {
        return copyPhotos(photos, folder, incoming);
    };
    auto copying = async::inBackground(copy);
    if (job.source == PhotographerSource::Lan) { // a phone waits for its number
        auto numbering = number(document, event);
        document = co_await numbering;
    }
    document.job.photos = co_await copying;
    if (!job.reprintOf.isEmpty()) {
        auto reprinting = asReprint(document);
        document = co_await reprinting;
    } else {
        auto numbering = number(document, event);
        document = co_await numbering;
    }
    auto saving = services_.jobs.save(document);
    co_await saving;
    pipeline_.add(document);
    co_return document;
}

QCoro::Task<JobDocument> PhotographerIngest::number(JobDocument document, std::optional<Event> event) {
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
    const auto compare = [kept = known.job.photos, photos = job.photos] {
        const bool isThere =
            std::all_of(photos.begin(), photos.end(), [](const QString &p) { return QFile::exists(p); });
        return !isThere || areSamePhotos(kept, photos); // the booth itself has moved them meanwhile
    };
    auto comparing = async::inBackground(compare);
    const bool isSame = co_await comparing;
    if (!isSame) throw Problem("同一任务内容已改变，请创建新任务", otherPhoto);
    pipeline_.add(known);
    if (known.isOver()) { // it was delivered once more, or the booth ended before its files were moved
        JobDocument again = known;
        again.delivered.photos = job.photos;
        DeliveryArchive deliveries(services_.archive, services_.jobs);
        auto clearing = deliveries.clearInbox(again);
        co_await clearing;
    }
    co_return known;
}

QCoro::Task<JobDocument> PhotographerIngest::describe(PhotographerJob job, std::optional<Event> event) {
    JobDocument document;
    document.key = jobKey(job.eventId, job.id);
    document.delivered = document.job = job;
    if (!job.reprintOf.isEmpty()) co_return document; // it is made like the first print
    auto freezing = settings_.freeze(event, job.templateId);
    document.job.settings = co_await freezing;
    co_return document;
}

QCoro::Task<JobDocument> PhotographerIngest::asReprint(JobDocument document) {
    const QString sourceKey = jobKey(document.job.eventId, document.job.reprintOf);
    auto reading = services_.jobs.read(sourceKey);
    const std::optional<JobDocument> source = co_await reading;
    if (!source || source->albumPath.isEmpty() || !QFile::exists(source->composite))
        throw Problem("原接收任务尚未处理完成或不属于此活动，请稍后再补打");
    if (source->job.photos.size() != document.job.photos.size()) throw Problem("补打照片与原接收记录不一致");
    const auto compare = [kept = source->job.photos, photos = document.job.photos] {
        return areSamePhotos(kept, photos);
    };
    auto comparing = async::inBackground(compare);
    const bool isSame = co_await comparing;
    if (!isSame) throw Problem("补打照片内容已改变，请作为新照片上传");
    JobDocument reprint = *source;
    reprint.key = document.key;
    reprint.job = document.job;
    reprint.job.settings = source->job.settings;
    reprint.delivered = document.delivered;
    reprint.reprintSourceKey = sourceKey;
    reprint.phase = JobPhase::Saved;
    reprint.printJobId.clear();
    reprint.error.clear();
    co_return reprint;
}
