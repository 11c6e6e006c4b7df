/*
 * Lists the printer profiles for a page, with a card of paper stock per printer and an editor for
 * one profile at a time. The rows are a copy of the service's list, renewed by show() whenever the
 * service reports a change, so creating, copying and removing don't touch them directly. These
 * actions run as detached coroutines that tell the operator how they ended. Printer names are
 * looked up when a row is read, and a change in the printer list therefore refreshes all rows.
 */
#include "print_screens/profiles/printer_profiles_model.h"

#include <QPointer>

namespace {

void logProblem(const Problem &problem) { qWarning().noquote() << "[PrinterProfile]" << problem.logged(); }

} // namespace

PrinterProfilesModel::PrinterProfilesModel(const PrintDesk &booth, PaperLedger &paper) : booth_(booth), paper_(paper) {
    connect(&booth_.profiles, &PrinterProfileService::changed, this, &PrinterProfilesModel::show);
    connect(&booth_.service.printers(), &PrinterList::changed, this, [this] {
        // An empty list has no first or last index to report.
        if (!rows_.isEmpty()) emit dataChanged(index(0), index(rowCount() - 1)); // printers' names
        listPapers();
    });
    async::detach(this, load(), logProblem);
}

QCoro::Task<> PrinterProfilesModel::load() {
    const QPointer self = this;
    try {
        co_await booth_.profiles.load();
    } catch (const std::exception &error) {
        if (self) booth_.notices.problem(booth_.text("profiles_unread", {{"reason", Problem::of(error).text()}}));
    }
    if (!self) co_return;
    // Also after a failure, so the page stops waiting and shows what the service has.
    loading_ = false;
    show();
}

void PrinterProfilesModel::show() {
    // Rows may change only between these two calls, or views would hold indexes into the old list.
    beginResetModel();
    rows_ = booth_.profiles.profiles();
    endResetModel();
    // After the rows, because it reads them for printers that are away.
    listPapers();
    emit changed();
}

// The printers that there are, and those that only profiles know.
void PrinterProfilesModel::listPapers() {
    QList<std::pair<QString, QString>> printers;
    QSet<QString> known;
    const auto add = [&](const QString &id, const QString &name) {
        // Compared by key, so two profiles for one printer give one card. The simulated printer
        // has no paper to count.
        if (id.isEmpty() || isVirtualPrinter(id) || known.contains(printerKey(id))) return;
        known << printerKey(id);
        printers << std::pair(id, name);
    };
    for (const PrinterInfo &printer : booth_.service.printers().printers())
        add(printer.id, printer.name);
    // With A and B connected and profiles for B and C, the cards are A, B, C.
    for (const PrinterProfile &profile : rows_)
        if (!booth_.service.printers().find(profile.printerId)) add(profile.printerId, profile.printerName);
    const auto isShown = [](const auto &card, const auto &printer) { return card->is(printer.first); };
    // Cards stay as they are while the same printers come in the same order; a new name alone
    // doesn't replace them.
    if (std::equal(papers_.begin(), papers_.end(), printers.begin(), printers.end(), isShown)) return;
    const auto gone = std::exchange(papers_, {}); // until the page has let them go
    for (const auto &[id, name] : printers)
        papers_.push_back(std::make_unique<PaperStockModel>(paper_, booth_, id, name));
    emit papersChanged();
}

QVariantList PrinterProfilesModel::papers() const {
    QVariantList papers;
    // Bare pointers: the cards still belong to papers_ and go with the next change of printers.
    for (const auto &paper : papers_)
        papers << QVariant::fromValue(paper.get());
    return papers;
}

void PrinterProfilesModel::create() { async::detach(this, createNow(), logProblem); }

QCoro::Task<> PrinterProfilesModel::createNow() {
    const QPointer self = this;
    // Copied so that the notices below work even if the page is closed during the wait.
    const PrintDesk booth = booth_;
    const QList<PrinterInfo> printers = booth.service.printers().printers();
    if (printers.isEmpty()) {
        booth.notices.info(booth.text("profiles_connect"));
        co_return;
    }
    // A new profile starts with the first printer of the list; the editor can change it.
    const QString name = booth.text("profiles_new_name"), printerId = printers.first().id,
                  printerName = printers.first().name;
    try {
        auto creating = booth.profiles.create(name, printerId, printerName);
        const PrinterProfile profile = co_await creating;
        booth.notices.success(booth.text("profiles_created"));
        // Opens the new profile at once, but not for a page that is gone.
        if (self) edit(profile.id);
    } catch (const std::exception &error) {
        booth.notices.problem(booth.text("told_not_created", {{"reason", Problem::of(error).text()}}));
    }
}

void PrinterProfilesModel::edit(const QString &profileId) {
    const auto profile = booth_.profiles.byId(profileId);
    // It may have been removed since the page drew its row.
    if (!profile) return;
    // Replaces an editor that is still open, together with what wasn't saved in it.
    editor_ = std::make_unique<PrinterProfileEditorModel>(booth_, *profile);
    connect(editor_.get(), &PrinterProfileEditorModel::saved, this, &PrinterProfilesModel::closeEditor);
    emit editorChanged();
}

void PrinterProfilesModel::closeEditor() {
    // Released first, so the model has no editor any more when the signal is heard.
    if (PrinterProfileEditorModel *closed = editor_.release()) closed->deleteLater(); // it may be calling
    emit editorChanged();
}

void PrinterProfilesModel::duplicate(const QString &profileId) {
    async::detach(this, duplicateNow(profileId), logProblem);
}

QCoro::Task<> PrinterProfilesModel::duplicateNow(QString profileId) {
    // After the wait only this copy is used and not the model, so there is no need to check
    // whether it still exists.
    const PrintDesk booth = booth_;
    try {
        auto copying = booth.profiles.duplicate(profileId);
        const PrinterProfile copy = co_await copying;
        booth.notices.success(booth.text("profiles_copied", {{"profile", copy.displayName}}));
    } catch (const std::exception &error) {
        booth.notices.problem(booth.text("profiles_not_copied", {{"reason", Problem::of(error).text()}}));
    }
}

void PrinterProfilesModel::remove(const QString &profileId) { async::detach(this, removeNow(profileId), logProblem); }

QCoro::Task<> PrinterProfilesModel::removeNow(QString profileId) {
    const PrintDesk booth = booth_;
    // Asked before the removal, since afterwards it is gone in either case. If it was missing
    // already, the operator is told so.
    const bool isThere = booth_.profiles.byId(profileId).has_value();
    try {
        auto removing = booth.profiles.remove(profileId);
        co_await removing;
        booth.notices.success(booth.text(isThere ? "profiles_removed" : "profile_gone"));
    } catch (const std::exception &error) {
        booth.notices.problem(booth.text("profiles_not_removed", {{"reason", Problem::of(error).text()}}));
    }
}

void PrinterProfilesModel::printTestPage(const QString &profileId) {
    // The coroutine takes the profile by value, as this one ends with the statement.
    if (const auto profile = booth_.profiles.byId(profileId)) async::detach(this, test(*profile), logProblem);
}

// Prints the profile as it is in the list; unlike the editor's test, there is nothing to store
// first.
QCoro::Task<> PrinterProfilesModel::test(PrinterProfile profile) {
    const PrintDesk booth = booth_;
    booth.notices.info(booth.text("profiles_test_begins", {{"printer", profile.printerName}}));
    try {
        auto printing = printProfileTestPage(booth.service, profile);
        // Throws if an obstacle stopped the print, which leads to the failure notice.
        booth.requirePrinted(co_await printing);
        booth.notices.success(booth.text("profiles_test_printed", {{"printer", profile.printerName}}));
    } catch (const std::exception &error) {
        booth.notices.problem(booth.text("told_test_failed", {{"reason", Problem::of(error).text()}}));
    }
}

QVariant PrinterProfilesModel::data(const QModelIndex &index, int role) const {
    const PrinterProfile &profile = rows_[index.row()];
    switch (role) {
    case ProfileId:
        return profile.id;
    case Name:
        return profile.displayName;
    case IsDefault:
        return profile.isDefault;
    case Details: {
        QString printer = profile.printerName;
        // The current name from the list goes first; the one kept in the profile serves for a
        // printer that is away.
        if (const PrinterInfo *known = booth_.service.printers().find(profile.printerId)) printer = known->name;
        // Takes the place of the colour if there is one, so the line has four parts either way:
        // printer, paper, copies, and panorama or colour.
        const QString panorama = panoramaName(booth_, profile);
        const QString colour = booth_.text(profile.colorPrint ? "colour_full" : "colour_grey");
        return QStringList{printer, profile.paperSize, booth_.text("copies_of", {{"count", profile.copies}}),
                           panorama.isEmpty() ? colour : panorama}
            .join(" · ");
    }
    default:
        return {};
    }
}

QHash<int, QByteArray> PrinterProfilesModel::roleNames() const {
    // The names by which the page's delegates read the roles; renaming one here breaks them
    // without an error from the compiler.
    return {{ProfileId, "profileId"}, {Name, "name"}, {Details, "details"}, {IsDefault, "isDefault"}};
}
