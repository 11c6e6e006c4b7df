/*
 * Asks the drivers for their printers and keeps the merged answer, which the lookups by id then
 * use. refresh() returns early while the last answer is fresh enough, and otherwise runs ask(),
 * which replaces list and problem together once the drivers have been asked.
 */
#include "printing/printer_list.h"

QString printerNameOf(const PrintJob &job, const QList<PrinterInfo> &printers) {
    const bool isNamed = job.submittedProfile && !job.submittedProfile->printerName.isEmpty();
    const QString name = isNamed ? job.submittedProfile->printerName : job.printerName;
    for (const PrinterInfo &known : printers) // one that nobody set up is recorded by its id
        if (known.id == name) return known.name;
    return name.contains(':') ? systemName(name) : name;
}

PrinterList::PrinterList(std::vector<std::unique_ptr<PrintDriver>> drivers) : drivers_(std::move(drivers)) {}

PrintDriver *PrinterList::driverFor(const QString &printerId, const QString &printMode) const {
    for (const auto &driver : drivers_)
        if (driver->serves(printerId, printMode)) return driver.get();
    return nullptr;
}

QCoro::Task<PrinterProfile> PrinterList::resolvePage(PrinterProfile profile) const {
    // The id as the list has it replaces the profile's, so that driver and page are found with the
    // listed one.
    if (const PrinterInfo *known = find(profile.printerId)) profile.printerId = known->id;
    PrintDriver *driver = driverFor(profile.printerId, profile.printMode);
    if (!driver) throw Problem("未找到打印机 " + profile.printerId + " 的驱动");
    auto resolving = driver->resolvePage(profile);
    co_return co_await resolving;
}

QCoro::Task<> PrinterList::refresh(std::chrono::milliseconds oldest) {
    if (sinceAnswer_.isValid() && !sinceAnswer_.hasExpired(oldest.count())) co_return;
    auto asking = asking_.run([this] { return ask(); });
    co_await asking;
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
                // The part before the first colon names the driver: "mac_cups:DS620" belongs to
                // "mac_cups".
                if (printer.id.section(':', 0, 0) != driver->id()) continue;
                printer.status = PrinterStatus::Offline;
                found << printer;
            }
        }
        for (const PrinterInfo &printer : found)
            (printer.isVirtual() ? simulated : real) << printer;
    }
    // The time starts anew even if a driver failed, so a failing one isn't asked again at each
    // call.
    sinceAnswer_.start();
    const bool isNews = std::exchange(problem_, problem) != problem;
    if (isNews && !problem.isEmpty()) qWarning().noquote() << "[PrinterService] 打印机枚举失败，保留缓存:" << reason;
    const QList<PrinterInfo> printers = real + simulated;
    // A new or vanished problem is news too, even if the printers stayed the same.
    if (std::exchange(printers_, printers) != printers || isNews) emit changed();
}
