/*
 * Packs a template and the pictures it uses into one JSON object, and unpacks such a file again.
 * bundleOf() works on a copy of the template: it stores each picture as Base64 under a key and
 * points the elements at that key. readBundle() makes these keys the ids of the assets, so that
 * elements and pictures still find each other, and withNewId() later renames both sides together.
 */
#include "templates/template_bundle.h"

#include "base/json.h"
#include "base/problem.h"
#include "templates/inside/asset_path.h"
#include "templates/template_image.h"
#include "templates/template_json.h"
#include "templates/template_series.h"
#include "templates/travelling_fonts.h"

#include <QFileInfo>

namespace {

Problem unreadable(const QString &reason) {
    return Problem("模板导入失败，请确认是有效的 JSON 模板文件", unreadableTemplate, reason);
}

// "Frame.PNG" gives "png", and so does a name without an ending.
QString endingOf(const QString &fileName) {
    const QString ending = QFileInfo(fileName).suffix().toLower();
    return ending.isEmpty() ? "png" : ending;
}

// The first PNG of the template "t1" gets "ta-t1-0-png". bundleOf() and withNewId() both number
// from 0.
QString keyOf(const QString &templateId, qsizetype number, const QString &ending) {
    return QString("ta-%1-%2-%3").arg(templateId).arg(number).arg(ending);
}

// What another machine lacks: pictures of the library, and files of this one.
TemplateAsset pictureToTake(const QString &name, const QList<TemplateAsset> &library) {
    if (const TemplateAsset *const known = findById(library, name)) return *known;
    TemplateAsset asset;
    // An asset without a picture tells bundleOf() that there is nothing to take along.
    if (!isAbsolutePath(name)) return asset;
    asset.name = QFileInfo(name).fileName();
    asset.picture = AssetPicture::inFile(name);
    return asset;
}

TemplateAsset readAsset(const QString &key, const QJsonObject &entry) {
    constexpr qint64 mostBytes = 200'000'000;
    const QJsonValue data = entry["data"];
    // Missing or null data passes as an empty picture; a number, list or object ends the import.
    if (!data.isString() && !data.isNull() && !data.isUndefined()) throw unreadable("picture " + key);
    const QString text = data.toString();
    // This counts characters of Base64, four for three bytes, so the picture itself may have about
    // 150 million bytes.
    if (text.size() > mostBytes) throw Problem("模板图片过大，无法导入");
    // By default Qt skips characters that aren't Base64 and would return altered bytes; with this
    // option the decoding fails instead.
    const auto decoded = QByteArray::fromBase64Encoding(text.toLatin1(), QByteArray::AbortOnBase64DecodingErrors);
    TemplateAsset asset;
    asset.id = key;
    asset.name = json::text(entry, u"name", key + ".png");
    asset.uploadedAt = QDateTime::currentDateTime();
    // The picture is still empty here, and readBundle() leaves such an asset out without giving up
    // the rest of the template.
    if (!decoded || decoded.decoded.isEmpty()) return asset;
    asset.picture = decoded.decoded;
    return prepareAsset(asset);
}

} // namespace

QJsonObject bundleOf(const Template &design, const QList<TemplateAsset> &library, const QList<FontEntry> &fonts) {
    Template copy = design;
    QJsonObject assets;
    QMap<QString, QString> keys; // by the name on this booth
    for (TemplateElement &element : copy.elements) {
        const QString name = element.assetPath.value_or(QString());
        // Elements that show the same picture share one entry, so its bytes are read and stored
        // once.
        if (!keys.contains(name)) {
            const TemplateAsset asset = pictureToTake(name, library);
            // The element keeps the name it had, and no key is used up.
            if (asset.picture.isEmpty()) continue;
            const QByteArray bytes = asset.picture.read();
            // The picture is known but yields no bytes, so the export stops here; otherwise the
            // bundle would lack it unnoticed.
            if (bytes.isEmpty()) throw Problem("模板导出失败：图片「" + asset.name + "」无法读取");
            const QString ending = asset.extension.isEmpty() ? endingOf(asset.name) : asset.extension;
            // keys.size() is the number of pictures stored so far, so the numbers have no gaps
            // even if elements were skipped.
            const QString key = keyOf(design.id, keys.size(), ending);
            const QString fileName = asset.name.isEmpty() ? key + "." + ending : asset.name;
            assets[key] = QJsonObject{{"name", fileName}, {"data", QString::fromLatin1(bytes.toBase64())}};
            keys[name] = key;
        }
        element.assetPath = keys[name];
    }
    const QJsonObject fontNames = nameFontsOf(copy, fonts);
    QJsonObject written = templateToJson(copy);
    if (!fontNames.isEmpty()) written["fonts"] = fontNames; // in here, since servers keep nothing new beside it
    return {{"id", design.id},
            {"version", 1},
            {"template", written},
            {"assets", assets},
            {"series", seriesOf(design)},
            {"group", groupOf(design)}};
}

TemplateBundle readBundle(const QByteArray &file) {
    const std::optional<QJsonObject> object = json::parseObject(file);
    if (!object) throw unreadable("no JSON object");
    // A template exported alone has its elements at the top level, a bundle has them inside
    // "template". One of the two must be there.
    const bool isBundle = (*object)["template"].isObject();
    if (!isBundle && !(*object)["elements"].isArray()) throw unreadable("no template");
    TemplateBundle bundle;
    try {
        const QJsonObject written = isBundle ? json::object(*object, u"template") : *object;
        bundle.design = foreignTemplateFromJson(written);
        takeFontNames(bundle.design, json::object(written, u"fonts"));
    } catch (const Problem &) {
        throw;
    } catch (const std::exception &error) {
        throw unreadable(error.what());
    }
    bundle.version = int(json::integer(*object, u"version", 1));
    const QJsonObject assets = json::object(*object, u"assets");
    // With a template alone the loop never runs, even if the file has an "assets" entry.
    for (auto entry = assets.begin(); isBundle && entry != assets.end(); ++entry) {
        if (!entry->isObject()) throw unreadable("picture " + entry.key());
        const TemplateAsset asset = readAsset(entry.key(), entry->toObject());
        if (!asset.picture.isEmpty()) bundle.assets << asset;
    }
    return bundle;
}

TemplateBundle withNewId(TemplateBundle bundle, const QString &id) {
    bundle.design.id = id;
    for (qsizetype i = 0; i < bundle.assets.size(); ++i) {
        TemplateAsset &asset = bundle.assets[i];
        const QString key = keyOf(id, i, asset.extension);
        // The elements are found by the old id, so they must change before asset.id does.
        for (TemplateElement &element : bundle.design.elements)
            if (element.assetPath == asset.id) element.assetPath = key;
        asset.id = key;
    }
    return bundle;
}
