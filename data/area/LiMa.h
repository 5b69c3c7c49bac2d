// Which machines stand in which area (table LiMa). One of them may represent its area.
#pragma once
#include "core/db/Record.h"

struct LiMa {
    QString Id_Line;
    QString Id_Mach;
    quint8 IsRepresent = 0;

    static constexpr const char *table = "LiMa";
    static constexpr auto columns() {
        return record::columns<LiMa>(
            {{"Id_Line", &LiMa::Id_Line}, {"Id_Mach", &LiMa::Id_Mach}, {"IsRepresent", &LiMa::IsRepresent}});
    }
    static QString Properties(); // headings of a list of machines

    // --- As far as the current person may use the machines or areas; no role lifts that.
    // Machines in the order of machine lists. With descriptions each is followed by a tab and its own.
    // Without a representative that text stays as it was.
    static QStringList Load(const QString &line, bool withDescriptions, QString &represent);
    // The machines of those areas, or of all, by upper-case area, in the same order.
    static QHash<QString, QList<LiMa>> Machines(const QStringList &lines);
    static QHash<QString, QList<LiMa>> Machines();
    static QStringList MachineGetLines(const QString &machine);
    // Where who plans a machine finds its orders: that area, or the machine's own one when it stands in none
    // or a lower one.
    static QString AreaOfOrders(const QString &machine, const QString &line);
    static QString MachineGetLineAndDesc(const QString &machine); // the first: id-description
    // Is the machine in one of the areas of a comma list?
    static bool MachineBelongsToLine(bool superAdmin, const QString &machine, const QString &filterAreas);

    // --- All of them
    static QStringList LoadByLine(const QString &line);
    static QStringList LoadWithin(const QString &line); // also those of the areas in it

    // Changes. They are refused, with the reason, when a machine would represent a second area or an area be
    // represented by a second machine: the first relation by id counts, whether it represents or not. So a
    // machine leaves its old area before it can represent a new one.
    //
    // Replaces the machines by those of a comma list. updateRepresent: without that check.
    static bool UpdateByArea(const QString &line, const QString &machines, const QString &represent,
                             bool updateRepresent, QString &message);
    // The machine leaves all other areas.
    static bool UpdateByProcess(const QString &line, const QString &machine, bool isRepresent,
                                QString &message);
    static bool UpdateOne(const QString &line, const QString &machine, bool isRepresent, QString &message);
    static bool Create(const QString &line, const QString &machine, bool isRepresent, QString &message);
    static bool DeleteByLine(const QString &line, QString *error = nullptr);
    static bool DeleteByMach(const QString &machine);
};
