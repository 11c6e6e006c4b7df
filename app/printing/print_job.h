#pragma once

#include "printing/printer_profile.h"

#include <memory>

// Who wanted a print. Orders and records tell it by their `sessionRef`.
enum class PrintOrigin { Guest, Photographer, Import, TestPage, Other };
PrintOrigin originOf(const QString &sessionRef);
inline const QString testPageRef = "TEST-PAGE";

enum class PrintJobStatus { Queued, Printing, Done, Unprinted, Cancelled, Error };

// Reads the profiles of records. Neighbours mostly have the same one, which is then read and kept once.
class RecordedProfiles {
public:
    std::shared_ptr<const PrinterProfile> read(const QJsonObject &object);

private:
    QJsonObject object_;
    std::shared_ptr<const PrinterProfile> last_;
};

// One print of one photo: a row of the queue while it waits and prints, and afterwards the record from which it is
// counted and printed again.
struct PrintJob {
    QString id;       // the booth's own number until a driver takes the job, then the driver's
    QString recordId; // the same on every machine and for ever
    QString photoId, photoNumber;
    QString photoFile;  // the print in its event, where its copies are counted; empty: none, or not stored yet
    QString reprintOf;  // record key
    QString requestKey; // a second order with the same key is no new job; of a reprint the record whose place it takes
    QString copyGroupId;
    int copyIndex = 1, copyTotal = 1;
    std::optional<bool> assignmentConfirmed; // unknown in old records
    int auditVersion = 1;
    bool remote = false; // printed by another machine
    QString sourceMachineId;
    QString printerId, printerName;
    QString title, sessionRef, templateName;
    QString templateId; // older records lack it
    int copies = 1;
    PrintJobStatus status = PrintJobStatus::Done;
    QString priority = "normal";
    QDateTime createdAt, finishedAt;
    QString previewAsset, srcAsset, inputAsset, documentAsset, documentSha256; // file names in the history's folders
    QString eventId, eventName;
    QString profileId;
    std::shared_ptr<const PrinterProfile> submittedProfile;
    int pageProgress = 0, pageTotal = 1;
    std::optional<int> completedCopies;
    int paperUncertainUnits = 0;
    bool awaitingDispatch = false; // no printer has it yet
    bool paperAttempted = false;   // a driver has taken it
    QString outputMessage;
    QStringList sourceRefs; // the capture tasks it was made from; not stored

    // Nothing if the record cannot be read.
    static std::optional<PrintJob> fromJson(const QJsonObject &object, RecordedProfiles &profiles);
    static std::optional<PrintJob> fromJson(const QJsonObject &object);
    QJsonObject toJson() const;

    bool isOver() const { return status != PrintJobStatus::Queued && status != PrintJobStatus::Printing; }
    bool hasFailed() const { return status == PrintJobStatus::Unprinted || status == PrintJobStatus::Error; }
};

using PrintJobRef = std::shared_ptr<const PrintJob>; // a change makes a new record, so everybody may hold one

// What matches records across lists, files and machines.
QString recordKey(const PrintJob &job);

// What all prints of one photo have in common.
QString photoKey(const PrintJob &job);

QString numberText(const PrintJob &job); // as people read it

QString effectivePrinterId(const PrintJob &job);
int completedCount(const PrintJob &job); // copies that are known to be on paper

// Whether it ended with sheets that may lie half printed, so that its printer waits until somebody has looked.
bool leavesDoubt(const PrintJob &job);

// What a record becomes when the booth ended before it did. Nothing prints by itself again, so the operator must see
// what may be missing. Nothing if the record needs no repair.
std::optional<PrintJob> repairedAfterRestart(const PrintJob &job, const QDateTime &now);
