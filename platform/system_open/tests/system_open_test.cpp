/*
 * Puts a shell script named xdg-open first in the PATH. It adds each address it gets as a line to
 * a file, and the test looks for those lines.
 */
#include "platform/system_open/system_open.h"

#include "base/files.h"
#include "base/wait.h"
#include "testing/wait.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

// A desktop that notes what it is asked to open.
TEST(SystemOpen, HandsFoldersAndWebAddressesToTheDesktop) {
    const QTemporaryDir desktop;
    const QString program = desktop.filePath("xdg-open"), noted = desktop.filePath("opened");
    replaceFile(program, "#!/bin/sh\necho \"$1\" >> \"$(dirname \"$0\")/opened\"\n");
    QFile::setPermissions(program, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    qputenv("PATH", QFile::encodeName(desktop.path()) + ':' + qgetenv("PATH"));
    qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere"); // no file manager that selects files
    // The script runs detached and may write its line after the call has returned, so this waits
    // for it.
    const auto opened = [&](const QByteArray &what) {
        return waitFor([&] { return readFile(noted).split('\n').contains(what); });
    };

    EXPECT_TRUE(system_open::openAddress(QUrl("https://example.com/a?b=c&d=$HOME")));
    EXPECT_TRUE(opened("https://example.com/a?b=c&d=$HOME"));
    EXPECT_FALSE(system_open::openAddress(QUrl("file:///etc/passwd")));

    // The space and the Chinese letters have to arrive percent-encoded.
    const QString folder = desktop.filePath("婚礼 1");
    EXPECT_TRUE(system_open::openFolder(folder));
    EXPECT_TRUE(opened(QUrl::fromLocalFile(folder).toEncoded()));

    // Without a bus the call fails, and the folder around the file is opened.
    EXPECT_TRUE(async::wait(system_open::revealFile(program)));
    EXPECT_TRUE(opened(QUrl::fromLocalFile(desktop.path()).toEncoded()));
    EXPECT_FALSE(async::wait(system_open::revealFile(desktop.filePath("none"))));
    // The web address and two folders; the refused address and the missing file left no line.
    EXPECT_EQ(readFile(noted).count('\n'), 3);
}
