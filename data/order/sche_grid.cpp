/*
 * Turns orders into tab-separated rows for a list and puts those rows in order. The table
 * listColumns drives it: names, widths, cell texts and sort keys are taken from it, and a column's
 * number is its place there. InsGrdRec adds the links to the texts, then appends a key and a row
 * together, so both lists share their indexes. GridRows sorts indexes by these keys and derives
 * the positions or the sorted rows from them.
 */
#include "data/order/sche.h"

#include "core/lang/VarnekLan.h"
#include "core/system/RunTimeError.h"
#include "data/order/Scsc.h"
#include "data/recordTexts.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <numeric>
#include <variant>

using namespace Qt::StringLiterals;

namespace {

using VarnekUtiCommon::FieldToText;
using Texts = sche::RowTexts;

using Value = std::variant<QString, double, float>;

// The form serves two purposes: RecordForGrid chooses the wording of a cell by it, and KeyInColumn
// leaves out Unsorted columns and puts a Fault of zero last.
enum Form {
    Plain,
    Moment,   // stamp
    Pieces,   // in percent where the product is counted so
    Duration, // seconds
    Fault,
    Unsorted, // plain; it tells nothing about the order of rows
};

// What is shown of an order in one column; its size, or the text, orders the rows.
struct ListColumn {
    // Must equal the entry's place in the table, because KeyInColumn uses the number as an index.
    sche::GridColumn column;
    const char *name;   // for programs
    const char *format; // width and alignment
    Value (*value)(const sche &order, const Texts &texts);
    Form form = Plain;
};

// A part of the order, or a text beside it.
template <auto part>
Value of(const sche &order, const Texts &texts) {
    // The part may be a field or a method, of the order or of the texts; invoke handles both. So
    // PlannedDate is called while Target is just read, and what can't be applied to an order is
    // taken from the texts.
    const auto value = [&] {
        if constexpr (std::is_invocable_v<decltype(part), const sche &>)
            return std::invoke(part, order);
        else
            return std::invoke(part, texts);
    }();
    // Whole numbers and flags become double, the type Value has for them. A float stays one:
    // widened, 0.1 would turn into 0.10000000149 before it becomes text.
    if constexpr (std::is_integral_v<decltype(value)>)
        return double(value);
    else
        return value;
}

Value linkMark(const sche &order, const Texts &) {
    return order.Link.isEmpty() ? QString() : u'*' + order.Link;
}
Value numberWithOperation(const sche &order, const Texts &texts) {
    // With an operation text the number is put together anew: order A7 and operation 20 give
    // A7-20. Without one the stored number is shown unchanged.
    return texts.operation.isEmpty() ? order.OrderId : order.Order() + u'-' + texts.operation;
}
Value listMark(const sche &, const Texts &) {
    return u"0"_s;
}
Value progress(const sche &order, const Texts &) {
    return modCommon::SafeDivide(order.Qt, order.Target);
}
Value expectedEnd(const sche &order, const Texts &texts) {
    return order.ExpectedEnd(texts);
}
Value faultMoment(const sche &order, const Texts &) {
    // A stamp may remain after the fault number is back at 0, so it shows only beside a number.
    return order.iFlag == 0 ? QString() : order.iDateTime;
}

// Exported files and what people have chosen depend on their sequence.
constexpr ListColumn listColumns[] = {
    {sche::ColLink, "link", "1AL", linkMark},
    {sche::ColLine, "area", "4AL", of<&sche::Id_Line>},
    {sche::ColLineDesc, "area_desc", "9AL", of<&Texts::lineDescription>},
    {sche::ColMach, "process", "4AL", of<&sche::Id_Mach>},
    {sche::ColMachDesc, "process_desc", "9AL", of<&Texts::machineDescription>},
    {sche::ColOrderId, "order", "10AL", numberWithOperation},
    {sche::ColQt, "quantity", "7NR", of<&sche::Qt>, Pieces},
    {sche::ColTarget, "target", "7NR", of<&sche::Target>, Pieces},
    {sche::ColPlanned, "planned_datetime", "9AL", of<&sche::PlannedDate>, Moment},
    {sche::ColDueDate, "due_datetime", "9AL", of<&sche::DueDate>, Moment},
    {sche::ColSetup, "setup", "4NR", of<&sche::SetupTime>, Duration},
    {sche::ColCycleT, "cycle_time", "4NR", of<&sche::CycleT>},
    {sche::ColCycleQ, "cycle_quantity", "4NR", of<&sche::CycleQ>, Pieces},
    {sche::ColTeardown, "teardown_time", "4NR", of<&sche::TeardownTime>, Duration},
    {sche::ColEsti, "estimated_time", "8NR", of<&sche::Esti>, Duration},
    {sche::ColEstiDateTime, "estimated_datetime", "9AL", expectedEnd, Moment},
    {sche::ColProd, "result", "15NL", of<&sche::Id_Prod>},
    {sche::ColProdDesc, "result_desc", "20AL", of<&Texts::productDescription>},
    {sche::ColComment, "comment", "12AL", of<&sche::Comment>},
    {sche::ColStarted, "started", "9AL", of<&sche::Started>, Moment},
    {sche::ColEnded, "ended", "9AL", of<&sche::Ended>, Moment},
    {sche::ColRef, "reference", "5AL", of<&sche::Ref>},
    {sche::ColTimeUsage, "time_usage", "3NL", of<&sche::Id_TU>},
    {sche::ColUrl, "url", "25AL", of<&sche::Url>},
    {sche::ColWBS, "wbs", "8AL", of<&sche::WBS>},
    {sche::ColAuthor, "author", "12AL", of<&sche::Id_Author>},
    {sche::ColCreated, "created", "8AL", of<&sche::Created>, Moment},
    {sche::ColMod, "modifier", "12AL", of<&sche::Id_Mod>},
    {sche::ColModified, "modified", "14AL", of<&sche::Modified>, Moment},
    {sche::ColDueDateCalc, "duedate_calculated", "4NR", of<&sche::DueDateCalc>, Unsorted},
    {sche::ColRecurring, "recurring", "4NR", of<&sche::Recurring>, Unsorted},
    {sche::ColEstiMethod, "estimethod", "4NR", of<&sche::EstiMethod>, Unsorted},
    {sche::ColId, "id", "25AL", of<&sche::Id>, Unsorted},
    {sche::ColPredecessors, "links", "25AL", of<&Texts::predecessors>, Unsorted},
    {sche::ColLinkTypes, "link_type", "5NL", of<&Texts::linkTypes>, Unsorted},
    {sche::ColMachDate, "machdate", "0NL", of<&sche::MachDate>, Unsorted},
    {sche::ColUpdQT, "update_quantity", "0NL", listMark, Unsorted},
    {sche::ColProgress, "percentage", "0NL", progress, Unsorted},
    {sche::ColDisableNotif, "disable_notifications", "0NL", of<&sche::DisableNotif>, Unsorted},
    {sche::ColPlanning, "planning", "0NL", of<&sche::Planning>, Unsorted},
    {sche::ColFlag, "error_number", "0NL", of<&sche::iFlag>, Fault},
    {sche::ColFlagDateTime, "error_datetime", "0AL", faultMoment},
    {sche::ColStatus, "status", "0AL", of<&sche::Status>, Unsorted},
    {sche::ColMark, "", "0AL", of<&Texts::mark>, Unsorted},
};
// Two entries swapped, one missing or one too many stop the build. The count is compared after
// all_of, which has moved place on by then.
static_assert([] {
    int place = 0;
    return std::ranges::all_of(listColumns, [&](const ListColumn &one) { return one.column == place++; }) &&
           place == sche::ColumnCount;
}());

// The member pointer chooses which text of each entry is joined, so names and formats come in the
// same sequence.
QString joined(QChar separator, const char *ListColumn::*part) {
    QStringList all;
    for (const ListColumn &one : listColumns)
        all << QString::fromLatin1(one.*part);
    return all.join(separator);
}

void addLinks(const QList<Scsc> &links, sche::RowTexts &texts) {
    QStringList ids, types;
    for (const Scsc &link : links) {
        ids << link.Id_Pred;
        types << QString::number(link.Type);
    }
    texts.predecessors = ids.join(u',');
    texts.linkTypes = types.join(u',');
}

} // namespace

QString sche::GridNames() {
    // The last entry has an empty name, so the joined text ends in a tab, and that tab is what
    // gets cut. If the last entry were given a name, its final letter would be lost instead.
    return joined(u'\t', &ListColumn::name).chopped(1); // the last one is for windows alone
}

QString sche::GridColumns(bool showLine) {
    // Hidden line columns get width 0 but stay in place, so column numbers hold. The searched text
    // repeats the first three formats of the table and must change along with them, or the line
    // stays visible.
    QString formats = joined(u',', &ListColumn::format);
    return showLine ? formats : formats.replace(u"1AL,4AL,9AL"_s, u"1AL,0AL,0AL"_s);
}

QString sche::RecordForGrid(const RowTexts &texts, Digits digits) const {
    const auto textOf = [&](Form form, const auto &value) -> QString {
        // The type is decided at compile time, since texts and numbers need different calls. A
        // fault of 12 becomes "! 12" and 0 an empty cell. Pieces of 0.5 counted in percent become
        // 50 with a percent sign, unless the digits are those shown.
        if constexpr (std::is_same_v<decltype(value), const QString &>)
            return form == Moment ? modMain::DateWithMidnight(value) : value;
        else if (form == Duration)
            return modCommon::SecondsToDurationText(value);
        else if (form == Fault)
            return value == 0 ? QString() : u"! "_s + FieldToText(value);
        else if (form == Pieces && digits == Shown)
            return modCommon::FormatNumberText(value, texts.inPercent);
        else if (form == Pieces && texts.inPercent)
            return FieldToText(value * 100) + u'%';
        else
            return FieldToText(value);
    };
    QStringList cells;
    // A tab inside a comment or description would start a new cell and shift the rest of the row,
    // so it becomes a space.
    for (const ListColumn &one : listColumns)
        cells << std::visit([&](const auto &value) { return textOf(one.form, value); },
                            one.value(*this, texts))
                     .replace(u'\t', u' ');
    return cells.join(u'\t');
}

sche::SortKey sche::KeyInColumn(int column, const RowTexts &texts) const {
    constexpr double last = std::numeric_limits<double>::infinity();
    // The range is checked before the table is indexed. With no usable column the rows all get the
    // same key, and GridRows leaves them as they came.
    if (column < 0 || column >= ColumnCount || listColumns[column].form == Unsorted)
        return {last, {}};
    const Value value = listColumns[column].value(*this, texts);
    // Texts share the number 0, so the text itself decides between them, while an empty one gets
    // infinity and goes to the end.
    if (const auto *text = std::get_if<QString>(&value))
        return {text->isEmpty() ? last : 0, *text};
    const double number =
        std::holds_alternative<float>(value) ? std::get<float>(value) : std::get<double>(value);
    return {listColumns[column].form == Fault && number == 0 ? last : number, {}};
}

bool sche::InsGrdRec(RowTexts texts, int sortColumn, GridRows &list, const QList<Scsc> *predecessors) const {
    try {
        // A caller with the predecessors at hand saves a query for this row. If loading them
        // fails, a message is shown and nothing is added.
        addLinks(predecessors ? *predecessors : Scsc::LoadPredecessors(Id), texts);
    } catch (const RunTimeError &failure) {
        VarnekLan::ShowMessage(u"79"_s, QString::fromUtf8(failure.what()));
        return false;
    }
    // Key and row must be appended together, because the sort finds a row by the index of its key.
    list.keys << KeyInColumn(sortColumn, texts);
    list.rows << Row{*this, texts};
    return true;
}

// Sorted once: planners have tens of thousands.
QList<int> sche::GridRows::order() const {
    QList<int> order(rows.size());
    // The indexes start out backwards so that the stable sort puts later rows first among equal
    // keys. Keys B, A, B, empty, empty start as 4 3 2 1 0 and are sorted to 1 2 0 4 3.
    std::iota(order.rbegin(), order.rend(), 0);
    std::stable_sort(order.begin(), order.end(), [this](int a, int b) { return keys[a] < keys[b]; });
    // Those without anything stay as they came.
    const auto isEmpty = [this](int row) { return std::isinf(keys[row].first); };
    // Infinite keys stand together at the end, so turning round everything from the first one
    // restores their arrival: 1 2 0 4 3 becomes 1 2 0 3 4.
    std::reverse(std::find_if(order.begin(), order.end(), isEmpty), order.end());
    return order;
}

// The inverse of order(): where that gives 1 2 0, row 0 is in place 2, row 1 in place 0 and row 2
// in place 1.
QList<int> sche::GridRows::positions() const {
    QList<int> positions(rows.size());
    int place = 0;
    for (const int row : order())
        positions[row] = place++;
    return positions;
}

// Returns copies and leaves the rows where they are, so they still match their keys.
QList<sche::Row> sche::GridRows::sorted() const {
    QList<Row> inOrder;
    inOrder.reserve(rows.size());
    for (const int row : order())
        inOrder << rows[row];
    return inOrder;
}
