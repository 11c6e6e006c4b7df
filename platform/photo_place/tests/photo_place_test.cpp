/*
 * Checks placePhoto on an upright 100 by 150 page against worked positions, with margins, scale,
 * offset and automatic turning, and checks that it refuses a page with no room.
 */
#include "platform/photo_place/photo_place.h"

#include <gtest/gtest.h>

TEST(PhotoPlace, FollowsMarginsScaleAndOffset) {
    const QSizeF page(100, 150);
    const struct {
        QSizeF photo;
        PhotoLayout layout;
        QRectF area;
        bool turned;
    } cases[] = {
        {{6000, 4000}, {}, {0, 41.6667, 100, 66.6667}, false},
        {{6000, 4000}, {.autoRotate = true}, {0, 0, 100, 150}, true},
        {{6000, 4000}, {.scalePercent = 50}, {25, 58.3333, 50, 33.3333}, false},
        {{6000, 4000}, {.offsetX = -25, .offsetY = 25}, {-25, 66.6667, 100, 66.6667}, false},
        {{4000, 6000}, {.marginLeft = 25, .marginTop = 25, .autoRotate = true}, {25, 31.25, 75, 112.5}, false},
        // What the margins leave lies across the paper.
        {{4000, 6000}, {.marginTop = 90, .autoRotate = true}, {5, 90, 90, 60}, true},
    };
    for (const auto &[photo, layout, area, turned] : cases) {
        const auto place = placePhoto(page, photo, layout);
        ASSERT_TRUE(place);
        EXPECT_EQ(place->turned, turned);
        // The expected values are rounded to four decimals, so they are compared with a tolerance.
        EXPECT_NEAR(place->area.x(), area.x(), 1e-3);
        EXPECT_NEAR(place->area.y(), area.y(), 1e-3);
        EXPECT_NEAR(place->area.width(), area.width(), 1e-3);
        EXPECT_NEAR(place->area.height(), area.height(), 1e-3);
    }
    // Margins of 60 and 40 use up the whole width of 100, and an area of width 0 counts as no
    // room.
    EXPECT_FALSE(placePhoto(page, {3, 2}, {.marginLeft = 60, .marginRight = 40}));
}
