#pragma once

#include "shell/application/templates.h"

// The pages on which the operator keeps and designs templates.
struct TemplateScreensRoom {
    TemplateScreensRoom(Core &core, EventsRoom &events, TemplateRoom &templates, PrintingRoom &printing);
};
