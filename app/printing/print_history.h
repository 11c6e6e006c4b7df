#pragma once

#include "printing/print_job.h"

#include <QHash>
#include <QJsonArray>
#include <QSet>
#include <array>
#include <vector>

// All print records with what is counted and looked up in them. A value: worker and GUI thread have one each and share
// the records.
class PrintHistory {
public:
    // Oldest first.
    const std::vector<PrintJobRef> &records() const { return records_; }

    // Nothing if there is none.
    PrintJobRef byKey(const QString &recordKey) const;
    // This machine's jobs by request key or copy group, newest first.
    std::vector<PrintJobRef> ofRequest(const QString &key) const;

    // By what people ask for, newest first. A photo is known by its photoKey(), a number may stand in several events.
    enum class Subject { Photo, Number, Session, Event };
    std::vector<PrintJobRef> of(Subject subject, const QString &key) const;
    PrintJobRef latestOf(Subject subject, const QString &key) const; // nothing if there is none

    // A record of a known key takes its place, a new one becomes the newest.
    void put(const PrintJobRef &job);
    // The same from a file. What can't be read is kept as it is, for somebody who can.
    void put(const QJsonValue &record, RecordedProfiles &profiles);

    // The operator has taken these out of the queue's list; the records stay.
    void dismiss(const QString &recordKey);
    bool isDismissed(const QString &recordKey) const { return dismissed_.contains(recordKey); }

    // Copies on paper, with those from before records were kept.
    int printedCopies(const QString &eventId) const { return baselines_.value(eventId) + printed_.value(eventId); }
    std::optional<int> baseline(const QString &eventId) const;

    QStringList events() const { return printed_.keys(); } // their ids

    const QSet<QString> &otherBooths() const { return otherBooths_; } // of the store, by their machines' ids

    // Records on the queue's list. Open ones are this machine's work: another one's may stay so for ever.
    int openJobs() const { return open_; }
    int doneJobs() const { return done_; }
    void setBaseline(const QString &eventId, int copies) { baselines_[eventId] = copies; }

    // Nothing if the file is damaged.
    static std::optional<PrintHistory> fromJson(const QByteArray &file);
    QByteArray toJson() const;

private:
    using Positions = QMultiHash<QString, size_t>;

    const Positions &positionsBy(Subject subject) const;
    std::vector<PrintJobRef> at(QList<size_t> positions) const;
    void index(size_t position);
    void count(const PrintJob &job, int sign);
    void countOnList(const PrintJob &job, int sign);

    std::vector<PrintJobRef> records_;
    QHash<QString, size_t> byKey_;
    Positions byRequest_;
    mutable std::array<std::optional<Positions>, 4> bySubject_; // each from the first question on
    QJsonArray unreadable_;
    QSet<QString> dismissed_;
    QHash<QString, int> baselines_, printed_; // by event
    QSet<QString> otherBooths_;
    int open_ = 0, done_ = 0;
};
