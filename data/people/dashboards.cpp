#include "data/people/dashboards.h"

#include "core/db/requireAnswer.h"

using namespace Qt::StringLiterals;

namespace {

std::shared_ptr<const odbc::ResultSet> ask(const QString &question, const QVariantList &values = {}) {
    auto rows = edb().query(question, values);
    requireAnswer();
    return rows;
}

int nextId(const QString &table) {
    return ask(u"SELECT COALESCE(MAX(Id),0)+1 FROM "_s + table)->text(0, 0).toInt();
}

void removeFormer(const QString &person, const QString &machine, const dashboards::Write &write) {
    const auto former = ask(u"SELECT Id FROM z9reta WHERE Name=? AND Id_Pers=?"_s, {machine, person});
    for (const QString &id : former->texts(0)) {
        for (const auto &[table, column] :
             {std::pair{u"PeFV"_s, u"Id_Reta"_s}, {u"TaDe"_s, u"Id_Reta"_s}, {u"ReTa"_s, u"Id"_s}})
            write(ChangeRecord::remove(table).where(column, id));
    }
}

// The report of the machine; who asks again gets the same.
int favourite(const QString &area, const QString &machine, const QString &title,
              const dashboards::Write &write) {
    const auto known = ask(u"SELECT Id FROM z9refa WHERE Id_Mach=? AND Id_Pers='' LIMIT 1"_s, {machine});
    if (known->rowCount() > 0)
        return known->text(0, 0).toInt();
    const int id = nextId(u"z9refa"_s);
    constexpr int presentShift = 1;
    constexpr int fontSize = 14;
    write(ChangeRecord::insert(u"ReFa"_s)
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
                        const QStringList &terminals, const Write &write) {
    const auto found = ask(u"SELECT `Desc` FROM z9mach WHERE Id=?"_s, {machine});
    if (found->rowCount() == 0)
        return false;
    constexpr int width = 1245;
    constexpr int height = 702;
    constexpr int least = 50;
    const QString title = machine + u'-' + found->text(0, 0);
    removeFormer(person, machine, write);
    const int id = nextId(u"z9reta"_s);
    write(ChangeRecord::insert(u"ReTa"_s)
              .value(id)
              .value(machine)
              .value(title)
              .key(person)
              .value(width)
              .value(height)
              .value(1));
    write(ChangeRecord::insertOrReplace(u"PeFV"_s)
              .value(favourite(area, machine, title, write))
              .value(1)
              .value(width)
              .value(height)
              .value(least)
              .value(least)
              .value(id));
    for (const QString &terminal : terminals)
        write(ChangeRecord::insertOrReplace(u"TaDe"_s).value(id).key(terminal).key(machine));
    return true;
}
