#pragma once

#include "ai_styles/ai_style.h"
#include "events/event_service.h"
#include "gallery/gallery_item.h"
#include "session/composite_variants.h"
#include "templates/print_composer.h"

// A print with all that it takes to make it anew with other AI styles.
struct StyledPrint {
    std::optional<Template> design; // none: the print is the first photo by itself
    QList<QByteArray> photos;       // without any style
    PrintOptions options;
    AiFrames frames; // in styles, by their id; without a design by the photo's position
    QByteArray jpeg;
    QString folder = {};    // where its photos lie; empty in an import, which has none yet
    bool isChanged = false; // since it was opened
};

// Gives finished prints AI styles, frame by frame, and keeps the result beside the print as the guest got it.
class StyledPrints {
public:
    struct Services {
        AiStyle &styles;
        PrintComposer &composer;
        TemplateService &templates;
        EventService &events;
        EventFolders &folders;
        CompositeVariants &variants;
    };
    explicit StyledPrints(const Services &services) : services_(services) {}

    // Whether it is known what the print was made of; its photos may be gone all the same.
    bool canOpen(const GalleryItem &print) const;

    // `chosen` is the print itself or the one in styles that lies with its photos. If it has no styles, the batch's
    // print in styles is opened, which would be replaced. Throws with a message for people.
    QCoro::Task<StyledPrint> open(GalleryItem print, QString chosen);

    // Always from the photo as it was taken, never over an earlier style. No style: the photo itself.
    QCoro::Task<StyledPrint> restyle(StyledPrint print, QString frame, QString style);

    // In the place of the batch's print in styles, whoever made that one. The file that it is now.
    QCoro::Task<QString> keep(GalleryItem print, StyledPrint styled);

    bool isRunning() const { return running_ > 0; }

private:
    const Services services_;
    int running_ = 0;
};
