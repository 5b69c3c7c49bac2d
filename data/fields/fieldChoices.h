// What a field may be, as far as the values of other fields and the stock narrow it down.
#pragma once
#include "data/fields/FieldSet.h"

namespace modFields {

struct FieldChoices {
    QStringList texts;
    QList<double> quantities; // of the stock, one each; or none
    QString valueList;        // empty when the texts take its place

    QStringList shownTexts() const; // with the quantities in brackets
    QString valueOf(const QString &shownText) const;
};
// For a field of the current set.
FieldChoices FilterFieldChoices(int index, const QString &machine);
// Do the values of the other fields allow these ones?
bool AreAllowed(int index, const QStringList &texts);
// The fields whose values the present one of a parent doesn't allow. Locked ones stay: nobody could enter
// them.
QList<int> RuledOut(int parent);

} // namespace modFields
