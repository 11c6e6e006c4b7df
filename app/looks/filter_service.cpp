/*
 * Finds a look by its id among built-in filters, films and custom filters, and works out its
 * colours at a given strength. look() answers at once from what is in memory, while describe()
 * first waits for the custom filter to be prepared and then builds on look(). Films can be found
 * only after loadFilms() has succeeded.
 */
#include "looks/filter_service.h"

#include "base/worker.h"
#include "looks/cube_file.h"

namespace {

Filter filterOf(const Film &film) {
    return {.id = film.id,
            .name = film.name,
            .subtitle = film.fullName,
            .matrix = film.matrix,
            .group = film.group,
            .preview = film.preview,
            .description = film.description};
}

} // namespace

FilterService::FilterService(QString filmFolder, QString customFolder)
    : films_(std::move(filmFolder)), custom_(std::move(customFolder)) {
    connect(&custom_, &CustomFilters::changed, this, &FilterService::changed);
}

QList<Filter> FilterService::filmFilters() const {
    QList<Filter> filters;
    for (const Film &film : films_.films())
        filters << filterOf(film);
    return filters;
}

std::optional<Filter> FilterService::find(const QString &id) const {
    const auto findIn = [&id](const QList<Filter> &filters) -> std::optional<Filter> {
        const auto found =
            std::find_if(filters.begin(), filters.end(), [&](const Filter &one) { return one.id == id; });
        return found == filters.end() ? std::nullopt : std::optional(*found);
    };
    // The order decides if an id occurs twice: built-in, then film, then custom.
    if (const auto builtIn = findIn(builtInFilters())) return builtIn;
    if (const Film *film = films_.find(id)) return filterOf(*film);
    return findIn(custom_.filters());
}

ColorLook FilterService::look(const QString &id, double strength, const std::optional<FilmEffects> &effects) const {
    const auto filter = find(id);
    if (!filter) return {};
    const Film *film = films_.find(id);
    // Three quarters of what they could do: full filters were found too strong for faces. Films were made for them.
    const double amount = std::clamp(film ? strength : 0.75 * strength, 0.0, 1.0);
    // The grain takes the strength as given: at 0.6 it is 0.6, while the matrix gets 0.45.
    ColorLook look{.matrix = scaleMatrix(filter->matrix, amount), .grain = filter->isGrainy ? strength : 0};
    if (amount == 0) return look;
    if (film) {
        look.table = films_.table(*film);
        // Replaces the film's whole set of effects, not single values.
        if (effects) look.table->filmEffects = *effects;
    } else if (const ColorTable *table = custom_.table(id)) {
        look.table = *table;
    }
    // The table keeps its full colours and carries the amount beside them, unlike the matrix,
    // which is already scaled.
    if (look.table) look.table->strength = amount;
    return look;
}

// Taken by value, since a coroutine goes on after the caller's arguments may be gone.
QCoro::Task<QJsonObject> FilterService::describe(QString id, double strength, std::optional<FilmEffects> effects) {
    // Must come before look(), which cannot wait for a table.
    co_await custom_.prepare(id);
    const ColorLook colours = look(id, strength, effects);
    QJsonObject description{{"matrix", QJsonValue()}, {"grain", colours.grain}};
    if (!colours.table) {
        if (id != noFilter) description["matrix"] = toJson(colours.matrix);
        co_return description;
    }
    description["lutIntensity"] = colours.table->strength;
    // A table means that the id was found, and nothing has been awaited since, so find() has a
    // value here.
    description["lutExtension"] = films_.find(id) ? ".cube" : "." + CustomFilters::endingOf(*find(id));
    const auto write = [table = *colours.table] { return toCube(table); }; // a film has 120,000 numbers
    auto reading = films_.find(id) ? async::inWorker(write) : custom_.source(id);
    const QByteArray source = co_await reading;
    description["lutSource"] = QString::fromUtf8(source);
    co_return description;
}

// If loading throws, changed() is not emitted and the exception reaches whoever awaits.
QCoro::Task<> FilterService::loadFilms() {
    co_await films_.load();
    emit changed();
}
