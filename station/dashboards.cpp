/*
 * Replaces a person's dashboard for a machine by a new one. The machine is looked up first, then
 * the former rows go, and then the dashboard, its link to the machine's report and its terminals
 * are written under one new id. The report is shared by all who have a dashboard for the machine,
 * so it outlives the removal.
 */
#include "station/dashboards.h"

#include "station/database.h"

using namespace Qt::StringLiterals;

namespace {

// With 7 as the highest id the next is 8. An empty table has no maximum, which COALESCE turns into
// 0, so ids begin at 1. Nothing is reserved: the row has to be inserted before the next id is
// asked for.
int nextId(const QString &table) {
    return database::query(u"SELECT COALESCE(MAX(Id),0)+1 FROM "_s + table)->text(0, 0).toInt();
}

void removeFormer(const QString &person, const QString &machine) {
    const auto former =
        database::query(u"SELECT Id FROM z9reta WHERE Name=? AND Id_Pers=?"_s, {machine, person});
    // The rows that refer to the dashboard go before it. If a write throws halfway, the ReTa row
    // is still there, and the next call finds the rest by it.
    for (const QString &id : former->texts(0)) {
        for (const auto &[table, column] :
             {std::pair{u"PeFV"_s, u"Id_Reta"_s}, {u"TaDe"_s, u"Id_Reta"_s}, {u"ReTa"_s, u"Id"_s}})
            database::write(ChangeRecord::remove(table).where(column, id));
    }
}

// The report of the machine; who asks again gets the same.
int favourite(const QString &area, const QString &machine, const QString &title) {
    // An empty Id_Pers marks the row that belongs to no person. When it exists, it keeps its title
    // and area.
    const auto known =
        database::query(u"SELECT Id FROM z9refa WHERE Id_Mach=? AND Id_Pers='' LIMIT 1"_s, {machine});
    if (known->rowCount() > 0)
        return known->text(0, 0).toInt();
    const int id = nextId(u"z9refa"_s);
    constexpr int presentShift = 1;
    constexpr int fontSize = 14;
    // Area A and machine M end up as tree=A{M}. Both are filled in by one call, so a percent sign
    // in the area is not taken for the place of the machine.
    database::write(ChangeRecord::insert(u"ReFa"_s)
                        .value(id)
                        .value(u"#selected_period=%1&tree=%2{%3}"_s.arg(presentShift).arg(area, machine))
                        .key({})
                        .value(title)
                        .value(0)
                        .value(presentShift)
                        .value(fontSize)
                        .value(0)
                        .value(0)
                        .key(machine));
    return id;
}

} // namespace

bool dashboards::create(const QString &person, const QString &area, const QString &machine,
                        const QStringList &terminals) {
    // Asked before anything is removed, so an unknown machine leaves the tables as they were.
    const auto found = database::query(u"SELECT `Desc` FROM z9mach WHERE Id=?"_s, {machine});
    if (found->rowCount() == 0)
        return false;
    constexpr int width = 1245;
    constexpr int height = 702;
    constexpr int least = 50;
    const QString title = machine + u'-' + found->text(0, 0);
    removeFormer(person, machine);
    const int id = nextId(u"z9reta"_s);
    database::write(ChangeRecord::insert(u"ReTa"_s)
                        .value(id)
                        .value(machine)
                        .value(title)
                        .key(person)
                        .value(width)
                        .value(height)
                        .value(1));
    // The report may have to be inserted first. As an argument it is settled before this record is
    // written, so the id that stands here has its row.
    database::write(ChangeRecord::insertOrReplace(u"PeFV"_s)
                        .value(favourite(area, machine, title))
                        .value(1)
                        .value(width)
                        .value(height)
                        .value(least)
                        .value(least)
                        .value(id));
    for (const QString &terminal : terminals)
        database::write(ChangeRecord::insertOrReplace(u"TaDe"_s).value(id).key(terminal).key(machine));
    return true;
}
