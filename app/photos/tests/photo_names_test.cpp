/*
 * Pins down how a photo's number, batch and index are kept in three places: in its file name, in
 * JSON records and in a segment inside the JPEG. The name tests are mostly tables of input and
 * expected result run through one loop, so a new case is a new row. The tests of records show what
 * counts when several sources could answer. Those of the mark build tiny pictures and byte
 * sequences in memory, so they need no photo files. No test relies on another having run.
 */
#include "photos/photo_number_mark.h"
#include "photos/photo_records.h"

#include "base/files.h"

#include <QBuffer>
#include <QDir>
#include <QImage>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(PhotoName, ReadsWhatItWrites) {
    const QString effect = effectCode("ai");
    // Index 1 and an empty effect leave no trace in the name, so the plain case is just
    // "0007.jpg", while index 12 adds "-第12张". The extension keeps its case.
    const QList<std::pair<PhotoName, QString>> cases{
        {{"0007", 1, "", ".jpg"}, "0007.jpg"},
        {{"P2713", 2, "", ".JPG"}, "P2713-第2张.JPG"},
        {{"合影0012", 1, effect, ".png"}, "合影0012-效果_" + effect + ".png"},
        {{"D10234", 12, effect, ".jpg"}, "D10234-第12张-效果_" + effect + ".jpg"},
    };
    for (const auto &[name, text] : cases) {
        // Both directions are checked on the same row, so writing and parsing can't drift apart.
        EXPECT_EQ(name.text(), text);
        EXPECT_EQ(PhotoName::parse(text), name) << text.toStdString();
    }
    // Near misses, refused by parse: two digits, nine letters in front, no extension, no count
    // between 第 and 张, an effect of 15 digits where 16 are used below, and a line break at the
    // end, which the $ of a regular expression would let through.
    for (const char *other : {"20240101_120000_original_01.jpg", "D12.jpg", "ABCDEFGHI0001.jpg", "0001",
                              "0001-第张.jpg", "P2713-效果_0123456789abcde.jpg", "0001.jpg\n"})
        EXPECT_FALSE(PhotoName::parse(other)) << other;
}

TEST(PhotoName, IsPublishedWithItsPlaceInTheBatch) {
    const QString effect = "0123456789abcdef";
    // The index is added again at the end, followed by the effect if there is one: 2 with an
    // effect gives "-2-" and the effect. A first photo, and a name that parse doesn't know, stay
    // as they are.
    const QList<std::pair<QString, QString>> cases{
        {"P2713.jpg", "P2713.jpg"},
        {"P2714-第3张.jpg", "P2714-第3张-3.jpg"},
        {"P2713-第2张-效果_" + effect + ".jpg", "P2713-第2张-效果_" + effect + "-2-" + effect + ".jpg"},
        {"20240101_120000_original_01.jpg", "20240101_120000_original_01.jpg"},
    };
    for (const auto &[name, published] : cases)
        EXPECT_EQ(publishedName(name), published);
}

TEST(PhotoName, TellsWhenASessionBegan) {
    const QDateTime start({2024, 2, 29}, {23, 5, 59});
    EXPECT_EQ(batchTime(batchIdOf(start)), start);
    // The right shape isn't enough: 29 February 2023 and the hour 24 don't exist. Further
    // characters or another separator are refused too.
    for (const char *other : {"", "20240229", "20230229_230559", "20240229_240000", "20240229_230559_1",
                              "20240229-230559", "pho_0123456789abcdef0123456789abcdef"})
        EXPECT_FALSE(batchTime(other)) << other;
}

// Also while a third one is known to some of them only.
TEST(PhotoName, EachSecondIsOneBoothsOnly) {
    // The first value is the booth itself, the list holds the others it knows. Here one knows of c
    // and other doesn't, so the two reckon with different lists and still must not claim the same
    // second.
    const StoreBooths one{"a", {"b", "c"}}, other{"b", {"a", "b"}}, alone{"a", {}};
    int ones = 0, others = 0;
    // Runs from 19:00:00 to 19:09:59, which makes 600 seconds.
    for (QDateTime time(QDate(2027, 5, 1), QTime(19, 0)); time.time().minute() < 10; time = time.addSecs(1)) {
        const bool isOnes = isOwnSecond(batchIdOf(time), one), isOthers = isOwnSecond(batchIdOf(time), other);
        EXPECT_FALSE(isOnes && isOthers) << batchIdOf(time).toStdString();
        // A booth that knows no others needn't share, so each second is its own.
        EXPECT_TRUE(isOwnSecond(batchIdOf(time), alone));
        ones += isOnes;
        others += isOthers;
    }
    // Even shares of the 600 would be 200 for one of three booths and 300 for one of two, so both
    // bounds leave room for an uneven spread.
    EXPECT_GT(ones, 100); // nobody waits long for one
    EXPECT_GT(others, 200);
}

TEST(PhotoName, FindsTheBatchOfUnnumberedPhotos) {
    const QString delivery = "pho_" + QString(32, 'a');
    const struct {
        QString file, batch; // no batch: empty
        int index;           // not an original: 0
    } cases[] = {
        {"20240501_142233_original_2.JPG", "20240501_142233", 2},
        {"0007_original_3_abc-DEF", "abc-DEF", 3},
        {delivery + "_original_01.jpg", delivery, 1},
        {"20240501_142233_beauty_01.jpg", "20240501_142233", 0},
        {"holiday.jpg", "", 0},
    };
    // The table writes "nothing found" as an empty text and 0, which value_or below makes out of
    // an empty result. In the second row the batch comes last, after the index.
    for (const auto &[file, batch, index] : cases) {
        EXPECT_EQ(batchInFileName(file).value_or(QString()), batch) << file.toStdString();
        EXPECT_EQ(originalIndexInFileName(file, batch).value_or(0), index) << file.toStdString();
    }
    // The index is padded to two digits here, and an empty effect adds nothing.
    EXPECT_EQ(nameWithoutNumber("20240815_101010", PhotoKind::Original, 1, "", ".jpg"),
              "20240815_101010_original_01.jpg");
    // The effect's text contains "../x". A slash left in the name would turn it into a path to
    // another folder.
    EXPECT_FALSE(nameWithoutNumber("20240815_101010", PhotoKind::AiStyle, 1, "[\"../x\",1]", ".jpg").contains('/'));
    EXPECT_TRUE(isBatchFolderName(delivery));
    // The id after pho_ has a fixed length: 32 characters pass above, 40 don't.
    EXPECT_FALSE(isBatchFolderName("pho_" + QString(40, 'a')));
    EXPECT_FALSE(isBatchId("../x"));
}

TEST(PhotoRecords, PhotoInfoGoesBeforeTheName) {
    const QTemporaryDir folder;
    const QString photo = folder.filePath("H0012-第2张.jpg");
    // Nothing but the info file counts for readPhotoInfo: the name holds a number and an index,
    // yet the result is empty.
    EXPECT_FALSE(readPhotoInfo(photo));
    PhotoInfo info;
    info.number = "H0012";
    info.batch = "abc";
    info.kind = PhotoKind::Original;
    info.index = 2;
    info.capturedAt = 1'723'690'000'123;
    QDir(folder.path()).mkdir(".photo-info");
    replaceFile(photoInfoFile(photo), toJson(info));
    EXPECT_EQ(readPhotoInfo(photo), info);
    // The name has no batch in it, so "abc" can only come from the info file.
    EXPECT_EQ(batchOfPhoto(photo), "abc");
    EXPECT_EQ(originalIndexInBatch(photo, "abc"), 2);
    // A file that breaks off after its first character counts as no info, and the name can't help
    // with the batch.
    replaceFile(photoInfoFile(photo), "{");
    EXPECT_FALSE(batchOfPhoto(photo));
}

TEST(PhotoRecords, PeopleSeeTheNumber) {
    // The number is cut out of what surrounds it: "abc-n00421-x" shows as 00421 and the place in
    // the batch is dropped. Names without such a number stay whole.
    const QList<std::pair<QString, QString>> cases{{"/x/abc-n00421-x.jpg", "00421.jpg"},
                                                   {"/x/IMG_2713.JPG", "IMG_2713.JPG"},
                                                   {"/x/hello.png", "hello.png"},
                                                   {"/x/D0007-第2张.jpg", "D0007.jpg"}};
    for (const auto &[path, name] : cases)
        EXPECT_EQ(displayNameOf(path), name);
}

TEST(BatchRecord, TheFirstPhotoStandsForTheBatch) {
    BatchRecord record(QJsonObject{{"source", "cloud"}});
    // Photo 2 arrives before photo 1. It lends the batch its number for the time being, but a
    // composite number has to wait for photo 1.
    record.setPhoto(2, {"id2", "D0002", "", ""}, "desktop");
    EXPECT_EQ(record.compositeNumber("evt-1"), std::nullopt);
    EXPECT_EQ(record.text("sourceNumber"), "D0002");
    record.setPhoto(1, {"id1", "D0001", "IMG_0001.JPG", "0001"}, "desktop");
    record.setPhoto(3, {"id3", "D0003", "", ""}, "desktop");
    // Photo 1 has taken over from photo 2, and photo 3, which came later, changes nothing.
    EXPECT_EQ(record.text("sourceNumber"), "D0001");
    EXPECT_EQ(record.sourceNumber(3), "D0003");
    EXPECT_EQ(record.compositeNumber("evt-1"), (PhotoNumber{"id1", "D0001", "evt-1"}));
    // Fields that the record was made with survive setPhoto.
    EXPECT_EQ(record.text("source"), "cloud");

    // This shape holds one number for the whole batch and none for single photos, so photo 5 gets
    // D0004 as well.
    const BatchRecord old(QJsonObject{
        {"numberingVersion", 3}, {"sourceNumber", "D0004"}, {"compositeNumber", "H0004"}, {"compositePhotoId", "id"}});
    EXPECT_EQ(old.sourceNumber(5), "D0004");
    EXPECT_EQ(old.compositeNumber("evt-1"), (PhotoNumber{"id", "H0004", "evt-1"}));
}

namespace {

QByteArray picture(const char *format, int width, int height) {
    QByteArray bytes;
    // The buffer needn't be opened, since Qt's image writer opens a closed device itself.
    QBuffer buffer(&bytes);
    QImage image(width, height, QImage::Format_RGB32);
    image.fill(Qt::white);
    image.save(&buffer, format);
    return bytes;
}

// Gives an empty text when nothing is thrown, so a comparison with a message fails in that case
// too.
std::string errorOf(const std::function<void()> &work) {
    try {
        work();
    } catch (const std::exception &error) {
        return error.what();
    }
    return {};
}

} // namespace

TEST(PhotoNumberMark, StaysInTheJpegFile) {
    const QByteArray plain = picture("jpg", 30, 20);
    // The quote must be escaped in the JSON, and the Chinese letters take several bytes each.
    const PhotoNumber number{"id\"1", "婚礼0012", "evt-1"};
    const QByteArray marked = embedPhotoNumber(number, plain);
    // The mark goes right behind the two bytes that begin a JPEG, as a segment of the kind FF EF.
    EXPECT_EQ(marked.first(4), QByteArray("\xFF\xD8\xFF\xEF"));
    // The difference in size is the mark's length. With the 2 opening bytes added, this is where
    // the rest of the plain file must follow unchanged.
    EXPECT_EQ(marked.sliced(marked.size() - plain.size() + 2), plain.sliced(2));
    EXPECT_TRUE(marked.contains("QLYX_PHOTO_NUMBER_V1:{\"id\":\"id\\\"1\",\"number\":"));
    EXPECT_EQ(readPhotoNumber(marked), number);
    EXPECT_EQ(embedPhotoNumber(number, marked), marked);
    EXPECT_FALSE(QImage::fromData(marked).isNull());

    EXPECT_EQ(withoutPhotoNumber(marked), plain);
    EXPECT_EQ(withoutPhotoNumber("no picture"), "no picture");

    // A different number is refused, while embedding the same one again above changed nothing.
    EXPECT_EQ(errorOf([&] { embedPhotoNumber({"id2", "D0001", "evt-1"}, marked); }), "成片已经绑定其他照片编号");
    EXPECT_EQ(errorOf([&] { embedPhotoNumber(number, picture("png", 3, 2)); }), "编号成片必须为JPEG");
}

TEST(PhotoNumberMark, ReadsOnlyWholeMarksBeforeThePicture) {
    const auto segment = [](const QByteArray &payload) {
        // A segment's length counts its own two bytes, hence the + 2. The high byte is fixed at 0,
        // so a payload may have at most 253 bytes.
        return QByteArray("\xFF\xEF").append(char(0)).append(char(payload.size() + 2)).append(payload);
    };
    // FF DA starts the picture's data. The zero is appended by itself because a text literal would
    // end there.
    const QByteArray start("\xFF\xD8"), scan = QByteArray("\xFF\xDA").append(char(0)).append(char(2));
    const QByteArray good = "QLYX_PHOTO_NUMBER_V1:{\"id\":\"a\",\"number\":\"D0001\",\"eventId\":\"e\"}";
    const QByteArray shortNumber = QByteArray(good).replace("D0001", "D001");
    const QByteArray lowCase = QByteArray(good).replace("D0001", "d0001");
    EXPECT_TRUE(readPhotoNumber(start + segment("other") + "\xFF" + segment(good) + scan)); // with a fill byte
    // In turn: nothing, no mark, three digits, a small letter, a mark behind the start of the
    // picture, a segment one byte shorter than its length says, bytes that aren't UTF-8, and a
    // file that doesn't begin as a JPEG.
    for (const QByteArray &bytes :
         {QByteArray(), start, start + segment(shortNumber), start + segment(lowCase), start + scan + segment(good),
          start + segment(good).chopped(1), start + segment(good + "\xC3\x28"), "x" + start + segment(good)})
        EXPECT_FALSE(readPhotoNumber(bytes)) << bytes.toHex().toStdString();
}
