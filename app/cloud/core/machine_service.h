#pragma once

#include "base/once.h"
#include "base/single_flight.h"
#include "cloud/core/account_service.h"

// This booth's own name at the maker's server, with the keys that prove it, and the heartbeat that tells the server of
// it every minute and learns which store it belongs to.
class MachineService : public QObject {
    Q_OBJECT

public:
    // What the booth tells of a store's events: "eventCount", "scheduleData" and "equipment".
    using Report = std::function<QJsonObject(const QString &store)>;

    MachineService(VendorApi &api, AccountService &account, SecureStore &secrets, AppConfig &config,
                   PreferencesStore &preferences, Report report);

    QCoro::Task<> start();         // now and every minute from then on
    QCoro::Task<> heartbeat();     // whoever asks while one runs waits for that one
    QCoro::Task<> heartbeatAnew(); // after a sign-in or with an open keyring: one that began before doesn't count

    // The store's booths, by their machines' ids, as the server has last named them; empty if it never has.
    const QSet<QString> &storeMachines() const { return storeMachines_; }

    // The booth's keys lie in a closed keyring: until somebody opens it, nothing reaches the store's cloud.
    bool waitsForKeyring() const { return waitsForKeyring_; }
    // The server's words if it takes this computer for another one. Then nothing does until somebody signs in here.
    const QString &refusal() const { return refusal_; }

signals:
    void named();            // the machine's id is known
    void cloudReady();       // from now on, or for another store: what has waited can go out
    void hindranceChanged(); // waitsForKeyring() or refusal()

private:
    QCoro::Task<> loadId();
    QCoro::Task<bool> loadKeys();
    QCoro::Task<> beat();
    QCoro::Task<> learn(QJsonObject answer, QString asked);
    void setHindrance(bool waitsForKeyring, const QString &refusal);

    VendorApi &api_;
    AccountService &account_;
    SecureStore &secrets_;
    AppConfig &config_;
    PreferencesStore &preferences_;
    const Report report_;
    async::Once loading_;
    SingleFlight<void> beating_;
    MachineKeys keys_;
    QSet<QString> storeMachines_;
    bool waitsForKeyring_ = false;
    QString refusal_;
    QTimer everyMinute_;
};
