#pragma once

#include "shell/application/core.h"

// The start page and the settings.
struct ConsoleRoom {
    explicit ConsoleRoom(Core &core);
};
