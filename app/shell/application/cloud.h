#pragma once

#include "cloud/event_reports.h"
#include "cloud/event_sync.h"
#include "shell/application/account.h"
#include "shell/application/printing.h"

// What the store's booths share: the events, and what each has printed.
struct CloudRoom {
    CloudRoom(Core &core, AccountRoom &account, EventsRoom &events, PrintingRoom &printing);

    EventSync sync;
    EventReports reports;
};
