#pragma once

#include "cloud/core/vendor_api.h"

// Where an event's guests send their blessings with their own phones, and how many have. Links that no browser should
// open are empty.
struct BlessingEntry {
    QUrl guests, wall, print;
    QString code;
    int videos = 0, tableCodes = 0, usedCodes = 0;
};

// What a guest has sent.
struct BlessingVideo {
    QString guest, table; // no table: the code for everybody
    QString time;
    int seconds = 0; // 0: unknown
    QUrl play, download;
};

struct TableCode {
    QString code, table;
    QUrl address;
};

// Guests' video blessings, which they record on pages of the maker's server. The booth keeps none of them.
class BlessingVideos {
public:
    // A count asks for hundreds of walls, so these have connections of their own: no other call waits behind them.
    BlessingVideos(VendorApi &api, HttpClient &wallConnections) : api_(api), walls_(wallConnections) {}

    // The server gets an entry for the event if it has none yet, and its name as it is now.
    QCoro::Task<BlessingEntry> entry(QString eventId, QString eventName);

    QCoro::Task<QList<TableCode>> tableCodes(QString eventId);
    struct MadeCodes {
        int made = 0, all = 0;
    };
    static constexpr int mostCodes = 200; // at once
    QCoro::Task<MadeCodes> makeTableCodes(QString eventId, int count, QString prefix);

    // Those that the server still keeps.
    QCoro::Task<QList<BlessingVideo>> wall(QString eventId);
    QUrl wallPage(const QString &eventId) const; // for people
    struct Counts {
        QHash<QString, int> videos; // by event, without those that have none
        int unread = 0;             // events
    };
    QCoro::Task<Counts> count(QStringList eventIds);

    void retryNow(); // people have asked for it, so a server that was away gets another chance

private:
    struct Counting;

    QCoro::Task<QJsonObject> ask(const char *name, VendorCall call);
    QCoro::Task<QList<BlessingVideo>> readWall(QString eventId);
    QCoro::Task<> countNext(std::shared_ptr<Counting> counting);
    QUrl link(const QJsonObject &record, QStringView key) const;

    VendorApi &api_;
    HttpClient &walls_;
};
