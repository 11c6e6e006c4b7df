/*
 * Holds the parts that take in, work off, send away for retouching and sync a photographer's
 * photos; the constructor wires them to the other rooms and to the booth's start and end.
 */
#pragma once

#include "photographer/photographer_sync.h"
#include "photographer/retouch_exchange.h"
#include "photographer/upload_api.h"
#include "shell/application/album.h"
#include "shell/application/beauty.h"
#include "shell/application/cloud.h"
#include "shell/application/printing.h"
#include "ui/unread_list.h"

// Photos that a photographer shoots beside the booth come out of it, framed and retouched.
struct PhotographerRoom {
    PhotographerRoom(Core &core, EventsRoom &events, PrintingRoom &printing, TemplateRoom &templates,
                     BeautyRoom &beauty, AlbumRoom &album, AccountRoom &account, CloudRoom &cloud);

    // The order of declaration is the order of building: parts below are given parts above, so
    // none may move up past what it needs.
    JobStore jobs;
    const PhotographerPipeline::Services services;
    JobSettings settings;
    PhotographerPipeline pipeline;
    RetouchExchange retouching;
    PhotographerIngest ingest;
    PhotographerWatcher watcher;
    JobNumbers numbers;
    PhotographerUploadApi uploads;
    PhotographerSync sync;
    UnreadList troubles;

private:
    QCoro::Task<> openDoors();
};
