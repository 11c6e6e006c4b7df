/*
 * Loads the built-in films and hands out their colour tables. read() checks the index and the one
 * large block of table bytes in a worker and returns them as Files; load() then moves them into
 * the members, so nothing half checked is ever seen. find() gives a film, and table() cuts that
 * film's bytes out of the block, turning them into floats on demand. The four tables used last
 * stay ready.
 */
#include "looks/film_catalogue.h"

#include "base/files.h"
#include "base/json.h"
#include "base/problem.h"
#include "base/worker.h"
#include "looks/filter.h"

using namespace film_files;

struct FilmCatalogue::Files {
    QList<Film> films;
    QByteArray tables;
    QList<float> shaper;
};

namespace {

void require(bool right, const char *problem) {
    if (!right) throw Problem(problem, "damaged_films");
}

// Brand and name are not required: if they are missing, they read as empty text in the full name.
Film readFilm(const QJsonObject &entry, const QString &folder) {
    for (const char *key : {"id", "displayName", "group", "description", "preview"})
        require(entry[QLatin1String(key)].isString(), "晴岚映像胶片索引无效");
    const auto matrix = matrixFromJson(entry["matrix"]);
    require(matrix && entry["spatial"].isObject(), "晴岚映像胶片预览参数无效");
    return {.id = entry["id"].toString(),
            .name = entry["displayName"].toString(),
            .fullName = entry["brand"].toString() + " " + entry["name"].toString(),
            .group = entry["group"].toString(),
            .description = entry["description"].toString(),
            .preview = folder + "/" + entry["preview"].toString(),
            .matrix = *matrix,
            .effects = filmEffectsFromJson(entry["spatial"].toObject())};
}

} // namespace

FilmCatalogue::Files FilmCatalogue::read(const QString &folder) {
    constexpr const char *incomplete = "晴岚映像胶片资源不完整，请重新安装软件";
    Files files;
    const auto catalogue = json::parseObject(readFile(folder + "/catalog.json"));
    require(catalogue.has_value(), incomplete);
    files.tables = readFile(folder + "/tables.rgb");
    const QJsonArray films = (*catalogue)["films"].toArray(), shaper = (*catalogue)["shaper"].toArray();
    // The exact length of the block matters: table() later reads from it without further checks.
    require(json::integer(*catalogue, u"version") == 1 && json::integer(*catalogue, u"size") == size &&
                films.size() == count && files.tables.size() == count * tableBytes && shaper.size() == shaperSteps,
            incomplete);
    for (const QJsonValue &step : shaper) {
        // What is no number becomes -1 and fails the range below; the usual fallback of 0 would
        // pass.
        const double value = step.toDouble(-1);
        require(value >= 0 && value <= 1, incomplete);
        // One curve serves red, green and blue, but a shaper holds three numbers for each step.
        files.shaper << float(value) << float(value) << float(value);
    }
    QSet<QString> ids;
    for (const QJsonValue &value : films) {
        const QJsonObject entry = value.toObject();
        const QString id = entry["id"].toString();
        // ids.size() is the number of films before this one, so the third must start at 2 *
        // tableBytes. That ties the order of films to the order of tables, on which table()
        // relies.
        require(id.startsWith("didur_") && !ids.contains(id) &&
                    json::integer(entry, u"offset", -1) == ids.size() * tableBytes &&
                    json::integer(entry, u"length") == tableBytes,
                "晴岚映像胶片索引无效");
        ids << id;
        files.films << readFilm(entry, folder);
    }
    return files;
}

QCoro::Task<> FilmCatalogue::load() {
    // Once loaded, further calls do nothing. After a failure the list is still empty, so loading
    // can be tried again.
    if (!films_.isEmpty()) co_return;
    auto reading = async::inWorker([folder = folder_] { return read(folder); });
    const Files files = co_await reading;
    films_ = files.films;
    tables_ = files.tables;
    shaper_ = files.shaper;
}

const Film *FilmCatalogue::find(const QString &id) const {
    const auto film = std::find_if(films_.begin(), films_.end(), [&](const Film &one) { return one.id == id; });
    return film == films_.end() ? nullptr : &*film;
}

// Takes a film from find(), not a copy of one: its address within films_ tells where its bytes
// are.
ColorTable FilmCatalogue::table(const Film &film) const {
    const auto found =
        std::find_if(ready_.begin(), ready_.end(), [&](const auto &one) { return one.first == film.id; });
    if (found != ready_.end()) {
        // Moved to the front, so that the last in the list is the one unused for longest.
        ready_.move(found - ready_.begin(), 0);
        return ready_.first().second;
    }
    const auto *bytes = reinterpret_cast<const uchar *>(tables_.constData()) + (&film - films_.data()) * tableBytes;
    ColorTable table{
        .size = size, .shaper = shaper_, .filmEffects = film.effects, .title = "晴岚映像胶片 " + film.fullName};
    // Makes room first: std::transform writes over what is there and doesn't lengthen the list,
    // which starts with the 24 preset values.
    table.values.resize(tableBytes);
    // One byte per channel, 0 to 255, becomes 0 to 1: 51 gives 0.2. The order is kept, so the
    // block must have red varying fastest, as ColorTable does.
    std::transform(bytes, bytes + tableBytes, table.values.begin(), [](uchar level) { return float(level) / 255; });
    ready_.prepend({film.id, table});
    if (ready_.size() > 4) ready_.removeLast();
    return table;
}
