/*
 * Lists the open document's templates, filtered by series, and carries out what the operator does
 * to templates, series and groups. update() runs after each change of the document and rebuilds
 * rows_, which maps rows to the document's indexes, and ids_, which tells whether the list itself
 * differs. Edits go to the library through change(); those to series and groups as such go through
 * rearrange(), which also applies them to the document's past. Template data is read from the
 * document, so unsaved edits show.
 */
#include "template_screens/editor/editor_library.h"

#include "template_screens/library_change.h"
#include "templates/template_series.h"

#include <algorithm>

namespace {

const QString unsorted = "__none";

} // namespace

EditorLibrary::EditorLibrary(EditorState &document, TemplateService &templates, NoticeService &notices)
    : document_(document), templates_(templates), notices_(notices) {
    connect(&document, &EditorState::changed, this, &EditorLibrary::update);
}

// A keystroke in one template leaves the others' rows alone.
void EditorLibrary::update() {
    QList<int> rows;
    QStringList ids;
    for (int i = 0; i < document_.count(); ++i) {
        const QString series = seriesOf(document_.at(i));
        // An empty filter lets all through. "__none" is turned into an empty series name, which
        // matches just the templates without one.
        if (!filter_.isEmpty() && series != (filter_ == unsorted ? QString() : filter_)) continue;
        rows << i;
        ids << document_.at(i).id;
    }
    // A reset makes views rebuild their rows, so it happens only if other templates pass the
    // filter or their order differs.
    if (ids != ids_) {
        beginResetModel();
        rows_ = rows;
        ids_ = ids;
        endResetModel();
    }
    rows_ = rows; // the same templates may stand elsewhere in the document
    // Is -1 if the filter hides the open template.
    const int current = int(rows_.indexOf(document_.currentIndex()));
    // Refreshes the row that was current and the one that is: going from row 1 to row 3 updates
    // both, so the old one loses its mark. The old row may lie beyond a list that has become
    // shorter, hence the check of the range.
    for (const int row : {std::exchange(current_, current), current})
        if (row >= 0 && row < rows_.size()) emit dataChanged(index(row), index(row));
    emit changed();
}

QVariant EditorLibrary::data(const QModelIndex &index, int role) const {
    // Goes through rows_, since a row in a filtered list is not the template's index in the
    // document.
    const Template &design = document_.at(rows_.at(index.row()));
    switch (role) {
    case Id:
        return design.id;
    case Name:
        return design.name;
    case Layout:
        return layoutLabel(design.layout);
    case Photos:
        return design.photoCount;
    case Series:
        return seriesOf(design);
    case Preview:
        return QVariant::fromValue(templates_.previewOf(design));
    case Current:
        return rows_.at(index.row()) == document_.currentIndex();
    default:
        return {};
    }
}

QHash<int, QByteArray> EditorLibrary::roleNames() const {
    return {{Id, "templateId"}, {Name, "name"},       {Layout, "layout"},  {Photos, "photos"},
            {Series, "series"}, {Preview, "preview"}, {Current, "current"}};
}

void EditorLibrary::setFilter(const QString &filter) {
    filter_ = filter;
    // Also emits changed(), which announces the new filter even if the rows stay the same.
    update();
}

bool EditorLibrary::hasUnsorted() const {
    for (int i = 0; i < document_.count(); ++i)
        if (seriesOf(document_.at(i)).isEmpty()) return true;
    return false;
}

QVariantList EditorLibrary::series() const {
    // The line break keeps the two kinds of key apart. Three templates in series "A", two of them
    // in group "B", give "A" 3 and "A\nB" 2.
    QMap<QString, int> templatesIn; // by series, and by series and group
    for (int i = 0; i < document_.count(); ++i) {
        const Template &design = document_.at(i);
        ++templatesIn[seriesOf(design)];
        ++templatesIn[seriesOf(design) + '\n' + groupOf(design)];
    }
    QVariantList all;
    // Names come from the library and counts from the document, so a series or group without
    // templates is still listed, with 0.
    for (const QString &name : templates_.series()) {
        QVariantList groups;
        for (const QString &group : templates_.groups().value(name))
            groups << QVariantMap{{"name", group}, {"count", templatesIn.value(name + '\n' + group)}};
        all << QVariantMap{{"name", name}, {"count", templatesIn.value(name)}, {"groups", groups}};
    }
    return all;
}

void EditorLibrary::change(std::function<void(TemplateLibrary &)> edit, std::function<void()> then) {
    changeLibrary(templates_, notices_, this, std::move(edit), std::move(then));
}

void EditorLibrary::rearrange(std::function<void(TemplateLibrary &)> edit, std::function<void()> then) {
    // The same edit runs twice, on the library and then on the document's past, so that undoing
    // does not bring back an old name or a deleted group. An edit given here must therefore own
    // its values and not depend on being run once.
    change(edit, [this, edit, then] {
        document_.changePast(edit);
        if (then) then();
    });
}

void EditorLibrary::createBlank() {
    Template design;
    design.id = newTemplateId();
    design.name = "未命名模板";
    design.layout = TemplateLayout::Collage;
    design.photoCount = 0;
    design.updatedAt = QDateTime::currentDateTime();
    // Stored first and opened by id afterwards, because the document can open only what it can
    // find.
    change([design](TemplateLibrary &library) { library.templates << design; },
           [this, design] {
               document_.open(design.id);
               notices_.info("已创建新模板");
           });
}

bool EditorLibrary::mayDelete() {
    if (document_.count() < 2) notices_.info("至少保留一个模板");
    return document_.count() > 1;
}

void EditorLibrary::deleteCurrent() {
    // Fixed now, so that opening another template before the edit runs does not change which one
    // is deleted.
    const QString id = document_.current().id;
    const auto remove = [id](TemplateLibrary &library) {
        // Checked again although mayDelete() asks the same: that one counts the document's
        // templates at the time of the question, this one the library's at the time of the edit.
        // It throws before anything is removed.
        if (library.templates.size() < 2) throw Problem("至少保留一个模板");
        library.templates.removeIf([&](const Template &design) { return design.id == id; });
    };
    change(remove, [this] { notices_.success("模板已删除"); });
}

void EditorLibrary::chooseSeries(const QString &wish) {
    const QString series = wish.trimmed(), before = seriesOf(document_.current());
    if (series == before) return;
    // Must be read before the change below clears the group; the notice needs it.
    const bool hadGroup = !groupOf(document_.current()).isEmpty();
    // A group belongs to its series, so it cannot go along to another one.
    document_.change([&](Template &design) {
        design.series = series;
        design.group = QString();
    });
    // The copy is made after the change above and so carries the new series, together with the
    // template's other edits so far.
    const auto store = [series, design = document_.current()](TemplateLibrary &library) {
        library.addSeries(series);
        library.keep(design);
    };
    change(store, [this, series, hadGroup] {
        notices_.info(series.isEmpty() ? "已归入「未分类」"
                                       : "已归入系列「" + series + "」" + (hadGroup ? "（原小组已清空）" : ""));
    });
}

void EditorLibrary::chooseGroup(const QString &wish) {
    const QString group = wish.trimmed(), series = seriesOf(document_.current());
    // Groups are kept per series, so without one there is nowhere to put the group.
    if (series.isEmpty()) return notices_.info("请先选择所属系列，再设置小组");
    if (group == groupOf(document_.current())) return;
    document_.change([&](Template &design) { design.group = group; });
    // As in chooseSeries(), copied after the change so that the stored template has the new group.
    const auto store = [series, group, design = document_.current()](TemplateLibrary &library) {
        library.addGroup(series, group);
        library.keep(design);
    };
    change(store,
           [this, group] { notices_.info(group.isEmpty() ? "已移出小组（未分组）" : "已归入小组「" + group + "」"); });
}

void EditorLibrary::renameSeries(const QString &from, const QString &to) {
    if (to.trimmed().isEmpty()) return;
    // The :: is needed: inside this class the plain name means the method itself.
    const auto rename = [from, to](TemplateLibrary &library) { ::renameSeries(library, from, to); };
    rearrange(rename, [this, from, to] {
        // The filter follows the new name; with the old one the list would be empty.
        if (filter_ == from) setFilter(to.trimmed());
    });
}

void EditorLibrary::deleteSeries(const QString &series) {
    const auto remove = [series](TemplateLibrary &library) { ::deleteSeries(library, series); };
    rearrange(remove, [this, series] {
        // Back to all templates, as none can match a deleted series.
        if (filter_ == series) setFilter({});
    });
}

void EditorLibrary::renameGroup(const QString &series, const QString &from, const QString &to) {
    if (to.trimmed().isEmpty()) return;
    // The filter knows only series, so changes to groups leave it alone and need no second step.
    rearrange([series, from, to](TemplateLibrary &library) { ::renameGroup(library, series, from, to); });
}

void EditorLibrary::deleteGroup(const QString &series, const QString &group) {
    rearrange([series, group](TemplateLibrary &library) { ::deleteGroup(library, series, group); });
}
