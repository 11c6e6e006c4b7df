#pragma once

#include "photographer/upload_api.h"
#include "shell/application/album.h"
#include "shell/application/beauty.h"
#include "shell/application/printing.h"

// Photos that a photographer shoots beside the booth come out of it, framed and retouched.
struct PhotographerRoom {
    PhotographerRoom(Core &core, EventsRoom &events, PrintingRoom &printing, TemplateRoom &templates,
                     BeautyRoom &beauty, AlbumRoom &album);

    JobStore jobs;
    const PhotographerPipeline::Services services;
    JobSettings settings;
    PhotographerPipeline pipeline;
    PhotographerIngest ingest;
    PhotographerWatcher watcher;
    JobNumbers numbers;
    PhotographerUploadApi uploads;
};
