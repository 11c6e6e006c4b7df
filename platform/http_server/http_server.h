#pragma once

#include <QByteArray>
#include <QHash>
#include <QList>
#include <QString>
#include <functional>
#include <memory>

struct WebRequest {
    QByteArray path; // as it came: percent-encoded, without its query
    QString client;  // the address that asks; a router or a tunnel may stand for many phones
    int door = 0;    // where it came in: the place in the server's list
    QByteArray method = "GET";
    QHash<QByteArray, QByteArray> query = {}; // decoded
    QByteArray token = {};                    // from the header "X-Photographer-Token"
    qint64 bodySize = 0;                      // as its head says; -1: it doesn't say how long it will be
};

// Of body, file and stream one counts.
struct WebAnswer {
    int status = 200;
    QList<std::pair<QByteArray, QByteArray>> headers = {};

    QByteArray body = {};
    QByteArray packed = {}; // the same by gzip(), for all who take it

    QString file = {}; // goes out from the disk, in parts if somebody asks for these; 404 if it can't be opened

    // Gives the next bytes, at least one; -1: it can't go on, and the phone sees that the answer broke off.
    std::function<qint64(char *place, qint64 room)> stream = {};
    qint64 streamSize = 0;
};

// Takes the body of one request as it comes. It is destroyed early if the line breaks off.
class WebUpload {
public:
    virtual ~WebUpload() = default;
    virtual void take(const char *bytes, qint64 size) = 0;
    virtual bool isRefused() const { return false; } // no more of it is read, and the answer's body goes out at once
    virtual WebAnswer answer() = 0;                  // all of it has come, or it is refused
};

QByteArray gzip(const QByteArray &text);

// Opens a file for an answer, as streams have to, under a number that the booth itself never needs, however many
// strangers come. -1: there is no such file.
int openForGuest(const QString &path, struct stat &facts);

// Answers strangers. Each connection has a thread of its own, so that a slow phone or a disk that hangs holds up nobody
// else; they run at low priority. No body of a request is read unless somebody receives it. Whoever is connected
// without asking for anything has to leave after a while, or at once when others need the place; how many come from one
// address doesn't matter.
class HttpServer {
public:
    struct Door {
        quint16 port = 0;     // 0: any that is free
        bool isLocal = false; // only programs on this machine find it
    };
    // Called in many threads at once, which have small stacks: pictures are read elsewhere. Must not throw.
    using Answering = std::function<WebAnswer(const WebRequest &)>;

    // For each request with a body, called like the other. Nothing: the body stays unread, and the request is answered.
    using Receiving = std::function<std::unique_ptr<WebUpload>(const WebRequest &)>;

    static constexpr const char *notOpened = "http_door_not_opened";

    // Throws a Problem with the code above if a port is taken or forbidden. There are places for 300 phones with six
    // connections each, or fewer where this machine allows the booth fewer open files.
    HttpServer(const QList<Door> &doors, Answering answer, Receiving receive = {}, size_t mostGuests = 1800);

    // Breaks off all answers and waits for the threads behind them, which a disk that hangs may keep: destroy it in a
    // worker.
    ~HttpServer();

    quint16 port(int door) const;

private:
    class Inside;
    const std::unique_ptr<Inside> inside_;
};
