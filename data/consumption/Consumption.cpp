#include "data/consumption/Consumption.h"

#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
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
    constexpr int any = 255;
    constexpr int kinds[] = {0b001, 0b010, 0b100, 0b110, 0b111, 0b011, 0b101}; // by the values of IO
    return kind == any || relation >= int(std::size(kinds)) ||
           VarnekUtiCommon::IsBitSet(kinds[relation], kind);
}

// Of each type the relation counts that was in force then, or the first one where none was yet. Nothing when
// the database doesn't answer.
std::optional<QList<Caused>> causedBy(const QList<Consumption::Cause> &causes) {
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
    if (!wasAnswered())
        return {};
    QList<Caused> caused;
    std::sort(relations.begin(), relations.end(), [](const Core &a, const Core &b) { return a.Id < b.Id; });
    for (const Consumption::Cause &cause : causes) {
        const QString moment = VarnekUtiCommon::StampOf(cause.machDate);
        QMap<QString, const Core *> inForce;
        for (const Core &relation : std::as_const(relations)) {
            if (relation.Id.section(u'-', 0, 0) != cause.product || !isOfKind(relation.IO, cause.kind))
                continue;
            const QString type = relation.Id.section(u'-', 1, 1);
            const bool holds = moment.isEmpty() || VarnekUtiCommon::StampOf(relation.Id) <= moment;
            if (holds || !inForce.contains(type))
                inForce.insert(type, &relation);
        }
        for (auto relation = inForce.cbegin(); relation != inForce.cend(); ++relation) {
            // Ten times 0.0004 is 0.004, as people write it.
            const double ofOne = ChangeRecord::numberText((*relation)->ConsMin).toDouble();
            caused.append({cause, relation.key(), float(ofOne * cause.quantity)});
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
    const auto caused = causedBy(causes);
    if (!caused)
        return false;
    const PersonState &person = program().person;
    bool allSent = true;
    for (const auto &[cause, type, quantity] : *caused) {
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

bool Consumption::UpdateByLink(const Cause &cause, const Former &former, bool onlyBooked) {
    const auto isOther = [](const QString &before, const QString &now) {
        return !before.isEmpty() && before != now;
    };
    if (isOther(former.product, cause.product) || isOther(former.machDate, cause.machDate)) {
        const EdbRows booked({.table = u"TsCo"_s,
                              .fields = u"Id"_s,
                              .where = u"Link="_s + sqlText(cause.table + cause.record),
                              .limit = 1});
        if (!booked && onlyBooked)
            return !booked.failed();
        return DeleteByLink(cause.record, cause.table) && CreateByLink(cause);
    }
    const auto caused = causedBy({cause});
    if (!caused)
        return false;
    for (const auto &[ignored, type, quantity] : *caused) {
        if (!VarnekCom::SendChange(u"Upd TsCo "_s + cause.record,
                                   ChangeRecord::update(u"TsCo"_s)
                                       .set(u"Cons"_s, quantity)
                                       .where(u"Link"_s, cause.table + cause.record)
                                       .where(u"Id_CoTy"_s, type)))
            return false;
    }
    return true;
}

bool Consumption::MoveByLink(const QString &record, const QString &causeTable, const QString &machDate) {
    return VarnekCom::SendChange(u"Upd TsCo "_s + record, ChangeRecord::update(u"TsCo"_s)
                                                              .setKey(u"MachDate"_s, machDate)
                                                              .where(u"Link"_s, causeTable + record));
}

bool Consumption::DeleteByLink(const QString &record, const QString &causeTable) {
    if (VarnekCom::SendChange(u"Del TsCo"_s,
                              ChangeRecord::remove(u"TsCo"_s).where(u"Link"_s, causeTable + record)))
        return true;
    record::tellRefused(VarnekLan::TranslateText(u"TheRelations"_s).toLower());
    return false;
}
