// Which machines there are, whose they are, and who gets mail about them. All of it works for the company
// whose turn it is.
#pragma once
#include <QStringList>

namespace modCentralWin {

// In their order. Without a person those of everybody; onlyProductive leaves the others out. Throws when
// there is no answer.
void BuildMachinesQuery(const QString &person, QStringList &machines, bool onlyProductive);

// Is the machine one of the person's? Asks the database once in five minutes, as long as the person stays the
// same.
bool PersProcFromCacheOrCache(const QString &person, const QString &process);

// Turns persons among the recipients into their addresses. Who has none goes, and who has nothing to do with
// the process, unless that is empty. Both lists are separated by ";", and a name stays with its recipient.
void EmailFromIdAndFilterByProcess(const QString &process, QString &recipients, QString &names);

} // namespace modCentralWin
