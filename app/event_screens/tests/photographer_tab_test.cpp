/*
 * Drives the photographer tab of the event editor and checks what reaches the stored event, the
 * notices and the clipboard. Most tests open the real page through the fixture, click items by
 * name and read the result from the booth; the last works on the tab's model without a page.
 * Templates and settings are changed before open(), which adds an event, shows the list page and
 * leads to the tab. Saving, uploads and probes finish later, so their results are awaited with
 * waitFor.
 */
#include "event_screens/tests/event_booth.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <QClipboard>
#include <QGuiApplication>
#include <gtest/gtest.h>

namespace {

// Members are destroyed from the last to the first: the view goes before the model it shows, the
// model before the booth, and the folder, whose path the booth is built with, goes last.
struct PhotographerTabTest : testing::Test {
    QTemporaryDir folder;
    EventBooth booth{folder.path()};
    std::unique_ptr<EventListModel> model;
    QQuickView view;

    void changeTemplates(const std::function<void(QList<Template> &)> &edit) {
        // Waits until the library has changed, so a page opened next already finds the edited
        // templates.
        async::wait(booth.templates.change([edit](TemplateLibrary &library) { edit(library.templates); }));
    }
    // Opens the tab on an event that has these settings.
    QString open(
        QSize size = {1280, 800}, const std::function<void(Event &)> &settings = [](Event &) {}) {
        Event wish;
        wish.name = "小满的婚礼";
        wish.date = QDateTime({2027, 5, 1}, {10, 0});
        wish.templateIds = QStringList{"tpl-001"};
        settings(wish);
        const QString id = booth.add(wish).id;
        model = std::make_unique<EventListModel>(booth.list);
        EXPECT_TRUE(page::open(view, "EventScreens/EventListPage", *model, size));
        model->edit(id);
        // The tab is found as the last one: with five tabs it is editorTab-4. A tab added behind
        // it would be clicked instead.
        EXPECT_TRUE(page::click(view, "editorTab-" + QString::number(model->editor()->tabs().size() - 1)));
        return id;
    }
    bool hears(const QString &text) {
        return waitFor([&] { return booth.notices.text() == text; });
    }
};

void makeMany(QList<Template> &templates) {
    // A copy, since appending to the list may move its elements. The last template with one photo
    // slot wins; if there is none, the first template is used as it is.
    Template single = templates.first();
    for (const Template &design : templates)
        if (photoSlotCount(design.elements) == 1) single = design;
    for (int i = 0; i < 200; ++i) {
        single.id = QStringLiteral("own-%1").arg(i);
        single.name = QStringLiteral("晴岚 %1 · 名字很长很长很长").arg(i);
        // Gives 20 weddings, 10 birthdays, 10 without a series and 160 of the last kind. With the
        // group set below, own-0 to own-9 form the group that a later test looks for, while own-10
        // to own-19 share its series but have no group.
        single.series = i < 20 ? "婚礼" : i < 30 ? "生日" : i < 40 ? "" : "公司";
        single.group = i < 10 ? "海边" : "";
        single.orientation = i % 2 ? CanvasOrientation::Portrait : CanvasOrientation::Landscape;
        templates << single;
    }
}

} // namespace

TEST_F(PhotographerTabTest, ItsSettingsBelongToTheEvent) {
    const QString id = open({1080, 1920});
    ASSERT_TRUE(page::click(view, "retouch-local"));
    EXPECT_TRUE(page::savePicture(view, "photographer_local"));
    ASSERT_TRUE(page::click(view, "retouch-thirdParty"));
    ASSERT_TRUE(page::click(view, "program-magicMirror"));
    EXPECT_TRUE(page::savePicture(view, "photographer_outside"));
    ASSERT_TRUE(page::click(view, "saveEvent"));
    EXPECT_TRUE(hears("请先配置第三方修图的导出目录和回片目录"));
    EXPECT_TRUE(model->editor()->canSave());

    const auto type = [&](const QString &to, const QString &back) {
        EventDraft draft = model->editor()->draft();
        draft.toRetouchFolder = to;
        draft.retouchedFolder = back;
        model->editor()->setDraft(draft);
        model->editor()->save();
    };
    type(folder.filePath("a"), folder.filePath("a/b"));
    EXPECT_TRUE(hears("导出目录与回片目录必须分开，不能相同或互相包含"));
    type(folder.filePath("a"), booth.room.watcher.inbox() + "/back");
    EXPECT_TRUE(hears("第三方修图目录不能放在摄影师收件箱内，也不能包含收件箱"));

    RetouchProbeModel &probe = *model->editor()->photographer()->probe();
    EventDraft draft = model->editor()->draft();
    // Moves the return folder out of the inbox; the outgoing folder in the draft is still "a" from
    // the attempt before.
    draft.retouchedFolder = folder.filePath("back");
    model->editor()->setDraft(draft);
    probe.test();
    ASSERT_TRUE(page::click(view, "closeFiles")); // the operator has no photo at hand
    EXPECT_TRUE(waitFor([&] { return !probe.isTesting(); }));
    EXPECT_EQ(probe.message(), booth.room.locale.text("probe_no_photo"));

    type(" " + folder.filePath("out") + " ", folder.filePath("back"));
    // A successful save closes the editor. The probe was reached through that editor and must not
    // be used from here on.
    ASSERT_TRUE(waitFor([&] { return !model->editor(); }));
    const Event saved = *booth.events.find(id);
    EXPECT_EQ(saved.photographerRetouchMode, "thirdParty");
    EXPECT_EQ(saved.thirdPartyRetouchApp, "magicMirror");
    EXPECT_EQ(saved.thirdPartyRetouchInDir, folder.filePath("out"));
    EXPECT_EQ(saved.thirdPartyRetouchOutDir, folder.filePath("back"));
}

TEST_F(PhotographerTabTest, OffersTemplatesForOnePhotoByTheirGroups) {
    changeTemplates(makeMany);
    const QString id = open({1920, 1080}, [](Event &event) {
        event.photographerTemplateIds = QStringList{"own-0", "own-3"};
    });
    SingleShotTemplates &designs = *model->editor()->photographer()->designs();
    const int singles = designs.count(), rows = designs.rowCount();
    EXPECT_GE(singles, 200);
    EXPECT_TRUE(page::savePicture(view, "photographer_200"));
    const int place = [&] { // the group with chosen ones is open, the others are closed
        for (int i = 0; i < rows; ++i)
            if (designs.data(designs.index(i), Qt::UserRole + 1) == "婚礼 · 海边") return i;
        return -1;
    }();
    ASSERT_GE(place, 0);
    designs.toggleGroup(place);
    EXPECT_EQ(designs.rowCount(), rows - 4);
    designs.toggleGroup(place);
    EXPECT_EQ(designs.rowCount(), rows);
    // Clicking a chosen template drops it, and clicking another appends it: own-0, own-3 becomes
    // own-3, then own-3, own-1. The order is checked too.
    ASSERT_TRUE(page::click(view, "choose-own-0"));
    ASSERT_TRUE(page::click(view, "choose-own-1"));
    ASSERT_TRUE(page::click(view, "saveEvent"));
    ASSERT_TRUE(waitFor([&] { return !model->editor(); }));
    EXPECT_EQ(booth.events.find(id)->photographerTemplateIds, (QStringList{"own-3", "own-1"}));
}

TEST_F(PhotographerTabTest, LeadsPhonesToTheBooth) {
    changeTemplates([](QList<Template> &templates) { templates.clear(); });
    async::wait(booth.config.change([](Settings &settings) { settings.cloudPort = 0; }));
    open();
    EXPECT_TRUE(page::savePicture(view, "photographer_empty"));
    ASSERT_TRUE(page::click(view, "startUploads"));
    PhotographerTabModel &tab = *model->editor()->photographer();
    // The server may run while the tab still reports that it is starting, so both are awaited
    // before the link is used.
    ASSERT_TRUE(waitFor([&] { return booth.album.isRunning() && !tab.isStarting(); }));
    // Without an address in the local network there is no link to compare; the check of retry()
    // below is skipped with it.
    if (booth.album.lanAddresses().isEmpty()) GTEST_SKIP() << "this machine has no network";
    EXPECT_TRUE(page::savePicture(view, "photographer_uploads"));
    ASSERT_TRUE(page::click(view, "copyUploadLink"));
    EXPECT_EQ(QGuiApplication::clipboard()->text(), QStringLiteral("http://%1:%2/?token=%3")
                                                        .arg(booth.album.lanAddresses().first())
                                                        .arg(booth.album.port())
                                                        .arg(async::wait(booth.uploads.token())));
    tab.retry();
    EXPECT_TRUE(waitFor([&] { return tab.status() == "没有可自动重试的任务；打印中断请在相册核对后补打"; }));
}

TEST_F(PhotographerTabTest, AnotherFolderEndsTheTestOfTheRetouchingProgram) {
    EventDraft draft;
    draft.toRetouchFolder = folder.filePath("out");
    draft.retouchedFolder = folder.filePath("back");
    PhotographerTabModel tab(booth.photographer, {}, draft);
    RetouchProbeModel &probe = *tab.probe();
    const QString photo = folder.filePath("photo.png");
    QImage picture(90, 60, QImage::Format_RGB32);
    picture.fill(Qt::white);
    ASSERT_TRUE(picture.save(photo));
    // Takes the place of the operator's choice of a photo, and is connected before test() so that
    // the request isn't missed.
    QObject::connect(&probe, &RetouchProbeModel::photoWanted, &probe, [&] { probe.send(photo); });
    probe.test();
    // Once a file lies in the outgoing folder the test is truly under way, so the change of folder
    // below interrupts it.
    ASSERT_TRUE(waitFor([&] { return !QDir(draft.toRetouchFolder).isEmpty(); }));
    draft.toRetouchFolder = folder.filePath("other");
    tab.setDraft(draft);
    ASSERT_TRUE(waitFor([&] { return !probe.isTesting(); }));
    EXPECT_EQ(probe.message(), booth.room.locale.text("probe_other_configuration"));
    EXPECT_TRUE(QDir(folder.filePath("out")).isEmpty());
    EXPECT_FALSE(probe.hasResult());
    tab.setDraft({});
    EXPECT_EQ(probe.message(), "");
}
