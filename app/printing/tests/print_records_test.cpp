/*
 * Checks what is kept about prints and how it is read again: paper names and resolutions, printer
 * profiles, print jobs, and the history built from them. Most tests turn a value into JSON and
 * back, or feed in a record that is incomplete or wrong. Others open a second store or service on
 * the same folder or preferences, as after a restart, and expect that nothing was lost. The
 * history tests also cover lookups, the grouping of prints by photo, and which files may go when
 * the disk fills up.
 */
#include "base/files.h"
#include "base/json.h"
#include "base/wait.h"
#include "printing/paper/paper_book.h"
#include "printing/print_history_store.h"
#include "printing/printed_photo.h"
#include "printing/printer_profile_service.h"
#include "testing/full_disk.h"
#include "testing/time_zone.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// A finished order of two copies. The creation time is one second after the epoch for each job, so
// tests that depend on the order of records get it from the order of `put`, unless they change the
// time.
PrintJob job(const QString &id, PrintJobStatus status = PrintJobStatus::Done) {
    PrintJob job;
    job.id = id;
    job.recordId = "record-" + id;
    job.createdAt = QDateTime::fromMSecsSinceEpoch(1000);
    job.status = status;
    job.eventId = "wedding";
    job.copies = 2;
    return job;
}

// Gives the text of the exception that the work throws, or an empty string if it ends normally.
// Comparing with "" thus tells whether it threw at all.
QString messageOf(const std::function<void()> &work) {
    try {
        work();
    } catch (const std::exception &error) {
        return QString::fromUtf8(error.what());
    }
    return {};
}

} // namespace

TEST(PaperSizes, UnderstandWhatDriversSay) {
    EXPECT_EQ(nearestPaperName({"w288h432", 101.4, 152.6}), "4x6");
    // 89 x 127 mm is also 3.5x5 inches, but this size has to come back under the name L.
    EXPECT_EQ(nearestPaperName({"L", 89, 127}), "L");
    // The name "fed" says nothing, so the roll must follow from the size and the printer. The same
    // 100 x 148 mm is a Postcard on one printer and 4x6 on another, and 127 x 89 lies on its side.
    const struct {
        const char *printer;
        QSizeF mm;
        const char *roll;
    } fed[] = {{"Canon SELPHY", {100, 148}, "Postcard"}, {"Canon SELPHY", {101.6, 152.4}, "4x6"},
               {"DNP QW410", {114.3, 152.4}, "4.5x6"},   {"DNP QW410", {100, 148}, "4x6"},
               {"DNP DS-RX1", {127, 89}, "3.5x5"},       {"Canon SELPHY", {89, 119}, ""}};
    for (const auto &[printer, mm, roll] : fed)
        EXPECT_EQ(rollFor({"fed", mm.width(), mm.height()}, printer), roll) << printer << mm.width();
    // These names give points, 72 to the inch: w288h432 is 4x6. The measured size is larger than
    // the finished print, 105 x 162.6 mm instead of 101.6 x 152.4, so comparing millimetres alone
    // would miss the roll. A strip of 2x6, w144h432, still comes from the 4x6 roll.
    const struct {
        const char *printer, *paper;
        QSizeF mm; // with what is cut off
        const char *roll;
    } cut[] = {{"DNP DS620", "w288h432", {105, 162.6}, "4x6"},
               {"DNP DS620", "w432h576-div2", {162.6, 211.5}, "6x8"},
               {"DNP DS620", "w144h432", {52.5, 162.6}, "4x6"},
               {"DNP QW410", "w288h432", {119.2, 155.4}, "4x6"},
               {"DNP QW410", "w288h432_w288h144", {119.2, 206.2}, "4.5x8"}};
    for (const auto &[printer, paper, mm, roll] : cut)
        EXPECT_EQ(rollFor({paper, mm.width(), mm.height()}, printer), roll) << printer << paper;
    EXPECT_EQ(parseResolution("300x600dpi"), QSize(300, 600));
    // Two different refusals: this text has the right form but a zero in it, while the next has
    // just one number and isn't recognised.
    EXPECT_EQ(messageOf([] { parseResolution("0x300"); }), "分辨率超出有效范围");
    EXPECT_EQ(messageOf([] { parseResolution("300DPI"); }), "无法识别分辨率 300DPI");
    EXPECT_EQ(parseDriverPaperName("ds6x9"), QSizeF(6, 9));
    // The two prefixes differ in length: "ds6x9" is exactly 9 inches high, "dnp6x9" is 2740 / 300,
    // about 9.133.
    EXPECT_NEAR(parseDriverPaperName("dnp6x9").height(), 2740 / 300.0, 1e-9);
    EXPECT_EQ(messageOf([] { parseDriverPaperName("DNP6X4"); }), "无法识别纸张尺寸 DNP6X4");
    // The sides may be swapped, but half an inch more is another paper.
    EXPECT_TRUE(matchesPaper("dnp6x4", "4x6") && !matchesPaper("dnp6x4.5", "4x6"));
    EXPECT_TRUE(needsRotation({1200, 1800}, nominalPaperInches("4x6")));
    // A square sheet has no longer side, so turning the picture would gain nothing.
    EXPECT_FALSE(needsRotation({1200, 1800}, nominalPaperInches("5x5")));
    EXPECT_EQ(messageOf([] {
                  DriverPaper::fromJson({{"name", "4x6"}, {"widthMm", 1}, {"heightMm", 0}});
              }),
              "驱动返回的纸张信息无效");
}

TEST(PrinterProfile, ReadsOldAndOddRecords) {
    const auto read = [](const char *text) { return PrinterProfile::fromJson(*json::parseObject(text)); };
    // Neither record says whether to follow the driver's paper; the default depends on the print
    // mode, and a panorama doesn't follow it.
    EXPECT_TRUE(read(R"({"printerId":"mac_cups:a"})").followDriverPaper);
    EXPECT_FALSE(read(R"({"printerId":"mac_cups:a","printMode":"ds620_panorama_2"})").followDriverPaper);
    EXPECT_EQ(read("{}").scalePercent, 100);
    // ICC knows the intents 0 to 3. What is out of range, broken or a text falls back to 1 instead
    // of making the whole profile unreadable.
    for (const char *intent : {"7", "-1", "2.5", "\"3\""})
        EXPECT_EQ(read(QByteArray(R"({"iccIntent":)") + intent + "}").iccIntent, 1);
    // The entry whose value is a number is dropped and the other one stays.
    const auto overrides = read(R"({"ppdOverrides":[{"key":"a","value":"b"},{"key":"c","value":1}]})").ppdOverrides;
    EXPECT_EQ(overrides, (QMap<QString, QString>{{"a", "b"}}));
    // Unlike a bad intent, a number of copies of the wrong type makes the reading throw.
    EXPECT_NE(messageOf([&] { read(R"({"copies":"2"})"); }), "");
    for (PrinterProfile profile : builtInProfiles(QDateTime::fromMSecsSinceEpoch(1000))) {
        profile.driverPaper = {"4x6", 101.6, 152.4, 4};
        // A field that toJson or fromJson leaves out shows up here, as soon as the comparison
        // covers it and its value isn't the default.
        EXPECT_EQ(PrinterProfile::fromJson(profile.toJson()), profile);
    }
}

TEST(PrinterProfile, TellsItsResolution) {
    QByteArray devmode(220, '\0');
    devmode[68] = char(220);
    devmode[73] = 0x24; // both resolutions are set
    devmode[90] = char(-4);
    devmode[96] = 0x58;
    devmode[97] = 0x02;
    // The larger of two numbers counts, so 600x1200 gives 1200 and 0x300 gives 300. Outer blanks
    // and capitals don't matter, but a blank before "dpi" does. An output of 12000 is out of range
    // and gives 0, which stands for unknown.
    const struct {
        const char *option;
        int outputDpi, dpi;
    } cases[] = {{" 600x1200dpi ", 0, 1200}, {"600DPI", 0, 600}, {"600 dpi", 0, 0}, {"0x300", 0, 300}, {"", 12000, 0}};
    for (const auto &[option, outputDpi, dpi] : cases)
        EXPECT_EQ(profileDpi({{"Resolution", option}}, {}, outputDpi), dpi) << option;
    // A complete devmode goes before the output resolution of 300. Cut to 200 bytes it is passed
    // over, and the 300 counts.
    EXPECT_EQ(profileDpi({}, devmode.toBase64(), 300), 600);
    EXPECT_EQ(profileDpi({}, devmode.first(200).toBase64(), 300), 300);
}

TEST(PrintJob, KeepsItsKeysAndReadsOldRecords) {
    const auto read = [](const char *text) { return PrintJob::fromJson(*json::parseObject(text)); };
    const auto old = read(R"({"id":"a","createdAt":"1970-01-01T00:00:01Z","copies":2.9,"photoNumber":"编号生成中"})");
    ASSERT_TRUE(old);
    // Without a record id the key is made from the id and the creation time in microseconds: one
    // second is 1000000. It must come out the same each time, or the record couldn't be found
    // again.
    EXPECT_EQ(recordKey(*old), "legacy-a-1000000");
    // The text in photoNumber is only a notice that the number is still being made, so it must not
    // become the key of the photo.
    EXPECT_EQ(photoKey(*old), "legacy:legacy-a-1000000");
    // A fraction is cut off, not rounded: 2.9 becomes 2.
    EXPECT_EQ(old->copies, 2);
    EXPECT_EQ(old->status, PrintJobStatus::Done);
    EXPECT_EQ(recordKey(*PrintJob::fromJson(old->toJson())), recordKey(*old));
    // Copies given as text, or a date that can't be read, yield no job at all; fromJson returns
    // nothing here instead of throwing.
    EXPECT_FALSE(read(R"({"id":"a","createdAt":"1970-01-01T00:00:01Z","copies":"2"})"));
    EXPECT_FALSE(read(R"({"id":"a","createdAt":"yesterday"})"));
    PrintJob partly = job("b", PrintJobStatus::Error);
    partly.completedCopies = 5;
    // The printer claims 5 finished copies of an order for 2, and the count stops at what was
    // ordered.
    EXPECT_EQ(completedCount(partly), 2);
}

// By them the booth knows its own job in the print server, and which prints came after the new roll.
TEST(PrintJob, ItsTimesAreTheSameAfterAJourney) {
    TimeZone zone("CET-1CEST,M3.5.0,M10.5.0/3");
    // On this night the clock shows 2:30 twice, an hour apart. A record with the local time alone
    // couldn't tell which one was meant and might come back 3600 seconds off.
    const QDateTime night = QDateTime::fromSecsSinceEpoch(1792891800); // 2:30 for the second time: summer has ended
    PrintJob print = job("a");
    print.createdAt = print.finishedAt = night;
    const PaperStock stock{.printerId = "a", .media = "4x6", .lastCalibratedAt = night};
    // Written before the zone moves, so the second round reads in CST-8 what was written in CET.
    const QJsonObject record = print.toJson(), paper = stock.toJson();
    for (const char *place : {"CET-1CEST,M3.5.0,M10.5.0/3", "CST-8"}) {
        zone.moveTo(place);
        EXPECT_EQ(PrintJob::fromJson(record)->createdAt.toSecsSinceEpoch(), 1792891800) << place;
        EXPECT_EQ(PrintJob::fromJson(record)->finishedAt.toSecsSinceEpoch(), 1792891800) << place;
        EXPECT_EQ(PaperStock::fromJson(paper).lastCalibratedAt.toSecsSinceEpoch(), 1792891800) << place;
    }
    const auto old = json::parseObject(R"({"id":"a","createdAt":"2026-12-01T20:00:00.000"})"); // of earlier releases
    // A time without an offset is taken as local time, in the zone where it is read.
    EXPECT_EQ(PrintJob::fromJson(*old)->createdAt, QDateTime({2026, 12, 1}, {20, 0}));
}

TEST(PrintJob, IsNeverPrintedAgainAfterARestart) {
    const QDateTime now = QDateTime::currentDateTime();
    PrintJob waiting = job("a", PrintJobStatus::Queued);
    waiting.awaitingDispatch = true;
    EXPECT_EQ(repairedAfterRestart(waiting, now)->status, PrintJobStatus::Error); // nobody knows
    // Now the record itself says that no printer was given the job. It can be called unprinted,
    // and its copies go from 2 to 0.
    waiting.assignmentConfirmed = false;
    EXPECT_EQ(repairedAfterRestart(waiting, now)->status, PrintJobStatus::Unprinted);
    EXPECT_EQ(repairedAfterRestart(waiting, now)->copies, 0);

    PrintJob panorama = job("b", PrintJobStatus::Printing);
    PrinterProfile profile;
    profile.printMode = "ds620_panorama_3";
    panorama.submittedProfile = std::make_shared<PrinterProfile>(profile);
    panorama.completedCopies = 1;
    panorama.paperAttempted = true;
    // One of two copies is complete. The other is a row of three prints that may or may not have
    // come out, so 3 units of paper are uncertain.
    EXPECT_EQ(repairedAfterRestart(panorama, now)->paperUncertainUnits, 3);
    // A job of another machine is left alone, as is one that is already done: there is nothing to
    // repair, so no job comes back.
    panorama.remote = true;
    EXPECT_FALSE(repairedAfterRestart(panorama, now));
    EXPECT_FALSE(repairedAfterRestart(job("c"), now));
}

TEST(PrintHistory, LeavesWhatAnotherMachinePrintsToIt) {
    PrintHistory history;
    // Both jobs are queued under one request key, and only the one that isn't remote may be found
    // by it or counted as open.
    for (const bool remote : {false, true}) {
        PrintJob same = job(remote ? "theirs" : "ours", PrintJobStatus::Queued);
        same.requestKey = "photo";
        same.remote = remote;
        history.put(std::make_shared<PrintJob>(same));
    }
    ASSERT_EQ(history.ofRequest("photo").size(), 1u);
    EXPECT_EQ(history.ofRequest("photo").front()->id, "ours");
    EXPECT_EQ(history.openJobs(), 1);
}

TEST(PrintHistory, FindsPrintsByWhatPeopleAskFor) {
    using enum PrintHistory::Subject;
    PrintHistory history;
    const auto put = [&](const QString &id, const QString &photo, const QString &number) {
        PrintJob print = job(id);
        print.photoId = photo;
        print.photoNumber = number;
        print.sessionRef = "PB1";
        history.put(std::make_shared<PrintJob>(print));
    };
    const auto found = [&](PrintHistory::Subject subject, const QString &key) {
        QStringList ids;
        for (const PrintJobRef &print : history.of(subject, key))
            ids << print->id;
        return ids.join(' ');
    };
    put("a", "x", "H1");
    put("b", "y", "H2");
    EXPECT_EQ(found(Photo, "x"), "a");
    EXPECT_EQ(found(Number, "H2"), "b");
    put("c", "x", "H1");
    // The same record key replaces the record instead of adding one. The lookups must follow: b
    // leaves H2 and joins H1, but keeps its place between a and c, so the newest-first order is
    // still "c b a".
    put("b", "x", "H1"); // it was another machine's mistake
    EXPECT_EQ(found(Photo, "x"), "c b a");
    EXPECT_EQ(found(Number, "H2"), "");
    EXPECT_EQ(found(Session, "PB1"), "c b a");
    EXPECT_EQ(found(Event, "wedding"), "c b a");
}

TEST(PrintHistory, GivesEachRecordItsOwnProfile) {
    // Some names occur twice, and some hold quotes, braces and backslashes, which would mislead
    // code that looks for the end of a profile in the raw text.
    const QStringList names{"4R", "a \\\"}{\" b", "4R", "\\", "a \\\"}{\" b"};
    PrintHistory history;
    for (const QString &name : names) {
        // The size of the history serves as the id, 0 to 4, so no record replaces another.
        PrintJob print = job(QString::number(history.records().size()));
        PrinterProfile profile;
        profile.displayName = name;
        print.submittedProfile = std::make_shared<PrinterProfile>(profile);
        history.put(std::make_shared<PrintJob>(print));
    }
    QByteArray file = history.toJson();
    for (int i = 0; i < 2; ++i) {
        QStringList read;
        const std::optional<PrintHistory> again = PrintHistory::fromJson(file);
        ASSERT_TRUE(again);
        for (const PrintJobRef &print : again->records())
            read << print->submittedProfile->displayName;
        EXPECT_EQ(read, names);
        // The second round has a profile outside the records. It must not be handed to one of
        // them, or the names would shift.
        file.replace("\"baselines\"", "\"submittedProfile\":{},\"baselines\""); // where no record is
    }
}

TEST(PrintHistory, KeepsRecordsThatItCannotRead) {
    const QByteArray file = R"({"records":[{"id":"new","copies":{"of":"it"},"submittedProfile":{"id":"pp"}},"odd"]})";
    const QByteArray again = PrintHistory::fromJson(file)->toJson();
    const auto records = json::parseObject(again)->value("records").toArray();
    // Both entries are written back as they were, the profile inside the first included, though
    // their order is reversed. Dropping them on reading would lose them with the next save.
    EXPECT_EQ(records, QJsonArray({"odd", json::parseObject(file)->value("records")[0]}));
}

TEST(PrintHistory, GoesOnFromItsBackupWhenDamagedOrLost) {
    const QTemporaryDir folder;
    const QString index = folder.path() + "/ledger/index.json";
    {
        PrintHistoryStore store(folder.path());
        for (int i = 0; i < 1005; ++i)
            async::wait(store.add(job(QString::number(i))));
        async::wait(store.fold());
        // This record, the dismissal and the baseline come after the fold, and must survive the
        // damage to the index just as the folded records do.
        async::wait(store.add(job("after")));
        async::wait(store.dismiss("record-1"));
        async::wait(store.setBaselineIfAbsent("wedding", 4030));
    }
    for (const bool isLost : {false, true}) { // by a power cut while the file was rebuilt
        // Both arms of the conditional must be void, so the result of remove is cast away.
        isLost ? (void)QFile::remove(index) : replaceFile(index, "half a fi");
        PrintHistoryStore store(folder.path());
        QString aside;
        // Connected before the load, since the damage is reported while loading. A lost index
        // names its backup, a damaged one the place where its content was put.
        QObject::connect(&store, &PrintHistoryStore::damageFound, [&](const QString &path) { aside = path; });
        async::wait(store.load());
        if (isLost)
            EXPECT_EQ(aside, index + ".bak");
        else
            EXPECT_EQ(readFile(aside), "half a fi");
        EXPECT_EQ(store.history().records().size(), 1006u);
        EXPECT_TRUE(store.history().isDismissed("record-1"));
        // The baseline was given as a total of 4030 when 1006 records of 2 copies, 2012 in all,
        // were there. The 2018 before them are kept, and the sum is 4030 again.
        EXPECT_EQ(store.history().printedCopies("wedding"), 2018 + 2012); // before there were records, and since
        EXPECT_EQ(store.thumbnailPath("../a.jpg"), "");
    }
}

TEST(PrintHistory, OpensOnAFullDiskWithOrdersFromBefore) {
    const QTemporaryDir folder;
    {
        PrintHistoryStore store(folder.path());
        async::wait(store.add(job("open", PrintJobStatus::Queued)));
    }
    std::optional<FullDisk> disk(std::in_place);
    PrintHistoryStore store(folder.path());
    // Set before the load, which finds an open order and has to record it as failed. The full disk
    // gives way only when the store asks for something to go first.
    store.setFirstToGo([&](const auto &) { disk.reset(); });
    async::wait(store.load());
    EXPECT_EQ(store.history().byKey("record-open")->status, PrintJobStatus::Error);
}

TEST(PrintHistory, MakesRoomOnTheDisk) {
    const QTemporaryDir folder;
    const QDateTime now = QDateTime::currentDateTime();
    ASSERT_TRUE(QDir(folder.path()).mkpath("src"));
    for (const int days : {100, 60, 30, 1}) {
        QFile print(folder.path() + QString("/src/%1.jpg").arg(days));
        // The time can be set only while the file is open.
        ASSERT_TRUE(print.open(QIODevice::WriteOnly) &&
                    print.setFileTime(now.addDays(-days), QFile::FileModificationTime));
    }
    PrintHistory history;
    PrintJob failed = job("a", PrintJobStatus::Error);
    // The failed order may still be printed, so its picture must outlast the others, whatever
    // their age.
    failed.srcAsset = "30.jpg";
    history.put(std::make_shared<PrintJob>(failed));
    const auto left = [&] { return QDir(folder.path() + "/src").entryList(QDir::Files).join(' '); };
    removeOldPrints(folder.path(), history, now, [] { return 6'000'000'000; });
    EXPECT_EQ(left(), "1.jpg 100.jpg 30.jpg 60.jpg"); // somebody may bring one back after months
    // The free space is asked again as files go. The oldest goes first, then the one of 60 days;
    // after that the answer is 6 GB and the removal stops.
    removeOldPrints(folder.path(), history, now, [&] { return left().contains("60") ? 1'000'000'000 : 6'000'000'000; });
    EXPECT_EQ(left(), "1.jpg 30.jpg");
    // The space stays short, so even the file of yesterday goes. Only the picture of the failed
    // order is left.
    removeOldPrints(folder.path(), history, now, [] { return 1'000'000'000; });
    EXPECT_EQ(left(), "30.jpg");
}

// It waited when the power went, was ordered again, and the operator has taken what came of that off the list.
TEST(PrintHistory, CallsNoPhotoUnprintedThatMayLieInTheTray) {
    for (const bool paperAttempted : {false, true}) {
        PrintJob first = job("first", PrintJobStatus::Unprinted), again = job("again", PrintJobStatus::Error);
        first.submittedProfile = std::make_shared<PrinterProfile>();
        first.photoId = again.photoId = "photo";
        // Links the second order to the first. While it is on the list, the first doesn't lack a
        // print; once it is dismissed, that depends on whether paper was tried.
        again.requestKey = recordKey(first);
        again.paperAttempted = paperAttempted;
        PrintHistory history;
        history.put(std::make_shared<PrintJob>(first));
        EXPECT_TRUE(lacksPrint(history, first));
        history.put(std::make_shared<PrintJob>(again));
        EXPECT_FALSE(lacksPrint(history, first));
        history.dismiss(recordKey(again));
        EXPECT_EQ(lacksPrint(history, first), !paperAttempted);
    }
}

// They have one number, and each lacks its own sheets. The event has moved meanwhile.
TEST(PrintedPhotos, AGuestsPrintIsNotItsVersionByTheAi) {
    PrintHistory history;
    const auto add = [&](const char *id, const char *file, PrintJobStatus status) {
        PrintJob print = job(id, status);
        // Each record is a second later than the one before, which makes the expected order,
        // newest first, certain.
        print.createdAt = print.createdAt.addSecs(qint64(history.records().size()));
        print.photoId = "photo";
        print.photoFile = file;
        print.submittedProfile = std::make_shared<PrinterProfile>();
        history.put(std::make_shared<PrintJob>(print));
        return history.records().back();
    };
    const PrintJobRef old = add("old", "", PrintJobStatus::Done); // records didn't name files then
    const PrintJobRef plain = add("plain", "/photos/wedding/D0001.jpg", PrintJobStatus::Done);
    const PrintJobRef styled = add("styled", "/photos/wedding/D0001-ai.jpg", PrintJobStatus::Unprinted);
    const PrintJobRef again = add("again", "/archive/wedding/D0001.jpg", PrintJobStatus::Done);
    EXPECT_EQ(printedPhotos(history.records()).size(), 2u);
    // The folder doesn't count, only the file's name, so the archived file belongs to the same
    // photo. The record without a file joins the plain photo, not the styled one.
    for (const PrintJobRef &record : {old, plain, again})
        EXPECT_EQ(photoOf(history, *record).records, (std::vector{again, plain, old}));
    EXPECT_EQ(photoOf(history, *styled).records, std::vector{styled});
    // The first order of this file is "plain", although "old" has an earlier time.
    EXPECT_EQ(firstOrderOf(history, plain->eventId, "/archive/wedding/D0001.jpg"), plain);
}

TEST(PrintHistory, RefusesWhatItCannotKeep) {
    const QTemporaryDir folder;
    ASSERT_TRUE(QDir(folder.path()).mkpath("ledger/index.json")); // a folder in its place can't be read
    PrintHistoryStore store(folder.path());
    EXPECT_NE(messageOf([&] { async::wait(store.add(job("a"))); }), "");
    // An order that can't be written must not stay in memory either, or it would look kept until
    // the next start.
    EXPECT_TRUE(store.history().records().empty());
}

TEST(PrinterProfiles, KeepUnreadableRecordsAndLists) {
    const QTemporaryDir folder;
    PreferencesStore preferences(folder.filePath("preferences"));
    async::wait(preferences.load());
    const QString good = QString::fromUtf8(json::compact(builtInProfiles(QDateTime::currentDateTime())[1].toJson()));
    // One record that can't be read beside a good one. The service shows just the good one, but
    // its next save must still write the other.
    async::wait(preferences.writeText("printer_profiles", "[{\"copies\":\"many\"}," + good + "]"));
    PrinterProfileService service(preferences);
    async::wait(service.load());
    ASSERT_EQ(service.profiles().size(), 1);
    const PrinterProfile made = async::wait(service.create("DS620", "mac_cups:DS620", "DS620"));
    EXPECT_TRUE(preferences.readText("printer_profiles")->contains("\"many\""));
    EXPECT_EQ(service.defaultProfile()->id, made.id);

    const QStringList bound{made.id, "pp-default-5r"};
    async::wait(service.mutate([](QList<PrinterProfile> &profiles) {
        // The loaded profile stands first and the created one second. The created one thus gets
        // 300, which the checks below expect for it alone and, as it is the default, for no
        // binding.
        profiles[0].outputDpi = 600;
        profiles[0].templateId = "panorama";
        profiles[1].outputDpi = 300;
    }));
    EXPECT_EQ(service.printDpi("t", bound), 600); // the finest of several
    EXPECT_EQ(service.printDpi("t", {made.id}), 300);
    // With no profile bound, the one whose templateId matches decides before the default does.
    EXPECT_EQ(service.printDpi("panorama", {}), 600);
    EXPECT_EQ(service.printDpi("t", {}), 300); // the usual printer's

    async::wait(preferences.writeText("printer_profiles", "no list"));
    PrinterProfileService next(preferences);
    QString kept;
    QObject::connect(&next, &PrinterProfileService::damageFound, [&](const QString &key) { kept = key; });
    async::wait(next.load());
    // The service goes on with four profiles, and the text it couldn't read is kept under another
    // key, which the signal names.
    EXPECT_EQ(next.profiles().size(), 4);
    EXPECT_EQ(preferences.readText(kept), "no list");
}
