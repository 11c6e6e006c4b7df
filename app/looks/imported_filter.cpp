/*
 * Turns the bytes of a filter file into a matrix or a table, chosen by the file's ending. JSON
 * holds the matrix itself. For .cube and .xmp the table is kept and a matrix is fitted beside it,
 * while a Hald picture leaves only the fitted matrix. Both fits collect colours before and after
 * and hand them to fitMatrix().
 */
#include "looks/imported_filter.h"

#include "base/json.h"
#include "base/problem.h"
#include "looks/cube_file.h"
#include "looks/xmp_look.h"
#include "pictures/photo_codec.h"

namespace {

ImportedFilter readMatrixFile(const QByteArray &content) {
    const auto object = json::parseObject(content);
    if (!object) throw Problem("JSON 文件已损坏或不完整", "bad_filter");
    const QJsonArray rows = (*object)["matrix"].toArray();
    if (rows.size() < 4) throw Problem("JSON 缺少 matrix 字段（需要 4x5 二维数组）", "bad_filter");
    ImportedFilter filter;
    for (int row = 0; row < 4; ++row) {
        const QJsonArray values = rows[row].isArray() ? rows[row].toArray() : QJsonArray{1, 0, 0, 0, 0};
        for (int column = 0; column < 5; ++column) {
            // Short rows are filled up with zeros, so that 1, 0, 0 becomes 1, 0, 0, 0, 0. Values
            // after the fifth are ignored.
            const QJsonValue value = column < values.size() ? values[column] : QJsonValue(0);
            if (!value.isDouble()) throw Problem("JSON 的 matrix 只能包含数字", "bad_filter");
            filter.matrix[size_t(5 * row + column)] = value.toDouble();
        }
    }
    return filter;
}

// A Hald picture shows all colours in order: as a table with N points an edge, whose rows run on from line to line.
ColorMatrix fitHald(const QImage &picture) {
    const qint64 pixels = qint64(picture.width()) * picture.height();
    int size = 4;
    // Looks for the edge whose cube is the number of pixels: 512 x 512 is 262,144, which is 64
    // cubed. The product is 64 bits wide, as the sides of a large picture can overflow an int.
    while (size <= 256 && qint64(size) * size * size != pixels)
        ++size;
    if (size > 256) throw Problem("这张图片不是 Hald 色表", "bad_filter"); // a photo, for example
    std::vector<ColorSample> samples;
    for (int step = 0; step < 20; ++step) {
        for (int turn = 0; turn < 3; ++turn) {
            // Scatters 60 colours over the cube. The mask also wraps negative numbers into 0 to
            // 255: step 0, turn 1 gives 97, -125 and -83, which become 97, 131 and 173.
            const int levels[] = {(37 * step + 97 * turn) & 255, (53 * step - 125 * turn) & 255,
                                  (71 * step - 83 * turn) & 255};
            qint64 place = 0;
            ColorSample sample;
            // From blue down to red, because red runs fastest in the picture. With 4 points an
            // edge, 97, 131, 173 are nearest to points 1, 2, 2, so the place is (2 * 4 + 2) * 4 +
            // 1 = 41, which is x 1, y 5 in a picture 8 wide.
            for (int c = 2; c >= 0; --c) {
                // The picture has this colour at the nearest point of its table.
                const qint64 point = qRound((size - 1) * levels[c] / 255.0);
                place = place * size + point;
                // The colour of the point, not the one asked for: 1/3 here instead of 97/255.
                // Otherwise the rounding would enter the fit as an error.
                sample.from[size_t(c)] = double(point) / (size - 1);
            }
            const QRgb seen = picture.pixel(int(place % picture.width()), int(place / picture.width()));
            sample.to = {qRed(seen) / 255.0, qGreen(seen) / 255.0, qBlue(seen) / 255.0};
            samples.push_back(sample);
        }
    }
    return fitMatrix(samples);
}

ImportedFilter readHald(const QByteArray &content) {
    QImage picture;
    try {
        picture = decodePhoto(content);
    } catch (const std::exception &) {
    }
    // An exception above leaves the picture null, so both ways to fail end in the same sentence.
    if (picture.isNull()) throw Problem("PNG/JPEG 解码失败", "bad_filter");
    return {.matrix = fitHald(picture), .isHald = true};
}

ImportedFilter readTable(const QString &ending, const QByteArray &content) {
    if (!content.isValidUtf8()) throw Problem("文件不是 UTF-8 文本", "bad_filter");
    ImportedFilter filter{.table = ending == "xmp" ? convertXmp(content) : parseCube(content)};
    filter.matrix = fitTableMatrix(*filter.table);
    return filter;
}

} // namespace

const QStringList &filterEndings() {
    static const QStringList endings{"cube", "xmp", "json", "png", "jpg", "jpeg"};
    return endings;
}

ImportedFilter readFilterFile(const QString &ending, const QByteArray &content) {
    // Asked before the content, so that an unknown ending is named even if the file is empty.
    if (!filterEndings().contains(ending))
        throw Problem("不支持的滤镜文件类型：." + ending + "（支持 .cube、Lightroom .xmp、JSON 和 Hald PNG）",
                      "bad_filter");
    if (content.isEmpty()) throw Problem("无法读取所选滤镜文件", "bad_filter");
    if (ending == "json") return readMatrixFile(content);
    // What is left here is png, jpg or jpeg.
    return ending == "cube" || ending == "xmp" ? readTable(ending, content) : readHald(content);
}

ColorMatrix fitTableMatrix(const ColorTable &table) {
    std::vector<ColorSample> samples;
    for (int i = 0; i < 64; ++i) {
        // Four levels a channel: 0, 1/3, 2/3 and 1. The whole-number divisions come first, so i =
        // 27 gives 3, 2, 1 and thus the colour 1, 2/3, 1/3.
        const std::array<double, 3> color{i % 4 / 3.0, i / 4 % 4 / 3.0, i / 16 / 3.0};
        samples.push_back({color, sampleColorTable(table, color)});
    }
    return fitMatrix(samples);
}
