/*
 * Checks the parsers and choices behind the EOS connection with bytes made by hand, so no camera
 * is needed. `words` lays numbers out in little-endian order, and `record` puts a matching length
 * in front of them, so that a record is wrong only where a test makes it so. The Canon tests feed
 * such records and raw bytes to the parsers; the others hand names, lists and codes to the
 * functions under test. Where input can't be used, the expected answer is an empty one.
 */
#include "runner/eos/ic_camera_profile.h"
#include "runner/eos/ic_camera_property_cache.h"
#include "runner/eos/ic_canon_protocol.h"

#include <QtEndian>
#include <gtest/gtest.h>

namespace {

QByteArray words(const QList<quint32> &values) {
    QByteArray bytes;
    for (const quint32 value : values) {
        const quint32 little = qToLittleEndian(value);
        bytes.append(reinterpret_cast<const char *>(&little), 4);
    }
    return bytes;
}

// The length counts the eight bytes of its own header: a body of one word gives 12. Should `split`
// find nothing, `value(0)` gives a default record instead of reading past the list.
ICCanonRecord record(quint32 type, const QList<quint32> &body, const QByteArray &tail = {}) {
    const QByteArray rest = words(body) + tail;
    return ICCanonRecord::split(words({quint32(8 + rest.size()), type}) + rest).value(0);
}

} // namespace

TEST(CanonRecords, EndWhereTheyCanNotBeRight) {
    const QByteArray good = words({12, 0xC189, 7}), closing = words({8, 0});
    EXPECT_EQ(ICCanonRecord::split(good + closing).size(), 2);
    // A length below the eight bytes of the header ends the reading, so the sound record behind it
    // is lost too: 1, not 2.
    EXPECT_EQ(ICCanonRecord::split(good + words({7, 1}) + closing).size(), 1);
    EXPECT_EQ(ICCanonRecord::split(good + words({0xFFFFFFFF, 1})).size(), 1);
    EXPECT_EQ(ICCanonRecord::split(good.left(7)).size(), 0);
}

TEST(CanonNotices, TellOfPhotosAndNotOfPaths) {
    const auto name = [](const QByteArray &text) {
        const auto notice = ICCanonCaptureProtocol::object(record(0xC186, {5, 0x3801, 0, 900, 0}, text));
        return notice ? notice->fileName : "no notice";
    };
    EXPECT_EQ(name("IMG_0001.JPG\0rest"), "IMG_0001.JPG");
    const QByteArray tooLong = QByteArray(300, 'x') + ".jpg";
    // A bad name costs only the name: the notice itself still comes, or `name` would answer "no
    // notice".
    for (const QByteArray &bad :
         QByteArrayList{"../../x.jpg", "a\\b.jpg", "..", ".", "noname", "a\n.jpg", "\xFF.jpg", tooLong})
        EXPECT_EQ(name(bad), "") << bad.toStdString();

    using ICCanonCaptureProtocol::object;
    const ICCanonCaptureProtocol::ObjectNotice added{.handle = 5, .byteCount = 900, .fileName = {}, .format = 0x3801};
    // Here the fields lie elsewhere than in 0xC186: the format is the third word and the size the
    // sixth.
    EXPECT_EQ(object(record(0xC181, {5, 0, 0x3801, 0, 0, 900, 0, 0}, "x")), added);
    EXPECT_FALSE(object(record(0xC181, {5, 0, 0x3801, 0, 0, 900, 0, 0}))) << "too short";
    EXPECT_FALSE(object(record(0xC186, {5, 0x3001, 0, 900, 0}, "x"))) << "a folder";
    EXPECT_FALSE(object(record(0xC186, {5, 0x3801, 0, 0, 0}, "x"))) << "empty";
    EXPECT_FALSE(object(record(0x4002, {0})));
    EXPECT_TRUE(object(record(0x4002, {5})));
}

TEST(CanonFocus, IsReadFromReportsOfAKnownLayout) {
    using ICCanonFocusProtocol::status;
    // The header and two words fill bytes 0 to 15. With 2 + 9 bytes for the earlier groups, the
    // focus group begins at 27, and its fifth byte, 31, holds the status.
    QByteArray groups(34 - 16, '\0'); // groups 0 and 2 (2 + 9 bytes), then the focus group
    groups[31 - 16] = 2;
    // The record has 34 bytes. 26 leaves out the eight of the header, 30 only the first four; 27
    // fits neither count.
    EXPECT_EQ(status(record(0xC1A5, {26, 0x105}, groups), 18), 2);
    EXPECT_EQ(status(record(0xC1A5, {30, 0x105}, groups), 18), 2) << "the other way to count the length";
    EXPECT_FALSE(status(record(0xC1A5, {27, 0x105}, groups), 18));
    // 25 is right for the shortened record of 33 bytes, so it is the incomplete group that is
    // refused, not the length.
    EXPECT_FALSE(status(record(0xC1A5, {25, 0x105}, groups.chopped(1)), 18)) << "cut short";
    EXPECT_FALSE(status(record(0xC1A5, {26, 0x005}, groups), 18)) << "no focus group";
    EXPECT_FALSE(status(record(0xC1A5, {26, 0x105}, groups), 21));

    using ICCanonFocusProtocol::liveViewMethod;
    const QSet<quint16> both{0x9154, 0x9160};
    // 1 goes before 2 even where 2 is listed first. With an empty list the first argument is the
    // answer, but not when 0x9160 is missing from the set.
    EXPECT_EQ(liveViewMethod(0, {0, 2, 1}, both), 1u);
    EXPECT_EQ(liveViewMethod(0, {0, 2}, both), 2u);
    EXPECT_EQ(liveViewMethod(2, {}, both), 2u);
    EXPECT_EQ(liveViewMethod(0, {0}, both), std::nullopt);
    EXPECT_EQ(liveViewMethod(2, {}, {0x9154}), std::nullopt);
}

TEST(CanonLiveView, FindsTheJpegInsideAnAnswer) {
    const QByteArray jpeg = "\xFF\xD8\xFF" + QByteArray(120, 'x') + "\xFF\xD9";
    EXPECT_EQ(extractJPEG("head" + jpeg + "tail"), jpeg);
    EXPECT_EQ(extractJPEG(jpeg.chopped(1)), "");
    EXPECT_EQ(extractJPEG("\xFF\xD9" + jpeg.chopped(2)), "");
    // The start and the end share the third byte here, so there is no picture between them.
    EXPECT_EQ(extractJPEG("\xFF\xD8\xFF\xD9"), "");
}

TEST(CameraProfile, KnowsModelsByNameAndElseByProduct) {
    const auto id = [](const QString &name, std::optional<int> product = {}) {
        return ICCameraCompatibilityProfile::resolve(name, product).id.toStdString();
    };
    EXPECT_EQ(id("  eos 200d ii "), "canon-200dii-icc");
    EXPECT_EQ(id("Canon EOS R100"), "canon-r100-icc");
    EXPECT_EQ(id("Canon EOS 200D II (2)"), "canon-icc-conservative");
    for (const char *mirrorless : {"Canon EOS R5", "canon eos rp", "EOS R", "EOS M50 x"})
        EXPECT_EQ(id(mirrorless), "canon-mirrorless-icc-baseline") << mirrorless;
    // A name that is given outweighs the product: 0x32EF alone means mirrorless, as the empty name
    // below shows.
    for (const char *mirror : {"Canon EOS 5D", "EOS R5C", "EOS Rx"})
        EXPECT_EQ(id(mirror, 0x32EF), "canon-icc-conservative") << mirror;
    EXPECT_EQ(id("", 0x32EF), "canon-mirrorless-icc-baseline");
    EXPECT_EQ(id(""), "canon-icc-conservative");
    EXPECT_TRUE(ICCameraPreviewPolicy::shouldUseCanonEosProtocol("canon eos r8"));
    EXPECT_FALSE(ICCameraPreviewPolicy::shouldUseCanonEosProtocol("Canon PowerShot"));
}

TEST(CameraProfile, ChoosesTheOutputThatReachesUs) {
    using ICCameraPreviewPolicy::pcOutput;
    // Each value chosen has the bit of 2 set (2, 3, 6, 7); 0, 1 and 4 don't, and lists of only
    // these give nothing. Where two would do, the larger wins. An empty list gives 2.
    const std::pair<QList<quint32>, std::optional<quint32>> cases[] = {
        {{1, 2, 3}, 3}, {{7, 2}, 7}, {{}, 2}, {{1, 2}, 2}, {{6}, 6}, {{1}, {}}, {{0, 4}, {}}};
    for (const auto &[options, output] : cases)
        EXPECT_EQ(pcOutput(options), output);
}

TEST(DeviceInfo, GivesOperationsOnlyWhenAllAreThere) {
    const QByteArray head(11, '\0');
    const QByteArray codes("\x01\x10\x14\x91", 4);
    EXPECT_EQ(ICCameraDeviceInfo::operations(head + words({2}) + codes), (QSet<quint16>{0x1001, 0x9114}));
    EXPECT_EQ(ICCameraDeviceInfo::operations(head + words({3}) + codes), std::nullopt);
    // A count of zero is a valid answer, an empty set, and differs from the nullopt of a list that
    // is cut short.
    EXPECT_EQ(ICCameraDeviceInfo::operations(head + words({0})), QSet<quint16>());
    EXPECT_EQ(ICCameraDeviceInfo::operations(head.left(8)), std::nullopt);
}

TEST(PropertyCache, TellsWhatIsKnown) {
    ICCameraPropertyCache cache;
    EXPECT_FALSE(cache.description(0xD101).isValid());
    cache.setOptions(0xD101, {5, 6});
    EXPECT_EQ(cache.description(0xD101).toMap(),
              (QVariantMap{
                  {"code", 0xD101LL}, {"name", "光圈"}, {"valueKnown", false}, {"options", QVariantList{5LL, 6LL}}}));
    cache.setCurrent(0xD1B0, 3);
    EXPECT_EQ(cache.description(0xD1B0).toMap()["name"], "参数 0xD1B0");
    // Two properties are known by now, but the one with only a current value and no options isn't
    // adjustable.
    EXPECT_EQ(cache.adjustableProperties().size(), 1);
    EXPECT_TRUE(cache.takeChanged());
    EXPECT_FALSE(cache.takeChanged());
}
