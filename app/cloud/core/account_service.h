#pragma once

#include "base/chain.h"
#include "base/once.h"
#include "cloud/core/vendor_api.h"
#include "platform/secure_store/secure_store.h"

// The store's account: signs in, keeps the session in the keyring, and follows whether it still holds.
class AccountService : public QObject {
    Q_OBJECT

public:
    // `mark` is a file that says, as the settings do, that the booth is set up. If they are lost when there is no
    // internet, nobody could sign in anew.
    AccountService(VendorApi &api, SecureStore &secrets, PreferencesStore &preferences, QString mark);

    // Everybody who asks meanwhile waits for the same restoring; after a failure the next call tries anew.
    QCoro::Task<> load();

    // Somebody has signed in on this booth: it is set up, and stays open whatever happens to the session.
    bool isSetUp() const { return isSetUp_; }

    bool isSignedIn() const { return api_.isSignedIn(); }
    QString storeId() const { return isSignedIn() ? store_["storeId"].toString() : QString(); }
    QString storeName() const { return isSignedIn() ? store_["storeName"].toString() : QString(); }

    // They end when the session is saved, or throw what the operator must read.
    QCoro::Task<> signIn(QString phone, Secret password);
    QCoro::Task<> signUp(QString phone, Secret password, QString storeName, QString code);
    QCoro::Task<int> requestCode(QString phone); // by SMS; the seconds until the next one
    QCoro::Task<> signOut();

    // Asks the server whether the session still holds, and what the store is called. A keyring that hasn't answered yet
    // is asked for the session first.
    QCoro::Task<> refresh();

    // Opens the keyring, which may ask for its password: only while the operator is there.
    QCoro::Task<> unlockKeyring();

signals:
    void changed();
    void signedOutByServer();

private:
    QCoro::Task<> restore();
    void setUp();
    QCoro::Task<> readSession();
    QCoro::Task<> enter(VendorCall call);
    QCoro::Task<> followServer();
    QCoro::Task<> keepSession();
    QCoro::Task<> keepSessionNow();
    bool isKeyringBehind() const; // what it holds has ended, and isn't read any more
    void take(const QString &base, const Secret &token, const QJsonObject &store);

    VendorApi &api_;
    SecureStore &secrets_;
    PreferencesStore &preferences_;
    const QString mark_;
    async::Once loading_;
    async::Chain saves_;
    bool isSetUp_ = false;
    bool hasRead_ = false; // what session the keyring holds
    QString base_;         // of the session
    Secret token_;
    QJsonObject store_;
    int generation_ = 0; // grows with each sign-in and sign-out, so that an overtaken one notices it
};
