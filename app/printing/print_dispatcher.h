#pragma once

#include <QDateTime>
#include <QHash>
#include <QSet>
#include <QStringList>
#include <functional>
#include <optional>

// Decides which waiting job goes next, and to which printer. Each printer has two places and fills them in the order of
// the orders; it never waits for another printer. Printers are named by their key.
class PrintDispatcher {
public:
    static constexpr int placesOfPrinter = 2; // the next job is ready when one ends

    struct Claim {
        QStringList printers; // each of them may print it
        QDateTime orderedAt;
        int places = 1; // with all places of its printer a job is alone there until its end
        int rank = 0;   // the lowest goes first, whenever it was ordered
    };

    using Start = std::function<void(const QString &job, const QString &printer)>;
    explicit PrintDispatcher(Start start) : start_(std::move(start)) {}

    void enqueue(const QString &job, const Claim &claim);
    void setPrinters(const QString &job, const QStringList &printers);
    bool moveToFront(const QString &job); // of all that wait; false if it is not waiting, as for the next two
    bool moveToBack(const QString &job);
    bool remove(const QString &job);
    void finish(const QString &job);   // its places are free again
    void takeBack(const QString &job); // its printer did not want it: it waits again, where it stood

    // An idle printer's places for something that is no print, until finish(). A blocked one's too. False if it has
    // work.
    bool occupy(const QString &name, const QString &printer);

    // Printers that can print now. Nothing starts before they are known.
    void setAvailable(const QSet<QString> &printers);

    // While a job's fate is unknown its printer gets no other.
    void block(const QString &printer) { blocked_.insert(printer); }
    void unblock(const QString &printer);

    // A printer may have no room for jobs that want it for themselves. Others pass them meanwhile.
    void setTakesWhole(const QString &printer, bool takes);

    int jobsAt(const QString &printer) const { return load_.value(printer); }

    bool isWaiting(const QString &job) const;
    QStringList waiting() const; // in order

private:
    struct Entry {
        QString job;
        Claim claim;
    };
    struct Started {
        QString printer;
        Claim claim;
    };

    std::vector<Entry>::iterator find(const QString &job);
    void startWhatCan();
    bool isClosed(const Claim &claim, const QString &printer) const {
        return claim.places == placesOfPrinter && closedToWhole_.contains(printer);
    }
    std::optional<QString> choose(const Entry &entry, const QSet<QString> &taken) const;

    Start start_;
    std::vector<Entry> waiting_;
    QHash<QString, Started> running_; // by job
    QHash<QString, int> load_;        // places taken on a printer
    QHash<QStringList, QString> lastOfList_;
    QSet<QString> available_, blocked_, closedToWhole_;
    int frontRank_ = 0;
    bool starting_ = false, again_ = false;
};
