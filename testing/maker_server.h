#pragma once

#include <QJsonArray>
#include <QProcess>
#include <QStringList>
#include <QTemporaryDir>

// The maker's server, a real one on this machine, as long as this object lives. It can break its answers on order.
class MakerServer {
public:
    MakerServer();
    ~MakerServer();

    const QString &address() const { return address_; } // https://127.0.0.1:PORT
    const QString &authority() const { return authority_; }
    const QString &phone() const { return phone_; }
    const QString &password() const { return password_; }

    // The next answers to requests whose path begins so: "silence", "half" (and then silence), "cut" (in the middle),
    // "changed" (the last byte), "lost" (all is done, but nobody hears of it), "login-page" (of a hotel), "redirect" to
    // the target, or a status such as "503".
    void fault(const QString &path, const QString &kind, int times = 1, const QString &target = {});
    void heal() { call({"well"}); }

    // What has arrived: objects with method, path, headers and body.
    QJsonArray requests(const QString &path) { return call({"requests", path}).toArray(); }

    // What scripts/maker-server can ask the running one, such as {"sign-out", PHONE}.
    QJsonValue call(const QStringList &command);

    void stop(); // nobody answers at its address then
    void start();

private:
    QTemporaryDir folder_;
    QProcess server_;
    QString address_, authority_, phone_, password_;
};
