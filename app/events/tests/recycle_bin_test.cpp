/*
 * Checks that the files of a deleted event go into the recycle bin and come back unchanged. A test
 * usually takes a picture of a directory tree as paths with hashes, deletes and restores the
 * event, and compares the tree with that picture. In between it does what can happen to a booth:
 * another disk, a taken place, a missing stick, a full disk, guests still being served, a restore
 * by another booth, or a kill. Events, files and records can then disagree, and clearUp is called
 * to bring them together again. The last test starts this same program as a child process to have
 * something to kill.
 */
#include "events/recycle_bin.h"

#include "base/files.h"
#include "base/single_flight.h"
#include "events/negative_folders.h"
#include "photos/gallery_sidecars.h"
#include "photos/tests/booth.h"
#include "testing/full_disk.h"
#include "testing/wait.h"

#include <QCryptographicHash>
#include <QDirIterator>
#include <QProcess>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <filesystem>
#include <gtest/gtest.h>

namespace {

// The bin is a member of the derived class, so it is made after the booth's parts that it uses and
// destroyed before them.
struct BoothWithBin : Booth {
    using Booth::Booth;
    RecycleBin bin{events, folders, folder, 0};

    RecycleBin::Deletion remove(const QString &eventId, bool movesFiles = true) {
        return async::wait(bin.remove(eventId, movesFiles));
    }
    QList<RecycleRecord> records() { return async::wait(bin.records()); }
    // Takes the first record, which is the latest deletion, and returns an empty text on success.
    // With no record left it passes on an empty one, and the bin's refusal is the answer.
    QString restore() { // or why it can't be
        try {
            async::wait(bin.restore(records().value(0)));
        } catch (const Problem &problem) {
            return problem.text();
        }
        return {};
    }
};

struct RecycleBinTest : testing::Test {
    QTemporaryDir folder, disk{"/dev/shm/disk-XXXXXX"};
    std::unique_ptr<BoothWithBin> booth = std::make_unique<BoothWithBin>(folder.path());

    // An event with some photos below the root, which also lie in a folder there for handing over.
    Event addWithPhotos(int count = 3) {
        // The storage root must be set before this is called, as the folder for the negatives is
        // placed directly below it. Events made under the same root therefore share that folder.
        const Event event = booth->add("婚礼");
        const QString negatives = booth->config.settings().storageRoot + "/negatives";
        async::wait(booth->events.edit(event.id, [&](Event &event) { event.negativeFolder = negatives; }));
        // Lives only for this call. The work must be finished before it goes, or some negatives
        // would be missing from the tree that the tests remember.
        const NegativeFolders keeping(booth->events, booth->today, booth->folders, booth->archive);
        const PhotoGroup group = booth->start(event);
        for (int i = 1; i <= count; ++i)
            booth->save(group, QByteArray::number(i).repeated(20'000 + i), i);
        EXPECT_TRUE(async::finishAll(std::chrono::seconds(30)));
        return event;
    }

    void returnFromElsewhere(Event event) { // another booth has restored it
        // One past the known deletion is the smallest stamp with which the merge brings the event
        // back. The event must have been deleted here before.
        event.updatedAt = booth->events.deletedEvents()[event.id] + 1;
        async::wait(booth->events.merge({{toCloudJson(event)}, {}}));
    }
};

// What lies below a folder, by its path in there.
QMap<QString, QByteArray> contentOf(const QString &folder) {
    QMap<QString, QByteArray> content;
    // Hidden files are included, so that a temporary file left behind would also show up in a
    // comparison.
    QDirIterator files(folder, QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
    while (files.hasNext()) {
        const QString path = files.next();
        // A hash is enough to compare two trees and keeps the photos themselves out of memory.
        content[path] = QCryptographicHash::hash(readFile(path), QCryptographicHash::Sha1);
    }
    return content;
}

} // namespace

TEST_F(RecycleBinTest, BringsEveryFileBack) {
    // The first root is in the same temporary folder as the bin, the second on another disk, where
    // files can't simply be renamed into it.
    for (const QString &root : {folder.filePath("photos"), disk.filePath("photos")}) {
        booth->setRoot(root);
        const Event event = addWithPhotos(), other = addWithPhotos();
        booth->remove(other.id, false); // its files stay
        const auto before = contentOf(root);
        const QDir negatives(root + "/negatives");
        // Two events with three negatives each, in one folder. The bin has to tell them apart.
        ASSERT_EQ(negatives.entryList(QDir::Files).size(), 6);

        EXPECT_TRUE(booth->remove(event.id).kept.isEmpty());
        EXPECT_FALSE(booth->events.find(event.id));
        // At least six files fewer: three photos and their three negatives.
        EXPECT_LT(contentOf(root).size(), before.size() - 5);
        EXPECT_EQ(negatives.entryList(QDir::Files).size(), 3);
        // A deletion that leaves the files alone also has a record. The newer one comes first,
        // which is why restore brings back the event with the moved files.
        ASSERT_EQ(booth->records().size(), 2);
        EXPECT_TRUE(booth->records().first().movesFiles);
        EXPECT_EQ(booth->restore(), "");
        EXPECT_EQ(contentOf(root), before);
        // Coming back from the bin, a negative must be a link to its photo again. Equal contents
        // alone would hide that each picture now takes its room twice.
        for (const QFileInfo &photo : negatives.entryInfoList(QDir::Files)) // they take no room again
            EXPECT_EQ(std::filesystem::hard_link_count(photo.filesystemFilePath()), 2);
        EXPECT_EQ(booth->restore(), ""); // the other one
        EXPECT_EQ(booth->restore(), "活动已经恢复");
        EXPECT_TRUE(booth->records().isEmpty());
        // Prepares the next round: the records are closed, as that round counts them from zero.
        booth->remove(event.id, false);
        booth->remove(other.id, false);
        for (const RecycleRecord &record : booth->records())
            closeRecycleRecord(record);
    }
}

// Where they are handed over from a stick, they are copies.
TEST_F(RecycleBinTest, TakesNegativesFromAnotherDisk) {
    booth->setRoot(folder.filePath("photos"));
    const Event event = booth->add("婚礼");
    const QString stick = disk.filePath("stick"), pulled = disk.filePath("pulled");
    QDir().mkdir(stick);
    async::wait(booth->events.edit(event.id, [&](Event &event) { event.negativeFolder = stick + "/negatives"; }));
    {
        const NegativeFolders keeping(booth->events, booth->today, booth->folders, booth->archive);
        booth->save(booth->start(event), "a face");
        ASSERT_TRUE(async::finishAll(std::chrono::seconds(30)));
    }
    const auto before = contentOf(disk.path());
    // The stick holds one file, the copied negative. The photo itself is on the other disk.
    EXPECT_EQ(before.size(), 1);
    EXPECT_TRUE(booth->remove(event.id).kept.isEmpty());
    EXPECT_TRUE(contentOf(disk.path()).isEmpty());
    EXPECT_EQ(booth->restore(), "");
    EXPECT_EQ(contentOf(disk.path()), before);

    // The couple has taken the stick home.
    booth->remove(event.id);
    QDir().rename(stick, pulled);
    // A plain file now has the name of the stick's folder, so the negative can't be put back and
    // no folder can be made for it.
    replaceFile(stick, "no folder can be made here");
    // The missing stick must not hold up the event: the restore succeeds, and the photo is back in
    // the archive.
    EXPECT_EQ(booth->restore(), "");
    EXPECT_TRUE(booth->events.find(event.id));
    EXPECT_EQ(async::wait(booth->folders.photosOf(event.id, {PhotoKind::Original})).size(), 1);
    QFile::remove(stick);
    QDir().rename(pulled, stick);
    // The negative was kept in the bin until its place is there again. Only now may the record go,
    // since it is what still knew of that file.
    async::wait(booth->bin.clearUp()); // at a later start
    EXPECT_EQ(contentOf(disk.path()), before);
    EXPECT_TRUE(booth->records().isEmpty());
}

// To another computer, where the user has another name.
TEST_F(RecycleBinTest, ComesAlongWithTheBoothsData) {
    // The booth's data and the photos lie below one folder, which is renamed while the event is in
    // the bin. Every absolute path that was stored is wrong afterwards.
    const QString old = folder.filePath("old"), now = folder.filePath("now");
    QDir().mkpath(old + "/data");
    booth = std::make_unique<BoothWithBin>(old + "/data");
    booth->setRoot(old + "/photos");
    const Event event = booth->add("婚礼"), later = booth->add("生日"); // which has no folder yet
    {
        const NegativeFolders keeping(booth->events, booth->today, booth->folders, booth->archive);
        const PhotoGroup guest = booth->start(event);
        booth->save(guest, "a face");
        async::wait(booth->composites.save({.content = "print",
                                            .eventId = event.id,
                                            .folder = guest.folder,
                                            .batch = guest.batch,
                                            .extension = ".png"}));
        ASSERT_TRUE(async::finishAll(std::chrono::seconds(30)));
    }
    // The leading folder is cut off the paths, so the trees before and after the move can be
    // compared.
    const auto files = [](const QString &place) {
        QMap<QString, QByteArray> found;
        for (const char *part : {"/photos", "/data/snapkiosk_events"}) {
            const auto content = contentOf(place + part);
            for (auto file = content.begin(); file != content.end(); ++file)
                found[file.key().sliced(place.size())] = *file;
        }
        return found;
    };
    const auto before = files(old);
    EXPECT_TRUE(booth->remove(event.id).kept.isEmpty());
    // The booth must be closed before its folder is renamed under it.
    booth.reset();
    ASSERT_TRUE(QDir().rename(old, now));

    booth = std::make_unique<BoothWithBin>(now + "/data");
    booth->setRoot(now + "/photos");
    EXPECT_EQ(booth->restore(), "");
    EXPECT_EQ(files(now), before);
    EXPECT_EQ(async::wait(booth->composites.compositesOf(event.id)).size(), 1);
    // This includes the event that was never deleted and has no folder yet. Its paths must follow
    // the move as well.
    for (const Event &one : booth->events.events())
        EXPECT_TRUE(one.negativeFolder.startsWith(now) && one.compositeFolder.startsWith(now))
            << one.name.toStdString();
    EXPECT_TRUE(booth->events.find(later.id));
}

TEST_F(RecycleBinTest, LeavesWhatOthersOwnAndWhatCantMove) {
    const QString root = folder.filePath("photos");
    booth->setRoot(root);
    const Event event = addWithPhotos(), other = addWithPhotos();
    const QString own = findEventFolders(event.id, {root}).first();
    // A folder inside the event's own, whose event.json names another event. The bin must go by
    // that file and not by the place where the photos lie.
    QDir().mkpath(own + "/别人的");
    replaceFile(own + "/别人的/event.json", "{\"eventId\": \"" + other.id.toUtf8() + "\"}");
    replaceFile(own + "/别人的/1.jpg", "x");
    booth->remove(event.id);
    EXPECT_TRUE(QFile::exists(own + "/别人的/1.jpg"));
    // The event's own folder has to stay as it still holds the other one, and it keeps the file
    // that says whose it is.
    EXPECT_TRUE(QFile::exists(own + "/event.json"));

    // A photo that came later has an old one's place: both stay, and the operator reads which.
    const RecycledFile moved = booth->records().first().files.last();
    // The restore must not write over the newer file. It names the path, leaves the old photo in
    // the bin and the event deleted, so that it can be tried again.
    replaceFile(moved.original, "later");
    EXPECT_TRUE(booth->restore().contains(moved.original));
    EXPECT_TRUE(QFile::exists(moved.stored));
    EXPECT_TRUE(booth->events.isDeleted(event.id));
    // With the place free again, the restore at the end of the test can succeed.
    QFile::remove(moved.original);

    const QString bin = recycleBinFolder(folder.path());
    QDir().mkpath(bin + "/damaged-1");
    // A record that can't be parsed is still listed, with its problem and after the good one, and
    // must not prevent restoring the other.
    replaceFile(bin + "/damaged-1/manifest.json", "{");
    ASSERT_EQ(booth->records().size(), 2);
    EXPECT_EQ(booth->records().last().problem, "回收站记录已损坏");
    EXPECT_EQ(booth->restore(), "");
}

TEST_F(RecycleBinTest, KeepsPhotosThatTheDiskCantTake) {
    booth->setRoot(disk.filePath("photos"));
    const Event event = addWithPhotos();
    const auto before = contentOf(disk.path());
    RecycleBin::Deletion deletion;
    {
        // The last number is the room that must stay free. At about 2.3 times 10 to the 18th bytes
        // no disk has it, so nothing may be copied from the other disk into the bin.
        RecycleBin careful(booth->events, booth->folders, folder.path(), std::numeric_limits<qint64>::max() / 4);
        deletion = async::wait(careful.remove(event.id, true));
    }
    // The event is deleted all the same, and its files are reported as kept where they are.
    EXPECT_GE(deletion.kept.size(), 3);
    EXPECT_EQ(contentOf(disk.path()), before);
    // Another bin object on the same folder restores the event. The record is enough, even if no
    // file was moved.
    EXPECT_EQ(booth->restore(), "");
    EXPECT_EQ(contentOf(disk.path()), before);
}

TEST_F(RecycleBinTest, NothingMovesWhenTheListCantBeSaved) {
    booth->setRoot(folder.filePath("photos"));
    const Event event = addWithPhotos();
    const auto before = contentOf(folder.filePath("photos"));
    {
        // While this object lives, writing fails. The list of files must be saved before the first
        // file moves, or nobody would know where the moved ones belong.
        const FullDisk full;
        EXPECT_THROW(booth->remove(event.id), Problem);
    }
    EXPECT_TRUE(booth->events.find(event.id));
    EXPECT_EQ(contentOf(folder.filePath("photos")), before);
}

TEST_F(RecycleBinTest, GuestsFinishWithTheirPhotos) {
    const QString root = folder.filePath("photos");
    booth->setRoot(root);
    const Event event = booth->add("婚礼");
    const PhotoGroup group = booth->start(event);
    const QString first = booth->save(group, "1").path;
    bool isServing = true;
    // The bin asks this function whether somebody still writes for the event. While it says yes,
    // the files have to stay.
    booth->bin.addWriter([&](const QString &) { return isServing; });
    async::detach(&booth->events, discarded(booth->bin.remove(event.id, true)), [](const Problem &) {});
    // The deletion runs in the background. The event vanishes from the list first, and the test
    // goes on at this moment, before its files move.
    while (!booth->events.isDeleted(event.id))
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    // Saved after the deletion but while the guest is still being served. It must go into the bin
    // with the others and come back with them.
    const QString last = booth->save(group, "2", 2).path;
    EXPECT_TRUE(QFile::exists(first));
    isServing = false;
    ASSERT_TRUE(async::finishAll(std::chrono::seconds(30)));
    EXPECT_FALSE(QFile::exists(first) || QFile::exists(last));
    EXPECT_EQ(booth->restore(), "");
    EXPECT_TRUE(QFile::exists(first) && QFile::exists(last));
}

// A GIF, a copy that was ordered, a note on the guest's photos: they come when the event has gone.
TEST_F(RecycleBinTest, WhatIsWrittenBehindADeletedEventIsJoinedWithIt) {
    const QString root = folder.filePath("photos");
    booth->setRoot(root);
    const Event event = booth->add("婚礼");
    const PhotoGroup group = booth->start(event);
    const QString photo = booth->save(group, "1").path, again = booth->save(group, "2", 2).path;
    GallerySidecars sidecars(booth->preferences);
    // Counts of 2 and 1 go into the bin. Later one print is added for each of them.
    async::wait(sidecars.addPrintedCount(photo, 2));
    async::wait(sidecars.addPrintedCount(again, 1));
    booth->remove(event.id);
    ASSERT_FALSE(QFile::exists(photo));

    const QString film = booth->save(group, "GIF", 1, PhotoKind::Gif).path;
    async::wait(booth->archive.addFacts(group, {{"late", true}}));
    async::wait(sidecars.addPrintedCount(photo, 1));
    // The new count file reads 1, just like the one in the bin. Equal contents must not be taken
    // for the same file, since these are two different prints.
    async::wait(sidecars.addPrintedCount(again, 1)); // as many as before
    // Read before the restore: it is the entry of the record that was written after the deletion,
    // and its id must survive the joining.
    const auto number = readBatchRecord(group.folder, group.batch)->photo(1);
    EXPECT_EQ(booth->restore(), "");
    EXPECT_EQ(readFile(photo) + readFile(film), "1GIF");
    // 2 + 1 = 3 for the first photo and 1 + 1 = 2 for the second. The two files read together give
    // "32".
    EXPECT_EQ(readFile(photo + ".printed") + readFile(again + ".printed"), "32");
    const auto record = readBatchRecord(group.folder, group.batch);
    ASSERT_TRUE(record && number);
    EXPECT_EQ(record->photo(1)->id, number->id);
    // What was noted late must still be there after the old record has been joined with the new
    // one.
    EXPECT_TRUE(record->json()["late"].toBool());
    EXPECT_EQ(readPhotoInfo(photo)->batch, group.batch);
}

// At whatever moment: before the files move, while they do, when they are in the bin, or while this booth is off.
TEST_F(RecycleBinTest, HoldsNothingOfAnEventThatOtherBoothsRestore) {
    const QString root = folder.filePath("photos");
    booth->setRoot(root);
    // Forty photos, so that the test has a chance to look while just a part of them has moved.
    const Event event = addWithPhotos(40);
    const auto before = contentOf(root);
    enum Moment { Waiting, Moving, Moved, Off };
    bool isServing = false;
    booth->bin.addWriter([&](const QString &) { return isServing; });
    for (const Moment moment : {Waiting, Moving, Moved, Off}) {
        // In the first round the writer holds the deletion back, so the event returns before any
        // file has moved.
        isServing = moment == Waiting;
        auto removing = booth->bin.remove(event.id, true);
        const auto hasMoved = [&] { return contentOf(root).size() < before.size(); };
        // For Moving it isn't enough that the event is deleted: at least one file must be gone
        // from the root too.
        ASSERT_TRUE(waitFor([&] { return booth->events.isDeleted(event.id) && (moment != Moving || hasMoved()); }));
        if (moment == Moved || moment == Off) async::wait(std::move(removing));
        if (moment == Off) { // the files of a booth that was killed before it could bring them back
            // Cut in both directions, the bin hears nothing of the returning event and the files
            // stay in it.
            booth->bin.disconnect(&booth->events);
            booth->events.disconnect(&booth->bin);
        }
        returnFromElsewhere(event);
        isServing = false;
        if (moment == Waiting || moment == Moving) {
            // The deletion itself reports that the event came back in the meantime. If it waits,
            // this is certain; if files are moving, it may have finished just before.
            const bool hasReturned = async::wait(std::move(removing)).hasReturned;
            EXPECT_TRUE(hasReturned || moment == Moving); // which may be over sooner
        }
        ASSERT_TRUE(async::finishAll(std::chrono::seconds(30)));
        if (moment == Off) {
            EXPECT_NE(contentOf(root), before);
            // A new booth on the same folder finds an event that is present while its files are in
            // the bin. Clearing up has to notice this and bring them back.
            booth = std::make_unique<BoothWithBin>(folder.path());
            async::wait(booth->bin.clearUp());
        }
        EXPECT_EQ(contentOf(root), before) << moment;
        EXPECT_TRUE(booth->records().isEmpty());
    }
}

TEST_F(RecycleBinTest, TellsWhichFilesCantFollowTheirEvent) {
    booth->setRoot(folder.filePath("photos"));
    const Event event = addWithPhotos();
    const auto before = contentOf(folder.filePath("photos"));
    booth->remove(event.id);
    // The place of one file is taken by another, so this one can't return when the event does.
    const QString photo = booth->records().first().files.last().original;
    replaceFile(photo, "another one");
    QStringList told;
    QObject::connect(&booth->bin, &RecycleBin::filesStranded, &booth->bin,
                     [&](const QString &id, const QString &reason) { told << id << reason; });
    // Nobody here asked for the restore, so no caller gets the error. The signal is the way to
    // tell the operator the event and the path.
    returnFromElsewhere(event);
    ASSERT_TRUE(async::finishAll(std::chrono::seconds(30)));
    ASSERT_EQ(told.value(0), event.id);
    EXPECT_TRUE(told.value(1).contains(photo));
    QFile::remove(photo);
    // The file had to stay in the bin with its record until now. Otherwise there would be nothing
    // left to bring back.
    async::wait(booth->bin.clearUp()); // at the next start
    EXPECT_EQ(contentOf(folder.filePath("photos")), before);
}

// Deletes an event and restores it, again and again: the booth of the next test.
TEST(RecycleBin, DISABLED_RunsUntilItIsKilled) {
    // Runs as the child of the test below, which passes the booth's folder and the event in the
    // environment. The name keeps it out of normal runs.
    BoothWithBin running(qEnvironmentVariable("KIOSK_BOOTH"));
    const QString eventId = qEnvironmentVariable("KIOSK_EVENT");
    std::puts("ready");
    // Output into a pipe is buffered. Without the flush the parent would wait for the word in
    // vain.
    std::fflush(stdout);
    // Whatever the previous kill left behind decides the first step. A failed restore ends the
    // loop and the process, which the parent notices because it didn't die by the kill.
    for (;;)
        if (!running.events.isDeleted(eventId))
            running.remove(eventId);
        else
            ASSERT_EQ(running.restore(), "");
}

// Whatever the moment of the kill, every photo lies whole at one of its places, and the event comes back with all.
TEST_F(RecycleBinTest, LosesNothingToAKill) {
    // A fixed seed gives the same row of waiting times in each run, though not the same moments in
    // the child.
    std::srand(3);
    for (const QString &root : {folder.filePath("photos"), disk.filePath("photos")}) {
        booth->setRoot(root);
        const QString eventId = addWithPhotos(40).id;
        const auto before = contentOf(root);
        // Hashes without paths: after a kill a photo may be at its old place, in the bin or in
        // both.
        const QSet<QByteArray> photos(before.begin(), before.end());
        // The child works on this folder, so the booth here must be closed first.
        booth.reset();
        // An unset, zero or unreadable variable gives 0, and then six rounds are run.
        const int rounds = qEnvironmentVariableIntValue("KILL_ROUNDS") ?: 6;
        for (int round = 0; round < rounds; ++round) {
            QProcess running; // a fork of this one would wait for threads that it hasn't got
            QProcessEnvironment wish = QProcessEnvironment::systemEnvironment();
            wish.insert("KIOSK_BOOTH", folder.path());
            wish.insert("KIOSK_EVENT", eventId);
            running.setProcessEnvironment(wish);
            running.setStandardErrorFile(QProcess::nullDevice());
            running.start(
                QCoreApplication::applicationFilePath(),
                {"--gtest_also_run_disabled_tests", "--gtest_filter=RecycleBin.DISABLED_RunsUntilItIsKilled"});
            QByteArray told;
            // Ends when the child is ready, but also when it has died or stays silent for too
            // long. The check after the loop tells these apart.
            while (!told.contains("ready") && running.waitForReadyRead())
                told += running.readAllStandardOutput();
            EXPECT_TRUE(told.contains("ready"));
            ::usleep(unsigned(std::rand() % 40'000)); // any moment is right
            running.kill();
            running.waitForFinished();
            EXPECT_EQ(running.exitStatus(), QProcess::CrashExit) << "a restore failed";
            // Both places are searched together. A photo cut off in the middle would have another
            // hash and so would count as missing.
            const auto here = contentOf(root), inBin = contentOf(recycleBinFolder(folder.path()));
            QSet<QByteArray> found(here.begin(), here.end());
            found += QSet<QByteArray>(inBin.begin(), inBin.end());
            EXPECT_TRUE(found.contains(photos)) << round;
        }
        // No repair was made between the rounds, so this booth inherits the state after all the
        // kills.
        booth = std::make_unique<BoothWithBin>(folder.path());
        // The last kill may have hit the child with the event deleted or present, and a restore is
        // due only in the first case.
        const bool isInBin = booth->events.isDeleted(eventId);
        EXPECT_EQ(isInBin ? booth->restore() : QString(), "");
        EXPECT_TRUE(booth->events.find(eventId));
        const auto after = contentOf(root);
        // Each photo must be back under its own path with the same content. Further files are
        // tolerated here, unlike in the tests that compare whole trees.
        for (auto photo = before.begin(); photo != before.end(); ++photo)
            EXPECT_EQ(after.value(photo.key()), *photo) << photo.key().toStdString();
    }
}
