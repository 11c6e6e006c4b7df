#include "printing/test_prints.h"

#include "base/worker.h"
#include "printing/inside/profile_test_page.h"
#include "printing/printer_choice.h"
#include "printing/test_page.h"

QCoro::Task<QString> printAndWait(PrinterService &service, PrintRequest request) {
    auto submitting = service.submitPrint(request);
    const SubmissionReceipt receipt = co_await submitting;
    if (receipt.isHeldUp) co_return receipt.jobId;
    const DispatchOutcome outcome = co_await receipt.outcome;
    if (outcome.cancelled) throw PrintCancelled();
    if (!outcome.error.isEmpty()) throw Problem(outcome.error);
    co_return outcome.jobId;
}

QCoro::Task<QString> printProfileTestPage(PrinterService &service, PrinterProfile profile) {
    auto resolving = service.printers().resolvePage(profile);
    profile = co_await resolving;
    const auto render = [profile] { return renderProfileTestPage(profile, QDateTime::currentDateTime()); };
    PrintRequest request;
    request.image = co_await async::inWorker(render);
    profile.copies = 1;
    request.profiles = {profile};
    request.templateName = "打印测试页";
    request.sessionRef = testPageRef;
    auto printing = printAndWait(service, request);
    co_return co_await printing;
}

QCoro::Task<QString> printPrinterTestPage(PrinterService &service, PrinterInfo printer, int copies, QString paperSize) {
    const auto render = [printer] { return renderPrinterTestPage(printer, QDateTime::currentDateTime()); };
    PrintRequest request;
    request.image = co_await async::inWorker(render);
    PrinterProfile profile = plainProfile(printer);
    profile.copies = copies;
    profile.paperSize = paperSize;
    request.profiles = {profile};
    request.templateName = "System Test Page";
    request.sessionRef = testPageRef;
    auto printing = printAndWait(service, request);
    co_return co_await printing;
}
