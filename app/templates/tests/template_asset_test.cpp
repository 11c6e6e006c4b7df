#include "templates/template_asset.h"

#include "base/json.h"

#include <QJsonDocument>
#include <gtest/gtest.h>

TEST(TemplateAsset, IsTheSameAsTextAndAsJson) {
    TemplateAsset asset;
    asset.id = "asset-img-1";
    asset.name = R"(一"bytes":[1])"; // must not be taken for the picture
    asset.uploadedAt = QDateTime(QDate(2026, 5, 1), QTime(14, 3));
    for (int byte = 0; byte < 256; ++byte)
        asset.bytes.append(char(byte));
    for (const qsizetype size : {256, 1, 0}) {
        asset.bytes.truncate(size);
        EXPECT_EQ(json::parseObject(encodeTemplateAsset(asset)), assetToJson(asset));
        EXPECT_EQ(decodeTemplateAsset(encodeTemplateAsset(asset)), asset);
        EXPECT_EQ(decodeTemplateAsset(QJsonDocument(assetToJson(asset)).toJson()), asset); // with blanks and line feeds
    }
}

TEST(TemplateAsset, IsRefusedWithAnythingButBytes) {
    for (const char *text : {R"({"bytes":[1,"2"]})", R"({"bytes":[1.5]})", R"({"bytes":[1,]})", R"({"bytes":"1"})",
                             R"({"bytes":[1)", R"({"bytes":[1],"fileSize":"1"})", "", "]"})
        EXPECT_THROW(decodeTemplateAsset(text), std::runtime_error) << text;
    EXPECT_EQ(decodeTemplateAsset(R"({"bytes":null})").bytes, QByteArray());
}
