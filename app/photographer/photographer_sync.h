#pragma once

#include "base/once.h"
#include "base/single_flight.h"
#include "cloud/core/object_storage.h"
#include "photographer/cloud_delivery.h"
#include "photographer/photographer_ingest.h"

// Prints what a photographer sends to the store's cloud from elsewhere. A delivery counts as done only when the booth
// has its photos as jobs of its own, and is never read again then.
class PhotographerSync : public QObject {
    Q_OBJECT

public:
    struct Services {
        VendorApi &api;
        ObjectStorage &storage;
        const AppConfig &config;
        PreferencesStore &preferences;
        EventService &events;
        EventOfToday &today;
        TemplateService &templates;
        JobStore &jobs;
        PhotographerIngest &ingest;
        std::function<bool(const QString &group)> isOwn; // this booth has uploaded it
        std::function<QCoro::Task<>()> syncEvents;       // with the store's other booths
    };
    explicit PhotographerSync(const Services &services);

    QCoro::Task<> start(); // from now on it looks by itself
    QCoro::Task<> look();  // now; whoever asks while it does waits for that

    // For the operator.
    QCoro::Task<> retry(); // looks now, also for what rests
    const QString &status() const { return status_; }
    int found() const { return found_; } // deliveries that aren't done

    void stop() { isStopped_ = true; } // for the program's end

signals:
    void changed();
    void failed(const QString &message); // of a photo, which the operator should know of

private:
    struct Rest { // a delivery whose event or template isn't here yet
        QString reason, eventId, templateId;
        int tries = 0;
        QDeadlineTimer next;
    };
    struct Failure {
        int tries = 0;
        int ofPhotos = 0; // of these; it rests longer each time
        QDeadlineTimer next;
    };

    QCoro::Task<> loadDone();
    QCoro::Task<> readDone();
    QCoro::Task<> lookNow();
    QCoro::Task<bool> lookInCloud(); // false: there is nothing
    QCoro::Task<QSet<QString>> keysInCloud();
    QCoro::Task<QStringList> openOf(QSet<QString> keys) const;
    QCoro::Task<bool> tryOne(QString id); // true: that was work
    QCoro::Task<bool> takeOne(QString id);
    QCoro::Task<> takePhotos(QString id, CloudDelivery delivery);
    QCoro::Task<> takeGroup(PhotographerJob job, QStringList keys);
    QCoro::Task<QStringList> takeEach(PhotographerJob job, QStringList keys);
    QCoro::Task<QString> download(QString key, QString name);
    QCoro::Task<> joinStore(QStringList open);
    bool isDoneElsewhere(const QString &id, const CloudDelivery &delivery) const;
    void noteFailure(const QString &id, const Problem &problem);
    QCoro::Task<> fetchEvent(QString eventId);
    bool isForUs(const CloudDelivery &delivery) const;
    bool isWaiting(const Rest &rest) const;
    void rest(const QString &id, Rest rest);
    QCoro::Task<> saveDone();
    void setStatus(const QString &status);

    const Services services_;
    QSet<QString> done_;
    QSet<QString> others_; // for another store or machine
    QSet<QString> before_; // "store/delivery" that lay there when the booth came to the store, and "store/" for itself
    QMap<QString, Rest> resting_;
    QHash<QString, Failure> failures_;
    QHash<QString, QDeadlineTimer> fetched_; // events, with the time of the next try
    bool isListedWhole_ = false;             // the server tells all of the store's photos or none
    int connection_ = -1;                    // for which these hold
    QString status_;
    int found_ = 0;
    async::Once loading_;
    SingleFlight<void> looking_;
    QTimer timer_;
    bool isStopped_ = false;
};
