#pragma once

#include "base/single_flight.h"
#include "cloud/core/release_list.h"
#include "cloud/core/vendor_api.h"

// Knows whether a newer booth is out: the server tells at once, and is asked every 5 minutes. The operator may put a
// release off for a day.
class UpdateChecker : public QObject {
    Q_OBJECT

public:
    enum State { Unchecked, Checking, Current, Available, Failed };

    UpdateChecker(VendorApi &api, PreferencesStore &preferences, PresentBuild present);

    void start();
    QCoro::Task<> check(); // whoever asks meanwhile waits for the same one
    void checkIfDue();     // somebody has come back to the booth
    QCoro::Task<> putOff();

    State state() const { return state_; }
    bool askedAnotherServer() const { return !askedBase_.isEmpty() && askedBase_ != api_.base(); }
    std::optional<Release> newer() const; // the newest, if it is newer than this booth
    bool isPutOff() const;

signals:
    void changed();

private:
    struct Delay { // of one release at one server
        QString identity, base;
        QDateTime until;
    };

    void look();
    QCoro::Task<> checkNow();
    QCoro::Task<> loadDelay();
    void wakeAfterDelay();
    void set(State state);
    void keepListening();
    QCoro::Task<> listen();
    void hear(const QByteArray &line);
    QCoro::Task<> followNews(QString revision);

    VendorApi &api_;
    PreferencesStore &preferences_;
    const PresentBuild present_;
    SingleFlight<void> checking_;
    State state_ = Unchecked;
    std::optional<Release> newest_;
    QString askedBase_; // by the last check
    QElapsedTimer sinceDue_;
    QTimer soon_, often_;

    bool hasDelay_ = false;
    Delay delay_;
    QTimer delayEnds_;

    QString streamBase_, revision_;
    std::stop_source stream_;
    bool isListening_ = false;
    std::chrono::seconds pause_;
    QTimer reconnect_;
};
