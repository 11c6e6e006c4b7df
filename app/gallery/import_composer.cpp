/*
 * Turns the photos of one sheet into a print file in the import's folder, and gathers the same
 * material for AI styles. Reading, decoding and writing happen on other threads, with a wait for
 * each. `make` goes from the chosen photos over their retouched copies to the composed picture,
 * and remembers the copies and the photos that it could decode, so that a sheet made again costs
 * less. Its calls share this memory and have to follow one another.
 */
#include "gallery/import_composer.h"

#include "base/files.h"
#include "base/worker.h"
#include "photos/shared_file.h"
#include "pictures/photo_codec.h"
#include "templates/cut_out.h"

static QList<QByteArray> readPhotos(const QStringList &paths) {
    QList<QByteArray> photos;
    for (const QString &path : paths)
        photos << readPhoto(path);
    return photos;
}

// `make` and `open` both take their options here, so an AI style starts from the same batch,
// framings and layer order as the print itself.
PrintOptions ImportComposer::optionsFor(const ImportSheet &sheet, int number, const Style &style) const {
    PrintOptions options;
    options.eventId = eventId_;
    options.batch = ImportArchive::batchOf(eventId_, sheet.key);
    options.sourceTag = "import-" + folder_->path().section('/', -1) + "-" + QString::number(number);
    options.framings = sheet.framings;
    options.layerOrder = style.layer;
    return options;
}

QCoro::Task<QString> ImportComposer::make(ImportSheet sheet, int number, Style style) {
    QStringList photos = sheet.photos;
    for (QString &photo : photos) {
        if (!style.isRetouched) break;
        auto retouching = retouched(photo);
        photo = co_await retouching;
    }
    // Nothing to compose and no styled picture: the photo's own path, or that of its retouched
    // copy, is the print, and no file is written.
    if (!design_ && sheet.frames.isEmpty()) co_return photos.first();

    QByteArray print;
    if (design_) {
        const auto read = [photos, isKnown = whole_.contains(photos)] {
            const QList<QByteArray> contents = readPhotos(photos);
            if (isKnown) return contents; // moved within its slot
            for (const QByteArray &photo : contents)
                decodePhoto(photo, 640); // composed undecodable, it would be an empty slot on paper
            return contents;
        };
        auto reading = async::inOwnThread(read);
        const QList<QByteArray> contents = co_await reading;
        // Reached only when `read` didn't throw. The paths are those after retouching, so a
        // retouched copy is checked separately from its original.
        whole_ << photos;
        PrintOptions options = optionsFor(sheet, number, style);
        for (auto frame = sheet.frames.begin(); frame != sheet.frames.end(); ++frame)
            options.imageOverrides[frame.key()] = frame->picture;
        auto composing = services_.composer.composeWithCodes(*design_, contents, options);
        print = co_await composing;
    } else {
        print = sheet.frames.first().picture;
    }
    // Each print gets a new name, so the old file stays until the new one is written, and also
    // when writing fails: print-2.jpg is complete before print-1.jpg goes.
    const QString path = folder_->filePath(QStringLiteral("print-%1.jpg").arg(++prints_));
    const bool hasOld = sheet.print.startsWith(folder_->filePath("print-")); // else it is the photo itself
    auto writing = async::inWorker([path, print, old = hasOld ? sheet.print : QString()] {
        writeSynced(path, print);
        if (!old.isEmpty()) QFile::remove(old);
    });
    co_await writing;
    co_return path;
}

QCoro::Task<QString> ImportComposer::retouched(QString photo) {
    if (const QString known = retouched_.value(photo); !known.isEmpty()) co_return known;
    auto reading = async::inOwnThread([photo] { return asJpeg(readPhoto(photo)); });
    const QByteArray original = co_await reading;
    PhotoLook look = services_.settings.look();
    look.retouch = services_.settings.choices().config; // asked for here, whatever guests get
    auto processing = services_.beauty.processByEngine(look, original);
    const QByteArray result = co_await processing;
    // The count grows only after the file is written below. Two calls at once could therefore take
    // the same number.
    const QString stem = folder_->filePath(QStringLiteral("photo-%1").arg(retouched_.size() + 1));
    auto writing = async::inOwnThread([photo, stem, result] { return writeRetouched(photo, result, stem); });
    const QString path = co_await writing;
    retouched_[photo] = path;
    co_return path;
}

QCoro::Task<StyledPrint> ImportComposer::open(ImportSheet sheet, int number, Style style) const {
    QStringList photos = sheet.photos;
    // Only looks up what `make` has retouched before; a photo that it hasn't reached yet is taken
    // as it was chosen.
    if (style.isRetouched)
        for (QString &photo : photos)
            photo = retouched_.value(photo, photo);
    auto reading =
        async::inOwnThread([photos, print = sheet.print] { return std::pair(readPhotos(photos), readPhoto(print)); });
    const std::pair<QList<QByteArray>, QByteArray> files = co_await reading;
    StyledPrint print{design_, files.first, optionsFor(sheet, number, style), sheet.frames, files.second};
    co_return print;
}
