/*
 * Writes two maps about events as lines of text, one line for each entry with its fields joined by
 * colons, and reads them back. Both readers take the fields from the right end, so an id may hold
 * a colon itself.
 */
#include "events/event_marks.h"

// "evt-1723690000000:1723699999999": the event and when it was deleted, the latest first.
QMap<QString, qint64> deletedFromLines(const QStringList &lines) {
    QMap<QString, qint64> deleted;
    for (const QString &line : lines) {
        const qsizetype colon = line.lastIndexOf(':');
        bool isNumber = false;
        const qint64 time = line.mid(colon + 1).toLongLong(&isNumber);
        // Without a colon the index is -1 and the whole line is read as the number, so asking for
        // more than 0 also refuses a line such as "1723699999999", which has no id.
        if (colon > 0 && isNumber) deleted[line.first(colon)] = time;
    }
    return deleted;
}

QStringList toLines(const QMap<QString, qint64> &deleted) {
    QList<std::pair<qint64, QString>> marks;
    for (auto mark = deleted.begin(); mark != deleted.end(); ++mark)
        marks << std::pair(*mark, mark.key());
    std::sort(marks.rbegin(), marks.rend());
    QStringList lines;
    for (const auto &[time, id] : marks)
        lines << id + ":" + QString::number(time);
    return lines;
}

// "evt-1723690000000:1723699999999:ongoing:0a4d…": the event and what others know of it.
QMap<QString, KnownElsewhere> changedFromLines(const QStringList &lines) {
    QMap<QString, KnownElsewhere> changed;
    // From the right these are digest, status and time; what is left is the id. A time that is no
    // number becomes 0.
    for (const QString &line : lines)
        if (const auto status = eventStatusFromKey(line.section(':', -2, -2)))
            changed[line.section(':', 0, -4)] = {line.section(':', -3, -3).toLongLong(), *status,
                                                 line.section(':', -1)};
    return changed;
}

QStringList toLines(const QMap<QString, KnownElsewhere> &changed) {
    QStringList lines;
    for (auto event = changed.begin(); event != changed.end(); ++event)
        lines << QStringList{event.key(), QString::number(event->time), eventStatusKey(event->status), event->rest}
                     .join(':');
    return lines;
}
