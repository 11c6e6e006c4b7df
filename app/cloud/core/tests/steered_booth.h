/*
 * Sets up a signed-in booth with a page that phones can steer, and plays the phones by asking the
 * server over a client of their own. A press goes from ask() to the server, from there to the
 * remote booth, and through the page's callbacks to perform(), which records it and moves one step
 * on. Tests change the page, the event and the mode directly, and the remote booth reads them
 * through its callbacks.
 */
#pragma once

#include "base/json.h"
#include "cloud/core/remote_booth.h"
#include "cloud/core/tests/booth.h"
#include "testing/wait.h"

#include <QTemporaryDir>
#include <QUuid>

inline QString newPressId() { return QUuid::createUuid().toString(QUuid::Id128); }

// A page whose every button leads to the next step.
struct SteeredPage : QObject {
    // The callbacks hold `this`, so the page has to outlive the remote booth they are given to.
    RemoteScreen screen() {
        return {[this] { return isInFront; }, [this] { return state(); },
                [this](const QJsonObject &command) { return perform(command); }};
    }
    QJsonObject state() const {
        return {{"phase", phase},
                {"title", title},
                {"scope", QString::number(step)},
                {"actions", actions},
                {"preview", "data:image/jpeg;base64," + QString::fromLatin1(picture.toBase64())}};
    }
    QCoro::Task<QString> perform(QJsonObject command) {
        done << command;
        // Checked here so that a press for another step fails whichever test is running.
        EXPECT_EQ(command["scope"], QString::number(step));
        // Counted before the refusal is thrown, so a refused press uses up its step too.
        ++step;
        if (command["action"] == "refuse") throw Problem("不可重拍");
        co_return QString("好");
    }

    bool isInFront = true;
    QString phase = "welcome", title;
    QJsonArray actions{"next", "refuse"};
    int step = 1;
    QByteArray picture = "\xff\xd8";
    QList<QJsonObject> done;
};

// A booth that phones steer, and the phones.
class SteeredBooth {
public:
    explicit SteeredBooth(RemoteBooth::Pace pace) {
        // Has to come before the booth is made, as its constructor already loads the config.
        qputenv("BOOTH_SERVER", server_.address().toUtf8());
        booth_ = std::make_unique<Booth>(server_, folder_.path());
        async::wait(booth_->account.signIn(server_.phone(), Secret(server_.password())));
        async::wait(booth_->machine.heartbeatAnew());
        // event_ is read anew at each call, so a test ends or changes the event by assigning to
        // it.
        remote_ = std::make_unique<RemoteBooth>(
            booth_->api, booth_->config, mode_, [this] { return event_; }, pace);
        remote_->add(&page_, page_.screen());
    }
    ~SteeredBooth() {
        // Ends what is on its way while remote_ and the page still live; the members go only after
        // this body.
        booth_->end();
        qunsetenv("BOOTH_SERVER");
    }

    QString token() {
        EXPECT_TRUE(waitFor([this] { return !remote_->link().isEmpty(); }));
        return remote_->link().fragment();
    }

    // What the maker's server tells a phone.
    QCoro::Task<QJsonObject> ask(QString what, QJsonObject body) {
        // `what` and `body` are taken by value, since the coroutine runs on after the caller's
        // temporaries are gone.
        const HttpRequest request{.method = "POST",
                                  .address = QUrl(server_.address() + "/api/remote-booth/phone/" + what),
                                  .headers = {{"Content-Type", "application/json"}},
                                  .body = json::compact(body),
                                  .limit = std::chrono::seconds(30)};
        auto sending = phone_.send(request);
        const HttpAnswer answer = co_await sending;
        // An answer that is no JSON object becomes an empty one, so callers can still read the
        // status, which replaces a field of that name.
        QJsonObject found = json::parseObject(answer.body).value_or(QJsonObject());
        found["status"] = answer.status;
        co_return found;
    }
    QJsonObject look(const QString &token) {
        return async::wait(ask("state", {{"token", token}, {"known", ""}, {"templates", ""}}));
    }
    QJsonObject press(const QString &token, const QString &action, int step, const QString &id = newPressId()) {
        return async::wait(
            ask("command", {{"token", token}, {"id", id}, {"action", action}, {"scope", QString::number(step)}}));
    }

    // Members die in reverse order: the remote booth first, then the booth and the page, and the
    // server last.
    MakerServer server_;
    QTemporaryDir folder_;
    AppModeHolder mode_;
    std::optional<RemoteBooth::Event> event_ = RemoteBooth::Event{"event-1", true};
    HttpClient phone_{server_.authority()};
    SteeredPage page_;
    std::unique_ptr<Booth> booth_;
    std::unique_ptr<RemoteBooth> remote_;
};
