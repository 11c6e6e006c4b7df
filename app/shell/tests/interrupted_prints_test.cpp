/*
 * Prints a photo through a real print queue, closes the booth before the print is finished and
 * starts a second booth on the same folder. The notices of the second booth show whether it asks
 * for the operator: not after a photo that came out, but after one that was stuck without paper.
 */
#include "base/wait.h"
#include "runner/printing/printer_channel.h"
#include "shell/application/printing.h"
#include "testing/print_server.h"
#include "testing/wait.h"

#include <QBuffer>
#include <QDir>
#include <QQuickWindow>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// Members are built in the order of their declaration, so channels and window exist before the
// core that takes them. The constructor's body runs last, so startup finds both rooms in place.
struct PrintingBooth {
    explicit PrintingBooth(const QString &folder) : core(AppPaths(folder), channels, window) {
        async::wait(core.locale.choose("zh-CN"));
        core.mode.set(AppMode::admin);
        async::wait(core.startup.run());
        EXPECT_TRUE(async::finishAll(30s));
    }
    ~PrintingBooth() {
        printing.service.stop();
        EXPECT_TRUE(async::finishAll(30s));
    }

    Channels channels;
    PrinterChannel machine{channels.printer};
    QQuickWindow window;
    Core core;
    EventsRoom events{core};
    PrintingRoom printing{core, events};
};

} // namespace

// The booth is switched off while the night's last photo is coming out, or waits for paper.
TEST(InterruptedPrints, OnlyAPhotoThatDidNotComeOutAsksForTheOperator) {
    PrintServer &server = PrintServer::running();
    const QDir tray(server.folder("photo"));
    PrintRequest order;
    QBuffer file(&order.image);
    QImage photo(1200, 1800, QImage::Format_RGB32);
    photo.fill(Qt::white);
    ASSERT_TRUE(photo.save(&file, "JPEG"));
    order.profiles = {PrinterProfile{.id = "photo", .printerId = "mac_cups:photo"}};
    for (const bool comesOut : {true, false}) {
        QTemporaryDir folder;
        // The mere presence of this file in the printer's folder sets the trouble, and its name
        // chooses which; it is removed once the first booth is gone.
        QFile trouble(tray.filePath(comesOut ? "slow" : "paper-out"));
        ASSERT_TRUE(trouble.open(QFile::WriteOnly));
        {
            PrintingBooth before(folder.path());
            const QString key = async::wait(before.printing.service.submitPrint(order)).records.value(0);
            EXPECT_TRUE(waitFor([&] {
                return comesOut ? !tray.entryList({"*.pdf"}).isEmpty()
                                : before.printing.service.obstacleOf(key) == Obstacle::NoPaper;
            }));
        }
        trouble.remove();
        // lpstat lists open jobs, so empty output means that the queue is done with the photo
        // before the next booth starts.
        EXPECT_TRUE(waitFor([] { return QProcess::execute("sh", {"-c", "test -z \"$(lpstat -o)\""}) == 0; }));
        // No notice is expected if the photo came out, and some text if it didn't.
        EXPECT_EQ(PrintingBooth(folder.path()).core.notices.text().isEmpty(), comesOut);
    }
}
