/*
 * Checks that photo numbers stay unique and that a source keeps its number: over restarts, after
 * its file is damaged or lost, and while the folder can't be written. Each call of open stands for
 * a start of the program, so what one allocator gave must reach the next through files. Tests that
 * spoil these files let an allocator give a number first, so that there is something to lose.
 * Expected numbers follow from those given before, so the order of the allocate calls matters.
 */
#include "photos/photo_number_allocator.h"

#include "base/json.h"
#include "photos/photo_records.h"
#include "testing/read_only_folder.h"

#include <QDir>
#include <QSet>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <thread>

namespace {

struct PhotoNumberAllocatorTest : testing::Test {
    QTemporaryDir folder;
    // Has to stand below folder, because members are initialised in the order of their
    // declaration.
    QString roots = folder.filePath("photos");

    // The function for the roots captures this, so an allocator must not outlive the fixture.
    std::unique_ptr<PhotoNumberAllocator> open() {
        return std::make_unique<PhotoNumberAllocator>(folder.filePath("photo_numbers"),
                                                      [this] { return QStringList{roots}; });
    }
    // These requests count within one event and one prefix, unlike the bare ones in some tests
    // that name only a source and an event.
    static PhotoNumberAllocator::Request prefixed(const QString &source, const QString &wished = {}) {
        return {.source = source,
                .eventId = "evt-1",
                .prefix = "D",
                .scope = PhotoNumberAllocator::scopeOf("evt-1", "D"),
                .wishedDigits = wished};
    }
};

} // namespace

TEST_F(PhotoNumberAllocatorTest, GivesTheSameSourceTheSameNumberOverRestarts) {
    PhotoNumber first;
    {
        // The block ends this allocator before the next one is opened on the same files.
        const auto numbers = open();
        first = numbers->allocate({.source = "20240815_101010|a", .eventId = "evt-1"});
        EXPECT_EQ(first.number, "0001");
        EXPECT_EQ(numbers->allocate({.source = "x|a", .eventId = "evt-1"}).number, "0002");
        EXPECT_EQ(numbers->allocate({.source = "x|b", .eventId = "evt-1"}).number, "0003");
        // Each event counts for itself, so the same source starts at 0001 in another one.
        EXPECT_EQ(numbers->allocate({.source = "x|a", .eventId = "evt-2"}).number, "0001");
    }
    // Here "|b" gets the number of "|a", while "x|a" and "x|b" above got two. When a session's
    // time stands before the bar, the rest makes no difference.
    EXPECT_EQ(open()->allocate({.source = "20240815_101010|b", .eventId = "evt-1"}), first);
}

TEST_F(PhotoNumberAllocatorTest, TakesTheCamerasDigitsWhileTheyAreFree) {
    const auto numbers = open();
    EXPECT_EQ(numbers->allocate(prefixed("a", "0012")).number, "D0012");
    // 0012 is taken by a, so b gets the next one.
    EXPECT_EQ(numbers->allocate(prefixed("b", "0012")).number, "D0013");
    EXPECT_EQ(numbers->allocate(prefixed("c", "9999")).number, "D9999");
    // Without a wish the count goes on after the highest number, and 9999 simply grows by a digit.
    EXPECT_EQ(numbers->allocate(prefixed("d")).number, "D10000");
    // A wish may lie far below the highest number, as long as nobody has it.
    EXPECT_EQ(numbers->allocate(prefixed("e", "0001")).number, "D0001");
    // Nine digits are the most, so nothing is left above this one. The next request falls back to
    // the lowest free number: 1 belongs to e, hence 2.
    EXPECT_EQ(numbers->allocate(prefixed("f", "999999999")).number, "D999999999");
    EXPECT_EQ(numbers->allocate(prefixed("g")).number, "D0002"); // more digits would be no number
}

TEST_F(PhotoNumberAllocatorTest, ConfirmsANumberThatAPictureBrings) {
    const auto numbers = open();
    const PhotoNumber given = numbers->allocate(prefixed("a"));
    auto request = prefixed("b");
    // Source b has no number yet and takes over the one in the picture, since id, number and event
    // all match what was given.
    request.existing = given;
    EXPECT_EQ(numbers->allocate(request), given);
    // One wrong part is enough to refuse: first a foreign id, then a foreign event.
    request.existing = PhotoNumber{"other", given.number, "evt-1"};
    EXPECT_THROW(numbers->allocate(request), std::runtime_error);
    request.existing = PhotoNumber{given.id, given.number, "evt-2"};
    EXPECT_THROW(numbers->allocate(request), std::runtime_error);
    EXPECT_EQ(numbers->allocate({.source = "a", .eventId = "evt-1"}), given); // known by its prefix
}

TEST_F(PhotoNumberAllocatorTest, GoesOnWhereTheFirstReleasesStopped) {
    QDir(folder.path()).mkdir("activity_file_numbers");
    // Issued numbers are filed under keyOf(source), not under the source itself.
    const QJsonObject issued{{PhotoNumberAllocator::keyOf("old"), toJson(PhotoNumber{"id", "0041", "evt-1"})}};
    // The allocator's own folder is still empty, so it continues from this file: after 41 comes
    // 0042, and the source "old" keeps its id.
    replaceFile(folder.filePath("activity_file_numbers/sequence.json"),
                json::compact(QJsonObject{{"evt-1", QJsonObject{{"last", 41}, {"issued", issued}}}}));
    const auto numbers = open();
    EXPECT_EQ(numbers->allocate({.source = "new", .eventId = "evt-1"}).number, "0042");
    EXPECT_EQ(numbers->allocate({.source = "old", .eventId = "evt-1"}).id, "id");
}

TEST_F(PhotoNumberAllocatorTest, LearnsTheNumbersFromThePhotosWhenItsFileIsDamaged) {
    const QString event = roots + "/wedding";
    QDir().mkpath(event + "/.batches");
    QDir().mkpath(event + "/原图");
    // The manifest ties the folder to evt-1; its name "wedding" doesn't.
    writeEventManifest(event, {"evt-1", "婚礼"});
    const PhotoNumber first = open()->allocate(prefixed("source-photo:20240815_101010:1"));
    BatchRecord record;
    record.setPhoto(1, {first.id, first.number, "", ""}, "desktop");
    // The record's batch and photo index are the two parts of the source
    // "source-photo:20240815_101010:1", which leads back to the first number.
    replaceFile(batchRecordFile(event, "20240815_101010"), json::compact(record.json()));
    replaceFile(event + "/原图/D0007.jpg", "a photo without a record");

    // Otherwise the numbers could come back from the backup, and the photos would not be needed.
    QFile::remove(folder.filePath("photo_numbers/sequence.json.bak"));
    replaceFile(folder.filePath("photo_numbers/sequence.json"), "{\"source");
    const auto numbers = open();
    QDir().rename(roots, roots + "-away"); // at the start the disk isn't there yet
    // Finds no photos, and this must not be taken for the final answer: the folder is back before
    // the first number is asked for.
    numbers->readAhead();
    QDir().rename(roots + "-away", roots);
    EXPECT_EQ(numbers->allocate(prefixed("source-photo:20240815_101010:1")), first);
    // No record mentions 0007, but the photo's file name is enough to keep it taken.
    EXPECT_EQ(numbers->allocate(prefixed("new", "0007")).number, "D0008");
    // The damaged file is set aside under another name, and only once.
    EXPECT_EQ(QDir(folder.filePath("photo_numbers")).entryList({"*.damaged-*"}).size(), 1);
}

TEST_F(PhotoNumberAllocatorTest, KnowsEveryNumberWhenItsFileIsDamagedOrLost) {
    const PhotoNumber first = open()->allocate(prefixed("a"));
    const QString file = folder.filePath("photo_numbers/sequence.json");
    // This test makes no photos, so the numbers must come from what lies beside the file.
    replaceFile(file, "{\"source");
    EXPECT_EQ(open()->allocate(prefixed("a")), first);
    QFile::remove(file);
    EXPECT_EQ(open()->allocate(prefixed("a")), first);
    // D0001 isn't given again, so the allocator knows that it is taken.
    EXPECT_EQ(open()->allocate(prefixed("b")).number, "D0002");
}

TEST_F(PhotoNumberAllocatorTest, GivesNumbersWhileItsFileCantBeWritten) {
    open()->allocate({.source = "a", .eventId = "evt-1"});
    const QString file = folder.filePath("photo_numbers/sequence.json");
    replaceFile(file + ".log", QByteArray("{}\n").repeated(1000)); // so long that it is due
    ::chmod(qPrintable(folder.path()), 0755);
    ::chmod(qPrintable(file + ".log"), 0666);
    const ReadOnlyFolder locked(folder.filePath("photo_numbers"));
    EXPECT_EQ(open()->allocate({.source = "b", .eventId = "evt-1"}).number, "0002");
    // A fresh allocator knows b's number, so it was stored although the folder is locked. The log
    // itself was made writable above.
    EXPECT_EQ(open()->allocate({.source = "b", .eventId = "evt-1"}).number, "0002");
}

TEST_F(PhotoNumberAllocatorTest, TwoProgramsNeverGiveTheSameNumber) {
    // One set for each thread, so filling them needs no lock. They are read only after both
    // threads have been joined.
    QSet<QString> given[2];
    std::vector<std::thread> programs;
    for (int program = 0; program < 2; ++program)
        programs.emplace_back([&, program] {
            const auto numbers = open(); // has its own file and lock, as another process would
            for (int i = 0; i < 200; ++i)
                given[program] << numbers->allocate(prefixed(QStringLiteral("%1-%2").arg(program).arg(i))).number;
        });
    for (std::thread &program : programs)
        program.join();
    // Each thread asks for 200 different sources. A number given twice would make the union
    // smaller than 400.
    EXPECT_EQ((given[0] + given[1]).size(), 400);
}
