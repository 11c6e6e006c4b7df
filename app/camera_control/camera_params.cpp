#include "camera_control/camera_params.h"

#include <algorithm>
#include <span>

namespace {

struct Step {
    int code;
    const char *word;
};

constexpr Step apertures[] = {{0, "Auto"}, {8, "1.0"},  {11, "1.1"}, {12, "1.2"}, {16, "1.4"}, {19, "1.6"}, {20, "1.8"},
                              {24, "2.0"}, {27, "2.2"}, {28, "2.5"}, {32, "2.8"}, {35, "3.2"}, {36, "3.5"}, {40, "4.0"},
                              {43, "4.5"}, {45, "5.0"}, {48, "5.6"}, {51, "6.3"}, {52, "6.7"}, {53, "7.1"}, {56, "8.0"},
                              {59, "9.0"}, {60, "9.5"}, {61, "10"},  {64, "11"},  {68, "13"},  {69, "14"},  {72, "16"},
                              {75, "18"},  {76, "19"},  {77, "20"},  {80, "22"},  {83, "25"},  {84, "27"},  {85, "29"},
                              {88, "32"},  {91, "36"},  {92, "38"},  {93, "40"},  {96, "45"},  {99, "51"},  {100, "54"},
                              {101, "57"}, {104, "64"}, {107, "72"}, {108, "76"}, {109, "80"}, {112, "91"}};
constexpr Step speeds[] = {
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
constexpr Step isos[] = {{0, "Auto"},    {40, "6"},      {48, "12"},     {56, "25"},     {64, "50"},
                         {72, "100"},    {75, "125"},    {77, "160"},    {80, "200"},    {83, "250"},
                         {85, "320"},    {88, "400"},    {91, "500"},    {93, "640"},    {96, "800"},
                         {99, "1000"},   {101, "1250"},  {104, "1600"},  {107, "2000"},  {109, "2500"},
                         {112, "3200"},  {115, "4000"},  {117, "5000"},  {120, "6400"},  {123, "8000"},
                         {125, "10000"}, {128, "12800"}, {136, "25600"}, {144, "51200"}, {152, "102400"}};

// Thirds of a stop that bodies offer under the rounded word of the half beside them.
constexpr Step moreApertures[] = {{13, "1.2"}, {21, "1.8"}, {29, "2.5"}, {37, "3.5"}, {67, "13"}};
constexpr Step moreSpeeds[] = {{21, "20s"},  {29, "10s"},   {35, "6s"},   {69, "0.3s"},
                               {77, "1/6s"}, {83, "1/10s"}, {91, "1/20s"}};
constexpr Step moreIsos[] = {{131, "16000"}, {133, "20000"}, {139, "32000"}, {141, "40000"}};

struct Table {
    std::span<const Step> steps, more;
};

Table tableOf(const QString &name) {
    if (name == camera_param::aperture) return {apertures, moreApertures};
    if (name == camera_param::shutterSpeed) return {speeds, moreSpeeds};
    if (name == camera_param::iso) return {isos, moreIsos};
    return {};
}

} // namespace

quint32 camera_param::eosCode(const QString &name) {
    static const QHash<QString, quint32> codes{{aperture, 0xD101},     {shutterSpeed, 0xD102}, {iso, 0xD103},
                                               {whiteBalance, 0xD109}, {focus, 0xD108},        {kelvin, 0xD10A}};
    return codes.value(name);
}

std::vector<qint64> camera_param::fixedChoices(const QString &name) {
    if (name == whiteBalance) return {0, 1, 2, 3, 4, 5, 8, 9, 10};
    if (name == focus) return {0, 1, 2, 3};
    std::vector<qint64> codes;
    for (const Step &step : tableOf(name).steps)
        codes.push_back(step.code);
    return codes;
}

QString camera_param::wordFor(const QString &name, qint64 code) {
    const Table table = tableOf(name);
    for (const auto steps : {table.steps, table.more})
        if (const auto step = std::ranges::find(steps, code, &Step::code); step != steps.end()) return step->word;
    return {};
}

bool CameraParams::isAvailable() const {
    return std::ranges::any_of(settings.keyValueBegin(), settings.keyValueEnd(), [](const auto &setting) {
        return setting.first != camera_param::kelvin && setting.second.current.has_value();
    });
}
