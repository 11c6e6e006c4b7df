/*
 * Translates between Canon's little-endian bytes and plain values, keeping no state between calls.
 * The event data is first cut into records by split; object and status then each read one record,
 * check its type and length themselves and return nothing when it doesn't fit. In the other
 * direction encode builds a property block, and extractJPEG cuts the picture out of a live-view
 * answer.
 */
#include "runner/eos/ic_canon_protocol.h"

#include "runner/eos/ic_canon_codes.h"

#include <QStringDecoder>
#include <QtEndian>
#include <algorithm>
#include <array>

namespace {

// Offsets count from the start of the record, its 8 bytes of size and type included. In each row
// smallest is one more than name, so a record that passes has at least one byte there.
struct ObjectLayout {
    quint32 type;
    qsizetype smallest, format, byteCount, name;
    bool isTransfer;
};
constexpr std::array<ObjectLayout, 4> objectLayouts{{{CanonEvent::FileAdded, 41, 16, 28, 40, false},
                                                     {CanonEvent::FileAddedLarge, 45, 16, 28, 44, false},
                                                     {CanonEvent::TransferRequested, 29, 12, 20, 28, true},
                                                     {CanonEvent::TransferRequestedLarge, 29, 12, 20, 28, true}}};

// A name from outside may name a file, never a path.
QString plainFileName(const QByteArray &field) {
    QStringDecoder decode(QStringDecoder::Utf8);
    // The name ends at the first zero byte, or with the record if there is none. The decoder does
    // its work on the conversion to QString, so hasError may be asked only afterwards.
    const QString name = decode(field.left(qstrnlen(field.constData(), size_t(field.size()))));
    const auto isControl = [](QChar c) {
        return c.category() == QChar::Other_Control || c.category() == QChar::Other_Format;
    };
    constexpr int longest = 60; // a longer one could not be written
    // "IMG_0001.JPG" passes, "../a.jpg" fails for its slash and "README" for want of a dot. A
    // failure only empties the name; the notice itself stands.
    const bool plain = !decode.hasError() && name.size() <= longest && name.contains('.') && name != "." &&
                       name != ".." && !name.contains('/') && !name.contains('\\') &&
                       std::ranges::none_of(name, isControl);
    return plain ? name : QString();
}

// Sizes of the groups 0 to 7 of a focus report.
std::optional<std::array<int, 8>> focusGroups(quint32 version) {
    if (version < 7 || version > 20) return {};
    if (version <= 10) return {{2, 6, 5, 4, 4, 6, 7, 4}};
    if (version <= 14) return {{2, 6, 5, 4, 4, 6, 8, 4}};
    if (version <= 16) return {{2, 7, 6, 4, 4, 6, 8, 4}};
    if (version == 17) return {{2, 7, 6, 6, 4, 6, 8, 4}};
    if (version == 18) return {{2, 7, 9, 6, 4, 6, 8, 5}};
    if (version == 19) return {{2, 7, 9, 7, 4, 6, 8, 5}};
    return {{2, 9, 9, 7, 4, 6, 8, 5}};
}

} // namespace

// A read past the end gives 0, which callers take as not told. The offset must not be negative.
quint32 ICCanonRecord::word(qsizetype offset) const {
    return offset + 4 <= bytes.size() ? qFromLittleEndian<quint32>(bytes.constData() + offset) : 0;
}

QList<ICCanonRecord> ICCanonRecord::split(const QByteArray &dataset) {
    QList<ICCanonRecord> records;
    for (qsizetype position = 0; position + 8 <= dataset.size();) {
        const auto size = qsizetype(qFromLittleEndian<quint32>(dataset.constData() + position));
        // A size of 0 would keep the loop in the same place for ever, and one beyond the remaining
        // bytes would yield a record cut short. What was read before stays valid.
        if (size < 8 || size > dataset.size() - position) break;
        ICCanonRecord record{.type = 0, .bytes = dataset.mid(position, size)};
        record.type = record.word(4);
        records << std::move(record);
        position += size;
    }
    return records;
}

std::optional<ICCanonCaptureProtocol::ObjectNotice> ICCanonCaptureProtocol::object(const ICCanonRecord &record) {
    constexpr quint16 folder = 0x3001;
    const quint32 handle = record.word(8);
    if (!handle) return {};
    // Returns ahead of the check for a missing byte count below, which would drop this notice.
    if (record.type == CanonEvent::ObjectAdded) return ObjectNotice{.handle = handle, .fileName = {}};

    const auto layout = std::ranges::find(objectLayouts, record.type, &ObjectLayout::type);
    if (layout == objectLayouts.end() || record.size() < layout->smallest) return {};
    const ObjectNotice notice{.handle = handle,
                              .byteCount = record.word(layout->byteCount),
                              .fileName = plainFileName(record.bytes.mid(layout->name)),
                              .format = quint16(record.word(layout->format)),
                              .isTransfer = layout->isTransfer};
    if (notice.format == folder || !notice.byteCount) return {};
    return notice;
}

std::optional<quint8> ICCanonFocusProtocol::status(const ICCanonRecord &record, quint32 version) {
    constexpr quint32 focusGroup = 0x100;
    const auto groups = focusGroups(version);
    const qsizetype size = record.size();
    if (!groups || size < 16 || record.type != CanonEvent::FocusReport) return {};
    const qsizetype inner = record.word(8);
    const quint32 mask = record.word(12);
    // The inner size leaves out 8 bytes of the record or 4: a record of 60 bytes must tell 52 or
    // 56.
    if ((inner != size - 8 && inner != size - 4) || !(mask & focusGroup)) return {};

    // Each group whose bit is set lies ahead of the status. With version 17 and mask 0x103 the
    // groups 0 and 1 take 2 + 7 bytes, so start becomes 25 and the status is byte 29.
    qsizetype start = 16;
    for (size_t group = 0; group < groups->size(); ++group)
        if (mask >> group & 1) start += (*groups)[group];
    // The focus group must fit as a whole, which also covers the byte read at start + 4.
    if (start + (version <= 17 ? 6 : 7) > size) return {};
    return quint8(record.bytes[start + 4]);
}

std::optional<quint32> ICCanonFocusProtocol::liveViewMethod(std::optional<quint32> current,
                                                            const QList<quint32> &options,
                                                            const QSet<quint16> &operations) {
    if (!operations.contains(CanonOperation::StartLiveFocus) || !operations.contains(CanonOperation::EndLiveFocus) ||
        !current)
        return {};
    // A method other than 0 is kept. From 0, the options 0, 2 and 1 give 1, while 0, 2 and 3 give
    // 2.
    if (*current) return current;
    if (options.contains(1)) return 1;
    const auto other = std::ranges::find_if(options, [](quint32 method) { return method != 0; });
    return other == options.end() ? std::nullopt : std::optional(*other);
}

QByteArray ICCanonPropertyPacket::encode(quint16 code, quint32 value) {
    // The size counts itself: code 0xD101 with value 0x20 becomes 0C 00 00 00 01 D1 00 00 20 00 00
    // 00.
    QByteArray block(12, '\0');
    qToLittleEndian<quint32>(12, block.data());
    qToLittleEndian<quint32>(code, block.data() + 4);
    qToLittleEndian<quint32>(value, block.data() + 8);
    return block;
}

QByteArray extractJPEG(const QByteArray &answer) {
    constexpr qsizetype smallest = 101;
    if (answer.size() < smallest) return {};
    const qsizetype start = answer.indexOf("\xFF\xD8\xFF");
    if (start < 0) return {};
    // The last end marker counts, because an embedded thumbnail would bring one of its own and cut
    // the picture short. With start 8 and end 500 the result has 494 bytes, both markers included.
    const qsizetype end = answer.lastIndexOf("\xFF\xD9");
    if (end <= start + 1) return {};
    return answer.mid(start, end + 2 - start);
}
