/*
 * Moves a record's fields between C++ values and a QJsonObject. The visitors are called alike,
 * with a key and a field, so that one list of fields can serve for reading and writing. Null
 * stands for nothing on both sides: RecordWriter stores it for an empty optional or an invalid
 * date, and the reader takes it like a missing key. Each visitor holds a reference to its object,
 * which must outlive it.
 */
#pragma once

#include <QDateTime>
#include <QJsonObject>
#include <cmath>
#include <optional>
#include <stdexcept>

// Visitors that read and write a record's fields under their names. A value of a wrong type makes the whole record
// unreadable: nothing may print or be counted with half of its data.
class RecordReader {
public:
    explicit RecordReader(const QJsonObject &object) : object_(object) {}

    // A missing or null key leaves the field as it was, so its default survives; the overloads for
    // bool and int do the same.
    void operator()(QLatin1String key, QString &value) const {
        if (const auto stored = present(key, QJsonValue::String)) value = stored->toString();
    }
    void operator()(QLatin1String key, bool &value) const {
        if (const auto stored = present(key, QJsonValue::Bool)) value = stored->toBool();
    }
    void operator()(QLatin1String key, int &value) const {
        const auto stored = present(key, QJsonValue::Double);
        if (!stored) return;
        // The limit lies below 2147483647, so the cast to int cannot overflow. 1e9 itself passes,
        // and a fraction is cut off: 2.7 becomes 2.
        if (std::abs(stored->toDouble()) > 1e9) throw unreadable(key);
        value = int(stored->toDouble());
    }
    void operator()(QLatin1String key, QDateTime &value) const {
        // A missing or null date makes the field invalid instead of leaving it, which matches the
        // null that RecordWriter stores for an invalid one.
        value = QDateTime::fromString(object_[key].toString(), Qt::ISODateWithMs);
    }
    template <class T>
    void operator()(QLatin1String key, std::optional<T> &value) const {
        // Returns before emplace(), so that a missing key does not turn an empty optional into one
        // with a default value.
        if (object_[key].isUndefined() || object_[key].isNull()) return;
        (*this)(key, value.emplace());
    }

private:
    static std::runtime_error unreadable(QLatin1String key) {
        return std::runtime_error("the field " + std::string(key.data(), key.size()) + " cannot be read");
    }
    std::optional<QJsonValue> present(QLatin1String key, QJsonValue::Type type) const {
        const QJsonValue stored = object_[key];
        if (stored.isUndefined() || stored.isNull()) return {};
        if (stored.type() != type) throw unreadable(key);
        return stored;
    }

    const QJsonObject &object_;
};

class RecordWriter {
public:
    explicit RecordWriter(QJsonObject &object) : object_(object) {}

    void operator()(QLatin1String key, const QString &value) const { object_[key] = value; }
    void operator()(QLatin1String key, bool value) const { object_[key] = value; }
    void operator()(QLatin1String key, int value) const { object_[key] = value; }
    void operator()(QLatin1String key, const QDateTime &value) const {
        object_[key] = value.isValid() ? QJsonValue(value.toString(Qt::ISODateWithMs)) : QJsonValue();
    }
    template <class T>
    void operator()(QLatin1String key, const std::optional<T> &value) const {
        if (value)
            (*this)(key, *value);
        else
            object_[key] = QJsonValue();
    }

private:
    QJsonObject &object_;
};

// For texts that are null in the file while they are empty.
class NullTextWriter {
public:
    explicit NullTextWriter(QJsonObject &object) : object_(object) {}
    void operator()(QLatin1String key, const QString &value) const {
        object_[key] = value.isEmpty() ? QJsonValue() : QJsonValue(value);
    }

private:
    QJsonObject &object_;
};
