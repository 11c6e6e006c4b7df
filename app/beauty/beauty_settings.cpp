/*
 * Holds the current choices for retouching and filters, keeps them in the preferences and turns
 * them into the look a photo gets. There are two ways to alter them: change() writes first and
 * takes the edit over once it is saved, while adjust() takes it over at once and writes after a
 * pause, which suits sliders. Both end in write(), which compares with stored_, the choices last
 * known to be in the store, and sends the differences. Whoever shows the choices follows the
 * changed signal. Without a store they live in memory alone.
 */
#include "beauty/beauty_settings.h"

#include "base/json.h"

#include <QDebug>

namespace {

// Every stored text and number, with its key. Structures are kept as JSON.
PreferencesStore::Changes toPreferences(const BeautyChoices &choices) {
    QJsonObject films;
    for (auto film = choices.filmEffects.begin(); film != choices.filmEffects.end(); ++film)
        films[film.key()] = toJson(film.value());
    // Entries that couldn't be read go back in unaltered, ahead of the readable ones, so that
    // saving a preset doesn't delete them.
    QJsonArray presets = choices.damagedPresets;
    for (const BeautyPreset &preset : choices.customPresets)
        presets << toJson(preset);
    // The full set of keys is returned whatever the values are, since write() compares two such
    // sets key by key.
    return {
        {"cfg.autoBeautyEnabled", choices.autoBeauty},
        {"cfg.previewBeautyFollow", choices.previewFollow},
        {"cfg.beautyCfg", QString(json::compact(toJson(choices.config)))},
        {"cfg.autoFilterEnabled", choices.autoFilter},
        {"cfg.defaultFilterId", choices.filterId},
        {"cfg.filterIntensity", choices.filterIntensity},
        {"cfg.filmEffectsOverrides", QString(json::compact(films))},
        {"cfg.beautyPresets", QString(json::compact(presets))},
        {"cfg.activePresetId",
         choices.activePresetId.isEmpty() ? std::nullopt : std::optional<Preference>(choices.activePresetId)},
    };
}

void report(const QString &line) { qWarning().noquote() << "[AppConfig]" << line; }

// A value that can't be read leaves its default and is told; the others are not touched by it.
void guarded(const QString &problem, const std::function<void()> &read) {
    try {
        read();
    } catch (const std::exception &error) {
        report(problem + "：" + error.what());
    }
}

QMap<QString, FilmEffects> filmsFromJson(const QJsonObject &films) {
    QMap<QString, FilmEffects> result;
    // Guarded one by one, so a damaged film is left out and the others are still read.
    for (const QString &id : films.keys())
        guarded("胶片参数读取失败 " + id, [&] {
            if (!films[id].isObject()) throw Problem("不是有效的数据");
            result[id] = filmEffectsFromJson(films[id].toObject());
        });
    return result;
}

void readPresets(const QString &stored, BeautyChoices &choices) {
    if (stored.isEmpty()) return;
    // Text that isn't a JSON array is treated as an array with that text as its one entry. The
    // entry then fails below and is kept as damaged, so even a wholly unreadable value survives
    // the next save.
    for (const QJsonValue &entry : json::parseArray(stored.toUtf8()).value_or(QJsonArray{stored}))
        try {
            choices.customPresets << beautyPresetFromJson(entry.toObject());
        } catch (const std::exception &) {
            choices.damagedPresets << entry;
            report("一个自定义预设无法读取，已保留原始数据");
        }
}

BeautyChoices readChoices(const PreferencesStore &store) {
    BeautyChoices choices;
    const auto text = [&](const char *key) { return store.readText(key).value_or(QString()).toUtf8(); };
    guarded("自动美颜", [&] { choices.autoBeauty = store.readBool("cfg.autoBeautyEnabled").value_or(false); });
    guarded("预览跟随", [&] { choices.previewFollow = store.readBool("cfg.previewBeautyFollow").value_or(true); });
    guarded("自动滤镜", [&] { choices.autoFilter = store.readBool("cfg.autoFilterEnabled").value_or(false); });
    guarded("滤镜", [&] { choices.filterId = store.readText("cfg.defaultFilterId").value_or(choices.filterId); });
    guarded("滤镜强度", [&] {
        choices.filterIntensity = store.readDouble("cfg.filterIntensity").value_or(choices.filterIntensity);
    });
    guarded("SP加载 beautyCfg 失败", [&] {
        // Nothing stored yet is normal and keeps the defaults without a report; something stored
        // that can't be parsed is reported.
        if (!store.contains("cfg.beautyCfg")) return;
        const auto object = json::parseObject(text("cfg.beautyCfg"));
        if (!object) throw Problem("不是有效的数据");
        choices.config = beautyConfigFromJson(*object);
    });
    guarded("胶片参数读取失败，使用胶片默认值", [&] {
        choices.filmEffects =
            filmsFromJson(json::parseObject(text("cfg.filmEffectsOverrides")).value_or(QJsonObject()));
    });
    guarded("自定义预设", [&] { readPresets(text("cfg.beautyPresets"), choices); });
    guarded("当前预设", [&] { choices.activePresetId = store.readText("cfg.activePresetId").value_or(QString()); });
    return choices;
}

} // namespace

// Takes over what a preset determines. activePresetId stays as it was, so the caller sets it.
void BeautyChoices::use(const BeautyPreset &preset) {
    autoBeauty = preset.autoBeauty;
    autoFilter = preset.autoFilter;
    config = preset.beauty;
    filterId = preset.filterId;
    filterIntensity = preset.filterIntensity;
    // This needs the new filterId, assigned above. Effects set earlier for this filter would
    // otherwise remain when the preset has none; those of other filters are kept.
    filmEffects.remove(filterId);
    if (preset.filmEffects) filmEffects[filterId] = *preset.filmEffects;
}

// The reverse of use(). Name and isSystem keep their defaults, so comparing the result with a
// listed preset by == compares those as well.
BeautyPreset BeautyChoices::preset() const {
    BeautyPreset preset{.id = activePresetId,
                        .beauty = config,
                        .filterId = filterId,
                        .filterIntensity = filterIntensity,
                        .autoBeauty = autoBeauty,
                        .autoFilter = autoFilter};
    if (filmEffects.contains(filterId)) preset.filmEffects = filmEffects[filterId];
    return preset;
}

// Starts with default choices; the stored ones arrive with load().
BeautySettings::BeautySettings(PreferencesStore &store, FilterService &filters)
    : BeautySettings(BeautyChoices(), filters) {
    store_ = &store;
    rest_.setSingleShot(true);
    // Each adjustment restarts the pause: moves at 0, 200 and 400 ms lead to one write, at about
    // 900 ms.
    rest_.setInterval(500);
    connect(&rest_, &QTimer::timeout, this, [this] { async::detach(this, saveAdjusted(), [](const Problem &) {}); });
}

// Without a store, adjust() starts no timer and write() succeeds at once.
BeautySettings::BeautySettings(BeautyChoices choices, FilterService &filters)
    : filters_(filters), choices_(std::move(choices)) {
    connect(&filters, &FilterService::changed, this, &BeautySettings::tellChange);
    readTable();
}

// A filter's table is read before anybody needs it; it tells when it is there.
void BeautySettings::readTable() {
    if (choices_.hasFilter()) async::detach(this, filters_.custom().prepare(choices_.filterId), [](const Problem &) {});
}

// The table is asked for on each change because the edit may have picked another filter.
void BeautySettings::tellChange() {
    readTable();
    emit changed();
}

PhotoLook BeautySettings::lookOf(const BeautyChoices &choices) const {
    PhotoLook look;
    // With autoBeauty off the retouch stays at its defaults, whatever the sliders say.
    if (choices.autoBeauty) look.retouch = choices.config;
    if (!choices.hasFilter()) return look;
    const auto effects = choices.filmEffects.constFind(choices.filterId);
    // Missing effects are passed as nullopt and not as default ones, so that look() can tell the
    // two apart.
    const ColorLook colours =
        filters_.look(choices.filterId, choices.filterIntensity,
                      effects == choices.filmEffects.end() ? std::nullopt : std::optional(*effects));
    look.matrix = colours.matrix;
    look.table = colours.table;
    look.grain = colours.grain;
    return look;
}

// Nobody may have used this filter since the booth started.
QCoro::Task<PhotoLook> BeautySettings::lookOf(QVariantMap snapshot) const {
    BeautyChoices choices;
    // The snapshot has the form of a preset in JSON; one that can't be read throws to whoever
    // awaits this. The current choices play no part.
    choices.use(beautyPresetFromJson(QJsonObject::fromVariantMap(snapshot)));
    // The table has to be read before lookOf() asks for the colours.
    auto reading = filters_.custom().prepare(choices.filterId);
    co_await reading;
    co_return lookOf(choices);
}

// Needs settings made with a store.
QCoro::Task<> BeautySettings::load() {
    co_await store_->load();
    // Both start out equal, so a value that couldn't be read is not overwritten with its default
    // until that choice changes.
    choices_ = stored_ = readChoices(*store_);
    tellChange();
}

QCoro::Task<bool> BeautySettings::change(Edit edit) {
    // The edit is captured by copy, as it is still needed after the caller has moved on.
    return changes_.run([this, edit] { return changeNow(edit); });
}

// The edit runs on a copy for writing and, if that was saved, once more on choices_. It must do
// the same both times: one that made up a new id inside would store one id and show another.
QCoro::Task<bool> BeautySettings::changeNow(Edit edit) {
    BeautyChoices after = choices_;
    edit(after);
    auto writing = write(after);
    const bool saved = co_await writing;
    // Assigning the written copy would undo such a move: with a slider at 0.4 when writing began
    // and at 0.6 now, it would jump back to 0.4.
    if (saved) edit(choices_); // a slider may have moved meanwhile
    tellChange();              // after a failure as well: the page still shows what was asked for
    co_return saved;
}

void BeautySettings::adjust(const Edit &edit) {
    edit(choices_);
    if (store_) rest_.start();
    tellChange();
}

QCoro::Task<> BeautySettings::saveAdjusted() {
    // A pause still running would only lead to a second write after this one.
    rest_.stop();
    return changes_.run([this] { return saveAdjustedNow(); });
}

QCoro::Task<> BeautySettings::saveAdjustedNow() {
    // write() gets a copy, so a slider moved during the writing still differs from stored_ and
    // goes out next time.
    auto writing = write(choices_);
    const bool saved = co_await writing;
    if (!saved) report("美颜参数落盘失败（忽略）: 下次修改时再保存"); // until then it is used all the same
}

// True also when there is no store or nothing differs. After a failure stored_ stays as it was, so
// the next write includes the values that didn't get through.
QCoro::Task<bool> BeautySettings::write(BeautyChoices choices) {
    if (!store_) co_return true;
    const PreferencesStore::Changes before = toPreferences(stored_);
    PreferencesStore::Changes changes = toPreferences(choices);
    changes.removeIf([&](const auto &change) { return before[change.key()] == change.value(); });
    if (changes.isEmpty()) co_return true;
    const bool saved = co_await store_->writeAll(changes);
    // The copy that was written and not choices_, which may have moved on.
    if (saved) stored_ = choices;
    co_return saved;
}

QCoro::Task<bool> BeautySettings::applyPreset(QString id) {
    return change([id](BeautyChoices &choices) {
        const QList<BeautyPreset> presets = choices.presets();
        const auto preset = std::find_if(presets.begin(), presets.end(), [&](const auto &one) { return one.id == id; });
        // An unknown id leaves the choices as they are, and change() still reports success if
        // nothing else fails to be written.
        if (preset == presets.end()) return;
        choices.use(*preset);
        choices.activePresetId = id;
    });
}
