/*
 * Fetches the list of cloud templates, narrows it by the operator's choice and turns it into rows
 * for the grid and for an opened folder. Choosing, loading and installing change the state and
 * then call update(), which derives view_ and both row lists from it and emits changed(). Network
 * work runs in detached coroutines, which check after a wait whether the model still exists before
 * they touch it. A good list also brings a new CloudBundles, announced by bundlesChanged() so that
 * the cards move over to it.
 */
#include "template_screens/store/template_store_model.h"

#include "core/still_here.h"

TemplateStoreModel::TemplateStoreModel(const Services &services) : services_(services) {
    connect(&services_.templates, &TemplateService::changed, this, &TemplateStoreModel::update); // installed ones
    load();
}

void TemplateStoreModel::load() {
    // loadNow() puts a failure of the list into problem_ itself, so nothing is left to tell here.
    async::detach(this, loadNow(), [](const Problem &) {});
}

// A list that doesn't come leaves the old one, which the page shows again after the next good one.
QCoro::Task<> TemplateStoreModel::loadNow() {
    // Weak, as the model may be destroyed during the waits below.
    const QPointer self = this;
    loading_ = true;
    problem_.clear();
    emit changed();
    QList<CloudTemplate> entries;
    QString problem;
    // Requested before the local templates are awaited, so that both can proceed at once.
    auto listing = services_.cloud.list();
    try {
        // The cards show installed versions, so the local templates have to be there before
        // update() runs.
        co_await services_.templates.ensureLoaded();
        entries = co_await listing;
    } catch (const std::exception &error) {
        problem = Problem::of(error).text();
    }
    if (!self) co_return;
    loading_ = false;
    problem_ = problem;
    if (!problem.isEmpty()) {
        emit changed();
        co_return;
    }
    // From here until update() has remade it, view_ still points into the old list and mustn't be
    // read.
    entries_ = entries;
    bundles_ = services_.cloud.newBundles();
    // Comes after bundles_ is set, as the views fetch the new set through bundles() when they
    // handle this.
    emit bundlesChanged();
    update();
}

void TemplateStoreModel::refresh() {
    services_.cloud.retryNow();
    load();
}

void TemplateStoreModel::syncNames() {
    // A second tap during a sync does nothing. syncNow() resets the flag at its end, the handler
    // below after a failure.
    if (std::exchange(syncing_, true)) return;
    emit changed();
    async::detach(this, syncNow(), [this](const Problem &problem) {
        syncing_ = false;
        emit changed();
        services_.notices.problem(text("store_names_failed", {{"reason", problem.text()}}));
    });
}

QCoro::Task<> TemplateStoreModel::syncNow() {
    const QPointer self = this;
    auto naming = services_.cloud.applyCloudNaming();
    const int count = co_await naming;
    if (!self) co_return;
    // Awaited, so the page shows the sync as running until the list has been fetched again.
    co_await loadNow();
    if (!self) co_return;
    syncing_ = false;
    emit changed();
    services_.notices.success(count < 1 ? text("store_names_same") : text("store_names_done", {{"count", count}}));
}

void TemplateStoreModel::installThen(const QString &templateId, bool edits) {
    const CloudTemplate *const entry = findById(entries_, templateId);
    // Before the first good list entries_ is empty, so whatever gets past this finds bundles_
    // assigned.
    if (!entry) return;
    const bool isRunning = installing_.contains(templateId);
    // A tap on edit during a plain installation turns the value to true, and a later tap on
    // install doesn't turn it back.
    if (edits || !isRunning) installing_[templateId] = edits;
    if (isRunning) return;
    update();
    // The present ones remember a failure, and a tap is a new try.
    const auto bundles = bundles_->problem(templateId).isEmpty() ? bundles_ : services_.cloud.newBundles();
    // The entry is copied and the bundles are shared, so the installation doesn't depend on the
    // members, which a refresh may replace meanwhile.
    async::detach(this, installNow(this, services_.cloud, *entry, bundles), [this, templateId](const Problem &problem) {
        // Otherwise the card would go on showing an installation, and a new tap would be taken for
        // one during it.
        installing_.remove(templateId);
        update();
        services_.notices.problem(text("store_install_failed", {{"reason", problem.text()}}));
    });
}

QCoro::Task<> TemplateStoreModel::installNow(QPointer<TemplateStoreModel> self, CloudTemplateService &cloud,
                                             CloudTemplate entry, std::shared_ptr<CloudBundles> bundles) {
    // Made before the wait, to be asked after it whether the editor may still open.
    const auto isHere = stillHere(self->services_.navigator);
    auto installing = cloud.install(entry, bundles);
    const InstalledTemplate installed = co_await installing;
    // The installation is done even so; only the notices and the editor are dropped.
    if (!self) co_return;
    // Read only now, so that a tap on edit during the installation counts.
    const bool edits = self->installing_.take(entry.id);
    self->update();
    QStringList news{self->text("store_installed", {{"name", entry.name}, {"version", installed.version}})};
    if (!installed.keptAs.isEmpty()) news << self->text("store_own_kept", {{"name", installed.keptAs}});
    if (!installed.missingFonts.isEmpty())
        news << self->text("store_fonts_missing", {{"fonts", installed.missingFonts.join(", ")}});
    if (news.size() > 1) // there is something to read
        self->services_.notices.show(news.join('\n'), NoticeService::Info, std::chrono::seconds(10));
    else
        self->services_.notices.success(news.first());
    if (edits && isHere()) self->edit(entry.id);
}

// What was deleted here has a version still, and the editor would open another one.
bool TemplateStoreModel::isHere(const QString &templateId) const {
    return services_.templates.cloudVersions().contains(templateId) && services_.templates.findTemplate(templateId);
}

void TemplateStoreModel::edit(const QString &templateId) {
    // installNow() calls edit() again once the template has arrived, if the operator is still
    // here.
    if (!isHere(templateId)) return installThen(templateId, true);
    look({}); // no dialog stays over the editor
    openFolder({}, {});
    services_.navigator.openRoute("/template-editor", {{"templateId", templateId}});
}

void TemplateStoreModel::setOwnOnly(bool ownOnly) {
    ownOnly_ = ownOnly;
    // The chosen folder may hold none of the own templates, so the choice starts anew.
    choose({});
}

void TemplateStoreModel::choose(const LibraryChoice &choice) {
    choice_ = choice;
    unfolded_ = false;
    update();
}

// Unlike choose(), it leaves the wider choice and the unfolded state as they are.
void TemplateStoreModel::setSubfolder(const QString &subfolder) {
    choice_.subfolder = subfolder;
    update();
}

void TemplateStoreModel::setUnfolded(bool unfolded) {
    unfolded_ = unfolded;
    update();
}

void TemplateStoreModel::openFolder(const QString &series, const QString &name) {
    if (name.isEmpty() && opened_.isEmpty()) return; // the dialog tells of its end, too
    // The count isn't known yet; update() adds it when it finds the folder.
    opened_ = name.isEmpty() ? QVariantMap() : QVariantMap{{"series", series}, {"name", name}};
    update();
}

void TemplateStoreModel::look(const QString &templateId) {
    // Closing twice emits nothing the second time.
    if (std::exchange(looked_, templateId) != templateId) emit changed();
}

// Looked up by id at each call, so it follows a new list. An id that has gone from the list gives
// an empty card.
StoreCard TemplateStoreModel::looked() const {
    const CloudTemplate *const entry = findById(entries_, looked_);
    return entry ? cardOf(*entry) : StoreCard();
}

StoreCard TemplateStoreModel::cardOf(const CloudTemplate &entry) const {
    const auto &versions = services_.templates.cloudVersions();
    const auto installed = versions.constFind(entry.id);
    return {entry, installed == versions.constEnd() ? std::nullopt : std::optional(*installed),
            installing_.contains(entry.id)};
}

QVariantList TemplateStoreModel::cardsOf(const QList<const CloudTemplate *> &entries) const {
    QVariantList cards;
    for (const CloudTemplate *entry : entries)
        cards << QVariant::fromValue(cardOf(*entry));
    return cards;
}

static QVariantMap folderCard(const FolderOf<CloudTemplate> &folder) {
    constexpr qsizetype fanned = 5;
    QVariantList previews;
    // A folder of eight gives five previews, and only the first, added while the list is empty,
    // has "top" set.
    for (const CloudTemplate *entry : folder.templates.first(std::min(folder.templates.size(), fanned)))
        previews << QVariantMap{{"id", entry->id}, {"top", previews.isEmpty()}};
    return {
        {"series", folder.series}, {"name", folder.name}, {"count", folder.templates.size()}, {"previews", previews}};
}

// Has to run after a change of entries_, ownOnly_, choice_, unfolded_, opened_ or installing_;
// otherwise the page shows old rows, and after a new list view_ would point to entries that are
// gone.
void TemplateStoreModel::update() {
    QList<const CloudTemplate *> shown;
    // An entry without an owner is nobody's own, even if the booth's store id is empty. The
    // pointers go to the elements of entries_ itself, and std::as_const keeps the loop from
    // detaching the list.
    for (const CloudTemplate &entry : std::as_const(entries_))
        if (!ownOnly_ || (!entry.ownerStoreId.isEmpty() && entry.ownerStoreId == services_.cloud.storeId()))
            shown << &entry;
    view_ = viewOf(shown, choice_);

    QVariantList folders;
    QList<StoreRows::Row> opened;
    for (const auto &folder : std::as_const(view_.folderCards)) {
        folders << folderCard(folder);
        if (opened_.isEmpty() || folder.series != opened_["series"] || folder.name != opened_["name"]) continue;
        // The count follows the folder as the list changes. If the folder isn't found any more,
        // the opened rows end up empty.
        opened_["count"] = folder.templates.size();
        opened = StoreRows::rowsOf(StoreRows::Templates, cardsOf(folder.templates));
    }
    openedRows_.show(opened);

    const bool hasFolders = choice_.folder.isEmpty() && !folders.isEmpty();
    QList<StoreRows::Row> rows;
    // Seven folders and two ungrouped templates give rows of 3, 3 and 1, then the bar, and below
    // it one row of 2 if unfolded.
    if (hasFolders) rows = StoreRows::rowsOf(StoreRows::Folders, folders);
    if (hasFolders && ungrouped() > 0) rows << StoreRows::Row{StoreRows::Ungrouped, {}};
    // Without folder cards there is no bar to unfold, so the templates show whatever unfolded_
    // says.
    if (!hasFolders || unfolded_)
        rows << StoreRows::rowsOf(StoreRows::Templates,
                                  cardsOf(choice_.folder.isEmpty() ? view_.ungrouped : view_.cards));
    // Comes before changed(), so that whoever handles the signal finds the rows and the properties
    // in step.
    rows_.show(rows);
    emit changed();
}

QVariantList TemplateStoreModel::seriesChips() const {
    // Reads view_, so the chips are as of the last update().
    return chipsFor(view_.all, view_.series, LibraryChoice::noSeries, view_.withoutSeries);
}

QVariantList TemplateStoreModel::folderChips() const {
    return chipsFor(view_.inSeries, view_.folders, LibraryChoice::noGroup, view_.withoutGroup);
}
