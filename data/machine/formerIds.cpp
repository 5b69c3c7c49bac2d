/*
 * Keeps a map from former to present machine ids in z9conf, with the former id in Var and the
 * present one in Val.
 */
#include "data/machine/formerIds.h"

#include "core/db/statements.h"

using namespace Qt::StringLiterals;

namespace {
const QString place = u"FORMER PROCESS IDS"_s; // of a device, among the settings
}

void formerIds::note(const QString &former, const QString &now) {
    // Keeps every lookup to one step: after A to B, noting B to C first turns A to C, then adds B
    // to C.
    database::execute(u"UPDATE z9conf SET Val=? WHERE Id_Devi=? AND Val=?"_s, {now, place, former});
    database::execute(u"REPLACE INTO z9conf (Id_Devi,Var,Val) VALUES (?,?,?)"_s, {place, former, now});
}

QHash<QString, QString> formerIds::present() {
    const auto rows = database::query(
        u"SELECT Var,Val FROM z9conf WHERE Id_Devi=? AND Var NOT IN (SELECT Id FROM z9mach)"_s, {place});
    QHash<QString, QString> ids;
    for (int row = 0; row < rows->rowCount(); ++row)
        ids[rows->text(row, 0)] = rows->text(row, 1);
    return ids;
}
