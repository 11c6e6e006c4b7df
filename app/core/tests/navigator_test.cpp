#include "core/navigator.h"

#include "base/wait.h"

#include <gtest/gtest.h>

namespace {

struct NavigatorTest : testing::Test {
    AppModeHolder mode;
    Navigator navigator{mode};

    NavigatorTest() { navigator.setRoutes({"/dashboard", "/events", "/gallery", "/settings"}); }
    QStringList open() const {
        QStringList routes;
        for (const Navigator::Page &page : navigator.pages())
            routes << page.route;
        return routes;
    }
};

} // namespace

TEST_F(NavigatorTest, StacksReplacesAndReturnsToTheStart) {
    navigator.openRoute("/events");
    navigator.openRoute("/gallery", {{"event", 7}});
    EXPECT_EQ(navigator.pages().last().arguments["event"], 7);
    navigator.openRoute("/nowhere");
    navigator.replaceRoute("/settings");
    EXPECT_EQ(open(), (QStringList{"/events", "/settings"}));
    navigator.replaceRoute("/events"); // open already
    EXPECT_EQ(open(), QStringList{"/events"});
    navigator.closeTop();
    EXPECT_EQ(open(), QStringList{"/dashboard"}); // never an empty window

    mode.set(AppMode::admin);
    navigator.openRoute("/events");
    navigator.enterKioskHome();
    EXPECT_TRUE(mode.isKiosk());
    EXPECT_EQ(open(), QStringList{"/dashboard"});
}

TEST_F(NavigatorTest, TellsWhatAPageClosedWith) {
    const async::Shared<QVariant> answered(navigator.askRoute("/gallery"));
    navigator.closeTop(42);
    const async::Shared<QVariant> replaced(navigator.askRoute("/gallery"));
    navigator.replaceRoute("/events");
    const async::Shared<QVariant> open(navigator.askRoute("/gallery"));
    navigator.closeAll();
    ASSERT_TRUE(async::finishAll(std::chrono::seconds(5)));
    EXPECT_EQ(answered.future().result(), 42);
    EXPECT_FALSE(replaced.future().result().isValid());
    EXPECT_FALSE(open.future().result().isValid());
}
