/*
 * Builds a print history of made-up jobs and writes it as JSON to the ledger folder. A running
 * number decides each job's session, event, names and time, while the record ids are random, so
 * two runs differ.
 */
#pragma once

#include "base/files.h"
#include "printing/print_history.h"

#include <QDir>
#include <QUuid>

// The prints of a busy year, for benchmarks: 500 at each event.
inline PrintJobRef printOfBusyYear(int number) {
    PrintJob job;
    job.id = "DS620-" + QString::number(number);
    job.recordId = QUuid::createUuid().toString(QUuid::WithoutBraces);
    // The 36 characters of the UUID and 28 more make an id of 64.
    job.photoId = job.recordId + job.recordId.left(28);
    job.photoNumber = "H" + QString::number(number);
    job.title = "婚礼 ×1";
    job.templateName = "婚礼";
    job.sessionRef = "session-" + QString::number(number / 3);
    // Higher numbers are later prints, one second apart: 0 lies 100,000 s back, 49,999 lies 50,001
    // s back.
    job.createdAt = job.finishedAt = QDateTime::currentDateTime().addSecs(number - 100'000);
    job.printerId = job.printerName = "mac_cups:DS620";
    job.previewAsset = job.srcAsset = job.inputAsset = "pj-1700000000000-" + QString::number(number) + ".jpg";
    job.eventId = "event-" + QString::number(number / 500);
    job.eventName = "婚礼 " + QString::number(number / 500);
    job.auditVersion = 2;
    // Made once and shared by the jobs, so that 50,000 of them do not each hold their own 4000
    // characters of ticket.
    static const auto profile = [] {
        PrinterProfile profile;
        profile.id = "pp-1";
        profile.displayName = "4R";
        profile.printerId = "mac_cups:DS620";
        profile.ppdOverrides = {{reserved_option::ticket, QString(4000, 'a')}};
        profile.createdAt = profile.updatedAt = QDateTime::currentDateTime();
        return std::make_shared<PrinterProfile>(profile);
    }();
    job.submittedProfile = profile;
    return std::make_shared<PrintJob>(job);
}

// As a PrintHistoryStore keeps them in its folder.
inline void writeBusyYear(const QString &folder, int prints = 50'000) {
    PrintHistory history;
    for (int i = 0; i < prints; ++i)
        history.put(printOfBusyYear(i));
    QDir(folder).mkpath("ledger");
    replaceFile(folder + "/ledger/index.json", history.toJson());
}
