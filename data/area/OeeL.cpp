/*
 * Reads and creates the OEEL row of an area.
 */
#include "data/area/OeeL.h"

#include "comm/VarnekCom.h"

using namespace Qt::StringLiterals;

bool OeeL::GetRecord(const QString &line) {
    return record::loadById(line, *this);
}

// A missing row and a real zero both return 0; a caller that must tell them apart has to preset
// timeBase or lastUpdate.
double OeeL::GetOEE2(const QString &line, int period, int figure, float &timeBase, QString &lastUpdate) {
    OeeL row;
    if (!row.GetRecord(line))
        return 0;
    lastUpdate = row.OEELastUpdate;
    return row.GetPercent(period, figure, timeBase);
}

bool OeeL::Create(const QString &line, QString *error) {
    return VarnekCom::SendChange(u"New OEEL "_s + line, ChangeRecord::insert(u"OEEL"_s).key(line), error);
}
