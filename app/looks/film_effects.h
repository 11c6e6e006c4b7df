#pragma once

#include <QJsonObject>
#include <optional>

// What makes a photo look like film: its grain, the glow around lights, dark corners.
struct FilmEffects {
    double grain = 0;                // 0 to 0.15
    double grainSize = 1;            // 0.25 to 4
    double halation = 0;             // 0 to 2
    double halationThreshold = 0.95; // 0.1 to 1: light above it glows
    double vignette = 0;             // 0 to 1
    double tintRed = 1;              // the glow's colour, 0 to 1
    double tintGreen = 0.28;
    double tintBlue = 0.06;
    bool monochrome = false;

    bool operator==(const FilmEffects &) const = default;
};

QJsonObject toJson(const FilmEffects &effects);

// Missing values keep their defaults. Throws with the first value that is of another type or out of its range.
FilmEffects filmEffectsFromJson(const QJsonObject &object);
