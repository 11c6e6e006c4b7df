/*
 * Takes an order through the table of steps before it goes to a printer, skipping those that its
 * driver does not need. The file that one step writes is the input of the next.
 */
#include "printing/print_steps.h"

#include "base/files.h"
#include "base/worker.h"
#include "printing/print_rendering.h"

namespace {

struct PrintStep {
    const char *name; // also of its file
    bool (*isNeeded)(const PrintOrder &order, const PrintDriver &driver);
    // Makes `result` from the order's file, and notes in the order what is settled by that.
    void (*apply)(PrintOrder &order, const QString &result);
};

const PrintStep steps[] = {
    {"layout", [](const PrintOrder &, const PrintDriver &driver) { return !driver.laysOutItself(); },
     [](PrintOrder &order, const QString &result) {
         replaceFile(result, preparePrintImage(readFile(order.file), order.profile, order.autoRotate));
     }},
};

} // namespace

QCoro::Task<PrintOrder> prepareForPrinter(PrintOrder order, const PrintDriver *driver, QString folder) {
    for (const PrintStep &step : steps) {
        if (!step.isNeeded(order, *driver)) continue;
        const QString result = folder + "/" + step.name;
        // The worker gets its own copies and shares no state with the coroutine. apply still finds
        // the input in the order, so the file is exchanged only after it.
        const auto work = [apply = step.apply, order, result] {
            PrintOrder prepared = order;
            apply(prepared, result);
            prepared.file = result;
            return prepared;
        };
        order = co_await async::inWorker(work);
    }
    co_return order;
}
