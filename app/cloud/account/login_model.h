#pragma once

#include "cloud/core/machine_service.h"
#include "core/locale_service.h"

#include <QtQml/qqmlregistration.h>

// The form with which the operator signs in to the store's account, or makes one. What is typed stands in the form.
class LoginModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(bool registering READ isRegistering WRITE setRegistering NOTIFY changed)
    Q_PROPERTY(bool busy READ isBusy NOTIFY changed)
    Q_PROPERTY(bool sendingCode READ isSendingCode NOTIFY changed)
    Q_PROPERTY(int codePause READ codePause NOTIFY changed) // seconds until another code can be asked for
    Q_PROPERTY(QString problem READ problem NOTIFY changed)

public:
    struct Services {
        AccountService &account;
        MachineService &machine;
        const LocaleService &locale;
    };
    explicit LoginModel(const Services &services);

    bool isRegistering() const { return registering_; }
    void setRegistering(bool registering);
    bool isBusy() const { return busy_; }
    bool isSendingCode() const { return sendingCode_; }
    int codePause() const { return codePause_; }
    QString problem() const { return problem_; }

    Q_INVOKABLE void sendCode(const QString &phone);
    // `typed`: phone, password, and to make an account also name, code and agreed.
    Q_INVOKABLE void submit(const QVariantMap &typed);
    Q_INVOKABLE QString documentText(const QString &id) const;

signals:
    void changed();
    void codeUnwanted(); // the other form is shown
    void signedIn();

private:
    QCoro::Task<> enter(QVariantMap typed);
    QCoro::Task<> askForCode(QString phone);
    void fail(const QString &problem);
    void countDown();

    const Services services_;
    bool registering_ = false, busy_ = false, sendingCode_ = false;
    int codePause_ = 0;
    QTimer second_;
    QString problem_;
};
