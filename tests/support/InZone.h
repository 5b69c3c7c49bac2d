// The computer stands in another time zone until the end of the block.
#pragma once
#include <QByteArray>
#include <ctime>

class InZone {
public:
    explicit InZone(const char *zone = "CET-1CEST,M3.5.0,M10.5.0/3") { set(zone); }
    ~InZone() { set(m_former); }
    InZone(const InZone &) = delete;
    InZone &operator=(const InZone &) = delete;

private:
    static void set(const QByteArray &zone) {
        zone.isNull() ? qunsetenv("TZ") : qputenv("TZ", zone);
        tzset();
    }
    const QByteArray m_former = qgetenv("TZ");
};
