#pragma once

#include "base/async.h"

#include <QDateTime>
#include <QDeadlineTimer>
#include <QMap>
#include <QTimer>

// Files that somebody else is still writing. It offers each one when two looks at it have seen the same, and again at
// ever longer intervals until it has been taken. A folder on a disk that hangs holds up no other one.
class SettlingFiles : public QObject {
public:
    struct Pace {
        std::chrono::milliseconds quiet{1500};     // a file that hasn't changed for so long is probably complete
        std::chrono::milliseconds longest{60'000}; // between two tries
        int triesBeforeNotice = 4;
    };
    // Gets the settled files of one folder, the oldest first.
    using Offer = std::function<QCoro::Task<>(QString folder, QStringList files)>;
    SettlingFiles(Pace pace, Offer offer);

    const Pace &pace() const { return pace_; }

    void add(const QStringList &files); // they have appeared or changed
    bool isSettled(const QString &file) const { return coming_.value(file).isSettled; }

    // What an offer ends with; without either of them the files are offered again soon.
    void taken(const QStringList &files);
    bool postpone(const QStringList &files); // true: it's time to tell somebody

private:
    struct Coming {
        qint64 size = -1;
        QDateTime changed;
        QDeadlineTimer next; // look
        int tries = 0;
        bool isSettled = false;
    };

    void wake();
    void check();
    QCoro::Task<> checkFolder(QString folder, QStringList files);

    const Pace pace_;
    const Offer offer_;
    QMap<QString, Coming> coming_;
    QSet<QString> busy_; // folders that are being looked at, or whose files are being taken
    QTimer timer_;
};
