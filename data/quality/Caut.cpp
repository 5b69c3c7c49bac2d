#include "data/quality/Caut.h"

#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "data/recordTexts.h"
#include "platform/regional.h"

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

QString dateCell(const QString &day) {
    return day.isEmpty() ? QString() : localform::shortDate(VarnekUtiCommon::StampToDate(day));
}

QString timeCell(const QString &time) {
    return time.isEmpty() ? QString() : time.left(2) + u':' + time.right(2);
}

QString row(const Caut &task) {
    const auto text = [](auto number) { return VarnekUtiCommon::FieldToText(number); };
    const QStringList cells{task.Id.section(u'-', 0, 0),
                            task.Id.section(u'-', 1, 1),
                            text(task.Active),
                            VarnekLan::TranslateText(u"TType%1"_s.arg(int(task.TType), 3, 10, QChar(u'0'))),
                            modMain::OneToX(text(task.Prior)),
                            task.Ids_Prod,
                            task.Id_Team,
                            task.Desc_de,
                            task.Desc_en,
                            task.Desc_es,
                            task.Desc_it,
                            task.Desc_pt,
                            task.Desc_sk,
                            task.Desc_zh,
                            task.Comment,
                            text(task.EvQ),
                            text(task.EvM),
                            text(task.EvMinProdM),
                            text(task.EvProdM),
                            task.Ids_TU_St,
                            task.Id_TU_TS0,
                            task.Id_TU_TS1,
                            text(task.Events),
                            task.FieldVar,
                            text(task.Proc),
                            text(task.WDays),
                            text(task.BToler),
                            text(task.AToler),
                            dateCell(task.ScheDate),
                            timeCell(task.ScheTime),
                            task.Url,
                            text(task.URLPopUp),
                            task.Img,
                            text(task.ImgWidth),
                            text(task.ImgHeight),
                            task.Id};
    return cells.join(u'\t') + u'\t';
}

} // namespace

QString Caut::DescByLang(const QString &language) const {
    static const QHash<QString, QString Caut::*> descriptions = {
        {u"de"_s, &Caut::Desc_de}, {u"es"_s, &Caut::Desc_es}, {u"it"_s, &Caut::Desc_it},
        {u"pt"_s, &Caut::Desc_pt}, {u"sk"_s, &Caut::Desc_sk}, {u"zh"_s, &Caut::Desc_zh}};
    return this->*descriptions.value(language, &Caut::Desc_en);
}

bool Caut::GetRecord(const QString &id) {
    QList<Caut> found(1);
    if (!record::loadById(id, found[0]))
        return false;
    readLinks(found);
    *this = found[0];
    return true;
}

QStringList Caut::Load(const QString &machines) {
    QStringList conditions;
    for (const QString &machine : machines.split(u',', Qt::SkipEmptyParts))
        conditions << keyBegins(machine + u'-');
    if (conditions.isEmpty())
        return {};
    QList<Caut> tasks =
        record::load<Caut>({.table = QLatin1String(table), .where = conditions.join(u" OR "_s)});
    tasks.removeIf([](const Caut &task) { return task.Id.count(u'-') != 1; });
    readLinks(tasks);
    QStringList rows;
    for (const Caut &task : std::as_const(tasks))
        rows << row(task);
    return rows;
}
