// A user-defined field as its owners have it: of one product, machine or standard (table ProF), or the same
// field of several inspection tasks (table CAuF), each with a definition of its own.
#pragma once
#include "data/fields/ProF.h"

#include <QStringList>

struct OwnedField : ProF { // its Id are those of all definitions as a comma list, its Id2 is empty
    QString Table = QStringLiteral("ProF");
    QStringList Owners; // one for each id

    QString code() const { return Table; }
    QStringList ids() const { return Id.split(u','); }
    bool isOfTasks() const { return Table == u"CAuF"; }

    // The definitions of these owners, in their order. Those of several tasks become one where all but their
    // place is equal.
    static QList<OwnedField> MyLoadFields(const QString &table, const QStringList &owners);
    // The definition of one of the owners.
    OwnedField definition(qsizetype owner) const;

    QString typeText() const;
    QString mandatoryText() const;
    QString useText() const;
    QString classText() const;
    // Why a stored field can't work as it is: a message, which takes its variable. Empty when it can.
    QString warning() const;
};
