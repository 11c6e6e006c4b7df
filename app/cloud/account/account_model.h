/*
 * Offers the account page its values and actions. The getters read straight from the account
 * service and the API and keep no copy, so the page is up to date as soon as changed() makes it
 * read again. Signing in is left to the LoginModel it holds.
 */
#pragma once

#include "cloud/account/login_model.h"
#include "core/navigator.h"
#include "ui/notice_service.h"

// The account page: which store is signed in on this booth.
class AccountModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool signedIn READ isSignedIn NOTIFY changed)
    Q_PROPERTY(QString storeName READ storeName NOTIFY changed)
    Q_PROPERTY(QString storeId READ storeId NOTIFY changed)
    Q_PROPERTY(QString server READ server CONSTANT)
    Q_PROPERTY(QString machineId READ machineId NOTIFY changed) // empty until it is known
    Q_PROPERTY(LoginModel *login READ login CONSTANT)

public:
    AccountModel(const LoginModel::Services &services, const VendorApi &api, NoticeService &notices,
                 Navigator &navigator);

    bool isSignedIn() const { return services_.account.isSignedIn(); }
    QString storeName() const { return services_.account.storeName(); }
    QString storeId() const { return services_.account.storeId(); }
    // The host, with its port if the address names one, but neither scheme nor path.
    QString server() const { return QUrl(api_.base()).authority(); }
    QString machineId() const { return api_.machineId(); }
    // Points to a member, so it is valid as long as this model is.
    LoginModel *login() { return &login_; }

    Q_INVOKABLE void signOut();
    Q_INVOKABLE void copyMachineId();
    Q_INVOKABLE void back() { navigator_.replaceRoute("/settings"); }

signals:
    void changed();

private:
    const LoginModel::Services services_;
    // Held by reference, like the notices and the navigator: they have to outlive the model.
    const VendorApi &api_;
    NoticeService &notices_;
    Navigator &navigator_;
    LoginModel login_;
};
