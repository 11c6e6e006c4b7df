/*
 * Checks that AppPaths offers its own temporary folder while that is writable, and a different,
 * writable one as soon as the folder is locked.
 */
#include "platform/app_paths/app_paths.h"

#include "testing/read_only_folder.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(AppPaths, TemporaryFilesFindAPlaceBesideAReadOnlyDisk) {
    const QTemporaryDir folder;
    const AppPaths paths(folder.path());
    EXPECT_EQ(paths.usableTemporaryFolder(), paths.temporaryFolder());
    const ReadOnlyFolder locked(paths.temporaryFolder());
    const QString other = paths.usableTemporaryFolder();
    EXPECT_NE(other, paths.temporaryFolder());
    EXPECT_TRUE(QTemporaryDir(other + "/XXXXXX").isValid());
}
