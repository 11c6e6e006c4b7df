/*
 * Drives the store page with clicks and double taps against a MakerServer that each test owns,
 * over the library, notices and navigator that TemplateBooth supplies. The server's address has to
 * be in the environment before the booth is built, which the order of the base classes ensures.
 * Most answers come later than the act that causes them, so checks poll with waitFor until the
 * state or the notice appears. Two tests also use the editor or the library model without a
 * window, to publish, import and save.
 */
#include "base/files.h"
#include "base/json.h"
#include "printing/printer_choice.h"
#include "template_screens/store/template_store_model.h"
#include "template_screens/tests/template_booth.h"
#include "templates/template_bundle.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <QQuickItem>
#include <QTest>
#include <gtest/gtest.h>

namespace {

struct Server {
    MakerServer server;
    // The variable belongs to the whole process, so the destructor removes it again; otherwise the
    // next test would begin with the address of a server that is gone.
    Server() { qputenv("BOOTH_SERVER", server.address().toUtf8()); }
    ~Server() { qunsetenv("BOOTH_SERVER"); }
};

// Bases are built from left to right and destroyed in reverse, so the server is there before the
// booth signs in and outlives it. The view is declared after the store and goes first, so no page
// is left showing a destroyed model.
struct StorePage : testing::Test, Server, TemplateBooth {
    std::unique_ptr<TemplateStoreModel> store;
    QQuickView view;

    StorePage() : TemplateBooth(server.authority()) { signIn(server); }

    // An ASSERT that fails here leaves only open(), not the test that called it.
    void open(QSize size = {1280, 800}) {
        store = std::make_unique<TemplateStoreModel>(
            TemplateStoreModel::Services{cloud, templates, locale, notices, navigator});
        ASSERT_TRUE(page::open(view, "TemplateScreens/store/TemplateStorePage", *store, size));
        ASSERT_TRUE(waitFor([&] { return !store->property("loading").toBool(); }));
    }
    bool comes(const QString &id) {
        return waitFor([&] { return store->bundles()->find(id) != nullptr; });
    }
    bool isTold(const QString &notice) {
        return waitFor([&] { return notices.text() == notice; });
    }
};

} // namespace

TEST_F(StorePage, AnOperatorFindsTonightsTemplate) {
    open();
    for (const char *theme : {"wedding-garden", "graduation", "birthday-party"})
        EXPECT_TRUE(comes(QString("cloud-%1-single").arg(theme)));
    EXPECT_TRUE(page::savePicture(view, "store"));

    ASSERT_TRUE(page::click(view, "folderCard-花园婚礼"));
    const QString id = "cloud-wedding-garden-double";
    ASSERT_TRUE(comes(id));
    EXPECT_TRUE(page::savePicture(view, "store_folder"));
    const auto place = page::placeOf(view, "store-" + id);
    ASSERT_TRUE(place);
    // The double tap lands 60 pixels above the place found for the card. While the template isn't
    // in the library this asks first, and cancelling must change neither the route nor the
    // library.
    page::doubleTap(view, *place - QPoint(0, 60));
    EXPECT_TRUE(page::placeOf(view, "dialogConfirm")); // whether it shall be fetched
    EXPECT_TRUE(page::savePicture(view, "store_not_here"));
    ASSERT_TRUE(page::click(view, "dialogCancel"));
    EXPECT_EQ(navigator.currentRoute(), "/template-library");
    EXPECT_FALSE(templates.findTemplate(id));

    ASSERT_TRUE(page::click(view, "store-" + id));
    ASSERT_TRUE(page::placeOf(view, "installLooked"));
    EXPECT_TRUE(page::savePicture(view, "store_preview"));
    ASSERT_TRUE(page::click(view, "installLooked"));
    EXPECT_TRUE(isTold("已安装：花园婚礼 · 双拼 (v1)"));
    ASSERT_TRUE(templates.findTemplate(id));
    ASSERT_TRUE(page::click(view, "closePreview"));
    EXPECT_TRUE(page::savePicture(view, "store_installed"));

    // Looked up afresh instead of reusing the first place, as the page has changed since then. The
    // same double tap now opens the editor without a question.
    const auto again = page::placeOf(view, "store-" + id);
    ASSERT_TRUE(again);
    page::doubleTap(view, *again - QPoint(0, 60));
    EXPECT_TRUE(waitFor([&] { return navigator.currentRoute() == "/template-editor"; }));
    EXPECT_EQ(navigator.pages().last().arguments["templateId"], id);

    async::wait(templates.change([&](TemplateLibrary &library) {
        library.templates.removeIf([&](const Template &design) { return design.id == id; }); // its version stays known
    }));
    // The store has to notice that the template itself is gone, although its version is recorded,
    // and fetch it again.
    store->edit(id);
    EXPECT_TRUE(waitFor([&] { return templates.findTemplate(id) != nullptr; }));
}

// Another booth has bound it to its printer, in print settings that each booth begins with. By cloud and by file.
TEST_F(StorePage, GuestsPrintWithATemplateFromAnotherBooth) {
    async::wait(profiles.load());
    knownPrinters = profiles.bindableIds(); // as the application tells it
    // A copy, because the library is emptied before the template is bundled into a file.
    Template bound = *templates.findTemplate("tpl-002");
    // One profile of this booth and one it doesn't have: two ids go in, and below exactly one
    // printer must come out for each template.
    bound.printerProfileIds = {profiles.profiles().first().id, "of-another-booth"};
    async::wait(cloud.publish(bound));
    async::wait(templates.change([](TemplateLibrary &library) { library.templates.clear(); }));
    install(bound.id);
    replaceFile(folder.filePath("bound.json"), json::compact(bundleOf(bound, {}, {})));
    const auto editor = edit(bound.id);
    ASSERT_TRUE(waitFor([&] { return editor->isLoaded(); }));
    editor->files()->importTemplate(folder.filePath("bound.json"));
    // The import has the id of the installed template, yet it must stand beside it and not replace
    // it, hence two.
    ASSERT_TRUE(waitFor([&] { return templates.templates().size() == 2; }));
    for (const Template &design : templates.templates())
        EXPECT_EQ(async::wait(printersFor(profiles, printing, design, IfGone::Refuse, IfUnbound::Wait)).size(), 1)
            << design.name.toStdString();
}

TEST_F(StorePage, WhatIsPublishedIsTheStoresOwn) {
    open();
    store->setOwnOnly(true);
    EXPECT_TRUE(page::savePicture(view, "store_own_empty"));
    TemplateLibraryModel library(templates, cloud, notices, navigator);
    library.publish();
    EXPECT_EQ(notices.text(), "请先单击选中要发布的模板");
    library.tap("tpl-002");
    library.publish();
    EXPECT_TRUE(isTold(QString("已发布到云端：%1 (v1)").arg(templates.findTemplate("tpl-002")->name)));
    store->refresh();
    // Only own templates are still shown, so the one just published is the whole list.
    EXPECT_TRUE(waitFor([&] { return store->visible() == 1; }));
    EXPECT_TRUE(store->isHere("tpl-002")); // so a double tap doesn't overwrite newer work
    EXPECT_TRUE(page::savePicture(view, "store_own"));

    server.fault("/api/templates/manifest", "login-page");
    store->refresh();
    EXPECT_TRUE(page::placeOf(view, "storeProblem"));
    EXPECT_TRUE(page::savePicture(view, "store_problem"));
    store->syncNames();
    EXPECT_TRUE(isTold("本机命名已是最新，无需改动"));

    const auto editor = edit("tpl-002");
    ASSERT_TRUE(waitFor([&] { return editor->isLoaded(); }));
    // With true the template goes to the cloud too. It was published as v1 above, so this save
    // makes v2.
    editor->save(true);
    EXPECT_TRUE(isTold(QString("已保存「%1」到云端 · v2").arg(templates.findTemplate("tpl-002")->name)));
}
