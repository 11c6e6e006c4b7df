#pragma once

#include "base/problem.h"

#include <QDateTime>
#include <QJsonArray>
#include <QJsonObject>
#include <cmath>
#include <optional>

// A stored record names its fields once, and the list serves both directions:
//
//     template <class Album, class Visitor>
//     void eachField(Album &album, Visitor &&visit) {
//         visit("id", album.id);
//         visit("expiresAt", album.expiresAt);
//     }
//     eachField(album, RecordReader(object));  // or RecordReader(object, RecordReader::Forgiving)
//     eachField(album, RecordWriter(object));
//
// A field that is missing or null keeps its default, and so does a text that is no date. Strict: a value of another
// type makes the whole record unreadable, since nothing may print or be counted with half of its data. Forgiving: such
// a value counts as missing; for settings, where the rest is still good.
class RecordReader {
public:
    enum Mode { Strict, Forgiving };
    explicit RecordReader(const QJsonObject &object, Mode mode = Strict) : object_(object), mode_(mode) {}

    template <class T>
    void operator()(const char *key, T &field) const {
        const QJsonValue stored = object_[QLatin1String(key)];
        if (stored.isUndefined() || stored.isNull() || take(stored, field) || mode_ == Forgiving) return;
        throw Problem(QStringLiteral("记录无法读取：%1").arg(QLatin1String(key)), "unreadable_record");
    }

private:
    static bool take(const QJsonValue &stored, QString &field) {
        if (stored.isString()) field = stored.toString();
        return stored.isString();
    }
    static bool take(const QJsonValue &stored, bool &field) {
        if (stored.isBool()) field = stored.toBool();
        return stored.isBool();
    }
    static bool take(const QJsonValue &stored, double &field) {
        if (stored.isDouble()) field = stored.toDouble();
        return stored.isDouble();
    }
    static bool take(const QJsonValue &stored, int &field) { return takeWhole(stored, field, 1e9); }
    static bool take(const QJsonValue &stored, qint64 &field) { return takeWhole(stored, field, 9e15); }
    static bool take(const QJsonValue &stored, QDateTime &field) {
        const QDateTime time = QDateTime::fromString(stored.toString(), Qt::ISODateWithMs);
        if (time.isValid()) field = time;
        return stored.isString();
    }
    static bool take(const QJsonValue &stored, QStringList &field) {
        QStringList texts;
        for (const QJsonValue &entry : stored.toArray()) {
            if (!entry.isString()) return false;
            texts << entry.toString();
        }
        if (stored.isArray()) field = texts;
        return stored.isArray();
    }
    template <class T>
    static bool take(const QJsonValue &stored, std::optional<T> &field) {
        T value{};
        if (!take(stored, value)) return false;
        if constexpr (std::is_same_v<T, QDateTime>)
            if (!value.isValid()) return true;
        field = value;
        return true;
    }
    template <class T>
    static bool takeWhole(const QJsonValue &stored, T &field, double most) {
        if (!stored.isDouble() || std::abs(stored.toDouble()) > most) return false;
        field = T(stored.toDouble());
        return true;
    }

    const QJsonObject &object_;
    const Mode mode_;
};

// For moments that are compared with others. The plain text of one means another moment in another time zone, and in
// the hour that comes twice when summer time ends.
inline QDateTime withOffset(const QDateTime &time) {
    return time.isValid() ? time.toOffsetFromUtc(time.offsetFromUtc()) : time;
}

// What is absent or no valid time is written as null.
class RecordWriter {
public:
    explicit RecordWriter(QJsonObject &object) : object_(object) {}

    template <class T>
    void operator()(const char *key, const T &value) const {
        object_[QLatin1String(key)] = stored(value);
    }

private:
    static QJsonValue stored(const QDateTime &time) {
        return time.isValid() ? QJsonValue(time.toString(Qt::ISODateWithMs)) : QJsonValue();
    }
    static QJsonValue stored(const QStringList &texts) { return QJsonArray::fromStringList(texts); }
    template <class T>
    static QJsonValue stored(const std::optional<T> &value) {
        return value ? stored(*value) : QJsonValue();
    }
    template <class T>
    static QJsonValue stored(const T &value) {
        return QJsonValue(value);
    }

    QJsonObject &object_;
};

// For texts that are null in the file while they are empty.
class NullTextWriter {
public:
    explicit NullTextWriter(QJsonObject &object) : object_(object) {}
    void operator()(const char *key, const QString &value) const {
        object_[QLatin1String(key)] = value.isEmpty() ? QJsonValue() : QJsonValue(value);
    }

private:
    QJsonObject &object_;
};
