/*
 * Saves a finished job's photos into the event's archive and afterwards clears its delivered files
 * from the inbox. store() writes the facts about the group first and then the photos side by side.
 * clearInbox() queues clearNow() for its inbox, which looks up the job's files, moves them in the
 * background and closes the job with whatever couldn't be moved.
 */
#include "photographer/delivery_archive.h"

#include "base/background.h"
#include "photographer/delivery_manifest.h"

#include <QDir>

namespace {

// A disk may lie between the two.
void moveFile(const QString &from, const QString &to) {
    // Already moved or deleted is no failure, so a repeated attempt can pass over it.
    if (!QFile::exists(from)) return;
    QFile::remove(to); // the same photo, delivered once more
    if (!QFile::rename(from, to)) throw Problem("无法移动 " + from);
}

// The folder's manifest has done its work when no photo is left that still needs it.
bool isManifestDone(const QString &folder, const QString &eventId, const JobStore &jobs) {
    const auto manifest = readManifest(folder);
    if (!manifest || manifest->photos.isEmpty()) return false; // nobody knows what may still come
    // A photo has been taken once it is gone from the folder and its job is on disk. Gone without
    // a job.json isn't enough: the manifest stays.
    const auto isTaken = [&](const QString &name) {
        return !QFile::exists(folder + "/" + name) &&
               QFile::exists(jobs.folderOf(jobKey(eventId, manifest->idOf(name))) + "/job.json");
    };
    return std::all_of(manifest->photos.begin(), manifest->photos.end(), isTaken);
}

// Somebody may have put another photo there under the same name, which is still to come in.
bool isOther(const QString &file, const JobDocument &document) {
    // A job's photo that no longer exists can't be compared and counts as the same, so the
    // delivered file still gets moved.
    const auto isSame = [&](const QString &photo) { return !QFile::exists(photo) || haveSameContent(photo, file); };
    return std::none_of(document.job.photos.begin(), document.job.photos.end(), isSame);
}

// Says what is left.
QStringList moveDelivery(const JobDocument &document, const QStringList &files, const JobStore &jobs) {
    const QString &eventId = document.job.eventId;
    QString name = eventId.isEmpty() ? document.job.id : "v2:" + document.key;
    // Windows allows no colon in folder names.
    name.replace(':', '_');
    QStringList left;
    const auto tryToMove = [&](const QString &file) {
        const QString done = inboxOf(file) + "/done/" + name;
        QDir().mkpath(done);
        moveFile(file, done + "/" + QFileInfo(file).fileName());
    };
    QSet<QString> folders;
    for (const QString &file : files) {
        try {
            // Left where it is and not reported as left over, so the job is closed without it.
            if (isOther(file, document)) continue;
            tryToMove(file);
            folders << QFileInfo(file).path();
        } catch (const std::exception &error) {
            // One file that fails doesn't keep the others from being moved.
            qWarning().noquote() << "[PhotographerIngest] 归档失败" << document.job.id + ":" << error.what();
            left << file;
        }
    }
    for (const QString &folder : folders) {
        // Files may lie directly in the inbox, and that folder must stay.
        if (folder == inboxOf(folder + "/")) continue;
        // After the photos have been moved, since the check looks for their absence.
        if (isManifestDone(folder, eventId, jobs)) tryToMove(folder + "/" + manifestName);
        QDir().rmdir(folder); // if it is empty
    }
    return left;
}

} // namespace

QCoro::Task<> DeliveryArchive::store(JobDocument document, EventManifest event) {
    const PhotographerJob &job = document.job;
    // Before anything is written: the loop below pairs originals and retouched photos by index.
    if (document.processed.size() != job.photos.size()) throw Problem("修图文件数量与原图不一致，保留任务等待核对");
    const PhotoGroup group = groupOf(document, event);
    QJsonObject facts{{"source", "photographer"},
                      {"createdAt", job.receivedAt.toString(Qt::ISODateWithMs)},
                      {"desktopArchive", true}};
    // A reprint carries the id of the job it repeats, not its own.
    if (job.source == PhotographerSource::Cloud)
        facts["sourceStamp"] = job.reprintOf.isEmpty() ? job.id : job.reprintOf;
    auto describing = archive_.addFacts(group, facts);
    co_await describing;
    std::vector<QCoro::Task<>> saves; // at once: each mostly waits for the disk
    for (int i = 0; i < job.photos.size(); ++i) {
        // Numbers start at 1, and a retouched photo shares its original's. The original name goes
        // to the first photo alone.
        const NewPhoto original{.index = i + 1, .originalName = i == 0 ? job.originalName : QString()};
        saves.push_back(storeOne(group, job.photos[i], original));
        saves.push_back(storeOne(group, document.processed[i], {.kind = PhotoKind::Beauty, .index = i + 1}));
    }
    saves.push_back(storeOne(group, document.composite, {.kind = PhotoKind::Composed}));
    std::exception_ptr problem;
    // Waits for all saves even if one fails, and then throws the last problem.
    for (auto &saving : saves) {
        try {
            co_await saving;
        } catch (const std::exception &) {
            problem = std::current_exception();
        }
    }
    if (problem) std::rethrow_exception(problem);
}

// Takes copies because the coroutine may still be running when the variables of the loop in
// store() are gone.
QCoro::Task<> DeliveryArchive::storeOne(PhotoGroup group, QString file, NewPhoto photo) {
    photo.file = file;
    photo.extension = "." + QFileInfo(file).suffix();
    photo.ifPresent = NewPhoto::Keep;
    auto saving = archive_.save(group, photo);
    co_await saving;
}

void DeliveryArchive::clearInbox(const JobDocument &document) {
    // Holds its own copy of the document, since its turn may come after the caller has returned.
    // At least one delivered photo is required, as the first one names the inbox.
    const auto inTurn = [this, document] { return clearNow(document); };
    async::detach(&archive_, clearing_.run(inboxOf(document.delivered.photos.first()), inTurn),
                  [id = document.job.id](const Problem &problem) {
                      qWarning().noquote() << "[PhotographerIngest] 归档失败" << id + ":" << problem.logged();
                  });
}

QCoro::Task<> DeliveryArchive::clearNow(JobDocument document) {
    auto looking = jobs_.inHand();
    const JobsInHand known = co_await looking;
    // keys() searches backwards, from the job's key to all files that belong to it.
    const auto move = [document, files = known.files.keys(document.key), &jobs = jobs_] {
        return moveDelivery(document, files, jobs);
    };
    auto moving = async::inBackground(move);
    const QStringList files = co_await moving;
    auto closing = jobs_.close(document.key, files);
    co_await closing;
}
