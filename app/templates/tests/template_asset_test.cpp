/*
 * Assets go to JSON and back with their picture as a list of numbers, and a list holding anything
 * else is refused.
 */
#include "templates/template_asset.h"

#include "base/json.h"

#include <gtest/gtest.h>

TEST(TemplateAsset, IsReadAsItWasWritten) {
    TemplateAsset asset;
    asset.id = "asset-img-1";
    asset.uploadedAt = QDateTime(QDate(2026, 5, 1), QTime(14, 3));
    QByteArray bytes;
    // All 256 values take part, since those above 127 are negative where char is signed.
    for (int byte = 0; byte < 256; ++byte)
        bytes.append(char(byte));
    asset.picture = bytes;
    EXPECT_EQ(assetFromJson(assetToJson(asset)), asset);
}

TEST(TemplateAsset, IsRefusedWithAnythingButBytes) {
    for (const char *text :
         {R"({"bytes":[1,"2"]})", R"({"bytes":[1.5]})", R"({"bytes":"1"})", R"({"bytes":[1],"fileSize":"1"})"})
        EXPECT_THROW(assetFromJson(*json::parseObject(text)), std::runtime_error) << text;
    // Null counts as no picture, not as an error.
    EXPECT_TRUE(assetFromJson(*json::parseObject(R"({"bytes":null})")).picture.isEmpty());
}
