#include "scheduling/scheduleFields.h"

#include "app/frmEnterNumber.h"
#include "app/screens.h"
#include "core/common/Regional.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/ui/grids.h"
#include "data/machine/Mach.h"
#include "data/order/Scst.h"
#include "data/record/activeProduction.h"
#include "data/recordTexts.h"

using namespace Qt::StringLiterals;

namespace modGUI_Uti {
namespace {

// The titles of the columns that can be chosen; the second "Qty" is called "Qty2".
QStringList fieldNames() {
    QStringList names = VarnekLan::TranslateText(u"pgrtSchedule"_s).split(u',');
    names.removeFirst();
    QHash<QString, int> times;
    for (QString &name : names) {
        if (const int time = ++times[name]; time > 1)
            name += QString::number(time);
    }
    return names;
}

// What a new or edited order shows in a column by which the list is sorted.
QString sortValue(bool changed, const QStringList &cells, int column) {
    const auto now = [] { return modMain::DateWithMidnight(VarnekUtiCommon::GetNowStamp()); };
    const QString &me = program().person.Id;
    switch (column) {
    case sche::ColAuthor:
        return changed ? cells.value(column) : me;
    case sche::ColCreated:
        return changed ? now() : cells.value(column);
    case sche::ColMod:
        return changed ? me : QString();
    case sche::ColModified:
        return now();
    default:
        return cells.value(column);
    }
}

int secondsSince(const QString &stamp) {
    return VarnekUtiCommon::SecondsBetween(stamp, VarnekUtiCommon::GetNowStamp());
}

bool owesResults(const QString &id) {
    Mach machine;
    if (!machine.GetRecord(id) || machine.MaxCycleT == 0)
        return false;
    const QString now = VarnekUtiCommon::GetNowStamp();
    const modMain::ActiveProduction active = modMain::GetMachineActiveProduction(id, now);
    if (active.Id.isEmpty() || float(secondsSince(active.start)) < machine.MaxCycleT)
        return false;
    QString working;
    if (!Scst::ProcessHadOrderInStatus(id, now, Scst::Working, working))
        return true;
    sche order;
    return order.GetRecordById(working) && !order.Started.isEmpty() &&
           float(secondsSince(order.Started)) >= machine.MaxCycleT;
}

} // namespace

qint64 ChooseScheduleFields(bool useDefault, qint64 defaultMask, qint64 currentMask) {
    const QStringList names = fieldNames();
    QStringList chosen;
    for (int i = 0; i < names.size(); ++i) {
        if (VarnekUtiCommon::IsBitSet(currentMask, i))
            chosen << names[i];
    }
    const EntryAnswer answer =
        the<frmEnterNumber>().InputForm({.prompt = VarnekLan::TranslateText(u"AssignFieldsSchedule"_s),
                                         .title = VarnekLan::TranslateText(u"Select"_s),
                                         .type = VarnekUtiCommon::MultipleChoiceValue,
                                         .values = names,
                                         .chosen = chosen});
    if (answer.cancelled)
        return useDefault ? defaultMask : currentMask;
    qint64 mask = 0;
    for (const QString &name : answer.values)
        mask |= qint64(1) << names.indexOf(name);
    return mask;
}

QString ScheduleColumnsForFields(qint64 mask) {
    QStringList columns = sche::GridColumns(true).split(u',');
    for (int i = 1; i < columns.size(); ++i) {
        if (!VarnekUtiCommon::IsBitSet(mask, i - 1))
            columns[i] = u'0' + columns[i].right(2);
    }
    return columns.join(u',');
}

int ScheduleGridInsertRow(bool changed, const ui::DrawGrid *grid, const sche &order, const QStringList &cells,
                          int sortColumn, bool atEnd) {
    constexpr int notSorted = 0;
    const int end = VarnekUti::FindGridInsertRow(grid, {.keyColumn = sche::ColId,
                                                        .key = order.Id,
                                                        .name = VarnekLan::TranslateText(u"ASchedule"_s),
                                                        .sortKind = notSorted,
                                                        .atEnd = atEnd});
    const QString value = sortValue(changed, cells, sortColumn);
    if (end < 0 || atEnd || value.isEmpty())
        return end;
    const sche::CellKey key = sche::KeyOfCell(sortColumn, value);
    for (int row = 0; row < end; ++row) {
        if (sche::KeyOfCell(sortColumn, grid->cellText(row, sortColumn)) >= key)
            return row;
    }
    return end;
}

bool ScheduleNeedsResults(ui::Form *returnTo, const QString &machine) {
    if (!owesResults(machine))
        return false;
    VarnekLan::ShowMessage(u"ResultsRequired"_s);
    screens().showProduction({.machine = machine, .refresh = true, .returnTo = returnTo}, {});
    return true;
}

} // namespace modGUI_Uti
