#include "photos/jpeg_segments.h"

#include <QtEndian>

void forEachJpegSegment(QByteArrayView jpeg, const std::function<bool(quint8 marker, QByteArrayView payload)> &visit) {
    if (!jpeg.startsWith("\xFF\xD8")) return;
    qsizetype at = 2;
    while (jpeg.size() - at >= 4) {
        if (quint8(jpeg[at]) != 0xFF) { // some cameras leave stray bytes between segments
            ++at;
            continue;
        }
        while (at < jpeg.size() && quint8(jpeg[at]) == 0xFF) // the marker's own byte and what fills up before it
            ++at;
        if (at >= jpeg.size()) return;
        const quint8 marker = quint8(jpeg[at++]);
        if (marker == 0x01 || (marker >= 0xD0 && marker <= 0xD8)) continue; // these have no payload
        if (marker == 0xD9 || marker == 0xDA || jpeg.size() - at < 2) return;
        const quint16 length = qFromBigEndian<quint16>(jpeg.data() + at);
        if (length < 2 || length > jpeg.size() - at) return;
        if (!visit(marker, jpeg.sliced(at + 2, length - 2))) return;
        at += length;
    }
}
