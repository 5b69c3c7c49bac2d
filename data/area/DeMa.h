// Which machines a terminal serves (table DeMa).
#pragma once
#include "core/db/Record.h"

struct DeMa {
    QString Id_Devi;
    QString Id_Mach;

    static constexpr const char *table = "DeMa";
    static constexpr auto columns() {
        return record::columns<DeMa>({{"Id_Devi", &DeMa::Id_Devi}, {"Id_Mach", &DeMa::Id_Mach}});
    }

    // The machines of a terminal, or of all terminals, by terminal.
    static QHash<QString, QStringList> MachinesByDevice(const QString &device = {});
    static QStringList Load(const QString &device) { return MachinesByDevice(device).value(device); }
    static QStringList GetDevices(const QString &machine);

    // Replaces the terminal's machines by those of a comma list; an empty one stands for all that the current
    // person may use, in the areas if there are any. With deleteOne the terminal keeps its others and
    // becomes the only one of the machines in the list.
    static bool Update(const QString &device, const QString &areas, const QString &machines, bool deleteOne);
    // Comma lists.
    static bool Create(const QString &devices, const QString &machines, QString *error = nullptr);
    // A new machine at this terminal.
    static bool AddHere(const QString &machine, QString *error = nullptr);
    static bool DeleteByMach(const QString &machine);
};
