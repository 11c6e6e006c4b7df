/*
 * Turns the operator's present choices into one JSON object that travels with a job, and reads
 * such an object back. freeze() writes the event and the templates and gets the beauty settings
 * and filter from retouch(); photographerLook(), templatesIn() and eventIn() take the same keys
 * out again, so a key must change on both sides at once. The filter's description is kept from job
 * to job until its id, intensity or film effects change.
 */
#include "photographer/job_settings.h"

#include "base/json.h"
#include "base/worker.h"
#include "looks/cube_file.h"
#include "looks/xmp_look.h"
#include "templates/template_json.h"

QCoro::Task<QJsonObject> JobSettings::freeze(std::optional<Event> event, QString templateId) {
    co_await templates_.ensureLoaded();
    QStringList ids{templateId};
    if (event) ids += event->templateIds + event->photographerTemplateIds;
    QList<Template> designs;
    // An id without a loaded template is passed over here without a word. The designs come out in
    // the service's order, not in that of the ids.
    for (const Template &design : templates_.templates())
        if (ids.contains(design.id)) designs << design;

    auto choosing = retouch(event ? event->photographerRetouchMode : "off");
    QJsonObject settings = co_await choosing;
    settings["event"] = event ? QJsonValue(toJson(*event)) : QJsonValue();
    const auto write = [designs] {
        QJsonArray written;
        for (const Template &design : designs)
            written << templateToJson(design);
        return written;
    };
    auto writing = async::inWorker(write); // an event may have hundreds
    const QJsonArray written = co_await writing;
    settings["templates"] = written;
    co_return settings;
}

QCoro::Task<QJsonObject> JobSettings::retouch(QString mode) {
    const BeautyChoices &choices = looks_.choices();
    QJsonObject settings{{"mode", mode},
                         {"beauty", toJson(choices.config)},
                         {"filterId", choices.filterId},
                         {"filterIntensity", choices.filterIntensity},
                         {"filter", QJsonValue()}};
    // In the other modes the filter stays null, which spares describing it.
    if (mode == "local") {
        auto describing = filter();
        const QJsonObject filter = co_await describing;
        settings["filter"] = filter;
    }
    co_return settings;
}

// Photos wait in the inbox when the booth starts, and its filters are read meanwhile.
static QCoro::Task<> load(FilterService &filters) {
    co_await filters.custom().load();
    try {
        co_await filters.loadFilms();
    } catch (const std::exception &) { // damaged: the start has told, and the booth works without them
    }
}

QCoro::Task<QJsonObject> JobSettings::filter() {
    FilterService &filters = looks_.filters();
    if (!filters.find(looks_.choices().filterId)) {
        const auto read = [&filters] { return load(filters); };
        co_await loading_.run(read);
    }
    // The choices are read after the wait for loading, as the operator may have changed them
    // meanwhile. Id and intensity are copied because describe() suspends once more.
    const BeautyChoices &choices = looks_.choices();
    const QString id = choices.filterId;
    const double intensity = choices.filterIntensity;
    std::optional<FilmEffects> effects;
    if (choices.filmEffects.contains(id)) effects = choices.filmEffects[id];
    const QString key = id + " " + QString::number(intensity) + " " +
                        QString::fromUtf8(json::compact(effects ? toJson(*effects) : QJsonObject()));
    if (key != filterKey_) {
        auto describing = filters.describe(id, intensity, effects);
        const QJsonObject described = co_await describing;
        filter_ = described;
        // An id that isn't found leaves the key empty. A built key has at least its two spaces, so
        // it never equals that, and the next job describes the filter again.
        filterKey_ = filters.find(id) ? key : QString(); // it may come back
    }
    co_return QJsonObject(filter_);
}

PhotoLook photographerLook(const QJsonObject &settings) {
    PhotoLook look;
    look.retouch = beautyConfigFromJson(json::object(settings, u"beauty"));
    const QJsonObject filter = json::object(settings, u"filter");
    look.grain = json::number(filter, u"grain");
    // A table goes before a matrix: when there is a source text, the matrix isn't looked at.
    if (const QString source = json::text(filter, u"lutSource"); !source.isEmpty()) {
        const bool isCube = json::text(filter, u"lutExtension") == ".cube";
        look.table = isCube ? parseCube(source.toUtf8()) : convertXmp(source.toUtf8());
        look.table->strength = json::number(filter, u"lutIntensity", 1);
        return look;
    }
    if (filter["matrix"].isNull() || filter["matrix"].isUndefined()) return look;
    const auto matrix = matrixFromJson(filter["matrix"]);
    // No matrix means no filter, but one that is there and can't be read must stop the job, or the
    // photo would be printed without its look.
    if (!matrix) throw Problem("滤镜参数无效", "unreadable_record");
    look.matrix = *matrix;
    return look;
}

QList<Template> templatesIn(const QJsonObject &settings) {
    QList<Template> designs;
    for (const QJsonValue &design : json::array(settings, u"templates"))
        designs << templateFromJson(design.toObject());
    return designs;
}

std::optional<Event> eventIn(const QJsonObject &settings) {
    const QJsonObject event = json::object(settings, u"event");
    // freeze() writes null for a job without an event, which comes back as nothing.
    return event.isEmpty() ? std::nullopt : eventFromJson(event);
}
