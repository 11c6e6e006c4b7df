/*
 * Puts a Booth through the troubles a disk can have, and checks where each photo lands, which
 * number it carries and what is told about it. The main root lies under "disk" in a temporary
 * folder: renaming "disk" plays a pulled drive, and a named pipe in place of a file plays one that
 * hangs. A typical test adds an event, starts a guest's group, saves into it and compares paths,
 * contents, counts and problems. A restart builds a new Booth over the same folder and preferences
 * file, so what it still knows must have been stored. The GallerySidecars tests at the end need no
 * Booth.
 */
#include "photos/gallery_sidecars.h"
#include "photos/photo_number_mark.h"
#include "photos/tests/booth.h"
#include "testing/wait.h"

#include <QBuffer>
#include <QDir>
#include <QImage>
#include <QTemporaryDir>
#include <csignal>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// The order of the members matters. The root is derived from the folder, so the folder comes
// first; and since members are destroyed in reverse, the booth is gone before the temporary folder
// under it is deleted.
struct PhotoArchiveTest : testing::Test {
    QTemporaryDir folder;
    QString root = folder.filePath("disk/photos");
    std::unique_ptr<Booth> booth;

    PhotoArchiveTest() {
        // Makes "disk" but not "photos" in it, so the root is set before its folder exists.
        QDir(folder.path()).mkdir("disk");
        restart();
        // Set once for the whole test. restart() doesn't repeat it, so a later booth has to find
        // the root in what this one stored.
        booth->setRoot(root);
    }
    // diskPatience is how long the booth waits for a disk before it turns elsewhere. Tests with a
    // hanging disk shorten it, or they would sit through the ten seconds; the others keep it long,
    // so that a busy machine doesn't look like a dead disk.
    void restart(std::chrono::milliseconds diskPatience = std::chrono::seconds(10)) {
        // The old booth must go first. Assigning the new one directly would build it while the old
        // one still lives, and two would work on the same folder and database at once.
        booth.reset();
        booth = std::make_unique<Booth>(folder.path(), "preferences.sqlite", diskPatience);
    }
    // Where photos are expected when the root can't take them. It lies beside "disk", not in it,
    // so it stays in reach while the disk is renamed away.
    QString fallback() const { return folder.filePath("晴岚映像拍摄记录"); }
};

// A file that stops everybody who opens it, as on a disk that no longer answers. At its end it answers with an error.
class HangingFile {
public:
    // Puts a named pipe at the path. Opening one for reading blocks until a writer comes, and for
    // writing until a reader comes, which is how a dead disk looks to the caller.
    explicit HangingFile(const QString &path) : path_(QFile::encodeName(path)) {
        // A write into a pipe whose reader has left raises SIGPIPE, which would end the whole test
        // program. Ignored, it becomes an ordinary write error. The setting stays on for the tests
        // that follow.
        std::signal(SIGPIPE, SIG_IGN);
        // mkfifo fails where something already exists. The file's former content is therefore
        // lost, also after the pipe has gone.
        QFile::remove(path);
        ::mkfifo(path_.constData(), 0600);
    }
    ~HangingFile() {
        // On Linux, opening a pipe for both reading and writing doesn't block, and it supplies the
        // missing end to whoever waits on either side. It must come before the unlink, while the
        // path still leads to the pipe. The close then leaves the freed readers with an end of
        // file and the writers with an error.
        const int otherEnd = ::open(path_.constData(), O_RDWR);
        ::unlink(path_.constData());
        ::close(otherEnd);
    }

private:
    QByteArray path_;
};

// A real picture, where most photos here are mere words: a print's number is read back from the
// bytes of its file, which plain text couldn't show. Different shades give different pictures.
QByteArray jpeg(int shade) {
    QByteArray bytes;
    QBuffer buffer(&bytes);
    QImage image(8, 8, QImage::Format_RGB32);
    image.fill(qRgb(shade, shade, shade));
    image.save(&buffer, "jpg");
    return bytes;
}

} // namespace

// Numbers run through the event, not through one guest. The first guest's shots 1 and 2 take D0001
// and D0002, so the next guest's first shot becomes D0003, though all three share one folder.
TEST_F(PhotoArchiveTest, AGuestsPhotosAreFoundAgainAfterARestart) {
    const Event event = booth->add("小满 的婚礼");
    const PhotoGroup guest = booth->start(event), next = booth->start(event);
    EXPECT_EQ(guest.folder, root + "/小满_的婚礼");
    EXPECT_LT(guest.batch, next.batch);
    EXPECT_EQ(booth->save(guest, "one").path, guest.folder + "/原图/D0001.jpg");
    EXPECT_EQ(booth->save(guest, "two", 2).path, guest.folder + "/原图/D0002-第2张.jpg");
    EXPECT_EQ(booth->save(next, "three").path, guest.folder + "/原图/D0003.jpg");
    // The retouched picture of shot 2 takes no number of its own but shares D0002 with its
    // original; the kind's folder tells them apart.
    const QString beauty = booth->save(guest, "pretty", 2, PhotoKind::Beauty).path;
    EXPECT_EQ(beauty, guest.folder + "/美颜图/D0002-第2张.jpg");
    // The same shot of the same batch once more replaces the file, so it isn't new and uses up no
    // number.
    EXPECT_FALSE(booth->save(guest, "two again", 2).isNew);

    restart();
    EXPECT_EQ(booth->start(event).folder, guest.folder);
    const auto found = async::wait(booth->folders.photosOf(event.id, {PhotoKind::Original, PhotoKind::Beauty}));
    // Three originals and one retouched picture; the retake has added none. The second in the list
    // is the original of shot 2, with the bytes of the retake.
    ASSERT_EQ(found.size(), 4);
    EXPECT_EQ(readFile(found[1].path), "two again");
    EXPECT_EQ(batchOfPhoto(found[1].path), guest.batch);
    EXPECT_EQ(photosOfBatch({guest.folder}, guest.batch, {PhotoKind::Original}).size(), 2);
    EXPECT_EQ(eventOfFile(beauty)->eventId, event.id);
    async::wait(booth->shots.recount());
    // Three, not four: the retouched picture is no shot of its own.
    EXPECT_EQ(booth->events.find(event.id)->shotCount, 3);
    // The recount is under way when another shot is counted. If it simply wrote down the 3 it
    // finds on disk, that shot would be lost; the result has to be 3 + 1 = 4.
    auto recounting = booth->shots.recount();
    booth->events.countShot(event.id); // a guest's photo comes meanwhile
    async::wait(std::move(recounting));
    EXPECT_EQ(booth->events.find(event.id)->shotCount, 4);
    // Clears by batch, not by folder: two files of this guest go, while the next guest's D0003 in
    // the same folder stays.
    EXPECT_EQ(async::wait(booth->archive.clear(guest, PhotoKind::Original)), 2);
    EXPECT_EQ(readFile(next.folder + "/原图/D0003.jpg"), "three");
    // Files whose names begin with a dot are listed only with QDir::Hidden; without it this check
    // would pass whatever was left behind.
    EXPECT_TRUE(QDir(guest.folder).entryList({".capture*"}, QDir::Files | QDir::Hidden).isEmpty());
}

TEST_F(PhotoArchiveTest, EveryEventNameGetsAFolderOfItsOwn) {
    // Names that would climb out of the root, name nothing, or meet in one folder: with
    // underscores for slashes and spaces, "a/b c", "a\b c" and "a_b_c" are all the same. 300 times
    // 囍 is 900 bytes in UTF-8, where usual Linux file systems allow 255 for a name. "100%1" would
    // be taken for a placeholder by a careless QString::arg.
    const QStringList names{"..",
                            ".",
                            "",
                            "   ",
                            "a/b c",
                            "a\\b c",
                            QString(300, QChar(u'囍')),
                            "🎉派对🎉",
                            "a_b_c",
                            "con\ttrol\n",
                            "../../etc",
                            "满意度100%1周年"};
    QStringList folders;
    for (const QString &name : names) {
        const Event event = booth->add(name);
        const SavedPhoto photo = booth->save(booth->start(event), name.toUtf8() + "!");
        EXPECT_EQ(readFile(photo.path), name.toUtf8() + "!");
        // The parent must be the root itself, so a name neither leads out of it, as "../../etc"
        // might, nor makes a folder within a folder.
        EXPECT_EQ(QFileInfo(photo.group.folder).path(), root) << name.toStdString();
        folders << photo.group.folder;
    }
    // removeDuplicates returns how many it took out, so 0 means that no two events share a folder.
    EXPECT_EQ(folders.removeDuplicates(), 0);
    EXPECT_EQ(booth->folders.problems(), QStringList());

    // Files of the operator's would go into the recycle bin with the event.
    QDir().mkpath(root + "/答谢宴/合同");
    replaceFile(root + "/答谢宴/合同/1.pdf", "signed");
    QDir().mkpath(root + "/彩排/原图"); // a power cut left it without a word whose it is
    const Event dinner = booth->add("答谢宴");
    const QString own = booth->start(dinner).folder;
    // The folder of that name holds something foreign, so the event doesn't adopt it but takes one
    // with its id added. The other one holds just an empty folder for originals and is adopted
    // under its plain name.
    EXPECT_EQ(own, root + "/答谢宴_" + dinner.id);
    EXPECT_EQ(booth->start(booth->add("彩排")).folder, root + "/彩排");
    restart();
    EXPECT_EQ(booth->start(dinner).folder, own);
}

// From one folder into that above it, or the other way round: the photos are the same ones.
TEST_F(PhotoArchiveTest, ARootInAnotherCountsNothingTwice) {
    const Event event = booth->add("婚礼"), deleted = booth->add("彩排");
    booth->save(booth->start(event), "one");
    booth->save(booth->start(deleted), "secret");
    // First the parent of the current root, then back into it. After the first step the old root
    // lies inside the new one, so the same files can be reached by two ways.
    for (const QString &other : {folder.filePath("disk"), root}) {
        async::wait(booth->folders.setMainRoot(other));
        booth->save(booth->start(event), "next");
    }
    async::wait(booth->events.remove(deleted.id));
    // One photo before the loop and one in each of its two turns make 3. Counted by both ways,
    // those in the inner root would appear twice.
    EXPECT_EQ(async::wait(booth->folders.countShots()).ofEvent.value(event.id), 3);
    qsizetype photos = 0;
    for (const AlbumFolder &found : async::wait(booth->folders.album({PhotoKind::Original})).folders) {
        // The deleted event's photo mustn't turn up through the other root either.
        EXPECT_EQ(found.event.eventId, event.id) << found.path.toStdString();
        photos += found.photos.size();
    }
    EXPECT_EQ(photos, 3);

    // These would mix all photos with one event's, or print them.
    for (const char *taken : {"/婚礼/原图", "/photographer_inbox"})
        EXPECT_THROW(async::wait(booth->folders.setMainRoot(root + taken)), Problem) << taken;
    // The refused roots have changed nothing: the loop above ended with this one.
    EXPECT_EQ(booth->folders.mainRoot().path, root);
}

TEST_F(PhotoArchiveTest, APulledDiskCostsNoPhoto) {
    const QTemporaryDir stick("/dev/shm/stick"); // another disk, which comes and goes as this link
    const Event early = booth->add("彩排");
    booth->start(early); // before the disk was there
    // The plain folder is kept aside, with the early event's folder already in it, to play the
    // empty mount point further down.
    QDir(folder.path()).rename("disk", "mount point");
    ASSERT_TRUE(QFile::link(stick.path(), folder.filePath("disk")));
    // The event had its folder on the plain directory. It gets one on the new disk without being
    // taken for an event whose disk has gone.
    EXPECT_EQ(booth->start(early).folder, root + "/彩排");
    EXPECT_EQ(booth->folders.problems(), QStringList());
    const Event event = booth->add("婚礼");
    const PhotoGroup guest = booth->start(event);
    booth->save(guest, "one");
    // Renames the link, not the folder it points to. The path vanishes at a stroke while the files
    // stay on the other disk.
    ASSERT_TRUE(QDir(folder.path()).rename("disk", "pulled"));
    // The group still names a folder on the pulled disk. The shot goes to the fallback and yet
    // becomes D0002, so the numbers can't depend on that disk being readable.
    const SavedPhoto second = booth->save(guest, "two", 2);
    EXPECT_EQ(second.path, fallback() + "/婚礼/原图/D0002-第2张.jpg");
    EXPECT_TRUE(booth->folders.problems().join(" ").contains(fallback()))
        << booth->folders.problems().join(" ").toStdString();
    // Saving mustn't create the missing path anew, or photos would lie where the disk belongs.
    EXPECT_FALSE(QDir(folder.filePath("disk")).exists());
    // Just one of the two photos can be reached now. A recount that trusted what it sees would
    // bring the count down to 1.
    async::wait(booth->shots.recount());
    EXPECT_EQ(booth->events.find(event.id)->shotCount, 2) << "the first photo still counts";
    auto numbering = booth->numbering.numberOfPrint({guest.folder, event.id, guest.batch}, jpeg(10));
    EXPECT_EQ(async::wait(std::move(numbering)).print->number, "D0001"); // the guest still gets a print
    EXPECT_EQ(booth->save(booth->start(event), "three").path, fallback() + "/婚礼/原图/D0003.jpg");
    EXPECT_TRUE(booth->folders.problems().join(" ").contains("磁盘可能已拔出")) << "the next guest changes nothing";

    // The mount point stays where a disk is pulled. Nothing may be hidden behind it when the disk comes back.
    QDir(folder.path()).rename("mount point", "disk");
    // "disk" exists again, but as the bare mount point. Existing isn't enough to be accepted, not
    // even for the early event, whose folder lies right there.
    EXPECT_TRUE(booth->start(event).folder.startsWith(fallback()));
    EXPECT_TRUE(booth->start(early).folder.startsWith(fallback()));
    QDir(folder.path()).rename("disk", "mount point");
    ASSERT_TRUE(QDir(folder.path()).rename("pulled", "disk"));
    // The disk is back at its path, so new guests go there again. The event's photos now lie in
    // two places, one here and two in the fallback, and are found together.
    EXPECT_EQ(booth->start(event).folder, guest.folder);
    EXPECT_EQ(booth->folders.problems(), QStringList());
    EXPECT_EQ(async::wait(booth->folders.photosOf(event.id, {PhotoKind::Original})).size(), 3);

    // The operator has taken all photos away; the disk is there.
    ASSERT_TRUE(QDir(stick.path()).rename("photos", "last year"));
    // Here the disk answers and merely lacks the "photos" folder, so that is made anew. Above,
    // "disk" itself was missing or was another one, and the booth had to keep away.
    EXPECT_EQ(booth->start(booth->add("生日")).folder, root + "/生日");
    EXPECT_EQ(booth->folders.problems(), QStringList());
}

TEST_F(PhotoArchiveTest, ADiskThatHangsHoldsUpNobody) {
    const Event event = booth->add("婚礼");
    const PhotoGroup guest = booth->start(event);
    ASSERT_EQ(guest.folder, root + "/婚礼");
    booth->save(guest, "one");
    // One second of patience instead of ten, as several steps below wait until it runs out.
    restart(std::chrono::seconds(1));
    {
        // Counts on the new booth's first save writing to this very name, made of the process id
        // and the number 1, before the photo gets its final one.
        const HangingFile photo(QStringLiteral("%1/.incoming-%2-1").arg(guest.folder).arg(::getpid()));
        const SavedPhoto second = booth->save(guest, "two", 2);
        EXPECT_EQ(second.path, fallback() + "/婚礼/原图/D0002-第2张.jpg");
        EXPECT_TRUE(booth->folders.problems().join(" ").contains("磁盘没有响应"))
            << booth->folders.problems().join(" ").toStdString();

        // The batch's record hangs as well, so the first photo's number has to be known from
        // somewhere else.
        const HangingFile record(batchRecordFile(guest.folder, guest.batch));
        auto numbering = booth->numbering.numberOfPrint({guest.folder, event.id, guest.batch}, jpeg(10));
        EXPECT_EQ(async::wait(std::move(numbering)).print->number, "D0001");

        const HangingFile manifest(guest.folder + "/event.json");
        EXPECT_EQ(booth->start(event).folder, fallback() + "/婚礼");
        // The job of the first call may still be stuck at the pipe. A second call that had to line
        // up behind it would never come back.
        EXPECT_EQ(booth->start(event).folder, fallback() + "/婚礼"); // nor does the queue before it
    }
    // The pipes have ended with the block above, so the stuck jobs get their errors and can
    // finish. Inside the block this would run into its limit.
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
    EXPECT_EQ(booth->events.find(event.id)->shotCount, 1); // the second photo, and not twice
}

// It lives for some seconds only after its end.
TEST_F(PhotoArchiveTest, AProgramThatEndsWaitsForNoDiskThatHangs) {
    // With five minutes of patience, the save below can't turn to the fallback because time ran
    // out; the end of the program has to cause it.
    restart(std::chrono::minutes(5));
    const PhotoGroup guest = booth->start(booth->add("婚礼"));
    {
        const HangingFile photo(QStringLiteral("%1/.incoming-%2-1").arg(guest.folder).arg(::getpid()));
        const async::Shared<SavedPhoto> saving(booth->archive.save(guest, {.content = "one"}));
        // quit() does nothing before the event loop runs. The timer calls it from within the loop,
        // so exec() starts, announces the end and returns.
        QTimer::singleShot(0, qApp, &QCoreApplication::quit);
        QCoreApplication::exec();
        ASSERT_TRUE(waitFor([&] { return saving.future().isFinished(); }));
        EXPECT_EQ(saving.future().result().path, fallback() + "/婚礼/原图/D0001.jpg");
    }
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
}

// The patience is one millisecond, yet 20 MB must still arrive in the guest's own folder: the time
// allowed has to grow with the size of the file.
TEST_F(PhotoArchiveTest, ALongVideoHasTheTimeThatASlowDiskNeeds) {
    const PhotoGroup guest = booth->start(booth->add("婚礼"));
    restart(std::chrono::milliseconds(1));
    const NewPhoto video{.content = QByteArray(20'000'000, 'x'), .kind = PhotoKind::Videos, .extension = ".mp4"};
    EXPECT_EQ(async::wait(booth->archive.save(guest, video)).group.folder, guest.folder);
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(30)));
}

TEST_F(PhotoArchiveTest, ADiskThatWakesUpSlowlyGetsTheEventsNextGuests) {
    const PhotoGroup other = booth->start(booth->add("生日"));
    const Event event = booth->add("婚礼");
    restart(std::chrono::milliseconds(200));
    {
        // Another event's manifest hangs, not this one's. Finding a folder for a new event is held
        // up by it all the same, so the guest goes to the fallback.
        const HangingFile manifest(other.folder + "/event.json");
        const PhotoGroup guest = booth->start(event);
        EXPECT_EQ(guest.folder, fallback() + "/婚礼");
        booth->save(guest, "one");
        const auto isFound = [&] {
            return async::wait(booth->folders.photosOf(event.id, {PhotoKind::Original})).size() == 1;
        };
        EXPECT_TRUE(waitFor(isFound)) << "though the other disk doesn't answer";
    }
    restart();
    // Having a folder in the fallback doesn't tie the event to it: once the disk answers, the next
    // guest goes to the main root, and no problem is left over.
    EXPECT_EQ(booth->start(event).folder, root + "/婚礼");
    EXPECT_EQ(booth->folders.problems(), QStringList());
}

TEST_F(PhotoArchiveTest, APrintIsTheSameOneWhereverItsPhotosLie) {
    const PhotoGroup guest = booth->start(booth->add("婚礼"));
    const NewComposite composite{
        .content = jpeg(10), .eventId = guest.event.eventId, .folder = guest.folder, .batch = guest.batch};
    const QString print = async::wait(booth->composites.save(composite));
    const auto number = numberOfPrint(print);
    ASSERT_TRUE(number && !number->id.isEmpty());
    // Moves the photos away while the print stays readable at its own path. Its id must come from
    // the print, not from the place of its photos.
    ASSERT_TRUE(QDir().rename(root, root + " at another path"));
    EXPECT_EQ(numberOfPrint(print), number) << "or its printed copies would count as another photo's";
}

TEST_F(PhotoArchiveTest, ADiskThatHangsGetsNoSecondPrintAndLosesNone) {
    const Event event = booth->add("婚礼");
    async::wait(
        booth->events.edit(event.id, [this](Event &event) { event.compositeFolder = folder.filePath("disk/prints"); }));
    const PhotoGroup guest = booth->start(event);
    const QString photo = booth->save(guest, "pretty", 1, PhotoKind::Beauty).path;
    const NewComposite print{.content = jpeg(10), .eventId = event.id, .folder = guest.folder, .batch = guest.batch};
    const QString first = async::wait(booth->composites.save(print));
    ASSERT_TRUE(first.startsWith(folder.filePath("disk/prints")));
    restart(std::chrono::milliseconds(200));
    QString second;
    {
        // The event's folder for prints hangs, so the same print made again goes to the booth's
        // own "composites" folder.
        const HangingFile manifest(QFileInfo(first).path() + "/event.json");
        second = async::wait(booth->composites.save(print));
        EXPECT_TRUE(second.startsWith(folder.filePath("composites"))) << second.toStdString();

        // With the batch's record and the photo's info out of reach, nothing shows what belongs to
        // the guest. Both removals must then delete nothing rather than guess, hence the 0.
        const HangingFile record(batchRecordFile(guest.folder, guest.batch)), info(photoInfoFile(photo));
        async::wait(booth->composites.removeBatchComposites(guest, {}));
        EXPECT_EQ(async::wait(booth->archive.clear(guest, PhotoKind::Beauty)), 0);
        // Clears the prints folder, so that a late copy from the save that hung would show up
        // there. Once all jobs have ended, the list may hold the second print and no other.
        QFile::remove(first);
    }
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
    EXPECT_EQ(async::wait(booth->composites.compositesOf(event.id)), QStringList{second});
    EXPECT_EQ(readFile(photo), "pretty");
}

TEST_F(PhotoArchiveTest, AGuestWhoseBatchCantBeNotedGoesElsewhere) {
    const Event event = booth->add("婚礼");
    const PhotoGroup first = booth->start(event);
    ASSERT_TRUE(QDir(first.folder + "/.batches").removeRecursively());
    // A plain file under the folder's name makes every attempt to write a batch record fail, for
    // the root user too. A guest whose batch couldn't be recorded there gets a folder in the
    // fallback.
    replaceFile(first.folder + "/.batches", "a file where the folder should be");
    const PhotoGroup next = booth->start(event);
    EXPECT_TRUE(next.folder.startsWith(fallback())) << next.folder.toStdString();
    EXPECT_TRUE(booth->folders.problems().join(" ").contains(fallback()));
}

// A rejected shot may still be on its way to a slow disk when the one that replaces it comes.
TEST_F(PhotoArchiveTest, OfTwoShotsInOnePlaceTheLaterStays) {
    const PhotoGroup guest = booth->start(booth->add("婚礼"));
    // Both are shot 1 of one batch, so they aim at the same path. 50 MB take far longer to write
    // than four bytes: side by side, the small one would be done first and then be replaced by the
    // rejected one.
    auto rejected = booth->archive.save(guest, {.content = QByteArray(50'000'000, 'x')});
    auto kept = booth->archive.save(guest, {.content = "kept"});
    const SavedPhoto photo = async::wait(std::move(kept));
    async::wait(std::move(rejected));
    EXPECT_EQ(readFile(photo.path), "kept");
    // Two saves in one place are one shot.
    EXPECT_EQ(booth->events.find(guest.event.eventId)->shotCount, 1);
}

TEST_F(PhotoArchiveTest, AFullDiskCostsNoPhoto) {
    const PhotoGroup guest = booth->start(booth->add("婚礼"));
    // /dev/full can be opened but answers each write with "no space left". Linked under the name
    // of the save's first temporary file, it plays a full disk.
    QFile::link("/dev/full", QStringLiteral("%1/.incoming-%2-1").arg(guest.folder).arg(::getpid()));
    const SavedPhoto photo = booth->save(guest, "one");
    EXPECT_TRUE(photo.path.startsWith(fallback()));
    EXPECT_EQ(readFile(photo.path), "one");
    EXPECT_TRUE(booth->folders.problems().join(" ").contains("磁盘已满"))
        << booth->folders.problems().join(" ").toStdString();

    ASSERT_TRUE(QDir(guest.folder + "/原图/.photo-info").removeRecursively());
    replaceFile(guest.folder + "/原图/.photo-info", "a file where the folder should be"); // no room for its record
    // The photo itself would fit, but not its info. It isn't left there without one; both go to
    // the fallback, and the unfinished file is cleaned up.
    EXPECT_TRUE(booth->save(guest, "two", 2).path.startsWith(fallback()));
    EXPECT_EQ(QDir(guest.folder).entryList({".incoming-*"}, QDir::Files | QDir::Hidden), QStringList());
}

TEST_F(PhotoArchiveTest, WithoutAnyPlaceTheOperatorHearsIt) {
    const Event event = booth->add("婚礼");
    // Nobody can make folders under /proc, not even the root user, and a plain file blocks the
    // fallback. With no place left, start() has to throw instead of returning a group without a
    // folder.
    booth->setRoot("/proc/photos");
    replaceFile(fallback(), "a file where the folder should be");
    try {
        booth->start(event);
        FAIL();
    } catch (const std::exception &error) {
        EXPECT_TRUE(QString(error.what()).startsWith("没有可写的拍摄目录")) << error.what();
    }
}

// A delivery keeps its id, its numbers and its facts, wherever it has to go.
TEST_F(PhotoArchiveTest, APhotographersBatchIsKnownAsSuchFromTheFirstMoment) {
    const Event event = booth->add("婚礼");
    const BatchId batch = photoIdFor("delivery 1");
    // Opens the group under a given batch id, where start() makes a new batch for each guest.
    // Calling it again therefore continues the same delivery.
    const auto open = [&] {
        return async::wait(booth->archive.openGroup({event.id, event.name}, batch, PhotoSource::Photographer));
    };
    const PhotoGroup delivery = open();
    const QString first = booth->save(delivery, "one").path;
    // A photographer's photos are numbered with P, where the booth's own shots have D.
    EXPECT_EQ(first, delivery.folder + "/原图/P0001.jpg");
    restart();
    EXPECT_EQ(open().folder, delivery.folder);
    EXPECT_EQ(booth->save(open(), "one again").path, first);

    QDir(folder.path()).rename("disk", "pulled");
    EXPECT_EQ(booth->save(delivery, "two", 2).path, fallback() + "/婚礼/原图/P0002-第2张.jpg");
    // The delivery still names its folder on the pulled disk. The facts have to reach the record
    // in the fallback, where the second photo went.
    async::wait(booth->archive.addFacts(delivery, {{"source", "photographer"}}));
    EXPECT_EQ(readBatchRecord(fallback() + "/婚礼", batch)->text("source"), "photographer");
    EXPECT_EQ(open().folder, fallback() + "/婚礼");
}

TEST_F(PhotoArchiveTest, APrintThatIsMadeAnewReplacesTheOldOneOnEveryDisk) {
    struct : UploadSink {
        int removed = 0;
        void add(const SavedPhoto &) override {}
        void remove(const BatchId &, const QString &) override { ++removed; }
    } cloud;
    booth->archive.setUploadSink(&cloud);
    const PhotoGroup guest = booth->start(booth->add("婚礼"));
    const QString kind = guest.folder + "/合成图";
    const QString first = booth->save(guest, "first", 1, PhotoKind::Composed).path;
    ASSERT_TRUE(QDir().rename(kind, kind + ".away"));
    // Blocks just the folder of this one kind. The rest of the event's folder still works, yet the
    // print has to go to the fallback.
    replaceFile(kind, "a file where the folder should be");
    const SavedPhoto second = booth->save(guest, "second", 1, PhotoKind::Composed);
    ASSERT_TRUE(second.path.startsWith(fallback()));
    QFile::remove(kind);
    ASSERT_TRUE(QDir().rename(kind + ".away", kind));
    for (const PhotoGroup &known : {guest, second.group}) // as the session knew it before, and knows it since
        EXPECT_EQ(booth->archive.placesOf(known).size(), 2);
    // The last argument names the files to keep. Called with the fallback's group, it must still
    // find the first print on the main disk; the call after the third print checks the opposite
    // direction.
    EXPECT_EQ(async::wait(booth->archive.clear(second.group, PhotoKind::Composed, {second.path})), 1);
    EXPECT_FALSE(QFile::exists(first));
    const QString third = booth->save(guest, "third", 1, PhotoKind::Composed).path;
    EXPECT_EQ(async::wait(booth->archive.clear(guest, PhotoKind::Composed, {third})), 1);
    EXPECT_FALSE(QFile::exists(second.path));
    EXPECT_EQ(readFile(third), "third");
    // Two local copies were removed, but each time a newer print had taken their place. Telling
    // the cloud to remove them would take away the one that counts.
    EXPECT_EQ(cloud.removed, 0); // it has one place there
}

TEST_F(PhotoArchiveTest, TellsWhatCameAndWhatWent) {
    QStringList told;
    const auto name = [](const QString &path) { return QFileInfo(path).fileName(); };
    // "+" stands for a new photo and "~" for one that replaced an earlier one, so the list shows
    // both the order of the signals and what they said.
    QObject::connect(&booth->archive, &PhotoArchive::photoSaved,
                     [&](const SavedPhoto &photo) { told << (photo.isNew ? "+" : "~") + name(photo.path); });
    QObject::connect(&booth->archive, &PhotoArchive::photoRemoved,
                     [&](const PhotoGroup &, const FoundPhoto &photo) { told << "-" + name(photo.path); });
    QObject::connect(&booth->composites, &CompositeStore::compositeRemoved,
                     [&](const QString &, const QString &path) { told << "-print " + name(path); });
    const Event event = booth->add("婚礼");
    const PhotoGroup guest = booth->start(event);
    booth->save(guest, "one", 1, PhotoKind::Beauty);
    booth->save(guest, "one again", 1, PhotoKind::Beauty);
    async::wait(booth->archive.clear(guest, PhotoKind::Beauty));
    async::wait(booth->composites.save(
        {.content = jpeg(10), .eventId = event.id, .folder = guest.folder, .batch = guest.batch}));
    async::wait(booth->composites.removeBatchComposites(guest, {}));
    EXPECT_EQ(told, (QStringList{"+D0001.jpg", "~D0001.jpg", "-D0001.jpg", "-print D0001.jpg"}));
}

// A file that can't be opened for a moment is no damaged one.
TEST_F(PhotoArchiveTest, ARecordOutOfReachKeepsItsNumbers) {
    const Event event = booth->add("婚礼");
    const PhotoGroup guest = booth->start(event);
    const QString first = booth->save(guest, "one").path, record = batchRecordFile(guest.folder, guest.batch);
    ASSERT_TRUE(QFile::rename(record, record + ".away"));
    ASSERT_TRUE(QDir().mkdir(record)); // which nobody can read as a file, not even the root user
    // The record can't be read at this moment, and the shot still becomes D0002 instead of
    // starting again at D0001.
    EXPECT_EQ(booth->save(guest, "two", 2).path, guest.folder + "/原图/D0002-第2张.jpg");
    ASSERT_TRUE(QDir().rmdir(record));
    ASSERT_TRUE(QFile::rename(record + ".away", record));
    booth->save(guest, "three", 3);
    // Had the unreadable record been taken for an empty one and written anew, shot 1 would have
    // lost its number here. The second photo is found too, though the record was away when it was
    // saved.
    EXPECT_EQ(readBatchRecord(guest.folder, guest.batch)->sourceNumber(1), "D0001");
    EXPECT_EQ(photosOfBatch({guest.folder}, guest.batch, {PhotoKind::Original}).size(), 3);
    EXPECT_EQ(readFile(first), "one");
}

TEST_F(PhotoArchiveTest, DamagedRecordsCostNoPhotoAndNoNumber) {
    const Event event = booth->add("婚礼");
    const PhotoGroup guest = booth->start(event);
    const QString first = booth->save(guest, "one").path;
    // An opening brace alone is no valid JSON. Unlike a record that is out of reach, this one
    // stays broken, and the numbers must come from elsewhere.
    replaceFile(batchRecordFile(guest.folder, guest.batch), "{");
    EXPECT_EQ(booth->save(guest, "two", 2).path, guest.folder + "/原图/D0002-第2张.jpg");
    EXPECT_EQ(booth->save(guest, "one again").path, first);
    EXPECT_EQ(photosOfBatch({guest.folder}, guest.batch, {PhotoKind::Original}).size(), 2);

    // All knowledge of the numbers is gone: a new guest's photo must not replace the old one.
    booth.reset();
    // Takes away the stored numbers and, with the disk, the files they could be read from. The
    // count must then start again, and D0001 is given a second time.
    QDir(folder.filePath("photo_numbers")).removeRecursively();
    QDir(folder.path()).rename("disk", "pulled");
    restart();
    PhotoGroup next = booth->start(event);
    next.batch = "20200101_000000"; // a restart takes longer than this one: it may still be the first guest's second
    EXPECT_EQ(booth->save(next, "three").path, fallback() + "/婚礼/原图/D0001.jpg");
    QDir(folder.path()).rename("pulled", "disk");
    const SavedPhoto late = booth->save({next.event, guest.folder, next.batch}, "four");
    // With the disk back, D0001 is taken there by the first guest. The photo gets a name made of
    // its batch, kind and shot instead, and the old file keeps its content.
    EXPECT_EQ(late.path, guest.folder + "/原图/20200101_000000_original_01.jpg");
    EXPECT_EQ(readFile(first), "one again");

    replaceFile(guest.folder + "/event.json", "{");
    EXPECT_EQ(readFile(booth->save(next, "five", 2).path), "five");
}

TEST_F(PhotoArchiveTest, TellsTheCloudWhatComesAndGoes) {
    struct : UploadSink {
        QStringList paths;
        // Notes the last part of the folder's path, which is the name of the photo's kind.
        void add(const SavedPhoto &photo) override { paths << QFileInfo(photo.path).path().section('/', -1); }
        void remove(const BatchId &, const QString &path) override { removed << path; }
        QStringList removed;
    } cloud;
    booth->archive.setUploadSink(&cloud);
    const PhotoGroup guest = booth->start(booth->add("婚礼"));
    const QString print = booth->save(guest, "b", 1, PhotoKind::Composed).path;
    booth->save(guest, "c");
    EXPECT_EQ(cloud.paths, QStringList({"合成图", "原图"}));
    async::wait(booth->archive.clear(guest, PhotoKind::Composed));
    // Nothing was kept in its place, so this removal does reach the cloud, with the full path of
    // the file.
    EXPECT_EQ(cloud.removed, QStringList{print});
}

TEST_F(PhotoArchiveTest, PrintsCarryTheNumberOfTheirPhotos) {
    const Event event = booth->add("婚礼");
    const PhotoGroup guest = booth->start(event);
    const QString photo = booth->save(guest, "one").path;
    NewComposite print{
        .content = jpeg(10), .eventId = event.id, .templateId = "t1", .folder = guest.folder, .batch = guest.batch};
    const QString first = async::wait(booth->composites.save(print));
    EXPECT_EQ(QFileInfo(first).fileName(), "D0001.jpg");
    // The number is in the picture's own bytes, not just in its name, so it survives renaming and
    // copying.
    EXPECT_EQ(readPhotoNumber(readFile(first))->number, "D0001");
    EXPECT_EQ(readPhotoInfo(first)->groupFolder, guest.folder);

    // Another variant of the same template and batch is a print of its own: it lies beside the
    // first instead of replacing it.
    print.variant = "ai";
    print.content = readFile(first); // already carries its number
    const QString second = async::wait(booth->composites.save(print));
    EXPECT_EQ(async::wait(booth->composites.compositesOf(event.id)).size(), 2);
    async::wait(booth->composites.removeBatchComposites(guest, {second}));
    EXPECT_EQ(async::wait(booth->composites.compositesOf(event.id)), QStringList{second});

    // Without a batch, and twice the same import.
    const NewComposite import{.content = jpeg(20), .eventId = event.id, .identityKey = "k"};
    const QString third = async::wait(booth->composites.save(import));
    EXPECT_EQ(QFileInfo(third).fileName(), "H0001.jpg");
    EXPECT_EQ(async::wait(booth->composites.save(import)), third);

    // Its number is lost and given again: the old print stays.
    booth.reset();
    // With the stored numbers deleted and the print hidden, nothing tells that H0001 is in use, so
    // another picture gets it. When the old print returns, the new one has to find another path.
    QDir(folder.filePath("photo_numbers")).removeRecursively();
    const QByteArray before = readFile(third);
    QFile::rename(third, folder.filePath("hidden"));
    restart();
    auto numbering = booth->numbering.numberOfPicture(jpeg(30), event.id);
    EXPECT_EQ(async::wait(std::move(numbering)).number, "H0001");
    QFile::rename(folder.filePath("hidden"), third);
    EXPECT_NE(async::wait(booth->composites.save({.content = jpeg(30), .eventId = event.id})), third);
    EXPECT_EQ(readFile(third), before);

    // A picture that belongs to another event keeps its number to itself.
    const Event other = booth->add("生日");
    EXPECT_EQ(
        QFileInfo(async::wait(booth->composites.save({.content = readFile(third), .eventId = other.id}))).fileName(),
        "H0001.jpg");
    // The same print was accepted a moment ago with its default extension; in capitals the
    // extension is refused.
    print.extension = ".JPG";
    EXPECT_THROW(async::wait(booth->composites.save(print)), std::runtime_error);
}

TEST_F(PhotoArchiveTest, PrintsSurviveWithoutTheirFolder) {
    const Event event = booth->add("婚礼");
    // A folder that can't be made, as nobody can create one under /proc. The print goes to the
    // "composites" folder, and the operator is told.
    async::wait(booth->events.edit(event.id, [](Event &present) { present.compositeFolder = "/proc/prints"; }));
    const QString path = async::wait(booth->composites.save({.content = jpeg(10), .eventId = event.id}));
    EXPECT_TRUE(path.startsWith(folder.filePath("composites")));
    EXPECT_TRUE(booth->folders.problems().join(" ").contains("composites"));
    EXPECT_EQ(async::wait(booth->composites.compositesOf(event.id)), QStringList{path});
}

TEST(GallerySidecars, CountsAtTheNextStartWhatNoDiskTook) {
    const QTemporaryDir folder;
    const QString photo = folder.filePath("disk/H0001.jpg");
    PreferencesStore preferences(folder.filePath("preferences.sqlite"));
    GallerySidecars before(preferences);
    // The folder "disk" doesn't exist yet, so no file can take the count. The copies, 2 + 2, are
    // kept in the preferences as owed.
    async::wait(before.addPrintedCount(photo, 2));
    async::wait(before.addPrintedCount(photo, 2));
    QDir(folder.path()).mkdir("disk");
    // The first start writes the 4 that are owed. The second must find nothing owed any more, or
    // the file would say 8.
    for (int start = 0; start < 2; ++start) {
        GallerySidecars sidecars(preferences);
        async::wait(sidecars.countOwed());
        EXPECT_EQ(readFile(photo + ".printed"), "4");
    }
}

TEST(GallerySidecars, CountsEveryCopy) {
    const QTemporaryDir folder;
    const QString photo = folder.filePath("H0001.jpg");
    PreferencesStore preferences(folder.filePath("preferences.sqlite"));
    GallerySidecars sidecars(preferences);
    // Both are started before either is waited for. Waiting for the second alone must show 2 + 1 =
    // 3, so the two run in order and neither overwrites the other's sum.
    auto first = sidecars.addPrintedCount(photo, 2), second = sidecars.addPrintedCount(photo, 1);
    async::wait(std::move(second));
    EXPECT_EQ(readFile(photo + ".printed"), "3");
    // Space around the number is ignored, so 5 + 1 = 6. Text that is no number counts as nothing,
    // so the next copy makes it 1.
    replaceFile(photo + ".printed", " 5\n");
    async::wait(sidecars.addPrintedCount(photo, 1));
    EXPECT_EQ(readFile(photo + ".printed"), "6");
    replaceFile(photo + ".printed", "x");
    async::wait(sidecars.addPrintedCount(photo, 1));
    EXPECT_EQ(readFile(photo + ".printed"), "1");
    // A count of zero is stored as no file at all.
    async::wait(sidecars.setPrintedCount(photo, 0));
    EXPECT_FALSE(QFile::exists(photo + ".printed"));

    EXPECT_FALSE(GallerySidecars::readGroupReference(photo));
    GallerySidecars::writeGroupReference(photo, {"/folder", ""});
    EXPECT_FALSE(GallerySidecars::readGroupReference(photo)); // without a batch it matches none
    const PrintReference reference{"evt-1", "pho_1", "p", "P0001", ""};
    GallerySidecars::writePrintReference(photo, reference);
    EXPECT_EQ(GallerySidecars::readPrintReference(photo), reference);
}
