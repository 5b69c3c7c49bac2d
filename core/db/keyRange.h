// Conditions on keys that are made of several parts, written so that the index answers them and ids that
// begin alike (M1 and M10) stay apart.
#pragma once
#include <QStringList>

// The rows of one machine from one stamp up to, not including, another; without stamps all of them. The
// column holds the machine's id directly followed by a stamp.
QString machineRange(const QString &machine, const QString &from = {}, const QString &to = {},
                     const QString &column = QStringLiteral("MachDate"));
// The rows of several machines.
QString machineRanges(const QStringList &machines, const QString &from, const QString &to);
// The same as the first up to and including the stamp: with the last row first, the row in force at that
// moment.
QString machineUntil(const QString &machine, const QString &stamp,
                     const QString &column = QStringLiteral("MachDate"));

// Keys that begin with the text, letter for letter ("_" and "%" are no wildcards).
QString keyBegins(const QString &beginning, const QString &column = QStringLiteral("Id"));
