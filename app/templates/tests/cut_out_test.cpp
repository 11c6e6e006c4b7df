/*
 * A picture with three bands (clear, half covered, solid) is sent out as a JPEG, which has no
 * alpha, and cutOutLike must put the alpha of the original back. Where there is no transparency to
 * give back, the JPEG must return byte for byte.
 */
#include "templates/cut_out.h"

#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"
#include "templates/png_file.h"

#include <QPainter>
#include <gtest/gtest.h>

TEST(CutOut, ComesBackFromTheEngineWithoutItsWhite) {
    const QColor skin(200, 120, 80);
    QImage person(96, 64, QImage::Format_ARGB32);
    person.fill(Qt::transparent);
    for (int x = 32; x < 64; ++x) // a soft edge
        for (int y = 0; y < 64; ++y)
            person.setPixelColor(x, y, QColor(skin.red(), skin.green(), skin.blue(), 128));
    QPainter(&person).fillRect(64, 0, 32, 64, skin);
    const QByteArray original = encodePng(person), retouched = compressJpeg(person, 97);
    EXPECT_EQ(decodePhoto(retouched).pixelColor(8, 32), QColor(Qt::white)) << "as on paper";

    const QImage back = decodePhoto(cutOutLike(original, retouched));
    // Each x is the middle of one 32-pixel band.
    for (const auto &[x, alpha] : {std::pair(8, 0), std::pair(48, 128), std::pair(88, 255)}) {
        const QColor found = back.pixelColor(x, 32);
        EXPECT_EQ(found.alpha(), alpha);
        if (alpha == 0) continue;
        // The white must also be taken out of the colour: a red of 200 at alpha 128 lies on white
        // as about 227, far outside the 6 allowed for JPEG loss.
        EXPECT_NEAR(found.red(), skin.red(), 6);
        EXPECT_NEAR(found.blue(), skin.blue(), 6);
    }
    const QByteArray whole = encodePng(decodePhoto(retouched));
    EXPECT_EQ(cutOutLike(whole, retouched), retouched);
    EXPECT_EQ(cutOutLike(retouched, retouched), retouched);
}
