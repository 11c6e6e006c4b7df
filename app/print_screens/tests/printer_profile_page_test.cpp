/*
 * Sets printers up through the settings page as an operator would, and checks what arrives at the
 * print server. The fixture adds a queue with a real inkjet driver, opens the page and waits until
 * the model lists it. The first test follows the driver's settings from the dialog through the
 * profile to the printed test page, then lets the paper run out. The second types a paper size
 * into a driver that allows custom ones. Most steps run in the background, so each is followed by
 * a wait before the next relies on it.
 */
#include "print_screens/print_centre_view_model.h"

#include "base/files.h"
#include "base/wait.h"
#include "core/tests/shown_page.h"
#include "platform/app_paths/app_paths.h"
#include "printing/tests/print_booth.h"
#include "testing/page.h"
#include "testing/print_server.h"
#include "testing/wait.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

// The operator sets a real queue up, whose driver is an inkjet printer's own.
struct PrinterProfilePageTest : testing::Test {
    PrintServer &server = PrintServer::running();
    QTemporaryDir folder;
    PrintBooth booth{folder.path()};
    PreferencesStore preferences{folder.filePath("preferences.sqlite")};
    EventService events{preferences, folder.path()};
    PrinterProfileService profiles{preferences};
    PaperLedger paper{folder.filePath("paper"), booth.store};
    NoticeService notices;
    LocaleService locale{preferences, AppPaths::shipped("lib/l10n")};
    ShownPage shown;
    // Built after the services it is given and before the view, so it outlives the page that shows
    // it and is gone before the services are.
    PrintCentreViewModel model{{{booth.service, profiles, notices, locale}, paper, events, {}}, shown.handle};
    QQuickView view;

    void SetUp() override {
        async::wait(locale.choose(qEnvironmentVariable("PAGE_LANGUAGE", "zh-CN")));
        const QString description = folder.filePath("EP-10VA.ppd");
        const QString uri = "escpr:0/cups/model/epson-inkjet-printer-escpr/Epson-EP-10VA_Series-epson-escpr-en.ppd";
        // The CUPS driver program writes the printer's description out, and the shell puts it into
        // the file that addQueue() takes. A status other than 0 ends the setup here.
        const QString extract = "/usr/lib/cups/driver/escpr cat '" + uri + "' > " + description;
        ASSERT_EQ(std::system(extract.toUtf8()), 0);
        ASSERT_TRUE(server.addQueue("EP-10VA", description));
        ASSERT_TRUE(page::open(view, "PrintScreens/PrintCentrePage", model));
        model.setProperty("section", PrintCentreViewModel::Settings);
        // The queue added above makes three, with two that the server has already.
        ASSERT_TRUE(waitFor([&] { return model.printers().size() == 3; }));
    }
    ~PrinterProfilePageTest() override {
        booth.service.stop();
        EXPECT_TRUE(async::finishAll(10s));
    }
    // Null while no profile is being edited. The tests ask for it anew each time, as saving closes
    // the editor.
    PrinterProfileEditorModel *editor() { return model.profiles()->editor(); }
    static int placeOf(const PrinterSettingsModel &settings, const QString &option, const QString &label) {
        for (int row = 0; row < settings.rowCount(); ++row)
            if (settings.index(row).data(PrinterSettingsModel::Name) == option)
                return int(settings.index(row).data(PrinterSettingsModel::Labels).toStringList().indexOf(label));
        // An option that isn't there gives -1, and so does a label that the option doesn't offer,
        // through indexOf().
        return -1;
    }
};

TEST_F(PrinterProfilePageTest, WhatIsSetReachesThePrinter) {
    profiles.load();
    ASSERT_TRUE(page::click(view, "newProfile"));
    ASSERT_TRUE(waitFor([&] { return editor() && !editor()->driverPaperName().isEmpty(); }));
    const QStringList names = editor()->printerNames();
    const int epson = int(
        std::find_if(names.begin(), names.end(), [](auto &name) { return name.contains("EP-10VA"); }) - names.begin());
    editor()->setPrinterIndex(epson);
    // The paper is read from the driver after the change of printer. Opening the settings earlier
    // could meet the former printer's.
    ASSERT_TRUE(waitFor([&] { return editor()->driverPaperName() == "A4"; }));

    editor()->openSettings();
    PrinterSettingsModel *settings = editor()->settings();
    ASSERT_TRUE(waitFor([&] { return settings->isReady(); }));
    const auto choose = [&](const QString &option, const QString &label) {
        settings->choose(option, placeOf(*settings, option, label));
        // The driver may adjust other options after a choice, so the next choice waits until the
        // settings are no longer busy.
        return waitFor([&] { return !settings->property("busy").toBool(); });
    };
    ASSERT_TRUE(choose("PageSize", "KG size (Borderless)"));
    EXPECT_TRUE(page::savePicture(view, "printer_settings"));
    // Two-sided printing and borderless paper exclude each other with this driver.
    const QStringList twoSided = settings->index(2).data(PrinterSettingsModel::Labels).toStringList();
    ASSERT_TRUE(choose("Duplex", twoSided[1]));
    // Either text will do: the conflict may be resolved with a note or reported as a problem, but
    // not passed over in silence.
    EXPECT_NE(settings->property("adjusted").toString() + settings->property("problem").toString(), "");
    // Choosing the borderless paper again must turn two-sided printing off, which is why the
    // printed page is expected to say Duplex=None.
    ASSERT_TRUE(choose("PageSize", "KG size (Borderless)"));
    settings->accept();
    // The profile keeps the driver's own name for the paper, not the label "KG size (Borderless)".
    EXPECT_EQ(editor()->driverPaperName(), "T4X6FULL");

    editor()->setMargin("left", "10");
    editor()->setProperty("scalePercent", 90);
    EXPECT_TRUE(page::savePicture(view, "profile_editor_range"));
    ASSERT_TRUE(page::click(view, "profileTab-1"));
    EXPECT_TRUE(page::savePicture(view, "profile_editor_printer"));
    ASSERT_TRUE(page::click(view, "testProfile"));
    const auto printed = [&] { return server.pages("EP-10VA"); };
    ASSERT_TRUE(waitFor([&] { return printed().size() == 1; }));
    const QByteArray told = printed().first();
    EXPECT_TRUE(told.contains("PageSize=T4X6FULL")) << told.toStdString();
    EXPECT_TRUE(told.contains("Duplex=None")) << told.toStdString();

    // The paper ends. The test page is taken back, and the dialog doesn't wait for that.
    const QString paperOut = server.folder("EP-10VA") + "/paper-out";
    // An empty file is enough to make this queue act as if it had no paper. It has to be there
    // before the next test page is sent.
    replaceFile(paperOut, {});
    ASSERT_TRUE(waitFor([&] { return !editor()->property("testing").toBool(); }));
    editor()->printTestPage();
    ASSERT_TRUE(page::click(view, "profileTab-0"));
    ASSERT_TRUE(page::click(view, "print-profile-scale-inputInput"));
    // Selects the old 90, so that the digits replace it instead of being added to it.
    QTest::keyClick(&view, Qt::Key_A, Qt::ControlModifier);
    for (const char digit : {'1', '0', '0'})
        QTest::keyClick(&view, digit);
    EXPECT_EQ(editor()->property("scalePercent"), 100);
    ASSERT_TRUE(page::click(view, "saveProfile"));
    ASSERT_TRUE(waitFor([&] { return !editor(); }));
    EXPECT_TRUE(page::savePicture(view, "print_settings"));
    ASSERT_TRUE(waitFor([&] { return notices.text().contains("打印机缺纸"); })) << notices.text().toStdString();
    // No job is open any more, so the second test page was taken back and won't come out once
    // there is paper again.
    EXPECT_EQ(booth.store.history().openJobs(), 0);
    QFile::remove(paperOut);
    EXPECT_EQ(printed().size(), 1);
}

TEST_F(PrinterProfilePageTest, ATypedPaperCountsWithoutEnter) {
    const QString description = folder.filePath("roll.drv");
    // A driver with one fixed paper, 4 by 6 inches or 288 by 432 points, that also takes any size
    // from 144 by 144 to 900 by 1400 points.
    replaceFile(description, R"(Manufacturer "Test"
ModelName "Roll"
Version 1.0
DriverType custom
ColorDevice Yes
Filter application/vnd.cups-pdf 0 -
VariablePaperSize Yes
MinSize 144 144
MaxSize 900 1400
*CustomMedia "w288h432/4x6" 288 432 0 0 0 0 "" ""
PCFileName "roll.ppd")");
    ASSERT_TRUE(server.addQueue("roll", description));
    ASSERT_TRUE(waitFor([&] { return model.printers().size() == 4; }));
    ASSERT_TRUE(page::click(view, "newProfile"));
    ASSERT_TRUE(waitFor([&] { return editor() && editor()->printerNames().size() >= 4; }));
    const QStringList names = editor()->printerNames();
    const auto roll = std::find_if(names.begin(), names.end(), [](auto &name) { return name.contains("roll"); });
    editor()->setPrinterIndex(int(roll - names.begin()));
    ASSERT_TRUE(waitFor([&] { return editor()->driverPaperName() == "w288h432"; }));

    editor()->openSettings();
    PrinterSettingsModel *settings = editor()->settings();
    const auto isIdle = [&] { return settings->isReady() && !settings->property("busy").toBool(); };
    ASSERT_TRUE(waitFor(isIdle));
    // Place 0 is the only fixed paper, and place 1 after it is the one whose size is typed.
    settings->choose("PageSize", 1);
    ASSERT_TRUE(waitFor([&] { return isIdle() && settings->paperIsTyped(); }));
    for (const auto &[field, digits] : {std::pair("paperWidthInput", "120"), std::pair("paperHeightInput", "200")}) {
        ASSERT_TRUE(page::click(view, field));
        QTest::keyClick(&view, Qt::Key_A, Qt::ControlModifier);
        for (const char *digit = digits; *digit; ++digit)
            QTest::keyClick(&view, *digit);
    }
    // Clicked right after the last digit, with no Enter, so the height has to count as it stands
    // in its field.
    ASSERT_TRUE(page::click(view, "acceptDriver"));
    ASSERT_TRUE(waitFor([&] { return !editor()->settings(); }));
    // The fields take millimetres and the driver points: 120 / 25.4 * 72 = 340.16 and 200 / 25.4 *
    // 72 = 566.93.
    EXPECT_TRUE(editor()->driverPaperName().contains("340.16x566.93")) << editor()->driverPaperName().toStdString();
}

} // namespace
