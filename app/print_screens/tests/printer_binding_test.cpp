/*
 * Checks how printer profiles are chosen for templates, against queues of a running print server.
 * The fixture creates three profiles for two printers, and the tests share their ids by place. One
 * test binds and reorders profiles through the panel, one answers the picker's question, and one
 * prints a template's test page and looks at what the server received. The fixture's destructor
 * stops the service and waits for open tasks.
 */
#include "print_screens/binding/printer_binding_model.h"
#include "print_screens/binding/template_test_print_model.h"
#include "print_screens/printer_picker_model.h"

#include "base/wait.h"
#include "platform/app_paths/app_paths.h"
#include "printing/tests/print_booth.h"
#include "testing/page.h"
#include "testing/print_server.h"
#include "testing/wait.h"

#include <QImage>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// Two real queues, each with a profile, and a second profile for the first one.
struct PrinterBindingTest : testing::Test {
    // The members below are built in this order and use the ones above them: the booth needs the
    // folder, the desk needs nearly all of them.
    PrintServer &server = PrintServer::running();
    QTemporaryDir folder;
    PrintBooth booth{folder.path()};
    PreferencesStore preferences{folder.filePath("preferences.sqlite")};
    PrinterProfileService profiles{preferences};
    NoticeService notices;
    LocaleService locale{preferences, AppPaths::shipped("lib/l10n")};
    PrintDesk desk{booth.service, profiles, notices, locale};
    QStringList ids;

    void SetUp() override {
        async::wait(locale.choose(qEnvironmentVariable("PAGE_LANGUAGE", "zh-CN")));
        // ids[0] and ids[2] belong to "photo", ids[1] to "second". The tests count on these
        // places.
        for (const char *queue : {"photo", "second", "photo"}) {
            const QString name = queue, id = "mac_cups:" + name;
            ids << async::wait(profiles.create(name + " 配置", id, name)).id;
        }
    }
    ~PrinterBindingTest() override {
        // This runs before the members are destroyed, so no task is left that could still use
        // them.
        booth.service.stop();
        EXPECT_TRUE(async::finishAll(10s));
    }
};

} // namespace

TEST_F(PrinterBindingTest, BindsEachPrinterOnce) {
    PrinterBindingModel model(desk);
    QObject::connect(&model, &PrinterBindingModel::edited, &model,
                     [&](const QStringList &bound) { model.show(bound, {}, 1.5); }); // as the editor does
    QQuickView view;
    ASSERT_TRUE(page::open(view, "PrintScreens/binding/PrinterBindingPanel", model, {640, 1000}));
    ASSERT_TRUE(waitFor([&] { return !model.property("loading").toBool(); }));
    // The three profiles of the fixture are the last rows. With 5 rows, builtIn is 2 and they
    // stand at 2, 3 and 4.
    const int builtIn = int(model.allRows().size()) - 3;
    ASSERT_TRUE(page::click(view, "bind-" + QString::number(builtIn)));
    ASSERT_TRUE(page::click(view, "bind-" + QString::number(builtIn + 1)));
    EXPECT_EQ(model.bound(), ids.mid(0, 2));
    EXPECT_FALSE(model.allRows().last().canChange); // its printer has a place already
    ASSERT_TRUE(page::click(view, "binding-up-1"));
    EXPECT_EQ(model.bound(), QStringList({ids[1], ids[0]}));
    EXPECT_EQ(model.boundPrinters(), 2);
    EXPECT_TRUE(page::savePicture(view, "printer_binding"));
}

TEST_F(PrinterBindingTest, AsksForAPrinter) {
    PrinterPickerModel picker(desk);
    // The question stays open while the test goes on; the answer arrives through this future after
    // confirm().
    const async::Shared<std::optional<PrinterProfile>> answer(picker.ask("该模板未绑定打印机配置"));
    ASSERT_TRUE(waitFor([&] { return picker.isAsking(); }));
    // Three profiles give two entries, one for each printer.
    ASSERT_EQ(picker.entries().size(), 2);
    picker.setProperty("chosen", 1);
    picker.confirm();
    ASSERT_TRUE(waitFor([&] { return answer.future().isFinished(); }));
    EXPECT_EQ(answer.future().result()->id, ids[1]);
}

TEST_F(PrinterBindingTest, PrintsOneTestCopyOnTheChosenPrinter) {
    const QString picture = folder.filePath("test.jpg");
    QImage(600, 400, QImage::Format_RGB32).save(picture);
    Template design;
    design.name = "婚礼";
    design.printerProfileIds = ids.mid(0, 2);
    TemplateTestPrintModel model(desk, design, picture);
    async::wait(model.load());
    model.setProperty("chosen", 1);
    QString message;
    QObject::connect(&model, &TemplateTestPrintModel::ended, [&](const QString &text) { message = text; });
    model.print();
    // It must not print again, which the count of records below would show.
    model.print(); // a second press
    ASSERT_TRUE(waitFor([&] { return server.pages("second").size() == 1; }));
    EXPECT_TRUE(waitFor([&] { return message.startsWith("模板测试已打印"); }));
    EXPECT_EQ(booth.store.history().records().size(), 1u);
    EXPECT_EQ(booth.store.history().records().front()->eventId, "");
}
