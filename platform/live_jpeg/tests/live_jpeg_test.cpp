/*
 * Encodes one red picture with odd sides and decodes it for several wanted widths, to see that the
 * size falls in halves, the colour stays and bad input throws.
 */
#include "platform/live_jpeg/live_jpeg.h"

#include <gtest/gtest.h>

TEST(LiveJpeg, HalvesAFrameWhileItStaysWideEnough) {
    QImage picture(1281, 853, QImage::Format_RGB32);
    picture.fill(Qt::red);
    const QByteArray jpeg = encodeLiveFrame(picture);
    // For 300 the width goes 1281, 641, 321; the next step, 161, would be too narrow.
    const struct {
        int wanted;
        QSize expected;
    } cases[] = {{5000, {1281, 853}}, {1000, {1281, 853}}, {641, {641, 427}}, {300, {321, 214}}, {20, {21, 14}}};
    for (const auto &one : cases) {
        const LiveFrame frame = decodeLiveFrame(jpeg, one.wanted);
        EXPECT_EQ(frame.frameSize, picture.size());
        EXPECT_NEAR(frame.picture.width(), one.expected.width(), 1) << one.wanted;
        EXPECT_NEAR(frame.picture.height(), one.expected.height(), 1) << one.wanted;
        EXPECT_GT(qRed(frame.picture.pixel(0, 0)), 250);
    }
    EXPECT_THROW(decodeLiveFrame("no picture", 100), std::exception);
}
