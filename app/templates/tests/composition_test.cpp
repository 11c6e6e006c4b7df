/*
 * Draws prints, video overlays and text, and compares single pixels and sizes with values worked
 * out by hand. Helpers make pictures of one colour, elements and a design of 200 × 300 pixels, so
 * that a share of the canvas turns into a pixel with little arithmetic. A print is encoded by the
 * code under test and decoded again, which is why colours are compared with a tolerance. The
 * prints of one CompositionTest share a picture cache, so a picture that is exchanged under its
 * old name is tested along the way. The geometry, cropping and cache tests need no print at all.
 */
#include "templates/composition.h"

#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"
#include "pictures/qr_code.h"
#include "templates/built_in_templates.h"
#include "templates/canvas_geometry.h"
#include "templates/text_painter.h"

#include <QBuffer>
#include <QPainter>
#include <gtest/gtest.h>

namespace {

// The ground of a print whose template names no usable colour, and the fill of a slot without a
// photo.
const QRgb paper = qRgb(255, 253, 243), emptySlot = qRgb(249, 246, 241);

QImage plain(int width, int height, const QColor &colour) {
    QImage picture(width, height, QImage::Format_ARGB32);
    picture.fill(colour);
    return picture;
}

QByteArray photo(const QColor &colour, int width = 90, int height = 60) {
    return compressJpeg(plain(width, height, colour), 97);
}

QByteArray png(const QImage &picture) {
    QByteArray bytes;
    QBuffer buffer(&bytes);
    picture.save(&buffer, "PNG");
    return bytes;
}

// x and y are the centre and all four values are shares of the canvas. The id follows from type
// and place, so two elements of one type at one place share it, which matters where overrides and
// codes are found by id.
TemplateElement element(ElementType type, double x, double y, double w, double h) {
    TemplateElement e;
    e.id = QString("%1-%2-%3").arg(int(type)).arg(x).arg(y);
    e.type = type;
    e.x = x;
    e.y = y;
    e.w = w;
    e.h = h;
    return e;
}

// 200 × 300 pixels.
Template smallDesign(const QList<TemplateElement> &elements) {
    Template design;
    // The default paper is 4 × 6 inches.
    design.dpi = 50;
    design.elements = elements;
    return design;
}

struct CompositionTest : testing::Test {
    PictureCache cache;
    QImage print(const Composition &composition) { return decodePhoto(drawPrint(composition, cache)); }
};

// Each of red, green and blue may be off by 8. Alpha isn't looked at, so transparency has to be
// checked separately.
testing::AssertionResult shows(const QImage &print, QPoint at, QColor expected) {
    const QColor found = print.pixelColor(at);
    const int off = std::max({std::abs(found.red() - expected.red()), std::abs(found.green() - expected.green()),
                              std::abs(found.blue() - expected.blue())});
    if (off <= 8) return testing::AssertionSuccess();
    return testing::AssertionFailure() << found.name().toStdString() << " instead of " << expected.name().toStdString();
}

} // namespace

TEST(CanvasGeometry, PlacesElementsOnWholePixels) {
    const QSize canvas = canvasPixelSize(Template());
    EXPECT_EQ(canvas, QSize(1200, 1800));
    // The centre is (600, 900) and the size 600 × 450, so the corner is (600 − 300, 900 − 225).
    EXPECT_EQ(elementPixelRect(element(ElementType::Rect, 0.5, 0.5, 0.5, 0.25), canvas), QRect(300, 675, 600, 450));
    // A shape ends at the canvas and is at least one pixel high. An image may reach beyond, here
    // to 1.6 × 1200 = 1920, but its height of 9 canvases is cut to two.
    EXPECT_EQ(elementPixelRect(element(ElementType::Rect, 0.5, 0.5, 1.6, 0), canvas).size(), QSize(1200, 1));
    EXPECT_EQ(elementPixelRect(element(ElementType::Image, 0.5, 0.5, 1.6, 9), canvas).size(), QSize(1920, 3600));
}

TEST(CanvasGeometry, LimitsTheResolution) {
    // The printer's resolution counts where it is given, and 300 stands in for a useless one. The
    // longest side then stays within 5000 pixels: 20 inches allow 5000 / 20 = 250 dpi, 6 inches
    // 5000 / 6 = 833.
    struct {
        PaperSize paper;
        int dpi, printerDpi;
        double slotHeight;
        int expected;
    } const cases[] = {
        {PaperSize::Size4R, 300, 0, 0.5, 300},
        {PaperSize::Size4R, 300, 600, 0.5, 600},
        {PaperSize::Size6x20, 300, 0, 0, 250},
        {PaperSize::Size6x20, 600, 600, 1, 250},
        {PaperSize::Size4R, 0, 0, 0.5, 300},
        {PaperSize::Size4R, -5, 9600, 0.5, 833},
        {PaperSize::Size4R, 2'000'000'000, 0, 0.5, 300},
    };
    for (const auto &c : cases) {
        Template design = smallDesign({element(ElementType::Photo, 0.5, 0.5, 0.5, c.slotHeight)});
        design.paperSizeEnum = c.paper;
        design.dpi = c.dpi;
        EXPECT_EQ(guardedDpi(design, c.printerDpi), c.expected) << c.dpi << " " << c.printerDpi;
    }
}

TEST(CanvasGeometry, FitsTurnedElementsOntoTheCanvas) {
    TemplateElement wide = element(ElementType::Image, 0.9, 0.5, 1.2, 0.5);
    // The width of 1.2 shrinks to 1 and the picture's scale with it, by 1 / 1.2. A box as wide as
    // the canvas fits only with its centre at 0.5.
    const TemplateElement fitted = fitElementToCanvas(wide, 1.5);
    EXPECT_NEAR(fitted.w, 1, 1e-9);
    EXPECT_NEAR(fitted.x, 0.5, 1e-9);
    EXPECT_NEAR(fitted.imageScale, 1 / 1.2, 1e-9);
    TemplateElement turned = element(ElementType::Image, 0, 1, 0.5, 0.5);
    turned.rotation = 45;
    // Turned by 45 degrees, a box of 0.5 × 0.5 spans 0.5 × √2 = 0.7071. Half of that, 0.3536, is
    // the least distance of the centre from an edge, so y moves from 1 to 0.6464.
    EXPECT_NEAR(fitElementToCanvas(turned, 1).x, 0.3536, 1e-4);
    EXPECT_NEAR(fitElementToCanvas(turned, 1).y, 0.6464, 1e-4);
    // A box without width can't be fitted and comes back as it was.
    turned.w = 0;
    EXPECT_EQ(fitElementToCanvas(turned, 1), turned);
}

TEST(SlotImages, CutAPhotoAsTheGuestPlacedIt) {
    const QSize source(4000, 3000), slot(600, 900);
    // The largest cut with the slot's 2:3 shape is 2000 × 3000, centred at x = 1000. A scale below
    // 1 would leave gaps and counts as 1; a scale of 2 halves both sides of the cut.
    EXPECT_EQ(cropForBox(source, slot), QRect(1000, 0, 2000, 3000));
    EXPECT_EQ(cropForBox(source, slot, {.scale = 0.5}), QRect(1000, 0, 2000, 3000));
    EXPECT_EQ(cropForBox(source, slot, {.scale = 2}), QRect(1500, 750, 1000, 1500));
    // Offsets are shares of the cut: 0.25 × 1000 moves it from 1500 to 1250, so the photo goes
    // right as the cut goes left. The offset of −9 ends at the lower edge, 3000 − 1500.
    EXPECT_EQ(cropForBox(source, slot, {.scale = 2, .offsetX = 0.25, .offsetY = -9}), QRect(1250, 1500, 1000, 1500));
    // The exact cut would be 1/900 of a pixel wide; it becomes one whole pixel in the middle.
    EXPECT_EQ(cropForBox({5, 1}, {1, 900}), QRect(2, 0, 1, 1));
}

TEST(PictureCache, ForgetsWhatWasUsedLongestAgo) {
    PictureCache cache;
    const QImage small = plain(2, 2, Qt::red);
    for (int i = 0; i < 8; ++i)
        cache.put(QString::number(i), small);
    // More than a check: reading "0" makes it the one used last. The ninth picture therefore
    // pushes out "1".
    EXPECT_FALSE(cache.get("0").isNull());
    cache.put("8", small);
    EXPECT_FALSE(cache.get("0").isNull());
    EXPECT_TRUE(cache.get("1").isNull());
}

TEST(SlotImages, KeepADecodedDecoration) {
    PictureCache cache;
    const QByteArray frame = png(plain(40, 60, Qt::red));
    const QImage first = assetForElement(frame, {20, 20}, false, cache);
    EXPECT_EQ(first.size(), QSize(20, 20));
    // Images have the same cacheKey only if they share their data, so the second one wasn't
    // decoded again.
    EXPECT_EQ(assetForElement(frame, {20, 20}, false, cache).cacheKey(), first.cacheKey());
    const QByteArray updated = png(plain(40, 60, Qt::blue)); // as long as the old one, under the same name
    EXPECT_NE(assetForElement(updated, {20, 20}, false, cache).pixel(5, 5), first.pixel(5, 5));
}

TEST(SlotImages, ShrinkTranslucentEdges) {
    QImage frame = plain(40, 60, Qt::transparent);
    // The painter is a temporary and ends with this statement, before the image is encoded.
    QPainter(&frame).fillRect(0, 0, 20, 60, Qt::red);
    PictureCache cache;
    const QColor edge = assetForElement(png(frame), {1, 1}, true, cache).pixelColor(0, 0);
    EXPECT_NEAR(edge.alpha(), 128, 1);
    // The transparent half is black without opacity. If it were averaged in as a colour, red would
    // drop to about 127 and edges would get a dark seam.
    EXPECT_EQ(edge.red(), 255);
}

TEST_F(CompositionTest, FillsSlotsAndLeavesTheRestEmpty) {
    Template design = smallDesign(
        {element(ElementType::Photo, 0.25, 0.25, 0.4, 0.4), element(ElementType::Photo, 0.75, 0.25, 0.4, 0.4),
         element(ElementType::Photo, 0.25, 0.75, 0.4, 0.4), element(ElementType::Photo, 0.75, 0.75, 0.4, 0.4)});
    // In turn: a photo, bytes that are no photo, an index beyond the two photos, and photo 0 again
    // in a slot whose override goes first.
    for (int i = 0; i < 4; ++i)
        design.elements[i].slotIndex = QList{0, 1, 5, 0}[i];
    const QImage result = print({.design = design,
                                 .photos = {photo(Qt::blue), "no photo"},
                                 .imageOverrides = {{design.elements[3].id, photo(Qt::green)}}});
    ASSERT_EQ(result.size(), QSize(200, 300));
    // The first slot begins at (10, 15), so this is the ground beside it.
    EXPECT_TRUE(shows(result, {2, 2}, paper));
    EXPECT_TRUE(shows(result, {50, 75}, Qt::blue));
    EXPECT_TRUE(shows(result, {120, 25}, emptySlot)); // can't be decoded: neither black nor a failure
    EXPECT_TRUE(shows(result, {20, 175}, emptySlot)); // there are not that many photos
    EXPECT_TRUE(shows(result, {150, 225}, Qt::green));
}

TEST_F(CompositionTest, KeepsPhotosVisibleBelowOpaqueFrames) {
    Template design =
        smallDesign({element(ElementType::Photo, 0.5, 0.5, 0.5, 0.5), element(ElementType::Image, 0.5, 0.5, 1, 1)});
    design.elements[1].assetPath = "frame";
    const Composition opaque{
        .design = design, .photos = {photo(Qt::blue)}, .assets = {{{"frame", png(plain(40, 60, Qt::red))}}}};
    // The frame covers the whole canvas and lies above the photo. It is cut open where it would
    // hide the slot, x 50 to 150 and y 75 to 225, and stays red elsewhere.
    EXPECT_TRUE(shows(print(opaque), {100, 150}, Qt::blue));
    EXPECT_TRUE(shows(print(opaque), {100, 20}, Qt::red));

    Composition translucent = opaque;
    translucent.assets.pictures["frame"] = png(plain(40, 60, QColor(255, 0, 0, 128)));
    // A translucent frame isn't cut open, as the photo shines through: 128/255 of red over blue.
    EXPECT_TRUE(shows(print(translucent), {100, 150}, QColor(128, 0, 127)));

    Composition onTop = opaque; // imported photos above all decorations
    onTop.layerOrder = ImportTemplateLayer::Bottom;
    // Now the photo follows the frame in the list. With the template at the bottom it lies on top;
    // with the template at the top the frame covers it and isn't cut open.
    std::swap(onTop.design.elements[0], onTop.design.elements[1]);
    EXPECT_TRUE(shows(print(onTop), {100, 150}, Qt::blue));
    onTop.layerOrder = ImportTemplateLayer::Top;
    EXPECT_TRUE(shows(print(onTop), {100, 150}, Qt::red));

    // The loop works on copies. A frame whose picture is lost must never hide the photo, whichever
    // layer it is on.
    for (Composition lost : {opaque, translucent, onTop}) {
        lost.assets.pictures.clear();
        EXPECT_TRUE(shows(print(lost), {100, 150}, Qt::blue));
        // The plain box is white. The paper has 12 less blue, more than shows() forgives, so the
        // two aren't mistaken for each other.
        EXPECT_TRUE(shows(print(lost), {100, 20}, Qt::white));
    }
}

TEST_F(CompositionTest, FramesAVideo) {
    Template design =
        smallDesign({element(ElementType::Rect, 0.5, 0.5, 1, 1), element(ElementType::Photo, 0.5, 0.4, 0.8, 0.5),
                     element(ElementType::Rect, 0.5, 0.2, 0.2, 0.1)});
    design.elements[0].color = design.elements[2].color = qRgb(0, 0, 255);
    const VideoOverlay small = drawVideoOverlay(design, {}, cache);
    EXPECT_EQ(small.picture.size(), QSize(200, 300)) << "it isn't enlarged";
    // The centre is (100, 120) and the size 160 × 150, which gives the corner (20, 45).
    EXPECT_EQ(small.slot, QRect(20, 45, 160, 150));
    // The slot is cut through the rectangle below the photo too, so the video can be seen.
    EXPECT_EQ(small.picture.pixelColor(100, 150).alpha(), 0);
    EXPECT_TRUE(shows(small.picture, {100, 60}, Qt::blue)) << "what lies above the photo is seen";
    EXPECT_TRUE(shows(small.picture, {5, 290}, Qt::blue));

    design.dpi = 300;
    // The canvas of 1200 × 1800 is brought down to 1024 in height; 1200 × 1024 / 1800 = 682.67
    // loses its fraction.
    EXPECT_EQ(drawVideoOverlay(design, {}, cache).picture.size(), QSize(682, 1024));
    // An overlay needs exactly one visible slot. Two give none, hidden ones don't count, and
    // without any there is none either.
    design.elements << element(ElementType::Photo, 0.5, 0.8, 0.8, 0.2);
    EXPECT_TRUE(drawVideoOverlay(design, {}, cache).picture.isNull()) << "a group is seen whole, as on the screen";
    design.elements.last().visible = false;
    EXPECT_FALSE(drawVideoOverlay(design, {}, cache).picture.isNull());
    design.elements[1].visible = false;
    EXPECT_TRUE(drawVideoOverlay(design, {}, cache).picture.isNull());
}

TEST(CanvasGeometry, FindsTheSamePhotosBehindAFrameAtAnySize) {
    // On 200 pixels this slot is 100 wide around x = 40 and would begin at −10. Turned upright it
    // is 45 wide and lies between 17.5 and 62.5, inside the frame.
    TemplateElement turned = element(ElementType::Photo, 0.2, 0.5, 0.5, 0.15); // upright, near the edge
    turned.rotation = 90;
    // A width of 1.004 sticks out by 0.4 pixels on each side and still counts as covered; 1.02
    // sticks out by 2 and doesn't. The rectangle is no photo.
    const QList<TemplateElement> elements{
        element(ElementType::Photo, 0.5, 0.5, 1.004, 1), turned, element(ElementType::Photo, 0.5, 0.5, 1.02, 1),
        element(ElementType::Rect, 0.5, 0.5, 0.5, 0.5), element(ElementType::Image, 0.5, 0.5, 1, 1)};
    EXPECT_EQ(slotsCoveredBy(elements, 4, {200, 300}), elements.first(2));
}

TEST_F(CompositionTest, ShowsAPlainBoxForAPictureThatIsMissing) {
    for (const char *path :
         {"unknown", "assets/../../../etc/passwd", "/etc/passwd", "/dev/zero", "assets/missing.png"}) {
        Template design = smallDesign({element(ElementType::Image, 0.5, 0.5, 0.5, 0.5)});
        design.elements[0].assetPath = path;
        // The box takes the element's colour. None of these paths may be followed: reading
        // /dev/zero to its end, for one, would never finish.
        design.elements[0].color = 0xFF00FF00;
        EXPECT_TRUE(shows(print({.design = design}), {100, 150}, Qt::green)) << path;
    }
}

// Only "#" with six hexadecimal digits is a colour; anything else gives the default ground.
TEST_F(CompositionTest, PaintsOnTheTemplatesColour) {
    for (const auto &[name, colour] : std::initializer_list<std::pair<const char *, QRgb>>{
             {"#1A2B3C", qRgb(0x1A, 0x2B, 0x3C)}, {"1A2B3C", paper}, {"#FFF", paper}, {"#GGGGGG", paper}}) {
        Template design = smallDesign({});
        design.primaryColor = name;
        EXPECT_TRUE(shows(print({.design = design}), {100, 150}, colour)) << name;
    }
}

TEST_F(CompositionTest, DrawsTextsAndCodes) {
    // The code's box is 100 × 100 pixels with its corner at (50, 160). Its 25 + 8 = 33 modules
    // take about 3 pixels each, so the border ends at 12 and 14 lies in the first dark module.
    Template design =
        smallDesign({element(ElementType::Text, 0.5, 0.2, 0.9, 0.2), element(ElementType::Qr, 0.5, 0.7, 0.5, 1 / 3.0)});
    design.elements[0].text = "囍";
    design.elements[0].fontSize = 300;
    design.elements[0].fontColor = 0x80FF0000; // only the element's opacity counts
    const QImage result = print({.design = design, .qrContents = {{design.elements[1].id, "https://example.com/a"}}});
    // Where the strokes lie depends on the font, so red points are counted among the 3600 around
    // the text's centre.
    int red = 0;
    for (int y = 30; y < 90; ++y)
        for (int x = 70; x < 130; ++x)
            red += shows(result, {x, y}, Qt::red);
    EXPECT_GT(red, 300);
    // 25 modules with a border of 4 in 100 pixels: the corner of the finder pattern is black, the border white.
    EXPECT_TRUE(shows(result, {50 + 14, 160 + 14}, Qt::black));
    EXPECT_TRUE(shows(result, {50 + 4, 160 + 4}, Qt::white));
    // The paper is far enough from white for shows() to tell them apart.
    EXPECT_FALSE(shows(print({.design = design}), {50 + 4, 160 + 4}, Qt::white)); // no code, no box
}

TEST_F(CompositionTest, SmallCodesKeepTheirLightModules) {
    const QString address = "https://album.example.com/a/evt-1798712345678?photoNumber=D0001&session=20270102-181502-";
    Template strip;
    strip.paperSizeEnum = PaperSize::Size2x6;
    strip.elements = {element(ElementType::Qr, 0.5, 0.5, 0.18, 0.06)}; // 108 pixels: two or three a module
    const auto darkPart = [](const QImage &picture) {
        int dark = 0;
        for (int y = 0; y < picture.height(); ++y)
            for (int x = 0; x < picture.width(); ++x)
                dark += qGray(picture.pixel(x, y)) < 128;
        return double(dark) / picture.width() / picture.height();
    };
    // 7 degrees puts the modules across the pixel grid, where they have to be resampled.
    for (const double angle : {0, 90, 7}) {
        strip.elements[0].rotation = angle;
        const QImage result = print({.design = strip, .qrContents = {{strip.elements[0].id, address}}});
        // The cut of 200 × 200 around (300, 900) also holds the turned code, about 120 pixels
        // across. Its dark share times 40000 / 11664 is the share within the code's own 108 × 108,
        // which must match the untouched code; light modules that fill up would raise it.
        EXPECT_NEAR(darkPart(result.copy(200, 800, 200, 200)) * 200 * 200 / 108 / 108, darkPart(qrCode(address)), 0.03)
            << angle;
    }
}

TEST_F(CompositionTest, TurnsRoundsAndFadesAsDesigned) {
    Template design = smallDesign(
        {element(ElementType::Photo, 0.5, 0.2, 0.6, 0.1), element(ElementType::Image, 0.25, 0.6, 0.3, 0.2),
         element(ElementType::Circle, 0.75, 0.6, 0.4, 0.2), element(ElementType::Line, 0.5, 0.9, 0.8, 0.05)});
    TemplateElement &slot = design.elements[0], &picture = design.elements[1], &circle = design.elements[2],
                    &line = design.elements[3];
    slot.rotation = 90; // 120 × 30 pixels around (100, 60)
    slot.borderWidth = 4;
    slot.borderColor = 0xFF00FF00;
    picture.assetPath = "red";
    picture.opacity = 0.5;
    picture.radius = 30;
    circle.color = line.color = 0xFF0000FF; // an uneven box holds a round circle
    line.borderWidth = 4;
    const QImage result =
        print({.design = design, .photos = {photo(Qt::blue)}, .assets = {{{"red", png(plain(60, 60, Qt::red))}}}});
    // The turned slot spans x 85 to 115 and y 0 to 120, with the border in its outermost 4 pixels.
    // (60, 60) would lie inside only if it weren't turned.
    EXPECT_TRUE(shows(result, {100, 10}, Qt::blue));
    EXPECT_TRUE(shows(result, {100, 2}, Qt::green));
    EXPECT_TRUE(shows(result, {60, 60}, paper));
    // Half red over the paper: 253 / 2 and 243 / 2 are left of green and blue.
    EXPECT_TRUE(shows(result, {50, 180}, QColor(255, 127, 122)));
    // Three pixels from the corner of the picture's box, which the rounding cuts off.
    EXPECT_TRUE(shows(result, {23, 153}, paper));
    EXPECT_TRUE(shows(result, {150, 180}, Qt::blue));
    // The box is 80 × 60 and begins at x = 110, but a circle of radius 30 begins at 120.
    EXPECT_TRUE(shows(result, {115, 180}, paper));
    EXPECT_TRUE(shows(result, {30, 270}, Qt::blue)); // level
    // Inside the line's box, which begins at 262.5, but above the line itself, 4 pixels around y =
    // 270.
    EXPECT_TRUE(shows(result, {30, 264}, paper));
}

TEST(SetText, BreaksItsLinesAtTheSamePlacesAtEverySize) {
    TemplateElement text = element(ElementType::Text, 0.5, 0.5, 0.31, 0.2);
    text.fontSize = 23;
    text.text = "小满与阿宁的婚礼 Best wishes for the two of you, today and ever after 百年好合";
    // The height at 1200 pixels is the measure for the others, scaled back to that width. One line
    // broken elsewhere would change it by a whole line, far more than 0.01.
    const double height = SetText(text, {1200, 1800}).rect().height();
    for (const int width : {600, 1111, 2400, 4999})
        EXPECT_NEAR(SetText(text, {width, width * 3 / 2}).rect().height() / width * 1200, height, 0.01) << width;
}

TEST_F(CompositionTest, RefusesACanvasThatNoMachineCanHold) {
    Template design = smallDesign({});
    design.paperSizeEnum = PaperSize::SizeCustom;
    design.customWidthInches = design.customHeightInches = 1e9;
    // Lowering the resolution doesn't help with such a paper, so drawing has to refuse it instead
    // of asking for the memory.
    design.dpi = guardedDpi(design, 300);
    EXPECT_THROW(drawPrint({.design = design}, cache), std::runtime_error);

    // Here the canvas has 5000 pixels a side, and thirty slots of that size each want a cut of 25
    // million pixels.
    design = smallDesign(QList<TemplateElement>(30, element(ElementType::Photo, 0.5, 0.5, 1, 1)));
    design.paperSizeEnum = PaperSize::Size5x5;
    design.dpi = 1000;
    Composition crowded{.design = design};
    for (int i = 0; i < 30; ++i) {
        // Each slot needs a photo of its own; with one index for all of them the other photos
        // would go unused.
        crowded.design.elements[i].slotIndex = i;
        crowded.photos << photo(Qt::blue);
    }
    EXPECT_THROW(drawPrint(crowded, cache), std::runtime_error);
}

TEST_F(CompositionTest, DrawsOnePhotoWithoutATemplate) {
    const QImage card = decodePhoto(drawDefaultSingle(photo(Qt::blue)));
    EXPECT_EQ(card.size(), QSize(1200, 1800));
    EXPECT_TRUE(shows(card, {600, 900}, Qt::blue));
    // Just left of the photo, where the card has its coloured edge.
    EXPECT_TRUE(shows(card, {89, 900}, QColor(200, 180, 100)));
    // A single card has nothing to show without its photo, so this is an error, whereas a slot in
    // a template stays empty.
    EXPECT_THROW(drawDefaultSingle("no photo"), std::runtime_error);
}
