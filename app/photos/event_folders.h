#pragma once

#include "core/app_config.h"
#include "photos/event_folder.h"
#include "photos/known_events.h"
#include "photos/photo_search.h"
#include "platform/preferences/preferences_store.h"

// Where the photos of each event lie. New ones go below the root that the operator has set; if that can't be written,
// below the booth's own one, and `problem` says so. Readers go through all roots that were ever used.
class EventFolders : public QObject {
    Q_OBJECT

public:
    // A disk that takes longer than `diskPatience` counts as away. External ones wake up slowly.
    EventFolders(AppConfig &config, PreferencesStore &preferences, KnownEvents &events, const QString &dataFolder,
                 std::chrono::milliseconds diskPatience = std::chrono::seconds(10));
    std::chrono::milliseconds diskPatience() const { return diskPatience_; }

    PhotoRoot mainRoot() const;                  // where the operator wants new photos
    QCoro::Task<bool> setMainRoot(QString path); // empty: the usual place. False if that can't be saved
    QString fallback() const;                    // where they go if that can't be
    QStringList roots() const;                   // the current one first
    QList<PhotoRoot> knownRoots() const;         // the same, each with the disk on which it lay
    QStringList photoRoots() const;              // and the folders of finished prints: wherever photos have numbers

    // The folder for new photos of this event, made if there is none. Fails for a deleted event.
    QCoro::Task<QString> ensure(EventManifest event);
    // The same in the booth's own root, for photos whose folder has failed. The guests' photos come first: an event
    // that was deleted under them still gets them.
    QCoro::Task<QString> ensureFallback(EventManifest event, QString reason);

    // What an event names for its negatives or prints. Whoever writes there notes the disk, to know when it is away.
    PhotoRoot placeOf(const QString &folder) const;
    QList<PhotoRoot> knownPlaces() const; // those outside of the booth's data
    QCoro::Task<> notePlace(QString folder, QString disk);

    // What the operator must know about the places of new files.
    enum Place { Photos, Unsaved, Prints, Negatives };
    QStringList problems() const { return problems_.values(); }
    void setProblem(Place place, const QString &problem); // empty: all is well again

    // What a disk that hangs holds is left out.
    QCoro::Task<QList<FoundPhoto>> photosOf(QString eventId, QList<PhotoKind> kinds);

    // The ids of the events whose folders have this name, also of those that no list has.
    QCoro::Task<QStringList> eventsNamed(QString name);

    struct Album {
        QList<AlbumFolder> folders; // newest first
        QStringList missing;        // roots whose disk is away or hangs
    };
    QCoro::Task<Album> album(QList<PhotoKind> kinds);

    struct ShotCounts {
        QHash<QString, qint64> ofEvent;
        bool isComplete = true; // no disk is away
    };
    QCoro::Task<ShotCounts> countShots();

signals:
    void problemChanged(const QString &problem, Place place); // empty: all is well again

private:
    template <class Search> // for what lies below a root
    auto inEachRoot(Search search) -> QCoro::Task<QList<std::optional<std::invoke_result_t<Search, PhotoRoot>>>>;
    QString ownChoice() const; // empty: the usual place
    QStringList usedRoots() const;
    QString diskOf(const QString &root) const; // on which it lay; empty if it was never used
    QList<PhotoRoot> remembered(const QString &key) const;
    QCoro::Task<> remember(QString key, QString folder, QString disk);
    QCoro::Task<QString> ensureIn(EventManifest event, QList<PhotoRoot> roots, QString reason);

    AppConfig &config_;
    PreferencesStore &preferences_;
    KnownEvents &events_;
    QString dataFolder_;
    std::chrono::milliseconds diskPatience_;
    async::Chains making_; // by root: two guests of a new event must not get two folders
    QMap<Place, QString> problems_;
};
