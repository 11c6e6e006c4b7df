#include "core/page_handle.h"

#include "base/wait.h"
#include "testing/wait.h"

#include <QTest>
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
    void goBack(const QVariant &result = {}) { navigator.close(navigator.pages().last().id, result); }
};

} // namespace

TEST_F(NavigatorTest, StacksReplacesAndReturnsToTheStart) {
    navigator.openRoute("/events");
    navigator.openRoute("/gallery", {{"event", 7}});
    EXPECT_EQ(navigator.pages().last().arguments["event"], 7);
    navigator.openRoute("/nowhere");
    navigator.setEntrance("/settings", [](const QVariantMap &) { return Navigator::Target{"/settings"}; });
    EXPECT_THROW(navigator.setEntrance("/settings", {}), std::logic_error);
    navigator.replaceRoute("/settings");
    EXPECT_EQ(open(), (QStringList{"/events", "/settings"}));
    navigator.replaceRoute("/events"); // open already
    EXPECT_EQ(open(), QStringList{"/events"});
    goBack();
    EXPECT_EQ(open(), QStringList{"/dashboard"}); // never an empty window

    mode.set(AppMode::admin);
    navigator.openRoute("/events");
    navigator.enterKioskHome();
    EXPECT_TRUE(mode.isKiosk());
    EXPECT_EQ(open(), QStringList{"/dashboard"});
}

TEST_F(NavigatorTest, TellsWhatAPageClosedWith) {
    const async::Shared<QVariant> answered(navigator.askRoute("/gallery"));
    goBack(42);
    const async::Shared<QVariant> replaced(navigator.askRoute("/gallery"));
    navigator.replaceRoute("/events");
    const async::Shared<QVariant> open(navigator.askRoute("/gallery"));
    navigator.closeAll();
    ASSERT_TRUE(async::finishAll(std::chrono::seconds(5)));
    EXPECT_EQ(answered.future().result(), 42);
    EXPECT_FALSE(replaced.future().result().isValid());
    EXPECT_FALSE(open.future().result().isValid());
}

TEST_F(NavigatorTest, AsksThePageBeforeItIsLeftByWhateverDoor) {
    const std::pair<const char *, std::function<void()>> doors[] = {
        {"back", [this] { goBack(); }},
        {"side panel", [this] { navigator.replaceRoute("/settings"); }},
        {"the way back to a page below", [this] { navigator.replaceRoute("/events"); }},
        {"guests", [this] { navigator.enterKioskHome(); }},
        {"exit", [this] { navigator.askAll([this] { navigator.closeAll(); }); }},
    };
    for (const auto &[name, door] : doors) {
        SCOPED_TRACE(name);
        mode.set(AppMode::admin);
        navigator.closeAll();
        navigator.openRoute("/events");
        navigator.openRoute("/gallery");
        PageHandle page(navigator, navigator.pages().last());
        std::function<void()> leave;
        int asked = 0;
        page.setQuestion([&](std::function<void()> answer) {
            ++asked;
            leave = std::move(answer);
        });
        const bool isExit = name == std::string("exit");
        if (isExit) navigator.openRoute("/settings"); // it covers the page, which must be seen when it asks
        EXPECT_EQ(page.isOnTop(), !isExit);
        door();
        door(); // an impatient finger
        EXPECT_EQ(asked, 2);
        EXPECT_TRUE(page.isOnTop());
        EXPECT_FALSE(mode.isKiosk());
        leave();
        EXPECT_FALSE(page.isOnTop());
        EXPECT_NE(navigator.currentRoute(), "/gallery");
        const QStringList now = open();
        leave(); // twice is once
        EXPECT_EQ(open(), now);
    }
}

TEST_F(NavigatorTest, APageThatStaysOpenAsksTheNextTimeAsWell) {
    navigator.openRoute("/gallery");
    PageHandle page(navigator, navigator.pages().last());
    int asked = 0, gone = 0;
    page.setQuestion([&](const std::function<void()> &leave) {
        ++asked;
        leave();
    });
    for (int time = 1; time <= 2; ++time) {
        navigator.askAll([&] { ++gone; }); // such as an update that can't be installed
        EXPECT_EQ(asked, time);
        EXPECT_EQ(gone, time);
    }
}

TEST_F(NavigatorTest, ACoveredPageRests) {
    navigator.openRoute("/events");
    const PageHandle page(navigator, navigator.pages().last());
    QObject model;
    int asked = 0;
    page.repeat(model, std::chrono::milliseconds(1), [&] { ++asked; });
    EXPECT_EQ(asked, 1);
    EXPECT_TRUE(waitFor([&] { return asked > 3; }));
    navigator.openRoute("/gallery");
    const int before = asked;
    QTest::qWait(20); // long enough for many turns
    EXPECT_EQ(asked, before);
    goBack();
    EXPECT_EQ(asked, before + 1);
}
