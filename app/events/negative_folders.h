#pragma once

#include "events/event_service.h"
#include "photos/photo_archive.h"

// Keeps the camera's photos also in the folder that their event names for them, from where operators hand them over;
// one that is named late gets the earlier ones, too. On the same disk this takes no room; the usual folder always lies
// on that of the photos. Trouble becomes one of the folders' problems until no photo is missing any more, also over
// restarts; the archive has all of them. What the operator chose may be a couple's stick, though: nothing is
// left over for the next couple's.
class NegativeFolders : public QObject {
public:
    NegativeFolders(PreferencesStore &preferences, EventService &events, EventFolders &folders, PhotoArchive &archive);

private:
    QCoro::Task<> rememberMissing();
    bool isLate(const SavedPhoto &photo) const;
    void giveUpLate(const QString &chosen = {}); // but nothing of an event whose folder was just named
    void copyMissing();
    QCoro::Task<> copyMissingOf(QString eventId);
    void copy(const SavedPhoto &photo);
    QCoro::Task<> copyInTurn(SavedPhoto photo);
    void follow();
    QCoro::Task<> fill(QString eventId);
    QString folderOf(const QString &eventId) const;
    bool isUsual(const PhotoRoot &folder) const;
    QCoro::Task<> moveFolder(QString eventId, QString from, QString to);
    QCoro::Task<> copyNow(SavedPhoto photo, QString folder, QString name);
    void setMissing(const QString &name, const std::optional<SavedPhoto> &photo);
    void settle();

    PreferencesStore &preferences_;
    EventService &events_;
    EventFolders &folders_;
    async::Chains copies_; // by folder: a rejected shot must not come after the one that replaced it
    int running_ = 0;
    bool isTold_ = false;
    QMap<QString, QString> givenUp_;    // by event: what the operator must know of photos that aren't tried any more
    QMap<QString, SavedPhoto> missing_; // by name; a folder, the event's former one, stands for all of its photos
    QHash<QString, QString> failed_;    // by event: the one of them that was tried last
    QHash<QString, QString> known_;     // the events' folders
    QSet<QString> filling_;             // those of these events
    QTimer retry_;                      // their disk may be back
};
