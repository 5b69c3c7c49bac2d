/*
 * Supports the order lists and order entry: which columns show, where a row goes, which
 * user-defined fields a new order takes over, and whether a machine must report first. Column
 * choices travel as a bit mask from ChooseScheduleFields to ScheduleColumnsForFields. FieldsToCopy
 * and TakeTypedFields both work on the shared set behind modFields::fields(), the one reading
 * values by variable, the other writing them.
 */
#include "scheduling/scheduleFields.h"

#include "app/frmEnterNumber.h"
#include "app/screens.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/fields/fieldTexts.h"
#include "data/machine/Mach.h"
#include "data/machine/Mtp2.h"
#include "data/order/orderOfPieces.h"
#include "data/record/activeProduction.h"
#include "data/record/presentStamp.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace modGUI_Uti {
namespace {

// The titles of the columns that can be chosen; the second "Qty" is called "Qty2".
QStringList fieldNames() {
    QStringList names = VarnekLan::TranslateText(u"pgrtSchedule"_s).split(u',');
    // Without the first column, the index of a name is also its bit in the mask. The numbers added
    // below keep names distinct, as ChooseScheduleFields finds the bit again by name.
    names.removeFirst();
    QHash<QString, int> times;
    for (QString &name : names) {
        if (const int time = ++times[name]; time > 1)
            name += QString::number(time);
    }
    return names;
}

int secondsSince(const QString &stamp) {
    return VarnekUtiCommon::SecondsBetween(stamp, VarnekUtiCommon::GetNowStamp());
}

// A MaxCycleT of 0 turns the check off. Both the active production and the order at work must have
// lasted that long: with 600, a production begun 900 seconds ago owes nothing while its order
// started 300 seconds ago. Without an order the production alone decides.
bool owesResults(const QString &id) {
    Mach machine;
    if (!machine.GetRecord(id) || machine.MaxCycleT == 0)
        return false;
    const QString now = modMain::PresentStamp(id);
    const modMain::ActiveProduction active = modMain::GetMachineActiveProduction(id, now);
    if (active.Id.isEmpty() || float(secondsSince(active.start)) < machine.MaxCycleT)
        return false;
    const auto order = orderOfPieces::atWork(id, now);
    return !order || (!order->Started.isEmpty() && float(secondsSince(order->Started)) >= machine.MaxCycleT);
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
    // The 1 must be 64 bits wide, or columns from bit 32 on could not be chosen. Names 0 and 2
    // give mask 5; no name gives 0.
    for (const QString &name : answer.values)
        mask |= qint64(1) << names.indexOf(name);
    return mask;
}

QString ScheduleColumnsForFields(qint64 mask) {
    QStringList columns = sche::GridColumns(true).split(u',');
    for (int i = 1; i < columns.size(); ++i) {
        // A hidden column stays in the list, so that later ones keep their numbers; only what
        // precedes its last two characters becomes 0.
        if (!VarnekUtiCommon::IsBitSet(mask, i - 1))
            columns[i] = u'0' + columns[i].right(2);
    }
    return columns.join(u',');
}

// Expects rows sorted ascending by sortColumn. row is a copy: the person and time set here only
// affect the key, not the caller's row. With atEnd the search for the same order is skipped.
int ScheduleGridInsertRow(bool changed, const QList<sche::Row> &rows, sche::Row row, int sortColumn,
                          bool atEnd) {
    const auto end = int(rows.size());
    if (atEnd)
        return end;
    const auto isSame = [&](const sche::Row &other) { return other.order.Id == row.order.Id; };
    if (std::any_of(rows.begin(), rows.end(), isSame)) {
        VarnekLan::ShowMessage(u"REPE"_s, VarnekLan::TranslateText(u"ASchedule"_s));
        return -1;
    }
    if (changed)
        row.order.Id_Mod = program().person.Id;
    row.order.Modified = VarnekUtiCommon::GetNowStamp();
    const sche::SortKey key = row.keyIn(sortColumn);
    // An infinite key goes last whatever its sign; the search below would put minus infinity
    // first.
    if (std::isinf(key.first))
        return end;
    // The new row goes in front of equal keys: 20 among 10, 20, 30 gets index 1. If none is
    // behind, the result is the size of rows.
    const auto isBehind = [&](const sche::Row &other) { return other.keyIn(sortColumn) >= key; };
    return int(std::find_if(rows.begin(), rows.end(), isBehind) - rows.begin());
}

modFields::FieldsRequest FieldsOf(const sche &order) {
    return {.owner = order.Id_Prod,
            .owner2 = Mtp2::GetId(order.Id_Mach(), order.Id_TU, order.Id_Prod, order.PlannedDate()),
            .record = order.Id,
            .machine = order.Id_Mach()};
}

QHash<QString, QStringList> FieldsToCopy(const sche &other, const QString &product,
                                         const QHash<QString, QStringList> &typed, CopyOf use) {
    if (other.Id_Prod != product)
        return {};
    // Has to be there before PrepareOwnerFields loads the other order's fields into the shared
    // set.
    const modFields::KeepFieldSet present;
    modFields::PrepareOwnerFields(FieldsOf(other));
    const auto goesAlong = [&](const Field &field) {
        // A lot that inherits is left out for Order but goes along for Part; automatic numbers
        // never do.
        return field.FType != VarnekUtiCommon::AutoNumberValue &&
               (use == CopyOf::Part || (field.Inherits != 0 && field.FClass != modFields::Lot));
    };
    QHash<QString, QStringList> values;
    for (const Field &field : std::as_const(modFields::fields())) {
        if (goesAlong(field))
            values.insert(field.Var, typed.value(field.Var, field.ValueTexts));
    }
    return values;
}

void TakeTypedFields(const QHash<QString, QStringList> &typed) {
    for (int i = 0; i < modFields::fields().size(); ++i) {
        // Presence counts, not content: an empty typed list still replaces the value, while fields
        // without an entry keep theirs.
        if (const auto texts = typed.constFind(modFields::fields()[i].Var); texts != typed.constEnd())
            modFields::SetFieldValues(i, *texts);
    }
}

bool ScheduleNeedsResults(ui::Form *returnTo, const QString &machine) {
    // A machine without a record owes nothing either, so an unknown id passes without a message.
    if (!owesResults(machine))
        return false;
    VarnekLan::ShowMessage(u"ResultsRequired"_s);
    screens().showProduction({.machine = machine, .refresh = true, .returnTo = returnTo}, {});
    return true;
}

} // namespace modGUI_Uti
