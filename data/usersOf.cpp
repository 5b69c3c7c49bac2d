/*
 * Finds out who still needs a record, so that its removal can be refused with a reason. Most
 * functions describe the possible users as a list of References; found() asks the database for
 * them in few queries, and named() makes one text of the rows, grouped by title. An empty text
 * means that nobody needs the record. The functions that return bool only ask whether there are
 * such rows, except areThere, which checks the other direction: whether the ids that a record
 * names still exist.
 */
#include "data/usersOf.h"

#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "data/area/Line.h"
#include "data/machine/Mach.h"
#include "data/machine/Moni.h"
#include "data/machine/productStandards.h"
#include "data/order/Scst.h"
#include "data/people/Shif.h"
#include "data/people/Team.h"
#include "data/people/Tspe.h"
#include "data/record/tsio.h"

using namespace Qt::StringLiterals;

namespace usersOf {
namespace {

QString text(const QString &key) {
    return VarnekLan::TranslateText(key);
}

// Rows that need something, and what is shown of them.
struct Reference {
    // The first word stands alone and the others are joined with "-": three keys give "A B-C" in
    // the user's language. It may be empty only where found() is used without named(), which takes
    // the first word unasked.
    QStringList name; // text keys
    QString table;
    QString condition;
    // An SQL expression, put into the query as it is. With this default the rows have nothing to
    // show, and only the title is named.
    QString shown = u"''"_s;
};

// Queries fetch one row more than this, which is how named() learns that there are others and ends
// with "...".
constexpr int mostShown = 8;

// What is shown of those that are found, by their reference.
QList<std::pair<const Reference *, QString>> found(const QList<Reference> &references) {
    constexpr qsizetype atOnce = 5; // local copies answer for ten tables, and a condition may ask another one
    QList<std::pair<const Reference *, QString>> all;
    for (qsizetype first = 0; first < references.size(); first += atOnce) {
        QStringList questions;
        for (qsizetype i = first; i < std::min(first + atOnce, references.size()); ++i)
            questions << u"SELECT * FROM (SELECT %1 AS Place,%2 AS Shown FROM %3 WHERE %4 LIMIT %5) AS r%1"_s
                             .arg(i)
                             .arg(references[i].shown, sqlTable(references[i].table), references[i].condition,
                                  QString::number(mostShown + 1));
        const auto rows = edb().query(questions.join(u" UNION ALL "_s));
        // Stands before the rows are read: a query without an answer must not look like one that
        // found no users.
        requireAnswer();
        for (int row = 0; rows && row < rows->rowCount(); ++row)
            all.append({&references[rows->text(row, 0).toInt()], rows->text(row, 1)});
    }
    return all;
}

// Gives a text such as "Machines M1, M2; Measures A-1-2". Rows whose reference has nothing to show
// still bring their title.
QString named(const QList<Reference> &references) {
    QList<std::pair<QString, QStringList>> users;
    for (const auto &[reference, id] : found(references)) {
        QStringList name;
        for (const QString &word : reference->name)
            name << text(word);
        QString title = name.takeFirst();
        if (!name.isEmpty())
            title += u' ' + name.join(u'-');
        // Only the last title is compared, so references with the same title must stand next to
        // each other in the list to be joined, as the callers do with a table and its "_h" table.
        if (users.isEmpty() || users.last().first != title)
            users.append({title, {}});
        QStringList &ids = users.last().second;
        // The same id can come from two tables, or from several rows of one; it is named once.
        if (!id.isEmpty() && !ids.contains(id))
            ids << id;
    }
    QStringList texts;
    for (auto &[title, ids] : users) {
        // Counted after joining: two tables with one title can bring up to 18 ids, of which 8 and
        // the dots remain.
        if (ids.size() > mostShown)
            ids = ids.first(mostShown) << u"..."_s;
        texts << (ids.isEmpty() ? title : title + u' ' + ids.join(u", "_s));
    }
    return texts.join(u"; "_s);
}

// A part of a key whose parts are joined with "-".
QString part(int place) {
    // The inner call keeps the first parts, the outer one the last of these: for "M1-T2-P3",
    // part(2) goes from "M1-T2" to "T2". A key with fewer parts gives its last one, so the place
    // must suit the table.
    return u"SUBSTRING_INDEX(SUBSTRING_INDEX(Id,'-',%1),'-',-1)"_s.arg(place);
}
QString isIn(const QString &column, const QString &id) { // a comma list
    // The commas around both sides make whole entries match: "M1" is found in "M2,M1" but not in
    // "M10,M2".
    return u"INSTR(CONCAT(',',"_s + column + u",','),"_s + sqlText(u',' + id + u',') + u")>0"_s;
}

// Orders that have ended don't hold back what their route or machine once was.
const QString open = u"Status<%1"_s.arg(Scst::Ended);

} // namespace

// The kind is a text key, translated here; users is the text that the functions below return.
QString refusal(const QString &kind, const QString &id, const QString &users) {
    return VarnekLan::GetMessageText(u"DELREFERENCE"_s, text(kind) + u' ' + id, users);
}

bool areThere(const QString &table, QStringList ids, QString &reason) {
    // Empty ids are references left blank, not missing records. If nothing else remains, the
    // answer is true without a query.
    ids.removeAll(QString());
    if (ids.isEmpty())
        return true;
    const QStringList present =
        columnTexts({.table = table, .fields = u"Id"_s, .where = u"Id IN ("_s + sqlTextList(ids) + u')'});
    // Must come before the comparison, or ids would be reported as deleted merely because the
    // database didn't answer.
    requireAnswer();
    ids.removeDuplicates();
    // Compared without regard to letter case, as the database does, so "m1" is satisfied by a
    // stored "M1". What remains is missing, and reason is written only then.
    ids.removeIf([&](const QString &id) { return present.contains(id, Qt::CaseInsensitive); });
    if (!ids.isEmpty())
        reason = VarnekLan::GetMessageText(u"NamedIsDeleted"_s, ids.join(u", "_s));
    return ids.isEmpty();
}

// Two groups of users: those that may leave together with the machine, and those that hold it back
// in any case. The ids in leaving are machines that go at the same time; naming this one as their
// next machine doesn't count.
QString machine(const QString &id, const MachinesLeaving &leaving) {
    const QString same = u'=' + sqlText(id);
    // The dash belongs to the beginning: without it, keys of "M10" would count for "M1".
    const QString beginning = keyBegins(id + u'-');
    const QStringList states{u"TheRelations"_s, u"Machine"_s, u"TimeUsage"_s};
    QList<Reference> references;
    // Places in lines and relations to time usages and products are asked for only when they don't
    // go with the machine.
    if (!leaving.withPlacesAndStandards)
        references = {{{u"TheLines"_s}, u"LiMa"_s, u"Id_Mach"_s + same, u"Id_Line"_s},
                      {states, u"MTP1"_s, beginning, u"Id"_s},
                      // What each machine begins with keeps nobody from taking it back.
                      {states + QStringList{u"Product"_s}, u"MTP2"_s,
                       beginning + u" AND NOT "_s + modMain::IsOfCommonScrap(), u"Id"_s},
                      {{u"TheRelations"_s, u"Machine"_s, u"Product"_s}, u"MaPr"_s, beginning, u"Id"_s}};
    // The steps of an order are found through Rost, whose Id2 is the order's Id in Sche; they
    // count only while the order is open. The last reference asks for open orders planned on the
    // machine itself, whatever their steps say.
    references +=
        {{{u"AutocontrolTask"_s}, u"CAut"_s, beginning, u"Id"_s},
         {{u"Measures"_s}, u"Meas"_s, u"Id_Mach"_s + same, u"SUBSTRING_INDEX(Id,'-',3)"_s},
         {{u"ThePersons"_s}, u"Pers"_s, isIn(u"Id_Proc"_s, id), u"Id"_s},
         {{u"TheRoutes"_s}, u"Rous"_s, isIn(u"Id_Mach"_s, id), u"`Desc`"_s},
         {{u"ColGanttOrderId"_s},
          u"Sche"_s,
          open + u" AND Id IN (SELECT Id2 FROM "_s + sqlTable(u"Rost"_s) + u" WHERE "_s +
              isIn(u"Id_Mach"_s, id) + u')',
          u"OrderId"_s},
         {{u"TheMachines"_s},
          u"Mach"_s,
          isIn(u"MachNext"_s, id) + u" AND Id NOT IN ("_s + sqlTextList(leaving.ids + QStringList{id}) + u')',
          u"Id"_s},
         // Nobody would see them in the plan any more.
         {{u"ViewSchedule"_s}, u"Sche"_s, open + u" AND "_s + machineRange(id), u"OrderId"_s}};
    return named(references);
}

// Tells whether anything was recorded on the machine. Ten tables, each also with "_h", make 20
// references and so four queries. The references have no name, so the rows must not go to named().
bool isRecorded(const QString &machine) {
    QList<Reference> records;
    for (const QString &table : {u"TSPR"_s, u"TSTU"_s, u"TSTF"_s, u"TSIO"_s, u"TsCo"_s, u"TsTc"_s, u"TsPe"_s,
                                 u"TsPF"_s, u"TsTe"_s, u"Sche"_s}) {
        // States that the central station wrote itself are no record of what people did; in the
        // other tables the author doesn't matter.
        const bool areStates = table == u"TSTU" || table == u"TSTF";
        const QString condition =
            (areStates ? u"Id_Author<>'CENTRAL' AND "_s : QString()) + machineRange(machine);
        records << Reference{{}, table, condition} << Reference{{}, table + u"_h"_s, condition};
    }
    return !found(records).isEmpty();
}

// CheckIfInRel fills kind and user when it finds a relation, and that one user is the answer. The
// routes are searched only when there is none, so the text doesn't name both.
QString area(const QString &id) {
    Line::Reference kind = Line::Member;
    QString user;
    if (Line::CheckIfInRel(id, kind, user))
        return text(kind == Line::Member ? u"Area"_s : u"ColGanttOrderId"_s) + u' ' + user;
    return routesThrough(id);
}

// Steps that go to any machine of the area, also those of single orders.
QString routesThrough(const QString &area) {
    const QString there = u"Id_Line="_s + sqlText(area);
    return named(
        {{{u"TheRoutes"_s}, u"Rous"_s, there, u"`Desc`"_s},
         {{u"ColGanttOrderId"_s},
          u"Sche"_s,
          open + u" AND Id IN (SELECT Id2 FROM "_s + sqlTable(u"Rost"_s) + u" WHERE "_s + there + u')',
          u"OrderId"_s}});
}

// What belongs to the product alone, its relations and fields, goes with it.
QString product(const QString &id, const QStringList &leaving) {
    const QString same = u'=' + sqlText(id);
    const QString isUsed = u"Id_Prod"_s + same + u" AND "_s + tsio::isUsed;
    // For tables whose Id begins with the product: "P1-3" belongs to "P1". In MTP2 the product is
    // the third part of the Id and in MaPr the second, hence part() there.
    const QString inKey = u"SUBSTRING_INDEX(Id,'-',1)"_s + same;
    return named(
        {{{u"Product"_s},
          u"PrPr"_s,
          u"Id_Prod2"_s + same + u" AND Id_Prod1 NOT IN ("_s + sqlTextList(leaving + QStringList{id}) + u')',
          u"Id_Prod1"_s},
         {{u"TheRelations"_s, u"Machine"_s, u"TimeUsage"_s, u"Product"_s},
          u"MTP2"_s,
          part(3) + same,
          u"Id"_s},
         {{u"TheRelations"_s, u"Machine"_s, u"Product"_s}, u"MaPr"_s, part(2) + same, u"Id"_s},
         {{u"AutoCTask"_s}, u"CAPr"_s, u"Id_Prod"_s + same, u"Id_Caut"_s},
         {{u"Routes"_s}, u"Rout"_s, u"Id_Prod"_s + same, u"`Desc`"_s},
         {{u"ViewSchedule"_s}, u"Sche"_s, u"Id_Prod"_s + same, u"OrderId"_s},
         {{u"ViewSchedule"_s}, u"Sche_h"_s, u"Id_Prod"_s + same, u"OrderId"_s},
         {{u"TheMachines"_s}, u"Macs"_s, u"Id_Prod"_s + same, u"Id"_s},
         {{u"ImputProduct"_s}, u"TSPR"_s, u"Id_Prod"_s + same},
         {{u"ImputProduct"_s}, u"TSPR_h"_s, u"Id_Prod"_s + same},
         {{u"cmdIO"_s}, u"TSIO"_s, isUsed},
         {{u"cmdIO"_s}, u"TSIO_h"_s, isUsed},
         {{u"cmdStock"_s}, u"TSST"_s, u"Id_Prod"_s + same},
         {{u"cmdStock"_s}, u"TSSV"_s, u"Id_Prod"_s + same},
         {{u"PPMRelation"_s}, u"PrPg"_s, inKey, u"Id"_s},
         {{u"PPMRelation"_s}, u"Meas"_s, inKey, u"Id"_s},
         {{u"cmdConsTarget"_s}, u"CoPd"_s, inKey, u"Id"_s},
         {{u"cmdConsTheoric"_s}, u"CoMd"_s, inKey, u"Id"_s}});
}

// Narrower than product(): only the rows of TSPR and TSPR_h count, not plans or relations.
bool isProduced(const QString &product) {
    const QString same = u"Id_Prod="_s + sqlText(product);
    return !named({{{u"ImputProduct"_s}, u"TSPR"_s, same}, {{u"ImputProduct"_s}, u"TSPR_h"_s, same}})
                .isEmpty();
}

// Collects the texts itself instead of using References, since teams and shifts are loaded as rows
// of cells parted by tabs. After each source requireAnswer is called, so that a failure isn't
// taken for a person whom nobody needs.
QString person(const QString &id) {
    // Whole entries of a comma list are compared, in any letter case: "p1" is in "P1,P2" but not
    // in "P10".
    const auto names = [&](const QString &persons) {
        return persons.split(u',').contains(id, Qt::CaseInsensitive);
    };
    QStringList users;
    for (const QString &row : Team::Load()) {
        const QStringList cells = row.split(u'\t');
        // Two cells of a team hold persons; joined with a comma they are searched as one list, and
        // a team is named once even if the person is in both.
        if (names(cells.value(2) + u',' + cells.value(3)))
            users << text(u"TheTeam"_s) + u' ' + cells[0] + u'-' + cells.value(1);
    }
    requireAnswer();
    for (const QString &row : Shif::Load()) {
        const QStringList cells = row.split(u'\t');
        if (names(cells.value(4)))
            users << text(u"the"_s) + u' ' + text(u"Shift"_s).toLower() + u' ' + cells[0] + u'-' +
                         cells.value(1);
    }
    requireAnswer();
    QStringList machines; // that the person answers for, or has clocked in on
    for (EdbRows rows({.table = u"Mach"_s, .fields = u"Id,Resps"_s}); rows; rows.next()) {
        if (names(rows.text("Resps")))
            machines << rows.text("Id");
    }
    requireAnswer();
    QList<float> shares;
    // The call also fills shares, which isn't needed here.
    machines += Tspe().PersonActProcesses(id, VarnekUtiCommon::GetNowStamp(), Mach::LoadIds(true), shares);
    requireAnswer();
    // Somebody can answer for a machine and be clocked in on it as well. It must be named once,
    // and the count decides between singular and plural.
    machines.removeDuplicates();
    if (!machines.isEmpty())
        users << text(machines.size() == 1 ? u"TheMachine"_s : u"TheMachines"_s) + u' ' + machines.join(u',');
    return users.join(u", "_s);
}

// Looks only ahead: places whose stamp is later than now. MachDate ends with 14 digits of fixed
// order, so comparing them as texts compares the times. WithoutStamp leaves the machine, which is
// named once however often the person is planned there.
QString planOf(const QString &person) {
    QStringList machines;
    for (const QString &place : columnTexts({.table = u"TsPF"_s,
                                .fields = u"MachDate"_s,
                                .where = u"Id_Pers=%1 AND RIGHT(MachDate,14)>%2"_s.arg(
                                    sqlText(person), sqlText(VarnekUtiCommon::GetNowStamp()))},
                                            u"MachDate"_s))
        machines << VarnekUtiCommon::WithoutStamp(place);
    requireAnswer();
    machines.removeDuplicates();
    return machines.isEmpty()
               ? QString()
               : u"%1 %2 (%3)"_s.arg(text(machines.size() == 1 ? u"TheMachine"_s : u"TheMachines"_s),
                                     machines.join(u','), text(u"chkPlan"_s).toLower());
}

// With another code, or as a title, it would change what the past looks like: it is withdrawn by taking it
// from the machines.
QString timeUsage(const QString &id) {
    const QString same = u'=' + sqlText(id);
    const QStringList relation{u"TheRelations"_s, u"Machine"_s, u"TimeUsage"_s};
    const QString recorded = u"RecordedStates"_s;
    // What the central station has planned, it plans anew.
    const QString plannedByPersons = u"Id_Author<>'CENTRAL' AND Id_TU"_s + same;
    // ResSuff is compared only for these two types of signal; with another type, an equal text
    // there doesn't count as a use.
    const QString setBySignal = u"PType IN (%1,%2) AND ResSuff"_s.arg(Moni::Justify).arg(Moni::JustifyAlways);
    // Conditions with OR need no brackets here, because found() puts nothing but the LIMIT behind
    // them. Where something is joined with AND, they would be needed.
    return named(
        {{relation, u"MTP1"_s, part(2) + same + u" OR Id_TUNext"_s + same, u"Id"_s},
         {relation + QStringList{u"Product"_s}, u"MTP2"_s, part(2) + same, u"Id"_s},
         {{u"TheMachines"_s}, u"Mach"_s, u"Id_StTU"_s + same, u"Id"_s},
         {{u"AutocontrolTask"_s}, u"CAut"_s, u"Id_TU_TS0"_s + same + u" OR Id_TU_TS1"_s + same, u"Id"_s},
         {{u"AutocontrolTask"_s}, u"Catu"_s, u"Id_Tius"_s + same, u"Id_Caut"_s},
         {{u"ViewSchedule"_s}, u"Sche"_s, open + u" AND Id_TU"_s + same, u"OrderId"_s},
         {{u"TheSignals"_s}, u"Moni"_s, setBySignal + same, u"Id_Mach"_s},
         {{u"CalendarTS"_s}, u"TSTF"_s, plannedByPersons},
         {{u"CalendarTS"_s}, u"TSTF_h"_s, plannedByPersons},
         {{recorded}, u"TSTU"_s, u"Id_TU"_s + same},
         {{recorded}, u"TSTU_h"_s, u"Id_TU"_s + same}});
}

// Here the author isn't asked, so any recorded state counts, also one from the central station.
bool isRecordedState(const QString &timeUsage) {
    const QString same = u"Id_TU="_s + sqlText(timeUsage);
    return !found({{{}, u"TSTU"_s, same}, {{}, u"TSTU_h"_s, same}}).isEmpty();
}

QString calculation(const QString &id) {
    const QString same = u"Id_Calc="_s + sqlText(id);
    return named({{{u"TheMachines"_s}, u"Mach"_s, same, u"Id"_s},
                  {{u"TheRelations"_s, u"Machine"_s, u"TimeUsage"_s, u"Product"_s}, u"MTP2"_s, same, u"Id"_s},
                  {{u"eField"_s}, u"ProF"_s, same, u"Var"_s},
                  {{u"eField"_s}, u"CAuF"_s, same, u"Var"_s}});
}

// ProF and CAuF share a title and stand side by side, so their fields appear as one list, and a
// Var in both is named once.
QString valueList(const QString &id) {
    const QString same = u"Id_Comb="_s + sqlText(id);
    return named({{{u"eField"_s}, u"ProF"_s, same, u"Var"_s}, {{u"eField"_s}, u"CAuF"_s, same, u"Var"_s}});
}

// The table in definitions decides where to search: CAuF has its relations in FiFA, any other in
// FiFP. Var and Var_Parent both count, so a variable is held back by what it depends on and by
// what depends on it.
QString variable(const QString &definitions, const QString &name, const QString &itsValueList) {
    const QString same = u'=' + sqlText(name);
    // Finds a text anywhere in the column. Callers therefore give it together with its delimiters,
    // such as "(D1)" or ";D1;", so that "D10" isn't taken for "D1".
    const auto names = [](const QString &column, const QString &text) {
        return u"INSTR(%1,%2)>0"_s.arg(column, sqlText(text));
    };
    const bool isOfTasks = definitions == u"CAuF";
    QList<Reference> references{
        {{u"lblComb"_s},
         u"ComV"_s,
         u"Id_Comb=%1 AND "_s.arg(sqlText(itsValueList)) + names(u"Val"_s, u'"' + name + u'"'),
         u"Id_Comb"_s},
        {{u"cmdRelations"_s},
         isOfTasks ? u"FiFA"_s : u"FiFP"_s,
         u"(Var"_s + same + u" OR Var_Parent"_s + same + u')',
         u"CONCAT(Var_Parent,'-',Var)"_s},
        {{u"lblCalculation"_s}, u"Calc"_s, isIn(u"Vars"_s, name), u"Id"_s},
        {{u"eField"_s}, definitions, names(u"`Values`"_s, u'(' + name + u')'), u"Var"_s}}; // counters
    // Tasks and measures name variables in FieldVar, but not those defined in CAuF. CAut holds a
    // list parted by semicolons, and Meas a single name that must be equal.
    if (!isOfTasks)
        references += {{{u"AutocontrolTask"_s},
                        u"CAut"_s,
                        names(u"CONCAT(';',FieldVar,';')"_s, u';' + name + u';'),
                        u"Id"_s},
                       {{u"Measures"_s}, u"Meas"_s, u"FieldVar"_s + same, u"SUBSTRING_INDEX(Id,'-',3)"_s}};
    return named(references);
}

QString measureSource(const QString &id) {
    return named({{{u"Measures"_s}, u"Meas"_s, u"Id_Sour="_s + sqlText(id), u"Id"_s}});
}

// Nothing is shown of the rows, so the text is just the title, once for both tables.
QString measureIssue(const QString &code) {
    const QString same = u"Id_Issue="_s + sqlText(code);
    return named({{{u"SPCDatas"_s}, u"SPCD"_s, same}, {{u"SPCDatas"_s}, u"SPCD_h"_s, same}});
}

// The consumption type stands at a different place in the Id of each group of tables: third in
// CoM1, fifth in CoM2 and second in the six tables of products, persons and machines.
QString consumptionType(const QString &id) {
    const QString same = u'=' + sqlText(id);
    const QString relations = u"TheRelations"_s, type = u"ConsType"_s;
    QList<Reference> references{
        {{relations, u"Machine"_s, u"TimeUsage"_s, type}, u"CoM1"_s, part(3) + same, u"Id"_s},
        {{relations, u"Machine"_s, u"TimeUsage"_s, u"Product"_s, type}, u"CoM2"_s, part(5) + same, u"Id"_s}};
    // Both tables of an owner are added one after the other under one title, so named() joins
    // their ids.
    for (const auto &[owner, tables] : {std::pair(u"Product"_s, QStringList{u"CoMd"_s, u"CoPd"_s}),
                                        {u"Personnel"_s, {u"CoMe"_s, u"CoPe"_s}},
                                        {u"Machine"_s, {u"CoMp"_s, u"CoPc"_s}}}) {
        for (const QString &table : tables)
            references.append({{relations, owner, type}, table, part(2) + same, u"Id"_s});
    }
    for (const QString &table : {u"TsCo"_s, u"TsCo_h"_s})
        references.append({{u"ImputCons"_s}, table, u"Id_CoTy"_s + same});
    for (const QString &table : {u"TsTc"_s, u"TsTc_h"_s})
        references.append({{u"ImputTSTC"_s}, table, u"Id_CoTy"_s + same});
    references.append(
        {{u"TheSignals"_s}, u"Moni"_s, u"Id_CoTy"_s + same, u"Id_Mach"_s}); // goes on booking it
    return named(references);
}

// The next new one would get its number, and its messages. People choose it only while it is ticked.
QString eventType(const QString &id) {
    // Level holds the event type of a message; messages in Regi_h count as much as those in Regi.
    const QString same = u"Level="_s + sqlText(id);
    return named({{{u"Messages"_s}, u"Regi"_s, same}, {{u"Messages"_s}, u"Regi_h"_s, same}});
}

// As with time usages: it is withdrawn by taking it from the machines.
QString consumptionIssue(const QString &code) {
    const QString same = u"Id_ComI="_s + sqlText(code);
    return named({{{u"ImputTSTC"_s}, u"TsTc"_s, same}, {{u"ImputTSTC"_s}, u"TsTc_h"_s, same}});
}

QString unit(const QString &id) {
    const QString same = u"Id_Unit="_s + sqlText(id);
    QList<Reference> references{{{u"TheMachines"_s}, u"Mach"_s, same, u"Id"_s},
                                {{u"ESPCDataSource"_s}, u"Sour"_s, same, u"Id"_s}};
    // The five tables get the same title in a row, so together they show at most 8 ids, and an Id
    // found in two of them appears once.
    for (const QString &table : {u"CoTy"_s, u"CoMp"_s, u"CoMe"_s, u"CoM1"_s, u"CoM2"_s})
        references.append({{u"TheRelations"_s, u"ConsType"_s}, table, same, u"Id"_s});
    return named(references);
}

QString currency(const QString &id) {
    return named({{{u"TheRelations"_s, u"ConsType"_s}, u"CoTy"_s, u"Id_Curr="_s + sqlText(id), u"Id"_s}});
}

} // namespace usersOf
