/*
 * Tries the rule that says to which event a guest belongs, on timetables written as short strings.
 * plan() turns text into events, play() walks through the hours, and Evening holds what a booth
 * remembers between them: the active event, when somebody chose it, and the last guests. Each
 * question builds a new WhoseGuests from that state, and activate() and guests() write the answer
 * back, so an early step affects later ones. The tables differ in whether the booth is alone or
 * one of two.
 */
#include "events/whose_guests.h"

#include <QRegularExpression>
#include <gtest/gtest.h>

namespace {

const QDate firstDay(2027, 1, 2); // a Saturday

// Hours count from midnight of the first day and may be negative or above 24: 25.5 is 1:30 on
// Sunday, -7 is 17:00 on Friday. UTC has no clock change, so a day is 24 hours.
QDateTime at(double hour) { return QDateTime(firstDay, QTime(0, 0), Qt::UTC).addSecs(qint64(hour * 3600)); }

// A booth as it acts on the rule: its pages follow it every ten minutes, or nobody looks at any until a guest comes.
struct Evening {
    bool isShared = false, follows = false;
    QList<Event> events = {};
    QString activeId = {}, lastId = {};
    QDateTime chosenAt = {}, lastGuests = {};

    // "Lunch 12-15": hours of the first day, also of days before and after it. "Fair* …" has photos of this booth.
    void plan(const QString &line) {
        // Numbers may have a minus of their own: "Yesterday -6--1" lasts from -6 to -1. With
        // nothing after the dash, as in "Party 14-", end stays unset.
        static const QRegularExpression form(R"((\w+)(\*?) (-?[\d.]+)-(-?[\d.]*))");
        const auto parts = form.match(line);
        ASSERT_TRUE(parts.hasMatch()) << line.toStdString();
        Event event{.id = parts.captured(1), .name = parts.captured(1), .date = at(parts.captured(3).toDouble())};
        if (!parts.captured(4).isEmpty()) event.end = at(parts.captured(4).toDouble());
        // A star is one character and so one photo; no star gives 0.
        event.shotCount = parts.captured(2).size();
        events << event;
    }
    WhoseGuests rule(double hour) const {
        return WhoseGuests({.events = events,
                            .activeId = activeId,
                            .chosenAt = chosenAt,
                            .lastId = lastId,
                            .lastGuests = lastGuests,
                            .isShared = isShared,
                            .now = at(hour)});
    }
    Event &get(const QString &id) {
        return *std::find_if(events.begin(), events.end(), [&](const Event &event) { return event.id == id; });
    }
    // Without a time it is the rule's own answer. If that event is active already, nothing
    // changes: chosen at 12, with a guest at 13, chosenAt stays 12. A switch to another event
    // clears it, and choosing the active one again renews it.
    void activate(const QString &id, const QDateTime &chosen = {}) {
        if (id == activeId && !chosen.isValid()) return;
        get(id).status = EventStatus::Ongoing;
        activeId = id;
        chosenAt = chosen;
    }
    void end(const QString &id) {
        get(id).status = EventStatus::Completed;
        if (activeId == id) activeId.clear();
    }
    // No answer leaves the active event as it is; a day's own event is made only when a guest
    // comes.
    void follow(double hour) {
        if (const Event *const event = rule(hour).event()) activate(event->id);
    }
    // Their event; "day 2" is the one that the booth makes for the second day.
    QString guests(double hour) {
        const Event *event = rule(hour).event();
        if (!event) {
            // Without an answer the guest gets the event named for the calendar day, made unless
            // an open one exists: hour 35 is on the second day and gives "day 2". Hour 25 is on it
            // too, so the "day 1" expected there in the tables has to come from the rule itself.
            const QString name = nameForDay(at(hour).date());
            const auto isOwn = [&](const Event &event) { return event.name == name && isOpen(event.status); };
            if (std::none_of(events.begin(), events.end(), isOwn))
                events << Event{.id = QStringLiteral("day %1").arg(firstDay.daysTo(at(hour).date()) + 1),
                                .name = name,
                                .date = at(hour)};
            event = &*std::find_if(events.begin(), events.end(), isOwn);
        }
        const QString id = event->id;
        activate(id);
        ++get(id).shotCount;
        lastId = id;
        lastGuests = at(hour);
        return id;
    }
};

// The title only names the row in a failure's trace. Planned events and steps are each separated
// by a comma and a space, and are played in the order written, even if the clock goes back.
struct Row {
    const char *title;
    const char *planned;
    const char *hours; // "12 Lunch": then a guest comes, who belongs there; "11 choose Lunch", "15 end Lunch"
};

void play(const Row &row, bool isShared) {
    for (const bool follows : {true, false}) {
        SCOPED_TRACE(std::string(row.title) + (isShared ? ", two booths" : "") + (follows ? "" : ", nobody looks"));
        Evening evening{isShared, follows};
        for (const QString &event : QString(row.planned).split(", ", Qt::SkipEmptyParts))
            evening.plan(event);
        double now = 0;
        for (const QString &step : QString(row.hours).split(", ")) {
            const double hour = step.section(' ', 0, 0).toDouble();
            // A booth that is looked at asks from the last step on, every sixth of an hour until
            // the next one. This can switch the active event between guests, yet both ways have to
            // lead to the same ids. As now begins at 0, a first step at -331 asks nothing before
            // it.
            for (; follows && now < hour; now += 1. / 6)
                evening.follow(now);
            now = hour;
            // Words with a known beginning change the evening; the rest is the id expected for a
            // guest, as in "day 1". The numbers given to mid() are the lengths of those
            // beginnings.
            const QString what = step.section(' ', 1);
            if (what.startsWith("plan "))
                evening.plan(what.mid(5));
            else if (what.startsWith("choose "))
                evening.activate(what.mid(7), at(hour));
            else if (what.startsWith("end "))
                evening.end(what.mid(4));
            else if (what.startsWith("again ")) // it is ongoing, but not the active one
                evening.get(what.mid(6)).status = EventStatus::Ongoing;
            else
                EXPECT_EQ(evening.guests(hour).toStdString(), what.toStdString()) << "at " << hour;
        }
    }
}

} // namespace

TEST(WhoseGuests, AreThoseOfThePartyThatIsOn) {
    // Rows that hold for a lone booth and for one of two. Hours above 24 are later days: a wedding
    // at 41 begins at 17:00 on Sunday, one at 185 at 17:00 on the next Saturday.
    const Row anywhere[] = {
        {"nobody plans anything", "", "10 day 1, 22 day 1, 25 day 1, 28 day 1, 35 day 2"},
        {"a party after midnight", "Party 25-28", "25.5 Party"},
        {"one that takes much longer than planned", "Party 14-18", "13.5 choose Party, 17 Party, 21 Party, 22.5 Party"},
        {"next week's event is none of today's", "Wedding 185-190", "12 day 1, 20 day 1"},
        {"the clock is set a little", "", "22 day 1, 25 day 1, 24.9 day 1, 25.1 day 1"},
        {"one chosen at the party", "Wedding 18-23",
         "17 choose Wedding, 17.5 Wedding, 22.9 Wedding, 25 Wedding, 34 day 2"},
        {"lunch, dinner, wedding: only the first is chosen", "Lunch 12-15, Dinner 18-23, Wedding 41-47",
         "11 choose Lunch, 11.5 Lunch, 14.8 Lunch, 17 Dinner, 22 Dinner, 25 Dinner, 40 Wedding, 46 Wedding"},
        {"one without an end, until somebody ends it", "Party 14-",
         "13.5 choose Party, 14 Party, 23 Party, 26 Party, 36 Party, 37 end Party, 38 day 2"},
        {"the next day's wedding follows one that nobody ended", "Saturday 17-, Sunday 41-",
         "16.5 choose Saturday, 17 Saturday, 22 Saturday, 26 Saturday, 40 Sunday, 47 Sunday"},
        {"nor does one of two weeks ago take today's", "Old -330-, Wedding 18-23",
         "-331 choose Old, -325 Old, 17 Wedding, 22 Wedding"},
        {"a studio's event of months", "Studio* -2000-",
         "-1 choose Studio, 10 Studio, 19 Studio, 34 Studio, 300 Studio"},
        {"a guest comes back the day after", "Saturday 17-25, Christening 38-42",
         "17 choose Saturday, 20 Saturday, 34 choose Saturday, 34.1 Saturday, 37.5 Christening, 41 Christening"},
        {"its brunch the day after", "Saturday 17-23", "32.5 choose Saturday, 34 Saturday, 36.5 Saturday, 38 Saturday"},
        {"the dinner is chosen early", "Lunch 12-15, Dinner 18-23", "11 choose Dinner, 13 Dinner, 18 Dinner"},
        {"next week's event is tried in the morning", "Tonight 18-23, Next 185-190",
         "9 choose Next, 9.2 Next, 17.5 Tonight, 22 Tonight"},
        {"the next party has tomorrow's date, and is chosen when it comes", "Anna 14-, Carla 40-",
         "13.9 choose Anna, 14 Anna, 16 Anna, 16.3 choose Carla, 16.4 Carla, 17.3 Carla, 17.9 Carla, 18.8 Carla"},
        {"two weddings at a time, one is chosen", "Anna 17-23, Bea 18-24",
         "16 choose Anna, 17 Anna, 18.5 Anna, 22.9 Anna, 24.2 Anna"},
        {"two weddings at a time, none is chosen", "Anna 17-23, Bea 18-24", "17.5 day 1, 20 day 1"},
        {"two weddings at a time, one has photos of this booth", "Anna* 17-23, Bea 18-24", "18.5 Anna, 20 Anna"},
        {"a private lunch at the fair", "Fair 9-20, Lunch 12-15",
         "9 choose Fair, 10 Fair, 12 choose Lunch, 13 Lunch, 15.2 Lunch, 16.5 Fair, 19 Fair"},
        {"tonight's wedding is ended by mistake", "Wedding 12-23",
         "12 choose Wedding, 13 Wedding, 14 end Wedding, 14.1 day 1, 14.2 again Wedding, 14.3 Wedding, 20 Wedding"},
        {"the same without an end", "Wedding 12-",
         "12 choose Wedding, 13 Wedding, 14 end Wedding, 14.1 day 1, 14.2 again Wedding, 14.3 Wedding, 20 Wedding"},
        {"one is taken up again after all others", "Lunch 12-14, Tea 15-17",
         "12 choose Lunch, 13 Lunch, 16 Tea, 18 choose Lunch, 18.1 Lunch, 19.5 Lunch"},
    };
    // A lone booth can go by the timetable. In the first row nobody chooses anything, and the
    // guests move from Lunch to Dinner between 16.2 and 16.8, within the gap from 15 to 18.
    const Row one[] = {
        {"lunch, dinner and the next day's wedding, nobody touches the booth",
         "Lunch 12-15, Dinner 18-23, Wedding 41-47",
         "11.8 Lunch, 14.8 Lunch, 16.2 Lunch, 16.8 Dinner, 22 Dinner, 25 Dinner, 36 Wedding, 46 Wedding"},
        {"the lunch has tomorrow's date", "Lunch 36-39, Supper 18.5-23",
         "10 choose Lunch, 10.5 Lunch, 13 Lunch, 14.2 Lunch, 14.8 Lunch, 18 Supper"},
        {"two without ends, close to each other", "First 14-, Second 17-",
         "13.5 choose First, 14 First, 16.9 First, 17.1 Second, 18 Second, 23 Second"},
        {"the first of two without ends isn't over", "First 14-, Second 17-",
         "13.5 choose First, 14 First, 17.1 Second, 17.2 choose First, 17.5 First, 18.5 First"},
        {"walk-ins before what is planned meanwhile", "",
         "8 day 1, 10 plan First 14-, 10 plan Second 17-, 11 day 1, 12 day 1, 13.5 First, 16 First, 18 Second, 23 "
         "Second"},
        {"walk-ins shortly before it", "", "15 day 1, 15.5 plan Wedding 18-23, 15.6 day 1, 17 Wedding, 20 Wedding"},
        {"the lunch has one more guest during the wedding", "Lunch 12-15, Wedding 17-23",
         "12 choose Lunch, 13 Lunch, 17 Wedding, 19 choose Lunch, 19.1 Lunch, 20.2 Wedding, 22 Wedding"},
    };
    // With two booths a planned event may be the other's, so its beginning alone needn't take the
    // guests of a party that is on: after "choose Party" the guest at 19 stays with Party though
    // Wedding began at 18, while a lone booth moves from First to Second at 17.1. Without a
    // choice, Lunch and Dinner give "day 1" here.
    const Row two[] = {
        {"a lunch that takes longer stays out of the other booth's wedding", "Lunch 12-15, Wedding 15.5-22",
         "11.5 choose Lunch, 12 Lunch, 14.8 Lunch, 15.6 Lunch, 16.5 Lunch"},
        {"so does a party without an end, also after its dinner", "Party 16-, Wedding 18-23",
         "15.5 choose Party, 16 Party, 19 Party, 20.3 Party, 23 Party"},
        {"also if its first guests are late", "Party 14-, Wedding 15-22", "13.5 choose Party, 15.2 Party, 17 Party"},
        {"this booth's party has tomorrow's date, beside the other one's", "Anna 40-, Bea 18-23",
         "16 choose Anna, 16.1 Anna, 17 Anna, 17.9 Anna, 18.8 Anna, 19.6 Anna"},
        {"the same, chosen shortly before that begins", "Anna 40-, Bea 18-23",
         "17.5 choose Anna, 17.6 Anna, 17.75 Anna, 17.9 Anna, 18.1 Anna, 18.8 Anna, 19.6 Anna"},
        {"a party after midnight beside another one", "Night 25-28, Bea 24.5-27",
         "23.9 choose Night, 24.1 Night, 24.4 Night, 24.6 Night, 25.2 Night, 26 Night"},
        {"yesterday's wedding has one more guest before tonight's", "Yesterday -6--1, Tonight 18-23",
         "17.5 choose Yesterday, 17.6 Yesterday, 18.1 Tonight, 20 Tonight"},
        {"next week's event is tried shortly before tonight's", "Tonight 18-23, Next 185-190",
         "17.5 choose Next, 17.6 Next, 18 Tonight, 20 Tonight"},
        {"nobody knows for which this booth has come", "Lunch 12-15, Dinner 18-23", "12 day 1, 13 day 1"},
        {"the other booth's brunch keeps no guests of this one's wedding", "Brunch 9-, Wedding 14-18", "14.1 Wedding"},
        {"a studio stays out of the other booth's fair", "Studio* -2000-, Fair 9-20",
         "0 choose Studio, 10 Studio, 15 Studio, 34 Studio"},
        {"the lunch has one more guest during this booth's wedding", "Lunch 12-15, Wedding 17-23",
         "12 choose Lunch, 13 Lunch, 17 Wedding, 19 choose Lunch, 19.1 Lunch, 20.2 Wedding, 22 Wedding"},
        {"a lunch that goes on beside the other booth's wedding", "Lunch 12-15, Wedding 16-23",
         "12 choose Lunch, 14.8 Lunch, 16.2 choose Lunch, 16.3 Lunch, 18 Lunch, 20 Lunch"},
    };
    // The second argument is isShared, and play() runs a row twice, so each of these is tried four
    // times and those below twice.
    for (const Row &row : anywhere) {
        play(row, false);
        play(row, true);
    }
    for (const Row &row : one)
        play(row, false);
    for (const Row &row : two)
        play(row, true);
}

TEST(WhoseGuests, AreTonightsAlsoIfTheClockWasAYearAheadYesterday) {
    Evening evening{.isShared = true};
    evening.plan("Yesterday -7-");
    evening.plan("Wedding 18-23");
    evening.activate("Yesterday", at(-7));
    evening.lastId = "Yesterday";
    // Set by hand, since guests() would store the hour of the guest. 365 * 24 hours are a year on,
    // so the last guests lie after the moment asked about, and Yesterday, which has no end, must
    // still give way to Wedding at 18.
    evening.lastGuests = at(365 * 24);
    EXPECT_EQ(evening.guests(18), "Wedding");
}
