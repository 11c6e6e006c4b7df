#pragma once

#include "cloud/sync/event_reports.h"
#include "cloud/sync/event_sync.h"
#include "cloud/uploads/live_page.h"
#include "cloud/uploads/upload_backfill.h"
#include "cloud/uploads/upload_marks.h"
#include "cloud/uploads/upload_watch.h"
#include "shell/application/account.h"
#include "shell/application/printing.h"

// What the store's booths share: the events, what each has printed, and the photos in the cloud.
struct CloudRoom {
    CloudRoom(Core &core, AccountRoom &account, EventsRoom &events, PrintingRoom &printing);

    EventSync sync;
    EventReports reports;
    ObjectStorage storage;
    CloudUpload uploads;
    UploadWatch watch;
    UploadBackfill backfill;
    UploadMarks marks;
    LivePage livePage;

private:
    void addUploads(Core &core, AccountRoom &account, EventsRoom &events);
};
