#include "printing/print_dispatcher.h"

#include <algorithm>

namespace {
constexpr int placesOfPrinter = 2; // the next job is ready when one ends
}

void PrintDispatcher::enqueue(const QString &job, const QStringList &printers, const QDateTime &orderedAt) {
    const auto later = [&](const Entry &entry) { return entry.orderedAt > orderedAt; };
    waiting_.insert(std::find_if(waiting_.begin(), waiting_.end(), later), {job, printers, orderedAt});
    startWhatCan();
}

void PrintDispatcher::setPrinters(const QString &job, const QStringList &printers) {
    for (Entry &entry : waiting_)
        if (entry.job == job) entry.printers = printers;
    startWhatCan();
}

bool PrintDispatcher::remove(const QString &job) {
    const bool removed = std::erase_if(waiting_, [&](const Entry &entry) { return entry.job == job; }) > 0;
    startWhatCan();
    return removed;
}

void PrintDispatcher::finish(const QString &job) {
    const QString printer = running_.take(job);
    if (!printer.isNull()) --load_[printer];
    startWhatCan();
}

void PrintDispatcher::setAvailable(const QSet<QString> &printers) {
    available_ = printers;
    startWhatCan();
}

void PrintDispatcher::unblock(const QString &printer) {
    blocked_.remove(printer);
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
    again_ = true;
    if (starting_) return; // a started job came back at once
    starting_ = true;
    while (std::exchange(again_, false)) {
        QSet<QString> taken; // an earlier job waits for these
        for (auto entry = waiting_.begin(); entry != waiting_.end(); ++entry) {
            const auto printer = choose(*entry, taken);
            if (!printer) {
                taken += QSet<QString>(entry->printers.begin(), entry->printers.end());
                continue;
            }
            const QString job = entry->job;
            lastOfList_[entry->printers] = *printer;
            waiting_.erase(entry);
            running_[job] = *printer;
            ++load_[*printer];
            again_ = true;
            start_(job, *printer);
            break;
        }
    }
    starting_ = false;
}

// The least busy printer; among equals the one after the last used, so that all get their turn.
std::optional<QString> PrintDispatcher::choose(const Entry &entry, const QSet<QString> &taken) const {
    const qsizetype count = entry.printers.size();
    const qsizetype first = entry.printers.indexOf(lastOfList_.value(entry.printers)) + 1;
    std::optional<QString> chosen;
    for (qsizetype i = 0; i < count; ++i) {
        const QString &printer = entry.printers[(first + i) % count];
        const bool free = available_.contains(printer) && !blocked_.contains(printer) && !taken.contains(printer) &&
                          load_.value(printer) < placesOfPrinter;
        if (free && (!chosen || load_.value(printer) < load_.value(*chosen))) chosen = printer;
    }
    return chosen;
}
