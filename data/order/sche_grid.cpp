#include "data/order/sche.h"

#include "core/lang/VarnekLan.h"
#include "core/system/RunTimeError.h"
#include "data/order/Scsc.h"
#include "data/recordTexts.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

using VarnekUtiCommon::FieldToText;

QString number(int value) {
    return QString::number(value);
}

// --- Order of the rows

constexpr std::pair<int, QString sche::*> textColumns[] = {
    {sche::ColLink, &sche::Link},         {sche::ColLine, &sche::Id_Line},
    {sche::ColOrderId, &sche::OrderId},   {sche::ColDueDate, &sche::DueDate},
    {sche::ColProd, &sche::Id_Prod},      {sche::ColEstiDateTime, &sche::EstiDateTime},
    {sche::ColComment, &sche::Comment},   {sche::ColStarted, &sche::Started},
    {sche::ColEnded, &sche::Ended},       {sche::ColRef, &sche::Ref},
    {sche::ColTimeUsage, &sche::Id_TU},   {sche::ColUrl, &sche::Url},
    {sche::ColWBS, &sche::WBS},           {sche::ColAuthor, &sche::Id_Author},
    {sche::ColCreated, &sche::Created},   {sche::ColMod, &sche::Id_Mod},
    {sche::ColModified, &sche::Modified}, {sche::ColFlagDateTime, &sche::iDateTime},
};

std::optional<double> numberIn(const sche &order, int column) {
    switch (column) {
    case sche::ColQt:
        return order.Qt;
    case sche::ColTarget:
        return order.Target;
    case sche::ColSetup:
        return order.SetupTime;
    case sche::ColCycleT:
        return order.CycleT;
    case sche::ColCycleQ:
        return order.CycleQ;
    case sche::ColTeardown:
        return order.TeardownTime;
    case sche::ColEsti:
        return order.Esti;
    case sche::ColFlag:
        return order.iFlag == 0 ? std::nullopt : std::optional<double>(order.iFlag);
    default:
        return std::nullopt;
    }
}

void addLinks(const QList<Scsc> &links, sche::RowTexts &texts) {
    QStringList ids, types;
    for (const Scsc &link : links) {
        ids << link.Id_Pred;
        types << number(link.Type);
    }
    texts.predecessors = ids.join(u',');
    texts.linkTypes = types.join(u',');
}

} // namespace

QString sche::GridColumns(bool showLine) {
    return u"1AL,"_s + (showLine ? u"4AL,9AL,"_s : u"0AL,0AL,"_s) +
           u"4AL,9AL,10AL,7NR,7NR,9AL,9AL,4NR,4NR,4NR,4NR,8NR,9AL,15NL,20AL,12AL,9AL,9AL,5AL,3NL,25AL,8AL,"
           u"12AL,"
           "8AL,12AL,14AL,4NR,4NR,4NR,25AL,25AL,5NL,0NL,0NL,0NL,0NL,0NL,0NL,0AL,0AL,0AL"_s;
}

QString sche::RecordForGrid(const RowTexts &texts, Digits digits) const {
    const auto date = [](const QString &stamp) { return modMain::DateWithMidnight(stamp); };
    const auto quantity = [&](auto value) {
        if (digits == Shown)
            return modCommon::FormatNumberText(value, texts.inPercent);
        return texts.inPercent ? FieldToText(value * 100) + u'%' : FieldToText(value);
    };
    const auto duration = [](double seconds) { return modCommon::SecondsToDurationText(seconds); };
    QStringList cells{Link.isEmpty() ? QString() : u'*' + Link,
                      Id_Line,
                      texts.lineDescription,
                      Id_Mach(),
                      texts.machineDescription,
                      texts.operation.isEmpty() ? OrderId : Order() + u'-' + texts.operation,
                      quantity(Qt),
                      quantity(Target),
                      date(PlannedDate()),
                      date(DueDate),
                      duration(SetupTime),
                      FieldToText(CycleT),
                      quantity(CycleQ),
                      duration(TeardownTime),
                      duration(Esti),
                      date(EstiDateTime),
                      Id_Prod,
                      texts.productDescription,
                      Comment,
                      date(Started),
                      date(Ended),
                      Ref,
                      Id_TU,
                      Url,
                      WBS,
                      Id_Author,
                      date(Created),
                      Id_Mod,
                      date(Modified),
                      number(DueDateCalc),
                      number(Recurring),
                      number(EstiMethod),
                      Id,
                      texts.predecessors,
                      texts.linkTypes,
                      MachDate,
                      u"0"_s, // the list's mark
                      FieldToText(modCommon::SafeDivide(Qt, Target)),
                      number(DisableNotif),
                      number(Planning),
                      iFlag == 0 ? QString() : u"! "_s + number(iFlag),
                      iFlag == 0 ? QString() : iDateTime,
                      number(Status),
                      texts.mark};
    for (QString &cell : cells)
        cell.replace(u'\t', u' ');
    return cells.join(u'\t');
}

sche::SortKey sche::KeyInColumn(int column, const RowTexts &texts) const {
    if (const auto value = numberIn(*this, column))
        return {*value, {}};
    const auto text = [&]() -> QString {
        switch (column) {
        case ColLineDesc:
            return texts.lineDescription;
        case ColMach:
            return Id_Mach();
        case ColMachDesc:
            return texts.machineDescription;
        case ColPlanned:
            return PlannedDate();
        case ColProdDesc:
            return texts.productDescription;
        }
        for (const auto &[number, member] : textColumns) {
            if (number == column)
                return this->*member;
        }
        return {};
    };
    const QString key = text();
    return {key.isEmpty() ? std::numeric_limits<double>::infinity() : 0, key};
}

bool sche::InsGrdRec(RowTexts texts, int sortColumn, GridRows &list, const QList<Scsc> *predecessors) const {
    try {
        addLinks(predecessors ? *predecessors : Scsc::LoadPredecessors(Id), texts);
    } catch (const RunTimeError &failure) {
        VarnekLan::ShowMessage(u"79"_s, QString::fromUtf8(failure.what()));
        return false;
    }
    list.keys << KeyInColumn(sortColumn, texts);
    list.rows << Row{*this, texts};
    return true;
}

// Sorted once: planners have tens of thousands.
QList<int> sche::GridRows::order() const {
    QList<int> order(rows.size());
    std::iota(order.rbegin(), order.rend(), 0);
    std::stable_sort(order.begin(), order.end(), [this](int a, int b) { return keys[a] < keys[b]; });
    // Those without anything stay as they came.
    const auto isEmpty = [this](int row) { return std::isinf(keys[row].first); };
    std::reverse(std::find_if(order.begin(), order.end(), isEmpty), order.end());
    return order;
}

QList<int> sche::GridRows::positions() const {
    QList<int> positions(rows.size());
    int place = 0;
    for (const int row : order())
        positions[row] = place++;
    return positions;
}

QList<sche::Row> sche::GridRows::sorted() const {
    QList<Row> inOrder;
    inOrder.reserve(rows.size());
    for (const int row : order())
        inOrder << rows[row];
    return inOrder;
}
