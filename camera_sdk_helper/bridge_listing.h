#pragma once

#include "camera_sdk_helper/bridge_state.h"

struct ListedCamera {
    std::string model, serial, firmware, port; // all but the model may be empty
    int32_t battery_level = -1;
};

// Asks the SDK for its cameras and makes the table of sessions anew; those that are open stay so. On the SDK's thread.
std::vector<ListedCamera> list_cameras();

// After a cable slipped, the SDK may list a camera twice. Which entries are real, in their order.
std::vector<bool> without_duplicates(const std::vector<ListedCamera> &cameras);

std::string text_property(EdsRef camera, uint32_t property); // empty when the camera doesn't tell

void soft_reset(); // forgets all sessions
