/*
 * Builds the stores of the events and their photos on one another and ties them to the booth's
 * life: what to load at startup, save at exit and reset, and what holds back an update. Longer
 * work, such as counting shots or checking the bin, is detached, so startup doesn't wait for it
 * and a failure only reaches the log. Trouble with files and folders goes to the operator as
 * notices.
 */
#include "shell/application/events.h"

// What events.problem() tells is logged and shown for ten seconds but not thrown on, so it doesn't
// make the startup step fail.
static QCoro::Task<> load(EventService &events, Core &core) {
    co_await events.load();
    const QString problem = events.problem(); // which the list of events keeps showing
    if (problem.isEmpty()) co_return;
    qWarning().noquote() << "[EventService]" << problem << core.preferences.damagedFile();
    core.notices.show(problem, NoticeService::Problem, std::chrono::seconds(10));
}

static QCoro::Task<> countOwed(EventsRoom &room) {
    co_await room.events.load(); // with the folders of prints
    auto counting = room.sidecars.countOwed(room.folders.photoRoots());
    co_await counting;
}

// Members are built in the order of their declaration in the struct, and later ones are given
// earlier ones: folders needs events, today needs both, archive needs numbering. Moving a
// declaration could hand out an object that isn't built yet.
EventsRoom::EventsRoom(Core &core)
    : events(core.preferences, core.paths.dataFolder()),
      folders(core.config, core.preferences, events, core.paths.dataFolder()), today(events, folders),
      numbering(core.paths.dataFolder(), core.config, [this] { return folders.photoRoots(); }),
      archive(folders, numbering), shots(events, folders, archive), negatives(events, today, folders, archive),
      bin(events, folders, core.paths.dataFolder()), carousel(core.preferences, core.paths.dataFolder()),
      composites(events, folders, numbering, core.paths.dataFolder()), sidecars(core.preferences),
      tasks(core.paths.dataFolder()) {
    core.startup.add(StartupStep::EventStore, [this, &core] {
        recount();
        async::detach(&events, countOwed(*this), [](const Problem &problem) {
            qWarning().noquote() << "[GalleryService] 补记打印张数失败:" << problem.logged();
        });
        // Only this task is handed back to the startup; the two counts above go on beside it.
        return load(events, core);
    });
    core.installGuard.add([this] { return QString(bin.isBusy() ? "update_busy_photos" : ""); });
    core.startup.add(StartupStep::Screensaver, [this] { return carousel.load(); });
    core.factoryReset.add([this] { return carousel.reset(); });
    core.exit.add([this] { return events.saveCounts(); });
    core.startup.add(StartupStep::PrintPath, [this] { return numbering.readAhead(); });
    core.startup.add(StartupStep::PrintPath, [this] {
        async::detach(&events, bin.clearUp(), [](const Problem &problem) {
            qWarning().noquote() << "[RecycleBin] 未能检查回收站:" << problem.logged();
        });
    });
    // Uses the same key as the stranded files below, but with an empty text: for event "7" both
    // speak under "recycle bin 7". Returned files also change what lies on the disks, hence the
    // new count.
    QObject::connect(&bin, &RecycleBin::filesReturned, &events, [this, &core](const QString &eventId) {
        core.notices.warn("recycle bin " + eventId, {});
        recount();
    });
    QObject::connect(&bin, &RecycleBin::filesStranded, &events,
                     [this, &core](const QString &id, const QString &reason) {
                         // The event may not be in the list; its id then stands in for the name.
                         const Event *const event = events.find(id);
                         const QVariantMap values{{"name", event ? event->name : id}, {"reason", reason}};
                         core.notices.warn("recycle bin " + id, core.locale.text("event_files_stranded", values));
                     });
    QObject::connect(&folders, &EventFolders::problemChanged, &core.notices,
                     [&core](const QString &problem, EventFolders::Place place) {
                         // Each place has its own key, such as "folders 1" for the place numbered
                         // 1, so the problems of two folders stay apart.
                         core.notices.warn("folders " + QString::number(place), problem);
                     });
}

void EventsRoom::recount() {
    async::detach(&events, shots.recount(), [](const Problem &problem) {
        qWarning().noquote() << "[EventService] 回填拍摄张数失败 (non-fatal):" << problem.logged();
    });
}
