/*
 * Encodes pictures into a GIF held in memory. The first add() opens the encoder and writes the
 * header; each add() then fits its picture to the first one's size and writes it with a palette of
 * its own. giflib hands its output to File::write, which gathers it in `bytes` until finish()
 * closes the encoder and gives them away. After a failure isGood stays false, later pictures are
 * skipped and finish() gives nothing.
 */
#include "platform/gif_writer/gif_writer.h"

#include "platform/gif_writer/colour_choice.h"

#include <gif_lib.h>

struct GifWriter::File {
    static int write(GifFileType *gif, const GifByteType *bytes, int length) {
        static_cast<File *>(gif->UserData)->bytes.append(reinterpret_cast<const char *>(bytes), length);
        return length;
    }

    bool begin(QSize wanted) {
        size = wanted;
        gif = EGifOpen(this, write, nullptr);
        if (!gif) return false;
        // The version goes out with the screen description, so it must be set before that.
        EGifSetGifVersion(gif, true);
        // Sub-block 1 with a 16-bit count of 0, which stands for endless repeats.
        const unsigned char forEver[] = {1, 0, 0};
        return EGifPutScreenDesc(gif, size.width(), size.height(), 8, 0, nullptr) == GIF_OK &&
               EGifPutExtensionLeader(gif, APPLICATION_EXT_FUNC_CODE) == GIF_OK &&
               EGifPutExtensionBlock(gif, 11, "NETSCAPE2.0") == GIF_OK &&
               EGifPutExtensionBlock(gif, sizeof forEver, forEver) == GIF_OK && EGifPutExtensionTrailer(gif) == GIF_OK;
    }

    bool put(const QImage &picture, std::chrono::milliseconds shown) {
        ColourIndexes indexes = withFewColours(picture);
        // GIF counts in hundredths of a second: 500 ms become 50, and 25 ms become 2, the rest
        // being dropped.
        const GraphicsControlBlock control{DISPOSE_BACKGROUND, false, int(shown.count() / 10), NO_TRANSPARENT_COLOR};
        GifByteType block[4];
        EGifGCBToExtension(&control, block);
        const std::unique_ptr<ColorMapObject, decltype(&GifFreeMapObject)> colours(GifMakeMapObject(256, nullptr),
                                                                                   GifFreeMapObject);
        if (!colours) return false;
        for (int i = 0; i < 256; ++i)
            colours->Colors[i] = {GifByteType(qRed(indexes.colours[i])), GifByteType(qGreen(indexes.colours[i])),
                                  GifByteType(qBlue(indexes.colours[i]))};
        if (EGifPutExtension(gif, GRAPHICS_EXT_FUNC_CODE, sizeof block, block) != GIF_OK ||
            EGifPutImageDesc(gif, 0, 0, size.width(), size.height(), false, colours.get()) != GIF_OK)
            return false;
        auto *pixels = reinterpret_cast<GifPixelType *>(indexes.pixels.data());
        for (int y = 0; y < size.height(); ++y)
            if (EGifPutLine(gif, pixels + qsizetype(y) * size.width(), size.width()) != GIF_OK) return false;
        return true;
    }

    GifFileType *gif = nullptr;
    QSize size;
    QByteArray bytes;
    bool isGood = true;
};

GifWriter::GifWriter() : file_(std::make_unique<File>()) {}
GifWriter::~GifWriter() { finish(); }

void GifWriter::add(const QImage &picture, std::chrono::milliseconds shown) {
    if (file_->isGood && !file_->gif) file_->isGood = file_->begin(picture.size());
    if (!file_->isGood) return;
    QImage fitted = picture;
    if (picture.size() != file_->size) { // its middle, as large as the first one
        // A picture of 240x360 for a size of 360x240 grows to 360x540, and the copy starts 150
        // rows down.
        fitted = picture.scaled(file_->size, Qt::KeepAspectRatioByExpanding, Qt::SmoothTransformation);
        const QSize beyond = fitted.size() - file_->size;
        fitted = fitted.copy(QRect({beyond.width() / 2, beyond.height() / 2}, file_->size));
    }
    file_->isGood = file_->put(fitted, shown);
}

QByteArray GifWriter::finish() {
    // Closing writes the last bytes, so it comes before they are taken. The exchange leaves gif
    // null, so that the destructor's call doesn't close it again.
    if (file_->gif && EGifCloseFile(std::exchange(file_->gif, nullptr), nullptr) != GIF_OK) file_->isGood = false;
    return file_->isGood ? std::exchange(file_->bytes, {}) : QByteArray();
}
