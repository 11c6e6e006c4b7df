#pragma once

#include <QProcess>

// A scripted Canon body on the Wi-Fi of this machine alone, as long as this object lives.
class WifiCamera {
public:
    explicit WifiCamera(const QString &photoFolder = {});
    ~WifiCamera();

    int port() const { return port_; }
    QString deviceKey() const { return QString("ccapi:127.0.0.1:%1").arg(port_); }

    void goWrong(const QString &how); // see FakeCanonWifi::hear
    int shots();                      // how often its shutter has opened

private:
    QByteArray readLine();

    QProcess program_;
    int port_ = 0, shots_ = 0;
};
