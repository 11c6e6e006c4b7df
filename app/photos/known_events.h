#pragma once

#include <QCoroTask>
#include <QStringList>
#include <optional>

// What photos must know of the events that they belong to. Whoever keeps the events answers.
class KnownEvents {
public:
    virtual ~KnownEvents() = default;

    virtual QCoro::Task<> load() = 0; // before it the others know of no event
    virtual bool isDeleted(const QString &eventId) const = 0;

    // Where the event wants its finished prints; empty: nowhere. Nothing if there is no such event.
    virtual std::optional<QString> compositeFolderOf(const QString &eventId) const = 0;
    virtual QStringList compositeFolders() const = 0; // of all events

    // What follows the event's name in that of its folder. Another booth of the store has one as well, and people copy
    // both onto one disk.
    virtual QString folderMarkOf(const QString &eventId) const = 0;
};
