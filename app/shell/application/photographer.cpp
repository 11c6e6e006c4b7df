/*
 * Takes a photographer's photos from the watched folder, from phones and from the cloud into one
 * pipeline. The watcher, the uploads and the sync all hand their photos to the ingest, which is
 * built on the pipeline. The pipeline can give a job away for retouching, and the photos come back
 * to it by the job's key. Startup resumes old jobs and opens the ways in, exit stops the workers,
 * and failures gather in a list for the operator.
 */
#include "shell/application/photographer.h"

#include "base/single_flight.h"

// Each part is given parts built before it: the jobs go into the services, these into the
// pipeline, that into the ingest, and the ingest into the watcher, the uploads and the sync. A new
// part must be declared after what it needs.
PhotographerRoom::PhotographerRoom(Core &core, EventsRoom &events, PrintingRoom &printing, TemplateRoom &templates,
                                   BeautyRoom &beauty, AlbumRoom &album, AccountRoom &account, CloudRoom &cloud)
    : jobs(core.paths.dataFolder() + "/photographer_jobs"), services{jobs,
                                                                     events.events,
                                                                     events.today,
                                                                     events.archive,
                                                                     events.numbering,
                                                                     events.composites,
                                                                     events.tasks,
                                                                     templates.composer,
                                                                     beauty.service,
                                                                     printing.service,
                                                                     printing.profiles,
                                                                     [&templates, &beauty] {
                                                                         // Asked anew at each call: true while either the
                                                                         // beauty session runs or the composer is busy.
                                                                         return beauty.session.isRunning() ||
                                                                                templates.composer.isBusy();
                                                                     }},
      settings(templates.templates, beauty.settings), pipeline(services, settings),
      retouching(core.paths.dataFolder() + "/photographer_retouch",
                 [this](QString key, QStringList photos) { return pipeline.takeBack(key, photos); }),
      ingest(services, settings, pipeline), watcher(core.config, events.folders, ingest),
      numbers(events.archive, events.numbering),
      uploads({core.preferences, events.events, events.today, templates.templates, ingest, numbers, jobs, watcher}),
      sync({account.api, cloud.storage, core.config, core.preferences, events.events, events.today, templates.templates,
            jobs, ingest, [&cloud](const QString &group) { return !cloud.uploads.tasksOf(group).isEmpty(); },
            [&cloud] { return cloud.sync.sync(); }}),
      troubles(core.notices, "photographer's photos") {
    // The uploads come in through the album: it takes the requests under their path and passes
    // them on, through one function that answers and one that receives.
    album.album.setVenueService({PhotographerUploadApi::path,
                                 [this](const WebRequest &request) { return uploads.answer(request); },
                                 [this](const WebRequest &request) { return uploads.receive(request); }});
    pipeline.setHandOff([this](JobDocument job, Event event) {
        // The in and out folders belong to the event and the inbox to the watcher, so the three
        // are put together for each job that is handed over.
        const RetouchExchange::Folders folders{event.thirdPartyRetouchInDir, event.thirdPartyRetouchOutDir,
                                               watcher.inbox()};
        return retouching.send(job, folders);
    });
    // The path is copied into the function and must stay the same as the job store's above, or old
    // pictures would be looked for in the wrong folder.
    printing.history.setFirstToGo([folder = core.paths.dataFolder() + "/photographer_jobs"](const auto &isShort) {
        removeOldPictures(folder, isShort);
    });
    core.installGuard.add([this] { return QString(pipeline.isBusy() ? "update_busy_photos" : ""); });
    // Here the event's id counts, unlike in the update guard above: the bin asks about one event,
    // and work for another doesn't hold it up.
    events.bin.addWriter([this](const QString &eventId) { return pipeline.isWorkingFor(eventId); });
    // Old jobs and retouching are taken up under one startup step, the ways in for new photos
    // under another.
    core.startup.add(StartupStep::PhotographerJobs, [this] { return pipeline.resume(); });
    core.startup.add(StartupStep::PhotographerJobs, [this] { return retouching.start(); });
    core.startup.add(StartupStep::PhotographerInbox, [this] { return watcher.start(); });
    core.startup.add(StartupStep::PhotographerInbox, [this] { return openDoors(); });
    // The body waits for nothing, so it runs through at the call. The pipeline is stopped first,
    // then the parts that feed it.
    core.exit.add([this]() -> QCoro::Task<> {
        pipeline.stop();
        retouching.stop();
        uploads.stop();
        sync.stop();
        co_return;
    });
    // Nobody looks at the booth's console at midnight: these wait for the operator.
    QObject::connect(&pipeline, &PhotographerPipeline::failed, &troubles, &UnreadList::add);
    // What the exchange tells goes back to the pipeline, which closes the circle that the hand-off
    // above begins.
    QObject::connect(&retouching, &RetouchExchange::told, &pipeline, &PhotographerPipeline::setRetouchStatus);
    QObject::connect(&retouching, &RetouchExchange::failed, &troubles, &UnreadList::add);
    QObject::connect(&sync, &PhotographerSync::failed, &troubles, &UnreadList::add);
    QObject::connect(&watcher, &PhotographerWatcher::failed, &troubles, &UnreadList::add);
    // The photos share one warning under a fixed key: "12" and "13" are listed as "12、13".
    QObject::connect(&pipeline, &PhotographerPipeline::reviewNeeded, &core.notices, [&core](const QStringList &photos) {
        core.notices.warn("photographer's prints",
                          "以下照片的打印提交被中断，请核对后在相册补打：" + photos.join("、"));
    });
}

// Phones and the cloud, once nothing is left of what broke off in the last run.
QCoro::Task<> PhotographerRoom::openDoors() {
    // The order matters: leftovers are cleared before the upload token is made and before the sync
    // starts. If one step throws, those after it don't run.
    co_await jobs.clearIncoming();
    auto making = uploads.token();
    co_await making;
    co_await sync.start();
}
