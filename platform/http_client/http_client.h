#pragma once

#include "base/async.h"

#include <QObject>
#include <QUrl>
#include <stop_token>

struct HttpRequest {
    QByteArray method = "GET";
    QUrl address;
    QList<std::pair<QByteArray, QByteArray>> headers = {};
    QByteArray body = {};
    std::chrono::milliseconds limit = std::chrono::seconds(10); // for the whole call; 0: none
    std::chrono::milliseconds silence = {};                     // the longest pause between two pieces; 0: any
    qint64 mostBytes = 16 << 20;                                // of the answer's body
    bool once = false;         // else it may arrive twice when the connection breaks before the answer
    bool alone = false;        // on a connection of its own, for what may take minutes
    std::stop_token stop = {}; // ends it early, from any thread
};

struct HttpAnswer {
    int status = 0;
    QList<std::pair<QByteArray, QByteArray>> headers = {};
    QByteArray body = {};
    QString reason = {}; // the server's words for the status

    QByteArray header(const QByteArray &name) const;
    bool isGood() const { return status >= 200 && status < 300; }
};

// Speaks HTTP with any server. A server's certificate is always checked, and no redirect is followed: whoever wants
// that takes the address from the answer and decides what the other server may know. An answer of any status is an
// answer; what isn't a whole one is a Problem with one of the codes below.
//
// Long transfers and event streams have connections and a thread of their own: Qt opens six to a server, and while
// long ones held them, every other call would wait.
class HttpClient : public QObject {
    Q_OBJECT

public:
    static constexpr const char *timedOut = "http_timed_out", *unreachable = "http_unreachable",
                                *untrusted = "http_untrusted", *tooLarge = "http_too_large", *stopped = "http_stopped";

    // A computer's proxy leads to the internet, but not to a device beside it.
    enum Way { ByProxy, Direct };

    // With a file of certificates (PEM), these authorities are trusted and no others.
    explicit HttpClient(const QString &authorities = {}, Way way = ByProxy);
    ~HttpClient() override;

    QCoro::Task<HttpAnswer> send(HttpRequest request);

    // The body of a good answer goes straight to a file, which is whole and safe on the disk at the end, or gone.
    // `progress` hears how many bytes there are, in the caller's thread.
    QCoro::Task<HttpAnswer> download(HttpRequest request, QString path, std::function<void(qint64)> progress = {});

    // Sends a file as the body, straight from the disk. `progress` hears how many bytes have left, in the caller's
    // thread.
    QCoro::Task<HttpAnswer> upload(HttpRequest request, QString path, std::function<void(qint64)> progress = {});

    // Gives each line of a good answer as it comes, in the caller's thread, until the server ends it or the caller
    // stops. `mostBytes` holds for a line.
    QCoro::Task<HttpAnswer> listen(HttpRequest request, std::function<void(QByteArray)> heard);

    // At the program's end: stops what runs, and whatever is asked later.
    void close() { closing_.request_stop(); }

private:
    class Lane;

    const std::unique_ptr<Lane> calls_, streams_, uploads_; // a disk that hangs holds up uploads only
    std::stop_source closing_;
};
