#pragma once

#include <QHash>
#include <QProcess>
#include <QTemporaryDir>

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

// Photos that can be told apart, and which shot has got which of them: each belongs to one shot only.
class PhotosOfShots {
public:
    PhotosOfShots();
    QString folder() const { return folder_.path(); } // for the camera, which takes them in their order

    // What the camera has fired for this shot, and the photo that the shot got; empty: none yet.
    void add(const QString &shotId, int fired, const QByteArray &photo);
    void addLate(const QString &shotId, const QByteArray &photo);
    // Empty: each photo has gone to its own shot, and none is missing, if none may be.
    QString problem(bool mayMiss = false) const;

private:
    static constexpr int count = 40;

    QTemporaryDir folder_;
    QList<QByteArray> photos_;
    QStringList shots_, problems_; // the shots that fired, in their order
    QHash<QString, QByteArray> given_;
};
