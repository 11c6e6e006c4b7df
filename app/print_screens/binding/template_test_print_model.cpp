/*
 * Prints one test copy of a template on a bound printer that a person chooses. load() fetches the
 * bound profiles; chosen_ is an index into them, so profile() may be called only while bound_
 * isn't empty. print() starts printNow() once, which reads the file, fetches the bound profiles
 * again to check the choice, and hands the copy over. The result is told by `ended`: false goes
 * with a failure, true with a copy that was printed or is held.
 */
#include "print_screens/binding/template_test_print_model.h"

#include "base/files.h"
#include "base/worker.h"
#include "printing/printer_choice.h"

#include <QPointer>
#include <QUrl>

namespace {

// One decimal each: 4 by 6 inches read "101.6 × 152.4 mm".
QString lengths(const QSizeF &size) {
    return QString("%1 × %2 mm").arg(size.width(), 0, 'f', 1).arg(size.height(), 0, 'f', 1);
}

} // namespace

// Members are initialised in the order of their declaration, not of this list: picture_ needs
// file_ and sizeMm_ needs design_, so these two must stay declared first. The factor 25.4 turns
// inches into millimetres.
TemplateTestPrintModel::TemplateTestPrintModel(const PrintDesk &desk, Template design, QString picture)
    : desk_(desk), design_(std::move(design)), file_(std::move(picture)), picture_(QUrl::fromLocalFile(file_)),
      sizeMm_(canvasInches(design_) * 25.4) {
    // The names, `ready` and the details are computed when read, so they only have to be read
    // again when a printer's state changes.
    connect(&desk_.service.printers(), &PrinterList::changed, this, &TemplateTestPrintModel::changed);
}

QCoro::Task<> TemplateTestPrintModel::load() {
    auto choosing = boundPrinters();
    bound_ = co_await choosing;
    emit changed();
}

QCoro::Task<QList<PrinterProfile>> TemplateTestPrintModel::boundPrinters() const {
    return printersFor(desk_.profiles, desk_.service, design_, IfGone::Skip, IfUnbound::AskSomebody);
}

QStringList TemplateTestPrintModel::printers() const {
    QStringList names;
    for (const PrinterProfile &profile : bound_)
        names << (isReady(profile) ? profile.displayName
                                   : desk_.text("test_not_ready", {{"profile", profile.displayName}}));
    return names;
}

bool TemplateTestPrintModel::isReady(const PrinterProfile &profile) const {
    // The ids are compared by their printerKey(), not as they stand. A printer that isn't in the
    // list counts as not ready.
    for (const PrinterInfo &printer : desk_.service.printers().printers())
        if (printerKey(printer.id) == printerKey(profile.printerId)) return printer.canPrint();
    return false;
}

QString TemplateTestPrintModel::details() const {
    if (bound_.isEmpty()) return {};
    const PrinterProfile &chosen = profile();
    QString details = desk_.text("test_settings", {{"printer", chosen.printerName},
                                                   {"paper", chosen.paperSize},
                                                   {"scale", chosen.scalePercent},
                                                   {"top", chosen.marginTop},
                                                   {"bottom", chosen.marginBottom},
                                                   {"left", chosen.marginLeft},
                                                   {"right", chosen.marginRight}});
    if (const auto paper = chosen.paperOfDriver())
        details += '\n' + desk_.text("test_driver_paper",
                                     {{"size", lengths({paper->widthMm, paper->heightMm})},
                                      {"orientation", desk_.text(QString("orientation_%1").arg(paper->orientation))}});
    return details;
}

void TemplateTestPrintModel::print() {
    // std::exchange sets confirmed_ and returns what it was, so a second click finds true and
    // leaves. The empty list is tested first and doesn't use up the one print.
    if (bound_.isEmpty() || std::exchange(confirmed_, true)) return;
    // A failure doesn't reset confirmed_: this model won't print again after it.
    async::detach(this, printNow(), [this](const Problem &problem) {
        emit ended(desk_.text("test_refused", {{"reason", problem.text()}}), false);
    });
}

QCoro::Task<> TemplateTestPrintModel::printNow() {
    const QPointer self = this;
    // Copied before the first wait, since the choice and bound_ can change while the file is read;
    // the copy must go to the printer that was confirmed.
    const PrinterProfile chosen = profile();
    const QString file = file_;
    // Captures the path and not `this`, as the worker may still be reading when the model is gone.
    const auto read = [file] { return readFile(file); };
    PrintRequest request;
    request.image = co_await async::inWorker(read);
    if (!self) co_return;
    if (request.image.isEmpty()) throw Problem(desk_.text("test_empty"));
    auto choosing = boundPrinters(); // it may have changed meanwhile
    const QList<PrinterProfile> bound = co_await choosing;
    if (!self) co_return;
    // Both ids have to match: a profile may still be bound but have been given another printer
    // since it was confirmed.
    const bool isBound = std::any_of(bound.begin(), bound.end(), [&](const PrinterProfile &profile) {
        return profile.id == chosen.id && profile.printerId == chosen.printerId;
    });
    if (!isBound) throw Problem(desk_.text("test_unbound"));
    // Changes a copy of the profile only, so the number of copies set in it stays for real prints.
    request.profiles = {chosen};
    request.profiles.first().copies = 1;
    request.templateName = "模板测试 · " + design_.name;
    auto printing = printTest(desk_.service, request, true);
    const TestPrint test = co_await printing;
    if (!self) co_return;
    // A held copy isn't a failure: it gets another text with the reason, but still ends with true.
    const bool isOut = test.obstacle == Obstacle::None;
    emit ended(desk_.text(isOut ? "test_printed" : "test_held",
                          {{"profile", chosen.displayName}, {"reason", desk_.text(test.obstacle)}}),
               true);
}
