/*
 * Draws a test page pixel by pixel and returns it as a PNG. The paper's size in millimetres gives
 * the page in pixels, and the shorter side gives the distance of the inner frame, from which
 * colour bars and text take their places. Scale and margins of the profile are only written out as
 * text; they don't move or resize the drawing.
 */
#include "printing/inside/profile_test_page.h"

#include "printing/print_layout.h"

#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <cmath>

namespace {

// About 11.81, so paper of 101.6 by 152.4 mm becomes 1200x1800 pixels.
constexpr double pixelsPerMm = 300 / 25.4;

int rounded(double value) { return int(std::lround(value)); }

// Between two opposite corner pixels.
void outline(QPainter &painter, int x1, int y1, int x2, int y2, int thickness, QRgb colour) {
    // A QRect made of two points includes both. Only the ring between it and the smaller rectangle
    // is filled, so what lies inside the frame stays.
    const QRect all(QPoint(x1, y1), QPoint(x2, y2));
    const QRect inner = all.adjusted(thickness, thickness, -thickness, -thickness);
    for (const QRect &side : QRegion(all).subtracted(inner))
        painter.fillRect(side, QColor(colour));
}

// An L that points into the page.
void cornerMark(QPainter &painter, int x, int y, const QSize &page) {
    constexpr int length = 60, thickness = 6;
    const QColor red(230, 40, 40);
    // In the right or lower half an arm starts 60 pixels earlier, so that it runs towards the
    // middle. At x = 1177 on a page 1200 wide it covers 1117 to 1177, the corner pixel included.
    const int left = x < page.width() / 2 ? x : x - length, top = y < page.height() / 2 ? y : y - length;
    painter.fillRect(left, y, length + 1, thickness + 1, red);
    painter.fillRect(x, top, thickness + 1, length + 1, red);
}

void drawColours(QPainter &painter, const QSize &page, int edge) {
    const Qt::GlobalColor colours[] = {Qt::black, Qt::blue,    Qt::green,  Qt::red,
                                       Qt::cyan,  Qt::magenta, Qt::yellow, Qt::white};
    const int safe = edge + 12, height = rounded(page.height() * 0.05), bottom = page.height() - (edge / 2 + 13);
    // Rounded down: with a width of 1200 and an edge of 150, safe is 162 and each of the eight
    // bars is 109 wide. The few pixels left over stay white inside the outline.
    const int slot = (page.width() - 2 * safe) / 8;
    for (int i = 0; i < 8; ++i)
        painter.fillRect(safe + slot * i, bottom - height, slot, height + 1, colours[i]);
    // Without this line the white bar couldn't be told from the page.
    outline(painter, safe, bottom - height, page.width() - edge - 13, bottom, 2, qRgb(0, 0, 0));
}

void drawSettings(QPainter &painter, const PrinterProfile &profile, const QDateTime &time, int edge) {
    const QStringList lines{"打印测试页 TEST PAGE",
                            "配置: " + profile.displayName,
                            QString("纸张: %1  缩放: %2%").arg(profile.paperSize).arg(profile.scalePercent),
                            QString("边距: 上%1 下%2 左%3 右%4 mm")
                                .arg(profile.marginTop)
                                .arg(profile.marginBottom)
                                .arg(profile.marginLeft)
                                .arg(profile.marginRight),
                            QString("自动旋转: ") + (profile.autoRotate ? "开" : "关") + "  质量: " + profile.quality,
                            "时间: " + time.toString("yyyy-MM-dd HH:mm:ss")};
    QFont font = painter.font();
    font.setPixelSize(24);
    painter.setFont(font);
    painter.setPen(Qt::black);
    int y = edge + 32;
    for (const QString &line : lines) {
        // drawText takes the baseline, so the font's height is added to the top of the line.
        painter.drawText(edge + 42, y + font.pixelSize(), line);
        y += 44;
    }
}

} // namespace

QByteArray renderProfileTestPage(const PrinterProfile &profile, const QDateTime &time) {
    // The fallback is in inches and has to become millimetres before it is scaled to pixels.
    const QSizeF paper = paperMm(profile).value_or(nominalPaperInches({}) * 25.4) * pixelsPerMm;
    const QSize page(rounded(paper.width()), rounded(paper.height()));
    QImage image(page, QImage::Format_RGB32);
    // Stores 11811 dots per metre in the PNG, so that the file carries its physical size too.
    image.setDotsPerMeterX(rounded(pixelsPerMm * 1000));
    image.setDotsPerMeterY(rounded(pixelsPerMm * 1000));
    image.fill(Qt::white);
    QPainter painter(&image);
    const int width = page.width(), height = page.height(), small = std::min(width, height);
    outline(painter, 12, 12, width - 13, height - 13, 6, qRgb(0, 0, 0));
    const int edge = rounded(small / 8.0), cross = rounded(small * 0.06);
    outline(painter, edge + 12, edge + 12, width - edge - 13, height - edge - 13, 2, qRgb(120, 120, 120));
    painter.fillRect(width / 2 - cross, height / 2 - 3, 2 * cross + 1, 7, Qt::black);
    painter.fillRect(width / 2 - 3, height / 2 - cross, 7, 2 * cross + 1, Qt::black);
    // Both pairs lie 22 pixels from their edges: on a width of 1200 the last pixel is 1199, and
    // 1199 - 1177 is 22.
    for (const int x : {22, width - 23})
        for (const int y : {22, height - 23})
            cornerMark(painter, x, y, page);
    drawColours(painter, page, edge);
    drawSettings(painter, profile, time, edge);
    // The painter must let go of the image before it is saved.
    painter.end();

    QByteArray file;
    QBuffer output(&file);
    output.open(QIODevice::WriteOnly);
    image.save(&output, "PNG");
    return file;
}
