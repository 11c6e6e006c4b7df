#pragma once

#include "platform/preferences/preferences_store.h"

// Whose customers an event's are: those of the store that was signed in when it was made or first served. When another
// store's people sign in on this booth, their server hears nothing of it, and changes nothing in it.
class EventOwners {
public:
    explicit EventOwners(PreferencesStore &preferences) : preferences_(preferences) {}

    // None: nobody was signed in so far, and it may become anybody's.
    std::optional<QString> storeOf(const QString &eventId) const { return preferences_.readText(keyOf(eventId)); }
    bool isOf(const QString &eventId, const QString &store) const { return storeOf(eventId).value_or(store) == store; }

    // Those that are nobody's become the store's. Throws if that can't be saved: then nobody may hear of them.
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
