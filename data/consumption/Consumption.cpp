#include "data/consumption/Consumption.h"

#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/consumption/Core.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

struct TypeOfProduct {
    QString type;
    float perPiece = 0;
};

// The first relation of each type counts.
QList<TypeOfProduct> typesOf(const QString &product, int kind) {
    QString condition = keyBegins(product + u'-');
    if (kind != 255) {
        condition += u" AND IO IN (255,"_s + QString::number(kind);
        condition += kind == 0 ? u")"_s : u",3)"_s;
    }
    QList<TypeOfProduct> types;
    QSet<QString> used;
    for (EdbRows rows({.table = u"CoMd"_s, .where = condition}); rows; rows.next()) {
        Core relation;
        if (!relation.ReadRecord(rows.number()) || relation.Id.section(u'-', 0, 0) != product)
            continue;
        const QString type = relation.Id.section(u'-', 1, 1);
        if (!used.contains(type))
            types.append({type, relation.ConsMin});
        used.insert(type);
    }
    return types;
}

} // namespace

QString Consumption::ToString() const {
    return record::texts(*this, record::Numbers::Regional).join(u'\t');
}

bool Consumption::InsertDB() const {
    return VarnekCom::SendChange(u"New consumption "_s + Id, record::insertion(*this));
}

bool Consumption::UpdateDB() const {
    return VarnekCom::SendChange(u"Upd consumption type "_s + Id,
                                 record::assignments(*this).where(u"Id"_s, Id));
}

bool Consumption::CreateByLink(const Cause &cause, QString *error) {
    const PersonState &person = program().person;
    bool allSent = true;
    for (const auto &[type, perPiece] : typesOf(cause.product, cause.kind)) {
        const Consumption record = {.Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId),
                                    .MachDate = cause.machDate,
                                    .Cons = float(perPiece * cause.quantity),
                                    .Id_CoTy = type,
                                    .Id_Author = person.Id,
                                    .Created = VarnekUtiCommon::GetNowStamp(),
                                    .Link = cause.table + cause.record};
        allSent &= VarnekCom::SendChange(u"New consumption "_s + record.Id, record::insertion(record), error);
    }
    return allSent;
}

bool Consumption::UpdateByLink(const Cause &cause) {
    for (const auto &[type, perPiece] : typesOf(cause.product, cause.kind)) {
        if (!VarnekCom::SendChange(u"Upd TsCo "_s + cause.record,
                                   ChangeRecord::update(u"TsCo"_s)
                                       .set(u"Cons"_s, double(perPiece) * cause.quantity)
                                       .where(u"Link"_s, cause.table + cause.record)
                                       .where(u"Id_CoTy"_s, type)))
            return false;
    }
    return true;
}

bool Consumption::DeleteByLink(const QString &record, const QString &causeTable) {
    if (VarnekCom::SendChange(u"Del TsCo"_s,
                              ChangeRecord::remove(u"TsCo"_s).where(u"Link"_s, causeTable + record)))
        return true;
    record::tellRefused(VarnekLan::TranslateText(u"TheRelations"_s).toLower());
    return false;
}
