/*
 * Passes changes of a machine's state on: to its productions through Mtp2, and to the central
 * station as text whose fields are joined by | and known by their position. The last switching
 * sent for each machine is also remembered in this process, so that a state read from older data
 * can be corrected until the new one is recorded.
 */
#include "comm/VarnekCom.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "data/machine/Mtp2.h"
#include "data/machine/Tius.h"
#include "data/record/Tspr.h"
#include "data/record/Tstu.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::SecondsBetween;

namespace {

struct Switch {
    bool on = false;
    QString stamp;
};
QHash<QString, Switch> lastSwitches; // by machine

} // namespace

// False does not have to mean a failure: it is also the answer when no status is found, the time
// usage is the same, the option is off or the period has no productions.
bool Tstu::PropagateMTP2AndFields(const QString &timeUsageBefore, const QString &limit, QString *error,
                                  bool includesStart) {
    if (!GetStatusByTime(Id_Process(), StartTime()) || Id_TU == timeUsageBefore ||
        program().options->GenAutoMTP == 0)
        return false;
    const QStringList productions = Tspr::LoadByPeriod(Id_Process(), StartTime(), EndTime, includesStart);
    return !productions.isEmpty() &&
           Mtp2().PropagateMTP2AndFields(productions, {StartTime(), limit}, timeUsageBefore, Id_TU,
                                         Id_Process(), error);
}

bool Tstu::SendSwitched(const QString &machine, bool on, const QString &stamp) {
    const QString beginsPeriod = u"1"_s;
    bool warned = false;
    const QStringList message{u"[OS]"_s, machine,      QString::number(on),
                              stamp,     beginsPeriod, program().person.Id};
    if (!VarnekCom::SendToCentralOrWarn(stamp, message.join(u'|'), {}, warned))
        return false;
    // Noted only once the message is sent, so a failed sending leaves the former switching in
    // place.
    lastSwitches[machine] = {on, stamp};
    return true;
}

// No value means that the state read at stamp stands. After a switch at 10:00:00, data of 09:59:50
// is overruled at 10:00:30 but no longer at 10:01:00, as 60 seconds are not less than 60.
std::optional<bool> Tstu::SwitchedSince(const QString &machine, const QString &stamp) {
    constexpr int longestRecording = 60; // seconds
    const auto last = lastSwitches.constFind(machine);
    const bool isWaiting = last != lastSwitches.cend() && stamp < last->stamp &&
                           SecondsBetween(last->stamp, VarnekUtiCommon::GetNowStamp()) < longestRecording;
    return isWaiting ? std::optional(last->on) : std::nullopt;
}

// Has the time usage as a seventh field and derives on or off from its type. It leaves
// lastSwitches alone, so SwitchedSince does not tell of it.
void Tstu::SendOnOffSet(const QString &machine, const QString &dateTime, const QString &timeUsage,
                        bool forceNew) {
    const auto flag = [](bool is) { return is ? u"1"_s : u"0"_s; };
    bool warned = false;
    VarnekCom::SendToCentralOrWarn(VarnekUtiCommon::GetNowStamp(),
                                   QStringList{u"[OS]"_s, machine,
                                               flag(Tius::GetType(timeUsage) == Tius::Production), dateTime,
                                               flag(forceNew), program().person.Id, timeUsage}
                                       .join(u'|'),
                                   {}, warned);
}

void Tstu::SendPropSameTU(const QString &id, const Place &place, const QString &timeUsageBefore,
                          const QString &now) {
    // The order is the format: the new time usage is the third field, the former one the seventh.
    const QString message =
        QStringList{u"[LD]"_s, place.machine,   place.timeUsage,    place.start, place.end,
                    id,        timeUsageBefore, program().person.Id}
            .join(u'|');
    // A terminal that works on its own copies has changes to send before it.
    if (program().device.KI)
        VarnekCom::SendMessage(now, u"CENTRAL"_s, message, {});
    else
        VarnekCom::SendToCentral(now, message);
}
