#pragma once

#include "printing/printer_service.h"

#include <QAbstractListModel>

// The rows of one tab of the queue. A change of one job leaves the others, and the place to which the list is scrolled.
class PrintJobList : public QAbstractListModel {
    Q_OBJECT

public:
    enum Role {
        JobId = Qt::UserRole,
        RecordKey,
        Title,
        Assignment,
        Details,
        Message,
        Status,
        Good,
        Thumbnail,
        CanCancel,
        Reprint,
        CanReprint
    };

    explicit PrintJobList(PrinterService &service) : service_(service) {}

    void show(std::vector<PrintJobRef> jobs);

    // A job whose reprint is being ordered takes no second press.
    void setOrdering(const QString &recordKey, bool ordering);

    int rowCount(const QModelIndex & = {}) const override { return int(jobs_.size()); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

private:
    PrinterService &service_;
    std::vector<PrintJobRef> jobs_;
    QSet<QString> ordering_; // record keys
};

QString jobStatusLabel(const PrintJob &job); // the key of its text
QString printerAssignmentLabel(const PrintJob &job, const QList<PrinterInfo> &printers);
