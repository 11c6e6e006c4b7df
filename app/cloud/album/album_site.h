#pragma once

#include "cloud/album/album_access.h"
#include "cloud/album/album_thumbnails.h"
#include "platform/http_server/http_server.h"

struct AlbumSession;

// Who has fetched what.
struct AlbumVisit {
    QString client; // its address
    QDateTime time;
    QString text;
};

// What the phones get, in many threads at once. It knows the booth only by the state that it was shown last.
class AlbumSite {
public:
    struct State {
        AlbumIndex index;
        AlbumAccess access;
        QHash<QString, QString> eventNames; // as the operator has them now, by id
    };

    explicit AlbumSite(const QString &thumbnailFolder) : thumbnails_(thumbnailFolder) {}

    void show(State state);
    WebAnswer answer(AlbumDoor door, const WebRequest &request);

    int countPhotos(const QString &name); // behind an address in the venue. Blocks

    QList<AlbumVisit> visits() const;                         // the latest, newest first
    bool takeVisited() { return isVisited_.exchange(false); } // somebody has opened a page since the last call
    int visitCount() const { return visitCount_; }

    // A photo that is gone or belongs to another session now. Nothing: all of them.
    void forgetSessions(const QString &photo = {});

private:
    using StatePointer = std::shared_ptr<const State>;
    struct Asked { // what an answer needs
        StatePointer state;
        AlbumDoor door;
        const WebRequest &request;
        QByteArray rest; // of the path, behind the route
    };
    struct SharedPhoto;
    struct Page { // and what the log says of it
        WebAnswer answer;
        QString visit = {};
    };
    struct KeptPage;

    WebAnswer route(const Asked &asked);
    Page home(const Asked &asked) const;
    WebAnswer eventPage(const Asked &asked);
    WebAnswer placePage(const Asked &asked);
    Page wholeEvent(const Asked &asked, const QString &name, const QString &id, const QList<AlbumSession> &sessions,
                    const QString &archive = {}) const;
    WebAnswer archive(const Asked &asked);
    AlbumAccess::Answer findPhoto(const Asked &asked);
    WebAnswer thumbnail(const Asked &asked);
    WebAnswer photo(const Asked &asked);

    WebAnswer keptPage(const Asked &asked, const QString &name, const std::function<Page()> &make);
    QList<SharedPhoto> photosOf(const State &state, const AlbumPlace &place);
    QList<AlbumSession> sessionsOf(const State &state, const AlbumPlace &place, const QString &address);
    BatchId sessionOf(const QString &photo);
    void log(const Asked &asked, const QString &text);

    AlbumThumbnails thumbnails_;
    const std::shared_ptr<void> archives_ = std::make_shared<char>(); // each that goes out has it, too

    mutable std::mutex mutex_; // guards what follows
    StatePointer state_ = std::make_shared<State>();
    QHash<QString, std::shared_ptr<KeptPage>> pages_; // of this state
    QHash<QString, BatchId> sessions_;                // of photos, by their paths: reading it takes a look at the disk
    QList<AlbumVisit> visits_;

    std::atomic<bool> isVisited_ = false;
    std::atomic<int> visitCount_ = 0;
};
