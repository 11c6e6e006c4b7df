#pragma once

#include "base/single_flight.h"
#include "events/event_service.h"
#include "gallery/gallery_scan.h"
#include "photos/composite_store.h"
#include "printing/printer_service.h"
#include "ui/plugged_disks.h"

// The one list of all finished prints, which pages show filtered. The files are the truth: it scans their folders in
// threads of their own, remembers what it read in `cacheFile`, and between scans follows what the booth does itself.
class GalleryService : public QObject {
    Q_OBJECT

public:
    GalleryService(EventService &events, EventFolders &folders, CompositeStore &composites, GallerySidecars &sidecars,
                   PrintHistoryStore &history, QString cacheFile);

    const GalleryItems &prints() const { return prints_; } // in no order
    bool isLoading() const { return isLoading_; }          // there may be more than is known yet

    // Asks the disk what has changed. The first time, the list from before the start is there at once.
    QCoro::Task<> refresh();
    QCoro::Task<> readAnew(); // trusts nothing that was read before

    GalleryItemRef find(const QString &path) const;
    // The print with this number in the event, as it stands in a print record.
    GalleryItemRef findNumber(const QString &eventId, const QString &number) const;

    bool isListed(const GalleryItem &print) const { return !events_.isDeleted(print.eventId); }
    int printCount(const GalleryItem &print) const;
    QCoro::Task<bool> setPrintCount(QString path, int count) { return sidecars_.setPrintedCount(path, count); }
    struct Marked {
        int wanted = 0;  // 0: all have been printed
        int written = 0; // fewer if a disk refuses them
    };
    // Marks so many of the event's unprinted photos as printed. Its record says how many prints there were, but not of
    // which photos: the newest ones are the best guess.
    QCoro::Task<Marked> markPrinted(QString eventId, qint64 prints);
    void countPrintsOf(PrinterService &printers); // at the print that they were ordered for, when they are on paper

    // A mark in the list as it is loaded; nothing keeps it.
    bool isFavourite(const GalleryItem &print) const { return favourites_.contains(print.path()); }
    void toggleFavourite(const QString &path);

signals:
    void reset(); // much has changed
    void changed(const GalleryItemRef &before,
                 const GalleryItemRef &now);                      // one of them is null for a new or lost print
    void codeAsked(const QString &eventId, const BatchId &batch); // that leads to these photos on a phone

private:
    QCoro::Task<> scan(bool everything);
    QCoro::Task<> showRemembered();
    QCoro::Task<> show(ScannedFolders folders, bool isWhole);
    QCoro::Task<> lookAgain();
    QCoro::Task<> follow(QString path);
    void followPrint(const QString &path);
    QCoro::Task<> count(PrintJob job);
    QString fileOf(const PrintJob &job) const;
    QList<GalleryPlace> places() const;

    EventService &events_;
    EventFolders &folders_;
    GallerySidecars &sidecars_;
    PrintHistoryStore &history_;
    const QString cacheFile_;
    PluggedDisks disks_;
    ScannedFolders scanned_;
    GalleryItems prints_;
    bool hasList_ = false, isLoading_ = true;
    QSet<QString> touched_; // while a scan runs, which may have seen them as they were before
    QSet<QString> favourites_;
    SingleFlight<void> scans_;
    async::Chains follows_; // by path
};
