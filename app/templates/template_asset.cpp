/*
 * Turns a picture of the asset library into JSON and back. Reading starts from empty values for
 * what the JSON lacks, with the present time for a missing upload date; writing spells the picture
 * out as a list with one number per byte, which bytesOf() packs again.
 */
#include "templates/template_asset.h"

#include "templates/inside/strict_json.h"

#include <stdexcept>

namespace {

QByteArray bytesOf(const QJsonArray &numbers) {
    QByteArray bytes;
    bytes.reserve(numbers.size());
    for (const QJsonValue &number : numbers) {
        // With a fraction toInteger() falls back to -1, so 1.5 is compared as -1 against 1.5 and
        // throws.
        if (!number.isDouble() || number.toInteger(-1) != number.toDouble())
            throw std::runtime_error("the picture holds something that is no byte");
        bytes.append(char(number.toInteger()));
    }
    return bytes;
}

} // namespace

TemplateAsset assetFromJson(const QJsonObject &json) {
    const StrictJson strict(json);
    TemplateAsset asset;
    asset.id = strict.text("id").value_or(QString());
    asset.name = strict.text("name").value_or(QString());
    asset.extension = strict.text("extension").value_or(QString());
    asset.picture = bytesOf(strict.array("bytes").value_or(QJsonArray()));
    asset.fileSize = strict.integer("fileSize").value_or(0);
    asset.uploadedAt = strict.timeOrNow("uploadedAt");
    return asset;
}

QJsonObject assetToJson(const TemplateAsset &asset) {
    QJsonArray bytes;
    const QByteArray picture = asset.picture.read();
    // The cast to uchar keeps the upper half positive: the byte 0xFF is written as 255, not as -1.
    for (const char byte : picture)
        bytes.append(uchar(byte));
    return {
        {"id", asset.id}, {"name", asset.name},         {"extension", asset.extension},
        {"bytes", bytes}, {"fileSize", asset.fileSize}, {"uploadedAt", asset.uploadedAt.toString(Qt::ISODateWithMs)}};
}
