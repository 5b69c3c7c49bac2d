// Single settings in the table Conf, by device; "CENTRAL" has those of the whole installation. They work for
// the company whose turn it is.
#pragma once
#include <QHash>

#include <optional>

namespace VarnecConfWin {

// The standard without a row, and when nobody answers: class Answers tells which it was.
QString ReadConfValue(const QString &device, const QString &variable, const QString &standard);
bool WriteConfValue(const QString &device, const QString &variable, const QString &value);
void StoreConfValue(const QString &device, const QString &variable, const QString &value); // throws
// Those of the whole installation by their names; none without an answer. Held: nobody else changes them
// before the transaction ends.
std::optional<QHash<QString, QString>> CentralValues(bool hold = false);
// A new company has none for the log of its monitors.
void EnsureMoniLogVar();

} // namespace VarnecConfWin
