#pragma once

#include "cloud/core/vendor_api.h"
#include "core/app_mode.h"

#include <QDeadlineTimer>
#include <QTimer>

// A guests' page as phones see and steer it. A command does what the page's own button does, and counts as a touch.
struct RemoteScreen {
    std::function<bool()> isInFront;
    // "phase", "scope" (the present step: what was pressed for another one is refused), "actions" (what can be pressed
    // now), "title", "message", "preview" and what the phase adds.
    std::function<QJsonObject()> state;
    // What the phone reads then. Throws a Problem if it can't be done.
    std::function<QCoro::Task<QString>(QJsonObject command)> perform;
};

// The last guests' prints. Their phones go on showing the latest until the next guests begin.
class LastResults {
public:
    void keep(std::function<QJsonObject()> result);
    void drop() { results_.clear(); }
    QJsonValue shownIn(const QString &phase); // null: nothing
    // What has become of the albums, for phones that kept their print when the next guests began. On a slow line that
    // is known some groups later.
    QJsonArray albumsForGone() const;

private:
    struct Result {
        std::function<QJsonObject()> state;
        QDeadlineTimer end;
    };
    std::vector<Result> results_;
    bool hasNextBegun_ = false;
};

// Lets guests steer the booth from their phones. The phones speak with the maker's server, and so does the booth: it
// says what its screen shows, and hears what was pressed. One link serves all groups of an event that begin on a phone.
class RemoteBooth : public QObject {
    Q_OBJECT

public:
    struct Event {
        QString id;
        bool mayPrint = false;
    };
    struct Pace {
        std::chrono::milliseconds between = std::chrono::milliseconds(900), afterFailure = std::chrono::seconds(8);
    };
    // `event`: the present one, if its guests may steer the booth.
    RemoteBooth(VendorApi &api, const AppConfig &config, const AppModeHolder &mode,
                std::function<std::optional<Event>()> event, Pace pace);

    void add(QObject *page, RemoteScreen screen); // as long as the page lives

    const QString &session() const { return session_; } // empty: there is no link
    bool isOpenFor(const QString &session) const { return !session.isEmpty() && session == session_; }
    bool mayPrint() const { return event_ && event_->mayPrint; }
    QUrl link() const { return isReached() ? link_ : QUrl(); } // what guests scan; empty while nobody could use it
    const QString &error() const { return error_; }            // why there is none, for the operator

    // What phones can choose from. Without its pictures it always gets there; with them it may be too much for the
    // line.
    void offerTemplates(const QJsonArray &templates, bool hasPictures);
    void keepResult(std::function<QJsonObject()> result) { // of guests who go home now
        results_.keep([result = std::move(result), group = group_] {
            QJsonObject told = result();
            told["group"] = group;
            return told;
        });
        isWelcoming_ = true; // the next ones may begin before a phone has seen the start page
    }

    // What phones see of a page that isn't theirs.
    static QJsonObject unavailable();

signals:
    void changed();
    void opened();                    // a new link: it knows no templates
    void shown(const QString &phase); // phones have the page in front

private:
    struct Page {
        QObject *owner;
        RemoteScreen screen;
    };
    struct Offer {
        QJsonArray templates;
        bool hasPictures = false, isSent = true;
    };

    void poll();
    void followEvent();
    void close();
    const RemoteScreen *inFront() const;
    QCoro::Task<> talk();
    QCoro::Task<> open();
    QCoro::Task<> sync(QJsonObject state);
    QCoro::Task<QJsonObject> ask(QString what, QJsonObject body, bool isSlow = false);
    void run(const QJsonObject &command);
    QCoro::Task<> answer(QJsonObject command);
    QCoro::Task<QString> perform(QJsonObject command);
    void fail(const Problem &problem);
    bool isReached() const { return !heard_.hasExpired(); }

    VendorApi &api_;
    const AppConfig &config_;
    const AppModeHolder &mode_;
    const std::function<std::optional<Event>()> findEvent_;
    const Pace pace_;
    std::vector<Page> pages_;
    QTimer timer_;

    std::optional<Event> event_;
    QStringList key_; // whose link it is: when it changes, the link ends
    QString session_;
    QUrl link_;
    int run_ = 0; // raised with each end of a link: what an older one still does changes nothing
    bool isTalking_ = false;
    QDeadlineTimer heard_{0}, rest_{0};
    QString error_;

    int group_ = 0; // of guests, so that a phone knows whether its own are still at the booth
    bool isWelcoming_ = false;

    Offer offer_;
    LastResults results_;
    QHash<QString, QJsonObject> answers_; // to the commands of this link; empty while one runs
    QHash<QString, QJsonObject> unheard_; // those that the server doesn't know yet
};
