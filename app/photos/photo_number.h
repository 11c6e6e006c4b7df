#pragma once

#include <QJsonObject>
#include <optional>

// The number under which guest and operator find a photo, such as D0007, with the event that gave it.
struct PhotoNumber {
    QString id; // tells two photos apart, whatever their numbers are
    QString number;
    QString eventId;
    bool operator==(const PhotoNumber &) const = default;
};

QJsonObject toJson(const PhotoNumber &number);
std::optional<PhotoNumber> photoNumberFromJson(const QJsonObject &object);

// What people read while a photo has no number yet. Old records hold it too.
inline const QString photoNumberPending = QStringLiteral("编号生成中");

// Up to 8 capital letters, Chinese characters or "_", then 4 to 9 digits.
bool isPhotoNumber(const QString &text);

// "D" of D0007, and 7.
QString prefixOfNumber(const QString &number);
qint64 digitsOfNumber(const QString &number);
