#pragma once

#include "looks/custom_filters.h"
#include "looks/film_catalogue.h"

#include <QJsonObject>

// The colours of one filter at one strength.
struct ColorLook {
    ColorMatrix matrix = identityMatrix; // beside a table what comes close to it, for live pictures
    std::optional<ColorTable> table;
    double grain = 0; // 0 to 1, beside that of a film
};

// Every look that people can choose: the built-in filters, the films and the operator's own.
class FilterService : public QObject {
    Q_OBJECT

public:
    FilterService(QString filmFolder, QString customFolder);

    FilmCatalogue &films() { return films_; }
    const FilmCatalogue &films() const { return films_; }
    QCoro::Task<> loadFilms(); // tells when they are there
    CustomFilters &custom() { return custom_; }
    const CustomFilters &custom() const { return custom_; }

    QList<Filter> filmFilters() const;
    std::optional<Filter> find(const QString &id) const;

    // `effects` are a film's, where the operator has changed them. An unknown filter changes nothing.
    ColorLook look(const QString &id, double strength, const std::optional<FilmEffects> &effects = {}) const;

    // The same in words that can be kept beside a photo and read without this booth's filters.
    QCoro::Task<QJsonObject> describe(QString id, double strength, std::optional<FilmEffects> effects);

signals:
    void changed();

private:
    FilmCatalogue films_;
    CustomFilters custom_;
};
