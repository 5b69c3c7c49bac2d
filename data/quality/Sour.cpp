/*
 * Looks up the unit and the resolution of a source by its id; a resolution that is empty or not a
 * number becomes 0.
 */
#include "data/quality/Sour.h"

#include "core/localstore/VarnecPDB.h"

using namespace Qt::StringLiterals;

QString Sour::GetIdUnit(const QString &id) {
    return VarnecPDB::LookupFieldValue(u"Sour"_s, u"Id="_s + id, u"Id_Unit"_s);
}

float Sour::GetResolution(const QString &id) {
    return VarnecPDB::LookupFieldValue(u"Sour"_s, u"Id="_s + id, u"Res"_s).toFloat();
}
