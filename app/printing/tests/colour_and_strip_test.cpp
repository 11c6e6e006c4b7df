/*
 * Checks what reaches the paper, from single functions up to a queue on a print server. The first
 * tests compare layouts, packed pictures, strip sheets and colour conversion in memory or through
 * a PDF; the last sends an order through a booth and looks at the pages that the server received.
 * The helpers make a patterned picture, encode it, turn a PDF back into pixels and wait for a
 * job's outcome. The last test is one story: its later steps reprint the record that the first one
 * made.
 */
#include "printing/tests/print_booth.h"

#include "base/files.h"
#include "base/wait.h"
#include "pictures/photo_codec.h"
#include "printing/icc/icc_print_converter.h"
#include "printing/icc/packed_png.h"
#include "printing/inside/strip_sheet.h"
#include "printing/print_layout.h"
#include "runner/printing/print_document.h"
#include "testing/print_server.h"
#include "testing/wait.h"

#include <QBuffer>
#include <QColorSpace>
#include <QCryptographicHash>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// Red grows to the right, green downwards, and blue changes from pixel to pixel, so a picture that
// is turned, shifted or scaled no longer equals itself.
QImage photo(const QSize &size) {
    QImage image(size, QImage::Format_RGB32);
    for (int y = 0; y < size.height(); ++y)
        for (int x = 0; x < size.width(); ++x)
            image.setPixel(x, y, qRgb(x * 255 / size.width(), y * 255 / size.height(), (x * 7 + y * 3) % 256));
    return image;
}

QByteArray encoded(const QImage &image, const char *format) {
    QByteArray file;
    QBuffer output(&file);
    output.open(QIODevice::WriteOnly);
    image.save(&output, format, 97);
    return file;
}

// The path must end in .pdf: pdftoppm adds .png to the name without it. With -singlefile just the
// first page is drawn. A failed command gives a null image.
QImage page(const QString &pdf) {
    const QString picture = pdf.chopped(4);
    const QString command = "pdftoppm -r 300 -png -singlefile '" + pdf + "' '" + picture + "'";
    return std::system(command.toUtf8()) == 0 ? QImage(picture + ".png") : QImage();
}

DispatchOutcome outcomeOf(const SubmissionReceipt &receipt) {
    EXPECT_TRUE(waitFor([&] { return receipt.outcome.isFinished(); }));
    return receipt.outcome.result();
}

} // namespace

// What the operator sees in the drawing is what comes out, whatever is set.
TEST(PrintLayout, DrawsWhatPrints) {
    QRandomGenerator random(7);
    const auto between = [&](int least, int most) { return random.bounded(least, most + 1); };
    const QTemporaryDir folder;
    const QString picture = folder.filePath("photo.png"), pdf = folder.filePath("page.pdf");
    // Twelve turns bring every pairing of the remainders by 4 and by 3: paper upright or lying,
    // turning allowed or not, photo upright or lying.
    for (int turn = 0; turn < 12; ++turn) {
        PrinterProfile profile;
        profile.followDriverPaper = true;
        // 101.6 × 152.4 mm is 4 × 6 inches, the 288 × 432 points given to the document below. Odd
        // turns use the paper lying, in both.
        profile.driverPaper = DriverPaper{"paper", 101.6, 152.4, turn % 2 ? 4 : 3};
        profile.marginLeft = between(0, 40);
        profile.marginRight = between(0, 40);
        profile.marginTop = between(0, 40);
        profile.marginBottom = between(0, 40);
        profile.scalePercent = between(50, 100);
        profile.offsetX = between(-5, 5);
        profile.offsetY = between(-5, 5);
        profile.autoRotate = turn % 4 < 2;
        QImage dark(turn % 3 ? QSize(300, 200) : QSize(200, 300), QImage::Format_RGB32);
        dark.fill(Qt::black);
        ASSERT_TRUE(dark.save(picture));
        const double aspect = double(dark.width()) / dark.height();
        const PrintLayout drawn = layOut(profile, *paperMm(profile), aspect);

        const PhotoLayout layout{double(profile.scalePercent), double(profile.offsetX),     double(profile.offsetY),
                                 double(profile.marginLeft),   double(profile.marginRight), double(profile.marginTop),
                                 double(profile.marginBottom), profile.autoRotate};
        replaceFile(pdf, makePrintDocument(picture, {"paper", {288, 432}, turn % 2 == 1}, layout));
        QImage sheet = page(pdf);
        if (turn % 2) sheet = sheet.transformed(QTransform().rotate(90)); // as the page is read
        QRect black;
        for (int y = 0; y < sheet.height(); ++y)
            for (int x = 0; x < sheet.width(); ++x)
                if (qGray(sheet.pixel(x, y)) < 128) black |= QRect(x, y, 1, 1);
        const double pixelsPerMm = 300 / 25.4;
        // The offsets can push the photo over the edge of the paper, and the page shows no more
        // than the part on it.
        const QRectF seen = drawn.photo->intersected(QRectF(QPointF(), drawn.paper));
        EXPECT_NEAR(black.left() / pixelsPerMm, seen.left(), 0.2) << turn;
        // right() is the last black pixel, while the edge lies behind it. The 0.2 mm allowed are
        // about 2.4 pixels.
        EXPECT_NEAR((black.right() + 1) / pixelsPerMm, seen.right(), 0.2) << turn;
        EXPECT_NEAR(black.top() / pixelsPerMm, seen.top(), 0.2) << turn;
        EXPECT_NEAR((black.bottom() + 1) / pixelsPerMm, seen.bottom(), 0.2) << turn;
    }
}

TEST(PackedPng, KeepsEveryPixel) {
    const QImage image = photo({333, 601});
    // Equal images need equal formats in Qt, hence the way back to RGB32.
    EXPECT_EQ(QImage::fromData(packPng(image.convertToFormat(QImage::Format_RGBA8888)), "PNG")
                  .convertToFormat(QImage::Format_RGB32),
              image);
}

TEST(StripSheet, TakesPaperCutterAndResolutionOfTheDriver) {
    DriverOffer offer;
    offer.ticket = "ticket";
    offer.options = {{"PageSize", "", "", {"dnp6x8", "dnp6x4"}, {}},
                     {"Cutter", "", "", {"Normal", "2Inch"}, {}},
                     {"Resolution", "", "", {"300x300dpi", "300x600dpi"}, {}}};
    offer.chosen = {{"Resolution", "300x300dpi"}};
    PrinterProfile profile = adaptedToStrips({}, true);
    // Asks for more than the 300x300dpi chosen in the driver; the profile's wish has to win.
    profile.outputDpi = 600;
    const QMap<QString, QString> settled = stripOptions(withStripSheet(profile, offer));
    EXPECT_EQ(settled,
              (QMap<QString, QString>{{"PageSize", "dnp6x4"}, {"Cutter", "2Inch"}, {"Resolution", "300x600dpi"}}));

    // Starts from a new profile each time, so the cases do not mix. The offer is held by
    // reference: the change to its paper further down counts too. An empty text means that nothing
    // was refused.
    const auto refusal = [&](const char *option, const QString &choice, int dpi = 0) -> QString {
        PrinterProfile other = adaptedToStrips({}, true);
        other.outputDpi = dpi;
        if (*option) other.ppdOverrides[option] = choice;
        try {
            withStripSheet(other, offer);
        } catch (const Problem &problem) {
            return problem.text();
        }
        return {};
    };
    EXPECT_EQ(refusal("PageSize", "dnp6x8"), "双联 2×6 必须使用 4×6 纸张");
    EXPECT_EQ(refusal("PageSize", "A4"), "打印机不支持纸张 A4");
    EXPECT_EQ(refusal("", "", 1200), "打印机不支持 1200 DPI，请选择驱动支持的分辨率");

    // A lying strip keeps its outer photos: only an upright one is turned.
    const QImage upright = photo({300, 900});
    const PrinterProfile sheet = withStripSheet(profile, offer);
    EXPECT_EQ(renderStripSheet(encoded(upright.transformed(QTransform().rotate(90)), "PNG"), sheet),
              renderStripSheet(encoded(upright, "PNG"), sheet));
    offer.options[0].choices = {"4x6"}; // upright
    EXPECT_EQ(refusal("", ""), "纸张不足以容纳双联 2×6");
}

// Photographers' programs give black-and-white photos a profile of greys, and cameras that are set to Adobe RGB only
// note it.
TEST(PrinterColours, AreGivenToPhotosWithoutColoursOfTheirOwn) {
    const QString files = QCoreApplication::applicationDirPath() + "/../../testing/printers/";
    const QByteArray paper = readFile(files + "photo_paper.icc");
    QByteArray greys = QColorSpace(QColorSpace::SRgb).iccProfile();
    // An ICC header names its colour space in bytes 16 to 19, so the photo, which has colours,
    // gets a profile that claims greys.
    greys.replace(16, 4, "GRAY");
    const auto directory = [](const char *entry) {
        return QByteArray("\0\1", 2) + QByteArray(entry, 12) + QByteArray(4, 0);
    };
    // Offsets count from MM, after the six bytes of the Exif mark. The first directory starts at
    // 8, and each takes 2 + 12 + 4 = 18 bytes, so the next are at 26 (0x1A) and 44 (0x2C). The
    // given lengths keep zero bytes, at which a plain C string would end.
    const QByteArray adobe = QByteArray("Exif\0\0MM\0*\0\0\0\x08", 14) + directory("\x87\x69\0\4\0\0\0\1\0\0\0\x1A") +
                             directory("\xA0\x05\0\4\0\0\0\1\0\0\0\x2C") + directory("\0\1\0\2\0\0\0\4R03");
    for (const QByteArray &segment : {"\xE2" + QByteArray("ICC_PROFILE\0\1\1", 14) + greys, "\xE1" + adobe}) {
        // A JPEG segment's length counts its own two bytes but not the marker. The segment here
        // starts with one byte of the marker, so size - 1 + 2 is size + 1: 70 for the 69 bytes of
        // the Exif one.
        const qsizetype size = segment.size() + 1;
        QByteArray file = encoded(photo({64, 48}), "JPEG");
        file.insert(2, "\xFF" + segment.first(1) + char(size >> 8) + char(size) + segment.sliced(1));
        // The reference is the photo as decodePhoto() sees it: the converter must read the same
        // colours from the file itself.
        const QByteArray seen = encoded(decodePhoto(file), "PNG");
        EXPECT_EQ(QImage::fromData(convertForPrinter(file, paper, 0)),
                  QImage::fromData(convertForPrinter(seen, paper, 0)));
    }
}

// A strip sheet in the printer's colours, from the order to the printer, and once more as a reprint.
TEST(PrintRoad, PrintsStripsInThePrintersColours) {
    const QString files = QCoreApplication::applicationDirPath() + "/../../testing/printers/";
    PrintServer &server = PrintServer::running();
    ASSERT_TRUE(server.addQueue("dyesub", files + "dyesub.drv"));
    const QTemporaryDir folder;
    PrintBooth booth(folder.path());
    PrinterProfile profile = profileOf("dyesub");
    profile.iccEnabled = true;
    profile.iccIntent = 0;
    profile.iccFile = booth.service.iccProfiles().import(files + "photo_paper.icc");
    PrintRequest request;
    request.image = encoded(photo({600, 1800}), "JPEG");
    request.profiles = {adaptedToStrips(profile, true)};
    request.sessionRef = "PB-1";
    const SubmissionReceipt receipt = async::wait(booth.service.submitPrint(request));
    ASSERT_EQ(outcomeOf(receipt).error, "");
    ASSERT_TRUE(waitFor([&] { return server.pages("dyesub").size() == 1; }));
    const QByteArray told = server.pages("dyesub").first();
    for (const char *option : {"PageSize=dnp6x4", "Cutter=2Inch", "Resolution=300x300dpi", "cm-calibration"})
        EXPECT_TRUE(told.contains(option)) << option << " in " << told.toStdString();

    const auto isDone = [&] { return booth.store.history().records().front()->status == PrintJobStatus::Done; };
    ASSERT_TRUE(waitFor(isDone));
    const QString record = recordKey(*booth.store.history().records().front());
    outcomeOf(async::wait(booth.service.reprint(record)));
    ASSERT_TRUE(waitFor([&] { return server.pages("dyesub").size() == 2; }));
    EXPECT_TRUE(server.pages("dyesub").last().contains("Cutter=2Inch"));
    const QStringList pages = QDir(server.folder("dyesub")).entryList({"*.pdf"});
    const QImage first = page(server.folder("dyesub") + "/" + pages[0]);
    EXPECT_NEAR(first.width(), 1844, 1);
    EXPECT_NEAR(first.height(), 1240, 1);
    EXPECT_EQ(first, page(server.folder("dyesub") + "/" + pages[1])); // neither converted nor scaled twice
    // The upper strip is the lower one.
    const int left = (1844 - 1800) / 2, top = (1240 - 1200) / 2;
    EXPECT_LT(std::abs(qGreen(first.pixel(left + 900, top + 300)) - qGreen(first.pixel(left + 900, top + 900))), 8);

    // A damaged colour file stops the job before the printer gets anything.
    replaceFile(folder.filePath("print_icc/" + profile.iccFile), "damaged");
    // The submission itself still succeeds here, and the refusal comes with the outcome. A damaged
    // sheet, at the end, makes reprint() throw instead.
    const SubmissionReceipt stopped = async::wait(booth.service.reprint(record));
    EXPECT_EQ(outcomeOf(stopped).error, "ICC 文件校验失败，请重新导入；已阻止使用错误色彩打印");
    EXPECT_EQ(server.pages("dyesub").size(), 2);

    // A sheet that an earlier release kept prints as it is, and not at all if it is damaged.
    const QByteArray sheet = readFile(server.folder("dyesub") + "/" + pages[0]);
    const QString kept = folder.filePath("documents/old.pdf");
    replaceFile(kept, sheet);
    // The record now names the sheet and its checksum. The colour file is still damaged, so the
    // reprint can succeed only by doing without it.
    async::wait(booth.store.change(record, [&](PrintJob &job) {
        job.documentAsset = "old.pdf";
        job.documentSha256 = QCryptographicHash::hash(sheet, QCryptographicHash::Sha256).toHex();
    }));
    EXPECT_EQ(outcomeOf(async::wait(booth.service.reprint(record))).error, "");
    ASSERT_TRUE(waitFor([&] { return server.pages("dyesub").size() == 3; }));
    for (const char *option : {"Cutter=2Inch", "cm-calibration"}) // its colours are the printer's already
        EXPECT_TRUE(server.pages("dyesub").last().contains(option)) << option;
    // QDir::Time puts the newest file first, which is the third print.
    EXPECT_EQ(first, page(server.folder("dyesub") + "/" +
                          QDir(server.folder("dyesub")).entryList({"*.pdf"}, QDir::Files, QDir::Time).first()));
    // The record keeps the checksum of the whole sheet, which this text does not match.
    replaceFile(kept, "damaged");
    EXPECT_THROW(async::wait(booth.service.reprint(record)), Problem);
    // The service stops and its tasks end while booth and folder still exist; then the queue goes,
    // so that the next run can add it anew.
    booth.service.stop();
    EXPECT_TRUE(async::finishAll(10s));
    QProcess::execute("lpadmin", {"-x", "dyesub"});
}
