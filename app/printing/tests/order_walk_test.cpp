#include "print_booth.h"

#include "base/files.h"
#include "base/wait.h"
#include "printing/printed_photo.h"
#include "testing/print_server.h"
#include "testing/wait.h"

#include <QBuffer>
#include <QDir>
#include <QImage>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>
#include <random>

using namespace std::chrono_literals;

namespace {

QByteArray photo(int number) {
    QImage image(300, 450, QImage::Format_RGB32);
    image.fill(qRgb(60 * number, 90, 120));
    QBuffer buffer;
    image.save(&buffer, "JPEG");
    return buffer.data();
}

// An evening at which everything happens: paper ends, jobs fail, the operator cancels and orders, the booth ends,
// the print server is started anew.
struct OrderWalk : testing::Test {
    PrintServer &server = PrintServer::running();
    QTemporaryDir folder;
    std::optional<PrintBooth> booth{std::in_place, folder.path()};
    std::mt19937 random{11};

    ~OrderWalk() override { end(); }
    void end() {
        if (!booth) return;
        booth->service.stop();
        EXPECT_TRUE(async::finishAll(20s));
        booth.reset();
    }
    int pick(size_t count) { return int(random() % count); }
    const PrintHistory &history() const { return booth->store.history(); }

    void toggle(const char *trouble, const QByteArray &content) const {
        const QString path = server.folder("photo") + "/" + trouble;
        if (!QFile::remove(path)) replaceFile(path, content);
    }
    void order(int number) {
        PrintRequest request;
        request.image = photo(number);
        request.sourceRefs = {QString::number(number)};
        request.profiles = {profileOf("photo")};
        async::wait(booth->service.submitPrint(request));
    }
    // Sheets of one job: it has the system's number, or its title has its own.
    int sheetsOf(const PrintJob &job) const {
        if (!job.id.startsWith("photo-")) return server.pagesTitled("photo", job.id);
        return QFile::exists(server.folder("photo") + "/job-" + job.id.section('-', 1) + ".pdf");
    }
};

} // namespace

// STEPS=2000 for the long form.
TEST_F(OrderWalk, PrintsEachCopyOnceAndRefusesNone) {
    const int steps = qEnvironmentVariableIsSet("STEPS") ? qEnvironmentVariableIntValue("STEPS") : 60;
    const auto sheetsInTray = [this] { return QDir(server.folder("photo")).entryList({"job-*.pdf"}).size(); };
    const qsizetype before = sheetsInTray();
    int asked = 0;
    for (int number : {1, 2, 3})
        order(number);
    asked += 3;
    for (int step = 0; step < steps; ++step) {
        const PrintJobRef job = history().records()[size_t(pick(history().records().size()))];
        const QString key = recordKey(*job);
        switch (pick(8)) {
        case 0:
            order(1 + pick(3)); // a guest taps once more: nothing new prints
            break;
        case 1:
        case 2: {
            const int copies = 1 + pick(2);
            EXPECT_EQ(async::wait(booth->service.reprint(key, copies)).records.size(), copies) << "step " << step;
            asked += copies;
            break;
        }
        case 3: // whoever looks at the tray orders only what isn't there
            if (canResubmit(history(), *job) && sheetsOf(*job) == 0) {
                try {
                    async::wait(booth->service.resubmit(key));
                } catch (const Problem &) { // it comes out just then
                }
            }
            break;
        case 4:
            if (!job->isOver()) async::wait(booth->service.cancelJob(key));
            break;
        case 5:
            pick(2) ? toggle("paper-out", {}) : toggle("exit-code", "1");
            QTest::qWait(150); // the printer looks after its paper now and then
            break;
        case 6: // as each night, when its logs are rotated
            if (pick(3) > 0) break;
            server.stop();
            server.start();
            break;
        default:
            if (pick(3) > 0) break;
            end();
            booth.emplace(folder.path());
            async::wait(booth->service.takeOutForgotten());
        }
        QTest::qWait(pick(4) * 20);
        for (const int number : {0, 1, 2})
            EXPECT_TRUE(sourceOf(booth->store, photoOf(history(), *history().records()[size_t(number)])));
    }
    for (const char *trouble : {"paper-out", "exit-code"})
        QFile::remove(server.folder("photo") + "/" + trouble);
    const auto isOver = [&] {
        const auto &records = history().records();
        return std::all_of(records.begin(), records.end(), [](const PrintJobRef &job) { return job->isOver(); }) &&
               QProcess::execute("sh", {"-c", "test -z \"$(lpstat -o photo)\""}) == 0;
    };
    ASSERT_TRUE(waitFor(isOver));

    // Each copy that was asked for has a first job and, after failures, others in its place: one sheet in all, if the
    // last one printed.
    int copies = 0, sheets = 0;
    for (const PrintJobRef &first : history().records()) {
        const int own = sheetsOf(*first);
        sheets += own;
        // Nobody knows after a restart, or where a sheet was coming out when it was cancelled.
        const bool isUnsure = first->status == PrintJobStatus::Error || first->outputMessage.contains("请核对出纸");
        EXPECT_TRUE(isUnsure || own == (first->status == PrintJobStatus::Done)) << first->id.toStdString();
        if (history().byKey(first->requestKey)) continue; // it took another one's place
        ++copies;
        int printed = own;
        PrintJobRef last = first;
        for (auto next = history().ofRequest(recordKey(*last)); !next.empty();
             next = history().ofRequest(recordKey(*last))) {
            last = next.front();
            printed += sheetsOf(*last);
        }
        EXPECT_LE(printed, 1) << first->id.toStdString();
        EXPECT_TRUE(last->status != PrintJobStatus::Done || printed == 1) << first->id.toStdString();
    }
    EXPECT_LE(copies, asked); // more copies are first of all those that never came
    EXPECT_EQ(sheets, sheetsInTray() - before);
}
