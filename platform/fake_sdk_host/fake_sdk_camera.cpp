/*
 * Keeps a table of camera settings and turns their current values into the gain that pictures are
 * made with. Changes come in by name and are held against the options of each setting, and the
 * next photo or live frame follows them. The defaults are the neutral point: with them, the light
 * alone decides how bright a picture is.
 */
#include "platform/fake_sdk_host/fake_sdk_camera.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

// These numbers are also the option values that a client reads and sends back for "wb".
enum Balance { Auto, Daylight, Tungsten, Kelvin };

// The scale changes only the label: aperture 28 is shown as f/2.8 with a scale of 10, while the
// value stays 28.
static QList<std::pair<int, QString>> options(const QList<int> &values, const QString &label, double scale = 1) {
    QList<std::pair<int, QString>> options;
    for (const int value : values)
        options << std::pair(value, label.arg(value / scale));
    return options;
}

FakeSdkCamera::FakeSdkCamera(const QString &photoFolder, int firstNumber, const FakeEosLight &light)
    : pictures_(photoFolder, firstNumber), light_(light),
      parameters_{{"iso", 1, 400, options({100, 200, 400, 800, 1600, 3200, 6400}, "ISO %1")},
                  {"av", 2, 56, options({28, 40, 56, 80, 110}, "f/%1", 10)},
                  {"tv", 3, 125, options({30, 60, 125, 250}, "1/%1")},
                  {"wb", 4, Auto, {{Auto, "Auto"}, {Daylight, "Daylight"}, {Tungsten, "Tungsten"}, {Kelvin, "K"}}},
                  {"kelvin", 5, 5200, options({2800, 3200, 4000, 5200, 6500}, "%1 K")},
                  {"mode", 6, 1, {{1, "M"}}}} {}

// A setting with a single option, such as "mode", can't be written. The colour temperature can be
// only while the white balance is set to Kelvin.
bool FakeSdkCamera::isWritable(const Parameter &parameter) const {
    return parameter.options.size() > 1 && (parameter.name != "kelvin" || current("wb") == Kelvin);
}

// The name has to be in the table, since the result of the search is used unchecked.
int FakeSdkCamera::current(const QString &name) const {
    return std::ranges::find(parameters_, name, &Parameter::name)->current;
}

QJsonObject FakeSdkCamera::describe(const Parameter &parameter) const {
    QJsonArray options;
    for (const auto &[value, label] : parameter.options)
        options << QJsonObject{{"value", value}, {"label", label}};
    return {{"name", parameter.name},
            {"code", parameter.code},
            {"current", parameter.current},
            {"writable", isWritable(parameter)},
            {"options", options}};
}

QJsonArray FakeSdkCamera::parameters() const {
    QJsonArray all;
    for (const Parameter &parameter : parameters_)
        all << describe(parameter);
    return all;
}

// Returns the setting as it is afterwards, so a caller can tell from "current" whether the value
// was taken.
QJsonObject FakeSdkCamera::setParameter(const QString &name, int value) {
    const auto parameter = std::ranges::find(parameters_, name, &Parameter::name);
    if (parameter == parameters_.end() || !isWritable(*parameter)) throw std::runtime_error("this can't be set");
    const auto isOffered = [&](const auto &option) { return option.first == value; };
    if (std::ranges::any_of(parameter->options, isOffered)) parameter->current = value; // else it stays as it was
    return describe(*parameter);
}

FakeEosGain FakeSdkCamera::gain() const {
    // In stops: ISO 800 in place of 400 adds 1, 1/250 in place of 1/125 takes 1 away. The aperture
    // counts twice, because light goes with its square: f/2.8 in place of f/5.6 adds 2.
    const double stops = light_.stops + std::log2(current("iso") / 400.0) + 2 * std::log2(56.0 / current("av")) +
                         std::log2(125.0 / current("tv"));
    const int balance = current("wb");
    const int balancedFor = balance == Auto       ? light_.kelvin
                            : balance == Daylight ? 5200
                            : balance == Tungsten ? 3200
                                                  : current("kelvin");
    // With automatic balance both colours are the same and cancel out. Any other balance leaves
    // the cast of the lamp in the picture.
    const FakeEosGain lamp = colourOfLamp(light_.kelvin), white = colourOfLamp(balancedFor);
    FakeEosGain gain;
    for (size_t i = 0; i < gain.size(); ++i)
        gain[i] = std::exp2(stops) * lamp[i] / white[i];
    return gain;
}
