#pragma once

#include "gallery/gallery_printing.h"
#include "gallery/import_archive.h"
#include "gallery/offered_template.h"

#include <QTemporaryDir>

// One print of an import: the photos that go into it, as paths, and the print itself as soon as it is made.
struct ImportSheet {
    QStringList photos;
    QString print;                    // a file of its own, or the photo where there is no template
    QMap<int, PhotoFraming> framings; // as the operator moved the photos in their slots
    AiFrames frames = {};             // in AI styles
    QString key = ImportArchive::newKey();
};

struct ImportOrder {
    QList<ImportSheet> sheets;
    std::shared_ptr<QTemporaryDir> folder; // of the prints, until all are in the event
    QString eventId;                       // empty: that of today
    QString templateId;
    QString subject; // the template's name, or that of the one photo
    int copies = 0;  // to print; 0: none
    QList<PrinterProfile> printers;
    QString doneKey = {};    // of the word at the end, where it isn't the usual one
    PhotoMarks marks = {};   // of the photos as they were chosen
    QJsonObject design = {}; // the template as it is written
    ImportTemplateLayer layer = ImportTemplateLayer::Original;
};

// Brings an import's prints into their event, one after the other, and prints them if that was wished. It goes on when
// its page has gone.
class PhotoImport : public QObject {
    Q_OBJECT

public:
    PhotoImport(ImportArchive &archive, GalleryPrinting &printing) : archive_(archive), printing_(printing) {}

    // The answer tells what came of it.
    void start(ImportOrder order, NoticeService::Answer answer);
    QCoro::Task<> import(ImportOrder order, NoticeService::Answer answer); // the same for whoever waits for it
    int done() const { return done_; }
    int total() const { return total_; } // 0: nothing runs

signals:
    void changed();

private:
    struct Outcome {
        int stored = 0, printed = 0;
        GalleryPrinting::Ordered printing = GalleryPrinting::Ordered::No; // of all prints what is most worth a word
        QString problem, printProblem;
    };
    QCoro::Task<> run(ImportOrder order, NoticeService::Answer answer);
    void tellEnd(const ImportOrder &order, const Outcome &outcome, const NoticeService::Answer &answer);

    ImportArchive &archive_;
    GalleryPrinting &printing_;
    async::Chain runs_;
    int done_ = 0, total_ = 0;
};
