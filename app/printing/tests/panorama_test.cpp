/*
 * Sends photos and panoramas through a whole booth to simulated DS620 printers and compares the
 * files in their trays with the records, the paper ledger and the holds. The fixture adds the
 * printer and keeps one folder for the test, so a second booth on it stands for a restart. Faults
 * are given to the simulator as files in its tray. A booth has to be stopped and its work finished
 * before it is destroyed or another one opens the folder.
 */
#include "base/files.h"
#include "panorama_booth.h"
#include "testing/print_server.h"
#include "testing/wait.h"

#include <QDir>
#include <QImage>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

struct PanoramaTest : testing::Test {
    PrintServer &server = PrintServer::running();
    const QString second = "DS6SECOND" + QString::number(QCoreApplication::applicationPid()); // on the same bus
    // Members are initialised in this order: the bus needs the server and the second serial number
    // from above.
    const QStringList bus = server.addDs620({"pace=0.01", "patience=2", server.folder(second)});
    const QDir tray{server.folder("ds620")};
    const QTemporaryDir folder;
    QByteArray picture;

    PanoramaTest() {
        const QString file = folder.filePath("photo.jpg");
        QImage photo(600, 200, QImage::Format_RGB32);
        photo.fill(Qt::darkCyan);
        photo.save(file);
        picture = readFile(file);
    }
    int count(const char *sheets) const { return int(tray.entryList({sheets}).size()); }
    // Returns when the simulator has taken the file away, so a fault is in force before the next
    // order. A failed ASSERT here leaves only this function, and the calling test goes on.
    void put(const char *name, const QByteArray &text) const {
        const QString path = tray.filePath(name);
        replaceFile(path, text);
        ASSERT_TRUE(waitFor([&] { return !QFile::exists(path); }));
    }
};

} // namespace

// A sheet that broke off holds its printer, also after a restart, until somebody has looked. Nothing prints twice.
TEST_F(PanoramaTest, HoldsThePrinterAfterASheetInDoubt) {
    QString photo;
    {
        PanoramaBooth booth(folder.path(), bus);
        const PrintJob whole = booth.end(booth.order("ds620_panorama_3", picture));
        EXPECT_EQ(whole.status, PrintJobStatus::Done) << whole.outputMessage.toStdString();
        EXPECT_EQ(count("sheet-*.png"), 1);

        // A two-panel order breaks at its last panel, so part of the sheet has already been
        // printed.
        put("faults", "panel 2 error 1300");
        const PrintJob torn = booth.end(booth.order("ds620_panorama_2", picture));
        EXPECT_EQ(torn.status, PrintJobStatus::Error);
        EXPECT_GT(torn.paperUncertainUnits, 0);
        photo = booth.order("standard", picture);
        // The ledger books an ended job in the background, so the hold may come a little after
        // end() returns.
        EXPECT_TRUE(waitFor([&] { return !booth.paper.book().holdOf(ds620).isEmpty(); }));
        EXPECT_EQ(booth.store.history().byKey(photo)->status, PrintJobStatus::Queued);
        EXPECT_THROW(async::wait(resumeDs620(booth.service, booth.paper, ds620)), Problem) << "it is jammed";
        booth.service.stop();
        EXPECT_TRUE(async::finishAll(30s));
    }
    PanoramaBooth booth(folder.path(), bus);
    // Not waited for yet: the next photo has to be ordered while the holds are still being
    // learned, and must not slip through to the printer.
    const auto learning = async::Shared(learnHolds(booth.service, booth.paper));
    photo = booth.order("standard", picture); // before anybody knows
    EXPECT_TRUE(waitFor([&] { return learning.future().isFinished(); }));
    EXPECT_EQ(booth.service.holdOf(ds620), Obstacle::PanoramaInDoubt);
    // This only frees the simulated printer. The hold stays until resumeDs620 lifts it, which was
    // refused above while the sheet was stuck.
    put("clear", "x");
    async::wait(resumeDs620(booth.service, booth.paper, ds620));
    EXPECT_EQ(booth.end(photo).status, PrintJobStatus::Done);
    EXPECT_TRUE(async::wait(booth.paper.held()).isEmpty());
    EXPECT_EQ(count("sheet-*.png"), 1);
    EXPECT_EQ(count("torn-*.png"), 1);
    // Photos were ordered in both booths, but only one may have come out.
    EXPECT_EQ(count("job-*.pdf"), 1);
    EXPECT_FALSE(readFile(tray.filePath("journal")).contains("OVERLAP"));

    const PaperReading reading = async::wait(readPaperOfDs620(booth.service, booth.paper, ds620, "DS620"));
    // The roll is booked as 6x8 for panoramas too, whatever their finished length.
    EXPECT_EQ(booth.paper.book().find(ds620, "6x8")->remaining, reading.remaining);
    booth.service.stop();
    EXPECT_TRUE(async::finishAll(30s));
}

// Photos, panoramas and questions about the paper all want the same printer.
TEST_F(PanoramaTest, IsAloneOnItsPrinter) {
    PanoramaBooth booth(folder.path(), bus);
    QStringList jobs;
    for (const char *mode : {"standard", "ds620_panorama_2", "standard", "standard"})
        jobs << booth.order(mode, picture);
    int refusals = 0;
    const auto areOver = [&] {
        try {
            // Each look at the jobs also asks for the paper, so the questions compete with the
            // printing. The only refusal allowed is that the printer is busy.
            async::wait(readPaperOfDs620(booth.service, booth.paper, ds620, "DS620"));
        } catch (const Problem &problem) {
            EXPECT_EQ(problem.code(), "busy") << problem.text().toStdString();
            ++refusals;
        }
        return std::all_of(jobs.begin(), jobs.end(),
                           [&](const QString &key) { return booth.store.history().byKey(key)->isOver(); });
    };
    EXPECT_TRUE(waitFor(areOver));
    for (const QString &key : jobs)
        EXPECT_EQ(booth.end(key).status, PrintJobStatus::Done) << booth.end(key).outputMessage.toStdString();
    // Without a single refusal, no question would have met a job and the test would show nothing.
    EXPECT_GT(refusals, 0);
    EXPECT_EQ(count("sheet-*.png"), 1);
    EXPECT_EQ(count("job-*.pdf"), 3);
    EXPECT_FALSE(readFile(tray.filePath("journal")).contains("OVERLAP"));
    booth.service.stop();
    EXPECT_TRUE(async::finishAll(30s));
}

// Their numbers tell two printers apart, wherever they are plugged in, and neither waits for the other.
TEST_F(PanoramaTest, FindsEachOfTwoPrinters) {
    const QString add = "cd %1 && lpadmin -p other -E -v 'usb://DNP/DS620?serial=%2' -P ds620.ppd -D 'DS620 other'";
    ASSERT_EQ(std::system(add.arg(server.folder(""), second).toUtf8()), 0);
    const QDir otherTray(server.folder(second));
    PanoramaBooth booth(folder.path(), bus);
    // A braced list is evaluated from left to right, so the orders are placed as written.
    const QStringList jobs{booth.order("ds620_panorama_3", picture),
                           booth.order("ds620_panorama_2", picture, {"other"}), booth.order("standard", picture),
                           booth.order("standard", picture, {"other"})};
    for (const QString &key : jobs)
        EXPECT_EQ(booth.end(key).status, PrintJobStatus::Done) << booth.end(key).outputMessage.toStdString();
    // The three-panel sheet is the longer one, 6036 rows against 4236, so swapped printers would
    // show.
    EXPECT_EQ(QImage(tray.filePath("sheet-1.png")).height(), 6036);
    EXPECT_EQ(QImage(otherTray.filePath("sheet-1.png")).height(), 4236);
    for (const QDir &each : {tray, otherTray}) {
        EXPECT_EQ(each.entryList({"job-*.pdf"}).size(), 1);
        EXPECT_FALSE(readFile(each.filePath("journal")).contains("OVERLAP"));
    }
    booth.service.stop();
    EXPECT_TRUE(async::finishAll(30s));
}

// One of two printers is off, and the other's roll nears its end.
TEST_F(PanoramaTest, KeepsWhatNoPrinterTakesNow) {
    // No simulated printer has this serial number, yet the queue itself is enabled. Only the booth
    // can find out that nobody is there and turn to the second queue of the order.
    const QString add = "cd %1 && lpadmin -p off -E -v 'usb://DNP/DS620?serial=DS6OFF' -P ds620.ppd -D 'DS620 off'";
    ASSERT_EQ(std::system(add.arg(server.folder("")).toUtf8()), 0);
    PanoramaBooth booth(folder.path(), bus);
    QStringList panoramas;
    for (int i = 0; i < 2; ++i)
        panoramas << booth.order("ds620_panorama_2", picture, {"off", "ds620"});
    for (const QString &key : panoramas)
        EXPECT_EQ(booth.end(key).status, PrintJobStatus::Done) << booth.end(key).outputMessage.toStdString();
    EXPECT_EQ(count("sheet-*.png"), 2);

    // For twenty questions the printer answers 3, which holds the panorama back but still lets a
    // standard photo through. After that the true answer returns and the panorama prints by
    // itself.
    put("faults", "MQTY times 20 answer 3");
    const QString last = booth.order("ds620_panorama_2", picture);
    EXPECT_TRUE(waitFor([&] { return booth.service.obstacleOf(last) == Obstacle::NoPaper; }));
    EXPECT_EQ(booth.end(booth.order("standard", picture)).status, PrintJobStatus::Done);
    // Waiting for paper must not count as an attempt, or the job would seem to have used some.
    EXPECT_FALSE(booth.store.history().byKey(last)->paperAttempted);
    EXPECT_EQ(booth.end(last).status, PrintJobStatus::Done); // somebody has put in a new roll
    EXPECT_EQ(count("sheet-*.png"), 3);
    EXPECT_TRUE(async::wait(booth.paper.held()).isEmpty());
    booth.service.stop();
    EXPECT_TRUE(async::finishAll(30s));
    EXPECT_EQ(std::system("lpadmin -x off"), 0);
}

// Whatever breaks at whatever moment, sheets, records, paper count and holds agree. PANORAMAS=200 for a long walk.
TEST_F(PanoramaTest, AgreesWithTheTrayWhateverGoesWrong) {
    // The fixed seed repeats the same faults and pauses in each run, though not the exact timing.
    QRandomGenerator random(14);
    auto booth = std::make_unique<PanoramaBooth>(folder.path(), bus);
    const auto restart = [&] {
        booth->service.stop();
        EXPECT_TRUE(async::finishAll(30s));
        // Reset first: the assignment alone would build the new booth while the old one still has
        // the folder open.
        booth.reset();
        booth = std::make_unique<PanoramaBooth>(folder.path(), bus);
        async::wait(learnHolds(booth->service, booth->paper));
    };
    const auto isRested = [&] {
        try {
            PrintDriver *driver = booth->service.printers().driverFor(ds620, "ds620_panorama_2");
            if (async::wait(driver->readPaper(ds620)).isIdle) return true;
        } catch (const Problem &) { // tintpress has it
        }
        put("clear", "x"); // somebody's hand
        return false;
    };
    int confirmed = 0, uncertain = 0;
    // Without the variable there are 4 rounds, of kinds 0 to 3: three faults and a restart. The
    // undisturbed kind 4 needs at least 5 rounds.
    const int rounds = std::max(4, qEnvironmentVariableIntValue("PANORAMAS"));
    for (int round = 0; round < rounds; ++round) {
        const int panels = random.bounded(2, 4), kind = round % 5;
        // All the texts are made in each round, so the random numbers drawn here don't depend on
        // the kind. Upper bounds are exclusive: with 2 panels the byte is between 1 and
        // 28'069'759, and the panel is 1 or 2.
        const QByteArray faults[] = {
            "byte " + QByteArray::number(random.bounded(1, panels * 14'034'880)) + " unplug 300",
            "panel " + QByteArray::number(random.bounded(1, panels + 1)) + " error 1300",
            "byte " + QByteArray::number(random.bounded(1, panels * 14'034'880)) + " off 300", "", ""};
        SCOPED_TRACE("round " + std::to_string(round) + ": " + faults[kind].toStdString());
        if (!faults[kind].isEmpty()) put("faults", faults[kind]);
        // Sheets of earlier rounds stay in the tray, so only the difference belongs to this order.
        const int whole = count("sheet-*.png"), torn = count("torn-*.png");
        const QString key = booth->order(panels == 2 ? "ds620_panorama_2" : "ds620_panorama_3", picture);
        if (kind == 3) { // the booth ends at any moment, and tintpress goes on
            QTest::qWait(random.bounded(3'000));
            restart();
        }
        const PrintJob job = booth->end(key);
        // After a restart tintpress may still be printing, so the tray is counted only when the
        // printer is idle.
        ASSERT_TRUE(waitFor(isRested));
        const int sheets = count("sheet-*.png") - whole, pieces = count("torn-*.png") - torn;
        EXPECT_LE(sheets + pieces, 1);
        if (job.status == PrintJobStatus::Done) {
            EXPECT_EQ(sheets, 1);
            // Paper is counted in panels: a finished panorama of three adds 3.
            confirmed += panels;
        } else if (job.paperUncertainUnits == 0) {
            // A job that neither finished nor reports doubt must have left nothing in the tray,
            // not even a torn piece.
            EXPECT_EQ(sheets + pieces, 0) << job.outputMessage.toStdString();
        }
        uncertain += job.paperUncertainUnits;
        const bool isHeld = !async::wait(booth->paper.held()).isEmpty();
        EXPECT_EQ(isHeld, leavesDoubt(job)) << job.outputMessage.toStdString();
        // Otherwise the next round's order would wait behind this hold.
        if (isHeld) async::wait(resumeDs620(booth->service, booth->paper, ds620));
    }
    const auto isBooked = [&] {
        const PaperStock *stock = booth->paper.book().find(ds620, "6x8");
        return stock && stock->confirmedConsumed == confirmed && stock->uncertainUnits == uncertain;
    };
    EXPECT_TRUE(waitFor(isBooked)) << confirmed << " " << uncertain;
    booth->service.stop();
    EXPECT_TRUE(async::finishAll(30s));
}
