/*
 * Converts photo numbers to and from JSON, checks their form, and splits them into prefix and
 * digits.
 */
#include "photos/photo_number.h"

#include <QRegularExpression>

QJsonObject toJson(const PhotoNumber &number) {
    return {{"id", number.id}, {"number", number.number}, {"eventId", number.eventId}};
}

std::optional<PhotoNumber> photoNumberFromJson(const QJsonObject &object) {
    // toString() would turn a missing or wrongly typed field into empty text, so the types are
    // checked first.
    for (const char *key : {"id", "number", "eventId"})
        if (!object[QLatin1String(key)].isString()) return {};
    return PhotoNumber{object["id"].toString(), object["number"].toString(), object["eventId"].toString()};
}

bool isPhotoNumber(const QString &text) {
    static const QRegularExpression form("\\A(?:[A-Z\\x{4e00}-\\x{9fff}_]{1,8})?\\d{4,9}\\z");
    return form.match(text).hasMatch();
}

namespace {

// Walks back from the end: D0007 gives 1, so the prefix is "D"; digits alone give 0 and an empty
// prefix.
qsizetype firstDigitOfTail(const QString &number) {
    qsizetype at = number.size();
    while (at > 0 && number[at - 1] >= '0' && number[at - 1] <= '9')
        --at;
    return at;
}

} // namespace

QString prefixOfNumber(const QString &number) { return number.first(firstDigitOfTail(number)); }
qint64 digitsOfNumber(const QString &number) { return number.sliced(firstDigitOfTail(number)).toLongLong(); }
