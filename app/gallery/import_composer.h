#pragma once

#include "beauty/beauty_service.h"
#include "beauty/beauty_settings.h"
#include "gallery/photo_import.h"
#include "gallery/styled_prints.h"

// Makes the prints of one import from its photos, as files in the import's folder. Whoever waits for one holds it: the
// page may go meanwhile.
class ImportComposer {
public:
    struct Services {
        PrintComposer &composer;
        BeautyService &beauty;
        const BeautySettings &settings;
    };
    // Without a design, each print is the photo itself.
    ImportComposer(const Services &services, std::optional<Template> design, QString eventId,
                   std::shared_ptr<QTemporaryDir> folder)
        : services_(services), design_(std::move(design)), eventId_(std::move(eventId)), folder_(std::move(folder)) {}

    // How all of them are made.
    struct Style {
        ImportTemplateLayer layer = ImportTemplateLayer::Original;
        bool isRetouched = false; // by the engine or not at all: then it throws
    };
    // The new print's file; the sheet's old one is gone then. Throws for a photo that can't be decoded. `number` is the
    // sheet's in this import.
    QCoro::Task<QString> make(ImportSheet sheet, int number, Style style);

    // The same print as AI styles need it.
    QCoro::Task<StyledPrint> open(ImportSheet sheet, int number, Style style) const;

private:
    QCoro::Task<QString> retouched(QString photo);
    PrintOptions optionsFor(const ImportSheet &sheet, int number, const Style &style) const;

    const Services services_;
    const std::optional<Template> design_;
    const QString eventId_;
    const std::shared_ptr<QTemporaryDir> folder_;
    QMap<QString, QString> retouched_; // by the photo
    QSet<QStringList> whole_;          // photos of a print that can all be decoded
    int prints_ = 0;                   // that were ever made
};
