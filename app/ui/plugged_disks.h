#pragma once

#include <QFile>
#include <QObject>
#include <QSocketNotifier>
#include <QStringList>

// The folders of sticks, cards and disks that are plugged in and mounted, and the word that any disk has come or gone.
class PluggedDisks : public QObject {
    Q_OBJECT

public:
    PluggedDisks();

    const QStringList &folders() const { return folders_; }

signals:
    void changed();

private:
    void read();

    QFile mounts_; // the system's table, which tells when it changes
    std::unique_ptr<QSocketNotifier> mountsChanged_;
    QStringList folders_;
};

// What the table says.
QStringList pluggedDisks(const QByteArray &mounts);
QString diskOf(const QString &path, const QByteArray &mounts); // by its folder; never waits for the disk itself
