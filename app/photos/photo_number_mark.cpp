/*
 * Writes a photo number into a JPEG, finds it there and takes it out again. The mark is an APP15
 * segment directly behind the start marker: a fixed signature, then a small JSON object in UTF-8.
 * Embedding first looks for a present mark, so a picture that has the same number comes back
 * unchanged. Finding and removing share one test, numberIn, so a segment whose signature fits but
 * whose number can't be read is passed over by both.
 */
#include "photos/photo_number_mark.h"

#include "base/json.h"
#include "base/problem.h"
#include "platform/photo_jpeg/jpeg_markers.h"

#include <QStringDecoder>
#include <stdexcept>

namespace {

constexpr char app15 = char(0xEF);
constexpr QByteArrayView signature = "QLYX_PHOTO_NUMBER_V1:";

std::optional<PhotoNumber> numberInPayload(QByteArrayView payload) {
    if (!payload.startsWith(signature)) return {};
    QStringDecoder utf8(QStringDecoder::Utf8);
    const QString text = utf8(payload.sliced(signature.size()));
    if (utf8.hasError()) return {};
    const auto object = json::parseObject(text.toUtf8());
    const auto number = object ? photoNumberFromJson(*object) : std::nullopt;
    return number && isPhotoNumber(number->number) ? number : std::nullopt;
}

std::optional<PhotoNumber> numberIn(const photo_jpeg::Segment &segment) {
    if (segment.marker != quint8(app15)) return {};
    return numberInPayload(QByteArrayView(segment.body.data(), qsizetype(segment.body.size())));
}

// Borrows the JSON writer's escaping: A"1 becomes ["A\"1"], and one character less at each end
// leaves "A\"1".
QByteArray quoted(const QString &text) { return json::compact(QJsonArray{text}).chopped(1).sliced(1); }

} // namespace

std::optional<PhotoNumber> readPhotoNumber(const QByteArray &jpeg) {
    for (const photo_jpeg::Segment &segment : photo_jpeg::header_segments(photo_jpeg::view_of(jpeg)))
        if (const auto number = numberIn(segment)) return number;
    return {};
}

QByteArray withoutPhotoNumber(const QByteArray &picture) {
    QByteArray rest = picture;
    const auto segments = photo_jpeg::header_segments(photo_jpeg::view_of(picture));
    for (auto segment = segments.rbegin(); segment != segments.rend(); ++segment) // the first ones keep their places
        if (numberIn(*segment)) rest.remove(qsizetype(segment->start), qsizetype(segment->whole.size()));
    return rest;
}

QByteArray embedPhotoNumber(const PhotoNumber &number, const QByteArray &jpeg) {
    if (const auto present = readPhotoNumber(jpeg)) {
        if (*present == number) return jpeg;
        throw Problem("成片已经绑定其他照片编号");
    }
    if (!jpeg.startsWith("\xFF\xD8")) throw Problem("编号成片必须为JPEG");
    // Written by hand, since other readers of these files expect the keys in this order.
    const QByteArray payload = signature.toByteArray() + "{\"id\":" + quoted(number.id) +
                               ",\"number\":" + quoted(number.number) + ",\"eventId\":" + quoted(number.eventId) + "}";
    // A segment's length counts its own two bytes but not the marker, and is stored in 16 bits,
    // high byte first: a payload of 300 bytes gives 302, written as 01 2E.
    const qsizetype length = payload.size() + 2;
    // A number that isPhotoNumber refuses would be ignored by numberInPayload later, so it isn't
    // written at all.
    if (length > 0xFFFF || !isPhotoNumber(number.number)) throw Problem("照片编号无效");
    const char head[] = {char(0xFF), char(0xD8), char(0xFF), app15, char(length >> 8), char(length & 0xFF)};
    QByteArray marked;
    marked.reserve(jpeg.size() + 4 + payload.size());
    // `head` brings its own start marker, so the picture's is left out; the check above made sure
    // that it has one.
    return marked.append(head, sizeof head).append(payload).append(QByteArrayView(jpeg).sliced(2));
}
