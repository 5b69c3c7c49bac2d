// The days on which nobody works: those that the plan closes on every machine from midnight to midnight.
#pragma once
#include <QDateTime>
#include <QSet>
#include <QStringList>

struct ClosedTime {
    QDateTime start;
    QDateTime end;
};
using ClosedTimes = QList<ClosedTime>; // of one machine, by start

// For each of the machines, as far as it begins or runs between the moments.
QList<ClosedTimes> readClosedTimes(const QStringList &machines, const QDateTime &from, const QDateTime &to);

struct FreeDays {
    int weekDays = 0;  // free each time that they occur; bit 0 Sunday ... 6 Saturday
    QSet<QDate> dates; // further ones
};
FreeDays freeDays(const QList<ClosedTimes> &machines);
