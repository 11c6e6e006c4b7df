#pragma once

#include "base/ledger_file.h"
#include "photos/photo_number.h"

#include <QFuture>
#include <QHash>
#include <QMutex>

// All numbers that one scope (an event, or an event with one prefix) has given out.
struct NumberSequence {
    qint64 last = 0;                    // the highest ever given
    QHash<QString, PhotoNumber> issued; // by the hash of what they were given for
    QHash<QString, QString> taken;      // number → its id; empty if only a file name is known
    bool hasEarlierNumbers = false;     // those of the booth's first releases, which lie in another file

    void add(const QString &key, const PhotoNumber &number);
};
using NumberSequences = QHash<QString, NumberSequence>;

// A picture brings a number that can't be its own here. The operator has to look at it.
struct PhotoNumberConflict : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Gives each photo its number: the same for the same source, never twice, counting up, over restarts and between
// processes. Blocks: call it in a worker; any thread may.
class PhotoNumberAllocator {
public:
    // Where the file of numbers is missing or damaged, what the photos below these folders have is taken as given out.
    PhotoNumberAllocator(const QString &folder, std::function<QStringList()> photoRoots);
    ~PhotoNumberAllocator();
    Q_DISABLE_COPY(PhotoNumberAllocator)

    // Reads the file ahead of the first photo, which would wait for it: after years that takes seconds. A damaged or
    // missing one is left to that photo, since at the start not all disks may be there.
    void readAhead();

    struct Request {
        QString source = {}; // what the number is for; empty: something new
        QString eventId = {};
        QString prefix = {};
        QString scope = {};                       // empty: the event itself
        std::optional<PhotoNumber> existing = {}; // the photo has one, to be confirmed
        QString extraKey = {};                    // also finds the number again
        QString wishedDigits = {};                // taken if they are free
    };
    // Throws with a message for the operator.
    PhotoNumber allocate(const Request &request);

    static QString scopeOf(const QString &eventId, const QString &prefix) { return "source:" + eventId + ":" + prefix; }
    static QString keyOf(const QString &source);

private:
    void fold();

    QString folder_;
    QMutex mutex_;
    LedgerFile<NumberSequences> ledger_;
    bool isUsed_ = false;
    QFuture<void> folding_;
};
