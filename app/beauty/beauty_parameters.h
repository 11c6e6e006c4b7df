#pragma once

#include "beauty/beauty_config.h"

#include <QStringList>
#include <vector>

// One slider of the beauty page. Its place runs from 0 to 1; its key names it among the texts as well.
struct BeautyParameter {
    const char *section, *key;
    double BeautyConfig::*value = nullptr;
    double PortraitTuning::*tuning = nullptr; // instead
    bool isBipolar = false;                   // changes nothing in the middle
    bool hasHint = true;

    double place(const BeautyConfig &config) const;
    void setPlace(BeautyConfig &config, double place) const;
    double neutralPlace() const { return place({}); }
    bool isChanged(const BeautyConfig &config) const;
};

const std::vector<BeautyParameter> &beautyParameters();

// How many things a section has that are not as they were; "smoothing" has a switch as well.
int changedCount(const QString &section, const BeautyConfig &config);
void resetSection(const QString &section, BeautyConfig &config);
