/*
 * Sets up the printer drivers, the print service and its records, and keeps the events' printed
 * counts, the paper ledger and the operator's notices in step with them. When a job ends, the
 * service's signal books the paper and sets the event's count from the records. At startup the
 * counts are brought up to date, and the prints that the last run left open are sorted and told.
 * At exit the service stops before the records are folded.
 */
#include "shell/application/printing.h"

#include "print_screens/print_centre_view_model.h"
#include "printing/cups_driver.h"
#include "printing/deleted_prints.h"
#include "printing/panorama/ds620_care.h"
#include "printing/panorama/ds620_panorama_service.h"
#include "printing/virtual_print_driver.h"

namespace {

std::vector<std::unique_ptr<PrintDriver>> drivers(Core &core) {
    // Where a simulated DS620 is plugged in: only the program that prints on it may see that bus.
    const QString bus = qEnvironmentVariable("DS620_BUS");
    if (!bus.isEmpty()) qWarning("[PrinterService] SIMULATED PRINTER: DS620");
    const QString panoramas = core.paths.dataFolder() + "/print_history/" + panoramasBeside;

    std::vector<std::unique_ptr<PrintDriver>> drivers;
    // The variable may name several devices, split at blanks: "a b" gives two entries, and a
    // double blank adds no empty one. Unset, it gives an empty list.
    drivers.push_back(std::make_unique<Ds620PanoramaService>(QDir::cleanPath(panoramas),
                                                             Tintpress::installed(bus.split(' ', Qt::SkipEmptyParts))));
    drivers.push_back(std::make_unique<CupsDriver>(core.channels.printer));
    drivers.push_back(std::make_unique<VirtualPrintDriver>(core.paths.dataFolder() + "/prints"));
    return drivers;
}

// An empty id means today's event; a given id is looked up. With nothing found the result is an
// empty Event and not an error, so whoever uses it must expect one without an id.
PrinterService::Event eventOf(const EventsRoom &events, const QString &id) {
    const Event *event = id.isEmpty() ? events.today.event() : events.events.find(id);
    if (!event) return {};
    return {event->id, event->name, int(event->printedCount)};
}

// Without a baseline in the records, the event keeps the count it has. Otherwise the records'
// number replaces it and isn't added to it, so calling this twice does no harm.
void countPrintsOf(const QString &eventId, EventService &events, const PrintHistory &history) {
    if (history.baseline(eventId)) events.setPrintedCount(eventId, history.printedCopies(eventId));
}

// Events write their counts now and then: after a power cut the records know more.
QCoro::Task<> countPrints(EventService &events, PrintHistoryStore &store) {
    // Both must be loaded before the loop: the events give the ids, the records the copies.
    co_await events.load();
    co_await store.load();
    // The loop runs over its own copy of the list, since setting a count works on the events while
    // it is still running.
    const QList<Event> all = events.events();
    for (const Event &event : all)
        countPrintsOf(event.id, events, store.history());
}

// The numbers of the photos, as far as a notice has room for them: "12, 13 ×3 …".
QString listed(const QStringList &numbers) {
    constexpr int most = 8;
    // Each photo is named once, with its copies counted in the full list: 12, 13, 13, 13 gives
    // "12, 13 ×3". The limit is on photos, not on copies: nine different ones show the first eight
    // and " …".
    QStringList photos = numbers;
    photos.removeDuplicates();
    QStringList shown = photos.mid(0, most);
    for (QString &number : shown)
        if (const qsizetype copies = numbers.count(number); copies > 1) number += " ×" + QString::number(copies);
    return shown.join(", ") + (photos.size() > most ? " …" : "");
}

} // namespace

// The service gets events, numbers and profiles through functions, so it sees them as they are at
// each call. The profiles, for one, are loaded only at startup, long after this.
PrintingRoom::PrintingRoom(Core &core, EventsRoom &events)
    : profiles(core.preferences),
      history(core.paths.dataFolder() + "/print_history",
              [&core] { return core.preferences.readText("print_history_index").value_or(QString()); }),
      printers(drivers(core)),
      service(history, printers,
              {.event = [&events](const QString &id) { return eventOf(events, id); },
               .identify = [&events](QByteArray image,
                                     QString eventId) { return numberForPrint(events.numbering, image, eventId); },
               .refuseDuringUpdate = [&core] { core.installGuard.refuseWork(); },
               .savedProfile = [this](const QString &id) { return profiles.byId(id); },
               .iccFolder = core.paths.dataFolder() + "/print_icc"}),
      marks(service, events.tasks), paper(core.paths.dataFolder() + "/printer_paper", history) {
    core.routes.setPage("/print-queue", "PrintScreens/PrintCentrePage", [this, &core, &events](PageHandle &page) {
        // latestPrint is read here, when the page opens, because it is still empty while this room
        // is being built.
        const PrintCentreViewModel::Booth booth{
            {service, profiles, core.notices, core.locale}, paper, events.events, latestPrint};
        return std::make_unique<PrintCentreViewModel>(booth, page);
    });
    core.installGuard.add([this] { return QString(history.history().openJobs() > 0 ? "update_busy_printing" : ""); });
    core.startup.add(StartupStep::Printers, [this] { return profiles.load(); });
    // Said before the startup steps run: the holds are learnt by the detached learnHolds below,
    // which goes on beside the warm-up.
    service.setHoldsKnown(false);
    core.startup.add(StartupStep::PrintPath, [this, &core] {
        async::detach(&paper, learnHolds(service, paper), [](const Problem &) {}); // only a DS620 waits for it
        async::detach(&history, tellInterrupted(core), [](const Problem &) {});
        return service.warmUp();
    });
    core.startup.add(StartupStep::PrintPath, [this, &events] { return countPrints(events.events, history); });
    // Stopping comes first, so that the service is told to end its work before the records are
    // folded.
    core.exit.add([this] {
        service.stop();
        return history.fold();
    });
    core.exit.add([this] { return paper.fold(); });
    tellOthers(core, events);
}

void PrintingRoom::tellOthers(Core &core, EventsRoom &events) {
    // The booking is a coroutine that may outlast the signal, so it gets its own copy of the job
    // instead of the reference.
    QObject::connect(&service, &PrinterService::jobEnded, &paper, [this](const PrintJob &job) {
        async::detach(&paper, paper.bookEnded(std::make_shared<PrintJob>(job)), [](const Problem &problem) {
            qWarning().noquote() << "[PrinterService] 相纸账本保存失败:" << problem.logged();
        });
    });
    // The count is taken whole from the records, not raised by one: with five copies recorded it
    // is set to 5, however often the signal comes. A job without an event changes no count.
    QObject::connect(&service, &PrinterService::jobEnded, &events.events, [this, &events](const PrintJob &job) {
        if (!job.eventId.isEmpty())
            events.events.setPrintedCount(job.eventId, history.history().printedCopies(job.eventId));
    });
    // Another booth's operator doesn't see who waits here.
    QObject::connect(&events.events, &EventService::deletedHere, &service, [this](const QString &eventId) {
        async::detach(&service, cancelPrintsOf(service, eventId), [](const Problem &problem) {
            qWarning().noquote() << "[PrinterService] 任务未能取消:" << problem.logged();
        });
    });
    // Copies came out while it was deleted.
    QObject::connect(&events.events, &EventService::eventReturned, &history, [this, &events](const QString &eventId) {
        countPrintsOf(eventId, events.events, history.history());
    });
    QObject::connect(
        &service, &PrinterService::printerHeld, &core.notices,
        [this, &core](const QString &printer, const QString &reason) {
            // The signal brings the printer's key. If no known printer has that key, the key
            // itself is shown in place of a name.
            QString name = printer;
            for (const PrinterInfo &known : printers.printers())
                if (printerKey(known.id) == printer) name = known.name;
            const QString text = core.locale.text("ds620_stopped", {{"printer", name}, {"reason", reason}});
            // An empty reason sends an empty text under the printer's own key, so the notices of
            // two printers stay apart.
            core.notices.warn("printer " + printer, reason.isEmpty() ? QString() : text);
        });
    // The jobs are only kept here; tellInterrupted reads them once its wait is over.
    QObject::connect(&history, &PrintHistoryStore::interrupted, &service,
                     [this](const std::vector<PrintJobRef> &jobs) { interrupted_ = jobs; });
    // The records and the profiles report damage in the same way, so they share this notice, which
    // names where the old data was kept.
    const auto tellDamage = [&core](const QString &kept) {
        core.notices.problem("打印数据已损坏，原数据保留在 " + kept + "，请联系技术支持");
    };
    QObject::connect(&history, &PrintHistoryStore::damageFound, &core.notices, tellDamage);
    QObject::connect(&profiles, &PrinterProfileService::damageFound, &core.notices, tellDamage);
}

// Once the printers have said what became of them: a sheet that came out after the booth's end needs nobody.
QCoro::Task<> PrintingRoom::tellInterrupted(Core &core) {
    co_await service.takeOutForgotten();
    QStringList waiting, unsure;
    for (const PrintJobRef &before : interrupted_) {
        // The list holds the jobs as the signal brought them, so each is looked up again by its
        // key. One that is gone or Done by now is left out. Unprinted goes to waiting, and any
        // other status to unsure, because a sheet may or may not have come out.
        const PrintJobRef job = history.history().byKey(recordKey(*before));
        if (job && job->status != PrintJobStatus::Done)
            (job->status == PrintJobStatus::Unprinted ? waiting : unsure) << numberText(*job);
    }
    // With photo 12 unprinted and photo 13 in doubt, the notice has two lines. If both lists are
    // empty, warn is still called, with an empty text.
    QStringList sentences;
    if (!waiting.isEmpty()) sentences << core.locale.text("interrupted_waiting", {{"numbers", listed(waiting)}});
    if (!unsure.isEmpty()) sentences << core.locale.text("interrupted_unsure", {{"numbers", listed(unsure)}});
    core.notices.warn("interrupted prints", sentences.join('\n'));
}
