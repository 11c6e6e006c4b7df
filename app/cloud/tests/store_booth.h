/*
 * Gives tests a booth that belongs to a store, with its events, prints, owners, sync and reports
 * built on one folder and one server. The helpers wait for their asynchronous work, so a test can
 * write its steps one after the other. A second StoreBooth on the same folder plays a restart, and
 * one on another folder plays another booth.
 */
#pragma once

#include "cloud/core/tests/booth.h"
#include "cloud/sync/event_reports.h"
#include "cloud/sync/event_sync.h"

#include <QTemporaryDir>

// A booth whose people have signed in; without a phone number, at an earlier start.
struct StoreBooth : Booth {
    StoreBooth(const MakerServer &server, const QString &folder)
        : StoreBooth(server, folder, server.phone(), server.password()) {}
    StoreBooth(const MakerServer &server, const QString &folder, const QString &phone, const QString &password)
        : Booth(server, folder), folder(folder) {
        // An empty phone number skips the sign-in, so a start also works while the server is down.
        if (!phone.isEmpty()) signIn(phone, password);
    }
    ~StoreBooth() { end(); }

    void signIn(const QString &phone, const QString &password) {
        async::wait(account.signIn(phone, Secret(password)));
        // The heartbeat has to follow the sign-in: only after both is the cloud expected to be
        // ready. If it isn't, the whole program stops, since no test could go on.
        async::wait(machine.heartbeatAnew());
        if (!api.isCloudReady()) qFatal("the store does not know its booth");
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
        // Another booth must not get to see this name; the sync tests check that it arrives there
        // empty.
        job.previewAsset = "secret-file.jpg";
        job.copies = copies;
        job.createdAt = job.finishedAt = QDateTime::currentDateTime();
        async::wait(history.add(job));
        return job;
    }
    // The event must exist, because the result of find() is used unchecked.
    qint64 printed(const QString &eventId) const { return events.find(eventId)->printedCount; }

    const QString folder; // its next start finds what this one has kept
    // The order counts: members are built from top to bottom, and sync and reports take the ones
    // above them.
    EventService events{preferences, folder};
    PrintHistoryStore history{folder + "/prints"};
    EventOwners owners{preferences};
    EventSync sync{api, events, owners};
    EventReports reports{api, events, owners, history, folder + "/prints/ledger"};
};
