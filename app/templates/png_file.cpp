/*
 * Encodes an image in memory as an 8-bit RGBA PNG. The outer function owns the image copy, the row
 * pointers, the output and libpng's structs, so that they are released on failure too; the inner
 * one only makes the calls that may jump back to its setjmp.
 */
#include "templates/png_file.h"

#include "base/problem.h"

#include <png.h>
#include <vector>

namespace {

void append(png_structp png, png_bytep data, size_t length) {
    static_cast<QByteArray *>(png_get_io_ptr(png))->append(reinterpret_cast<const char *>(data), qsizetype(length));
}

// libpng leaves by longjmp when it fails, so nothing in here may need a destructor.
bool write(png_structp png, png_infop info, const QImage &picture, png_bytepp rows, QByteArray *file) {
    if (setjmp(png_jmpbuf(png))) return false;
    png_set_write_fn(png, file, append, nullptr);
    png_set_IHDR(png, info, png_uint_32(picture.width()), png_uint_32(picture.height()), 8, PNG_COLOR_TYPE_RGB_ALPHA,
                 PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
    png_set_filter(png, PNG_FILTER_TYPE_BASE, PNG_FILTER_NONE);
    png_set_compression_level(png, 1);
    png_set_compression_buffer_size(png, 1 << 20);
    // On little-endian machines an ARGB32 pixel lies in memory as B, G, R, A; without this, red
    // and blue would be swapped.
    png_set_bgr(png);
    png_write_info(png, info);
    png_write_image(png, rows);
    png_write_end(png, nullptr);
    return true;
}

} // namespace

QByteArray encodePng(const QImage &given) {
    const QImage picture = given.convertToFormat(QImage::Format_ARGB32);
    QByteArray file;
    std::vector<png_bytep> rows;
    for (int y = 0; y < picture.height(); ++y)
        rows.push_back(const_cast<png_bytep>(picture.constScanLine(y)));
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png ? png_create_info_struct(png) : nullptr;
    // A null image has no width or height, which libpng rejects, so it ends in the Problem below
    // as well.
    const bool written = info && write(png, info, picture, rows.data(), &file);
    png_destroy_write_struct(&png, &info);
    if (!written) throw Problem("模板图片保存失败");
    return file;
}
