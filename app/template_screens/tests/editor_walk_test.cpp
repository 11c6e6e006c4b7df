/*
 * Drives the whole template editor, page and models together, on a booth with a real template
 * library. The first two tests each pin one case: a picture that arrives after another template
 * was opened, and the layout of the bound printers. The last one does random things without
 * waiting for their answers and compares, after each step, the list that the page shows with one
 * worked out here from the documents and the filter. At the end all work is finished, and editor
 * and library must hold the same number of templates.
 */
#include "base/files.h"
#include "template_screens/tests/template_booth.h"
#include "templates/png_file.h"
#include "templates/template_series.h"
#include "testing/page.h"
#include "testing/wait.h"

#include <QQuickItem>
#include <gtest/gtest.h>
#include <random>

namespace {

// The booth brings the services, the folder and edit(). The view is declared after the editor and
// so is destroyed before the model that it shows.
struct EditorWalk : testing::Test, TemplateBooth {
    std::unique_ptr<TemplateEditorModel> editor;
    QQuickView view;

    // Returns once the wanted template is loaded and current, because the tests act on the current
    // one at once. A failed ASSERT here leaves only this helper and not the test.
    void open(const QString &id) {
        editor = edit(id);
        ASSERT_TRUE(page::open(view, "TemplateScreens/editor/TemplateEditorPage", *editor));
        ASSERT_TRUE(waitFor([&] { return editor->isLoaded() && editor->document()->current().id == id; }));
    }
    // A green frame of 1200 × 800 around a white field of 800 × 600, which spans x from 200 to 999
    // and y from 100 to 699. The field is opaque white, not transparent.
    QString picture(const QString &name) const {
        QImage frame(1200, 800, QImage::Format_ARGB32);
        frame.fill(Qt::darkGreen);
        for (int y = 100; y < 700; ++y)
            for (int x = 200; x < 1000; ++x)
                frame.setPixelColor(x, y, Qt::white);
        replaceFile(folder.filePath(name), encodePng(frame));
        return folder.filePath(name);
    }
    QStringList listed() const {
        QStringList ids;
        // The role is looked up by its name, so the test doesn't depend on the number that the
        // model gives it.
        const int role = editor->library()->roleNames().key("templateId");
        for (int row = 0; row < editor->library()->rowCount(); ++row)
            ids << editor->library()->data(editor->library()->index(row), role).toString();
        return ids;
    }
    // The answer that listed() should give, worked out without the library's own filtering. An
    // empty filter lets all pass and "__none" those without a series. The ids come in the order of
    // the documents, so comparing the two lists checks the order as well.
    QStringList passingFilter() const {
        QStringList ids;
        const QString filter = editor->library()->filter();
        for (int i = 0; i < editor->document()->count(); ++i) {
            const Template &design = editor->document()->at(i);
            if (filter.isEmpty() || seriesOf(design) == (filter == "__none" ? QString() : filter)) ids << design.id;
        }
        return ids;
    }
};

} // namespace

TEST_F(EditorWalk, APictureStaysWithTheTemplateForWhichItWasChosen) {
    open("tpl-002");
    // The picture is still on its way when the next line opens another template.
    editor->files()->addPicture(picture("late.png"));
    editor->library()->open("tpl-001");
    // A copy, to be compared after the picture has come: it must reach the assets and leave this
    // template as it was.
    const Template other = editor->document()->current();
    ASSERT_TRUE(waitFor([&] { return !templates.assets().isEmpty() && notices.text().contains("素材库"); }));
    EXPECT_EQ(editor->document()->current(), other);

    // Now the picture is chosen on purpose, for the image element that has just been added and is
    // selected.
    editor->add("image");
    ASSERT_TRUE(page::click(view, "chooseAsset"));
    ASSERT_TRUE(page::click(view, "asset-late.png"));
    EXPECT_EQ(editor->document()->selected()->assetPath, templates.assets().first().id);
    EXPECT_EQ(notices.text(), "已应用素材");
}

TEST_F(EditorWalk, ThePrintersKeepTheirPlacesWhileOthersAreLookedAt) {
    const QString front = async::wait(profiles.create("前台", "mac_cups:front", "front")).id,
                  back = async::wait(profiles.create("后台", "mac_cups:back", "back")).id;
    open("tpl-002");
    PrinterBindingModel &binding = *editor->printing()->binding();
    binding.toggle(front);
    // Leaves the properties and comes back between the two bindings, so the rows are laid out both
    // before and after the tab was hidden.
    ASSERT_TRUE(page::click(view, "layersTab"));
    ASSERT_TRUE(page::click(view, "propertiesTab"));
    binding.toggle(back);
    // An item that isn't found counts as 0 and so fails the comparisons that want it below
    // another.
    const auto heightOf = [&](const QString &name) { return page::placeOf(view, name).value_or(QPoint()).y(); };
    const int state = heightOf("binding-state"), first = heightOf("unbind-0"), second = heightOf("unbind-1");
    // More than 40 pixels between neighbours: rows that had collapsed onto each other would fail
    // here.
    EXPECT_GT(first, state + 40);
    EXPECT_GT(second, first + 40);
    EXPECT_GT(heightOf("template-create-printer-profile"), second + 40);
    // Scrolls so that the bindings are in the picture.
    view.contentItem()->findChild<QObject *>("editor-properties-scroll")->setProperty("contentY", state - 200);
    EXPECT_TRUE(page::savePicture(view, "editor_printers"));
}

// Whatever an operator does, and whatever comes late, the page shows the templates as they are.
TEST_F(EditorWalk, AnyWayThroughTheEditorLeavesItWhole) {
    const int steps = qEnvironmentVariableIntValue("WALK") > 0 ? qEnvironmentVariableIntValue("WALK") : 60;
    const QString frame = picture("frame.png");
    open("tpl-002");
    // Seed 48 unless SEED is set; SEED=2 walks with 50. The same seed draws the same numbers.
    std::mt19937 chance(int(qEnvironmentVariableIntValue("SEED")) + 48);
    // The list must not be empty, since its size is the divisor. That is why a row is opened only
    // when the library shows one.
    const auto any = [&](const QStringList &list) { return list.value(qsizetype(chance() % size_t(list.size()))); };
    const QStringList series{"甲", "乙", "丙"};
    async::wait(templates.change([&](TemplateLibrary &all) {
        // Dealt out in turn: templates 0, 3, 6 get the first series, 1, 4, 7 the second, and so
        // on.
        for (qsizetype i = 0; i < all.templates.size(); ++i)
            all.templates[i].series = series[i % 3];
    }));
    EditorLibrary &library = *editor->library();
    // The hard case first, before the dice: the current template is deleted while the filter hides
    // it.
    library.setFilter("丙");
    editor->document()->open("tpl-001"); // in another series
    library.deleteCurrent();
    ASSERT_TRUE(async::finishAll(std::chrono::minutes(1)));
    ASSERT_EQ(listed(), passingFilter());
    for (int step = 0; step < steps; ++step) {
        const int event = int(chance() % 16);
        // The first step sets a filter whatever was drawn, so the walk doesn't begin with the one
        // from above.
        if (event == 0 || step == 0) library.setFilter(any(series + QStringList{"", "__none"}));
        if (event == 1 && library.rowCount() > 0) library.open(any(listed()));
        if (event == 2) editor->document()->open(templates.templates()[0].id); // it may be in another series
        if (event == 3) library.chooseSeries(any(series + QStringList{""}));
        if (event == 4) library.chooseGroup(any({"a", "b", ""}));
        if (event == 5) library.createBlank();
        if (event == 6 && library.mayDelete()) library.deleteCurrent();
        if (event == 7) library.renameSeries(any(series), any(series));
        if (event == 8) library.deleteSeries(any(series));
        // The click sits behind the || and happens only for event 9. For the others the assertion
        // is true at once.
        ASSERT_TRUE(event != 9 || page::click(view, any({"layersTab", "propertiesTab"})));
        if (event == 10) editor->files()->addPicture(frame);
        if (event == 11) editor->slotSearch()->searchFile(frame);
        if (event == 12) editor->slotSearch()->finish(chance() % 2);
        if (event == 13) editor->add(any({"text", "photo", "image", "qr", "line"}));
        if (event == 14) chance() % 2 ? editor->undo() : editor->redo();
        if (event == 15) editor->save(false);
        // Between 0 and 3 rounds of drawing and events. With 0, the next step comes before the
        // answers to this one.
        for (int frames = int(chance() % 4); frames > 0; --frames) // some answers come later than the next tap
            view.grabWindow(), QCoreApplication::processEvents();
        // Checked while work may still be under way: the list must fit the documents at any
        // moment, not only in the end.
        ASSERT_EQ(listed(), passingFilter()) << "step " << step << " event " << event;
        ASSERT_GT(editor->document()->count(), 0);
    }
    // Ends a search that the walk may have left open, before waiting for the rest.
    editor->slotSearch()->finish(false);
    ASSERT_TRUE(async::finishAll(std::chrono::minutes(1)));
    EXPECT_EQ(editor->document()->count(), templates.templates().size());
    EXPECT_TRUE(page::savePicture(view, "editor_after_a_walk"));
}
