#include "shell/application/printing.h"

#include "photos/photo_number_mark.h"
#include "print_screens/print_centre_view_model.h"
#include "printing/cups_driver.h"
#include "printing/virtual_print_driver.h"

namespace {

std::vector<std::unique_ptr<PrintDriver>> drivers(Core &core) {
    std::vector<std::unique_ptr<PrintDriver>> drivers;
    drivers.push_back(std::make_unique<CupsDriver>(core.channels.printer));
    drivers.push_back(std::make_unique<VirtualPrintDriver>(core.paths.dataFolder() + "/prints"));
    return drivers;
}

PrinterService::Event eventOf(const EventService &events, const QString &id) {
    const Event *event = id.isEmpty() ? events.activeEvent() : events.find(id);
    if (!event) return {};
    return {event->id, event->name, int(event->printedCount)};
}

QCoro::Task<std::optional<PrinterService::PhotoIdentity>> identify(PhotoNumbering &numbering, QByteArray image,
                                                                   QString eventId) {
    std::optional<PhotoNumber> number = readPhotoNumber(image);
    try {
        auto asking = numbering.numberOfPicture(image, eventId);
        number = co_await asking;
    } catch (const std::exception &error) { // the guest gets the print all the same
        qWarning().noquote() << "[打印] 照片编号查询失败:" << error.what();
    }
    if (!number) co_return std::nullopt;
    co_return PrinterService::PhotoIdentity{number->id, number->number};
}

// A print that no printer took was submitted as well: tasks can't fail before.
QCoro::Task<> markTasks(CaptureTaskStore &tasks, QStringList ids, PrintMark mark, QString message) {
    const CaptureTaskStep step;
    const std::optional<QString> none, error = message.isEmpty() ? none : std::optional(message);
    co_await tasks.completeChainTasks(ids, step);
    co_await tasks.transitionTasks(ids, CaptureTaskStatus::PrintSubmitted, none);
    if (mark == PrintMark::Completed) co_await tasks.transitionTasks(ids, CaptureTaskStatus::PrintCompleted, error);
    if (mark == PrintMark::Failed) co_await tasks.transitionTasks(ids, CaptureTaskStatus::PrintFailed, error);
}

} // namespace

PrintingRoom::PrintingRoom(Core &core, EventsRoom &events)
    : profiles(core.preferences),
      history(core.paths.dataFolder() + "/print_history",
              [&core] { return core.preferences.readText("print_history_index").value_or(QString()); }),
      printers(drivers(core)),
      service(history, printers,
              {.event = [&events](const QString &id) { return eventOf(events.events, id); },
               .identify = [&events](QByteArray image,
                                     QString eventId) { return identify(events.numbering, image, eventId); }}) {
    core.routes.setPage("/print-queue", "PrintScreens/PrintCentrePage", [this, &core](const QVariantMap &) {
        return std::make_unique<PrintCentreViewModel>(service, core.notices);
    });
    core.startup.add(StartupStep::Printers, [this] { return profiles.load(); });
    core.startup.add(StartupStep::PrintPath, [this] { return service.warmUp(); });
    core.exit.add([this] {
        service.stop();
        return history.fold();
    });
    tellOthers(core, events);
}

void PrintingRoom::tellOthers(Core &core, EventsRoom &events) {
    QObject::connect(&service, &PrinterService::jobEnded, &events.events, [this, &events](const PrintJob &job) {
        if (!job.eventId.isEmpty())
            events.events.setPrintedCount(job.eventId, history.history().printedCopies(job.eventId));
    });
    QObject::connect(
        &service, &PrinterService::sourcesMarked, &service,
        [this, &events](const QStringList &ids, PrintMark mark, const QString &message) {
            const auto inTurn = [&events, ids, mark, message] { return markTasks(events.tasks, ids, mark, message); };
            async::detach(&service, marks_.run(inTurn),
                          [](const Problem &problem) { qWarning().noquote() << "[打印]" << problem.logged(); });
        });
    const auto tellDamage = [&core](const QString &kept) {
        core.notices.problem("打印数据已损坏，原数据保留在 " + kept + "，请联系技术支持");
    };
    QObject::connect(&history, &PrintHistoryStore::damageFound, &core.notices, tellDamage);
    QObject::connect(&profiles, &PrinterProfileService::damageFound, &core.notices, tellDamage);
}
