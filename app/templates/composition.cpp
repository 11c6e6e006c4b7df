/*
 * Turns a template with its photos into a finished JPEG, and a template alone into a frame for
 * videos. Visible photo and image elements first become jobs, which hold what to decode, at which
 * size and for which elements; the jobs are decoded on several threads, and the results go into a
 * map from element index to picture. Only then does one thread paint the elements onto the canvas.
 * Those indices tie the steps together, so the element list must stay as it is from planning to
 * painting. A picture that can't be decoded is left out, but a lack of memory or an excessive size
 * ends the work with a Problem.
 */
#include "templates/composition.h"

#include "base/problem.h"
#include "pictures/jpeg_codec.h"
#include "platform/worker_pool/worker_pool.h"
#include "templates/canvas_geometry.h"
#include "templates/element_painter.h"
#include "templates/text_painter.h"

#include <QDebug>
#include <QElapsedTimer>
#include <QPainter>
#include <algorithm>
#include <atomic>
#include <numeric>
#include <thread>

namespace {

constexpr int quality = 97;
// Stands in for a template colour that is absent or unreadable, and is the card of
// drawDefaultSingle().
const QColor paper(255, 253, 243);

void log(const QString &line) { qInfo().noquote() << "[TemplateCompose]" << line; }

// One picture to decode for one or several elements.
struct PictureJob {
    QByteArray photo;   // of a slot
    AssetPicture asset; // or of a decoration
    // The element's box in canvas pixels, so that the painter needn't scale a picture that comes
    // out at just this size.
    QSize size;
    ElementType type;
    PhotoFraming framing;
    bool stretch = false;
    // Indices into the design's elements. An asset has one; a photo has one for each slot that
    // shows it alike.
    QList<int> elements;
    // Stays null after a failure, which the painter shows as an empty slot or a plain box.
    QImage picture = {};
    bool lacksMemory = false; // the picture may be fine: no reason for a print without it

    // Runs on helper threads, where an escaping exception would end the whole program, so failures
    // are kept in the job. Lack of memory is caught first, as bad_alloc is itself a
    // std::exception; picturesOf() later throws for it on the calling thread.
    void run(PictureCache &cache) {
        try {
            picture = type == ElementType::Photo ? photoForSlot(photo, size, framing)
                                                 : assetForElement(asset, size, stretch, cache);
        } catch (const std::bad_alloc &) {
            lacksMemory = true;
        } catch (const std::exception &error) {
            log(QString("图片无法使用: ") + error.what());
        }
    }
};

// An override for the element's id wins over the photo at the slot's position. A position beyond
// the list gives an empty array, and planPhotos() then makes no job.
QByteArray photoOf(const Composition &composition, const TemplateElement &element) {
    const QByteArray own = composition.imageOverrides.value(element.id);
    return own.isEmpty() ? composition.photos.value(slotIndexOf(element)) : own;
}

// Slots that show the same photo in the same way share one decoding.
void addPhotoJob(std::vector<PictureJob> &jobs, const PictureJob &job) {
    // Compares the addresses of the photo data, not the bytes, which is quick. Copies of one
    // QByteArray share their buffer and so match; equal bytes in separate buffers are merely
    // decoded twice. The job holds its own reference, so an address can't be reused meanwhile.
    const auto same = std::find_if(jobs.begin(), jobs.end(), [&](const PictureJob &other) {
        return other.type == job.type && other.photo.constData() == job.photo.constData() && other.size == job.size &&
               other.framing == job.framing;
    });
    if (same == jobs.end())
        jobs.push_back(job);
    else
        same->elements << job.elements;
}

std::vector<PictureJob> planPhotos(const Composition &composition, QSize canvas) {
    std::vector<PictureJob> jobs;
    const QList<TemplateElement> &elements = composition.design.elements;
    for (int i = 0; i < elements.size(); ++i) {
        const TemplateElement &e = elements[i];
        if (!e.visible || e.type != ElementType::Photo) continue;
        const QByteArray photo = photoOf(composition, e);
        if (photo.isEmpty()) continue;
        const PhotoFraming framing = composition.framings.value(slotIndexOf(e));
        // The size comes from elementPixelRect(), which the painter also uses for the box, so both
        // round alike.
        addPhotoJob(jobs, {photo, {}, elementPixelRect(e, canvas).size(), e.type, framing, false, {i}});
    }
    return jobs;
}

// An asset that can't be found is logged and gets no job. Its element is still painted, as a plain
// box, because its index is absent from the pictures.
std::vector<PictureJob> planAssets(const Template &design, const AssetSource &assets, QSize canvas) {
    std::vector<PictureJob> jobs;
    for (int i = 0; i < design.elements.size(); ++i) {
        const TemplateElement &e = design.elements[i];
        const QString path = e.assetPath.value_or(QString());
        if (!e.visible || e.type != ElementType::Image || path.isEmpty()) continue;
        const AssetPicture picture = assets.find(path);
        if (picture.isEmpty())
            log(QString("⚠️ image 素材无法解析: tpl=%1 el=%2 assetPath=%3").arg(design.id, e.id, path));
        else
            jobs.push_back({{}, picture, elementPixelRect(e, canvas).size(), e.type, {}, e.imageStretch, {i}});
    }
    return jobs;
}

// Counts the sizes to be produced, not those of the source files, at four bytes a pixel. A full
// 1200x1800 picture has 2.16 million pixels, so 231 of them pass and 232 don't. Photos and assets
// are checked separately, each against the whole limit. The qint64 keeps the product from
// overflowing an int.
void refuseTooMuch(const std::vector<PictureJob> &jobs) {
    constexpr qint64 mostPixels = 500'000'000; // 2 GB: more than any sensible template, less than the booth has
    qint64 pixels = 0;
    for (const PictureJob &job : jobs)
        pixels += qint64(job.size.width()) * job.size.height();
    if (pixels > mostPixels) throw Problem("模板图片过多或过大，无法合成");
}

void decodePhotos(std::vector<PictureJob> &jobs, PictureCache &cache) {
    refuseTooMuch(jobs);
    // All cores on one photo do half as much again as one core does alone, which pays off only for a few photos.
    if (jobs.size() > 5)
        return parallel_parts(int(jobs.size()), [&](int index, int) { jobs[size_t(index)].run(cache); });
    for (PictureJob &job : jobs)
        job.run(cache);
}

// Large PNG files take long, and the worker pool also serves the live picture: these have threads of their own. Qt's
// pool would do, but this runs in one of its threads, and prints that wait for each other's threads wait for ever.
void decodeAssets(std::vector<PictureJob> &jobs, PictureCache &cache) {
    refuseTooMuch(jobs);
    // The next job that nobody has taken. Each thread fetches and raises it in one atomic step, so
    // no job runs twice and the jobs themselves need no lock.
    std::atomic<size_t> next = 0;
    const auto work = [&] {
        for (size_t i = next++; i < jobs.size(); i = next++)
            jobs[i].run(cache);
    };
    // Declared after `next` and `work`, so that it is destroyed before them: a jthread joins in
    // its destructor, and until then the helpers use both by reference.
    std::vector<std::jthread> helpers;
    try {
        // The one added is the calling thread: three jobs on eight cores start two helpers. If the
        // number of cores is unknown, it is 0, and no helper starts.
        while (helpers.size() + 1 < std::min(jobs.size(), size_t(std::thread::hardware_concurrency())))
            helpers.emplace_back(work);
    } catch (const std::exception &) { // fewer threads do it as well
    }
    // The caller takes jobs too, so all get done even if no helper could be started.
    work();
}

// Accepts only the form #rrggbb. A short "#fff" or a name such as "red", which QColor would
// understand, gives the paper colour.
QColor backgroundOf(const Template &design) {
    const QString colour = design.primaryColor.value_or(QString());
    return colour.size() == 7 && colour.startsWith('#') && QColor::isValidColor(colour) ? QColor(colour) : paper;
}

QImage emptyCanvas(QSize size, const QColor &background) {
    constexpr qint64 mostPixels = 100'000'000;
    QImage canvas;
    // The limit is tested before memory is asked for; 10000x10000 just passes and takes 400 MB.
    // QImage is also null for an empty size or when the allocation fails, so the next line covers
    // all three cases.
    if (qint64(size.width()) * size.height() <= mostPixels) canvas = QImage(size, QImage::Format_RGB32);
    if (canvas.isNull()) throw Problem("模板画布过大，无法合成");
    canvas.fill(background);
    return canvas;
}

void logSlots(const Template &design, QSize canvas, const QMap<int, QImage> &pictures) {
    for (int i = 0; i < design.elements.size(); ++i) {
        const TemplateElement &e = design.elements[i];
        if (!e.visible || e.type != ElementType::Photo) continue;
        const QRect box = elementPixelRect(e, canvas);
        log(QString("📷 槽位 slot=%1 pos=(%2,%3) size=%4x%5 photo=%6")
                .arg(slotIndexOf(e))
                .arg(box.x() + box.width() / 2)
                .arg(box.y() + box.height() / 2)
                .arg(box.width())
                .arg(box.height())
                .arg(pictures.value(i).isNull() ? "✗ 缺失" : "✓"));
    }
}

// Stands in for a text only if no text element is visible and the design asks for a logo or an
// event name.
void drawFallbackTitle(QPainter &painter, const Template &design) {
    const bool hasText = std::any_of(design.elements.begin(), design.elements.end(),
                                     [](const TemplateElement &e) { return e.visible && e.type == ElementType::Text; });
    if (hasText || !(design.hasLogo || design.hasEventName)) return;
    QFont font(defaultFontFamily);
    font.setPixelSize(48);
    painter.setFont(font);
    painter.setPen(QColor(139, 115, 50));
    // drawText() takes the baseline, so adding the ascent puts the top of the line at 60.
    painter.drawText(80, 60 + painter.fontMetrics().ascent(), design.name);
}

// Tells later which element made a print late.
void logIfSlow(const TemplateElement &e, const QRect &box, qint64 milliseconds) {
    constexpr qint64 slow = 30;
    if (milliseconds < slow) return;
    const QPoint centre = box.center();
    log(QString("⏱ el[%1 %2 %3x%4 %5x%6px]=%7ms")
            .arg(e.id, e.assetPath.value_or(QString()))
            .arg(centre.x())
            .arg(centre.y())
            .arg(box.width())
            .arg(box.height())
            .arg(milliseconds));
}

// Elements that share a job get the same QImage, whose pixels are shared and not copied.
QMap<int, QImage> picturesOf(const std::vector<PictureJob> &jobs) {
    QMap<int, QImage> pictures;
    for (const PictureJob &job : jobs) {
        if (job.lacksMemory) throw Problem("内存不足，无法合成");
        for (const int element : job.elements)
            pictures[element] = job.picture;
    }
    return pictures;
}

void drawElements(QImage &canvas, const Composition &composition, const QMap<int, QImage> &pictures) {
    const QList<TemplateElement> &elements = composition.design.elements;
    QPainter painter(&canvas);
    // Only the order of painting changes here; `i` remains the index in the template, by which the
    // pictures were stored.
    for (const int i : drawingOrder(elements, composition.layerOrder)) {
        const TemplateElement &e = elements[i];
        if (!e.visible) continue;
        ElementContent content{pictures.value(i), composition.qrContents.value(e.id), {}};
        const bool isMissing = content.picture.isNull();
        // A missing image becomes a box that could hide photos, so it is cut open at every visible
        // slot, in any order of layers. One that is there is cut only where slotsCoveredBy() says
        // so, and only in the template's own order, as the other two have already settled what
        // lies above.
        if (e.type == ElementType::Image && (isMissing || composition.layerOrder == ImportTemplateLayer::Original))
            content.holes = holesBelow(elements, i, isMissing, canvas.size());
        QElapsedTimer time;
        time.start();
        drawElement(painter, e, canvas.size(), content);
        logIfSlow(e, elementPixelRect(e, canvas.size()), time.elapsed());
    }
    drawFallbackTitle(painter, composition.design);
}

} // namespace

// What comes first is painted first and so lies lowest. For photo, image, photo, text, Top gives
// 0, 2, 1, 3 and Bottom gives 1, 3, 0, 2. The partition is stable, so that elements of one group
// keep the order that the template gave them.
QList<int> drawingOrder(const QList<TemplateElement> &elements, ImportTemplateLayer order) {
    QList<int> indices(elements.size());
    std::iota(indices.begin(), indices.end(), 0);
    if (order != ImportTemplateLayer::Original)
        std::stable_partition(indices.begin(), indices.end(), [&](int i) {
            return (elements[i].type == ElementType::Photo) == (order == ImportTemplateLayer::Top);
        });
    return indices;
}

QByteArray drawPrint(const Composition &composition, PictureCache &cache) {
    QElapsedTimer time;
    time.start();
    // Made before any decoding, so that a canvas that is too large fails at once.
    QImage canvas = emptyCanvas(canvasPixelSize(composition.design), backgroundOf(composition.design));
    std::vector<PictureJob> photos = planPhotos(composition, canvas.size());
    std::vector<PictureJob> assets = planAssets(composition.design, composition.assets, canvas.size());
    decodePhotos(photos, cache);
    decodeAssets(assets, cache);
    const qint64 decoded = time.elapsed();

    QMap<int, QImage> pictures = picturesOf(photos);
    // No entry is overwritten, since an element is either a photo or an image.
    pictures.insert(picturesOf(assets));
    logSlots(composition.design, canvas.size(), pictures);
    drawElements(canvas, composition, pictures);
    const qint64 drawn = time.elapsed();
    const QByteArray jpeg = compressJpeg(canvas, quality);
    log(QString("🎉 模板合成总耗时: %1ms, 输出: %2B (解码 %3ms, 绘制 %4ms, 编码 %5ms)")
            .arg(time.elapsed())
            .arg(jpeg.size())
            .arg(decoded)
            .arg(drawn - decoded)
            .arg(time.elapsed() - drawn));
    return jpeg;
}

VideoOverlay drawVideoOverlay(Template design, const AssetSource &assets, PictureCache &cache) {
    const auto isPhoto = [](const TemplateElement &e) { return e.visible && e.type == ElementType::Photo; };
    if (std::ranges::count_if(design.elements, isPhoto) != 1) return {};
    constexpr double longest = 1024;
    const QSizeF whole = canvasPixelSize(design);
    // Only ever shrinks. A canvas of 1200x1800 is scaled by 1024/1800 to 683x1024, and the cleared
    // lowest bit makes that 682x1024.
    const double scale = std::min(1.0, longest / std::max(whole.width(), whole.height()));
    const auto even = [scale](double side) { return std::max(2, qRound(side * scale) & ~1); }; // as videos need it
    const QSize size(even(whole.width()), even(whole.height()));
    // Border widths are in pixels and would look too thick on the smaller canvas. The design was
    // passed by value, so the caller's stays unchanged.
    shrinkBorders(design, scale);
    std::vector<PictureJob> jobs = planAssets(design, assets, size);
    decodeAssets(jobs, cache);
    const QMap<int, QImage> pictures = picturesOf(jobs);

    // Needs an alpha channel, as the opening is made by clearing pixels.
    VideoOverlay overlay{QImage(size, QImage::Format_ARGB32_Premultiplied), {}};
    overlay.picture.fill(backgroundOf(design));
    QPainter painter(&overlay.picture);
    for (int i = 0; i < design.elements.size(); ++i) {
        const TemplateElement &e = design.elements[i];
        if (!e.visible) continue;
        if (e.type != ElementType::Photo) {
            const QImage picture = pictures.value(i);
            ElementContent content{picture, {}, {}};
            if (e.type == ElementType::Image) content.holes = holesBelow(design.elements, i, picture.isNull(), size);
            drawElement(painter, e, size, content);
        } else { // like the photo, the opening covers what lies below it
            const QPainterPath shape = elementShape(e, size);
            // The upright rectangle around the slot, which may be turned, cut to the picture. If
            // nothing of it is inside, the result is an empty overlay.
            overlay.slot = shape.boundingRect().toAlignedRect() & overlay.picture.rect();
            painter.save();
            painter.setRenderHint(QPainter::Antialiasing);
            // Makes pixels transparent whatever the brush, so the black doesn't show. Elements
            // later in the list still paint over the opening.
            painter.setCompositionMode(QPainter::CompositionMode_Clear);
            painter.fillPath(shape, Qt::black);
            painter.restore();
        }
    }
    painter.end();
    return overlay.slot.isEmpty() ? VideoOverlay() : overlay;
}

// Plans with the same canvas size as drawPrint(), so that the sizes agree. The pictures in the
// jobs are dropped at the end; only what the cache holds is of use later.
void prepareAssets(const Template &design, const AssetSource &assets, PictureCache &cache) {
    const QSize canvas = canvasPixelSize(design);
    std::vector<PictureJob> jobs = planAssets(design, assets, canvas);
    if (jobs.empty()) return;
    decodeAssets(jobs, cache);
    log(QString("🔥 素材预热完成 %1 个元素 (画布 %2x%3)").arg(jobs.size()).arg(canvas.width()).arg(canvas.height()));
}

QByteArray drawDefaultSingle(const QByteArray &photo) {
    const QRect place(90, 216, 1020, 1260);
    QImage canvas = emptyCanvas({1200, 1800}, paper);
    QPainter painter(&canvas);
    // Not caught here, unlike in a PictureJob: without its photo this card would be pointless.
    painter.drawImage(place.topLeft(), photoForSlot(photo, place.size(), {}));
    painter.setPen(QPen(QColor(200, 180, 100), 4, Qt::SolidLine, Qt::SquareCap, Qt::MiterJoin)); // half of it outside
    painter.drawRect(place);
    painter.end();
    return compressJpeg(canvas, quality);
}
