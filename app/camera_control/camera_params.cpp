/*
 * Translates between a camera's setting codes and the words shown for them. The tables feed the
 * one list in settings(), and the lookups by name, kind or code all search that list or the tables
 * it points to. The tables have static storage, so the spans in the list stay valid.
 * CameraParams::isAvailable() stands apart and judges a reading by what the camera told.
 */
#include "camera_control/camera_params.h"

#include <algorithm>

using namespace camera_param;

namespace {

// Eight codes make a stop: 2.8 is 32, 4.0 is 40 and 5.6 is 48. The order here is the order in
// which usualChoices() offers them.
constexpr Value apertures[] = {
    {0, "Auto"}, {8, "1.0"},  {11, "1.1"}, {12, "1.2"}, {16, "1.4"}, {19, "1.6"}, {20, "1.8"}, {24, "2.0"},
    {27, "2.2"}, {28, "2.5"}, {32, "2.8"}, {35, "3.2"}, {36, "3.5"}, {40, "4.0"}, {43, "4.5"}, {45, "5.0"},
    {48, "5.6"}, {51, "6.3"}, {52, "6.7"}, {53, "7.1"}, {56, "8.0"}, {59, "9.0"}, {60, "9.5"}, {61, "10"},
    {64, "11"},  {68, "13"},  {69, "14"},  {72, "16"},  {75, "18"},  {76, "19"},  {77, "20"},  {80, "22"},
    {83, "25"},  {84, "27"},  {85, "29"},  {88, "32"},  {91, "36"},  {92, "38"},  {93, "40"},  {96, "45"},
    {99, "51"},  {100, "54"}, {101, "57"}, {104, "64"}, {107, "72"}, {108, "76"}, {109, "80"}, {112, "91"}};
// The codes rise as the time gets shorter: 1/125s is 112, 1/250s is 120. "Bulb" has a code but no
// place on that scale.
constexpr Value speeds[] = {
    {0, "Auto"},      {12, "Bulb"},     {16, "30s"},      {19, "25s"},      {20, "20s"},      {24, "15s"},
    {27, "13s"},      {28, "10s"},      {32, "8s"},       {36, "6s"},       {37, "5s"},       {40, "4s"},
    {43, "3.2s"},     {44, "3s"},       {45, "2.5s"},     {48, "2s"},       {51, "1.6s"},     {52, "1.5s"},
    {53, "1.3s"},     {56, "1s"},       {59, "0.8s"},     {60, "0.7s"},     {61, "0.6s"},     {64, "0.5s"},
    {67, "0.4s"},     {68, "0.3s"},     {72, "1/4s"},     {75, "1/5s"},     {76, "1/6s"},     {80, "1/8s"},
    {84, "1/10s"},    {85, "1/13s"},    {88, "1/15s"},    {92, "1/20s"},    {93, "1/25s"},    {96, "1/30s"},
    {99, "1/40s"},    {100, "1/45s"},   {101, "1/50s"},   {104, "1/60s"},   {107, "1/80s"},   {108, "1/90s"},
    {109, "1/100s"},  {112, "1/125s"},  {115, "1/160s"},  {116, "1/180s"},  {117, "1/200s"},  {120, "1/250s"},
    {123, "1/320s"},  {124, "1/350s"},  {125, "1/400s"},  {128, "1/500s"},  {131, "1/640s"},  {132, "1/750s"},
    {133, "1/800s"},  {136, "1/1000s"}, {139, "1/1250s"}, {140, "1/1500s"}, {141, "1/1600s"}, {144, "1/2000s"},
    {147, "1/2500s"}, {148, "1/3000s"}, {149, "1/3200s"}, {152, "1/4000s"}, {155, "1/5000s"}, {156, "1/6000s"},
    {157, "1/6400s"}, {160, "1/8000s"}};
// Here eight codes double the number: 100 is 72, 200 is 80, 400 is 88.
constexpr Value isos[] = {{0, "Auto"},    {40, "6"},      {48, "12"},     {56, "25"},     {64, "50"},
                          {72, "100"},    {75, "125"},    {77, "160"},    {80, "200"},    {83, "250"},
                          {85, "320"},    {88, "400"},    {91, "500"},    {93, "640"},    {96, "800"},
                          {99, "1000"},   {101, "1250"},  {104, "1600"},  {107, "2000"},  {109, "2500"},
                          {112, "3200"},  {115, "4000"},  {117, "5000"},  {120, "6400"},  {123, "8000"},
                          {125, "10000"}, {128, "12800"}, {136, "25600"}, {144, "51200"}, {152, "102400"}};

// 13 reads "1.2" just as 12 does above. Kept apart, such codes still find their word, but a list
// of usual choices doesn't show the same word twice.
constexpr Value moreApertures[] = {{13, "1.2"}, {21, "1.8"}, {29, "2.5"}, {37, "3.5"}, {67, "13"}};
constexpr Value moreSpeeds[] = {{21, "20s"},  {29, "10s"},   {35, "6s"},   {69, "0.3s"},
                                {77, "1/6s"}, {83, "1/10s"}, {91, "1/20s"}};
// These words are not in `isos`; a camera that reports such a code gets its word, but
// usualChoices() leaves them out.
constexpr Value moreIsos[] = {{131, "16000"}, {133, "20000"}, {139, "32000"}, {141, "40000"}};

// Modes have codes only, so wordFor() gives an empty text for these as it does for an unknown
// code.
constexpr Value whiteBalances[] = {{0}, {1}, {2}, {3}, {4}, {5}, {8}, {9}, {10}};
constexpr Value focusModes[] = {{0}, {1}, {2}, {3}};

} // namespace

const QList<Setting> &camera_param::settings() {
    using enum Setting::Kind;
    // Built at the first call and never changed, so references into it stay good. The order of
    // rows is also the order of namesOf(): Steps gives av, tv, iso. Kelvin has no table and
    // therefore no usual choices.
    static const QList<Setting> all{
        {aperture, "camera-iris", "Av", Steps, 0xD101, {0x405, 5, 0x5006}, 5, apertures, moreApertures},
        {shutterSpeed, "timer", "Tv", Steps, 0xD102, {0x406, 6, 0x5005}, 6, speeds, moreSpeeds},
        {iso, "film", "ISO", Steps, 0xD103, {0x402, 3, 0x5003}, 3, isos, moreIsos},
        {whiteBalance, "white-balance-sunny", "WB", Modes, 0xD109, {0x106, 0x5004}, 0x106, whiteBalances},
        {focus, "crosshairs", "AF", Modes, 0xD108, {0xD108}, 0xD108, focusModes},
        {kelvin, "thermometer", "K", Temperature, 0xD10A, {0x107}, 0x107}};
    return all;
}

// The name must be one of those in settings(): the search result is dereferenced without a test
// for the end.
const Setting &camera_param::settingOf(const QString &name) {
    return *std::ranges::find(settings(), name, &Setting::name);
}

QStringList camera_param::namesOf(Setting::Kind kind) {
    QStringList names;
    for (const Setting &setting : settings())
        if (setting.kind == kind) names << setting.name;
    return names;
}

std::vector<qint64> Setting::usualChoices() const {
    std::vector<qint64> codes;
    for (const Value &value : values)
        codes.push_back(value.code);
    return codes;
}

// The usual table comes first, then the additional one: for ISO, 88 is found at once as "400",
// while 131 turns up only in the second as "16000".
QString Setting::wordFor(qint64 code) const {
    for (const auto known : {values, moreValues})
        if (const auto value = std::ranges::find(known, code, &Value::code); value != known.end()) return value->word;
    return {};
}

bool CameraParams::isAvailable() const {
    // Walks pairs because a QHash iterator alone yields just the values, and the name is needed to
    // pass over kelvin. One setting with a value or with options is enough; an empty reading gives
    // false.
    return std::ranges::any_of(settings.keyValueBegin(), settings.keyValueEnd(), [](const auto &setting) {
        return setting.first != kelvin && (setting.second.current || !setting.second.options.empty());
    });
}
