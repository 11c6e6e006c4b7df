/*
 * Runs a RetouchProbe against two temporary folders, with the test itself playing the program that
 * retouches photos. A test starts a run with send(), waits for the photo in the out folder, puts
 * an answer into the back folder or leaves it empty, and reads the ending through codeOf(). Short
 * paces keep the waits in milliseconds. The last test checks just the rules for where the folders
 * may lie.
 */
#include "base/files.h"
#include "base/wait.h"
#include "photographer/retouch_folders.h"
#include "photographer/retouch_probe.h"
#include "testing/wait.h"

#include <QBuffer>
#include <QDir>
#include <QImage>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

QByteArray photo(const char *colour) {
    QImage picture(900, 600, QImage::Format_RGB32);
    picture.fill(QColor(colour));
    QBuffer buffer;
    buffer.open(QBuffer::WriteOnly);
    picture.save(&buffer, "JPG");
    return buffer.data();
}

struct RetouchProbeTest : testing::Test {
    QTemporaryDir folder;
    const QString out = folder.filePath("out"), back = folder.filePath("back");
    const SettlingFiles::Pace pace{.quiet = 50ms, .longest = 200ms};

    async::Shared<RetouchProbe::Result> send(RetouchProbe &probe) {
        return async::Shared(probe.run(photo("tan"), out, back, [this] { isSent = true; }));
    }
    // Waits for the run's end and gives the code of the Problem it ended with, or an empty string
    // when it brought a result. waitForFinished() throws again what the run threw.
    static QString codeOf(const async::Shared<RetouchProbe::Result> &run) {
        EXPECT_TRUE(waitFor([&] { return run.future().isFinished(); }));
        try {
            run.future().waitForFinished();
        } catch (const Problem &problem) {
            return problem.code();
        }
        return {};
    }
    void expectTidy() const {
        EXPECT_TRUE(QDir(out).isEmpty());
        EXPECT_TRUE(QDir(back).isEmpty());
    }
    bool isSent = false;
};

} // namespace

// The 300 ms wait is longer than both paces (50 and 200 ms), so a probe that took a file merely
// because it had gone quiet would end on the first 900 bytes. The guest's file also ends in
// _edited but bears another name: it must be neither taken as the answer nor removed.
TEST_F(RetouchProbeTest, APhotoGoesOutAndComesBack) {
    RetouchProbe probe(pace);
    const auto run = send(probe);
    ASSERT_TRUE(waitFor([&] { return isSent; }));
    const QString name = QDir(out).entryList(QDir::Files).value(0);
    EXPECT_EQ(readFile(out + "/" + name), photo("tan"));
    replaceFile(back + "/0001_edited.jpg", photo("red")); // a guest's
    const QString retouched = back + "/" + QString(name).replace(".jpg", "_edited.JPG");
    QFile file(retouched);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(photo("white").first(900));
    file.flush();
    EXPECT_FALSE(QTest::qWaitFor([&] { return run.future().isFinished(); }, 300));
    file.write(photo("white").mid(900));
    file.close();
    EXPECT_EQ(codeOf(run), "");
    EXPECT_EQ(run.future().result().photo, photo("white"));
    EXPECT_TRUE(QFile::remove(back + "/0001_edited.jpg"));
    expectTidy();
}

TEST_F(RetouchProbeTest, LeavesNothingWhenNobodyAnswers) {
    RetouchProbe impatient(pace, 200ms);
    EXPECT_EQ(codeOf(send(impatient)), RetouchProbe::noAnswer);
    expectTidy();

    std::optional<RetouchProbe> probe(pace);
    const auto run = send(*probe);
    // A second run while the first is still under way is refused and must not disturb it.
    EXPECT_THROW(async::wait(probe->run(photo("tan"), out, back, [] {})), Problem);
    ASSERT_TRUE(waitFor([&] { return !QDir(out).isEmpty(); }));
    probe.reset(); // its page was closed
    EXPECT_EQ(codeOf(run), RetouchProbe::cancelled);
    expectTidy();
}

TEST_F(RetouchProbeTest, TheFoldersMustBeApart) {
    QDir().mkpath(back);
    QFile::link(back, folder.filePath("link"));
    // The link leads to the back folder, so link/new lies inside it although neither the text nor
    // the disk shows such a folder yet. The last case is the opposite: its path begins with the
    // same text but is a neighbour, not a child.
    const struct {
        QString out, back, inbox;
        bool isFine;
    } cases[] = {
        {out, back, {}, true},
        {out, back, folder.filePath("inbox"), true},
        {"", back, {}, false},
        {out, " ", {}, false},
        {out, out + "/", {}, false},
        {out, out + "/a/b", {}, false},
        {folder.filePath("link/new"), back, {}, false},
        {folder.filePath("Out"), out, {}, false}, // on a stick that is one folder
        {out, back, back + "/inbox", false},
        {folder.filePath("earlier/photographer_inbox/out"), back, folder.filePath("inbox"), false},
        {folder.path() + "-out", folder.path(), {}, true},
    };
    for (const auto &each : cases) {
        bool isFine = true;
        try {
            checkRetouchFolders(each.out, each.back, each.inbox);
        } catch (const Problem &) {
            isFine = false;
        }
        EXPECT_EQ(isFine, each.isFine) << each.out.toStdString() << " " << each.back.toStdString();
    }
}
