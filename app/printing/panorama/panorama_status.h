#pragma once

#include "printing/print_driver.h"

// How a panorama stands, as tintpress tells it and as it is kept on the disk.
struct PanoramaStatus {
    enum State { Preparing, Waiting, Sending, Printing, Completed, Failed, Cancelled, Uncertain };

    State state = Preparing;
    int completedCopies = 0; // whose cut the printer's counters prove
    int submittedPanels = 0;
    QString message;
    bool outputMayHaveStarted = false;
    QJsonObject evidence;

    static PanoramaStatus fromJson(const QJsonObject &object); // throws if the state is unknown
    QJsonObject toJson() const;

    bool isOver() const { return state >= Completed; }

    // Nobody knows more about it: the sheet is in doubt if paper may have moved.
    PanoramaStatus brokenOff(const QString &message, const QJsonObject &evidence = {}) const;
};

// What the booth's records say of it. A panorama counts as printed only when all of its copies are cut.
DriverJobState jobStateOf(const PanoramaStatus &status, int panels, int copies);
