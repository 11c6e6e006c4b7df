/*
 * Builds a booth for tests and benchmarks in which photographers' photos go their whole way. The
 * watcher hands files from the inbox to the ingest, the pipeline processes the jobs, and the
 * exchange sends photos to the retouching folder and gives them back to the pipeline. The members
 * are declared in the order in which they need each other, and the destructor stops them before
 * they go.
 */
#pragma once

#include "gallery/tests/gallery_booth.h"
#include "photographer/photographer_watcher.h"
#include "photographer/retouch_exchange.h"

// A booth that takes photographers' photos, as the application puts it together.
struct PhotographerBooth : GalleryBooth {
    // A file is offered after about 0.2 s instead of 3 s.
    static constexpr SettlingFiles::Pace quick{.quiet = std::chrono::milliseconds(100),
                                               .longest = std::chrono::milliseconds(400)};
    explicit PhotographerBooth(const QString &folder, SettlingFiles::Pace pace = quick)
        : GalleryBooth(folder), pace(pace) {
        // Set here because the pipeline is built before the exchange. The inbox is asked for at
        // each hand-off.
        pipeline.setHandOff([this](JobDocument job, Event event) {
            const RetouchExchange::Folders folders{event.thirdPartyRetouchInDir, event.thirdPartyRetouchOutDir,
                                                   watcher.inbox()};
            return retouching.send(job, folders);
        });
    }
    // First nothing new may begin, then running tasks get up to 30 s to end, because they use
    // members that are destroyed next.
    ~PhotographerBooth() {
        pipeline.stop();
        retouching.stop();
        printers.stop();
        async::finishAll(std::chrono::seconds(30));
    }

    CaptureTaskStore tasks{booth.folder};
    JobStore jobs{booth.folder + "/photographer_jobs"};
    bool isServing = false; // a guest
    const PhotographerPipeline::Services room{
        jobs,          booth.events,    booth.today,
        booth.archive, booth.numbering, booth.composites,
        tasks,         composer,        beauty,
        printers,      profiles,        [this] { return isServing || composer.isBusy(); }};
    JobSettings settings{templates, looks};
    PhotographerPipeline pipeline{room, settings};
    PhotographerIngest ingest{room, settings, pipeline};
    // Must stay above the watcher and the exchange, which are initialised with it.
    const SettlingFiles::Pace pace;
    PhotographerWatcher watcher{booth.config, booth.folders, ingest, pace};
    RetouchExchange retouching{booth.folder + "/photographer_retouch",
                               [this](QString key, QStringList photos) { return pipeline.takeBack(key, photos); },
                               pace};

    // A party whose photographer has the booth's templates for one photo without codes.
    Event addParty(const QString &retouchMode = "off") {
        Event party = booth.add("婚礼");
        QStringList ids;
        for (const Template &design : templates.templates())
            if (photoSlotCount(design.elements) == 1 && !hasVisibleQr(design)) ids << design.id;
        async::wait(booth.events.edit(party.id, [&](Event &event) {
            event.photographerTemplateIds = ids;
            event.photographerRetouchMode = retouchMode;
            event.thirdPartyRetouchInDir = booth.folder + "/to_retouch";
            event.thirdPartyRetouchOutDir = booth.folder + "/retouched";
        }));
        async::wait(booth.events.activate(party.id));
        // Read once more, since `party` is a copy from before the changes.
        return *booth.events.find(party.id);
    }

    // How many copies of a photographer's photo were ordered, by its job's id.
    int ordered(const QString &jobId) const {
        int copies = 0;
        for (const PrintJobRef &job : history.history().records())
            copies += job->sessionRef == "pho_" + jobId && job->copies > 0; // 0: received without printing
        return copies;
    }
    JobDocument job(const Event &event, const QString &id) {
        // A job that doesn't exist comes back as an empty document, which callers recognise by its
        // empty key.
        return async::wait(jobs.read(jobKey(event.id, id))).value_or(JobDocument());
    }
};
