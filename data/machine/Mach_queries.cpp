// Questions about one machine or its neighbours that need a few columns only.
#include "core/common/VarnekUtiCommon.h"
#include "core/system/ProgramState.h"
#include "data/area/PeMa.h"
#include "data/machine/Mach.h"
#include "data/machine/Mtp1.h"
#include "data/machine/Tius.h"
#include "data/order/orderOfPieces.h"
#include "data/order/sche.h"
#include "data/people/Tspe.h"

using namespace Qt::StringLiterals;

namespace {

// Some columns of a machine of the current person.
bool readColumns(const QString &id, const QString &fields, Mach &target) {
    const EdbRows rows(
        Mach::OfPerson({.table = u"Mach"_s, .fields = fields, .where = u"Id="_s + sqlText(id)}));
    // Without a row the target is left as it was, so callers that ignore the result go on with the
    // values of a new Mach.
    return rows && record::read(rows.number(), target);
}

} // namespace

bool Mach::GetLimProdToSche(const QString &id) {
    Mach machine;
    return readColumns(id, u"LimProdToSche"_s, machine) && machine.LimProdToSche != 0;
}

int Mach::GetMaxTimeAndNext(const QString &id, const QString &timeUsage, QString &next) {
    bool found = false;
    const int own = Mtp1::GetMaxTimeAndNext(id, timeUsage, next, found);
    // The machine's own setting goes first; the general one of the time usage is asked only if
    // there is none, and then it is the one that gets next to fill.
    return found ? own : Tius::GetMaxTimeAndNext(timeUsage, next);
}

bool Mach::GetTargets(const QString &id, Targets &targets) {
    Mach machine;
    const bool found = readColumns(id, u"Y0,G0,Y1,G1,Y2,G2,Y3,G3,Y7,G7"_s, machine);
    // Takes over just the targets out of the machine. This happens without a row too: the caller's
    // old values are then replaced by those of a new Mach, and only the result tells the
    // difference.
    targets = machine;
    return found;
}

float Mach::GetNPC(const QString &id, float &cycleT, float &cycleQ) {
    Mach machine;
    readColumns(id, u"CycleT,CycleQ"_s, machine);
    cycleT = machine.CycleT;
    cycleQ = machine.CycleQ;
    // Quantity per unit of cycle time: CycleQ 5 and CycleT 20 give 0.25. A cycle time of 0 gives 0
    // instead of a division by zero.
    return cycleT == 0 ? 0 : cycleQ / cycleT;
}

void Mach::GetIdDesc(QStringList &ids, QStringList &descriptions) {
    // Both lists grow in step, so the same index means the same machine; they are not emptied
    // first. Desc is an SQL keyword, which the table name in front makes usable as a column.
    for (EdbRows rows(OfPerson({.table = u"Mach"_s, .fields = u"Id,z9mach.Desc"_s})); rows; rows.next()) {
        ids << rows.text("Id");
        descriptions << rows.text("Desc");
    }
}

QStringList Mach::FindNext(const QString &id) {
    Mach machine;
    readColumns(id, u"MachNext"_s, machine);
    // The check keeps an empty column from becoming a list with one empty id.
    return machine.MachNext.isEmpty() ? QStringList() : machine.MachNext.split(u',');
}

QStringList Mach::FindPrev(const QString &id) {
    QStringList machines;
    for (EdbRows rows(OfPerson({.table = u"Mach"_s, .fields = u"Id,MachNext"_s})); rows; rows.next()) {
        // MachNext is a comma list, so each of the person's machines is read and its list split
        // here. Whole entries are compared: M1 is not found in "M10,M2", as a search in the text
        // would do.
        if (rows.text("MachNext").split(u',').contains(id))
            machines << rows.text("Id");
    }
    return machines;
}

QString Mach::OperGetMachWork(const QString &person, const QString &dateTime, bool plan) {
    Tspe clock;
    clock.Plan = plan;
    QStringList machines;
    const auto persons = clock.PersonsOfMachines(dateTime, PeMa::Load(person));
    // The answer is by machine, with the persons at each; the loop turns it round and keeps the
    // machines where this person is among them.
    for (auto machine = persons.begin(); machine != persons.end(); ++machine) {
        if (machine->contains(person))
            machines << machine.key();
    }
    machines.sort();
    return machines.join(u',');
}

bool Mach::InterfIgn(const QString &id) {
    Mach machine;
    // A machine that can't be read counts as ignored, so IsLinkedWithErp says no for it.
    return !readColumns(id, u"InterIgn"_s, machine) || machine.InterIgn != 0;
}

bool Mach::IsLinkedWithErp(const QString &id) {
    const LinkState &link = program().link;
    // The two settings are tested first, so that no query is made when the integration is off or
    // has no address.
    return VarnekUtiCommon::IsBitSet(link.Integration, 0) && !link.IntegrationURL.isEmpty() && !InterfIgn(id);
}

bool Mach::IsProductive(const QString &id) {
    Mach machine;
    readColumns(id, u"ProcessType"_s, machine);
    return !VarnekUtiCommon::IsBitSet(machine.ProcessType, 0);
}

std::optional<int> Mach::GetNotify(const QString &id) {
    // Unlike the other questions here, this one doesn't go through OfPerson, so it isn't limited
    // to the person's machines. No value means no row, which is different from a stored 0.
    const EdbRows rows({.table = u"Mach"_s, .fields = u"NotifyRatios"_s, .where = u"Id="_s + sqlText(id)});
    return rows ? std::optional(rows.integer("NotifyRatios")) : std::nullopt;
}

bool Mach::GetActiveOrder(const QString &dateTime, QString &order, QString &product) const {
    const orderOfPieces::Found active = orderOfPieces::ofMachine(Id, dateTime);
    // Without an active order both output texts stay as the caller had them.
    if (active.OrderId.isEmpty())
        return false;
    order = active.OrderId;
    product = active.Id_Prod;
    return true;
}
