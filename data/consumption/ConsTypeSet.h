// All consumption types, and questions about one of them.
#pragma once
#include "data/consumption/ConsType.h"

class ConsTypeSet {
public:
    const QList<ConsType> &types() const { return m_types; } // of the last list that was loaded
    QStringList LoadConsTypes(bool onlyIds);                 // ids, or rows of ConsType::ToString
    QStringList LoadConsTypesDesc();                         // id, "-", description, tab

    // Without such a type an empty record, an empty unit and false.
    static ConsType LoadById(const QString &id);
    static QString UnitFromCoTy(const QString &id);
    static bool IsAuthomatic(const QString &id);
    static bool IsACostType(const QString &id);

    // Those that owners have limits for: the table and the beginning of its keys for each ("CoMp", "IM03-").
    // In order; cost types only for who may see them.
    static QStringList RelatedTo(const QList<std::pair<QString, QString>> &owners);
    static void LeaveOutCosts(QStringList &types); // unless the person may see them

private:
    QList<ConsType> m_types;
};
