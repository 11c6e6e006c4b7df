/*
 * Lists the printers, keeps the chosen printer and profile in step, and prints a test page or the
 * latest print with them. The choices are stored as ids and turned into indexes when needed,
 * because the lists can change their order and length. keepChoices() runs whenever one of them
 * changes and replaces a choice that is gone. printTestPage() and printNow() check what they need
 * and start a coroutine, whose flag, testing_ or submitting_, turns away further calls until it
 * ends. The coroutines hold copies, so they can tell their outcome even without the model.
 */
#include "print_screens/options/print_options_model.h"

#include "print_screens/paper/ds620_model.h"

#include <QPointer>

namespace {

// A status that isn't named here counts as Resting, including one that is added to the enum later.
PrinterRow::Condition conditionOf(PrinterStatus status) {
    switch (status) {
    case PrinterStatus::Ready:
        return PrinterRow::Ready;
    case PrinterStatus::Printing:
        return PrinterRow::Busy;
    case PrinterStatus::Offline:
    case PrinterStatus::Error:
        return PrinterRow::Failing;
    default:
        return PrinterRow::Resting;
    }
}

QString iconOf(PrinterType type) {
    return type == PrinterType::DyeSublimation ? "image" : type == PrinterType::Thermal ? "receipt" : "printer";
}

// How it is reached, whose it is, what it is and where it stands.
QStringList tagsOf(const PrinterInfo &printer, const PrintDesk &desk) {
    // The prefix of the id tells a CUPS queue from a printer that is reached directly.
    const bool isQueue = printer.id.startsWith("mac_cups:") || printer.id.startsWith("cups:");
    QStringList tags{printer.isVirtual() ? desk.text("printer_virtual") : isQueue ? "CUPS" : printer.manufacturer};
    // A printer reached directly already has its manufacturer as the first tag and would show it
    // twice. A queue gets both: "CUPS", the manufacturer, the type and the place, less those that
    // are empty.
    if (printer.manufacturer != tags.first()) tags << printer.manufacturer;
    tags << printerTypeName(printer.type) << printer.location;
    tags.removeAll(QString());
    return tags;
}

} // namespace

QList<PrinterRow> printerRows(const PrintDesk &desk) {
    QList<PrinterRow> rows;
    for (const PrinterInfo &printer : desk.service.printers().printers()) {
        PrinterRow row;
        row.name = printer.name;
        row.icon = iconOf(printer.type);
        row.isVirtual = printer.isVirtual();
        row.tags = tagsOf(printer, desk);
        row.status = printerStatusName(printer.status);
        row.condition = conditionOf(printer.status);
        row.hold = desk.text(desk.service.holdOf(printer.id));
        rows << row;
    }
    return rows;
}

PrintOptionsModel::PrintOptionsModel(const PrintDesk &desk, LatestPrint latestPrint)
    : desk_(desk), service_(desk.service), profiles_(desk.profiles), notices_(desk.notices),
      latestPrint_(std::move(latestPrint)) {
    connect(&service_.printers(), &PrinterList::changed, this, &PrintOptionsModel::keepChoices);
    // Holds show only in the rows and can't make a choice invalid, so the choices needn't be
    // checked again.
    connect(&service_, &PrinterService::holdsChanged, this, &PrintOptionsModel::changed);
    connect(&profiles_, &PrinterProfileService::changed, this, &PrintOptionsModel::keepChoices);
    keepChoices();
}

QString PrintOptionsModel::problem() const {
    const QString &problem = service_.printers().problem();
    return problem.isEmpty() ? QString() : desk_.text("printers_unread", {{"reason", problem}});
}

// What is gone gives its place to the first one. The chosen profile may have got another printer meanwhile.
void PrintOptionsModel::keepChoices() {
    // Also right for an empty list: value(0) then gives an empty printer, and no printer is
    // chosen.
    if (printerIndex() < 0) return setPrinterIndex(0);
    // Setting the same index again isn't idle: it looks up the profile's printer anew and so
    // follows it to another one.
    if (profileIndex() >= 0) return setProfileIndex(profileIndex());
    // Reached when the printer is still there but the chosen profile isn't.
    chooseProfile();
    emit changed();
}

int PrintOptionsModel::indexOf(const QString &printerId) const {
    const PrinterInfo *printer = service_.printers().find(printerId);
    // find() points into the list that printers() returns, so the distance from its first element
    // is the index: the third printer gives 2. This holds only while both use the same list.
    return printer ? int(printer - service_.printers().printers().constData()) : -1;
}

bool PrintOptionsModel::suits(const PrinterProfile &profile) const {
    // A profile without a printer of its own suits each of them.
    return profile.printerId.isEmpty() || indexOf(profile.printerId) == printerIndex();
}

// Never one for panoramas: only a person chooses that.
void PrintOptionsModel::chooseProfile() {
    const QList<PrinterInfo> &printers = service_.printers().printers();
    // value() gives an empty printer for an index outside the list, where [] would read beyond its
    // end.
    profileId_ = profileFor(printers.value(printerIndex()), printers, profiles_.profiles()).id;
}

void PrintOptionsModel::setPrinterIndex(int index) {
    printerId_ = service_.printers().printers().value(index).id;
    const auto profile = profiles_.byId(profileId_);
    // The profile stays if it suits the new printer too, so a person's choice is replaced only
    // when it has to be.
    if (!profile || !suits(*profile)) chooseProfile();
    emit changed();
}

QList<ProfileRow> PrintOptionsModel::profiles() const {
    QList<ProfileRow> rows;
    for (const PrinterProfile &profile : profiles_.profiles()) {
        const QString panorama = panoramaName(desk_, profile);
        // The middle part names the panorama mode, or the standard one for a profile without.
        const QStringList details{profile.paperSize, panorama.isEmpty() ? desk_.text("mode_standard") : panorama,
                                  profile.printerName};
        rows << ProfileRow{profile.displayName, details.join(" · ")};
    }
    return rows;
}

int PrintOptionsModel::profileIndex() const {
    for (int i = 0; i < profiles_.profiles().size(); ++i)
        if (profiles_.profiles()[i].id == profileId_) return i;
    return -1;
}

void PrintOptionsModel::setProfileIndex(int index) {
    // An index outside the list gives an empty profile and so clears the choice.
    const PrinterProfile profile = profiles_.profiles().value(index);
    profileId_ = profile.id;
    // The printer follows the profile. One that has no printer, or one that isn't in the list,
    // leaves the chosen printer as it is.
    if (const PrinterInfo *printer = service_.printers().find(profile.printerId)) printerId_ = printer->id;
    emit changed();
}

void PrintOptionsModel::printTestPage() {
    if (testing_) return;
    const int chosen = printerIndex();
    if (chosen < 0) return notices_.info(desk_.text("told_choose_printer"));
    // test() catches its failures and tells them itself, so nothing is left to do for this
    // handler.
    async::detach(this, test(service_.printers().printers()[chosen]), [](const Problem &) {});
}

QCoro::Task<> PrintOptionsModel::test(PrinterInfo printer) {
    const QPointer self = this;
    const PrintDesk desk = desk_;
    // The page uses the printer's plain profile with the options set here, not the chosen profile.
    PrinterProfile profile = plainProfile(printer);
    profile.copies = copies_;
    profile.paperSize = paperSize_;
    profile.colorPrint = colorPrint_;
    profile.quality = quality_;
    profile.duplex = duplex_;
    // Set before the first wait: a QCoro task runs up to there at once, so the next click already
    // finds it.
    testing_ = true;
    emit changed();
    desk.notices.info(desk.text("told_test_begins", {{"printer", printer.name}}));
    try {
        auto printing = printPrinterTestPage(desk.service, printer, profile);
        const TestPrint test = co_await printing;
        desk.requirePrinted(test);
        desk.notices.success(desk.text(printer.isVirtual() ? "told_test_saved" : "told_test_printed",
                                       {{"job", test.job}, {"printer", printer.name}}));
    } catch (const std::exception &error) {
        desk.notices.problem(desk.text("told_test_failed", {{"reason", Problem::of(error).text()}}));
    }
    // The notices above go through the copied desk and appear in any case; the flag can be reset
    // only in a model that still exists.
    if (!self) co_return;
    testing_ = false;
    emit changed();
}

void PrintOptionsModel::printNow() {
    if (submitting_) return;
    const int chosen = printerIndex();
    if (chosen < 0) return notices_.info(desk_.text("told_choose_printer"));
    const QList<PrinterInfo> &printers = service_.printers().printers();
    const PrinterInfo &printer = printers[chosen];
    // If the chosen profile has been removed, the one that fits the printer stands in for it.
    PrinterProfile profile = profiles_.byId(profileId_).value_or(profileFor(printer, printers, profiles_.profiles()));
    if (profiles_.profiles().isEmpty()) return notices_.info(desk_.text("told_no_profile"));
    // Fills in the chosen printer for this print only: `profile` is a copy, and the stored one
    // stays without a printer.
    if (profile.printerId.isEmpty()) {
        profile.printerId = printer.id;
        profile.printerName = printer.name;
    }
    // Tested after the printer was filled in, because an empty one couldn't be judged before.
    if (!profile.hasRealPrinter()) return notices_.info(desk_.text("told_virtual_profile"));
    async::detach(this, print(profile), [](const Problem &) {});
}

QCoro::Task<> PrintOptionsModel::print(PrinterProfile profile) {
    const QPointer self = this;
    const PrintDesk desk = desk_;
    submitting_ = true;
    emit changed();
    try {
        auto colouring = latestPrint_();
        const FinishedPrint latest = co_await colouring;
        checkLength(profile, latest.picture);
        PrintRequest request;
        request.image = latest.picture;
        // The profile is adapted to the design of this print; the stored one isn't touched.
        request.profiles = {adaptedTo(profile, latest.design)};
        // A print without a design goes by the name "Untitled" and has an empty template id.
        request.templateName = latest.design ? latest.design->name : "Untitled";
        request.templateId = latest.design ? latest.design->id : QString();
        request.file = latest.file;
        request.eventId = latest.event.eventId;
        request.eventName = latest.event.eventName;
        auto submitting = desk.service.submitPrint(request);
        const SubmissionReceipt receipt = co_await submitting;
        // A print that is held up ends here with a notice. Only the others wait for their outcome,
        // and submitting_ stays true until it comes.
        if (receipt.isHeldUp) {
            desk.notices.info(desk.text(receipt.needsStaff ? "told_print_staff" : "told_print_held"));
        } else {
            const DispatchOutcome outcome = co_await receipt.outcome;
            // The outcome reports by its fields and doesn't throw, so both cases become exceptions
            // here and meet all other failures in the catch below.
            if (outcome.cancelled) throw PrintCancelled();
            if (!outcome.error.isEmpty()) throw Problem(outcome.error);
            desk.notices.success(desk.text("told_print_sent", {{"job", outcome.jobId}}));
        }
    } catch (const std::exception &error) {
        const Problem problem = Problem::of(error);
        // This code is told as plain information; everything else appears as a problem with its
        // reason.
        if (problem.code() == "no_print")
            desk.notices.info(desk.text("output_no_print"));
        else
            desk.notices.problem(desk.text("output_failed", {{"reason", problem.text()}}));
    }
    if (!self) co_return;
    submitting_ = false;
    emit changed();
}
