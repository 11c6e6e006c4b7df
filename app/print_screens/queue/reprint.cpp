#include "print_screens/queue/reprint.h"

namespace {

QCoro::Task<> tellFailure(NoticeService &notices, QFuture<DispatchOutcome> ending, QString number) {
    const DispatchOutcome outcome = co_await ending;
    if (!outcome.error.isEmpty()) notices.problem("补打提交失败：" + number + "，" + outcome.error);
}

} // namespace

QCoro::Task<> reprintAndTell(PrinterService &service, NoticeService &notices, PrintJobRef job, int copies) {
    const QString number = numberText(*job);
    try {
        auto ordering = service.reprint(recordKey(*job), copies);
        const SubmissionReceipt receipt = co_await ordering;
        notices.success(QString("补打已加入待打印队列：%1 ×%2份").arg(number).arg(copies));
        async::detach(&notices, tellFailure(notices, receipt.outcome, number), [](const Problem &) {});
    } catch (const std::exception &error) {
        notices.problem("补打失败: " + Problem::of(error).text());
    }
}

QCoro::Task<> reprintAllAndTell(PrinterService &service, NoticeService &notices, std::vector<PrintJobRef> jobs,
                                int copies) {
    QStringList failed;
    for (const PrintJobRef &job : jobs) {
        try {
            auto ordering = service.reprint(recordKey(*job), copies);
            co_await ordering;
        } catch (const std::exception &error) {
            failed << numberText(*job) + "（" + Problem::of(error).text() + "）";
        }
    }
    const int ordered = int(jobs.size()) - int(failed.size());
    if (ordered > 0) notices.success(QString("补打已加入待打印队列：%1 张照片 ×%2份").arg(ordered).arg(copies));
    if (!failed.isEmpty()) notices.problem("补打失败: " + failed.join("，"));
}
