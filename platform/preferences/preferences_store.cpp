/*
 * Answers reads from a map in memory and passes changes on to the database. A write first waits
 * for loading, then changes the map at once, so readers see the new value before the disk has
 * confirmed it. If the disk refuses, the old values return.
 */
#include "platform/preferences/preferences_store.h"

#include "platform/preferences/preferences_database.h"

PreferencesStore::PreferencesStore(QString file) : database_(std::make_unique<PreferencesDatabase>(std::move(file))) {}
PreferencesStore::~PreferencesStore() = default;

QCoro::Task<> PreferencesStore::load() {
    return loading_.run([this] { return loadNow(); });
}

QCoro::Task<> PreferencesStore::loadNow() {
    const QFuture<PreferencesDatabase::Content> opening = database_->open();
    const PreferencesDatabase::Content content = co_await opening;
    values_ = content.values;
    damagedFile_ = content.damagedFile;
    problem_ = content.problem;
}

QCoro::Task<bool> PreferencesStore::writeAll(Changes changes) {
    co_await load(); // it would put the old values back
    Changes before;
    for (auto change = changes.begin(); change != changes.end(); ++change) {
        const auto old = values_.find(change.key());
        // No value means that the key was absent, so undoing removes it again.
        before[change.key()] = old == values_.end() ? std::nullopt : std::optional(*old);
    }
    apply(changes);
    const QFuture<bool> writing = database_->write(changes);
    const bool written = co_await writing;
    if (!written) {
        // Later writes to the same keys stand; only what is still ours goes back.
        for (auto change = changes.begin(); change != changes.end(); ++change) {
            // Say "old" became "new" here and "newer" by a later write: if this one is refused,
            // "newer" differs from "new", so the key is dropped from `before` and "newer" stays.
            const auto now = values_.find(change.key());
            if ((now == values_.end() ? std::nullopt : std::optional(*now)) != change.value())
                before.remove(change.key());
        }
        apply(before);
    }
    co_return written;
}

void PreferencesStore::apply(const Changes &changes) {
    for (auto change = changes.begin(); change != changes.end(); ++change)
        if (change.value())
            values_[change.key()] = *change.value();
        else
            values_.remove(change.key());
}
