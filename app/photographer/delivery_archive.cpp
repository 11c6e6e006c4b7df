#include "photographer/delivery_archive.h"

#include "base/background.h"
#include "photographer/delivery_manifest.h"

#include <QDir>

namespace {

// A disk may lie between the two.
void moveFile(const QString &from, const QString &to) {
    if (!QFile::exists(from)) return;
    QFile::remove(to); // the same photo, delivered once more
    if (!QFile::rename(from, to)) throw Problem("无法移动 " + from);
}

// The folder's manifest has done its work when no photo is left that still needs it.
bool isManifestDone(const QString &folder, const QString &eventId, const JobStore &jobs) {
    const auto manifest = readManifest(folder);
    if (!manifest || manifest->photos.isEmpty()) return false; // nobody knows what may still come
    const auto isTaken = [&](const QString &name) {
        return !QFile::exists(folder + "/" + name) &&
               QFile::exists(jobs.folderOf(jobKey(eventId, manifest->idOf(name))) + "/job.json");
    };
    return std::all_of(manifest->photos.begin(), manifest->photos.end(), isTaken);
}

void moveDelivery(const JobDocument &document, const JobStore &jobs) {
    const QStringList &photos = document.delivered.photos;
    const QString inbox = inboxOf(photos.first());
    if (inbox.isEmpty()) return;
    const QString &eventId = document.job.eventId;
    QString name = eventId.isEmpty() ? document.job.id : "v2:" + document.key;
    const QString done = inbox + "/done/" + name.replace(':', '_');
    QDir().mkpath(done);
    for (const QString &photo : photos)
        if (inboxOf(photo) == inbox) moveFile(photo, done + "/" + QFileInfo(photo).fileName());

    const QString folder = QFileInfo(photos.first()).path();
    if (folder == inbox) return;
    if (isManifestDone(folder, eventId, jobs)) moveFile(folder + "/" + manifestName, done + "/" + manifestName);
    QDir().rmdir(folder); // if it is empty
}

} // namespace

QString inboxOf(const QString &file) {
    const QString name = "/" + inboxName;
    const qsizetype place = file.lastIndexOf(name + "/");
    return place < 0 ? QString() : file.first(place + name.size());
}

QCoro::Task<> DeliveryArchive::store(JobDocument document, EventManifest event) {
    const PhotographerJob &job = document.job;
    if (document.processed.size() != job.photos.size()) throw Problem("修图文件数量与原图不一致，保留任务等待核对");
    const PhotoGroup group = groupOf(document, event);
    QJsonObject facts{{"source", "photographer"},
                      {"createdAt", job.receivedAt.toString(Qt::ISODateWithMs)},
                      {"desktopArchive", true}};
    if (job.source == PhotographerSource::Cloud)
        facts["sourceStamp"] = job.reprintOf.isEmpty() ? job.id : job.reprintOf;
    auto describing = archive_.addFacts(group, facts);
    co_await describing;
    std::vector<QCoro::Task<>> saves; // at once: each mostly waits for the disk
    for (int i = 0; i < job.photos.size(); ++i) {
        const NewPhoto original{.index = i + 1, .originalName = i == 0 ? job.originalName : QString()};
        saves.push_back(storeOne(group, job.photos[i], original));
        saves.push_back(storeOne(group, document.processed[i], {.kind = PhotoKind::Beauty, .index = i + 1}));
    }
    saves.push_back(storeOne(group, document.composite, {.kind = PhotoKind::Composed}));
    std::exception_ptr problem;
    for (auto &saving : saves) {
        try {
            co_await saving;
        } catch (const std::exception &) {
            problem = std::current_exception();
        }
    }
    if (problem) std::rethrow_exception(problem);
}

QCoro::Task<> DeliveryArchive::storeOne(PhotoGroup group, QString file, NewPhoto photo) {
    photo.file = file;
    photo.extension = "." + QFileInfo(file).suffix();
    photo.ifPresent = NewPhoto::Keep;
    auto saving = archive_.save(group, photo);
    co_await saving;
}

QCoro::Task<> DeliveryArchive::clearInbox(JobDocument document) {
    const auto move = [document, &jobs = jobs_] { moveDelivery(document, jobs); };
    try {
        auto moving = async::inBackground(move);
        co_await moving;
    } catch (const std::exception &error) {
        qWarning().noquote() << "[PhotographerIngest] 归档失败" << document.job.id + ":" << error.what();
    }
}
