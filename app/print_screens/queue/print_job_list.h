#pragma once

#include "print_screens/print_desk.h"

#include <QAbstractListModel>

// The rows of one tab of the queue. A change of one job leaves the others, and the place to which the list is scrolled.
class PrintJobList : public QAbstractListModel {
    Q_OBJECT

public:
    enum Role {
        RecordKey = Qt::UserRole,
        Title,
        Assignment,
        Details,
        Message,
        Status,
        Good,
        Thumbnail,
        Ticked,
        Selected
    };

    // What the operator has marked, by record key.
    struct Marks {
        QSet<QString> ticked;
        QString selected;

        bool operator==(const Marks &) const = default;
    };

    explicit PrintJobList(const PrintDesk &desk) : desk_(desk) {}

    void show(std::vector<PrintJobRef> jobs);

    void setMarks(const Marks &marks);

    int rowCount(const QModelIndex & = {}) const override { return int(jobs_.size()); }
    QVariant data(const QModelIndex &index, int role) const override;
    QHash<int, QByteArray> roleNames() const override;

private:
    const PrintDesk desk_;
    std::vector<PrintJobRef> jobs_;
    Marks marks_;
};

QString jobStatusLabel(const PrintJob &job); // the key of its text
QString printerAssignmentLabel(const PrintJob &job, const PrintDesk &desk);
