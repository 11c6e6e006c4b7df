#include "core/storage_tools.h"

#include "base/files.h"

#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <filesystem>
#include <gtest/gtest.h>

TEST(StorageTools, SizesAreShort) {
    const std::pair<qint64, const char *> cases[] = {
        {0, "0 B"}, {-5, "0 B"}, {1023, "1023 B"}, {1536, "1.5 KB"}, {204800, "200 KB"}, {qint64(5) << 50, "5120 TB"}};
    for (const auto &[bytes, text] : cases)
        EXPECT_EQ(storage::sizeText(bytes), text);
}

TEST(StorageTools, CountsAPhotoOnceUnderItsNames) {
    const QTemporaryDir folder;
    replaceFile(folder.filePath("photo.jpg"), "photo");
    replaceFile(folder.filePath("other.jpg"), "other");
    std::filesystem::create_hard_link(folder.filePath("photo.jpg").toStdString(),
                                      folder.filePath("negative.jpg").toStdString());
    EXPECT_EQ(storage::measure(folder.path()).files, 10);
}

TEST(StorageTools, ClearsOnlyWhatNobodyUses) {
    const QTemporaryDir folder;
    const AppPaths paths(folder.path());
    const QString cache = paths.cacheFolder(), temporary = paths.temporaryFolder();
    for (const QString &place : {cache + "/previews", temporary, paths.updatesFolder()})
        QDir().mkpath(place);
    replaceFile(paths.updatesFolder() + "/release.deb.part", "half of it");
    replaceFile(folder.filePath("photo.jpg"), "photo");
    replaceFile(cache + "/previews/1", QByteArray(1000, 'x'));
    QFile::link(folder.path(), cache + "/link");
    replaceFile(temporary + "/in_use", "print");
    replaceFile(temporary + "/left", "12345");
    QFile left(temporary + "/left");
    ASSERT_TRUE(left.open(QFile::ReadWrite));
    left.setFileTime(QDateTime::currentDateTime().addDays(-1), QFile::FileModificationTime);
    left.close();
    EXPECT_EQ(storage::clearCache(paths), 1005);
    EXPECT_EQ(QDir(cache).entryList(QDir::AllEntries | QDir::NoDotAndDotDot), (QStringList{"tmp", "verified_updates"}));
    EXPECT_TRUE(QFile::exists(paths.updatesFolder() + "/release.deb.part"));
    EXPECT_EQ(QDir(temporary).entryList(QDir::Files), QStringList{"in_use"});
    EXPECT_TRUE(QFile::exists(folder.filePath("photo.jpg")));
}
