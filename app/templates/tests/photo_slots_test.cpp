/*
 * Small drawn designs check how photo openings become slots. findOpenings gives regions as
 * fractions of the picture, cutOutOpenings makes them transparent, and withSlots places photo
 * elements behind the picture. templateFromPicture joins these steps for a whole file. Refusals
 * arrive as Problem, whose text the tests compare by its beginning.
 */
#include "templates/photo_slots.h"

#include "base/problem.h"
#include "templates/asset_import.h"
#include "templates/png_file.h"
#include "templates/slot_elements.h"
#include "templates/template_from_picture.h"

#include <QBuffer>
#include <QPainter>
#include <gtest/gtest.h>

namespace {

const QColor ground("#B5651D"), grey(128, 128, 128);

// A coloured design with boxes, in pixels of 600 × 400.
QImage design(const QList<std::pair<QRect, QColor>> &boxes, int scale = 1) {
    QImage picture(600 * scale, 400 * scale, QImage::Format_ARGB32);
    picture.fill(ground);
    QPainter painter(&picture);
    // Source writes the alpha of the colour as it is. With the default mode a transparent box
    // would leave the ground untouched, and there would be no opening.
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    for (const auto &[box, colour] : boxes)
        painter.fillRect(QRect(box.topLeft() * scale, box.size() * scale), colour);
    return picture;
}

// Turns fractions back into pixels. toRect rounds to the nearest whole number, so tiny
// floating-point errors from the division do not matter.
QRect pixels(const QRectF &region, int scale = 1) {
    return QRectF(region.x() * 600 * scale, region.y() * 400 * scale, region.width() * 600 * scale,
                  region.height() * 400 * scale)
        .toRect();
}

// An empty result means that the work went through. Exceptions other than Problem pass on and fail
// the test.
QString problemOf(const std::function<void()> &work) {
    try {
        work();
    } catch (const Problem &problem) {
        return problem.text();
    }
    return {};
}

} // namespace

TEST(PhotoSlots, FindOpeningsOfEveryKind) {
    const QRect first(20, 30, 150, 100), second(200, 40, 150, 100), third(20, 200, 200, 150);
    for (const int scale : {1, 4}) { // large pictures are searched in a small copy
        const QImage picture = design({{second, Qt::white},
                                       {third, grey},
                                       {first, Qt::transparent},
                                       {{400, 300, 200, 100}, Qt::white}, // runs into the edge
                                       {{400, 20, 30, 30}, Qt::black},    // too small
                                       {{400, 100, 60, 60}, Qt::black}},
                                      scale);
        const QList<QRectF> found = findOpenings(picture);
        // Six boxes are painted, but the one at the edge and the one of 30 pixels do not count.
        // The openings come by position, not in the order of painting: the transparent box is
        // painted third and found first. Index 2 is left for the black box of 60 × 60.
        ASSERT_EQ(found.size(), 4) << scale;
        EXPECT_EQ(pixels(found[0], scale), QRect(first.topLeft() * scale, first.size() * scale));
        EXPECT_EQ(pixels(found[1], scale), QRect(second.topLeft() * scale, second.size() * scale));
        EXPECT_EQ(pixels(found[3], scale), QRect(third.topLeft() * scale, third.size() * scale));
    }
    EXPECT_TRUE(findOpenings(design({})).isEmpty());
}

TEST(PhotoSlots, ClearOnlyTheOpening) {
    QImage picture = design({{{100, 100, 200, 200}, Qt::white}});
    QPainter(&picture).fillRect(100, 100, 40, 40, Qt::red); // an ornament over its corner
    // The region reaches 10 pixels beyond the white box on each side, from 90 to 310. The ground
    // at (95, 95) is therefore inside the region but outside the opening, and must stay.
    const QRectF around(90 / 600.0, 90 / 400.0, 220 / 600.0, 220 / 400.0);
    const QImage cut = cutOutOpenings(picture, {around});
    EXPECT_EQ(qAlpha(cut.pixel(200, 200)), 0);
    EXPECT_EQ(cut.pixelColor(110, 110), Qt::red);
    EXPECT_EQ(cut.pixelColor(95, 95), ground);
    // With wholeBox the region is cleared whatever its colours are, so the red ornament goes too.
    EXPECT_EQ(qAlpha(cutOutOpenings(picture, {around}, {.wholeBox = true}).pixel(110, 110)), 0);

    // The cut is worth nothing if the alpha is lost in the file, so it has to survive encoding and
    // decoding.
    const QImage back = decodeDesign(encodePng(cut));
    EXPECT_EQ(back.pixelColor(110, 110), Qt::red);
    EXPECT_EQ(qAlpha(back.pixel(200, 200)), 0);

    const QImage two = design({{{100, 100, 200, 200}, Qt::transparent}, {{310, 100, 200, 200}, Qt::transparent}});
    // The region spans both openings and the gap of 10 between them, 410 pixels in all. Each
    // opening fills 200 / 410, about 49 %, and so just misses the half.
    const QRectF both(100 / 600.0, 0.25, 410 / 600.0, 0.5);
    EXPECT_TRUE(problemOf([&] { cutOutOpenings(two, {both}); }).startsWith("同色开口不足区域的一半"));

    const auto refuses = [&](const QRectF &region, const CutOut &how = {}) {
        return problemOf([&] { cutOutOpenings(picture, {region}, how); });
    };
    // 0.9 + 0.2 = 1.1 runs past the right edge.
    EXPECT_TRUE(refuses({0.9, 0.9, 0.2, 0.05}).startsWith("照片区域超出图片范围"));
    // This region measures only 6 × 4 pixels.
    EXPECT_TRUE(refuses({0.5, 0.5, 0.01, 0.01}, {.inset = 9}).startsWith("照片区域过小"));
    // This one runs from x = 360 to 540, where there is nothing but ground, as the white box ends
    // at 300.
    EXPECT_TRUE(refuses({0.6, 0.1, 0.3, 0.8}).startsWith("没有占主要面积"));
    EXPECT_TRUE(problemOf([&] { cutOutOpenings(picture, {}); }).startsWith("请标注"));
    EXPECT_TRUE(problemOf([] { decodeDesign("text"); }).startsWith("图片无法解码"));
}

TEST(SlotElements, LieBehindTheOpeningsOfTheirPicture) {
    TemplateElement picture;
    picture.id = "bg-1";
    picture.type = ElementType::Image;
    picture.w = picture.h = 0.5; // a square on a square canvas: a wide picture loses its sides
    // A picture twice as wide as high that fills a square shows only its middle half, from 0.25 to
    // 0.75. An opening from 0 to 0.2 is never seen and gets no slot.
    EXPECT_FALSE(slotBehind(picture, {0, 0, 0.2, 1}, 1, 2));
    // Of 0.2 to 0.5 only 0.25 to 0.5 is visible. That is half of the visible width, on an element
    // 0.5 wide: 0.25.
    EXPECT_NEAR(slotBehind(picture, {0.2, 0, 0.3, 1}, 1, 2)->w, 0.25, 1e-9);
    picture.rotation = 90;
    // The opening's centre (0.6, 0.1) is (0.1, -0.4) away from the picture's centre, or (0.05,
    // -0.2) on the canvas at size 0.5. A quarter turn clockwise makes that (0.2, 0.05), hence the
    // 0.2 to the right.
    EXPECT_NEAR(slotBehind(picture, {0.5, 0, 0.2, 0.2}, 1, 1)->x, 0.5 + 0.2, 1e-9);

    picture.rotation = 0;
    picture.w = picture.h = 1;
    const SlotChange change{{{0.1, 0.1, 0.3, 0.3}, {0.6, 0.1, 0.3, 0.3}}, true, true, 1, 1};
    const QList<TemplateElement> first = withSlots({picture}, picture, change);
    ASSERT_EQ(first.size(), 3);
    EXPECT_EQ(first.last().id, "bg-1"); // photos show through it
    SlotChange again = change;
    again.replaceOld = false;
    EXPECT_EQ(withSlots(first, picture, again).size(), 3); // nothing twice
    // Each is the old opening with 0.01 more on every side. The slots already there must be
    // recognised and widened in place, keeping their ids, instead of getting a second slot on top.
    again.wideRegions = {{0.09, 0.09, 0.32, 0.32}, {0.59, 0.09, 0.32, 0.32}};
    const QList<TemplateElement> wide = withSlots(first, picture, again);
    ASSERT_EQ(wide.size(), 3);
    EXPECT_NEAR(wide[1].w, 0.32, 1e-9);
    EXPECT_EQ(wide[1].id, first[1].id);
    EXPECT_EQ(withSlots(wide, picture, again).size(), 3);
    again.regions = {{0.1, 0.6, 0.3, 0.3}};
    again.wideRegions.clear();
    // An opening in a new place gets a slot of its own, third in the list, which counts on from
    // the two before it.
    EXPECT_EQ(withSlots(first, picture, again)[2].slotIndex, 2);
}

TEST(TemplateFromPicture, MakesATemplateOfItsSize) {
    const QByteArray file = encodePng(design({{{20, 30, 150, 100}, Qt::white}, {{200, 40, 150, 100}, Qt::white}}));
    const DesignedTemplate made = templateFromPicture(file, "框.png", "tpl-1");
    EXPECT_EQ(made.design.orientation, CanvasOrientation::Landscape);
    // 600 pixels make 2 inches, so the size is reckoned at 300 pixels an inch.
    EXPECT_DOUBLE_EQ(*made.design.customWidthInches, 2);
    EXPECT_EQ(made.design.photoCount, 2);
    EXPECT_EQ(made.design.elements.last().assetPath, made.picture.id);
    // The point lies in the first white box: the stored picture must already have its openings cut
    // out, or no photo would show.
    EXPECT_EQ(qAlpha(decodeDesign(made.picture.picture.read()).pixel(100, 80)), 0);
    EXPECT_THROW(templateFromPicture(encodePng(design({})), "a", "b"), Problem);
    // Only a name made of the group, a hyphen and a number counts, so 007 leads to 8 and the 9
    // behind another prefix is ignored.
    EXPECT_EQ(nextGroupNumber({"粉色-007", "粉色-A", "x粉色-9"}, "粉色"), 8);
}

TEST(TemplateFromPicture, PhotosReachUnderSoftShadows) {
    QList<std::pair<QRect, QColor>> shadow; // the fainter the further from the frame
    // Each smaller box overwrites the middle of the last one. The alpha falls by 25 a pixel, from
    // 250 at the rim to 0 after ten pixels.
    for (int i = 0; i <= 10; ++i)
        shadow << std::pair(QRect(100 + i, 100 + i, 200 - 2 * i, 200 - 2 * i), QColor(0, 0, 0, 250 - 25 * i));
    const DesignedTemplate made = templateFromPicture(encodePng(design(shadow)), "a", "b");
    const TemplateElement &slot = made.design.elements.first();
    // x and y are the middle of a slot, so half its size leads to the edge. The photo has to reach
    // about one pixel beyond the shadow, which spans 100 to 300, or the ground would shine through
    // the soft rim.
    EXPECT_NEAR((slot.x - slot.w / 2) * 600, 99, 1);
    EXPECT_NEAR((slot.y + slot.h / 2) * 400, 301, 1);
    // Pixel 109 is in ring 9, with 250 - 225 = 25. The shadow itself must stay as it was drawn.
    EXPECT_EQ(qAlpha(decodeDesign(made.picture.picture.read()).pixel(109, 200)), 25);
}

TEST(TemplateFromPicture, TakesOrRefusesUnusualPictures) {
    const QImage plain = design({{{20, 30, 150, 100}, Qt::white}});
    const auto saved = [](const QImage &picture) {
        QByteArray file;
        QBuffer buffer(&file);
        picture.save(&buffer, "PNG");
        return file;
    };
    for (const QImage::Format format : {QImage::Format_Indexed8, QImage::Format_RGBA64, QImage::Format_RGB888})
        EXPECT_EQ(templateFromPicture(saved(plain.convertToFormat(format)), "a", "b").design.photoCount, 1) << format;

    QByteArray huge = saved(plain);
    // Width and height stand in bytes 16 to 23 of a PNG, behind the signature and the head of the
    // first chunk. The size can thus be refused before memory is taken for it.
    huge.replace(16, 8, QByteArray::fromHex("0000EA600000EA60")); // claims 60 000 × 60 000 pixels
    const QByteArray whole = saved(plain);
    for (const QByteArray &file : {huge, whole.first(whole.size() / 2), QByteArray("text"), QByteArray()}) {
        EXPECT_THROW(templateFromPicture(file, "a", "b"), Problem) << file.size();
        EXPECT_THROW(assetFromBytes(file, "a", "b"), Problem) << file.size();
    }
}
