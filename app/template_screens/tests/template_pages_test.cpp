/*
 * Plays an operator at the editor and library pages, with real clicks and touches in a window, and
 * checks the outcome in the models, the notices, the route and the saved library. Each test opens
 * one page through openEditor() or openLibrary(), which return once the model is loaded. Where a
 * gesture isn't the point, the test calls the model directly. Pictures are saved along the way,
 * mostly right after a step that changes what is seen.
 */
#include "base/files.h"
#include "base/json.h"
#include "template_screens/editor/design_canvas.h"
#include "template_screens/tests/template_booth.h"
#include "templates/png_file.h"
#include "templates/template_bundle.h"
#include "templates/template_from_picture.h"
#include "templates/template_json.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <QPainter>
#include <QQuickItem>
#include <QTest>
#include <gtest/gtest.h>

namespace {

// The view is the last member and so is destroyed first, while the models its page is bound to
// still exist.
struct TemplatePages : testing::Test, TemplateBooth {
    std::unique_ptr<TemplateEditorModel> editor;
    std::unique_ptr<TemplateLibraryModel> library;
    QQuickView view;

    // One test sets this variable. It would outlast the test, so it is cleared even when an ASSERT
    // ends that test early.
    ~TemplatePages() override { qunsetenv("BOOTH_CHOOSE"); }
    void openEditor(const QString &id = "tpl-002", QSize size = {1280, 800}) {
        editor = edit(id);
        ASSERT_TRUE(page::open(view, "TemplateScreens/editor/TemplateEditorPage", *editor, size));
        // Being loaded isn't enough: the document must also hold the template that was asked for,
        // or the test would work on another one.
        ASSERT_TRUE(waitFor([&] { return editor->isLoaded() && editor->document()->current().id == id; }));
    }
    void openLibrary(QSize size = {1280, 800}) {
        library = std::make_unique<TemplateLibraryModel>(templates, cloud, notices, navigator);
        ASSERT_TRUE(page::open(view, "TemplateScreens/library/TemplateLibraryPage", *library, size));
        ASSERT_TRUE(waitFor([&] { return library->isLoaded(); }));
    }
    // A coloured frame with two white openings.
    QString designedPicture(const QString &name) const {
        // At 3:2 the picture is a landscape one. The openings span 80 to 560 and 640 to 1120,
        // which leaves 80 pixels of frame on the left, between them and on the right.
        QImage picture(1200, 800, QImage::Format_ARGB32);
        picture.fill(QColor("#7A4B8C"));
        QPainter painter(&picture);
        painter.fillRect(80, 100, 480, 560, Qt::white);
        painter.fillRect(640, 100, 480, 560, Qt::white);
        painter.end();
        replaceFile(folder.filePath(name), encodePng(picture));
        return folder.filePath(name);
    }
    static QRect placeIn(QQuickView &view, const QString &name) {
        // In window coordinates. An item that isn't found gives a null rectangle, for which
        // contains() is false, so a missing item fails the check instead of passing it.
        const auto *const item = view.contentItem()->findChild<QQuickItem *>(name);
        return item ? item->mapRectToScene(item->boundingRect()).toAlignedRect() : QRect();
    }
    // With a finger.
    void drag(QPoint from, QPoint by) {
        // One device for the whole process; making another for each drag would add a new touch
        // screen every time.
        static QPointingDevice *const finger = QTest::createTouchDevice();
        QTest::touchEvent(&view, finger).press(0, from, &view);
        // Four even steps, for {60, 0} at 15, 30, 45 and 60 pixels, so the page sees a finger
        // moving and not one jump. Each statement's temporary sends its event when it is
        // destroyed.
        for (int i = 1; i <= 4; ++i)
            QTest::touchEvent(&view, finger).move(0, from + by * i / 4, &view);
        QTest::touchEvent(&view, finger).release(0, from + by, &view);
    }
};

} // namespace

TEST_F(TemplatePages, AnOperatorDesignsATemplate) {
    openEditor();
    EXPECT_TRUE(page::savePicture(view, "editor"));
    ASSERT_TRUE(page::click(view, "add-rect"));
    const QString id = editor->document()->selectedId();
    const double before = editor->document()->selected()->x;
    const std::optional<QPoint> middle = page::placeOf(view, "canvas");
    ASSERT_TRUE(middle);
    drag(*middle, {60, 0});
    EXPECT_GT(editor->document()->selected()->x, before + 0.05);
    // A second change after the drag. The first undo takes back this rotation, the second the
    // drag; if every move of the finger were a step, x would stop short of where it began.
    editor->setElement({{"rotation", 5}});
    ASSERT_TRUE(page::click(view, "undo"));
    ASSERT_TRUE(page::click(view, "undo"));
    // Selected by its id, so that the comparison doesn't depend on what undo does with the
    // selection.
    editor->select(id);
    EXPECT_EQ(editor->document()->selected()->x, before); // one step for the whole drag

    ASSERT_TRUE(page::click(view, "add-text"));
    EXPECT_TRUE(page::savePicture(view, "editor_new_text"));
    const QRect panel = placeIn(view, "editor-properties-scroll");
    EXPECT_TRUE(panel.contains(placeIn(view, "textContent"))) << "to write it at once";
    editor->setElement({{"fontFamily", "imported_1000"}}); // deleted since
    EXPECT_EQ(editor->fonts()->hint()["key"], "tpl_font_gone");
    EXPECT_TRUE(page::savePicture(view, "editor_text"));
    ASSERT_TRUE(page::click(view, "layersTab"));
    EXPECT_TRUE(page::savePicture(view, "editor_layers"));

    ASSERT_TRUE(page::click(view, "backToLibrary"));
    EXPECT_EQ(navigator.currentRoute(), "/template-editor"); // asks first
    EXPECT_TRUE(page::savePicture(view, "editor_unsaved"));
    // Cancelling keeps the operator in the editor with the changes, which are saved next.
    ASSERT_TRUE(page::click(view, "dialogCancel"));
    ASSERT_TRUE(page::click(view, "saveTemplate"));
    EXPECT_TRUE(page::savePicture(view, "editor_unbound"));
    // No printer is bound to this template, so saving asks first. With one bound it doesn't, as
    // the test print below relies on.
    ASSERT_TRUE(page::click(view, "dialogConfirm"));
    EXPECT_TRUE(waitFor([&] { return notices.text() == "模板已保存 (4 张)"; }));
    // The rectangle and the text added above are among the seven: the two undos took back the
    // rotation and the drag, not the adding.
    EXPECT_EQ(templates.findTemplate("tpl-002")->elements.size(), 7);
    // Nothing is unsaved any more, so the same button now leaves at once.
    ASSERT_TRUE(page::click(view, "backToLibrary"));
    EXPECT_EQ(navigator.currentRoute(), "/template-library");
}

TEST_F(TemplatePages, QuickFingersReachWhatTheyMean) {
    openEditor();
    // Both shapes are added without being moved and lie over each other at the middle of the
    // canvas, the circle on top.
    editor->add("rect");
    const QString below = editor->document()->selectedId();
    editor->add("circle");
    const QString above = editor->document()->selectedId();
    const std::optional<QPoint> middle = page::placeOf(view, "canvas");
    ASSERT_TRUE(middle);
    const QPoint beside = placeIn(view, "canvas").topLeft() + QPoint(5, 5); // a tap on nothing
    // Starts each time with a tap beside the shapes, which clears the selection, so that the
    // result depends only on the taps that follow.
    const auto selectedBy = [&](int taps) {
        page::tap(view, beside);
        for (int i = 0; i < taps; ++i)
            page::tap(view, *middle);
        return editor->document()->selectedId();
    };
    EXPECT_EQ(selectedBy(0), QString());
    EXPECT_EQ(selectedBy(1), above);
    // Two quick taps reach through to the shape below. waitFor repeats the whole sequence, so one
    // slow pair doesn't fail the test.
    EXPECT_TRUE(waitFor([&] { return selectedBy(2) == below; })); // on a busy machine they may be too slow
    EXPECT_EQ(selectedBy(1), above);
    const double before = editor->document()->selected()->x;
    // Comes right after a single tap in the same spot. It has to move the selected circle and not
    // count as a second tap that picks the rectangle.
    drag(*middle, {60, 0});
    EXPECT_EQ(editor->document()->selectedId(), above);
    EXPECT_GT(editor->document()->selected()->x, before + 0.05);
}

TEST_F(TemplatePages, AFrameGetsItsAiStyle) {
    openEditor();
    const QList<TemplateElement> &elements = editor->document()->current().elements;
    const auto isPhoto = [](const TemplateElement &element) { return element.type == ElementType::Photo; };
    editor->select(std::find_if(elements.begin(), elements.end(), isPhoto)->id);
    const auto openStyles = [this] {
        if (!page::placeOf(view, "frameStyleButton")) return false; // below the others in its section
        QObject *const panel = view.contentItem()->findChild<QObject *>("editor-properties-scroll");
        // The scroll offset plus the button's place in the window, less 400, brings the button to
        // 400 in the window: with offset 0 and the button at 900, the new offset is 500.
        const double place = panel->property("contentY").toReal() + placeIn(view, "frameStyleButton").y();
        panel->setProperty("contentY", place - 400);
        return page::click(view, "frameStyleButton");
    };
    ASSERT_TRUE(openStyles());
    ASSERT_TRUE(page::click(view, "style-anime"));
    EXPECT_EQ(editor->document()->selected()->aiStyle, "anime");
    EXPECT_TRUE(page::savePicture(view, "editor_ai_style"));
    ASSERT_TRUE(openStyles());
    ASSERT_TRUE(page::click(view, "style-none"));
    // Choosing none must remove the style altogether and not store "none" as one.
    EXPECT_FALSE(editor->document()->selected()->aiStyle);
}

TEST_F(TemplatePages, PrintsATestOnABoundPrinter) {
    const QString profile = async::wait(profiles.create("前台", "mac_cups:front", "front")).id;
    openEditor();
    // Clicks the test button, waits until the test is no longer running and returns the notice
    // that stands then. The refusals below are told apart by their text.
    const auto answerOfTest = [&] {
        EXPECT_TRUE(page::click(view, "template-print-test"));
        EXPECT_TRUE(waitFor([&] { return !editor->printing()->property("testing").toBool(); }));
        return notices.text();
    };
    EXPECT_EQ(answerOfTest(), "请先在右侧「打印机绑定」中选择打印配置");
    editor->printing()->binding()->toggle(profile);
    // Toggling changes only the open document; what counts as saved stays empty until the template
    // is saved.
    EXPECT_EQ(editor->document()->current().printerProfileIds, QStringList(profile));
    EXPECT_EQ(editor->printing()->binding()->saved(), QStringList());
    ASSERT_TRUE(page::click(view, "saveTemplate")); // without a question
    ASSERT_TRUE(waitFor([&] { return editor->printing()->binding()->saved() == QStringList(profile); }));

    editor->add("qr");
    EXPECT_TRUE(answerOfTest().startsWith("模板含单张照片二维码"));
    // A new code is for a single photo, which a test print doesn't have. One for the event needs
    // an active event, and eventCode is still empty here.
    editor->setElement({{"qrContent", "event"}});
    EXPECT_TRUE(answerOfTest().startsWith("模板含二维码，请先激活活动"));
    eventCode = "https://album.example/activity";
    // Dismissed first, then confirmed. The other way round, the notice of the confirmed test could
    // still be standing when the dismissed one is checked.
    for (const bool confirms : {false, true}) {
        ASSERT_TRUE(page::click(view, "template-print-test"));
        ASSERT_TRUE(waitFor([&] { return editor->printing()->test() != nullptr; }));
        EXPECT_TRUE(page::savePicture(view, "editor_test_print"));
        if (confirms)
            ASSERT_TRUE(page::click(view, "template-test-confirm-print"));
        else
            QTest::keyClick(&view, Qt::Key_Escape);
        ASSERT_TRUE(waitFor([&] { return !editor->printing()->test(); }));
        // True in both rounds, since this booth has no printer drivers; only the notice tells
        // whether a job was made.
        EXPECT_EQ(printing.jobsAt("mac_cups:front"), 0); // it waits for the printer
        EXPECT_EQ(notices.text().startsWith("模板测试在待打印中"), confirms);
    }
}

// A library as other versions write it, and a template from another booth's file: changed, after a restart, on paper.
TEST_F(TemplatePages, WhatComesFromElsewherePrintsTheSame) {
    const QString own = async::wait(profiles.create("前台", "mac_cups:front", "front")).id;
    const DesignedTemplate made = templateFromPicture(readFile(designedPicture("frame.png")), "frame.png", "tpl-old");
    // Written straight into the preferences as JSON, so that the template comes in by being read
    // and not through the service's own saving.
    async::wait(preferences.writeAll({{"pb_templates", QStringList{json::compact(templateToJson(made.design))}},
                                      {"pb_template_assets", QStringList{json::compact(assetToJson(made.picture))}}}));
    // Composes with a TemplateCompose of its own over the given library, so that the same call
    // serves the running service and the one after the restart.
    const auto printOf = [this](TemplateService &library, const QString &id) {
        TemplateCompose compose(library, fonts, [](const Template &) { return 0; });
        return async::wait(compose.composeWithTemplate({.design = *library.findTemplate(id)}));
    };
    openEditor("tpl-old");
    const QByteArray print = printOf(templates, "tpl-old");
    QImage::fromData(print).save("from_elsewhere.jpg");

    Template foreign = made.design;
    // Of the three bindings only this booth's own profile may survive the import, as checked
    // below.
    foreign.printerProfileIds = {"of-another-booth", "pp-default-4r", own}; // which has no printer here
    replaceFile(folder.filePath("tpl.json"), json::compact(bundleOf(foreign, {made.picture}, {})));
    editor->files()->importTemplate(folder.filePath("tpl.json"));
    // The import opens under a new id, so the change of id shows that it has finished.
    ASSERT_TRUE(waitFor([&] { return editor->document()->current().id != "tpl-old"; }));
    const QString imported = editor->document()->current().id;
    EXPECT_EQ(editor->document()->current().printerProfileIds, QStringList(own));
    editor->setDesign({{"name", "另一个"}});
    editor->save(false);
    ASSERT_TRUE(waitFor([&] { return !editor->isSaving(); }));

    // A second service over the same preferences and picture folder stands for the restart: it
    // knows only what was stored.
    TemplateService afterRestart(preferences, folder.filePath("pictures"));
    async::wait(afterRestart.ensureLoaded());
    EXPECT_EQ(afterRestart.findTemplate(imported)->name, "另一个");
    // Compared byte by byte with the print made before. The import was renamed, but the name isn't
    // part of what is printed.
    for (const QString &id : {QString("tpl-old"), imported})
        EXPECT_EQ(printOf(afterRestart, id), print) << id.toStdString();
}

TEST_F(TemplatePages, PanelsBecomeDrawersOnAStandingScreen) {
    // At 900 pixels wide and 1400 high, the library and the properties are behind buttons, so each
    // has to be opened before anything in it can be clicked.
    openEditor("tpl-001", {900, 1400});
    ASSERT_TRUE(page::click(view, "toggleLibrary"));
    ASSERT_TRUE(page::click(view, "template-tpl-test-layers"));
    EXPECT_EQ(editor->document()->current().id, "tpl-test-layers");
    EXPECT_TRUE(page::savePicture(view, "editor_drawer"));
    ASSERT_TRUE(page::click(view, "closeDrawer"));
    ASSERT_TRUE(page::click(view, "togglePanel"));
    ASSERT_TRUE(page::click(view, "turnPaper"));
    EXPECT_EQ(editor->document()->current().orientation, CanvasOrientation::Landscape);
    editor->select("text-title");
    EXPECT_TRUE(page::savePicture(view, "editor_standing"));
}

TEST_F(TemplatePages, OpeningsOfAPictureBecomePhotoPlaces) {
    openEditor();
    // Supplies the file that findSlots would otherwise let the operator choose.
    qputenv("BOOTH_CHOOSE", designedPicture("婚礼.png").toUtf8());
    ASSERT_TRUE(page::click(view, "findSlots"));
    ASSERT_TRUE(waitFor([&] { return editor->slotSearch()->editor(); }));
    EXPECT_EQ(editor->slotSearch()->editor()->regions().size(), 2);
    EXPECT_TRUE(page::savePicture(view, "slots"));
    ASSERT_TRUE(page::click(view, "previewSlots"));
    ASSERT_TRUE(waitFor([&] { return editor->slotSearch()->editor()->hasResult(); }));
    EXPECT_TRUE(page::savePicture(view, "slots_result"));
    ASSERT_TRUE(page::click(view, "applySlots"));
    ASSERT_TRUE(waitFor([&] { return !editor->slotSearch()->isBusy(); }));
    const Template &design = editor->document()->current();
    // The document takes its shape from the picture, 1200 by 800, and its photo places from the
    // two openings.
    EXPECT_EQ(design.orientation, CanvasOrientation::Landscape);
    EXPECT_EQ(design.photoCount, 2);
    EXPECT_TRUE(page::savePicture(view, "editor_slots"));
    // A single undo brings back the four photos, so applying the slots counts as one step.
    ASSERT_TRUE(page::click(view, "undo"));
    EXPECT_EQ(editor->document()->current().photoCount, 4);
}

TEST_F(TemplatePages, TheLibraryShowsWhatWasImported) {
    openLibrary();
    EXPECT_TRUE(page::savePicture(view, "library"));
    const std::optional<QPoint> first = page::placeOf(view, "card-tpl-001");
    ASSERT_TRUE(page::click(view, "card-tpl-001"));
    EXPECT_TRUE(page::savePicture(view, "library_chosen"));
    // If choosing a card moved it, the second tap of a double tap would hit something else.
    EXPECT_EQ(page::placeOf(view, "card-tpl-001"), first) << "for the second tap";
    ASSERT_TRUE(page::click(view, "batchImport"));
    library->batch()->setProperty("series", "婚礼系列");
    library->batch()->setProperty("group", "粉色婚礼");
    replaceFile(folder.filePath("text.png"), "no picture");
    // The broken file stands in the middle, to show that the batch goes on after it: two templates
    // are made and one problem is named.
    library->batch()->setFiles({designedPicture("a.png"), folder.filePath("text.png"), designedPicture("b.png")});
    EXPECT_TRUE(page::savePicture(view, "batch"));
    ASSERT_TRUE(page::click(view, "startBatch"));
    ASSERT_TRUE(waitFor([&] { return library->batch()->isDone(); }));
    EXPECT_EQ(library->batch()->created(), 2);
    EXPECT_TRUE(library->batch()->problems().first().startsWith("text.png：模板图片无法解析"));
    EXPECT_TRUE(page::savePicture(view, "batch_done"));
    ASSERT_TRUE(page::click(view, "closeBatch"));
    // Numbers count the templates made and not the files: b.png is the third file but becomes 002.
    EXPECT_EQ(templates.templates().last().name, "粉色婚礼-002");
    EXPECT_TRUE(page::savePicture(view, "library_folders"));
    ASSERT_TRUE(page::click(view, "unfoldUngrouped")); // below the folders
    EXPECT_TRUE(page::savePicture(view, "library_unfolded"));
    EXPECT_TRUE(QRect({}, view.size()).contains(placeIn(view, "unfoldUngrouped"))) << "it stays where it was";
    // Folded again, so that the folder's card is back within reach.
    ASSERT_TRUE(page::click(view, "unfoldUngrouped"));
    ASSERT_TRUE(page::click(view, "folderCard-粉色婚礼"));
    EXPECT_TRUE(page::savePicture(view, "library_folder"));
    const QString card = "card-" + templates.templates().last().id;
    // Inside a folder one tap shows the template large; a double tap opens it in the editor.
    ASSERT_TRUE(page::click(view, card));
    ASSERT_TRUE(page::placeOf(view, "closeLarge"));
    EXPECT_TRUE(page::savePicture(view, "library_large"));
    ASSERT_TRUE(page::click(view, "closeLarge"));
    const std::optional<QPoint> place = page::placeOf(view, card);
    ASSERT_TRUE(place);
    page::doubleTap(view, *place);
    ASSERT_TRUE(waitFor([&] { return navigator.currentRoute() == "/template-editor"; }));
    EXPECT_EQ(navigator.pages().last().arguments["templateId"], templates.templates().last().id);
    // Closing the editor's page must also make the library forget which template it had opened.
    navigator.close(navigator.pages().last().id);
    ASSERT_TRUE(waitFor([&] { return library->opened().isEmpty(); }));

    ASSERT_TRUE(page::click(view, "series-婚礼系列"));
    EXPECT_TRUE(page::savePicture(view, "library_series"));
    ASSERT_TRUE(page::click(view, "folder-粉色婚礼"));
    ASSERT_TRUE(page::click(view, "delete-templates-button"));
    // After the delete button a tap marks the card instead of showing it large. Deleting then
    // takes two confirmations: the button for the selection and the dialog.
    ASSERT_TRUE(page::click(view, "card-" + templates.templates().last().id));
    EXPECT_TRUE(page::savePicture(view, "library_selecting"));
    ASSERT_TRUE(page::click(view, "delete-templates-confirm"));
    ASSERT_TRUE(page::click(view, "dialogConfirm"));
    EXPECT_TRUE(waitFor([&] { return notices.text() == "已删除 1 个模板"; }));
}
