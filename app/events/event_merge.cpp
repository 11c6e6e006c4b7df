/*
 * Decides which word counts when two booths know the same event. A shared event is laid over this
 * booth's own copy; if that copy has no entry in `changed`, the newer one wins whole, else
 * joined() settles the status and the rest apart. Deletions are weighed after that, against the
 * times that the merged events have by then.
 */
#include "events/event_merge.h"

#include "base/json.h"

#include <QCryptographicHash>
#include <QRegularExpression>

namespace {

// It will be part of paths and addresses.
bool isSafeId(const QString &id) {
    static const QRegularExpression form("\\A[A-Za-z0-9_-]{1,96}\\z");
    return form.match(id).hasMatch();
}

// What travels, in a form that is the same on every booth, also on those with an earlier release.
QByteArray sharedPart(const Event &event) {
    // Filling an empty event from the cloud form drops all that doesn't travel. The fixed dates
    // keep whatever stays unfilled alike on every booth.
    Event bare;
    bare.id = event.id;
    bare.date = bare.createdAt = QDateTime::fromMSecsSinceEpoch(0);
    Event shared = withCloudJson(bare, toCloudJson(event)).value_or(bare);
    shared.statusAt.reset();
    return json::compact(toCloudJson(shared));
}

// Of equal times the greater bytes win, so two booths that compare the same pair the other way
// round choose the same event. Of two identical events neither is newer.
bool isNewer(const Event &event, const Event &present) {
    const qint64 time = event.updatedAt.value_or(0), before = present.updatedAt.value_or(0);
    if (time != before || event == present) return time > before;
    return sharedPart(event) > sharedPart(present);
}

// Whose status counts: the one that was said last, also where an event is started again that the other booth ended.
const Event &lastStatus(const Event &newer, const Event &older, const KnownElsewhere &known) {
    if (newer.statusAt && older.statusAt) return *newer.statusAt >= *older.statusAt ? newer : older;
    return newer.status != known.status ? newer : older;
}

// `present` was changed here since the others had it like `known`, and they have another word since.
Event joined(const Event &present, const Event &theirs, const KnownElsewhere &known) {
    const bool areTheirsNewer = isNewer(theirs, present);
    const Event &newer = areTheirsNewer ? theirs : present, &older = areTheirsNewer ? present : theirs;
    // Say the others knew time 100 and upcoming, it was edited here at 200, without a statusAt,
    // and started there at 150. The newer one differs from the known digest, so its content stays;
    // its status is still the known one, so the start counts. Neither side has this mix, so it
    // gets 201.
    const bool isEdited = knownElsewhere(newer).rest != known.rest;
    const Event &last = lastStatus(newer, older, known);
    Event result = isEdited ? newer : older;
    result.status = last.status;
    result.statusAt = last.statusAt;
    result.updatedAt = newer.updatedAt;
    for (const Event *one : {&present, &theirs})
        if (knownElsewhere(result) == knownElsewhere(*one) && result.statusAt == one->statusAt) return *one;
    result.updatedAt = newer.updatedAt.value_or(0) + 1; // nobody has said that yet
    return result;
}

} // namespace

KnownElsewhere knownElsewhere(const Event &event) {
    Event rest = event;
    rest.status = EventStatus::Upcoming;
    rest.updatedAt.reset();
    return {event.updatedAt.value_or(0), event.status,
            QCryptographicHash::hash(sharedPart(rest), QCryptographicHash::Sha1).toHex()};
}

EventList mergeEvents(EventList own, const SharedEvents &others) {
    // The row numbers hold because the loop over the shared events appends but removes nothing.
    QHash<QString, qsizetype> rows;
    for (const Event &event : own.events)
        rows.insert(event.id, rows.size());
    for (const QJsonObject &object : others.events) {
        const QString id = object["eventId"].toString();
        if (!isSafeId(id)) continue;
        const auto row = rows.constFind(id);
        const auto event = withCloudJson(row == rows.constEnd() ? Event() : own.events[*row], object);
        if (!event) continue;
        if (row == rows.constEnd()) {
            rows.insert(id, own.events.size());
            own.events << *event;
            continue;
        }
        Event &present = own.events[*row];
        const auto known = own.changed.find(id);
        if (known == own.changed.end()) {
            if (isNewer(*event, present)) present = *event;
        } else if (event->updatedAt.value_or(0) > known->time) {
            // If the result is just what they have, the entry goes. Else it holds their latest
            // word, and the mix has yet to be told.
            present = joined(present, *event, *known);
            *known = knownElsewhere(*event);
            if (*known == knownElsewhere(present)) own.changed.erase(known);
        }
    }
    for (auto mark = others.deleted.begin(); mark != others.deleted.end(); ++mark)
        if (isSafeId(mark.key())) own.deleted[mark.key()] = std::max(own.deleted.value(mark.key(), *mark), *mark);

    // A mark of 500 removes an event last changed at 500 or before. One changed at 501 stays and
    // loses its mark below.
    own.events.removeIf([&](const Event &event) {
        const auto mark = own.deleted.constFind(event.id);
        return mark != own.deleted.constEnd() && *mark >= event.updatedAt.value_or(0);
    });
    for (const Event &event : own.events) // edited or brought back since
        own.deleted.remove(event.id);
    for (auto mark = own.deleted.begin(); mark != own.deleted.end(); ++mark)
        own.changed.remove(mark.key());
    return own;
}
