#pragma once

#include <QByteArray>
#include <QList>
#include <QSet>
#include <QString>
#include <optional>

// The dialect of Canon EOS bodies: pure functions over bytes that a camera sent, so nothing in them is believed.

// One record of the camera's event data: its size, its type, and its body.
struct ICCanonRecord {
    quint32 type = 0;
    QByteArray bytes; // the whole record
    quint32 word(qsizetype offset) const;
    qsizetype size() const { return bytes.size(); }

    // Up to the end or the first record that can't be right.
    static QList<ICCanonRecord> split(const QByteArray &dataset);
};

namespace ICCanonCaptureProtocol {

// A new picture that the camera announces.
struct ObjectNotice {
    quint32 handle = 0;
    quint32 byteCount = 0;   // 0: not told
    QString fileName;        // empty: not told, or no plain file name
    quint16 format = 0;      // 0: not told
    bool isTransfer = false; // the camera waits until the download is confirmed

    bool isJpeg() const { return format == 0x3801; }
    bool mayBeJpeg() const { return isJpeg() || !format; }
    bool operator==(const ObjectNotice &) const = default;
};
std::optional<ObjectNotice> object(const ICCanonRecord &record);

} // namespace ICCanonCaptureProtocol

namespace ICCanonFocusProtocol {

enum class Outcome { Pending, Focused, Failed };

// The focus status in a report: 1 focused, 2 failed, anything else undecided. Nothing when the report's layout is
// unknown or wrong.
std::optional<quint8> status(const ICCanonRecord &record, quint32 version);

// The focus method for live view, or nothing: then the shutter is half pressed.
std::optional<quint32> liveViewMethod(std::optional<quint32> current, const QList<quint32> &options,
                                      const QSet<quint16> &operations);

} // namespace ICCanonFocusProtocol

namespace ICCanonPropertyPacket {

QByteArray encode(quint16 code, quint32 value);

} // namespace ICCanonPropertyPacket

// The JPEG in an answer with a live frame; empty when there is none.
QByteArray extractJPEG(const QByteArray &answer);
