#include "data/record/periodRows.h"

#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "data/machine/Tius.h"
#include "data/order/Prod.h"
#include "data/order/productTypes.h"
#include "data/people/Tspe.h"
#include "data/people/Tste.h"
#include "data/record/Tspr.h"
#include "data/record/Tstu.h"
#include "data/record/realTime.h"
#include "data/recordTexts.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::StampToDate;

namespace {

constexpr qsizetype mostRows = 32767; // that a grid shows

const QString latestFirst = u"MachDate DESC,Id DESC"_s;

// Who changed the record last, and when; both empty for who never did.
template <typename Record>
QString changeCells(const Record &record, QString (*dateText)(const QString &stamp)) {
    return record.Modified.isEmpty() ? u"\t"_s : record.Id_Mod + u'\t' + dateText(record.Modified);
}

QString timeUsageRow(const Tstu &period, bool withMachine) {
    quint8 type;
    QString description;
    const bool isKnown = Tius::GetTypeAndDescription(period.Id_TU, type, description);
    const bool isOpen = period.EndTime.isEmpty();
    QStringList cells{modMain::LikePattern(period.Link)};
    if (withMachine)
        cells << period.Id_Process() << localform::shortDate(StampToDate(period.StartTime()));
    cells << period.Id_TU << description << (isKnown ? Tius::TimeUsageDecodeType(type).left(1) : QString())
          << VarnekUtiCommon::StampToTimeText(period.StartTime())
          << (isOpen ? QString() : VarnekUtiCommon::StampToTimeText(period.EndTime))
          << modCommon::SecondsToMinSecText(isOpen ? 0 : period.Secs) << period.Id_Author
          << modMain::NormaliseDateText(period.Created) << changeCells(period, &modMain::NormaliseDateText)
          << period.Id << period.StartTime() << QString::number(type) << period.EndTime << period.Id_Sync;
    return cells.join(u'\t');
}

// Products that rows name, each read once.
class Products {
public:
    struct Entry {
        QString description;
        quint8 type = modMain::NoProduct;
        bool inPercent = false;
    };
    const Entry &operator[](const QString &id) {
        const auto known = m_entries.constFind(id);
        if (known != m_entries.cend())
            return *known;
        Prod product;
        Entry entry;
        if (product.GetRecord(id))
            entry = {product.DescByLang(program().person.Lang), product.ProdType, product.InPct != 0};
        return *m_entries.insert(id, entry);
    }

private:
    QHash<QString, Entry> m_entries;
};

QString productionRow(const Tspr &record, bool withMachine, Products &products) {
    constexpr quint8 goesOn = 3;
    const QString machine = VarnekUtiCommon::WithoutStamp(record.MachDate);
    const QString stamp = VarnekUtiCommon::StampOf(record.MachDate);
    const Products::Entry &product = products[record.Id_Prod];
    QStringList cells{
        !record.Id_Paused.isEmpty() && record.Paused == goesOn ? u">"_s : modMain::LikePattern(record.Link)};
    if (withMachine)
        cells << machine << localform::shortDate(StampToDate(stamp))
              << VarnekUtiCommon::StampToTimeText(stamp);
    else
        cells << modMain::DateWithMidnight(stamp);
    const auto number = [](double value) { return localform::numberText(value); };
    cells << record.PN << modCommon::FormatNumberText(record.Qt, product.inPercent) << record.Id_Prod
          << product.description << modMain::GetProdTypeText(product.type).left(1) << number(record.Qa)
          << number(record.Qb) << number(record.Qc) << Tste::MachineActTeam(machine, stamp)
          << Tspe().ProcessActPersons(machine, stamp) << record.Id_Author
          << modMain::DateWithMidnight(record.Created) << changeCells(record, &modMain::DateWithMidnight)
          << record.Id << stamp << QString::number(product.type) << QString::number(record.Paused)
          << record.Id_Paused << record.Id_Sync << u"0"_s;
    return cells.join(u'\t');
}

} // namespace

void modMain::LoadTimeUsageRows(const QString &table, const PeriodRows &period, bool onlyOpen,
                                QStringList &rows) {
    const auto load = [&](const QString &from, const QString &to, const QString &order, int limit) {
        return record::load<Tstu>({.table = table,
                                   .where = machineRange(period.machine, from, to),
                                   .orderBy = order,
                                   .limit = limit});
    };
    QList<Tstu> periods;
    if (period.lookBack) {
        periods = load(realTime::before(period.from), period.from, latestFirst, 1);
        if (!periods.isEmpty() && !periods[0].EndTime.isEmpty() && periods[0].EndTime < period.from)
            periods.clear();
    }
    periods += load(period.from, period.to, {}, int(mostRows));
    for (const Tstu &one : std::as_const(periods)) {
        if (rows.size() >= mostRows)
            return;
        if (!onlyOpen || one.Secs == 0)
            rows << timeUsageRow(one, period.withMachine);
    }
}

void modMain::LoadProductionRows(const PeriodRows &period, const ProductionFilter &filter,
                                 QStringList &rows) {
    QString condition = filter.condition;
    if (condition.isEmpty()) {
        condition = machineRange(period.machine, period.from, period.to);
        if (filter.onlyPaused)
            condition += u" AND Paused=1"_s;
        if (!filter.orderNumber.isEmpty())
            condition += u" AND LOCATE("_s + sqlText(filter.orderNumber) + u",PN)>0"_s;
    }
    QList<Tspr> records =
        record::load<Tspr>({.table = u"TSPR"_s, .where = condition, .limit = int(mostRows)});
    if (records.isEmpty() && period.lookBack && filter.condition.isEmpty())
        records = record::load<Tspr>(
            {.table = u"TSPR"_s,
             .where = machineRange(period.machine, realTime::before(period.from), period.from) + u" AND "_s +
                      IsOfProdType(u"TSPR"_s, GoodProduct),
             .orderBy = latestFirst,
             .limit = 1});
    Products products;
    for (const Tspr &one : std::as_const(records)) {
        if (rows.size() >= mostRows)
            return;
        rows << productionRow(one, period.withMachine, products);
    }
}
