#pragma once

#include <QProcess>

// A scripted camera on the network of this machine alone, as long as this object lives: "canon-wifi" or "ptpip".
class WifiCamera {
public:
    explicit WifiCamera(const QString &photoFolder = {}, const QString &kind = "canon-wifi");
    ~WifiCamera();

    int port() const { return port_; }
    QString deviceKey() const { return QString("%1:127.0.0.1:%2").arg(scheme_).arg(port_); }

    void goWrong(const QString &how); // see FakeCanonWifi::hear
    int shots();                      // how often its shutter has opened

private:
    QByteArray readLine();

    const QString scheme_;
    QProcess program_;
    int port_ = 0, shots_ = 0;
};
