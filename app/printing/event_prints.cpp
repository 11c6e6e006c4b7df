/*
 * Collects the record keys of an event's prints once the history is loaded, and withdraws them in
 * one call.
 */
#include "printing/event_prints.h"

QCoro::Task<> cancelWaitingPrints(PrinterService &service, QString eventId) {
    co_await service.history().load();
    QStringList keys; // the last to print comes first
    for (const PrintJobRef &record : service.history().history().of(PrintHistory::Subject::Event, eventId))
        keys << recordKey(*record);
    auto withdrawing = service.withdraw(keys);
    co_await withdrawing;
}
