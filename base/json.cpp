/*
 * Reads values out of JSON without throwing, and writes it in one line. A missing key gives an
 * undefined value, which Qt's conversions treat like one of the wrong type, so the callers need no
 * check of their own.
 */
#include "base/json.h"

#include <QJsonDocument>
#include <cmath>

namespace json {

QString text(const QJsonObject &object, QStringView key, const QString &fallback) {
    return object[key].toString(fallback);
}

bool flag(const QJsonObject &object, QStringView key, bool fallback) { return object[key].toBool(fallback); }

// A number with a fraction gives the fallback too: 3.0 is 3, but 2.5 isn't rounded.
qint64 integer(const QJsonObject &object, QStringView key, qint64 fallback) { return object[key].toInteger(fallback); }

double number(const QJsonObject &object, QStringView key, double fallback) {
    const double value = object[key].toDouble(fallback);
    return std::isfinite(value) ? value : fallback;
}

QStringList texts(const QJsonObject &object, QStringView key) {
    QStringList texts;
    // Entries left out move the later ones up: ["a", 1, "b"] gives two texts, with "b" at index 1.
    for (const QJsonValue &entry : object[key].toArray())
        if (entry.isString()) texts << entry.toString();
    return texts;
}

// Empty where there is none, so calls can be nested without a check between them.
QJsonObject object(const QJsonObject &object, QStringView key) { return object[key].toObject(); }
QJsonArray array(const QJsonObject &object, QStringView key) { return object[key].toArray(); }

std::optional<QJsonObject> parseObject(const QByteArray &bytes) {
    const QJsonDocument document = QJsonDocument::fromJson(bytes);
    // Bytes that can't be parsed give a null document, which is neither an object nor an array.
    return document.isObject() ? std::optional(document.object()) : std::nullopt;
}

std::optional<QJsonArray> parseArray(const QByteArray &bytes) {
    const QJsonDocument document = QJsonDocument::fromJson(bytes);
    return document.isArray() ? std::optional(document.array()) : std::nullopt;
}

// Line breaks inside texts are escaped, so the result is one line, as the ledger's log needs it.
QByteArray compact(const QJsonObject &object) { return QJsonDocument(object).toJson(QJsonDocument::Compact); }
QByteArray compact(const QJsonArray &array) { return QJsonDocument(array).toJson(QJsonDocument::Compact); }

} // namespace json
