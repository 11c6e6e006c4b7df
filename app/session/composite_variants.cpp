/*
 * Stores a finished print in its batch and among the event's prints, then clears away what it
 * supersedes. Both public calls queue in one chain, `turns_`, so that one print's saving and
 * clearing is done before the next begins. The frames' AI pictures are saved first, because the
 * records of the print carry their paths. New files are written before old ones are removed, so a
 * failed save leaves the earlier print where it was. A failure in one place is logged and comes
 * back as an empty path, and from these paths the callers decide what may still be removed.
 */
#include "session/composite_variants.h"

#include "base/files.h"
#include "base/json.h"
#include "base/worker.h"
#include "templates/template_json.h"

#include <QDir>

static bool isStyled(const CompositeVariants::Print &print) { return !print.look.framePictures.isEmpty(); }

// Waits for the stores and replacements that were asked for earlier; the caller gets the path, or
// the exception, of its own turn.
QCoro::Task<QString> CompositeVariants::store(Print print) {
    const auto inTurn = [this, print] { return storeNow(print); };
    co_return co_await turns_.run(inTurn);
}

void CompositeVariants::checkEvent(const Print &print) const {
    if (composites_.isDeleted(print.group.event.eventId)) throw Problem("该活动已删除，停止保存");
}

QCoro::Task<QString> CompositeVariants::storeNow(Print print) {
    AiFrames frames;
    // One frame that fails makes storeFrames() throw, so `frames` stays empty even if others were
    // saved. The kind below still follows the look: the print is stored as an AI one, only without
    // its frames.
    if (isStyled(print)) try {
            auto storing = storeFrames(print);
            frames = co_await storing;
        } catch (const std::exception &error) { // the print is as good; it only can't be changed frame by frame
            qWarning().noquote() << "[CompositeVariantPersist] AI 画框保存失败:" << error.what();
        }
    const PhotoKind kind = isStyled(print) ? PhotoKind::AiComposed : PhotoKind::Composed;
    auto inBatch = storeInBatch(print, kind, frames);
    const QString batchPath = co_await inBatch;
    // Another booth may have deleted the event under the guests: then their print lies with their photos alone, and
    // comes back with them.
    auto inEvent = storeInEvent(print, kind, frames);
    const QString eventPath = co_await inEvent;
    // Only once the event has the new print may the others of this batch go. For a styled print
    // both its own path and the plain one's are spared; a plain print comes with an empty
    // `plainPath`, so just its own stays.
    if (!eventPath.isEmpty())
        for (const PhotoGroup &place : archive_.placesOf(print.group)) {
            auto removing = composites_.removeBatchComposites(place, {eventPath, print.plainPath});
            co_await removing;
        }
    // A plain print replaces the styled one too, but only if the event took it; otherwise the
    // batch's AI print is kept.
    const bool isOnlyOne = !isStyled(print) && !eventPath.isEmpty();
    if (isOnlyOne) {
        auto clearing = archive_.clear(print.group, PhotoKind::AiComposed);
        co_await clearing;
    }
    // Three cases: a plain print in the event has no frames, so all the batch's AI pictures go; a
    // styled one with stored frames spares exactly those; a styled one whose frames failed removes
    // nothing.
    if (isOnlyOne || !frames.isEmpty()) {
        auto clearing = clearFrames(print.group, frames);
        co_await clearing;
    }

    QString path = eventPath.isEmpty() ? batchPath : eventPath;
    const bool isInAlbum = !path.isEmpty();
    // Both places have failed. An error here is not caught, so store() throws and neither the
    // record nor the tasks are touched.
    if (!isInAlbum) {
        path = lastResort_ + "/composite_" + QString::number(QDateTime::currentMSecsSinceEpoch()) + ".jpg";
        auto saving = async::inWorker([folder = lastResort_, path, jpeg = print.jpeg] {
            QDir().mkpath(folder);
            replaceFile(path, jpeg);
        });
        co_await saving;
        qWarning().noquote() << "[TemplateCompose] Fallback 保存合成图:" << path;
    }
    records_.setComposite(print.recordId, path);
    // The tasks point to the copy beside the photos if there is one, while the session's record
    // prefers the event's.
    const CaptureTaskStep step{.filePath = batchPath.isEmpty() ? path : batchPath, .fileLength = print.jpeg.size()};
    for (const QString &taskId : print.taskIds) {
        auto advancing = tasks_.advanceTask(taskId, CaptureTaskStatus::Composed, step);
        co_await advancing;
    }
    co_return isInAlbum ? path : QString();
}

QCoro::Task<QString> CompositeVariants::replaceStyled(Print print) {
    const auto inTurn = [this, print] { return replaceNow(print); };
    co_return co_await turns_.run(inTurn);
}

// Stricter than storeNow(): a frame that can't be saved or an event that doesn't take the print
// ends it with an exception, before the batch's copy is touched.
QCoro::Task<QString> CompositeVariants::replaceNow(Print print) {
    auto storing = storeFrames(print);
    const AiFrames frames = co_await storing;
    checkEvent(print);
    auto inEvent = storeInEvent(print, PhotoKind::AiComposed, frames);
    const QString path = co_await inEvent;
    if (path.isEmpty()) throw Problem("保存失败");
    // Asked again because the event may have been deleted while the print was being written.
    checkEvent(print);
    auto inBatch = storeInBatch(print, PhotoKind::AiComposed, frames);
    const QString copy = co_await inBatch;
    if (!copy.isEmpty()) { // else the earlier copy still shows the earlier frames
        auto clearing = clearFrames(print.group, frames);
        co_await clearing;
    }
    co_return path;
}

QCoro::Task<QString> CompositeVariants::storeInBatch(Print print, PhotoKind kind, AiFrames frames) {
    try {
        const NewPhoto photo{.content = print.jpeg, .kind = kind, .frames = frames};
        auto saving = archive_.save(print.group, photo);
        const SavedPhoto saved = co_await saving;
        // Spares the file just saved and clears one kind only, so a styled print leaves the plain
        // one beside it.
        auto clearing = archive_.clear(print.group, kind, {saved.path});
        co_await clearing;
        co_return saved.path;
    } catch (const std::exception &error) {
        qWarning().noquote() << "[CompositeVariantPersist] 组目录保存失败:" << error.what();
    }
    co_return QString();
}

QCoro::Task<QString> CompositeVariants::storeInEvent(Print print, PhotoKind kind, AiFrames frames) {
    const PhotoGroup &group = print.group;
    try {
        const NewComposite composite{.content = print.jpeg,
                                     .eventId = group.event.eventId,
                                     .templateId = print.design.id,
                                     .design = templateToJson(print.design),
                                     .folder = group.folder,
                                     .batch = group.batch,
                                     .variant = kind == PhotoKind::AiComposed ? QStringLiteral("ai") : QString(),
                                     .frames = frames,
                                     .capturedAt = print.capturedAt};
        auto saving = composites_.save(composite);
        co_return co_await saving;
    } catch (const std::exception &error) {
        qWarning().noquote() << "[CompositeVariantPersist] 活动目录保存失败:" << error.what();
    }
    co_return QString();
}

QCoro::Task<AiFrames> CompositeVariants::storeFrames(Print print) {
    AiFrames frames;
    for (const TemplateElement &frame : print.design.elements) {
        if (!print.look.framePictures.contains(frame.id)) continue;
        const PhotoLook::FramePicture picture = print.look.framePictures[frame.id];
        // Id and style together tell the pictures of one photo apart: frame "f1" in style "ink"
        // gives ["f1","ink"].
        const QByteArray variant = json::compact(QJsonArray{frame.id, picture.style});
        const NewPhoto photo{.content = picture.jpeg,
                             .kind = PhotoKind::AiStyle,
                             .index = slotIndexOf(frame) + 1,
                             .variant = QString::fromUtf8(variant)};
        auto saving = archive_.save(print.group, photo);
        const SavedPhoto saved = co_await saving;
        frames[frame.id] = {picture.jpeg, picture.style, saved.path};
    }
    co_return std::move(frames);
}

// An empty `keep` spares nothing. Failures end here, since the new print is already stored.
QCoro::Task<> CompositeVariants::clearFrames(PhotoGroup group, AiFrames keep) {
    QStringList files;
    for (const AiFrame &frame : keep)
        files << frame.path;
    auto clearing = archive_.clear(group, PhotoKind::AiStyle, files);
    try {
        co_await clearing;
    } catch (const std::exception &problem) { // what is left over harms nobody
        qWarning().noquote() << "[CompositeVariants] 旧 AI 画框未能清除:" << problem.what();
    }
}
