/*
 * Declares the room for the operator's own pages, which draws on nearly all other rooms.
 */
#pragma once

#include "shell/application/album.h"
#include "shell/application/welcome.h"

// The start page with the workbench, the settings, and the log.
struct ConsoleRoom {
    // Holds references alone, so page handlers can copy it without copying a room; the rooms must
    // outlive those copies.
    struct Rooms {
        EventsRoom &events;
        TemplateRoom &templates;
        PrintingRoom &printing;
        CamerasRoom &cameras;
        SoundRoom &sounds;
        WelcomeRoom &welcome;
        PhoneRoom &phones;
        AlbumRoom &album;
    };
    ConsoleRoom(Core &core, const Rooms &rooms);

private:
    void addPages(Core &core, const Rooms &rooms);
    void addWorkbench(Core &core, const Rooms &rooms);
    void addSettings(Core &core, const Rooms &rooms);
    void addReset(Core &core);
};
