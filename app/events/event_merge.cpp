#include "events/event_merge.h"

#include <QRegularExpression>

namespace {

// It will be part of paths and addresses.
bool isSafeId(const QString &id) {
    static const QRegularExpression form("\\A[A-Za-z0-9_-]{1,96}\\z");
    return form.match(id).hasMatch();
}

auto findIn(QList<Event> &events, const QString &id) {
    return std::find_if(events.begin(), events.end(), [&](const Event &event) { return event.id == id; });
}

bool applyDeletion(const QString &id, qint64 time, QList<Event> &events, QMap<QString, qint64> &deleted) {
    if (deleted.value(id, time - 1) >= time) return false;
    const auto event = findIn(events, id);
    if (event != events.end()) {
        if (event->updatedAt.value_or(0) > time) return true; // edited since: the others get it back
        events.erase(event);
    }
    deleted[id] = time;
    return true;
}

} // namespace

bool mergeEvents(const SharedEvents &others, QList<Event> &events, QMap<QString, qint64> &deleted) {
    bool hasChanged = false;
    for (auto mark = others.deleted.begin(); mark != others.deleted.end(); ++mark)
        hasChanged = applyDeletion(mark.key(), *mark, events, deleted) || hasChanged;
    for (const QJsonObject &object : others.events) {
        const QString id = object["eventId"].toString();
        if (!isSafeId(id) || deleted.contains(id)) continue;
        const auto present = findIn(events, id);
        const auto fresh = withCloudJson(present == events.end() ? Event() : *present, object);
        if (!fresh) continue;
        if (present == events.end())
            events << *fresh;
        else if (present->updatedAt.value_or(0) < fresh->updatedAt.value_or(0))
            *present = *fresh;
        else
            continue;
        hasChanged = true;
    }
    if (hasChanged)
        std::stable_sort(events.begin(), events.end(), [](const Event &a, const Event &b) { return a.date > b.date; });
    return hasChanged;
}
