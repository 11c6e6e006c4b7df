/*
 * The fixture joins a real PrintComposer to callbacks whose answers the tests set: the printer's
 * resolution, the moment a number becomes free and the album's address. Prints come back as JPEG
 * bytes, from which the tests read the embedded photo number or the pixels. The count of
 * reservations shows when a number was asked for. Failures are compared by their message.
 */
#include "templates/print_composer.h"

#include "base/wait.h"
#include "photos/photo_number_mark.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"

#include <QBuffer>
#include <QTemporaryDir>
#include <QThreadPool>
#include <gtest/gtest.h>

namespace {

const PhotoNumber number{"id-7", "H0007", "wedding"};

QByteArray photo() {
    QImage picture(30, 20, QImage::Format_RGB32);
    picture.fill(Qt::blue);
    return compressJpeg(picture, 97);
}

Template designWith(ElementType type, QrContent qrContent = QrContent::Photo) {
    TemplateElement element;
    element.id = "e";
    element.type = type;
    element.isPhotoNumber = type == ElementType::Text;
    element.qrContent = qrContent;
    Template design;
    design.id = "t";
    // At 20 dpi the default sheet of 4 × 6 inches has only 80 × 120 pixels.
    design.dpi = 20;
    design.elements = {element};
    return design;
}

// The order of the members matters, as they are built from top to bottom and destroyed in reverse.
// The store and the templates need the folder, compose needs both services, and composer needs
// compose.
struct PrintComposerTest : testing::Test {
    QTemporaryDir folder;
    PreferencesStore store{folder.filePath("preferences")};
    TemplateService templates{store, folder.filePath("pictures")};
    FontCatalog fonts;
    int printerDpi = 0;
    TemplateCompose compose{templates, fonts, [this](const Template &) { return printerDpi; }};
    int reserved = 0;
    QFuture<void> numbersFree = QtFuture::makeReadyFuture();
    QUrl album;
    PrintComposer composer{compose, [this](QByteArray, QString, QString) { return reserve(); },
                           [this](const QString &) { return album; }};

    // Counts before it waits, so reserved includes requests that are still pending. Replacing
    // numbersFree holds back the answers to later requests.
    QCoro::Task<PhotoNumber> reserve() {
        ++reserved;
        co_await numbersFree;
        co_return number;
    }
    QByteArray print(const Template &design, const PrintOptions &options = {}) {
        return async::wait(composer.composeWithCodes(design, {photo()}, options));
    }
    // Gives "none" for a print that succeeds, so that success and failure can be compared in the
    // same way.
    std::string failureOf(const Template &design, const PrintOptions &options = {}) {
        try {
            print(design, options);
            return "none";
        } catch (const std::exception &error) {
            return error.what();
        }
    }
};

} // namespace

TEST_F(PrintComposerTest, NumbersAPrintThatShowsItsNumber) {
    EXPECT_EQ(readPhotoNumber(print(designWith(ElementType::Text))), number);
    EXPECT_EQ(readPhotoNumber(print(designWith(ElementType::Photo))), std::nullopt);
    // Only the text design shows a number. The design with just a photo must not use one up.
    EXPECT_EQ(reserved, 1);
    // A source tag makes even this design take a number, which is the second reservation. A given
    // number, reserveNumber = false and the preview below add none.
    EXPECT_EQ(readPhotoNumber(print(designWith(ElementType::Photo), {.sourceTag = "desktop|t"})), number);
    EXPECT_EQ(readPhotoNumber(print(designWith(ElementType::Text), {.givenNumber = number})), number);
    const QByteArray unnumbered = print(designWith(ElementType::Text), {.reserveNumber = false});
    Template blank = designWith(ElementType::Text);
    blank.elements.clear();
    // Without a number its text element must draw nothing at all, so the bytes equal those of an
    // empty design.
    EXPECT_EQ(unnumbered, print(blank)) << "no other guest's number, either";
    print(designWith(ElementType::Text), {.previewMode = true});
    EXPECT_EQ(reserved, 2);
}

TEST_F(PrintComposerTest, PrintsAStoredTemplateAsFineAsThePrinterCan) {
    QImage red(20, 30, QImage::Format_RGB32);
    red.fill(Qt::red);
    QByteArray png;
    QBuffer buffer(&png);
    red.save(&buffer, "PNG");
    const TemplateAsset asset{.id = "red", .picture = png};

    Template design = designWith(ElementType::Text);
    design.dpi = 300;
    design.elements[0].fontSize = 60;
    design.elements[0].fontColor = 0xFFFFFFFF;
    // y is the middle of the slot: 0.2 × 3600 = 720, the row in which the blue photo is looked for
    // below.
    const TemplateElement slot{.id = "slot", .type = ElementType::Photo, .y = 0.2};
    TemplateElement frame{.id = "frame", .type = ElementType::Image, .w = 1, .h = 1};
    frame.assetPath = asset.id;
    design.elements = {slot, frame, design.elements[0]};
    async::wait(templates.saveTemplateWithAsset(design, asset));

    // The printer's 600 dpi must win over the design's 300: 4 × 600 by 6 × 600 pixels.
    printerDpi = 600;
    // A composition that held the pool's only thread while waiting for another task of the same
    // pool would never end. The limit stays in force for later tests in this process.
    QThreadPool::globalInstance()->setMaxThreadCount(1); // all other workers are busy, maybe with prints of their own
    const QImage printed = decodePhoto(print(*templates.findTemplate(design.id)));
    ASSERT_EQ(printed.size(), QSize(2400, 3600));
    EXPECT_GT(printed.pixelColor(1200, 720).blue(), 240);
    EXPECT_GT(printed.pixelColor(1200, 3000).red(), 240);
    EXPECT_LT(printed.pixelColor(1200, 3000).blue(), 15);
    int ofNumber = 0;
    // The number is white on the red frame, and red has hardly any blue. Bright blue in the middle
    // row can therefore only come from its letters.
    for (int x = 900; x < 1500; ++x)
        ofNumber += printed.pixelColor(x, 1800).blue() > 240;
    EXPECT_GT(ofNumber, 20);
}

TEST_F(PrintComposerTest, RefusesACodeThatLeadsNowhere) {
    const Template photoCode = designWith(ElementType::Qr), eventCode = designWith(ElementType::Qr, QrContent::Event);
    const PrintOptions options{.eventId = "wedding"};
    EXPECT_EQ(failureOf(photoCode, options), "无法生成单张照片二维码：请先连接云相册并确保当前活动或照片编号有效");
    EXPECT_EQ(failureOf(eventCode, options), "无法生成活动总二维码：请先连接云相册并确保当前活动或照片编号有效");
    // A preview needs no album, and neither does a code whose address is given.
    EXPECT_EQ(failureOf(photoCode, {.previewMode = true}), "none");
    EXPECT_EQ(failureOf(photoCode, {.photoCodeAddress = "https://example.com"}), "none");
    album = QUrl("https://album.example.com/a/wedding?lang=zh");
    EXPECT_EQ(failureOf(photoCode, options), "none");
    EXPECT_EQ(failureOf(eventCode, options), "none");
    EXPECT_EQ(failureOf(photoCode, {.eventId = "wedding", .batch = "20270102_101112", .reserveNumber = false}), "none")
        << "to the guest's photos, where there was no number for one";
}

TEST_F(PrintComposerTest, IsBusyUntilTheLastCompositionEnds) {
    QPromise<void> free;
    free.start();
    numbersFree = free.future();
    // QCoro tasks start at once, so this composition is already running and stays so until the
    // promise is finished.
    auto waiting = composer.composeWithCodes(designWith(ElementType::Text), {photo()});
    print(designWith(ElementType::Photo));
    // One composition ends well and one throws while the first still waits. Neither may clear the
    // busy state, so a plain flag reset at the end of each would not do.
    EXPECT_NE(failureOf(designWith(ElementType::Qr, QrContent::Event)), "none");
    EXPECT_TRUE(composer.isBusy());
    free.finish();
    async::wait(std::move(waiting));
    EXPECT_FALSE(composer.isBusy());
}

TEST(EventCodeAddress, AddsTheInvitationToTheAlbum) {
    // The album's own query stays in front. The + in the id has to become %2B, because many
    // servers read a bare + as a space, and a bare & would end the value.
    EXPECT_EQ(eventCodeAddress(QUrl("https://a.example/x?lang=zh"), "模板 1+2&3"),
              "https://a.example/x?lang=zh&guestUpload=1&templateId=%E6%A8%A1%E6%9D%BF%201%2B2%263&printCount=1");
    // Without a host or a template there is no usable address, and the result is empty.
    EXPECT_EQ(eventCodeAddress(QUrl("no-host"), "t"), QString());
    EXPECT_EQ(eventCodeAddress(QUrl("https://a.example"), ""), QString());
}
