#include "print_screens/queue/reprint.h"

namespace {

QCoro::Task<> tellFailure(PrintDesk desk, QFuture<DispatchOutcome> ending, QString number,
                          NoticeService::Answer answer) {
    const DispatchOutcome outcome = co_await ending;
    if (!outcome.error.isEmpty())
        answer.problem(desk.text("told_reprint_refused", {{"number", number}, {"reason", outcome.error}}));
}

} // namespace

QCoro::Task<> reprintAndTell(PrintDesk desk, PrintJobRef job, int copies) {
    const QString number = desk.numberOf(*job);
    const NoticeService::Answer answer = desk.notices.answer();
    try {
        auto ordering = desk.service.reprint(recordKey(*job), copies);
        const SubmissionReceipt receipt = co_await ordering;
        answer.success(desk.text("told_reprint", {{"number", number}, {"count", copies}}));
        async::detach(&desk.notices, tellFailure(desk, receipt.outcome, number, answer), [](const Problem &) {});
    } catch (const std::exception &error) {
        answer.problem(desk.text("told_not_reprinted", {{"reason", Problem::of(error).text()}}));
    }
}

QCoro::Task<> reprintAllAndTell(PrintDesk desk, std::vector<PrintJobRef> jobs, int copies) {
    const NoticeService::Answer answer = desk.notices.answer();
    QStringList failed;
    for (const PrintJobRef &job : jobs) {
        try {
            auto ordering = desk.service.reprint(recordKey(*job), copies);
            co_await ordering;
        } catch (const std::exception &error) {
            failed << desk.numberOf(*job) + "（" + Problem::of(error).text() + "）";
        }
    }
    const int ordered = int(jobs.size()) - int(failed.size());
    if (ordered > 0) answer.success(desk.text("told_reprint_many", {{"photos", ordered}, {"count", copies}}));
    if (!failed.isEmpty()) answer.problem(desk.text("told_not_reprinted", {{"reason", failed.join("，")}}));
}
