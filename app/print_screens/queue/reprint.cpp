/*
 * Orders copies through the printer service and tells the result in two steps. The awaited receipt
 * brings the first message, or a problem if ordering throws; a detached tellFailure() then waits
 * for the dispatch outcome and speaks only if that carries an error. Desk, jobs and texts are
 * passed to the coroutines by value, because these go on after their caller has returned.
 */
#include "print_screens/queue/reprint.h"

namespace {

QCoro::Task<> tellFailure(PrintDesk desk, QFuture<DispatchOutcome> ending, QString number,
                          NoticeService::Answer answer) {
    const DispatchOutcome outcome = co_await ending;
    if (!outcome.error.isEmpty())
        answer.problem(desk.text("told_reprint_refused", {{"number", number}, {"reason", outcome.error}}));
}

QCoro::Task<> tellOrdered(PrintDesk desk, QCoro::Task<SubmissionReceipt> ordering, QString number, int copies) {
    const NoticeService::Answer answer = desk.notices.answer();
    try {
        const SubmissionReceipt receipt = co_await ordering;
        tellReprintOrdered(desk, receipt, number, copies, answer);
        // Detached so that this task ends with the receipt and does not wait until the job has
        // been dispatched.
        async::detach(&desk.notices, tellFailure(desk, receipt.outcome, number, answer), [](const Problem &) {});
    } catch (const std::exception &error) {
        answer.problem(desk.text("told_not_reprinted", {{"reason", Problem::of(error).text()}}));
    }
}

} // namespace

void tellReprintOrdered(const PrintDesk &desk, const SubmissionReceipt &receipt, const QString &number, int copies,
                        const NoticeService::Answer &answer) {
    const QVariantMap ordered{{"number", number}, {"count", copies}};
    if (receipt.isHeldUp)
        answer.show(desk.text(receipt.needsStaff ? "told_reprint_staff" : "told_reprint_held", ordered),
                    NoticeService::Info, std::chrono::seconds(6));
    else
        answer.success(desk.text("told_reprint", ordered));
}

QCoro::Task<> reprintAndTell(PrintDesk desk, PrintJobRef job, int copies) {
    return tellOrdered(desk, desk.service.reprint(recordKey(*job), copies), desk.numberOf(*job), copies);
}

QCoro::Task<> resubmitAndTell(PrintDesk desk, PrintJobRef job) {
    return tellOrdered(desk, desk.service.resubmit(recordKey(*job)), desk.numberOf(*job), 1);
}

QCoro::Task<> reprintAllAndTell(PrintDesk desk, std::vector<PrintJobRef> jobs, int copies) {
    const NoticeService::Answer answer = desk.notices.answer();
    QStringList failed;
    for (const PrintJobRef &job : jobs) {
        // Caught inside the loop, so one refused photo does not keep the later ones from being
        // ordered.
        try {
            auto ordering = desk.service.reprint(recordKey(*job), copies);
            const SubmissionReceipt receipt = co_await ordering;
            async::detach(&desk.notices, tellFailure(desk, receipt.outcome, desk.numberOf(*job), answer),
                          [](const Problem &) {});
        } catch (const std::exception &error) {
            failed << desk.numberOf(*job) + "（" + Problem::of(error).text() + "）";
        }
    }
    // Both messages can appear: of 5 jobs with 2 failures, 3 photos are told as ordered and the 2
    // others are named with their reasons. A refusal after the receipt is not counted here;
    // tellFailure() tells it.
    const int ordered = int(jobs.size()) - int(failed.size());
    if (ordered > 0) answer.success(desk.text("told_reprint_many", {{"photos", ordered}, {"count", copies}}));
    if (!failed.isEmpty()) answer.problem(desk.text("told_not_reprinted", {{"reason", failed.join("，")}}));
}
