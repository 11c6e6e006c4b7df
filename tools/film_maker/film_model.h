#pragma once

#include <array>
#include <string>
#include <vector>

// How a film answers to light: about a dozen numbers around 0, where it changes next to nothing.
struct FilmRecipe {
    double brightness = 0;                    // of the middle tones; black stays black and white stays white
    double contrast = 0;                      // on top of what a finished photo has already
    double lightWarmth = 0, lightGreen = 0;   // of greys, in the lights
    double shadowWarmth = 0, shadowGreen = 0; // and in the shadows
    std::array<double, 3> inhibition{};       // how far the red, green and blue layer hold their neighbours back
    std::array<double, 3> dyeShift{};         // of cyan, magenta and yellow, in nanometres
    double leak = 0;                          // what a layer sees of its neighbours' light
    std::array<double, 3> panchromatic{};     // black and white: how it weighs red, green and blue
};

using Color = std::array<double, 3>; // red, green, blue from 0 to 1

double toLinear(double level); // sRGB
double toLevel(double linear);

// The CIE's observer in daylight, from the tables of the package colord-data.
class Observer {
public:
    static constexpr int bands = 31; // 400 to 700 nm

    explicit Observer(const std::string &folder); // throws if the tables are missing

    // The linear sRGB of light that a filter lets through; all of it is white.
    std::array<Color, bands> weights;
};

// One film: three layers with their curves, each holding its neighbours back, and three dyes whose colours overlap.
class FilmModel {
public:
    FilmModel(const Observer &observer, const FilmRecipe &recipe);

    Color operator()(const Color &photo) const; // levels in, levels out

private:
    Color look(const Color &dyes) const;
    void balanceGreys();
    double dyeFor(size_t layer, double density) const;

    const Observer &observer_;
    const FilmRecipe recipe_;
    std::array<Color, Observer::bands> absorption_; // of cyan, magenta and yellow
    std::vector<Color> greys_;                      // the dyes of each grey, by its density
};
