/*
 * Drives a gallery's list of prints with real files in temporary folders and compares it with what
 * was done to them. The fixture shoots a guest's session, saves its print and returns the print's
 * path; tests then change counts, events, roots or files, and wait for a refresh or a message from
 * the booth before they look. Two tests take random steps from a fixed seed: one compares the list
 * with a second service that reads the disk anew, the other with its own tally of copies. The walk
 * with a mounted disk works only in a child process, which the test after it starts with mounts of
 * its own.
 */
#include "gallery/gallery_list.h"
#include "gallery/photos_behind.h"
#include "gallery/tests/archive.h"
#include "testing/wait.h"

#include <QProcess>
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <sys/mount.h>

using namespace std::chrono_literals;

namespace {

QByteArray jpeg(QColor colour) {
    QImage picture(120, 180, QImage::Format_RGB32);
    picture.fill(colour);
    QBuffer file;
    // The buffer is still closed here; Qt's image writer opens a closed device for writing by
    // itself.
    picture.save(&file, "JPEG");
    return file.data();
}

struct Gallery : testing::Test {
    // Declared first, so it is destroyed last: the folder is deleted only after everything that
    // works in it is gone.
    QTemporaryDir folder;
    std::unique_ptr<Booth> booth = std::make_unique<Booth>(folder.path());
    GallerySidecars sidecars{booth->preferences};
    PrintHistoryStore history{folder.filePath("history")};
    TemplateService templates{booth->preferences, folder.filePath("templates")};
    // make() runs while the fixture is still being built and uses the members above, so this one
    // has to stay below them. It also goes first at the end, before the stores that it was given.
    std::unique_ptr<GalleryService> gallery = make();

    Gallery() { booth->setRoot(folder.filePath("photos")); }
    // Runs before any member is destroyed, so that work still under way finds the services it
    // uses.
    ~Gallery() override { async::finishAll(10s); }

    // Each service made here gets the same list file, so "gallery = make()" stands for a new start
    // of the program: memory is lost and the file remains. The new service is built before the old
    // one is destroyed, so for a moment there are two.
    std::unique_ptr<GalleryService> make() {
        return std::make_unique<GalleryService>(booth->events, booth->folders, booth->composites, sidecars, history,
                                                folder.filePath("cache/list"));
    }
    // A guest's session with its print.
    QString shoot(const Event &event, int shots = 2) {
        const PhotoGroup group = booth->start(event);
        // Shots count from 1. With the default of two, the session's folder gets two red originals
        // and the green picture below, the three photos that tests expect behind a print.
        for (int i = 1; i <= shots; ++i)
            booth->save(group, jpeg(Qt::red), i);
        // The print is stored twice: here beside its photos, and below through the composites,
        // with the event, folder and batch that tie it to the session. The path returned is that
        // of the second one; tests that delete it count on this copy to remain.
        booth->save(group, jpeg(Qt::green), 1, PhotoKind::Composed);
        const NewComposite print{
            .content = jpeg(Qt::green), .eventId = event.id, .folder = group.folder, .batch = group.batch};
        return async::wait(booth->composites.save(print));
    }
    QStringList titles(const GalleryList &list) const {
        QStringList titles;
        for (const GalleryItemRef &print : list.rows())
            titles << print->title;
        return titles;
    }
};

// Where photos lie: a disk of its own, whose mount ends with the program.
class PhotoDisk {
public:
    // The folder must exist before something can be mounted on it. Two megabytes are enough for
    // the small pictures here, and fill() is soon done with them.
    explicit PhotoDisk(const QString &folder) : folder_(folder) {
        QDir().mkpath(path());
        mount("disk", "tmpfs", 0, "size=2m");
    }
    // MNT_DETACH takes the disk out of the tree at once, even if a file on it is still open. A
    // failure is ignored, as a destructor must not throw.
    ~PhotoDisk() { ::umount2(QFile::encodeName(path()).constData(), MNT_DETACH); }
    Q_DISABLE_COPY(PhotoDisk)

    QString path() const { return folder_ + "/disk-" + QString::number(mounts_); }
    // True only if neither trouble is present; the file that fill() leaves is itself the mark of a
    // full disk.
    bool isWell() const { return !isReadOnly_ && !QFile::exists(filler()); }

    // path() depends on mounts_, so the old path is taken before the number rises: the disk goes
    // from disk-0 to disk-1, then to disk-2. The new folder is made first because MS_MOVE needs an
    // existing target. What lies on the disk moves along, the filler too.
    void changePath() {
        const QByteArray before = QFile::encodeName(path());
        ++mounts_;
        QDir().mkpath(path());
        mount(before.constData(), nullptr, MS_MOVE);
    }
    // A remount sets the flags anew, so passing no MS_RDONLY makes the disk writable again. The
    // kernel refuses to make it read-only while a file on it is open for writing, so running work
    // must have ended before.
    void setReadOnly(bool isReadOnly) {
        isReadOnly_ = isReadOnly;
        mount(nullptr, nullptr, MS_REMOUNT | (isReadOnly ? MS_RDONLY : 0));
    }
    // Writes blocks of 4096 bytes until one doesn't fit, then cuts the file so that about "rest"
    // bytes are free again. Unbuffered, because a buffer would accept blocks that the disk can't
    // take. If the file is shorter than "rest", it is cut to nothing but stays, and the disk still
    // counts as full.
    void fill(qint64 rest) const {
        QFile file(filler());
        if (!file.open(QFile::WriteOnly | QFile::Unbuffered)) return;
        while (file.write(QByteArray(4096, 'x')) == 4096) {
        }
        file.resize(std::max<qint64>(0, file.size() - rest));
    }
    void makeRoom() const { QFile::remove(filler()); }

private:
    QString filler() const { return path() + "/films.mov"; }
    void mount(const char *what, const char *type, unsigned long flags, const char *options = nullptr) const {
        if (::mount(what, QFile::encodeName(path()).constData(), type, flags, options) != 0)
            throw std::runtime_error("can't mount the disk");
    }

    const QString folder_;
    int mounts_ = 0;
    bool isReadOnly_ = false;
};

} // namespace

// As a new computer finds the former one's photos.
TEST_F(Gallery, APrintHasItsNumberAlsoWhereOnlyTheOneBesideItsPhotosIsLeft) {
    QDir(folder.path()).mkdir("photos");
    // Only the file among the composites goes; the one in the session's folder stays and must give
    // the list its row and number.
    QFile::remove(shoot(booth->add("婚礼")));
    async::wait(gallery->refresh());
    EXPECT_EQ(titles(GalleryList(*gallery, booth->events, templates)), QStringList{"D0001.jpg"});
}

TEST_F(Gallery, FollowsTheBoothWithoutReadingTheDiskAgain) {
    QDir(folder.path()).mkdir("photos");
    const Event wedding = booth->add("婚礼"), party = booth->add("派对");
    const QString first = shoot(wedding);
    async::wait(gallery->refresh());
    GalleryList list(*gallery, booth->events, templates);
    EXPECT_EQ(titles(list), QStringList{"D0001.jpg"}) << "once, though a copy lies beside its photos";

    int resets = 0;
    QObject::connect(&list, &QAbstractItemModel::modelReset, &list, [&] { ++resets; });
    // No refresh follows these two, so the list can learn of them only from the booth's own
    // messages, which arrive later; hence waitFor().
    const QString second = shoot(wedding), third = shoot(party);
    ASSERT_TRUE(waitFor([&] { return list.count() == 3; }));
    async::wait(sidecars.addPrintedCount(second, 2));
    ASSERT_TRUE(waitFor([&] { return gallery->find(second)->printCount == 2; }));
    list.setPrinted(GalleryList::PrintedOnly);
    // Only the second print has a count, so one row of three is left.
    EXPECT_EQ(list.count(), 1);
    list.setPrinted(GalleryList::All);
    EXPECT_EQ(resets, 2) << "only for the filters";

    // While the operator looks at the end of the list, nothing moves it.
    list.setOrder(GalleryList::Newest);
    // Under Newest a new print belongs at the top. With row 2 as the first one seen, the fourth
    // print is known to the service but held back from the list, which stays at three until the
    // first row is seen again.
    list.setFirstSeen(2);
    shoot(party);
    ASSERT_TRUE(waitFor([&] { return gallery->prints().size() == 4; }));
    EXPECT_EQ(list.count(), 3);
    list.setFirstSeen(0);
    EXPECT_EQ(list.count(), 4);

    QFile::remove(first);
    async::wait(gallery->refresh());
    EXPECT_FALSE(gallery->find(first));
    // Two of the four prints are the party's and go with it.
    async::wait(booth->events.remove(party.id));
    EXPECT_EQ(list.count(), 2) << "the copy of the lost print, and the second one";
}

// As after a change of the mount point, or with the booth's own folder.
TEST_F(Gallery, ShowsEachPrintOnceWhenTheirDiskHasAnotherPath) {
    QDir(folder.path()).mkdir("photos");
    const QString print = shoot(booth->add("婚礼"));
    QDir(folder.path()).rename("photos", "photos 1");
    // The print still names the folder its photos had when they were shot, so they must be found
    // by way of the roots.
    booth->setRoot(folder.filePath("photos 1"));
    async::wait(gallery->refresh());
    ASSERT_EQ(gallery->prints().size(), 1u);
    EXPECT_EQ(photosBehind(*gallery->find(print), booth->folders.roots()).size(), 3);

    // The copy beside the photos stays in the list when it is printed.
    QFile::remove(print);
    async::wait(gallery->refresh());
    ASSERT_EQ(gallery->prints().size(), 1u);
    // Keeps the item as it was before the count changes, to compare its event afterwards.
    const GalleryItemRef copy = gallery->prints().front();
    ASSERT_TRUE(copy->isCopy);
    async::wait(sidecars.addPrintedCount(copy->path(), 2));
    EXPECT_TRUE(waitFor([&] { return gallery->find(copy->path()) && gallery->find(copy->path())->printCount == 2; }));
    EXPECT_EQ(gallery->find(copy->path())->eventId, copy->eventId);

    // The disk was copied, and the former one is still there.
    ASSERT_EQ(QProcess::execute("cp", {"-a", folder.filePath("photos 1"), folder.filePath("photos")}), 0);
    async::wait(gallery->refresh());
    EXPECT_EQ(gallery->prints().size(), 1u);
}

// The operator chose a folder in the one of before, or, with an earlier release, even an event's.
TEST_F(Gallery, ShowsEachPrintOnceWhenRootsLieInEachOther) {
    const Event event = booth->add("婚礼"), deleted = booth->add("彩排");
    shoot(event);
    // Each round puts a root inside the first one, so a walk through the outer root meets the
    // inner ones' photos again. The event gets one print before the loop and two in it, which
    // makes the three expected below; the other event's two go when it is removed.
    for (const char *root : {"photos/party", "photos/婚礼"}) {
        QDir().mkpath(folder.filePath(root));
        booth->setRoot(folder.filePath(root));
        shoot(event);
        shoot(deleted);
    }
    async::wait(booth->events.remove(deleted.id));
    async::wait(gallery->readAnew());
    // prints() may still hold what belongs to no event, so only listed ones are counted.
    EXPECT_EQ(std::count_if(gallery->prints().begin(), gallery->prints().end(),
                            [&](const GalleryItemRef &print) { return gallery->isListed(*print); }),
              3);
}

TEST_F(Gallery, RemembersItsListAndReadsOnlyWhatHasChanged) {
    QDir(folder.path()).mkdir("photos");
    const Archive archive(*booth, 3, 75, 2);
    async::wait(gallery->refresh());
    EXPECT_EQ(gallery->prints().size(), 75);
    GalleryItems before = gallery->prints();

    // What was read before counts, unless a folder has changed.
    gallery = make();
    async::wait(gallery->refresh());
    ASSERT_EQ(gallery->prints().size(), 75);
    for (const GalleryItemRef &print : before) {
        const GalleryItemRef now = gallery->find(print->path());
        ASSERT_TRUE(now) << print->path().toStdString();
        // Whole items are compared, not only paths: a field that the list file failed to keep
        // would show here.
        EXPECT_EQ(*now, *print) << print->path().toStdString();
    }
    const GalleryItemRef one = before.front();
    QFile::remove(one->path());
    // A change in the same folder that is not a picture: the folder must be read again, and this
    // file must not stop that.
    writeSynced(one->folder + "/notes.jpg", "no print");
    async::wait(gallery->refresh());
    EXPECT_FALSE(gallery->find(one->path()));

    writeSynced(folder.filePath("cache/list"), "damaged");
    gallery = make();
    async::wait(gallery->refresh());
    // 75 prints less the one removed. The bound is open upwards, so nothing is said about whether
    // notes.jpg or a copy of the lost print counts.
    EXPECT_GE(gallery->prints().size(), 74);

    QFile::remove(folder.filePath("cache/list"));
    // A folder with something in it now stands where the list file belongs, so no file can be
    // written or renamed to that path.
    QDir().mkpath(folder.filePath("cache/list/in the way"));
    EXPECT_NO_THROW(async::wait(gallery->refresh())) << "a full disk takes no list, yet the prints are known";
}

// Whatever happens to the files, the list is the one that somebody gets who reads all of them anew. KIOSK_STEPS sets
// for how long.
TEST_F(Gallery, StaysTrueOnARandomWalk) {
    const QString photos = folder.filePath("photos");
    QDir().mkdir(photos);
    QList<Event> events{booth->add("婚礼"), booth->add("派对")};
    // A fixed seed repeats the same moves in each run, so the step named in a failure can be found
    // again.
    QRandomGenerator random(15);
    const auto anyPrint = [&] {
        const GalleryItems &prints = gallery->prints();
        return prints.empty() ? QString() : prints[random.bounded(quint32(prints.size()))]->path();
    };
    // Maps each listed print by its path, so the order in which two services hold their prints
    // doesn't matter.
    const auto listed = [](const GalleryService &service) {
        QMap<QString, GalleryItem> listed;
        for (const GalleryItemRef &print : service.prints())
            if (service.isListed(*print)) listed[print->path()] = *print;
        return listed;
    };
    const int steps = qEnvironmentVariable("KIOSK_STEPS", "12").toInt();
    for (int step = 0; step < steps; ++step) {
        const quint32 move = random.bounded(10u);
        const QString print = anyPrint();
        if (move < 4 || print.isEmpty()) {
            shoot(events[random.bounded(events.size())], 1);
        } else if (move == 4) {
            async::wait(sidecars.setPrintedCount(print, random.bounded(4)));
        } else if (move == 5) { // with a file manager
            QFile::remove(print);
        } else if (move == 6) {
            // Both services meet the same broken record, and the test asks only that they agree on
            // it.
            replaceFile(photoInfoFile(print), "half a rec");
        } else if (move == 7) { // the disk is pulled, and comes back
            QDir().rename(photos, photos + "-away");
            // Refreshed while the photos are gone, so the service really sees them missing; the
            // refresh after the move has to bring them back.
            async::wait(gallery->refresh());
            QDir().rename(photos + "-away", photos);
        } else if (move == 8) { // the booth starts anew
            ASSERT_TRUE(async::finishAll(20s));
            gallery = make();
        } else {
            // One event goes and one comes, so there are two to choose from at each step. The
            // step's number keeps the new names apart.
            async::wait(booth->events.remove(events.takeFirst().id));
            events << booth->add("生日 " + QString::number(step));
        }
        async::wait(gallery->refresh());
        // It has a list file of its own and reads anew, so nothing that the tested service
        // remembers can help it to the same mistake.
        GalleryService fresh(booth->events, booth->folders, booth->composites, sidecars, history,
                             folder.filePath("cache/other"));
        async::wait(fresh.readAnew());
        ASSERT_TRUE(async::finishAll(20s));
        // The paths are compared first, since a missing print is easier to read from them than
        // from a difference between whole items.
        ASSERT_EQ(listed(*gallery).keys(), listed(fresh).keys()) << "step " << step << ", move " << move;
        ASSERT_TRUE(listed(*gallery) == listed(fresh)) << "step " << step << ", move " << move;
    }
    EXPECT_GT(gallery->prints().size(), 0u);
}

// The disk gets another path, can only be read, is full, and is well again, while guests go on.
TEST_F(Gallery, WithAPhotoDiskInTrouble) {
    if (!qEnvironmentVariableIsSet("KIOSK_OWN_MOUNTS")) GTEST_SKIP() << "the child of the next test";
    PhotoDisk disk(folder.path());
    const QList<Event> events{booth->add("婚礼"), booth->add("派对")};
    // Must follow each change of the path. The second event's prints lie on the disk and the first
    // one's do not, so trouble meets both kinds.
    const auto tellPath = [&] {
        booth->setRoot(disk.path() + "/photos");
        async::wait(booth->events.edit(events[1].id, // whose prints lie there, too
                                       [&](Event &event) { event.compositeFolder = disk.path() + "/prints"; }));
    };
    tellPath();
    QMap<BatchId, int> copies; // of each print
    QRandomGenerator random(47);
    const int steps = qEnvironmentVariable("KIOSK_STEPS", "36").toInt();
    for (int step = 0; step < steps; ++step) {
        const quint32 move = random.bounded(10u);
        const GalleryItems &prints = gallery->prints();
        if (move < 3 || prints.empty()) {
            const QString print = shoot(events[random.bounded(2)]);
            copies[GallerySidecars::readGroupReference(print).value().batch] = 0;
        } else if (move < 6) {
            const GalleryItemRef print = prints[random.bounded(quint32(prints.size()))];
            async::wait(sidecars.addPrintedCount(print->path(), 2));
            copies[print->batch] += 2;
        } else if (move == 6) {
            disk.changePath();
            tellPath();
        } else if (move == 7) {
            // Both troubles start only from a well disk, so it is never full and read-only at
            // once. On a full disk this move changes nothing, and on a read-only one the next move
            // finds no filler to remove.
            disk.setReadOnly(disk.isWell());
        } else if (move == 8) {
            // Leaves between 0 and 15 blocks free, at most 61440 bytes, so a write may fail at
            // once or halfway through a session.
            disk.isWell() ? disk.fill(random.bounded(16) * 4096) : disk.makeRoom();
        } else {
            gallery = make();
        }
        ASSERT_TRUE(async::finishAll(20s));
        // Counts that the disk couldn't take are made good once it is well, and before the refresh
        // that reads them.
        if (disk.isWell()) async::wait(sidecars.countOwed(booth->folders.photoRoots()));
        async::wait(gallery->refresh());
        QMap<BatchId, int> shown;
        for (const GalleryItemRef &print : gallery->prints()) {
            EXPECT_FALSE(shown.contains(print->batch)) << step << " " << print->path().toStdString();
            shown[print->batch] = print->printCount;
            EXPECT_EQ(photosBehind(*print, booth->folders.roots()).size(), 3) << step;
        }
        // Each print must be there even while the disk is in trouble; its count is compared only
        // when the disk is well.
        ASSERT_EQ(shown.keys(), copies.keys()) << "step " << step << ", move " << move;
        if (!disk.isWell()) continue;
        ASSERT_EQ(shown, copies) << "step " << step << ", move " << move;
    }
}

TEST(GalleryDisk, ShowsEachPrintOnceWithItsTrueCount) {
    const QString program = QCoreApplication::applicationFilePath();
    // A trial run: -r makes the user root in a namespace of its own, -m gives it its own mounts.
    // Where the system forbids this or has no unshare, the result isn't 0 and the test is skipped.
    if (QProcess::execute("unshare", {"-rm", "true"}) != 0) GTEST_SKIP() << "nobody may mount disks here";
    // The child inherits the variable, without which its only test would skip itself and still end
    // with 0. It is removed afterwards so that later tests here don't see it.
    qputenv("KIOSK_OWN_MOUNTS", "1");
    EXPECT_EQ(QProcess::execute("unshare", {"-rm", program, "--gtest_filter=Gallery.WithAPhotoDiskInTrouble"}), 0);
    qunsetenv("KIOSK_OWN_MOUNTS");
}

TEST_F(Gallery, KnowsThePhotosBehindAPrint) {
    QDir(folder.path()).mkdir("photos");
    const Event wedding = booth->add("婚礼");
    // This session takes D0001 to D0003, so the next one's four shots start at D0004. None of the
    // first may appear behind the second print, though both belong to one event.
    shoot(wedding, 3);
    const QString print = shoot(wedding, 4);
    async::wait(gallery->refresh());
    const QList<FoundPhoto> photos = photosBehind(*gallery->find(print), booth->folders.roots());
    QStringList originals;
    for (const FoundPhoto &photo : photos)
        if (photo.kind == PhotoKind::Original) originals << QFileInfo(photo.path).fileName();
    EXPECT_EQ(originals, (QStringList{"D0004.jpg", "D0005-第2张.jpg", "D0006-第3张.jpg", "D0007-第4张.jpg"}));
}

TEST(GalleryItem, IsFoundByWhatStandsOnThePrint) {
    // The rows show the rules: zeros in front don't matter, nor does the letter's case, but a part
    // of a number is no match, so "1" doesn't find D0012. A source number that differs from the
    // print's needs its letter: "h0007" finds it, "7" doesn't. The digits of a time are not joined
    // to a number.
    const struct {
        const char *title, *source, *print, *query;
        bool isFound;
    } cases[] = {{"D0012.jpg", "D0012", "D0012", "12", true},
                 {"D0012.jpg", "D0012", "D0012", "0012", true},
                 {"D0012.jpg", "D0012", "D0012", "d0012", true},
                 {"D0012.jpg", "D0012", "D0012", "1", false},
                 {"P0012.jpg", "", "", "0012", true},
                 {"P0012.jpg", "", "", "p0012", true},
                 {"a.jpg", "H0007", "12", "12", true},
                 {"a.jpg", "H0007", "12", "h0007", true},
                 {"a.jpg", "H0007", "12", "7", false},
                 {"05-01 10:30", "", "", "1030", false}};
    for (const auto &[title, source, print, query, isFound] : cases) {
        GalleryItem item;
        item.title = title;
        item.sourceNumber = source;
        item.printNumber = print;
        // The item is made by hand, so the numbers derived from its texts have to be set here as
        // well.
        item.number = digitsIn(item.title);
        item.numberInPrint = digitsIn(item.printNumber);
        EXPECT_EQ(matchesNumber(item, query), isFound) << title << " " << print << " " << query;
    }
}
