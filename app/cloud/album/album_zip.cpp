/*
 * Streams a ZIP whose exact length is worked out in advance from file sizes and name lengths. Each
 * read() hands out what is pending: a head, then the photo's bytes, and after the last photo the
 * zeros for skipped ones and the list with its end. Opening a photo writes its head and also adds
 * its entry to the list, so both agree on sum, size and offset. The count of bytes written so far
 * supplies those offsets, so each byte handed out must be added to it.
 */
#include "cloud/album/album_zip.h"

#include "platform/http_server/http_server.h"

#include <QDateTime>
#include <QFile>
#include <QtEndian>
#include <sys/stat.h>
#include <unistd.h>
#include <zlib.h>

namespace {

constexpr quint32 inZip64 = 0xFFFFFFFF; // the number stands in the addition
constexpr qint64 mostGap = 64 << 20;

// What each file and the end take beside names and photos.
constexpr qint64 fileHead = 30 + 46, largeFileHead = fileHead + 20 + 28, endSize = 22, largeEndSize = endSize + 56 + 20;

// The type of each argument decides how many bytes it takes, so the casts at the calls are part of
// the format: quint16(0) gives two bytes, quint32(0) four.
template <class... Numbers>
QByteArray bytesOf(Numbers... numbers) {
    QByteArray bytes;
    const auto put = [&](auto number) {
        const auto little = qToLittleEndian(number);
        bytes.append(reinterpret_cast<const char *>(&little), sizeof little);
    };
    (put(numbers), ...);
    return bytes;
}

// Packs local time into one number, with years counted from 1980 and seconds halved: 2024 is
// stored as 44, and 45 seconds as 22, which reads back as 44.
quint32 dosTime(time_t seconds) {
    const QDateTime time = QDateTime::fromSecsSinceEpoch(seconds);
    const QDate date = time.date();
    const int year = std::clamp(date.year(), 1980, 2107) - 1980;
    return quint32(year << 25 | date.month() << 21 | date.day() << 16 | time.time().hour() << 11 |
                   time.time().minute() << 5 | time.time().second() / 2);
}

// The head of a photo tells its sum, since many phones unpack while they load. So it is read twice; the second time it
// comes from memory.
std::optional<quint32> sumOf(int file, qint64 size) {
    // pread() leaves the file's own position alone, so read() can later start at the first byte
    // without seeking. An empty photo skips the loop and has the sum 0.
    QByteArray piece(256 << 10, Qt::Uninitialized);
    uLong sum = crc32(0, nullptr, 0);
    for (qint64 at = 0; at < size;) {
        const ssize_t bytes = ::pread(file, piece.data(), size_t(piece.size()), at);
        if (bytes <= 0) return {};
        sum = crc32(sum, reinterpret_cast<const Bytef *>(piece.constData()), uInt(bytes));
        at += bytes;
    }
    return quint32(sum);
}

} // namespace

AlbumZip::AlbumZip(const QList<Entry> &entries) {
    qint64 content = 0;
    for (const Entry &entry : entries) {
        struct stat facts {};
        // lstat() doesn't follow links, so a symbolic link is left out like a folder or a missing
        // file.
        if (::lstat(QFile::encodeName(entry.path).constData(), &facts) != 0 || !S_ISREG(facts.st_mode)) continue;
        files_ << File{entry.name.toLatin1(), entry.path, qint64(facts.st_size), dosTime(facts.st_mtime)};
        // A name stands twice, in the photo's head and in the list. With the plain heads, one
        // photo of 1000 bytes with a name of 5 gives 1000 + 10 + 76 + 22 = 1108.
        content += facts.st_size + 2 * entry.name.size();
    }
    size_ = content + files_.size() * fileHead + endSize;
    // The plain size decides, since the highest values of the 32-bit and 16-bit fields are
    // reserved as marks for ZIP64. Below that limit each size and offset fits into 32 bits.
    isLarge_ = size_ >= inZip64 || files_.size() >= 0xFFFF;
    if (isLarge_) size_ = content + files_.size() * largeFileHead + largeEndSize;
}

AlbumZip::~AlbumZip() { close(); }

void AlbumZip::close() {
    if (file_ >= 0) ::close(file_);
    file_ = -1;
}

void AlbumZip::startNext() {
    const File &file = files_[next_++];
    struct stat facts {};
    file_ = openForGuest(file.path, facts);
    // The size must still be the one counted in the constructor, or the promised length would no
    // longer hold.
    const auto sum = file_ >= 0 && facts.st_size == file.size ? sumOf(file_, file.size) : std::nullopt;
    if (!sum) {
        close();
        // Takes over all that the photo would have added, its entry in the list included, so the
        // total stays the same.
        gap_ += (isLarge_ ? largeFileHead : fileHead) + 2 * file.name.size() + file.size;
        return;
    }
    const quint16 version = isLarge_ ? 45 : 10;
    // The last head and photo have been handed out completely by now, so written_ is exactly where
    // this head will begin.
    const quint32 size = isLarge_ ? inZip64 : quint32(file.size), offset = isLarge_ ? inZip64 : quint32(written_);
    const quint16 nameSize = quint16(file.name.size());
    const auto common = [&](quint16 addition) {
        return bytesOf(version, quint16(0), quint16(0), file.time, *sum, size, size, nameSize, addition);
    };
    ready_ = "PK\3\4" + common(isLarge_ ? 20 : 0) + file.name;
    list_ += "PK\1\2" + bytesOf(version) + common(isLarge_ ? 28 : 0) +
             bytesOf(quint16(0), quint16(0), quint16(0), quint32(0), offset) + file.name;
    if (isLarge_) {
        ready_ += bytesOf(quint16(1), quint16(16), file.size, file.size);
        list_ += bytesOf(quint16(1), quint16(24), file.size, file.size, written_);
    }
    ++listed_;
    left_ = file.size;
}

void AlbumZip::startList() {
    isListReady_ = true;
    ready_ = list_;
    const qint64 offset = written_, size = list_.size();
    // The 44 is the length of the 56-byte record without its first 12 bytes. The locator after it
    // points to offset + size, where that record begins, right behind the list.
    if (isLarge_)
        ready_ +=
            "PK\6\6" +
            bytesOf(qint64(44), quint16(45), quint16(45), quint32(0), quint32(0), listed_, listed_, size, offset) +
            "PK\6\7" + bytesOf(quint32(0), offset + size, quint32(1));
    const quint16 count = isLarge_ ? 0xFFFF : quint16(listed_);
    ready_ += "PK\5\6" + bytesOf(quint16(0), quint16(0), count, count, isLarge_ ? inZip64 : quint32(size),
                                 isLarge_ ? inZip64 : quint32(offset), quint16(0));
}

qint64 AlbumZip::read(char *place, qint64 room) {
    // A skipped photo leaves nothing to hand out, so the loop goes on to the next. The limit is
    // checked after each one, before more of a missing disk is tried.
    while (ready_.isEmpty() && left_ == 0 && next_ < files_.size()) {
        close();
        startNext();
        if (gap_ > mostGap) return -1;
    }
    qint64 bytes = -1;
    if (!ready_.isEmpty()) {
        bytes = std::min<qint64>(room, ready_.size());
        std::copy_n(ready_.constData(), bytes, place);
        ready_.remove(0, bytes);
    } else if (left_ > 0) {
        bytes = ::read(file_, place, size_t(std::min(room, left_)));
        // The head has already promised the full size and sum, so a photo that ends early can't
        // become a gap any more.
        if (bytes <= 0) return -1;
        left_ -= bytes;
    } else if (gap_ > 0) {
        // The zeros come after the last photo and before the list. They count as written, so the
        // list's offset includes them and the photos' offsets stay true.
        bytes = std::min(room, gap_);
        std::fill_n(place, bytes, '\0');
        gap_ -= bytes;
    } else if (!isListReady_) {
        startList();
        // This goes one level deep: startList() leaves at least the end record in ready_. Once
        // that is used up too, read() returns -1.
        return read(place, room);
    }
    written_ += std::max<qint64>(bytes, 0);
    return bytes;
}
