/*
 * Checks the arithmetic behind touching elements on the canvas: moving and resizing with guides
 * that attract, finding the handle under a finger, and finding the element under a tap. Positions
 * and sizes of elements are fractions of the paper, with x and y at the centre, while handles and
 * taps are in pixels. No page is needed, as each function gets all it works on as arguments; only
 * TapCycle remembers something between calls.
 */
#include "template_screens/editor/element_gestures.h"

#include <gtest/gtest.h>

namespace {

// Each number names a side: -1 is left or top, 1 is right or bottom, 0 is neither. With both 0 the
// element is moved instead of resized.
constexpr Grip whole{}, left{-1, 0}, right{1, 0}, top{0, -1}, corner{1, 1};

TemplateElement box(const QString &id, double x, double y, double w, double h) {
    TemplateElement e;
    e.id = id;
    e.type = ElementType::Rect;
    e.x = x;
    e.y = y;
    e.w = w;
    e.h = h;
    return e;
}

TemplateElement locked(TemplateElement e) {
    e.lockAspectRatio = true;
    return e;
}

// On 300 × 300 pixels, a distance of 0.01 is 3 pixels. There are no other elements, so only the
// paper attracts.
Guides guides(bool snaps = true) { return guidesFor({}, {}, {300, 300}, snaps); }

} // namespace

TEST(ElementGestures, MoveAndResize) {
    struct Case {
        const char *name;
        TemplateElement start;
        Grip grip;
        QPointF by;
        bool snaps;
        // Four numbers in a handy type: x and y are the centre, not the top left corner that a
        // QRectF usually has.
        QRectF centreAndSize;
    };
    const TemplateElement small = box("a", 0.5, 0.5, 0.2, 0.2);
    // Two cases by numbers. Moved by -0.08, the left side comes to 0.32, which is 4 pixels from a
    // third, so it snaps and the centre goes to 1/3 + 0.1. The last one wants a width of 0.6 and
    // so a height of 0.3, but around y = 0.1 only 0.2 fits above the edge; the width then stops at
    // 0.4 and, with the left side fixed at 0.4, the centre is 0.6.
    const Case cases[] = {
        {"free", small, whole, {0.11, 0.05}, false, {0.61, 0.55, 0.2, 0.2}},
        {"the left side meets a third", small, whole, {-0.08, 0.03}, true, {1 / 3.0 + 0.1, 0.53, 0.2, 0.2}},
        {"never beyond the paper", small, whole, {9, -9}, true, {0.9, 0.1, 0.2, 0.2}},
        {"the left side stops before the right one", small, left, {0.9, 0}, false, {0.59, 0.5, 0.02, 0.2}},
        {"the top stops before the bottom", small, top, {0, 0.9}, false, {0.5, 0.595, 0.2, 0.01}},
        {"a corner", small, corner, {0.1, 0.2}, false, {0.55, 0.6, 0.3, 0.4}},
        {"locked, by its right side",
         locked(box("a", 0.4, 0.5, 0.4, 0.2)),
         right,
         {0.2, 0},
         false,
         {0.5, 0.5, 0.6, 0.3}},
        {"locked, until it touches the edge",
         locked(box("a", 0.5, 0.1, 0.2, 0.1)),
         right,
         {0.4, 0},
         false,
         {0.6, 0.1, 0.4, 0.2}},
    };
    for (const Case &c : cases) {
        const TemplateElement now = dragged(c.start, c.grip, c.by, guides(c.snaps));
        EXPECT_NEAR(now.x, c.centreAndSize.x(), 1e-6) << c.name;
        EXPECT_NEAR(now.y, c.centreAndSize.y(), 1e-6) << c.name;
        EXPECT_NEAR(now.w, c.centreAndSize.width(), 1e-6) << c.name;
        EXPECT_NEAR(now.h, c.centreAndSize.height(), 1e-6) << c.name;
    }
}

TEST(ElementGestures, SnapToOthersAndPreferTheNearest) {
    const TemplateElement other = box("b", 0.2, 0.2, 0.1, 0.1);
    TemplateElement hidden = box("c", 0.41, 0.4, 0.1, 0.1);
    hidden.visible = false;
    // The dragged element is in the list too, at an older place. Its id is passed so that it
    // doesn't attract itself.
    const Guides around = guidesFor({other, hidden, box("a", 0.45, 0.4, 0.1, 0.1)}, "a", {300, 300}, true);
    // The centre comes to 0.19, 3 pixels from that of the other box, and goes to 0.2.
    EXPECT_NEAR(dragged(box("a", 0.4, 0.6, 0.1, 0.1), whole, {-0.21, 0}, around).x, 0.2, 1e-9);
    EXPECT_NEAR(dragged(box("a", 0.4, 0.6, 0.1, 0.1), whole, {0.01, 0}, around).x, 0.41,
                1e-9); // nothing within 6 pixels
    // Both lines are 3 pixels away; the first one is expected.
    EXPECT_DOUBLE_EQ(snapValue(0.5, {0}, {0.49, 0.51}, 300, 0, 1), 0.49);
}

TEST(ElementGestures, APictureIsStretchedOrScaled) {
    TemplateElement picture = box("a", 0.5, 0.5, 0.2, 0.2);
    picture.type = ElementType::Image;
    // The result is not kept, so the next drag starts from the unstretched picture.
    EXPECT_TRUE(dragged(picture, right, {0.1, 0}, guides(false)).imageStretch);
    picture = dragged(locked(picture), right, {0.2, 0}, guides(false));
    EXPECT_FALSE(picture.imageStretch);
    // The width grows from 0.2 to 0.4 at a locked ratio, so the picture is scaled by 2 and not
    // stretched.
    EXPECT_NEAR(picture.imageScale, 2, 1e-6);
}

TEST(ElementGestures, FingersFindHandles) {
    const QSizeF size(200, 100);
    // Points are counted from the element's top left corner. A finger may miss: 15 pixels beyond
    // the right edge still finds the corner and 13 beyond the left one its side, but 25 finds
    // nothing. The middle gives the grip that moves the whole.
    const std::pair<QPointF, Grip> cases[] = {{{0, 0}, {-1, -1}},   {{215, 110}, {1, 1}}, {{100, -10}, {0, -1}},
                                              {{-13, 50}, {-1, 0}}, {{100, 50}, {}},      {{-25, 50}, {}}};
    for (const auto &[point, grip] : cases)
        EXPECT_EQ(gripAt(point, size), grip) << point.x() << " " << point.y();
}

TEST(TapCycle, ReachesWhatLiesBelow) {
    TemplateElement shut = box("shut", 0.5, 0.5, 1, 1);
    shut.locked = true;
    // The last in the list lies on top and comes first in the answer. The locked one covers
    // everything and is passed over.
    const QStringList hits = elementsAt({box("a", 0.5, 0.5, 0.5, 0.5), box("b", 0.5, 0.5, 0.2, 0.2), shut}, {0.5, 0.5});
    ASSERT_EQ(hits, (QStringList{"b", "a"}));
    TapCycle taps;
    // Taps close in time and place go one deeper and start again after the last: b, a, b. A gap of
    // 400 still continues, one of 600 begins at the top again. With Alt the tap goes deeper even
    // 10 pixels away.
    EXPECT_EQ(taps.choose(hits, {50, 50}, 1000, false), "b");
    EXPECT_EQ(taps.choose(hits, {52, 50}, 1400, false), "a");
    EXPECT_EQ(taps.choose(hits, {52, 50}, 1800, false), "b");
    EXPECT_EQ(taps.choose(hits, {52, 50}, 2400, false), "b"); // too late
    EXPECT_EQ(taps.choose(hits, {62, 50}, 2500, true), "a");  // with Alt
}
