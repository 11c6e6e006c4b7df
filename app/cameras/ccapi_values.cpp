/*
 * Translates between the camera's words for four settings and the integer codes used here. Each
 * setting has a row in `settings` with its property, its short name and its table of word and code
 * pairs. codeOf() and wordFor() find the row by property and then search its table in one
 * direction or the other, while nameOf() and propertyOf() use the row alone. The tables are
 * constant, so nothing here keeps state between calls.
 */
#include "cameras/ccapi_values.h"

#include <algorithm>
#include <span>

namespace ccapi {

namespace {

struct Value {
    const char *word;
    int code;
};

constexpr Value whiteBalances[]{{"auto", 0},     {"daylight", 1},         {"cloudy", 2},
                                {"tungsten", 3}, {"fluorescent", 4},      {"flash", 5},
                                {"shade", 6},    {"colortemperature", 7}, {"whitepaper", 9}};

constexpr Value apertures[]{{"1.0", 0},  {"1.1", 4},  {"1.2", 5},  {"1.4", 8},  {"1.6", 10}, {"1.8", 11}, {"2.0", 16},
                            {"2.2", 17}, {"2.5", 18}, {"2.8", 20}, {"3.2", 21}, {"3.5", 22}, {"4.0", 24}, {"4.5", 25},
                            {"5.0", 26}, {"5.6", 28}, {"6.3", 29}, {"7.1", 30}, {"8.0", 32}, {"9.0", 33}, {"10", 34},
                            {"11", 35},  {"13", 36},  {"14", 37},  {"16", 40},  {"18", 41},  {"20", 42},  {"22", 43}};

// The quote mark stands where a number of seconds has its decimal point: 1"6 is 1.6 s and 0"5 is
// half a second. From 1/4 on the words are fractions.
constexpr Value shutterSpeeds[]{
    {"bulb", 0},    {"30\"", 4},    {"25\"", 5},    {"20\"", 6},   {"15\"", 8},    {"13\"", 9},    {"10\"", 10},
    {"8\"", 12},    {"6\"", 13},    {"5\"", 14},    {"4\"", 16},   {"3\"2", 17},   {"2\"5", 18},   {"2\"", 19},
    {"1\"6", 20},   {"1\"3", 21},   {"1\"", 24},    {"0\"8", 25},  {"0\"6", 26},   {"0\"5", 27},   {"0\"4", 28},
    {"0\"3", 29},   {"1/4", 32},    {"1/5", 33},    {"1/6", 34},   {"1/8", 35},    {"1/10", 36},   {"1/13", 37},
    {"1/15", 38},   {"1/20", 39},   {"1/25", 40},   {"1/30", 41},  {"1/40", 42},   {"1/50", 43},   {"1/60", 44},
    {"1/80", 45},   {"1/100", 46},  {"1/125", 48},  {"1/160", 49}, {"1/200", 50},  {"1/250", 51},  {"1/320", 52},
    {"1/400", 53},  {"1/500", 54},  {"1/640", 55},  {"1/800", 56}, {"1/1000", 57}, {"1/1250", 58}, {"1/1600", 59},
    {"1/2000", 60}, {"1/2500", 61}, {"1/3200", 62}, {"1/4000", 64}};

constexpr Value isos[]{{"100", 64},   {"125", 72},   {"160", 75},    {"200", 77},    {"250", 85},    {"320", 88},
                       {"400", 93},   {"500", 101},  {"640", 104},   {"800", 109},   {"1000", 117},  {"1250", 120},
                       {"1600", 125}, {"2000", 128}, {"2500", 133},  {"3200", 136},  {"4000", 141},  {"5000", 144},
                       {"6400", 149}, {"8000", 152}, {"10000", 157}, {"12800", 160}, {"20000", 165}, {"25600", 168}};

struct Setting {
    quint32 property;
    const char *name;
    std::span<const Value> values;
};
// A row here is enough for the driver's getProperty() and setProperty() to accept the code; its
// parameters() has a list of its own.
constexpr Setting settings[]{{whiteBalance, "wb", whiteBalances},
                             {iso, "iso", isos},
                             {aperture, "av", apertures},
                             {shutterSpeed, "tv", shutterSpeeds}};

// Null for an unknown property; otherwise it points into the constant table and stays valid.
const Setting *find(quint32 property) {
    const auto found = std::ranges::find(settings, property, &Setting::property);
    return found == std::end(settings) ? nullptr : found;
}

} // namespace

QString nameOf(quint32 property) {
    const Setting *setting = find(property);
    return setting ? setting->name : QString();
}

// 0 stands for an unknown name. No row has that property, so nameOf(0) is empty.
quint32 propertyOf(const QString &name) {
    const auto found = std::ranges::find(settings, name, [](const Setting &setting) { return QString(setting.name); });
    return found == std::end(settings) ? 0 : found->property;
}

std::optional<int> codeOf(quint32 property, QString word) {
    const Setting *setting = find(property);
    if (!setting) return {};
    // Only ISO needs this: "auto" of the white balance is in its table, with code 0.
    if (property == iso && word == "auto") return automatic;
    // The table has bare numbers: "f4.0" becomes "4.0" and gives 24.
    if (property == aperture && word.startsWith('f')) word.remove(0, 1);
    // The table goes before the formula below, as they differ: ISO 200 is 77 here, while the
    // formula would give 128.
    for (const Value &value : setting->values)
        if (word == QLatin1String(value.word)) return value.code;
    bool isNumber = false;
    const int speed = word.toInt(&isNumber);
    // For speeds that have no row, in proportion to ISO 100 as 64: 50 gives 50 * 64 / 100 = 32.
    if (property == iso && isNumber) return qRound(speed * 64 / 100.0);
    return {};
}

// The word comes as it stands in the table, so aperture 24 gives "4.0", without an f.
std::optional<QString> wordFor(quint32 property, qint64 code) {
    const Setting *setting = find(property);
    if (!setting) return {};
    for (const Value &value : setting->values)
        if (value.code == code) return value.word;
    // `automatic` is -1 and has no row, so it ends up here.
    if (property == iso) return "auto";
    return {};
}

} // namespace ccapi
