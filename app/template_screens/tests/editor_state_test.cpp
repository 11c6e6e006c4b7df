/*
 * Checks the state behind the template editor without any page: which template is open, what has
 * been edited but not saved, and the steps that can be undone. The tests hand it lists of
 * templates through follow(), as a library would after a change, and look at how its own edits and
 * the new list are brought together. The last two tests check new elements: how large a code is on
 * paper and how photos are numbered.
 */
#include "template_screens/editor/editor_state.h"

#include "template_screens/editor/new_elements.h"
#include "templates/built_in_templates.h"
#include "templates/canvas_geometry.h"
#include "templates/template_series.h"

#include <QRandomGenerator>
#include <gtest/gtest.h>

namespace {

// The name equals the id, so a renamed design can be told from the one in the library.
Template named(const QString &id, const QString &series = {}) {
    Template design;
    design.id = design.name = id;
    design.series = series;
    design.elements = gridFourPreset();
    return design;
}

// Goes through change(), so the new name is an unsaved edit that undo() can take back.
void rename(EditorState &state, const QString &name) {
    state.change([&](Template &design) { design.name = name; });
}

} // namespace

TEST(EditorState, KeepsUnsavedEditsWhileTheLibraryChanges) {
    EditorState state;
    // Nothing has been opened yet: the first template of the list becomes the current one, and the
    // rename below applies to it.
    state.follow({named("a", "旧"), named("b")});
    rename(state, "A");
    state.open("b");
    EXPECT_EQ(state.editedNames(), QStringList{"A"});

    // The two sources are merged by field: the name "A" was edited here and stays, while the
    // series was not and comes from the library.
    state.follow({named("new"), named("a", "新"), named("b")}); // a series was renamed, a template arrived
    EXPECT_EQ(state.current().id, "b");
    state.open("a");
    EXPECT_EQ(state.current().name, "A");
    EXPECT_EQ(state.current().series, "新");

    // The library now holds just what was edited, so nothing counts as unsaved any more.
    state.follow({named("new"), named("b"), state.prepareForSaving()});
    EXPECT_TRUE(state.editedNames().isEmpty());
    // The open template is gone from the list. Another takes its place, and the steps of the old
    // one must not be offered for it.
    state.follow({named("b")}); // deleted elsewhere
    EXPECT_EQ(state.current().id, "b");
    EXPECT_FALSE(state.canUndo());
}

TEST(EditorState, BringsNoRenamedSeriesBack) {
    EditorState state;
    state.follow({named("a", "旧")});
    rename(state, "A");
    // The same edit is applied to the library and to the remembered steps. Without the latter,
    // undoing the rename of the template would bring the old series back with it.
    const auto edit = [](TemplateLibrary &library) { renameSeries(library, "旧", "新"); };
    TemplateLibrary library{.templates = {named("a", "旧")}};
    edit(library);
    state.follow(library.templates);
    state.changePast(edit);
    state.undo();
    EXPECT_EQ(state.current().name, "a");
    EXPECT_EQ(state.current().series, "新");
    // Resetting must not fall back to the old series either.
    state.reset();
    EXPECT_EQ(state.current().series, "新");
}

TEST(EditorState, UndoesAnythingStepByStep) {
    EditorState state;
    state.follow({named("a")});
    const QList<TemplateElement> start = state.current().elements;
    QRandomGenerator chance(7);
    for (int i = 0; i < 60; ++i) { // as many steps as it remembers
        // An index past the end gives the id of a default element, so selecting and moving are
        // also tried with an id from no element in the list.
        const QString any = state.current().elements.value(chance.bounded(9)).id;
        switch (chance.bounded(6)) {
        case 0:
            state.deleteSelected();
            break;
        case 1:
            state.duplicateSelected();
            break;
        case 2:
            state.moveSelected(chance.bounded(2) == 1);
            break;
        case 3:
            state.moveLayer(any, chance.bounded(2) ? 1 : -1);
            break;
        case 4:
            state.select(any);
            break;
        default:
            // One of eight kinds, made to suit the current design.
            state.add(newElement(ElementType(chance.bounded(8)), state.current()));
        }
    }
    const QList<TemplateElement> end = state.current().elements;
    // A walk that changed nothing would make the two comparisons below pass without testing
    // anything.
    EXPECT_NE(end, start);
    // Undoing to the end must meet the exact start. With more steps than are remembered, the
    // oldest would be lost and the start out of reach.
    while (state.canUndo())
        state.undo();
    EXPECT_EQ(state.current().elements, start);
    while (state.canRedo())
        state.redo();
    EXPECT_EQ(state.current().elements, end);
}

TEST(EditorState, NewCodesAreLargeEnoughForPhonesOnAnyPaper) {
    for (const PaperSize paper : {PaperSize::Size2x6, PaperSize::Size4R})
        for (const CanvasOrientation orientation : {CanvasOrientation::Portrait, CanvasOrientation::Landscape}) {
            Template design;
            design.paperSizeEnum = paper;
            design.orientation = orientation;
            // Measured in the pixels of the canvas, not in fractions, because the same fraction
            // gives a different size on each paper. The shorter side counts.
            const QRect code = elementPixelRect(newElement(ElementType::Qr, design), canvasPixelSize(design));
            EXPECT_GE(std::min(code.width(), code.height()), 216) << int(paper) << int(orientation);
            EXPECT_TRUE(QRect(QPoint(), canvasPixelSize(design)).contains(code));
        }
}

TEST(EditorState, NumbersPhotosAsGuestsWillTakeThem) {
    EditorState state;
    Template empty = named("a");
    empty.elements.clear();
    state.follow({empty});
    state.add(newElement(ElementType::Photo, state.current()));
    // Slots count from 0, so the copy of the first photo gets 1 and the design needs 2 photos.
    state.duplicateSelected();
    EXPECT_EQ(state.selected()->slotIndex, 1);
    EXPECT_EQ(state.current().photoCount, 2);
    TemplateElement moved = *state.selected();
    moved.slotIndex = 5;
    state.update(moved);
    // The highest slot decides and not the number of elements: slots 0 and 5 need 6 photos, though
    // only two are placed.
    EXPECT_EQ(state.prepareForSaving().photoCount, 6);
}
