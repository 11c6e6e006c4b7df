#pragma once

#include <QJsonArray>
#include <QProcess>
#include <QStringList>
#include <QTemporaryDir>

// The maker's server, a real one on this machine, as long as this object lives. It can break its answers on order.
class MakerServer {
public:
    enum Network { Breakable, Plain }; // only a breakable one knows the orders below; a plain one is faster
    explicit MakerServer(Network network = Breakable);
    // One that another process runs, by what that one was told().
    explicit MakerServer(const QStringList &told) { learn(told); }
    ~MakerServer();

    QStringList told() const { return {address_, authority_, storage_, phone_, password_}; }

    const QString &address() const { return address_; } // https://127.0.0.1:PORT
    const QString &authority() const { return authority_; }
    const QString &storage() const { return storage_; } // everybody may read its objects below this address
    const QString &phone() const { return phone_; }
    const QString &password() const { return password_; }

    // The next answers to requests whose path begins so: "silence", "half" (and then silence), "cut" (in the middle),
    // "changed" (the last byte), "lost" (all is done, but nobody hears of it), "login-page" (of a hotel), "redirect" to
    // the target, or a status such as "503".
    void fault(const QString &path, const QString &kind, int times = 1, const QString &target = {});
    void heal() { call({"well"}); }

    // The line between booths and the storage: "good", "down", "login-page", "slow" (so many bytes a second for each
    // upload) or "cut" (after so many).
    void line(const QString &kind, int amount = 0) { call({"line", kind, QString::number(amount)}); }

    // How long the storage takes what the server has signed from now on.
    void signFor(int seconds) { call({"lifetime", QString::number(seconds)}); }

    // What has arrived: objects with method, path, headers and body.
    QJsonArray requests(const QString &path) { return call({"requests", path}).toArray(); }

    // What scripts/maker-server can ask the running one, such as {"sign-out", PHONE}.
    QJsonValue call(const QStringList &command);

    void stop(); // nobody answers at its address then
    void start();

private:
    void learn(const QStringList &told);

    const Network network_ = Plain;
    QTemporaryDir folder_;
    QProcess server_;
    QString address_, authority_, storage_, phone_, password_;
};
