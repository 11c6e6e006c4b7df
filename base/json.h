#pragma once

#include <QJsonArray>
#include <QJsonObject>
#include <QStringList>
#include <optional>

// Reading JSON that somebody else may have written: a value that is missing or of another type gives the fallback.
// Numbers outside the type's range count as another type.
namespace json {

QString text(const QJsonObject &object, QStringView key, const QString &fallback = {});
bool flag(const QJsonObject &object, QStringView key, bool fallback = false);
qint64 integer(const QJsonObject &object, QStringView key, qint64 fallback = 0);
double number(const QJsonObject &object, QStringView key, double fallback = 0);
QStringList texts(const QJsonObject &object, QStringView key); // entries of another type are left out
QJsonObject object(const QJsonObject &object, QStringView key);
QJsonArray array(const QJsonObject &object, QStringView key);

// Nothing if the bytes are not JSON, or not of that shape.
std::optional<QJsonObject> parseObject(const QByteArray &bytes);
std::optional<QJsonArray> parseArray(const QByteArray &bytes);

QByteArray compact(const QJsonObject &object);
QByteArray compact(const QJsonArray &array);

} // namespace json
