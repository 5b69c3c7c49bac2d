/*
 * Stores consumption records and keeps those that a production or material movement has caused in
 * step with it. The cause's product leads to its relations, the relation in force at that moment
 * gives the amount per unit for each type, and the product of amount and quantity is booked. Table
 * and id of the cause form the Link, by which later changes find the records again. Records that
 * somebody has corrected are recognised by a filled Id_Mod, and changes of quantity leave them
 * alone.
 */
#include "data/consumption/Consumption.h"

#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/consumption/Core.h"
#include "data/record/Tspr.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

struct Caused {
    Consumption::Cause cause;
    QString type;
    float quantity = 0;
};

// The kind is the number of a bit: 0b110, for IO 3, fits input and output but not production. An
// IO beyond the list fits each kind.
bool isOfKind(int relation, int kind) {
    constexpr int any = 255;
    constexpr int kinds[] = {0b001, 0b010, 0b100, 0b110, 0b111, 0b011, 0b101}; // by the values of IO
    return kind == any || relation >= int(std::size(kinds)) ||
           VarnekUtiCommon::IsBitSet(kinds[relation], kind);
}

// Of each type the relation counts that was in force then, or the first one where none was yet. Nothing when
// the database doesn't answer.
std::optional<QList<Caused>> causedBy(const QList<Consumption::Cause> &causes) {
    // One query serves all causes, and a product that several share is asked for once.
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
    // Keeps a failed query apart from a product without relations, which gives an empty list.
    if (!wasAnswered())
        return {};
    QList<Caused> caused;
    // Ids begin with product and type, so within a type the relations come in order of their
    // stamps, which the choice below needs.
    std::sort(relations.begin(), relations.end(), [](const Core &a, const Core &b) { return a.Id < b.Id; });
    for (const Consumption::Cause &cause : causes) {
        const QString moment = VarnekUtiCommon::StampOf(cause.machDate);
        QMap<QString, const Core *> inForce;
        for (const Core &relation : std::as_const(relations)) {
            if (relation.Id.section(u'-', 0, 0) != cause.product || !isOfKind(relation.IO, cause.kind))
                continue;
            const QString type = relation.Id.section(u'-', 1, 1);
            const bool holds = moment.isEmpty() || VarnekUtiCommon::StampOf(relation.Id) <= moment;
            // A later relation replaces an earlier one as long as it holds. With relations from
            // January and March, a cause in February gets January's; a cause before both also gets
            // January's, since March finds the type already there. Without a moment the last one
            // wins.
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

bool book(const QList<Caused> &all, QString *error = nullptr) {
    bool allSent = true;
    for (const auto &[cause, type, quantity] : all) {
        const Consumption record = {.Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId),
                                    .MachDate = cause.machDate,
                                    .Cons = quantity,
                                    .Id_CoTy = type,
                                    .Id_Author = program().person.Id,
                                    .Created = VarnekUtiCommon::GetNowStamp(),
                                    .Link = cause.table + cause.record};
        // A failure doesn't end the loop, so false can also mean that some of the records were
        // booked.
        allSent &= VarnekCom::SendChange(u"New consumption "_s + record.Id, record::insertion(record), error);
    }
    return allSent;
}

// Of what a record has caused, all that nobody has corrected.
ChangeRecord asBooked(ChangeRecord change, const QString &link) {
    return change.where(u"Link"_s, link).where(u"Id_Mod"_s, QString());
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

Consumption::Cause Consumption::causeOf(const Tspr &made) {
    // The kind stays 0, production.
    return {.table = u"TSPR"_s,
            .record = made.Id,
            .product = made.Id_Prod,
            .quantity = made.Qt,
            .machDate = made.MachDate};
}

bool Consumption::CreateByLink(const QList<Cause> &causes, QString *error) {
    // Without causes, causedBy would query with an empty condition.
    if (causes.isEmpty())
        return true;
    const auto caused = causedBy(causes);
    return caused && book(*caused, error);
}

bool Consumption::UpdateByLink(const Cause &cause, const Former &former, bool onlyBooked) {
    // An empty former value counts as unchanged, so the default Former leads to a mere update of
    // quantities.
    const auto isOther = [](const QString &before, const QString &now) {
        return !before.isEmpty() && before != now;
    };
    const QString link = cause.table + cause.record;
    const bool isAnew = isOther(former.product, cause.product) || isOther(former.machDate, cause.machDate);
    QStringList corrected; // types
    if (isAnew) {
        const QList<Consumption> booked =
            record::load<Consumption>({.table = u"TsCo"_s, .where = u"Link="_s + sqlText(link)});
        // An unanswered query gives false; nothing booked, where only booked records matter, gives
        // true.
        if (!wasAnswered() || (booked.isEmpty() && onlyBooked))
            return wasAnswered();
        for (const Consumption &record : booked) {
            if (!record.Id_Mod.isEmpty())
                corrected << record.Id_CoTy;
        }
    }
    // Worked out before anything is deleted, so that a failed query leaves the old records in
    // place.
    auto caused = causedBy({cause});
    if (!caused)
        return false;
    if (isAnew) {
        // A corrected type keeps its record, and booking it again would count it twice.
        caused->removeIf([&](const Caused &one) { return corrected.contains(one.type); });
        // Deleting has to come first, because the new records will have the same Link and an empty
        // Id_Mod. What is left to move then is the corrected ones: if KWH and WATER were booked
        // and WATER was corrected, KWH is booked anew and WATER keeps its quantity at the new
        // moment.
        return VarnekCom::SendChange(u"Del TsCo"_s, asBooked(ChangeRecord::remove(u"TsCo"_s), link)) &&
               (corrected.isEmpty() || MoveByLink(cause.record, cause.table, cause.machDate)) &&
               book(*caused);
    }
    // Updates existing records only: a type that was never booked for this cause isn't added.
    return std::ranges::all_of(*caused, [&](const Caused &one) {
        return VarnekCom::SendChange(
            u"Upd TsCo "_s + cause.record,
            asBooked(ChangeRecord::update(u"TsCo"_s).set(u"Cons"_s, one.quantity), link)
                .where(u"Id_CoTy"_s, one.type));
    });
}

bool Consumption::MoveByLink(const QString &record, const QString &causeTable, const QString &machDate) {
    // Goes by the Link alone, so corrected records move as well.
    return VarnekCom::SendChange(u"Upd TsCo "_s + record, ChangeRecord::update(u"TsCo"_s)
                                                              .setKey(u"MachDate"_s, machDate)
                                                              .where(u"Link"_s, causeTable + record));
}

bool Consumption::DeleteByLink(const QString &record, const QString &causeTable) {
    // Corrected records are deleted too, since only the Link counts here.
    if (VarnekCom::SendChange(u"Del TsCo"_s,
                              ChangeRecord::remove(u"TsCo"_s).where(u"Link"_s, causeTable + record)))
        return true;
    record::tellRefused(VarnekLan::TranslateText(u"TheRelations"_s).toLower());
    return false;
}
