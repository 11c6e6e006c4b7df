/*
 * Checks which event guests and photographers' cards get as time passes and the operator plans,
 * starts and ends events. The evenings are small scripts: play() goes through them step by step,
 * moves the clock, and either acts as the operator or lets somebody come and compares the event's
 * name. The steps of one evening share a booth and its list, so each builds on those before it,
 * while every evening starts with a fresh booth. The tests after them deal with events of other
 * stores and booths, and with a full disk.
 */
#include "photos/tests/booth.h"
#include "testing/clock.h"
#include "testing/full_disk.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

struct PartyBooth {
    Clock clock;
    const QTemporaryDir folder;
    Booth booth{folder.path()};

    PartyBooth() { booth.setRoot(folder.filePath("photos")); }

    EventManifest guests() { // come, and leave a photo
        // What the start page shows is noted before the search, as the search may change it. A
        // guest must get just that event; with none shown, whichever is found passes.
        const Event *const shown = booth.today.event();
        const QString shownId = shown ? shown->id : QString();
        const EventManifest event = async::wait(booth.today.findForGuests());
        EXPECT_TRUE(shownId.isEmpty() || shownId == event.eventId) << "the start page had another event";
        booth.start({.id = event.eventId, .name = event.eventName});
        booth.events.countShot(event.eventId);
        return event;
    }
    QString card() { // of a photographer, whose photos name no event
        async::wait(booth.today.follow());
        // Needs an event for cards: eventOfCards() may return null, as
        // EachStoresGuestsHaveTheirOwn expects of it.
        return booth.today.eventOfCards()->name;
    }
};

struct EventOfTodayTest : testing::Test, PartyBooth {};

struct Evening {
    const char *title;
    const char *steps;     // "Fri 18 Party": then a guest comes, who belongs there; "Fri's" is the day's own
    bool isShared = false; // the store has other booths
};

// "Fri2" is a week after "Fri".
QDateTime timeOf(const QString &day, const QString &hour) {
    static const QStringList days{"Mon", "Tue", "Wed", "Thu", "Fri", "Sat", "Sun"};
    // For "Fri2" the 2 gives one week and "Fri" four days: 11 days after Monday, 4 January 2027,
    // is the 15th. "Fri" alone has no number, toInt() gives 0, and max() makes that the first
    // week, so the 8th.
    const qint64 weeks = std::max(1, day.mid(3).toInt()) - 1;
    const QDate date = QDate(2027, 1, 4).addDays(7 * weeks + days.indexOf(day.left(3)));
    // Hours may be fractions: 0.17 is 612 seconds, about 0:10.
    return QDateTime(date, QTime(0, 0)).addSecs(qint64(hour.toDouble() * 3600));
}

void play(const Evening &evening) {
    PartyBooth party;
    Booth &booth = party.booth;
    booth.today.setIsShared([&evening] { return evening.isShared; });
    QHash<QString, QString> ids;
    for (const QString &step : QString(evening.steps).split(", ")) {
        SCOPED_TRACE(step.toStdString());
        const QStringList words = step.split(' ');
        // A guest's step has three words only, so the name is read by value(), which gives an
        // empty string where there is none.
        const QString &what = words[2], name = words.value(3);
        party.clock.moveTo(timeOf(words[0], words[1]));
        if (what == "make" || what == "plan") { // who makes one leaves the date as the editor proposes it
            const bool isDayGiven = what == "plan";
            // Made on Friday at 15, the event is dated Saturday at 15, though its party may be the
            // same evening. take() is told that nobody chose this day, and must leave the date in
            // the list as it is.
            const QDateTime date = isDayGiven ? timeOf(words[4], words[5]) : QDateTime::currentDateTime().addDays(1);
            Event wish{.name = name, .date = date};
            wish.start = date;
            if (words.size() > 6) wish.end = timeOf(words[6], words[7]);
            ids[name] = async::wait(booth.events.create(wish)).id;
            async::wait(booth.today.take(ids[name], isDayGiven));
            EXPECT_EQ(booth.events.find(ids[name])->date, date);
        } else if (what == "start") {
            async::wait(booth.events.activate(ids[name]));
        } else if (what == "end") {
            async::wait(booth.events.setStatus(ids[name], EventStatus::Completed));
        } else if (what == "card") {
            EXPECT_EQ(party.card().toStdString(), name.toStdString());
        } else {
            // "Sat's" loses its last two characters, and the day becomes the name "2027-01-09 活动",
            // which the event has that guests get when nothing is planned.
            const QString own = what.endsWith("'s") ? timeOf(what.chopped(2), "0").toString("yyyy-MM-dd 活动") : what;
            EXPECT_EQ(party.guests().eventName.toStdString(), own.toStdString());
        }
    }
}

} // namespace

TEST(Evenings, HaveTheirGuests) {
    // In a shared store a plan alone doesn't settle it when two weddings fall on one day: on
    // Saturday at 16 guests get the day's own event, and Bea's only once the operator has started
    // it.
    const Evening evenings[] = {
        {"nothing is planned", "Sat 18 Sat's, Sun 1 Sat's, Sun 5 Sat's, Sun 15 Sun's"},
        {"two weddings are planned",
         "Mon 9 plan Anna Sat 17, Mon 9 plan Bea Sun 12, Sat 15 Anna, Sun 5 Anna, Sun 11 Bea"},
        {"after test shots with both",
         "Mon 9 plan Anna Sat 17, Mon 9 plan Bea Sun 12, Fri 14 start Anna, Fri 14 Anna, Fri 15 start Bea, Fri 15 Bea, "
         "Sat 16 Anna, Sun 11 Bea"},
        {"made at the venue, and last week's was never ended",
         "Sat 14 make Anna, Sat 18 Anna, Sat2 13 Anna, Sat2 14 make Bea, Sat2 18 Bea"},
        {"nor was yesterday's",
         "Fri 15 make Anna, Fri 18 Anna, Sat 14 make Bea, Sat 18 Bea, Sun 9 Bea, Sun 10 make Carla, Sun 12 Carla"},
        {"yesterday's was planned for today by mistake",
         "Mon 9 plan Anna Sat 12, Mon 9 plan Bea Sat 17, Fri 18 start Anna, Fri 18 Anna, Sat 16 Bea"},
        {"yesterday's was made there, its date untouched, and today's had test shots",
         "Mon 9 plan Bea Sat 17, Fri 14 start Bea, Fri 14 Bea, Fri 15 make Anna, Fri 18 Anna, Sat 16 Bea"},
        {"tomorrow's is entered and tried before a party that nobody has planned",
         "Fri 15 make Wedding, Fri 15 Wedding, Fri 17 make Party, Fri 18 Party, Sat 14 Wedding"},
        {"tomorrow's is entered before today's party", "Mon 9 plan Party Fri 19, Fri 15 make Wedding, Fri 18 Party, "
                                                       "Fri 20 make Brunch, Fri 21 Party, Sat 14 Wedding"},
        {"and after yesterday's test shots", "Mon 9 plan Party Fri 19, Thu 14 start Party, Thu 14 Party, Fri 15 make "
                                             "Wedding, Fri 18 Party, Sat 14 Wedding"},
        {"next month's is entered at a party",
         "Fri 15 make Party, Fri 18 Party, Fri 20 plan Wedding Sat5 17, Fri 21 Party, Sat5 16 Wedding"},
        {"Sunday's is entered at 0:10",
         "Mon 9 plan Anna Sat 17, Sat 18 Anna, Sun 0.17 plan Bea Sun 17, Sun 0.3 Anna, Sun 16 Bea"},
        {"the dinner is started",
         "Mon 9 plan Dinner Sat 18, Mon 9 plan Lunch Sat 12, Sat 12 Lunch, Sat 17 start Dinner, Sat 18 Dinner"},
        {"the lunch is ended",
         "Mon 9 plan Dinner Sat 18, Mon 9 plan Lunch Sat 12, Sat 12 Lunch, Sat 16 end Lunch, Sat 18 Dinner"},
        {"nobody does either",
         "Mon 9 plan Dinner Sat 18, Mon 9 plan Lunch Sat 12 Sat 15, Sat 12 Lunch, Sat 16 Lunch, Sat 20 Lunch"},
        {"ended by mistake, and started again",
         "Mon 9 plan Wedding Sat 17, Sat 18 Wedding, Sat 19 end Wedding, Sat 19 Sat's, Sat 20 start Wedding, "
         "Sat 20 Wedding"},
        {"a typed end", "Mon 9 plan Wedding Sat 17 Sun 1, Sat 18 Wedding, Sun 2 Wedding, Sun 11 Sun's"},
        {"a photographer's card is copied the next morning",
         "Mon 9 plan Wedding Sat 17 Sat 23, Sat 18 Wedding, Sun 9 card Wedding, Sun 11 Sun's"},
        {"but another party is planned", "Mon 9 plan Anna Sat 17, Mon 9 plan Bea Sun 17, Sat 18 Anna, Sun 9 card Bea"},
        {"two booths at one wedding", "Mon 9 make Old, Mon 10 Old, Mon 11 plan Wedding Sat 17, Sat 16 Wedding", true},
        {"two booths at two weddings",
         "Mon 9 plan Anna Sat 17, Mon 9 plan Bea Sat 18, Sat 16 Sat's, Sat 17 start Bea, Sat 18 Bea", true},
        {"a studio beside another booth's wedding",
         "Mon 9 make Studio, Mon 10 Studio, Fri2 10 Studio, Fri2 11 plan Wedding Sat2 17, Sat2 10 Studio", true},
    };
    for (const Evening &evening : evenings) {
        SCOPED_TRACE(evening.title);
        play(evening);
    }
}

TEST_F(EventOfTodayTest, EachStoresGuestsHaveTheirOwn) {
    const QString first = guests().eventId;
    // The first event becomes another store's: cards then have none, and guests get a new one.
    // When the answer turns round, the first is found again, and no third is made.
    booth.today.setIsOurs([&](const QString &id) { return id != first; });
    EXPECT_FALSE(booth.today.eventOfCards());
    const QString second = guests().eventId;
    EXPECT_NE(second, first);
    EXPECT_EQ(guests().eventId, second);
    booth.today.setIsOurs([&](const QString &id) { return id == first; });
    EXPECT_EQ(guests().eventId, first);
}

TEST_F(EventOfTodayTest, AnotherBoothsPartyHasItsOwn) {
    // It has the very name that the guests' own event of the day gets, so a search by name would
    // put them into the other booth's album.
    const Event other = booth.add(boothDay().toString("yyyy-MM-dd 活动")); // which has come from there
    EXPECT_NE(guests().eventId, other.id);
}

TEST_F(EventOfTodayTest, AFullDiskStopsNobody) {
    const Event wedding = booth.add("婚礼");
    const FullDisk disk;
    async::wait(booth.today.follow());
    EXPECT_EQ(async::wait(booth.today.findForGuests()).eventId, wedding.id);
}

// And not in the next one's album, whatever the operator does with its photos in between.
TEST_F(EventOfTodayTest, GuestsHaveAPlaceWhileTheListTakesNoNewEvent) {
    const auto forGuests = [this] { return async::wait(booth.today.findForGuests()); };
    EventManifest first;
    {
        const FullDisk disk;
        first = forGuests();
        EXPECT_EQ(forGuests(), first);
        // find() has to tell of the failure, where findForGuests() gives a place all the same.
        EXPECT_THROW(async::wait(booth.today.find()), std::exception);
    }
    // The disk has room again, and the event is now in the list under the id that guests had
    // already, so their photos stay together.
    EXPECT_EQ(forGuests(), first);
    ASSERT_TRUE(booth.events.activeEvent());
    EXPECT_EQ(booth.events.activeEvent()->id, first.eventId);

    async::wait(booth.archive.startGroup(first));
    // It shares the folder but has a list of its own, so the event must be found by what lies in
    // the folder since startGroup().
    Booth startedAnew(folder.path(), "before.sqlite"); // its list never heard of it
    startedAnew.setRoot(folder.filePath("photos"));
    EXPECT_EQ(async::wait(startedAnew.today.find()), first);
}
