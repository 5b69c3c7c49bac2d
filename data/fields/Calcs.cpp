/*
 * Reads calculations as rows of text or one at a time, and hands additions and removals to the
 * functions that send changes.
 */
#include "data/fields/Calcs.h"

#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

QStringList Calcs::Load(const QString &id) {
    QList<Calcs> calculations =
        record::load<Calcs>({.table = u"Calc"_s, .where = id.isEmpty() ? QString() : u"Id="_s + sqlText(id)});
    // Sorted here, so the order doesn't depend on how the database compares texts.
    std::stable_sort(calculations.begin(), calculations.end(),
                     [](const Calcs &a, const Calcs &b) { return a.Id < b.Id; });
    QStringList rows;
    // The empty last element gives each row its closing tab.
    for (const Calcs &one : std::as_const(calculations))
        rows << QStringList{one.Id, one.Vars, one.Units, one.Alg, {}}.join(u'\t');
    return rows;
}

bool Calcs::GetRecord(const QString &id) {
    return record::loadById(id, *this);
}

bool Calcs::Insert(QString *error) const {
    return edb().ExistsRecordById(u"Calc"_s, Id) || record::sendNew(*this, error);
}

bool Calcs::Delete(const QString &id) {
    return record::sendRemoval<Calcs>(id);
}
