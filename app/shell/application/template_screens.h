#pragma once

#include "shell/application/templates.h"
#include "templates/ai_job_client.h"

// The pages on which the operator keeps and designs templates.
struct TemplateScreensRoom {
    TemplateScreensRoom(Core &core, AccountRoom &account, EventsRoom &events, TemplateRoom &templates,
                        PrintingRoom &printing);

    AiJobClient aiJobs;
};
