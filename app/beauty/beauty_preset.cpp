/*
 * Converts presets to JSON and back, and builds the ones that come with the booth. One list of
 * plain fields serves both directions, while the id, the retouching and the film effects are
 * handled around it because they need a check or a conversion of their own. BeautySettings stores
 * custom presets through this pair and relies on the exception to notice an entry it can't read.
 */
#include "beauty/beauty_preset.h"

#include "base/stored_record.h"

namespace {

// Preset is a template parameter so that the same list takes a const preset for writing and a
// mutable one for reading. A plain field added to BeautyPreset has to be added here, or it is
// neither written nor read back. The keys are part of the stored format: under a renamed one,
// values stored earlier are no longer found.
template <class Preset, class Visitor>
void eachField(Preset &preset, Visitor &&visit) {
    visit("name", preset.name);
    visit("isSystem", preset.isSystem);
    visit("filterId", preset.filterId);
    visit("filterIntensity", preset.filterIntensity);
    visit("autoBeauty", preset.autoBeauty);
    visit("autoFilter", preset.autoFilter);
}

} // namespace

QJsonObject toJson(const BeautyPreset &preset) {
    QJsonObject object{{"id", preset.id}, {"beauty", toJson(preset.beauty)}};
    eachField(preset, RecordWriter(object));
    // The key is left out when there are no effects, so "none" stays distinct from effects that
    // happen to have default values.
    if (preset.filmEffects) object["filmEffects"] = toJson(*preset.filmEffects);
    return object;
}

BeautyPreset beautyPresetFromJson(const QJsonObject &object) {
    const QJsonValue id = object["id"], beauty = object["beauty"], film = object["filmEffects"];
    // A missing or null "beauty" is accepted and read as an empty object; a number, text or list
    // there is refused.
    const bool hasBeauty = !beauty.isUndefined() && !beauty.isNull();
    // The id has no fallback: an entry without one, or with a number for it, throws. An entry that
    // wasn't an object at all arrives here as an empty one and fails for the same reason.
    if (!id.isString() || (hasBeauty && !beauty.isObject())) throw Problem("预设数据无效");
    BeautyPreset preset{.id = id.toString(), .beauty = beautyConfigFromJson(beauty.toObject())};
    eachField(preset, RecordReader(object));
    // Without effects the optional stays empty, and BeautyChoices::use() then drops what was set
    // for that filter.
    if (film.isObject()) preset.filmEffects = filmEffectsFromJson(film.toObject());
    return preset;
}

// Makes a new list on each call, so a caller may change its copy. The order matters, as the page
// shows the first preset while none has been chosen. The ids matter too: the chosen one is stored
// as the active preset and looked up by id, so renaming one here orphans choices already stored.
QList<BeautyPreset> systemPresets() {
    // Fields not named keep the defaults of their structs: the first preset brings a filter, at
    // 0.7, and the others stay with "original", at 1, with autoFilter off. The numbers under
    // portrait are stored tunings and not slider places, so a chinLength of -0.3 shows at (-0.3 +
    // 1) / 2 = 0.35, while a bodySlim of 0.25 shows at 0.25. Designated initializers must follow
    // the order in which the members are declared.
    return {
        {.id = "__sys_default__",
         .name = "晴岚映像通用",
         .isSystem = true,
         .beauty = {.neutralGraySmoothing = 0.34,
                    .moisturizingSmoothing = 0.38,
                    .skinTexture = 0.55,
                    .skinWhitening = 0.51,
                    .skinBrightness = 0.28,
                    .skinEvenness = 0.24,
                    .wrinkleSoftening = 0.39,
                    .faceSlim = 0.53,
                    .chinSlim = 0.51,
                    .eyeScale = 0.62},
         .filterId = "qinglan_gold",
         .filterIntensity = 0.7,
         .autoBeauty = true,
         .autoFilter = true},
        {.id = "__sys_natural__",
         .name = "自然通透",
         .isSystem = true,
         .beauty = {.neutralGraySmoothing = 0.28,
                    .moisturizingSmoothing = 0.32,
                    .skinTexture = 0.72,
                    .skinWhitening = 0.22,
                    .skinBrightness = 0.15,
                    .faceSlim = 0.51,
                    .eyeScale = 0.51},
         .autoBeauty = true},
        {.id = "__sys_local_skin_texture__",
         .name = "本地精修·自然质感",
         .isSystem = true,
         .beauty = {.neutralGraySmoothing = 0.62,
                    .moisturizingSmoothing = 0.28,
                    .skinTexture = 0.72,
                    .deShine = 0.08,
                    .acneSpotRemoval = 0.65,
                    .skinWhitening = 0.32,
                    .skinBrightness = 0.12,
                    .skinEvenness = 0.3,
                    .wrinkleSoftening = 0.16},
         .autoBeauty = true},
        {.id = "__sys_wedding_portrait__",
         .name = "婚礼精修·样片校准",
         .isSystem = true,
         .beauty = {.portrait = {.cheekbone = 0.35, .jawWidth = 0.35, .chinLength = -0.3, .noseWidth = 0.08},
                    .neutralGraySmoothing = 0.85,
                    .skinTexture = 0.4,
                    .deShine = 0.12,
                    .skinWhitening = 0.25,
                    .skinEvenness = 0.2,
                    .faceSlim = 0.57,
                    .chinSlim = 0.53,
                    .eyeScale = 0.52},
         .autoBeauty = true},
        {.id = "__sys_wedding_natural__",
         .name = "婚礼·自然清透",
         .isSystem = true,
         .beauty = {.portrait = {.bodySlim = 0.25,
                                 .waistSlim = 0.3,
                                 .shoulderSlim = 0.1,
                                 .cheekbone = 0.12,
                                 .jawWidth = 0.16,
                                 .chinLength = -0.06,
                                 .noseWidth = 0.04,
                                 .height = 0.4},
                    .neutralGraySmoothing = 0.72,
                    .moisturizingSmoothing = 0.2,
                    .skinTexture = 0.65,
                    .deShine = 0.12,
                    .acneSpotRemoval = 0.5,
                    .skinWhitening = 0.45,
                    .skinBrightness = 0.08,
                    .skinEvenness = 0.1,
                    .wrinkleSoftening = 0.18,
                    .faceSlim = 0.55,
                    .chinSlim = 0.52,
                    .eyeScale = 0.51},
         .autoBeauty = true},
        {.id = "__sys_wedding_polished__",
         .name = "婚礼·质感精修",
         .isSystem = true,
         .beauty = {.portrait = {.bodySlim = 0.35,
                                 .waistSlim = 0.4,
                                 .shoulderSlim = 0.15,
                                 .cheekbone = 0.2,
                                 .jawWidth = 0.24,
                                 .chinLength = -0.1,
                                 .noseWidth = 0.06,
                                 .height = 0.6},
                    .neutralGraySmoothing = 0.82,
                    .moisturizingSmoothing = 0.32,
                    .skinTexture = 0.58,
                    .deShine = 0.18,
                    .acneSpotRemoval = 0.65,
                    .skinWhitening = 0.62,
                    .skinBrightness = 0.12,
                    .skinEvenness = 0.15,
                    .wrinkleSoftening = 0.28,
                    .faceSlim = 0.58,
                    .chinSlim = 0.54,
                    .eyeScale = 0.515},
         .autoBeauty = true},
    };
}
