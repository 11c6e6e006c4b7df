/*
 * Translates a panorama's status between JSON, tintpress's terms and the booth's job record.
 * fromJson and toJson share one table of names, brokenOff settles a run that ended without a clear
 * result, and jobStateOf turns panels and copies into confirmed copies and units in doubt.
 */
#include "printing/panorama/panorama_status.h"

#include "base/json.h"

// In the order of the enum State, which serves as the index both ways: a new state needs its name
// at the same place.
static const QStringList stateNames{"preparing", "waiting", "sending",   "printing",
                                    "completed", "failed",  "cancelled", "uncertain"};

PanoramaStatus PanoramaStatus::fromJson(const QJsonObject &object) {
    const QString name = json::text(object, u"state");
    const qsizetype state = stateNames.indexOf(name);
    if (state < 0) throw Problem("未知的 DS620 工作进程状态：" + name);
    return {.state = State(state),
            .completedCopies = int(json::integer(object, u"completedCopies")),
            .submittedPanels = int(json::integer(object, u"submittedPanels")),
            .message = json::text(object, u"message"),
            .outputMayHaveStarted = json::flag(object, u"outputMayHaveStarted"),
            .evidence = json::object(object, u"evidence")};
}

QJsonObject PanoramaStatus::toJson() const {
    return {{"state", stateNames[state]},
            {"completedCopies", completedCopies},
            {"submittedPanels", submittedPanels},
            {"message", message},
            {"outputMayHaveStarted", outputMayHaveStarted},
            {"evidence", evidence}};
}

// Counts stay as they were last told. Facts in more replace those of the same key, the others
// remain.
PanoramaStatus PanoramaStatus::brokenOff(const QString &reason, const QJsonObject &more) const {
    PanoramaStatus status = *this;
    status.state = outputMayHaveStarted ? Uncertain : Failed;
    status.message = reason;
    for (auto fact = more.begin(); fact != more.end(); ++fact)
        status.evidence[fact.key()] = *fact;
    return status;
}

DriverJobState jobStateOf(const PanoramaStatus &status, int panels, int copies) {
    const int confirmed = std::clamp(status.completedCopies, 0, copies), open = copies - confirmed;
    // In panels, not copies. With 2 copies of 3 panels, 1 copy completed and 5 panels submitted, 5
    // - 3 = 2 panels are in doubt, and at most the 3 of the open copy could be.
    int uncertain = std::clamp(status.submittedPanels - panels * confirmed, 0, panels * open);
    // An uncertain end with no panel told still leaves one unit in doubt, unless all copies are
    // confirmed.
    if (status.state == PanoramaStatus::Uncertain && uncertain == 0 && open > 0) uncertain = 1;
    DriverJobState state{.status = PrintJobStatus::Error,
                         .message = status.message,
                         .completedCopies = confirmed,
                         .uncertainUnits = uncertain};
    state.wasUnready = status.state == PanoramaStatus::Failed && confirmed == 0 && status.evidence["mayPass"] == true;
    if (!status.isOver()) state.status = PrintJobStatus::Printing;
    if (status.state == PanoramaStatus::Cancelled) state.status = PrintJobStatus::Cancelled;
    // Completed with copies still open keeps the Error set above.
    if (status.state == PanoramaStatus::Completed && open == 0) {
        state.status = PrintJobStatus::Done;
        state.message.clear();
    }
    return state;
}
