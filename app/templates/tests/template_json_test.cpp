/*
 * Templates are read from JSON, written and read again, and the results compared. Reading forgives
 * old spellings and some odd values but throws on wrong types. Templates from elsewhere pass
 * through the stricter foreignTemplateFromJson, and bundles carry a design together with its
 * pictures. The last tests cover the size of the canvas and the new ids a bundle gets.
 */
#include "templates/template_json.h"

#include "base/json.h"
#include "base/problem.h"
#include "templates/png_file.h"
#include "templates/template_bundle.h"

#include <gtest/gtest.h>

namespace {

QJsonObject parse(const char *text) { return json::parseObject(text).value(); }
Template read(const char *text) { return templateFromJson(parse(text)); }

} // namespace

TEST(TemplateJson, KeepsEverythingOverAReading) {
    const Template design = read(R"({"id": "t", "name": "婚礼", "layout": "collage", "paperSizeEnum": "sizeCustom",
        "orientation": "landscape", "customWidthInches": 5, "customHeightInches": 3, "hasLogo": true, "published": false,
        "primaryColor": "#1A2B3C", "updatedAt": "2026-05-01T14:03:07.512", "printerProfileId": "p1", "dpi": 600,
        "series": "粉色系列", "group": "中式", "elements": [
        {"id": "a", "type": "photo", "slotIndex": 2, "x": 0.25, "borderColor": 4291143003, "burstCount": 3},
        {"id": "b", "type": "text", "text": "新婚快乐", "fontSize": 40, "bold": true, "textAlign": "right"},
        {"id": "c", "type": "qr", "qrContent": "event", "visible": false, "imageScale": 0.5}]})");
    // There is one photo element, but its slotIndex is 2, and slots count from 0.
    EXPECT_EQ(design.photoCount, 3);
    EXPECT_EQ(design.printerProfileIds, QStringList("p1"));
    EXPECT_EQ(design.elements[1].textAlign, TextAlign::Right);
    EXPECT_EQ(templateFromJson(templateToJson(design)), design);
    // The single id is read into a list, yet it is still written under its old key.
    EXPECT_EQ(templateToJson(design)["printerProfileId"].toString(), "p1");
    EXPECT_NEAR(templateToJson(design)["canvasAspect"].toDouble(), 5 / 3.0, 1e-12);
}

TEST(TemplateJson, ReadsWhatOlderVersionsWrote) {
    EXPECT_EQ(read(R"({"paperSize": "全景 6 x 14"})").paperSizeEnum, PaperSize::Size6x14);
    // The text contains a bracket followed by a quote, which would end a plain raw string, hence
    // the json delimiter.
    EXPECT_EQ(read(R"json({"paperSize": "4R (4×6)"})json").paperSizeEnum, PaperSize::Size4R);
    // An unknown name falls back to 4R, while a number in the same place is refused further down.
    EXPECT_EQ(read(R"({"paperSizeEnum": "sizeOfTheMoon"})").paperSizeEnum, PaperSize::Size4R);
    // The number is 0xFF2C3E50. Its first byte is the alpha, which is dropped.
    EXPECT_EQ(read(R"({"primaryColor": 4281089616})").primaryColor, "#2C3E50");
    EXPECT_EQ(read(R"({"primaryColor": ""})").primaryColor, std::nullopt);
    EXPECT_EQ(read("{}").photoCount, 4);
    // The elements outweigh the stored 9: the highest index is 2, so there are 3 photos.
    EXPECT_EQ(read(R"({"photoCount": 9, "elements": [{"slotIndex": 0}, {"slotIndex": 2}, {}]})").photoCount, 3);
    // The count is capped, or one wild index would ask for two billion photos.
    EXPECT_EQ(read(R"({"elements": [{"slotIndex": 2000000000}]})").photoCount, 100);
    const TemplateElement element =
        elementFromJson(parse(R"({"imageScale": -1, "aiStyle": 7, "imageStretch": "yes"})"));
    // All three values are unusable and fall back to their defaults, so nothing differs from a
    // fresh element.
    EXPECT_EQ(element, TemplateElement());
}

TEST(TemplateJson, RefusesValuesOfAnotherType) {
    for (const char *broken : {R"({"elements": [{"x": "0.5"}]})", R"({"elements": {"x": 0.5}})", R"({"elements": [5]})",
                               R"({"paperSizeEnum": 4})", R"({"dpi": "300"})", R"({"printerProfileIds": "p1"})",
                               R"({"elements": [{"fontSize": "12"}]})"})
        EXPECT_THROW(read(broken), std::runtime_error) << broken;
}

TEST(TemplateJson, GivesUnclearElementsAnIdOfTheirOwn) {
    const char *text = R"({"elements": [{"id": "a"}, {"id": "a"}, {}, {"id": "a-2"}, {"id": "a"}]})";
    QStringList ids;
    for (const TemplateElement &element : read(text).elements)
        ids << element.id;
    // The first "a" and the "a-2" keep their ids. The second "a" has to skip 2, which a later
    // element owns, and the last one goes on to 4. So all ids must be known before the first new
    // one is given.
    EXPECT_EQ(ids, (QStringList{"a", "a-3", "element-2", "a-2", "a-4"}));

    QList<TemplateElement> many(50'000); // would take minutes if each began to count anew
    renewUnclearElementIds(many);
    // Counting starts at 2, so 50 000 elements end at 50 001.
    EXPECT_EQ(many.last().id, "element-50001");
}

TEST(TemplateJson, TakesNoPathFromElsewhere) {
    const Template design = foreignTemplateFromJson(parse(R"({"elements": [{"assetPath": "/etc/passwd"},
        {"assetPath": "../../x.png"}, {"assetPath": "assets/../../x.png"}, {"assetPath": "C:\\x.png"},
        {"assetPath": "asset-img-1"}, {"assetPath": "assets/frames/gold.png"}]})"));
    QStringList kept;
    for (const TemplateElement &element : design.elements)
        kept << element.assetPath.value_or("");
    // Absolute paths, drive letters and paths that climb are dropped, even behind a harmless start
    // such as assets/. The elements themselves stay, without a picture.
    EXPECT_EQ(kept, (QStringList{"", "", "", "", "asset-img-1", "assets/frames/gold.png"}));

    // 1e308 is a valid finite number, so a check of the type alone would let it through.
    EXPECT_THROW(foreignTemplateFromJson(parse(R"({"elements": [{"x": 1e308}]})")), Problem);
    // One element and 5000 more make 5001, which is too many.
    const QByteArray endless = R"({"elements": [{})" + QByteArray(",{}").repeated(5000) + "]}";
    EXPECT_THROW(foreignTemplateFromJson(parse(endless)), Problem);
}

TEST(Template, MeasuresItsCanvas) {
    // A custom size counts only if both sides are above zero. Otherwise it is 4 × 6, and landscape
    // does not turn it. The aspect of A4 comes from 210 / 297, as the rounded inches would miss it
    // by about 0.0004.
    struct {
        const char *json;
        QSizeF inches;
        double aspect;
    } const cases[] = {
        {R"({"paperSizeEnum": "size6R"})", {6, 8}, 0.75},
        {R"({"paperSizeEnum": "size6R", "orientation": "landscape"})", {8, 6}, 4 / 3.0},
        {R"({"paperSizeEnum": "sizeA4"})", {8.27, 11.69}, 210 / 297.0},
        {R"({"paperSizeEnum": "sizeCustom", "orientation": "landscape"})", {4, 6}, 2 / 3.0},
        {R"({"paperSizeEnum": "sizeCustom", "customWidthInches": 5, "customHeightInches": 0})", {4, 6}, 2 / 3.0},
        {R"({"paperSizeEnum": "sizeCustom", "customWidthInches": 5, "customHeightInches": 3})", {5, 3}, 5 / 3.0},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(canvasInches(read(c.json)), c.inches) << c.json;
        EXPECT_NEAR(canvasAspect(read(c.json)), c.aspect, 1e-9) << c.json;
    }
}

TEST(TemplateBundle, TakesItsPicturesToAnotherBooth) {
    QImage red(40, 30, QImage::Format_ARGB32);
    red.fill(Qt::red);
    TemplateAsset frame;
    frame.id = "asset-1";
    frame.name = "框.png";
    frame.picture = encodePng(red);
    Template design =
        read(R"({"id": "t", "name": "婚礼", "elements": [{"id": "a", "type": "image", "assetPath": "asset-1"},
        {"id": "b", "type": "image", "assetPath": "asset-1"}, {"id": "c", "type": "image", "assetPath": "gone"}]})");

    // The design goes the whole way: packed, written as text, read, then renamed so that it cannot
    // clash with what the other booth already has.
    const TemplateBundle bundle = withNewId(readBundle(json::compact(bundleOf(design, {frame}, {}))), "new");
    // Two elements share the picture and a third names one that does not exist, yet exactly one is
    // packed.
    ASSERT_EQ(bundle.assets.size(), 1);
    EXPECT_EQ(bundle.assets[0].picture, frame.picture);
    EXPECT_EQ(bundle.assets[0].name, frame.name);
    // The elements must follow their picture to its new id, or they would point to nothing.
    EXPECT_EQ(bundle.design.elements[1].assetPath, bundle.assets[0].id);
    EXPECT_NE(bundle.assets[0].id, frame.id);

    // A bare template without the bundle around it is accepted too.
    EXPECT_EQ(readBundle(json::compact(templateToJson(design))).design.name, "婚礼"); // as old versions exported it
    EXPECT_THROW(readBundle("[]"), Problem);
    EXPECT_THROW(readBundle(R"({"a": 1})"), Problem);
}
