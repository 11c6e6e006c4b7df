/*
 * Reads typed values out of a JSON object by key. Each public reader goes through value(), which
 * looks the key up and checks its type, so the readers only turn the result into a plain C++ type.
 * The object is held by reference and must outlive its reader.
 */
#include "templates/inside/strict_json.h"

#include <algorithm>
#include <climits>
#include <stdexcept>

std::optional<QJsonValue> StrictJson::value(const char *key, QJsonValue::Type type) const {
    const QJsonValue value = object_[QLatin1String(key)];
    if (value.isNull() || value.isUndefined()) return {};
    // QJsonValue's own conversions return a default on a wrong type, so without this check a text
    // would pass as the number 0.
    if (value.type() != type) throw std::runtime_error(std::string("“") + key + "” has the wrong type");
    return value;
}

std::optional<QString> StrictJson::text(const char *key) const {
    const auto found = value(key, QJsonValue::String);
    return found ? std::optional(found->toString()) : std::nullopt;
}

std::optional<bool> StrictJson::flag(const char *key) const {
    const auto found = value(key, QJsonValue::Bool);
    return found ? std::optional(found->toBool()) : std::nullopt;
}

std::optional<double> StrictJson::number(const char *key) const {
    const auto found = value(key, QJsonValue::Double);
    return found ? std::optional(found->toDouble()) : std::nullopt;
}

std::optional<qint64> StrictJson::integer(const char *key) const {
    const std::optional<double> found = number(key);
    constexpr double exact = 9007199254740992; // above it doubles skip integers
    // Clamping comes first because casting a double beyond the range of qint64, such as 1e300, is
    // undefined.
    return found ? std::optional(qint64(std::clamp(*found, -exact, exact))) : std::nullopt;
}

std::optional<int> StrictJson::smallInteger(const char *key) const {
    const std::optional<qint64> found = integer(key);
    return found ? std::optional(int(std::clamp<qint64>(*found, INT_MIN, INT_MAX))) : std::nullopt;
}

std::optional<QJsonArray> StrictJson::array(const char *key) const {
    const auto found = value(key, QJsonValue::Array);
    return found ? std::optional(found->toArray()) : std::nullopt;
}

QDateTime StrictJson::timeOrNow(const char *key) const {
    // A missing or malformed time becomes the present, but a value that isn't a string still
    // throws, from text().
    const QDateTime time = QDateTime::fromString(text(key).value_or(QString()), Qt::ISODateWithMs);
    return time.isValid() ? time : QDateTime::currentDateTime();
}
