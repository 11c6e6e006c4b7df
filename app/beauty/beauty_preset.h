#pragma once

#include "beauty/beauty_config.h"
#include "looks/film_effects.h"

#include <QString>

// A named way to retouch, with the film or filter that goes with it.
struct BeautyPreset {
    QString id;
    QString name = "未命名预设";
    bool isSystem = false;
    BeautyConfig beauty;
    QString filterId = "original"; // no filter
    double filterIntensity = 1;
    bool autoBeauty = false;
    bool autoFilter = false;
    std::optional<FilmEffects> filmEffects;

    bool operator==(const BeautyPreset &) const = default;
};

QJsonObject toJson(const BeautyPreset &preset);
BeautyPreset beautyPresetFromJson(const QJsonObject &object); // throws if a part has another type

// The presets that come with the booth.
QList<BeautyPreset> systemPresets();
