/*
 * Saves the finished prints of an event, finds them again and removes those of a batch that are no
 * longer wanted. save() tries the event's own folder and then the common fallback; in each,
 * saveIn() gets the number, writes the photo info and then the picture. Searching and removing go
 * through the same folders and tell events apart by manifests and photo info. Slow file work runs
 * in a worker or through the writer, so saveIn() asks again whether the event still exists after
 * waiting for its number.
 */
#include "events/composite_store.h"

#include "base/worker.h"
#include "events/event_paths.h"
#include "events/gallery_sidecars.h"
#include "events/photo_number_mark.h"

#include <QDir>
#include <QDirIterator>

namespace {

void log(const QString &line) { qInfo().noquote() << line; }

// The dot belongs to the extension and the comparison minds the case: ".JPG" and ".jpeg" are
// refused.
bool isCompositeExtension(const QString &extension) {
    return QStringList{".jpg", ".png", ".webp", ".heic", ".gif"}.contains(extension);
}

void makeFolder(const QString &folder, const QString &eventId) {
    QDir().mkpath(folder + "/.photo-info");
    if (readEventManifest(folder) != EventManifest{eventId, {}}) writeEventManifest(folder, {eventId, {}});
}

// Everything below `folder` except what lies in the subfolders of other events.
QStringList filesOfEvent(const QString &folder, const QString &eventId) {
    QStringList found;
    const auto collect = [&](const QString &from, QDirIterator::IteratorFlag depth) {
        QDirIterator files(from, QDir::Files, depth);
        while (files.hasNext())
            found << files.next();
    };
    // Files lying directly in the folder may belong to any event, and the callers sort them out. A
    // subfolder is judged by its own manifest, and one without a manifest is searched as well.
    collect(folder, QDirIterator::NoIteratorFlags);
    QDirIterator below(folder, QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks);
    while (below.hasNext()) {
        const QString path = below.next();
        const auto event = readEventManifest(path);
        if (!event || event->eventId == eventId) collect(path, QDirIterator::Subdirectories);
    }
    return found;
}

bool isPrintOf(const QString &eventId, const QString &path) {
    const QString extension = path.mid(path.lastIndexOf('.')).toLower();
    if (!isPhotoExtension(extension) && extension != ".gif") return false;
    // The folder named after the event's id proves it. Elsewhere the photo info decides, and a
    // picture without info or without an event counts for whichever event is asked about.
    if (path.contains("/" + sha256Hex(eventId) + "/")) return true;
    const auto info = readPhotoInfo(path); // from a release that kept all events side by side
    return !info || info->eventId.isEmpty() || info->eventId == eventId;
}

void removeComposites(const QStringList &folders, const QString &eventId, const GroupReference &group,
                      const QStringList &keep) {
    // While this is empty nothing is skipped by its number, and the choice rests on the group
    // reference alone.
    QString number;
    try {
        const auto record = readBatchRecord(group.folder, group.batch);
        if (record && record->version() >= 3) number = record->text("compositeNumber");
    } catch (const std::exception &) { // then every print is looked at
    }
    for (const QString &folder : folders)
        for (const QString &sidecar : filesOfEvent(folder, eventId)) {
            if (!sidecar.endsWith(".groupdir")) continue;
            // Cuts off ".groupdir", nine characters: a.jpg.groupdir leads to a.jpg.
            const QString photo = sidecar.chopped(9);
            const auto name = PhotoName::parse(QFileInfo(photo).fileName());
            if (name && !number.isEmpty() && name->number != number) continue; // spares reading thousands of them
            // The paths in keep must be cleaned already, or a print to be kept would not be
            // recognised and would be deleted.
            if (keep.contains(QDir::cleanPath(photo)) || GallerySidecars::readGroupReference(photo) != group) continue;
            // The search goes by the .groupdir file, so the photo is removed before it: the other
            // way round, an interruption could leave a photo that no later run finds.
            for (const char *ending : {"", ".groupdir", ".aiframes.json"})
                QFile::remove(photo + ending);
            log("[GalleryService] 🧹 已删除本批次旧合成图: " + photo);
        }
}

} // namespace

void CompositeStore::checkEvent(const QString &eventId) const {
    if (events_.isDeleted(eventId)) throw std::runtime_error("该活动已删除，停止保存");
    if (!events_.find(eventId)) throw std::runtime_error("活动不存在或已删除");
}

QStringList CompositeStore::foldersOf(const QString &eventId) const {
    const Event *const event = events_.find(eventId);
    // Prints may lie in the fallback although the event has a folder of its own, so both are
    // returned, the preferred one first. An unknown event has the fallback alone.
    const QString own = event ? compositeFolderOf(*event) : QString();
    return own.isEmpty() ? QStringList{fallback_} : QStringList{own, fallback_};
}

QCoro::Task<QString> CompositeStore::save(NewComposite composite) {
    if (!isCompositeExtension(composite.extension)) throw std::runtime_error("不支持的成片格式");
    co_await events_.load();
    checkEvent(composite.eventId);
    QString problem;
    // If the own folder fails, say because its disk is gone, the problem is remembered and the
    // fallback is tried; success there returns the path and reports the problem. If the last
    // folder fails too, the exception below the loop carries its reason.
    for (const QString &shared : foldersOf(composite.eventId)) {
        const QString folder = shared + "/" + sha256Hex(composite.eventId); // two events may have the same one
        try {
            auto saving = saveIn(folder, composite);
            const QString path = co_await saving;
            if (!problem.isEmpty()) folders_.setProblem(folder, problem);
            co_return path;
        } catch (const PhotoNumberConflict &) {
            // The number doesn't depend on the folder tried here, so another folder can't help and
            // the caller gets the conflict itself.
            throw;
        } catch (const std::exception &error) {
            problem = QString::fromUtf8(error.what());
            log("[EventService] ⚠️ 合成图无法保存到 " + folder + ": " + problem);
        }
    }
    throw std::runtime_error(("合成图保存失败：" + problem).toStdString());
}

QCoro::Task<QString> CompositeStore::saveIn(QString folder, NewComposite composite) {
    auto numbering = numbersFor(composite);
    const PhotoNumbering::PrintNumbers numbers = co_await numbering;
    checkEvent(composite.eventId); // it may have been deleted meanwhile

    const QString path =
        folder + "/" +
        (numbers.number.isEmpty()
             ? nameWithoutNumber(composite.batch.isEmpty() ? batchIdOf(QDateTime::currentDateTime()) : composite.batch,
                                 PhotoKind::Composed, 1, composite.variant, composite.extension)
             : PhotoName{numbers.number, 1, effectCode(composite.variant), composite.extension}.text());
    PhotoInfo info;
    info.isEventComposite = true;
    info.eventId = composite.eventId;
    info.number = numbers.number;
    info.sourceNumber = composite.batch.isEmpty() ? QString() : numbers.sourceNumber;
    info.printNumber = numbers.print ? numbers.print->number : QString();
    info.templateId = composite.templateId;
    info.capturedAt = composite.capturedAt.value_or(QDateTime::currentMSecsSinceEpoch());
    info.batch = composite.batch;
    info.groupFolder = composite.folder;
    info.variant = composite.variant;
    info.identityKey = composite.identityKey;

    const auto prepare = [=, eventId = composite.eventId, content = composite.content]() -> std::optional<QByteArray> {
        const auto present = readPhotoInfo(path);
        // The same import with the same template already lies there, so nothing is written or
        // announced and its path is returned. An empty file doesn't count and is written anew.
        const bool isSameImport = present && !info.identityKey.isEmpty() && QFileInfo(path).size() > 0 &&
                                  present->identityKey == info.identityKey && present->templateId == info.templateId;
        if (isSameImport) return {};
        makeFolder(folder, eventId);
        // The number is embedded in .jpg files only, and a picture that already carries one is
        // left as it is.
        const bool needsMark = numbers.print && path.endsWith(".jpg") && !readPhotoNumber(content);
        return needsMark ? embedPhotoNumber(*numbers.print, content) : content;
    };
    auto preparing = async::inWorker(prepare);
    const std::optional<QByteArray> content = co_await preparing;
    if (!content) co_return path;
    if (!numbers.number.isEmpty()) {
        // The info goes first, so whoever sees the new picture can already find its event and
        // number. Without a number no info is written, and isPrintOf() then goes by the folder.
        auto describing = writer_.write(photoInfoFile(path), toJson(info));
        co_await describing;
    }
    auto writing = writer_.write(path, *content);
    co_await writing;
    log("[EventService] 合成图已保存: " + path);
    emit compositeSaved(composite.eventId, path);
    co_return path;
}

// Without a number a print still has to be saved; only a wrong one is refused.
QCoro::Task<PhotoNumbering::PrintNumbers> CompositeStore::numbersFor(NewComposite composite) {
    try {
        // A print of a batch is numbered through its group's folder and batch; a single picture
        // through its content, event and identity key.
        if (!composite.batch.isEmpty()) {
            auto numbering = numbering_.numberOfPrint(composite.folder, composite.batch, composite.content);
            co_return co_await numbering;
        }
        auto numbering = numbering_.numberOfPicture(composite.content, composite.eventId, composite.identityKey);
        const PhotoNumber number = co_await numbering;
        PhotoNumbering::PrintNumbers numbers;
        numbers.number = number.number;
        numbers.print = number;
        co_return numbers;
    } catch (const PhotoNumberConflict &) {
        throw;
    } catch (const std::exception &error) {
        log(QStringLiteral("[EventService] 照片编号分配失败，使用兼容文件名: ") + error.what());
    }
    co_return PhotoNumbering::PrintNumbers();
}

QCoro::Task<> CompositeStore::removeBatchComposites(QString folder, BatchId batch, QStringList keep) {
    if (batch.isEmpty()) {
        log("[GalleryService] ⏭ 无批次号，跳过旧合成图清理（保护历史记录）");
        co_return;
    }
    // Brought into the form that removeComposites() compares: /a//b.jpg becomes /a/b.jpg.
    for (QString &path : keep)
        path = QDir::cleanPath(path);
    auto reading = async::inWorker([folder] { return readEventManifest(folder); });
    const auto event = co_await reading;
    if (!event) co_return;
    // The folders are looked up here, before the worker starts, so that it needs no access to the
    // store's events.
    const auto remove = [eventId = event->eventId, folders = foldersOf(event->eventId),
                         group = GroupReference{folder, batch},
                         keep] { removeComposites(folders, eventId, group, keep); };
    auto removing = async::inWorker(remove);
    co_await removing;
}

QCoro::Task<QStringList> CompositeStore::compositesOf(QString eventId) {
    const auto search = [eventId, folders = foldersOf(eventId)] {
        QStringList found;
        for (const QString &folder : folders)
            for (const QString &path : filesOfEvent(folder, eventId))
                if (isPrintOf(eventId, path)) found << path;
        found.sort();
        return found;
    };
    return async::inWorker(search);
}
