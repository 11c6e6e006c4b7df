/*
 * Checks that a printer's paper count follows the print history with no print missed or counted
 * twice. One ledger is calibrated and books a single print; the prints after it only reach the
 * history. A later ledger on the same folder and history has to make up the difference when it
 * loads.
 */
#include "printing/paper/paper_ledger.h"

#include "base/wait.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

PrintJob printed(const QString &record, int copies, const QString &mode = "standard") {
    PrinterProfile profile;
    profile.printerId = "mac_cups:DS620";
    profile.printMode = mode;
    PrintJob job;
    job.id = job.recordId = record;
    job.copies = copies;
    job.submittedProfile = std::make_shared<PrinterProfile>(profile);
    // A minute ahead, so that the print surely ends after the calibration made in the same test.
    job.createdAt = job.finishedAt = QDateTime::currentDateTime().addSecs(60);
    return job;
}

// The id is in another case than in the stock, so the lookup has to ignore case. An unknown count
// comes out as -1.
int remaining(const PaperLedger &ledger) { return ledger.book().find("MAC_CUPS:ds620", "4x6")->remaining.value_or(-1); }

} // namespace

// Each print is counted once, also when the booth was killed between the print and the count.
TEST(PaperLedger, CountsEachPrintOnce) {
    const QTemporaryDir folder;
    PrintHistoryStore history(folder.filePath("history"));
    const PaperStock paper{.printerId = "mac_cups:DS620", .media = "4x6"};
    {
        PaperLedger ledger(folder.filePath("paper"), history);
        async::wait(history.load());
        async::wait(ledger.calibrate(paper, 100));
        async::wait(history.add(printed("1", 1)));
        for (int time = 0; time < 2; ++time)
            async::wait(ledger.bookEnded(history.history().byKey("1")));
        EXPECT_EQ(remaining(ledger), 99);
        PrintJob cancelled = printed("2", 5);
        cancelled.status = PrintJobStatus::Cancelled;
        cancelled.completedCopies = 2; // the paper ended then
        // Neither this print nor the next is booked here; they wait for the load below.
        async::wait(history.add(cancelled));
        async::wait(history.add(printed("3", 1, "2x6x2"))); // two strips on one sheet
        async::wait(ledger.add(paper, 50));
        EXPECT_THROW(async::wait(ledger.add({.printerId = "x", .media = "4x6"}, 50)), Problem);
    }
    for (const bool isLost : {false, true}) { // the file, by a power cut while it was rebuilt
        if (isLost) QFile::rename(folder.filePath("paper/ledger.json"), folder.filePath("paper/ledger.json.bak"));
        PaperLedger next(folder.filePath("paper"), history);
        async::wait(next.load());
        // 99 were left and 50 came in; the cancelled job used 2 of its 5 sheets and the strips 1,
        // which leaves 146. The second pass expects the same, so a load must not count them again.
        EXPECT_EQ(remaining(next), 99 + 50 - 2 - 1);
        EXPECT_EQ(next.book().find("mac_cups:DS620", "4x6")->confirmedConsumed, 4);
        async::wait(next.fold());
    }
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(5)));
}
