/*
 * Plays a camera that is driven over HTTP. Lines of text set it up, press its shutter or queue
 * faults, and each request first looks for a fault that fits its path. Reading requests are
 * answered from the settings, the card and the news; the others change this state. A photo reaches
 * the card only after a while, and polling then tells of it once.
 */
#include "platform/fake_wifi_cameras/fake_canon_wifi.h"

#include <QJsonDocument>
#include <QPointer>
#include <QTcpServer>
#include <QTimer>
#include <cstdio>

namespace {

const QString api = "/ccapi/ver100";
const QString card = "/contents/card1/100CANON/";

QByteArray textOf(const QJsonObject &object) { return QJsonDocument(object).toJson(QJsonDocument::Compact); }

QByteArray written(int status, const QByteArray &type, const QByteArray &body) {
    return "HTTP/1.1 " + QByteArray::number(status) + (status == 200 ? " OK" : " Refused") +
           "\r\nContent-Type: " + type + "\r\nContent-Length: " + QByteArray::number(body.size()) + "\r\n\r\n" + body;
}

} // namespace

// The port is remembered, so that leaveFor() can come back at the same one.
quint16 FakeCanonWifi::switchOn(quint16 port) { return port_ = listen(QHostAddress::LocalHost, port); }

// Any line that isn't one of the four settings or actions is a fault: part of a path, perhaps
// "times" and a count, then the action. "flip times 2 late 500" delays two live frames by 500 ms;
// "shutterbutton refuse 503 Device busy" refuses with that status and message. Returns false if
// the action is unknown.
bool FakeCanonWifi::hear(const QString &line) {
    QStringList words = line.simplified().split(' ');
    const auto number = [&](int place) { return words.value(place).toInt(); };
    if (words[0] == "raw") {
        raw_ = words.value(1);
    } else if (words[0] == "storing") {
        storing_ = number(1);
    } else if (words[0] == "away") {
        leaveFor(number(1));
    } else if (words[0] == "press") {
        shoot();
    } else {
        static const QStringList actions{"late", "silent", "lost", "short", "login", "refuse"};
        Fault fault{.piece = words.takeFirst()};
        if (words.value(0) == "times") {
            fault.times = number(1);
            words.remove(0, 2);
        }
        fault.action = words.value(0);
        fault.value = number(1);
        fault.text = words.mid(2).join(' ');
        if (!actions.contains(fault.action)) return false;
        faults_ << fault;
    }
    return true;
}

// The oldest fault whose piece occurs in the path is used up by one. It is copied first, because
// erasing it ends its life.
std::optional<FakeCanonWifi::Fault> FakeCanonWifi::takeFault(const QString &path) {
    for (auto fault = faults_.begin(); fault != faults_.end(); ++fault) {
        if (!path.contains(fault->piece)) continue;
        const Fault taken = *fault;
        if (--fault->times == 0) faults_.erase(fault);
        return taken;
    }
    return {};
}

void FakeCanonWifi::leaveFor(int milliseconds) {
    for (QTcpServer *server : servers()) {
        server->close();
        // Closing a server only stops new connections; those already accepted have to be cut one
        // by one.
        for (QTcpSocket *socket : server->findChildren<QTcpSocket *>())
            socket->abort();
        QTimer::singleShot(milliseconds, server, [this, server] { server->listen(QHostAddress::LocalHost, port_); });
    }
}

// True tells the server that the request is taken care of. With "silent" nothing is ever written,
// and the client is left waiting on an open connection.
bool FakeCanonWifi::handleRequest(const QHttpServerRequest &request, QTcpSocket *socket) {
    const auto fault = takeFault(request.url().path());
    const QString action = fault ? fault->action : QString();
    if (action == "silent") return true;
    Answer answer;
    if (action == "login")
        answer = {.body = "<html><body>Welcome to the hotel! Please sign in.</body></html>", .type = "text/html"};
    else if (action == "refuse")
        answer = {.status = fault->value, .body = textOf({{"message", fault->text}})};
    else
        answer = answerTo(request);

    const bool isFrame = request.url().path().endsWith("/flip");
    const int wait = action == "late" ? fault->value : isFrame ? 30 : 0; // so long a real body needs for a frame
    // The socket is the timer's context, so nothing is written once it has been deleted.
    QTimer::singleShot(wait, socket, [socket, action, answer] {
        const QByteArray bytes = written(answer.status, answer.type, answer.body);
        if (action == "lost") return socket->abort();
        // The header still promises the full length: of a body of 1000 bytes 500 are missing when
        // the connection ends.
        socket->write(action == "short" ? bytes.chopped(answer.body.size() / 2) : bytes);
        if (action == "short") socket->disconnectFromHost();
    });
    return true;
}

FakeCanonWifi::Answer FakeCanonWifi::answerTo(const QHttpServerRequest &request) {
    const QString path = request.url().path();
    if (!path.startsWith(api + '/')) return {.status = 404};
    // Keeps the slash in front, as the keys of card_ do.
    const QString what = path.mid(api.size());
    if (request.method() != QHttpServerRequest::Method::Get) return change(request, what);

    if (what == "/deviceinformation")
        return {.body = textOf({{"manufacturer", "Canon.Inc"},
                                {"productname", "Canon EOS R6"},
                                {"serialnumber", "SIMULATED-WIFI"},
                                {"firmwareversion", "1.8.2"}})};
    if (what == "/devicestatus/battery") return {.body = textOf({{"name", "LP-E6NH"}, {"level", "half"}})};
    if (what == "/event/polling") return {.body = textOf(news())};
    if (what == "/shooting/liveview/flip") {
        if (!isLive_) return {.status = 503, .body = textOf({{"message", "Live View not started"}})};
        return {.body = pictures_.liveFrame(asTaken), .type = "image/jpeg"};
    }
    if (what.startsWith("/shooting/settings/")) {
        const QJsonObject setting = settings_[what.section('/', -1)].toObject();
        return setting.isEmpty() ? Answer{.status = 404} : Answer{.body = textOf(setting)};
    }
    if (card_.contains(what)) return {.body = card_[what], .type = "image/jpeg"};
    return {.status = 404};
}

FakeCanonWifi::Answer FakeCanonWifi::change(const QHttpServerRequest &request, const QString &what) {
    // Until the photo is stored every change is refused, while reading, and so polling, still
    // works.
    if (isStoring_) return {.status = 503, .body = textOf({{"message", "During shooting or recording"}})};
    const QJsonObject wish = QJsonDocument::fromJson(request.body()).object();
    const Answer refusal{.status = 400, .body = textOf({{"message", "Invalid parameter"}})};
    // Either value of "af" will do, but it has to be there as a boolean.
    if (what == "/shooting/control/shutterbutton") return wish["af"].isBool() ? shoot() : refusal;
    if (what == "/shooting/liveview") {
        const QString size = wish["liveviewsize"].toString(), display = wish["cameradisplay"].toString();
        // Both fields are required, and both being "off" is refused. Live view then follows the
        // size alone.
        if (size.isEmpty() || display.isEmpty() || (size == "off" && display == "off")) return refusal;
        isLive_ = size != "off";
        return {};
    }
    const QString name = what.section('/', -1);
    QJsonObject setting = settings_[name].toObject();
    // Only a value that the setting lists under "ability" is taken.
    if (!what.startsWith("/shooting/settings/") || !setting["ability"].toArray().contains(wish["value"]))
        return refusal;
    setting["value"] = wish["value"];
    // Also put into the news, so the next polling reports the change.
    settings_[name] = news_[name] = setting;
    return {.body = textOf(wish)};
}

FakeCanonWifi::Answer FakeCanonWifi::shoot() {
    std::printf("shot %d\n", ++shots_);
    // Lets whoever reads the output see the shot at once, even through a pipe.
    std::fflush(stdout);
    isStoring_ = true;
    // The picture is made now and only put on the card after storing_ milliseconds.
    QTimer::singleShot(storing_, this, [this, photo = pictures_.shoot(asTaken)] { store(photo); });
    return {};
}

void FakeCanonWifi::store(QByteArray photo) {
    isStoring_ = false;
    const QString name = card + QString("IMG_%1").arg(shots_, 4, 10, QChar('0'));
    // Begins with what hasn't been fetched yet, so several photos between two pollings are all
    // reported.
    QJsonArray added = news_["addedcontents"].toArray();
    // "off" leaves only the JPEG, "only" leaves only the raw file, and any other word gives both.
    // Shot 7 becomes IMG_0007.
    if (raw_ != "off") {
        card_[name + ".CR3"] = "RAW";
        added << api + name + ".CR3";
    }
    if (raw_ != "only") {
        card_[name + ".JPG"] = photo;
        // Some bodies tell the whole address.
        added << (shots_ % 2 ? api + name + ".JPG" : "http://192.168.1.2:8080" + api + name + ".JPG");
    }
    news_["addedcontents"] = added;
}

// Hands the news over and empties it, so each item is told once; if that answer gets lost, its
// news is lost too.
QJsonObject FakeCanonWifi::news() { return std::exchange(news_, {}); }
