// What frmConfMTP lists: the time usages of a machine, and the products that it makes in one of them.
#pragma once
#include "data/machine/Mtp1.h"
#include "data/machine/Mtp2.h"
#include "data/order/productTypes.h"
#include "platform/ui/ComboBox.h"

struct Tius;

struct UsedTimeUsage : Mtp1 { // without an Id it is not stored: the one that stands for all production
    QString timeUsage;        // its id
    QString description;
    int type = -1;
    QString next; // its description

    void setKeyOn(const QString &machine) { SetKey(machine, timeUsage); }
};

struct ProductStandard : Mtp2 {
    QString product;
    QString start; // from which moment it holds
    QString description;
    int type = modMain::NoProduct;

    void setKeyOn(const QString &machine, const QString &timeUsage) {
        SetKey(machine, timeUsage, product, start);
    }
};

namespace standards {

QList<UsedTimeUsage> timeUsagesOf(const QString &machine); // in the order of the outline

struct Standards {
    QList<ProductStandard> list; // by product and start
    bool isWhole = true;         // there are no more
};
// Those whose product holds one of the words, at most so many.
Standards productsOf(const QString &machine, const QString &timeUsage, const QString &words, int most);

// Of the ids those that the table holds, in one question.
QStringList existing(const QString &table, const QStringList &ids);
// Of the machines those that use it.
QStringList machinesWith(const QString &timeUsage, const QStringList &machines);
QStringList chosenTimeUsages(); // for any machine
// Of the machines those for which nobody has chosen any: operators can choose each.
QStringList offeringAll(const QStringList &machines);
// What stands for the same on the machines that have it: of a standard that holds now the one that holds
// there now, of an earlier or later one that with the same start.
QStringList counterparts(const ProductStandard &standard);
// Those that begin at the same moment.
QStringList withSameStart(const ProductStandard &standard, const QStringList &machines);

// By machine, the one that it has for the product at that moment; without one the first that follows.
QHash<QString, Mtp2> ofMachines(const QString &timeUsage, const QString &product, const QString &moment);

// What a machine can go on with after a time usage: none, any state of a kind, the one before, or one of
// those.
void fillNextTimeUsages(ui::ComboBox *list, const QList<Tius> &timeUsages);
// The entry has the colour of the type that was chosen; without one it looks like its neighbour.
void colorByType(ui::ComboBox *entry, int type, const ui::ComboBox *neighbour);

constexpr int daysOfWeek = 7;
QString dayName(int day);   // short; 0 is Sunday
QString daysText(int days); // bits

} // namespace standards
