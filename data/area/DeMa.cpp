/*
 * Keeps the relations between terminals and machines through the shared functions of links, the
 * terminal being the first id and the machine the second. Only Update fills in an empty list, with
 * the machines that the person may use.
 */
#include "data/area/DeMa.h"

#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/db/valuesByKey.h"
#include "core/system/ProgramState.h"
#include "data/area/links.h"
#include "data/machine/Mach.h"

using namespace Qt::StringLiterals;

namespace {

const links::Table relations = links::tableOf<DeMa>();

} // namespace

QHash<QString, QStringList> DeMa::MachinesByDevice(const QString &device) {
    return valuesByKey(
        {.table = u"DeMa"_s, .where = device.isEmpty() ? QString() : u"Id_Devi="_s + sqlText(device)},
        "Id_Devi", "Id_Mach");
}

QStringList DeMa::GetDevices(const QString &machine) {
    return links::firstsOf(relations, machine);
}

bool DeMa::Update(const QString &device, const QString &areas, const QString &machines, bool deleteOne) {
    QStringList wanted = links::ids(machines);
    if (deleteOne)
        return links::takeOver(relations, device, wanted);
    return runInTransaction([&] {
        // The areas count only here, when no machine is listed and deleteOne is false.
        if (wanted.isEmpty()) {
            wanted = Mach::LoadIds(false, areas);
            // Throws when the read got no answer, so that replace doesn't take an empty result for
            // a wish to clear the terminal.
            requireAnswer();
        }
        return links::replace(relations, device, wanted);
    });
}

bool DeMa::Create(const QString &devices, const QString &machines, QString *error) {
    return links::addMissing(relations, links::ids(devices), links::ids(machines), error);
}

bool DeMa::AddHere(const QString &machine, QString *error) {
    return Create(program().device.CurrentDeviceId, machine, error);
}

bool DeMa::DeleteByMach(const QString &machine) {
    return links::removeSecond(relations, machine);
}
