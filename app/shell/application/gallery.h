#pragma once

#include "gallery/gallery_page_model.h"
#include "gallery/import_archive.h"
#include "gallery/photo_import.h"
#include "platform/disk_mounter/disk_mounter.h"
#include "shell/application/printing.h"
#include "shell/application/session.h"

// All finished prints, found, printed again and imported, for the operator and at the open booth.
struct GalleryRoom {
    GalleryRoom(Core &core, EventsRoom &events, PrintingRoom &printing, TemplateRoom &templates, BeautyRoom &beauty,
                AiRoom &ai, SessionRoom &session);

    DiskMounter cards; // which bring photos to import
    GalleryService service;
    GalleryPrinting prints;
    ImportArchive imports;
    PhotoImport import;
    Rebeauty rebeauty;
    StyledPrints styled;
};
