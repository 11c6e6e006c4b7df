/*
 * Checks the part of a picture that a slot keeps, as a rectangle centred in the place where the
 * picture is shown, and then the list of shapes that a design asks for in one shot.
 */
#include "guest_screens/capture/crop_guide.h"

#include <gtest/gtest.h>

TEST(CropGuide, OutlinesWhatTheSlotKeeps) {
    const struct {
        CropGuide guide;
        QSizeF picture;
        QSizeF outline;
    } cases[] = {
        {{{4.0 / 3}}, {1500, 1000}, {1333.3, 1000}},     {{{2.0}}, {1500, 1000}, {1500, 750}},
        {{{1.0}, 1}, {1500, 1000}, {1000, 1000}},        // a camera that stands upright
        {{{2.0 / 3}, 1}, {1500, 1000}, {1500, 1000}},    // and a slot as upright as its photos
        {{{1.5}, 0, 1.5}, {1600, 1200}, {1600, 1200}},   // the photo shows what the live picture does
        {{{1.0}, 0, 1.5}, {1600, 1200}, {1066.7, 1200}}, //
    };
    for (const auto &[guide, picture, outline] : cases) {
        const QRectF place({-50, 20}, picture);
        const QList<QRectF> outlines = guide.outlines(place);
        ASSERT_EQ(outlines.size(), 1);
        EXPECT_NEAR(outlines[0].width(), outline.width(), 0.1);
        EXPECT_NEAR(outlines[0].height(), outline.height(), 0.1);
        EXPECT_EQ(outlines[0].center(), place.center());
    }
    EXPECT_TRUE(CropGuide{{1.0}}.outlines({}).isEmpty());
    // The outline is 500 × 1000 and runs from -100 to 900, past both ends of a view 800 high.
    EXPECT_TRUE(CropGuide{{0.5}}.isCutOff({0, -100, 1500, 1000}, {1500, 800}));
    EXPECT_FALSE(CropGuide{{0.5}}.isCutOff({0, 0, 1500, 1000}, {1500, 1000}));
}

TEST(CropGuide, FindsTheShapesOfAShotsSlots) {
    Template design;
    const auto add = [&design](std::optional<int> slot, double w, double h) -> TemplateElement & {
        TemplateElement element{.w = w, .h = h};
        element.slotIndex = slot;
        return design.elements.emplaceBack(element);
    };
    add({}, 0.5, 0.5); // the first shot's
    add(0, 0.5, 0.5);
    add(0, 0.5, 0.25);
    add(1, 0.9, 0.1);
    add(0, 0.2, 0.9).visible = false;
    add(0, 0.3, 0.9).opacity = 0;
    const double canvas = canvasAspect(design);
    const QList<double> ratios = slotRatios(design, 0);
    // The two equal squares count once, and the hidden, the transparent and the other slot's
    // element don't count.
    ASSERT_EQ(ratios.size(), 2);
    EXPECT_NEAR(ratios[0], canvas, 0.01);
    EXPECT_NEAR(ratios[1], 2 * canvas, 0.01);
}
