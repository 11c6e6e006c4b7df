/*
 * Checks what the records section shows and exports, from one small made-up evening of prints. The
 * first test turns that history straight into a CSV table and compares its lines. The second
 * writes the same history to disk, loads it through the store and works the real page with clicks
 * and keys: search by number, open an event, reprint, export. Its last check ties both together,
 * as the exported file must equal the table made directly from the store's history.
 */
#include "print_screens/print_centre_view_model.h"
#include "print_screens/records/print_data_csv.h"

#include "base/files.h"
#include "base/wait.h"
#include "core/tests/shown_page.h"
#include "platform/app_paths/app_paths.h"
#include "printing/virtual_print_driver.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <QTemporaryDir>
#include <QTest>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

PrintJob printOf(int number, const QString &event, PrintJobStatus status) {
    static const auto profile = [] {
        PrinterProfile profile;
        profile.printerId = "mac_cups:DS620";
        profile.printerName = "DS620";
        return std::make_shared<PrinterProfile>(profile);
    }();
    PrintJob job;
    job.id = "DS620-" + QString::number(number);
    job.recordId = event + "-" + QString::number(number);
    job.photoNumber = QString::number(number);
    job.eventId = event;
    // The quotes in the name have to come out doubled in the CSV, and the template name below must
    // not reach a spreadsheet as a formula.
    job.eventName = "婚礼 \"" + event + "\"";
    job.templateName = "=SUM(A1)";
    job.submittedProfile = profile;
    job.status = status;
    // One minute per number: print 3 is made 9 minutes before print 12, so order by time and order
    // by number agree.
    job.createdAt = job.finishedAt = QDateTime::fromMSecsSinceEpoch(1'760'000'000'000 + number * 60'000);
    return job;
}

PrintHistory evening() {
    PrintHistory history;
    // Put in out of order on purpose, since the table has to list them as 3, 4, 12, 25.
    for (const int number : {12, 3, 25})
        history.put(std::make_shared<PrintJob>(printOf(number, "a", PrintJobStatus::Done)));
    history.put(std::make_shared<PrintJob>(printOf(4, "a", PrintJobStatus::Cancelled)));
    history.put(std::make_shared<PrintJob>(printOf(1, "b", PrintJobStatus::Done)));
    // Seven older prints that are known as a sum only. They count in the event's total but have no
    // line of their own.
    history.setBaseline("a", 7);
    return history;
}

} // namespace

TEST(PrintDataCsv, AddsUpAndHoldsNoFormulas) {
    const QByteArray table = printDataCsv(evening(), {}, {"a", "b", "gone"}, {{"a", 40}});
    EXPECT_TRUE(table.startsWith("\xEF\xBB\xBF\"")); // or spreadsheets read no Chinese
    const QStringList lines = QString::fromUtf8(table).split("\r\n");
    // The header and the seven lines of "a" make 8. Three more are left for the other events, and
    // the split after the last line break gives the empty one.
    ASSERT_EQ(lines.size(), 12); // the last is empty
    EXPECT_TRUE(lines[0].startsWith("\"记录类型\",\"活动ID\""));
    // The 10 are the three finished prints and the baseline of 7; the cancelled print 4 isn't
    // among them. The 40 comes from the last argument.
    EXPECT_EQ(lines[1], R"("活动汇总","a","婚礼 ""a""","40","10")");
    EXPECT_EQ(lines[2], R"("无逐张明细的历史汇总","a","婚礼 ""a""","","7")");
    EXPECT_EQ(lines[3], R"("打印机汇总","a","婚礼 ""a""","","3","","","","","","mac_cups:DS620")");
    QStringList numbers;
    // Splitting at the quoted commas puts the photo number at place 5. Sorted as text, "12" would
    // come before "3".
    for (int line = 4; line < 8; ++line)
        numbers << lines[line].split("\",\"")[5];
    EXPECT_EQ(numbers, QStringList({"3", "4", "12", "25"}));
    EXPECT_TRUE(lines[4].contains("\"'=SUM(A1)\""));
    // 21 separators make 22 columns.
    EXPECT_EQ(lines[4].count("\",\""), 21);
}

TEST(PrintRecordsSection, ShowsAndExportsThePrintsOfEachEvent) {
    const QTemporaryDir folder;
    ASSERT_TRUE(QDir(folder.path()).mkpath("history/ledger"));
    // The file must be there before store.load() below, which reads it.
    replaceFile(folder.filePath("history/ledger/index.json"), evening().toJson());
    PrintHistoryStore store(folder.filePath("history"));
    PrinterList printers({});
    PrinterService service(store, printers, {});
    PreferencesStore preferences(folder.filePath("preferences.sqlite"));
    EventService events(preferences, folder.path());
    PrinterProfileService profiles(preferences);
    PaperLedger paper(folder.filePath("paper"), store);
    NoticeService notices;
    LocaleService locale(preferences, AppPaths::shipped("lib/l10n"));
    ShownPage shown;
    async::wait(locale.choose(qEnvironmentVariable("PAGE_LANGUAGE", "zh-CN")));
    async::wait(store.load());
    PrintCentreViewModel model({{service, profiles, notices, locale}, paper, events, {}}, shown.handle);
    QQuickView view;
    ASSERT_TRUE(page::open(view, "PrintScreens/PrintCentrePage", model));
    const auto type = [&](const QString &text) {
        // The sign travels as the text of the event, so no key code has to be found for it.
        for (QChar sign : text)
            QTest::sendKeyEvent(QTest::Click, &view, Qt::Key_unknown, sign, {});
    };
    model.monitor()->find("a-25"); // the field searches the event that is shown
    ASSERT_TRUE(page::click(view, "print-inline-numberInput"));
    type("25");
    EXPECT_TRUE(waitFor([&] { return model.numberReprint()->count() == 1; }));
    EXPECT_TRUE(page::savePicture(view, "print_by_number"));
    model.setSection(PrintCentreViewModel::Records);
    ASSERT_TRUE(page::click(view, "print-event-toggle-a"));
    // Here the cancelled print counts and the baseline doesn't: 12, 3, 25 and 4.
    EXPECT_EQ(model.records()->index(0).data(PrintRecordsModel::PhotoCount), 4);
    EXPECT_TRUE(page::savePicture(view, "print_records"));
    ASSERT_TRUE(page::click(view, "print-quick-search-open"));
    ASSERT_TRUE(page::click(view, "print-quick-searchInput"));
    type("25");
    EXPECT_TRUE(waitFor([&] { return model.photoReprint()->count() == 1; }));
    EXPECT_TRUE(page::savePicture(view, "print_records_reprint"));
    ASSERT_TRUE(page::click(view, "closeReprint"));

    // The export takes its folder from this variable, so it must be set before the click. It is
    // unset again below, as the environment is shared by the whole process.
    qputenv("BOOTH_CHOOSE", folder.path().toUtf8());
    ASSERT_TRUE(page::click(view, "records-export"));
    ASSERT_TRUE(waitFor([&] { return notices.text().startsWith("打印数据已导出："); }));
    const QStringList tables = QDir(folder.path()).entryList({"打印数据_*.csv"});
    ASSERT_EQ(tables.size(), 1);
    EXPECT_EQ(readFile(folder.filePath(tables.first())), printDataCsv(store.history(), {}, {"a", "b"}, {}));
    qunsetenv("BOOTH_CHOOSE");

    // Running tasks may still use the objects above, so they have to end before this function
    // leaves and destroys them.
    service.stop();
    EXPECT_TRUE(async::finishAll(30s));
}
