#include "scheduling/orderChanges.h"

#include "comm/VarnekCom.h"

using namespace Qt::StringLiterals;

namespace {

// Written with the order, by the station, or a result of the others.
const QByteArrayList notPlanned{"Id",   "Id_Author", "Created", "Id_Mod", "Modified",
                                "Link", "Id_Sche",   "Work",    "IFlag",  "IDateTime"};
const QByteArrayList estimated{"Esti", "EstiDateTime"};
const QByteArrayList onTheMachine{"MachDate", "Status", "Started", "Ended"};

template <typename Value>
bool isSame(const Value &a, const Value &b) {
    if constexpr (std::is_floating_point_v<Value>) {
        // What was typed in hours comes back with another last digit.
        return std::abs(double(a) - double(b)) <= std::max(std::abs(double(a)), std::abs(double(b))) * 1e-7;
    } else {
        return a == b;
    }
}

} // namespace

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

void orderChanges::copy(const QByteArrayList &columns, const sche &from, sche &to) {
    record::forEachColumn<sche>([&](const auto &column) {
        if (columns.contains(column.name))
            to.*column.member = from.*column.member;
    });
}

void orderChanges::leaveToTheMachine(const sche &theirs, sche &mine) {
    copy(onTheMachine + estimated, theirs, mine);
}

bool orderChanges::contradict(const sche &shown, const sche &mine, const sche &theirs, bool withQuantity) {
    const QByteArrayList wanted = columns(shown, mine, withQuantity);
    const QByteArrayList made = columns(shown, theirs, withQuantity);
    const QByteArrayList different = columns(mine, theirs, withQuantity);
    const auto touches = [](const QByteArrayList &changed, const QByteArrayList &group) {
        return std::any_of(changed.begin(), changed.end(),
                           [&](const QByteArray &column) { return group.contains(column); });
    };
    if (touches(wanted, onTheMachine) && touches(made, onTheMachine) && touches(different, onTheMachine))
        return true;
    return std::any_of(wanted.begin(), wanted.end(), [&](const QByteArray &column) {
        return !estimated.contains(column) && made.contains(column) && different.contains(column);
    });
}

void orderChanges::tellStation(const QString &machDate) {
    const QStringList fields{u"[SR]"_s, u"2"_s, VarnekUtiCommon::WithoutStamp(machDate),
                             VarnekUtiCommon::StampOf(machDate)};
    VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, fields.join(u'|'), {});
}
