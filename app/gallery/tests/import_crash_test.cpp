/*
 * Kills a process while it stores imports, and then checks that repair() leaves prints whose
 * originals are complete. The test program starts itself as the child: with the folder in its
 * environment, BoothAtWork stores the same import in a loop, while EveryPrintHasItsOriginals
 * watches the prints folder and kills it. Parent and child share nothing but that folder, and the
 * parent has a booth open there just before the first child and after the last.
 */
#include "gallery/gallery_scan.h"
#include "gallery/import_archive.h"
#include "gallery/photos_behind.h"
#include "photos/tests/booth.h"

#include <QBuffer>
#include <QDir>
#include <QImage>
#include <QProcess>
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <gtest/gtest.h>

// A booth that imports photos is killed again and again. KIOSK_KILLS sets how often.

namespace {

constexpr int photosInPrint = 3;

struct ImportingBooth : Booth {
    using Booth::Booth;
    ImportArchive imports{events, today, archive, numbering, composites, folders};
};

void importForEver(const QString &folder) {
    ImportingBooth booth(folder);
    ImportArchive::Import import{booth.events.events().first().id, folder + "/card/1.jpg", {}};
    for (int photo = 1; photo <= photosInPrint; ++photo)
        import.originals << QStringLiteral("%1/card/%2.jpg").arg(folder).arg(photo);
    for (;;)
        async::wait(booth.imports.store(import));
}

} // namespace

// What the child of the test below does until it is killed.
TEST(ImportCrash, BoothAtWork) {
    // In an ordinary run the variable isn't set, and the test passes at once instead of looping.
    const QString folder = qEnvironmentVariable("KIOSK_BOOTH_FOLDER");
    if (!folder.isEmpty()) importForEver(folder);
}

TEST(ImportCrash, EveryPrintHasItsOriginals) {
    const QTemporaryDir folder;
    QDir(folder.path()).mkpath("card");
    for (int photo = 1; photo <= photosInPrint; ++photo) {
        // Widths of 60, 120 and 180 make the files differ, so that the comparison below also
        // notices swapped originals.
        QImage picture(60 * photo, 90, QImage::Format_RGB32);
        picture.fill(Qt::darkCyan);
        ASSERT_TRUE(picture.save(folder.filePath(QStringLiteral("card/%1.jpg").arg(photo))));
    }
    QString prints;
    {
        // This booth ends with the block, before a child opens the same folder.
        Booth booth(folder.path());
        QDir(folder.path()).mkdir("photos");
        booth.setRoot(folder.filePath("photos"));
        const Event wedding = booth.add("婚礼");
        prints = wedding.compositeFolder + "/" + sha256Hex(wedding.id);
    }
    QRandomGenerator random(4);
    const int kills = qEnvironmentVariable("KIOSK_KILLS", "4").toInt();
    for (int kill = 0; kill < kills; ++kill) {
        const auto count = [&] { return QDir(prints).entryList({"*.jpg"}, QDir::Files).size(); };
        const qsizetype before = count();
        QProcess booth;
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("KIOSK_BOOTH_FOLDER", folder.path());
        booth.setProcessEnvironment(environment);
        booth.setStandardOutputFile(QProcess::nullDevice());
        booth.setStandardErrorFile(QProcess::nullDevice());
        booth.start(QCoreApplication::applicationFilePath(), {"--gtest_filter=ImportCrash.BoothAtWork"});
        // Each round waits for a new print, so that there are at least as many prints as kills at
        // the end.
        while (count() == before)
            ASSERT_FALSE(booth.waitForFinished(5)) << "it ended by itself";
        // Up to 149 ms more, so that the kill falls at different points of the child's loop; the
        // fixed seed repeats the delays.
        booth.waitForFinished(int(random.bounded(0, 150)));
        booth.kill();
        booth.waitForFinished();
    }

    ImportingBooth booth(folder.path());
    async::wait(booth.imports.repair());
    const QStringList paths = async::wait(booth.composites.compositesOf(booth.events.events().first().id));
    EXPECT_GE(paths.size(), kills);
    for (const QString &path : paths) {
        const GalleryItemRef print = readPrint(path);
        ASSERT_TRUE(print) << path.toStdString();
        int originals = 0;
        for (const FoundPhoto &photo : photosBehind(*print, booth.folders.roots())) {
            if (photo.kind != PhotoKind::Original) continue;
            const QString original = folder.filePath(QStringLiteral("card/%1.jpg").arg(++originals));
            EXPECT_EQ(readFile(photo.path), readFile(original)) << path.toStdString();
        }
        EXPECT_EQ(originals, photosInPrint) << path.toStdString();
    }
    // A second repair must find nothing left to do.
    EXPECT_EQ(async::wait(booth.imports.repair()), 0);
}
