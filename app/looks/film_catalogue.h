#pragma once

#include "looks/color_table.h"
#include "looks/colour_matrix.h"

#include <QCoroTask>
#include <memory>

struct Film {
    QString id; // begins with "didur_"
    QString name, fullName, group, description;
    QString preview; // a picture's path
    ColorMatrix matrix = identityMatrix;
    FilmEffects effects;
};

// The films that come with the booth, made by the build. Their tables lie packed in memory; the few used last are
// ready.
class FilmCatalogue {
public:
    explicit FilmCatalogue(QString folder) : folder_(std::move(folder)) {}

    // Throws if a file is missing or damaged: then there are no films, and the next call tries again.
    QCoro::Task<> load();

    const QList<Film> &films() const { return films_; }
    const Film *find(const QString &id) const;
    ColorTable table(const Film &film) const;

private:
    struct Files;
    static Files read(const QString &folder);

    const QString folder_;
    QList<Film> films_;
    QByteArray tables_;
    QList<float> shaper_; // shared by all
    mutable QList<std::pair<QString, ColorTable>> ready_;
};

// What catalog.json and tables.rgb must have, and whoever makes them keeps to.
namespace film_files {
constexpr int count = 68, size = 33, shaperSteps = 4096;
constexpr qsizetype tableBytes = 3 * size * size * size;
} // namespace film_files
