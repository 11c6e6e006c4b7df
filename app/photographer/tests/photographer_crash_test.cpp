/*
 * Checks that no photo is lost, printed twice or given to two events when the booth dies at any
 * moment. The test starts its own executable as a child that runs only BoothAtWork on a shared
 * folder. Meanwhile it puts photos into the inbox, plays the retouching program, kills the child
 * and makes the other event the active one. At last it opens a booth itself, lets all jobs end and
 * compares them with the photos it wrote.
 */
#include "base/files.h"
#include "photographer/tests/photographer_booth.h"
#include "photos/photo_search.h"
#include "testing/wait.h"

#include <QProcess>
#include <QRandomGenerator>
#include <gtest/gtest.h>

// A booth that takes in a photographer's card is killed again and again. KIOSK_KILLS sets how often.

namespace {

// Size and colour depend on the number, so no two photos have the same bytes, by which they are
// compared in the end. Photo 3 is 603 wide and has the hue 111.
void writePhoto(const QString &path, int number) {
    QImage picture(600 + number, 400, QImage::Format_RGB32);
    picture.fill(QColor::fromHsv(number * 37 % 360, 130, 220));
    picture.save(path);
}

// What a retouching program does with all that lies in its folder. It takes each photo once.
void retouchAll(const Event &party) {
    const QDir out(party.thirdPartyRetouchInDir);
    for (const QFileInfo &photo : out.entryInfoList({"*.jpg"}, QDir::Files)) {
        QDir().mkpath(party.thirdPartyRetouchOutDir);
        // Moved, not copied, so the next call doesn't find it again: 0001.jpg comes back as
        // 0001_edited.jpg. Without retouching there is nothing to move.
        QFile::rename(photo.filePath(), party.thirdPartyRetouchOutDir + "/" + photo.completeBaseName() + "_edited.jpg");
    }
}

} // namespace

// What the child of the test below does until it is killed.
TEST(PhotographerCrash, BoothAtWork) {
    const QString folder = qEnvironmentVariable("KIOSK_BOOTH_FOLDER");
    // In an ordinary run the variable isn't set and this test passes at once.
    if (folder.isEmpty()) return;
    PhotographerBooth booth(folder);
    async::wait(booth.pipeline.resume());
    async::wait(booth.retouching.start());
    async::wait(booth.watcher.start());
    QCoreApplication::exec();
}

class PhotographerKills : public testing::TestWithParam<const char *> {};

TEST_P(PhotographerKills, EveryPhotoIsKeptAndNonePrintsTwice) {
    const QTemporaryDir folder;
    QString inbox;
    std::array<Event, 2> parties;
    {
        // In a block of its own, because this booth must be gone before a child opens the same
        // folder.
        PhotographerBooth booth(folder.path());
        for (Event &party : parties)
            party = booth.addParty(GetParam());
        inbox = booth.watcher.inbox();
        async::wait(booth.watcher.openInbox());
    }
    const auto jobs = [&] {
        return QDir(folder.filePath("photographer_jobs")).entryList(QDir::Dirs | QDir::NoDotAndDotDot).size();
    };
    // A fixed seed repeats the same pauses in each run, though the processes' own timing still
    // varies.
    QRandomGenerator random(7);
    QList<QByteArray> photos;
    const auto idOf = [&](int number) {
        // Must be the id that a file from the inbox gets: IMG_4.jpg with 5210 bytes is
        // sd_IMG_4_jpg_5210.
        return QStringLiteral("sd_IMG_%1_jpg_%2").arg(number).arg(photos[number].size());
    };
    QMap<int, QString> taken; // by which event
    const int kills = qEnvironmentVariable("KIOSK_KILLS", "3").toInt();
    for (int kill = 0; kill < kills; ++kill) {
        const qsizetype before = jobs();
        for (int i = 0; i < 3; ++i) {
            // The numbers go on from kill to kill: IMG_0 to IMG_2, then IMG_3 to IMG_5.
            const QString path = QStringLiteral("%1/IMG_%2.jpg").arg(inbox).arg(photos.size());
            writePhoto(path, int(photos.size()));
            photos << readFile(path);
        }
        QProcess booth;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("KIOSK_BOOTH_FOLDER", folder.path());
        booth.setProcessEnvironment(environment);
        booth.setStandardOutputFile(QProcess::nullDevice());
        booth.setStandardErrorFile(QProcess::nullDevice());
        booth.start(QCoreApplication::applicationFilePath(), {"--gtest_filter=PhotographerCrash.BoothAtWork"});
        // Waits until the child has made at least one new job, so that the kill meets it at work.
        // Each check also pauses for 5 ms.
        while (jobs() == before)
            ASSERT_FALSE(booth.waitForFinished(5)) << "it ended by itself";
        // The two pauses put the kill up to about 1.2 s after that first job, with retouched
        // photos coming back in between.
        booth.waitForFinished(int(random.bounded(0, 500)));
        retouchAll(parties[0]);
        booth.waitForFinished(int(random.bounded(0, 700)));
        booth.kill();
        booth.waitForFinished();

        Booth closed(folder.path()); // one party ends, and the other one is the guests'
        // The second party was activated last, so it is the one that ends after kill 0, and the
        // first one follows. Then they alternate.
        const Event &last = parties[size_t(kill + 1) % 2], &next = parties[size_t(kill) % 2];
        // Notes which event had a photo's job when it ended. A photo without a job yet may still
        // go to the next event.
        for (int number = 0; number < photos.size(); ++number)
            if (!taken.contains(number) &&
                QFile::exists(folder.filePath("photographer_jobs/" + jobKey(last.id, idOf(number)) + "/job.json")))
                taken[number] = last.id;
        async::wait(closed.events.setStatus(last.id, EventStatus::Completed));
        async::wait(closed.events.activate(next.id));
    }

    PhotographerBooth booth(folder.path());
    async::wait(booth.pipeline.resume());
    async::wait(booth.retouching.start());
    async::wait(booth.watcher.start());
    // ordered() counts in the history, which must have been read from the disk.
    async::wait(booth.history.load());
    QList<QByteArray> originals;
    for (int number = 0; number < photos.size(); ++number) {
        const QString id = idOf(number);
        const auto jobOf = [&](const Event &party) { return booth.job(party, id); };
        const auto isOver = [&] {
            // Inside the wait, since some photos are handed out only after this start.
            retouchAll(parties[0]);
            return jobOf(parties[0]).isOver() || jobOf(parties[1]).isOver();
        };
        ASSERT_TRUE(waitFor(isOver)) << id.toStdString();
        const bool isFirst = !jobOf(parties[0]).key.isEmpty();
        // Exactly one of the two parties must have the job.
        EXPECT_NE(isFirst, !jobOf(parties[1]).key.isEmpty()) << id.toStdString() << " has two jobs";
        const Event &party = parties[isFirst ? 0 : 1];
        // A photo that wasn't noted passes with either event.
        EXPECT_EQ(taken.value(number, party.id), party.id) << id.toStdString();
        // 1 for a finished job, which must have been ordered; 0 for one that ended otherwise,
        // which may have no print. More than one is wrong for both.
        const int sure = jobOf(party).phase == JobPhase::Done; // the others are left to the operator
        EXPECT_GE(booth.ordered(id), sure) << id.toStdString();
        EXPECT_LE(booth.ordered(id), 1) << id.toStdString();
    }
    qsizetype composites = 0;
    for (const Event &party : parties) {
        for (const FoundPhoto &photo : async::wait(booth.booth.folders.photosOf(party.id, {PhotoKind::Original})))
            originals << readFile(photo.path);
        composites += async::wait(booth.booth.composites.compositesOf(party.id)).size();
    }
    EXPECT_EQ(originals.size(), photos.size());
    // Compared byte by byte: each photo is kept once and unchanged, in whichever event.
    for (const QByteArray &photo : photos)
        EXPECT_EQ(originals.count(photo), 1);
    EXPECT_EQ(composites, photos.size());
}

INSTANTIATE_TEST_SUITE_P(Retouching, PhotographerKills, testing::Values("off", "thirdParty"));
