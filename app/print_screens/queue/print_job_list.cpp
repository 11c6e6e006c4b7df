/*
 * Turns print jobs into list rows and short label texts. show() replaces the jobs by removing and
 * inserting only the stretch that differs, then announces the rows whose record is new. Ticks and
 * selection are kept apart in marks_, so marking a job does not touch the rows, and data() works
 * out each text when it is asked for.
 */
#include "print_screens/queue/print_job_list.h"

#include <QFile>
#include <QUrl>

QString jobStatusLabel(const PrintJob &job) {
    switch (job.status) {
    case PrintJobStatus::Done:
        return "print_status_done";
    case PrintJobStatus::Unprinted:
        return "print_status_unprinted";
    case PrintJobStatus::Printing:
        return "print_status_printing";
    case PrintJobStatus::Error:
        return "print_status_error";
    case PrintJobStatus::Cancelled:
        return "print_status_cancelled";
    default:
        return "print_status_waiting";
    }
}

QString printerAssignmentLabel(const PrintJob &job, const PrintDesk &desk) {
    QStringList label{desk.printerOf(job)};
    // Without a confirmed, named printer the placeholder replaces the label and the profile is
    // left out, but the copy number may still follow.
    if (job.assignmentConfirmed == false || label.first().isEmpty()) {
        label = {desk.text("job_no_printer")};
    } else {
        // The profile as it was submitted goes before the bare id.
        const QString settings = job.submittedProfile ? job.submittedProfile->displayName : job.profileId;
        if (!settings.isEmpty()) label << desk.text("job_profile", {{"profile", settings}});
    }
    if (job.copyTotal > 1) label << desk.text("job_copy", {{"copy", job.copyIndex}, {"total", job.copyTotal}});
    return label.join(" · ");
}

// Narrows the change from both ends. From A B C D to A X C D, first is 1 and behind is 2, so only
// row 1 is removed and X is inserted there.
void PrintJobList::show(std::vector<PrintJobRef> jobs) {
    // Two records with one key are the same row, even if the job has been replaced by a newer
    // object; comparing the pointers first saves building the keys.
    const auto same = [](const PrintJobRef &one, const PrintJobRef &other) {
        return one == other || recordKey(*one) == recordKey(*other);
    };
    const auto [before, after] = std::mismatch(jobs_.begin(), jobs_.end(), jobs.begin(), jobs.end(), same);
    const int first = int(before - jobs_.begin());
    int behind = 0; // equal rows after the changed ones
    // Limits the backward search to what the forward one left over, so no row is counted twice.
    // From A A to A, first is 1 and nothing is left, so just row 1 goes.
    const int shorter = int(std::min(jobs_.size(), jobs.size())) - first;
    while (behind < shorter && same(*(jobs_.rbegin() + behind), *(jobs.rbegin() + behind)))
        ++behind;

    // Both are inclusive, as Qt's begin calls expect, and lie before first when there is nothing
    // to remove or add.
    const int lastRemoved = int(jobs_.size()) - behind - 1, lastAdded = int(jobs.size()) - behind - 1;
    if (lastRemoved >= first) {
        beginRemoveRows({}, first, lastRemoved);
        jobs_.erase(jobs_.begin() + first, jobs_.begin() + lastRemoved + 1);
        endRemoveRows();
    }
    if (lastAdded >= first) {
        beginInsertRows({}, first, lastAdded);
        jobs_.insert(jobs_.begin() + first, jobs.begin() + first, jobs.begin() + lastAdded + 1);
        endInsertRows();
    }
    // Both lists now have the same keys in the same order, so a replaced record needs only
    // dataChanged, and its row stays in place.
    for (int row = 0; row < int(jobs.size()); ++row) {
        const PrintJobRef &job = jobs[size_t(row)];
        if (std::exchange(jobs_[size_t(row)], job) != job) emit dataChanged(index(row), index(row));
    }
}

void PrintJobList::setMarks(const Marks &marks) {
    if (marks == marks_) return;
    marks_ = marks;
    // Which rows differ is not worked out; naming the two roles keeps views from reading the other
    // data again.
    if (!jobs_.empty()) emit dataChanged(index(0), index(rowCount() - 1), {Ticked, Selected});
}

QVariant PrintJobList::data(const QModelIndex &index, int role) const {
    const PrintJob &job = *jobs_[size_t(index.row())];
    switch (role) {
    case RecordKey:
        return recordKey(job);
    case Title:
        return job.title;
    case Assignment:
        if (job.status == PrintJobStatus::Done) return QString();
        // Of one that waited when the booth ended, what is known is more than where it would have printed.
        return job.status == PrintJobStatus::Unprinted && job.submittedProfile ? job.outputMessage
                                                                               : printerAssignmentLabel(job, desk_);
    // A job without a finishing time shows when it was created.
    case Details: {
        const QDateTime time = (job.finishedAt.isValid() ? job.finishedAt : job.createdAt).toLocalTime();
        return desk_.numberOf(job) + " · " + time.toString("M/d HH:mm");
    }
    case Message:
        return job.outputMessage;
    case Status:
        return jobStatusLabel(job);
    case Good:
        return job.status == PrintJobStatus::Done;
    case Thumbnail: {
        const PrintHistoryStore &history = desk_.service.history();
        // The small preview is preferred and the source picture stands in for it; if neither file
        // exists, the URL is empty.
        for (const QString &path : {history.thumbnailPath(job.previewAsset), history.sourcePath(job.srcAsset)})
            if (!path.isEmpty() && QFile::exists(path)) return QUrl::fromLocalFile(path);
        return QUrl();
    }
    case Ticked:
        return marks_.ticked.contains(recordKey(job));
    case Selected:
        return marks_.selected == recordKey(job);
    default:
        return {};
    }
}

QHash<int, QByteArray> PrintJobList::roleNames() const {
    return {{RecordKey, "recordKey"}, {Title, "title"},         {Assignment, "assignment"},
            {Details, "details"},     {Message, "message"},     {Status, "status"},
            {Good, "good"},           {Thumbnail, "thumbnail"}, {Ticked, "ticked"},
            {Selected, "selected"}};
}
