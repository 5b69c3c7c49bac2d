// Rows of a file as new orders: what they say is checked as if somebody had typed it.
#pragma once
#include "data/area/Line.h"
#include "data/machine/Mach.h"
#include "data/order/Prod.h"
#include "scheduling/OrderPlanner.h"

#include <functional>

struct ImportedOrder {
    PlannedOrder planned;
    sche original = {}; // for which the row was exported, as it is now; an empty one: there is none
    QString key;        // by which other rows of the file call it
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

    // original: the order for which a row was exported, by its key.
    explicit OrderImport(std::function<sche::Row(const QString &key)> original)
        : m_originalOf(std::move(original)) {}

    // The orders that an exported list names as its own, and the numbers that it gives them.
    static QMultiHash<QString, QString> keys(const QStringList &rows);
    // Nobody has changed the cell, though a spreadsheet may have written it in its own way.
    static bool isSame(const QString &cell, const QString &exported, bool isNumber = false);
    // Unchanged numbers tell how the file writes thousands, and spare a question.
    void learnNumbers(const QStringList &rows);
    // Nothing: the fault tells why not, and shows the row. With an order it names times that were left out.
    std::optional<ImportedOrder> read(const QString &row, QString &fault);

private:
    struct Row;
    void restore(Row &row);
    void check(Row &row);
    void checkPlace(Row &row);
    void checkProduct(Row &row);
    void checkDates(Row &row);
    void checkNumbers(Row &row);
    void ungroup(Row &row, int field);
    void checkTexts(Row &row);
    void estimate(Row &row);

    const std::function<sche::Row(const QString &key)> m_originalOf;
    QHash<QChar, bool> m_partsThousands; // point and comma, as far as the file or people have told
    QHash<QString, Line> m_lines;        // an empty one: there is none with a description
    QHash<QString, std::optional<Mach>> m_machines;
    QHash<QString, std::optional<Prod>> m_products;
};
