/*
 * Checks the readers of filter files with what other programs write, with known mistakes and with
 * random damage, and then the colours that come out. problemOf() turns a thrown Problem into its
 * text so that cases can stand in a table, while preset() and colourAfter() go from a few XMP
 * settings to one colour. The last test compares applyColorTable() with ffmpeg, which must be
 * installed.
 */
#include "looks/cube_file.h"
#include "looks/imported_filter.h"
#include "looks/table_renderer.h"
#include "looks/xmp_look.h"

#include "base/files.h"
#include "base/problem.h"
#include "platform/app_paths/app_paths.h"

#include <QBuffer>
#include <QProcess>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <random>

namespace {

// The table with two points an edge that changes nothing, red running fastest. Each row is six
// bytes long, which left(36) and mid(6) below rely on.
const QByteArray corners = "0 0 0\n1 0 0\n0 1 0\n1 1 0\n0 0 1\n1 0 1\n0 1 1\n1 1 1\n";

// An empty text means that the file was read. Exceptions of other types are not caught and fail
// the test.
QString problemOf(const QString &ending, const QByteArray &content) {
    try {
        readFilterFile(ending, content);
        return {};
    } catch (const Problem &problem) {
        return problem.text();
    }
}

// Attributes go into the tag of the description and elements inside it, the two ways in which a
// preset can hold its settings.
QByteArray preset(const QByteArray &attributes, const QByteArray &elements = {}) {
    return R"(<x:xmpmeta xmlns:x="adobe:ns:meta/"><rdf:RDF xmlns:rdf="http://www.w3.org/1999/02/22-rdf-syntax-ns#">
              <rdf:Description xmlns:crs="http://ns.adobe.com/camera-raw-settings/1.0/" )" +
           attributes + ">" + elements + "</rdf:Description></rdf:RDF></x:xmpmeta>";
}

std::array<double, 3> colourAfter(const QByteArray &preset, std::array<double, 3> color) {
    return sampleColorTable(convertXmp(preset), color);
}

} // namespace

TEST(CubeFile, ReadsWhatOthersWrite) {
    // A byte order mark, CRLF, a keyword in small letters, comments, an unknown keyword and a plus
    // sign must all be accepted. The T after \xBF ends the escape because it is no hex digit; a
    // letter from A to F there would be taken into it.
    const ColorTable plain = parseCube("\xEF\xBB\xBFTITLE \"A look\"\r\n# made by hand\r\nlut_3d_size 2 # small\r\n"
                                       "LUT_IN_VIDEO_RANGE\r\nDOMAIN_MAX 2 2 +2.0\r\n\r\n" +
                                       corners);
    EXPECT_EQ(plain.values, ColorTable().values);
    EXPECT_EQ(plain.title, "A look");
    EXPECT_EQ(plain.domainMax[2], 2);

    const ColorTable curves = parseCube("LUT_1D_SIZE 3\n0 0 0\n.25 .5 .75\n1 1 1\n");
    EXPECT_EQ(curves.size, 2);
    // A cube of two points that changes nothing would give 0.5, so 0.25 and 0.75 can only come
    // from the middle row of the curves.
    EXPECT_NEAR(sampleColorTable(curves, {0.5, 0.5, 0.5})[0], 0.25, 1e-6);
    EXPECT_NEAR(sampleColorTable(curves, {0.5, 0.5, 0.5})[2], 0.75, 1e-6);

    ColorTable film = curves;
    film.filmEffects = {.grain = 0.05, .vignette = 0.3, .monochrome = true};
    film.title = "晴岚";
    // Holds only if toCube() writes the effects and a title beyond ASCII too, and parseCube()
    // reads them back.
    EXPECT_EQ(parseCube(toCube(film)), film);
}

TEST(FilterFiles, SayWhatIsWrong) {
    // Some cases need a word. left(36) leaves six rows of eight. Sizes out of range are refused by
    // their line alone, with no rows behind it. 1e400 is too large for a double. A hue without
    // saturation colours nothing. The nested entities would grow to 10,000 letters, ten times ten
    // at each level, and must be refused instead.
    const struct {
        const char *ending;
        QByteArray content;
        QString problem;
    } cases[] = {
        {"cube", "", "无法读取所选滤镜文件"},
        {"cube", "LUT_3D_SIZE 2\n" + corners.left(36), "LUT 数据数量不匹配：需要 8 行，实际 6 行"},
        {"cube", "LUT_3D_SIZE 66\n", "仅支持 2 到 65 阶的 3D LUT"},
        {"cube", "LUT_3D_SIZE 2\nDOMAIN_MIN 0 0\n", "DOMAIN_MIN 需要 3 个数值"},
        {"cube", "LUT_3D_SIZE 2\nDOMAIN_MAX 1 1 0\n" + corners, "LUT DOMAIN_MAX 必须大于 DOMAIN_MIN"},
        {"cube", "LUT_3D_SIZE 2\n1 2\n", "LUT 数据行必须包含 RGB 三个数值"},
        {"cube", "LUT_3D_SIZE 2\n1e400 0 0\n", "LUT 包含无效数值"},
        {"cube", "LUT_1D_SIZE 99999999\n", "LUT_1D_SIZE 必须为 0 或 2 到 65536"},
        {"cube", "\xff\xfe\x41", "文件不是 UTF-8 文本"},
        {"xmp", preset("crs:Exposure2012='1'").left(200), "XMP 文件已损坏或不完整"},
        {"xmp", preset("crs:ColorGradeShadowHue='200'"), "此 XMP 没有可转换的全局色调、曲线、HSL 或颜色分级参数"},
        {"xmp", R"(<!DOCTYPE a [<!ENTITY x "yyyyyyyyyy"><!ENTITY z "&x;&x;&x;&x;&x;&x;&x;&x;&x;&x;">
                   <!ENTITY b "&z;&z;&z;&z;&z;&z;&z;&z;&z;&z;"><!ENTITY c "&b;&b;&b;&b;&b;&b;&b;&b;&b;&b;">]><a>&c;</a>)",
         "XMP 文件已损坏或不完整"},
        {"json", "[]", "JSON 文件已损坏或不完整"},
        {"json", R"({"matrix": [[1,0,0,0,0],[0,1,0,0,0]]})", "JSON 缺少 matrix 字段（需要 4x5 二维数组）"},
        {"png", "no picture", "PNG/JPEG 解码失败"},
        {"exe", "MZ", "不支持的滤镜文件类型：.exe（支持 .cube、Lightroom .xmp、JSON 和 Hald PNG）"},
    };
    for (const auto &[ending, content, problem] : cases)
        EXPECT_EQ(problemOf(ending, content), problem) << content.left(60).toStdString();
    // Both numbers lie below the smallest normal double. They must count as nearly zero, not as
    // invalid like 1e400. mid(6) drops the first row, whose place they take.
    EXPECT_EQ(problemOf("cube", "LUT_3D_SIZE 2\n2e-308 -4e-320 0\n" + corners.mid(6)), ""); // next to nothing
    const QByteArray portrait = readFile(AppPaths::shipped("assets/ai_styles/none.jpg"));
    EXPECT_EQ(problemOf("jpg", portrait), "这张图片不是 Hald 色表");
    // Rows of three numbers are enough, since the missing ones count as zero.
    EXPECT_EQ(problemOf("json", R"({"matrix": [[1,0,0],[0,1,0],[0,0,1],[0,0,0]]})"), "");
}

// Whatever happened to a file on its way: it is read and can be used, or one sentence says why not.
TEST(FilterFiles, SurviveAnyDamage) {
    QByteArray hald;
    QBuffer buffer(&hald);
    // 64 pixels are 4 cubed, the smallest Hald picture that is accepted.
    QImage(8, 8, QImage::Format_RGB32).save(&buffer, "PNG");
    const std::pair<QString, QByteArray> files[] = {
        {"cube", toCube({.shaper = {0, 0, 0, 0.4f, 0.5f, 0.6f, 1, 1, 1}, .filmEffects = {.grain = 0.1}, .title = "x"})},
        {"xmp", preset("crs:Exposure2012='+1.00' crs:ToneCurvePV2012='0, 0, 128, 64'")},
        {"json", R"({"matrix": [[1.1, 0, 0, 0, 5], [0, 1], [0, 0, 0.8], [0, 0, 0, 1]]})"},
        {"png", hald},
    };
    // The fixed seed makes each run repeat the same damage, so that a failure can be found again.
    std::mt19937 random(14);
    // From 0 to below - 1. The 1 keeps the division from being by zero when the content has become
    // empty.
    const auto any = [&random](qsizetype below) { return qsizetype(random() % size_t(std::max<qsizetype>(below, 1))); };
    // The zero byte needs its length given, as a plain literal would end before it.
    const QByteArrayList words{"-", "9", "1e38", "nan", " ", "\n", "#", "<", "\"", QByteArray(1, '\0')};
    // The variable can raise the number of runs but not lower it below 200. Unset, it counts as 0.
    const int runs = std::max(200, qEnvironmentVariableIntValue("DAMAGED_FILES"));
    for (int run = 0; run < runs; ++run) {
        // A copy, so damage does not add up from run to run. The four kinds take turns.
        auto [ending, content] = files[run % 4];
        // One to four changes, as any(4) is 0 to 3 and the loop includes 0.
        for (qsizetype change = any(4); change >= 0; --change) {
            const qsizetype at = any(content.size());
            // A third of the changes cut out up to 19 bytes. The others insert, either up to 30
            // bytes of the file itself or one of the words.
            if (any(3) == 0)
                content.remove(at, any(20));
            else
                content.insert(at, any(3) == 0 ? content.mid(any(content.size()), 30) : words[any(words.size())]);
        }
        try {
            const ImportedFilter filter = readFilterFile(ending, content);
            QImage picture(4, 4, QImage::Format_RGB32);
            picture.fill(Qt::gray);
            // What was read is also used, since a bad number or size might do its harm only here.
            // A matrix without a table is made into one first.
            applyColorTable(picture, filter.table.value_or(tableOf(filter.matrix)));
        } catch (const Problem &problem) {
            EXPECT_FALSE(problem.text().isEmpty());
        }
    }
}

TEST(XmpLook, TakesThePresetsOwnValues) {
    const auto brighter = colourAfter(preset("crs:Exposure2012='+1.00'"), {0.5, 0.25, 0});
    // One stop more is twice the light: 0.5 becomes 1 and 0.25 becomes 0.5.
    EXPECT_NEAR(brighter[0], 1, 0.01);
    EXPECT_NEAR(brighter[1], 0.5, 0.01);

    // As Lightroom writes it: all points on one line. What lies in a look or a mask has the same names.
    const QByteArray curve = "<crs:ToneCurvePV2012><rdf:Seq><rdf:li>0, 0</rdf:li><rdf:li>128, 64</rdf:li>"
                             "<rdf:li>255, 255</rdf:li></rdf:Seq></crs:ToneCurvePV2012>";
    // The same names with strong values: an exposure of 4 and a curve through 250 instead of 64.
    // If either were taken, the result would be far from 64/255. replace() works in place, hence
    // the copy of the curve.
    const QByteArray others = "<crs:Look><rdf:Description crs:Exposure2012='4'>" +
                              QByteArray(curve).replace("64", "250") +
                              "</rdf:Description></crs:Look><crs:MaskGroupBasedCorrections><rdf:Seq><rdf:li "
                              "crs:Exposure2012='4'/></rdf:Seq></crs:MaskGroupBasedCorrections>";
    // 128 is itself a point of the curve, so 64 is expected without regard to how the curve runs
    // between points.
    EXPECT_NEAR(colourAfter(preset("crs:Contrast2012='0'", curve + others), {128 / 255.0, 0, 0})[0], 64 / 255.0, 0.01);

    // The older split toning names must still work beside a newer one that is 0. Hue 240 is blue,
    // so blue must rise above red in a dark grey.
    const auto graded = colourAfter(
        preset("crs:ColorGradeShadowLum='0' crs:SplitToningShadowHue='240' crs:SplitToningShadowSaturation='80'"),
        {0.1, 0.1, 0.1});
    EXPECT_GT(graded[2], graded[0] + 0.02);
    EXPECT_GT(colourAfter(preset("crs:ColorGradeHighlightLum='100'"), {0.9, 0.9, 0.9})[0], 0.95);

    // Grey must win even though the preset also raises the saturation.
    const auto grey = colourAfter(preset("crs:ConvertToGrayscale='True' crs:Saturation='+50'"), {0.9, 0.2, 0.4});
    EXPECT_NEAR(grey[0], grey[1], 0.01);
    EXPECT_NEAR(grey[1], grey[2], 0.01);
}

// A program that many photographers use makes the same picture from the same table.
TEST(ColorTable, LooksAsInFfmpeg) {
    const QTemporaryDir folder;
    const ColorTable look = convertXmp(preset("crs:Exposure2012='0.3' crs:Vibrance='40' crs:HueAdjustmentBlue='-60'"));
    replaceFile(folder.filePath("look.cube"), toCube(look));
    // Holds all 65,536 pairs of red and green, with blue wrapping around: at x 100, y 50 it is 550
    // & 255 = 38.
    QImage picture(256, 256, QImage::Format_RGB32);
    for (int y = 0; y < 256; ++y)
        for (int x = 0; x < 256; ++x)
            picture.setPixel(x, y, qRgb(x, y, (3 * x + 5 * y) & 255));
    picture.save(folder.filePath("in.png"));
    QProcess ffmpeg;
    ffmpeg.setWorkingDirectory(folder.path());
    // gbrp keeps the pixels in RGB, so that no conversion to YUV adds its own rounding. The
    // interpolation is named because ffmpeg would otherwise use tetrahedral.
    ffmpeg.start("ffmpeg", {"-loglevel", "error", "-i", "in.png", "-vf", "format=gbrp,lut3d=look.cube:interp=trilinear",
                            "-pix_fmt", "rgb24", "out.png"});
    // Also false if ffmpeg cannot be started: the test then fails and is not skipped.
    ASSERT_TRUE(ffmpeg.waitForFinished(60'000));
    const QImage theirs(folder.filePath("out.png"));
    // If ffmpeg wrote no picture, the image is null and its size differs, and the message shows
    // what ffmpeg said.
    ASSERT_EQ(theirs.size(), picture.size()) << ffmpeg.readAllStandardError().toStdString();
    // Only now, as it changes the picture in place, and in.png had to be saved with the colours
    // from before.
    applyColorTable(picture, look);
    int most = 0;
    for (int y = 0; y < 256; ++y) {
        for (int x = 0; x < 256; ++x) {
            const QRgb a = picture.pixel(x, y), b = theirs.pixel(x, y);
            most = std::max(
                {most, std::abs(qRed(a) - qRed(b)), std::abs(qGreen(a) - qGreen(b)), std::abs(qBlue(a) - qBlue(b))});
        }
    }
    // The largest difference in one channel of one pixel, in levels of 255. Two leave room for
    // rounding.
    EXPECT_LE(most, 2);
}
