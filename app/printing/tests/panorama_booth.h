/*
 * Joins a booth, the panorama service and a paper ledger under one folder, so that a later booth
 * on the same folder goes on from the earlier one's records. A test orders a picture, gets the key
 * of its record and waits with that key for the ended job, while each job that ends is also booked
 * in the ledger.
 */
#pragma once

#include "base/wait.h"
#include "print_booth.h"
#include "printing/panorama/ds620_care.h"
#include "printing/panorama/ds620_panorama_service.h"

#include <QTest>

inline const QString ds620 = "mac_cups:ds620";

// A booth with a simulated DS620, which its panoramas reach over USB and its photos through the print server.
struct PanoramaBooth : PrintBooth {
    PanoramaBooth(const QString &folder, const QStringList &bus)
        : PrintBooth(folder, std::make_unique<Ds620PanoramaService>(folder + "/panoramas", Tintpress::installed(bus))),
          paper(folder + "/paper", store) {
        // Booking goes on after the signal has returned, so it gets its own copy of the job.
        QObject::connect(&service, &PrinterService::jobEnded, &paper, [this](const PrintJob &job) {
            async::detach(&paper, paper.bookEnded(std::make_shared<PrintJob>(job)), [](const Problem &) {});
        });
    }

    QString order(const QString &mode, const QByteArray &picture, const QStringList &queues = {"ds620"}) {
        PrintRequest request;
        request.image = picture;
        for (const QString &queue : queues) {
            PrinterProfile profile = profileOf(queue);
            profile.printerName = "DS620";
            profile.printMode = mode;
            profile.paperSize = panoramaMode(mode) ? panoramaMode(mode)->paperSize : "6x8";
            request.profiles << profile;
        }
        // The key is read from the newest record, so the order must be stored first.
        async::wait(service.submitPrint(request));
        return recordKey(*store.history().records().back());
    }
    PrintJob end(const QString &key) {
        const auto isOver = [&] { return store.history().byKey(key)->isOver(); };
        if (!QTest::qWaitFor(isOver, 180'000)) qFatal("a panorama has no end");
        return *store.history().byKey(key);
    }

    PaperLedger paper;
};
