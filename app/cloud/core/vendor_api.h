#pragma once

#include "base/secret.h"
#include "cloud/core/vendor_gate.h"
#include "core/app_config.h"

#include <QJsonObject>
#include <QUrlQuery>

// One request to the maker's server, as its subject names it. Addresses, headers and tokens are VendorApi's.
struct VendorCall {
    QByteArray method = "GET";
    QString path; // "/api/events"
    QUrlQuery query = {};
    QJsonObject body = {}; // not with GET
    std::chrono::milliseconds limit = std::chrono::seconds(10);
    bool once = false;         // it makes something new each time, so it isn't repeated when the line breaks
    bool isSlow = false;       // if it takes too long, that says nothing about the server
    bool provesItself = false; // with this machine's own secret
    QString failure = {};      // what people read if the server refuses without a reason; may name the {status}
};

// Where people have signed in, and this booth's own name and keys at one server. Another server never gets them.
struct AccountSession {
    QString base;
    Secret token;
};
struct MachineKeys {
    QString id;
    QString base;
    Secret secret, token;
};

// Every conversation with the maker's server. A good answer is a JSON object; all else is a Problem: the server's own
// refusal with its words, or what has kept its answer away. Beside it stands a class for each subject, which names its
// requests and reads their answers.
class VendorApi : public QObject {
    Q_OBJECT

public:
    VendorApi(HttpClient &http, const AppConfig &config);

    // Without "/" at the end: BOOTH_SERVER for one run, else the operator's address, else the maker's.
    QString base() const;

    // For pages and files that the server names by path. Throws if that leads to another server.
    QUrl resolved(const QString &path) const;

    // As the people who have signed in. A session that the server doesn't know any more ends here.
    QCoro::Task<QJsonObject> askAsStore(VendorCall call);
    // With another token, or with none: to sign in.
    QCoro::Task<QJsonObject> askWith(Secret token, VendorCall call);
    // As this booth. While the server is away it fails at once with the code VendorGate::away.
    QCoro::Task<QJsonObject> askAsMachine(VendorCall call);
    QCoro::Task<QJsonObject> introduceMachine(VendorCall call); // the same with its secret, to get a token

    // Has the server's AI work on a picture, as this booth. That costs the store money and may take minutes, so it is
    // sent once and holds up nothing else. Any answer goes to the caller as it is.
    QCoro::Task<HttpAnswer> orderAsMachine(VendorCall call, QByteArray picture);

    // A file that only this booth's store may have, such as a picture in its album. The path is the server's own.
    QCoro::Task<QByteArray> readAsMachine(QString path);

    // What everybody may have, so no token goes along: lines as they come, and files. The path is the server's own.
    QCoro::Task<> listen(QString path, std::function<void(QByteArray)> heard, std::stop_token stop);
    QCoro::Task<> download(QString path, QString file, qint64 bytes, std::function<void(qint64)> progress,
                           std::stop_token stop);

    // The code of a Problem that is a refusal with this status.
    static QString refusalCode(int status);
    // The status with which the server has refused, or 0 if it was something else.
    static int refusalStatus(const Problem &problem);

    void setSession(const AccountSession &session) { session_ = session; }
    bool isSignedIn() const { return !sessionToken().isEmpty(); }
    void setMachine(const MachineKeys &machine) { machine_ = machine; }
    const QString &machineId() const { return machine_.id; }
    // The booth's own clock may be wrong.
    qint64 serverTime() const { return QDateTime::currentMSecsSinceEpoch() + behind_; }
    const QString &storeId() const { return config_.settings().vendorStoreId; } // the booth's

    // This booth shares events, prints and photos with its store: as the settings say, and right now.
    bool hasCloud() const;
    bool isCloudReady() const;

    // Changes with server, store, machine and its token. Whoever works for long checks it before it uses an answer.
    int connection();
    void checkConnection(int expected); // throws `connectionChanged`
    static constexpr const char *connectionChanged = "connection_changed";

    VendorGate gate;

signals:
    void sessionRefused(); // signed out by the server

private:
    using Headers = QList<std::pair<QByteArray, QByteArray>>;

    const Secret &sessionToken() const;
    const Secret &machineToken() const;
    Headers machineHeaders() const;
    void addMachine(QJsonObject &body) const;
    HttpRequest requestFor(const VendorCall &call, const Headers &headers) const;
    void learnTime(const HttpAnswer &answer);

    HttpClient &http_;
    const AppConfig &config_;
    const QString baseOfThisRun_;
    AccountSession session_;
    MachineKeys machine_;
    std::tuple<QString, QString, QString, Secret> connected_; // what connection_ stands for
    int connection_ = 0;
    qint64 behind_ = 0; // this machine's clock, in ms
};
