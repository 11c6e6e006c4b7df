/*
 * Plays 30 random games in which three booths with differing clocks change their lists and
 * exchange them through a server's list, then checks that all lists agree. Beside the lists,
 * `latest` notes for each event the newest stamp and what was said with it, without the help of
 * mergeEvents(), and the outcome is held against that. The dice have a fixed seed, so a failure
 * comes again on the next run.
 */
#include "events/event_merge.h"

#include <gtest/gtest.h>
#include <random>

namespace {

struct Booth {
    EventList list;
    qint64 clock; // how far it is off
    QHash<QString, Event> bin = {};
};

SharedEvents toShared(const EventList &list) {
    SharedEvents shared{{}, list.deleted};
    for (const Event &event : list.events)
        shared.events << toCloudJson(event);
    return shared;
}

// One way only: `list` takes in the others' events and deletions, and `others` stays as it is.
void sync(EventList &list, const EventList &others) { list = mergeEvents(list, toShared(others)); }

QMap<QString, QString> namesIn(const EventList &list) {
    QMap<QString, QString> names;
    for (const Event &event : list.events)
        names[event.id] = event.name;
    return names;
}

} // namespace

// Booths edit, delete and restore what they know of, and hear of each other now and then. At the end all say the same,
// and no event has anything but its newest word.
TEST(EventMerge, BoothsAgreeInTheEnd) {
    std::mt19937 dice(5);
    const auto roll = [&dice](int sides) { return int(dice() % unsigned(sides)); };
    for (int game = 0; game < 30; ++game) {
        // One clock is 3 minutes ahead and one 7 behind, while steps are less than 20 seconds
        // apart, so a later change can have the earlier stamp.
        Booth booths[] = {{{}, 0}, {{}, 180'000}, {{}, -420'000}};
        EventList server;
        QHash<QString, std::pair<qint64, QStringList>> latest; // the time and the words of it; "" for a deletion
        const auto say = [&latest](const QString &id, qint64 time, const QString &word) {
            auto &[when, words] = latest[id];
            // Two booths may give one event the same stamp; then either word may win, and both are
            // kept.
            if (time > when) words.clear();
            if (time >= when) words << word;
            when = std::max(when, time);
        };
        qint64 now = 1'800'000'000'000;
        for (int step = 0; step < 300; ++step) {
            Booth &booth = booths[roll(3)];
            EventList &list = booth.list;
            now += roll(20'000);
            const qint64 clock = now + booth.clock;
            const QString word = QStringLiteral("%1").arg(step);
            const int wish = roll(6);
            if (wish == 0 && list.events.size() < 5) {
                Event event;
                event.id = "evt-" + word;
                event.name = word;
                event.date = event.createdAt = QDateTime::fromMSecsSinceEpoch(now);
                event.updatedAt = nextStamp(event, clock);
                list.events << event;
                say(event.id, *event.updatedAt, word);
            } else if (wish <= 2 && !list.events.isEmpty()) {
                // A roll of 0 comes here too when the booth has five events or more, and deletes
                // as a 2 does.
                const qsizetype place = roll(int(list.events.size()));
                Event &event = list.events[place];
                event.updatedAt = nextStamp(event, clock);
                event.name = word;
                say(event.id, *event.updatedAt, wish == 1 ? word : QString());
                if (wish == 1) continue;
                booth.bin[event.id] = event;
                list.deleted[event.id] = *event.updatedAt;
                list.events.removeAt(place);
            } else if (wish == 3 && !list.deleted.isEmpty()) {
                Event event = booth.bin.value(list.deleted.firstKey());
                if (event.id.isEmpty()) continue; // deleted elsewhere before it was known here
                event.updatedAt = list.deleted.take(event.id);
                event.updatedAt = nextStamp(event, clock);
                event.name = word;
                list.events << event;
                say(event.id, *event.updatedAt, word);
            } else if (wish == 4) {
                sync(server, list);
            } else {
                // Rolls that found nothing to edit or restore end here as well.
                sync(list, server); // an answer that got lost is one that isn't asked for
            }
        }
        // One round isn't enough: the first booth fetches before the third has handed in its
        // changes, and gets them only in the second.
        for (int round = 0; round < 2; ++round)
            for (Booth &booth : booths) {
                sync(server, booth.list);
                sync(booth.list, server);
            }
        for (const Booth &booth : booths) {
            EXPECT_EQ(namesIn(booth.list), namesIn(server));
            EXPECT_EQ(booth.list.deleted, server.deleted);
            EXPECT_EQ(mergeEvents(booth.list, toShared(server)), booth.list); // nothing new, nothing to write
        }
        const QMap<QString, QString> names = namesIn(server);
        // A deleted event has no name here, so value() gives an empty string, which matches the
        // word of a deletion.
        for (auto word = latest.begin(); word != latest.end(); ++word)
            EXPECT_TRUE(word->second.contains(names.value(word.key()))) << word.key().toStdString();
    }
}
