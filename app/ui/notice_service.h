#pragma once

#include <QObject>
#include <QTimer>
#include <QVariantMap>
#include <QtQml/qqmlregistration.h>
#include <functional>

// The one notice that floats over the pages. Each has an audience: the operator's wait while guests use the booth, and
// are then shown one after the other. Otherwise a new notice takes the place of the one on screen.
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

    void setGuestsPresent(bool present);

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

    void tellOperator(const Notice &notice);
    void present(const Notice &notice);
    void presentNext();

    Notice shown_;
    QList<Notice> waiting_; // the operator's
    bool guestsPresent_ = false;
    QTimer end_;
};
