#pragma once

#include "beauty/beauty_service.h"
#include "gallery/offered_template.h"
#include "photos/composite_store.h"
#include "templates/print_composer.h"

// Makes a print anew from its untouched originals, with another retouching. The first one stays as it is: the new print
// has a batch of its own, which names the first, so that it can be edited again.
class Rebeauty {
public:
    struct Services {
        PhotoArchive &archive;
        PhotoNumbering &numbering;
        CompositeStore &composites;
        EventFolders &folders;
        KnownEvents &events;
        BeautyService &beauty;
        PrintComposer &composer;
    };
    explicit Rebeauty(const Services &services) : services_(services) {}

    struct Source {
        QStringList originals;          // the camera's photos, each in its slot; empty if they are gone
        std::optional<Template> design; // see designOf()
        PhotoPlacement placement;       // on that design
    };
    QCoro::Task<Source> sourceOf(GalleryItem print, std::optional<Template> today);

    struct Edit {
        GalleryItem print;
        QString eventName;
        QStringList originals;
        PhotoLook look;
        Template design;
        PhotoPlacement placement = {};
    };
    // Throws if the print can't be made or the event's album doesn't take it.
    QCoro::Task<> make(Edit edit);
    bool isRunning() const { return running_ > 0; }

private:
    void checkEvent(const QString &eventId) const; // throws when it has been deleted

    const Services services_;
    int running_ = 0;
};
