/*
 * Sends test prints and a guest's print through the booth's service to a print server for tests,
 * then checks the reported obstacle and what reached the queue. The fixture provides the service,
 * a request with a JPEG and one "photo" profile, and helpers to count sheets and to name the files
 * that put the printer in trouble. The server outlives a single test, so sheets are counted from a
 * starting number and not from zero.
 */
#include "printing/tests/print_booth.h"

#include "base/files.h"
#include "base/wait.h"
#include "printing/test_prints.h"
#include "testing/print_server.h"
#include "testing/wait.h"

#include <QBuffer>
#include <QImage>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

struct TestPrintsTest : testing::Test {
    PrintServer &server = PrintServer::running();
    QTemporaryDir folder;
    PrintBooth booth{folder.path()};
    PrintRequest request;

    TestPrintsTest() {
        QBuffer picture(&request.image);
        QImage(300, 450, QImage::Format_RGB32).save(&picture, "JPEG");
        request.profiles = {profileOf("photo")};
    }
    // The service stops first and its unfinished work then gets 5 s to end, while the members that
    // this work may use still exist.
    ~TestPrintsTest() override {
        booth.service.stop();
        EXPECT_TRUE(async::finishAll(5s));
    }
    TestPrint print(bool mayWait = false) { return async::wait(printTest(booth.service, request, mayWait)); }
    qsizetype sheets() const { return server.pages("photo").size(); }
    // The printer is in this trouble as long as a file of that name lies in the queue's folder.
    QString trouble(const char *name) const { return server.folder("photo") + "/" + name; }
};

} // namespace

TEST_F(TestPrintsTest, SayWhatLiesInTheTray) {
    // Follows the count through the whole test. From 10 it goes to 11 with the first print, 12
    // after both troubles, 13 with the guest's photo and 14 with the test that waits.
    qsizetype before = sheets();
    EXPECT_EQ(print().obstacle, Obstacle::None);
    EXPECT_EQ(sheets(), ++before);

    const std::pair<const char *, Obstacle> troubles[]{{"paper-out", Obstacle::NoPaper}, {"off", Obstacle::NotReady}};
    for (const auto &[name, obstacle] : troubles) { // that show only when the printer has the job
        replaceFile(trouble(name), {});
        EXPECT_EQ(print().obstacle, obstacle) << name;
        // No open job means that the test was withdrawn and can't print once the trouble is over.
        EXPECT_EQ(booth.store.history().openJobs(), 0) << name;
        QFile::remove(trouble(name));
    }
    EXPECT_EQ(print().obstacle, Obstacle::None);
    EXPECT_EQ(sheets(), ++before) << "nothing that was taken back came later";

    replaceFile(trouble("off"), {}); // a guest's photo is there already
    async::wait(booth.service.submitPrint(request));
    EXPECT_EQ(print().obstacle, Obstacle::NotReady);
    QFile::remove(trouble("off"));
    EXPECT_TRUE(waitFor([&] { return booth.store.history().openJobs() == 0; }));
    // One sheet more, not two: the guest's photo was printed, and the test queued behind it was
    // not.
    EXPECT_EQ(sheets(), ++before);

    replaceFile(trouble("paper-out"), {});
    // With mayWait the obstacle is still reported, but the job stays and prints when paper is
    // back.
    EXPECT_EQ(print(true).obstacle, Obstacle::NoPaper); // a template's test waits
    QFile::remove(trouble("paper-out"));
    EXPECT_TRUE(waitFor([&] { return sheets() == before + 1; }));

    request.profiles.first().printMode = "2x6x2"; // which this printer has no paper for
    EXPECT_THROW(print(), Problem);
    // The count was not raised after the waiting test, so this is the same number as above: the
    // refused print added nothing.
    EXPECT_EQ(sheets(), before + 1);
}

// The driver's own settings, if they went along, would win over what was chosen.
TEST_F(TestPrintsTest, APrinterTestPageHasTheChosenColoursQualityAndSides) {
    const QString description = QCoreApplication::applicationDirPath() + "/../../testing/printers/office.drv";
    ASSERT_TRUE(server.addQueue("office", description));
    PrinterProfile profile = profileOf("office");
    profile.colorPrint = false;
    profile.quality = "High";
    profile.duplex = true;
    async::wait(printPrinterTestPage(booth.service, {.id = profile.printerId, .name = "office"}, profile));
    // With no page this is an empty array, so the checks below fail with a message. Quality "High"
    // has to arrive as 5, the IPP value for high.
    const QByteArray told = server.pages("office").value(0);
    for (const char *option : {"print-color-mode=monochrome", "print-quality=5", "sides=two-sided-long-edge",
                               "ColorModel=Gray", "Duplex=DuplexNoTumble"})
        EXPECT_TRUE(told.contains(option)) << option << " in " << told.data();
}
