#pragma once

#include "printing/print_job.h"

#include <QAbstractListModel>

// The rows of one tab of the queue. A change of one job leaves the others, and the place to which the list is scrolled.
class PrintJobList : public QAbstractListModel {
    Q_OBJECT

public:
    enum Role { JobId = Qt::UserRole, Title, Assignment, Details, Message, Status, Good, Thumbnail, CanCancel };

    // Where a thumbnail lies, by its name in the record.
    explicit PrintJobList(std::function<QString(const QString &)> thumbnailPath)
        : thumbnailPath_(std::move(thumbnailPath)) {}

    void show(std::vector<PrintJobRef> jobs);

    int rowCount(const QModelIndex & = {}) const override { return int(jobs_.size()); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

private:
    std::function<QString(const QString &)> thumbnailPath_;
    std::vector<PrintJobRef> jobs_;
};

QString jobStatusLabel(const PrintJob &job);
QString printerAssignmentLabel(const PrintJob &job);
