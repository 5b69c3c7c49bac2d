/*
 * Reads and changes products. Single rows go through the record helpers, which build the texts and
 * messages from the fields; GetGrouper alone joins products with the standards of a machine and
 * keeps the result between calls. The changes are sent as messages, and their return value tells
 * whether that worked.
 */
#include "data/order/Prod.h"

#include "core/db/keyRange.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mtp2.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

QString Prod::ToString() const {
    return record::texts(*this, record::Numbers::Regional).join(u'\t');
}

bool Prod::GetRecord(const QString &id) {
    const QString wanted = id; // may be the record's own
    // Emptied before loading, so that a product that is not found leaves no values of the former
    // one behind.
    Id.clear();
    static_cast<Descriptions &>(*this) = {};
    ProdType = 0;
    return record::loadById(wanted, *this);
}

int Prod::GetType(const QString &id) {
    const EdbRows rows(
        {.table = u"Prod"_s, .fields = u"ProdType"_s, .where = u"Id="_s + sqlText(id), .limit = 1});
    // NoType stands for a query that gave no row, which keeps it apart from the type of a good
    // product.
    return rows ? rows.integer("ProdType") : NoType;
}

QString Prod::GetFirst() {
    return columnTexts({.table = u"Prod"_s, .fields = u"Id"_s, .limit = 1}).value(0);
}

// Works in two steps: the grouping products with any standard on the machine are kept as a list,
// then each is tested for a standard in this time usage at this moment. The first in the order of
// the ids wins; empty when none has one.
QString Prod::GetGrouper(const QString &machine, const QString &timeUsage, const QString &dateTime) {
    // Those with any standard on the machine; few are left to be looked up.
    static VarnecPDB::Kept<QHash<QString, QStringList>> known({u"MTP2"_s, u"Prod"_s});
    const auto groupers = known.now();
    auto ofMachine = groupers->constFind(machine);
    if (ofMachine == groupers->cend()) {
        const auto rows =
            edb().query(u"SELECT DISTINCT p.Id FROM z9mtp2 s JOIN z9prod p ON "
                        "p.Id=SUBSTRING_INDEX(SUBSTRING_INDEX(s.Id,'-',3),'-',-1) WHERE p.`Group`=1 AND "_s +
                        keyBegins(machine + u'-', u"s.Id"_s) + u" ORDER BY p.Id"_s);
        // A failed query is not stored, so the next call tries again; an empty list is stored like
        // any other.
        if (!rows)
            return {};
        ofMachine = groupers->insert(machine, rows->texts(0));
    }
    for (const QString &product : *ofMachine) {
        if (!Mtp2::GetId(machine, timeUsage, product, dateTime).isEmpty())
            return product;
    }
    return {};
}

// --- Changes

bool Prod::Insert(bool replace, QString *error) const {
    // Replacing sends the whole row under its id, while the other way announces a new record.
    return replace ? VarnekCom::SendChange(u"New Prod "_s + Id, record::replacement(*this), error)
                   : record::sendNew(*this, error);
}

bool Prod::Update(ChangeRecord assignments, QString *error) const {
    return record::sendUpdate<Prod>(Id, std::move(assignments), error);
}

bool Prod::UpdateDesc(const QString &id, const QString &description) {
    // Only the column of the current person's language is set; the descriptions in other languages
    // stay.
    return record::sendUpdate<Prod>(
        id, ChangeRecord::update(u"Prod"_s).set(descColumn(program().person.Lang), description));
}

bool Prod::Delete(const QString &id) {
    return record::sendRemoval<Prod>(id);
}
