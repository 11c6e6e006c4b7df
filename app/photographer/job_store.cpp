/*
 * Keeps each job as a job.json in a folder named by its key, and beside these folders the ledger
 * open.json, which lists the open jobs and the inbox files they came from. read() and save()
 * handle single records in the background, while open(), close() and inHand() go through the
 * ledger in turn. The ledger can be rebuilt by looking through the folders. removeOldPictures()
 * makes room by taking pictures from finished jobs, the oldest folders first.
 */
#include "photographer/job_store.h"

#include "base/background.h"
#include "base/json.h"
#include "photos/shared_file.h"
#include "platform/file_digest/file_digest.h"

#include <QDir>

namespace {

QString recordOf(const QString &folder) { return folder + "/job.json"; }

// With a film in it a record has a megabyte, and the phase stands near its end.
bool isOpenJob(const QString &folder) {
    QFile file(recordOf(folder));
    if (!file.open(QFile::ReadOnly)) return false;
    // Reads the last 16384 bytes, or the whole of a smaller file, since the offset can't go below
    // zero.
    file.seek(std::max(0LL, file.size() - (16 << 10)));
    QByteArray text = file.readAll();
    const QByteArray phase = "\"phase\":\"";
    if (!text.contains(phase)) {
        file.seek(0);
        text = file.readAll();
    }
    // The search relies on compact JSON, without a space after the colon. A record with no phase
    // at all counts as open, so its pictures are kept.
    const QByteArray rest = text.mid(text.lastIndexOf(phase) + phase.size());
    return !rest.startsWith("done\"") && !rest.startsWith("needs_print_review\"");
}

// The same at its beginning.
bool isInAlbum(const QString &folder) {
    QFile file(recordOf(folder));
    // QJsonObject sorts its keys, which puts this one near the front. The comma keeps a version
    // such as 12 from matching, and needs another key to follow.
    return file.open(QFile::ReadOnly) && file.read(16 << 10).contains("\"archiveVersion\":1,");
}

// The booth's own pictures lie in their jobs' folders, also when these have come to another computer: the records name
// them with the whole path that they had at first. A reprint has those of its source.
void findPictures(JobDocument &job, const QString &folder) {
    const QString jobs = QFileInfo(folder).path();
    const auto find = [&jobs](QString &path) {
        // Takes the last two parts of the path: /old/jobs/k1/original_0.jpg, read in /new/jobs/k2,
        // becomes /new/jobs/k1/original_0.jpg. The key in the path is kept, which is how a reprint
        // finds its source's pictures. If no such file is here, the path stays as it was.
        const QString here = jobs + "/" + path.section('/', -2);
        if (QFileInfo(here).isFile()) path = here;
    };
    for (QStringList *paths : {&job.job.photos, &job.processed})
        for (QString &path : *paths)
            find(path);
    find(job.composite);
}

std::optional<JobDocument> readJob(const QString &folder) {
    // No record gives nothing, while one that can't be parsed throws; callers treat the two
    // differently.
    if (!QFile::exists(recordOf(folder))) return {};
    const auto object = json::parseObject(readFile(recordOf(folder)));
    if (!object) throw Problem("摄影师任务记录无法读取", "unreadable_record", folder);
    JobDocument job = jobDocumentFromJson(*object);
    findPictures(job, folder);
    return job;
}

// With the files that they came from.
JobsInHand inHand(const QString &folder, const QStringList &keys) {
    JobsInHand jobs;
    for (const QString &key : keys) {
        // Listed before its record is read, so a job with a damaged record still counts as open.
        jobs.open << key;
        try {
            if (const auto job = readJob(folder + "/" + key))
                for (const QString &file : job->delivered.photos)
                    if (!inboxOf(file).isEmpty()) jobs.files[file] = key;
        } catch (const std::exception &) { // the pipeline tells of it
        }
    }
    return jobs;
}

void writeJob(const QString &folder, const JobDocument &document) {
    replaceFile(recordOf(folder), json::compact(toJson(document)));
}

void removePictures(const QString &folder) {
    const QStringList names = QDir(folder).entryList({"original_*", "processed_*", "composite.*"}, QDir::Files);
    // Removing a shared file frees nothing while its other name remains, so a job with only such
    // files is left alone.
    const bool givesRoom =
        std::any_of(names.begin(), names.end(), [&](const QString &name) { return !isShared(folder + "/" + name); });
    // A folder without a record fails isInAlbum(), so readJob() below has one to return.
    if (!givesRoom || !isInAlbum(folder) || isOpenJob(folder)) return;
    JobDocument job = readJob(folder).value();
    job.digests.clear();
    // Must run while the photos still exist. The digests stand in the order of the photos.
    for (const QString &photo : job.job.photos)
        job.digests << sha256OfFile(photo);
    for (const QString &name : names) // on a full disk the record needs their room
        if (const QString path = folder + "/" + name; !job.job.photos.contains(path)) QFile::remove(path);
    writeJob(folder, job);
    // The originals go only after the record with their digests is written. If writeJob() throws,
    // they are still there for the next attempt.
    for (const QString &photo : job.job.photos)
        QFile::remove(photo);
}

JobsInHand findJobsInHand(const QString &folder) {
    QStringList keys = QDir(folder).entryList(QDir::Dirs | QDir::NoDotAndDotDot);
    // Opens a record in each folder, which is why the ledger exists and this is left for
    // rebuilding it.
    keys.removeIf([&](const QString &key) { return !isOpenJob(folder + "/" + key); });
    return inHand(folder, keys);
}

LedgerFile<JobsInHand>::Form formOf(const QString &folder) {
    return {.read = [folder](const QByteArray &content) -> std::optional<JobsInHand> {
                if (const auto keys = json::parseArray(content)) { // it was a list of the open ones once
                    QStringList open;
                    for (const QJsonValue &key : *keys)
                        open << key.toString();
                    return inHand(folder, open);
                }
                const auto object = json::parseObject(content);
                if (!object) return {};
                JobsInHand jobs;
                for (const QString &key : json::texts(*object, u"open"))
                    jobs.open << key;
                const QJsonObject files = json::object(*object, u"files");
                for (auto file = files.begin(); file != files.end(); ++file)
                    jobs.files[file.key()] = file->toString();
                return jobs;
            },
            .write =
                [](const JobsInHand &jobs) {
                    QJsonObject files;
                    for (auto file = jobs.files.begin(); file != jobs.files.end(); ++file)
                        files[file.key()] = file.value();
                    const QStringList open(jobs.open.begin(), jobs.open.end());
                    return json::compact(QJsonObject{{"open", QJsonArray::fromStringList(open)}, {"files", files}});
                },
            .apply =
                [](JobsInHand &jobs, const QJsonObject &change) {
                    const QString key = json::text(change, u"key");
                    if (json::flag(change, u"open")) {
                        jobs.open << key;
                    } else {
                        jobs.open.remove(key);
                        jobs.files.removeIf([&](const auto &file) { return file.value() == key; });
                    }
                    // Runs after the removal above, so files named when closing stay with the
                    // closed job. If k1 had a.jpg and b.jpg and closes with b.jpg left, k1 is no
                    // longer open, a.jpg is forgotten and b.jpg still points to k1.
                    for (const QString &file : json::texts(change, u"files"))
                        jobs.files[file] = key;
                },
            .rebuild = [folder](const QString &) { return findJobsInHand(folder); }};
}

} // namespace

JobStore::JobStore(QString folder)
    : folder_(std::move(folder)),
      ledger_(std::make_shared<LedgerFile<JobsInHand>>(folder_ + "/open.json", formOf(folder_))) {}

QCoro::Task<> JobStore::clearIncoming() {
    const auto clear = [folder = incomingFolder()] { QDir(folder).removeRecursively(); };
    auto clearing = async::inBackground(clear);
    co_await clearing;
}

QCoro::Task<std::optional<JobDocument>> JobStore::read(QString key) {
    auto reading = async::inBackground([folder = folderOf(key)] { return readJob(folder); });
    co_return co_await reading;
}

QCoro::Task<> JobStore::save(JobDocument document) {
    // The lambda has its own copy of the document, so the caller may go on changing the job while
    // this is written.
    const auto write = [folder = folderOf(document.key), document] {
        QDir().mkpath(folder);
        writeJob(folder, document);
    };
    auto writing = async::inBackground(write);
    co_await writing;
}

QCoro::Task<JobsInHand> JobStore::inHand() {
    // Shared with the work that runs in the ledger's turn, which fills it in before the wait below
    // ends.
    const auto found = std::make_shared<JobsInHand>();
    const auto read = [found, folder = folder_](LedgerFile<JobsInHand> &ledger) {
        QDir().mkpath(folder);
        *found = ledger.read();
    };
    auto reading = ledger_.inTurn(read);
    co_await reading;
    co_return JobsInHand(*found);
}

QCoro::Task<> JobStore::open(QString key, QStringList files) { return note(key, true, files); }

QCoro::Task<> JobStore::close(QString key, QStringList left) { return note(key, false, left); }

QCoro::Task<> JobStore::note(QString key, bool isOpen, QStringList files) {
    const QJsonObject change{{"key", key}, {"open", isOpen}, {"files", QJsonArray::fromStringList(files)}};
    const auto write = [change, folder = folder_](LedgerFile<JobsInHand> &ledger) {
        QDir().mkpath(folder);
        ledger.change([&](const JobsInHand &) { return change; });
    };
    auto writing = ledger_.inTurn(write);
    co_await writing;
    co_await ledger_.fold();
}

void removeOldPictures(const QString &folder, const std::function<bool()> &isShort) {
    if (!isShort()) return;
    // Time alone sorts the newest first, so it is reversed.
    const QDir::SortFlags oldestFirst = QDir::Time | QDir::Reversed;
    for (const QFileInfo &job : QDir(folder).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot, oldestFirst)) {
        // Asked again before each job, so no more pictures go than the room requires.
        if (!isShort()) return;
        try {
            // A job that fails is logged and passed over, so one damaged record doesn't keep the
            // others from giving room.
            removePictures(job.filePath());
        } catch (const std::exception &error) {
            qWarning().noquote() << "[PhotographerIngest]" << job.fileName() << error.what();
        }
    }
}
