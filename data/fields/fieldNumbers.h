// The numbers that counters give out: user-defined fields that the program fills itself.
#pragma once
#include <QString>

namespace modFields {

// A number that is given out and stored, so that no other station has it too.
struct ReservedNumber {
    QString text; // empty: there was none to get
    QString recordId;
    QString former; // what the record held before
};
// The largest number of the variable and one more, in the form that its definition gives: "(LOT)000" puts the
// value of the field LOT before a number of three digits, "000(LOT)" behind it.
ReservedNumber GetNextAutoIncrementValue(const QString &variable);
// May this text stand in the counter's field of the current set? Digits, or what its definition makes of
// them.
bool IsCounterText(const QString &variable, const QString &text);
// A number that nobody took goes back, unless a later one has been given out.
void ReturnAutoIncrementValue(const ReservedNumber &number);

} // namespace modFields
