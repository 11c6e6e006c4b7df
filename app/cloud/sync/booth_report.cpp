/*
 * Builds the JSON report on the events that belong to one store.
 */
#include "cloud/sync/booth_report.h"

#include <QJsonArray>

QJsonObject boothReport(const QList<Event> &events, const EventOwners &owners, const QString &store) {
    QJsonArray schedule;
    QStringList equipment;
    for (const Event &event : events) {
        if (!owners.isOf(event.id, store)) continue;
        schedule << toScheduleJson(event);
        equipment << event.equipmentList;
    }
    // Equipment that several events need is named once: lists of A, B and of B, C give A, B, C.
    equipment.removeDuplicates();
    return {{"eventCount", schedule.size()},
            {"scheduleData", schedule},
            {"equipment", QJsonArray::fromStringList(equipment)}};
}
