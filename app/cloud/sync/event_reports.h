#pragma once

#include "cloud/core/event_owners.h"
#include "cloud/core/vendor_api.h"
#include "cloud/sync/print_comparison.h"
#include "events/event_service.h"
#include "printing/print_history_store.h"

#include <map>

// Tells the store what this booth has shot and printed at each event, and takes over what its other booths have
// printed there, so that all of them count the same. Other booths' prints are records here and nothing else.
class EventReports : public QObject {
    Q_OBJECT

public:
    // The folder keeps what the server has, for each event and server.
    EventReports(VendorApi &api, EventService &events, const EventOwners &owners, PrintHistoryStore &history,
                 QString folder);

    // In 3 s, so that changes which follow each other make one report.
    void reportSoon(const QString &eventId);
    void retryRefused(); // people have seen to it
    void reportRecent() { reportSince(QDateTime::currentDateTime().addDays(-30)); }
    void reportEvery() { reportSince(QDateTime::fromMSecsSinceEpoch(0)); } // old photos may just have gone up

    // False: it failed and comes again later, or there is nothing to report to.
    QCoro::Task<bool> report(QString eventId);

    QMap<QString, QString> refusals() const; // what the server says to events that it takes no reports of, by id

signals:
    void refusalsChanged();

private:
    using Clock = std::chrono::steady_clock;
    struct State {
        QJsonObject told; // the counters that the server has
        int failures = 0;
        Clock::time_point next = {};
        bool isRunning = false;
        QString refusal; // in the server's words; empty: it takes reports
        std::shared_ptr<KnownPrints> known;
    };

    // What has changed, and all that is going on. Of what has just ended, other booths still print.
    void reportSince(const QDateTime &oldest);
    State &stateOf(const QString &eventId);
    QCoro::Task<> reportAll();
    QCoro::Task<> exchange(Event event);
    QCoro::Task<> tellCounters(Event event, int connection);
    QCoro::Task<> send(QString eventId, PrintNews news, int connection);
    QCoro::Task<qint64> takeOver(Event event, PrintNews news, int connection); // its revision
    QList<PrintJob> newOnes(const QJsonArray &records, qsizetype first, const Event &event) const;
    void noteFailure(const QString &eventId, const Problem &problem);
    QString snapshotOf(const QString &eventId) const;

    VendorApi &api_;
    EventService &events_;
    const EventOwners &owners_;
    PrintHistoryStore &history_;
    const QString folder_;
    std::map<QString, State> states_;
    int connection_ = -1; // for which the states hold
    QSet<QString> wanted_;
    QTimer soon_, everyMinute_;
};
