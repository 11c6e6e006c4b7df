/*
 * Reads HEIC and AVIF photos through libheif. A HeifFile opens the data and holds the handle of
 * its main photo; takeThumbnail puts the small picture in its place, and pixels decodes whichever
 * is held. The library returns its errors as values, which check turns into a Problem, and the
 * unique_ptrs free its objects when that happens.
 */
#include "pictures/heif_photo.h"

#include "base/problem.h"

#include <QFile>
#include <libheif/heif.h>
#include <memory>

namespace {

void check(const heif_error &error) {
    if (error.code != heif_error_Ok) throw Problem("照片解码失败", "undecodable_photo", error.message);
}

// The main photo of a file, which may keep several.
class HeifFile {
public:
    explicit HeifFile(const QByteArray &file) {
        // libheif goes on reading from the caller's bytes, so the array must outlive this object.
        check(heif_context_read_from_memory_without_copy(file_.get(), file.constData(), size_t(file.size()), {}));
        findPhoto();
    }
    explicit HeifFile(const QString &path) {
        check(heif_context_read_from_file(file_.get(), QFile::encodeName(path).constData(), {}));
        findPhoto();
    }
    void takeThumbnail() {
        heif_item_id id = 0;
        heif_image_handle *small = nullptr;
        // Asks for one id at most; any other answer than 1 means that there is no small picture.
        if (heif_image_handle_get_list_of_thumbnail_IDs(photo_.get(), &id, 1) != 1) throw Problem("没有缩略图");
        check(heif_image_handle_get_thumbnail(photo_.get(), id, &small));
        // Releases the main photo, so from here on size, colour and pixels speak of the small one.
        photo_.reset(small);
    }

    QSize size() const {
        return {heif_image_handle_get_width(photo_.get()), heif_image_handle_get_height(photo_.get())};
    }
    QByteArray colour() const {
        QByteArray icc(qsizetype(heif_image_handle_get_raw_color_profile_size(photo_.get())), Qt::Uninitialized);
        // Without a raw profile the size is 0, and the empty array is the answer.
        if (!icc.isEmpty()) check(heif_image_handle_get_raw_color_profile(photo_.get(), icc.data()));
        return icc;
    }
    QImage pixels() const {
        heif_image *decoded = nullptr;
        check(heif_decode_image(photo_.get(), &decoded, heif_colorspace_RGB, heif_chroma_interleaved_RGBA, {}));
        // Keeps the decoded rows alive to the end of the function, since the QImage below only
        // points to them.
        const std::unique_ptr<heif_image, decltype(&heif_image_release)> owner(decoded, heif_image_release);
        const bool isTransparent = heif_image_handle_has_alpha_channel(photo_.get());
        int stride = 0;
        const uint8_t *const rows = heif_image_get_plane_readonly(decoded, heif_channel_interleaved, &stride);
        const QImage picture(rows, heif_image_get_primary_width(decoded), heif_image_get_primary_height(decoded),
                             stride, isTransparent ? QImage::Format_RGBA8888 : QImage::Format_RGBX8888);
        // The formats differ in any case, so this makes a copy that no longer needs the rows.
        return picture.convertToFormat(isTransparent ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    }

private:
    void findPhoto() {
        heif_image_handle *photo = nullptr;
        check(heif_context_get_primary_image_handle(file_.get(), &photo));
        photo_.reset(photo);
    }

    // Stands before photo_, because members are destroyed in reverse: the handle goes first, then
    // the context it came from.
    std::unique_ptr<heif_context, decltype(&heif_context_free)> file_{heif_context_alloc(), heif_context_free};
    std::unique_ptr<heif_image_handle, decltype(&heif_image_handle_release)> photo_{nullptr, heif_image_handle_release};
};

} // namespace

bool isHeif(const QByteArray &file) {
    // The type stands at the very start, so 4096 bytes are enough. Files whose type libheif knows
    // but can't read don't count as HEIF here.
    return file.size() >= 12 &&
           heif_check_filetype(reinterpret_cast<const uint8_t *>(file.constData()),
                               int(std::min<qsizetype>(file.size(), 4096))) == heif_filetype_yes_supported;
}

QSize heifSize(const QByteArray &photo) { return HeifFile(photo).size(); }

QImage heifThumbnail(const QString &path) {
    HeifFile file(path);
    // Must come before pixels, which would otherwise decode the whole photo.
    file.takeThumbnail();
    return file.pixels();
}

HeifPicture decodeHeif(const QByteArray &photo) {
    const HeifFile file(photo);
    return {file.pixels(), file.colour()};
}
