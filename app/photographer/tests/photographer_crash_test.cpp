#include "base/files.h"
#include "photographer/tests/photographer_booth.h"
#include "photos/photo_search.h"
#include "testing/wait.h"

#include <QProcess>
#include <QRandomGenerator>
#include <gtest/gtest.h>

// A booth that takes in a photographer's card is killed again and again. KIOSK_KILLS sets how often.

namespace {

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
        QFile::rename(photo.filePath(), party.thirdPartyRetouchOutDir + "/" + photo.completeBaseName() + "_edited.jpg");
    }
}

} // namespace

// What the child of the test below does until it is killed.
TEST(PhotographerCrash, BoothAtWork) {
    const QString folder = qEnvironmentVariable("KIOSK_BOOTH_FOLDER");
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
    Event party;
    {
        PhotographerBooth booth(folder.path());
        party = booth.addParty(GetParam());
        inbox = booth.watcher.inbox();
        async::wait(booth.watcher.openInbox());
    }
    const auto jobs = [&] {
        return QDir(folder.filePath("photographer_jobs")).entryList(QDir::Dirs | QDir::NoDotAndDotDot).size();
    };
    QRandomGenerator random(7);
    QList<QByteArray> photos;
    const int kills = qEnvironmentVariable("KIOSK_KILLS", "3").toInt();
    for (int kill = 0; kill < kills; ++kill) {
        const qsizetype before = jobs();
        for (int i = 0; i < 3; ++i) {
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
        while (jobs() == before)
            ASSERT_FALSE(booth.waitForFinished(5)) << "it ended by itself";
        booth.waitForFinished(int(random.bounded(0, 500)));
        retouchAll(party);
        booth.waitForFinished(int(random.bounded(0, 700)));
        booth.kill();
        booth.waitForFinished();
    }

    PhotographerBooth booth(folder.path());
    async::wait(booth.pipeline.resume());
    async::wait(booth.retouching.start());
    async::wait(booth.watcher.start());
    async::wait(booth.history.load());
    const auto idOf = [&](int number) {
        return QStringLiteral("sd_IMG_%1_jpg_%2").arg(number).arg(photos[number].size());
    };
    QList<QByteArray> originals;
    for (int number = 0; number < photos.size(); ++number) {
        const QString id = idOf(number);
        const auto isOver = [&] {
            retouchAll(party);
            return booth.job(party, id).isOver();
        };
        ASSERT_TRUE(waitFor(isOver)) << id.toStdString();
        const int sure = booth.job(party, id).phase == JobPhase::Done; // the others are left to the operator
        EXPECT_GE(booth.ordered(id), sure) << id.toStdString();
        EXPECT_LE(booth.ordered(id), 1) << id.toStdString();
    }
    for (const FoundPhoto &photo : async::wait(booth.booth.folders.photosOf(party.id, {PhotoKind::Original})))
        originals << readFile(photo.path);
    EXPECT_EQ(originals.size(), photos.size());
    for (const QByteArray &photo : photos)
        EXPECT_EQ(originals.count(photo), 1);
    EXPECT_EQ(async::wait(booth.booth.composites.compositesOf(party.id)).size(), photos.size());
}

INSTANTIATE_TEST_SUITE_P(Retouching, PhotographerKills, testing::Values("off", "thirdParty"));
