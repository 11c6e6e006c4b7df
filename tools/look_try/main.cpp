// look_try PHOTO LOOK OUT.jpg: a photo in one look at full strength: a filter's id, a .cube table or a .xmp preset.
// look_try --by engine|gpu|fallback PHOTO PRESET OUT.jpg: a photo retouched by one of those that can.
// BOOTH_GPU=software draws for a graphics chip that isn't there. look_try --sheet PHOTO… OUT.jpg: all films beside the
// photos, at 60 % and in full.

#include "base/files.h"
#include "base/wait.h"
#include "beauty/beauty_preset.h"
#include "beauty/engine_processor.h"
#include "beauty/fallback_processor.h"
#include "beauty/gpu_processor.h"
#include "looks/filter_service.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"
#include "platform/app_paths/app_paths.h"

#include <QFileInfo>
#include <QGuiApplication>
#include <QPainter>
#include <cstdio>

namespace {

// The side of a square on the sheet, and the width of the column with the names.
constexpr int cell = 230, name = 110; // pixels

PhotoLook lookOf(const ColorLook &colours) {
    return {.matrix = colours.matrix, .table = colours.table, .grain = colours.grain};
}

PhotoLook findLook(const FilterService &filters, const QString &wanted) {
    // An existing file wins over a filter's id of the same name. Its suffix, in lower case, tells
    // the reader the format, so "Warm.CUBE" is read like "Warm.cube".
    if (QFile::exists(wanted)) {
        const ImportedFilter filter = readFilterFile(QFileInfo(wanted).suffix().toLower(), readFile(wanted));
        return {.matrix = filter.matrix, .table = filter.table};
    }
    if (!filters.find(wanted)) throw std::runtime_error(wanted.toStdString() + " is no look");
    return lookOf(filters.look(wanted, 4 / 3.0)); // filters work at three quarters of their strength
}

// Only a preset with autoFilter brings colours, at its own intensity. For the others the look
// starts empty and gets just the retouching.
PhotoLook findPreset(const FilterService &filters, const QString &id) {
    for (const BeautyPreset &preset : systemPresets()) {
        if (preset.id != id) continue;
        PhotoLook look =
            preset.autoFilter ? lookOf(filters.look(preset.filterId, preset.filterIntensity)) : PhotoLook();
        look.retouch = preset.beauty;
        return look;
    }
    throw std::runtime_error(id.toStdString() + " is no preset");
}

// All three processors are made before the name is looked up, so a call for the fallback waits for
// the engine as well. The map holds pointers to locals, which is enough because the result is
// waited for before the function returns.
QByteArray retouchedBy(const QString &name, const PhotoLook &look, const QByteArray &photo) {
    constexpr std::chrono::minutes patient(2);
    EngineProcessor engine(async::wait(EngineProcessor().engine()), patient);
    GpuProcessor gpu({}, {}, patient);
    FallbackProcessor fallback;
    const std::map<QString, PhotoProcessor *> processors{{"engine", &engine}, {"gpu", &gpu}, {"fallback", &fallback}};
    const auto found = processors.find(name);
    if (found == processors.end()) throw std::runtime_error(name.toStdString() + " retouches nothing");
    return async::wait(found->second->process(look, photo));
}

QImage sheet(const FilterService &filters, const QStringList &photos) {
    QList<QImage> originals;
    for (const QString &photo : photos)
        originals << decodePhoto(readFile(photo), cell);
    const QList<Film> &films = filters.films().films();
    // Each photo takes three cells, one for each strength. Two photos make a sheet 110 + 3 * 230 *
    // 2 = 1490 pixels wide, with 230 pixels of height for each film.
    QImage sheet(name + 3 * cell * int(originals.size()), cell * int(films.size()), QImage::Format_RGB32);
    sheet.fill(Qt::white);
    QPainter painter(&sheet);
    for (int row = 0; row < films.size(); ++row) {
        // The label leaves off the first six characters of the id. Its box starts 4 pixels in and
        // is 102 wide, so the text wraps before it reaches the pictures.
        painter.drawText(QRect(4, row * cell, name - 8, cell), Qt::AlignVCenter | Qt::TextWordWrap,
                         films[row].id.mid(6) + "\n" + films[row].name + "\n" + films[row].description);
        int x = name;
        for (const QImage &original : originals) {
            // Strength 0 stands first, as the picture to compare the other two with.
            for (const double strength : {0.0, 0.6, 1.0}) {
                // QImage shares its pixels until one copy is changed. Each strength therefore
                // starts from the untouched original, and not from the colours applied before.
                QImage picture = original;
                applyColours(picture, lookOf(filters.look(films[row].id, strength)));
                painter.drawImage(x, row * cell, picture);
                x += cell;
            }
        }
    }
    return sheet;
}

// The films are loaded first, because every branch looks up filters by id.
void run(const QStringList &arguments) {
    FilterService filters(AppPaths::shipped("assets/filters/didur"), {});
    async::wait(filters.films().load());
    if (arguments[1] == "--by") {
        // For --by the photo is argument 3 and the preset 4. If the preset was left out, value()
        // gives an empty string or the output name instead of failing on the index, and findPreset
        // then throws before anything is written.
        const PhotoLook look = findPreset(filters, arguments.value(4));
        return replaceFile(arguments.last(), retouchedBy(arguments[2], look, readFile(arguments[3])));
    }
    QImage picture;
    if (arguments[1] == "--sheet") {
        // Leaves out the program, the option and the output: of five arguments, mid(2, 2) takes
        // the two photos.
        picture = sheet(filters, arguments.mid(2, arguments.size() - 3));
    } else {
        picture = decodePhoto(readFile(arguments[1]));
        applyColours(picture, findLook(filters, arguments[2]));
    }
    // Written last, so an unknown look or an unreadable photo that throws leaves an earlier output
    // as it was.
    replaceFile(arguments.last(), compressJpeg(picture, 95));
}

} // namespace

int main(int argc, char **argv) {
    // A platform chosen from outside is kept. Otherwise the tool draws offscreen and needs no
    // display.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    const QGuiApplication app(argc, argv);
    if (app.arguments().size() < 4) {
        std::fputs("usage: look_try PHOTO LOOK OUT.jpg\n       look_try --by engine|gpu|fallback PHOTO PRESET OUT.jpg\n"
                   "       look_try --sheet PHOTO... OUT.jpg\n",
                   stderr);
        return 2;
    }
    try {
        run(app.arguments());
        return 0;
    } catch (const std::exception &error) {
        std::fprintf(stderr, "look_try: %s\n", error.what());
        return 1;
    }
}
