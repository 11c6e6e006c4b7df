/*
 * Drives the schedule, the business overview and the card of recent events through a real window,
 * with clicks sent to named items. The models read one booth's event store and its navigator, so a
 * test first fills the store, then opens a page, clicks, and looks at the model, the store or the
 * route. Changes by another booth come in through the store's merge, below the page, and the page
 * has to follow them. The last test needs no window: it gives the age of an event a fixed present.
 */
#include "event_screens/business_overview_model.h"
#include "event_screens/recent_events_model.h"
#include "event_screens/schedule_model.h"
#include "event_screens/tests/event_booth.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

// The order of the fields matters: the models refer to the booth and the booth works in the
// folder. C++ destroys them from the last to the first, so the view with its page goes before the
// models, and the folder goes last.
struct CalendarPages : testing::Test {
    QTemporaryDir folder;
    EventBooth booth{folder.path()};
    ScheduleModel schedule{booth.events, booth.navigator};
    BusinessOverviewModel overview{booth.events, booth.navigator};
    RecentEventsModel recent{booth.editor, booth.navigator};
    QQuickView view;

    // An event of this month.
    Event wish() {
        // The 12th exists in whatever month the test runs, so the click on "number-12" finds this
        // event's day.
        const QDate today = QDate::currentDate();
        Event wish;
        wish.name = "林先生与陈女士的婚礼，名字很长很长很长很长很长";
        wish.location = "杭州西湖国宾馆";
        wish.start = wish.date = QDateTime({today.year(), today.month(), 12}, {10, 30});
        wish.end = wish.date.addSecs(3600 * 8);
        // 200 + 500 make a contract of 700; with 300 pending, 400 have been received. The overview
        // test expects these sums.
        wish.depositAmount = 200;
        wish.finalPaymentAmount = 500;
        wish.pendingAmount = 300;
        wish.amountNote = "尾款当天付清";
        wish.equipmentList = QStringList{"Canon EOS R5", "引闪器"};
        return wish;
    }
};

} // namespace

TEST_F(CalendarPages, TheScheduleLeadsToEachEvent) {
    // These events lie on consecutive days from 100 days ago to 199 days ahead, so the 12th of
    // this month holds one of them besides the wish.
    booth.addMany(300);
    booth.add(wish());
    ScheduleModel &model = schedule;
    ASSERT_TRUE(page::open(view, "EventScreens/SchedulePage", model, {1920, 1080}));
    EXPECT_TRUE(page::savePicture(view, "schedule_month"));
    ASSERT_TRUE(page::click(view, "number-12"));
    EXPECT_TRUE(page::savePicture(view, "schedule_day"));
    ASSERT_TRUE(page::click(view, "dayEvent-0"));
    EXPECT_TRUE(page::savePicture(view, "schedule_event"));
    ASSERT_TRUE(page::click(view, "closeDetails"));

    // Another booth adds an event that comes before it, then deletes the one that is looked at.
    const QString shown = booth.events.events().first().id;
    ASSERT_TRUE(page::click(view, "event-" + shown));
    Event other = wish();
    // The wish has no id of its own, and an event that comes by merge brings one along instead of
    // getting it from create().
    other.id = "evt-other";
    other.updatedAt = 1;
    async::wait(booth.events.merge({{toCloudJson(other)}, {}}));
    EXPECT_TRUE(page::placeOf(view, "closeDetails"));
    // One second ahead of the clock, so that the deletion is newer than a stamp the event got a
    // moment ago.
    const qint64 later = QDateTime::currentMSecsSinceEpoch() + 1000;
    async::wait(booth.events.merge({{}, {{shown, later}}}));
    EXPECT_FALSE(model.details(shown).isValid());
    const QObject *const details = view.rootObject()->findChild<QObject *>("eventDetails");
    ASSERT_TRUE(details && waitFor([&] { return !details->property("visible").toBool(); }));

    const QDate today = QDate::currentDate();
    ASSERT_TRUE(page::click(view, "nextPeriod"));
    // The remainder carries December over: 12 % 12 + 1 is 1, while May gives 5 % 12 + 1 = 6.
    EXPECT_EQ(model.month(), today.month() % 12 + 1);
    ASSERT_TRUE(page::click(view, "showToday"));
    model.setYearView(true);
    EXPECT_TRUE(page::savePicture(view, "schedule_year"));
    // In the year view a step is a whole year, which is why February of the next year is expected
    // after the click on "month-2".
    model.step(1);
    ASSERT_TRUE(page::click(view, "month-2"));
    EXPECT_FALSE(model.isYearView());
    EXPECT_EQ(QDate(model.year(), model.month(), 1), QDate(today.year() + 1, 2, 1));
    booth.navigator.setRoutes({"/events"});
    ASSERT_TRUE(page::click(view, "back"));
    EXPECT_EQ(booth.navigator.currentRoute(), "/events");
}

TEST_F(CalendarPages, TheOverviewHidesItsAmountsUntilAsked) {
    booth.add(wish());
    BusinessOverviewModel &model = overview;
    ASSERT_TRUE(page::open(view, "EventScreens/BusinessOverviewPage", model));
    // Reads the property anew at each call, so the same line sees the amounts before and after
    // they are shown. Months count from 1 and the list from 0: May is at index 4.
    const auto account = [&] { return model.property("months").value<QList<MonthAccount>>()[model.month() - 1]; };
    EXPECT_EQ(account().contract, "****");
    EXPECT_EQ(account().change, "+****");
    EXPECT_EQ(account().count, 1);
    EXPECT_TRUE(page::savePicture(view, "overview_hidden"));
    ASSERT_TRUE(page::click(view, "showAmounts"));
    EXPECT_EQ(account().contract, "700.00");
    EXPECT_EQ(account().received, "400.00");
    EXPECT_EQ(account().pending, "300.00");
    // No other month has an event, so the 400 received are the whole change.
    EXPECT_EQ(account().change, "+400.00");
    EXPECT_EQ(model.property("sum").value<MonthAccount>().contract, "700.00");
    EXPECT_TRUE(page::savePicture(view, "overview_year"));
    model.setYearView(false);
    EXPECT_TRUE(page::savePicture(view, "overview_month"));
    // The year view is off by now, so this goes one month on, where no event lies.
    model.step(1);
    EXPECT_EQ(model.property("sum").value<MonthAccount>().count, 0);
}

TEST_F(CalendarPages, TheWorkbenchGoesOnWithAnEvent) {
    booth.navigator.setRoutes({"/dashboard", "/events", "/session-flow"});
    // Makes evt-0 to evt-5, created on six consecutive days. The card has room for five, and evt-5
    // is the youngest.
    booth.addMany(6);
    RecentEventsModel &model = recent;
    ASSERT_TRUE(page::open(view, "EventScreens/RecentEventsCard", model));
    EXPECT_TRUE(page::savePicture(view, "recent_events"));
    ASSERT_EQ(model.events().size(), 5);
    ASSERT_TRUE(page::click(view, "goOn-evt-5")); // the latest
    EXPECT_TRUE(waitFor([&] { return booth.navigator.currentRoute() == "/session-flow"; }));
    EXPECT_EQ(booth.events.activeEvent()->id, "evt-5");

    // The same model serves a second window, so the button is tested without the card around it.
    QQuickView second;
    ASSERT_TRUE(page::open(second, "EventScreens/NewEventButton", model));
    ASSERT_TRUE(page::click(second, "newEvent"));
    EXPECT_TRUE(page::click(second, "eventNameInput"));
    EXPECT_TRUE(page::click(second, "cancelEditor"));
    EXPECT_TRUE(waitFor([&] { return !model.editing()->editor(); }));
}

TEST(RecentEvents, TellHowLongAgoTheyWere) {
    const QDateTime now({2026, 5, 10}, {12, 0});
    // The ages lie just inside their units: 59 minutes are still minutes, 23 hours still hours.
    // From seven days on, and for a time still to come, the key is empty and the age 0.
    struct {
        qint64 seconds;
        const char *key;
        qint64 age;
    } const cases[] = {{30, "time_now", 0},
                       {59 * 60, "time_minutes_ago", 59},
                       {23 * 3600, "time_hours_ago", 23},
                       {6 * 86400, "time_days_ago", 6},
                       {7 * 86400, "", 0},
                       {-60, "", 0}};
    for (const auto &[seconds, key, age] : cases) {
        RecentEvent row;
        // A negative number of seconds puts the event after the present: -60 gives 12:01.
        setAge(row, now.addSecs(-seconds), now);
        EXPECT_EQ(row.ageKey, key) << seconds;
        EXPECT_EQ(row.age, age) << seconds;
    }
}
