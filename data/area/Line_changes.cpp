// New, changed and deleted areas, their members, and who gains access with them.
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/db/runInTransaction.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/area/DeLi.h"
#include "data/area/LiLi.h"
#include "data/area/LiMa.h"
#include "data/area/Line.h"
#include "data/area/assignments.h"
#include "data/area/links.h"
#include "data/area/peli.h"
#include "data/fields/ProF.h"
#include "data/fields/fieldChanges.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

// What is new must be worked out before the update, since afterwards the stored members equal the
// new list and nobody would gain access. With M1 stored and "M1,M2" wanted, only M2 is shared.
// Access to members that leave isn't withdrawn here.
bool relateMembers(const Line &line, QString &error) {
    if (line.eType != Line::OfMachines) {
        const QString added = Line::AddedElements(LiLi::AllChildren(line.Id), line.Elements);
        return LiLi::Update(line.Id, line.Elements, false, &error) &&
               (added.isEmpty() || Line::AccessGrantToAreas(line.Id, added, &error));
    }
    const QString added = Line::AddedElements(LiMa::LoadByLine(line.Id), line.Elements);
    return LiMa::UpdateByArea(line.Id, line.Elements, line.Represent, true, error) &&
           (added.isEmpty() || Line::AccessGrantToProcesses(line.Id, added, &error));
}

bool removeRow(const QString &table, const QString &column, const QString &line, QString *error = nullptr) {
    return VarnekCom::SendChange(u"D "_s + table, ChangeRecord::remove(table).where(column, line), error);
}

// The machines that produce.
QStringList productive(QStringList machines) {
    // The query finds those to drop, so an id without a row in Mach stays in the list.
    const QStringList idle =
        columnTexts({.table = u"Mach"_s,
                     .fields = u"Id"_s,
                     .where = u"ProcessType & 1 AND Id IN ("_s + sqlTextList(machines) + u')'});
    // Without an answer no machine would count as idle, and all of them would enter the formula.
    requireAnswer();
    machines.removeIf([&](const QString &machine) { return idle.contains(machine, Qt::CaseInsensitive); });
    return machines;
}

// Compares the quoted terms regardless of order and case: "M2"+"M1" is the sum of M1 and M2. A
// term with a factor or a blank beside the plus sign makes it a typed formula. An empty formula
// equals the sum of no members.
bool isSumOf(const QString &formula, QStringList members) {
    QStringList terms = formula.split(u'+', Qt::SkipEmptyParts);
    for (QString &member : members)
        member = Line::FormulaOf({member});
    terms.sort(Qt::CaseInsensitive);
    members.sort(Qt::CaseInsensitive);
    return terms.join(u'+').compare(members.join(u'+'), Qt::CaseInsensitive) == 0;
}

// Former and present members must be chosen by the same rule, or a generated formula is taken for
// a typed one. If M1 and M2 become M1 and M3, "M1"+"M2" turns into "M1"+"M3", while "M1"+"M1"
// stays. The type is written in both cases. LoadRecord finds only areas of the current person; for
// others the result is false.
bool updateFormula(const QString &id, const QStringList &former, const QStringList &members,
                   Line::Type type) {
    Line line;
    if (members.isEmpty() || !line.LoadRecord(id))
        return false;
    // Of an area that was empty it still names those that have left.
    if (line.Alg.isEmpty() || former.isEmpty() || isSumOf(line.Alg, former))
        line.Alg = Line::FormulaOf(members);
    line.eType = quint8(type);
    return line.Update();
}

} // namespace

// --- The area

bool Line::Insert(QString &error) const {
    return runInTransaction(
        [&] {
            // The area's own row comes first, then its relations, and last its rows for state and
            // figures. The first refusal ends the chain and undoes what was sent before.
            return record::sendNew(*this, &error) && relateMembers(*this, error) &&
                   Lins::Create(Id, &error) && OeeL::Create(Id, &error);
        },
        &error);
}

bool Line::Update(QString *error) const {
    // Elements and Represent are no columns, so changes to them aren't written.
    return record::sendUpdate<Line>(Id, record::assignments(*this), error);
}

void Line::UpdateType(const QString &id, quint8 type) {
    if (!record::sendUpdate<Line>(id, ChangeRecord::update(u"Line"_s).set(u"eType"_s, type)))
        record::tellRefused(VarnekLan::TranslateText(u"Areas"_s));
}

bool Line::Delete(const QString &id, QString &error) {
    // Notes a refusal for the state and figures rows alone, as these also call for a message box.
    // Other refusals are reported just through error.
    bool rowsRefused = false;
    const bool deleted = runInTransaction(
        [&] {
            // Relations and dependent rows go first and the area's own row last. The chain stops
            // at the first refusal.
            if (!LiMa::DeleteByLine(id, &error) || !DeLi::DeleteByLine(id, &error) ||
                !peli::Delete(u"*"_s, id, &error) || !LiLi::DeleteByLine(id, true, &error))
                return false;
            rowsRefused =
                !removeRow(u"LinS"_s, u"Id_Line"_s, id, &error) || !removeRow(u"OEEL"_s, u"Id"_s, id, &error);
            return !rowsRefused && removeRow(u"GrLi"_s, u"Id_Line"_s, id, &error) &&
                   modFields::DeleteOwnerFieldDefs(id, u"Line"_s, &error) &&
                   removeRow(u"Line"_s, u"Id"_s, id, &error);
        },
        &error);
    // No message box inside a transaction.
    if (rowsRefused && !edb().inTransaction())
        record::tellRefused(VarnekLan::TranslateText(u"Areas"_s));
    return deleted;
}

bool Line::CreateField(int order, const QString &variable, const QString &values) const {
    const QList<ProF> known = record::load<ProF>(
        {.table = u"ProF"_s, .where = u"Var="_s + sqlText(variable) + u" AND Id2="_s + sqlText(Id)});
    // Tells "no such field" from "no answer". Without it a failed query would lead to a second
    // field of the same name. With no answer nothing is sent, and the user is told as after a
    // refusal.
    const bool answered = wasAnswered();
    bool sent = false;
    if (answered && known.isEmpty()) {
        ProF field;
        field.Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
        field.Id2 = Id;
        field.Order = qint16(order);
        field.Var = variable;
        field.Desc = variable;
        field.Values = values;
        field.FType = VarnekUtiCommon::TextValue;
        field.Mandat = 2; // never
        field.MaxLength = 255;
        sent = VarnekCom::SendChange(u"New ProF"_s + field.Id, record::insertion(field));
    } else if (answered) {
        // An existing field gets new values only; its order and description stay, whatever was
        // passed.
        sent = record::sendUpdate<ProF>(known.first().Id,
                                        ChangeRecord::update(u"ProF"_s).set(u"Values"_s, values));
    }
    if (!sent)
        record::tellRefused(VarnekLan::TranslateText(u"Fields"_s).toLower());
    return sent;
}

// --- Members

QString Line::AddedElements(const QStringList &oldList, const QString &newList) {
    // Compares exactly, so an id in another case counts as added. From A and the new list "A,B"
    // comes "B"; ids that were dropped aren't reported.
    QStringList added = links::ids(newList);
    added.removeIf([&](const QString &id) { return oldList.contains(id); });
    return added.join(u',');
}

// M1 and M2 give "M1"+"M2". An empty list gives a bare pair of quotes, which is why updateFormula
// turns back before it gets here.
QString Line::FormulaOf(const QStringList &members) {
    return u'"' + members.join(u"\"+\""_s) + u'"';
}

bool Line::AccessGrantToProcesses(const QString &id, const QString &machines, QString *error) {
    return modMain::ShareMachines(id, links::ids(machines), error);
}

bool Line::AccessGrantToAreas(const QString &id, const QString &areas, QString *error) {
    return modMain::ShareAreas(id, links::ids(areas), error);
}

bool Line::CheckIfInRel(const QString &id, Reference &kind, QString &text) {
    // Also areas that this person doesn't see would lose their parent.
    kind = Member;
    // The first area in it is enough as the reason. Members are looked for before orders, so an
    // area with both reports Member.
    text = LiLi::AllChildren(id).value(0);
    requireAnswer();
    if (!text.isEmpty())
        return true;
    kind = Order;
    const EdbRows orders(
        {.table = u"Sche"_s, .fields = u"Id,OrderId"_s, .where = u"Id_Line="_s + sqlText(id), .limit = 1});
    requireAnswer();
    // The order is named by its OrderId, or by the id of its row when that is empty. If nothing is
    // found the text stays empty and kind is left at Order, so kind counts only with a true
    // result.
    if (orders)
        text = orders.text("OrderId").isEmpty() ? orders.text("Id") : orders.text("OrderId");
    return !text.isEmpty();
}

bool Line::AlgAndeTypeUpdateByProcesses(const QString &id, const QStringList &former) {
    try {
        // To be called after the relations have changed: the present machines are read here, the
        // former ones come from the caller.
        const QStringList machines = LiMa::LoadByLine(id);
        requireAnswer();
        // Both lists lose their idle machines. If M2 is idle, the formula of M1 and M2 is just
        // "M1"; compared with the unfiltered list it would seem typed and never be renewed.
        return updateFormula(id, productive(former), productive(machines), OfMachines);
    } catch (const RunTimeError &) {
        return false;
    }
}

bool Line::AlgAndeTypeUpdateByLines(const QString &id, const QStringList &former) {
    const QStringList areas = LiLi::AllChildren(id);
    // The answer is checked before updateFormula sends queries of its own. Areas aren't filtered
    // as machines are: each one in it becomes a term.
    return wasAnswered() && updateFormula(id, former, areas, OfAreas);
}
