/*
 * Writes a consumption type as a row of texts separated by tabs, and sends it to the database as a
 * new row or as an update.
 */
#include "data/consumption/ConsType.h"

#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

static QString mark(quint8 flag) {
    return flag ? u"X"_s : QString();
}

QString ConsType::ToString() const {
    return QStringList{Id,         Desc,           VarnekUtiCommon::FieldToText(Equiv),
                       Id_Unit,    mark(Cost),     Id_Curr,
                       mark(Auto), mark(Incentive)}
        .join(u'\t');
}

bool ConsType::InsertDB() const {
    return VarnekCom::SendChange(u"New consumption type "_s + Id, record::insertion(*this));
}

bool ConsType::UpdateDB() const {
    // The row is found by the Id that the record holds now, so this can't rename a type.
    return VarnekCom::SendChange(u"Upd consumption type "_s + Id,
                                 record::assignments(*this).where(u"Id"_s, Id));
}
