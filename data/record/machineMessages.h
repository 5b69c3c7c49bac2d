// Messages about a machine that several persons have to read: each has one of their own, which only they mark
// as read.
#pragma once
#include "data/record/Regi.h"

namespace modMain {

// Without any person it stands in the register alone. The link leads to the last one; empty when none was
// stored.
QString TellPersons(QStringList persons, Regi message);
// What the ERP system refused of a record, to those who are on the machine, else to those who answer for it.
QString TellErpRefusal(const QString &machine, const QString &record, const QString &error);

} // namespace modMain
