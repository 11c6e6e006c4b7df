#pragma once

#include "platform/preferences/preferences_store.h"

// Whose customers an event's are: those of the store with which it was first shared. When another store's people sign
// in on this booth, their server hears nothing of it, and changes nothing in it.
class EventOwners {
public:
    explicit EventOwners(PreferencesStore &preferences) : preferences_(preferences) {}

    // None: it was never shared, and may become anybody's.
    std::optional<QString> storeOf(const QString &eventId) const { return preferences_.readText(keyOf(eventId)); }
    bool isOf(const QString &eventId, const QString &store) const { return storeOf(eventId).value_or(store) == store; }

    // Those that were never shared become the store's. Throws if that can't be saved: then nobody may hear of them.
    QCoro::Task<> claim(QStringList eventIds, QString store) {
        PreferencesStore::Changes changes;
        for (const QString &id : eventIds)
            if (!preferences_.contains(keyOf(id))) changes[keyOf(id)] = store;
        if (changes.isEmpty()) co_return;
        const bool isSaved = co_await preferences_.writeAll(changes);
        if (!isSaved) throw Problem("活动保存失败，请检查磁盘空间", "not_saved");
    }

private:
    static QString keyOf(const QString &eventId) { return "event_store/" + eventId; }

    PreferencesStore &preferences_;
};
