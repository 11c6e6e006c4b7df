/*
 * Gathers what a print, a preview or a video overlay needs and leaves the drawing to a worker. The
 * template paths wait until the templates are loaded, pass the design through asPrinted() and copy
 * it with its pictures into the work. The workers reach cache_ through `this`, so the object must
 * outlive them; what one of them has decoded can serve the next.
 */
#include "templates/template_compose.h"

#include "base/worker.h"
#include "pictures/photo_codec.h"
#include "templates/canvas_geometry.h"

#include <QDebug>
#include <algorithm>

namespace {

void log(const QString &line) { qInfo().noquote() << "[TemplateCompose]" << line; }

// Paper of 4 by 6 inches with a long edge of 600 gives 600 / 6 = 100 dpi. The fraction is cut off,
// so the preview may come out slightly shorter than asked, and the result is at least 1.
int previewDpi(const Template &design, int longEdge) {
    const QSizeF inches = canvasInches(design);
    return std::max(1, int(longEdge / std::max(inches.width(), inches.height())));
}

// Tells later why a print looks coarse.
void logQuality(const Composition &composition) {
    QStringList sources;
    for (const QByteArray &photo : composition.photos) {
        try {
            const QSize size = photoSize(photo);
            sources << QString("%1x%2").arg(size.width()).arg(size.height());
        } catch (const std::exception &) {
            sources << QString("unknown/%1B").arg(photo.size());
        }
    }
    const Template &design = composition.design;
    const QSize canvas = canvasPixelSize(design);
    qInfo().noquote() << QString("[ComposeQuality] template=%1 canvas=%2x%3 dpi=%4 sources=[%5]")
                             .arg(design.id)
                             .arg(canvas.width())
                             .arg(canvas.height())
                             .arg(design.dpi)
                             .arg(sources.join(','));
}

// The factor needs the old resolution, so the borders come first: from 300 to 100 dpi they shrink
// to a third.
Template shrunk(Template design, int dpi) {
    shrinkBorders(design, double(dpi) / design.dpi);
    design.dpi = dpi;
    return design;
}

void logResolution(const Template &design, int wanted) {
    if (design.dpi == wanted) return;
    const QSize canvas = canvasPixelSize(design);
    log(QString("🔍 合成画布分辨率保护: 模板 dpi=%1 → dpi=%2 画布 %3x%4px")
            .arg(wanted)
            .arg(design.dpi)
            .arg(canvas.width())
            .arg(canvas.height()));
}

} // namespace

// Works on its own copy. The printer is asked with the fonts already replaced, and guardedDpi()
// has the last word on the resolution.
Template TemplateCompose::asPrinted(Template design) const {
    for (TemplateElement &element : design.elements)
        element.fontFamily = fonts_.resolveFamily(element.fontFamily);
    design.dpi = guardedDpi(design, printerDpi_(design));
    return design;
}

QCoro::Task<QByteArray> TemplateCompose::composeWithTemplate(Composition composition, int previewLongEdge) {
    co_await templates_.ensureLoaded();
    co_await fonts_.prewarmFonts();
    // A reference into composition, so the changes to design below also reach the worker.
    Template &design = composition.design;
    AssetSource assets = templates_.assetsOf(design);
    // Under a name that both have, the picture brought along replaces the library's.
    assets.pictures.insert(composition.assets.pictures);
    composition.assets = assets;
    // Kept for the log, since asPrinted() overwrites it.
    const int wanted = design.dpi;
    design = asPrinted(design);
    if (previewLongEdge > 0) design = shrunk(design, previewDpi(design, previewLongEdge));
    // A preview passes its own resolution as the wanted one, so logResolution() finds no
    // difference and stays silent.
    logResolution(design, previewLongEdge > 0 ? design.dpi : wanted);

    const auto work = [composition, previewLongEdge, this] {
        if (previewLongEdge <= 0) logQuality(composition);
        return drawPrint(composition, cache_);
    };
    co_return co_await async::inWorker(work);
}

QCoro::Task<QByteArray> TemplateCompose::composeDefaultSingle(QByteArray photo) {
    return async::inWorker([photo] { return drawDefaultSingle(photo); });
}

QCoro::Task<VideoOverlay> TemplateCompose::videoOverlay(Template design) {
    co_await templates_.ensureLoaded();
    co_await fonts_.prewarmFonts();
    const int dpi = design.dpi;
    design = asPrinted(design);
    // asPrinted() is used here for its fonts; the resolution it chose for the printer is undone.
    design.dpi = dpi; // no printer takes part
    const auto work = [design, assets = templates_.assetsOf(design), this] {
        return drawVideoOverlay(design, assets, cache_);
    };
    VideoOverlay overlay = co_await async::inWorker(work);
    const QRect &slot = overlay.slot;
    if (!slot.isEmpty())
        log(QString("🎬 录像模板覆盖层: %1 canvas=%2x%3 slot=(%4,%5,%6,%7)")
                .arg(design.name)
                .arg(overlay.picture.width())
                .arg(overlay.picture.height())
                .arg(slot.x())
                .arg(slot.y())
                .arg(slot.width())
                .arg(slot.height()));
    co_return std::move(overlay);
}

QCoro::Task<> TemplateCompose::prewarmTemplateAssets(Template design) {
    // While one template is being prepared, a call for another returns at once and prepares
    // nothing.
    if (prewarming_) co_return;
    prewarming_ = true;
    try {
        co_await templates_.ensureLoaded();
        design = asPrinted(design);
        const auto work = [design, assets = templates_.assetsOf(design), this] {
            prepareAssets(design, assets, cache_);
        };
        co_await async::inWorker(work);
    } catch (const std::exception &error) {
        log(QString("⚠️ 素材预热失败（不影响拍摄）: ") + error.what());
    }
    // Reached after a caught failure too; if the flag stayed set, each later call would return at
    // once.
    prewarming_ = false;
}
