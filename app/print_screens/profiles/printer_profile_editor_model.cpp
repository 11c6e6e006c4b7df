/*
 * Edits a copy of a printer profile and stores it on request. Changes to the printer, the panorama
 * mode or the driver's settings first drop what no longer fits, then ask the printer for its paper
 * again through readPaper(). Answers come back by the signals of the paper question and the
 * import, which the constructor connects to the fields. Saving and test printing both pass
 * hindrance() and then store(); their coroutines keep copies of what they need, because the editor
 * may be closed while they wait.
 */
#include "print_screens/profiles/printer_profile_editor_model.h"

#include <QPointer>

namespace {

// The order must match the arrays of values in showMargins() and setMargin().
const QStringList sides{"top", "bottom", "left", "right"};

void logProblem(const Problem &problem) { qWarning().noquote() << "[PrinterProfile]" << problem.logged(); }

} // namespace

// Connects the helpers first, then brings the profile into a form that the page can show, builds
// the list of printers and at last asks for the paper.
PrinterProfileEditorModel::PrinterProfileEditorModel(const PrintDesk &booth, const PrinterProfile &profile,
                                                     double photoAspect)
    : PrinterProfile(profile), booth_(booth), photoAspect_(photoAspect), paper_(booth.service.printers()),
      icc_(booth.service.iccProfiles()) {
    connect(&paper_, &PaperQuestion::changed, this, &PrinterProfileEditorModel::changed);
    connect(&paper_, &PaperQuestion::answered, this, [this](const PrinterProfile &page) {
        driverPaper = page.driverPaper;
        paperSize = page.paperSize;
    });
    connect(&icc_, &IccImport::changed, this, &PrinterProfileEditorModel::changed);
    connect(&icc_, &IccImport::imported, this, [this](const QString &stored, const QString &name) {
        iccEnabled = true;
        iccFile = stored;
        iccName = name;
    });
    connect(&icc_, &IccImport::failed, this, [this](const QString &reason) {
        booth_.notices.problem(booth_.text("icc_failed", {{"reason", reason}}));
    });
    connect(&booth_.service.printers(), &PrinterList::changed, this, [this] { // it may have been plugged in
        // Asking again while a question is under way would discard its answer, so this waits until
        // none is.
        if (!driverPaper && !paper_.isAsking()) readPaper();
        emit changed();
    });
    if (printMode == "2x6x2") { // strips are a template's matter
        printMode = "standard";
        paperSize = "4x6";
        duplex = false;
    }
    // The editor knows two values: 0 stays, all others become 1.
    if (iccIntent != 0) iccIntent = 1;
    const PrinterInfo *const meant = booth_.service.printers().find(printerId);
    // Takes the id as the list has it, so that the comparison below finds this printer.
    if (meant && hasRealPrinter()) printerId = meant->id;
    bool isListed = false;
    for (const PrinterInfo &known : booth_.service.printers().printers()) {
        if (known.isVirtual()) continue;
        isListed = isListed || known.id == printerId;
        choices_ << Printer{known.id, known.name, known.name + " · " + known.manufacturer};
    }
    // A printer that is away keeps an entry; otherwise the profile would appear to belong to
    // another one.
    if (!isListed && hasRealPrinter())
        choices_ << Printer{printerId, printerName, booth_.text("profile_away", {{"printer", printerName}}), false};
    const QString simulated = booth_.text("profile_virtual");
    // Comes last and is always there, so the list is never empty; printerIndex() relies on both.
    choices_ << Printer{"virtual", simulated, simulated};
    if (isPanorama()) static_cast<PrinterProfile &>(*this) = panoramaProfile(*this);
    showMargins();
    // The driver decides the paper only for ordinary prints on a real printer.
    followDriverPaper = hasRealPrinter() && printMode == "standard";
    readPaper();
}

QStringList PrinterProfileEditorModel::printerNames() const {
    QStringList names;
    for (const Printer &choice : choices_)
        names << choice.label;
    return names;
}

int PrinterProfileEditorModel::printerIndex() const {
    for (int i = 0; i < choices_.size(); ++i)
        if (choices_[i].id == printerId) return i;
    // An id that isn't in the list falls back to the simulated printer, the last entry.
    return int(choices_.size()) - 1;
}

const PrinterProfileEditorModel::Printer *PrinterProfileEditorModel::printer() const {
    return &choices_[printerIndex()];
}

void PrinterProfileEditorModel::showMargins() {
    const int values[] = {marginTop, marginBottom, marginLeft, marginRight};
    for (int i = 0; i < sides.size(); ++i)
        margins_[sides[i]] = QString::number(values[i]);
}

void PrinterProfileEditorModel::setPanels(int panels) {
    if (panels == this->panels()) return;
    // From one panorama to another, the way leads through ordinary settings. With a number that no
    // mode has, it ends there.
    printOrdinarily();
    for (const PanoramaMode &mode : panoramaModes()) {
        if (mode.panels != panels) continue;
        printMode = mode.printMode;
        static_cast<PrinterProfile &>(*this) = panoramaProfile(*this);
        // A late answer would put the driver's paper in place of the panorama's.
        paper_.forget();
        showMargins();
    }
    emit changed();
    readPaper();
}

void PrinterProfileEditorModel::printOrdinarily() {
    if (!isPanorama()) return;
    printMode = "standard";
    paperSize = "4x6";
    followDriverPaper = hasRealPrinter();
}

// The old printer's settings would mean something else to the new one.
void PrinterProfileEditorModel::setPrinterIndex(int index) {
    // Choosing the same printer again must not clear its settings below.
    if (index < 0 || index >= choices_.size() || choices_[index].id == printerId) return;
    printerId = choices_[index].id;
    ppdOverrides.clear();
    windowsDevmodeB64.clear();
    driverPaper.reset();
    paper_.forget();
    // A panorama survives the change only if the new printer is a DS620 too.
    if (!isDs620()) printOrdinarily();
    followDriverPaper = hasRealPrinter() && printMode == "standard";
    emit changed();
    readPaper();
}

bool PrinterProfileEditorModel::isOffline() const {
    const PrinterInfo *const known = booth_.service.printers().find(printerId);
    // A real printer that the list doesn't know counts as offline, the simulated one doesn't.
    return known ? known->status == PrinterStatus::Offline : hasRealPrinter();
}

void PrinterProfileEditorModel::readPaper() {
    // Without a printer to answer, the paper stays as it is; the list's next change tries again.
    if (followDriverPaper && !isOffline()) paper_.ask(*this);
}

void PrinterProfileEditorModel::openSettings() {
    // No answer may change the paper under the open dialog. closeSettings() asks again if none is
    // known.
    paper_.forget();
    const PrinterInfo shown{.id = printerId, .name = printer()->name, .manufacturer = {}, .location = {}};
    settings_ = std::make_unique<PrinterSettingsModel>(booth_.service.printers(), shown,
                                                       ppdOverrides.value(reserved_option::ticket));
    connect(settings_.get(), &PrinterSettingsModel::accepted, this, &PrinterProfileEditorModel::take);
    emit changed();
    emit settingsChanged();
}

void PrinterProfileEditorModel::closeSettings() {
    // take() gets here from a signal of this very object, so it may not be deleted at once.
    // Releasing it first makes settings() null for those who hear the signal.
    if (PrinterSettingsModel *closed = settings_.release()) closed->deleteLater();
    emit settingsChanged();
    if (!driverPaper) readPaper();
}

void PrinterProfileEditorModel::take(const DriverOffer &offer) {
    QMap<QString, QString> overrides = offer.chosen;
    // The dialog's choices replace all earlier ones, except the calibration, which doesn't come
    // from the dialog.
    if (isCalibrated()) overrides[reserved_option::documentOptions] = ppdOverrides[reserved_option::documentOptions];
    overrides[reserved_option::nativeSettings] = "1";
    overrides[reserved_option::ticket] = offer.ticket;
    ppdOverrides = overrides;
    outputDpi = 0;
    // Set before closeSettings(), which would otherwise ask the printer for its paper.
    driverPaper = offer.paper;
    paperSize = nearestPaperName(offer.paper);
    // The printer list may have changed while the dialog was open and started a new question.
    paper_.forget();
    emit changed();
    closeSettings();
    booth_.notices.info(booth_.text("profile_settings_read"));
}

void PrinterProfileEditorModel::followSystem() {
    // This takes the calibration along, as it is kept among the overrides.
    ppdOverrides.clear();
    driverPaper.reset();
    outputDpi = 0;
    emit changed();
    readPaper();
    booth_.notices.info(booth_.text("profile_follows"));
}

void PrinterProfileEditorModel::forgetCalibration() {
    ppdOverrides.remove(reserved_option::documentOptions);
    emit changed();
}

bool PrinterProfileEditorModel::isMargin(const QString &text) {
    bool isNumber = false;
    const int value = text.toInt(&isNumber);
    // Whole numbers from 0 to 50: "0" and "50" pass; "51", "-1", "3.5" and an empty text don't.
    return isNumber && value >= 0 && value <= 50;
}

bool PrinterProfileEditorModel::marginsValid() const {
    return std::all_of(margins_.begin(), margins_.end(),
                       [](const QVariant &text) { return isMargin(text.toString()); });
}

void PrinterProfileEditorModel::setMargin(const QString &side, const QString &text) {
    // The text is kept as typed, because the number can't show a mistake: "abc" gives 0, and
    // marginsValid() still finds the text wrong.
    margins_[side] = text;
    int *const values[] = {&marginTop, &marginBottom, &marginLeft, &marginRight};
    *values[sides.indexOf(side)] = text.toInt();
    emit changed();
}

void PrinterProfileEditorModel::removeIcc() {
    iccEnabled = false;
    iccFile.clear();
    iccName.clear();
    iccIntent = 1;
    emit changed();
}

// Gives the first reason that applies; save() and printTestPage() show it and stop.
QString PrinterProfileEditorModel::hindrance() const {
    // For a panorama only the printer matters; colour profile, margins and paper aren't looked at.
    if (isPanorama()) return isDs620() ? QString() : booth_.text("panorama_needs_ds620");
    if (iccEnabled && iccFile.isEmpty()) return booth_.text("icc_missing");
    if (!marginsValid()) return booth_.text("margins_invalid");
    // While the printer is there, its paper must have been read without a problem. If it is
    // offline, the profile can be saved without.
    if (followDriverPaper && !isOffline() && (paper_.isAsking() || !driverPaper || !paper_.problem().isEmpty()))
        return booth_.text("profile_paper_first");
    const PaperSheet paper = sheet();
    // Margins can't be too large for a sheet whose size isn't known.
    return paper.isKnown() && !paper.marginsFit ? booth_.text("margins_overflow") : QString();
}

QCoro::Task<> PrinterProfileEditorModel::store() {
    // A copy of the profile part alone: what is typed during the wait doesn't get in, and the
    // substitute name doesn't appear in the editor's field.
    PrinterProfile profile = *this;
    if (profile.displayName.isEmpty()) profile.displayName = booth_.text("profile_unnamed");
    profile.printerName = printer()->name;
    auto updating = booth_.profiles.update(profile);
    co_await updating;
}

void PrinterProfileEditorModel::save() {
    const QString problem = hindrance();
    if (!problem.isEmpty()) return booth_.notices.info(problem);
    if (!saving_) async::detach(this, saveNow(), logProblem);
}

QCoro::Task<> PrinterProfileEditorModel::saveNow() {
    const QPointer self = this;
    // Still able to give the notice when the editor is gone.
    const PrintDesk booth = booth_;
    const bool hasOptions = !ppdOverrides.isEmpty();
    saving_ = true;
    emit changed();
    bool done = false;
    try {
        co_await store();
        booth.notices.success(booth.text(hasOptions ? "profile_saved_options" : "profile_saved"));
        done = true;
    } catch (const std::exception &error) {
        booth.notices.problem(booth.text("profile_not_saved", {{"reason", Problem::of(error).text()}}));
    }
    if (!self) co_return;
    saving_ = false;
    emit changed();
    // Last, since it closes the editor. After a failure the editor stays open with all changes.
    if (done) emit saved();
}

void PrinterProfileEditorModel::printTestPage() {
    const QString problem = hindrance();
    if (!problem.isEmpty()) return booth_.notices.info(problem);
    if (!saving_ && !testing_) async::detach(this, test(), logProblem);
}

QCoro::Task<> PrinterProfileEditorModel::test() {
    const QPointer self = this;
    const PrintDesk booth = booth_;
    const QString profileId = id;
    testing_ = true;
    emit changed();
    try {
        // The test prints the stored profile, so a test page saves the changes as well.
        co_await store();
        // It may have been removed from the list during the wait.
        const auto profile = booth.profiles.byId(profileId);
        if (!profile) throw Problem(booth.text("profile_gone"));
        auto printing = printProfileTestPage(booth.service, *profile);
        // An obstacle throws here and is reported below like any other failure.
        booth.requirePrinted(co_await printing);
        booth.notices.success(booth.text("told_test_printed", {{"printer", profile->printerName}}));
    } catch (const std::exception &error) {
        booth.notices.problem(booth.text("told_test_failed", {{"reason", Problem::of(error).text()}}));
    }
    if (!self) co_return;
    testing_ = false;
    emit changed();
}
