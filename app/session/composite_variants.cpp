#include "session/composite_variants.h"

#include "ai_styles/ai_frames.h"
#include "base/files.h"
#include "base/json.h"
#include "base/worker.h"

#include <QDir>

static bool isStyled(const CompositeVariants::Print &print) { return !print.look.framePictures.isEmpty(); }

QCoro::Task<QString> CompositeVariants::store(Print print) {
    const auto inTurn = [this, print] { return storeNow(print); };
    co_return co_await turns_.run(inTurn);
}

QCoro::Task<> CompositeVariants::countCopies(QString recordId, QFuture<QString> stored, int copies) {
    records_.addPrints(recordId, copies);
    const QString path = co_await stored;
    if (path.isEmpty()) co_return;
    auto counting = sidecars_.addPrintedCount(path, copies);
    co_await counting;
}

QCoro::Task<QString> CompositeVariants::storeNow(Print print) {
    auto inBatch = storeInBatch(print);
    const QString batchPath = co_await inBatch;
    auto inEvent = storeInEvent(print);
    const QString eventPath = co_await inEvent;
    if (isStyled(print)) {
        auto besideBoth = storeFrames(print, {batchPath, eventPath});
        co_await besideBoth;
    }

    QString path = eventPath.isEmpty() ? batchPath : eventPath;
    const bool isInAlbum = !path.isEmpty();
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
    const CaptureTaskStep step{.filePath = batchPath.isEmpty() ? path : batchPath, .fileLength = print.jpeg.size()};
    for (const QString &taskId : print.taskIds) {
        auto advancing = tasks_.advanceTask(taskId, CaptureTaskStatus::Composed, step);
        co_await advancing;
    }
    co_return isInAlbum ? path : QString();
}

QCoro::Task<QString> CompositeVariants::storeInBatch(Print print) {
    try {
        const PhotoKind kind = isStyled(print) ? PhotoKind::AiComposed : PhotoKind::Composed;
        const NewPhoto photo{.content = print.jpeg, .kind = kind};
        auto saving = archive_.save(print.group, photo);
        const SavedPhoto saved = co_await saving;
        auto clearing = archive_.clear(print.group, kind, {saved.path});
        co_await clearing;
        co_return saved.path;
    } catch (const std::exception &error) {
        qWarning().noquote() << "[CompositeVariantPersist] 组目录保存失败:" << error.what();
    }
    co_return QString();
}

QCoro::Task<QString> CompositeVariants::storeInEvent(Print print) {
    const PhotoGroup &group = print.group;
    try {
        const NewComposite composite{.content = print.jpeg,
                                     .eventId = group.event.eventId,
                                     .templateId = print.templateId,
                                     .folder = group.folder,
                                     .batch = group.batch,
                                     .variant = isStyled(print) ? QStringLiteral("ai") : QString()};
        auto saving = composites_.save(composite);
        const QString path = co_await saving;
        for (const PhotoGroup &place : archive_.placesOf(group)) {
            auto removing = composites_.removeBatchComposites(place, {path, print.plainPath});
            co_await removing;
        }
        co_return path;
    } catch (const std::exception &error) {
        qWarning().noquote() << "[CompositeVariantPersist] 活动目录保存失败:" << error.what();
    }
    co_return QString();
}

// Without them the print is as good; it only can't be changed frame by frame.
QCoro::Task<> CompositeVariants::storeFrames(Print print, QStringList paths) {
    try {
        QMap<QString, AiFrame> frames;
        QStringList files;
        for (const TemplateElement &frame : print.frames) {
            if (!print.look.framePictures.contains(frame.id)) continue;
            const PhotoLook::FramePicture picture = print.look.framePictures[frame.id];
            const QByteArray variant = json::compact(QJsonArray{frame.id, picture.style});
            const NewPhoto photo{.content = picture.jpeg,
                                 .kind = PhotoKind::AiStyle,
                                 .index = slotIndexOf(frame) + 1,
                                 .variant = QString::fromUtf8(variant)};
            auto saving = archive_.save(print.group, photo);
            const SavedPhoto saved = co_await saving;
            frames[frame.id] = {saved.path, picture.style};
            files << saved.path;
        }
        paths.removeAll(QString());
        const auto note = [paths, frames] {
            for (const QString &path : paths)
                writeAiFrames(path, frames);
        };
        auto noting = async::inOwnThread(note);
        co_await noting;
        auto clearing = archive_.clear(print.group, PhotoKind::AiStyle, files);
        co_await clearing;
    } catch (const std::exception &error) {
        qWarning().noquote() << "[CompositeVariantPersist] AI 画框保存失败:" << error.what();
    }
}
