/*
 * Reads and changes which area stands below which. Some reads join the areas of the current person
 * and show what they may use; the others go through links or straight to the table and show all.
 * The hashes have upper-case parents as keys, so a lookup must raise its id first, while the ids
 * in the lists stay as they are stored.
 */
#include "data/area/LiLi.h"

#include "core/db/runInTransaction.h"
#include "core/system/ProgramState.h"
#include "data/area/links.h"
#include "data/people/Pers.h"

using namespace Qt::StringLiterals;

namespace {

const links::Table relations = links::tableOf<LiLi>();

// Limits relations to areas below that the current person may use.
EdbQuery ofPerson(EdbQuery query) {
    query.join1 = u"PeLi"_s;
    query.whereJoin1 =
        u"z9peli.Id_Pers="_s + sqlText(program().person.Id) + u" AND z9peli.Id_Line=z9lili.Id_Line2"_s;
    return query;
}

QHash<QString, QStringList> visibleChildren(const QString &condition) {
    const EdbQuery all = {
        .table = u"LiLi"_s, .fields = u"z9lili.Id_Line1,z9lili.Id_Line2"_s, .where = condition};
    QHash<QString, QStringList> children;
    // A super administrator gets the relations without the join, so also areas to which PeLi
    // doesn't relate them.
    for (EdbRows rows(CurrentPerson().HasRole(Pers::SuperAdministrator) ? all : ofPerson(all)); rows;
         rows.next())
        children[rows.text("Id_Line1").toUpper()] << rows.text("Id_Line2");
    return children;
}

} // namespace

QHash<QString, QStringList> LiLi::Children(const QStringList &lines) {
    return visibleChildren(u"z9lili.Id_Line1 IN ("_s + sqlTextList(lines) + u')');
}

QHash<QString, QStringList> LiLi::Children() {
    return visibleChildren({});
}

QStringList LiLi::Load(const QString &line) {
    return Children({line}).value(line.toUpper());
}

QStringList LiLi::LoadParent(const QString &line) {
    // The join asks for the person's right to the given area, not to the parents that come back.
    return columnTexts(ofPerson({.table = u"LiLi"_s,
                                 .fields = u"z9lili.Id_Line1"_s,
                                 .where = u"z9lili.Id_Line2="_s + sqlText(line)}),
                       "Id_Line1");
}

QStringList LiLi::AllChildren(const QString &line) {
    return links::secondsOf(relations, line);
}

QStringList LiLi::AllParents(const QString &line) {
    return links::firstsOf(relations, line);
}

QHash<QString, QStringList> LiLi::AllAreas() {
    QHash<QString, QStringList> areas;
    for (EdbRows rows({.table = u"LiLi"_s}); rows; rows.next())
        areas[rows.text("Id_Line1").toUpper()] << rows.text("Id_Line2");
    return areas;
}

bool LiLi::IsInItself(const QString &line, QHash<QString, QStringList> areas) {
    // take removes the entry of a parent, so each is expanded once and a circle that doesn't
    // contain the area ends too. The list grows while it is walked, hence the index. With A over
    // B, B over C and C over A, asking for A finds B, then C, then A: true.
    QStringList below = areas.take(line.toUpper());
    for (qsizetype i = 0; i < below.size(); ++i) {
        if (below[i].compare(line, Qt::CaseInsensitive) == 0)
            return true;
        below << areas.take(below[i].toUpper());
    }
    return false;
}

bool LiLi::Update(const QString &line, const QString &areas, bool deleteOne, QString *error) {
    return deleteOne ? links::takeOver(relations, line, links::ids(areas), error)
                     : links::replace(relations, line, links::ids(areas), error);
}

bool LiLi::Create(const QString &parent, const QString &line) {
    return links::add(relations, {parent.trimmed()}, {line.trimmed()});
}

bool LiLi::DeleteByLine(const QString &line, bool deleteAlsoRelationWithChildren, QString *error) {
    return runInTransaction(
        [&] {
            // A failure in the first step skips the second; one transaction holds both.
            return links::removeSecond(relations, line, error) &&
                   (!deleteAlsoRelationWithChildren || links::removeFirst(relations, line, error));
        },
        error);
}
