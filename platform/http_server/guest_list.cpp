/*
 * Keeps a table of connected lines under one mutex and shuts down those that must go, without
 * closing them. A cut entry stays in the table, counted by cuts_, until leave() takes it out, so
 * the lines that still hold a place are entries_.size() - cuts_. ask() and wait() switch an entry
 * between answered and idle and restart its clock, by which enter() and cutIdle() choose whom to
 * cut.
 */
#include "platform/http_server/guest_list.h"

#include <sys/socket.h>
#include <tuple>

// Its thread finds out and closes it.
void GuestList::cut(int line, Entry &entry) {
    entry.isCut = true;
    ::shutdown(line, SHUT_RDWR);
}

bool GuestList::enter(int line, const Guest &guest) {
    const std::scoped_lock lock(mutex_);
    if (cuts_ >= places_) return false;
    if (entries_.size() - cuts_ >= places_) {
        // Who asks for nothing goes first, then who has been loading for longest.
        const auto rank = [](const auto &entry) {
            return std::tuple(entry.second.isCut, entry.second.isAnswered, entry.second.since);
        };
        // Uncut entries rank below cut ones, and here at least one is uncut, so nobody is cut
        // twice. With 2 places and 2 idle lines, a third cuts the older: 3 entries, 1 cut, 2
        // places held.
        const auto first = std::min_element(entries_.begin(), entries_.end(),
                                            [&](const auto &a, const auto &b) { return rank(a) < rank(b); });
        cut(first->first, first->second);
        ++cuts_;
    }
    entries_[line] = {guest};
    return true;
}

void GuestList::leave(int line) {
    const std::scoped_lock lock(mutex_);
    const auto entry = entries_.find(line);
    if (entry == entries_.end()) return;
    if (entry->second.isCut) --cuts_;
    entries_.erase(entry);
    left_.notify_all();
}

GuestList::Guest GuestList::ask(int line) {
    const std::scoped_lock lock(mutex_);
    Entry &entry = entries_[line];
    entry.isAnswered = true;
    entry.since = Clock::now();
    return entry.guest;
}

void GuestList::wait(int line) {
    const std::scoped_lock lock(mutex_);
    const auto entry = entries_.find(line);
    if (entry == entries_.end()) return;
    entry->second.isAnswered = false;
    entry->second.since = Clock::now();
}

void GuestList::cutIdle(std::chrono::seconds patience) {
    const std::scoped_lock lock(mutex_);
    const auto limit = Clock::now() - patience;
    for (auto &[line, entry] : entries_) {
        if (entry.isAnswered || entry.isCut || entry.since > limit) continue;
        cut(line, entry);
        ++cuts_;
    }
}

void GuestList::cutAll() {
    std::unique_lock lock(mutex_);
    for (auto &[line, entry] : entries_) {
        if (entry.isCut) continue;
        cut(line, entry);
        ++cuts_;
    }
    // The wait gives the mutex up, or no thread could get into leave().
    left_.wait(lock, [this] { return entries_.empty(); });
}
