#pragma once

#include <QByteArray>
#include <optional>

struct ByteRange {
    qint64 from = 0, size = 0;
    bool operator==(const ByteRange &) const = default;
};

// What a "Range" header asks for of a file. The whole file where it asks for several parts or can't be understood,
// which is what a server may always send; nothing if the file has no such part.
std::optional<ByteRange> byteRange(const QByteArray &header, qint64 fileSize);
