#pragma once

#include "camera_control/camera_params.h"
#include "camera_control/param_plan.h"
#include "camera_control/scene_analysis.h"

#include <QtQml/qqmlregistration.h>

// What the operator allows when the camera is set up for a place. Codes as the camera has them.
struct CalibrationOptions {
    Q_GADGET
    QML_VALUE_TYPE(calibrationOptions)
    Q_PROPERTY(bool useFlash MEMBER useFlash)
    Q_PROPERTY(bool groupPriority MEMBER groupPriority)
    Q_PROPERTY(int isoCeiling MEMBER isoCeiling)
    Q_PROPERTY(int slowestShutter MEMBER slowestShutter)
    Q_PROPERTY(int flashSync MEMBER flashSync)
    Q_PROPERTY(bool autoWhiteBalance MEMBER autoWhiteBalance)
    Q_PROPERTY(bool greyCard MEMBER greyCard)
    Q_PROPERTY(bool keepFilm MEMBER keepFilm)

public:
    bool useFlash = false;
    bool groupPriority = true; // all people sharp: not wider than f/5.6, else f/4
    int isoCeiling = 112;      // ISO 3200
    int slowestShutter = 112;  // 1/125 s
    int flashSync = 112;       // the fastest speed that the flash takes

    // For one run only.
    bool autoWhiteBalance = true; // by the camera
    bool greyCard = false;        // one is in the picture
    bool keepFilm = true;         // on finished photos

    bool operator==(const CalibrationOptions &) const = default;
};

// The changes that bring the subject into the right light within these limits, at the least cost in noise, in the order
// in which they are applied. With flash, and a speed that it doesn't take, only that is mended. Pure.
QList<ParamStep> buildExposurePlan(const SceneAnalysis &scene, const CalibrationOptions &options,
                                   const CameraParams &params);

// How many stops a plan brings.
double deliveredStops(const QList<ParamStep> &plan, bool useFlash);

// A flash lights only part of the picture at this speed, or the speed is unknown.
bool isOutOfSync(const CalibrationOptions &options, std::optional<qint64> shutterSpeed);
