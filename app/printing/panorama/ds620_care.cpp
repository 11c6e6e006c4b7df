/*
 * Keeps the printer service and the paper ledger in agreement about holds and remaining paper. At
 * the start, the ledger's holds are handed to the service. Reading and resuming both occupy the
 * printer first, ask its driver, and count the answer into the ledger; resuming then also has the
 * ledger reviewed and lifts the hold.
 */
#include "printing/panorama/ds620_care.h"

using namespace std::chrono_literals;

namespace {

QCoro::Task<PaperReading> ask(PrinterService &service, QString printerId) {
    PrintDriver *driver = service.printers().driverFor(printerId, panoramaModes().first().printMode);
    if (!driver) throw Problem("此打印机不支持读取余量");
    // The callers have occupied the printer. From here on it is given back whether the reading
    // succeeds or throws, so they don't call leave themselves.
    const auto leave = qScopeGuard([&service, printerId] { service.leave(printerId); });
    co_return co_await driver->readPaper(printerId);
}

// The reading must have a remaining count. One caller checks it; the other relies on isIdle, which
// the panorama service sets only together with a count.
QCoro::Task<> count(PaperLedger &ledger, PaperReading reading, QString printerId, QString printerName) {
    const PaperStock stock{
        .printerId = printerId, .media = reading.media, .printerName = printerName, .source = "hardware"};
    auto counting = ledger.calibrate(stock, *reading.remaining);
    co_await counting;
}

} // namespace

QCoro::Task<> learnHolds(PrinterService &service, PaperLedger &ledger) {
    service.setHoldsKnown(false);
    try {
        co_await ledger.load();
    } catch (const std::exception &error) { // printing goes on; what the history tells holds all the same
        qWarning().noquote() << "[PrinterService] 相纸账本读取失败:" << Problem::of(error).logged();
    }
    const QJsonObject held = co_await ledger.held();
    for (auto printer = held.begin(); printer != held.end(); ++printer)
        service.hold(printer.key(), printer->toString());
    // Comes after the last hold is passed on. If the ledger can't tell its holds, this isn't
    // reached and they stay unknown.
    service.setHoldsKnown(true);
}

QCoro::Task<PaperReading> readPaperOfDs620(PrinterService &service, PaperLedger &ledger, QString printerId,
                                           QString printerName) {
    if (!service.occupy(printerId)) throw Problem("正在打印，完成后再读取余量", "busy");
    const PaperReading reading = co_await ask(service, printerId);
    if (!reading.remaining) throw Problem(reading.message.isEmpty() ? "设备未返回有效的相纸余量" : reading.message);
    co_await count(ledger, reading, printerId, printerName);
    co_return reading;
}

QCoro::Task<> resumeDs620(PrinterService &service, PaperLedger &ledger, QString printerId) {
    for (int tries = 0; !service.occupy(printerId); ++tries) { // somebody may just be reading its paper
        // A hundred waits of 200 ms, so it gives up after about 20 seconds.
        if (tries == 100) throw Problem("正在打印，完成后再恢复");
        co_await QCoro::sleepFor(200ms);
    }
    const PaperReading reading = co_await ask(service, printerId);
    if (!reading.isIdle) throw Problem("DS620 尚未确认空闲，请等出纸/切纸结束后重试。" + reading.message);
    const QString knownName;
    co_await count(ledger, reading, printerId, knownName);
    co_await ledger.review(printerId);
    // The hold is lifted last: if the printer isn't idle, or the ledger throws, it remains.
    service.resume(printerId);
}
