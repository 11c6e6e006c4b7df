#pragma once

#include "camera_sdk_helper/eds_api.h"

#include <memory>

// An object of the SDK that is released with its owner.
struct ReleaseObject {
    void operator()(EdsObject *object) const;
};
using Reference = std::unique_ptr<EdsObject, ReleaseObject>;

// For functions that write a new one to their last parameter: code = make(list, sdk().EdsGetCameraList).
template <class Function, class... Arguments>
uint32_t make(Reference &made, Function function, Arguments... arguments) {
    EdsRef object = nullptr;
    const uint32_t code = function(arguments..., &object);
    made.reset(code == 0 ? object : nullptr);
    return code;
}
