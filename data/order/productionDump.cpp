/*
 * Asks the machine monitor, through bits in Macs, to record what it has counted, and waits until
 * it reports that as done. WaitForProductionDump leaves at once when the monitor can't be heard,
 * the present stop is already recorded or no channel is active. It returns nothing, so its callers
 * go on in the same way after a timeout.
 */
#include "data/order/productionDump.h"

#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/wait.h"
#include "data/machine/Mach.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;

namespace {

// Bits of Macs.QuickUpd for good, scrap and rework. The monitor's first answer only says that it has begun.
constexpr int firstRequest = 1;
// Channels 0, 1 and 2 are requested with bits 1, 2 and 3, and reported as done with bits 7, 8 and
// 9.
constexpr int firstDone = 7;
constexpr int channels = 3;

// The standard holds only for an empty value; a text that isn't a number counts as 0.
int option(const QString &name, int standard) {
    const QString value = VarnecPDB::PdbGetValue(u"Opti"_s, name);
    return value.isEmpty() ? standard : value.toInt();
}

// At a longer stop the monitor has recorded everything already.
bool isRecorded(const Mach &machine) {
    Macs state;
    if (option(u"DumpProdOnStop"_s, 1) == 0 || !state.GetRecordById(machine.Id) || state.TUTypeCurrent == 0 ||
        state.Id_TUSince.isEmpty() ||
        machine.isShortStop(
            VarnekUtiCommon::SecondsBetween(state.Id_TUSince, VarnekUtiCommon::GetNowStamp())))
        return false;
    const QString created =
        columnTexts(
            {.table = u"TSPR"_s, .fields = u"Created"_s, .where = u"Id="_s + sqlText(state.LastResultId)},
            "Created")
            .value(0);
    // The last result has to be newer than the beginning of the stop. If there is none, the text
    // is empty and compares as older, so the dump is requested.
    return created > state.Id_TUSince;
}

QList<int> channelsOf(const Mach &machine) {
    constexpr int firstSent = 3; // by the monitor
    QList<int> active;
    for (int channel = 0; channel < channels && machine.countsAny(); ++channel) {
        // Bits 3, 4 and 5 of Man tell for each channel whether the monitor sends it. Others would
        // never be reported as done, and the wait would run to its end.
        if (VarnekUtiCommon::IsBitSet(machine.Man, firstSent + channel))
            active << channel;
    }
    return active;
}

void request(const QString &machine, const QList<int> &active) {
    for (const int channel : active)
        Macs::QuickUpdSet(machine, firstRequest + channel, true);
}

// A terminal that works on copies hears of the monitor through the link.
bool canHear() {
    return !program().device.KI || program().link.connected;
}

bool isDone(const QString &machine, const QList<int> &active) {
    // The bits were read before a renewed request, so that round still counts as not done and the
    // next one looks again.
    const int bits = Macs::QuickUpdGet(machine);
    if (bits == 0) // another terminal has waited for the same machine, and cleared both requests
        request(machine, active);
    return std::all_of(active.begin(), active.end(),
                       [&](int channel) { return VarnekUtiCommon::IsBitSet(bits, firstDone + channel); });
}

} // namespace

void modScheOperations::WaitForProductionDump(const QString &machineId, bool showProgress) {
    Mach machine;
    if (!canHear() || !machine.GetRecord(machineId) || isRecorded(machine))
        return;
    const QList<int> active = channelsOf(machine);
    if (active.isEmpty())
        return;
    // Done bits left from an earlier dump would end the wait before the monitor has recorded
    // anything new.
    Macs::QuickUpdClearAllSendProdBits(machine.Id);
    request(machine.Id, active);

    // Holds back input until the function returns, as events are still handled while it waits.
    const InputBlock block;
    std::optional<Progress> progress;
    if (showProgress) {
        progress.emplace(VarnekLan::GetMessageText(u"ScheUpdQtStarted"_s));
        progress->show(1 / 3.0);
    }
    // Twice the option in milliseconds: 10,000 gives 20 seconds.
    const qint64 end = clockwork::tickCount() + 2 * qint64(option(u"MonCheckStatusEv"_s, 10'000));
    bool done = false;
    // Besides the time limit, a lost link or a program that is closing ends the wait, too.
    while (!done && canHear() && clockwork::tickCount() < end && !program().isQuitting) {
        VarnekUti::WaitSeconds(0.25, true); // the operator waits, too
        done = isDone(machine.Id, active);
        if (progress)
            progress->show(done ? 1 : 2 / 3.0);
    }
    // Also after a timeout, so that no request stays behind for an order that has changed by then.
    Macs::QuickUpdClearAllSendProdBits(machine.Id);
}
