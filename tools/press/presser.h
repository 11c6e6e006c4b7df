#pragma once

#include "booth.h"
#include "controls.h"
#include "look.h"

#include <QFile>
#include <QJsonObject>

// A page and how a person comes to it.
struct Scene {
    QString name;
    AppMode mode = AppMode::admin;
    QString route;
    QStringList taps; // "NAME" taps it, "?NAME" waits for it, "*NAME:NEXT" taps it again and again until NEXT is there
};

// Presses everything on a page once, each time on the page opened anew, and what that opens in the same way. What came
// of it lies as a line for each press in OUT/records.
class Presser {
public:
    Presser(Booth &booth, const QString &out);

    // True if nothing is left to press. Else the booth is worn out, and another one goes on from OUT/ahead.
    bool walk(const Scene &scene);

private:
    using Path = QStringList; // the controls that were pressed to come here
    struct Press {
        Path path;
        QString key;
        int depth = 0;       // since its page has opened
        bool isLate = false; // it was not there the first time: earlier presses have changed the booth
    };

    bool comeTo(const Scene &scene, const Path &path);
    bool follow(const QString &step);
    void settle();
    std::optional<controls::Control> find(const QString &key);
    void tap(QPoint place);
    bool tap(const QString &key);
    void press(const Scene &scene, const Press &press);
    QStringList waitForChange(const Look &before);
    QJsonObject type(controls::Control &control);
    QString where() const;
    QString keepPicture(QImage picture, QPoint place) const;
    void write(QJsonObject record);

    bool claim(const controls::Control &control);
    void lookAhead(const Press &at, const QString &from, const QStringList &before);
    void keepAhead() const;
    bool readAhead();
    bool staysBusy();
    void leaveWaiting(const Scene &scene, const Press &at);

    Booth &booth_;
    QQuickWindow &window_;
    const QString out_;
    QFile records_, done_;
    QHash<QString, int> pressed_; // as in OUT/done
    QSet<QString> restless_;      // what moves by itself
    QList<Press> ahead_, late_;
    QString aheadFile_;
};
