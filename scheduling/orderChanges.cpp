/*
 * Compares and merges versions of one order column by column: what was shown, what the planner
 * wants, and what is stored by now. The column groups at the top decide which differences count as
 * planning, which belong to the shop floor and which only follow from others. Each comparison goes
 * through columns() and each takeover through copy(), so a new column of the order counts as
 * planned until it is put into a group. Where the basis of the end has changed on both sides, the
 * estimate is calculated again instead of copied.
 */
#include "scheduling/orderChanges.h"

#include "data/order/Scst.h"
#include "data/order/orderEstimates.h"
#include "data/stationNotices.h"

using namespace Qt::StringLiterals;

namespace {

// Written with the order, by the station, or a result of the others.
const QByteArrayList notPlanned{"Id",   "Id_Author", "Created", "Id_Mod", "Modified",
                                "Link", "Id_Sche",   "Work",    "IFlag",  "IDateTime"};
const QByteArrayList estimated{"Esti", "EstiDateTime"};
const QByteArrayList cycle{"CycleT", "CycleQ"};
const QByteArrayList progress{"Status", "Started", "Ended"};
const QByteArrayList onTheMachine = progress + QByteArrayList{"MachDate"};
const QByteArrayList endFollowsFrom{"MachDate", "Id_Prod", "Target",       "SetupTime",
                                    "CycleT",   "CycleQ",  "TeardownTime", "EstiMethod"};

template <typename Value>
bool isSame(const Value &a, const Value &b) {
    // The tolerance is relative: 3600 and 3600.0001 are the same, as 0.0001 is below 0.00036,
    // while 3600.001 is another value. Zero equals only zero.
    if constexpr (std::is_floating_point_v<Value>) {
        // What was typed in hours comes back with another last digit.
        return std::abs(double(a) - double(b)) <= std::max(std::abs(double(a)), std::abs(double(b))) * 1e-7;
    } else {
        return a == b;
    }
}

bool touches(const QByteArrayList &changed, const QByteArrayList &group) {
    return std::any_of(changed.begin(), changed.end(),
                       [&](const QByteArray &column) { return group.contains(column); });
}

// Both copies get the stored value, so that columns(shown, mine) no longer reports it as a wish of
// the planner.
void leave(const QByteArrayList &columns, const sche &theirs, sche &shown, sche &mine) {
    orderChanges::copy(columns, theirs, shown);
    orderChanges::copy(columns, theirs, mine);
}

} // namespace

void orderChanges::copy(const QByteArrayList &columns, const sche &from, sche &to) {
    record::forEachColumn<sche>([&](const auto &column) {
        if (columns.contains(column.name))
            to.*column.member = from.*column.member;
    });
}

QByteArrayList orderChanges::columns(const sche &before, const sche &after, bool withQuantity) {
    QByteArrayList changed;
    record::forEachColumn<sche>([&](const auto &column) {
        if (notPlanned.contains(column.name) || (!withQuantity && QByteArrayView(column.name) == "QT"))
            return;
        if (!isSame(before.*column.member, after.*column.member))
            changed << column.name;
    });
    return changed;
}

// The values are joined in the order of the columns and without their names, so a text kept from
// earlier compares well only while the planned columns stay the same.
QString orderChanges::planOf(const sche &order) {
    const QByteArrayList others = notPlanned + progress + estimated + QByteArrayList{"QT"};
    QStringList plan;
    record::forEachColumn<sche>([&](const auto &column) {
        if (!others.contains(column.name))
            plan << VarnekUtiCommon::FieldToText(order.*column.member);
    });
    return plan.join(u'\t');
}

sche orderChanges::merge(const sche &shown, const sche &mine, const sche &theirs, bool withQuantity) {
    QByteArrayList wanted = columns(shown, mine, withQuantity);
    // Progress counts on their side, too: if the planner changed Target while the machine started
    // the order, neither of the two estimates fits the merged order.
    const bool hasOtherEnd =
        touches(wanted, endFollowsFrom) && touches(columns(shown, theirs, false), endFollowsFrom + progress);
    if (hasOtherEnd)
        wanted.removeIf([](const QByteArray &column) { return estimated.contains(column); });
    // Starts from the stored order, so that whatever the planner left alone keeps the others'
    // changes.
    sche merged = theirs;
    copy(wanted, mine, merged);
    if (hasOtherEnd)
        modScheOperations::EstimateAgain(merged);
    return merged;
}

QString orderChanges::withSeconds(const QString &imported, const QString &stored) {
    constexpr qsizetype minutes = 12; // yyyyMMddHHmm
    // A file's 14:30:00 gives way to a stored 14:30:27, but 14:31:00 stays, as the minute differs.
    return imported.endsWith("00"_L1) && imported.left(minutes) == stored.left(minutes) ? stored : imported;
}

sche orderChanges::inPlaceOf(const sche &former, const sche &imported) {
    sche order = imported;
    order.setPlannedDate(withSeconds(order.PlannedDate(), former.PlannedDate()));
    order.DueDate = withSeconds(order.DueDate, former.DueDate);
    copy(notPlanned + progress + QByteArrayList{"QT", "DisableNotif", "Planning"}, former, order);
    // Compared only after the seconds and the unplanned columns are back, so that just real
    // changes of the plan drop the stored estimate. The due date stays with it only if it is
    // calculated in both.
    if (!touches(columns(former, order, false), endFollowsFrom))
        copy(former.DueDateCalc && order.DueDateCalc ? estimated + QByteArrayList{"DueDate"} : estimated,
             former, order);
    return order;
}

void orderChanges::leaveToTheMachine(const sche &theirs, sche &shown, sche &mine) {
    QByteArrayList left = onTheMachine + estimated;
    // Machine and product are compared before leave() overwrites them in the planner's copy. The
    // cycle may enter the list twice, which does no harm.
    if (mine.Id_Mach().compare(theirs.Id_Mach(), Qt::CaseInsensitive) != 0)
        left += cycle + QByteArrayList{"Id_Line"};
    if (mine.Id_Prod != theirs.Id_Prod)
        left += cycle + QByteArrayList{"Id_Prod"};
    if (mine.Qt == shown.Qt) // nobody has typed another one
        left << "QT";
    leave(left, theirs, shown, mine);
    // What still differs is the planner's own, such as a Target of 120 instead of 100. The
    // estimate just taken over doesn't know of it.
    if (touches(columns(shown, mine, false), endFollowsFrom))
        modScheOperations::EstimateAgain(mine);
}

void orderChanges::leaveProgress(const sche &theirs, sche &shown, sche &mine) {
    leave(progress, theirs, shown, mine);
}

bool orderChanges::contradict(const sche &shown, const sche &mine, const sche &theirs, bool withQuantity) {
    const QByteArrayList wanted = columns(shown, mine, withQuantity);
    const QByteArrayList made = columns(shown, theirs, withQuantity);
    const QByteArrayList different = columns(mine, theirs, withQuantity);
    // The group counts as one: a planner's new MachDate contradicts a new Status from the shop
    // floor, although no column was changed by both. If both arrived at the same values, nothing
    // contradicts.
    if (touches(wanted, onTheMachine) && touches(made, onTheMachine) && touches(different, onTheMachine))
        return true;
    // The machine has begun to make the former product.
    if (shown.Status != Scst::Working && touches(made, progress) && wanted.contains("Id_Prod") &&
        different.contains("Id_Prod"))
        return true;
    // The list holds DueDate once or not at all: a date that somebody typed on either side can
    // contradict, a calculated one can't.
    const QByteArrayList calculated =
        estimated + QByteArrayList(mine.DueDateCalc != 0 && theirs.DueDateCalc != 0 ? 1 : 0, "DueDate");
    return std::any_of(wanted.begin(), wanted.end(), [&](const QByteArray &column) {
        return !calculated.contains(column) && made.contains(column) && different.contains(column);
    });
}

void orderChanges::tellStation(const QString &machDate) {
    stationNotices::recordsChanged(PlantChanges::Orders, VarnekUtiCommon::WithoutStamp(machDate),
                                   VarnekUtiCommon::StampOf(machDate));
}
