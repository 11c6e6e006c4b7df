/*
 * Tests that the booths of one store come to the same events and print counts, and that other
 * stores learn nothing of them. Two booths with folders of their own talk to one server, which can
 * be told to lose answers, refuse or stop. Changes travel only when a booth shares or reports, so
 * a change needs a call on the side that made it and then one on the side that is to see it.
 */
#include "cloud/sync/booth_report.h"
#include "cloud/tests/store_booth.h"

#include <gtest/gtest.h>
#include <random>

using namespace std::chrono_literals;

namespace {

class StoreSyncTest : public testing::Test {
protected:
    StoreSyncTest() {
        qputenv("BOOTH_SERVER", server_.address().toUtf8());
        qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere"); // never the developer's own keyring
        // The variables above are set first, because these constructors already sign in. Both
        // booths use the server's own account and so belong to one store.
        one_ = std::make_unique<StoreBooth>(server_, folders_[0].path());
        other_ = std::make_unique<StoreBooth>(server_, folders_[1].path());
    }

    MakerServer server_;
    QTemporaryDir folders_[2];
    std::unique_ptr<StoreBooth> one_, other_;
};

QMap<QString, QString> namesOf(const EventService &service) {
    QMap<QString, QString> names;
    for (const Event &event : service.events())
        names[event.id] = event.name;
    // Deletions are compared too: two booths agree only if they also know of the same deleted
    // events.
    for (const QString &deleted : service.deletedEvents().keys())
        names[deleted] = "deleted";
    return names;
}

// Both change events at the same time, over a net that loses and breaks answers, and end in the middle.
TEST_F(StoreSyncTest, TwoBoothsAgreeInTheEnd) {
    // The fixed seed gives the same rolls in each run, so a failure can be repeated.
    std::mt19937 dice(19);
    const auto roll = [&dice](size_t sides) { return dice() % sides; };
    const char *const faults[] = {"lost", "cut", "503", "409", "login-page"};
    for (int step = 0; step < 120; ++step) {
        StoreBooth &booth = roll(2) ? *one_ : *other_;
        const QList<Event> events = booth.events.events();
        const QString name = QString::number(step);
        // Happens at steps 39, 79 and 119.
        if (step % 40 == 39) { // one ends while it sends, and starts again
            // The sync is started without waiting for it, so the booth ends in the middle of it.
            // Its failure is expected and dropped.
            async::detach(&booth.sync, booth.sync.sync(), [](const Problem &) {});
            std::unique_ptr<StoreBooth> &ended = &booth == one_.get() ? one_ : other_;
            // Copied, because booth refers to the object that is destroyed below.
            const QString folder = booth.folder;
            // The new booth signs in as it starts and stops the program if that fails, so the
            // faults have to end first.
            server_.heal();
            ended.reset();
            ended = std::make_unique<StoreBooth>(server_, folder);
            continue;
        }
        if (roll(3) == 0) server_.fault("/api/events", faults[roll(std::size(faults))]);
        // 0 adds an event, 1 shares, 2 removes and 3 or 4 rename. A booth without events adds one
        // whatever was rolled.
        const auto wish = roll(5);
        if (wish == 0 || events.isEmpty()) {
            booth.add(name);
        } else if (wish == 1) {
            booth.share();
        } else {
            const QString event = events[qsizetype(roll(size_t(events.size())))].id;
            try {
                async::wait(wish == 2 ? booth.events.remove(event)
                                      : booth.events.edit(event, [name](Event &event) { event.name = name; }));
            } catch (const Problem &) { // the other booth has just deleted it
            }
        }
    }
    server_.heal();
    // One round isn't enough: the first booth shares before the second has sent its changes, and
    // hears of them only in the next round.
    for (int round = 0; round < 3; ++round)
        for (StoreBooth *booth : {one_.get(), other_.get()})
            booth->share();
    // Two empty lists would agree as well and prove nothing.
    EXPECT_FALSE(one_->events.events().isEmpty());
    EXPECT_EQ(namesOf(one_->events), namesOf(other_->events));
}

TEST_F(StoreSyncTest, WhatIsTakenBackAtOnceDoesntReturn) {
    const QString event = one_->add("婚礼").id;
    // The last sum equals the first. A booth that took it for the old, known value would be left
    // with 300.
    for (const double sum : {3000, 300, 3000}) {
        async::wait(one_->events.edit(event, [sum](Event &event) { event.depositAmount = sum; }));
        // Waits after each edit, so that the server gets three changes and not just the last one.
        ASSERT_TRUE(async::finishAll(10s)); // the server has it
    }
    for (StoreBooth *booth : {one_.get(), other_.get()}) {
        booth->share();
        EXPECT_EQ(booth->events.find(event)->depositAmount, 3000);
    }
}

TEST_F(StoreSyncTest, AnotherStoreSeesNothingOfIt) {
    one_->add("婚礼");
    one_->share();
    server_.call({"account", "13900000002", "another", "别家门店"});
    const QTemporaryDir folder;
    StoreBooth stranger(server_, folder.path(), "13900000002", "another");
    stranger.share();
    // The second booth of the same store is the counter-check: it gets the event, so the event did
    // reach the server.
    other_->share();
    EXPECT_EQ(stranger.events.events().size(), 0);
    EXPECT_EQ(other_->events.events().size(), 1);
}

TEST_F(StoreSyncTest, TheHeartbeatTellsOfTheStoresOwnEvents) {
    Event wedding, gala, party;
    wedding.id = "of another store";
    gala.id = "of this one";
    party.id = "of nobody yet";
    gala.equipmentList = party.equipmentList = {"DS620"};
    // Wedding is claimed for another store, gala for this one, and party for none.
    async::wait(one_->owners.claim({wedding.id}, "another"));
    async::wait(one_->owners.claim({gala.id}, one_->api.storeId()));
    const QJsonObject told = boothReport({wedding, gala, party}, one_->owners, one_->api.storeId());
    // Wedding is left out although it comes first, so gala moves up to index 0. An event without
    // an owner counts as the store's own.
    EXPECT_EQ(told["eventCount"], 2);
    EXPECT_EQ(told["scheduleData"][0]["eventId"], gala.id);
    EXPECT_EQ(told["scheduleData"][1]["eventId"], party.id);
    // Both events list the DS620, yet it is told once.
    EXPECT_EQ(told["equipment"], QJsonArray({"DS620"}));
}

// So that they keep their guests apart from the first one on, also where a party has no line.
TEST_F(StoreSyncTest, TheBoothsOfAStoreKnowEachOther) {
    const QSet<QString> both{one_->api.machineId(), other_->api.machineId()};
    // The second booth started when the first was already known, so it has both from its own
    // start. The first one needs another heartbeat.
    EXPECT_EQ(other_->machine.storeMachines(), both);
    async::wait(one_->machine.heartbeat());
    EXPECT_EQ(one_->machine.storeMachines(), both);

    server_.stop();
    // Starts without signing in, as the server is down. What it knows of the other booth can only
    // come from its folder.
    one_ = std::make_unique<StoreBooth>(server_, QString(one_->folder), QString(), QString());
    async::wait(one_->machine.heartbeat());
    EXPECT_EQ(one_->machine.storeMachines(), both);
    server_.start();
}

TEST_F(StoreSyncTest, ABoothKeepsItsStoresApart) {
    const Event wedding = one_->add("婚礼"), deleted = one_->add("取消的婚礼");
    // Leaves a deletion behind, which must stay with the first store just like the wedding.
    async::wait(one_->events.remove(deleted.id));
    one_->share();
    server_.call({"account", "13900000002", "another", "别家门店"});
    one_->signIn("13900000002", "another");
    const Event party = one_->add("年会");
    one_->share();
    // The wedding belongs to the first store, so its report is refused while the other one is
    // signed in; the party's goes through.
    EXPECT_FALSE(async::wait(one_->reports.report(wedding.id)));
    EXPECT_TRUE(async::wait(one_->reports.report(party.id)));

    const QTemporaryDir another;
    StoreBooth stranger(server_, another.path(), "13900000002", "another");
    stranger.share();
    // Neither the wedding nor the deletion has come along with the booth.
    EXPECT_EQ(namesOf(stranger.events), (QMap<QString, QString>{{party.id, "年会"}}));

    // Back in the first one it goes on as before, with what was changed meanwhile.
    async::wait(one_->events.edit(wedding.id, [](Event &event) { event.name = "金婚"; }));
    one_->signIn(server_.phone(), server_.password());
    one_->share();
    other_->share();
    EXPECT_EQ(namesOf(other_->events), (QMap<QString, QString>{{wedding.id, "金婚"}, {deleted.id, "deleted"}}));
}

TEST_F(StoreSyncTest, APartyWithoutALineStaysWithItsStore) {
    // So many faults that the share below can't get through by asking again: the party is still
    // unsent when the store changes.
    server_.fault("/api/events", "503", 1000);
    one_->add("年会");
    one_->share();
    server_.heal();
    server_.call({"account", "13900000002", "another", "别家门店"});
    one_->signIn("13900000002", "another");
    // With the line back, this would be the moment to hand the party to the wrong store.
    one_->share();
    const QTemporaryDir folder;
    StoreBooth stranger(server_, folder.path(), "13900000002", "another");
    stranger.share();
    EXPECT_EQ(stranger.events.events().size(), 0);
}

TEST_F(StoreSyncTest, BothCountThePrintsOfBoth) {
    const QString event = one_->add("婚礼").id;
    one_->events.setPrintedCount(event, 10); // from before it kept records
    one_->share();
    other_->share();
    ASSERT_TRUE(other_->events.find(event));
    const auto report = [event](StoreBooth &booth) { return async::wait(booth.reports.report(event)); };

    EXPECT_TRUE(report(*one_));
    const PrintJob job = one_->print(event, 2);
    one_->print(event, 1);
    other_->print(event, 4);
    // The first booth reports twice, because the second one's prints reach the server only after
    // its first turn.
    for (StoreBooth *booth : {one_.get(), other_.get(), one_.get()})
        EXPECT_TRUE(report(*booth));
    // 10 from before, 2 and 1 from the first booth and 4 from the second make 17.
    EXPECT_EQ(one_->printed(event), 17);
    EXPECT_EQ(other_->printed(event), 17);
    // The second booth now holds the first one's record, marked as remote and with its machine,
    // but without the name of the preview.
    const PrintJobRef seen = other_->history.history().byKey(job.recordId);
    ASSERT_TRUE(seen);
    EXPECT_TRUE(seen->remote);
    EXPECT_EQ(seen->sourceMachineId, one_->api.machineId());
    EXPECT_EQ(other_->history.history().otherBooths(), QSet<QString>{one_->api.machineId()});
    EXPECT_EQ(seen->previewAsset, "");

    // Only what changed is sent.
    const auto sent = [this] {
        // Adds up the records of all requests so far, so the difference of two calls is what was
        // sent in between.
        int records = 0;
        for (const QJsonValue &request : server_.requests("/api/machine/print-records"))
            records += int(QJsonDocument::fromJson(request["body"].toString().toUtf8())["records"].toArray().size());
        return records;
    };
    const int before = sent();
    // Of the 2 copies only 1 was completed, which takes the total from 17 to 16.
    async::wait(one_->history.change(job.recordId, [](PrintJob &job) { job.completedCopies = 1; }));
    EXPECT_TRUE(report(*one_));
    EXPECT_EQ(sent(), before + 1);
    EXPECT_TRUE(report(*other_));
    EXPECT_EQ(other_->printed(event), 16);

    // What the server refuses isn't asked again.
    server_.fault("/api/machine", "403");
    EXPECT_FALSE(report(*one_));
    // Counted after the first refusal: the second report has to fail without another request.
    const qsizetype asked = server_.requests("/api/machine/").size();
    EXPECT_FALSE(report(*one_));
    EXPECT_EQ(server_.requests("/api/machine/").size(), asked);
}

} // namespace
