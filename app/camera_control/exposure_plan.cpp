/*
 * Searches the settings that a camera offers for the combination that best makes up the stops a
 * scene is missing, and returns it as an ordered list of steps. Codes count eighths of a stop, so
 * a difference of 8 is one stop. A shutter speed that doesn't go with the flash is dealt with
 * first and alone. Otherwise the combinations within the operator's limits are priced and the
 * cheapest wins, and a white balance step may follow. Nothing here writes to a camera or keeps
 * state between calls.
 */
#include "camera_control/exposure_plan.h"

#include <algorithm>
#include <cmath>

using namespace camera_param;

namespace {

using Code = std::optional<qint64>;

constexpr double smallestChange = 0.25; // stops

// What the camera offers within the limits, or its present value when that is all there is.
std::vector<Code> candidates(const CameraParams &params, const QString &name, qint64 lowest, qint64 highest) {
    const Code present = params.value(name);
    std::vector<Code> codes;
    // A present value that is unknown or 0 isn't searched around: it stays the only candidate.
    if (present.value_or(0) > 0)
        for (const qint64 code : params.choices(name))
            if (code >= lowest && code <= highest) codes.emplace_back(code);
    std::ranges::sort(codes);
    codes.erase(std::ranges::unique(codes).begin(), codes.end());
    // Never empty, or the loops in exposureSteps would try nothing. The present value may lie
    // outside the limits here.
    if (codes.empty()) codes.push_back(present);
    return codes;
}

struct Exposure {
    Code av, tv, iso;
};

double stops(Code from, Code to) { return from && to ? double(*to - *from) / 8 : 0; }

struct Judgement {
    double cost, rest; // stops that are still missing
};

// A miss of more than 0.2 stops costs over 1000, so closeness comes before price. For one missing
// stop, ISO 96 to 104 costs 2 * 4 + 0.08 = 8.08, but shutter 120 to 112 at ISO 96 costs 2 * 3 +
// 0.32 = 6.32, so the slower shutter is taken.
Judgement judge(const Exposure &now, const Exposure &next, double target, bool useFlash) {
    const double av = stops(now.av, next.av), tv = stops(now.tv, next.tv), iso = stops(now.iso, next.iso);
    const double rest = std::abs(target - (-av - (useFlash ? 0 : tv) + iso));
    const double noise = next.iso.value_or(0) < 1 ? 0 : std::max(0.0, double(*next.iso - 72) / 8);
    const double cost = 2 * noise + 0.24 * std::abs(av) + 0.32 * std::abs(tv) + 0.08 * std::abs(iso);
    return {rest > 0.2 ? 1000 + 100 * rest + 0.01 * cost : cost, rest};
}

QList<ParamStep> changes(const Exposure &now, const Exposure &next) {
    const auto step = [](const QString &name, Code from, Code to) {
        return from && to && from != to ? QList<ParamStep>{{name, int(*from), int(*to)}} : QList<ParamStep>();
    };
    const auto sensitivity = step(iso, now.iso, next.iso);
    const auto light = step(aperture, now.av, next.av) + step(shutterSpeed, now.tv, next.tv);
    // ISO is lowered first or raised last, so the other two change while it is at the lower of its
    // two values.
    return next.iso < now.iso ? sensitivity + light : light + sensitivity;
}

QList<ParamStep> exposureSteps(double ev, const CalibrationOptions &options, const CameraParams &params) {
    const Exposure now{params.value(aperture), params.value(shutterSpeed), params.value(iso)};
    const double target = std::clamp(ev, -2.0, 2.0);
    const auto speeds =
        options.useFlash ? std::vector<Code>{now.tv} : candidates(params, shutterSpeed, options.slowestShutter, 136);
    const auto isos = candidates(params, iso, 72, std::clamp(options.isoCeiling, 72, 128));
    Exposure best = now;
    Judgement bestJudgement{std::numeric_limits<double>::infinity(), std::abs(target)};
    for (const Code av : candidates(params, aperture, options.groupPriority ? 48 : 40, 64))
        for (const Code tv : speeds)
            for (const Code sensitivity : isos) {
                const Exposure next{av, tv, sensitivity};
                const Judgement judgement = judge(now, next, target, options.useFlash);
                if (judgement.cost >= bestJudgement.cost) continue;
                best = next;
                bestJudgement = judgement;
            }
    // A plan must bring the subject more than 0.1 stops nearer, else the camera is left as it is.
    return bestJudgement.rest < std::abs(target) - 0.1 ? changes(now, best) : QList<ParamStep>();
}

// Expects a speed outside the limits; one inside them would be moved to the slowest. With limits
// 104 to 112, a present 120 goes to the fastest choice between them and 96 to the slowest.
QList<ParamStep> syncSteps(const CalibrationOptions &options, const CameraParams &params) {
    const Code present = params.value(shutterSpeed);
    if (!present) return {};
    std::vector<qint64> speeds;
    for (const qint64 code : params.choices(shutterSpeed))
        if (code >= options.slowestShutter && code <= options.flashSync) speeds.push_back(code);
    if (speeds.empty()) return {};
    const auto [slowest, fastest] = std::ranges::minmax(speeds);
    return {{shutterSpeed, int(*present), int(*present > options.flashSync ? fastest : slowest)}};
}

QList<ParamStep> whiteBalanceSteps(const SceneAnalysis &scene, const CalibrationOptions &options,
                                   const CameraParams &params) {
    const Code present = params.value(whiteBalance);
    const bool isOwnChoice = present == kelvinMode || present == 10;
    const bool isColoured = scene.greyCardIsGood && scene.colourNote != "scene_card_neutral";
    // Unless the operator asked for it, automatic white balance is proposed only when a good grey
    // card shows a cast, there is no flash and the present mode isn't one of those two.
    if (!options.autoWhiteBalance && (options.useFlash || isOwnChoice || !isColoured)) return {};
    const auto choices = params.choices(whiteBalance);
    if (!present || present == autoWhiteBalance || !std::ranges::count(choices, autoWhiteBalance)) return {};
    return {{whiteBalance, int(*present), autoWhiteBalance}};
}

} // namespace

bool isOutOfSync(const CalibrationOptions &options, std::optional<qint64> speed) {
    return options.useFlash && (!speed || speed > options.flashSync || speed < options.slowestShutter);
}

QList<ParamStep> buildExposurePlan(const SceneAnalysis &scene, const CalibrationOptions &options,
                                   const CameraParams &params) {
    if (isOutOfSync(options, params.value(shutterSpeed))) return syncSteps(options, params);
    QList<ParamStep> plan;
    const qint64 sensitivity = params.value(iso).value_or(0);
    // An unknown ISO reads as 0 and falls outside, so no exposure is planned from it.
    const bool isFixed = sensitivity >= 72 && sensitivity <= 152;
    if (!scene.needsRegion && std::abs(scene.ev) > smallestChange && isFixed)
        plan = exposureSteps(scene.ev, options, params);
    return plan + whiteBalanceSteps(scene, options, params);
}

// Higher ISO codes add light, higher aperture and shutter codes take it away: ISO 96 to 104 with
// aperture 56 to 48 gives 1 + 1 = 2 stops.
double deliveredStops(const QList<ParamStep> &plan, bool useFlash) {
    double sum = 0;
    for (const ParamStep &step : plan) {
        if (step.name == iso) sum += double(step.to - step.from) / 8;
        if (step.name == aperture || (step.name == shutterSpeed && !useFlash)) sum += double(step.from - step.to) / 8;
    }
    return sum;
}
