/*
 * Loads the latest print and the list of printers for the page, then prints one copy on the chosen
 * printer when asked. The constructor starts the loading, and print() starts a printing run that
 * ends in a job name or an error text. Both run as static coroutines that hold only a weak pointer
 * to the model, so the page may be closed while they wait. What must outlast a wait is copied or
 * referenced beforehand.
 */
#include "print_screens/output/print_output_model.h"

#include "base/worker.h"

namespace {

void logProblem(const Problem &problem) { qWarning().noquote() << "[PrintOutput]" << problem.logged(); }

} // namespace

PrintOutputModel::PrintOutputModel(Booth booth) : booth_(std::move(booth)) {
    async::detach(this, load(this), logProblem);
}

QCoro::Task<> PrintOutputModel::load(QPointer<PrintOutputModel> self) {
    PrinterService &service = self->booth_.desk.service;
    FinishedPrint print;
    try {
        auto colouring = self->booth_.latestPrint();
        print = co_await colouring;
    } catch (const Problem &problem) {
        // With no print yet the loading goes on: the empty data decodes to a null image, so
        // hasPicture() is false and print() does nothing.
        if (problem.code() != "no_print") logProblem(problem);
    }
    // The lambda owns a copy of the print, so the decoding never touches a model that may be gone
    // by then.
    auto reading = async::inWorker([print] { return QImage::fromData(print.picture); });
    const QImage picture = co_await reading;
    co_await service.printers().refresh();
    if (!self) co_return;
    self->print_ = print;
    self->picture_ = picture;
    // printerIndex_ counts in this filtered list, not in the service's full one; printers() lists
    // the names in the same order.
    for (const PrinterInfo &printer : service.printers().printers())
        if (!printer.isVirtual()) self->printers_ << printer;
    self->loaded_ = true;
    emit self->changed();
}

QStringList PrintOutputModel::printers() const {
    QStringList names;
    for (const PrinterInfo &printer : printers_)
        names << printer.name;
    return names;
}

void PrintOutputModel::print() {
    if (printing_ || !hasPicture()) return;
    // An empty list ends here too, as index 0 is not below size 0.
    if (printerIndex_ < 0 || printerIndex_ >= printers_.size()) {
        error_ = booth_.desk.text("printer_picker_none");
        booth_.say("printFailed");
        emit changed();
        return;
    }
    async::detach(this, printOn(this, printers_[printerIndex_]), logProblem);
}

QCoro::Task<> PrintOutputModel::printOn(QPointer<PrintOutputModel> self, PrinterInfo printer) {
    // A QCoro task runs at once up to its first wait, so printing_ is set before print() returns
    // and a second tap is turned away.
    self->printing_ = true;
    self->error_.clear();
    emit self->changed();
    const PrintDesk desk = self->booth_.desk;
    PrintRequest request;
    request.image = self->print_.picture;
    request.profiles = {adaptedTo(plainProfile(printer), self->print_.design)};
    QString job, error;
    try {
        // The job is taken over only after all checks have passed, so whichever step throws leaves
        // it empty and fills the error instead.
        checkLength(request.profiles.first(), request.image);
        auto printing = printTest(desk.service, request);
        const TestPrint test = co_await printing;
        desk.requirePrinted(test);
        job = test.job;
    } catch (const std::exception &problem) {
        error = Problem::of(problem).text();
    }
    if (!self) co_return;
    self->job_ = job;
    self->error_ = error;
    self->printing_ = false;
    self->booth_.say(error.isEmpty() ? "printSubmitted" : "printFailed");
    emit self->changed();
}
