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
    NegativeFolders negatives(booth->preferences, booth->events, booth->folders, booth->archive);
    QStringList problems;
    QObject::connect(&booth->folders, &EventFolders::problemChanged, [&](const QString &problem) {
        if (!problem.isEmpty()) problems << problem;
    });
    const auto inFolder = [](const QString &path) { return QDir(path).entryInfoList(QDir::Files, QDir::Name); };
    const auto settle = [] { ASSERT_TRUE(async::finishAll(std::chrono::seconds(10))); };

    const Event usual = booth->add("婚礼"), sameName = booth->add("婚礼");
    EXPECT_NE(usual.negativeFolder, sameName.negativeFolder);
    const PhotoGroup guest = booth->start(usual);
    const QString photo = booth->save(guest, "rejected").path;
    emit booth->archive.photoSaved(booth->save(guest, "kept")); // told twice
    booth->save(guest, "pretty", 1, PhotoKind::Beauty);
    settle();
    ASSERT_EQ(inFolder(usual.negativeFolder).size(), 1);
    EXPECT_EQ(inFolder(usual.negativeFolder)[0].fileName(), guest.batch + "_original_01.jpg");
    EXPECT_EQ(readFile(inFolder(usual.negativeFolder)[0].filePath()), "kept");
    EXPECT_FALSE(inFolder(usual.negativeFolder)[0].permissions() & QFile::WriteOwner); // it is the archive's photo too

    const QTemporaryDir stick("/dev/shm/stick"); // another disk
    async::wait(
        booth->events.edit(usual.id, [&](Event &event) { event.negativeFolder = stick.filePath("negatives"); }));
    booth->save(guest, "two", 2);
    settle();
    ASSERT_EQ(inFolder(stick.filePath("negatives")).size(), 2); // with what was shot before
    EXPECT_EQ(readFile(inFolder(stick.filePath("negatives"))[0].filePath()), "kept");
    EXPECT_EQ(readFile(inFolder(stick.filePath("negatives"))[1].filePath()), "two");
    EXPECT_TRUE(problems.isEmpty());

    async::wait(booth->events.edit(usual.id, [&](Event &event) { event.negativeFolder = "/media/pulled/negatives"; }));
    booth->save(guest, "three", 3);
    booth->save(guest, "four", 4);
    settle();
    EXPECT_EQ(problems.size(), 1);
    EXPECT_EQ(readFile(photo), "kept");

    async::wait(
        booth->events.edit(usual.id, [&](Event &event) { event.negativeFolder = stick.filePath("negatives"); }));
    replaceFile(folder.filePath("unreadable.jpg"), "");
    emit booth->archive.photoSaved({folder.filePath("unreadable.jpg"), guest});
    settle();
    EXPECT_EQ(inFolder(stick.filePath("negatives")).size(), 4);
}

// Whoever hands it over copies photos, no links by name; and they take no room.
TEST_F(NegativeFoldersTest, TheUsualFolderLiesOnThePhotosDisk) {
    start(std::chrono::seconds(10));
    const NegativeFolders negatives(booth->preferences, booth->events, booth->folders, booth->archive);
    const Event event = booth->add("婚礼");
    const auto save = [&](const char *content) {
        booth->save(booth->start(event), content);
        EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
        return QDir(booth->events.find(event.id)->negativeFolder);
    };
    EXPECT_EQ(save("before there was a disk").path(), event.negativeFolder);

    const QTemporaryDir disk("/dev/shm/disk");
    for (const char *root : {"photos", "moved"}) {
        QDir(disk.path()).rename("photos", root); // as people do when they put things in order
        booth->setRoot(disk.filePath(root));
        const QDir folder = save(root);
        EXPECT_TRUE(folder.path().startsWith(disk.filePath(root))) << folder.path().toStdString();
        QStringList contents;
        for (const QFileInfo &photo : folder.entryInfoList(QDir::Files)) {
            EXPECT_FALSE(photo.isSymLink());
            contents << readFile(photo.filePath());
            EXPECT_EQ(std::filesystem::hard_link_count(photo.filesystemFilePath()),
                      contents.last().startsWith("before") ? 1 : 2);
        }
        EXPECT_TRUE(contents.contains("before there was a disk")) << root;
        EXPECT_TRUE(contents.contains("photos")) << root;
        EXPECT_TRUE(contents.contains(root)) << root;
    }
    EXPECT_TRUE(QDir(event.negativeFolder).isEmpty()); // nothing stays where nobody would delete it
    for (const FoundPhoto &photo : async::wait(booth->folders.photosOf(event.id, {PhotoKind::Original})))
        EXPECT_EQ(companionsOf(photo.path, {}).size(), photo.path.startsWith(disk.path()) ? 2 : 1)
            << "another booth, with another folder, must delete it too";
    EXPECT_EQ(booth->events.find(event.id)->compositeFolder, event.compositeFolder);
    EXPECT_TRUE(booth->folders.problems().isEmpty());
}

// Whoever removes a guest's photo removes what lies of it elsewhere, and nothing of others.
TEST_F(NegativeFoldersTest, GoWithTheirPhotos) {
    start(std::chrono::seconds(10));
    NegativeFolders negatives(booth->preferences, booth->events, booth->folders, booth->archive);
    const Event event = booth->add("婚礼");
    const QTemporaryDir stick("/dev/shm/stick"); // another disk
    QString first, name;
    for (const QString &place : {event.negativeFolder, stick.filePath("negatives")}) {
        async::wait(booth->events.edit(event.id, [&](Event &event) { event.negativeFolder = place; }));
        const PhotoGroup guest = booth->start(event);
        const QString one = booth->save(guest, "one").path, two = booth->save(guest, "two", 2).path;
        ASSERT_TRUE(async::finishAll(std::chrono::seconds(10)));
        const QString negative = place + "/" + guest.batch + "_original_01.jpg";
        EXPECT_EQ(companionsOf(one, {place}), QStringList({photoInfoFile(one), negative}));
        if (first.isEmpty()) first = one, name = QFileInfo(negative).fileName();
        QFile::remove(place + "/" + guest.batch + "_original_02.jpg");
        replaceFile(place + "/" + guest.batch + "_original_02.jpg", "somebody else's work");
        EXPECT_EQ(companionsOf(two, {place}), QStringList{photoInfoFile(two)});
    }
    EXPECT_TRUE(QFile::exists(stick.filePath("negatives/" + name)));
    EXPECT_FALSE(QFile::exists(event.negativeFolder + "/" + name)); // nobody would delete it there
    const PhotoGroup guest = booth->start(event);
    const auto save = [&](const char *content, const char *extension) {
        const NewPhoto file{.content = content, .kind = PhotoKind::Videos, .extension = extension};
        return async::wait(booth->archive.save(guest, file)).path;
    };
    const QString cover = save("a face", ".jpg"), video = save("a video", ".mp4");
    EXPECT_EQ(companionsOf(video, {event.negativeFolder}),
              QStringList({photoInfoFile(video), cover, photoInfoFile(cover)}));
}

TEST_F(NegativeFoldersTest, NegativesWhoseDiskWasAwayComeLater) {
    start(std::chrono::milliseconds(50));
    const auto begin = [this] {
        return std::make_unique<NegativeFolders>(booth->preferences, booth->events, booth->folders, booth->archive);
    };
    auto negatives = begin();
    const QTemporaryDir media;
    const QDir away(media.filePath("stick/negatives"));
    const Event event = booth->add("婚礼"), other = booth->add("生日");
    const PhotoGroup guest = booth->start(event);
    booth->save(guest, "one");
    async::wait(booth->events.edit(event.id, [&](Event &event) { event.negativeFolder = away.path(); }));
    booth->save(guest, "two", 2);
    booth->save(booth->start(other), "three"); // whose folder is there
    const auto isTold = [&] { return !booth->folders.problems().filter("底片").isEmpty(); };
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
    EXPECT_TRUE(isTold());

    negatives.reset();
    booth.reset();
    start(std::chrono::milliseconds(50)); // the booth was switched off meanwhile
    negatives = begin();
    EXPECT_TRUE(waitFor(isTold));
    const Event mistaken = *booth->events.find(event.id);
    async::wait(booth->events.remove(event.id));
    booth->save(guest, "a guest was still there", 3);
    EXPECT_TRUE(waitFor([&] { return !isTold(); }));
    async::wait(booth->events.restore(mistaken));
    EXPECT_TRUE(waitFor(isTold));
    QDir(media.path()).mkdir("stick");
    EXPECT_TRUE(waitFor([&] { return !isTold(); }));
    EXPECT_EQ(away.entryList(QDir::Files).size(), 3);
}

TEST_F(NegativeFoldersTest, NegativesThatWaitedComeFromWhereTheirPhotosAreNow) {
    start(std::chrono::milliseconds(50));
    const auto begin = [this] {
        return std::make_unique<NegativeFolders>(booth->preferences, booth->events, booth->folders, booth->archive);
    };
    auto negatives = begin();
    const QTemporaryDir media;
    const QDir away(media.filePath("stick/negatives"));
    const Event event = booth->add("婚礼");
    async::wait(booth->events.edit(event.id, [&](Event &event) { event.negativeFolder = away.path(); }));
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
    booth->save(booth->start(event), "one");
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));

    negatives.reset();
    booth.reset();
    ASSERT_TRUE(QDir(folder.path()).rename("photos", "moved"));
    start(std::chrono::milliseconds(50));
    booth->setRoot(folder.filePath("moved"));
    negatives = begin();
    QDir(media.path()).mkdir("stick");
    EXPECT_TRUE(waitFor([&] { return away.entryList(QDir::Files).size() == 1; }));
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
}

TEST_F(NegativeFoldersTest, APhotoThatCannotBeReadHoldsUpNoOther) {
    start(std::chrono::milliseconds(50));
    const NegativeFolders negatives(booth->preferences, booth->events, booth->folders, booth->archive);
    const QTemporaryDir media;
    const QDir away(media.filePath("stick/negatives"));
    const Event event = booth->add("婚礼");
    async::wait(booth->events.edit(event.id, [&](Event &event) { event.negativeFolder = away.path(); }));
    const PhotoGroup guest = booth->start(event);
    replaceFile(folder.filePath("unreadable.jpg"), "");
    emit booth->archive.photoSaved({folder.filePath("unreadable.jpg"), guest});
    for (int index : {2, 3, 4})
        booth->save(guest, "photo", index);
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
    QDir(media.path()).mkdir("stick");
    EXPECT_TRUE(waitFor([&] { return away.entryList({"*_0[234].jpg"}, QDir::Files).size() == 3; }));
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
}

// Sticks of one make are all at the same place.
TEST_F(NegativeFoldersTest, NoCouplesPhotosGoOntoTheNextOnesStick) {
    start(std::chrono::milliseconds(50));
    const NegativeFolders negatives(booth->preferences, booth->events, booth->folders, booth->archive);
    const QTemporaryDir media;
    const QString stick = media.filePath("stick/negatives");
    const auto isTold = [&](const QString &text) { return !booth->folders.problems().filter(text).isEmpty(); };
    const auto add = [&](const QString &name, const QDateTime &date, const QString &folder) {
        const Event event{.id = name, .name = name, .date = date, .negativeFolder = folder};
        async::wait(booth->events.adopt(event));
        const auto group = async::wait(booth->archive.openGroup({name, name}, batchIdOf(date), PhotoSource::Desktop));
        booth->save(group, name.toUtf8());
    };
    const QDateTime now = QDateTime::currentDateTime();
    add("last week", now.addDays(-7), media.filePath("stick/other"));
    EXPECT_TRUE(waitFor([&] { return isTold("last week"); }));
    add("before", now.addSecs(-60 * 60), stick);
    EXPECT_TRUE(waitFor([&] { return isTold("底片未能存入活动的文件夹："); }));
    add("now", now, stick);
    async::wait(booth->events.activate("now"));
    EXPECT_TRUE(waitFor([&] { return isTold("before"); }));
    QDir(media.path()).mkdir("stick");
    EXPECT_TRUE(waitFor([&] { return QDir(stick).count() > 2; }));
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
    QStringList contents;
    QDirIterator files(media.path(), QDir::Files, QDirIterator::Subdirectories);
    while (files.hasNext())
        contents << readFile(files.next());
    EXPECT_EQ(contents, QStringList{"now"});
}

// The disk has a fixed place, which is still there when it is pulled.
TEST_F(NegativeFoldersTest, NothingGoesIntoAnEmptyMountPoint) {
    start(std::chrono::seconds(10));
    const NegativeFolders negatives(booth->preferences, booth->events, booth->folders, booth->archive);
    const QTemporaryDir place;
    const Event event = booth->add("婚礼");
    async::wait(booth->events.edit(event.id, [&](Event &event) {
        event.negativeFolder = place.filePath("底片");
        event.compositeFolder = place.filePath("composite");
    }));
    for (const char *folder : {"底片", "composite"})
        async::wait(booth->folders.notePlace(place.filePath(folder), place.path())); // as it was when it was written to
    const PhotoGroup guest = booth->start(event);
    booth->save(guest, "one");
    const QString print = async::wait(booth->composites.save(
        {.content = "print", .eventId = event.id, .folder = guest.folder, .batch = guest.batch, .extension = ".png"}));
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
    EXPECT_TRUE(print.startsWith(folder.path() + "/composites/")) << print.toStdString();
    EXPECT_TRUE(QDir(place.path()).isEmpty());
    EXPECT_EQ(booth->folders.problems().size(), 2);
}

// Whatever lies in there is printed: a guest's photo would come again and again.
TEST_F(NegativeFoldersTest, NothingOfTheGuestsGoesIntoThePhotographersInbox) {
    start(std::chrono::milliseconds(50));
    const NegativeFolders negatives(booth->preferences, booth->events, booth->folders, booth->archive);
    const QString inbox = folder.filePath("photos/" + inboxName), inside = inbox + "/negatives";
    EXPECT_THROW(makeNegativeFolder(inbox), Problem);
    EXPECT_THROW(makeNegativeFolder(inside), Problem);
    EXPECT_NO_THROW(makeNegativeFolder(folder.filePath("photos/" + inboxName + "_old")));

    QDir().mkpath(inside);
    QFile::link(inside, folder.filePath("link"));
    const Event event = booth->add("婚礼");
    async::wait(booth->events.edit(event.id, [&](Event &event) {
        event.negativeFolder = folder.filePath("link"); // from a release that took any folder
        event.compositeFolder = inbox + "/composite";
    }));
    const PhotoGroup guest = booth->start(event);
    booth->save(guest, "one");
    async::wait(booth->composites.save(
        {.content = "print", .eventId = event.id, .folder = guest.folder, .batch = guest.batch, .extension = ".png"}));
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
    EXPECT_FALSE(QDirIterator(inbox, QDir::Files, QDirIterator::Subdirectories).hasNext());
    EXPECT_FALSE(booth->folders.problems().filter("底片").isEmpty());

    const QDir right(folder.filePath("right"));
    async::wait(booth->events.edit(event.id, [&](Event &event) { event.negativeFolder = right.path(); }));
    EXPECT_TRUE(waitFor([&] { return booth->folders.problems().filter("底片").isEmpty(); }));
    EXPECT_EQ(right.entryList(QDir::Files).size(), 1);
}
