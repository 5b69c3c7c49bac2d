// What the week calendar shows: appointments, and the hours of the day that can be seen.
#pragma once
#include <QDate>
#include <QList>
#include <QString>

struct HourMinute {
    quint8 Hour = 0; // 24 and more can be held
    quint8 Minutes = 0;

    QString ToString() const; // hh:mm
    // "8:05", or the hour alone. Throws an overflow, and changes nothing, for parts above 255.
    void FromString(const QString &text);
    QTime ToDate() const; // throws a type mismatch when it is no time of day
    bool operator==(const HourMinute &) const = default;
};

struct HourRange {
    HourMinute InitialHour;
    HourMinute FinalHour;

    // "08:00-13:59". What can't be read stays as it was.
    void FromString(const QString &text);
    // A comma list of them.
    static QList<HourRange> listFromString(const QString &text);
};

struct Appointment {
    QDate Day;
    HourMinute InitialHour;
    HourMinute FinalHour;
    int Color = 0xFFFFFF;
    QString Text; // a backslash and n begin a new line
    QString Key;

    int Duration() const; // minutes between the two times of day, never negative
};

// In the order of adding, each under its own key.
class ColAppointment {
public:
    // Without a key it gets the next free one of k1, k2 ... Throws when the key is there already.
    Appointment &Add(const QDate &day, const QString &initialHour, const QString &finalHour, int color,
                     const QString &text, const QString &key = {});
    // By position from 1 or by key; throws without one.
    const Appointment &Item(int position) const;
    const Appointment &Item(const QString &key) const { return m_items[placeOf(key)]; }
    const Appointment *find(const QString &key) const;
    int Count() const { return int(m_items.size()); }
    void Remove(int position);
    void Remove(const QString &key) { m_items.removeAt(placeOf(key)); }
    auto begin() const { return m_items.begin(); }
    auto end() const { return m_items.end(); }

    // Earlier ones first; of two that begin together the one added later.
    void sortByStart();

private:
    qsizetype placeOf(const QString &key) const;

    QList<Appointment> m_items;
    int m_lastNumber = 0; // of a generated key
};
