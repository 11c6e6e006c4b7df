/*
 * Checks that the original photos of an event also appear in the folder its photographer chose. A
 * NegativeFolders object is connected to the booth's events, archive and folders; a test saves
 * photos, lets the background work finish and then looks at the directories. On the archive's own
 * disk a negative is a hard link, on another disk a copy, and several tests run through both.
 * Others take the target away, empty it or point it to a forbidden place, and look at the problems
 * that the booth reports.
 */
#include "events/negative_folders.h"

#include "events/event_files.h"
#include "events/event_paths.h"
#include "photos/tests/booth.h"
#include "testing/wait.h"

#include <QDir>
#include <QDirIterator>
#include <QTemporaryDir>
#include <filesystem>
#include <gtest/gtest.h>

namespace {

// The booth is null until a test calls start, because the tests differ in the patience they give
// it. A NegativeFolders made in a test body goes before the booth does, as it holds on to the
// booth's parts.
struct NegativeFoldersTest : testing::Test {
    QTemporaryDir folder;
    std::unique_ptr<Booth> booth;

    void start(std::chrono::milliseconds diskPatience) {
        booth = std::make_unique<Booth>(folder.path(), "preferences.sqlite", diskPatience);
        booth->setRoot(folder.filePath("photos"));
    }
};

} // namespace

TEST_F(NegativeFoldersTest, PutsNegativesWhereTheirEventWantsThem) {
    start(std::chrono::seconds(10));
    NegativeFolders negatives(booth->events, booth->today, booth->folders, booth->archive);
    QStringList problems;
    // Empty texts are skipped, so the list holds just the real complaints.
    QObject::connect(&booth->folders, &EventFolders::problemChanged, [&](const QString &problem) {
        if (!problem.isEmpty()) problems << problem;
    });
    // Sorted by name, so that index 0 is the shot with the lower number.
    const auto inFolder = [](const QString &path) { return QDir(path).entryInfoList(QDir::Files, QDir::Name); };
    // The ASSERT inside leaves the lambda and not the test, which goes on with its checks after a
    // timeout.
    const auto settle = [] { ASSERT_TRUE(async::finishAll(std::chrono::seconds(10))); };

    const Event usual = booth->add("婚礼"), sameName = booth->add("婚礼");
    EXPECT_NE(usual.negativeFolder, sameName.negativeFolder);
    const PhotoGroup guest = booth->start(usual);
    // The next save has the same guest and number, so it takes this photo's place. The negative
    // must follow and show "kept", not the rejected shot.
    const QString photo = booth->save(guest, "rejected").path;
    emit booth->archive.photoSaved(booth->save(guest, "kept")); // told twice
    booth->save(guest, "pretty", 1, PhotoKind::Beauty);
    settle();
    // One file, although there were two shots with this number, a repeated signal and a beauty
    // picture: only originals are handed over.
    ASSERT_EQ(inFolder(usual.negativeFolder).size(), 1);
    EXPECT_EQ(inFolder(usual.negativeFolder)[0].fileName(), guest.batch + "_original_01.jpg");
    EXPECT_EQ(readFile(inFolder(usual.negativeFolder)[0].filePath()), "kept");
    EXPECT_FALSE(inFolder(usual.negativeFolder)[0].permissions() & QFile::WriteOwner); // it is the archive's photo too

    // A directory in /dev/shm is in memory and so on another file system than usual temporary
    // folders. No hard link can reach it, the photos must be copied.
    const QTemporaryDir stick("/dev/shm/stick"); // another disk
    async::wait(
        booth->events.edit(usual.id, [&](Event &event) { event.negativeFolder = stick.filePath("negatives"); }));
    booth->save(guest, "two", 2);
    settle();
    ASSERT_EQ(inFolder(stick.filePath("negatives")).size(), 2); // with what was shot before
    EXPECT_EQ(readFile(inFolder(stick.filePath("negatives"))[0].filePath()), "kept");
    EXPECT_EQ(readFile(inFolder(stick.filePath("negatives"))[1].filePath()), "two");
    EXPECT_TRUE(problems.isEmpty());

    // No such disk is there. Two photos then fail for the same reason, but the operator is to be
    // told once.
    async::wait(booth->events.edit(usual.id, [&](Event &event) { event.negativeFolder = "/media/pulled/negatives"; }));
    booth->save(guest, "three", 3);
    booth->save(guest, "four", 4);
    settle();
    EXPECT_EQ(problems.size(), 1);
    // The archive keeps its photo whatever becomes of the negatives.
    EXPECT_EQ(readFile(photo), "kept");
}

// Whoever hands it over copies photos, no links by name; and they take no room.
TEST_F(NegativeFoldersTest, TheUsualFolderLiesOnThePhotosDisk) {
    start(std::chrono::seconds(10));
    const NegativeFolders negatives(booth->events, booth->today, booth->folders, booth->archive);
    const Event event = booth->add("婚礼");
    // The folder is asked for again after the save, since the service may have changed it
    // meanwhile.
    const auto save = [&](const char *content) {
        booth->save(booth->start(event), content);
        EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
        return QDir(booth->events.find(event.id)->negativeFolder);
    };
    EXPECT_EQ(save("before there was a disk").path(), event.negativeFolder);

    const QTemporaryDir disk("/dev/shm/disk");
    // The photos move to another disk, and the event's usual folder must go along, or the new
    // negatives could not be links.
    booth->setRoot(disk.filePath("photos"));
    const QDir now = save("on its disk");
    EXPECT_TRUE(now.path().startsWith(disk.path())) << now.path().toStdString();
    QStringList contents;
    for (const QFileInfo &photo : now.entryInfoList(QDir::Files)) {
        EXPECT_FALSE(photo.isSymLink());
        contents << readFile(photo.filePath());
        // The new photo has two names on this disk, one in the archive and one here. The older
        // one's archive copy is still on the former disk, so here it is a file of its own with one
        // name.
        EXPECT_EQ(std::filesystem::hard_link_count(photo.filesystemFilePath()),
                  contents.last() == "on its disk" ? 2 : 1);
    }
    EXPECT_EQ(contents, QStringList({"before there was a disk", "on its disk"}));
    EXPECT_TRUE(QDir(event.negativeFolder).isEmpty()); // nothing stays where nobody would delete it
    // Only the negatives move with the photos. The composites stay where they were.
    EXPECT_EQ(booth->events.find(event.id)->compositeFolder, event.compositeFolder);
    EXPECT_TRUE(booth->folders.problems().isEmpty());
}

// Whoever removes a guest's photo removes what lies of it elsewhere, and nothing of others.
TEST_F(NegativeFoldersTest, GoWithTheirPhotos) {
    start(std::chrono::seconds(10));
    NegativeFolders negatives(booth->events, booth->today, booth->folders, booth->archive);
    const Event event = booth->add("婚礼");
    const QTemporaryDir stick("/dev/shm/stick"); // another disk
    QString first, name;
    // The first place is on the archive's disk, the second on another, so companions are
    // recognised once as links and once as copies.
    for (const QString &place : {event.negativeFolder, stick.filePath("negatives")}) {
        async::wait(booth->events.edit(event.id, [&](Event &event) { event.negativeFolder = place; }));
        const PhotoGroup guest = booth->start(event);
        const QString one = booth->save(guest, "one").path, two = booth->save(guest, "two", 2).path;
        ASSERT_TRUE(async::finishAll(std::chrono::seconds(10)));
        const QString negative = place + "/" + guest.batch + "_original_01.jpg";
        EXPECT_EQ(companionsOf(one, {place}), QStringList({photoInfoFile(one), negative}));
        // Kept from the first round alone: the negative's name is looked for in both places after
        // the folder has changed.
        if (first.isEmpty()) first = one, name = QFileInfo(negative).fileName();
        // The name is still that of a negative, but the content is not the guest's photo any more.
        // Companions may not be found by name alone, or removing the photo would delete somebody
        // else's file.
        QFile::remove(place + "/" + guest.batch + "_original_02.jpg");
        replaceFile(place + "/" + guest.batch + "_original_02.jpg", "somebody else's work");
        EXPECT_EQ(companionsOf(two, {place}), QStringList{photoInfoFile(two)});
    }
    // Changing the folder took the first guest's negative along: it is on the stick now and no
    // longer in the old folder.
    EXPECT_TRUE(QFile::exists(stick.filePath("negatives/" + name)));
    EXPECT_FALSE(QFile::exists(event.negativeFolder + "/" + name)); // nobody would delete it there
    const PhotoGroup guest = booth->start(event);
    const auto save = [&](const char *content, const char *extension) {
        const NewPhoto file{.content = content, .kind = PhotoKind::Videos, .extension = extension};
        return async::wait(booth->archive.save(guest, file)).path;
    };
    // Both files have the same guest, kind and number and differ in their extension.
    const QString cover = save("a face", ".jpg"), video = save("a video", ".mp4");
    // A video's companions are its own info file, the picture that goes with it and that picture's
    // info file. They must go together, as the cover shows the guest's face.
    EXPECT_EQ(companionsOf(video, {event.negativeFolder}),
              QStringList({photoInfoFile(video), cover, photoInfoFile(cover)}));
}

// The stick is pulled in the middle of the party. One photo can't be read, which holds up no other.
TEST_F(NegativeFoldersTest, WhatAPulledStickLacksComesWhileItsEventIsOn) {
    start(std::chrono::milliseconds(50));
    const NegativeFolders negatives(booth->events, booth->today, booth->folders, booth->archive);
    const QTemporaryDir media("/dev/shm/media");
    // The parent folder "stick" does not exist yet, which is what a pulled stick looks like.
    // Creating it further down plays the part of plugging it in.
    const QDir stick(media.filePath("stick/negatives"));
    // The problem texts are searched for a piece of the event's name, so each event's complaint
    // can be told from the other's.
    const auto isTold = [&](const QString &name) { return !booth->folders.problems().filter(name).isEmpty(); };
    const auto begin = [&](const QString &name) {
        const Event event = booth->add(name);
        async::wait(booth->events.edit(event.id, [&](Event &event) { event.negativeFolder = stick.path(); }));
        // Activating the second event ends the first one's turn. On this depends whose photos are
        // brought later.
        async::wait(booth->events.activate(event.id));
        return booth->start(event);
    };
    const PhotoGroup first = begin("上午的婚礼");
    booth->save(first, "gone with the stick");
    EXPECT_TRUE(waitFor([&] { return isTold("上午"); }));

    const PhotoGroup next = begin("晚上的婚礼");
    // The archived photo is cut to zero bytes, so number 1 of this guest can't be handed over.
    // Numbers 2 and 3 must not wait for it.
    QFile::resize(booth->save(next, "unreadable").path, 0);
    for (const int index : {2, 3})
        booth->save(next, "photo", index);
    EXPECT_TRUE(waitFor([&] { return isTold("晚上"); }));
    // Nobody saves a photo or edits the event after this. The booth has to notice by itself that
    // the place can be written to.
    QDir(media.path()).mkdir("stick");
    // Two of the three: the empty one is left out.
    EXPECT_TRUE(waitFor([&] { return stick.entryList({next.batch + "*"}, QDir::Files).size() == 2; }));
    EXPECT_TRUE(stick.entryList({first.batch + "*"}, QDir::Files).isEmpty()) << "another couple's";
    // The first event is not active any more, so its photo isn't brought and its problem must stay
    // visible.
    EXPECT_TRUE(isTold("上午"));
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
}

// Who tidies up there finds it tidy.
TEST_F(NegativeFoldersTest, WhatIsDeletedThereStaysAway) {
    start(std::chrono::milliseconds(50));
    const NegativeFolders negatives(booth->events, booth->today, booth->folders, booth->archive);
    const QDir chosen(folder.filePath("chosen"));
    const Event event = booth->add("婚礼");
    async::wait(booth->events.edit(event.id, [&](Event &event) { event.negativeFolder = chosen.path(); }));
    const PhotoGroup guest = booth->start(event);
    for (const int index : {1, 2}) {
        booth->save(guest, "photo", index);
        EXPECT_TRUE(waitFor([&] { return chosen.entryList(QDir::Files).size() == 1; }));
        // The file can be there before the work around it has ended. Deleting it earlier could let
        // that same work write it again.
        EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
        // The first photo is deleted by hand, the second stays. In the second round the folder
        // must hold one file again: with two, the deleted one would have come back.
        for (const QFileInfo &photo : chosen.entryInfoList(QDir::Files))
            if (index == 1) QFile::remove(photo.filePath());
    }
    // An edit that doesn't touch the folder must not be a reason to copy everything there again.
    async::wait(booth->events.edit(event.id, [&](Event &event) { event.name = "草坪婚礼"; }));
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
    EXPECT_EQ(chosen.entryList(QDir::Files).size(), 1);
}

// The disk has a fixed place, which is still there when it is pulled.
TEST_F(NegativeFoldersTest, NothingGoesIntoAnEmptyMountPoint) {
    start(std::chrono::seconds(10));
    const NegativeFolders negatives(booth->events, booth->today, booth->folders, booth->archive);
    // An existing but empty directory, as a mount point is while its disk is away. Checking that
    // the path exists would not be enough here.
    const QTemporaryDir place;
    const Event event = booth->add("婚礼");
    async::wait(booth->events.edit(event.id, [&](Event &event) {
        event.negativeFolder = place.filePath("底片");
        event.compositeFolder = place.filePath("composite");
    }));
    // Notes for both folders that they lay on a disk mounted at this place. Nothing is mounted
    // there now, and this difference is what must stop the writing.
    for (const char *folder : {"底片", "composite"})
        async::wait(booth->folders.notePlace(place.filePath(folder), place.path())); // as it was when it was written to
    const PhotoGroup guest = booth->start(event);
    booth->save(guest, "one");
    // The print must not be lost with the disk: the save succeeds and gives a path in the booth's
    // own folder.
    const QString print = async::wait(booth->composites.save(
        {.content = "print", .eventId = event.id, .folder = guest.folder, .batch = guest.batch, .extension = ".png"}));
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
    EXPECT_TRUE(print.startsWith(folder.path() + "/composites/")) << print.toStdString();
    // Not even an empty subfolder may be made, since it would be hidden below the disk once that
    // is mounted again.
    EXPECT_TRUE(QDir(place.path()).isEmpty());
    EXPECT_EQ(booth->folders.problems().size(), 2);
}

// Whatever lies in there is printed: a guest's photo would come again and again.
TEST_F(NegativeFoldersTest, NothingOfTheGuestsGoesIntoThePhotographersInbox) {
    start(std::chrono::milliseconds(50));
    const NegativeFolders negatives(booth->events, booth->today, booth->folders, booth->archive);
    const QString inbox = folder.filePath("photos/" + inboxName), inside = inbox + "/negatives";
    // The inbox itself and folders inside it are refused. A neighbour whose name merely begins
    // with the same letters is allowed, so comparing the start of the path as plain text would be
    // wrong.
    EXPECT_THROW(makeNegativeFolder(inbox), Problem);
    EXPECT_THROW(makeNegativeFolder(inside), Problem);
    EXPECT_NO_THROW(makeNegativeFolder(folder.filePath("photos/" + inboxName + "_old")));

    QDir().mkpath(inside);
    // The path of this link says nothing of the inbox. Only when it is resolved does it show where
    // the files would land.
    QFile::link(inside, folder.filePath("link"));
    const Event event = booth->add("婚礼");
    // The edit itself accepts these folders. The refusal must come when something is about to be
    // written, which also covers settings that were stored long ago.
    async::wait(booth->events.edit(event.id, [&](Event &event) {
        event.negativeFolder = folder.filePath("link"); // from a release that took any folder
        event.compositeFolder = inbox + "/composite";
    }));
    const PhotoGroup guest = booth->start(event);
    booth->save(guest, "one");
    async::wait(booth->composites.save(
        {.content = "print", .eventId = event.id, .folder = guest.folder, .batch = guest.batch, .extension = ".png"}));
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
    // Folders may exist in there, but no file at any depth, neither negative nor print.
    EXPECT_FALSE(QDirIterator(inbox, QDir::Files, QDirIterator::Subdirectories).hasNext());
    EXPECT_FALSE(booth->folders.problems().filter("底片").isEmpty());

    const QDir right(folder.filePath("right"));
    // With an allowed folder the photo that was held back is delivered without being saved again,
    // and the complaint goes away.
    async::wait(booth->events.edit(event.id, [&](Event &event) { event.negativeFolder = right.path(); }));
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
    EXPECT_TRUE(booth->folders.problems().filter("底片").isEmpty());
    EXPECT_EQ(right.entryList(QDir::Files).size(), 1);
}
