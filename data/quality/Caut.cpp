#include "data/quality/Caut.h"

#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "data/quality/Caue.h"
#include "data/quality/Cauf.h"
#include "data/quality/Caup.h"

using namespace Qt::StringLiterals;

namespace {

using IdsByTask = QHash<QString, QStringList>;

// What the tasks are linked to, as far as it still exists.
IdsByTask linked(const char *table, const char *column, const char *linkedTable, const QStringList &tasks) {
    IdsByTask found;
    if (tasks.isEmpty())
        return found;
    const QString statement =
        u"SELECT r.Id_Caut,r.%1 FROM %2 r JOIN %3 x ON x.Id=r.%1 WHERE r.Id_Caut IN (%4) ORDER BY r.%1"_s.arg(
            QLatin1String(column), sqlTable(QLatin1String(table)), sqlTable(QLatin1String(linkedTable)),
            sqlTextList(tasks));
    const auto rows = edb().query(statement);
    requireAnswer();
    for (int row = 0; rows && row < rows->rowCount(); ++row)
        found[rows->text(row, 0).toUpper()] << rows->text(row, 1);
    return found;
}

void readLinks(QList<Caut> &tasks) {
    QStringList ids;
    for (const Caut &task : std::as_const(tasks))
        ids << task.Id;
    const IdsByTask products = linked("CAPr", "Id_Prod", "Prod", ids);
    const IdsByTask states = linked("Catu", "Id_Tius", "TiUs", ids);
    for (Caut &task : tasks) {
        task.Ids_Prod = products.value(task.Id.toUpper()).join(u',');
        task.Ids_TU_St = states.value(task.Id.toUpper()).join(u',');
    }
}

// All that people configure, and the number; a list of texts, since each of them may hold any separator.
QStringList comparisonKey(const Caut &task, const QStringList &fields, const QStringList &rules,
                          const QStringList &persons) {
    Caut shared = task;
    for (QString Caut::*own :
         {&Caut::Id, &Caut::Id_Author, &Caut::Id_Device, &Caut::LastUpdate, &Caut::Operation})
        (shared.*own).clear();
    QStringList key = record::texts(shared, record::Numbers::Plain);
    key << task.taskCode() << task.Ids_Prod << task.Ids_TU_St;
    for (const QStringList &parts : {fields, rules, persons})
        key << QString::number(parts.size()) << taskParts::comparable(parts);
    return key;
}

QString ofMachines(const QStringList &machines) {
    return u"SUBSTRING_INDEX(Id,'-',1) IN ("_s + sqlTextList(machines) + u')';
}

QList<Caut> loadWithLinks(const QString &condition) {
    QList<Caut> tasks = record::load<Caut>({.table = u"CAut"_s, .where = condition});
    requireAnswer();
    tasks.removeIf([](const Caut &task) { return task.Id.count(u'-') != 1; });
    readLinks(tasks);
    for (Caut &task : tasks) {
        task.ProcsId = {task.Id.section(u'-', 0, 0)};
        task.RealId = {task.Id};
    }
    return tasks;
}

} // namespace

bool Caut::GetRecord(const QString &id) {
    QList<Caut> found(1);
    if (!record::loadById(id, found[0]))
        return false;
    readLinks(found);
    *this = found[0];
    return true;
}

QString Caut::typeText() const {
    return TType > Quality ? QString()
                           : VarnekLan::TranslateText(u"TType%1"_s.arg(int(TType), 3, 10, QChar(u'0')));
}

QList<Caut> Caut::Load(const QStringList &machines) {
    return machines.isEmpty() ? QList<Caut>() : loadWithLinks(ofMachines(machines));
}

QList<Caut> Caut::LoadEquals(const QStringList &machines) {
    QList<Caut> tasks = Load(machines);
    if (tasks.isEmpty())
        return tasks;
    const qsizetype asked = tasks.size();
    QStringList codes;
    for (const Caut &task : std::as_const(tasks))
        codes << task.taskCode();
    tasks << loadWithLinks(u"SUBSTRING_INDEX(Id,'-',-1) IN ("_s + sqlTextList(codes) + u") AND NOT "_s +
                           ofMachines(machines));

    QStringList ids;
    for (const Caut &task : std::as_const(tasks))
        ids << task.Id;
    const taskParts::ByTask fields = Cauf::partsOf(ids);
    const taskParts::ByTask rules = Caue::partsOf(Caue::Load(ids));
    const taskParts::ByTask persons = Caup::partsOf(ids);
    QList<Caut> groups;
    QHash<QStringList, qsizetype> known;
    for (qsizetype i = 0; i < tasks.size(); ++i) {
        const Caut &task = tasks[i];
        const QStringList key =
            comparisonKey(task, fields.value(task.Id), rules.value(task.Id), persons.value(task.Id));
        if (const auto group = known.constFind(key); group != known.constEnd()) {
            groups[*group].ProcsId << task.ProcsId;
            groups[*group].RealId << task.RealId;
        } else if (i < asked) {
            known.insert(key, groups.size());
            groups << task;
        }
    }
    return groups;
}
