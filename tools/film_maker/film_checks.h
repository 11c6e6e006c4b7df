#pragma once

#include "film_model.h"

#include <string>

// Colours as people see them: equal steps look equally large.
struct Lab {
    double l, a, b;
    double chroma() const;
    double hue() const; // degrees
};
Lab toLab(const Color &levels);
Color fromLab(const Lab &lab); // the nearest that a screen can show
double distance(const Lab &one, const Lab &other);

// Five people's skin, from light to dark: tones of the published Monk scale.
extern const std::array<Color, 5> skinTones;

// Greys, skin, soft and strong colours: what photos are made of.
const std::vector<Color> &colorChart();

// What a film does to faces that no guest would like, or nothing. Black and white has no hue to keep.
std::string harmDoneBy(const std::vector<Lab> &chartSeen, bool monochrome);
