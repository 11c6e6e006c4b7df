/*
 * Runs the mounter against a played disk service and checks which disk it orders to mount and with
 * what options. The service has a connection of its own, so questions and answers travel as
 * between two programs; this needs a running session bus.
 */
#include "platform/disk_mounter/disk_mounter.h"
#include "testing/wait.h"

#include <QDBusArgument>
#include <QDBusMessage>
#include <QDBusVirtualObject>
#include <gtest/gtest.h>

namespace {

// The system's disk service, as far as the booth asks it.
class PlayedDisks : public QDBusVirtualObject {
public:
    QStringList mounted;

    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &message, const QDBusConnection &bus) override {
        const bool isOrder = message.member() == "Mount";
        // The options arrive packed. Anything but a map is left unread, so options would stay
        // empty and the check for "ro" would fail.
        if (isOrder && message.arguments()[0].value<QDBusArgument>().currentType() == QDBusArgument::MapType)
            options = qdbus_cast<QVariantMap>(message.arguments()[0]);
        if (isOrder) mounted << message.path();
        return bus.send(isOrder ? message.createReply("/media/card")
                                : message.createReply(QVariant::fromValue(disks())));
    }
    QVariantMap options;

private:
    KnownDisks disks() const {
        const auto disk = [](bool isSystem, const QByteArrayList &folders) {
            return DiskFacts{{"org.freedesktop.UDisks2.Block", {{"HintSystem", isSystem}}},
                             {"org.freedesktop.UDisks2.Filesystem", {{"MountPoints", QVariant::fromValue(folders)}}}};
        };
        // One disk for each case: own is ruled out by its system hint, stick by its mount point,
        // and card alone remains. HintIgnore is absent and so reads as false.
        return {{QDBusObjectPath("/org/freedesktop/UDisks2/own"), disk(true, {})},
                {QDBusObjectPath("/org/freedesktop/UDisks2/card"), disk(false, {})},
                {QDBusObjectPath("/org/freedesktop/UDisks2/stick"), disk(false, {"/media/stick"})}};
    }
};

} // namespace

TEST(DiskMounter, MountsWhatNobodyElseDoes) {
    registerDiskFacts();
    QDBusConnection bus = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "disks");
    ASSERT_TRUE(bus.isConnected());
    PlayedDisks disks;
    // With SubPath the calls to the disks below this path reach the same object.
    bus.registerVirtualObject("/org/freedesktop/UDisks2", &disks, QDBusConnection::SubPath);
    ASSERT_TRUE(bus.registerService("org.freedesktop.UDisks2"));
    const DiskMounter mounter(QDBusConnection::sessionBus(), std::chrono::milliseconds(1));
    ASSERT_TRUE(waitFor([&] { return !disks.mounted.isEmpty(); }));
    EXPECT_EQ(disks.mounted, QStringList{"/org/freedesktop/UDisks2/card"});
    EXPECT_EQ(disks.options["options"], "ro");
}
