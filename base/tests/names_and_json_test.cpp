/*
 * Checks the helpers that take in foreign data: file names, JSON values of the wrong type and
 * stored records. The common rule is that bad input ends in a fallback, an empty result or a
 * Problem.
 */
#include "base/file_names.h"
#include "base/json.h"
#include "base/stored_record.h"

#include <gtest/gtest.h>

TEST(FileNames, MakesSafeNames) {
    const struct {
        QString wish, name;
    } cases[] = {
        {"婚礼 2026.jpg", "婚礼 2026.jpg"},
        {"../../etc/passwd", "_.._etc_passwd"},
        {"..", "photo"},
        {"", "photo"},
        {"a\nb\tc", "a_b_c"},
        {".hidden", "hidden"},
        {"a:b?c", "a_b_c"},
    };
    for (const auto &[wish, name] : cases) {
        EXPECT_EQ(safeFileName(wish, "photo"), name) << wish.toStdString();
        EXPECT_TRUE(isPlainFileName(safeFileName(wish, "photo")));
    }
    // The limit counts UTF-8 bytes, not characters. The emoji takes four, so beside the five of
    // ".jpeg" at most 28 fit, and the cut must not split one.
    const QString party = safeFileName(QString("🎉").repeated(300) + ".jpeg", "photo");
    EXPECT_LE(party.toUtf8().size(), 120);
    EXPECT_TRUE(party.endsWith("🎉.jpeg"));
    for (const QString bad : {"", ".", "..", "a/b"})
        EXPECT_FALSE(isPlainFileName(bad));
}

TEST(Json, FallsBackOnWrongTypes) {
    const QJsonObject object = *json::parseObject(R"({"n": "3", "s": 5, "l": ["a", 1, "b"], "i": 7, "h": 1e300})");
    EXPECT_EQ(json::integer(object, u"n", 9), 9);
    // 1e300 is a number, but no integer can hold it, so the fallback applies.
    EXPECT_EQ(json::integer(object, u"h", 9), 9);
    EXPECT_EQ(json::integer(object, u"i"), 7);
    EXPECT_EQ(json::text(object, u"s", "x"), "x");
    EXPECT_EQ(json::texts(object, u"l"), (QStringList{"a", "b"}));
    EXPECT_FALSE(json::parseObject("[1]"));
    EXPECT_FALSE(json::parseArray("[1"));
}

TEST(StoredRecord, OneListOfFieldsServesBothDirectionsAndNothingIsHalfRead) {
    struct Record {
        QString name = "?";
        int copies = 1;
        std::optional<qint64> size;
        std::optional<QDateTime> endedAt;
        QStringList tags;
        bool operator==(const Record &) const = default;
    };
    const auto eachField = [](auto &record, const auto &visit) {
        visit("name", record.name);
        visit("copies", record.copies);
        visit("size", record.size);
        visit("endedAt", record.endedAt);
        visit("tags", record.tags);
    };
    // The size is too large for 32 bits, so it also tests the wider range of qint64.
    const Record written{"婚礼", 3, 5'000'000'000, QDateTime({2026, 5, 1}, {20, 0}), {"a", "b"}};
    QJsonObject object;
    eachField(written, RecordWriter(object));
    Record read;
    eachField(read, RecordReader(object));
    EXPECT_EQ(read, written);

    // Null and a missing size keep the defaults in both modes, and so does "soon", a text that is
    // no date. The copies exceed 1e9 and the tags hold a number: Forgiving skips both, while
    // Strict already throws at the copies.
    const QJsonObject unclear{
        {"name", QJsonValue()}, {"copies", 1e300}, {"endedAt", "soon"}, {"tags", QJsonArray{"a", 1}}};
    Record forgiven;
    eachField(forgiven, RecordReader(unclear, RecordReader::Forgiving));
    EXPECT_EQ(forgiven, Record());
    EXPECT_THROW(eachField(forgiven, RecordReader(unclear)), Problem);
}
