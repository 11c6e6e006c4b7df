/*
 * Drives the booth's printing from the order to the sheet, against a print server that really
 * runs. A test orders a photo, the service records it and hands it to a queue, and the test waits
 * until the record in the history shows how it went. Files laid into a queue's folder make its
 * printer misbehave, and the sheets that come out are counted there. The server is shared, so a
 * test has to put changed queue settings back. A restart is played by stopping the service,
 * finishing the asynchronous work and building another booth on the same folder.
 */
#include "print_booth.h"

#include "base/files.h"
#include "base/wait.h"
#include "platform/cups_client/cups_client.h"
#include "printing/deleted_prints.h"
#include "printing/printed_photo.h"
#include "runner/printing/native_printer.h"
#include "testing/print_server.h"
#include "testing/wait.h"

#include <QBuffer>
#include <QDir>
#include <QImage>
#include <QScopeGuard>
#include <QTemporaryDir>
#include <QTest>
#include <clocale>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/resource.h>

using namespace std::chrono_literals;

namespace {

// One plain colour at 1200 by 1800 pixels, the 2:3 shape of a 4x6 sheet. The buffer writes
// straight into the bytes that are returned.
QByteArray photo(QRgb colour) {
    QImage image(1200, 1800, QImage::Format_RGB32);
    image.fill(colour);
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, "JPEG");
    return bytes;
}

// Lists the jobs that the server still has and succeeds when that list is empty. It asks the
// system itself, so it also sees jobs that the booth's history has closed or doesn't know.
bool isServerIdle() { return QProcess::execute("sh", {"-c", "test -z \"$(lpstat -o)\""}) == 0; }

// A booth with the machine's printing and a print server of its own.
struct PrinterServiceTest : testing::Test {
    // One server serves the tests in turn. Whoever stops it must start it again, and page counts
    // have to be compared with an earlier count.
    PrintServer &server = PrintServer::running();
    QTemporaryDir folder;
    PrintBooth booth{folder.path(), {}, 1s};
    // These are short names for parts of the booth. They must be declared after it, because they
    // are bound to its members.
    PrintHistoryStore &store = booth.store;
    PrinterList &printers = booth.printers;
    PrinterService &service = booth.service;

    // The order matters: the service stops first so that it sends nothing more, then its running
    // work ends, and then the troubles are removed. Jobs that wait for paper can leave the server
    // only after that, so waiting for an idle server comes last. A new kind of trouble file
    // belongs in this list, and removing one that isn't there does no harm.
    ~PrinterServiceTest() override {
        service.stop();
        EXPECT_TRUE(async::finishAll(5s));
        for (const char *queue : {"photo", "second"})
            for (const char *trouble : {"sheets", "paper-out", "exit-code", "words", "slow", "no-memory", "off"})
                QFile::remove(server.folder(queue) + "/" + trouble);
        EXPECT_TRUE(waitFor(isServerIdle)); // the next test's troubles are its own
    }

    // The picture is the same in each request, so the reference is what tells two orders apart.
    // Ordering the same reference again means the same photo.
    PrintRequest request(const QString &ref, const QStringList &queues = {"photo"}) const {
        PrintRequest request;
        request.image = photo(qRgb(40, 120, 200));
        request.sourceRefs = QStringList{ref};
        for (const QString &queue : queues)
            request.profiles << profileOf(queue);
        return request;
    }
    // Returns when the order is accepted and recorded. The printing goes on afterwards, so tests
    // wait for the record's end or for the receipt's outcome.
    SubmissionReceipt submit(const PrintRequest &request) { return async::wait(service.submitPrint(request)); }
    // Waits for any end, good or bad, and returns a copy of the record, so the caller still has to
    // look at its status. The key must be in the history. If the wait fails, the test is marked
    // and goes on with the record as it is.
    PrintJob waitForEnd(const QString &key) {
        EXPECT_TRUE(waitFor([&] { return store.history().byKey(key)->isOver(); }));
        return *store.history().byKey(key);
    }
    DispatchOutcome outcomeOf(const SubmissionReceipt &receipt) {
        EXPECT_TRUE(waitFor([&] { return receipt.outcome.isFinished(); }));
        return receipt.outcome.result();
    }
    // The record that was added last. With several copies it is that of the last copy. Tests take
    // its key at once, before another order adds a record.
    PrintJob newest() const { return *store.history().records().back(); }
    // Some troubles count by being there, such as "paper-out", and are written empty. Others are
    // read, such as the number in "exit-code" or the lines in "words".
    void makeTrouble(const QString &queue, const QString &file, const QByteArray &content = {}) const {
        replaceFile(server.folder(queue) + "/" + file, content);
    }
};

} // namespace

TEST_F(PrinterServiceTest, PrintsAPhotoOnce) {
    // Two taps within a second.
    PrintRequest order = request("photo-1");
    order.profiles.first().paperSize = "6x8";
    // The first order is started and not waited for, so the second one meets it under way. Both
    // must end in one record and one reference, and only the later one is told that it was ordered
    // before.
    const auto first = async::Shared(service.submitPrint(order));
    const SubmissionReceipt second = submit(request("photo-1"));
    EXPECT_EQ(first.future().result().jobId, second.jobId);
    EXPECT_TRUE(second.orderedBefore && !first.future().result().orderedBefore);
    ASSERT_EQ(store.history().records().size(), 1u);
    const QString key = recordKey(newest());
    EXPECT_EQ(newest().title, "照片 ×1");

    const PrintJob job = waitForEnd(key);
    EXPECT_EQ(job.status, PrintJobStatus::Done);
    EXPECT_TRUE(job.id.startsWith("photo-"));
    EXPECT_EQ(job.submittedProfile->paperSize, "4x6"); // what lay in the printer
    EXPECT_TRUE(job.submittedProfile->ppdOverrides.contains(reserved_option::ticket));
    // The sheet is titled with the reference from the receipt. The record's id has become the
    // queue's own by then, a "photo-" with the job's number, which is why the two are asked for
    // separately.
    EXPECT_EQ(server.pagesTitled("photo", second.jobId), 1);
    EXPECT_EQ(service.printers().printers().size(), 2);

    // And long after.
    const SubmissionReceipt third = submit(request("photo-1"));
    EXPECT_EQ(third.jobId, job.id);
    EXPECT_EQ(outcomeOf(third).error, "");
    EXPECT_EQ(store.history().records().size(), 1u);
    PrintRequest reprint = request("photo-1");
    // The same reference would be taken for the same order again. Naming the record to be
    // reprinted makes it a new one, which is linked to the old and keeps its photo id.
    reprint.reprintOf = std::make_shared<PrintJob>(job);
    submit(reprint);
    ASSERT_EQ(store.history().records().size(), 2u);
    EXPECT_EQ(newest().reprintOf, key);
    EXPECT_EQ(newest().photoId, job.photoId);
    EXPECT_EQ(waitForEnd(recordKey(newest())).status, PrintJobStatus::Done);
}

TEST(CupsPrinters, AreReadyUnlessSomethingStopsThem) {
    using enum CupsQueue::State;
    // The ending of a reason decides: a warning leaves the printer usable, an error or a bare
    // reason such as "cover-open" stops it. A paused queue is told as paused even if paper is
    // missing too, and a jam is ignored once the queue is idle.
    const struct {
        CupsQueue::State state;
        std::vector<std::string> reasons;
        PrinterStatus status;
        Obstacle told;
    } cases[] = {
        {Processing, {}, PrinterStatus::Printing, Obstacle::None},
        {Processing, {"media-empty-error"}, PrinterStatus::PaperOut, Obstacle::NoPaper},
        {Processing, {"media-empty-warning", "cover-open-warning"}, PrinterStatus::Printing, Obstacle::None},
        {Processing, {"media-jam-error"}, PrinterStatus::Error, Obstacle::Jam},
        {Processing, {"marker-supply-empty-error"}, PrinterStatus::Error, Obstacle::NoInk},
        {Processing, {"cover-open"}, PrinterStatus::Error, Obstacle::Open},
        {Processing, {"offline-report"}, PrinterStatus::Offline, Obstacle::NotReady},
        {Stopped, {"paused", "media-empty-error"}, PrinterStatus::Offline, Obstacle::Paused},
        {Idle, {"media-jam-error"}, PrinterStatus::Ready, Obstacle::None}, // of its last job
    };
    for (const auto &[state, reasons, status, told] : cases) {
        const PrinterInfo printer = describeQueue({.name = "photo", .state = state, .reasons = reasons});
        // The reasons may be empty, and front() needs at least one, hence the check before the
        // message is made.
        EXPECT_EQ(printer.status, status) << (reasons.empty() ? "" : reasons.front());
        EXPECT_EQ(printer.told, told) << (reasons.empty() ? "" : reasons.front());
    }
}

// Photos go to no office printer in their place.
TEST(CupsPrinters, AreKnownAsPhotoPrintersByAnyOfTheirNames) {
    using enum PrinterType;
    // The description or the model is enough to recognise a photo printer, and the model may be
    // empty. The maker's name alone is not: a label printer of the same maker stays an ordinary
    // one. A laser printer has to be told from an inkjet, because photos avoid it.
    const struct {
        const char *description, *model;
        PrinterType type;
    } cases[] = {
        {"Dai Nippon Printing DP-DS620", "Dai Nippon Printing DS620 - CUPS+Gutenprint v5.3.4", DyeSublimation},
        {"DNP DS620", "", DyeSublimation},
        {"Front desk", "Citizen CX-02 - CUPS+Gutenprint v5.3.4", DyeSublimation},
        {"Citizen CL-S521", "Citizen CL-S521 Label Printer", Inkjet},
        {"Office", "HP LaserJet Pro M404, hpcups 3.22.10", Laser},
        {"HP OfficeJet Pro 8020", "HP OfficeJet Pro 8020 Series, hpcups 3.22.10", Inkjet},
    };
    for (const auto &[description, model, type] : cases)
        EXPECT_EQ(describeQueue({.description = description, .model = model}).type, type) << description;
}

TEST_F(PrinterServiceTest, FindsAPrinterByTheNameThatPeopleWrite) {
    // The first printer has a display name as well, the second only its id, so both ways of
    // writing a printer are tried.
    const QList<PrinterInfo> printers{{.id = "mac_cups:DNP_DS620_2", .name = "吧台"}, {.id = "mac_cups:photo"}};
    const auto found = [&](const char *written) {
        const PrinterInfo *const printer = findPrinter(written, printers);
        return printer ? printer->id.section(':', 1) : "none";
    };
    // Case, the order of the words, and a space in place of an underscore make no difference, and
    // the display name works with and without the driver's part.
    for (const char *written : {"mac_cups:dnp ds620 2", "吧台", "mac_cups:吧台", "mac_cups:DS620 DNP"})
        EXPECT_EQ(found(written), "DNP_DS620_2") << written;
    EXPECT_EQ(found("PHOTO"), "photo");
    // What fits only in part finds nothing. "DNP_DS620" is the beginning of "DNP_DS620_2", but a
    // print for the one must not come out of the other.
    for (const char *gone : {"", "mac_cups:DS620", "mac_cups:DNP_DS620", "mac_cups:DNP photo"})
        EXPECT_EQ(found(gone), "none") << gone;
    // An unknown name is no reason to refuse the order, which waits for its printer. It is
    // cancelled here so that it doesn't stay open during the rest.
    EXPECT_TRUE(submit(request("gone", {"pho_to"})).isHeldUp);
    async::wait(service.cancelJob(recordKey(newest())));

    // Gives the queue a description that people would write. The order carries it in place of the
    // id, and the record must end with the real id. The old description is put back below for the
    // tests that follow.
    ASSERT_EQ(QProcess::execute("lpadmin", {"-p", "photo", "-D", "Front desk"}), 0);
    for (const char *written : {" Photo", "front desk"}) {
        submit(request(written, {written}));
        const PrintJob job = waitForEnd(recordKey(newest()));
        EXPECT_EQ(job.status, PrintJobStatus::Done) << job.outputMessage.toStdString();
        EXPECT_EQ(job.printerId, "mac_cups:photo");
    }
    EXPECT_EQ(QProcess::execute("lpadmin", {"-p", "photo", "-D", "photo"}), 0);
}

TEST_F(PrinterServiceTest, MakesEachCopyAJobAndFinishesABrokenOrder) {
    PrintRequest order = request("copies", {"photo", "second"});
    order.profiles.first().copies = 3;
    order.templateName = "婚礼";
    const SubmissionReceipt receipt = submit(order);
    // Three copies for two printers make three records, not six. The profiles are a choice of
    // printers, and the copies are counted from the first one.
    ASSERT_EQ(store.history().records().size(), 3u);
    EXPECT_EQ(newest().title, "婚礼 ×1 · 第 3/3 份");
    QSet<QString> pages;
    // Runs over a copy of the list, because the history changes while the loop waits.
    for (const PrintJobRef &record : std::vector(store.history().records())) {
        const PrintJob job = waitForEnd(recordKey(*record));
        EXPECT_EQ(job.status, PrintJobStatus::Done);
        // The id tells where the sheet lies: "photo-12" is job-12.pdf in the folder of the queue
        // "photo". The set counts different files, so two records that shared one sheet would give
        // less than three.
        const QString page = server.folder(job.id.section('-', 0, 0)) + "/job-" + job.id.section('-', 1) + ".pdf";
        if (QFile::exists(page)) pages << page;
    }
    EXPECT_EQ(pages.size(), 3);
    EXPECT_EQ(outcomeOf(receipt).error, "");
    // The same order once more finds its three copies and adds none.
    submit(order);
    EXPECT_EQ(store.history().records().size(), 3u);
}

// What is ordered prints, and the next order of the photo adds what is missing.
// A guest's print is stored while its copies are being recorded: they are counted there, each of them.
TEST_F(PrinterServiceTest, EachCopyKnowsTheStoredPrint) {
    PrintRequest order = request("photo-1");
    order.profiles.first().copies = 2;
    // Stands for the photo file that is still being stored. The order gets its future and has to
    // go on before the path is known.
    QPromise<QString> stored;
    stored.start();
    order.file = stored.future();
    QObject::connect(&service, &PrinterService::jobsChanged, &service, [&] {
        // Completes the file at the moment when one of the two copies is recorded. The first
        // record must then be given the path afterwards and the second must get it too. The second
        // condition keeps the promise from being finished twice.
        if (store.history().records().size() != 1 || stored.future().isFinished()) return;
        stored.addResult("/event/print.jpg");
        stored.finish();
    });
    EXPECT_EQ(submit(order).records.size(), 2);
    EXPECT_TRUE(async::finishAll(5s));
    for (const PrintJobRef &copy : store.history().records())
        EXPECT_EQ(copy->photoFile, "/event/print.jpg") << copy->copyIndex;
}

TEST_F(PrinterServiceTest, CompletesAnOrderForWhichTheDiskHadNoRoom) {
    // The queue doesn't exist, so nothing prints and the records alone tell what happened.
    PrintRequest order = request("full-disk", {"not-there-yet"});
    order.profiles.first().copies = 2;
    rlimit before;
    ASSERT_EQ(getrlimit(RLIMIT_FSIZE, &before), 0);
    // Writing beyond the size limit raises this signal, which would end the process. Ignored, it
    // lets the write fail with an error, as on a full disk.
    std::signal(SIGXFSZ, SIG_IGN);
    const auto full = QObject::connect(&store, &PrintHistoryStore::changed, [&] {
        // Lowers only the soft limit, to zero, as soon as the first copy is in the history. The
        // hard limit stays, so the process may raise the soft one again afterwards.
        const rlimit none{0, before.rlim_max};
        if (!store.history().records().empty()) setrlimit(RLIMIT_FSIZE, &none);
    });
    const SubmissionReceipt receipt = submit(order);
    // Disconnected before the limit is lifted, or the next change of the history would lower it
    // again and the second order would fail too.
    QObject::disconnect(full);
    setrlimit(RLIMIT_FSIZE, &before);
    EXPECT_EQ(store.history().records().size(), 1u);
    EXPECT_FALSE(receipt.orderedBefore);
    // Ordering again adds just the copy that is missing, number 2, and leaves the first record
    // alone.
    submit(order);
    ASSERT_EQ(store.history().records().size(), 2u);
    EXPECT_EQ(newest().copyIndex, 2);
}

// The booth starts again while one photo is in a printer without paper and one waits for a printer.
TEST_F(PrinterServiceTest, PrintsNothingLaterThatWasTakenOutAfterARestart) {
    makeTrouble("photo", "paper-out");
    const QString reference = submit(request("interrupted")).jobId;
    const QString key = recordKey(newest());
    // Once the id is the queue's own, the server has the job. Stopping earlier would test an order
    // that was still in the booth.
    ASSERT_TRUE(waitFor([&] { return store.history().byKey(key)->id.startsWith("photo-"); }));
    submit(request("never-sent", {"not-there-yet"}));
    service.stop();
    ASSERT_TRUE(async::finishAll(5s));

    PrintBooth next(folder.path());
    std::map<PrintJobStatus, int> told; // the operator is told of both
    // Connected before the booth warms up, because the report comes while the history is loaded.
    QObject::connect(&next.store, &PrintHistoryStore::interrupted, [&](const std::vector<PrintJobRef> &jobs) {
        for (const PrintJobRef &job : jobs)
            ++told[job->status];
    });
    async::wait(next.service.warmUp());
    // The photo that was never sent is told as unprinted, the one that the printer had as an
    // error.
    EXPECT_EQ(told, (std::map<PrintJobStatus, int>{{PrintJobStatus::Unprinted, 1}, {PrintJobStatus::Error, 1}}));
    // The same order is recognised after the restart and answered with an error. It must not print
    // by itself now, long after the guest has asked.
    const SubmissionReceipt again = async::wait(next.service.submitPrint(request("never-sent", {"not-there-yet"})));
    EXPECT_TRUE(again.orderedBefore);
    EXPECT_NE(again.outcome.result().error, "");
    // The machine's clock was wrong when it started.
    async::wait(next.store.change(key, [](PrintJob &job) { job.finishedAt = QDateTime::fromSecsSinceEpoch(60); }));
    // The record's end now lies a minute after the beginning of 1970, long before its job was
    // made. Removing the record must still find that job in the queue, and this has to happen
    // before the paper returns, or the sheet would come out.
    async::wait(next.service.removeJob(key));
    QFile::remove(server.folder("photo") + "/paper-out");
    EXPECT_TRUE(waitFor(isServerIdle));
    EXPECT_EQ(server.pagesTitled("photo", reference), 0);
    next.service.stop();
    EXPECT_TRUE(async::finishAll(5s));
}

// Two photos lie in a printer without paper when the booth is switched off, or when the power fails. Next time there is
// paper.
TEST_F(PrinterServiceTest, LeavesNothingForTheNextParty) {
    for (const bool isPowerCut : {false, true}) {
        makeTrouble("photo", "paper-out");
        // The server and its folder outlast both rounds, so the later count is compared with this
        // one.
        const qsizetype printed = server.pages("photo").size();
        PrintBooth before(folder.path());
        QStringList keys;
        // The round's number becomes part of the reference. Both rounds share one history, and
        // without it the second round's photos would be taken for those of the first.
        for (const char *ref : {"a", "b"})
            keys << async::wait(before.service.submitPrint(request(ref + QString::number(isPowerCut)))).records;
        for (const QString &key : keys)
            ASSERT_TRUE(waitFor([&] { return before.service.obstacleOf(key) == Obstacle::NoPaper; }));
        // The server goes first here, so the stopping service can't reach it to take its jobs out.
        // They are still there when the server is back, and the next booth has to remove them.
        if (isPowerCut) server.stop();
        before.service.stop();
        ASSERT_TRUE(async::finishAll(5s));
        if (isPowerCut) server.start();

        PrintBooth next(folder.path());
        size_t told = 0;
        QObject::connect(&next.store, &PrintHistoryStore::interrupted, [&](const auto &jobs) { told = jobs.size(); });
        if (isPowerCut) async::wait(next.service.takeOutForgotten());
        // After an ordinary switching off, nothing has been asked of the next booth yet. The queue
        // must have been emptied by the one that stopped.
        EXPECT_TRUE(waitFor(isServerIdle));
        QFile::remove(server.folder("photo") + "/paper-out");
        async::wait(next.store.load());
        EXPECT_EQ(told, 2u);
        EXPECT_EQ(server.pages("photo").size(), printed);
        // What was taken out isn't lost: the operator can order both photos anew.
        for (const QString &key : keys)
            EXPECT_TRUE(canResubmit(next.store.history(), *next.store.history().byKey(key)));
        next.service.stop();
        EXPECT_TRUE(async::finishAll(5s));
    }
}

// One photo is coming out when the booth ends, and the next one waits behind it.
TEST_F(PrinterServiceTest, APrinterFinishesWhatItHasWhenTheBoothEnds) {
    makeTrouble("photo", "slow");
    QStringList keys;
    for (const char *ref : {"a", "b"})
        keys << submit(request(ref)).records;
    // Two things must be true before the booth ends: the second photo has reached the queue, and
    // the first one's page lies in the folder. Otherwise the stop might find a sheet that hasn't
    // begun.
    const auto isTaken = [&] { return store.history().byKey(keys[1])->id.startsWith("photo-"); };
    ASSERT_TRUE(waitFor([&] { return isTaken() && !QDir(server.folder("photo")).entryList({"*.pdf"}).isEmpty(); }));
    service.stop();
    ASSERT_TRUE(async::finishAll(5s));

    // Unlike photos that lack paper, these are in a working printer. The new booth must leave them
    // there and follow them to their end.
    PrintBooth next(folder.path());
    async::wait(next.service.takeOutForgotten());
    const auto isDone = [&](const QString &key) {
        return next.store.history().byKey(key)->status == PrintJobStatus::Done;
    };
    // Ordering it anew is refused while the sheet is coming out and also after it is out, as that
    // would print it twice. A reprint asks for more copies on purpose and is allowed.
    EXPECT_THROW(async::wait(next.service.resubmit(keys[0])), Problem) << "it is coming out";
    QFile::remove(server.folder("photo") + "/slow");
    for (const QString &key : keys)
        EXPECT_TRUE(waitFor([&] { return isDone(key); }));
    EXPECT_TRUE(next.store.history().byKey(keys[0])->submittedProfile->driverPaper) << "tells the roll";
    EXPECT_THROW(async::wait(next.service.resubmit(keys[0])), Problem) << "it is out";
    EXPECT_EQ(async::wait(next.service.reprint(keys[0], 3)).records.size(), 3);
    EXPECT_TRUE(waitFor(isServerIdle));
    next.service.stop();
    EXPECT_TRUE(async::finishAll(5s));
}

// Two copies lie in a printer without paper when the booth starts anew. Whoever misses them orders them once more, in
// the gallery or from the records.
TEST_F(PrinterServiceTest, WhatIsOrderedAnewAfterARestartComesOutOnce) {
    for (const bool isInGallery : {true, false}) {
        makeTrouble("photo", "paper-out");
        const qsizetype printed = server.pages("photo").size();
        PrintRequest order = request("guest");
        // The rounds use the same reference in one history, and the event keeps them apart.
        order.eventId = isInGallery ? "first" : "second";
        order.profiles.first().copies = 2;
        order.file = QtFuture::makeReadyFuture(QString("/disk/party/D0001.jpg"));
        PrintBooth before(folder.path());
        const QStringList keys = async::wait(before.service.submitPrint(order)).records;
        for (const QString &key : keys)
            ASSERT_TRUE(waitFor([&] { return before.service.obstacleOf(key) == Obstacle::NoPaper; }));
        before.service.stop();
        ASSERT_TRUE(async::finishAll(5s));

        PrintBooth next(folder.path());
        async::wait(next.service.warmUp());
        // The gallery's order has no source reference, and its file now lies under another mount
        // point. It still has to be matched with the two copies of before.
        order.sourceRefs.clear();
        order.file = QtFuture::makeReadyFuture(QString("/disk1/party/D0001.jpg"));
        if (isInGallery)
            EXPECT_EQ(async::wait(next.service.submitPrint(order)).records.size(), 2);
        else
            EXPECT_EQ(async::wait(next.service.reprint(keys[1], 2)).records.size(), 2);
        QFile::remove(server.folder("photo") + "/paper-out");
        EXPECT_TRUE(waitFor([&] { return next.store.history().openJobs() == 0 && isServerIdle(); }));
        // Two sheets more and not four: the old pair was taken out of the queue, and only the pair
        // ordered anew comes out, by either way.
        EXPECT_EQ(server.pages("photo").size(), printed + 2) << isInGallery;
        // Two new copies make up for both old rows, although the reprint was asked for from one of
        // them. Neither row may offer itself again.
        for (const QString &key : keys)
            EXPECT_FALSE(canResubmit(next.store.history(), *next.store.history().byKey(key)))
                << "it has been made up for";
        next.service.stop();
        EXPECT_TRUE(async::finishAll(5s));
    }
}

// Its sheet comes out just when somebody orders one more.
TEST_F(PrinterServiceTest, PrintsAnotherCopyOfWhatIsPrinting) {
    makeTrouble("photo", "paper-out");
    submit(request("one"));
    const QString key = recordKey(newest());
    ASSERT_TRUE(waitFor([&] { return newest().status == PrintJobStatus::Printing; }));
    // The reprint is started and not waited for. The record is then set to done while the reprint
    // may still be at work on it, and exactly one new copy must come of it.
    const async::Shared another(service.reprint(key));
    async::wait(store.change(key, [](PrintJob &job) { job.status = PrintJobStatus::Done; }));
    ASSERT_TRUE(waitFor([&] { return another.future().isFinished(); }));
    EXPECT_EQ(another.future().result().records.size(), 1);
    QFile::remove(server.folder("photo") + "/paper-out");
    EXPECT_TRUE(waitFor(isServerIdle)); // or they would meet the next test's trouble
}

// A printer without paper has two photos and the third waits, when the booth starts again. The operator orders them all
// anew, with two taps on each.
TEST_F(PrinterServiceTest, PrintsAFailedJobOnceMore) {
    makeTrouble("photo", "paper-out");
    // The references name the sheets and the keys name the records. The first three references are
    // those of the failed orders, and the new ones are appended below.
    QStringList references, keys;
    for (const char *ref : {"a", "b", "c"}) {
        references << submit(request(ref)).jobId;
        keys << recordKey(newest());
    }
    for (const QString &key : keys)
        ASSERT_TRUE(waitFor([&] { return service.obstacleOf(key) == Obstacle::NoPaper; }));
    service.stop();
    ASSERT_TRUE(async::finishAll(5s));

    PrintBooth next(folder.path());
    async::wait(next.service.warmUp());
    for (const QString &key : keys) {
        const PrintJob failed = *next.store.history().byKey(key);
        EXPECT_TRUE(canResubmit(next.store.history(), failed));
        // Both taps are started before either is waited for. One of them makes a new record and
        // the other is refused, so each photo adds one reference to the list.
        const async::Shared first(next.service.resubmit(key)), second(next.service.resubmit(key));
        for (const auto &tap : {first.future(), second.future()}) {
            ASSERT_TRUE(waitFor([&] { return tap.isFinished(); }));
            try {
                references << tap.result().jobId;
            } catch (const std::exception &) { // the other one was there before
            }
        }
        // The copy of the record is older than the new order, but the question is answered from
        // the history, which knows that the photo was ordered again.
        EXPECT_FALSE(canResubmit(next.store.history(), failed));
    }
    QFile::remove(server.folder("photo") + "/paper-out");
    const auto &records = next.store.history().records();
    ASSERT_EQ(records.size(), 6u);
    // Three photos with two orders each. The count is checked before the list is indexed: entries
    // 0 to 2 must have no sheet, and entries 3 to 5 one each.
    ASSERT_EQ(references.size(), 6);
    EXPECT_TRUE(waitFor([&] { return records.back()->isOver(); }));
    for (int i = 0; i < 6; ++i)
        EXPECT_EQ(server.pagesTitled("photo", references[i]), i < 3 ? 0 : 1) << i;
    next.service.stop();
    EXPECT_TRUE(async::finishAll(5s));
}

// The operator puts other paper in, and tries once more from the row that is left.
TEST_F(PrinterServiceTest, PrintsAFailedJobWithTheQueuesPresentSettings) {
    // The exit code makes the job fail in the system, as with paper that doesn't fit.
    makeTrouble("photo", "exit-code", "1");
    submit(request("wrong-paper"));
    const QString original = recordKey(newest());
    EXPECT_EQ(waitForEnd(original).status, PrintJobStatus::Error);
    async::wait(service.resubmit(original));
    const QString second = recordKey(newest());
    EXPECT_EQ(waitForEnd(second).status, PrintJobStatus::Error);
    // Only the latest row of an order offers itself again. Removing that row gives the offer back
    // to the one before it, so the order doesn't become unreachable.
    EXPECT_FALSE(canResubmit(store.history(), *store.history().byKey(original)));
    async::wait(service.removeJob(second));
    EXPECT_TRUE(canResubmit(store.history(), *store.history().byKey(original)));

    QFile::remove(server.folder("photo") + "/exit-code");
    // The name gives the size in points, 72 to the inch: 432 by 576 is 6 by 8 inches. The failed
    // order was made for 288 by 432, that is 4 by 6, and the new one must follow what the queue
    // says now.
    ASSERT_EQ(QProcess::execute("lpadmin", {"-p", "photo", "-o", "PageSize=w432h576"}), 0);
    async::wait(service.resubmit(original));
    const PrintJob job = waitForEnd(recordKey(newest()));
    // Put back before the results are looked at, since the queue is shared with the tests that
    // follow.
    EXPECT_EQ(QProcess::execute("lpadmin", {"-p", "photo", "-o", "PageSize=w288h432"}), 0);
    EXPECT_EQ(job.status, PrintJobStatus::Done);
    EXPECT_EQ(job.submittedProfile->paperSize, "6x8");
    EXPECT_FALSE(canResubmit(store.history(), *store.history().byKey(original)));
}

TEST_F(PrinterServiceTest, ReprintsOnAPrinterWithAnotherDriver) {
    ASSERT_TRUE(server.addQueue("changing", server.folder("photo") + "/../photo.ppd"));
    submit(request("old driver", {"changing"}));
    const QString first = recordKey(newest());
    EXPECT_EQ(waitForEnd(first).submittedProfile->driverPaper->name, "w288h432");

    const QString drivers = QCoreApplication::applicationDirPath() + "/../../testing/printers/";
    // Sets the same queue up with another driver. The old record names a paper, "w288h432", that
    // belongs to the first driver, and a reprint has to find one of the new driver's.
    ASSERT_TRUE(server.addQueue("changing", drivers + "dyesub.drv"));
    const auto paperOfReprint = [&] {
        EXPECT_EQ(outcomeOf(async::wait(service.reprint(first))).error, "");
        return waitForEnd(recordKey(newest())).submittedProfile->driverPaper->name;
    };
    EXPECT_EQ(paperOfReprint(), "dnp6x4"); // the printer's own
    // Now the booth has saved settings for this queue, with a ticket that the new driver itself
    // has offered for its larger paper. Reprints of the same old record must follow them from now
    // on.
    booth.savedProfile = profileOf("changing");
    PrintDriver *driver = printers.driverFor(booth.savedProfile->printerId, "standard");
    booth.savedProfile->ppdOverrides[reserved_option::ticket] =
        async::wait(driver->offer(booth.savedProfile->printerId, {}, "PageSize", "dnp6x8")).ticket;
    EXPECT_EQ(paperOfReprint(), "dnp6x8");
    QProcess::execute("lpadmin", {"-x", "changing"});
}

// A photo would come out of the office printer, on plain paper.
TEST_F(PrinterServiceTest, KeepsAReprintForItsOwnPrinter) {
    makeTrouble("photo", "paper-out");
    PrintRequest order = request("broken");
    order.templateId = "wedding";
    submit(order);
    const QString original = recordKey(newest());
    ASSERT_TRUE(waitFor([&] { return store.history().byKey(original)->id.startsWith("photo-"); }));
    async::wait(service.cancelJob(original));
    waitForEnd(original);
    // The queue is stopped outside the booth, and the refresh lets the booth learn of it before
    // the photo is ordered anew.
    ASSERT_EQ(QProcess::execute("cupsdisable", {"photo"}), 0);
    async::wait(printers.refresh(0ms));
    EXPECT_TRUE(async::wait(service.resubmit(original)).isHeldUp);
    const QString reprint = recordKey(newest());

    PrintRequest anywhere = request("anywhere");
    // This id leaves the choice of printer open. The print goes to the second printer at once,
    // while the reprint stays queued for the first although another one is free.
    anywhere.profiles.first().printerId = "pending:auto";
    submit(anywhere);
    EXPECT_EQ(waitForEnd(recordKey(newest())).printerId, "mac_cups:second");
    EXPECT_EQ(store.history().byKey(reprint)->status, PrintJobStatus::Queued);

    QFile::remove(server.folder("photo") + "/paper-out");
    EXPECT_EQ(QProcess::execute("cupsenable", {"photo"}), 0);
    // When its queue runs again the reprint comes out there without another order. It keeps the
    // template and the stored picture of its original.
    const PrintJob printed = waitForEnd(reprint);
    EXPECT_EQ(printed.status, PrintJobStatus::Done);
    EXPECT_EQ(printed.printerId, "mac_cups:photo");
    EXPECT_EQ(printed.srcAsset, store.history().byKey(original)->srcAsset); // the picture is stored once
    EXPECT_EQ(printed.templateId, "wedding");
    EXPECT_THROW(async::wait(service.resubmit(original)), std::runtime_error);
}

// Each row offers it once, so two of them never print the same order. More copies are another matter.
TEST_F(PrinterServiceTest, OrdersACancelledJobAnewFromTheLatestOnly) {
    makeTrouble("photo", "paper-out");
    submit(request("regretted"));
    const QString original = recordKey(newest());
    async::wait(service.cancelJob(original));
    waitForEnd(original);
    // The order moves from the first row to a second one, which is then cancelled too. From here
    // on the second row can be ordered anew and the first cannot.
    async::wait(service.resubmit(original));
    const QString latest = recordKey(newest());
    async::wait(service.cancelJob(latest));
    EXPECT_TRUE(canResubmit(store.history(), waitForEnd(latest)));
    EXPECT_FALSE(canResubmit(store.history(), *store.history().byKey(original)));
    EXPECT_THROW(async::wait(service.resubmit(original)), Problem);
    // A reprint asks for more copies and is allowed from the old row. It adds two records to the
    // two there are and leaves the latest row's offer untouched.
    async::wait(service.reprint(original, 2));
    EXPECT_EQ(store.history().records().size(), 4u);
    EXPECT_TRUE(canResubmit(store.history(), *store.history().byKey(latest)));
}

// After a power cut the copies of one photo are missing in several rows.
TEST_F(PrinterServiceTest, TwoTapsOnARowAreOneReprintAndTwoRowsAreTwo) {
    PrintRequest order = request("copies");
    order.profiles.first().copies = 2;
    submit(order);
    const QString row = recordKey(*store.history().records().front()), next = recordKey(newest());
    // The three are started together, before any has finished. The two records of the order become
    // four: one more for the row that was tapped twice, and one for the other row.
    const async::Shared first(service.reprint(row)), second(service.reprint(row)), other(service.reprint(next));
    EXPECT_TRUE(waitFor([&] { return other.future().isFinished() && second.future().isFinished(); }));
    EXPECT_EQ(store.history().records().size(), 4u);
}

TEST_F(PrinterServiceTest, CountsWhatAnEventHadPrintedBefore) {
    // Tells the service that seven copies were printed for an event before its records begin. An
    // order without an event gets "today".
    const auto event = [](const QString &id) { return PrinterService::Event{id.isEmpty() ? "today" : id, {}, 7}; };
    PrinterService other(store, printers, {.event = event});
    PrintRequest order = request("late", {"not-there-yet"});
    order.eventId = "yesterday";
    async::wait(other.submitPrint(order));
    // The order itself waits for a queue that doesn't exist and isn't counted, so the seven come
    // from the event alone.
    EXPECT_EQ(store.history().printedCopies("yesterday"), 7);

    PrintRequest testPage = request("test page", {"not-there-yet"});
    testPage.sourceRefs.clear();
    // A test page belongs to no party. It gets neither the event "today" nor a photo number, so it
    // isn't counted among the guests' prints.
    testPage.sessionRef = testPageRef;
    async::wait(other.submitPrint(testPage));
    EXPECT_EQ(newest().eventId + newest().photoNumber, "");
    other.stop();
    EXPECT_TRUE(async::finishAll(5s));
}

// The print server was set up anew: a queue is gone, and its jobs are numbered from 1 again.
TEST_F(PrinterServiceTest, TakesOldJobsOutWithoutTouchingNewOnes) {
    makeTrouble("photo", "paper-out");
    submit(request("new"));
    const QString key = recordKey(newest());
    ASSERT_TRUE(waitFor([&] { return store.history().byKey(key)->id.startsWith("photo-"); }));
    // A record with the same job number as the waiting photo, but a day older. Removing it must
    // not cancel the new job that now has its number.
    PrintJob old = newest();
    old.recordId = "same number";
    old.status = PrintJobStatus::Error;
    old.createdAt = old.finishedAt = QDateTime::currentDateTime().addDays(-1);
    async::wait(store.add(old));
    async::wait(service.removeJob(old.recordId));
    // This one names a queue that the server doesn't know. Removing it has to succeed although
    // there is no job to take out.
    old.recordId = "no queue";
    old.id = "pj-1-1";
    old.printerId = "mac_cups:deleted";
    async::wait(store.add(old));
    async::wait(service.removeJob(old.recordId));
    QFile::remove(server.folder("photo") + "/paper-out");
    EXPECT_EQ(waitForEnd(key).status, PrintJobStatus::Done);
}

TEST_F(PrinterServiceTest, KeepsThePlaceOfAPhotoThatIsStillComposed) {
    // Reserved before anything else and used much further down, to show that a place keeps its
    // rank while other orders come and go.
    const PrintPlaceRef place = service.reservePlace("婚礼", 1);
    for (const bool isCancelled : {true, false}) {
        PrintRequest late = request("cancelled-place");
        late.place = service.reservePlace("照片", 1);
        // The two are the place reserved first and the one of this round. Cancelling a place and
        // removing it have the same effect: the photo that arrives late is turned away.
        ASSERT_EQ(service.jobs().size(), 2u);
        const QString &id = late.place->recordId;
        async::wait(isCancelled ? service.cancelJob(id) : service.removeJob(id));
        EXPECT_THROW(submit(late), PrintCancelled);
    }

    PrintRequest regretted = request("cancelled-while-ordering");
    regretted.place = service.reservePlace("照片", 1);
    // The order is already under way when its place is cancelled. It must end as cancelled and
    // leave no record behind.
    const async::Shared ordering(service.submitPrint(regretted));
    async::wait(service.cancelJob(regretted.place->recordId));
    EXPECT_TRUE(async::finishAll(5s));
    EXPECT_THROW(ordering.future().result(), PrintCancelled);
    EXPECT_EQ(store.history().records().size(), 0u);

    makeTrouble("photo", "paper-out");
    for (const char *other : {"a", "b", "c"})
        submit(request(other));
    const QString behind = recordKey(newest());
    PrintRequest urgent = request("moved-while-composed");
    // A place can be moved to the front before its photo exists, and the photo keeps that rank
    // when it is submitted.
    urgent.place = service.reservePlace("照片", 1);
    EXPECT_TRUE(service.move(urgent.place->recordId, true));
    submit(urgent);
    EXPECT_EQ(service.waiting().value(0), urgent.place->recordId);
    PrintRequest first = request("with-place");
    first.place = place;
    EXPECT_EQ(submit(first).jobId, place->id);
    // Three plain orders, the urgent one and the one with the early place.
    EXPECT_EQ(service.jobs().size(), 5u);
    const QString key = recordKey(newest());
    PrintRequest received = request("received-an-hour-ago");
    // The place carries the time when the photo was received. Ordered last, it still has to go
    // ahead of the photos that came within the hour.
    received.place = service.reservePlace("照片", 1, QDateTime::currentDateTime().addSecs(-3600));
    submit(received);
    QFile::remove(server.folder("photo") + "/paper-out");
    waitForEnd(key);
    waitForEnd(behind);
    // The server numbers jobs as it gets them, so a smaller number was handed over earlier. The
    // photo received an hour ago must have the smallest, then the early place, then the last of
    // the plain orders.
    const auto number = [&](const QString &job) { return store.history().byKey(job)->id.section('-', 1).toInt(); };
    EXPECT_LT(number(key), number(behind));
    EXPECT_LT(number(received.place->recordId), number(key));
    // A place serves one order. Using it again is refused, or two photos would share one record.
    EXPECT_THROW(submit(first), std::runtime_error);
}

TEST_F(PrinterServiceTest, NeverCountsWhatTheSystemGaveUp) {
    makeTrouble("photo", "exit-code", "1");
    submit(request("given-up"));
    PrintJob job = waitForEnd(recordKey(newest()));
    EXPECT_EQ(job.status, PrintJobStatus::Error);
    // A job that the system gave up must not count as a copy that came out.
    EXPECT_EQ(completedCount(job), 0);

    // The exit code and the words together play a roll that doesn't fit. Although the backend
    // cancels the job, the record must show an error, because nobody in the booth has cancelled
    // it.
    makeTrouble("photo", "exit-code", "5"); // the backend cancels what doesn't fit the roll
    makeTrouble("photo", "words", "ERROR: Incorrect media for job loaded (300 vs 4)\n");
    submit(request("other-roll"));
    EXPECT_EQ(waitForEnd(recordKey(newest())).status, PrintJobStatus::Error);
    QFile::remove(server.folder("photo") + "/exit-code");

    makeTrouble("photo", "paper-out");
    submit(request("cancelled-outside"));
    const QString key = recordKey(newest());
    ASSERT_TRUE(waitFor([&] { return store.history().byKey(key)->id.startsWith("photo-"); }));
    // Cancelled with the system's own command, behind the booth's back. The booth has to notice
    // and show it as cancelled and not as failed.
    ASSERT_EQ(QProcess::execute("cancel", {store.history().byKey(key)->id}), 0);
    EXPECT_EQ(waitForEnd(key).status, PrintJobStatus::Cancelled);
}

// The system would try a failed sheet again and again. A held one would keep its printer's place for ever.
TEST_F(PrinterServiceTest, TakesOutWhatTheSystemHolds) {
    // With this policy the server keeps a failed job and tries it again. The booth has to take the
    // job out itself for its record to end as an error. The usual policy is set again below.
    ASSERT_EQ(QProcess::execute("lpadmin", {"-p", "photo", "-o", "printer-error-policy=retry-job"}), 0);
    makeTrouble("photo", "exit-code", "1");
    submit(request("retried"));
    EXPECT_EQ(waitForEnd(recordKey(newest())).status, PrintJobStatus::Error);
    QFile::remove(server.folder("photo") + "/exit-code");
    EXPECT_EQ(QProcess::execute("lpadmin", {"-p", "photo", "-o", "printer-error-policy=abort-job"}), 0);

    makeTrouble("photo", "paper-out");
    submit(request("first"));
    const QString first = recordKey(newest());
    submit(request("paused on the desktop"));
    const QString held = recordKey(newest());
    ASSERT_TRUE(waitFor([&] { return store.history().byKey(held)->id.startsWith("photo-"); }));
    // Holds the second job as somebody at the desktop might. The booth closes it with an error,
    // and the first one still prints when paper is there.
    ASSERT_EQ(QProcess::execute("lp", {"-i", store.history().byKey(held)->id, "-H", "hold"}), 0);
    EXPECT_EQ(waitForEnd(held).status, PrintJobStatus::Error);
    QFile::remove(server.folder("photo") + "/paper-out");
    EXPECT_EQ(waitForEnd(first).status, PrintJobStatus::Done);
    EXPECT_TRUE(waitFor(isServerIdle));
}

// The photo printers' backend ends at once when its printer is off or has no paper. It has sent nothing then.
TEST_F(PrinterServiceTest, WhatAPrinterNeverGotWaitsOrGoesToAnother) {
    ASSERT_EQ(QProcess::execute("lpadmin", {"-p", "photo", "-o", "printer-error-policy=retry-job"}), 0);
    const struct {
        QByteArray words, exitCode; // 6: the server holds the job; 4: it stops the queue
        Obstacle obstacle;
    } refusals[] = {{"ERROR: Printer open failure (No matching printers found!)\n", "6", Obstacle::NotReady},
                    {"ERROR: Printer not ready: Paper End, please correct...\n", "4", Obstacle::NoPaper}};
    // Each round gives the words and the exit code that the backend would end with. Both mean that
    // nothing was sent, so the photo may wait or go elsewhere without the risk of a second sheet.
    for (const auto &[words, exitCode, obstacle] : refusals) {
        const qsizetype printed = server.pages("photo").size();
        makeTrouble("photo", "words", words);
        makeTrouble("photo", "exit-code", exitCode);
        submit(request("only-there-" + exitCode));
        const QString waiting = recordKey(newest());
        EXPECT_TRUE(waitFor([&] { return service.obstacleOf(waiting) == obstacle; })) << words.data();
        // Three photos that may go to either printer have to get through while the first printer
        // refuses. If they kept coming back to it, they would not end.
        for (int i = 0; i < 3; ++i) {
            submit(request("anywhere-" + exitCode + QString::number(i), {"photo", "second"}));
            EXPECT_EQ(waitForEnd(recordKey(newest())).status, PrintJobStatus::Done);
        }
        EXPECT_FALSE(store.history().byKey(waiting)->isOver());
        QFile::remove(server.folder("photo") + "/exit-code");
        EXPECT_EQ(waitForEnd(waiting).status, PrintJobStatus::Done) << words.data();
        // One page more on the first printer, that of the photo bound to it. The three others came
        // out of the second.
        EXPECT_EQ(server.pages("photo").size(), printed + 1);
    }
    EXPECT_EQ(QProcess::execute("lpadmin", {"-p", "photo", "-o", "printer-error-policy=abort-job"}), 0);
}

// The system's own USB backend waits for its printer, without a reason that the queue would show. It speaks the job's
// language, which comes from the booth's own. Those for network printers have a reason until they know the address, and
// try again and again.
TEST_F(PrinterServiceTest, APrinterThatIsOffKeepsNoPrintFromAnother) {
    // Puts the language back when the test ends, also if it ends early at a failed check. The
    // variable is set first, since setlocale with an empty name reads the environment.
    const QScopeGuard restore([before = qgetenv("LANG")] {
        qputenv("LANG", before);
        std::setlocale(LC_MESSAGES, "");
    });
    std::setlocale(LC_MESSAGES, "C"); // then LANG counts, also where that language isn't installed
    qputenv("LANG", "zh_CN.UTF-8");
    for (const QByteArray words : {"INFO: Waiting for printer to become available.\n", "INFO: Unable to locate.\n"}) {
        // In the second round the printer may still be held from the first. It has to be free
        // again, or the photos would avoid it from the start and the new words would go untested.
        ASSERT_TRUE(waitFor([&] { return service.holdOf("photo") == Obstacle::None; }));
        makeTrouble("photo", "off", words);
        QStringList keys;
        for (const char *name : {"off-1", "off-2", "off-3"}) {
            submit(request(name + words, {"photo", "second"}));
            keys << recordKey(newest());
        }
        submit(request("only-there" + words));
        const QString waiting = recordKey(newest());
        const qsizetype printed = server.pages("photo").size();
        // Photos that may go elsewhere must leave the silent printer, although its queue looks
        // busy and shows no reason.
        for (const QString &key : keys)
            EXPECT_EQ(waitForEnd(key).printerId, "mac_cups:second") << words.data();
        EXPECT_TRUE(waitFor([&] { return service.obstacleOf(waiting) == Obstacle::NotReady; }));
        QFile::remove(server.folder("photo") + "/off");
        EXPECT_EQ(waitForEnd(waiting).status, PrintJobStatus::Done);
        // Of the four photos only the one bound to this printer comes out here, and just once.
        EXPECT_EQ(server.pages("photo").size(), printed + 1) << words.data();
    }
}

// Set up by its address, with the system's own backend.
TEST_F(PrinterServiceTest, ANetworkPrinterThatIsOffKeepsNoPrintFromAnother) {
    // An address on this machine at which nothing is expected to answer, so the system's backend
    // keeps trying to connect.
    const QString driver = server.folder("photo.ppd"), address = "socket://127.0.0.1:9/?snmp=false";
    ASSERT_EQ(QProcess::execute("lpadmin", {"-p", "network", "-E", "-v", address, "-P", driver}), 0);
    QStringList keys;
    for (const char *name : {"a", "b"})
        keys << submit(request(name, {"network", "second"})).records;
    submit(request("only there", {"network"}));
    const QString waiting = recordKey(newest());
    for (const QString &key : keys)
        EXPECT_EQ(waitForEnd(key).printerId, "mac_cups:second");
    EXPECT_TRUE(waitFor([&] { return service.obstacleOf(waiting) == Obstacle::NotReady; }));
    // Nothing will ever bring this printer back, so the photo is cancelled before its queue is
    // deleted.
    async::wait(service.cancelJob(waiting));
    EXPECT_EQ(waitForEnd(waiting).status, PrintJobStatus::Cancelled);
    QProcess::execute("lpadmin", {"-x", "network"});
}

// It is switched on just in time. What the server tells of the job stays at the warning.
TEST_F(PrinterServiceTest, ANetworkPrinterThatWakesUpKeepsItsPrint) {
    makeTrouble("photo", "slow");
    // The first line takes the reason for waiting off the queue and the second leaves a warning
    // behind. The booth then has to tell from other signs that the printer has woken up.
    makeTrouble("photo", "off", "STATE: -connecting-to-device\nWARNING: The printer may not exist or is away.\n");
    submit(request("late", {"photo", "second"}));
    const QString key = recordKey(newest());
    ASSERT_TRUE(waitFor([&] { return service.obstacleOf(key) == Obstacle::NotReady; }));
    QFile::remove(server.folder("photo") + "/off");
    // The printer is on by now and its sheet is slow. The photo could go to the second printer
    // too, and if the booth still took the old warning for the truth, it would move it during this
    // time.
    QTest::qWait(2500); // longer than it may take
    QFile::remove(server.folder("photo") + "/slow");
    const PrintJob job = waitForEnd(key);
    EXPECT_EQ(job.status, PrintJobStatus::Done);
    EXPECT_EQ(job.printerId, "mac_cups:photo");
}

TEST_F(PrinterServiceTest, OnePrintersTroubleStopsNoOther) {
    makeTrouble("photo", "paper-out");
    QStringList stuck, free;
    for (int i = 0; i < 4; ++i) {
        submit(request("stuck-" + QString::number(i)));
        stuck << recordKey(newest());
    }
    // These may use either printer. They are ordered after four photos that lie before a printer
    // without paper, and have to come out all the same.
    for (int i = 0; i < 4; ++i) {
        submit(request("free-" + QString::number(i), {"photo", "second"}));
        free << recordKey(newest());
    }
    for (const QString &key : free)
        EXPECT_EQ(waitForEnd(key).status, PrintJobStatus::Done);
    EXPECT_TRUE(std::any_of(printers.printers().begin(), printers.printers().end(),
                            [](const PrinterInfo &printer) { return printer.status == PrinterStatus::PaperOut; }));
    EXPECT_EQ(service.obstacleOf(stuck[0]), Obstacle::NoPaper); // the printer has it
    EXPECT_EQ(service.obstacleOf(stuck[3]), Obstacle::NoPaper); // it waits for the printer

    // The operator takes one out that waits and one that the printer has, and puts paper in for the others.
    async::wait(service.cancelJob(stuck[3]));
    // The two cancelled ones differ: number 3 still waits in the booth, number 1 is already in the
    // system's queue. Numbers 0 and 2 must print once there is paper.
    async::wait(service.cancelJob(stuck[1]));
    QFile::remove(server.folder("photo") + "/paper-out");
    for (const int i : {0, 2})
        EXPECT_EQ(waitForEnd(stuck[i]).status, PrintJobStatus::Done);
    for (const int i : {1, 3}) {
        const PrintJob job = waitForEnd(stuck[i]);
        EXPECT_EQ(job.status, PrintJobStatus::Cancelled);
        // The job was with the printer, but no sheet was begun. Clearing the mark leaves the photo
        // free for another printer.
        EXPECT_FALSE(job.paperAttempted); // any printer may have it now
    }
}

// The next sheet waits for the printer's memory. Its driver finishes what it has begun.
TEST_F(PrinterServiceTest, ACancelledSheetMayComeOutAndKeepsItsPlaceUntilThen) {
    makeTrouble("photo", "no-memory");
    PrintRequest order = request("cancelled-late");
    order.file = QtFuture::makeReadyFuture(QString("/disk/party/D0001.jpg"));
    const QString reference = submit(order).jobId, key = recordKey(newest());
    // An unfinished page in the queue's folder shows that the driver has begun the sheet and can't
    // be stopped without harm to it.
    const auto isBegun = [&] { return !QDir(server.folder("photo")).entryList({"*.part"}).isEmpty(); };
    ASSERT_TRUE(waitFor(isBegun));
    async::wait(service.cancelJob(key));
    QTest::qWait(300);
    // A while after the cancelling, the record is still open and the printer counts one job.
    // Closing it now would let the next photo be sent while the old sheet is still in the machine.
    EXPECT_FALSE(store.history().byKey(key)->isOver());
    EXPECT_EQ(service.jobsAt("photo"), 1);
    // Without its reference the order is matched by its file. The cancelled sheet must not stand
    // for the new one, though it may yet come out.
    order.sourceRefs.clear();
    EXPECT_EQ(submit(order).records.size(), 1) << "from the gallery";
    EXPECT_EQ(async::wait(service.reprint(key, 3)).records.size(), 3);
    EXPECT_FALSE(store.history().byKey(key)->isOver()) << "nobody waits for the old sheet";
    QFile::remove(server.folder("photo") + "/no-memory");
    const PrintJob job = waitForEnd(key);
    EXPECT_EQ(server.pagesTitled("photo", reference), 1);
    EXPECT_EQ(job.status, PrintJobStatus::Cancelled);
    EXPECT_TRUE(job.outputMessage.contains("请核对出纸"));
    // Compares two yes-or-no answers: each record must be done exactly if it isn't the cancelled
    // one. That covers the one from the gallery and the three reprints.
    for (const PrintJobRef &another : std::vector(store.history().records()))
        EXPECT_EQ(waitForEnd(recordKey(*another)).status == PrintJobStatus::Done, recordKey(*another) != key);
}

// Two of its prints are in the printer without paper, one waits for it, and so does the next party's.
TEST_F(PrinterServiceTest, WhatWaitsForPaperGoesWithItsEvent) {
    makeTrouble("photo", "paper-out");
    QStringList keys;
    for (const char *event : {"deleted", "deleted", "deleted", "next"}) {
        PrintRequest order = request("print-" + QString::number(keys.size()));
        order.eventId = event;
        submit(order);
        keys << recordKey(newest());
    }
    // The first two have to be with the printer and the third still in the booth, so that the
    // cancelling meets both kinds.
    for (const int i : {0, 1})
        ASSERT_TRUE(waitFor([&] { return store.history().byKey(keys[i])->paperAttempted; }));
    ASSERT_TRUE(waitFor([&] { return service.obstacleOf(keys[0]) == Obstacle::NoPaper; }));
    ASSERT_TRUE(waitFor([&] { return service.obstacleOf(keys[1]) == Obstacle::NoPaper; }));
    async::wait(cancelPrintsOf(service, "deleted"));
    for (const int i : {0, 1, 2})
        EXPECT_EQ(waitForEnd(keys[i]).status, PrintJobStatus::Cancelled) << i;
    QFile::remove(server.folder("photo") + "/paper-out");
    // The next party's photo lay behind the three in the same line and must be left alone.
    EXPECT_EQ(waitForEnd(keys[3]).status, PrintJobStatus::Done);
}

// The event's folder has moved since the first one was ordered; the second one's record names no file.
TEST_F(PrinterServiceTest, APrintGoesWithItsPhoto) {
    makeTrouble("photo", "paper-out");
    QStringList keys;
    // The three records differ in how they can be found: the first by its file, the second by its
    // photo number alone, and the third belongs to a photo that stays.
    for (const char *file : {"/album/D0001.jpg", "", "/album/D0003.jpg"}) {
        PrintRequest order = request("print-" + QString::number(keys.size()));
        order.eventId = "party";
        order.photo = PhotoNumber{"photo-" + QString::number(keys.size()), {}, {}};
        if (*file) order.file = QtFuture::makeReadyFuture(QString(file));
        submit(order);
        keys << recordKey(newest());
    }
    ASSERT_TRUE(waitFor([&] { return service.obstacleOf(keys[0]) == Obstacle::NoPaper; }));
    // The first file is given by its new folder and the second photo by its number. An empty
    // answer means that nothing was left undone.
    EXPECT_EQ(async::wait(forgetPrintsOf(service, {"party", {"/moved/album/D0001.jpg"}, {"photo-1"}})), "");
    for (const int deleted : {0, 1}) {
        EXPECT_EQ(waitForEnd(keys[deleted]).status, PrintJobStatus::Cancelled);
        // Neither may be printed again from the records, since the photo itself is gone.
        EXPECT_FALSE(canPrintFrom(store, *store.history().byKey(keys[deleted])));
    }
    QFile::remove(server.folder("photo") + "/paper-out");
    EXPECT_EQ(waitForEnd(keys[2]).status, PrintJobStatus::Done);
}

// The booth tries a printer that is off now and then. Just as it does, nothing seems to keep the job.
TEST_F(PrinterServiceTest, APrintThatIsBeingTriedGoesWithItsEvent) {
    ASSERT_EQ(QProcess::execute("lpadmin", {"-p", "photo", "-o", "printer-error-policy=retry-job"}), 0);
    // The words and the exit code say that the printer is off, so the booth keeps the job and
    // tries again from time to time.
    makeTrouble("photo", "words", "ERROR: Printer open failure (No matching printers found!)\n");
    makeTrouble("photo", "exit-code", "6");
    bool isDeleted = false;
    QObject::connect(&service, &PrinterService::jobsChanged, &service, [&] {
        // Waits for the change in which the record gets the queue's id, the moment of a try. The
        // flag makes it happen once, although the signal comes with each change.
        if (isDeleted || store.history().records().empty() || !newest().id.startsWith("photo-")) return;
        isDeleted = true;
        EXPECT_EQ(service.obstacleOf(recordKey(newest())), Obstacle::None);
        // Started and left to run, because a slot that is called in the middle of a change can't
        // wait for the cancelling.
        async::detach(&service, cancelPrintsOf(service, "deleted"), [](const Problem &) {});
    });
    PrintRequest order = request("tried");
    order.eventId = "deleted";
    submit(order);
    EXPECT_EQ(waitForEnd(recordKey(newest())).status, PrintJobStatus::Cancelled);
    // Without this the test could pass although the moment was missed and nothing was cancelled
    // there.
    EXPECT_TRUE(isDeleted);
    EXPECT_EQ(QProcess::execute("lpadmin", {"-p", "photo", "-o", "printer-error-policy=abort-job"}), 0);
}

// Five copies are ordered, and the paper ends after two.
TEST_F(PrinterServiceTest, LeavesFewCopiesInAPrinterWithoutPaper) {
    // The printer gives two sheets and then reports by itself that the paper is out.
    makeTrouble("photo", "sheets", "2");
    PrintRequest order = request("paper-ends");
    order.profiles.first().copies = 5;
    order.eventId = "evening";
    submit(order);
    // Counts the records in one state, among those of all orders so far.
    const auto statuses = [&](PrintJobStatus status) {
        const auto &records = store.history().records();
        return std::count_if(records.begin(), records.end(),
                             [status](const PrintJobRef &job) { return job->status == status; });
    };
    const auto isOut = [&] { return QFile::exists(server.folder("photo") + "/paper-out"); };
    ASSERT_TRUE(waitFor([&] { return isOut() && statuses(PrintJobStatus::Done) == 2; }));
    ASSERT_TRUE(waitFor([&] { return statuses(PrintJobStatus::Printing) > 0; }));
    QProcess queue;
    queue.start("lpstat", {"-W", "not-completed", "-o", "photo"});
    ASSERT_TRUE(queue.waitForFinished());
    // One line for each job that the system still has. Three copies are left, and at most two of
    // them may lie in the queue. The others stay in the booth, where they can still be sent
    // elsewhere.
    EXPECT_LE(queue.readAllStandardOutput().count('\n'), 2);
    EXPECT_EQ(store.history().printedCopies("evening"), 2);

    const QString third = recordKey(*store.history().records()[2]);
    ASSERT_TRUE(waitFor([&] { return service.obstacleOf(third) == Obstacle::NoPaper; }));
    // Copies the list first, because cancelling changes the history while the loop runs.
    for (const PrintJobRef &copy : std::vector(store.history().records()))
        if (!copy->isOver()) async::wait(service.cancelJob(recordKey(*copy)));
    EXPECT_TRUE(waitFor([&] { return statuses(PrintJobStatus::Cancelled) == 3; }));
    // Both files have to go, as the one that counts the sheets would let the paper end again.
    for (const char *trouble : {"sheets", "paper-out"})
        QFile::remove(server.folder("photo") + "/" + trouble);
    submit(request("new-paper"));
    EXPECT_EQ(waitForEnd(recordKey(newest())).status, PrintJobStatus::Done);
    // Still the two that came out. The cancelled copies don't count, and the photo on the new
    // paper was ordered without this event.
    EXPECT_EQ(store.history().printedCopies("evening"), 2);
}

// As it does each night. The sheet that it had begun may be out.
TEST_F(PrinterServiceTest, SurvivesAServerThatStopsMidJob) {
    makeTrouble("photo", "paper-out");
    const QString reference = submit(request("begun")).jobId, key = recordKey(newest());
    submit(request("behind it"));
    const QString behind = recordKey(newest());
    ASSERT_TRUE(waitFor([&] { return service.obstacleOf(behind) == Obstacle::NoPaper; }));
    QTest::qWait(1100); // the server tells its turns apart by the second
    server.stop();
    // The order is accepted while there is no server and waits in the booth. The photo that was
    // printing keeps its state meanwhile, because nothing is known of it.
    submit(request("while-stopped"));
    const QString waiting = recordKey(newest());
    EXPECT_EQ(store.history().byKey(key)->status, PrintJobStatus::Printing);
    EXPECT_EQ(store.history().byKey(waiting)->status, PrintJobStatus::Queued);
    server.start();
    // The server would begin this sheet a second time after its start. The first one may already
    // be out, so the booth gives it up as an error and doesn't risk a double.
    EXPECT_EQ(waitForEnd(key).status, PrintJobStatus::Error);
    QFile::remove(server.folder("photo") + "/paper-out");
    // The photo behind had not been begun and the last one had never left the booth, so both may
    // print without doubt.
    for (const QString &other : {behind, waiting})
        EXPECT_EQ(waitForEnd(other).status, PrintJobStatus::Done);
    EXPECT_EQ(server.pagesTitled("photo", reference), 0);
}

// A network printer has the whole sheet, and prints it without the server.
TEST_F(PrinterServiceTest, AServerThatStopsWhileASheetComesOutPrintsItOnce) {
    makeTrouble("photo", "slow");
    submit(request("coming-out"));
    const QString key = recordKey(newest());
    // The queue's only reason is then that it waits for the printer to finish. The data has left
    // the server, and stopping it can't hold the sheet back.
    const auto isAllSent = [] {
        return CupsClient().queue("photo")->reasons == std::vector<std::string>{"cups-waiting-for-job-completed"};
    };
    ASSERT_TRUE(waitFor(isAllSent));
    QTest::qWait(1100); // the server tells its turns apart by the second
    server.stop();
    QFile::remove(server.folder("photo") + "/slow");
    makeTrouble("photo", "paper-out"); // it may begin the job at once, or at its next start
    server.start();
    EXPECT_EQ(waitForEnd(key).status, PrintJobStatus::Error);
    // Stopping and starting once more shows whether the job is still kept by the server. With
    // paper in the printer it would come out now.
    server.stop(); // another day
    QFile::remove(server.folder("photo") + "/paper-out");
    const qsizetype printed = server.pages("photo").size();
    server.start();
    submit(request("next-guest"));
    EXPECT_EQ(waitForEnd(recordKey(newest())).status, PrintJobStatus::Done);
    // Just the next guest's sheet. One more would be the old photo, printed a second time.
    EXPECT_EQ(server.pages("photo").size(), printed + 1);
}

// The sheet may have come out before the server stopped. What the printer says afterwards is of the second turn.
TEST_F(PrinterServiceTest, NeverSendsAnewWhatTheServerBeganTwice) {
    makeTrouble("photo", "paper-out");
    submit(request("begun-twice"));
    const QString key = recordKey(newest());
    ASSERT_TRUE(waitFor([&] { return service.obstacleOf(key) == Obstacle::NoPaper; }));
    QTest::qWait(1100); // the server tells its turns apart by the second
    server.stop();
    // From here on the printer refuses with words that usually mean nothing was sent, and for
    // which a photo is kept waiting. They are true of the second turn only.
    makeTrouble("photo", "words", "ERROR: Printer not ready: Paper End, please correct...\n");
    makeTrouble("photo", "exit-code", "4");
    // Paper has to be there, or the second turn would wait for it and not end with the exit code.
    QFile::remove(server.folder("photo") + "/paper-out");
    server.start();
    const PrintJob job = waitForEnd(key);
    EXPECT_EQ(job.status, PrintJobStatus::Error);
    // The mark has to survive the second turn's refusal. It tells that a sheet may have come out
    // in the first.
    EXPECT_TRUE(job.paperAttempted);
    EXPECT_TRUE(waitFor(isServerIdle));
    // With new paper the queue goes on by itself.
    QFile::remove(server.folder("photo") + "/exit-code");
    submit(request("next"));
    EXPECT_EQ(waitForEnd(recordKey(newest())).status, PrintJobStatus::Done);
}

// The system stops the queue of a printer whose cable slips. Once it goes on, it would print the same sheet again.
TEST_F(PrinterServiceTest, TakesOutTheSheetThatAStoppedPrinterHadBegun) {
    makeTrouble("photo", "paper-out");
    const QString reference = submit(request("begun")).jobId, begun = recordKey(newest());
    submit(request("behind it"));
    const QString behind = recordKey(newest());
    // The second photo must be in the same queue, or the stop would say nothing about what happens
    // to a job that hasn't begun.
    const auto isAtPrinter = [&] { return store.history().byKey(behind)->id.startsWith("photo-"); };
    ASSERT_TRUE(waitFor([&] { return isAtPrinter() && service.obstacleOf(begun) == Obstacle::NoPaper; }));
    ASSERT_EQ(QProcess::execute("cupsdisable", {"photo"}), 0);
    // Only the sheet that was begun is given up. It must leave the queue while that is stopped,
    // before the queue is enabled again below.
    EXPECT_EQ(waitForEnd(begun).status, PrintJobStatus::Error);
    QFile::remove(server.folder("photo") + "/paper-out");
    // The one behind stays with the printer and isn't called back, since nothing of it had been
    // printed.
    EXPECT_EQ(store.history().byKey(behind)->status, PrintJobStatus::Printing);
    EXPECT_EQ(QProcess::execute("cupsenable", {"photo"}), 0);
    EXPECT_EQ(waitForEnd(behind).status, PrintJobStatus::Done);
    EXPECT_EQ(server.pagesTitled("photo", reference), 0);
}

TEST_F(PrinterServiceTest, WaitsForAQueueThatTakesNoJobs) {
    // The booth has seen the queue in good order before it is closed to new jobs, so it learns of
    // the change only by being turned away.
    async::wait(service.warmUp());
    ASSERT_EQ(QProcess::execute("cupsreject", {"photo"}), 0); // unseen by the booth
    submit(request("rejected"));
    const QString key = recordKey(newest());
    // Being turned away is a reason to wait, not a failure of the photo. It is sent again once the
    // queue takes jobs.
    const auto waits = [&] { return service.obstacleOf(key) == Obstacle::NotReady; };
    EXPECT_TRUE(waitFor(waits));
    ASSERT_EQ(QProcess::execute("cupsaccept", {"photo"}), 0);
    EXPECT_EQ(waitForEnd(key).status, PrintJobStatus::Done);
}

// The print server hangs for a while, then one photo's settings are wrong.
TEST_F(PrinterServiceTest, AsksOnceMoreBeforeItGivesUp) {
    // How many calls are still to be refused, and how many have come in. The handler below reads
    // both.
    int refusals = 1, asked = 0;
    booth.channel.setHandler([&](const QString &method, const QVariant &arguments, const ChannelAnswer &answer) {
        ++asked;
        // Answers in place of the machine as long as refusals are left, and passes the call on
        // after that. With one refusal the first call fails and the next one reaches the system.
        if (refusals-- > 0) return answer.error("native_settings_invalid", "无法读取系统打印队列");
        booth.machine.handle(method, arguments, answer);
    });
    submit(request("after-a-while"));
    EXPECT_EQ(waitForEnd(recordKey(newest())).status, PrintJobStatus::Done);
    // More than the booth will ever use up, so each try fails. The counter starts again, because
    // the first photo's calls aren't meant.
    refusals = 1000;
    asked = 0;
    QString mark;
    QObject::connect(&service, &PrinterService::sourcesMarked, [&](auto, auto, const QString &told) { mark = told; });
    submit(request("never"));
    EXPECT_EQ(waitForEnd(recordKey(newest())).outputMessage, "无法读取系统打印队列");
    EXPECT_EQ(mark, "提交打印失败: 无法读取系统打印队列");
    // Two calls, the first and one more. The booth then ends the photo, with the system's own
    // words in the record and in the mark on its source.
    EXPECT_EQ(asked, 2);
}

// The runner's answer to a submission gets lost on its way.
TEST_F(PrinterServiceTest, NeverSendsAnUncertainJobAgain) {
    // Holds the unanswered call. As long as it is kept, the booth waits for the runner.
    std::optional<ChannelAnswer> lost;
    QString reference;
    booth.channel.setHandler([&](const QString &method, const QVariant &arguments, const ChannelAnswer &answer) {
        if (method == "submitMacPrint" && reference.isEmpty()) {
            reference = arguments.toMap()["jobRef"].toString();
            // The job does go to the system, and only the answer is kept back. The reference is
            // noted so that the sheet can be counted later, and once it is set later submissions
            // pass through as usual.
            native_printer::submit(native_printer::readRequest(arguments.toMap()));
            lost = answer;
            return;
        }
        booth.machine.handle(method, arguments, answer);
    });
    const SubmissionReceipt receipt = submit(request("uncertain"));
    const QString key = recordKey(newest());
    submit(request("next"));
    const QString next = recordKey(newest());
    ASSERT_TRUE(waitFor([&] { return lost && store.history().byKey(next)->assignmentConfirmed == true; }));
    // Gives the call up without an answer, which the booth must take as uncertain: a sheet may or
    // may not come. It waits until the next photo is confirmed, so that one is with the printer
    // already.
    lost.reset();
    EXPECT_EQ(waitForEnd(key).status, PrintJobStatus::Error);
    EXPECT_EQ(service.obstacleOf(next), Obstacle::SheetInDoubt);
    EXPECT_TRUE(outcomeOf(receipt).uncertain);

    // Its printer waits for the operator, others go on.
    EXPECT_TRUE(submit(request("behind")).isHeldUp);
    const QString behind = recordKey(newest());
    EXPECT_FALSE(submit(request("elsewhere", {"photo", "second"})).isHeldUp);
    EXPECT_EQ(waitForEnd(recordKey(newest())).status, PrintJobStatus::Done);
    EXPECT_EQ(store.history().byKey(behind)->status, PrintJobStatus::Queued);
    EXPECT_EQ(service.obstacleOf(behind), Obstacle::SheetInDoubt);

    // The photo had been printed after all. Sending it again would have made a second sheet.
    ASSERT_TRUE(waitFor([&] { return server.pagesTitled("photo", reference) == 1; }));
    // Removing the record is refused while the system still has the job, so it is tried until it
    // succeeds. With that the doubt is settled and the printer is free for the photos behind.
    EXPECT_TRUE(waitFor([&] {
        try {
            async::wait(service.removeJob(key));
            return true;
        } catch (const std::exception &) {
            return false; // the system still works on it
        }
    }));
    EXPECT_TRUE(store.history().byKey(key)->paperAttempted) << "or its photo would count as never printed";
    EXPECT_EQ(waitForEnd(behind).status, PrintJobStatus::Done);
    EXPECT_EQ(server.pagesTitled("photo", reference), 1);
}
