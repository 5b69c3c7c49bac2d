/*
 * Finds the newest stored value of a field up to the entry's time and, if the new one differs,
 * lets the user choose between the two or cancel.
 */
#include "data/record/lastValue.h"

#include "core/lang/VarnekLan.h"
#include "data/realTime.h"

using namespace Qt::StringLiterals;

bool modMain::FieldChangedSince(const FieldEntry &entry, QString &last) {
    const EdbRows rows({.table = entry.table,
                        .fields = sqlColumn(entry.field),
                        .where = realTime::until(entry.machine, entry.dateTime),
                        .orderBy = u"MachDate DESC,Id DESC"_s,
                        .limit = 1});
    if (!rows)
        return false;
    // An empty last value is no change: after A, B has to be confirmed, after nothing it doesn't.
    last = rows.text(entry.field);
    return !last.isEmpty() && last != entry.value;
}

modMain::FieldDecision modMain::ConfirmFieldChange(const FieldEntry &entry, const QString &argument1,
                                                   const QString &argument2, bool silent) {
    QString last;
    if (!FieldChangedSince(entry, last))
        return {.value = entry.value};
    const int answer =
        silent ? VarnekLan::Yes : VarnekLan::ShowMessage(u"FieldChange"_s, argument1, argument2);
    switch (answer) {
    case VarnekLan::Yes:
    case VarnekLan::Ok:
        return {.hasChanged = true, .value = entry.value};
    case VarnekLan::No:
        return {.hasChanged = true, .value = last};
    default:
        // The value stays empty here, so callers must check isCancelled before they use it.
        return {.hasChanged = true, .isCancelled = true};
    }
}
