#pragma once

#include "shell/application/printing.h"
#include "shell/application/welcome.h"

// The start page and the settings.
struct ConsoleRoom {
    ConsoleRoom(Core &core, WelcomeRoom &welcome, CamerasRoom &cameras, PrintingRoom &printing);
};
