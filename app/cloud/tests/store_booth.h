#pragma once

#include "base/wait.h"
#include "cloud/core/machine_service.h"
#include "cloud/event_reports.h"
#include "cloud/event_sync.h"
#include "testing/maker_server.h"

#include <QTemporaryDir>

// A booth whose people have signed in.
struct StoreBooth {
    StoreBooth(const MakerServer &server, const QString &folder)
        : StoreBooth(server, folder, server.phone(), server.password()) {}
    StoreBooth(const MakerServer &server, const QString &folder, const QString &phone, const QString &password)
        : folder(folder), http(server.authority()) {
        async::wait(config.load());
        async::wait(account.signIn(phone, Secret(password)));
        async::wait(machine.heartbeat());
        if (!api.isCloudReady()) qFatal("the store does not know its booth");
    }
    ~StoreBooth() {
        http.close(); // whatever is on its way ends there
        async::finishAll(std::chrono::minutes(1));
    }

    void share() {
        api.gate.retryNow(api.base());
        async::wait(sync.sync());
    }
    Event add(const QString &name) {
        Event wish;
        wish.name = name;
        return async::wait(events.create(wish));
    }
    PrintJob print(const QString &eventId, int copies) {
        PrintJob job;
        job.id = job.recordId = QUuid::createUuid().toString(QUuid::WithoutBraces);
        job.eventId = eventId;
        job.photoNumber = "D001";
        job.previewAsset = "secret-file.jpg";
        job.copies = copies;
        job.createdAt = job.finishedAt = QDateTime::currentDateTime();
        async::wait(history.add(job));
        return job;
    }
    qint64 printed(const QString &eventId) const { return events.find(eventId)->printedCount; }

    const QString folder; // its next start finds what this one has kept
    PreferencesStore preferences{folder + "/preferences.sqlite"};
    AppConfig config{preferences};
    SecureStore secrets;
    HttpClient http;
    VendorApi api{http, config};
    AccountService account{api, secrets, preferences};
    MachineService machine{
        api, account, secrets, config, preferences, [] {
            return QJsonObject{{"eventCount", 0}, {"scheduleData", QJsonArray()}, {"equipment", QJsonArray()}};
        }};
    EventService events{preferences, folder};
    PrintHistoryStore history{folder + "/prints"};
    EventSync sync{api, events};
    EventReports reports{api, events, history, folder + "/prints/ledger"};
};
