// What a machine did and produced in a period, as rows for the screens' grids (cells parted by tabs). There
// may be one more than a grid shows, so that it tells.
#pragma once
#include "data/order/productTypes.h"
#include "data/record/Tspr.h"
#include "data/record/Tstu.h"

// A production record, and how lists show it.
struct ListedProduction : Tspr {
    int prodType = modMain::NoProduct;
    QString cells;
};

// The same for what a machine did.
struct ListedPeriod : Tstu {
    QString cells;
};

namespace modMain {

struct PeriodRows {
    QString machine; // a comma list for several: one question for all of them
    QString from;
    QString to;               // not included
    bool withMachine = false; // for lists of several machines: the machine and the day in cells of their own
    bool lookBack = false;    // also what holds at the beginning
    bool withHistory = false; // also what nobody can change any more
};

// Time usages of the table TSTU or TSTF. Cells: link mark, start, end, ... as the time sheet shows them; the
// last five are id, start stamp, type, end stamp and ERP id.
QList<ListedPeriod> LoadTimeUsages(const QString &table, const PeriodRows &period, bool onlyOpen);
void LoadTimeUsageRows(const QString &table, const PeriodRows &period, bool onlyOpen, QStringList &rows);

// Until it ended, or now; a night in which the clocks change has its own length.
int secondsSoFar(const Tstu &period);

struct ProductionFilter {
    QString orderNumber = {}; // contained in PN, letter for letter
    bool onlyPaused = false;
    // User-defined fields, by variable, that contain a text each.
    QList<std::pair<QString, QString>> fields = {};
    QString condition = {}; // instead of the period's start and the filters above; made with sqlText
};
QList<ListedProduction> listedProductions(const QList<Tspr> &records, bool withMachine = false);
// When the period holds none, looking back finds the last good product before it.
QList<ListedProduction> LoadProductions(const PeriodRows &period, const ProductionFilter &filter);
void LoadProductionRows(const PeriodRows &period, const ProductionFilter &filter, QStringList &rows);

} // namespace modMain
