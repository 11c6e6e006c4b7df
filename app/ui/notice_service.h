#pragma once

#include <QObject>
#include <QTimer>
#include <QVariantMap>
#include <QtQml/qqmlregistration.h>
#include <functional>

// The one notice that floats over the pages. Each has an audience: news for the operator wait while guests use the
// booth, and are then shown one after the other; the answer to a tap is for whoever tapped. Otherwise a new notice
// takes the place of the one on screen.
class NoticeService : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QString text READ text NOTIFY changed)
    Q_PROPERTY(bool forGuests READ isForGuests NOTIFY changed) // `text` is a key then, with values for its places
    Q_PROPERTY(QVariantMap values READ values NOTIFY changed)
    Q_PROPERTY(Tone tone READ tone NOTIFY changed)
    Q_PROPERTY(QString actionLabel READ actionLabel NOTIFY changed)

public:
    enum Tone { Success, Info, Problem };
    Q_ENUM(Tone)
    struct Action {
        QString label;
        std::function<void()> run;
    };

    // What came of a tap. It shows at once while the page on which the tap was made is in front, whoever uses the
    // booth: the open gallery is run by its hosts. Once that page has gone, it is news for the operator.
    class Answer {
    public:
        void success(const QString &text) const { show(text, Success); }
        void info(const QString &text) const { show(text, Info); }
        void problem(const QString &text) const { show(text, Problem); }
        void show(const QString &text, Tone tone, std::chrono::milliseconds time = std::chrono::seconds(3)) const;

    private:
        friend NoticeService;
        Answer(NoticeService &service) : service_(&service), page_(service.page_) {}

        NoticeService *service_;
        int page_;
    };

    NoticeService();

    QString text() const { return shown_.text; }
    bool isForGuests() const { return shown_.forGuests; }
    QVariantMap values() const { return shown_.values; }
    Tone tone() const { return shown_.tone; }
    QString actionLabel() const { return shown_.action.label; }

    // For the operator, who may read paths and reasons.
    void success(const QString &text) { show(text, Success); }
    void info(const QString &text) { show(text, Info); }
    void problem(const QString &text) { show(text, Problem); }
    void show(const QString &text, Tone tone, std::chrono::milliseconds time = std::chrono::seconds(3),
              Action action = {});
    // Of a thing that may stay wrong for hours, such as a full disk, only the latest word waits. Empty: it is well
    // again.
    void warn(const QString &thing, const QString &text);

    // For guests, at once: one sentence that helps them, by its key among the texts. Whoever has a word for both tells
    // the guests first, so that an operator at the booth reads his own.
    void tellGuests(const QString &key, Tone tone = Info, std::chrono::milliseconds time = std::chrono::seconds(3),
                    const QVariantMap &values = {});

    Answer answer() { return {*this}; } // asked for when the tap comes

    void setGuestsPresent(bool present);
    void setPage(int page); // which one is in front

    Q_INVOKABLE void act(); // the tap on the action; the notice goes

signals:
    void changed();

private:
    struct Notice {
        QString text; // empty: none
        Tone tone = Info;
        std::chrono::milliseconds time{};
        Action action = {};
        bool forGuests = false, hasWaited = false;
        QVariantMap values = {}; // for the places in a guests' text
        QString thing = {};      // see warn()
    };

    void tellOperator(const Notice &notice, bool isThere);
    void hideFromGuests();
    void present(const Notice &notice);
    void presentNext();

    Notice shown_;
    QList<Notice> waiting_; // the operator's
    bool guestsPresent_ = false;
    int page_ = 0;
    QTimer end_;
};
