// When persons clock in and out on machines (table TsPe), and when it is planned that they will (TsPF).
//
// Each record also lists who is on the machine after it. So the newest record up to a moment, the one in
// force, tells who was there. Records older than the days that the program looks back don't count.
#pragma once
#include "core/db/Record.h"

struct Tspe {
    QString Id;
    QString MachDate; // machine and stamp
    QString Id_Pers;
    float InOut = 0;   // 0: out; else in, with this share of presence (1 = 100 %)
    QString OperNames; // comma list
    QString Id_Author;
    QString Created;

    bool Plan = false; // every member asks and changes the planned records then

    static constexpr const char *table = "TsPe";
    static constexpr auto columns() {
        return record::columns<Tspe>({{"Id", &Tspe::Id},
                                      {"MachDate", &Tspe::MachDate},
                                      {"Id_Pers", &Tspe::Id_Pers},
                                      {"InOut", &Tspe::InOut},
                                      {"OperNames", &Tspe::OperNames, nullptr, ColumnKind::Key},
                                      {"Id_Author", &Tspe::Id_Author},
                                      {"Created", &Tspe::Created}});
    }

    // Adds the record in force at the start and those of the period, without its end: IN or OUT, when,
    // person, persons afterwards, author, created. False when there is none.
    bool Load(const QString &machine, const QString &start, const QString &end, QStringList &rows) const;

    // --- Who is where (Tspe_presence.cpp)
    struct Presence {
        QString machine;
        QString stamp; // of the record that tells it
        QStringList persons;
        QList<float> shares; // by person
    };
    QString ProcessActPersons(const QString &machine, const QString &moment) const; // comma list
    // False when nobody is there.
    bool ProcessActPersonsWithInOutPct(const QString &machine, const QString &moment, QStringList &persons,
                                       QList<float> &shares) const;
    float ResourceGetInOutPct(const QString &machine, const QString &person, const QString &moment) const;
    int NumOpers(const QString &machine, const QString &moment) const;
    // Of many machines in one query. Those where nobody is are left out.
    QHash<QString, QStringList> PersonsOfMachines(const QString &moment, const QStringList &machines) const;
    // The machines on which the person is, in the order given.
    QStringList PersonActProcesses(const QString &person, const QString &moment, const QStringList &machines,
                                   QList<float> &shares) const;

    // What follows when the person comes to the machine, unless they may work on several. Who moves there
    // leaves the others then, and this one for the next where they have come since; nobody leaves the
    // machines that count as one with it. Whom somebody else adds there leaves it when they have moved on by
    // themselves.
    struct Departure {
        QString machine;
        QString stamp;
    };
    QList<Departure> DeparturesOf(const QString &person, const QString &machine, const QString &stamp,
                                  bool moves, const QStringList &together = {}) const;

    // Everything up to a moment, by machine and time, to look many machines and moments up without asking
    // again. since: the earliest of these moments, where there are others.
    QList<Presence> ActPersonsWithInOutPct(const QString &moment, const QString &since = {}) const;
    static Presence ProcessActPersonsWithInOutPctFromMemory(const QString &machine, const QString &moment,
                                                            const QList<Presence> &snapshot);

    // --- Changes (Tspe.cpp)
    // The records after the stamp, up to the last one, whose lists of persons don't follow from each other,
    // with the right lists, when these persons were there at the stamp.
    QList<Tspe> WrongLists(const QString &machine, const QString &stamp, const QString &last,
                           const QString &persons) const;
    // Corrects who is on the machine in the records after the stamp, up to now or in the whole plan, when
    // these persons were there at the stamp. To be called in the transaction of each change before other
    // records.
    bool OperNamesUpdate(const QString &machine, const QString &stamp, const QString &persons,
                         QString *error = nullptr) const;
    // The same from the stamp's second on. Records of other terminals may have that stamp, too, and a later
    // id.
    bool CorrectLists(const QString &machine, const QString &stamp, QString *error = nullptr) const;
    bool UpdateMachDate(const QString &id, const QString &machine, const QString &stamp) const;
    // With the lists of the later records.
    bool InsertResource(const QString &id, const QString &person, const QString &machine,
                        const QString &stamp, float inOut) const;
    bool DeleteResources(const QString &id) const;
    // Ids of the clock-outs that end the stays of a comma list's persons after the stamp. Who comes again
    // before, or has none, adds nothing.
    QStringList FindNextOut(const QString &machine, const QString &stamp, const QString &persons) const;

private:
    QString code() const { return Plan ? QStringLiteral("TsPF") : QStringLiteral("TsPe"); }
};
