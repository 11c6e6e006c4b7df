/*
 * Checks how events are sorted into days, months and years, and how the grid of a month's page is
 * laid out. The dates are fixed, so the results don't depend on the day of the run.
 */
#include "event_screens/event_calendar.h"

#include <gtest/gtest.h>

TEST(EventCalendar, PutsEachEventIntoOneDayAndOneMonth) {
    Event wedding, party, other;
    wedding.date = QDateTime({2026, 5, 1}, {10, 0});
    // The start decides the day, not the date or the end. The party has no start, so its date
    // counts.
    wedding.start = QDateTime({2026, 4, 30}, {23, 0}); // its guests come on this day
    wedding.end = QDateTime({2026, 5, 1}, {2, 0});
    wedding.depositAmount = 200;
    wedding.finalPaymentAmount = 500;
    wedding.pendingAmount = 300;
    party.date = QDateTime({2026, 4, 30}, {9, 0});
    party.status = EventStatus::Cancelled; // counts like any other
    other.date = QDateTime({2025, 12, 31}, {9, 0});
    other.depositAmount = 50;
    const EventCalendar calendar({wedding, party, other});

    // The numbers are places in the list given to the calendar: the wedding at 23:00 is 0 and
    // comes before the party at 9:00.
    EXPECT_EQ(calendar.on({2026, 4, 30}), (QList<qsizetype>{0, 1}));
    EXPECT_TRUE(calendar.on({2026, 5, 1}).isEmpty());
    const EventCalendar::Month april = calendar.month(2026, 4), year = calendar.year(2026);
    EXPECT_EQ(april.events.size(), 2);
    EXPECT_EQ(april.contract, 700);
    EXPECT_EQ(april.received(), 400);
    EXPECT_EQ(year.contract, 700);
    EXPECT_EQ(year.events.size(), 2);
    EXPECT_EQ(calendar.month(2025, 12).received(), 50);
}

TEST(EventCalendar, PagesHaveWholeWeeksFromSunday) {
    struct {
        // May 2026 starts on a Friday: 5 empty cells and 31 days make 36, filled up to 42. Empty
        // cells are null dates, here 42 - 31 = 11.
        int year, month, cells, before;
    } const cases[] = {{2026, 2, 28, 0}, {2026, 5, 42, 5}, {2024, 2, 35, 4}, {2026, 3, 35, 0}, {2025, 8, 42, 5}};
    for (const auto &[year, month, cells, before] : cases) {
        const QList<QDate> page = monthPage(year, month);
        EXPECT_EQ(page.size(), cells) << year << " " << month;
        EXPECT_EQ(page.indexOf(QDate(year, month, 1)), before) << year << " " << month;
        EXPECT_EQ(page.count(QDate()), cells - QDate(year, month, 1).daysInMonth());
    }
}
