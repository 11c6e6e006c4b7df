/*
 * Holds a working copy of each library template and the undo history of the open one. A Copy has
 * three versions: the one under edit, the one the library last gave, and the one first seen. Edits
 * go through change(), which puts the former version on undo_, and step() carries versions between
 * undo_ and redo_. follow() merges a new library into the copies, which is also how a saved
 * template becomes the stored one. current(), change() and prepareForSaving() index copies_
 * unchecked, so they need at least one copy.
 */
#include "template_screens/editor/editor_state.h"

#include "template_screens/editor/new_elements.h"
#include "templates/canvas_geometry.h"

#include <algorithm>

namespace {

// Pictures from old versions may stand out of the canvas, where nobody could take hold of them.
Template editable(Template design) {
    for (TemplateElement &element : design.elements)
        if (element.type == ElementType::Image) element = fitElementToCanvas(element, canvasAspect(design));
    return design;
}

qsizetype indexOf(const QList<TemplateElement> &elements, const QString &id) {
    const auto found = std::find_if(elements.begin(), elements.end(), [&](const auto &e) { return e.id == id; });
    return found == elements.end() ? -1 : found - elements.begin();
}

} // namespace

// change() stamps updatedAt each time, so the stamps are made equal first: a template brought back
// by hand to its stored content counts as unedited.
bool EditorState::Copy::isEdited() const {
    Template same = now;
    same.updatedAt = stored.updatedAt;
    return same != stored;
}

void EditorState::follow(const QList<Template> &library) {
    // Remembered by id, since the same index may mean another template in the new library.
    const QString openId = copies_.isEmpty() ? QString() : current().id;
    QList<Copy> copies;
    for (const Template &design : library) {
        // Fitted before it is compared or kept, so that the fitting alone does not look like an
        // edit.
        const Template stored = editable(design);
        const auto old =
            std::find_if(copies_.begin(), copies_.end(), [&](const Copy &copy) { return copy.now.id == stored.id; });
        if (old == copies_.end()) {
            copies << Copy{stored, stored, stored};
        } else if (!old->isEdited()) {
            copies << Copy{stored, stored, old->opening};
        } else {
            // Series and group are taken over only where the library changed them. If stored goes
            // from series A to B, the copy gets B; if stored stays A, a series set by an unsaved
            // edit survives. After a save the kept copy matches the new stored version, and
            // isEdited() turns false by itself.
            Template edited = old->now;
            if (old->stored.series != stored.series) edited.series = stored.series;
            if (old->stored.group != stored.group) edited.group = stored.group;
            copies << Copy{edited, stored, old->opening};
        }
    }
    // Templates that left the library are dropped here, together with their unsaved edits.
    copies_ = copies;
    const auto open = std::find_if(copies_.begin(), copies_.end(), [&](const Copy &c) { return c.now.id == openId; });
    if (open != copies_.end()) {
        current_ = int(open - copies_.begin());
    } else {
        // The open template is gone: index 4 with three copies left becomes 2, and with none left
        // 0. Selection and history belonged to it, so they go too.
        current_ = std::clamp(current_, 0, std::max(0, count() - 1));
        selected_.clear();
        undo_.clear();
        redo_.clear();
    }
    emit changed();
    emit selectionChanged();
}

// Wraps each list in a library, so that one edit written for libraries also fits the history. The
// edit must leave the single template of the last loop in place, as first() needs it. The versions
// under edit are not touched; they get the change through follow().
void EditorState::changePast(const std::function<void(TemplateLibrary &)> &edit) {
    const auto changed = [&](const QList<Template> &past) {
        TemplateLibrary library{.templates = past};
        edit(library);
        return library.templates;
    };
    undo_ = changed(undo_);
    redo_ = changed(redo_);
    for (Copy &copy : copies_)
        copy.opening = changed({copy.opening}).first();
}

void EditorState::open(const QString &templateId) {
    const auto found =
        std::find_if(copies_.begin(), copies_.end(), [&](const Copy &copy) { return copy.now.id == templateId; });
    // Opening the template that is already open must not wipe its history.
    if (found == copies_.end() || found - copies_.begin() == current_) return;
    current_ = int(found - copies_.begin());
    selected_.clear();
    undo_.clear();
    redo_.clear();
    emit changed();
    emit selectionChanged();
}

// Points into the current copy, so the result must not be kept across a change. An id that no
// longer exists gives null.
const TemplateElement *EditorState::selected() const {
    if (selected_.isEmpty() || copies_.isEmpty()) return nullptr;
    const qsizetype index = indexOf(current().elements, selected_);
    return index < 0 ? nullptr : &current().elements[index];
}

void EditorState::select(const QString &elementId) {
    if (std::exchange(selected_, elementId) != elementId) emit selectionChanged();
}

void EditorState::change(const std::function<void(Template &)> &edit) {
    constexpr int mostSteps = 60;
    Template changed = current();
    edit(changed);
    changed.updatedAt = QDateTime::currentDateTime();
    // Pushed after the edit has run on a copy, so the history gets the untouched version. With 60
    // steps kept, the 61st change drops the oldest.
    undo_ << current();
    if (undo_.size() > mostSteps) undo_.removeFirst();
    redo_.clear();
    copies_[current_].now = changed;
    emit this->changed();
}

void EditorState::step(QList<Template> &from, QList<Template> &to) {
    if (from.isEmpty()) return;
    to << current();
    copies_[current_].now = from.takeLast();
    // The version brought back may lack the selected element.
    selected_.clear();
    emit changed();
    emit selectionChanged();
}

void EditorState::add(const TemplateElement &element) {
    change([&](Template &design) {
        design.elements << element;
        if (element.type == ElementType::Photo) design.photoCount = photoSlotCount(design.elements);
    });
    select(element.id);
}

void EditorState::update(const TemplateElement &element) {
    const qsizetype index = indexOf(current().elements, element.id);
    if (index < 0) return;
    change([&](Template &design) { design.elements[index] = fitElementToCanvas(element, canvasAspect(design)); });
}

void EditorState::duplicateSelected() {
    if (const TemplateElement *element = selected()) add(copyOf(*element, current()));
}

void EditorState::deleteSelected() {
    if (!selected()) return;
    change([&](Template &design) { design.elements.removeAt(indexOf(design.elements, selected_)); });
    // Cleared only after the change, because the lambda above still looks the element up by
    // selected_.
    select({});
}

void EditorState::moveSelected(bool toFront) {
    if (!selected()) return;
    change([&](Template &design) {
        const qsizetype index = indexOf(design.elements, selected_);
        // The end of the list is the top layer, the order that elementsAt() reads backwards.
        design.elements.move(index, toFront ? design.elements.size() - 1 : 0);
    });
}

void EditorState::moveLayer(const QString &elementId, int by) {
    const qsizetype index = indexOf(current().elements, elementId), target = index + by;
    // Checked before change(), so a move past either end leaves no empty undo step: with three
    // elements, index 2 moved by 1 gives 3 and is refused.
    if (index < 0 || target < 0 || target >= current().elements.size()) return;
    change([&](Template &design) { design.elements.move(index, target); });
}

void EditorState::reset() {
    // Goes through change(), so that undo can take back the reset as well.
    change([&](Template &design) { design = opening(); });
    select({});
}

Template EditorState::prepareForSaving() {
    // Written straight into the copy, without an undo step. The stored version stays as it was
    // until follow() brings the saved one.
    Template &design = copies_[current_].now;
    design.elements = cleaned(design);
    // Catches up with deleted slots, which deleteSelected() does not count; a design without slots
    // keeps its number.
    if (const int photos = photoSlotCount(design.elements); photos > 0) design.photoCount = photos;
    design.published = true;
    design.updatedAt = QDateTime::currentDateTime();
    emit changed();
    return design;
}

QStringList EditorState::editedNames() const {
    QStringList names;
    for (const Copy &copy : copies_)
        if (copy.isEdited()) names << copy.now.name;
    return names;
}
