#pragma once

#include <QObject>
#include <QTimer>
#include <QtQml/qqmlregistration.h>
#include <functional>

// The one notice that floats over the pages. Services and view models tell here what the operator or guest should know.
class NoticeService : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_UNCREATABLE("made by the application")
    Q_PROPERTY(QString text READ text NOTIFY changed)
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

    QString text() const { return text_; }
    Tone tone() const { return tone_; }
    QString actionLabel() const { return action_.label; }

    void success(const QString &text) { show(text, Success); }
    void info(const QString &text) { show(text, Info); }
    void problem(const QString &text) { show(text, Problem); }
    void show(const QString &text, Tone tone, std::chrono::milliseconds time = std::chrono::seconds(3),
              Action action = {});

    Q_INVOKABLE void act(); // the tap on the action; the notice goes

signals:
    void changed();

private:
    QString text_;
    Tone tone_ = Info;
    Action action_;
    QTimer end_;
};
