/*
 * Checks the PDF made from a photo by drawing it with pdftoppm and looking at single pixels. At 72
 * dots per inch one pixel is one point, so pixel positions can be read as places on the page.
 * Refusals are compared by their exact message. The last two tests need no drawing: they check
 * that a ticket survives the round trip and which options native_printer accepts. The machine
 * needs pdftoppm and ImageMagick's convert.
 */
#include "runner/printing/print_document.h"

#include "runner/printing/native_printer.h"

#include <QColorSpace>
#include <QImage>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

const QSizeF page4x6(288, 432);

// Gives an empty text if nothing was thrown, so comparing with "" checks for success.
QString messageOf(const std::function<void()> &work) {
    try {
        work();
    } catch (const std::exception &error) {
        return QString::fromUtf8(error.what());
    }
    return {};
}

// The page as a print server draws it.
QImage print(const QString &photo, const PrintPaper &paper, const PhotoLayout &layout = {}) {
    const QTemporaryDir folder;
    // The picture's path has no suffix because pdftoppm adds .png itself.
    const QString pdf = folder.filePath("page.pdf"), picture = folder.filePath("page");
    QFile file(pdf);
    EXPECT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(makePrintDocument(photo, paper, layout));
    // Closing writes out what is still buffered, before another process reads the file.
    file.close();
    const QString command = "pdftoppm -r 72 -png -singlefile " + pdf + " " + picture;
    EXPECT_EQ(std::system(command.toUtf8()), 0);
    // The image is loaded into memory here, so it outlives the folder that is deleted on return.
    return QImage(picture + ".png");
}

} // namespace

TEST(PrintDocument, RefusesPagesThatNobodyCanPrint) {
    const QTemporaryDir folder;
    const QString picture = folder.filePath("photo.png");
    ASSERT_TRUE(QImage(30, 20, QImage::Format_RGB32).save(picture));
    const auto refusal = [&](const QSizeF &page, const PhotoLayout &layout) {
        return messageOf([&] { makePrintDocument(picture, {"paper", page, false}, layout); });
    };
    const QString paper = "纸张或缩放参数无效", photo = "无法读取有效打印照片或边距无效";
    EXPECT_EQ(refusal({14400.5, 432}, {}), paper);
    EXPECT_EQ(refusal(page4x6, {.scalePercent = 400.5}), paper);
    // Margins that leave no room share their message with an unreadable photo, not with the paper
    // and the scale.
    EXPECT_EQ(refusal(page4x6, {.marginLeft = 60, .marginRight = 60}), photo);
}

// A page with a dark left half and a light right half shows whether each way of storing a picture comes out upright.
TEST(PrintDocument, ShowsEveryKindOfPictureUpright) {
    const QTemporaryDir folder;
    // 200 x 300 has the proportions of the 288 x 432 page, so the picture fills it at a scale of
    // 1.44 and the red quarter ends at x = 144, y = 216. The pixels looked at below lie well
    // inside the upper left, upper right and lower left quarters.
    QImage seen(200, 300, QImage::Format_RGB32);
    seen.fill(Qt::white);
    for (int y = 0; y < 150; ++y)
        for (int x = 0; x < 100; ++x)
            seen.setPixel(x, y, qRgb(255, 0, 0)); // the upper left quarter
    // The limits are loose because JPEG doesn't keep colours exactly.
    const auto isRed = [](QRgb colour) { return qRed(colour) > 200 && qGreen(colour) < 60; };
    const PrintPaper paper{"4x6", page4x6, false};

    for (const char *format : {"png", "jpg"}) {
        const QString photo = folder.filePath("photo.") + format;
        ASSERT_TRUE(seen.save(photo, nullptr, 95));
        const QImage page = print(photo, paper, {});
        ASSERT_EQ(page.size(), QSize(288, 432));
        EXPECT_TRUE(isRed(page.pixel(70, 100)) && !isRed(page.pixel(220, 100)) && !isRed(page.pixel(70, 330)));
    }
    // The eight values of the EXIF orientation tag, mirrored ones included.
    for (int orientation = 1; orientation <= 8; ++orientation) {
        const QString photo = folder.filePath("turned.jpg");
        const QString stored = folder.filePath("stored.jpg");
        ASSERT_TRUE(seen.save(stored, nullptr, 95));
        // The stored picture is the seen one under the inverse of its tag.
        const char *const inverse[] = {"",           "-flop",       "-rotate 180", "-flip",
                                       "-transpose", "-rotate 270", "-transverse", "-rotate 90"};
        // Orientation 6, for example, asks the viewer for a quarter turn clockwise, so the stored
        // picture is made with "-rotate 270", the turn back.
        const QString command = QString("convert %1 %2 %3").arg(stored, inverse[orientation - 1], photo);
        ASSERT_EQ(std::system(command.toUtf8()), 0);
        QFile file(photo);
        ASSERT_TRUE(file.open(QIODevice::ReadWrite));
        QByteArray bytes = file.readAll();
        const QByteArray tag = QByteArray::fromHex("ffe1002245786966000049492a000800000001001201030001000000") +
                               char(orientation) + QByteArray(7, '\0');
        // The tag goes behind the two-byte marker that opens a JPEG file.
        bytes.insert(2, tag);
        // Reading left the position at the end. The new content is longer than the old, so writing
        // from the start leaves no old bytes behind.
        file.seek(0);
        file.write(bytes);
        file.close();
        const QImage page = print(photo, paper, {});
        EXPECT_TRUE(isRed(page.pixel(70, 100)) && !isRed(page.pixel(220, 100)) && !isRed(page.pixel(70, 330)))
            << "orientation " << orientation;
    }
    // A quarter turn clockwise brings the upper left quarter to the upper right; a landscape page is read turned.
    const QString photo = folder.filePath("photo.png");
    // The photo is the PNG saved in the first loop. Turned, its red quarter covers x from 216 to
    // 432 and y up to 144 on this page.
    const QImage turned = print(photo, {"6x4", {432, 288}, false}, {.autoRotate = true});
    EXPECT_TRUE(turned.size() == QSize(432, 288) && isRed(turned.pixel(330, 70)) && !isRed(turned.pixel(100, 70)));
    // The paper keeps its upright size and only the flag says landscape, so the PDF's page stays
    // 288 x 432.
    const QImage landscape = print(photo, {"4x6", page4x6, true}, {.autoRotate = true});
    EXPECT_EQ(landscape.size(), QSize(288, 432));
    EXPECT_TRUE(isRed(landscape.pixel(70, 100))); // turned clockwise for the eye, and back with the paper
}

TEST(PrintDocument, LiesOnTheSheetThatComesOut) {
    const QTemporaryDir folder;
    const QString photo = folder.filePath("strip.png");
    QImage strip(200, 600, QImage::Format_RGB32);
    strip.fill(Qt::red);
    ASSERT_TRUE(strip.save(photo));
    for (const bool landscape : {false, true}) {
        // The left 149 of the 298 points lie beside the sheet, so the photo may only cover the
        // right half. With autoRotate the strip has to lie along the sheet whether or not the page
        // is read as landscape.
        const QImage page = print(photo, {"2x6", {298, 460}, landscape, {149, 0, 0, 0}}, {.autoRotate = true});
        ASSERT_EQ(page.size(), QSize(298, 460));
        // 140 and 155 lie close to the edge at 149 on either side, yet clear of pixels that mix
        // both colours.
        for (const int x : {20, 140, 155, 292})
            EXPECT_EQ(page.pixel(x, 230), x < 149 ? qRgb(255, 255, 255) : qRgb(255, 0, 0)) << landscape << x;
    }
}

TEST(PrintDocument, ShowsThePhotosOwnColours) {
    const QTemporaryDir folder;
    QImage phone(200, 300, QImage::Format_RGB32);
    phone.fill(qRgb(200, 100, 80));
    // These numbers mean a stronger red in Display P3 than in sRGB, where the same colour is about
    // (216, 96, 75). If the profile were lost, red would come out near 200 and fail; green and
    // blue alone would still be within the tolerance of 6.
    phone.setColorSpace(QColorSpace::DisplayP3);
    for (const char *format : {"png", "jpg"}) {
        const QString photo = folder.filePath("photo.") + format;
        ASSERT_TRUE(phone.save(photo, nullptr, 95));
        const QRgb skin = print(photo, {"4x6", page4x6, false}).pixel(144, 216);
        EXPECT_NEAR(qRed(skin), 216, 6) << format;
        EXPECT_NEAR(qGreen(skin), 96, 6) << format;
        EXPECT_NEAR(qBlue(skin), 75, 6) << format;
    }
}

TEST(PrintDocument, RefusesDamagedPhotos) {
    const QTemporaryDir folder;
    const QString path = folder.filePath("half.jpg");
    QImage(600, 400, QImage::Format_RGB32).save(path);
    QFile file(path);
    // The lengths have to fall, since each cut shortens what the one before left. The file's size
    // is read once, when the list is built. Half a JPEG still has a readable header, so this also
    // checks that a partly decoded picture is refused.
    for (const qint64 length : {file.size() / 2, qint64(60), qint64(0)}) {
        ASSERT_TRUE(file.resize(length));
        EXPECT_EQ(messageOf([&] {
                      makePrintDocument(path, {"4x6", page4x6, false}, {});
                  }),
                  "无法读取有效打印照片或边距无效");
    }
}

TEST(PrintTicket, FitsItsQueueOnly) {
    // The paper has no margins beside the sheet; a ticket doesn't carry them, and the comparison
    // below would fail with any.
    const PrintSettings settings{{{"Resolution", "300dpi"}}, {"dnp6x4", {442.56, 297.6}, true}};
    const QString ticket = makePrintTicket("DS620", settings);
    EXPECT_EQ(readPrintTicket("DS620", ticket), settings);
    EXPECT_NE(messageOf([&] { readPrintTicket("other", ticket); }), "");
    // A line break is no Base64 character and must not be skipped.
    EXPECT_NE(messageOf([&] { readPrintTicket("DS620", ticket + "\n"); }), "");
    // 40 characters are ten whole Base64 groups and decode to 30 bytes, so it is the JSON, broken
    // off in the middle, that fails.
    EXPECT_NE(messageOf([&] { readPrintTicket("DS620", ticket.left(40)); }), "");
}

TEST(NativePrinter, ChecksCalibratedOptions) {
    using Options = QMap<QString, QString>;
    const QString paper = "打印纸型与已校准配置不一致，请重新校准或恢复系统方式",
                  value = "已校准打印参数无效，已停止本次任务";
    // An empty message means that the options are accepted. A missing PageSize counts as a wrong
    // one. The cases about values keep the right PageSize, so the paper check can't hide them; the
    // last two have a value of 257 characters and a name of 5 + 124 = 129.
    const struct {
        Options options;
        QString message;
    } cases[] = {
        {{{"PageSize", "4x6"}, {"EPIJ_Qual", "5"}}, ""},
        {{}, paper},
        {{{"PageSize", "6x8"}}, paper},
        {{{"MediaType", "Photo"}}, paper},
        {{{"PageSize", "4x6"}, {"copies", "9"}}, value},
        {{{"PageSize", "4x6"}, {"MediaType", ""}}, value},
        {{{"PageSize", "4x6"}, {"MediaType", "a\tb"}}, value},
        {{{"PageSize", "4x6"}, {"MediaType", QString(257, 'x')}}, value},
        {{{"PageSize", "4x6"}, {"EPIJ_" + QString(124, 'x'), "1"}}, value},
    };
    for (const auto &[options, message] : cases)
        EXPECT_EQ(messageOf([&] { native_printer::checkedDocumentOptions(options, "4x6"); }), message);
}
