/*
 * Writes three pictures, reads the GIF back with Qt and checks its size, timing, looping and
 * colours. A picture of 256 colours can't match pixel by pixel, so both sides are shrunk before
 * they are compared.
 */
#include "platform/gif_writer/gif_writer.h"

#include <QBuffer>
#include <QImageReader>
#include <QPainter>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

// A sky over a field, with a red ball.
static QImage scene(QSize size, double ball) {
    QImage picture(size, QImage::Format_RGB32);
    QPainter painter(&picture);
    QLinearGradient sky(0, 0, 0, size.height());
    sky.setColorAt(0, QColor(60, 120, 220));
    sky.setColorAt(0.6, QColor(240, 225, 200));
    sky.setColorAt(1, QColor(60, 130, 50));
    // Covers every pixel, which a new QImage leaves undefined.
    painter.fillRect(picture.rect(), sky);
    painter.setBrush(QColor(220, 30, 40));
    painter.drawEllipse(QPointF(size.width() * ball, size.height() / 2.0), 30, 30);
    return picture;
}

// The mean difference of a channel after both are looked at from some steps away.
static double difference(const QImage &one, const QImage &other) {
    // Shrinking to an eighth blends about 64 pixels into one, so dots of mixed colours count as
    // the shade they make together: 360x240 becomes 45x30.
    const QSize far = one.size() / 8;
    const QImage a =
        one.scaled(far, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).convertToFormat(QImage::Format_RGB32);
    const QImage b =
        other.scaled(far, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).convertToFormat(QImage::Format_RGB32);
    double sum = 0;
    for (int y = 0; y < far.height(); ++y)
        for (int x = 0; x < far.width(); ++x) {
            const QRgb p = a.pixel(x, y), q = b.pixel(x, y);
            sum += std::abs(qRed(p) - qRed(q)) + std::abs(qGreen(p) - qGreen(q)) + std::abs(qBlue(p) - qBlue(q));
        }
    return sum / (3.0 * far.width() * far.height());
}

TEST(GifWriter, PlaysItsPicturesForEverInTheirColours) {
    // The last one stands upright, so the writer has to scale and crop it to 360x240.
    const QList<QImage> pictures{scene({360, 240}, 0.2), scene({360, 240}, 0.5), scene({240, 360}, 0.8)};
    GifWriter writer;
    for (const QImage &picture : pictures)
        writer.add(picture, 500ms);
    QByteArray gif = writer.finish();
    EXPECT_TRUE(gif.startsWith("GIF89a"));

    QBuffer file(&gif);
    file.open(QIODevice::ReadOnly);
    QImageReader reader(&file);
    EXPECT_EQ(reader.loopCount(), -1); // for ever
    for (int i = 0; i < 3; ++i) {
        const QImage shown = reader.read();
        ASSERT_EQ(shown.size(), QSize(360, 240)) << i;
        EXPECT_EQ(reader.nextImageDelay(), 500) << i;
        // The third was cropped, so there is no picture of the same shape to compare it with.
        if (i < 2) {
            EXPECT_LT(difference(shown, pictures[i]), 2) << i;
        }
    }
    EXPECT_TRUE(reader.read().isNull());
}
