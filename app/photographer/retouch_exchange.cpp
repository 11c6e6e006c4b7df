/*
 * Passes a job's photos to an outside retouching program through folders and brings the results
 * back. send() makes a record with a number for each photo and writes the exported files. Watches
 * on the return folders feed coming_, takeFrom() has each file matched to a part by its number,
 * and once the record is back finish() gives the photos to back_. records_ holds the open jobs,
 * with a JSON copy on disk from which restore() goes on after a restart. Steps wait their turn by
 * folder or job key, and look records up again after waits because another step may have finished
 * them.
 */
#include "photographer/retouch_exchange.h"

#include "base/background.h"
#include "base/json.h"
#include "photographer/retouch_folders.h"
#include "photographer/whole_photo.h"
#include "photos/shared_file.h"
#include "pictures/photo_codec.h"

#include <QDir>
#include <QDirIterator>
#include <QRegularExpression>

using namespace std::chrono_literals;

namespace {

QStringList filesBelow(const QString &folder) {
    QStringList files;
    for (QDirIterator entries(folder, QDir::Files, QDirIterator::Subdirectories); entries.hasNext();)
        files << entries.next();
    return files;
}

void writeRecord(const QString &folder, const RetouchRecord &record) {
    // restore() skips a record whose key differs from its file name, so the two must stay equal.
    replaceFile(folder + "/" + record.key + ".json", json::compact(toJson(record)));
}

// Paths are compared as text, so both sides go through here: "/out/" and "/out/../out" both become
// "/out".
QString absolute(const QString &path) { return QDir::cleanPath(QFileInfo(path.trimmed()).absoluteFilePath()); }

// The operator has corrected where photos go, and no program has worked on these.
bool isElsewhere(const RetouchRecord &record, const RetouchExchange::Folders &folders) {
    const auto isThere = [out = absolute(folders.out)](const RetouchRecord::Part &part) {
        // One returned part or one export in the present folder is enough to keep the record as it
        // is; entering it anew would replace it with one in which nothing has returned.
        return !part.returned.isEmpty() || absolute(QFileInfo(part.exported).path()) == out;
    };
    return std::none_of(record.parts.begin(), record.parts.end(), isThere);
}

// The program may have them already, and be done with them.
void exportMissing(const RetouchRecord &record) {
    const QStringList returned = filesBelow(record.outDir);
    for (const RetouchRecord::Part &part : record.parts) {
        const bool isBack =
            !part.returned.isEmpty() || std::any_of(returned.begin(), returned.end(),
                                                    [&](const QString &file) { return isRetouched(file, part.stem); });
        // Each part is judged by itself, so a repeated send fills only the gaps. A part without a
        // source is passed over rather than ending the others.
        if (isBack || QFile::exists(part.exported) || !QFile::exists(part.source)) continue;
        QDir().mkpath(QFileInfo(part.exported).path());
        replaceFile(part.exported, readPhoto(part.source));
    }
}

// No new photo gets a number with which any file begins.
QSet<QString> numbersIn(const QStringList &folders) {
    // "1024_edit.jpg" and "1024.final.jpg" give 1024; "IMG_1024.jpg" and "1024x.jpg" give nothing,
    // since a separator or the end must follow at least four leading digits.
    static const QRegularExpression form("^(\\d{4,})(?:[_ .\\-]|$)");
    QSet<QString> used;
    for (const QString &folder : folders)
        for (const QString &file : filesBelow(folder))
            if (const auto match = form.match(QFileInfo(file).completeBaseName()); match.hasMatch())
                used << match.captured(1);
    return used;
}

QString nextNumber(PhotoNumberAllocator &numbers, const QString &photo, QSet<QString> &used) {
    for (int attempt = 0;; ++attempt) {
        // The attempt is part of the source, so each try asks the allocator under another name:
        // "K:0:0", then "K:0:1" for the first photo of job K.
        const PhotoNumberAllocator::Request request{.source = photo + ":" + QString::number(attempt),
                                                    .eventId = "third-party-exchange"};
        const QString number = numbers.allocate(request).number;
        if (used.contains(number)) continue;
        used << number;
        return number;
    }
}

} // namespace

RetouchExchange::RetouchExchange(const QString &folder, Back back, SettlingFiles::Pace pace)
    : folder_(folder), back_(std::move(back)), numbers_(folder + "/.exchange-numbers", [] { return QStringList(); }),
      coming_(pace, [this](QString, QStringList files) { return takeFrom(files); }) {}

QCoro::Task<> RetouchExchange::start() {
    return restoring_.run([this] { return restore(); });
}

QCoro::Task<> RetouchExchange::restore() {
    struct Found {
        QList<RetouchRecord> records;
        QStringList problems;
    };
    const auto read = [folder = folder_] {
        Found found;
        QDir().mkpath(folder);
        for (const QFileInfo &file : QDir(folder).entryInfoList({"*.json"}, QDir::Files)) {
            try {
                const auto object = json::parseObject(readFile(file.filePath()));
                if (!object) throw Problem("记录无法读取", "unreadable_record", file.filePath());
                const RetouchRecord record = retouchRecordFromJson(*object);
                if (record.key != file.completeBaseName() || record.completedAt.isValid()) continue;
                found.records << record;
            } catch (const std::exception &error) {
                found.problems << Problem::of(error).text();
            }
        }
        return found;
    };
    auto reading = async::inBackground(read);
    const Found found = co_await reading;
    for (const QString &problem : found.problems)
        tell("第三方任务恢复失败，已保留记录: " + problem);
    for (const RetouchRecord &record : found.records) {
        // In records_ before watch(), because the watch also reports files that returned while the
        // program was off, and take() finds their job only through records_.
        records_[record.key] = record;
        unsent_ << record.key; // its files may be gone
        watch(record.outDir);
        finishIfBack(record);
    }
}

// It tells of all that lies there already, too.
void RetouchExchange::watch(const QString &folder) {
    // The cleaned path is the key, so records that share a return folder share one watch.
    std::unique_ptr<FolderWatch> &known = watches_[QDir::cleanPath(folder)];
    if (known) return;
    known = std::make_unique<FolderWatch>(QDir::cleanPath(folder));
    connect(known.get(), &FolderWatch::changed, this, [this](const QStringList &files) { coming_.add(files); });
}

QCoro::Task<> RetouchExchange::send(JobDocument job, Folders folders) {
    co_await start();
    // Fails at once for a folder that is known to hang, instead of letting each further job wait
    // 30 seconds.
    if (hanging_.contains(folders.out)) throw async::TimedOut("磁盘没有响应");
    const auto inTurn = [this, job, folders] { return sendNow(job, folders); };
    auto sending = async::withTimeout(sends_.run(folders.out, inTurn), 30s, "磁盘没有响应");
    try {
        co_await sending;
    } catch (const async::TimedOut &) {
        // The mark stays until a sendNow() for this folder ends, whose guard removes it; later
        // sends are then let through again.
        hanging_ << folders.out;
        throw;
    }
}

QCoro::Task<> RetouchExchange::sendNow(JobDocument job, Folders folders) {
    const auto end = qScopeGuard([this, folders] { hanging_.remove(folders.out); });
    if (isStopped_) throw Problem("修图服务已停止");
    if (!records_.contains(job.key)) {
        auto entering = enter(job, folders);
        co_await entering;
    } else if (isElsewhere(records_[job.key], folders)) {
        const auto inTurn = [this, job, folders] { return enterAnew(job, folders); };
        // Goes through takes_ under the job's key, as returned files do, so that the record isn't
        // replaced while a returned photo is being entered in it.
        auto entering = takes_.run(job.key, inTurn);
        co_await entering;
        if (!records_.contains(job.key)) co_return;
    }
    const RetouchRecord record = records_[job.key];
    finishIfBack(record);
    if (record.isBack() || !unsent_.contains(job.key)) co_return;
    auto exporting = async::inBackground([record] { exportMissing(record); });
    co_await exporting;
    // Removed only after the export has succeeded: if it throws, the next send of this job exports
    // what is missing.
    unsent_.remove(job.key);
    tell(QStringLiteral("已送第三方修图，等待回片（%1 组）").arg(records_.size()));
}

QCoro::Task<> RetouchExchange::enter(JobDocument job, Folders folders) {
    auto preparing = prepare(job, folders);
    const RetouchRecord record = co_await preparing;
    // Entered only after prepare() has written it to disk, so a failed preparation leaves no new
    // record in memory.
    records_[job.key] = record;
    unsent_ << job.key;
    watch(record.outDir);
}

// Unless it has come back meanwhile.
QCoro::Task<> RetouchExchange::enterAnew(JobDocument job, Folders folders) {
    if (!records_.contains(job.key) || !isElsewhere(records_[job.key], folders)) co_return;
    auto entering = enter(job, folders);
    co_await entering;
}

QCoro::Task<RetouchRecord> RetouchExchange::prepare(JobDocument job, Folders folders) {
    RetouchRecord record{.key = job.key, .job = job.job, .outDir = absolute(folders.returned)};
    record.job.settings = {}; // long, and the job has them
    const auto write = [record, folders, out = absolute(folders.out), folder = folder_, &numbers = numbers_]() mutable {
        checkRetouchFolders(folders.out, folders.returned, folders.inbox);
        for (const QString &each : {out, record.outDir})
            if (!QDir().mkpath(each)) throw Problem("无法写入 " + each);
        QSet<QString> used = numbersIn({out, record.outDir});
        for (const QString &photo : record.job.photos) {
            const QByteArray content = readPhoto(photo), readable = readableEverywhere(content);
            // From the converted bytes, not from the file's name, so the ending fits what is
            // written.
            const QString extension = photoExtension(readable);
            const qsizetype index = record.parts.size();
            // The second photo of job K has index 1: it takes a number for the outside program and
            // the stem "pho_K_001" for the booth's own copy.
            RetouchRecord::Part part{.stem = nextNumber(numbers, record.key + ":" + QString::number(index), used),
                                     .cacheStem =
                                         QStringLiteral("pho_%1_%2").arg(record.key).arg(index, 3, 10, QChar('0'))};
            part.source = folder + "/" + part.cacheStem + extension;
            part.exported = out + "/" + part.stem + extension;
            if (content == readable)
                shareFile(photo, part.source);
            else
                replaceFile(part.source, readable);
            record.parts << part;
        }
        // Before anything is exported: if the program stops from here on, restore() finds the
        // record and marks it unsent, and the next send writes the missing files.
        writeRecord(folder, record);
        return record;
    };
    auto writing = async::inBackground(write);
    co_return co_await writing;
}

QCoro::Task<> RetouchExchange::takeFrom(QStringList files) {
    for (const QString &file : files) {
        if (isStopped_) co_return;
        if (!coming_.isSettled(file)) continue; // somebody has written to it meanwhile
        QString problem;
        try {
            auto taking = take(file);
            co_await taking;
            // Files that match no record get here too, since take() returns without an error for
            // them.
            coming_.taken({file});
            continue;
        } catch (const std::exception &error) {
            problem = "回片处理未完成，照片与任务已保留: " + Problem::of(error).text();
        }
        if (!coming_.postpone({file})) continue; // programs write for a while
        tell(problem);
        emit failed(QFileInfo(file).fileName() + "：" + problem);
    }
}

QCoro::Task<> RetouchExchange::take(QString file) {
    QString key;
    qsizetype index = 0;
    for (const RetouchRecord &record : qAsConst(records_))
        for (qsizetype i = 0; i < record.parts.size(); ++i) {
            if (!file.startsWith(record.outDir + "/") || !isRetouched(file, record.parts[i].stem)) continue;
            if (!key.isEmpty()) throw Problem("回片匹配不唯一，已保留文件");
            key = record.key;
            index = i;
        }
    if (key.isEmpty()) co_return;
    const auto inTurn = [this, file, key, index] { return takePart(file, key, index); };
    auto taking = takes_.run(key, inTurn);
    co_await taking;
}

QCoro::Task<> RetouchExchange::takePart(QString file, QString key, qsizetype index) {
    if (!records_.contains(key)) co_return;
    const auto copy = [file, stem = folder_ + "/" + records_[key].parts[index].cacheStem] {
        const QByteArray photo = readFile(file);
        // Comes before the write, so a file that fails the check doesn't replace an earlier copy.
        checkExported(photo);
        const QString path = stem + "_returned" + photoExtension(photo);
        replaceFile(path, photo);
        return path;
    };
    auto copying = async::inBackground(copy);
    const QString path = co_await copying;
    if (!records_.contains(key)) co_return; // a second file for a photo that was back
    RetouchRecord &record = records_[key];
    record.parts[index].returned = path;
    // Kept for finish(), which removes this file once the booth has used the photo.
    record.parts[index].externalReturn = file;
    record.error.clear();
    auto saving = async::inBackground([record, folder = folder_] { writeRecord(folder, record); });
    co_await saving;
    if (records_.contains(key)) finishIfBack(records_[key]);
}

void RetouchExchange::finishIfBack(const RetouchRecord &record) {
    if (!record.isBack()) return;
    // Only the key is kept: the record may be gone by the time this runs, as a send, a restore and
    // a returned file can each ask for the same finish.
    const auto inTurn = [this, key = record.key] { return finish(key); };
    async::detach(this, finishes_.run(inTurn), [this](const Problem &problem) {
        const QString status = "回片后续处理失败，可重试且无需重新修图: " + problem.text();
        tell(status);
        emit failed(status);
    });
}

QCoro::Task<> RetouchExchange::finish(QString key) {
    if (!records_.contains(key) || isStopped_) co_return;
    QStringList photos;
    for (const RetouchRecord::Part &part : qAsConst(records_[key].parts))
        photos << part.returned;
    std::exception_ptr problem;
    bool isUsed = false;
    auto giving = back_(key, photos);
    try {
        isUsed = co_await giving;
    } catch (const std::exception &error) {
        problem = std::current_exception();
        // The record stays in records_ with its error, so the next send of the job or a restart
        // tries again without new retouching.
        records_[key].error = Problem::of(error).text();
    }
    RetouchRecord record = records_[key];
    // Outside the handler, because C++ allows no co_await inside a catch block.
    if (problem) {
        auto saving = async::inBackground([record, folder = folder_] { writeRecord(folder, record); });
        co_await saving;
        std::rethrow_exception(problem);
    }
    // From here on a late file for this job finds no record, even while the files below are still
    // being removed.
    records_.remove(key);
    unsent_.remove(key);
    record.completedAt = QDateTime::currentDateTime();
    const auto clear = [record, isUsed, folder = folder_] {
        for (const RetouchRecord::Part &part : record.parts) {
            for (const QString &file : {part.exported, part.source, part.returned})
                QFile::remove(file);
            // The exported file and the booth's copies go either way; the outside program's own
            // file is removed only if back_ answered true.
            if (isUsed) QFile::remove(part.externalReturn);
        }
        QDir().mkpath(folder + "/done"); // apart, since each start reads the others
        writeRecord(folder + "/done", record);
        QFile::remove(folder + "/" + record.key + ".json");
    };
    auto clearing = async::inBackground(clear);
    co_await clearing;
    tell(QString(isUsed ? "第三方回片已保存（剩余 %1 组）" : "照片已不等修图，回片留在回片目录（剩余 %1 组）")
             .arg(records_.size()));
}

void RetouchExchange::tell(const QString &status) {
    qInfo().noquote() << "[PhotographerRetouch]" << status;
    emit told(status);
}
