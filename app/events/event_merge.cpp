#include "events/event_merge.h"

#include "base/json.h"

#include <QRegularExpression>

namespace {

// It will be part of paths and addresses.
bool isSafeId(const QString &id) {
    static const QRegularExpression form("\\A[A-Za-z0-9_-]{1,96}\\z");
    return form.match(id).hasMatch();
}

// What travels, in a form that is the same on every booth.
QByteArray sharedPart(const Event &event) {
    Event bare;
    bare.id = event.id;
    bare.date = bare.createdAt = QDateTime::fromMSecsSinceEpoch(0);
    return json::compact(toCloudJson(withCloudJson(bare, toCloudJson(event)).value_or(bare)));
}

bool isNewer(const Event &event, const Event &present) {
    const qint64 time = event.updatedAt.value_or(0), before = present.updatedAt.value_or(0);
    if (time != before || event == present) return time > before;
    return sharedPart(event) > sharedPart(present);
}

} // namespace

EventList mergeEvents(EventList own, const SharedEvents &others) {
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
        } else if (isNewer(*event, own.events[*row])) {
            own.events[*row] = *event;
        }
    }
    for (auto mark = others.deleted.begin(); mark != others.deleted.end(); ++mark)
        if (isSafeId(mark.key())) own.deleted[mark.key()] = std::max(own.deleted.value(mark.key(), *mark), *mark);

    own.events.removeIf([&](const Event &event) {
        const auto mark = own.deleted.constFind(event.id);
        return mark != own.deleted.constEnd() && *mark >= event.updatedAt.value_or(0);
    });
    for (const Event &event : own.events) // edited or brought back since
        own.deleted.remove(event.id);
    return own;
}
