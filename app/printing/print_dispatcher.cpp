/*
 * Keeps the waiting jobs sorted by rank, then by the time of their order, and gives each to start_
 * once one of its printers has room. Calls that may let a job start end in startWhatCan(), which
 * alone moves jobs from waiting_ to running_. load_ counts the places that running_ holds at each
 * printer, so the two must change together. start_ may call back into the dispatcher.
 */
#include "printing/print_dispatcher.h"

#include <algorithm>
#include <tuple>

void PrintDispatcher::enqueue(const QString &job, const Claim &claim) {
    // Only what is strictly later counts, so jobs of the same rank and time keep the order in
    // which they came.
    const auto isLater = [&](const Entry &entry) {
        return std::tie(entry.claim.rank, entry.claim.orderedAt) > std::tie(claim.rank, claim.orderedAt);
    };
    waiting_.insert(std::find_if(waiting_.begin(), waiting_.end(), isLater), {job, claim});
    startWhatCan();
}

void PrintDispatcher::setPrinters(const QString &job, const QStringList &printers) {
    for (Entry &entry : waiting_)
        if (entry.job == job) entry.claim.printers = printers;
    startWhatCan();
}

std::vector<PrintDispatcher::Entry>::iterator PrintDispatcher::find(const QString &job) {
    return std::find_if(waiting_.begin(), waiting_.end(), [&](const Entry &one) { return one.job == job; });
}

bool PrintDispatcher::moveToFront(const QString &job) {
    const auto entry = find(job);
    if (entry == waiting_.end()) return false;
    // Ranks go -1, -2 and so on, so the job moved last stands first, and takeBack() returns it
    // ahead of ordinary ones.
    entry->claim.rank = --frontRank_;
    std::rotate(waiting_.begin(), entry, entry + 1);
    startWhatCan();
    return true;
}

// Behind what waits now; what is ordered later comes after it.
bool PrintDispatcher::moveToBack(const QString &job) {
    const auto entry = find(job);
    if (entry == waiting_.end()) return false;
    // Rank 0 undoes an earlier move to the front. The latest time of all that wait keeps the list
    // sorted, which enqueue() relies on.
    entry->claim.rank = 0;
    for (const Entry &other : waiting_)
        entry->claim.orderedAt = std::max(entry->claim.orderedAt, other.claim.orderedAt);
    std::rotate(entry, entry + 1, waiting_.end());
    startWhatCan();
    return true;
}

bool PrintDispatcher::remove(const QString &job) {
    const bool removed = std::erase_if(waiting_, [&](const Entry &entry) { return entry.job == job; }) > 0;
    // The removed job may have kept printers from those behind it.
    startWhatCan();
    return removed;
}

void PrintDispatcher::finish(const QString &job) {
    const Started started = running_.take(job);
    // For an unknown job take() gives an entry whose printer is null, and no count changes.
    if (!started.printer.isNull()) load_[started.printer] -= started.claim.places;
    startWhatCan();
}

void PrintDispatcher::takeBack(const QString &job) {
    const Started started = running_.take(job);
    load_[started.printer] -= started.claim.places;
    // It may start again at once, even at the same printer, unless that one was blocked or made
    // unavailable before.
    enqueue(job, started.claim);
}

bool PrintDispatcher::occupy(const QString &name, const QString &printer) {
    if (load_.value(printer) > 0) return false;
    // The name shares running_ with the jobs, so it must differ from theirs.
    running_[name] = {printer, {.printers = {printer}, .orderedAt = {}, .places = placesOfPrinter}};
    load_[printer] = placesOfPrinter;
    return true;
}

void PrintDispatcher::setAvailable(const QSet<QString> &printers) {
    available_ = printers;
    startWhatCan();
}

void PrintDispatcher::unblock(const QString &printer) {
    blocked_.remove(printer);
    startWhatCan();
}

void PrintDispatcher::setTakesWhole(const QString &printer, bool takes) {
    if (takes)
        closedToWhole_.remove(printer);
    else
        closedToWhole_.insert(printer);
    startWhatCan();
}

bool PrintDispatcher::isWaiting(const QString &job) const {
    return std::any_of(waiting_.begin(), waiting_.end(), [&](const Entry &entry) { return entry.job == job; });
}

QStringList PrintDispatcher::waiting() const {
    QStringList jobs;
    for (const Entry &entry : waiting_)
        jobs << entry.job;
    return jobs;
}

void PrintDispatcher::startWhatCan() {
    // A call from within start_ only sets this, and the outer loop then makes another pass instead
    // of nesting.
    again_ = true;
    if (starting_) return; // a started job came back at once
    starting_ = true;
    while (std::exchange(again_, false)) {
        QSet<QString> taken; // an earlier job waits for these
        for (auto entry = waiting_.begin(); entry != waiting_.end(); ++entry) {
            const auto printer = choose(*entry, taken);
            if (!printer) {
                // A job for both places can't start while one is taken. Without this, later jobs
                // for one place could keep filling the printer and it would never get its turn.
                for (const QString &wanted : entry->claim.printers)
                    if (!isClosed(entry->claim, wanted)) taken << wanted;
                continue;
            }
            const auto [job, claim] = *entry;
            waiting_.erase(entry);
            // All is noted before start_, which may call finish() or takeBack() at once. It may
            // also change waiting_, so the next pass begins anew from the front.
            lastOfList_[claim.printers] = *printer;
            running_[job] = {*printer, claim};
            load_[*printer] += claim.places;
            again_ = true;
            start_(job, *printer);
            break;
        }
    }
    starting_ = false;
}

// The least busy printer; among equals the one after the last used, so that all get their turn.
std::optional<QString> PrintDispatcher::choose(const Entry &entry, const QSet<QString> &taken) const {
    const Claim &claim = entry.claim;
    const qsizetype count = claim.printers.size();
    // With A, B, C and B used last, the search goes C, A, B. If none was used yet, indexOf() gives
    // -1 and it begins at A.
    const qsizetype first = claim.printers.indexOf(lastOfList_.value(claim.printers)) + 1;
    std::optional<QString> chosen;
    for (qsizetype i = 0; i < count; ++i) {
        const QString &printer = claim.printers[(first + i) % count];
        const bool free = available_.contains(printer) && !blocked_.contains(printer) && !taken.contains(printer) &&
                          !isClosed(claim, printer) && load_.value(printer) + claim.places <= placesOfPrinter;
        if (free && (!chosen || load_.value(printer) < load_.value(*chosen))) chosen = printer;
    }
    return chosen;
}
