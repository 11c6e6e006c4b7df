#include "session/composite_variants.h"

#include "base/files.h"
#include "base/worker.h"

#include <QDir>

QCoro::Task<QString> CompositeVariants::store(Print print) {
    // Another guest may begin meanwhile: this print stays with the batch it belongs to.
    auto ready = folder_.group();
    const PhotoGroup group = co_await ready;
    auto inBatch = storeInBatch(group, print.jpeg);
    const QString batchPath = co_await inBatch;
    auto inEvent = storeInEvent(group, print);
    const QString eventPath = co_await inEvent;

    QString path = eventPath.isEmpty() ? batchPath : eventPath;
    if (path.isEmpty()) {
        path = QStringLiteral("%1/composite_%2.jpg").arg(lastResort_).arg(QDateTime::currentMSecsSinceEpoch());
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
    co_return path;
}

QCoro::Task<QString> CompositeVariants::storeInBatch(PhotoGroup group, QByteArray jpeg) {
    try {
        const NewPhoto print{.content = jpeg, .kind = PhotoKind::Composed};
        auto saving = archive_.save(group, print);
        const SavedPhoto saved = co_await saving;
        auto clearing = archive_.clear(group, PhotoKind::Composed, {saved.path});
        co_await clearing;
        co_return saved.path;
    } catch (const std::exception &error) {
        qWarning().noquote() << "[CompositeVariantPersist] 组目录保存失败:" << error.what();
    }
    co_return QString();
}

QCoro::Task<QString> CompositeVariants::storeInEvent(PhotoGroup group, Print print) {
    try {
        const NewComposite composite{.content = print.jpeg,
                                     .eventId = group.event.eventId,
                                     .templateId = print.templateId,
                                     .folder = group.folder,
                                     .batch = group.batch};
        auto saving = composites_.save(composite);
        const QString path = co_await saving;
        auto removing = composites_.removeBatchComposites(group.folder, group.batch, {path});
        co_await removing;
        co_return path;
    } catch (const std::exception &error) {
        qWarning().noquote() << "[CompositeVariantPersist] 活动目录保存失败:" << error.what();
    }
    co_return QString();
}
