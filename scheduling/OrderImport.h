// Rows of a file as new orders: what they say is checked as if somebody had typed it.
#pragma once
#include "data/area/Line.h"
#include "data/machine/Mach.h"
#include "data/order/Prod.h"
#include "scheduling/OrderPlanner.h"

struct ImportedOrder {
    PlannedOrder planned;
    QString key; // by which other rows of the file call it
    QStringList predecessors;
    QList<int> linkTypes;       // one for each
    bool wasExported = false;   // with the whole plan, where several may be parts of one order
    QString changed = {};       // when the order was made or changed last, as the list had it
    QByteArrayList untold = {}; // what a list of one's own leaves to the order that has its number
};

// Asks the database once for each area, machine and product, however many rows there are.
class OrderImport {
public:
    // An exported list has so many. Plants also have lists of their own: whoever adds a column reads both.
    static constexpr int columns = 34;

    // stored: the orders for which rows were exported, by their keys in capitals.
    explicit OrderImport(const QHash<QString, sche> &stored) : m_stored(stored) {}

    // The orders that an exported list names as its own, and the numbers that it gives them.
    static QMultiHash<QString, QString> keys(const QStringList &rows);
    // Spreadsheets write 0045 as 45 once they open a file of their own: that is the stored text.
    static QString withZeros(const QString &imported, const QString &stored);
    // Nothing: the fault tells why not, and shows the row. With an order it names times that were left out.
    std::optional<ImportedOrder> read(const QString &row, QString &fault);

private:
    struct Row;
    void check(Row &row);
    void checkPlace(Row &row);
    void checkProduct(Row &row);
    void checkDates(Row &row);
    void checkNumbers(Row &row);
    void ungroup(QString &number, double stored);
    void checkTexts(Row &row);
    void estimate(Row &row);

    const QHash<QString, sche> m_stored;
    std::optional<bool> m_pointGroups, m_commaGroups; // thousands, as people have said
    QHash<QString, Line> m_lines;                     // an empty one: there is none with a description
    QHash<QString, std::optional<Mach>> m_machines;
    QHash<QString, std::optional<Prod>> m_products;
};
