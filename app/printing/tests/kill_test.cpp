#include "base/wait.h"
#include "printing/paper/paper_ledger.h"
#include "testing/print_server.h"
#include "testing/wait.h"

#include <QDir>
#include <QImage>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>
#include <random>

namespace {

struct Page {
    QString systemId, title; // such as "photo-17", and the booth's own number of the job
};

QList<Page> printedPages(const PrintServer &server) {
    QList<Page> pages;
    for (const QString queue : {"photo", "second", "dyesub"}) {
        const QDir folder(server.folder(queue));
        for (const QString &name : folder.entryList({"job-*.pdf"})) {
            QFile options(folder.filePath(name.chopped(3) + "options"));
            EXPECT_TRUE(options.open(QIODevice::ReadOnly));
            pages << Page{queue + name.mid(3).chopped(4), QString(options.readAll()).section(' ', 0, 0).mid(6)};
        }
    }
    return pages;
}

} // namespace

// The booth dies at random moments while it prints, and after each start somebody orders the last photos again.
// KILLS=200 for the long form.
TEST(PrintingKilledAtRandom, PrintsNothingTwiceAndLosesNothing) {
    PrintServer &server = PrintServer::running();
    const QString printers = QCoreApplication::applicationDirPath() + "/../../testing/printers/";
    ASSERT_TRUE(server.addQueue("dyesub", printers + "dyesub.drv"));
    const QTemporaryDir folder;
    ASSERT_TRUE(QImage(300, 450, QImage::Format_Grayscale8).save(folder.filePath("photo.jpg")));
    const int kills = qEnvironmentVariableIntValue("KILLS") > 0 ? qEnvironmentVariableIntValue("KILLS") : 8;
    std::mt19937 random(7);
    int accepted = 0; // orders of which the booth has said so
    for (int kill = 0; kill < kills; ++kill) {
        QProcess booth;
        booth.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        booth.start(QCoreApplication::applicationDirPath() + "/print_victim",
                    {folder.path(), QString::number(std::max(1, accepted - 2)), printers + "photo_paper.icc"});
        ASSERT_TRUE(booth.waitForReadyRead(20'000));
        QTest::qSleep(int(random() % 150));
        const auto isEnough = [&] { return kill < kills - 1 || !printedPages(server).isEmpty(); };
        EXPECT_TRUE(waitFor(isEnough)); // a busy machine prints nothing in the shorter lives
        booth.kill();
        booth.waitForFinished();
        for (const QByteArray &line : booth.readAllStandardOutput().split('\n'))
            accepted = std::max(accepted, line.toInt());
    }
    const auto idle = [] { return QProcess::execute("sh", {"-c", "test -z \"$(lpstat -o)\""}) == 0; };
    ASSERT_TRUE(waitFor(idle));

    PrintHistoryStore store(folder.path());
    async::wait(store.load());
    const QList<Page> pages = printedPages(server);
    QMap<QString, int> orders, prints; // by photo
    for (const PrintJobRef &job : store.history().records()) {
        const auto isOfJob = [&](const Page &page) { return page.systemId == job->id || page.title == job->id; };
        const auto count = std::count_if(pages.begin(), pages.end(), isOfJob);
        ++orders[job->sessionRef];
        prints[job->sessionRef] += int(count);
        EXPECT_TRUE(job->isOver());
        const bool printed = job->status == PrintJobStatus::Done, unsure = job->status == PrintJobStatus::Error;
        EXPECT_TRUE(unsure || count == printed) << job->id.toStdString() << " has " << count << " pages";
    }
    for (int photo = 1; photo <= accepted; ++photo) {
        const QString ref = "pho_" + QString::number(photo);
        EXPECT_EQ(orders[ref], 1) << ref.toStdString();
        EXPECT_LE(prints[ref], 1) << ref.toStdString();
    }
    EXPECT_EQ(std::accumulate(prints.begin(), prints.end(), 0), pages.size()); // every page has its record
    EXPECT_GT(pages.size(), 0);

    // The paper of each finished print is counted, and none twice.
    PaperLedger paper(folder.filePath("paper"), store);
    async::wait(paper.load());
    int used = 0, done = 0;
    for (const auto &[key, stock] : paper.book().stocks())
        used += stock.confirmedConsumed;
    for (const PrintJobRef &job : store.history().records())
        done += completedCount(*job);
    EXPECT_GE(used, done); // a sheet may be counted just before its record says that it is done
    EXPECT_LE(used, int(pages.size()));
    EXPECT_TRUE(async::finishAll(std::chrono::seconds(10)));
    QProcess::execute("lpadmin", {"-x", "dyesub"});
    std::printf("%d orders accepted, %d pages printed\n", accepted, int(pages.size()));
}
