/*
 * Takes a panorama setting through the real print centre page, from the editor to the saved
 * profile, and then releases a printer that was on hold. The booth, its services and the page's
 * model are built by hand here, against a test print server. Each click is followed by a wait for
 * the state it leads to, because saving and resuming run asynchronously.
 */
#include "print_screens/print_centre_view_model.h"

#include "core/tests/shown_page.h"
#include "platform/app_paths/app_paths.h"
#include "printing/tests/panorama_booth.h"
#include "testing/page.h"
#include "testing/print_server.h"
#include "testing/wait.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

// The operator gives a DS620 a panorama setting, and lets it go on after a sheet in doubt.
TEST(PanoramaPage, SetsADs620UpAndLooksAfterIt) {
    PrintServer &server = PrintServer::running();
    const QTemporaryDir folder;
    PanoramaBooth booth(folder.path(), server.addDs620({"pace=0.01"}));
    PreferencesStore preferences{folder.filePath("preferences.sqlite")};
    EventService events{preferences, folder.path()};
    PrinterProfileService profiles{preferences};
    NoticeService notices;
    LocaleService locale{preferences, AppPaths::shipped("lib/l10n")};
    async::wait(locale.choose(qEnvironmentVariable("PAGE_LANGUAGE", "zh-CN")));
    async::wait(profiles.load());
    const PrinterProfile made = async::wait(profiles.create("全景", ds620, "DNP DS620"));
    // Held before the model exists, so the page finds the doubt when it opens.
    booth.service.hold(ds620, "全景传输中断，请核对出纸后处理");
    ShownPage shown;
    PrintCentreViewModel model{{{booth.service, profiles, notices, locale}, booth.paper, events, {}}, shown.handle};
    QQuickView view;
    ASSERT_TRUE(page::open(view, "PrintScreens/PrintCentrePage", model));
    model.setProperty("section", PrintCentreViewModel::Settings);
    ASSERT_TRUE(waitFor([&] { return model.printers().size() == 3; }));

    model.profiles()->edit(made.id);
    PrinterProfileEditorModel *editor = model.profiles()->editor();
    ASSERT_TRUE(editor && editor->isDs620());
    // This margin must not survive the choice of three panels: the profile is saved with 0.
    editor->setMargin("left", "10");
    editor->setPanels(3);
    EXPECT_TRUE(page::savePicture(view, "panorama_range"));
    ASSERT_TRUE(page::click(view, "profileTab-1"));
    EXPECT_TRUE(page::savePicture(view, "panorama_profile"));
    auto *column = view.contentItem()->findChild<QQuickItem *>("printer-panorama");
    ASSERT_TRUE(column);
    // Climbs from the panorama controls to the nearest ancestor that can scroll, then moves it to
    // its end, so that the picture shows them.
    while (column->parentItem() && !column->property("contentY").isValid())
        column = column->parentItem();
    column->setProperty("contentY", column->property("contentHeight").toDouble() - column->height());
    EXPECT_TRUE(page::savePicture(view, "panorama_mode"));
    ASSERT_TRUE(page::click(view, "saveProfile"));
    // The editor goes away when the profile has been saved; reading it earlier could give the old
    // values.
    ASSERT_TRUE(waitFor([&] { return !model.profiles()->editor(); }));
    const PrinterProfile saved = *profiles.byId(made.id);
    EXPECT_EQ(saved.printMode, "ds620_panorama_3");
    EXPECT_EQ(saved.paperSize, "6x20");
    EXPECT_EQ(saved.marginLeft, 0);

    EXPECT_TRUE(page::savePicture(view, "panorama_in_doubt"));
    ASSERT_TRUE(page::click(view, "resumePrinter"));
    EXPECT_TRUE(waitFor([&] { return booth.service.holdOf(ds620) == Obstacle::None; })) << notices.text().toStdString();
    // Going on after the doubt leaves the paper count at 200.
    EXPECT_EQ(booth.paper.book().find(ds620, "6x8")->remaining, 200);
    // Stops the service and lets the coroutines finish while the objects they use still exist.
    booth.service.stop();
    EXPECT_TRUE(async::finishAll(30s));
}
