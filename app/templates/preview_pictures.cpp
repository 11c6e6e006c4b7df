/*
 * Decodes a template's pictures on a worker and announces them when they are ready. A request goes
 * on only if the names, the assets or the size differ from the last one, so moving an element
 * costs no decoding.
 */
#include "templates/preview_pictures.h"

#include "base/worker.h"
#include "templates/slot_images.h"

#include <QDebug>
#include <QPointer>

namespace {

QStringList picturesIn(const Template &design) {
    QStringList names;
    for (const TemplateElement &element : design.elements)
        if (element.type == ElementType::Image && element.assetPath && !names.contains(*element.assetPath))
            names << *element.assetPath;
    return names;
}

QMap<QString, QImage> decoded(const TemplatePreview &preview, int longSide) {
    QMap<QString, QImage> pictures;
    for (const QString &name : picturesIn(preview.design)) {
        const AssetPicture asset = preview.assets.find(name);
        // One broken picture is just left out of the map; the others still arrive.
        try {
            if (!asset.isEmpty()) pictures[name] = smallAsset(asset, longSide, *preview.cache);
        } catch (const std::exception &) { // stays a placeholder
        }
    }
    return pictures;
}

} // namespace

void PreviewPictures::follow(const TemplatePreview &preview, int longSide) {
    const QStringList names = picturesIn(preview.design);
    if (names == names_ && preview.assets == assets_ && longSide == longSide_) return;
    names_ = names;
    assets_ = preview.assets;
    longSide_ = longSide;
    async::detach(this, load(preview, longSide),
                  [](const Problem &problem) { qWarning().noquote() << "[Template]" << problem.logged(); });
}

// The preview comes by value because the caller's may be gone before the worker ends.
QCoro::Task<> PreviewPictures::load(TemplatePreview preview, int longSide) {
    const QPointer self = this;
    const int loading = ++loading_;
    const auto work = [preview, longSide] { return decoded(preview, longSide); };
    const QMap<QString, QImage> pictures = co_await async::inWorker(work);
    // The object may have died meanwhile, so `self` is tested before any member. If loads 1 and 2
    // overlap and 1 ends last, it finds 2 in `loading_` and its pictures are dropped.
    if (!self || loading_ != loading) co_return;
    pictures_ = pictures;
    emit changed();
}
