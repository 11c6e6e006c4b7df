/*
 * Runs Thumbnails on real files in a temporary folder, with the photos at its top and the
 * thumbnails in its subfolder `kept`. To tell a kept thumbnail from one made anew, the first test
 * overwrites the kept files, once with pictures of 5 by 5 pixels and once with bytes that are no
 * picture. The second fills the subfolder with empty files of known times and looks which ones are
 * gone.
 */
#include "pictures/thumbnails.h"

#include "base/files.h"

#include <QDateTime>
#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

namespace {

class ThumbnailsOnDisk : public testing::Test {
protected:
    QString photo(const QString &name, QSize size, Qt::GlobalColor colour) {
        QImage picture(size, QImage::Format_RGB32);
        picture.fill(colour);
        picture.save(folder.filePath(name), nullptr, 100);
        return folder.filePath(name);
    }
    QFileInfoList kept() const { return QDir(folder.filePath("kept")).entryInfoList(QDir::Files); }

    QTemporaryDir folder;
    // Has to stand after `folder`, which is asked for its path here.
    Thumbnails thumbnails{folder.filePath("kept")};
};

} // namespace

TEST_F(ThumbnailsOnDisk, AreMadeOnceForEachVersionOfAPhoto) {
    const QString large = photo("large.jpg", {1500, 1000}, Qt::red);
    // 1500 shrinks to 640, and 1000 * 640 / 1500 = 426.7 is rounded to 427.
    EXPECT_EQ(thumbnails.of(large).size(), QSize(640, 427));
    EXPECT_EQ(thumbnails.of(photo("small.png", {400, 300}, Qt::red)).size(), QSize(400, 300));
    ASSERT_EQ(kept().size(), 2);

    QImage(5, 5, QImage::Format_RGB32).save(kept()[0].filePath());
    QImage(5, 5, QImage::Format_RGB32).save(kept()[1].filePath());
    EXPECT_EQ(thumbnails.of(large).size(), QSize(5, 5)) << "reads the photo again";
    for (const QFileInfo &file : kept())
        writeSynced(file.filePath(), "damaged");
    EXPECT_EQ(thumbnails.of(large).size(), QSize(640, 427));
    EXPECT_EQ(thumbnails.of(large).size(), QSize(640, 427));

    photo("large.jpg", {1500, 1000}, Qt::blue);
    QFile changed(large);
    ASSERT_TRUE(changed.open(QFile::ReadWrite));
    // Five seconds ahead, so that the time differs even where a file system stores it coarsely.
    changed.setFileTime(QDateTime::currentDateTime().addSecs(5), QFile::FileModificationTime);
    changed.close();
    EXPECT_GT(qBlue(thumbnails.of(large).pixel(9, 9)), 240);

    writeSynced(folder.filePath("notes.jpg"), "no photo");
    for (const char *name : {"notes.jpg", "missing.jpg", "."})
        EXPECT_TRUE(thumbnails.of(folder.filePath(name)).isNull()) << name;
}

TEST_F(ThumbnailsOnDisk, TheOldestMakeRoom) {
    QDir(folder.path()).mkdir("kept");
    for (int i = 0; i < 2049; ++i) {
        QFile file(folder.filePath(QString("kept/%1.png").arg(i)));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.setFileTime(QDateTime::fromSecsSinceEpoch(1'700'000'000 + i), QFile::FileModificationTime);
    }
    // With the new one there are 2050 files, two more than may stay, so 0.png and 1.png go. The
    // first thumbnail that an object makes already looks through the folder.
    thumbnails.of(photo("new.jpg", {30, 20}, Qt::red));
    EXPECT_EQ(kept().size(), 2048);
    EXPECT_FALSE(QFile::exists(folder.filePath("kept/1.png")));
    EXPECT_TRUE(QFile::exists(folder.filePath("kept/2.png")));
}
