#pragma once

#include "base/problem.h"

// The failures of a Canon EOS camera that programs tell apart. The others carry the code of what was asked for.
namespace EosProblem {
inline constexpr const char *silent = "CAMERA_SILENT";
inline constexpr const char *busy = "DEVICE_BUSY";                 // a moment later it may accept
inline constexpr const char *noLiveView = "LIVE_VIEW_UNSUPPORTED"; // this model shoots all the same
inline constexpr const char *takenBack = "SHOT_TAKEN_BACK";        // the shutter has not fired
} // namespace EosProblem

// The session ended, or something newer took the place of what was asked for.
struct ICCancelled : Problem {
    ICCancelled() : Problem("相机会话已变化，操作已取消", "SESSION_CHANGED") {}
};
