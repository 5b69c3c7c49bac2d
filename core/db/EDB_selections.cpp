/*
 * Builds SELECT statements from query descriptions and keeps each fetched result in a numbered
 * slot, where callers move through it, search it and read fields. OpenDatabase hands out the
 * negated slot number, the other methods turn it back into the slot, and EDBClose frees the slot
 * for the next selection. Moving and reading use the fetched rows and don't ask the server again.
 * A position runs from -1, before the first row, to the row count, after the last. Errors are kept
 * per slot and outlast closing until the slot is taken again.
 */
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/db/EDB.h"
#include "core/db/SqlNames.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::stampLength;

namespace {

// Built once, on the first call. Tables that share an order stand in one text, separated by
// blanks, and get an entry each: "Regi SPCa" becomes two entries with "DateTime,Id".
const QHash<QString, QString> &tableOrders() {
    static const QHash<QString, QString> orders = [] {
        const std::pair<const char *, const char *> lists[] = {
            {"TsPe TsTe TSTU TSPR TSIO Sche Ctrl CtFi PrFi Envi TsCo TsTc TsPF TSTF", "MachDate,Id"},
            {"Regi SPCa", "DateTime,Id"},
            {"SPCD", "Id2,SubGroup,Id"},
            {"DeMa", "Id_Devi,Id_Mach"},
            {"DeLi", "Id_Devi,Id_Line"},
            {"CAPr", "Id_Caut,Id_Prod"},
            {"CAuE", "Id_Task,DateMach"},
            {"CAuF ProF", "Id2,Order"},
            {"Caut_a", "Id,LastUpdate"},
            {"Comb CoPi", "Id"},
            {"ComV", "Id_Comb,Val"},
            {"CAuP", "Id_Task,Id_Pers"},
            {"FiFA FiFP", "Var_Parent,Val_Parent,Var,Val"},
            {"GrLi LinS", "Id_Line"},
            {"LiLi", "Id_Line1,Id_Line2"},
            {"LiMa", "Id_Line,Id_Mach"},
            {"Mach TiUs SPCi CoMi", "Order"},
            {"PeLi", "Id_Pers,Id_Line"},
            {"PeMa", "Id_Pers,Id_Mach"},
            {"PeFP PeFA", "Id_Pers,Id_Var"},
            {"PeFV", "Id_Refa,Id_Reta"},
            {"Peri", "Min,Id"},
            {"PrPr", "Id_Prod1"},
            {"TePe", "Id_Team,Id_Pers"},
            {"TiEx", "Id_TU,DateMach"},
            {"Buff BigD", "DateTime"},
            {"Shie", "Id_Shift"},
            {"TaDe", "Id_Reta,Id_Devi"},
            {"Rous Rost", "Step"},
            {"Sess", "Hash"},
            {"Scsc", "Id_Sche,Id_Pred"},
            {"Scst", "Created,Id"},
            {"Catu", "Id_Caut,Id_Tius"},
            {"Conf", "Id_Devi,Var"},
            {"CONTROL", "Version"},
            {"Stat", "Name,Host"},
            {"StDb", "Id_Devi,Row,Col"},
            {"Visi", "Id_Moni"},
        };
        QHash<QString, QString> byTable;
        for (const auto &[tables, columns] : lists) {
            for (const QString &table : QString::fromLatin1(tables).split(u' '))
                byTable.insert(table, QString::fromLatin1(columns));
        }
        return byTable;
    }();
    return orders;
}

QString selectionText(const EdbQuery &query) {
    const QString table = sqlTable(query.table, query.baseline);
    QStringList tables{table};
    // Pairs the plain name of each table with the name it is read under. The joins must be added
    // before conditions, order and fields are prepared, since those receive this map.
    QHash<QString, QString> baselines{{sqlTable(query.table), table}};
    const auto join = [&](const QString &code, int baseline) {
        if (code.isEmpty())
            return;
        // Configuration has no baselines.
        tables << sqlTable(code, modCommon::IsLocalCopyTable(code) ? 0 : baseline);
        baselines.insert(sqlTable(code), tables.last());
    };
    join(query.join1, query.baseline1);
    join(query.join2, query.baseline2);

    // The tables are joined by commas alone, so only these conditions link their rows.
    QStringList conditions;
    for (const QString &condition : {query.where, query.whereJoin1, query.whereJoin2}) {
        // The brackets keep an OR inside its own condition: without them, A OR B joined with C
        // would be read as A OR (B AND C).
        if (!condition.trimmed().isEmpty())
            conditions << u'(' + sqlnames::prepared(condition, baselines) + u')';
    }
    QString order = sqlnames::prepared(query.orderBy, baselines);
    // Puts the table before each column, so "Min,Id" becomes "T.Min,T.Id" for a table T. This
    // keeps Id unambiguous among joined tables and lets a column be called Order, a reserved word
    // that is accepted after a dot.
    if (order.isEmpty())
        order = table + u'.' + EDB::DbOrderFields(query.table).replace(u',', u',' + table + u'.');

    QString text = u"SELECT "_s +
                   (query.fields.isEmpty() ? u"*"_s : sqlnames::prepared(query.fields, baselines)) +
                   u" FROM "_s + tables.join(u',');
    if (!conditions.isEmpty())
        text += u" WHERE "_s + conditions.join(u" AND "_s);
    text += u" ORDER BY "_s + order;
    // A limit of 0 means no limit; 50 gives "LIMIT 0,50", the first 50 rows.
    if (query.limit != 0)
        text += u" LIMIT 0,"_s + QString::number(query.limit);
    return text;
}

} // namespace

// A history table is ordered like its base table: "Peri_h" is looked up as "Peri" and gives
// "Min,Id". Codes without an entry are ordered by Id.
QString EDB::DbOrderFields(const QString &table) {
    const bool isHistory = table.endsWith("_h"_L1);
    return tableOrders().value(isHistory ? table.chopped(2) : table, u"Id"_s);
}

// Sets db only on success; otherwise the caller's number is unchanged. A result without rows
// counts as a failure and leaves the slot free, with SelectionEmpty as its error.
bool EDB::OpenDatabase(int &db, const EdbQuery &query) {
    const auto result = ask(selectionText(query), {}, query.mode != 1);
    if (!result)
        return false;
    const int number = takeSlot();
    Slot &taken = m_slots[number];
    taken = {};
    if (result->rowCount() == 0) {
        taken.error = SelectionEmpty;
        return false;
    }
    // The slot must be open and filled before the search below, which reaches it through its
    // number like an outside caller.
    taken.open = true;
    taken.result = result;
    taken.table = query.table;
    taken.baseline = query.baseline;
    if (!query.prefix.isEmpty() || !query.suffix.isEmpty()) {
        if (!dbMoveFirst(-number, query.prefix, query.suffix, query.field, query.condition, false)) {
            EDBClose(-number);
            return false;
        }
    } else if (query.condition == 1) {
        MoveLast(-number);
    }
    db = -number;
    return true;
}

// The lowest free number: callers that close in reverse order always see the same ones.
int EDB::takeSlot() {
    // Slot 0 is never handed out: it collects errors, and its negated number could not be told
    // from 0. It must exist before the first call.
    size_t number = 1;
    while (number < m_slots.size() && m_slots[number].open)
        ++number;
    if (number == m_slots.size())
        m_slots.emplace_back();
    return int(number);
}

// Number -3 means slot 3. Zero, positive, unknown and closed numbers give null. Widening before
// the negation matters because the smallest int has no positive counterpart.
EDB::Slot *EDB::slot(int db) {
    const size_t number = size_t(-qint64(db));
    return db < 0 && number < m_slots.size() && m_slots[number].open ? &m_slots[number] : nullptr;
}

// The slot itself stays, so the numbers of other selections remain valid. Closing twice does
// nothing.
void EDB::EDBClose(int db) {
    if (Slot *closed = slot(db)) {
        closed->open = false;
        closed->result.reset();
    }
}

// An equal value wins (condition 1: its last row, else its first); otherwise, unless `exact`, the nearest one
// on the wanted side that begins with the prefix. A stamp as suffix fits only values of exactly that length:
// machine M1 must not get the rows of M10.
bool EDB::dbMoveFirst(int db, const QString &prefix, const QString &suffix, const QString &field,
                      int condition, bool exact) {
    Slot *selection = slot(db);
    const int column = selection ? selection->result->columnIndex(field) : -1;
    if (column < 0) {
        LetLastError(db, selection ? UnknownColumn : SelectionEmpty);
        return false;
    }
    const QString begin = prefix.toUpper();
    const QString end = suffix.toUpper();
    int equal = -1;
    int nearest = -1;
    QString nearestEnd;
    // Looks at the rows one by one without relying on their order. The position changes only when
    // a row is found.
    for (int row = 0; row < selection->result->rowCount(); ++row) {
        const QString value = selection->result->text(row, column).toUpper();
        if (!value.startsWith(begin))
            continue;
        const QStringView rest = QStringView(value).mid(begin.size());
        if (rest == end) {
            if (condition != 1) {
                selection->position = row;
                return true;
            }
            // Goes on searching, so that a later equal row replaces this one.
            equal = row;
            continue;
        }
        if (exact || (end.size() == stampLength && rest.size() != stampLength))
            continue;
        // Only as many characters as the suffix has are compared: for suffix "20", a rest of
        // "2015" counts as "20" and fits both directions.
        const QStringView compared = rest.left(end.size());
        // For suffix "5" and rests "3", "4" and "7", condition 1 ends at "4" and condition 2 at
        // "7". Among ties, >= keeps the last row and < the first. Other conditions accept only an
        // equal value.
        const bool before = condition == 1 && compared <= end && (nearest < 0 || compared >= nearestEnd);
        const bool after = condition == 2 && compared >= end && (nearest < 0 || compared < nearestEnd);
        if (before || after) {
            nearest = row;
            // Needs its own copy, as the view points into value, which ends with this pass.
            nearestEnd = compared.toString();
        }
    }
    const int found = equal >= 0 ? equal : nearest;
    if (found >= 0)
        selection->position = found;
    return found >= 0;
}

// A number without an open selection is at both ends at once, so loops that run until Eof or Bof
// stop.
bool EDB::Eof(int db) {
    const Slot *selection = slot(db);
    return !selection || selection->position >= selection->result->rowCount();
}

bool EDB::Bof(int db) {
    const Slot *selection = slot(db);
    return !selection || selection->position < 0;
}

int EDB::NumRecords(int db) {
    const Slot *selection = slot(db);
    return selection ? selection->result->rowCount() : 0;
}

void EDB::MoveFirst(int db) {
    GotoIndex(db, 0);
}

void EDB::MoveLast(int db) {
    GotoIndex(db, NumRecords(db) - 1);
}

// Can step one past the last row but no further. From before the first row it leads to row 0.
void EDB::MoveNext(int db) {
    if (!Eof(db))
        ++slot(db)->position;
}

void EDB::MovePrev(int db) {
    if (!Bof(db))
        --slot(db)->position;
}

// An index outside the rows is refused and the position kept. NumRecords is 0 without a selection,
// so slot can't be null below.
bool EDB::GotoIndex(int db, int index) {
    if (index < 0 || index >= NumRecords(db))
        return false;
    slot(db)->position = index;
    return true;
}

int EDB::CurrentIndex(int db) {
    const Slot *selection = slot(db);
    return selection ? selection->position : -1;
}

// Off the rows the text is empty and no error is set; only an unknown column sets one. Success
// doesn't clear an earlier error.
QString EDB::GetFieldByName(int db, QAnyStringView field) {
    Slot *selection = slot(db);
    if (!selection || selection->position < 0 || selection->position >= selection->result->rowCount())
        return {};
    const int column = selection->result->columnIndex(field);
    if (column < 0) {
        selection->error = UnknownColumn;
        return {};
    }
    return selection->result->text(selection->position, column);
}

QString EDB::GetFieldNames(int db) {
    const Slot *selection = slot(db);
    QStringList names;
    for (int column = 0; selection && column < selection->result->columnCount(); ++column)
        names << selection->result->columnName(column);
    return names.join(u'\t');
}

// The slot keeps its share of the result, so the pointer should not be used after EDBClose.
const odbc::ResultSet *EDB::Res(int db) {
    const Slot *selection = slot(db);
    return selection ? selection->result.get() : nullptr;
}

// Errors of numbers that name no selection are kept in slot 0.
int EDB::GetLastError(int db) const {
    // Takes the number with either sign and doesn't ask whether the slot is open, so an error can
    // still be read after closing.
    const size_t number = size_t(std::abs(qint64(db)));
    return m_slots[number < m_slots.size() ? number : 0].error;
}

void EDB::LetLastError(int db, int error) {
    const size_t number = size_t(std::abs(qint64(db)));
    m_slots[number < m_slots.size() ? number : 0].error = error;
}

// Keeps the order of the rows and repeated values.
QStringList columnTexts(const EdbQuery &query, QAnyStringView column) {
    QStringList texts;
    for (EdbRows rows(query); rows; rows.next())
        texts << rows.text(column);
    return texts;
}
