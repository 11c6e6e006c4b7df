#pragma once

#include "printing/print_job.h"

#include <QList>
#include <QObject>

enum class SessionStatus { Running, Completed, Cancelled, Error };

// One guest session in the booth's list of this run.
struct SessionRecord {
    QString id; // "PB" and the end of the time in ms
    QString title, templateName;
    SessionStatus status = SessionStatus::Running;
    QDateTime start, end;
    QString compositePath;
    int printedCopies = 0; // on paper
    bool operator==(const SessionRecord &) const = default;
};

// The guest sessions since the booth was started, newest first.
class SessionRecords : public QObject {
    Q_OBJECT

public:
    const QList<SessionRecord> &records() const { return records_; }

    QString begin(const QString &templateName); // the new record's id
    void setTemplate(const QString &id, const QString &name);
    void end(const QString &id, SessionStatus status);
    void setComposite(const QString &id, const QString &path);
    void countPrint(const PrintJob &job); // that has ended

signals:
    void changed();

private:
    void edit(const QString &id, const std::function<void(SessionRecord &)> &change);

    QList<SessionRecord> records_;
};
