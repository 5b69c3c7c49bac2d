#include "data/consumption/Consumption.h"

#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/consumption/Core.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

struct Caused {
    Consumption::Cause cause;
    QString type;
    float quantity = 0;
};

bool isOfKind(int relation, int kind) {
    return kind == 255 || relation == 255 || relation == kind || (relation == 3 && kind != 0);
}

// The first relation of each type counts.
QList<Caused> causedBy(const QList<Consumption::Cause> &causes) {
    QStringList products;
    for (const Consumption::Cause &cause : causes)
        products << keyBegins(cause.product + u'-');
    products.removeDuplicates();
    QList<Core> relations;
    for (EdbRows rows({.table = u"CoMd"_s, .where = products.join(u" OR "_s)}); rows; rows.next()) {
        Core relation;
        if (relation.ReadRecord(rows.number()))
            relations << relation;
    }
    QList<Caused> caused;
    for (const Consumption::Cause &cause : causes) {
        QSet<QString> used;
        for (const Core &relation : std::as_const(relations)) {
            const QString type = relation.Id.section(u'-', 1, 1);
            if (relation.Id.section(u'-', 0, 0) != cause.product || !isOfKind(relation.IO, cause.kind) ||
                used.contains(type))
                continue;
            caused.append({cause, type, float(relation.ConsMin * cause.quantity)});
            used.insert(type);
        }
    }
    return caused;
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

bool Consumption::CreateByLink(const QList<Cause> &causes, QString *error) {
    if (causes.isEmpty())
        return true;
    const PersonState &person = program().person;
    bool allSent = true;
    for (const auto &[cause, type, quantity] : causedBy(causes)) {
        const Consumption record = {.Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId),
                                    .MachDate = cause.machDate,
                                    .Cons = quantity,
                                    .Id_CoTy = type,
                                    .Id_Author = person.Id,
                                    .Created = VarnekUtiCommon::GetNowStamp(),
                                    .Link = cause.table + cause.record};
        allSent &= VarnekCom::SendChange(u"New consumption "_s + record.Id, record::insertion(record), error);
    }
    return allSent;
}

bool Consumption::UpdateByLink(const Cause &cause) {
    for (const auto &[ignored, type, quantity] : causedBy({cause})) {
        if (!VarnekCom::SendChange(u"Upd TsCo "_s + cause.record,
                                   ChangeRecord::update(u"TsCo"_s)
                                       .set(u"Cons"_s, quantity)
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
