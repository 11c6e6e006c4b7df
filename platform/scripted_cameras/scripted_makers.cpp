/*
 * Chooses the class that plays a maker's camera by its exact lower-case name: "Nikon" gives null,
 * which the caller has to check for.
 */
#include "platform/scripted_cameras/scripted_makers.h"

std::shared_ptr<ScriptedCamera> makeScriptedCamera(const std::string &maker, ScriptedCamera::Setup setup) {
    if (maker == "nikon") return std::make_shared<ScriptedNikon>(std::move(setup));
    if (maker == "sony") return std::make_shared<ScriptedSony>(std::move(setup));
    if (maker == "fujifilm") return std::make_shared<ScriptedFujifilm>(std::move(setup));
    if (maker == "panasonic") return std::make_shared<ScriptedPanasonic>(std::move(setup));
    if (maker == "powershot") return std::make_shared<ScriptedPowerShot>(std::move(setup));
    return nullptr;
}
