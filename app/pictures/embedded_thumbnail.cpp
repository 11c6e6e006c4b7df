/*
 * Gets a photo's small picture from the beginning of its file, without decoding the photo itself.
 * A HEIF file goes to heifThumbnail, which opens it again by its path. In a JPEG, Exif finds the
 * small JPEG within the metadata; this is decoded, turned like the photo and freed of its bars.
 * Exceptions on the way end in a null image.
 */
#include "pictures/embedded_thumbnail.h"

#include "pictures/heif_photo.h"
#include "platform/photo_jpeg/photo_jpeg.h"

#include <QFile>
#include <QtEndian>

namespace {

constexpr qint64 headerSize = 256 * 1024;

// The facts about a photo lie in lists of entries; the second list tells where its small picture is.
class Exif {
public:
    explicit Exif(const photo_jpeg::Bytes &block) // begins with "Exif\0\0"
        : bytes_(reinterpret_cast<const char *>(block.data()), qsizetype(block.size())) {
        // Places in the block count from the byte order mark behind these six bytes.
        bytes_.remove(0, 6);
        isBigEndian_ = bytes_.startsWith("MM");
    }
    QByteArray thumbnail() const {
        const qint64 first = number<quint32>(4);
        // A list is a count of 2 bytes, entries of 12 bytes and the place of the next list. With
        // 10 entries at place 8, that stands at 8 + 2 + 120 = 130.
        const qint64 second = number<quint32>(first + 2 + 12 * number<quint16>(first));
        if (first == 0 || second == 0) return {};
        qint64 place = 0, size = 0;
        for (int entry = 0; entry < number<quint16>(second); ++entry) {
            const qint64 at = second + 2 + 12 * entry;
            // 0x0201 holds the small picture's place and 0x0202 its length. An entry's value comes
            // after 8 bytes of tag, type and count.
            if (number<quint16>(at) == 0x0201) place = number<quint32>(at + 8);
            if (number<quint16>(at) == 0x0202) size = number<quint32>(at + 8);
        }
        // Both are 32-bit values held in 64 bits, so a damaged file can't make the sum overflow.
        return place > 0 && place + size <= bytes_.size() ? bytes_.mid(place, size) : QByteArray();
    }

private:
    template <class T>
    T number(qint64 at) const { // 0 beyond the end
        if (at < 0 || at + qint64(sizeof(T)) > bytes_.size()) return 0;
        const char *const place = bytes_.constData() + at;
        return isBigEndian_ ? qFromBigEndian<T>(place) : qFromLittleEndian<T>(place);
    }

    QByteArray bytes_;
    bool isBigEndian_ = false;
};

// Many cameras write it with black bars, since its shape is always the same.
QImage withoutBars(const QImage &picture, QSizeF photo) {
    // A small picture of 160 x 120 for a photo of 6000 x 4000 has 160 x 107 inside, so 6 rows go
    // at the top and 7 at the bottom.
    const QSize inside = photo.scaled(picture.size(), Qt::KeepAspectRatio).toSize();
    return picture.copy((picture.width() - inside.width()) / 2, (picture.height() - inside.height()) / 2,
                        inside.width(), inside.height());
}

} // namespace

QImage embeddedThumbnail(const QString &photo) {
    QFile file(photo);
    if (!file.open(QFile::ReadOnly)) return {};
    const QByteArray header = file.read(headerSize);
    try {
        if (isHeif(header)) return heifThumbnail(photo);
        const photo_jpeg::ByteView view = photo_jpeg::view_of(header);
        const photo_jpeg::Info info = photo_jpeg::read_info(view);
        const QByteArray small = Exif(photo_jpeg::read_metadata(view).exif).thumbnail();
        if (small.isEmpty()) return {};
        const photo_jpeg::Picture picture = photo_jpeg::decode(photo_jpeg::view_of(small), {.turn = info.turn});
        // Only borrows the pixels of picture. The copy made in withoutBars is what may leave this
        // function.
        const QImage upright(picture.pixels.data(), picture.width, picture.height, qsizetype(picture.stride()),
                             QImage::Format_RGB32);
        return withoutBars(upright, QSizeF(info.upright().width, info.upright().height));
    } catch (const std::exception &) { // it has none
        return {};
    }
}
