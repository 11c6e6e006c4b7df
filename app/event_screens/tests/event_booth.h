/*
 * Sets up the services behind the event pages below one folder and wires them to each other as the
 * pages expect. The members are built from top to bottom and many keep what stands above them, so
 * a new one has to come after all that it uses. At the end stand the bundles of services that the
 * models are made from. Tests and benchmarks fill the store with add() or addMany() and then hand
 * it to a model.
 */
#pragma once

#include "event_screens/event_list_model.h"

#include "photographer/tests/photographer_booth.h"

// What the pages of this room need, below one folder.
struct EventBooth {
    explicit EventBooth(const QString &folder) : folder(folder), room(folder) {}
    // What starts requests stops first, then the connection closes, then the album ends. Tasks
    // still running get up to five seconds, while the members they may use are all still there.
    ~EventBooth() {
        uploads.stop();
        sync.stop();
        http.close();
        async::wait(album.stop());
        async::finishAll(std::chrono::seconds(5));
    }

    const QString folder;
    PhotographerBooth room;
    PreferencesStore &preferences = room.booth.preferences;
    AppConfig &config = room.booth.config;
    EventService &events = room.booth.events;
    EventFolders &folders = room.booth.folders;
    TemplateService &templates = room.templates;
    NoticeService &notices = room.notices;
    RecycleBin bin{events, folders, folder};
    AppModeHolder mode;
    Navigator navigator{mode};
    CloudAlbum album{{config, events, folders, room.booth.archive}, folder + "/thumbnails", folder + "/tools"};
    JobNumbers numbers{room.booth.archive, room.booth.numbering};
    PhotographerUploadApi uploads{
        {preferences, events, room.booth.today, templates, room.ingest, numbers, room.jobs, room.watcher}};
    HttpClient http;
    VendorApi api{http, config};
    ObjectStorage storage{api, http};
    // The last two callbacks are as plain as can be: one answers no to any text, the other is a
    // task that finishes at once.
    PhotographerSync sync{{api, storage, config, preferences, events, room.booth.today, templates, room.jobs,
                           room.ingest, [](const QString &) { return false; }, []() -> QCoro::Task<> { co_return; }}};
    BlessingVideos blessings{api, http};
    const PhotographerTabModel::Services photographer{album,   events, templates, room.pipeline, room.watcher,
                                                      uploads, sync,   notices,   room.locale};
    const EventEditorModel::Services editor{events,      room.booth.today, templates, notices,
                                            room.locale, folder,           blessings, photographer};
    const EventListModel::Services list{editor, folders, bin, room.profiles, navigator};

    // Reads the event again after setting the status, because the copy from create() was made
    // before that.
    Event add(const Event &wish, EventStatus status = EventStatus::Upcoming) {
        const Event event = async::wait(events.create(wish));
        async::wait(events.setStatus(event.id, status));
        return *events.find(event.id);
    }

    // Many weddings of the next two years, each with its templates and its money.
    void addMany(int count) {
        const QDate today = QDate::currentDate();
        SharedEvents many;
        for (int i = 0; i < count; ++i) {
            Event event;
            event.id = QStringLiteral("evt-%1").arg(i);
            event.name = QStringLiteral("林先生与陈女士的婚礼 %1").arg(i);
            event.location = "杭州西湖国宾馆";
            // Day and minute repeat: i = 0 lies 100 days back, i = 699 lies 599 days ahead, and i
            // = 700 starts at 100 days back again. The fixed ids let callers name an event, such
            // as evt-5.
            event.date = event.createdAt = QDateTime(today.addDays(i % 700 - 100), {10, i % 60});
            event.start = event.date;
            event.templateIds = QStringList{"tpl-001", "tpl-002", "tpl-003"};
            event.activeTemplateId = "tpl-002";
            event.depositAmount = 1000 + i;
            event.finalPaymentAmount = 3000;
            event.pendingAmount = i % 3 * 1000;
            event.updatedAt = 1;
            many.events << toCloudJson(event);
        }
        // One merge brings in the whole list, instead of one create() for each event.
        async::wait(events.merge(many));
    }
};
