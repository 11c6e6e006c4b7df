#pragma once

#include "event_screens/event_list_model.h"

#include "base/wait.h"
#include "platform/app_paths/app_paths.h"

// What the pages of this room need, below one folder.
struct EventBooth {
    explicit EventBooth(const QString &folder) : folder(folder) { async::wait(locale.load()); }
    ~EventBooth() { async::finishAll(std::chrono::seconds(5)); }

    const QString folder;
    PreferencesStore preferences{folder + "/preferences.sqlite"};
    AppConfig config{preferences};
    EventService events{preferences, folder};
    EventFolders folders{config, preferences, events, folder};
    RecycleBin bin{events, folders, folder};
    TemplateService templates{preferences, folder + "/template_pictures"};
    PrinterProfileService printers{preferences};
    NoticeService notices;
    LocaleService locale{preferences, AppPaths::shipped("lib/l10n")};
    AppModeHolder mode;
    Navigator navigator{mode};
    HttpClient http;
    VendorApi api{http, config};
    BlessingVideos blessings{api, http};
    const EventEditorModel::Services editor{events, templates, notices, locale, folder, blessings};
    const EventListModel::Services list{editor, folders, bin, printers, navigator};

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
        async::wait(events.merge(many));
    }
};
