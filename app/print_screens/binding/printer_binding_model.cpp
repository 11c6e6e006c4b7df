/*
 * Shows the profiles bound to a template and passes on the wish to change them. toggle() and
 * move() leave bound_ alone: they emit `edited` with a changed copy, and only show() stores a
 * list. Rows aren't stored but built whenever they are read, so a change of profiles, jobs or
 * printers needs no more than `changed`. The coroutines may outlast the model, so after a wait
 * they ask a QPointer before they touch it. One editor at most is open, owned by editor_ until
 * closeEditor().
 */
#include "print_screens/binding/printer_binding_model.h"

#include <QPointer>

using namespace std::chrono_literals;

namespace {

void logProblem(const Problem &problem) { qWarning().noquote() << "[PrinterBinding]" << problem.logged(); }

} // namespace

PrinterBindingModel::PrinterBindingModel(const PrintDesk &booth) : booth_(booth) {
    connect(&booth_.profiles, &PrinterProfileService::changed, this, &PrinterBindingModel::changed);
    connect(&booth_.service, &PrinterService::jobsChanged, this, &PrinterBindingModel::changed);
    connect(&booth_.service.printers(), &PrinterList::changed, this, &PrinterBindingModel::changed);
    refresh();
}

void PrinterBindingModel::show(const QStringList &bound, const QStringList &saved, double photoAspect) {
    // Taken before the comparison, as it can change while the lists don't; the next edit() hands
    // it on. Equal lists end here, without making the views read all rows again.
    photoAspect_ = photoAspect;
    if (bound == bound_ && saved == saved_) return;
    bound_ = bound;
    saved_ = saved;
    emit changed();
}

void PrinterBindingModel::refresh() { async::detach(this, load(), logProblem); }

QCoro::Task<> PrinterBindingModel::load() {
    const QPointer self = this;
    // Runs on every way out, also when one of the waits throws, so `loading` can't stay true after
    // a failure.
    const auto finish = qScopeGuard([&] {
        if (!self) return;
        loading_ = false;
        emit changed();
    });
    co_await booth_.profiles.load();
    if (!self) co_return;
    co_await booth_.service.printers().refresh(0ms);
}

int PrinterBindingModel::printersOf(const QStringList &profileIds) const {
    // Three profiles on two printers give 2. Profiles that are gone or have no real printer add
    // nothing.
    QSet<QString> printers;
    for (const QString &id : profileIds)
        if (const auto profile = booth_.profiles.byId(id); profile && profile->hasRealPrinter())
            printers << profile->printerId;
    return int(printers.size());
}

// The first that applies wins: a hold, then jobs, then the printer's own state. A printer that
// isn't in the list is "unread" if reading the list had a problem, else "unknown".
QString PrinterBindingModel::statusOf(const PrinterProfile &profile) const {
    if (booth_.service.holdOf(profile.printerId) != Obstacle::None) return booth_.text("printer_held");
    if (const int jobs = booth_.service.jobsAt(profile.printerId); jobs > 0)
        return booth_.text("printer_takes_jobs", {{"count", jobs}, {"places", PrintDispatcher::placesOfPrinter}});
    if (const PrinterInfo *printer = booth_.service.printers().find(profile.printerId)) {
        // Indexed by the value of PrinterStatus, so the entries must follow the order of that
        // enum, and a status added there needs one here.
        static const char *const states[]{"printer_ready",     "printer_prints",  "printer_ready",
                                          "printer_paper_out", "printer_offline", "printer_failing"};
        return booth_.text(states[int(printer->status)]);
    }
    const bool isUnread = !booth_.service.printers().problem().isEmpty();
    return booth_.text(isUnread ? "printer_unread" : "printer_unknown");
}

bool PrinterBindingModel::isPrinterTaken(const PrinterProfile &profile) const {
    return std::any_of(bound_.begin(), bound_.end(), [&](const QString &id) {
        const auto other = booth_.profiles.byId(id);
        // The profile itself is left out by its id; otherwise each bound profile would take its
        // own printer from itself.
        return other && other->id != profile.id && other->printerId == profile.printerId;
    });
}

QList<BindingRow> PrinterBindingModel::boundRows() const {
    QList<BindingRow> rows;
    // Every bound id gets a row, in order, even if its profile is gone: move() takes the number of
    // a row as an index into bound_. Such a row shows the id in its name and has no status.
    for (const QString &id : bound_) {
        const auto profile = booth_.profiles.byId(id);
        BindingRow row;
        row.id = id;
        row.exists = profile.has_value();
        row.name = profile ? profile->displayName : booth_.text("binding_gone", {{"profile", id}});
        if (profile) row.status = statusOf(*profile);
        rows << row;
    }
    return rows;
}

QList<BindingRow> PrinterBindingModel::allRows() const {
    QList<BindingRow> rows;
    for (const PrinterProfile &profile : booth_.profiles.profiles()) {
        const bool isTaken = isPrinterTaken(profile);
        BindingRow row;
        row.id = profile.id;
        row.name = profile.displayName;
        row.status = !profile.hasRealPrinter() ? booth_.text("binding_virtual")
                     : isTaken                 ? booth_.text("binding_taken")
                                               : statusOf(profile);
        const QString copies = booth_.text("copies_of", {{"count", profile.copies}});
        row.details = QStringList{profile.printerName, profile.paperSize, copies, row.status}.join(" · ");
        // What is bound can always be changed, so it can be taken off even if its printer turned
        // virtual or is shared. What isn't bound can be added only with a real printer that no
        // bound profile uses.
        row.canChange = bound_.contains(profile.id) || (profile.hasRealPrinter() && !isTaken);
        rows << row;
    }
    return rows;
}

void PrinterBindingModel::toggle(const QString &profileId) {
    QStringList bound = bound_;
    // removeAll() returns how many it took out; 0 means that the id wasn't bound, so it is added
    // at the end.
    if (bound.removeAll(profileId) == 0) bound << profileId;
    emit edited(bound);
}

void PrinterBindingModel::move(int row, int step) {
    const int target = row + step;
    // Steps beyond either end do nothing: with three rows, move(2, 1) aims at row 3 and returns.
    if (row < 0 || row >= bound_.size() || target < 0 || target >= bound_.size()) return;
    QStringList bound = bound_;
    bound.move(row, target);
    emit edited(bound);
}

void PrinterBindingModel::edit(const QString &profileId) {
    const auto profile = booth_.profiles.byId(profileId);
    // While an editor is open the call is ignored, since assigning a new one would destroy it at
    // once.
    if (!profile || editor_) return;
    editor_ = std::make_unique<PrinterProfileEditorModel>(booth_, *profile, photoAspect_);
    connect(editor_.get(), &PrinterProfileEditorModel::saved, this, &PrinterBindingModel::closeEditor);
    emit editorChanged();
}

void PrinterBindingModel::closeEditor() {
    // release() empties editor_ immediately, so whoever hears the signal below reads null, while
    // the object itself lives on until the event loop deletes it.
    if (PrinterProfileEditorModel *closed = editor_.release()) closed->deleteLater(); // it may be calling
    emit editorChanged();
}

bool PrinterBindingModel::create() {
    const QList<PrinterInfo> &printers = booth_.service.printers().printers();
    if (printers.isEmpty()) return false;
    async::detach(this, createNow(printers.first()), logProblem);
    return true;
}

// Takes the printer by value, because the list that create() read it from may change during the
// wait. The copy of the desk lets a failure be told even when the model is gone by then.
QCoro::Task<> PrinterBindingModel::createNow(PrinterInfo printer) {
    const QPointer self = this;
    const PrintDesk booth = booth_;
    const QString name = booth.text("binding_new_name");
    try {
        auto creating = booth.profiles.create(name, printer.id, printer.name);
        const PrinterProfile profile = co_await creating;
        if (self) edit(profile.id);
    } catch (const std::exception &error) {
        booth.notices.problem(booth.text("told_not_created", {{"reason", Problem::of(error).text()}}));
    }
}
