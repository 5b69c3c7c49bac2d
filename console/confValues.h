// Single settings in the table Conf, by device; "CENTRAL" has those of the whole installation. They work for
// the company whose turn it is.
#pragma once
#include <QString>

namespace VarnecConfWin {

// The standard without a row, and when nobody answers: edb().takeUnanswered() tells which it was.
QString ReadConfValue(const QString &device, const QString &variable, const QString &standard);
bool WriteConfValue(const QString &device, const QString &variable, const QString &value);
// A new company has none for the log of its monitors.
void EnsureMoniLogVar();

} // namespace VarnecConfWin
