/*
 * Follows photos through a booth that lives in a temporary folder, from their arrival to the order
 * at the printer. They enter through ingest.take(), called by the test or by the watcher of the
 * inbox; ingest stores a job document, and the pipeline then carries the job through its phases on
 * its own. The tests therefore poll with waitFor until a phase or file shows up, and only then
 * compare ordered copies, kept originals and messages. Destroying the booth and building it again
 * on the same folder stands for a restart, so what must survive has to be on disk by then. Reading
 * a photo to its end and choosing a template are tested without a booth.
 */
#include "base/files.h"
#include "gallery/photos_behind.h"
#include "photographer/tests/photographer_booth.h"
#include "photographer/whole_photo.h"
#include "photos/photo_number_mark.h"
#include "photos/photo_search.h"
#include "pictures/photo_codec.h"
#include "testing/clock.h"
#include "testing/wait.h"

#include <QBuffer>
#include <QPainter>
#include <QTest>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/stat.h>

using namespace std::chrono_literals;

namespace {

// The same arguments give the same bytes, so tests call this again to compare contents, or to work
// out an id that contains the file's size. The hue and the drawn number keep different photos
// apart.
QByteArray photo(int number, QSize size = {900, 600}, const char *format = "JPG") {
    QImage picture(size, QImage::Format_RGB32);
    picture.fill(QColor::fromHsv(number * 67 % 360, 130, 220));
    QPainter(&picture).drawText(QRect({}, size), Qt::AlignCenter, QString::number(number));
    QBuffer buffer;
    buffer.open(QBuffer::WriteOnly);
    picture.save(&buffer, format);
    return buffer.data();
}

struct PhotographerTest : testing::Test {
    QTemporaryDir folder;
    // Optional, so that a test can close the booth with reset() and open it again with emplace()
    // on the same folder. It is declared after folder and so is destroyed before the folder is
    // removed.
    std::optional<PhotographerBooth> booth{std::in_place, folder.path()};
    Event party = booth->addParty();
    const QString inbox = booth->watcher.inbox();

    // Writes straight to the final path, so a running watcher may meet the file half written. The
    // file is closed on return, and the path lets the caller wait until the booth has moved it
    // away.
    QString put(const QString &name, const QByteArray &content) {
        const QString path = inbox + "/" + name;
        QDir().mkpath(QFileInfo(path).path());
        QFile file(path);
        EXPECT_TRUE(file.open(QFile::WriteOnly));
        file.write(content);
        return path;
    }
    // Looks in whatever event party holds at the moment. Tests that assign a new party ask about
    // the new one from then on.
    bool isDone(const QString &id) { return booth->job(party, id).phase == JobPhase::Done; }

    // All originals that the event holds, as they came.
    QList<QByteArray> originals() {
        QList<QByteArray> found;
        for (const FoundPhoto &photo : async::wait(booth->booth.folders.photosOf(party.id, {PhotoKind::Original})))
            found << readFile(photo.path);
        return found;
    }
    // The file lies outside the inbox, so nothing happens until the test calls take(). Its name
    // joins id and number: "phone-1" with 1 is phone-11.jpg and with 2 phone-12.jpg, so two
    // uploads of one id don't overwrite each other.
    PhotographerJob upload(const QString &id, int number, int copies = 1) {
        PhotographerJob job;
        job.id = id;
        job.eventId = party.id;
        job.source = PhotographerSource::Lan;
        job.printCount = copies;
        job.receivedAt = QDateTime::currentDateTime();
        job.photos = {folder.filePath(id + QString::number(number) + ".jpg")};
        replaceFile(job.photos.first(), photo(number));
        return job;
    }
};

} // namespace

TEST(WholePhoto, IsReadToItsEnd) {
    for (const char *format : {"JPG", "PNG"}) {
        const QByteArray whole = photo(1, {1500, 1000}, format);
        EXPECT_NO_THROW(checkWhole(whole)) << format;
        QByteArray reserved = whole; // Windows gives a copy its full length first
        // The replaced range reaches past the end and is clipped there. The result has the full
        // length, with zeros for its second half, so comparing sizes couldn't tell it from a whole
        // file.
        reserved.replace(whole.size() / 2, whole.size(), QByteArray(whole.size() - whole.size() / 2, '\0'));
        EXPECT_THROW(checkWhole(reserved), Problem) << format;
        EXPECT_THROW(checkWhole(whole.first(whole.size() * 9 / 10)), Problem) << format;
    }
    EXPECT_NO_THROW(checkWhole(photo(1) + QByteArray(5000, '\0'))); // cameras fill up their files
    // "ftyp" with 16 bytes, and "mdat" with 4096
    const QByteArray film =
        QByteArray::fromHex("00000010 66747970 6d703432 00000000 00001000 6d646174") + QByteArray(4088, 'f');
    EXPECT_NO_THROW(checkWhole(photo(1) + film + "SEFHk")); // phones put one behind the picture, and more behind that
    // The film has 16 + 4096 = 4112 bytes, 8 of the latter being the box's own header. Cut to
    // 3000, the second box promises 1112 bytes more than there are, although the picture in front
    // is whole.
    EXPECT_THROW(checkWhole(photo(1) + film.first(3000)), Problem);
}

TEST_F(PhotographerTest, WhatIsCopiedIntoTheInboxPrintsAsOftenAsAsked) {
    async::wait(booth->watcher.start());
    put("cut.jpg", photo(1).first(4000));
    put("DCIM/.thumbnails/1001.jpg", photo(2, {300, 200})); // as phones keep them
    const QByteArray upright = photo(2, {600, 900});
    put("IMG_0002.JPG", upright);
    // The manifest arrives before its photos and names one that comes much later. Each of the
    // three becomes a job of its own, named by the manifest's id and the file's base name, and
    // each prints twice.
    put("card/manifest.json", R"({"id": "card7", "printCount": 2, "photos": ["a.jpg", "b.png", "late.jpg"]})");
    put("card/a.jpg", photo(3));
    put("card/b.png", photo(4, {900, 600}, "PNG"));
    // The path points out of the folder, but the photo that is found is pair/c.jpg, so just the
    // file name counts. As the single photo in its manifest it gets the bare id. With a printCount
    // of 0 it is finished without a print.
    put("pair/manifest.json", R"({"id": "pair", "printCount": 0, "photos": ["../c.jpg"]})");
    put("pair/c.jpg", photo(5));
    // A photo without a manifest is named by its file name, with the dot turned into an
    // underscore, and by its size in bytes.
    const QString loose = "sd_IMG_0002_JPG_" + QString::number(upright.size());
    ASSERT_TRUE(waitFor([&] { return isDone(loose) && isDone("card7-a") && isDone("card7-b") && isDone("pair"); }));
    EXPECT_TRUE(QFile::exists(inbox + "/card/manifest.json")); // one photo is still to come
    put("card/late.jpg", photo(6));
    ASSERT_TRUE(waitFor([&] { return isDone("card7-late") && !QFile::exists(inbox + "/card"); }));

    EXPECT_EQ(booth->ordered(loose), 1);
    for (const char *id : {"card7-a", "card7-b", "card7-late"})
        EXPECT_EQ(booth->ordered(id), 2) << id;
    EXPECT_EQ(booth->ordered("pair"), 0);
    const QList<QByteArray> kept = originals();
    // The loose photo, three from the card and one from the pair. Neither the cut file nor the
    // thumbnail has been taken.
    EXPECT_EQ(kept.size(), 5);
    for (const QByteArray &one : {upright, photo(3), photo(4, {900, 600}, "PNG"), photo(5), photo(6)})
        EXPECT_TRUE(kept.contains(one));

    const JobDocument job = booth->job(party, loose);
    EXPECT_EQ(job.design["orientation"].toString(), "portrait");
    // The pair's photo gets its composite too, though no copy of it was ordered.
    EXPECT_EQ(async::wait(booth->booth.composites.compositesOf(party.id)).size(), 5);
    const auto orders = [&] { return booth->history.history().records().size(); };
    const auto before = orders();
    put("cut.jpg", photo(1)); // the copy goes on, and the booth may be looking just now
    EXPECT_TRUE(waitFor([&] { return orders() == before + 1 && originals().contains(photo(1)); }));
}

TEST_F(PhotographerTest, TheSamePhotoAgainIsTheSameJob) {
    const PhotographerJob job = upload("phone-1", 1), other = upload("phone-1", 2);
    // Both calls are started before either is waited for, so the second comes while the first may
    // still be storing the job. Both must end with the same photo number.
    async::Shared<JobDocument> first(booth->ingest.take(job)), second(booth->ingest.take(job));
    ASSERT_TRUE(waitFor([&] { return first.future().isFinished() && second.future().isFinished(); }));
    const JobDocument document = first.future().result();
    EXPECT_EQ(document.photoNumber, second.future().result().photoNumber);
    EXPECT_FALSE(document.photoNumber.isEmpty());
    EXPECT_THROW(async::wait(booth->ingest.take(other)), Problem);
    ASSERT_TRUE(waitFor([&] { return isDone("phone-1"); }));
    const QString kept = booth->jobs.folderOf(jobKey(party.id, "phone-1")), jobs = folder.filePath("photographer_jobs");
    const auto pictures = [&] { return QDir(kept).entryList({"*.jpg"}, QDir::Files); };
    // Room is reported as short at every call, so what gets removed depends on the files alone.
    const auto isShort = [] { return true; };
    removeOldPictures(jobs, isShort);
    EXPECT_EQ(pictures().size(), 3); // the album's own files: this gives no room
    for (const QString &name : pictures())
        replaceFile(kept + "/" + name, readFile(kept + "/" + name)); // as if the album lay on another disk
    removeOldPictures(jobs, isShort);
    EXPECT_TRUE(pictures().isEmpty());
    // The job's pictures are gone now, yet the same photo is still recognised without a second
    // print, and another one under its id is still refused. The comparison can't depend on the
    // stored pictures.
    async::wait(booth->ingest.take(job));
    EXPECT_THROW(async::wait(booth->ingest.take(other)), Problem);
    EXPECT_EQ(booth->ordered("phone-1"), 1);

    // A reprint has to bring the photo of the job it names. The one with another picture is
    // refused before it leaves a folder behind; the right one prints its three copies from the
    // existing composite, so the album still holds one.
    PhotographerJob wrong = upload("phone-3", 2), reprint = upload("phone-2", 1, 3);
    wrong.reprintOf = reprint.reprintOf = "phone-1";
    EXPECT_THROW(async::wait(booth->ingest.take(wrong)), Problem);
    EXPECT_FALSE(QFile::exists(booth->jobs.folderOf(jobKey(party.id, "phone-3"))));
    async::wait(booth->ingest.take(reprint));
    ASSERT_TRUE(waitFor([&] { return isDone("phone-2"); }));
    EXPECT_EQ(booth->ordered("phone-2"), 3);
    EXPECT_EQ(async::wait(booth->booth.composites.compositesOf(party.id)).size(), 1);
}

TEST_F(PhotographerTest, TheSamePhotoIsKnownOnAnotherComputer) {
    PhotographerJob job = upload("phone-1", 1);
    async::wait(booth->ingest.take(job));
    ASSERT_TRUE(waitFor([&] { return isDone("phone-1"); }));
    // The booth is closed before its folder is renamed, and opened on the new path. Absolute paths
    // stored earlier no longer lead anywhere, so the job must be recognised without them.
    booth.reset();
    const QString here = folder.path() + "_moved"; // with another user's name
    ASSERT_TRUE(QDir().rename(folder.path(), here));
    // The temporary folder cleans up under its old name, so the moved one has to be removed here.
    // The booth goes first, since as a member of the fixture it would outlive this guard.
    const auto clear = qScopeGuard([&] {
        booth.reset();
        QDir(here).removeRecursively();
    });
    booth.emplace(here);
    job.photos.first().replace(folder.path(), here);
    async::wait(booth->ingest.take(job));
    job.id = "phone-2";
    job.reprintOf = "phone-1";
    async::wait(booth->ingest.take(job));
    ASSERT_TRUE(waitFor([&] { return isDone("phone-2"); }));
    EXPECT_EQ(booth->ordered("phone-1"), 1);
    EXPECT_EQ(booth->ordered("phone-2"), 1);
}

TEST_F(PhotographerTest, WithoutATemplateThePhotoItselfPrints) {
    async::wait(booth->booth.events.edit(party.id, [](Event &event) { event.photographerTemplateIds.clear(); }));
    const PhotographerJob first = upload("phone-1", 1); // which was once a guest's print
    // The file carries a guest's number inside. The booth must give it one of its own all the
    // same, which the titles beginning with P000 show below.
    replaceFile(first.photos.first(), embedPhotoNumber({"guest's", "D0007", party.id}, photo(1)));
    async::wait(booth->ingest.take(first));
    // No copy is ordered for this one, and it appears among the gallery's prints nevertheless.
    async::wait(booth->ingest.take(upload("phone-2", 2, 0)));
    ASSERT_TRUE(waitFor([&] { return isDone("phone-1") && isDone("phone-2"); }));
    for (const char *id : {"phone-1", "phone-2"})
        EXPECT_TRUE(booth->job(party, id).design.isEmpty()) << id;
    for (const PrintJobRef &print : booth->history.history().records())
        EXPECT_EQ(print->templateName, "摄影师照片");

    async::wait(booth->gallery.refresh());
    ASSERT_EQ(booth->gallery.prints().size(), 2u);
    for (const GalleryItemRef &print : booth->gallery.prints()) {
        EXPECT_TRUE(print->title.startsWith("P000")) << print->title.toStdString();
        EXPECT_FALSE(print->isImported);
        EXPECT_EQ(shotsBehind(*print, booth->booth.folders.roots()).size(), 1);
    }
}

// A booth with a new photo folder leaves the former one to the others that share it.
TEST_F(PhotographerTest, OnlyTheShownInboxAndTheSpareOneAreWatched) {
    async::wait(booth->watcher.start());
    // The main folder changes while the watcher runs, so it has to turn to the new inbox without a
    // restart. inbox still names the former one.
    ASSERT_TRUE(async::wait(booth->booth.folders.setMainRoot(folder.filePath("other"))));
    const QString former = put("former.jpg", photo(1));
    // Each file is named after its root. Both hold the same picture, and the different names make
    // them two jobs, hence two records at the end.
    for (const QString &root : {folder.filePath("other"), booth->booth.folders.fallback()}) {
        const QString file = root + "/" + inboxName + "/" + QFileInfo(root).fileName() + ".jpg";
        QDir().mkpath(QFileInfo(file).path());
        replaceFile(file, photo(2));
        EXPECT_TRUE(waitFor([&] { return !QFile::exists(file); })) << file.toStdString();
    }
    // Checked after both other files have gone, so the watcher has been at work since this one was
    // put there.
    EXPECT_TRUE(QFile::exists(former));
    EXPECT_EQ(booth->history.history().records().size(), 2);
}

// Whatever comes with a photo for a number, the booth's own numbers go on.
TEST_F(PhotographerTest, OnlyARealNumberIsTakenFromOutside) {
    // Each call needs an id of its own, because a known id would return the stored job with its
    // old number.
    const auto numberOf = [&](const QString &id, const QString &given) {
        PhotographerJob job = upload(id, 1, 0);
        job.photoId = id;
        job.photoNumber = given;
        return async::wait(booth->ingest.take(job)).photoNumber;
    };
    // A number of the booth's own form is kept, and counting goes on from it: P0004 is followed by
    // P0005. The next two are refused as a whole, even the path that ends in P0001, and get P0005
    // and P0006.
    EXPECT_EQ(numberOf("good-1", "P0004"), "P0004");
    EXPECT_EQ(numberOf("time-1", "1735689600000"), "P0005");
    EXPECT_EQ(numberOf("path-1", "../婚礼/P0001"), "P0006");
    ASSERT_TRUE(waitFor([&] { return isDone("good-1") && isDone("time-1") && isDone("path-1"); }));
}

// An earlier release has taken what came, for the job, its batch and the list of numbers.
TEST_F(PhotographerTest, AStoredJobWithoutARealNumberGetsOne) {
    // With the pipeline stopped the job is stored but not worked on, so it is still unprinted when
    // the booth opens again.
    booth->pipeline.stop();
    JobDocument job = async::wait(booth->ingest.take(upload("phone-1", 1)));
    const QString bad = "1735689600000", numbers = folder.filePath("photo_numbers/sequence.json");
    ASSERT_EQ(job.photoNumber, "P0001");
    // The files are changed while no booth is open, so none can write its own state over them.
    booth.reset();
    for (const QString &file : {numbers, batchRecordFile(job.folder, job.batch),
                                folder.filePath("photographer_jobs/" + job.key + "/job.json")}) {
        const QByteArray content = readFile(file);
        ASSERT_TRUE(content.contains("P0001")) << file.toStdString();
        // The list of numbers also keeps the last one as a plain figure, so 1 becomes
        // 1735689600000 there. In a file without that entry the second replacement finds nothing.
        replaceFile(
            file, QByteArray(content).replace("P0001", bad.toUtf8()).replace("\"last\":1", "\"last\":" + bad.toUtf8()));
    }
    booth.emplace(folder.path());
    async::wait(booth->pipeline.resume());
    ASSERT_TRUE(waitFor([&] { return isDone("phone-1"); }));
    EXPECT_TRUE(isPhotoNumber(booth->job(party, "phone-1").photoNumber));
    EXPECT_EQ(booth->ordered("phone-1"), 1);
}

// Its event has ended and is deleted, the next one is there, and the booth can't move the file.
TEST_F(PhotographerTest, APhotoStaysWithTheEventThatTookIt) {
    const auto idOf = [&](const QString &name, int number) {
        return "sd_" + name + "_jpg_" + QString::number(photo(number).size());
    };
    QDir().mkpath(inbox);
    // A plain file takes the place of the folder for finished photos. Moving there fails, and
    // saturday.jpg stays in the inbox after it has printed.
    replaceFile(inbox + "/done", "no folder");
    async::wait(booth->watcher.start());
    put("saturday.jpg", photo(1));
    ASSERT_TRUE(waitFor([&] { return isDone(idOf("saturday", 1)); }));
    // Done is reached a little before the job is closed. The event is deleted only when no job is
    // open any more.
    ASSERT_TRUE(waitFor([&] { return async::wait(booth->jobs.inHand()).open.isEmpty(); }));
    const Event saturday = party;
    async::wait(booth->booth.events.remove(saturday.id));
    party = booth->addParty();
    booth.reset();
    booth.emplace(folder.path());
    QStringList told;
    QObject::connect(&booth->watcher, &PhotographerWatcher::failed, [&](const QString &text) { told << text; });
    async::wait(booth->watcher.start());
    put("sunday.jpg", photo(2)); // which comes after the other one
    ASSERT_TRUE(waitFor([&] { return isDone(idOf("sunday", 2)); }));
    // After the restart the old file is met again with a new event active. It gets no job there,
    // its count stays at one, and the operator is told once.
    EXPECT_TRUE(booth->job(party, idOf("saturday", 1)).key.isEmpty());
    EXPECT_EQ(booth->ordered(idOf("saturday", 1)), 1);
    EXPECT_EQ(told.filter("未再次打印").size(), 1) << "or the card would vanish in silence";

    // The folder can be made now. The new file has the old name, but the id also holds the size,
    // and so differs from Saturday's.
    QFile::remove(inbox + "/done");
    put("saturday.jpg", photo(3)); // another photo has the same name
    ASSERT_TRUE(waitFor([&] { return isDone(idOf("saturday", 3)) && !QFile::exists(inbox + "/saturday.jpg"); }));
    EXPECT_TRUE(originals().contains(photo(3)));
}

// Some chosen photos come first, later the whole card; and it goes on to the next party.
TEST_F(PhotographerTest, APhotoOfACardPrintsOnce) {
    const auto idOf = [&](int number) {
        return QStringLiteral("sd_IMG_%1_JPG_%2").arg(number).arg(photo(number).size());
    };
    // A file leaves the inbox whether it printed or was recognised as an old one. Waiting for that
    // lets the counts be checked right afterwards.
    const auto copy = [&](const QString &folder, int number) {
        const QString file = put(folder + QStringLiteral("/IMG_%1.JPG").arg(number), photo(number));
        EXPECT_TRUE(waitFor([&] { return !QFile::exists(file); })) << file.toStdString();
    };
    QStringList told;
    QObject::connect(&booth->watcher, &PhotographerWatcher::failed, [&](const QString &text) { told << text; });
    async::wait(booth->watcher.start());
    copy("chosen", 1);
    // The same name and size from another folder give the same id, since the folder isn't part of
    // it. The photo counts as taken and isn't printed again.
    copy("DCIM/100", 1);
    copy("DCIM/100", 2);
    EXPECT_EQ(booth->ordered(idOf(1)), 1);
    EXPECT_EQ(booth->ordered(idOf(2)), 1);
    EXPECT_EQ(originals().size(), 2);

    // Job keys contain the event, so the first two photos have no job in the new party. They must
    // still be known from the former one, and only the third is taken.
    party = booth->addParty();
    copy("DCIM/100", 1);
    copy("DCIM/100", 2);
    copy("DCIM/101", 3);
    EXPECT_EQ(originals(), QList<QByteArray>{photo(3)});
    EXPECT_EQ(told.size(), 2);
    // Two photos are turned down, and both messages have the same text.
    EXPECT_EQ(QSet<QString>(told.begin(), told.end()).size(), 1); // one line for the operator
}

// A second card has its names, and files of the same size.
TEST_F(PhotographerTest, APhotoThatIsCopiedOverAWaitingOnePrintsToo) {
    async::wait(booth->watcher.start());
    // This keeps the first job from finishing, so that its file can be overwritten while it is
    // still waiting.
    booth->isServing = true;
    // Zeros fill both files up to 300,000 bytes, which a whole photo may have behind it. Name and
    // size, and with them the id sd_a_jpg_300000, are then equal, and just the content tells the
    // two apart.
    const auto padded = [](int number) { return photo(number).leftJustified(300'000, '\0'); };
    put("a.jpg", padded(1));
    ASSERT_TRUE(waitFor([&] { return !booth->job(party, "sd_a_jpg_300000").key.isEmpty(); }));
    put("a.jpg", padded(2));
    booth->isServing = false;
    EXPECT_TRUE(waitFor([&] { return booth->history.history().records().size() == 2; }));
    EXPECT_TRUE(waitFor([&] { return !QFile::exists(inbox + "/a.jpg"); }));
}

TEST_F(PhotographerTest, AFolderThatHangsHoldsUpNoOther) {
    const QByteArray manifest = QFile::encodeName(inbox + "/share/manifest.json");
    QDir().mkpath(inbox + "/share");
    // Opening a named pipe for reading blocks until somebody opens it for writing, much as a
    // network folder that doesn't answer.
    ASSERT_EQ(::mkfifo(manifest.constData(), 0600), 0);
    put("share/a.jpg", photo(1));
    async::wait(booth->watcher.start());
    int disk = -1; // opens when somebody reads, and gives nothing
    // Without blocking, this open fails as long as nobody reads. When it succeeds, the booth is
    // known to be held up in the manifest, and as long as the descriptor stays open its read
    // doesn't end.
    ASSERT_TRUE(waitFor([&] { return (disk = ::open(manifest.constData(), O_WRONLY | O_NONBLOCK)) >= 0; }));
    put("b.jpg", photo(2));
    EXPECT_TRUE(waitFor([&] { return isDone("sd_b_jpg_" + QString::number(photo(2).size())); }));
    ::unlink(manifest.constData());
    ::close(disk);
    // Closing the writing end gives the reader the end of the file. The manifest's name was
    // removed before that, so a.jpg is then taken as a loose photo, with the id that such photos
    // get.
    EXPECT_TRUE(waitFor([&] { return isDone("sd_a_jpg_" + QString::number(photo(1).size())); }));
}

// No guest comes to the booth, and nobody names an event.
TEST_F(PhotographerTest, ACardThatIsCopiedTheNextMorningGoesToTheWedding) {
    Clock clock;
    const auto at = [&](int day, int hour) { clock.moveTo(QDateTime({2027, 1, day}, {hour, 0})); };
    // The job names no event, so ingest has to choose one by the clock, and the choice is
    // returned. Waiting for the pipeline keeps one photo's work from running into the next change
    // of the time.
    const auto copy = [&](int number) {
        PhotographerJob job = upload(QStringLiteral("card-%1").arg(number), number);
        job.eventId.clear();
        job.source = PhotographerSource::Folder;
        const QString event = async::wait(booth->ingest.take(job)).job.eventId;
        EXPECT_TRUE(waitFor([&] { return !booth->pipeline.isBusy(); }));
        EXPECT_EQ(booth->ordered(job.id), 1);
        return event;
    };
    const auto plan = [&](int day) {
        const Event wish{.name = "婚礼", .date = QDateTime({2027, 1, day}, {17, 0})};
        return async::wait(booth->booth.events.create(wish)).id;
    };
    at(4, 9);
    const QString saturday = plan(9);
    at(9, 18);
    // An hour after the wedding's start on the 9th the photo goes to it. At 9 the next morning it
    // still does, as nothing is planned for the 10th. Once a wedding is created for that day at
    // 17:00, the third photo goes there, eight hours before it begins.
    EXPECT_EQ(copy(1), saturday);
    at(10, 9);
    EXPECT_EQ(copy(2), saturday);
    const QString sunday = plan(10);
    EXPECT_EQ(copy(3), sunday);
}

// As from a booth that was closed before they were made, or from a retouching program.
TEST_F(PhotographerTest, WhatIsLeftOfYesterdayPrintsWhileItsEventIsOn) {
    QStringList told;
    QObject::connect(&booth->pipeline, &PhotographerPipeline::failed, [&](const QString &text) { told << text; });
    // The age is set through receivedAt, the time at which the photo came, and not through the
    // file.
    const auto take = [&](const QString &id, int number, int daysAgo) {
        PhotographerJob job = upload(id, number);
        job.receivedAt = job.receivedAt.addDays(-daysAgo);
        async::wait(booth->ingest.take(job));
        EXPECT_TRUE(waitFor([&] { return isDone(id); }));
        return booth->ordered(id);
    };
    EXPECT_EQ(take("studio", 1, 1), 1);
    const Event wish{.name = "今天的婚礼", .date = QDateTime::currentDateTime()};
    async::wait(booth->booth.events.activate(async::wait(booth->booth.events.create(wish)).id));
    // All three photos are for the first party. The day-old one prints while that party is on, and
    // no longer once today's wedding is active. One that came today still prints, since somebody
    // has just sent it to that party.
    EXPECT_EQ(take("left", 2, 1), 0);
    EXPECT_EQ(take("meant", 3, 0), 1);
    ASSERT_EQ(told.size(), 1);
    EXPECT_TRUE(told.first().contains("未自动打印")) << told.first().toStdString();
    // The photo that didn't print is kept as well.
    EXPECT_EQ(originals().size(), 3);
}

// The photo waits for its retoucher, the operator cancels the print, and the booth is switched off meanwhile.
TEST_F(PhotographerTest, ACancelledPrintStaysCancelled) {
    party = booth->addParty("thirdParty");
    // A hand-off that does nothing leaves the jobs in AwaitingRetouch until the test gives the
    // photos back through takeBack().
    const auto handOver = [](JobDocument, Event) -> QCoro::Task<> { co_return; };
    booth->pipeline.setHandOff(handOver);
    for (const char *id : {"wanted", "unwanted"})
        async::wait(booth->ingest.take(upload(id, 1)));
    const auto isAway = [&](const QString &id) { return booth->job(party, id).phase == JobPhase::AwaitingRetouch; };
    ASSERT_TRUE(waitFor([&] { return isAway("wanted") && isAway("unwanted"); }));
    // The orders stand at the printer while the photos are still away, which is why the operator
    // can cancel one so early.
    ASSERT_EQ(booth->printers.jobs().size(), 2u);
    // The job in front is the one taken last, "unwanted".
    async::wait(booth->printers.cancelJob(recordKey(*booth->printers.jobs().front())));
    // The cancellation is kept as a file in the job's folder. Closing the booth before it is
    // written would lose what the restart is meant to prove.
    ASSERT_TRUE(waitFor(
        [&] { return QFile::exists(booth->jobs.folderOf(jobKey(party.id, "unwanted")) + "/print_cancelled"); }));

    booth.reset();
    booth.emplace(folder.path());
    // The new pipeline knows nothing of the old one's hand-off, so it is set again before resume()
    // takes up the waiting jobs.
    booth->pipeline.setHandOff(handOver);
    async::wait(booth->pipeline.resume());
    const QString retouched = folder.filePath("retouched.jpg");
    replaceFile(retouched, photo(9));
    // Both come back from the retoucher in the same way and both reach Done, but the cancelled one
    // orders nothing.
    for (const char *id : {"wanted", "unwanted"})
        async::wait(booth->pipeline.takeBack(jobKey(party.id, id), {retouched}));
    ASSERT_TRUE(waitFor([&] { return isDone("wanted") && isDone("unwanted"); }));
    EXPECT_EQ(booth->ordered("wanted"), 1);
    EXPECT_EQ(booth->ordered("unwanted"), 0);
    EXPECT_EQ(readFile(booth->job(party, "wanted").processed.first()), photo(9));
    EXPECT_TRUE(waitFor([&] { return async::wait(booth->jobs.inHand()).open.isEmpty(); }));
}

// Its program exports half a file, two files for one photo and one photo of two. Then the booth is switched off.
TEST_F(PhotographerTest, ARetoucherHoldsUpOnlyItsOwnPhotos) {
    party = booth->addParty("thirdParty");
    const QString out = party.thirdPartyRetouchInDir + "/", back = party.thirdPartyRetouchOutDir + "/";
    // Waiting for each photo to be handed over fixes the numbering: "half" goes out as 0001.jpg
    // and "twice" as 0002.jpg.
    const auto send = [&](const QString &id, int number) {
        async::wait(booth->ingest.take(upload(id, number)));
        EXPECT_TRUE(waitFor([&] { return booth->job(party, id).phase == JobPhase::AwaitingRetouch; }));
    };
    send("half", 1);
    send("twice", 2);
    EXPECT_EQ(QDir(out).entryList(QDir::Files), QStringList({"0001.jpg", "0002.jpg"}));
    EXPECT_EQ(readFile(out + "0001.jpg"), photo(1));
    replaceFile(back + "0001_edited.jpg", photo(11).first(4000));
    replaceFile(back + "0002.jpg", photo(12));
    replaceFile(back + "0002 (2).jpg", photo(12));
    // The name begins with 0002, but one more digit follows, so it is no answer to that photo.
    replaceFile(back + "00021.jpg", photo(13)); // somebody else's
    // The cut file for 0001 must neither be accepted nor keep 0002 waiting. It is written again in
    // full under the same name, and the booth has to look at it once more.
    ASSERT_TRUE(waitFor([&] { return isDone("twice"); }));
    replaceFile(back + "0001_edited.jpg", photo(11));
    ASSERT_TRUE(waitFor([&] { return isDone("half"); }));
    EXPECT_EQ(readFile(booth->job(party, "half").processed.first()), photo(11));

    PhotographerJob pair = upload("pair", 3, 0);
    pair.photos += upload("second", 4).photos;
    // The job has two photos and needs a design with two places for them. If several fit, the last
    // one is used.
    for (const Template &design : booth->templates.templates())
        if (photoSlotCount(design.elements) == 2 && !hasVisibleQr(design)) pair.templateId = design.id;
    async::wait(booth->ingest.take(pair));
    ASSERT_TRUE(waitFor([&] { return booth->job(party, "pair").phase == JobPhase::AwaitingRetouch; }));
    replaceFile(back + "0003-1.jpg", photo(13));
    const QString key = jobKey(party.id, "pair");
    // Both the returned photo and the note of its file name must be on disk before the booth
    // closes. One without the other would make the restart a different case.
    ASSERT_TRUE(waitFor([&] {
        return QFile::exists(folder.filePath("photographer_retouch/pho_" + key + "_000_returned.jpg")) &&
               readFile(folder.filePath("photographer_retouch/" + key + ".json")).contains("0003-1.jpg");
    }));
    booth.reset();
    // With the folder emptied, whatever lies there after the restart was sent out again. That must
    // be 0004 alone.
    for (const QString &file : QDir(out).entryList(QDir::Files))
        QFile::remove(out + file);
    booth.emplace(folder.path());
    async::wait(booth->pipeline.resume());
    ASSERT_TRUE(waitFor([&] { return QFile::exists(out + "0004.jpg"); }));
    EXPECT_FALSE(QFile::exists(out + "0003.jpg")); // it has come back
    replaceFile(back + "0004.jpg", photo(14));
    ASSERT_TRUE(waitFor([&] { return isDone("pair"); }));
    EXPECT_EQ(readFile(booth->job(party, "pair").processed.first()), photo(13));
    EXPECT_EQ(booth->ordered("half"), 1);
    EXPECT_EQ(booth->ordered("twice"), 1);
}

// Its program is gone, and comes back when the operator has had the photos printed without it.
TEST_F(PhotographerTest, PhotosNeedNotWaitForARetoucherThatIsGone) {
    party = booth->addParty("thirdParty");
    for (const char *id : {"gone-1", "gone-2"})
        async::wait(booth->ingest.take(upload(id, 1)));
    const auto isAway = [&](const QString &id) { return booth->job(party, id).phase == JobPhase::AwaitingRetouch; };
    ASSERT_TRUE(waitFor([&] { return isAway("gone-1") && isAway("gone-2"); }));
    // The status text tells whether the retry was accepted, so the caller repeats this until both
    // jobs are counted.
    const auto retry = [&] { // refused while the last job is at work
        async::wait(booth->pipeline.retry(party.id));
        return booth->pipeline.status() == "正在重试 2 组任务";
    };
    // The event still asks for the same retoucher, so a retry sends the photos out again, and they
    // go on waiting.
    ASSERT_TRUE(waitFor(retry)); // nothing else is chosen yet
    ASSERT_TRUE(waitFor([&] { return !booth->pipeline.isBusy(); }));
    EXPECT_TRUE(isAway("gone-1"));

    // The jobs were taken while the event had a retoucher. They follow its present setting when
    // they are retried, and the original itself becomes the processed photo.
    async::wait(booth->booth.events.edit(party.id, [](Event &event) { event.photographerRetouchMode = "off"; }));
    ASSERT_TRUE(waitFor(retry));
    ASSERT_TRUE(waitFor([&] { return isDone("gone-1") && isDone("gone-2"); }));
    EXPECT_EQ(readFile(booth->job(party, "gone-1").processed.first()), photo(1));

    const QString late = party.thirdPartyRetouchOutDir + "/0001.jpg";
    replaceFile(late, photo(9));
    // The record in this folder shows that the booth has dealt with the late file. Only then does
    // it mean anything that the file is unchanged and nothing printed twice.
    const QString record = "photographer_retouch/done/" + jobKey(party.id, "gone-1") + ".json";
    ASSERT_TRUE(waitFor([&] { return QFile::exists(folder.filePath(record)); }));
    EXPECT_EQ(readFile(late), photo(9)) << "somebody's work";
    for (const char *id : {"gone-1", "gone-2"})
        EXPECT_EQ(booth->ordered(id), 1) << id;
}

TEST_F(PhotographerTest, ACorrectedRetouchFolderGetsThePhotosThatWait) {
    party = booth->addParty("thirdParty");
    const QString right = folder.filePath("right");
    const auto choose = [&](const QString &path) {
        async::wait(booth->booth.events.edit(party.id, [&](Event &event) { event.thirdPartyRetouchInDir = path; }));
    };
    // A plain file can have no folder inside it, so "file/in" can't be created and the first photo
    // ends with an error. "elsewhere" can be created, so the second photo waits there instead.
    // Both must recover in the same way.
    replaceFile(folder.filePath("file"), "no folder");
    for (const int number : {1, 2}) {
        // The ids are chosen to equal the numbers that the outgoing files get, so one string
        // serves for both.
        const QString id = QStringLiteral("000%1").arg(number), name = "/" + id + ".jpg";
        choose(folder.filePath(number == 1 ? "file/in" : "elsewhere")); // where no program looks
        async::wait(booth->ingest.take(upload(id, number)));
        ASSERT_TRUE(waitFor([&] {
            const JobDocument job = booth->job(party, id);
            return job.phase == JobPhase::AwaitingRetouch || !job.error.isEmpty();
        }));
        choose(right);
        // A retry may be refused while the pipeline is busy, so it is repeated until the photo
        // lies in the right folder.
        EXPECT_TRUE(waitFor([&] {
            async::wait(booth->pipeline.retry(party.id));
            return QFile::exists(right + name);
        }));
        // party is the copy from the start of the test. The edits changed only the stored event's
        // outgoing folder, so the return folder read here still holds.
        replaceFile(party.thirdPartyRetouchOutDir + name, photo(9));
        ASSERT_TRUE(waitFor([&] { return isDone(id); }));
        EXPECT_EQ(booth->ordered(id), 1);
    }
}

// A paying customer never gets a plainer photo because the engine is missing.
TEST_F(PhotographerTest, APhotoThatTheBoothCantRetouchWaits) {
    party = booth->addParty("local");
    // Gives the local retouch something to do, so that leaving it out would change the picture.
    async::wait(booth->looks.change([](BeautyChoices &choices) { choices.config.imageBrightness = 0.7; }));
    qputenv("QINGLAN_GLOWCORE_LIBRARY", "/nowhere");
    const PhotographerJob job = upload("local", 1);
    replaceFile(job.photos.first(), photo(1, {900, 600}, "WEBP")); // which the engine can't read
    async::wait(booth->ingest.take(job));
    ASSERT_TRUE(waitFor([&] { return !booth->job(party, "local").error.isEmpty(); }));
    EXPECT_TRUE(booth->pipeline.retouchStatus().startsWith("本地美颜失败，原图已保留，可重试: "));
    EXPECT_EQ(booth->ordered("local"), 0);

    qunsetenv("QINGLAN_GLOWCORE_LIBRARY");
    // The booth is built again after the variable is gone. The failed job is then found on disk by
    // retry(), with its original kept.
    booth.reset();
    booth.emplace(folder.path());
    async::wait(booth->pipeline.retry(party.id));
    ASSERT_TRUE(waitFor([&] { return isDone("local"); }));
    // The plain picture has no face, so that step is reported as left out. The other adjustments
    // are applied and the photo prints.
    EXPECT_EQ(booth->pipeline.retouchStatus(), "未检出人脸，人脸美颜未应用；已保留其他处理结果");
    EXPECT_EQ(photoFormat(readFile(booth->job(party, "local").processed.first())), "jpeg");
    EXPECT_EQ(booth->ordered("local"), 1);
}

// The booth has just started, and hasn't read its filters.
TEST_F(PhotographerTest, TheFirstPhotosHaveTheirFilterToo) {
    party = booth->addParty("local");
    const QString file = folder.filePath("grey.json");
    // Three equal rows, whose weights add up to 0.3 + 0.6 + 0.1 = 1, give all colours the same
    // value.
    replaceFile(file, R"({"matrix": [[0.3,0.6,0.1],[0.3,0.6,0.1],[0.3,0.6,0.1],[0,0,0,1]]})");
    const QString grey = async::wait(booth->filters.custom().import(file, "灰"));
    async::wait(booth->looks.change([&](BeautyChoices &choices) { choices.filterId = grey; }));
    booth.reset();
    booth.emplace(folder.path());
    async::wait(booth->looks.load());
    for (const char *id : {"first", "second"}) {
        // The look is written into the job's settings when the photo is taken. A job taken before
        // the filters are read would keep the identity matrix for good, so the very first one is
        // checked, not just a later one.
        const JobDocument job = async::wait(booth->ingest.take(upload(id, 1)));
        EXPECT_NE(photographerLook(job.job.settings).matrix, identityMatrix) << id;
    }
}

TEST_F(PhotographerTest, AnEventThatComesBackBringsItsJobs) {
    // With an empty hand-off there is nobody to send the photo to. The job gets an error and
    // leaves the pipeline, but its document stays.
    booth->pipeline.setHandOff({});
    party = booth->addParty("thirdParty");
    async::wait(booth->ingest.take(upload("early", 1)));
    ASSERT_TRUE(waitFor([&] { return !booth->pipeline.has(jobKey(party.id, "early")); }));
    EXPECT_FALSE(booth->job(party, "early").error.isEmpty());
    async::wait(booth->booth.events.remove(party.id));
    booth->pipeline.setHandOff([](JobDocument, Event) -> QCoro::Task<> { co_return; });
    // The hand-off works now, but the job's event is deleted, so resuming must leave the job
    // alone. Restoring the event is what brings it back, without a retry.
    async::wait(booth->pipeline.resume());
    EXPECT_FALSE(booth->pipeline.has(jobKey(party.id, "early")));
    async::wait(booth->booth.events.restore(party));
    EXPECT_TRUE(waitFor([&] { return booth->job(party, "early").phase == JobPhase::AwaitingRetouch; }));
}

TEST(PhotographerTemplates, TakesTurns) {
    const auto design = [](const QString &id, CanvasOrientation orientation) {
        Template one;
        one.id = id;
        one.orientation = orientation;
        one.elements = {{.id = "photo"}};
        return one;
    };
    const QList<Template> designs{design("a", CanvasOrientation::Landscape), design("b", CanvasOrientation::Landscape),
                                  design("c", CanvasOrientation::Portrait)};
    Event event;
    event.id = "ev";
    event.photographerTemplateIds = {"a", "b"};
    PhotographerTemplates choice(1);
    QString last;
    // With two designs for the photo's direction, none may follow itself, so "a" and "b" alternate
    // over all the rounds.
    for (int i = 0; i < 20; ++i) {
        const auto chosen = choice.choose(event, {}, true, designs);
        ASSERT_TRUE(chosen.design && chosen.note.isEmpty());
        EXPECT_NE(chosen.design->id, last);
        last = chosen.design->id;
    }
    // The design calls itself portrait, but its own paper is 6 by 4 inches, which is wide. The
    // paper decides: it is chosen for the landscape photo, and "c" for the upright one.
    Template wide = design("d", CanvasOrientation::Portrait); // which says nothing about paper of one's own
    wide.paperSizeEnum = PaperSize::SizeCustom;
    wide.customWidthInches = 6;
    wide.customHeightInches = 4;
    event.photographerTemplateIds = {"d", "c"};
    EXPECT_EQ(choice.choose(event, {}, false, designs + QList{wide}).design->id, "c");
    EXPECT_EQ(choice.choose(event, {}, true, designs + QList{wide}).design->id, "d");
    event.photographerTemplateIds = {"a", "b"};
    // Neither design in the event's list is upright. One is used anyway, with a note for the
    // operator.
    EXPECT_EQ(choice.choose(event, {}, false, designs).note, "摄影师模板池无竖版，暂用另一方向");
    // A design named by the job wins, though "c" isn't in the event's list and has the other
    // direction.
    EXPECT_EQ(choice.choose(event, "c", true, designs).design->id, "c");
    // An event without a list gets no design, even though there are some to choose from.
    EXPECT_FALSE(choice.choose({}, {}, true, designs).design);
    // Slightly wider than high isn't enough: 4000 by 3900 is a ratio of about 1.03 and counts as
    // upright, while 4000 by 3000, about 1.33, is landscape.
    EXPECT_FALSE(isLandscapePhoto({4000, 3900}));
    EXPECT_TRUE(isLandscapePhoto({4000, 3000}));
}
