#include "photos/tests/booth.h"
#include "testing/full_disk.h"
#include "testing/time_zone.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

struct EventOfTodayTest : testing::Test {
    TimeZone zone{"UTC"};
    const QDateTime midnight{QDateTime::currentDateTimeUtc().date(), QTime(0, 0), Qt::UTC};
    const QTemporaryDir folder;
    Booth booth{folder.path()};

    EventOfTodayTest() {
        booth.setRoot(folder.filePath("photos"));
        makeIt(12);
    }

    // Puts the booth where it is this hour of the day, from -0.9 to 24. What was done at another one stays at that.
    void makeIt(double hour) {
        const qint64 ahead =
            qint64(hour * 60) - midnight.secsTo(QDateTime::currentDateTimeUtc()) / 60; // of UTC, in minutes
        const QByteArray offset =
            QByteArray::number(std::abs(ahead) / 60) + ":" + QByteArray::number(std::abs(ahead) % 60);
        zone.moveTo((ahead < 0 ? "HERE+" : "HERE-") + offset);
    }
    static QString nameOf(int daysAgo) { return QDate::currentDate().addDays(-daysAgo).toString("yyyy-MM-dd 活动"); }
    EventManifest today() { return async::wait(booth.today.find()); }
    EventManifest guests() { // come, and leave a photo
        const EventManifest event = async::wait(booth.today.findForGuests());
        booth.events.countShot(event.eventId);
        return event;
    }
    Event start(const QString &name, int hoursAgo) {
        const Event event = booth.add(name);
        const QDateTime made = QDateTime::currentDateTime().addSecs(-hoursAgo * 3600);
        async::wait(booth.events.edit(event.id, [&](Event &event) { event.date = event.createdAt = made; }));
        async::wait(booth.events.activate(event.id));
        return event;
    }
    QString plan(const QString &name, int daysAgo, int begin, int end) {
        const QDate day = QDate::currentDate().addDays(-daysAgo);
        Event wish{.name = name, .date = QDateTime(day, QTime(begin, 0))};
        wish.end = QDateTime(day, QTime(end, 0));
        return async::wait(booth.events.create(wish)).id;
    }
    void end(const QString &id) { async::wait(booth.events.setStatus(id, EventStatus::Completed)); }
    bool open() { return async::wait(booth.today.openForOperator()); }
};

} // namespace

TEST_F(EventOfTodayTest, FollowsTheDaysThatNobodyHasPlanned) {
    EXPECT_EQ(today().eventName, nameOf(0));
    EXPECT_EQ(today().eventId, booth.events.activeEvent()->id);
    booth.start(*booth.events.activeEvent());

    const Event planned = start("婚礼", 100);
    EXPECT_EQ(today().eventId, planned.id) << "the operator ends it";

    // The party goes past midnight, here and at another booth.
    makeIt(1);
    const Event earlier = start(nameOf(2), 30);
    const Event yesterday = start(nameOf(1), 3);
    makeIt(-1);
    EXPECT_EQ(guests().eventId, yesterday.id);
    makeIt(1);
    EXPECT_EQ(guests().eventId, yesterday.id);
    makeIt(6);
    booth.today.setPrintsOfOthers([](const QString &) { return QList{QDateTime::currentDateTime().addSecs(-10800)}; });
    EXPECT_EQ(today().eventId, yesterday.id);
    booth.today.setPrintsOfOthers([](const QString &) { return QList<QDateTime>(); });
    booth.today.setIsShared([] { return true; });
    EXPECT_EQ(today().eventName, nameOf(0));
    EXPECT_EQ(booth.events.events().size(), 4) << "the one of today that was there";
    EXPECT_EQ(booth.events.activeEvent()->name, nameOf(0));
    EXPECT_EQ(booth.events.find(earlier.id)->status, EventStatus::Completed);
    EXPECT_EQ(booth.events.find(yesterday.id)->status, EventStatus::Ongoing) << "perhaps at a booth without a line";
    booth.today.setIsShared([] { return false; });
    async::wait(booth.events.activate(yesterday.id));
    EXPECT_EQ(today().eventName, nameOf(0));
    EXPECT_EQ(booth.events.find(yesterday.id)->status, EventStatus::Completed);
    async::wait(booth.events.choose(yesterday.id));
    EXPECT_EQ(today().eventId, yesterday.id) << "the operator goes on with it";
    async::wait(booth.events.activate(yesterday.id));
    EXPECT_EQ(today().eventName, nameOf(0)) << "nobody has chosen it";

    // Another store signs in, and the first one again: each one's guests have their own.
    const QString first = today().eventId;
    booth.today.setIsOurs([&](const QString &id) { return id != first; });
    const QString second = today().eventId;
    EXPECT_NE(second, first);
    EXPECT_EQ(today().eventId, second);
    EXPECT_EQ(booth.events.find(first)->status, EventStatus::Ongoing) << "it may go on at another booth";
    booth.today.setIsOurs([&](const QString &id) { return id == first; });
    EXPECT_EQ(today().eventId, first);
    async::wait(booth.events.activate(planned.id));
    EXPECT_EQ(today().eventId, planned.id) << "whoever signs in, the operator ends it";
}

TEST_F(EventOfTodayTest, WhatIsPlannedComesBeforeTheDaysOwn) {
    const QString lunch = plan("午宴", 0, 11, 14);
    const QString wedding = plan("婚礼", 0, 18, 2); // past midnight, as people give it
    makeIt(10);
    EXPECT_EQ(today().eventId, lunch) << "the first guests are early";
    makeIt(17);
    EXPECT_TRUE(open());
    EXPECT_EQ(today().eventId, wedding);
    makeIt(19);
    start(nameOf(1), 30);
    EXPECT_EQ(today().eventId, wedding);
    async::wait(booth.events.activate(plan("下周的婚礼", -7, 18, 23)));
    EXPECT_EQ(today().eventId, wedding) << "whose guests go on though the operator has made another one";
    const QString other = plan("年会", 0, 18, 23);
    EXPECT_EQ(today().eventId, wedding);
    EXPECT_TRUE(open());
    end(wedding);
    EXPECT_EQ(today().eventId, other);
    end(other);
    EXPECT_EQ(today().eventName, nameOf(0));
}

// The operator makes it in the middle of a party that nobody has planned.
TEST_F(EventOfTodayTest, NextWeeksEventTakesNoneOfTonightsGuests) {
    const QString party = today().eventId;
    booth.start(*booth.events.activeEvent());
    const auto lookUp = [this] { return async::wait(booth.today.lookUp()); };
    const QString wedding = plan("下周的婚礼", -7, 18, 23);
    async::wait(booth.events.activate(wedding));
    EXPECT_EQ(lookUp(), party) << "with its templates";
    end(party);
    const QString tonight = plan("婚礼", 0, 11, 23), other = plan("年会", 0, 11, 23);
    async::wait(booth.events.choose(tonight));
    EXPECT_EQ(guests().eventId, tonight);
    async::wait(booth.events.activate(wedding));
    EXPECT_EQ(guests().eventId, tonight) << "of two";
    end(tonight);
    end(other);
    async::wait(booth.events.setStatus(party, EventStatus::Ongoing));
    async::wait(booth.events.activate(wedding));
    EXPECT_TRUE(open());
    EXPECT_EQ(today().eventId, party);
    async::wait(booth.events.choose(wedding));
    EXPECT_EQ(lookUp(), wedding) << "the operator tries it";
    EXPECT_EQ(today().eventId, wedding);
}

TEST_F(EventOfTodayTest, AnotherBoothsPartyHasItsOwn) {
    const Event other = booth.add(nameOf(0)); // which has come from there
    const EventManifest own = today();
    EXPECT_EQ(own.eventName, other.name);
    EXPECT_NE(own.eventId, other.id);
    async::wait(booth.events.choose(other.id));
    EXPECT_EQ(today().eventId, other.id) << "both are at one party";
    booth.start(other);
    Booth startedAnew(folder.path());
    EXPECT_EQ(async::wait(startedAnew.today.find()).eventId, other.id);
}

TEST_F(EventOfTodayTest, APlannedEventWaitsForTheEndOfAParty) {
    makeIt(8);
    const EventManifest party = guests();
    const QString wedding = plan("婚礼", 0, 18, 23);
    makeIt(11);
    EXPECT_EQ(guests(), party);
    makeIt(17);
    EXPECT_EQ(today().eventId, wedding);
    async::wait(booth.events.activate(party.eventId));
    makeIt(13);
    EXPECT_EQ(today(), party);
    EXPECT_TRUE(open());
    EXPECT_EQ(today().eventId, wedding) << "the operator opens the booth for it";
    async::wait(booth.events.choose(party.eventId));
    EXPECT_TRUE(open());
    EXPECT_EQ(today(), party) << "he means this one";

    async::wait(booth.events.activate(party.eventId));
    plan("年会", 0, 18, 23);
    EXPECT_FALSE(open()) << "he has to choose";
    end(party.eventId);
    const EventManifest next = today();
    EXPECT_EQ(next.eventName, party.eventName);
    EXPECT_NE(next.eventId, party.eventId) << "which has ended";
}

// For a guest who comes back the day after, or while the lunch's host has one more wish.
TEST_F(EventOfTodayTest, AnEventThatHadEndedGoesOnForSomeGuests) {
    makeIt(11);
    const QString saturday = plan("周六婚礼", 1, 17, 23), sunday = plan("周日婚礼", 0, 17, 23);
    async::wait(booth.events.choose(saturday));
    EXPECT_TRUE(open());
    EXPECT_EQ(guests().eventId, saturday);
    makeIt(16);
    EXPECT_EQ(guests().eventId, sunday);

    // Shortly before that begins, and while it is on. Then nobody thinks of choosing the present one again.
    makeIt(16.2);
    async::wait(booth.events.choose(saturday));
    EXPECT_EQ(guests().eventId, saturday);
    makeIt(16.8);
    EXPECT_EQ(guests().eventId, sunday);
    makeIt(18);
    async::wait(booth.events.choose(saturday));
    for (const auto &[hour, event] : {std::pair(18.0, saturday), {18.9, saturday}, {19.2, sunday}}) {
        makeIt(hour);
        EXPECT_EQ(guests().eventId, event) << hour;
    }
}

TEST_F(EventOfTodayTest, AStoresBoothStaysWithItsOwnGuests) {
    booth.today.setIsShared([] { return true; });
    const Event studio = start("影楼", 24 * 30);
    const QString fair = plan("展会", 0, 9, 20);
    EXPECT_EQ(guests().eventId, studio.id) << "another booth has come for that";
    end(studio.id);
    const QString lunch = plan("午宴", 0, 8, 11);
    makeIt(9);
    async::wait(booth.events.choose(lunch));
    end(fair);
    makeIt(11.5);
    EXPECT_EQ(guests().eventId, lunch);
    const QString others = plan("婚礼", 0, 12, 20);
    makeIt(12);
    EXPECT_EQ(guests().eventId, lunch) << "which takes longer than planned";
    EXPECT_FALSE(open()) << "the operator tells whose guests come";
    for (const double hour : {12.75, 13.5}) {
        makeIt(hour);
        EXPECT_EQ(guests().eventId, hour < 13 ? lunch : others) << "the next one's, at this booth";
    }
    end(lunch);
    end(others);
    makeIt(12);

    const QString withoutEnd = start("婚礼", 1).id;
    end(withoutEnd);
    for (const QString &event : {fair, withoutEnd}) {
        async::wait(booth.events.setStatus(event, EventStatus::Ongoing));
        booth.start(*booth.events.find(event));
        EXPECT_EQ(guests().eventId, event);
        end(event); // at another booth, by mistake
        const EventManifest between = guests();
        EXPECT_EQ(between.eventName, nameOf(0));
        async::wait(booth.events.setStatus(event, EventStatus::Ongoing));
        EXPECT_EQ(guests().eventId, event);
        end(event);
        end(between.eventId);
    }
}

// And not in the next one's album, whatever the operator does with its photos in between.
TEST_F(EventOfTodayTest, GuestsHaveAPlaceWhileTheListTakesNoNewEvent) {
    const auto forGuests = [this] { return async::wait(booth.today.findForGuests()); };
    EventManifest first;
    {
        const FullDisk disk;
        first = forGuests();
        EXPECT_EQ(forGuests(), first);
        EXPECT_THROW(today(), std::exception);
    }
    EXPECT_EQ(forGuests(), first);
    ASSERT_TRUE(booth.events.activeEvent());
    EXPECT_EQ(booth.events.activeEvent()->id, first.eventId);

    async::wait(booth.archive.startGroup(first));
    Booth startedAnew(folder.path(), "before.sqlite"); // its list never heard of it
    startedAnew.setRoot(folder.filePath("photos"));
    EXPECT_EQ(async::wait(startedAnew.today.find()), first);
}

TEST_F(EventOfTodayTest, APartyThatIsOverStaysOver) {
    makeIt(1);
    const Event party = start(nameOf(1), 6);
    booth.start(party);
    async::wait(booth.events.choose(party.id)); // on the way back from the console
    EXPECT_EQ(today().eventId, party.id);
    makeIt(15);
    booth.start(party); // for a print that is retouched again
    async::wait(booth.archive.openGroup({party.id, party.name}, photoIdFor("import"), PhotoSource::Composed));
    booth.today.setPrintsOfOthers([](const QString &) { return QList{QDateTime::currentDateTime()}; });
    EXPECT_EQ(today().eventName, nameOf(0));
}
