/*
 * Connects the booth's events, prints and photos with the store's cloud. Once the account's
 * machine reports the cloud ready, events are synchronized, recent reports go out, waiting uploads
 * wake and the backfill runs. Ended print jobs and an ended backfill lead to further reports. The
 * upload queue is restored at startup and folded at exit.
 */
#include "shell/application/cloud.h"

CloudRoom::CloudRoom(Core &core, AccountRoom &account, EventsRoom &events, PrintingRoom &printing)
    : sync(account.api, events.events, account.owners),
      reports(account.api, events.events, account.owners, printing.history,
              core.paths.dataFolder() + "/print_history/ledger"),
      storage(account.api, account.http),
      uploads(storage, account.api, core.config, events.events, account.owners, core.paths.dataFolder()),
      watch(uploads, storage, account.api), backfill(uploads, events.folders, storage, account.api, core.config),
      marks(uploads, events.tasks),
      livePage(uploads, storage, account.api, core.config, events.events, core.preferences) {
    addUploads(core, account, events);
    // Joins the machines named by the server with those found in the print history. It is worked
    // out anew at each call, so booths that become known later count too.
    const auto booths = [&account, &printing] {
        // The server names them all, or else their first prints do.
        return StoreBooths{account.api.machineId(),
                           account.machine.storeMachines() | printing.history.history().otherBooths()};
    };
    events.archive.setStoreBooths(booths);
    events.today.setIsShared([booths] {
        const StoreBooths store = booths();
        // The own booth doesn't make an event shared: with own A, the set {A} gives false and {A,
        // B} gives true.
        return !(store.others - QSet{store.own}).isEmpty();
    });
    QObject::connect(&account.machine, &MachineService::cloudReady, &sync, [this] {
        // The sync is detached and its failure dropped; the reports below don't wait for it to
        // end.
        async::detach(&sync, sync.sync(), [](const Problem &) {});
        reports.reportRecent();
    });
    QObject::connect(&printing.service, &PrinterService::jobEnded, &reports,
                     [this](const PrintJob &job) { reports.reportSoon(job.eventId); });
}

void CloudRoom::addUploads(Core &core, AccountRoom &account, EventsRoom &events) {
    events.archive.setUploadSink(&uploads);
    core.startup.add(StartupStep::UploadQueue, [this] { return uploads.restore(); });
    core.exit.add([this] { return uploads.fold(); });
    QObject::connect(&account.machine, &MachineService::cloudReady, &uploads, &CloudUpload::wake);
    QObject::connect(&account.machine, &MachineService::cloudReady, &backfill, &UploadBackfill::runSoon);
    // Files back from the recycle bin may lack their upload, so the backfill runs for them as
    // well.
    QObject::connect(&events.bin, &RecycleBin::filesReturned, &backfill, &UploadBackfill::runSoon);
    QObject::connect(&backfill, &UploadBackfill::ended, &reports, &EventReports::reportEvery);
    QObject::connect(&uploads, &CloudUpload::retried, &reports, &EventReports::retryRefused);
}
