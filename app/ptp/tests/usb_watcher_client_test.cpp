/*
 * Runs the client against a small shell script in place of plug_watch, and checks which events it
 * tells and when it stops restarting.
 */
#include "ptp/usb_watcher_client.h"
#include "testing/wait.h"

#include <QFile>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

TEST(UsbWatcherClient, TellsEventsAndGivesUpAfterFiveEnds) {
    const QTemporaryDir folder;
    QFile program(folder.filePath("plug_watch"));
    ASSERT_TRUE(program.open(QFile::WriteOnly));
    program.write("#!/bin/sh\n"
                  "echo '{\"event\":\"init\",\"present\":true}'\n"
                  "echo 'no json'\n"
                  "echo '{\"event\":\"detached\"}'\n");
    program.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
    // Closed before the start, since Linux doesn't execute a file that is open for writing.
    program.close();

    UsbWatcherClient watcher(program.fileName(), 1ms);
    QSignalSpy events(&watcher, &UsbWatcherClient::happened), end(&watcher, &UsbWatcherClient::gaveUp);
    ASSERT_TRUE(watcher.start());
    ASSERT_TRUE(waitFor([&] { return end.size() == 1; }));
    // Each of the five runs tells of two events, init with a camera present and detached; the line
    // that is no JSON is skipped.
    EXPECT_EQ(events.size(), 2 * 5);
    // The last line of a run was detached, and the program's end leaves that value alone.
    EXPECT_EQ(watcher.present(), false);
    EXPECT_FALSE(UsbWatcherClient(folder.filePath("missing")).start());
}
