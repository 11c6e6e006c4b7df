#include "printing/printer_list.h"

PrinterList::PrinterList(std::vector<std::unique_ptr<PrintDriver>> drivers) : drivers_(std::move(drivers)) {}

PrintDriver *PrinterList::driverFor(const QString &printerId, const QString &printMode) const {
    for (const auto &driver : drivers_)
        if (driver->serves(printerId, printMode)) return driver.get();
    return nullptr;
}

QCoro::Task<> PrinterList::refresh(std::chrono::milliseconds oldest) {
    if (sinceAnswer_.isValid() && !sinceAnswer_.hasExpired(oldest.count())) co_return;
    if (!asking_ || asking_->future().isFinished()) asking_.emplace(ask());
    const QFuture<void> answer = asking_->future();
    co_await answer;
}

QCoro::Task<> PrinterList::ask() {
    QList<PrinterInfo> real, simulated;
    QString problem, reason;
    for (const auto &driver : drivers_) {
        QList<PrinterInfo> found;
        try {
            found = co_await driver->listPrinters();
        } catch (const std::exception &error) {
            problem = Problem::of(error).text();
            reason = Problem::of(error).logged();
            for (PrinterInfo printer : printers_) {
                if (printer.id.section(':', 0, 0) != driver->id()) continue;
                printer.status = PrinterStatus::Offline;
                found << printer;
            }
        }
        for (const PrinterInfo &printer : found)
            (printer.isVirtual() ? simulated : real) << printer;
    }
    sinceAnswer_.start();
    const bool isNews = std::exchange(problem_, problem) != problem;
    if (isNews && !problem.isEmpty()) qWarning().noquote() << "[PrinterService] 打印机枚举失败，保留缓存:" << reason;
    const QList<PrinterInfo> printers = real + simulated;
    if (std::exchange(printers_, printers) != printers || isNews) emit changed();
}
