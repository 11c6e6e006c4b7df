/*
 * Follows two events with a waiting print each through two ways of deletion. One event disappears
 * through a merge and its print stays open; the other goes to the bin and its print ends. The
 * second is then restored and must count a print that was recorded while it lay there.
 */
#include "shell/application/printing.h"

#include "base/wait.h"
#include "testing/wait.h"

#include <QQuickWindow>
#include <QTemporaryDir>
#include <gtest/gtest.h>

// What waits for a printer goes with it, unless another booth's operator deletes it: he doesn't see who waits here.
// Another booth's prints come out, whether somebody deletes it or not.
TEST(EventCounts, AnEventThatReturnsKnowsItsPrints) {
    QTemporaryDir folder;
    Channels channels;
    QQuickWindow window;
    Core core(AppPaths(folder.path()), channels, window);
    EventsRoom events(core);
    PrintingRoom printing(core, events);
    async::wait(events.events.load());
    async::wait(printing.history.load());
    Event wish;
    wish.name = "婚礼";
    const Event event = async::wait(events.events.create(wish));
    // Three prints count from the start, without any job in the history for them.
    async::wait(printing.history.setBaselineIfAbsent(event.id, 3));
    PrintRequest order;
    order.image = QByteArray(9, 'x');
    order.eventId = event.id;
    order.profiles = {PrinterProfile{.printerId = "mac_cups:switched-off"}};
    const QString waiting = async::wait(printing.service.submitPrint(order)).records.value(0);
    // Same name as the first event, so only the id tells the two apart.
    const Event fair = async::wait(events.events.create(wish));
    order.eventId = fair.id;
    const QString ofFair = async::wait(printing.service.submitPrint(order)).records.value(0);
    ASSERT_FALSE(printing.history.history().byKey(waiting)->isOver());
    // The merge brings no events and one deletion, which carries the event's own time of change.
    async::wait(events.events.merge({{}, {{fair.id, *fair.updatedAt}}}));
    ASSERT_FALSE(events.events.find(fair.id));
    async::wait(events.bin.remove(event.id, false));
    EXPECT_TRUE(waitFor([&] { return printing.history.history().byKey(waiting)->isOver(); }));
    EXPECT_FALSE(printing.history.history().byKey(ofFair)->isOver());

    PrintJob job;
    job.id = job.recordId = "late";
    job.eventId = event.id;
    job.createdAt = job.finishedAt = QDateTime::currentDateTime();
    async::wait(printing.history.add(job));
    async::wait(events.bin.restore(async::wait(events.bin.records()).value(0)));
    // The baseline of 3 and the late job make 4; the print that ended unprinted adds nothing.
    EXPECT_EQ(events.events.find(event.id)->printedCount, 4);
    // This print is still open, so it is cancelled before the wait for remaining work.
    async::wait(printing.service.cancelJob(ofFair));
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(30)));
}
