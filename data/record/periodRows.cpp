/*
 * Turns stored periods and productions into rows of tab-separated cells, each kept beside its
 * record. Time usages go from LoadTimeUsages to timeUsageRow; productions go from LoadProductions
 * through listedProductions, which first gathers products and crews for the whole list, to listed.
 * Both loaders read one table or the history as well through loadFromAll, and both can look back
 * to what was before the period. If one of several queries for records fails, the result is empty
 * instead of partial, so wasAnswered must be asked to tell this from a period without records.
 */
#include "data/record/periodRows.h"

#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/common/unjustified.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/machine/Tius.h"
#include "data/order/Prod.h"
#include "data/people/Tspe.h"
#include "data/people/Tste.h"
#include "data/people/clockRecords.h"
#include "data/people/crew.h"
#include "data/realTime.h"
#include "data/record/Tstu.h"
#include "data/recordTexts.h"
#include "data/recordsById.h"
#include "platform/clock.h"
#include "platform/regional.h"

#include <ranges>

using namespace Qt::StringLiterals;
using VarnekUtiCommon::StampToDate;

namespace {

// Limits each table's query and, once tables are merged, the whole list.
constexpr qsizetype mostRows = 32768;

// Written so that the server looks at the values of each record, not at all values of the field.
QString hasField(const QString &table, const std::pair<QString, QString> &field) {
    return u" AND (SELECT COUNT(*) FROM %4 v WHERE v.Id2=%1.Id AND LOCATE(%2,v.Val)>0 AND "
           "(SELECT Var FROM z9prof WHERE z9prof.Id=v.Id_Field)=%3)>0"_s.arg(
               sqlTable(table), sqlText(field.second), sqlText(field.first),
               table == u"TSPR" ? u"z9prfi"_s : u"z9prfi_h"_s);
}

// From each table of the period, by machine and time.
template <typename Record, typename Load>
QList<Record> loadFromAll(const QString &table, const modMain::PeriodRows &period, const Load &load) {
    if (!period.withHistory)
        return load(table);
    QList<Record> records;
    for (const QString &each : realTime::tablesSince(table, period.from)) {
        records += load(each);
        if (!wasAnswered())
            return {}; // a part would pass for all
    }
    // Sorted before it is cut, so that what goes is the end of the common order and not simply the
    // rows of the table read last.
    std::ranges::stable_sort(records, {}, &Record::MachDate);
    records.resize(std::min(records.size(), mostRows));
    return records;
}

// Who changed the record last, and when; both empty for who never did.
template <typename Record>
QString changeCells(const Record &record, QString (*dateText)(const QString &stamp)) {
    // A tab alone makes two empty cells. Without it, the cells that follow would move to other
    // columns.
    return record.Modified.isEmpty() ? u"\t"_s : record.Id_Mod + u'\t' + dateText(record.Modified);
}

QString timeUsageRow(const Tstu &period, bool withMachine) {
    quint8 type;
    QString description;
    const bool isKnown = Tius::GetTypeAndDescription(period.Id_TU, type, description);
    // An unjustified stop shows the letter of a failure, while the cell with the type's number,
    // further on, keeps the type that was looked up.
    const int shownType = period.Id_TU == unjustified ? int(Tius::Failure) : type;
    const bool isOpen = period.EndTime.isEmpty();
    // With the machine, a row has two more cells. changeCells fills two with a single text.
    // Whoever reads cells by position depends on this order.
    QStringList cells{modMain::LikePattern(period.Link)};
    if (withMachine)
        cells << period.Id_Process() << localform::shortDate(StampToDate(period.StartTime()));
    cells << period.Id_TU << description
          << (isKnown ? Tius::TimeUsageDecodeType(shownType).left(1) : QString())
          << VarnekUtiCommon::StampToTimeText(period.StartTime())
          << (isOpen ? QString() : VarnekUtiCommon::StampToTimeText(period.EndTime))
          << modCommon::SecondsToMinSecText(modMain::secondsSoFar(period)) << period.Id_Author
          << modMain::NormaliseDateText(period.Created) << changeCells(period, &modMain::NormaliseDateText)
          << period.Id << period.StartTime() << QString::number(type) << period.EndTime << period.Id_Sync;
    return cells.join(u'\t');
}

// The clock-in records in force at the moments of a list of productions.
template <typename Record>
class ClockIns {
public:
    explicit ClockIns(const QList<Tspr> &productions) {
        if (productions.isEmpty())
            return;
        // One range serves all productions, from the earliest moment to just past the latest, so
        // that a clock-in at the latest moment itself is included.
        QString first = productions.first().DateTime(), last = first;
        QStringList machines;
        for (const Tspr &production : productions) {
            const QString stamp = production.DateTime();
            first = std::min(first, stamp);
            last = std::max(last, stamp);
            // Comparing with the last name keeps runs of one machine short; removeDuplicates takes
            // care of machines that alternate.
            if (machines.isEmpty() || machines.last() != production.Machine())
                machines << production.Machine();
        }
        machines.removeDuplicates();
        m_records = clockRecords::ofMachines<Record>(machines, first, VarnekUtiCommon::StampAfter(last, 1));
    }
    Record at(const Tspr &production) const {
        const auto records = m_records.constFind(production.Machine());
        if (records == m_records.cend())
            return {};
        // The search from the end needs the records of a machine in order of time. With clock-ins
        // at 06:00 and 14:00, a production at 13:59 gets the first and one at 14:00 the second; at
        // 05:00 it gets an empty record.
        const auto inForce = std::find_if(records->crbegin(), records->crend(), [&](const Record &record) {
            return VarnekUtiCommon::StampOf(record.MachDate) <= production.DateTime();
        });
        return inForce == records->crend() ? Record() : *inForce;
    }

private:
    QHash<QString, QList<Record>> m_records;
};

// Who worked at the moments of productions. New records have one moment: that takes one question.
class Crews {
public:
    explicit Crews(const QList<Tspr> &productions) {
        const auto isElsewhere = [&](const Tspr &production) {
            return production.MachDate != productions.first().MachDate;
        };
        // An empty list calls the lambda for nothing, so first() isn't reached, and it loads no
        // crew at all. One production from another moment or machine is enough to load the
        // clock-in records.
        if (std::any_of(productions.begin(), productions.end(), isElsewhere)) {
            m_teams = ClockIns<Tste>(productions);
            m_persons = ClockIns<Tspe>(productions);
        } else if (!productions.isEmpty()) {
            m_only = crewAt(productions.first().Machine(), productions.first().DateTime());
        }
    }
    Crew at(const Tspr &production) const {
        if (m_only)
            return *m_only;
        const Tste team = m_teams.at(production);
        // A team record with InOut 0 says that no team is there from then on, so the cell stays
        // empty.
        return {team.InOut != 0 ? team.Id_Team : QString(), m_persons.at(production).OperNames};
    }

private:
    std::optional<Crew> m_only;
    // ClockIns has no default constructor; made from an empty list, it asks nothing.
    ClockIns<Tste> m_teams{QList<Tspr>()};
    ClockIns<Tspe> m_persons{QList<Tspr>()};
};

// By upper-case id.
QHash<QString, Prod> productsOf(const QList<Tspr> &productions) {
    // Shared by all calls, so only products that aren't in it yet are loaded. An id that isn't
    // found adds nothing and is asked for again with the next list.
    static VarnecPDB::Kept<QHash<QString, Prod>> kept({u"Prod"_s});
    const auto known = kept.now();
    QStringList missing;
    for (const Tspr &production : productions) {
        if (!known->contains(production.Id_Prod.toUpper()))
            missing << production.Id_Prod;
    }
    missing.removeDuplicates();
    known->insert(record::loadByIds<Prod>(missing));
    return *known;
}

// What the rows of productions name beside them.
struct Surroundings {
    // Made once for a list, so that listed finds products and crews in memory and needs no query
    // of its own for them in each row.
    explicit Surroundings(const QList<Tspr> &productions)
        : products(productsOf(productions)), crews(productions) {}
    QHash<QString, Prod> products;
    Crews crews;
};

ListedProduction listed(const Tspr &record, bool withMachine, const Surroundings &around) {
    constexpr quint8 goesOn = 3;
    const QString stamp = record.DateTime();
    const auto product = around.products.constFind(record.Id_Prod.toUpper());
    const bool isKnown = product != around.products.cend();
    // A production whose product isn't found is still listed, with an empty description and the
    // type NoProduct.
    const int type = isKnown ? product->ProdType : int(modMain::NoProduct);
    const Crew crew = around.crews.at(record);
    // The sign needs both an Id_Paused and the state 3. Otherwise the cell comes from the record's
    // link.
    QStringList cells{
        !record.Id_Paused.isEmpty() && record.Paused == goesOn ? u">"_s : modMain::LikePattern(record.Link)};
    // Machine, date and time take three cells here instead of one, so the cells behind them stand
    // two places further on.
    if (withMachine)
        cells << record.Machine() << localform::shortDate(StampToDate(stamp))
              << VarnekUtiCommon::StampToTimeText(stamp);
    else
        cells << modMain::DateWithMidnight(stamp);
    const auto number = [](double value) { return localform::numberText(value); };
    cells << record.PN << modCommon::FormatNumberText(record.Qt, isKnown && product->InPct != 0)
          << record.Id_Prod << (isKnown ? product->DescByLang(program().person.Lang) : QString())
          << modMain::GetProdTypeText(type).left(1) << number(record.Qa) << number(record.Qb)
          << number(record.Qc) << crew.team << crew.persons << record.Id_Author
          << modMain::DateWithMidnight(record.Created) << changeCells(record, &modMain::DateWithMidnight)
          << record.Id << stamp << QString::number(type) << QString::number(record.Paused) << record.Id_Paused
          << record.Id_Sync << u"0"_s;
    return {record, type, cells.join(u'\t')};
}

} // namespace

int modMain::secondsSoFar(const Tstu &period) {
    const QDateTime end =
        period.EndTime.isEmpty() ? Regional::SafeNow() : VarnekUtiCommon::StampToDate(period.EndTime);
    // A start that lies ahead of the clock would give a negative length; it counts as 0.
    return int(std::max<qint64>(
        0, clockwork::secondsBetween(VarnekUtiCommon::StampToDate(period.StartTime()), end)));
}

QList<ListedPeriod> modMain::LoadTimeUsages(const QString &table, const PeriodRows &period, bool onlyOpen) {
    const QStringList machines = period.machine.split(u',');
    QList<Tstu> periods = loadFromAll<Tstu>(table, period, [&](const QString &source) {
        return record::load<Tstu>({.table = source,
                                   .where = machineRanges(machines, period.from, period.to) +
                                            (onlyOpen ? u" AND Secs=0"_s : QString()),
                                   .limit = int(mostRows)});
    });
    if (period.lookBack && wasAnswered()) {
        // A period that began before the range isn't found by it, but may reach into it. With a
        // range from 06:00, one that ended at 06:10 stays and one that ended at 06:00 goes;
        // onlyOpen drops both, as they have an end.
        QList<Tstu> goingOn = realTime::latestOfEach<Tstu>(table, machines, period.from, Tstu::HoldsTime());
        goingOn.removeIf([&](const Tstu &one) {
            return !one.EndTime.isEmpty() && (onlyOpen || one.EndTime <= period.from);
        });
        periods = wasAnswered() ? goingOn + periods : QList<Tstu>(); // a part would pass for all
        // The added periods stand in front, and a stable sort keeps them ahead of others with the
        // same key.
        std::ranges::stable_sort(periods, {}, &Tstu::MachDate);
    }
    QList<ListedPeriod> rows;
    // The periods from before the range can take the list past the limit again, so it is cut once
    // more.
    for (const Tstu &one : periods.first(std::min(periods.size(), mostRows)))
        rows.append({one, timeUsageRow(one, period.withMachine)});
    return rows;
}

void modMain::LoadTimeUsageRows(const QString &table, const PeriodRows &period, bool onlyOpen,
                                QStringList &rows) {
    // Appends to what rows already holds.
    for (const ListedPeriod &one : LoadTimeUsages(table, period, onlyOpen))
        rows << one.cells;
}

QList<ListedProduction> modMain::listedProductions(const QList<Tspr> &records, bool withMachine) {
    const Surroundings around(records);
    QList<ListedProduction> rows;
    for (const Tspr &one : records)
        rows << listed(one, withMachine, around);
    return rows;
}

QList<ListedProduction> modMain::LoadProductions(const PeriodRows &period, const ProductionFilter &filter) {
    // The condition is made anew for each table, because hasField has to name that table and the
    // field values that belong to it.
    const auto load = [&](const QString &table) {
        QString condition = filter.condition;
        // A condition from the caller replaces machines, times and the other filters. The period
        // then matters at most for the choice of tables.
        if (condition.isEmpty()) {
            condition = machineRanges(period.machine.split(u','), period.from, period.to);
            if (filter.onlyPaused)
                condition += u" AND Paused=1"_s;
            if (!filter.orderNumber.isEmpty())
                condition += u" AND LOCATE("_s + sqlText(filter.orderNumber) + u",PN)>0"_s;
            for (const auto &field : filter.fields)
                condition += hasField(table, field);
        }
        return record::load<Tspr>({.table = table, .where = condition, .limit = int(mostRows)});
    };
    QList<Tspr> records = loadFromAll<Tspr>(u"TSPR"_s, period, load);
    // When the period is empty, the last good production before it takes its place, sought no
    // further back than the moment that realTime::before gives.
    if (records.isEmpty() && period.lookBack && filter.condition.isEmpty()) {
        const QString oldest = realTime::before(period.from);
        const QStringList tables = realTime::tablesSince(u"TSPR"_s, oldest);
        // Relies on tablesSince naming older tables first. Read backwards, the first hit is the
        // latest production; after a hit or a failed query no further table is asked.
        for (const QString &table : tables | std::views::reverse) {
            if (records.isEmpty() && wasAnswered())
                records = record::load<Tspr>({.table = table,
                                              .where = machineRange(period.machine, oldest, period.from) +
                                                       u" AND "_s + IsOfProdType(table, GoodProduct),
                                              .orderBy = u"MachDate DESC,Id DESC"_s,
                                              .limit = 1});
        }
        // Checked after loading and not in the query: if the last production doesn't fit the
        // filter, the list stays empty, where a condition in the query would bring up an older one
        // as if it were the last.
        records.removeIf([&](const Tspr &last) {
            return (filter.onlyPaused && last.Paused != 1) ||
                   !last.PN.contains(filter.orderNumber, Qt::CaseInsensitive);
        });
    }
    return listedProductions(records, period.withMachine);
}

void modMain::LoadProductionRows(const PeriodRows &period, const ProductionFilter &filter,
                                 QStringList &rows) {
    for (const ListedProduction &one : LoadProductions(period, filter)) {
        // Rows from before the call count too, so several calls that fill the same list keep to
        // the limit together.
        if (rows.size() >= mostRows)
            return;
        rows << one.cells;
    }
}
