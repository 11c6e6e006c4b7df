/*
 * Offers QML a form with an address and a port, and keeps the state of one attempt at a time. The
 * added() signal follows only when the driver has reported success.
 */
#pragma once

#include "cameras/ccapi_driver.h"
#include "core/locale_service.h"

#include <QtQml/qqmlregistration.h>

// The form that adds a Canon body on the Wi-Fi by its address.
class WifiCameraModel : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QString sampleAddress READ sampleAddress CONSTANT)
    Q_PROPERTY(int usualPort READ usualPort CONSTANT)
    Q_PROPERTY(bool connecting READ isConnecting NOTIFY changed)
    Q_PROPERTY(QString status READ status NOTIFY changed) // of the last attempt; empty: none
    Q_PROPERTY(Outcome outcome READ outcome NOTIFY changed)

public:
    // None stands both before the first attempt and while one runs, so connecting tells these two
    // apart.
    enum Outcome { None, Added, Failed };
    Q_ENUM(Outcome)

    WifiCameraModel(CanonCcapiDriver &cameras, const LocaleService &locale);

    // A sample to show, as is the port below. add() doesn't fall back on either and refuses an
    // empty field.
    QString sampleAddress() const { return "192.168.1.100"; }
    int usualPort() const { return 8080; }
    bool isConnecting() const { return connecting_; }
    const QString &status() const { return status_; }
    Outcome outcome() const { return outcome_; }

    Q_INVOKABLE void add(const QString &address, const QString &port);

signals:
    void changed();
    void added();

private:
    void say(Outcome outcome, const char *key, const QVariantMap &values = {});
    // Takes address as a copy, since it is needed beyond the call. The driver must live until the
    // wait ends.
    static QCoro::Task<> addNow(CanonCcapiDriver *cameras, QString address, int port, QPointer<WifiCameraModel> self);

    CanonCcapiDriver &cameras_;
    const LocaleService &locale_;
    bool connecting_ = false;
    QString status_;
    Outcome outcome_ = None;
};
