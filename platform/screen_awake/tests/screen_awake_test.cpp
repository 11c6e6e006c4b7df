/*
 * Plays the desktop's side of a screen saver service on the session bus, so that keepScreenAwake()
 * can be watched. The service must be registered before the call, or the request would find
 * nobody.
 */
#include "platform/screen_awake/screen_awake.h"
#include "testing/wait.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVirtualObject>
#include <gtest/gtest.h>

namespace {

struct Desktop : QDBusVirtualObject {
    QStringList asked;

    QString introspect(const QString &) const override { return {}; }
    bool handleMessage(const QDBusMessage &call, const QDBusConnection &bus) override {
        // Name and argument types run together: two strings sent to Inhibit end in "Inhibitss".
        asked << call.interface() + "." + call.member() + call.signature();
        // The caller gets the unsigned number 1 as its reply.
        return bus.send(call.createReply(1u));
    }
};

} // namespace

TEST(ScreenAwake, AsksTheDesktop) {
    Desktop desktop;
    QDBusConnection bus = QDBusConnection::connectToBus(QDBusConnection::SessionBus, "desktop");
    ASSERT_TRUE(bus.registerVirtualObject("/org/freedesktop/ScreenSaver", &desktop));
    ASSERT_TRUE(bus.registerService("org.freedesktop.ScreenSaver"));
    keepScreenAwake();
    EXPECT_TRUE(waitFor([&] { return !desktop.asked.isEmpty(); }));
    EXPECT_EQ(desktop.asked, QStringList{"org.freedesktop.ScreenSaver.Inhibitss"});
}
