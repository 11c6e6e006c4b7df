/*
 * Bundles references to the services with helpers that turn jobs and obstacles into translated
 * text. It owns none of them, so a copy is cheap and speaks to the same services; coroutines keep
 * one to give notices after their model is gone.
 */
#pragma once

#include "core/locale_service.h"
#include "printing/printer_profile_service.h"
#include "printing/test_prints.h"
#include "ui/notice_service.h"

// What the models of these pages share: the prints, the printers' settings, and the words for the operator.
struct PrintDesk {
    PrinterService &service;
    PrinterProfileService &profiles;
    NoticeService &notices;
    const LocaleService &locale;

    QString text(const QString &key, const QVariantMap &values = {}) const { return locale.text(key, values); }
    QString text(Obstacle obstacle) const { // empty: none
        // Indexed by the number of the Obstacle, so the order must match the enumeration; the
        // first entry only fills the place of None.
        static const char *const keys[]{"",
                                        "obstacle_not_ready",
                                        "obstacle_no_paper",
                                        "obstacle_jam",
                                        "obstacle_no_ink",
                                        "obstacle_open",
                                        "obstacle_paused",
                                        "obstacle_sheet",
                                        "obstacle_panorama"};
        return obstacle == Obstacle::None ? QString() : text(QString(keys[int(obstacle)]));
    }
    // Turns a test print that met an obstacle into an exception, so callers report it in the same
    // catch as other failures.
    void requirePrinted(const TestPrint &test) const { // throws what people read
        if (test.obstacle != Obstacle::None) throw Problem(text("test_taken_back", {{"reason", text(test.obstacle)}}));
    }
    QString numberOf(const PrintJob &job) const { // of its photo, as people read it
        if (originOf(job.sessionRef) == PrintOrigin::TestPage) return text("job_test_page");
        return job.photoNumber.isEmpty() ? text("job_number_pending") : job.photoNumber;
    }
    QString printerOf(const PrintJob &job) const { return printerNameOf(job, service.printers().printers()); }
    QString eventNameOf(const PrintJob &job) const {
        // A name of blanks alone counts as none.
        const QString name = job.eventName.trimmed();
        return name.isEmpty() ? text("job_event_none") : name;
    }
};
