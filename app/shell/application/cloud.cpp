#include "shell/application/cloud.h"

CloudRoom::CloudRoom(Core &core, AccountRoom &account, EventsRoom &events, PrintingRoom &printing)
    : sync(account.api, events.events, account.owners),
      reports(account.api, events.events, account.owners, printing.history,
              core.paths.dataFolder() + "/print_history/ledger") {
    QObject::connect(&account.machine, &MachineService::cloudReady, &sync, [this] {
        async::detach(&sync, sync.sync(), [](const Problem &) {});
        reports.reportRecent();
    });
    QObject::connect(&printing.service, &PrinterService::jobEnded, &reports,
                     [this](const PrintJob &job) { reports.reportSoon(job.eventId); });
}
