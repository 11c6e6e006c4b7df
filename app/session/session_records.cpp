#include "session/session_records.h"

QString SessionRecords::begin(const QString &templateName) {
    const QDateTime now = QDateTime::currentDateTime();
    SessionRecord record;
    record.id = "PB" + QString::number(now.toMSecsSinceEpoch()).mid(4);
    record.title = templateName.isEmpty() ? "Photo Session" : templateName;
    record.templateName = templateName.isEmpty() ? "Unknown Template" : templateName;
    record.start = now;
    records_.prepend(record);
    emit changed();
    return record.id;
}

void SessionRecords::end(const QString &id, SessionStatus status) {
    edit(id, [status](SessionRecord &record) {
        if (record.status != SessionStatus::Running) return;
        record.status = status;
        record.end = QDateTime::currentDateTime();
    });
}

void SessionRecords::setComposite(const QString &id, const QString &path) {
    edit(id, [path](SessionRecord &record) { record.compositePath = path; });
}

void SessionRecords::addPrints(const QString &id, int copies) {
    edit(id, [copies](SessionRecord &record) { record.printedCopies += copies; });
}

void SessionRecords::edit(const QString &id, const std::function<void(SessionRecord &)> &change) {
    for (SessionRecord &record : records_)
        if (record.id == id) change(record);
    emit changed();
}
