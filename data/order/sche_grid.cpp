#include "data/order/sche.h"

#include "core/common/Regional.h"
#include "core/lang/VarnekLan.h"
#include "core/system/RunTimeError.h"
#include "data/order/Scsc.h"
#include "data/recordTexts.h"

using namespace Qt::StringLiterals;

namespace {

using VarnekUtiCommon::FieldToText;

QString number(int value) {
    return QString::number(value);
}

// --- Reading a row back

quint8 byteOf(const QString &cell) {
    bool isNumber = false;
    const uint value = cell.trimmed().toUInt(&isNumber);
    if (!isNumber || value > std::numeric_limits<quint8>::max())
        throw RunTimeError(RunTimeError::TypeMismatch, u"Type mismatch"_s);
    return quint8(value);
}

QString stampOf(const QString &cell) {
    return cell.isEmpty() ? QString()
                          : VarnekUtiCommon::DateToStamp(VarnekUtiCommon::ParseDateText(cell, true));
}

QString stampOrNothing(const QString &cell) {
    try {
        return stampOf(cell);
    } catch (const RunTimeError &) {
        return {};
    }
}

// --- Order of the rows

// Rows without a key stay behind all others.
const QString lastKey = u"ZZZZZZZZZZZZZZ"_s;

struct SortKey {
    QString text;
    bool isNumber = false;
};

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
        return order.iFlag;
    default:
        return std::nullopt;
    }
}

SortKey keyOf(const sche &order, const sche::RowTexts &texts, int column) {
    if (const auto value = numberIn(order, column))
        return {FieldToText(*value), true};
    switch (column) {
    case sche::ColLineDesc:
        return {texts.lineDescription};
    case sche::ColMach:
        return {order.Id_Mach()};
    case sche::ColMachDesc:
        return {texts.machineDescription};
    case sche::ColPlanned:
        return {order.PlannedDate()};
    case sche::ColProdDesc:
        return {texts.productDescription};
    }
    for (const auto &[number, member] : textColumns) {
        if (number == column)
            return {order.*member};
    }
    return {};
}

// Before its equals.
int placeOf(const SortKey &key, const QStringList &keys) {
    if (key.text.isEmpty())
        return int(keys.size());
    const double value = key.isNumber ? Regional::CSafeDbl(key.text) : 0;
    const auto place = std::partition_point(keys.begin(), keys.end(), [&](const QString &existing) {
        return existing != lastKey &&
               (key.isNumber ? Regional::CSafeDbl(existing) < value : existing < key.text);
    });
    return int(place - keys.begin());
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

QString sche::RecordForGrid(const RowTexts &texts) const {
    const auto date = [](const QString &stamp) { return modMain::DateWithMidnight(stamp); };
    const auto quantity = [&](double value) { return modCommon::FormatNumberText(value, texts.inPercent); };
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
                      number(chkUpdQT),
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

void sche::ObjectUpdateFromGrid(const QStringList &cells) {
    const auto quantity = [&](int column) { return modCommon::ParseNumberText(cells.value(column)); };
    const auto seconds = [&](int column) {
        return float(modCommon::DurationTextToSeconds(cells.value(column)));
    };
    const auto byte = [&](int column) { return byteOf(cells.value(column)); };
    Id_Line = cells.value(ColLine);
    OrderId = cells.value(ColOrderId);
    Qt = quantity(ColQt);
    Target = quantity(ColTarget);
    DueDate = stampOrNothing(cells.value(ColDueDate));
    SetupTime = seconds(ColSetup);
    CycleT = Regional::CSafeSng(cells.value(ColCycleT));
    CycleQ = float(quantity(ColCycleQ));
    TeardownTime = seconds(ColTeardown);
    Id_Prod = cells.value(ColProd);
    Comment = cells.value(ColComment);
    Started = stampOf(cells.value(ColStarted));
    Ended = stampOf(cells.value(ColEnded));
    Ref = cells.value(ColRef);
    Id_TU = cells.value(ColTimeUsage);
    Url = cells.value(ColUrl);
    WBS = cells.value(ColWBS);
    DueDateCalc = byte(ColDueDateCalc);
    Recurring = byte(ColRecurring);
    EstiMethod = byte(ColEstiMethod);
    Id = cells.value(ColId);
    MachDate = cells.value(ColMachDate);
    chkUpdQT = cells.value(ColUpdQT) == u"1" ? 1 : 0;
    DisableNotif = byte(ColDisableNotif);
    Planning = byte(ColPlanning);
    Status = byte(ColStatus);
}

bool sche::InsGrdRec(RowTexts texts, int sortColumn, GridRows &list, const QList<Scsc> *predecessors) const {
    try {
        addLinks(predecessors ? *predecessors : Scsc::LoadPredecessors(Id), texts);
    } catch (const RunTimeError &failure) {
        VarnekLan::ShowMessage(u"79"_s, QString::fromUtf8(failure.what()) +
                                            u" (procedure Sche.InsGrdRec in line: 6)"_s);
        return false;
    }
    const SortKey key = keyOf(*this, texts, sortColumn);
    const int place = placeOf(key, list.keys);
    list.keys.insert(place, key.text.isEmpty() ? lastKey : key.text);
    for (int &position : list.positions)
        position += position >= place;
    list.positions << place;
    list.rows << RecordForGrid(texts);
    return true;
}

sche::CellKey sche::KeyOfCell(int column, const QString &cell) {
    if (cell.isEmpty())
        return {std::numeric_limits<double>::infinity(), {}};
    switch (column) {
    case ColQt:
    case ColTarget:
    case ColCycleT:
    case ColCycleQ:
    case ColFlag:
        return {modCommon::ParseNumberText(cell), {}};
    case ColSetup:
    case ColTeardown:
    case ColEsti:
        return {double(modCommon::DurationTextToSeconds(cell)), {}};
    case ColPlanned:
    case ColDueDate:
    case ColEstiDateTime:
    case ColStarted:
    case ColEnded:
    case ColCreated:
    case ColModified:
        return {0, stampOrNothing(cell)};
    default:
        return {0, cell};
    }
}
