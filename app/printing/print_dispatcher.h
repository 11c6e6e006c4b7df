#pragma once

#include <QDateTime>
#include <QHash>
#include <QSet>
#include <QStringList>
#include <functional>
#include <optional>

// Decides which waiting job goes next, and to which printer. Each printer has at most two jobs and gets them in the
// order of their orders; it never waits for another printer. Printers are named by their key.
class PrintDispatcher {
public:
    using Start = std::function<void(const QString &job, const QString &printer)>;
    explicit PrintDispatcher(Start start) : start_(std::move(start)) {}

    void enqueue(const QString &job, const QStringList &printers, const QDateTime &orderedAt);
    void setPrinters(const QString &job, const QStringList &printers);
    bool remove(const QString &job); // false if it is not waiting
    void finish(const QString &job); // its printer has a free place again

    // Printers that can print now. Nothing starts before they are known.
    void setAvailable(const QSet<QString> &printers);

    // While a job's fate is unknown its printer gets no other.
    void block(const QString &printer) { blocked_.insert(printer); }
    void unblock(const QString &printer);
    const QSet<QString> &blocked() const { return blocked_; }

    bool isWaiting(const QString &job) const;
    QStringList waiting() const; // in order

private:
    struct Entry {
        QString job;
        QStringList printers;
        QDateTime orderedAt;
    };

    void startWhatCan();
    std::optional<QString> choose(const Entry &entry, const QSet<QString> &taken) const;

    Start start_;
    std::vector<Entry> waiting_;
    QHash<QString, QString> running_; // job to printer
    QHash<QString, int> load_;        // jobs on a printer
    QHash<QStringList, QString> lastOfList_;
    QSet<QString> available_, blocked_;
    bool starting_ = false, again_ = false;
};
