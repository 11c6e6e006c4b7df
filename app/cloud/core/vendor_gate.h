#pragma once

#include "platform/http_client/http_client.h"

#include <map>

// How long the server is left alone after so many failures in a row: 5, 10, 20 … up to 300 s.
std::chrono::seconds pauseAfter(int failures);

// A server is away. `cause` is the code of the failure that has just shown it; empty if the server was not even asked.
struct ServerAway : Problem {
    ServerAway(const QString &server, const QString &cause);
    QString cause;
};

// Notices when a server is away, so that nobody waits for it again and again: while it is, one request at a time tries
// whether it is back, and the others fail at once with the code `away`. Shooting and printing go on meanwhile.
class VendorGate : public QObject {
    Q_OBJECT

public:
    static constexpr const char *away = "server_away";
    using Clock = std::chrono::steady_clock;

    explicit VendorGate(std::function<Clock::time_point()> now = Clock::now) : now_(std::move(now)) {}

    // A part of the server may be too slow while all others answer.
    QCoro::Task<HttpAnswer> pass(QString server, std::function<QCoro::Task<HttpAnswer>()> send, QString part = {});
    void retryNow(const QString &server); // somebody has reached it

signals:
    void changed(); // a server went or came back

private:
    struct Health {
        int failures = 0;
        bool hasAnswered = false;
        QString lastFailure; // its code
        Clock::time_point nextTry = {};
        QFuture<void> trial; // one request at a time, until it has answered
    };

    void countFailure(const QString &server, Health &health, const Problem &problem);

    const std::function<Clock::time_point()> now_;
    std::map<QString, Health> servers_;
};
