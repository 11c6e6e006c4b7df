#pragma once

#include <QDBusConnection>
#include <QDBusObjectPath>
#include <QObject>
#include <QTimer>
#include <chrono>

// Mounts the cards and sticks that are plugged in, so that people find them in a FileChooser. Desktops do so
// themselves, and a booth mostly has none. Read-only: nobody tells this booth before pulling a card.
class DiskMounter : public QObject {
    Q_OBJECT

public:
    // A desktop gets the first try.
    explicit DiskMounter(QDBusConnection bus = QDBusConnection::systemBus(),
                         std::chrono::milliseconds patience = std::chrono::seconds(3));

private slots:
    void diskCame(); // called by the bus

private:
    void look();
    void mount(const QDBusObjectPath &disk);

    QDBusConnection bus_;
    const std::chrono::milliseconds patience_;
    QTimer wait_; // a card announces itself in several parts
};

// What the service tells about each of its objects, by interface.
using DiskFacts = QMap<QString, QVariantMap>;
using KnownDisks = QMap<QDBusObjectPath, DiskFacts>;
Q_DECLARE_METATYPE(DiskFacts)
Q_DECLARE_METATYPE(KnownDisks)

void registerDiskFacts(); // before they travel over a bus

// Removable ones that nobody has mounted.
QList<QDBusObjectPath> disksToMount(const KnownDisks &disks);
