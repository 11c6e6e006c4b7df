/*
 * Sends calls through a MethodChannel, as the application does, to a PrinterChannel that works
 * with a running print server. Each test gets its own channel, folder and photo, but takes the
 * server from PrintServer::running(), so tests use job references of their own and put changed
 * queue defaults back. Many tests carry the ticket from one answer into the next call, which
 * checks that settings survive the way out and back. What was printed is read from the files and
 * pages that the server keeps.
 */
#include "runner/printing/printer_channel.h"

#include "base/files.h"
#include "base/wait.h"
#include "testing/print_server.h"
#include "testing/wait.h"

#include <QFile>
#include <QImage>
#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

namespace {

struct PrinterChannelTest : testing::Test {
    const PrintServer &server = PrintServer::running();
    MethodChannel calls{"printer"};
    // Declared after calls, which it refers to, and so destroyed before it; its destructor still
    // needs the channel to remove the handler.
    PrinterChannel channel{calls};
    QTemporaryDir folder;
    QString photo = folder.filePath("photo.jpg");

    void SetUp() override {
        QImage image(1200, 1800, QImage::Format_RGB32);
        image.fill(Qt::darkGreen);
        ASSERT_TRUE(image.save(photo));
    }
    QVariantMap request(const QString &jobRef) const {
        return {{"printer", "photo"}, {"path", photo}, {"jobRef", jobRef}, {"copies", 1}};
    }
    // Waits for the answer; an error answer comes out as a ChannelError.
    QVariant call(const QString &method, const QVariant &arguments) {
        return async::wait(calls.call(method, arguments));
    }
    // Joins code and message so that one comparison checks both. An empty text means that the call
    // succeeded; other exceptions pass through and fail the test.
    QString failure(const QString &method, const QVariant &arguments) {
        try {
            call(method, arguments);
        } catch (const ChannelError &error) {
            return error.code + " " + QString::fromUtf8(error.what());
        }
        return {};
    }
};

TEST_F(PrinterChannelTest, PrintsAReferenceOnce) {
    QVariantMap first = request("first");
    first["options"] = QVariantMap{{"Cutter", "strips"}};
    const QString job = call("submitMacPrint", first).toMap()["jobId"].toString();
    ASSERT_TRUE(job.startsWith("photo-"));
    // The number behind the dash names the server's files: photo-17 is found as job-17.pdf, with
    // its options in job-17.options.
    const QString pdf = server.folder("photo") + "/job-" + job.section('-', 1) + ".pdf";
    ASSERT_TRUE(waitFor([&] { return QFile::exists(pdf); }));
    QFile told(pdf.chopped(3) + "options");
    ASSERT_TRUE(told.open(QIODevice::ReadOnly));
    EXPECT_TRUE(told.readAll().contains("Cutter=strips"));

    // The repeats go on for at least 15 * 100 ms = 1.5 s, so that the reference has to be
    // recognised after the job has ended too. They leave out the cutter option: the reference
    // alone decides that it is the same job.
    for (int later = 0; later < 15; ++later) { // the server forgets the titles of ended jobs
        ASSERT_EQ(call("submitMacPrint", request("first")).toMap()["jobId"].toString(), job);
        QTest::qWait(100);
    }
    const QString next = call("submitMacPrint", request("second")).toMap()["jobId"].toString();
    // The number right after the first job's shows that none of the repeats made a job.
    EXPECT_EQ(next.section('-', 1).toInt(), job.section('-', 1).toInt() + 1);
}

TEST_F(PrinterChannelTest, TellsTheQueuesPage) {
    const QVariantMap page = call("getMacPrinterPage", QVariantMap{{"printer", "photo"}}).toMap();
    EXPECT_EQ(page["name"], "w288h432");
    // The name stands for 288 x 432 points, which are 101.6 x 152.4 mm.
    EXPECT_NEAR(page["widthMm"].toDouble(), 101.6, 1e-9);
    EXPECT_NEAR(page["heightMm"].toDouble(), 152.4, 1e-9);
    EXPECT_EQ(page["orientation"], 3);
    const QVariant ticket = page["nativeTicket"];
    // The whole map is compared, ticket included, so writing the settings again has to give the
    // same text.
    EXPECT_EQ(call("getMacPrinterPage", QVariantMap{{"printer", "photo"}, {"ticket", ticket}}).toMap(), page);
    // The ticket names the queue "photo", so "second" has to refuse it.
    EXPECT_TRUE(failure("getMacPrinterPage", QVariantMap{{"printer", "second"}, {"ticket", ticket}})
                    .startsWith("native_settings_invalid 无法读取系统打印设置："));
}

// A driver that nobody here wrote has papers and options that exclude each other.
TEST_F(PrinterChannelTest, OffersWhatTheDriverDoesWithoutContradictions) {
    ASSERT_TRUE(PrintServer::running().addQueue("dyesub", QCoreApplication::applicationDirPath() +
                                                              "/../../testing/printers/dyesub.drv"));
    QVariantMap question{{"printer", "dyesub"}};
    // Keeps the ticket of each answer in the question, so the choices add up from call to call and
    // their order matters.
    const auto choose = [&](const char *option, const char *choice) {
        question["option"] = option;
        question["choice"] = choice;
        const QVariantMap offer = call("getPrinterOffer", question).toMap();
        question["ticket"] = offer["page"].toMap()["nativeTicket"];
        return offer;
    };
    // Without an option or a ticket the answer shows the queue's settings as they stand.
    const QVariantMap offer = choose("", "");
    EXPECT_EQ(offer["offered"].toList().size(), 3);
    EXPECT_EQ(offer["options"].toMap()["Cutter"], "Normal");
    EXPECT_EQ(choose("Cutter", "2Inch")["options"].toMap()["Cutter"], "2Inch");
    // The ticket still holds the 2Inch cut chosen just before, which this paper excludes.
    const QVariantMap larger = choose("PageSize", "dnp6x8");
    EXPECT_EQ(larger["options"].toMap()["Cutter"], "Normal"); // it had to give way
    EXPECT_NEAR(larger["page"].toMap()["heightMm"].toDouble(), 206.2, 0.1);
    // The orientation is chosen like a driver's option but told as part of the page.
    EXPECT_EQ(choose("orientation-requested", "4")["page"].toMap()["orientation"], 4);
    // Asked with a map of its own, so the refused choice leaves the ticket in question as it was.
    EXPECT_NE(failure("getPrinterOffer", QVariantMap{{"printer", "dyesub"}, {"option", "PageSize"}, {"choice", "A4"}}),
              "");

    // Another driver takes the queue over and knows nothing of that paper.
    QVariantMap order = request("other driver");
    order["printer"] = "dyesub";
    // The ticket comes from the last choice and still holds the paper dnp6x8.
    order["ticket"] = question["ticket"];
    // The queue keeps its name, so a ticket's queue check can't notice the change; only looking up
    // the paper can.
    ASSERT_TRUE(PrintServer::running().addQueue("dyesub", server.folder("photo") + "/../photo.ppd"));
    EXPECT_EQ(failure("submitMacPrint", order),
              "native_settings_invalid 原生打印失败：invalid(\"打印机驱动没有此纸张：dnp6x8，请重新选择打印设置\")");
}

// Some driverless printers' descriptions name a medium that they don't have.
TEST_F(PrinterChannelTest, PrintsWhereTheDriversDefaultIsNotOffered) {
    QFile plain(server.folder("photo") + "/../photo.ppd");
    ASSERT_TRUE(plain.open(QIODevice::ReadOnly));
    const QString odd = folder.filePath("odd.ppd");
    // Adds a MediaType whose default, Unknown, is not among its choices Glossy and Matte.
    replaceFile(odd, plain.readAll() + "*OpenUI *MediaType/Media: PickOne\n*DefaultMediaType: Unknown\n"
                                       "*MediaType Glossy/Glossy: \"\"\n*MediaType Matte/Matte: \"\"\n"
                                       "*CloseUI: *MediaType\n");
    ASSERT_TRUE(PrintServer::running().addQueue("odd", odd));
    QVariantMap order = request("odd default");
    order["printer"] = "odd";
    // The ticket is made from the driver's own defaults, so the submission has to cope with the
    // medium that isn't offered.
    order["ticket"] = call("getMacPrinterPage", QVariantMap{{"printer", "odd"}}).toMap()["nativeTicket"];
    EXPECT_EQ(failure("submitMacPrint", order), "");
    // An accepted job is not enough; a page has to come out as well.
    EXPECT_TRUE(waitFor([&] { return server.pages("odd").size() == 1; }));
    const QVariantMap choice{{"printer", "odd"}, {"option", "MediaType"}, {"choice", "Matte"}};
    EXPECT_EQ(call("getPrinterOffer", choice).toMap()["options"].toMap()["MediaType"], "Matte");
}

// The system would turn the page once more.
TEST_F(PrinterChannelTest, KeepsThePageOfAQueueThatPrintsAcross) {
    // Sets the queue's own default on the server: "4" is landscape and "3" portrait.
    const auto turnQueue = [](const char *orientation) {
        return QProcess::execute("lpadmin",
                                 {"-p", "second", "-o", QString("orientation-requested-default=") + orientation});
    };
    ASSERT_EQ(turnQueue("4"), 0);
    QVariantMap across = request("across");
    across["printer"] = "second";
    const QString job = call("submitMacPrint", across).toMap()["jobId"].toString();
    const QString pdf = server.folder("second") + "/job-" + job.section('-', 1) + ".pdf";
    // Asked again and again, because the file may be missing or half written at first; pdfinfo's
    // output then lacks the size and the answer is false. A page turned once more would read 432 x
    // 288.
    const auto isWhole = [&] {
        QProcess info;
        info.start("pdfinfo", {pdf});
        return info.waitForFinished() && info.readAllStandardOutput().contains("288 x 432 pts");
    };
    EXPECT_TRUE(waitFor(isWhole));
    // The queue is told as landscape although the page printed above stayed upright.
    EXPECT_EQ(call("getMacPrinterPage", QVariantMap{{"printer", "second"}}).toMap()["orientation"], 4);
    // Puts the queue back to portrait for whatever uses it next.
    EXPECT_EQ(turnQueue("3"), 0);
}

// Some papers are a part of what the driver calls their page. The margins of an ordinary printer belong to its sheet.
TEST_F(PrinterChannelTest, TellsTheSheetThatComesOut) {
    const QString description = folder.filePath("cutter.drv");
    // A CustomMedia line gives width and length, then the left, bottom, right and top margins, all
    // in points. The star marks the default paper.
    replaceFile(description, "Manufacturer \"Test\"\nModelName \"Cutter\"\nVersion 1.0\nDriverType custom\n"
                             "Filter application/vnd.cups-pdf 0 -\nPCFileName \"cutter.ppd\"\n"
                             "*CustomMedia \"w144h432/2x6\" 297.6 460.8 148.8 9.12 0 9.12 \"\" \"\"\n"
                             "CustomMedia \"w324h486/4.5x6.75\" 338 584 0 90 0 0 \"\" \"\"\n"
                             "CustomMedia \"w288h432/4x6\" 288 432 18 33 18 0 \"\" \"\"\n");
    ASSERT_TRUE(PrintServer::running().addQueue("cutter", description));
    // The first paper loses its left half, 297.6 - 148.8 = 148.8, but keeps its full length
    // despite margins of 9.12. The second loses 90 at the bottom, 584 - 90 = 494. The third has
    // the margins of an ordinary printer and keeps its whole size.
    const struct {
        const char *paper;
        QSizeF points;
    } papers[] = {{"w144h432", {148.8, 460.8}}, {"w324h486", {338, 494}}, {"w288h432", {288, 432}}};
    for (const auto &[paper, points] : papers) {
        QVariantMap question{{"printer", "cutter"}, {"option", "PageSize"}, {"choice", paper}};
        const QVariantMap offered = call("getPrinterOffer", question).toMap()["page"].toMap();
        EXPECT_NEAR(offered["widthMm"].toDouble(), points.width() * 25.4 / 72, 0.1) << paper;
        EXPECT_NEAR(offered["heightMm"].toDouble(), points.height() * 25.4 / 72, 0.1) << paper;
        // A ticket doesn't hold the margins beside the sheet, so the same page can only come back
        // if they are found again from the driver. The option and choice still in the map are not
        // read by this call.
        question["ticket"] = offered["nativeTicket"];
        EXPECT_EQ(call("getMacPrinterPage", question).toMap(), offered) << paper;
    }
}

TEST_F(PrinterChannelTest, TellsAPapersLengths) {
    const auto lengths = [&](const QVariantList &question) { return call("getPrinterPaperDimensions", question); };
    // The list holds the queue and then the paper. Unlike the page's lengths, these are in points.
    EXPECT_EQ(lengths({"photo", "w432h576"}), (QVariantMap{{"widthPoints", 432.0}, {"heightPoints", 576.0}}));
    // A paper that the queue doesn't know is a null answer, whereas an unknown queue is an error.
    EXPECT_TRUE(lengths({"photo", "A0"}).isNull());
    // The number 4 is no text, so the whole list is dropped and even the valid queue name counts
    // as missing.
    EXPECT_EQ(failure("getPrinterPaperDimensions", QVariantList{"photo", 4}), "printer_missing 找不到指定打印机");
    EXPECT_EQ(failure("getPrinterPaperDimensions", QVariantList{"gone", "A4"}),
              "printer_missing 找不到系统打印机：gone");
}

TEST_F(PrinterChannelTest, SaysWhyNothingPrints) {
    // No arguments at all become an empty map, which has no printer.
    EXPECT_EQ(failure("getMacPrinterPage", {}), "native_settings_invalid 无法读取系统打印设置：缺少打印机");
    // A list is refused before anything is queued, so this message lacks the frame that the two
    // below have.
    EXPECT_EQ(failure("submitMacPrint", QVariantList{}), "native_settings_invalid 缺少打印参数");
    // Everything but the reference is filled in; an empty one is refused like a missing one.
    QVariantMap incomplete = request("");
    EXPECT_EQ(failure("submitMacPrint", incomplete),
              "native_settings_invalid 原生打印失败：invalid(\"打印参数不完整\")");
    QVariantMap unknown = request("x");
    unknown["printer"] = "gone";
    EXPECT_EQ(failure("submitMacPrint", unknown),
              "native_settings_invalid 原生打印失败：invalid(\"找不到系统打印机：gone\")");
}

} // namespace
