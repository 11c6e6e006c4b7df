/*
 * Turns a picture file into the bytes of a panorama's print job. read_panorama decodes it, stands
 * it upright and scales it until it covers the paper; make_spool cuts out the middle and writes
 * one plane for each dye, between the commands that set up and start the job. fill doesn't check
 * its bounds, so make_spool needs a picture at least printable_width wide and panorama_rows high,
 * in 32-bit pixels, as read_panorama returns it for the same number of panels.
 */
#include "dyesub_backend/spool_builder.h"

#include "dyesub_backend/job_parser.h"
#include "platform/photo_jpeg/photo_jpeg.h"

#include <QBuffer>
#include <QColorSpace>
#include <QFile>
#include <QImageReader>
#include <QPainter>
#include <unistd.h>

namespace dyesub {
namespace {

constexpr qint64 most_pixels = 160'000'000;

// Both limits count: 40,000 x 5,000 dots keeps to the longest side but has 200 million pixels and
// is refused. An unknown size is empty and refused too.
void refuse_large(QSize size) {
    constexpr int longest = 40'000;
    if (size.isEmpty() || std::max(size.width(), size.height()) > longest ||
        qint64(size.width()) * size.height() > most_pixels)
        throw std::runtime_error("The picture can't be read, or is too large");
}

QSize upright(QSize size) { return size.width() > size.height() ? size.transposed() : size; }

// Keeps the proportions, and neither side falls short: a square of 1000 on paper of 100 x 300
// becomes 300 x 300.
QSize covering(QSize picture, QSize paper) { return picture.scaled(paper, Qt::KeepAspectRatioByExpanding); }

// Much larger ones are shrunk while they are read, and never lie in memory as a whole.
QImage read_jpeg(const QByteArray &file, QSize paper) {
    const photo_jpeg::ByteView jpeg = photo_jpeg::view_of(file);
    const photo_jpeg::Info info = photo_jpeg::read_info(jpeg);
    const QSize stored(info.stored.width, info.stored.height);
    refuse_large(stored);
    // Made upright first, 3000 x 2000 and 2000 x 3000 ask for the same longest side, which is then
    // the height.
    const photo_jpeg::DecodeOptions options{.max_side = covering(upright(stored), paper).height(),
                                            .max_pixels = most_pixels};
    const photo_jpeg::Size size = photo_jpeg::decoded_size(info, options);
    QImage picture(size.width, size.height, QImage::Format_RGB32);
    if (picture.isNull()) throw std::bad_alloc();
    photo_jpeg::decode_into(jpeg, options, picture.bits(), size_t(picture.bytesPerLine()));
    return picture;
}

QImage read_other(QByteArray file) {
    // Qt counts in MiB: 160 million pixels of 4 bytes are 610 and a fraction, so one is added to
    // let the largest permitted picture through.
    QImageReader::setAllocationLimit(int(most_pixels * 4 >> 20) + 1);
    QBuffer buffer(&file);
    QImageReader reader(&buffer);
    reader.setAutoTransform(true);
    // Has to come before read, which would otherwise decode a huge picture first.
    refuse_large(reader.size());
    QImage picture = reader.read();
    if (picture.isNull()) throw std::runtime_error(reader.errorString().toStdString());
    if (picture.colorSpace().isValid()) picture.convertToColorSpace(QColorSpace::SRgb);
    QImage paper(picture.size(), QImage::Format_RGB32); // transparent parts stay white
    paper.fill(Qt::white);
    QPainter(&paper).drawImage(0, 0, picture);
    return paper;
}

void write(QFile &file, ByteView bytes) {
    if (file.write(reinterpret_cast<const char *>(bytes.data()), qint64(bytes.size())) != qint64(bytes.size()))
        throw std::runtime_error("The printjob finds no room on the disk: " + file.errorString().toStdString());
}

// Writes the light of one colour to the plane, from the bottom to the top.
void fill(Bytes &plane, int rows, const QImage &picture, int bits_before_light) {
    // What is too wide goes in equal parts: of 2000 dots, 78 are left out on each side.
    const int left = (picture.width() - printable_width) / 2, top = (picture.height() - rows) / 2;
    uint8_t *row = &plane[plane_header_size + (native_width - printable_width) / 2];
    for (int y = rows - 1; y >= 0; --y, row += native_width) {
        const auto *pixels = reinterpret_cast<const QRgb *>(picture.constScanLine(top + y)) + left;
        // The cast keeps the lowest byte after the shift: 0xFF204060 shifted by 8 gives 0x40, the
        // green light.
        std::transform(pixels, pixels + printable_width, row,
                       [&](QRgb pixel) { return uint8_t(pixel >> bits_before_light); });
    }
}

} // namespace

QImage read_panorama(const QString &path, int panels) {
    const QSize paper(printable_width, panorama_rows(panels));
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) throw std::runtime_error(file.errorString().toStdString());
    QByteArray bytes = file.readAll();
    // The first bytes decide how the file is read, not its name.
    QImage picture = bytes.startsWith("\xFF\xD8\xFF") ? read_jpeg(bytes, paper) : read_other(bytes);
    bytes.clear();
    if (picture.width() > picture.height()) picture = picture.transformed(QTransform().rotate(90));
    // The target size already carries the proportions; ignoring them here hits it exactly, without
    // rounding a second time.
    if (const QSize size = covering(picture.size(), paper); size != picture.size())
        picture = picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    return picture;
}

Bytes make_spool(const QImage &picture, int panels, const QString &path) {
    QFile file(path);
    // Unbuffered, so that a full disk shows in write itself and not in a later flush. The open
    // file stays usable after its name is removed below.
    if (!file.open(QIODevice::ReadWrite | QIODevice::Truncate | QIODevice::Unbuffered,
                   QFile::ReadOwner | QFile::WriteOwner))
        throw std::runtime_error(file.errorString().toStdString());
    ::unlink(QFile::encodeName(path).constData()); // however this program ends, no photo stays behind

    write(file, command("IMAGE", "MULTICUT", panels == 2 ? "00009000" : "00009001"));
    write(file, command("CNTRL", "OVERCOAT", "00000000"));
    write(file, command("CNTRL", "QTY", "00000001"));
    const int rows = panorama_rows(panels);
    Bytes plane = plane_header(rows);
    // 255 is full light, hence no dye: the margins that fill leaves alone stay white. The same
    // buffer serves all three colours, since each round overwrites the same dots.
    plane.resize(plane_size(rows), 255);
    // Yellow dye holds back blue light, magenta green and cyan red.
    for (const auto &[name, bits_before_light] : {std::pair{"YPLANE", 0}, {"MPLANE", 8}, {"CPLANE", 16}}) {
        write(file, command_with("IMAGE", name, plane.size()));
        fill(plane, rows, picture, bits_before_light);
        write(file, plane);
    }
    write(file, command("CNTRL", "START"));

    Bytes job(size_t(file.size()));
    if (!file.seek(0) || file.read(reinterpret_cast<char *>(job.data()), qint64(job.size())) != qint64(job.size()))
        throw std::runtime_error("The printjob can't be read back: " + file.errorString().toStdString());
    return job;
}

} // namespace dyesub
