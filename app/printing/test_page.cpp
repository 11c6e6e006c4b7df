/*
 * Paints a page of 1200 × 1800 pixels and returns it as a JPEG. Everything on it, letters
 * included, is made of rectangles that pass through Canvas::fill(). renderPrinterTestPage() paints
 * the background first, then the description, the patterns and the closing box; later drawings
 * cover earlier ones, so the order matters. Positions are fixed pixels: nothing is measured,
 * wrapped or scaled to fit.
 */
#include "printing/test_page.h"

#include <QBuffer>
#include <QImage>
#include <QPainter>
#include <QtMath>

namespace {

constexpr int width = 1200, height = 1800;

// The printable ASCII characters from the blank on: seven rows each, five bits a row.
constexpr quint8 font[95][7] = {
    {0, 0, 0, 0, 0, 0, 0},        {4, 4, 4, 4, 4, 0, 4},        {10, 10, 0, 0, 0, 0, 0},
    {10, 10, 31, 10, 31, 10, 10}, {4, 15, 20, 14, 5, 30, 4},    {24, 25, 2, 4, 8, 19, 3},
    {12, 18, 20, 8, 21, 18, 13},  {12, 4, 8, 0, 0, 0, 0},       {2, 4, 8, 8, 8, 4, 2},
    {8, 4, 2, 2, 2, 4, 8},        {0, 4, 21, 14, 21, 4, 0},     {0, 4, 4, 31, 4, 4, 0},
    {0, 0, 0, 0, 12, 4, 8},       {0, 0, 0, 31, 0, 0, 0},       {0, 0, 0, 0, 0, 12, 12},
    {0, 1, 2, 4, 8, 16, 0},       {14, 17, 19, 21, 25, 17, 14}, {4, 12, 4, 4, 4, 4, 14},
    {14, 17, 1, 2, 4, 8, 31},     {31, 2, 4, 2, 1, 17, 14},     {2, 6, 10, 18, 31, 2, 2},
    {31, 16, 30, 1, 1, 17, 14},   {6, 8, 16, 30, 17, 17, 14},   {31, 1, 2, 4, 8, 8, 8},
    {14, 17, 17, 14, 17, 17, 14}, {14, 17, 17, 15, 1, 2, 12},   {0, 12, 12, 0, 12, 12, 0},
    {0, 12, 12, 0, 12, 4, 8},     {2, 4, 8, 16, 8, 4, 2},       {0, 0, 31, 0, 31, 0, 0},
    {8, 4, 2, 1, 2, 4, 8},        {14, 17, 1, 2, 4, 0, 4},      {14, 17, 1, 13, 21, 21, 14},
    {14, 17, 17, 17, 31, 17, 17}, {30, 17, 17, 30, 17, 17, 30}, {14, 17, 16, 16, 16, 17, 14},
    {28, 18, 17, 17, 17, 18, 28}, {31, 16, 16, 30, 16, 16, 31}, {31, 16, 16, 30, 16, 16, 16},
    {14, 17, 16, 23, 17, 17, 15}, {17, 17, 17, 31, 17, 17, 17}, {14, 4, 4, 4, 4, 4, 14},
    {7, 2, 2, 2, 2, 18, 12},      {17, 18, 20, 24, 20, 18, 17}, {16, 16, 16, 16, 16, 16, 31},
    {17, 27, 21, 21, 17, 17, 17}, {17, 17, 25, 21, 19, 17, 17}, {14, 17, 17, 17, 17, 17, 14},
    {30, 17, 17, 30, 16, 16, 16}, {14, 17, 17, 17, 21, 18, 13}, {30, 17, 17, 30, 20, 18, 17},
    {15, 16, 16, 14, 1, 1, 30},   {31, 4, 4, 4, 4, 4, 4},       {17, 17, 17, 17, 17, 17, 14},
    {17, 17, 17, 17, 17, 10, 4},  {17, 17, 17, 21, 21, 21, 10}, {17, 17, 10, 4, 10, 17, 17},
    {17, 17, 17, 10, 4, 4, 4},    {31, 1, 2, 4, 8, 16, 31},     {14, 8, 8, 8, 8, 8, 14},
    {0, 16, 8, 4, 2, 1, 0},       {14, 2, 2, 2, 2, 2, 14},      {4, 10, 17, 0, 0, 0, 0},
    {0, 0, 0, 0, 0, 0, 31},       {8, 4, 2, 0, 0, 0, 0},        {0, 0, 14, 1, 15, 17, 15},
    {16, 16, 22, 25, 17, 17, 30}, {0, 0, 14, 16, 16, 17, 14},   {1, 1, 13, 19, 17, 17, 15},
    {0, 0, 14, 17, 31, 16, 14},   {6, 9, 8, 28, 8, 8, 8},       {0, 0, 15, 17, 17, 15, 1},
    {16, 16, 22, 25, 17, 17, 17}, {4, 0, 12, 4, 4, 4, 14},      {2, 0, 6, 2, 2, 18, 12},
    {16, 16, 18, 20, 24, 20, 18}, {12, 4, 4, 4, 4, 4, 14},      {0, 0, 26, 21, 21, 17, 17},
    {0, 0, 22, 25, 17, 17, 17},   {0, 0, 14, 17, 17, 17, 14},   {0, 0, 30, 17, 30, 16, 16},
    {0, 0, 13, 19, 15, 1, 1},     {0, 0, 22, 25, 16, 16, 16},   {0, 0, 14, 16, 14, 1, 30},
    {8, 8, 28, 8, 8, 9, 6},       {0, 0, 17, 17, 17, 19, 13},   {0, 0, 17, 17, 17, 10, 4},
    {0, 0, 17, 17, 21, 21, 10},   {0, 0, 17, 10, 4, 10, 17},    {0, 0, 17, 17, 15, 1, 14},
    {0, 0, 31, 2, 4, 8, 31},      {2, 4, 4, 8, 4, 4, 2},        {4, 4, 4, 4, 4, 4, 4},
    {8, 4, 4, 2, 4, 4, 8},        {0, 0, 8, 21, 2, 0, 0},
};

// Draws whole pixels, so that edges are as sharp as the printer can make them.
class Canvas {
public:
    // The painter stays open on the image for as long as the canvas lives, so the image must be
    // declared first and destroyed last.
    explicit Canvas(QImage &image) : painter_(&image) {}

    void fill(int x, int y, int w, int h, QRgb colour) { painter_.fillRect(x, y, w, h, QColor(colour)); }
    // Both ends belong to the line: 84 to 1116 is 1033 pixels. The thickness is centred on y, and
    // an even one has its extra pixel above: 3 at y = 40 covers 39 to 41, 2 at y = 292 covers 291
    // and 292.
    void horizontal(int x1, int x2, int y, QRgb colour, int thickness) {
        fill(x1, y - thickness / 2, x2 - x1 + 1, thickness, colour);
    }
    void vertical(int y1, int y2, int x, QRgb colour, int thickness) {
        fill(x - thickness / 2, y1, thickness, y2 - y1 + 1, colour);
    }
    void outline(int x, int y, int w, int h, QRgb colour, int thickness) {
        fill(x, y, w, thickness, colour);
        fill(x, y + h - thickness, w, thickness, colour);
        fill(x, y, thickness, h, colour);
        fill(x + w - thickness, y, thickness, h, colour);
    }
    void text(const QString &text, int x, int y, QRgb colour, int scale) {
        for (const QChar character : text) {
            // The index into the font: 'A' is 65 - 32 = 33. Characters outside the 95 fail the
            // test below, draw nothing and still take a full place.
            const int glyph = character.unicode() - ' ';
            // Bit 16 is the leftmost column, and the shift binds tighter than the &: a row of 17
            // sets columns 0 and 4. Each set bit becomes a square of scale × scale pixels.
            for (int row = 0; row < 7 && glyph >= 0 && glyph < 95; ++row)
                for (int column = 0; column < 5; ++column)
                    if (font[glyph][row] & 16 >> column)
                        fill(x + scale * column, y + scale * row, scale, scale, colour);
            // Five columns and a gap of one. At scale 5 a character takes 30 pixels, so the 34
            // characters of the longest closing line end at 100 + 1020 = 1120, inside the box that
            // ends at 1140.
            x += 6 * scale;
        }
    }
    void target(int x, int y) {
        const QRgb black = qRgb(0, 0, 0);
        outline(x - 60, y - 60, 120, 120, black, 2);
        horizontal(x - 60, x + 60, y, black, 2);
        vertical(y - 60, y + 60, x, black, 2);
        // The circle is about 113 pixels round, so 360 points leave no gap; several fall on the
        // same pixel.
        for (int degree = 0; degree < 360; ++degree)
            fill(x + qRound(18 * qCos(qDegreesToRadians(double(degree)))),
                 y + qRound(18 * qSin(qDegreesToRadians(double(degree)))), 1, 1, black);
    }

private:
    QPainter painter_;
};

void drawDescription(Canvas &canvas, const PrinterInfo &printer, const QString &time) {
    const QRgb white = qRgb(255, 255, 255), violet = qRgb(139, 92, 244);
    canvas.fill(60, 40, 1080, 140, violet);
    canvas.horizontal(60, 1140, 40, white, 3);
    canvas.horizontal(60, 1140, 180, white, 3);
    canvas.text("QINGLAN STUDIO · 晴岚映像", 110, 78, white, 6);
    canvas.text("SnapKiosk Printer Test Page", 110, 135, qRgb(233, 213, 255), 3);
    canvas.fill(60, 220, 1080, 520, white);
    canvas.outline(60, 220, 1080, 520, qRgb(221, 221, 221), 3);
    canvas.horizontal(84, 1116, 292, qRgb(234, 234, 234), 2);
    canvas.text("PRINTER INFORMATION", 84, 252, violet, 4);
    const std::pair<QString, QString> rows[] = {
        {"Printer Name:", printer.name},
        {"Vendor:", printer.manufacturer},
        {"Printer ID:", printer.id},
        {"Type:", printerTypeName(printer.type)},
        {"Status:", printerStatusName(printer.status)},
        {"Location:", printer.location.isEmpty() ? "—" : printer.location},
        {"Paper Size:", "4\" × 6\" (4R / 102×152mm)"},
        {"Resolution:", "1200 x 1800 px (4R @ 300 dpi)"},
        {"Copies:", "1"},
        {"Printed At:", time},
    };
    // Ten rows, 40 apart, put the last at 680, and its letters end 21 pixels lower. An eleventh
    // would run into the frame's lower edge, which starts at 737.
    int y = 320;
    for (const auto &[label, value] : rows) {
        canvas.text(label, 84, y, qRgb(119, 119, 119), 3);
        // From 380 there is room for 42 characters of 18 pixels before the box ends at 1140;
        // longer values run on over its edge.
        canvas.text(value, 380, y, qRgb(17, 17, 17), 3);
        y += 40;
    }
}

void drawPatterns(Canvas &canvas) {
    const QRgb white = qRgb(255, 255, 255), black = qRgb(0, 0, 0), grey = qRgb(85, 85, 85);
    const QRgb patches[2][3] = {{qRgb(255, 0, 0), qRgb(0, 255, 0), qRgb(0, 0, 255)},
                                {qRgb(0, 255, 255), qRgb(255, 0, 255), qRgb(255, 255, 0)}};
    // Each patch of the second row is the complement of the one above it: cyan under red, magenta
    // under green, yellow under blue.
    for (int row = 0; row < 2; ++row)
        for (int column = 0; column < 3; ++column)
            canvas.fill(60 + 360 * column, 780 + 100 * row, 360, 80, patches[row][column]);
    canvas.text("R  G  B", 84, 806, white, 4);
    canvas.text("C  M  Y", 84, 906, black, 4);
    for (int step = 0; step < 9; ++step) {
        // Eight steps of 32 give 255 - 256 = -1, which qRgb() would cut to its low eight bits and
        // turn into white. The levels are 255, 223 and so on down to 31, then 0.
        const int level = std::max(0, 255 - 32 * step);
        canvas.fill(60 + 120 * step, 980, 120, 80, qRgb(level, level, level));
    }
    canvas.text("9-step Grayscale (255 -> 0)", 84, 1006, grey, 3);
    canvas.target(180, 1200);
    canvas.target(1020, 1200);
    // Forty lines of one pixel with one clear row between them, from 1140 to 1218. Scaling on the
    // way to the paper would show here as bands or plain grey.
    for (int line = 0; line <= 78; line += 2)
        canvas.horizontal(320, 880, 1140 + line, qRgb(51, 51, 51), 1);
    canvas.text("Resolution test (1-2px lines)", 320, 1120, grey, 3);
}

} // namespace

QByteArray renderPrinterTestPage(const PrinterInfo &printer, const QDateTime &time) {
    const QString timeText = time.toString("yyyy-MM-dd HH:mm:ss");
    QImage image(width, height, QImage::Format_RGB32);
    Canvas canvas(image);
    // A new QImage has undefined pixels, so these rows must cover the whole page. Dividing by
    // height - 1 lets the last row reach t = 1: the colour runs from (255, 252, 246) at the top to
    // (235, 222, 206).
    for (int y = 0; y < height; ++y) {
        const double t = y / double(height - 1);
        canvas.fill(0, y, width, 1, qRgb(255 - qRound(20 * t), 252 - qRound(30 * t), 246 - qRound(40 * t)));
    }
    drawDescription(canvas, printer, timeText);
    drawPatterns(canvas);
    canvas.fill(60, 1440, 1080, 260, qRgb(243, 237, 252));
    canvas.outline(60, 1440, 1080, 260, qRgb(139, 92, 244), 4);
    canvas.text("If you can read this,", 100, 1490, qRgb(139, 92, 244), 6);
    canvas.text("your printer is working correctly!", 100, 1570, qRgb(91, 44, 196), 5);
    canvas.text("ok -- " + timeText + " --", 100, 1650, qRgb(51, 51, 51), 3);

    QByteArray page;
    QBuffer output(&page);
    output.open(QIODevice::WriteOnly);
    image.save(&output, "JPEG", 92);
    return page;
}
