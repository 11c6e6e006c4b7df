/*
 * Checks the sweep against real files in a temporary folder, with the free space and both clocks
 * passed in, so that neither a full disk nor waiting is needed.
 */
#include "base/files.h"
#include "platform/photo_folder/photo_folder.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(PhotoFolder, LosesOldPhotosAndOnAFullDiskTheOldestFirst) {
    const QTemporaryDir folder;
    const QDateTime now = QDateTime::currentDateTime();
    // Each file is named after its age in days.
    for (const int days : {40, 31, 20, 10, 0}) {
        QFile photo(folder.filePath(QString::number(days)));
        ASSERT_TRUE(photo.open(QFile::WriteOnly));
        ASSERT_TRUE(photo.setFileTime(now.addDays(-days), QFile::FileModificationTime));
    }
    const auto left = [&] { return QDir(folder.path()).entryList(QDir::Files, QDir::Name).join(' ').toStdString(); };
    sweepPhotoFolder(folder.path(), now, [] { return 5'000'000'000; });
    EXPECT_EQ(left(), "0 10 20");
    // Reports a full disk until the file of 20 days is gone, so the sweep has to ask again after
    // removing it.
    sweepPhotoFolder(folder.path(), now, [&] { return left() == "0 10" ? 5'000'000'000 : 0; });
    EXPECT_EQ(left(), "0 10");
    // Even with no room at all, the file of the first day stays.
    sweepPhotoFolder(folder.path(), now, [] { return 0; });
    EXPECT_EQ(left(), "0");
}

TEST(PhotoFolder, KeepsThisEveningsPhotosWhenTheClockIsSetRight) {
    const QTemporaryDir folder;
    const QString photo = savePhoto(folder.path(), "IMG_0001.JPG", "a photo");
    sweepPhotoFolder(folder.path(), QDateTime::currentDateTime().addYears(10), [] { return 0; });
    EXPECT_TRUE(QFile::exists(photo));
    // Two days on, the photo's mark is neither today's nor yesterday's, so its date counts again.
    sweepPhotoFolder(
        folder.path(), QDateTime::currentDateTime().addDays(2), [] { return 0; },
        std::chrono::steady_clock::now() + std::chrono::days(2));
    EXPECT_FALSE(QFile::exists(photo)) << "a booth that stays on for weeks needs the room";
}
