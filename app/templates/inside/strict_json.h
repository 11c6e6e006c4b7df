#pragma once

#include <QDateTime>
#include <QJsonArray>
#include <QJsonObject>
#include <optional>

// Values of an object whose owner must not guess: one that is missing or null is absent, one of another type throws.
class StrictJson {
public:
    explicit StrictJson(const QJsonObject &object) : object_(object) {}

    std::optional<QString> text(const char *key) const;
    std::optional<bool> flag(const char *key) const;
    std::optional<double> number(const char *key) const;
    std::optional<qint64> integer(const char *key) const;   // fractions are cut off
    std::optional<int> smallInteger(const char *key) const; // the nearest one that an int holds
    std::optional<QJsonArray> array(const char *key) const;
    QDateTime timeOrNow(const char *key) const; // ISO 8601

private:
    std::optional<QJsonValue> value(const char *key, QJsonValue::Type type) const;

    const QJsonObject &object_;
};
