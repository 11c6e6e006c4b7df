/*
 * Runs the page of the template library. It keeps the operator's choice, the current and selected
 * ids and the opened folder, and derives cards, folders and chips from these and the service's
 * list. Whoever changes one of them must call update(), which rebuilds view_, fills both card
 * models and then emits changed. Edits of the library go through change(), and the service's own
 * signal leads back to update(). Coroutines that wait for the service, the cloud or another page
 * check a guarded pointer before they touch the model again.
 */
#include "template_screens/library/template_library_model.h"

#include "core/still_here.h"
#include "template_screens/library_change.h"
#include "templates/built_in_templates.h"
#include "templates/template_json.h"

#include <QPointer>
#include <algorithm>

namespace {

// A plain one: no favourite, in no series.
Template copyOf(const Template &source) {
    Template copy = source;
    // Ends in the last three characters of the source's id: a copy of "tpl-abc" gets a new id
    // followed by "-abc".
    copy.id = newTemplateId() + "-" + source.id.right(3);
    copy.name += " 副本";
    copy.published = copy.isFavorited = false;
    copy.printerProfileIds = effectivePrinterProfileIds(source);
    copy.series.reset();
    copy.group.reset();
    copy.updatedAt = QDateTime::currentDateTime();
    // Elements need ids of their own too, or the copy would share them with its source. The type's
    // name for the new id is read from the element's JSON form.
    for (TemplateElement &element : copy.elements)
        element.id = newElementId(elementToJson(element)["type"].toString());
    return copy;
}

} // namespace

TemplateLibraryModel::TemplateLibraryModel(TemplateService &templates, CloudTemplateService &cloud,
                                           NoticeService &notices, Navigator &navigator)
    : templates_(templates), cloud_(cloud), notices_(notices), navigator_(navigator) {
    connect(&templates, &TemplateService::changed, this, &TemplateLibraryModel::update);
    async::detach(this, load(&templates, this), [this](const Problem &problem) { notices_.problem(problem.text()); });
}

QCoro::Task<> TemplateLibraryModel::load(TemplateService *templates, QPointer<TemplateLibraryModel> self) {
    co_await templates->ensureLoaded();
    // The page may have been closed during the wait, and then no member may be touched.
    if (!self) co_return;
    self->loaded_ = true;
    self->update();
}

// A new choice folds the ungrouped templates away again; setSubfolder() leaves them as they are.
void TemplateLibraryModel::choose(const LibraryChoice &choice) {
    choice_ = choice;
    unfolded_ = false;
    update();
}

void TemplateLibraryModel::setSubfolder(const QString &subfolder) {
    choice_.subfolder = subfolder;
    update();
}

void TemplateLibraryModel::widen() {
    // From narrow to wide, and only the first part that is set: with series, folder and subfolder
    // chosen, three calls clear the subfolder, the folder and the series in turn. A fourth changes
    // nothing. The filter stays.
    for (QString *part : {&choice_.subfolder, &choice_.folder, &choice_.series})
        if (!part->isEmpty()) {
            part->clear();
            break;
        }
    update();
}

void TemplateLibraryModel::setUnfolded(bool unfolded) {
    unfolded_ = unfolded;
    update();
}

// While the operator selects, no card is marked as current, but currentId_ is kept and its mark
// returns afterwards.
TemplateCardFacts TemplateLibraryModel::factsOf(const Template &design) const {
    return {.id = design.id,
            .name = design.name,
            .layout = layoutLabel(design.layout),
            .elements = int(design.elements.size()),
            .favourite = design.isFavorited,
            .current = !selecting_ && design.id == currentId_,
            .selected = selected_.contains(design.id),
            .preview = templates_.previewOf(design)};
}

void TemplateLibraryModel::update() {
    // view_ points into the library's list and is good only until that list changes, so it is made
    // anew here each time and not patched.
    view_ = viewOf(templates_.templates(), templates_.groups(), choice_);
    // Without a chosen folder, the ungrouped templates show if unfolded or if there are no folders
    // to show in their place. While they are folded away view_.cards is used, which is empty then,
    // so the page has folders alone.
    const bool showsUngrouped = choice_.folder.isEmpty() && (unfolded_ || view_.folderCards.isEmpty());
    QList<TemplateCardFacts> cards, opened;
    for (const Template *design : showsUngrouped ? view_.ungrouped : view_.cards)
        cards << factsOf(*design);
    cards_.show(cards);
    // Looked up among the folders in view. If the filter or a deletion takes the opened folder
    // away, its list becomes empty.
    for (const TemplateFolder &folder : view_.folderCards)
        if (!opened_.isEmpty() && folder.series == opened_["series"] && folder.name == opened_["name"])
            for (const Template *design : folder.templates) {
                opened << factsOf(*design);
                opened.last().current = false; // a tap in a folder's dialog only shows a template
            }
    openedCards_.show(opened);
    // Last, so that whoever reads on this signal finds the view and both lists in step.
    emit changed();
}

QVariantMap TemplateLibraryModel::counts() const {
    return {{"all", view_.all}, {"visible", view_.visible}, {"ungrouped", view_.ungrouped.size()}};
}

QVariantList TemplateLibraryModel::seriesChips() const {
    return chipsFor(view_.all, view_.series, LibraryChoice::noSeries, view_.withoutSeries);
}

QVariantList TemplateLibraryModel::folderChips() const {
    return chipsFor(view_.inSeries, view_.folders, LibraryChoice::noGroup, view_.withoutGroup);
}

QVariantList TemplateLibraryModel::subfolderChips() const { return chipsFor(view_.inFolder, view_.subfolders); }

QVariantList TemplateLibraryModel::folders() const {
    constexpr qsizetype fanned = 5;
    QVariantList all;
    for (const TemplateFolder &folder : view_.folderCards) {
        QVariantList previews;
        // The count below is of the whole folder: one with 8 templates says 8 and shows 5
        // previews.
        for (const Template *design : folder.templates.first(std::min(folder.templates.size(), fanned)))
            previews << QVariant::fromValue(templates_.previewOf(*design));
        all << QVariantMap{{"series", folder.series},
                           {"name", folder.name},
                           {"count", folder.templates.size()},
                           {"previews", previews}};
    }
    return all;
}

// The id may be empty or belong to a template deleted since; both give an empty name.
QString TemplateLibraryModel::currentName() const {
    const Template *current = templates_.findTemplate(currentId_);
    return current ? current->name : QString();
}

void TemplateLibraryModel::openFolder(const QString &series, const QString &name) {
    // An empty name closes the folder, whatever the series.
    opened_ = name.isEmpty() ? QVariantMap() : QVariantMap{{"series", series}, {"name", name}};
    update();
}

void TemplateLibraryModel::tap(const QString &templateId) {
    if (selecting_) return toggle(templateId);
    currentId_ = templateId;
    update();
}

void TemplateLibraryModel::toggle(const QString &templateId) {
    // removeOne() tells whether the id was there, so one call both tests and takes it out.
    if (!selected_.removeOne(templateId)) selected_ << templateId;
    update();
}

void TemplateLibraryModel::edit(const QString &templateId) {
    if (selecting_) return;
    navigator_.openRoute("/template-editor", {{"templateId", templateId}});
}

void TemplateLibraryModel::change(std::function<void(TemplateLibrary &)> edit, std::function<void()> then) {
    changeLibrary(templates_, notices_, this, std::move(edit), std::move(then));
}

void TemplateLibraryModel::setFavourite(const QString &templateId, bool favourite) {
    // The lambda captures values and not references, so it stays valid if it runs after this
    // method has returned. An unknown id changes nothing.
    change([templateId, favourite](TemplateLibrary &library) {
        for (Template &design : library.templates)
            if (design.id == templateId) design.isFavorited = favourite;
    });
}

void TemplateLibraryModel::create(const QString &name) {
    if (name.trimmed().isEmpty()) return;
    Template design;
    design.id = newTemplateId();
    design.name = name.trimmed();
    design.updatedAt = QDateTime::currentDateTime();
    design.elements = gridFourPreset();
    change([design](TemplateLibrary &library) { library.templates << design; },
           [this, design, isHere = stillHere(navigator_)] {
               notices_.success("模板已创建: " + design.name);
               if (isHere()) edit(design.id);
           });
}

void TemplateLibraryModel::openAi() {
    // A failure here is dropped without a notice: the handler is empty.
    async::detach(this, editFromAi(&navigator_, this), [](const Problem &) {});
}

QCoro::Task<> TemplateLibraryModel::editFromAi(Navigator *navigator, QPointer<TemplateLibraryModel> self) {
    auto asking = navigator->askRoute("/ai-template");
    const QVariant made = co_await asking;
    // The answer is the id of the template to edit. An invalid one means that none was made, and
    // the model may be gone by now.
    if (self && made.isValid()) self->edit(made.toString());
}

void TemplateLibraryModel::duplicate() {
    const Template *source = templates_.findTemplate(currentId_);
    // With no current template, or one that no longer exists, the first in the library is copied.
    if (!source && total() > 0) source = &templates_.templates().first();
    if (!source) return notices_.info("暂无模板可复制");
    // Copied before the change, because source points into the list that the change appends to,
    // and appending may move its contents.
    const Template copy = copyOf(*source);
    change([copy](TemplateLibrary &library) { library.templates << copy; },
           [this, copy] { notices_.success("已复制模板: " + copy.name); });
}

void TemplateLibraryModel::publish() {
    const Template *const current = templates_.findTemplate(currentId_);
    if (!current) return notices_.info("请先单击选中要发布的模板");
    if (!cloud_.isOn()) return notices_.problem("请先在「设置 → 厂商云」开启并配置 OSS");
    // Sets the flag and tests its old value in one step, so a second tap does nothing while the
    // first is under way. It comes after the checks, whose early returns must leave the flag
    // unset.
    if (std::exchange(publishing_, true)) return;
    emit changed();
    async::detach(this, publishNow(*current), [this](const Problem &problem) {
        // A failure skips the rest of publishNow(), so the flag has to be cleared here as well, or
        // publishing would stay blocked.
        publishing_ = false;
        emit changed();
        notices_.problem("发布失败：" + problem.text());
    });
}

// Takes a copy, since the library and its pointers may change during the upload.
QCoro::Task<> TemplateLibraryModel::publishNow(Template design) {
    const QPointer self = this;
    auto publishing = cloud_.publish(design);
    const int version = co_await publishing;
    if (!self) co_return;
    publishing_ = false;
    emit changed();
    notices_.success(QString("已发布到云端：%1 (v%2)").arg(design.name).arg(version));
}

void TemplateLibraryModel::createGroup(const QString &name) {
    const QString group = name.trimmed(), series = choice_.series;
    // A group is stored under a series, so neither "all" nor the placeholder for no series will
    // do.
    if (series.isEmpty() || series == LibraryChoice::noSeries) return notices_.info("请先选择一个系列，再新建小组");
    if (group.isEmpty()) return;
    change([series, group](TemplateLibrary &library) { library.addGroup(series, group); },
           [this, group] {
               // Opens the folder that holds the new group: for 外景/夜 that is 外景. This happens only
               // after the change, followed by an update of its own since the choice has changed.
               choice_.folder = topFolder(group);
               update();
               notices_.info("已创建小组「" + group + "」，可把模板归入该组");
           });
}

void TemplateLibraryModel::toggleSelecting() {
    selecting_ = !selecting_;
    // Cleared on the way in and on the way out, so no old selection can be deleted later.
    selected_.clear();
    update();
}

bool TemplateLibraryModel::mayDelete() {
    if (selected_.isEmpty()) notices_.info("请先选择要删除的模板");
    if (selected() >= total()) notices_.info("至少保留一个模板");
    // With 5 templates, 4 may go but not all 5.
    return !selected_.isEmpty() && selected() < total();
}

void TemplateLibraryModel::deleteSelected() {
    // Holds the ids as they are now, since the selection may change before the edit runs.
    const auto remove = [ids = selected_](TemplateLibrary &library) {
        QList<Template> rest = library.templates;
        rest.removeIf([&](const Template &design) { return ids.contains(design.id); });
        // Checked again on the library itself, which may have shrunk since mayDelete(). The throw
        // comes before the assignment, so the templates stay as they were.
        if (rest.isEmpty()) throw Problem("至少保留一个模板");
        library.templates = rest;
    };
    // The count is taken now, because toggleSelecting() empties the selection before the message
    // is made.
    change(remove, [this, count = selected()] {
        toggleSelecting();
        notices_.success(QString("已删除 %1 个模板").arg(count));
    });
}

void TemplateLibraryModel::openBatch() {
    // The placeholders "__none__" and "__ungrouped" aren't real names and must not become a series
    // or group of the new templates, so the import starts with empty text for them.
    const auto named = [](const QString &choice) { return choice.startsWith("__") ? QString() : choice; };
    batch_ = std::make_unique<BatchImport>(templates_, named(choice_.series), named(choice_.folder));
    emit batchChanged();
}

void TemplateLibraryModel::closeBatch() {
    // batch_ is null at once, before the signal, while the object lives on until the event loop
    // deletes it. An import under way isn't stopped by this.
    if (batch_) batch_.release()->deleteLater(); // its dialog still shows it
    emit batchChanged();
}
