#pragma once

#include <QJsonObject>
#include <optional>

// What makes a photo look like film: its grain, the glow around lights, dark corners.
struct FilmEffects {
    double grain = 0;
    double grainSize = 1;
    double halation = 0;
    double halationThreshold = 0.95; // light above it glows
    double vignette = 0;
    double tintRed = 1; // the glow's colour
    double tintGreen = 0.28;
    double tintBlue = 0.06;
    bool monochrome = false;

    bool operator==(const FilmEffects &) const = default;
};

// The numbers as they are stored, with what each may be.
struct FilmAmount {
    const char *key;
    double FilmEffects::*amount;
    double least, most;
};
inline constexpr FilmAmount filmAmounts[] = {
    {"grain", &FilmEffects::grain, 0, 0.15},      {"grainSize", &FilmEffects::grainSize, 0.25, 4},
    {"halation", &FilmEffects::halation, 0, 2},   {"halationThreshold", &FilmEffects::halationThreshold, 0.1, 1},
    {"vignette", &FilmEffects::vignette, 0, 1},   {"tintRed", &FilmEffects::tintRed, 0, 1},
    {"tintGreen", &FilmEffects::tintGreen, 0, 1}, {"tintBlue", &FilmEffects::tintBlue, 0, 1},
};

QJsonObject toJson(const FilmEffects &effects);

// Missing values keep their defaults. Throws with the first value that is of another type or out of its range.
FilmEffects filmEffectsFromJson(const QJsonObject &object);
