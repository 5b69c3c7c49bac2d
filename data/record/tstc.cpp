#include "data/record/tstc.h"

#include "core/db/keyRange.h"

using namespace Qt::StringLiterals;

QString tstc::MachFindFirstFAI(const QString &machine, const QString &dateTime) {
    const EdbRows rows({.table = u"TsTc"_s,
                        .fields = u"MachDate"_s,
                        .where = machineUntil(machine, VarnekUtiCommon::GetNowStamp()) + u" AND MachDate>"_s +
                                 sqlText(machine + dateTime) + u" AND Id_ComI='FAI'"_s,
                        .limit = 1});
    return rows ? VarnekUtiCommon::StampOf(rows.text("MachDate")) : QString();
}
