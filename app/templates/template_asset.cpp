#include "templates/template_asset.h"

#include "base/json.h"
#include "templates/strict_json.h"

#include <charconv>
#include <stdexcept>

namespace {

QByteArray bytesOf(const QJsonArray &numbers) {
    QByteArray bytes;
    bytes.reserve(numbers.size());
    for (const QJsonValue &number : numbers) {
        if (!number.isDouble() || number.toInteger(-1) != number.toDouble())
            throw std::runtime_error("the picture holds something that is no byte");
        bytes.append(char(number.toInteger()));
    }
    return bytes;
}

const QByteArray bytesKey = "\"bytes\":[";

QByteArray numbersOf(const QByteArray &bytes) {
    QByteArray text(bytes.size() * 4, Qt::Uninitialized);
    char *end = text.data();
    for (const char byte : bytes) {
        end = std::to_chars(end, end + 3, uchar(byte)).ptr;
        *end++ = ',';
    }
    text.truncate(std::max<qsizetype>(0, end - text.constData() - 1));
    return text;
}

// Nothing if the text holds more than plain numbers.
std::optional<QByteArray> plainBytes(QByteArrayView numbers) {
    QByteArray bytes;
    bytes.reserve(numbers.size() / 3);
    for (const char *at = numbers.begin(); at != numbers.end();) {
        uint number = 0;
        const auto [end, error] = std::from_chars(at, numbers.end(), number);
        if (error != std::errc() || (end != numbers.end() && (*end != ',' || end + 1 == numbers.end()))) return {};
        bytes.append(char(number));
        at = end == numbers.end() ? end : end + 1;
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
    asset.bytes = bytesOf(strict.array("bytes").value_or(QJsonArray()));
    asset.fileSize = strict.integer("fileSize").value_or(0);
    asset.uploadedAt = strict.timeOrNow("uploadedAt");
    return asset;
}

QJsonObject assetToJson(const TemplateAsset &asset) {
    QJsonArray bytes;
    for (const char byte : asset.bytes)
        bytes.append(uchar(byte));
    return {
        {"id", asset.id}, {"name", asset.name},         {"extension", asset.extension},
        {"bytes", bytes}, {"fileSize", asset.fileSize}, {"uploadedAt", asset.uploadedAt.toString(Qt::ISODateWithMs)}};
}

QByteArray encodeTemplateAsset(const TemplateAsset &asset) {
    TemplateAsset rest = asset;
    rest.bytes.clear();
    return json::compact(assetToJson(rest)).replace(bytesKey, bytesKey + numbersOf(asset.bytes));
}

TemplateAsset decodeTemplateAsset(const QByteArray &text) {
    // Within a text the quotes would be escaped, so this can only be the key.
    const qsizetype start = text.indexOf(bytesKey) + bytesKey.size(), end = text.indexOf(']', start);
    std::optional<QByteArray> bytes;
    if (start >= bytesKey.size() && end > 0) bytes = plainBytes(QByteArrayView(text).sliced(start, end - start));
    const std::optional<QJsonObject> json = json::parseObject(bytes ? text.first(start) + text.mid(end) : text);
    if (!json) throw std::runtime_error("not a JSON object");
    TemplateAsset asset = assetFromJson(*json);
    if (bytes) asset.bytes = *bytes;
    return asset;
}
