/*
 * Prepares a reference picture for the AI and makes a template of the picture that comes back. On
 * the way out, fitImageToAspect() crops and shrinks the file and compressReference() packs the
 * result. On the way back, templateFromAi() has cutOutAiSlots() clear the openings and widen the
 * photo regions, and only then lets buildAiTemplate() place the elements, so that photos and holes
 * match. Regions are fractions of the canvas and become pixels only for work on a picture.
 */
#include "templates/ai_template.h"

#include "base/problem.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"
#include "templates/inside/card_copy.h"
#include "templates/inside/pixel_areas.h"
#include "templates/png_file.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

// From the header only: nobody may fill the memory with an innocent looking file.
QSize sizeOf(const QByteArray &file) {
    constexpr qint64 mostBytes = 20 << 20, mostPixels = 24'000'000;
    constexpr int longestSide = 12'000;
    const bool isKnown = file.startsWith("\xFF\xD8") || file.startsWith("\x89PNG");
    if (!isKnown || file.size() < 8 || file.size() > mostBytes) throw Problem("请选择 20MB 以内的 JPEG 或 PNG 参考图");
    QSize size;
    // A header that can't be read leaves the size empty, which the next check refuses with the
    // same message as a picture that is too large.
    try {
        size = photoSize(file);
    } catch (const std::exception &) {
    }
    // Both limits are needed: 24000 x 1000 is just within 24 million pixels, but its side is too
    // long. The product is taken in 64 bits, as the sides aren't limited yet.
    if (size.isEmpty() || qint64(size.width()) * size.height() > mostPixels ||
        std::max(size.width(), size.height()) > longestSide)
        throw Problem("参考图不能超过 2400 万像素或单边 12000 像素");
    return size;
}

// Every pixel that a region touches.
QRect pixelsOf(const QRectF &region, QSize picture) {
    // Rounded outwards: in a picture 1000 wide, 0.1004 to 0.2996 covers columns 100 to 299.
    const QPoint from(int(std::floor(region.left() * picture.width())),
                      int(std::floor(region.top() * picture.height())));
    const QPoint to(int(std::ceil(region.right() * picture.width())),
                    int(std::ceil(region.bottom() * picture.height())));
    // QRect's second corner is inclusive, hence the point less. The intersection takes back what
    // rounding adds at the far edge, where isValidRegion() lets a region end slightly above 1.
    return QRect(from, to - QPoint(1, 1)) & QRect({}, picture);
}

// The largest rectangle of the wanted shape in the middle of the part. Of 400 x 300 with aspect 1
// it keeps 300 x 300, 50 pixels from the left. An aspect of 0 or less keeps the whole part.
QRect middleOfShape(const QRect &part, double aspect) {
    QSize size = part.size();
    if (aspect <= 0) return part;
    if (aspect < double(size.width()) / size.height())
        size.setWidth(std::max(1, int(std::lround(size.height() * aspect))));
    else
        size.setHeight(std::max(1, int(std::lround(size.width() / aspect))));
    return {part.topLeft() + QPoint((part.width() - size.width()) / 2, (part.height() - size.height()) / 2), size};
}

// Shared by both searches for an opening, so that the second judges pixels as the first did.
constexpr AreaColour light{.lowest = 228, .spread = 24};

// The middle half in each direction: a box 100 wide gives 50 columns from the 25th on. Rounding up
// keeps at least one pixel of a box that is one pixel wide.
QRect middleOf(const QRect &box) {
    return {box.x() + box.width() / 4, box.y() + box.height() / 4, (box.width() + 1) / 2, (box.height() + 1) / 2};
}

// The marked box, and what lies of its opening just outside. Where the light goes on for longer, the operator has drawn
// the line.
QRect withWholeOpening(const QImage &picture, const QRect &marked) {
    // A fiftieth of the longer side, so 36 pixels at 1800.
    const int near = std::max(picture.width(), picture.height()) / 50;
    const QRect window = marked.adjusted(-near, -near, near, near) & picture.rect();
    const PixelAreas areas(picture, window, light);
    const int opening = areas.nearestToMiddle(middleOf(marked));
    if (opening < 0) throw Problem("照片区域未识别到干净的浅色开口，请检查生成图并调整照片框");
    const QRect &found = areas.area(opening).box;
    QRect box = marked;
    // A side moves only outwards, and only if the area ends before the window does. With the
    // marked left at 100 and the window's at 64, an area from 90 moves it to 90; one from 64 or
    // from 110 leaves it at 100.
    if (found.left() > window.left()) box.setLeft(std::min(found.left(), box.left()));
    if (found.top() > window.top()) box.setTop(std::min(found.top(), box.top()));
    if (found.right() < window.right()) box.setRight(std::max(found.right(), box.right()));
    if (found.bottom() < window.bottom()) box.setBottom(std::max(found.bottom(), box.bottom()));
    return box;
}

// One pixel more on each side.
std::vector<uchar> grown(const std::vector<uchar> &mask, int width) {
    // First sideways, then up and down over the widened rows, so that one set pixel becomes a
    // block of 3 x 3.
    std::vector<uchar> wide = mask, all = mask;
    const size_t row = size_t(width), end = mask.size();
    for (size_t line = 0; line < end; line += row)
        for (size_t i = line + 1; i + 1 < line + row; ++i)
            wide[i] = mask[i - 1] | mask[i] | mask[i + 1];
    // The first and last rows have no neighbour on one side and stay as they were; callers need a
    // margin around what shall grow.
    for (size_t i = row; i + row < end; ++i)
        all[i] = wide[i - row] | wide[i] | wide[i + row];
    return all;
}

// Around an opening lies a seam, neither white nor ornament, which would shine as a broken line beside every photo.
void clearSeam(QImage &picture, QRect box) {
    // Two pixels for the two growths below, and a third because grown() doesn't widen into the
    // outermost rows and columns.
    constexpr int seam = 3;
    box = box.adjusted(-seam, -seam, seam, seam) & picture.rect();
    // Needs 32 bits a pixel with plain alpha; cutOutAiSlots() has converted the picture.
    const auto rowOf = [&](int y) { return reinterpret_cast<QRgb *>(picture.scanLine(box.y() + y)) + box.x(); };
    std::vector<uchar> open;
    open.reserve(size_t(box.width()) * size_t(box.height()));
    for (int y = 0; y < box.height(); ++y)
        std::transform(rowOf(y), rowOf(y) + box.width(), std::back_inserter(open),
                       [](QRgb pixel) { return uchar(qAlpha(pixel) == 0); });
    // The first ring around the transparent pixels vanishes, the second keeps half its alpha, so
    // the edge ends softly.
    const std::vector<uchar> gone = grown(open, box.width()), half = grown(gone, box.width());
    for (int y = 0; y < box.height(); ++y) {
        QRgb *const row = rowOf(y);
        const size_t first = size_t(y) * size_t(box.width());
        for (int x = 0; x < box.width(); ++x) {
            const size_t at = first + size_t(x);
            const int alpha = gone[at] ? 0 : half[at] ? qAlpha(row[x]) / 2 : qAlpha(row[x]);
            // Only the alpha byte is replaced. In ARGB32 the colours aren't multiplied by it, so
            // they can stay.
            row[x] = (row[x] & 0xFFFFFF) | QRgb(alpha) << 24;
        }
    }
}

TemplateElement elementAt(const QRectF &region, ElementType type, const QString &id) {
    TemplateElement element;
    element.id = id;
    element.type = type;
    element.x = region.center().x();
    element.y = region.center().y();
    element.w = region.width();
    element.h = region.height();
    return element;
}

TemplateElement textAt(const QRectF &region, const QString &text, double size, const QString &id) {
    TemplateElement element = elementAt(region, ElementType::Text, id);
    element.text = text.trimmed();
    element.fontSize = size;
    element.fontColor = 0xFF302838;
    element.bold = true;
    element.textAlign = TextAlign::Center;
    return element;
}

} // namespace

QImage fitImageToAspect(const QByteArray &file, const PictureFit &fit) {
    const QSize size = sizeOf(file);
    if (fit.part && !isValidRegion(*fit.part)) throw Problem("参考图裁切区域无效");
    // Worked out in pixels of the full picture; everything from here on is multiplied by the
    // scale.
    const QRect part = middleOfShape(fit.part ? pixelsOf(*fit.part, size) : QRect({}, size), fit.aspect);

    // A JPEG is read at the size at which it is needed.
    const double scale = std::min(1.0, double(fit.longSide) / std::max(part.width(), part.height()));
    QImage picture;
    try {
        // The limit is for the whole picture, though only the part must fit longSide. Of 6000 x
        // 4000 with aspect 1 and 2048, the part is 4000 x 4000, the scale 0.512 and the decoded
        // side 3072. The tiny subtraction keeps a rounding error from lifting a whole number to
        // the next.
        picture = decodePhoto(file, int(std::ceil(std::max(size.width(), size.height()) * scale - 1e-6)));
    } catch (const std::exception &) {
        throw Problem("图片无法解码，请换一张 JPEG 或 PNG");
    }
    const QSize wanted(std::max(1, int(std::lround(part.width() * scale))),
                       std::max(1, int(std::lround(part.height() * scale))));
    // The decoded picture may be a pixel smaller than reckoned. Size and corner are held inside
    // it, since QImage::copy() would fill what lies beyond with zeros.
    const QSize kept = wanted.boundedTo(picture.size());
    const QPoint corner(std::min(int(std::lround(part.x() * scale)), picture.width() - kept.width()),
                        std::min(int(std::lround(part.y() * scale)), picture.height() - kept.height()));
    if (kept == picture.size()) return overWhite(picture);
    return overWhite(picture.copy({corner, kept}));
}

QByteArray compressReference(const QImage &picture) {
    constexpr qint64 mostBytes = 4 << 20;
    // The lower quality is tried only if the better one exceeds 4 MiB.
    for (const int quality : {90, 75})
        if (const QByteArray jpeg = compressJpeg(picture, quality); jpeg.size() <= mostBytes) return jpeg;
    throw Problem("参考图压缩后仍超过 4MB，请减小图片");
}

QImage cutOutAiSlots(QImage picture, QList<QRectF> &photos) {
    if (photos.isEmpty() || !std::all_of(photos.begin(), photos.end(), isValidRegion))
        throw Problem("照片区域无效，无法生成透明模板");
    // Openings need an alpha channel, and clearSeam() writes to the pixels as QRgb. The check for
    // null comes afterwards, so it also catches a failed conversion.
    picture.convertTo(QImage::Format_ARGB32);
    if (picture.isNull()) throw Problem("生成图片无法解码");
    const QSizeF size = picture.size();
    for (QRectF &photo : photos) {
        const QRect marked = pixelsOf(photo, picture.size()), box = withWholeOpening(picture, marked);
        // Searched again within the final box alone, so that light running on beyond the
        // operator's line isn't cleared with it.
        const PixelAreas areas(picture, box, light);
        const int opening = areas.nearestToMiddle(middleOf(marked));
        // Measured against the marked box, not the widened one: 400 x 300 marked needs 18000 light
        // pixels.
        if (double(areas.area(opening).pixels) < 0.15 * marked.width() * marked.height())
            throw Problem("照片开口过小或不完整，请检查生成图并调整照片框");
        areas.clear(opening, picture);
        // Must follow the clearing, because it starts from the pixels that are already
        // transparent.
        clearSeam(picture, box);
        // United with the marked region, so a photo place never shrinks and covers the whole
        // cleared box.
        photo |= QRectF(box.x() / size.width(), box.y() / size.height(), box.width() / size.width(),
                        box.height() / size.height());
    }
    return picture;
}

Template buildAiTemplate(const AiTemplateRequest &request, const QString &id, const QString &pictureId) {
    // Checks the widened regions too when templateFromAi() calls, and throws before anything is
    // built.
    checkRequest(request);
    Template design = canvasOf(request);
    design.id = id;
    design.name = request.name.trimmed();
    design.layout = TemplateLayout::Collage;
    design.published = false;
    design.photoCount = int(request.photos.size());
    design.updatedAt = QDateTime::currentDateTime();
    for (int i = 0; i < request.photos.size(); ++i) {
        design.elements << elementAt(request.photos[i], ElementType::Photo, QString("%1-photo-%2").arg(id).arg(i));
        // Photos fill the places in the order in which the request lists them.
        design.elements.last().slotIndex = i;
    }
    design.elements << elementAt({0, 0, 1, 1}, ElementType::Image, id + "-bg");
    design.elements.last().assetPath = pictureId;
    design.elements.last().locked = true;
    // The same test as in textRegions(): a blank text gets no element, so its unchecked region is
    // never used.
    if (!request.names.trimmed().isEmpty())
        design.elements << textAt(request.namesRegion, request.names, 48, id + "-names");
    if (!request.date.trimmed().isEmpty())
        design.elements << textAt(request.dateRegion, request.date, 30, id + "-date");
    return design;
}

DesignedTemplate templateFromAi(const AiTemplateRequest &request, const QImage &painted, const QString &id) {
    DesignedTemplate made;
    TemplateAsset &picture = made.picture;
    picture.id = id + "-bg";
    // A copy, because cutOutAiSlots() changes the regions while the caller's request keeps those
    // that the operator marked.
    AiTemplateRequest fitting = request;
    const QImage ground = cutOutAiSlots(painted, fitting.photos);
    // Needs the widened regions, and must come before the asset takes over its name and time
    // below.
    made.design = buildAiTemplate(fitting, id, picture.id);
    picture.name = made.design.name + " · 透明装饰图";
    picture.extension = "png";
    // PNG, since a JPEG would lose the transparent openings.
    picture.picture = encodePng(ground);
    picture.picture.setSmall(cardCopy(ground));
    picture.fileSize = picture.picture.size();
    picture.uploadedAt = made.design.updatedAt;
    return made;
}
