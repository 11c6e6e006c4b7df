/*
 * Asks the disk service over D-Bus for all it knows and orders a read-only mount of each file
 * system that is neither the system's own nor mounted yet. The start or a signal about new
 * interfaces sets a timer; when it runs out, the whole list is fetched, filtered and turned into
 * one order per disk. Questions and orders are asynchronous, so the event loop goes on meanwhile.
 */
#include "platform/disk_mounter/disk_mounter.h"

#include <QDBusMetaType>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDebug>

namespace {

const QString service = "org.freedesktop.UDisks2", root = "/org/freedesktop/UDisks2",
              fileSystem = "org.freedesktop.UDisks2.Filesystem", block = "org.freedesktop.UDisks2.Block",
              manager = "org.freedesktop.DBus.ObjectManager";

// Facts that came over the bus are still packed in a QDBusArgument, while a map built in the
// program holds the list itself.
QList<QByteArray> textsOf(const QVariant &value) {
    return value.canConvert<QDBusArgument>() ? qdbus_cast<QByteArrayList>(value.value<QDBusArgument>())
                                             : value.value<QByteArrayList>();
}

} // namespace

QList<QDBusObjectPath> disksToMount(const KnownDisks &disks) {
    QList<QDBusObjectPath> found;
    for (auto disk = disks.begin(); disk != disks.end(); ++disk) {
        const QVariantMap facts = disk->value(block);
        // A hint that is absent reads as false, so it does not keep a disk from being mounted.
        const bool isOurs =
            disk->contains(fileSystem) && !facts["HintSystem"].toBool() && !facts["HintIgnore"].toBool();
        if (isOurs && textsOf(disk->value(fileSystem)["MountPoints"]).isEmpty()) found << disk.key();
    }
    return found;
}

void registerDiskFacts() {
    qDBusRegisterMetaType<QByteArrayList>();
    qDBusRegisterMetaType<DiskFacts>();
    qDBusRegisterMetaType<KnownDisks>();
}

DiskMounter::DiskMounter(QDBusConnection bus, std::chrono::milliseconds patience)
    : bus_(std::move(bus)), patience_(patience) {
    registerDiskFacts();
    wait_.setSingleShot(true);
    connect(&wait_, &QTimer::timeout, this, &DiskMounter::look);
    if (!bus_.isConnected()) return;
    bus_.connect(service, root, manager, "InterfacesAdded", this, SLOT(diskCame()));
    // Disks plugged in before the start send no signal, so the first look is set off here.
    diskCame();
}

// Starting a running timer begins the wait anew: with 3 s, signals at 0, 1 and 2 s lead to a
// single look at 5 s.
void DiskMounter::diskCame() { wait_.start(patience_); }

void DiskMounter::look() {
    const auto question = QDBusMessage::createMethodCall(service, root, manager, "GetManagedObjects");
    auto *const answer = new QDBusPendingCallWatcher(bus_.asyncCall(question), this);
    connect(answer, &QDBusPendingCallWatcher::finished, this, [this, answer] {
        answer->deleteLater();
        const QDBusPendingReply<KnownDisks> disks = *answer;
        if (disks.isError()) return; // this machine has no such service
        for (const QDBusObjectPath &disk : disksToMount(disks.value()))
            mount(disk);
    });
}

void DiskMounter::mount(const QDBusObjectPath &disk) {
    auto order = QDBusMessage::createMethodCall(service, disk.path(), fileSystem, "Mount");
    // The service then refuses where it would otherwise ask somebody for a password.
    order << QVariantMap{{"options", "ro"}, {"auth.no_user_interaction", true}};
    auto *const answer = new QDBusPendingCallWatcher(bus_.asyncCall(order), this);
    connect(answer, &QDBusPendingCallWatcher::finished, this, [answer, disk] {
        answer->deleteLater();
        const QDBusPendingReply<QString> folder = *answer;
        if (folder.isError())
            qWarning().noquote() << "[磁盘] 无法挂载" << disk.path() << folder.error().message();
        else
            qInfo().noquote() << "[磁盘] 已挂载" << folder.value();
    });
}
