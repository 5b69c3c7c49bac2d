/*
 * Finds, builds and removes the standards of a product on a machine. A key is machine-time
 * usage-product-start, so one standard can have several versions, and the one in force is the
 * latest whose start is not after the moment asked for. There are two ways to it: findInForce
 * fetches the whole record in one SQL question, while GetId searches lists of ids kept in memory
 * until the table changes. Both can fall back from a time usage of production type to the general
 * one, "0".
 */
#include "data/machine/Mtp2.h"

#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/localstore/VarnecPDB.h"
#include "data/belongings.h"
#include "data/fields/fieldChanges.h"
#include "data/machine/Mach.h"
#include "data/machine/Tius.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

const QString everyProduction = u"0"_s;

// An empty time usage becomes "0": M1 and P7 give "M1-0-P7-". The start follows the last hyphen,
// which also keeps P7 apart from P70.
QString standardKey(const QString &machine, const QString &timeUsage, const QString &product) {
    return machine + u'-' + (timeUsage.isEmpty() ? everyProduction : timeUsage) + u'-' + product + u'-';
}

// The last version until the date, when the next one begins, and the place in which it is preferred.
QString versionUntil(const QString &key, const QString &date, int preference, const QString &condition = {}) {
    // Filling up with nines makes a date without a time cover its whole day: eight digits get
    // 999999 behind them.
    const QString last = sqlText(key + date.leftJustified(14, u'9'));
    // Ids of one standard differ only in their start, so the highest one up to the limit is the
    // version in force, and the lowest one above it tells when that ends. The brackets let each
    // part of a UNION have its own ORDER BY and LIMIT. All places are filled in by one arg call,
    // so a % inside a value is not replaced again.
    return u"(SELECT *,(SELECT RIGHT(MIN(Id),14) FROM z9mtp2 WHERE Id>%1 AND Id<=%2) AS Until,"
           "%3 AS Preference FROM z9mtp2 WHERE Id>=%4 AND Id<=%1%5 ORDER BY Id DESC LIMIT 1)"_s.arg(
               last, sqlText(key + QString(14, u'9')), QString::number(preference), sqlText(key + u'0'),
               condition);
}

struct Asked {
    QString machine;
    QString timeUsage;
    QString product;
    QString date;
};

// The standard in force, in one question. With the fallback a time usage of production type without a
// standard takes that of "0". until: when the next version begins.
bool findInForce(const Asked &asked, bool fallBack, Mtp2 &found, QString *until = nullptr) {
    // Both keys are needed later to check the row that comes back.
    const QString key = standardKey(asked.machine, asked.timeUsage, asked.product);
    const QString generalKey = standardKey(asked.machine, everyProduction, asked.product);
    const QString date = asked.date.isEmpty() ? VarnekUtiCommon::GetNowStamp() : asked.date;
    QString versions = versionUntil(key, date, 0);
    // When the general standard is asked for already, a second part would only repeat the first.
    if (fallBack && key != generalKey) {
        // The type is tested inside the SQL, which saves a question of its own.
        versions += u" UNION ALL "_s + versionUntil(generalKey, date, 1,
                                                    u" AND EXISTS (SELECT 1 FROM z9tius WHERE Id="_s +
                                                        sqlText(asked.timeUsage) + u" AND TUType=0)"_s);
    }
    // The own standard has preference 0 and the general one 1, so the own one wins even if the
    // general one has a later start.
    const auto rows = edb().query(u"SELECT * FROM ("_s + versions + u") s ORDER BY Preference LIMIT 1"_s);
    Mtp2 row;
    if (!rows || rows->rowCount() == 0 || !record::readJoined(*rows, 0, 0, row))
        return false;
    // The database takes "a", "A" and "á" for equal.
    const QString foundKey = row.Standard();
    if (foundKey != key && foundKey != generalKey)
        return false;
    // Written after the checks, so that a failure leaves the caller's record as it was.
    found = row;
    if (until)
        *until = rows->text(0, rows->columnIndex("Until"));
    return true;
}

// The ids of a standard's versions, the latest first, until the table changes.
QStringList versionsOf(const QString &key) {
    // Shared by all calls; an empty list is kept as well, so a standard without versions isn't
    // asked for again.
    static VarnecPDB::Kept<QHash<QString, QStringList>> known({u"MTP2"_s});
    const auto versions = known.now();
    if (const auto kept = versions->constFind(key); kept != versions->constEnd())
        return *kept;
    QStringList ids = columnTexts(
        {.table = u"MTP2"_s,
         .fields = u"Id"_s,
         .where = u"Id>=%1 AND Id<=%2"_s.arg(sqlText(key + u'0'), sqlText(key + QString(14, u'9'))),
         .orderBy = u"Id DESC"_s});
    // The database takes "a", "A" and "á" for equal.
    const bool isKnown = wasAnswered();
    ids.removeIf([&](const QString &id) { return !id.startsWith(key); });
    // A failure is not kept, else its empty list would stand until the table changes.
    if (isKnown)
        versions->insert(key, ids);
    return ids;
}

} // namespace

QString Mtp2::Properties() {
    // The names are parted by commas here and by tabs in the result, so no name may hold a comma.
    return u"id,description,resulttype,equivalents,cycleot,cyclet,cycleq,npcauto,activity,opers,calculation,"
           "disallowconfig,propagate,datetime,operationtime,resultinpct"_s.replace(u',', u'\t');
}

// --- The key

void Mtp2::SetKey(const QString &machine, const QString &timeUsage, const QString &product, QString start,
                  bool adjustToNow) {
    const QString now = VarnekUtiCommon::GetNowStamp();
    // Stamps compare as text. A start in the future is drawn back to now only with adjustToNow; a
    // past one stays.
    if (start.isEmpty() || (adjustToNow && start > now))
        start = now;
    Id = standardKey(machine, timeUsage, product) + start;
}

bool Mtp2::TakeMachineValues(const QString &machine) {
    Mach source;
    const bool isKnown = source.GetRecord(machine);
    // Without a record of the machine the fields keep their values.
    if (isKnown)
        TakeMachineValues(source);
    return isKnown;
}

void Mtp2::TakeMachineValues(const Mach &source) {
    CycleOT = source.CycleOT;
    CycleT = source.CycleT;
    CycleQ = source.CycleQ;
    NPCAuto = qint16(source.NPCAuto);
    Opers = source.Opers;
    Id_Calc = source.Id_Calc;
    OperationTime = source.OperationTime;
    // The activity is not the machine's but starts at the full 100.
    ActPct = 100;
}

bool Mtp2::replaceKeyPart(int part, const QString &text) {
    QStringList parts = Id.split(u'-');
    // The parts are 0 machine, 1 time usage, 2 product and 3 start. A key with a hyphen inside one
    // of them has more than four and is refused; the caller must keep part within 0 to 3.
    if (parts.size() != 4)
        return false;
    parts[part] = text;
    Id = parts.join(u'-');
    return true;
}

// --- In force at a moment

// Asked for with every record; the versions are few.
QString Mtp2::GetId(const QString &machine, const QString &timeUsage, const QString &product,
                    const QString &date) {
    const QString moment = (date.isEmpty() ? VarnekUtiCommon::GetNowStamp() : date).leftJustified(14, u'9');
    const auto inForce = [&](const QString &key) {
        const QStringList versions = versionsOf(key);
        // The latest comes first, so the first start that is not after the moment is in force: of
        // starts 30, 20 and 10, the moment 25 finds 20.
        const auto last = std::find_if(versions.begin(), versions.end(),
                                       [&](const QString &id) { return id.mid(key.size()) <= moment; });
        return last == versions.end() ? QString() : *last;
    };
    const QString own = inForce(standardKey(machine, timeUsage, product));
    const bool isGeneral = timeUsage.isEmpty() || timeUsage == everyProduction;
    // The type is looked up last, when there is no own standard and the general one could still
    // help.
    if (!own.isEmpty() || isGeneral || Tius::GetType(timeUsage) != Tius::Production)
        return own;
    return inForce(standardKey(machine, everyProduction, product));
}

bool Mtp2::GetNPC(const QString &machine, const QString &timeUsage, const QString &product,
                  const QString &date, Rate &result) {
    // Emptied first, so that a failure leaves no old values behind.
    result = {};
    Mtp2 found;
    if (!findInForce({machine, timeUsage, product, date}, true, found, &result.until))
        return false;
    // A cycle time of 0 gives a rate of 0 instead of a division by zero; a quantity of 120 in a
    // time of 60 gives 2.
    result.rate = found.CycleT == 0 ? 0 : found.CycleQ / found.CycleT;
    result.CycleT = found.CycleT;
    result.CycleQ = found.CycleQ;
    result.NPCAuto = found.NPCAuto;
    result.Id = found.Id;
    result.Id_Calc = found.Id_Calc;
    result.OperationTime = found.OperationTime;
    return true;
}

bool Mtp2::GetOpers(const QString &machine, const QString &timeUsage, const QString &product,
                    const QString &date, float &opers) {
    Mtp2 found;
    // No fallback here: a standard for "0" doesn't answer for another time usage.
    if (!findInForce({machine, timeUsage, product, date}, false, found))
        return false;
    opers = found.Opers;
    return true;
}

bool Mtp2::GetRecord(const QString &machine, const QString &timeUsage, const QString &product,
                     const QString &date, bool exactDate) {
    if (!exactDate)
        return findInForce({machine, timeUsage, product, date}, false, *this);
    const QString start = date.isEmpty() ? VarnekUtiCommon::GetNowStamp() : date;
    // With exactDate the start must match the id exactly; the date is not filled up.
    return GetRecordById(standardKey(machine, timeUsage, product) + start);
}

bool Mtp2::GetRecordById(const QString &id) {
    return record::loadById(id, *this);
}

bool Mtp2::CheckIfProdForTU(const QString &machine, const QString &timeUsage) {
    const EdbRows rows({.table = u"MTP2"_s,
                        .fields = u"Id"_s,
                        .where = keyBegins(machine + u'-' + timeUsage + u'-'),
                        .limit = 1});
    // A failure counts as yes, which keeps Mtp1::Delete from removing a setting that may still
    // have products.
    return rows || rows.failed();
}

bool Mtp2::MachWithProduct(const QString &machine, const QString &product) {
    // The inner call keeps the first three parts of the id, the outer one the last of these:
    // "M1-20-P7-" and a start give "P7", whatever the time usage.
    const EdbRows rows({.table = u"MTP2"_s,
                        .fields = u"Id"_s,
                        .where = keyBegins(machine + u'-') +
                                 u" AND SUBSTRING_INDEX(SUBSTRING_INDEX(Id,'-',3),'-',-1)="_s +
                                 sqlText(product),
                        .limit = 1});
    // Unlike in CheckIfProdForTU, a failure means no.
    return bool(rows);
}

// --- Changes

bool Mtp2::Create(QString *error) const {
    return record::sendNew(*this, error);
}

Mtp2::DeleteResult Mtp2::Delete(const QString &machine, const QString &timeUsage, const QString &product,
                                const QString &start) {
    // The parts are joined as they come, so for the general standard the caller passes "0" itself.
    const QString id = machine + u'-' + timeUsage + u'-' + product + u'-' + start;
    // Tells how far the deletion got: it stays at this value until the fields are gone, then moves
    // to NotDeleted, and is returned only when the transaction doesn't succeed.
    DeleteResult result = FieldsNotDeleted;
    const bool done = runInTransaction([&] {
        // Its user-defined fields go with it.
        if (!modFields::DeleteUnusedFieldDefs(id))
            return false;
        result = NotDeleted;
        // What belongs to the standard goes first; if that fails, its record is not touched.
        return belongings::remove(belongings::Of::Standard, id) && record::sendRemoval<Mtp2>(id);
    });
    return done ? Deleted : result;
}
