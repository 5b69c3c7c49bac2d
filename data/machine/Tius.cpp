/*
 * Reads and changes the outline of time usages and answers what a state is, what follows it and
 * who may choose it. The tree is stored flat: Order gives the sequence and Level the depth, so
 * whatever is below a row comes right after it, until a row that is no deeper. Types and
 * descriptions go through one shared store, which GetType and GetDescription reach by
 * GetTypeAndDescription. New rows need their place freed by OrderRecalculate before Insert.
 */
#include "data/machine/Tius.h"

#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/common/unjustified.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mtp1.h"
#include "data/people/Pers.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

struct Description {
    quint8 type = Tius::NoType;
    QString text;
};

// By language and id, until the table changes. Only rows that were read are kept.
using Descriptions = VarnecPDB::Kept<QHash<std::pair<QString, QString>, Description>>;
// One store for the whole program, created at the first call. Its key holds the description
// column, so a change of language finds no texts of the old one.
Descriptions::Now knownDescriptions() {
    static Descriptions known({u"TiUs"_s});
    return known.now();
}

// The first id in outline order for which the condition holds.
QString firstId(const QString &condition) {
    EdbRows rows({.table = u"TiUs"_s, .fields = u"Id"_s, .where = condition, .limit = 1});
    return rows ? rows.text("Id") : QString();
}

} // namespace

// --- Lists

QList<Tius> Tius::Load(bool noTitles) {
    // Title is the highest type of the outline, so "less than" leaves the five real states.
    return record::load<Tius>(
        {.table = u"TiUs"_s, .where = noTitles ? u"TUType<"_s + QString::number(Title) : QString()});
}

bool Tius::GetRecord(const QString &id) {
    return record::loadById(id, *this);
}

QStringList Tius::GetChildren(const QString &id, bool sameType, int referenceType) {
    Tius parent;
    if (!parent.GetRecord(id))
        return {};
    QStringList children;
    // The walk ends at the first row that is not deeper than the parent. With a parent on level 1
    // followed by levels 2, 3, 2, 1, the first three are below it.
    for (EdbRows rows({.table = u"TiUs"_s,
                 .fields = u"Id,Level,TUType"_s,
                 .where = u"`Order`>"_s + QString::number(parent.Order)});
         rows && rows.integer("Level") > parent.Level; rows.next()) {
        // Comparing the two truth values serves both requests: with sameType the rows of the type
        // stay, without it all others.
        if ((rows.integer("TUType") == referenceType) == sameType)
            children << rows.text("Id");
    }
    return children;
}

// --- Type and description

bool Tius::GetTypeAndDescription(const QString &id, quint8 &type, QString &description) {
    // Both results are reset first, so that a caller who ignores the answer gets NoType and an
    // empty text, as GetType and GetDescription do.
    type = NoType;
    description.clear();
    if (id.isEmpty())
        return false;
    const QString column = descColumn(program().person.Lang);
    const auto descriptions = knownDescriptions();
    const auto known = descriptions->constFind({column, id});
    if (known != descriptions->constEnd()) {
        type = known->type;
        description = known->text;
        return true;
    }
    EdbRows rows(
        {.table = u"TiUs"_s, .fields = u"TUType,"_s + column, .where = u"Id="_s + sqlText(id), .limit = 1});
    if (!rows)
        return false;
    // The type in the table is passed over for a stop that nobody has justified. NoType is also
    // what is kept, so later calls from the store agree.
    type = id == unjustified ? quint8(NoType) : quint8(rows.integer("TUType"));
    description = rows.text(column);
    descriptions->insert({column, id}, {type, description});
    return true;
}

quint8 Tius::GetType(const QString &id) {
    quint8 type;
    QString description;
    GetTypeAndDescription(id, type, description);
    return type;
}

QString Tius::GetDescription(const QString &id) {
    quint8 type;
    QString description;
    GetTypeAndDescription(id, type, description);
    return description;
}

QString Tius::TimeUsageDecodeType(int type) {
    // The order must match the enum Type from Production to Title, as the type is the index.
    // NoType, 255, is out of range and gives an empty text.
    static const QStringList keys = {u"TIMETYPE_PROD"_s, u"TIMETYPE_WAIT"_s, u"TIMETYPE_LINE"_s,
                                     u"TIMETYPE_FAIL"_s, u"TIMETYPE_UNSC"_s, u"TIMETYPE_TITL"_s};
    return type >= 0 && type < keys.size() ? VarnekLan::TranslateText(keys[type]) : QString();
}

bool Tius::isReserved(const QString &id) {
    for (int type = Production; type < Title; ++type) {
        if (id == modCommon::StateCodeToText(type))
            return true;
    }
    return false;
}

// --- Following states

// The machine's own setting comes first. Each new stop asks for it.
QString Tius::GetNext(const QString &machine, const QString &id) {
    // One query gets both settings, and Place puts the machine's before the general one. The key
    // in z9mtp1 is machine and state with a hyphen: M7-SET for state SET on machine M7.
    const auto settings =
        edb().query(u"SELECT 1 AS Place,Id_TUNext FROM z9mtp1 WHERE Id=%1 UNION ALL "
                    "SELECT 2 AS Place,Id_TUNext FROM z9tius WHERE Id=%2 ORDER BY Place"_s.arg(
                        sqlText(machine + u'-' + id), sqlText(id)));
    // A machine row with an empty next state doesn't count as a setting; the general one is then
    // used. A failed query gives an empty answer.
    for (int row = 0; settings && row < settings->rowCount(); ++row) {
        if (const QString next = settings->text(row, 1); !next.isEmpty())
            return next;
    }
    return {};
}

bool Tius::MyTimeUsageIsExcess(const QString &id) {
    for (EdbRows rows({.table = u"TiUs"_s, .fields = u"Id_TUNext"_s, .where = u"Id_TUNext="_s + sqlText(id)});
         rows; rows.next()) {
        // Compared again here, as the database may match texts more loosely than QString does.
        if (rows.text("Id_TUNext") == id)
            return true;
    }
    return false;
}

int Tius::GetMaxTimeAndNext(const QString &id, QString &next) {
    EdbRows rows(
        {.table = u"TiUs"_s, .fields = u"MaxTime,Id_TUNext"_s, .where = u"Id="_s + sqlText(id), .limit = 1});
    if (!rows)
        return 0;
    next = rows.text("Id_TUNext");
    return rows.integer("MaxTime");
}

QString Tius::GetTUIdOnPStart() {
    return firstId(u"PStart=1"_s);
}

QString Tius::GetTUTypeDef(int type) {
    return firstId(u"TypeDef<>0 AND TUType="_s + QString::number(type));
}

Tius::Filter Tius::FilterType(qint64 userRoles, const QString &id, bool ignoreDateTime,
                              const QString &dateTime, int recentSeconds, bool &needManualProdInformer) {
    // Set before the first return, so the caller's variable has a value on every path.
    needManualProdInformer = false;
    if (VarnekUtiCommon::IsBitSet(userRoles, Pers::Supervisor))
        return All;
    // For a state that is already there its own type decides, not its age or the person's right to
    // enter production time.
    if (!id.isEmpty())
        return GetType(id) == Production ? All : AllButProduction;
    // With recentSeconds 600, a stamp from 540 seconds ago is recent and one from 600 seconds ago
    // is not. A stamp in the future gives a negative distance and counts as recent.
    const bool recent =
        !ignoreDateTime && VarnekUtiCommon::StampToDate(dateTime).secsTo(Regional::SafeNow()) < recentSeconds;
    if (VarnekUtiCommon::IsBitSet(userRoles, Pers::EntersProductionTime))
        return recent ? All : AllButProduction;
    // A person without the right never gets production here; for a recent time the caller is told
    // so through this flag.
    needManualProdInformer = recent;
    return AllButProduction;
}

// --- Order

int Tius::OrderGetNew() {
    // One more than the highest order, so 0 in an empty table.
    EdbRows rows({.table = u"TiUs"_s, .fields = u"`Order`"_s, .orderBy = u"`Order` DESC"_s, .limit = 1});
    return rows ? rows.integer("Order") + 1 : 0;
}

int Tius::OrderGetNext(const QString &id) {
    Tius chosen;
    // An unknown id means the end of the outline.
    if (!chosen.GetRecord(id))
        return OrderGetNew();
    // The first row that is no longer below the chosen one: what is put before it belongs to the same parent.
    EdbRows rows({.table = u"TiUs"_s,
                  .fields = u"`Order`"_s,
                  .where = u"`Order`>%1 AND Level<=%2"_s.arg(chosen.Order).arg(chosen.Level),
                  .limit = 1});
    return rows ? rows.integer("Order") : OrderGetNew();
}

bool Tius::OrderRecalculate(int from, int to, int increment) {
    // With from 3, to 0 and increment 1, the orders 5, 4, 3 become 6, 5, 4 in this sequence, which
    // leaves 3 free. Starting with 3 would put two rows on 4.
    QString where = u"`Order`>="_s + QString::number(from);
    if (to != 0)
        where += u" AND `Order`<"_s + QString::number(to);
    return runInTransaction([&] {
        // From the end, so that no two rows ever share a place.
        EdbRows rows(
            {.table = u"TiUs"_s, .fields = u"Id,`Order`"_s, .where = where, .orderBy = u"`Order` DESC"_s});
        // No rows to move is a success, a failed query is not. The loop stops at the first change
        // that can't be sent, and false goes to runInTransaction.
        bool done = !rows.failed();
        for (; done && rows; rows.next()) {
            done = record::sendUpdate<Tius>(
                rows.text("Id"),
                ChangeRecord::update(u"TiUs"_s).set(u"Order"_s, rows.integer("Order") + increment));
        }
        return done;
    });
}

// --- Changes

bool Tius::Insert(QString *error) const {
    return record::sendNew(*this, error);
}

bool Tius::Delete(const QString &id) {
    return record::sendRemoval<Tius>(id);
}
