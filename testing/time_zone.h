#pragma once

#include <QByteArray>

// While it lives, the booth is in another time zone.
class TimeZone {
public:
    explicit TimeZone(const QByteArray &zone) { moveTo(zone); }
    ~TimeZone() { before_.isNull() ? qunsetenv("TZ") : qputenv("TZ", before_); }
    TimeZone(const TimeZone &) = delete;

    void moveTo(const QByteArray &zone) { qputenv("TZ", zone); }

private:
    const QByteArray before_ = qgetenv("TZ");
};
