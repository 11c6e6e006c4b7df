/*
 * Checks which waiting job starts on which printer, and when. Jobs are queued with the printers
 * that may take them and a time that gives their place in the line. The dispatcher reports a start
 * through a callback, the fixture notes it as "job@printer", and the tests compare these notes
 * after each change.
 */
#include "printing/print_dispatcher.h"

#include <gtest/gtest.h>

namespace {

struct PrintDispatcherTest : testing::Test {
    QStringList started;
    // The callback writes to `started`, which is declared before the dispatcher and so outlives
    // it.
    PrintDispatcher dispatcher{[this](const QString &job, const QString &printer) { started << job + "@" + printer; }};
    qint64 time = 0;

    void add(const QString &job, const QStringList &printers) {
        // The clock goes on by a millisecond per job, so jobs stand in the order in which they
        // were added.
        dispatcher.enqueue(job, {printers, QDateTime::fromMSecsSinceEpoch(++time)});
    }
    // Empties the list too, so the next check sees only what started since.
    QStringList takeStarted() { return std::exchange(started, {}); }
};

} // namespace

TEST_F(PrintDispatcherTest, SpreadsTheWorkAndKeepsTwoOnEachPrinter) {
    add("1", {"a", "b"});
    EXPECT_EQ(takeStarted(), QStringList()); // no printer is known yet
    dispatcher.setAvailable({"a", "b"});
    for (const char *job : {"2", "3", "4", "5"})
        add(job, {"a", "b"});
    // The less busy printer gets the next job, and a tie goes to the first: 1 to a, 2 to b, 3 to
    // a, 4 to b. Both then hold two, so 5 waits for a finish.
    EXPECT_EQ(takeStarted(), (QStringList{"1@a", "2@b", "3@a", "4@b"}));
    dispatcher.finish("2");
    EXPECT_EQ(takeStarted(), QStringList{"5@b"});
}

TEST_F(PrintDispatcherTest, OnePrinterNeverWaitsForAnother) {
    dispatcher.setAvailable({"b"});
    add("unplugged", {"a"});
    add("either", {"a", "b"});
    EXPECT_EQ(takeStarted(), QStringList{"either@b"});
    dispatcher.block("b");
    add("behind", {"b"});
    // Naming b as available again doesn't lift its block, so "behind" still waits.
    dispatcher.setAvailable({"a", "b"});
    EXPECT_EQ(takeStarted(), QStringList{"unplugged@a"});
    dispatcher.unblock("b");
    EXPECT_EQ(takeStarted(), QStringList{"behind@b"});
}

TEST_F(PrintDispatcherTest, KeepsTheOrderOfTheOrders) {
    add("first", {"a"});
    add("second", {"a"});
    // Time 0 lies before the 1 and 2 of the others, so it starts first though it was queued last.
    dispatcher.enqueue("earlier", {{"a"}, QDateTime::fromMSecsSinceEpoch(0)}); // its place was reserved
    EXPECT_TRUE(dispatcher.remove("first"));
    EXPECT_FALSE(dispatcher.remove("first"));
    dispatcher.setAvailable({"a"});
    EXPECT_EQ(takeStarted(), (QStringList{"earlier@a", "second@a"}));
}

TEST_F(PrintDispatcherTest, GivesAPrinterToOneJobAlone) {
    dispatcher.setAvailable({"a", "b"});
    add("before", {"a"});
    // It needs both places of the printer and one is taken. "behind" would fit into the free one,
    // but must not slip past, or the panorama might wait for ever.
    dispatcher.enqueue("panorama", {{"a"}, QDateTime::fromMSecsSinceEpoch(++time), PrintDispatcher::placesOfPrinter});
    add("behind", {"a"});
    add("elsewhere", {"b"});
    EXPECT_EQ(takeStarted(), (QStringList{"before@a", "elsewhere@b"}));
    dispatcher.finish("before");
    EXPECT_EQ(takeStarted(), QStringList{"panorama@a"});
    dispatcher.finish("panorama");
    EXPECT_EQ(takeStarted(), QStringList{"behind@a"});
}

// Its paper is too short for a panorama.
TEST_F(PrintDispatcherTest, LetsPhotosPassAPanoramaThatNoPrinterTakes) {
    dispatcher.setAvailable({"a"});
    dispatcher.setTakesWhole("a", false);
    dispatcher.enqueue("panorama",
                       {{"a", "b"}, QDateTime::fromMSecsSinceEpoch(++time), PrintDispatcher::placesOfPrinter});
    add("photo", {"a"});
    EXPECT_EQ(takeStarted(), QStringList{"photo@a"});
    // Now that the printer can take it, the panorama holds the line again: "behind" stays back
    // although one place is free.
    dispatcher.setTakesWhole("a", true);
    add("behind", {"a"});
    EXPECT_EQ(takeStarted(), QStringList());
    dispatcher.finish("photo");
    EXPECT_EQ(takeStarted(), QStringList{"panorama@a"});
}

TEST_F(PrintDispatcherTest, KeepsAJobInFrontThatItsPrinterRefused) {
    for (const char *job : {"1", "2", "3"})
        add(job, {"a"});
    dispatcher.moveToFront("2");
    dispatcher.moveToFront("3");
    EXPECT_EQ(dispatcher.waiting(), (QStringList{"3", "2", "1"}));
    dispatcher.setAvailable({"a"});
    EXPECT_EQ(takeStarted(), (QStringList{"3@a", "2@a"}));
    // Without a printer, the jobs taken back stay in the line instead of starting again at once.
    dispatcher.setAvailable({});
    dispatcher.takeBack("2");
    dispatcher.takeBack("3");
    EXPECT_EQ(dispatcher.waiting(), (QStringList{"3", "2", "1"}));
}
