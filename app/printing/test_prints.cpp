/*
 * Prints test pages and follows them to their end. Both page functions let the service resolve the
 * profile's page, render the picture through async::inWorker() and hand a request to printTest(),
 * which submits it and then looks at the job history every 100 ms. The history is read anew after
 * each wait, as jobs change while the coroutine sleeps. takeBack() withdraws sheets that must not
 * come out later.
 */
#include "printing/test_prints.h"

#include "base/json.h"
#include "base/worker.h"
#include "printing/inside/profile_test_page.h"
#include "printing/printer_choice.h"
#include "printing/test_page.h"

using namespace std::chrono_literals;

namespace {

constexpr std::chrono::milliseconds connecting = 10s; // a printer that sleeps wakes up meanwhile
constexpr std::chrono::milliseconds lookAgain = 100ms;

// Each key must be in the history, as the job found there is used at once. The list is a copy, so
// the caller's stays whole.
QStringList openOnes(PrinterService &service, QStringList records) {
    records.removeIf([&](const QString &record) { return service.history().history().byKey(record)->isOver(); });
    return records;
}

QCoro::Task<> takeBack(PrinterService &service, QStringList records) {
    for (qsizetype last = records.size() - 1; last >= 0; --last) // or the next would go to the printer
        if (const QString record = records[last]; !openOnes(service, {record}).isEmpty())
            co_await service.cancelJob(record);
    // A cancelled job may take a while to be over, so the removal below waits for that, but for no
    // more than about 10 s.
    const QDeadlineTimer limit(connecting);
    while (!openOnes(service, records).isEmpty() && !limit.hasExpired())
        co_await QCoro::sleepFor(lookAgain);
    for (const QString &record : records)
        co_await service.removeJob(record); // throws if its printer still has it
}

// What was chosen, as the print server's standard options. It passes them on only where the job names none of the
// driver's own, and a driver without such a choice ignores it.
QString standardOptions(const PrinterProfile &profile) {
    static const QMap<QString, QString> qualities{{"Draft", "3"}, {"Normal", "4"}}; // 5 is the best
    return QString::fromUtf8(json::compact(QJsonObject{
        {"PageSize", profile.driverPaper->name},
        {"print-color-mode", profile.colorPrint ? "color" : "monochrome"},
        {"print-quality", qualities.value(profile.quality, "5")},
        {"sides", profile.duplex ? "two-sided-long-edge" : "one-sided"},
    }));
}

} // namespace

QCoro::Task<TestPrint> printTest(PrinterService &service, PrintRequest request, bool mayWait) {
    request.sessionRef = testPageRef;
    auto submitting = service.submitPrint(request);
    const SubmissionReceipt receipt = co_await submitting;
    // Runs since the last look without an obstacle. Two obstacles of 6 s with a clear look between
    // them do not add up to the limit of 10 s.
    QElapsedTimer sinceWell;
    sinceWell.start();
    for (;;) {
        if (service.isStopped()) throw PrintCancelled();
        const QStringList open = openOnes(service, receipt.records);
        for (const QString &record : receipt.records) {
            const PrintJobRef job = service.history().history().byKey(record);
            if (!job->isOver() || job->status == PrintJobStatus::Done) continue;
            // The failed record is not among the open ones, so takeBack() leaves it in the history
            // and withdraws just the other sheets.
            co_await takeBack(service, open);
            if (job->status == PrintJobStatus::Cancelled) throw PrintCancelled();
            throw Problem(job->outputMessage);
        }
        const QString job = service.history().history().byKey(receipt.records.first())->id;
        // Records that ended otherwise have thrown above, so with none open every sheet is Done.
        if (open.isEmpty()) co_return TestPrint{job};

        const Obstacle obstacle = service.obstacleOf(open.first());
        // An obstacle ends the wait at once if the receipt was held up or staff must act,
        // otherwise after 10 s without a clear look.
        if (obstacle == Obstacle::None)
            sinceWell.start();
        else if (receipt.isHeldUp || needsStaff(obstacle) || sinceWell.hasExpired(connecting.count())) {
            if (!mayWait) co_await takeBack(service, open);
            co_return TestPrint{job, obstacle};
        }
        co_await QCoro::sleepFor(lookAgain);
    }
}

QCoro::Task<TestPrint> printProfileTestPage(PrinterService &service, PrinterProfile profile) {
    auto resolving = service.printers().resolvePage(profile);
    profile = co_await resolving;
    // Captures the profile before its copies become 1, so the page is rendered with the profile's
    // own number.
    const auto render = [profile] { return renderProfileTestPage(profile, QDateTime::currentDateTime()); };
    PrintRequest request;
    request.image = co_await async::inWorker(render);
    profile.copies = 1;
    request.profiles = {profile};
    request.templateName = "打印测试页";
    auto printing = printTest(service, request);
    co_return co_await printing;
}

QCoro::Task<TestPrint> printPrinterTestPage(PrinterService &service, PrinterInfo printer, PrinterProfile profile) {
    auto resolving = service.printers().resolvePage(profile);
    profile = co_await resolving;
    if (profile.driverPaper) profile.ppdOverrides[reserved_option::documentOptions] = standardOptions(profile);
    const auto render = [printer] { return renderPrinterTestPage(printer, QDateTime::currentDateTime()); };
    PrintRequest request;
    request.image = co_await async::inWorker(render);
    request.profiles = {profile};
    request.templateName = "System Test Page";
    auto printing = printTest(service, request);
    co_return co_await printing;
}
