/*
 * Plays two booths that share events through a list, and compares them with what was said last.
 * The booths don't talk to each other: Store::sync merges the list into one booth and then
 * replaces it with what that booth knows, so a word needs a sync at its speaker and a later one at
 * the other. Where moves are random, they come from a fixed seed, which makes a failure
 * repeatable. Variables such as statuses, running, last and paid hold the expected outcome, and
 * after some closing rounds of syncs both booths must agree with it.
 */
#include "events/recycle_bin.h"
#include "photos/tests/booth.h"

#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QThread>
#include <gtest/gtest.h>

namespace {

// The store's list, as the maker's server keeps it. Whoever writes has read it.
struct Store {
    SharedEvents list;

    // Merging comes first because the list is then replaced as a whole: what the booth hadn't
    // taken in would be lost to the other one. noteTold is last, when the booth's events are in
    // the list.
    void sync(Booth &booth) {
        async::wait(booth.events.merge(list));
        list = {{}, booth.events.deletedEvents()};
        for (const Event &event : booth.events.events())
            list.events << toCloudJson(event);
        async::wait(booth.events.noteTold(booth.events.events()));
    }
};

} // namespace

// The booth starts and ends events, the office enters what was paid. Neither hears of the other for long.
TEST(TwoBooths, AStartSaysNothingAboutThePaymentNorAPaymentAboutTheStart) {
    QRandomGenerator random(47);
    const auto roll = [&random](int sides) { return random.bounded(sides); };
    for (int game = 0; game < 6; ++game) {
        const QTemporaryDir folders[2];
        std::unique_ptr<Booth> booths[2];
        for (int i = 0; i < 2; ++i)
            booths[i] = std::make_unique<Booth>(folders[i].path());
        Store store;
        QStringList ids;
        for (const char *name : {"婚礼", "生日"})
            ids << booths[0]->add(name).id;
        for (int round = 0; round < 2; ++round)
            for (auto &booth : booths)
                store.sync(*booth);
        QMap<QString, EventStatus> statuses;
        QMap<QString, double> paid;
        QString running;
        // Counts from 1, so each payment differs from earlier ones in the game and from 0, which
        // stands for no payment below.
        for (int step = 1; step <= 40; ++step) {
            const QString id = ids[roll(2)];
            const int move = roll(10);
            EventService &booth = booths[0]->events, &office = booths[1]->events;
            // Of ten numbers, 0 and 1 start an event, 2 ends one, 3 to 5 enter a payment, 6
            // restarts a booth, 7 syncs the first booth, 8 and 9 the second.
            if (move < 2) {
                async::wait(booth.activate(id));
                // Starting one leaves the other's expected status alone, so both can be Ongoing
                // while just one is running.
                statuses[id] = EventStatus::Ongoing;
                running = id;
            } else if (move == 2) {
                async::wait(booth.setStatus(id, EventStatus::Completed));
                statuses[id] = EventStatus::Completed;
                if (running == id) running.clear();
            } else if (move < 6) {
                async::wait(office.edit(id, [step](Event &event) { event.depositAmount = step; }));
                paid[id] = step;
            } else if (move == 6) { // switched off for a moment
                const int which = roll(2);
                // The old booth has to be gone before a new one opens the same folder; assigning
                // alone would build the new one first.
                booths[which].reset();
                booths[which] = std::make_unique<Booth>(folders[which].path());
            } else {
                store.sync(*booths[move == 7 ? 0 : 1]);
            }
            const Event *const active = booths[0]->events.activeEvent();
            ASSERT_EQ(active ? active->id : QString(), running) << game << " " << step << " " << move;
        }
        // What the second booth said last enters the list in round 0 and reaches the first in
        // round 1; the last round must leave it at that.
        for (int round = 0; round < 3; ++round)
            for (auto &booth : booths)
                store.sync(*booth);
        for (auto &booth : booths)
            for (const QString &id : ids) {
                const Event &event = *booth->events.find(id);
                EXPECT_EQ(event.status, statuses.value(id)) << game;
                EXPECT_EQ(event.depositAmount.value_or(0), paid.value(id)) << game;
            }
    }
}

// Booths without a line are started and ended as well, and the office corrects what it has just entered.
TEST(TwoBooths, TheLastStartOrEndCountsAndWhatIsTakenBackStaysSo) {
    QRandomGenerator random(47);
    const QTemporaryDir folders[2];
    Booth booths[]{Booth(folders[0].path()), Booth(folders[1].path())};
    Store store;
    const QString fair = booths[0].add("Fair").id;
    EventStatus last = EventStatus::Upcoming;
    double paid = 0;
    for (int day = 0; day < 40; ++day) {
        for (int step = 0; step < 6; ++step) {
            Booth &booth = booths[random.bounded(2)];
            const Event *const event = booth.events.find(fair);
            // The second booth doesn't know the fair until a sync brings it. Without an event the
            // move is 4, so event is dereferenced only when it is there.
            const int move = event ? random.bounded(5) : 4;
            QThread::msleep(3); // no two words at the same time
            if (move == 0) {
                async::wait(booth.events.activate(fair));
                last = EventStatus::Ongoing;
            } else if (move == 1 && event->status != EventStatus::Completed) {
                async::wait(booth.events.setStatus(fair, EventStatus::Completed));
                last = EventStatus::Completed;
            } else if (move == 2 && &booth == &booths[1]) {
                // Goes 300, 3000, 300 and so on: an amount comes back that was already replaced,
                // so an old word and a new one can look the same.
                paid = paid == 300 ? 3000 : 300;
                async::wait(booth.events.edit(fair, [paid](Event &event) { event.depositAmount = paid; }));
            } else {
                // Also reached when an end is drawn for a completed fair or a payment for the
                // first booth.
                store.sync(booth);
            }
        }
        for (int round = 0; round < 4; ++round)
            store.sync(booths[round % 2]);
        for (const Booth &booth : booths) {
            ASSERT_EQ(booth.events.find(fair)->status, last) << day;
            ASSERT_EQ(booth.events.find(fair)->depositAmount.value_or(0), paid) << day;
        }
    }
}

// Both booths serve guests, and what was made of their photos comes when they have gone, whatever became of the event.
TEST(TwoBooths, EveryDeletedEventCanBeRestoredWithAllItsPhotos) {
    struct BoothWithBin : Booth {
        using Booth::Booth;
        // Made from members of Booth, which exist by then, as a base is built before the members.
        RecycleBin bin{events, folders, folder, 0};
        QList<std::pair<PhotoGroup, int>> guests; // with the photos that they have
        QStringList photos;
    };
    QRandomGenerator random(47);
    const auto roll = [&random](int sides) { return random.bounded(sides); };
    const QTemporaryDir folders[2];
    BoothWithBin booths[]{BoothWithBin(folders[0].path()), BoothWithBin(folders[1].path())};
    Store store;
    const Event party = booths[0].add("婚礼");
    for (BoothWithBin &booth : booths) {
        booth.setRoot(booth.folder + "/photos");
        store.sync(booth);
    }
    for (int step = 0; step < 60; ++step) {
        BoothWithBin &booth = booths[roll(2)];
        const bool isThere = booth.events.find(party.id);
        const int move = roll(6);
        // A 0 without the event falls through to the photos, so guests get theirs also while it is
        // deleted. Each saving adds one photo to every group that the booth has started.
        if (move == 0 && isThere)
            booth.guests << std::pair(booth.start(party), 0);
        else if (move < 3 && !booth.guests.isEmpty())
            for (auto &[group, photos] : booth.guests)
                booth.photos << booth.save(group, QByteArray::number(step), ++photos).path;
        else if (move == 3 && isThere)
            async::wait(booth.bin.remove(party.id, true));
        else if (move == 4 && !isThere)
            EXPECT_NO_THROW(async::wait(booth.bin.restore(async::wait(booth.bin.records()).value(0)))) << step;
        else if (move == 5)
            store.sync(booth);
        ASSERT_TRUE(async::finishAll(std::chrono::seconds(20)));
    }
    // A deletion has rounds 0 and 1 to reach both booths. If the event is then still gone, the
    // first restores it, and rounds 2 and 3 bring it to the other.
    for (int round = 0; round < 4; ++round) {
        if (round == 2 && !booths[0].events.find(party.id))
            async::wait(booths[0].bin.restore(async::wait(booths[0].bin.records()).value(0)));
        for (BoothWithBin &booth : booths) {
            store.sync(booth);
            ASSERT_TRUE(async::finishAll(std::chrono::seconds(20)));
        }
    }
    for (const BoothWithBin &booth : booths) {
        ASSERT_TRUE(booth.events.find(party.id));
        // Without any photos the loop below would check nothing.
        EXPECT_FALSE(booth.photos.isEmpty());
        for (const QString &photo : booth.photos)
            EXPECT_TRUE(QFile::exists(photo)) << photo.toStdString();
    }
}

// Whoever hands over the photos copies both booths' folders onto one disk.
TEST(TwoBooths, TheirFoldersOfAnEventHaveDifferentNames) {
    const QTemporaryDir folders[2];
    Booth booths[]{Booth(folders[0].path()), Booth(folders[1].path())};
    Store store;
    const Event party = booths[0].add("婚礼");
    for (Booth &booth : booths) {
        booth.setRoot(booth.folder + "/photos");
        store.sync(booth);
    }
    const QString made = booths[0].start(party).folder, there = booths[1].start(party).folder;
    EXPECT_EQ(QFileInfo(made).fileName(), "婚礼");
    EXPECT_NE(QFileInfo(there).fileName(), "婚礼");
    booths[1].setRoot(booths[0].folder + "/photos"); // one network folder for both
    EXPECT_EQ(booths[1].start(party).folder, made);
}

// An earlier release on the other booth sends its whole record.
TEST(TwoBooths, ARunningEventIsntEndedByWhoeverHasntHeardOfItsStart) {
    const QTemporaryDir folder;
    Booth booth(folder.path());
    Event event = booth.add("婚礼");
    async::wait(booth.events.activate(event.id));
    Store store;
    store.sync(booth);
    // Sends the whole record with a time 1000 later than the booth's own, so it is the newer one:
    // its 500 has to arrive, its Upcoming must not undo the start, and its Completed ends the
    // event.
    const auto send = [&](EventStatus status) {
        event.status = status;
        event.depositAmount = 500;
        event.updatedAt = *booth.events.find(event.id)->updatedAt + 1000;
        async::wait(booth.events.merge({{toCloudJson(event)}, {}}));
    };
    send(EventStatus::Upcoming);
    ASSERT_TRUE(booth.events.activeEvent());
    EXPECT_EQ(booth.events.activeEvent()->status, EventStatus::Ongoing);
    EXPECT_EQ(booth.events.activeEvent()->depositAmount, 500);
    send(EventStatus::Completed);
    EXPECT_FALSE(booth.events.activeEvent());
}
