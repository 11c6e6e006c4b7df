/*
 * Fills small video frames with pure red, byte by byte, in the layouts that webcams use, and
 * checks that toPicture() gives red each time. An exchange of the two colour planes or of the byte
 * order would give another colour.
 */
#include "platform/capture_devices/video_picture.h"

#include <gtest/gtest.h>

// Pure red, as each format stores it: brightness 81, colours 90 and 240.
TEST(VideoPicture, ReadsTheFormatsOfWebcams) {
    // By the BT.601 formula, 1.164 · (81 − 16) + 1.596 · (240 − 128) is about 254 for red, while
    // green and blue come out near 0. The last format stores blue, green, red and a filler byte.
    const struct {
        QVideoFrameFormat::PixelFormat format;
        std::vector<std::vector<uchar>> planes; // each is repeated over the whole plane
    } cases[] = {
        {QVideoFrameFormat::Format_YUYV, {{81, 90, 81, 240}}},    {QVideoFrameFormat::Format_UYVY, {{90, 81, 240, 81}}},
        {QVideoFrameFormat::Format_NV12, {{81}, {90, 240}}},      {QVideoFrameFormat::Format_NV21, {{81}, {240, 90}}},
        {QVideoFrameFormat::Format_YUV420P, {{81}, {90}, {240}}}, {QVideoFrameFormat::Format_YV12, {{81}, {240}, {90}}},
        {QVideoFrameFormat::Format_BGRX8888, {{0, 0, 255, 255}}},
    };
    for (const auto &one : cases) {
        QVideoFrame frame(QVideoFrameFormat({64, 32}, one.format));
        ASSERT_TRUE(frame.map(QVideoFrame::WriteOnly));
        for (int plane = 0; plane < frame.planeCount(); ++plane)
            for (int byte = 0; byte < frame.mappedBytes(plane); ++byte)
                frame.bits(plane)[byte] = one.planes[plane][byte % one.planes[plane].size()];
        frame.unmap();
        const QImage picture = toPicture(frame);
        ASSERT_EQ(picture.size(), QSize(64, 32)) << one.format;
        // Opposite corners, so that a wrong row length or plane size shows as well.
        for (const QPoint place : {QPoint(0, 0), QPoint(63, 31)}) {
            EXPECT_GT(qRed(picture.pixel(place)), 250) << one.format;
            EXPECT_LT(qGreen(picture.pixel(place)) + qBlue(picture.pixel(place)), 6) << one.format;
        }
    }
}
