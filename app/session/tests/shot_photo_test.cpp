/*
 * Follows one red quarter of a small JPEG through guestPhoto and screenPicture. The size of the
 * result and the corner that is red show together how the picture was turned and mirrored.
 */
#include "session/shot_photo.h"

#include <QBuffer>
#include <gtest/gtest.h>

namespace {

// 32 × 16, red in the upper left corner.
QByteArray photo() {
    QImage picture(32, 16, QImage::Format_RGB32);
    picture.fill(Qt::white);
    for (int y = 0; y < 8; ++y)
        for (int x = 0; x < 16; ++x)
            picture.setPixelColor(x, y, Qt::red);
    QByteArray jpeg;
    QBuffer buffer(&jpeg);
    picture.save(&buffer, "JPG", 100);
    return jpeg;
}

// Tells red from white by the blue channel, about 0 against 255, with 100 leaving room for JPEG
// losses. It looks a tenth in from the edges: at (3, 1) and (28, 14) in 32 × 16. Without a red
// corner it returns -1, which equals no case.
Qt::Corner redCorner(const QImage &picture) {
    for (const auto &[corner, x, y] : {std::tuple(Qt::TopLeftCorner, 0.1, 0.1),
                                       {Qt::TopRightCorner, 0.9, 0.1},
                                       {Qt::BottomLeftCorner, 0.1, 0.9},
                                       {Qt::BottomRightCorner, 0.9, 0.9}})
        if (picture.pixelColor(int(picture.width() * x), int(picture.height() * y)).blue() < 100) return corner;
    return Qt::Corner(-1);
}

} // namespace

TEST(ShotPhoto, StandsUprightAndMirrored) {
    // The turn is clockwise and the mirroring comes after it: 90 takes red from the upper left to
    // the upper right, and the mirror takes it back to the upper left.
    const struct {
        ShotView view;
        QSize size;
        Qt::Corner red;
    } cases[] = {
        {{0, false}, {32, 16}, Qt::TopLeftCorner},       {{0, true}, {32, 16}, Qt::TopRightCorner},
        {{90, false}, {16, 32}, Qt::TopRightCorner},     {{90, true}, {16, 32}, Qt::TopLeftCorner},
        {{180, false}, {32, 16}, Qt::BottomRightCorner}, {{180, true}, {32, 16}, Qt::BottomLeftCorner},
        {{270, false}, {16, 32}, Qt::BottomLeftCorner},  {{270, true}, {16, 32}, Qt::BottomRightCorner},
    };
    for (const auto &[view, size, red] : cases) {
        const QImage whole = QImage::fromData(guestPhoto(photo(), view));
        EXPECT_EQ(whole.size(), size) << view.rotation << view.mirror;
        EXPECT_EQ(redCorner(whole), red) << view.rotation << view.mirror;
        EXPECT_EQ(redCorner(screenPicture(photo(), view, 16)), red) << view.rotation << view.mirror;
    }
    // With nothing to turn or mirror the very same bytes come back, with no loss from a second
    // encoding.
    EXPECT_EQ(guestPhoto(photo(), {}), photo());
    EXPECT_THROW(screenPicture("no photo", {}, 16), std::runtime_error);
}
