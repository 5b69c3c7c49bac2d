// Which areas a terminal serves (table DeLi).
#pragma once
#include "core/db/Record.h"

struct DeLi {
    QString Id_Devi;
    QString Id_Line;

    static constexpr const char *table = "DeLi";
    static constexpr auto columns() {
        return record::columns<DeLi>({{"Id_Devi", &DeLi::Id_Devi}, {"Id_Line", &DeLi::Id_Line}});
    }

    // The areas of a terminal, or of all terminals, by terminal.
    static QHash<QString, QStringList> LinesByDevice(const QString &device = {});
    static QStringList LoadLines(const QString &device) { return LinesByDevice(device).value(device); }
    static QStringList LoadByLine(const QString &line); // terminals

    // Replaces the terminal's areas by those of a comma list; an empty one stands for all that the current
    // person may use. With deleteOne the terminal keeps its others and becomes the only one of the areas in
    // the list.
    static bool Update(const QString &device, const QString &lines, bool deleteOne);
    // The same without deleteOne, but relations that stay are not deleted in between.
    static bool UpdateLines(const QString &device, const QString &lines);
    // Comma lists.
    static bool Create(const QString &devices, const QString &lines, QString *error = nullptr);
    // A new area at this terminal.
    static bool AddHere(const QString &line, QString *error = nullptr);
    // Comma lists; "*" stands for all areas.
    static bool Delete(const QString &devices, const QString &lines);
    static bool DeleteByLine(const QString &line, QString *error = nullptr);
};
