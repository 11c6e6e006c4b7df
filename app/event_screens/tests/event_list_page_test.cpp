#include "event_screens/event_list_model.h"
#include "testing/page.h"

#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

struct EventListPageTest : testing::Test {
    QTemporaryDir folder;
    PreferencesStore preferences{folder.filePath("preferences.sqlite")};
    AppConfig config{preferences};
    EventService events{preferences, folder.path()};
    EventFolders folders{config, preferences, events, folder.path()};
    NoticeService notices;
    AppModeHolder mode;
    Navigator navigator{mode};
    std::unique_ptr<EventListModel> model;
    QQuickView view;

    ~EventListPageTest() override { async::finishAll(5s); }
    void open() {
        model = std::make_unique<EventListModel>(events, folders, notices, navigator);
        ASSERT_TRUE(page::open(view, "EventScreens/EventListPage", *model));
    }
    void add(const QString &name, EventStatus status = EventStatus::Upcoming, const QString &location = {}) {
        bool isDone = false;
        Event wish;
        wish.name = name;
        wish.location = location;
        wish.date = QDateTime({2024, 5, 1}, {10, 0});
        const auto create = [](EventService &events, Event wish, EventStatus status, bool &isDone) -> QCoro::Task<> {
            auto creating = events.create(wish);
            const Event event = co_await creating;
            co_await events.setStatus(event.id, status);
            isDone = true;
        };
        async::detach(&events, create(events, wish, status, isDone),
                      [](const Problem &problem) { FAIL() << problem.what(); });
        ASSERT_TRUE(QTest::qWaitFor([&] { return isDone; }));
    }
    void type(const QString &text) {
        for (QChar c : text)
            QTest::sendKeyEvent(QTest::Click, &view, Qt::Key_unknown, c, {});
    }
};

} // namespace

TEST_F(EventListPageTest, APersonCreatesAndStartsAnEvent) {
    navigator.setRoutes({"/dashboard", "/events"});
    mode.set(AppMode::admin);
    open();
    EXPECT_TRUE(page::savePicture(view, "events_empty"));
    ASSERT_TRUE(page::click(view, "createEvent"));
    ASSERT_TRUE(page::click(view, "eventNameInput"));
    type("小满的婚礼");
    ASSERT_TRUE(page::click(view, "eventStart"));
    ASSERT_TRUE(page::click(view, "nextMonth"));
    const QDate nextMonth = QDate::currentDate().addDays(1).addMonths(1);
    ASSERT_TRUE(page::click(view, QStringLiteral("day-%1-15").arg(nextMonth.month() - 1)));
    EXPECT_TRUE(page::savePicture(view, "events_calendar"));
    ASSERT_TRUE(page::click(view, "takeTime"));
    EXPECT_TRUE(page::savePicture(view, "events_editor"));
    ASSERT_TRUE(page::click(view, "saveEvent"));
    ASSERT_TRUE(QTest::qWaitFor([&] { return !model->editor(); }));
    ASSERT_TRUE(events.activeEvent());
    EXPECT_EQ(events.activeEvent()->name, "小满的婚礼");
    EXPECT_EQ(events.activeEvent()->date.date(), QDate(nextMonth.year(), nextMonth.month(), 15));
    ASSERT_TRUE(page::click(view, "start-" + events.activeEvent()->id));
    EXPECT_TRUE(QTest::qWaitFor([&] { return navigator.currentRoute() == "/dashboard"; }));
    EXPECT_TRUE(mode.isKiosk());
}

TEST_F(EventListPageTest, FindsAndEndsAnEvent) {
    add("林先生与陈女士的婚礼", EventStatus::Ongoing, "杭州西湖国宾馆");
    add("公司年会", EventStatus::Completed);
    add("豆豆的生日派对，名字很长很长很长很长很长很长很长很长很长很长很长很长", EventStatus::Upcoming, "上海");
    add("新品发布会");
    open();
    folders.setProblem(EventFolders::Photos, "照片正保存到备用文件夹 /备用（磁盘已满）");
    EXPECT_TRUE(page::savePicture(view, "events_list"));

    const auto shows = [&](int count) { return QTest::qWaitFor([&] { return model->shown() == count; }); };
    model->setQuery("2024-05");
    EXPECT_TRUE(shows(4));
    model->setQuery(" 西湖 ");
    EXPECT_TRUE(shows(1));
    model->setQuery("");
    ASSERT_TRUE(page::click(view, "event-filter-cancelled"));
    EXPECT_TRUE(shows(0));
    EXPECT_TRUE(page::savePicture(view, "events_no_match"));
    ASSERT_TRUE(page::click(view, "event-clear-filters"));
    EXPECT_TRUE(shows(4));

    const QString wedding = events.events().last().id;
    ASSERT_TRUE(page::click(view, "event-status-menu-" + wedding));
    EXPECT_TRUE(page::savePicture(view, "events_status"));
    ASSERT_TRUE(page::click(view, "event-set-status-completed"));
    EXPECT_EQ(events.find(wedding)->status, EventStatus::Ongoing); // not without a yes
    EXPECT_TRUE(page::savePicture(view, "events_end"));
    ASSERT_TRUE(page::click(view, "dialogConfirm"));
    EXPECT_TRUE(QTest::qWaitFor([&] { return notices.text() == "「林先生与陈女士的婚礼」已设为已结束"; }));
    EXPECT_EQ(events.find(wedding)->status, EventStatus::Completed);
}

TEST_F(EventListPageTest, TellsAtOnceThatAFolderCantBeMade) {
    open();
    model->edit("");
    model->editor()->setProperty("name", "婚礼");
    model->editor()->setProperty("folder", "/proc/婚礼/底片");
    model->editor()->save();
    EXPECT_TRUE(QTest::qWaitFor([&] { return notices.text() == "创建失败: 无法写入文件夹 /proc/婚礼/底片"; }));
    EXPECT_TRUE(events.events().isEmpty());
    EXPECT_TRUE(model->editor()->property("canSave").toBool());
}

TEST_F(EventListPageTest, MayCloseWhileAnEventIsSaved) {
    open();
    model->edit("");
    model->editor()->setProperty("name", "婚礼");
    model->editor()->save();
    view.setSource({});
    model.reset();
    EXPECT_TRUE(async::finishAll(5s));
    EXPECT_EQ(events.events().size(), 1);
}
