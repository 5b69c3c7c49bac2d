// Copying standards: those of a machine or a time usage to others, and the fields of one product to others.
#include "config/frmConfMTP.h"
#include "consumption/ConsumptionOwner.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "data/fields/fieldChanges.h"
#include "data/machine/plannedCalendar.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

// The rows of the selection, which may be several.
template <typename Record>
QList<Record> selected(const ui::FlexGrid *grid, const QList<Record> &records) {
    // The selection may run upwards, so its two ends are sorted first. Grid row 1 shows the first
    // record and row 0 is no record: row 4 with rowSel 2 gives first 2 and last 4, so mid(1, 3)
    // returns the second to fourth records. A first row below 1 gives an empty list.
    const int first = std::min(grid->row(), grid->rowSel());
    const int last = std::max(grid->row(), grid->rowSel());
    return first < 1 ? QList<Record>() : records.mid(first - 1, last - first + 1);
}

// Loads the fields of many owners with one query and groups them by Id2, the id of the standard
// they belong to. Owners without fields have no entry, so callers read the result with value(),
// which then gives an empty list.
QHash<QString, QList<ProF>> fieldsByOwner(const QString &condition) {
    QHash<QString, QList<ProF>> fields;
    for (const ProF &field : record::load<ProF>({.table = u"ProF"_s, .where = condition}))
        fields[field.Id2] << field;
    // Without this check an unanswered query would look like owners that have no fields.
    requireAnswer();
    return fields;
}

// Those that the owner lacks.
bool addFields(const QList<ProF> &fields, const QList<ProF> &known, const QString &owner) {
    // New fields are numbered after those the owner has. With three known fields the first copy
    // gets 3 and the next 4; a field that is already known doesn't use up a number, because the
    // increment is only reached when a copy is made.
    int order = int(known.size());
    return std::ranges::all_of(fields, [&](const ProF &field) {
        const bool isKnown = std::ranges::any_of(
            known, [&](const ProF &own) { return own.Var.compare(field.Var, Qt::CaseInsensitive) == 0; });
        return isKnown || !modFields::CopyFieldDef(field, owner, order++).isEmpty();
    });
}

// What a standard may consume, for another one that doesn't know it yet.
bool addRelations(const QList<Core> &relations, const QString &standard, QString &reason) {
    if (relations.isEmpty())
        return true;
    // The hyphen at the end of the prefix keeps out standards whose id merely begins with the same
    // characters.
    const QStringList known =
        columnTexts({.table = u"CoM2"_s, .fields = u"Id"_s, .where = keyBegins(standard + u'-')});
    requireAnswer();
    return std::ranges::all_of(relations, [&](const Core &relation) {
        InTableOf<Core> copy{relation, u"CoM2"_s};
        // The last two parts of the id stay and everything before them is replaced: A-B-C-D-X-Y
        // copied for the standard E-F-G-H becomes E-F-G-H-X-Y.
        copy.Id = standard + u'-' + relation.Id.section(u'-', -2);
        return known.contains(copy.Id, Qt::CaseInsensitive) || record::sendNew(copy, &reason);
    });
}
QList<Core> relationsOf(const QString &standard) {
    return record::load<Core>({.table = u"CoM2"_s, .where = keyBegins(standard + u'-')});
}

} // namespace

// A chosen product is copied by content: its fields and relations are read now. Otherwise just the
// keys of the machine and time usage are kept, and paste() reads their standards as they are at
// that moment. The former copy is replaced only when everything was read.
void frmConfMTP::copy() {
    const ui::WaitCursor wait(this);
    Copy copy;
    if (const ProductStandard *standard = chosenStandard()) {
        copy.fields = record::load<ProF>({.table = u"ProF"_s, .where = u"Id2="_s + sqlText(standard->Id)});
        // The relations are read only after an answer about the fields, so the check below covers
        // both queries.
        if (wasAnswered())
            copy.relations = relationsOf(standard->Id);
        if (!wasAnswered()) {
            VarnekLan::ShowMessage(u"DatabaseAway"_s);
            return;
        }
    } else {
        copy.machine = m_machine.Id;
        if (const UsedTimeUsage *usage = chosenUsage())
            copy.timeUsage = usage->timeUsage;
    }
    m_copy = std::move(copy);
    enableCommands();
}

// A product's fields go to products. Of standards, the chosen time usages get their products; without any,
// the machine gets all.
void frmConfMTP::paste() {
    if (!m_copy)
        return;
    const QList<ProductStandard> products = selected(mshProducts, m_standards);
    const QList<UsedTimeUsage> usages = selected(mshTimeUsages, m_usages);
    // An empty machine is what tells copied fields from copied standards; pasting goes separate
    // ways from here.
    const bool areFields = m_copy->machine.isEmpty();
    if (areFields && products.isEmpty()) {
        VarnekLan::ShowMessage(u"FieldsNeedProducts"_s, VarnekLan::TranslateText(u"cmdCopy"_s));
        return;
    }
    const QString shown = chosenUsage() ? chosenUsage()->timeUsage : QString();
    const bool isStored = store([&](QString &reason) {
        if (areFields)
            return pasteFields(products, reason);
        if (usages.isEmpty())
            return pasteMachine(reason);
        // One copied time usage goes to each chosen one. If a whole machine was copied, each
        // chosen time usage takes the products of the same time usage there.
        return std::ranges::all_of(usages, [&](const UsedTimeUsage &usage) {
            return pasteProducts(m_copy->timeUsage.isEmpty() ? usage.timeUsage : m_copy->timeUsage,
                                 usage.timeUsage, reason);
        });
    });
    if (isStored)
        showTimeUsages(shown);
}

// Also used by insertProduct() for standards it has just created. Needs m_copy to be set. Fields
// and relations that a target already has are left as they are, so pasting twice adds nothing.
bool frmConfMTP::pasteFields(const QList<ProductStandard> &targets, QString &reason) {
    QStringList ids;
    for (const ProductStandard &target : targets)
        ids << target.Id;
    const QHash<QString, QList<ProF>> known = fieldsByOwner(u"Id2 IN ("_s + sqlTextList(ids) + u')');
    return std::ranges::all_of(ids, [&](const QString &id) {
        return addFields(m_copy->fields, known.value(id), id) && addRelations(m_copy->relations, id, reason);
    });
}

// Operators are asked for the same as with the version before.
bool frmConfMTP::keepFields(const QList<ProductStandard> &versions, const QHash<QString, QString> &before) {
    if (before.isEmpty()) // fields without an owner number records
        return true;
    const QHash<QString, QList<ProF>> fields =
        fieldsByOwner(u"Id2 IN ("_s + sqlTextList(before.values()) + u')');
    // The hash leads from the id of a new version to that of the version before. A version without
    // an entry gets an empty list and passes unchanged.
    return std::ranges::all_of(versions, [&](const ProductStandard &version) {
        return addFields(fields.value(before.value(version.Id)), {}, version.Id);
    });
}

// The time usages that the machine lacks, with their products.
bool frmConfMTP::pasteMachine(QString &reason) {
    const QList<UsedTimeUsage> source = standards::timeUsagesOf(m_copy->machine);
    requireAnswer();
    const auto add = [&](UsedTimeUsage usage) {
        // A time usage without a record of its own on the source machine leaves nothing to create
        // here, but its products are still pasted.
        if (usage.Id.isEmpty())
            return pasteProducts(usage.timeUsage, usage.timeUsage, reason);
        // A time usage that this machine already lists is passed over together with its products;
        // to add products to it, it must be chosen in the grid.
        if (std::ranges::find(m_usages, usage.timeUsage, &UsedTimeUsage::timeUsage) != m_usages.end())
            return true;
        usage.setKeyOn(m_machine.Id);
        return usage.Create(&reason) && pasteProducts(usage.timeUsage, usage.timeUsage, reason);
    };
    return std::ranges::all_of(source, add) && plannedCalendar::renew(&reason, {m_machine.Id});
}

// Of each product that has no standard there, the one that holds now and those that follow.
bool frmConfMTP::pasteProducts(const QString &fromTimeUsage, const QString &toTimeUsage, QString &reason) {
    const QString from = m_copy->machine + u'-' + fromTimeUsage + u'-';
    const QString to = m_machine.Id + u'-' + toTimeUsage + u'-';
    // Pasting onto the source itself changes nothing and counts as done.
    if (from == to)
        return true;
    QMap<QString, Mtp2> present; // by product
    QList<Mtp2> wanted;
    const QString now = VarnekUtiCommon::GetNowStamp();
    // The order by Id brings the versions of a product by rising start, so each insert replaces an
    // earlier version. With starts 1, 5 and 9 and the present at 6, version 5 replaces 1 in the
    // map and 9 goes straight to the wanted ones: 5 and 9 are copied.
    for (const Mtp2 &standard :
         record::load<Mtp2>({.table = u"MTP2"_s, .where = keyBegins(from), .orderBy = u"Id"_s})) {
        if (standard.Start() <= now)
            present.insert(standard.Product(), standard);
        else
            wanted << standard;
    }
    requireAnswer();
    wanted += present.values();
    const QHash<QString, QList<ProF>> fields = fieldsByOwner(keyBegins(from, u"Id2"_s));
    // Collected before anything is created and not extended afterwards. Otherwise the first copied
    // version of a product would keep out its later ones.
    QSet<QString> known; // products, in capitals
    for (const QString &id : columnTexts({.table = u"MTP2"_s, .fields = u"Id"_s, .where = keyBegins(to)}))
        known.insert(id.section(u'-', 2, 2).toUpper());
    requireAnswer();
    return std::ranges::all_of(wanted, [&](Mtp2 standard) {
        const QString source = standard.Id;
        // Only machine and time usage are exchanged; product and start stay. M1-RUN-P7-S becomes
        // M2-STOP-P7-S.
        standard.Id = to + source.mid(from.size());
        if (known.contains(standard.Product().toUpper()))
            return true;
        const QList<Core> relations = relationsOf(source);
        requireAnswer();
        // The standard is created before its fields and relations, which carry its new id.
        return standard.Create(&reason) && addFields(fields.value(source), {}, standard.Id) &&
               addRelations(relations, standard.Id, reason);
    });
}
