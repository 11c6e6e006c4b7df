/*
 * Feeds the page on which filters are picked, tuned, imported and removed. Tiles and effects are
 * read from the settings and their filter service, edits go back through adjust(), and change
 * signals from there are passed on to the page. Imports and removals run as detached coroutines
 * that may outlive the model, so they hold it by a QPointer and refer to the services directly.
 */
#include "beauty/filter_tab_model.h"

#include <QFileInfo>
#include <QPointer>

FilterTile FilterTile::of(const Filter &filter) {
    const QVariantList colors(filter.matrix.begin(), filter.matrix.end());
    return {filter.id, filter.name, filter.subtitle + "\n" + filter.description,
            filter.preview.isEmpty() ? QUrl() : QUrl::fromLocalFile(filter.preview), colors};
}

FilterTabModel::FilterTabModel(BeautySettings &settings, NoticeService &notices, const LocaleService &locale)
    : settings_(settings), notices_(notices), locale_(locale) {
    connect(&settings, &BeautySettings::changed, this, &FilterTabModel::changed);
    connect(&settings.filters().custom(), &CustomFilters::changed, this, &FilterTabModel::customChanged);
}

QList<FilmGroup> FilterTabModel::films() const {
    // The names must equal the films' own group texts; a film of another group is left out.
    QList<FilmGroup> groups{{"彩色负片", "beauty_films_negative", {}},
                            {"反转与交叉", "beauty_films_reversal", {}},
                            {"电影", "beauty_films_cinema", {}},
                            {"黑白", "beauty_films_monochrome", {}}};
    const QList<Filter> films = settings_.filters().filmFilters();
    // Without films the page gets no groups at all, not four empty ones.
    if (films.isEmpty()) return {};
    for (FilmGroup &group : groups)
        for (const Filter &film : films)
            if (film.group == group.name) group.films << FilterTile::of(film);
    return groups;
}

QList<FilterTile> FilterTabModel::custom() const {
    QList<FilterTile> tiles;
    for (const Filter &filter : settings_.filters().custom().filters())
        tiles << FilterTile::of(filter);
    return tiles;
}

QString FilterTabModel::filmName() const { return film() ? film()->name : QString(); }

FilmEffects FilterTabModel::currentEffects() const {
    // Effects edited for this film come first, then the film's own, then the defaults.
    return settings_.choices().filmEffects.value(chosen(), film() ? film()->effects : FilmEffects());
}

QVariantMap FilterTabModel::effects() const { return toJson(currentEffects()).toVariantMap(); }

void FilterTabModel::choose(const QString &id) {
    settings_.adjust([id](BeautyChoices &choices) {
        choices.filterId = id;
        // hasFilter() needs both the id and this switch, so picking a filter turns it on; picking
        // none leaves the switch alone.
        if (id != noFilter) choices.autoFilter = true;
    });
}

void FilterTabModel::setStrength(double strength) {
    settings_.adjust([strength](BeautyChoices &choices) { choices.filterIntensity = strength; });
    async::detach(&settings_, settings_.saveAdjusted(), [](const Problem &) {});
}

void FilterTabModel::setEffect(const QString &key, double value) {
    if (!film()) return;
    QJsonObject effects = toJson(currentEffects());
    effects[key] = value;
    const FilmEffects edited = filmEffectsFromJson(effects);
    // An unchanged value is dropped only while the filter is on. With it off, the same value still
    // goes through and switches it on.
    if (edited == currentEffects() && settings_.choices().autoFilter) return;
    settings_.adjust([id = chosen(), edited](BeautyChoices &choices) {
        choices.filmEffects[id] = edited;
        choices.autoFilter = true;
    });
}

QVariantMap FilterTabModel::effectLimits() {
    QVariantMap limits;
    for (const FilmAmount &effect : filmAmounts)
        limits[effect.key] = QVariantMap{{"least", effect.least}, {"most", effect.most}};
    return limits;
}

void FilterTabModel::resetEffects() {
    if (!settings_.choices().filmEffects.contains(chosen())) return;
    // Removed instead of overwritten, so that currentEffects() falls back to the film's own
    // values.
    settings_.adjust([id = chosen()](BeautyChoices &choices) { choices.filmEffects.remove(id); });
}

QString FilterTabModel::nameOf(const QString &file) {
    const QFileInfo info(file);
    // With xmp among the endings, "Warm.Evening.XMP" becomes "Warm.Evening"; a file with an ending
    // not listed keeps its full name.
    return filterEndings().contains(info.suffix().toLower()) ? info.completeBaseName() : info.fileName();
}

void FilterTabModel::import(const QString &file, const QString &name) {
    // A second import is ignored while one runs; importNow() clears the flag.
    if (importing_) return;
    importing_ = true;
    emit changed();
    // The handler refers to the services and not to this model, which may be gone by then.
    async::detach(&notices_, importNow(this, file, name),
                  [&notices = notices_, &locale = locale_](const Problem &problem) {
                      notices.problem(locale.text("beauty_filter_not_imported", {{"reason", problem.text()}}));
                  });
}

QCoro::Task<> FilterTabModel::importNow(QPointer<FilterTabModel> self, QString file, QString name) {
    // Taken before the first wait, as self may be null after it.
    NoticeService &notices = self->notices_;
    const LocaleService &locale = self->locale_;
    // Runs on success and failure alike, or a failed import would block the next one.
    const auto end = qScopeGuard([self] {
        if (!self) return;
        self->importing_ = false;
        emit self->changed();
    });
    auto importing = self->settings_.filters().custom().import(file, name);
    const QString id = co_await importing;
    if (self) self->choose(id);
    const bool isFromLightroom = file.endsWith(".xmp", Qt::CaseInsensitive);
    notices.success(
        locale.text(isFromLightroom ? "beauty_lightroom_imported" : "beauty_filter_imported", {{"name", name}}));
}

void FilterTabModel::remove(const QString &id) {
    async::detach(&notices_, removeNow(this, id), [&notices = notices_, &locale = locale_](const Problem &problem) {
        notices.problem(locale.text("beauty_filter_not_removed", {{"reason", problem.text()}}));
    });
}

QCoro::Task<> FilterTabModel::removeNow(QPointer<FilterTabModel> self, QString id) {
    NoticeService &notices = self->notices_;
    const LocaleService &locale = self->locale_;
    auto removing = self->settings_.filters().custom().remove(id);
    co_await removing;
    // Reached only if the removal didn't throw, so after a failure the choice stays as it was.
    if (self && self->chosen() == id) self->choose(noFilter);
    notices.success(locale.text("beauty_filter_removed"));
}
