#include "templates/template_compose.h"

#include "base/worker.h"
#include "templates/canvas_geometry.h"

#include <QDebug>
#include <algorithm>

namespace {

void log(const QString &line) { qInfo().noquote() << "[TemplateCompose]" << line; }

int previewDpi(const Template &design, int longEdge) {
    const QSizeF inches = canvasInches(design);
    return std::max(1, int(longEdge / std::max(inches.width(), inches.height())));
}

} // namespace

Template TemplateCompose::atPrintResolution(Template design) const {
    const int printerDpi = printerDpi_(design);
    const int dpi = guardedDpi(design, printerDpi);
    if (dpi == design.dpi) return design;
    const QSize before = canvasPixelSize(design);
    const int wanted = std::exchange(design.dpi, dpi);
    const QSize after = canvasPixelSize(design);
    log(QString("🔍 合成画布分辨率保护: 模板 dpi=%1 → dpi=%2（打印档可识别 DPI=%3） 画布 %4x%5 → %6x%7px")
            .arg(wanted)
            .arg(dpi)
            .arg(printerDpi)
            .arg(before.width())
            .arg(before.height())
            .arg(after.width())
            .arg(after.height()));
    return design;
}

AssetSource TemplateCompose::assetsFor(const Template &design, AssetSource more) const {
    for (const TemplateElement &element : design.elements) {
        const TemplateAsset *asset = templates_.findAsset(element.assetPath.value_or(QString()));
        if (asset && !more.pictures.contains(asset->id)) more.pictures[asset->id] = asset->bytes;
    }
    return more;
}

QCoro::Task<QByteArray> TemplateCompose::composeWithTemplate(Composition composition, int previewLongEdge) {
    co_await templates_.ensureLoaded();
    co_await fonts_.prewarmFonts();
    Template &design = composition.design;
    composition.assets = assetsFor(design, composition.assets);
    for (TemplateElement &element : design.elements)
        element.fontFamily = fonts_.resolveFamily(element.fontFamily);
    if (previewLongEdge > 0)
        design.dpi = previewDpi(design, previewLongEdge);
    else
        design = atPrintResolution(design);

    const auto work = [composition, this] { return drawPrint(composition, cache_); };
    co_return co_await async::inWorker(work);
}

QCoro::Task<QByteArray> TemplateCompose::composeDefaultSingle(QByteArray photo) {
    return async::inWorker([photo] { return drawDefaultSingle(photo); });
}

QCoro::Task<> TemplateCompose::prewarmTemplateAssets(Template design) {
    if (prewarming_) co_return;
    prewarming_ = true;
    try {
        co_await templates_.ensureLoaded();
        design = atPrintResolution(design);
        const auto work = [design, assets = assetsFor(design, {}), this] { prepareAssets(design, assets, cache_); };
        co_await async::inWorker(work);
    } catch (const std::exception &error) {
        log(QString("⚠️ 素材预热失败（不影响拍摄）: ") + error.what());
    }
    prewarming_ = false;
}
