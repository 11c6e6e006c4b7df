#include "print_screens/print_centre_view_model.h"

#include "base/worker.h"
#include "printing/test_page.h"

#include <QPointer>

using namespace std::chrono_literals;

namespace {

void logProblem(const Problem &problem) { qWarning().noquote() << "[PrintQueue]" << problem.logged(); }

QString kindOf(const PrinterInfo &printer) {
    if (printer.isVirtual()) return "仅保存到本地";
    QStringList kind{printer.manufacturer, printerTypeName(printer.type)};
    if (!printer.location.isEmpty()) kind << printer.location;
    return kind.join(" · ");
}

PrintCentreViewModel::Condition conditionOf(PrinterStatus status) {
    switch (status) {
    case PrinterStatus::Ready:
        return PrintCentreViewModel::Ready;
    case PrinterStatus::Printing:
        return PrintCentreViewModel::Busy;
    case PrinterStatus::Offline:
    case PrinterStatus::Error:
        return PrintCentreViewModel::Failing;
    default:
        return PrintCentreViewModel::Resting;
    }
}

PrintRequest testRequest(const PrinterInfo &printer) {
    PrintRequest request;
    PrinterProfile profile;
    profile.displayName = profile.printerName = printer.name;
    profile.printerId = printer.id;
    profile.scalePercent = 100;
    request.profiles = {profile};
    request.templateName = "System Test Page";
    request.sessionRef = testPageRef;
    return request;
}

} // namespace

PrintCentreViewModel::PrintCentreViewModel(PrinterService &service, NoticeService &notices, const PageHandle &page)
    : service_(service), notices_(notices), jobs_(service) {
    connect(&service_.printers(), &PrinterList::changed, this, &PrintCentreViewModel::printersChanged);
    // Many jobs may change at once.
    sorting_.setSingleShot(true);
    sorting_.setInterval(50ms);
    connect(&sorting_, &QTimer::timeout, this, &PrintCentreViewModel::sortJobs);
    connect(&service_, &PrinterService::jobsChanged, this, [this] {
        if (!sorting_.isActive()) sorting_.start();
    });
    sortJobs();
    page.repeat(*this, 10s, [this] { async::detach(this, refresh(false), logProblem); });
}

void PrintCentreViewModel::sortJobs() {
    for (auto &jobs : sorted_)
        jobs.clear();
    for (const PrintJobRef &job : service_.jobs()) {
        const bool attention = job->status == PrintJobStatus::Error || job->status == PrintJobStatus::Cancelled;
        sorted_[attention ? Attention : job->isOver() ? Printed : Waiting].push_back(job);
    }
    std::reverse(sorted_[Waiting].begin(), sorted_[Waiting].end()); // the next to print comes first
    jobs_.show(sorted_[size_t(tab_)]);
    emit jobsChanged();
}

void PrintCentreViewModel::setTab(int tab) {
    tab_ = tab;
    sortJobs();
}

QList<PrinterRow> PrintCentreViewModel::printers() const {
    QList<PrinterRow> rows;
    for (const PrinterInfo &printer : service_.printers().printers()) {
        PrinterRow row;
        row.id = printer.id;
        row.name = printer.name;
        row.kind = kindOf(printer);
        row.status = printerStatusName(printer.status);
        row.condition = conditionOf(printer.status);
        row.testing = testing_.contains(printer.id);
        rows << row;
    }
    return rows;
}

QList<int> PrintCentreViewModel::counts() const {
    QList<int> counts;
    for (const auto &jobs : sorted_)
        counts << int(jobs.size());
    return counts;
}

int PrintCentreViewModel::done() const {
    const auto isDone = [](const PrintJobRef &job) { return job->status == PrintJobStatus::Done; };
    return int(std::count_if(sorted_[Printed].begin(), sorted_[Printed].end(), isDone));
}

void PrintCentreViewModel::refreshPrinters() { async::detach(this, refresh(true), logProblem); }

QCoro::Task<> PrintCentreViewModel::refresh(bool asked) {
    const QPointer self = this;
    listing_ = asked;
    emit printersChanged();
    QString problem;
    try {
        co_await service_.history().load();
    } catch (const std::exception &error) {
        problem = Problem::of(error).text();
    }
    if (!self) co_return;
    if (std::exchange(problem_, problem) != problem) emit jobsChanged();
    co_await service_.printers().refresh(asked ? 0ms : 8000ms);
    if (!self) co_return;
    listing_ = false;
    emit printersChanged();
}

void PrintCentreViewModel::printTestPage(const QString &printerId) {
    for (const PrinterInfo &printer : service_.printers().printers())
        if (printer.id == printerId && !testing_.contains(printerId)) async::detach(this, test(printer), logProblem);
}

QCoro::Task<> PrintCentreViewModel::test(PrinterInfo printer) {
    const QPointer self = this;
    NoticeService &notices = notices_;
    testing_ << printer.id;
    emit printersChanged();
    notices.info("正在生成测试页并提交（" + printer.name + "）…");
    try {
        PrintRequest request = testRequest(printer);
        const auto render = [printer] { return renderPrinterTestPage(printer, QDateTime::currentDateTime()); };
        request.image = co_await async::inWorker(render);
        const SubmissionReceipt receipt = co_await service_.submitPrint(request);
        const DispatchOutcome outcome = co_await receipt.outcome;
        if (outcome.cancelled) throw PrintCancelled();
        if (!outcome.error.isEmpty()) throw Problem(outcome.error);
        notices.success(printer.isVirtual()
                            ? "模拟打印完成（虚拟打印机）: " + outcome.jobId + " → 文件已保存到 prints/ 目录"
                            : "测试页已送到系统打印队列: " + outcome.jobId + " → 请检查「" + printer.name +
                                  "」是否出纸");
    } catch (const std::exception &error) {
        notices.problem("测试页打印失败: " + Problem::of(error).text());
    }
    if (!self) co_return;
    testing_.remove(printer.id);
    emit printersChanged();
}

void PrintCentreViewModel::reprintJob(const QString &recordKey) { async::detach(this, reprint(recordKey), logProblem); }
void PrintCentreViewModel::cancelJob(const QString &recordKey, const QString &shownId) {
    async::detach(this, cancel(recordKey, shownId), logProblem);
}
void PrintCentreViewModel::removeJob(const QString &recordKey) { async::detach(this, remove(recordKey), logProblem); }

QCoro::Task<> PrintCentreViewModel::reprint(QString recordKey) {
    const QPointer self = this;
    NoticeService &notices = notices_;
    const PrintJobRef job = service_.history().history().byKey(recordKey);
    const QString number = job ? numberText(*job) : QString();
    std::optional<SubmissionReceipt> receipt;
    jobs_.setOrdering(recordKey, true);
    try {
        receipt = co_await service_.reprint(recordKey);
        notices.success("补打已加入待打印队列：" + number + " ×1份");
    } catch (const std::exception &error) {
        notices.problem("补打失败: " + Problem::of(error).text());
    }
    if (self) jobs_.setOrdering(recordKey, false);
    if (!receipt) co_return;
    const DispatchOutcome outcome = co_await receipt->outcome;
    if (!outcome.error.isEmpty()) notices.problem("补打提交失败：" + number + "，" + outcome.error);
}

QCoro::Task<> PrintCentreViewModel::cancel(QString recordKey, QString shownId) {
    NoticeService &notices = notices_;
    try {
        co_await service_.cancelJob(recordKey);
        notices.info("已取消任务: " + shownId);
    } catch (const std::exception &error) {
        notices.problem("取消失败: " + Problem::of(error).text());
    }
}

QCoro::Task<> PrintCentreViewModel::remove(QString recordKey) {
    NoticeService &notices = notices_;
    try {
        co_await service_.removeJob(recordKey);
        notices.success("任务已移出队列，照片与打印记录已保留");
    } catch (const std::exception &error) {
        notices.problem("删除失败：" + Problem::of(error).text());
    }
}
