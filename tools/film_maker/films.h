#pragma once

#include "film_model.h"

// Beside its colours, what one sees of a film.
struct FilmTexture {
    double grain, grainSize, halation, vignette;
};

// One of the booth's own films.
struct FilmDesign {
    std::string group, id, name, englishName;
    FilmRecipe recipe;
    FilmTexture texture;

    bool isMonochrome() const { return recipe.panchromatic != Color{}; }
};

// In the order in which people choose from them.
const std::vector<FilmDesign> &filmDesigns();
