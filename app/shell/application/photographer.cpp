#include "shell/application/photographer.h"

#include "base/single_flight.h"

PhotographerRoom::PhotographerRoom(Core &core, EventsRoom &events, PrintingRoom &printing, TemplateRoom &templates,
                                   BeautyRoom &beauty, AlbumRoom &album)
    : jobs(core.paths.dataFolder() + "/photographer_jobs"), services{jobs,
                                                                     events.events,
                                                                     events.archive,
                                                                     events.numbering,
                                                                     events.composites,
                                                                     events.tasks,
                                                                     templates.composer,
                                                                     beauty.service,
                                                                     printing.service,
                                                                     printing.profiles,
                                                                     [&templates, &beauty] {
                                                                         return beauty.session.isRunning() ||
                                                                                templates.composer.isBusy();
                                                                     }},
      settings(templates.templates, beauty.settings), pipeline(services), ingest(services, settings, pipeline),
      watcher(core.config, events.folders, ingest), numbers(events.archive, events.numbering),
      uploads({core.preferences, events.events, templates.templates, ingest, numbers, jobs, watcher}) {
    album.album.setVenueService({PhotographerUploadApi::path,
                                 [this](const WebRequest &request) { return uploads.answer(request); },
                                 [this](const WebRequest &request) { return uploads.receive(request); }});
    core.startup.add(StartupStep::PhotographerJobs, [this] { return pipeline.resume(); });
    core.startup.add(StartupStep::PhotographerInbox, [this] { return watcher.start(); });
    core.startup.add(StartupStep::PhotographerInbox, [this] { return discarded(uploads.token()); });
    core.exit.add([this]() -> QCoro::Task<> {
        pipeline.stop();
        uploads.stop();
        co_return;
    });
    // Nobody looks at the booth's console at midnight: these wait for the operator.
    QObject::connect(&pipeline, &PhotographerPipeline::failed, &core.notices,
                     [&core](const QString &message) { core.notices.warn("photographer's photo", message); });
    QObject::connect(&watcher, &PhotographerWatcher::failed, &core.notices,
                     [&core](const QString &message) { core.notices.warn("photographer's inbox", message); });
    QObject::connect(&pipeline, &PhotographerPipeline::reviewNeeded, &core.notices, [&core](const QStringList &photos) {
        core.notices.warn("photographer's prints",
                          "以下照片的打印提交被中断，请核对后在相册补打：" + photos.join("、"));
    });
}
