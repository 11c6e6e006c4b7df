/*
 * Keeps the list of sessions in memory; changes to a listed record go through edit(), which finds
 * it by id and tells the listeners.
 */
#include "session/session_records.h"

QString SessionRecords::begin(const QString &templateName) {
    const QDateTime now = QDateTime::currentDateTime();
    SessionRecord record;
    // Drops the first four digits: 1700000000123 becomes "PB000000123".
    record.id = "PB" + QString::number(now.toMSecsSinceEpoch()).mid(4);
    record.start = now;
    // Must be in the list first, as setTemplate() looks for it there.
    records_.prepend(record);
    setTemplate(record.id, templateName);
    return record.id;
}

void SessionRecords::setTemplate(const QString &id, const QString &name) {
    edit(id, [name](SessionRecord &record) {
        record.title = name.isEmpty() ? "Photo Session" : name;
        record.templateName = name.isEmpty() ? "Unknown Template" : name;
    });
}

void SessionRecords::end(const QString &id, SessionStatus status) {
    edit(id, [status](SessionRecord &record) {
        // The first end counts: a later one changes neither status nor time.
        if (record.status != SessionStatus::Running) return;
        record.status = status;
        record.end = QDateTime::currentDateTime();
    });
}

void SessionRecords::setComposite(const QString &id, const QString &path) {
    edit(id, [path](SessionRecord &record) { record.compositePath = path; });
}

void SessionRecords::countPrint(const PrintJob &job) {
    edit(job.sessionRef, [&job](SessionRecord &record) { record.printedCopies += completedCount(job); });
}

void SessionRecords::edit(const QString &id, const std::function<void(SessionRecord &)> &change) {
    for (SessionRecord &record : records_)
        if (record.id == id) change(record);
    // Sent also when no record has the id.
    emit changed();
}
