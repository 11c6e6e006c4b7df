// film_maker PORTRAIT OUT-FOLDER: makes the booth's films, with a small picture of each. The build calls it. It fails
// when a film would harm faces, or two films look alike.

#include "film_files.h"

#include "base/files.h"
#include "base/json.h"
#include "base/wait.h"
#include "looks/filter.h"
#include "looks/table_renderer.h"
#include "pictures/jpeg_codec.h"
#include "pictures/photo_codec.h"

#include <QDir>
#include <QtConcurrent>
#include <cstdio>

namespace {

constexpr double leastApart = 2.5; // the smallest difference between two films that people notice on every photo
constexpr int previewWidth = 220, previewHeight = 240;

// Everything that is wrong with them, a line each.
std::string problemsOf(const QList<MadeFilm> &films) {
    // Collects everything instead of stopping at the first problem, so that one run shows all of
    // them. films must be in the order of filmDesigns, as the names are looked up by position.
    std::string problems;
    for (qsizetype one = 0; one < films.size(); ++one) {
        const std::string &id = filmDesigns()[size_t(one)].id;
        if (!films[one].harm.empty()) problems += "\n" + id + ": " + films[one].harm;
        // Only earlier films are compared, so each pair is reported once and no film meets itself.
        for (qsizetype other = 0; other < one; ++other) {
            double sum = 0;
            const size_t colors = films[one].seen.size();
            // Both lists come from the same chart, so equal positions mean the same original
            // colour. What counts is the average distance, so two films may agree on some colours
            // if they differ enough on others.
            for (size_t i = 0; i < colors; ++i)
                sum += distance(films[one].seen[i], films[other].seen[i]);
            if (sum / double(colors) < leastApart)
                problems += "\n" + id + ": it looks like " + filmDesigns()[size_t(other)].id;
        }
    }
    return problems;
}

// Checks all films before it writes anything, so a harmful or doubled film leaves the files of an
// earlier run as they were. The previews come last, as they are drawn from the written catalogue.
void writeFilms(const QString &portrait, const QString &folder) {
    const Observer observer("/usr/share/colord");
    // The results keep the order of the designs, on which problemsOf and the loop below rely. The
    // call returns when all are done, so the threads may borrow observer.
    const QList<MadeFilm> films = QtConcurrent::blockingMapped<QList<MadeFilm>>(
        filmDesigns(), [&](const FilmDesign &design) { return makeFilm(observer, design); });
    if (const std::string problems = problemsOf(films); !problems.empty()) throw std::runtime_error(problems);

    QJsonArray shaper, entries;
    // Dividing by one less than the number of steps puts the first point at 0 and the last at
    // exactly 1.
    for (int i = 0; i < film_files::shaperSteps; ++i)
        shaper << shaperAt(double(i) / (film_files::shaperSteps - 1));
    QByteArray tables;
    for (qsizetype i = 0; i < films.size(); ++i) {
        const FilmDesign &design = filmDesigns()[size_t(i)];
        const auto text = [](const std::string &value) { return QString::fromStdString(value); };
        const QString id = "didur_" + text(design.id);
        // The offset is the size of all tables so far, so it must be read before this film's own
        // table is added below.
        entries << QJsonObject{{"id", id},
                               {"offset", tables.size()},
                               {"length", films[i].table.size()},
                               {"matrix", toJson(films[i].matrix)},
                               {"displayName", text(design.name)},
                               {"brand", "Qinglan"},
                               {"name", text(design.englishName)},
                               {"group", text(design.group)},
                               {"description", describe(design)},
                               {"preview", "previews/" + id + ".jpg"},
                               {"spatial", toJson(effectsOf(design))}};
        tables += films[i].table;
    }
    // Makes the folder itself too, which the two files below need.
    QDir().mkpath(folder + "/previews");
    replaceFile(folder + "/tables.rgb", tables);
    replaceFile(
        folder + "/catalog.json",
        json::compact(QJsonObject{{"version", 1}, {"size", film_files::size}, {"shaper", shaper}, {"films", entries}}));

    // Through the booth's own reader, so that films it can't use end here.
    FilmCatalogue catalogue(folder);
    async::wait(catalogue.load());
    const QImage whole = decodePhoto(readFile(portrait));
    // Three quarters of the width, with an eighth left out on each side. Of a portrait 880 wide
    // this takes 660 by 720 from the top, which has the shape of the preview already, so scaling
    // distorts nothing.
    const int width = whole.width() * 3 / 4; // the face, without what she wears
    const QImage face = whole.copy(whole.width() / 8, 0, width, width * previewHeight / previewWidth)
                            .scaled(previewWidth, previewHeight, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    for (const Film &film : catalogue.films()) {
        // Each film starts from a copy of the untouched face, or the colours of one would be laid
        // over those of the last.
        QImage picture = face;
        applyColorTable(picture, catalogue.table(film));
        replaceFile(film.preview, compressJpeg(picture, 88));
    }
}

} // namespace

// Returns 2 for a wrong call and 1 for a failure, so that the build stops. Problems of films start
// with a line break and so stand below the program's name.
int main(int argc, char **argv) {
    if (argc != 3) return std::fputs("usage: film_maker PORTRAIT OUT-FOLDER\n", stderr), 2;
    const QCoreApplication app(argc, argv);
    try {
        writeFilms(argv[1], argv[2]);
        return 0;
    } catch (const std::exception &error) {
        std::fprintf(stderr, "film_maker: %s\n", error.what());
        return 1;
    }
}
