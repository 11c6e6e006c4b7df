#pragma once

#include <QProcess>

// The test program's own print server, made at the first use: see testing/with-cups.
class PrintServer {
public:
    static PrintServer &running();

    // A queue's folder: its printed pages, and the files that make it fail.
    QString folder(const QString &queue) const { return folder_ + "/" + queue; }

    // The pages of a queue that were printed under a title.
    int pagesTitled(const QString &queue, const QString &title) const;

    // What the printer was told with each page, in order.
    QList<QByteArray> pages(const QString &queue) const;

    // One more queue, from a printer's description: see testing/with-cups.
    bool addQueue(const QString &name, const QString &description);

    // A simulated DS620 as the queue "ds620"; the answer is the environment in which tintpress finds it.
    QStringList addDs620(const QStringList &settings = {});

    void stop(); // its jobs go on after the next start
    void start();

private:
    PrintServer();
    ~PrintServer();

    QProcess script_, restarted_;
    QString folder_;
};
