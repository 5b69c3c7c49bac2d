// What is wrong with an entry, and what an area can't be deleted or renamed for.
#include "config/frmConfLines.h"
#include "core/common/Pieces.h"
#include "core/ui/gridBars.h"
#include "data/area/LiLi.h"
#include "data/area/links.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

// The codes as the database has them, by capitals. Throws when it doesn't answer.
QHash<QString, QString> codes(const QString &table, const QStringList &ids) {
    // Callers look a code up by its capitals and get the database's own spelling back. An empty
    // list returns here because it would put IN () into the query.
    QHash<QString, QString> known;
    if (ids.isEmpty())
        return known;
    for (const QString &id :
         columnTexts({.table = table, .fields = u"Id"_s, .where = u"Id IN ("_s + sqlTextList(ids) + u')'}))
        known.insert(id.toUpper(), id);
    // Without this a database that doesn't answer would look like one that knows none of the
    // codes, and takeMembers would call the first of them no area or no machine.
    requireAnswer();
    return known;
}

// A sum of codes in quotes, as it is made from what an area holds.
bool isPlainSum(const QString &formula) {
    // "A"+"B" matches, while "A"+2*"B" and an empty text don't. Spaces aren't allowed for, since
    // takeFormula has removed them before it asks.
    static const QRegularExpression sum(u"^\"[^\"]+\"(\\+\"[^\"]+\")*$"_s);
    return sum.match(formula).hasMatch();
}

} // namespace

bool frmConfLines::mayStore(Area &typed, const Area *former) const {
    takeInCapitals(typed);
    txtId->setText(typed.Id);
    static_cast<Targets &>(typed) = m_targets.targets();
    // A new area that was typed over a shown one takes both values from there, as a copy would.
    if (!former && m_shownRow >= 0) { // no entry shows them
        typed.WBS = shown().WBS;
        typed.DriverIP = shown().DriverIP;
    }
    try {
        // The order matters: takeMembers fills Elements and Machines, which checkRepresentative
        // and takeFormula read.
        if (!checkCharacters(txtDescription, u"lblDescKeyb"_s) ||
            !checkCharacters(txtAlgorithm, u"lblAlg"_s) || !takeMembers(typed, former) ||
            !checkRepresentative(typed, former))
            return false;
        takeFormula(typed, former ? former : m_shownRow >= 0 ? &shown() : nullptr);
        // Just a new code for an existing area needs this last question. tellAreasAbove is true
        // when another area still holds the former code, and has told so by then.
        return !former || typed.Id == former->Id || !tellAreasAbove(*former);
    } catch (const RunTimeError &) { // nobody knows
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return false;
    }
}

// --- What stands in it

bool frmConfLines::takeMembers(Area &typed, const Area *former) const {
    const bool holdsAreas = typed.holdsAreas();
    ui::TextBox *box = holdsAreas ? txtLines : txtMachines;
    const QStringList wanted = links::ids(box->text());
    if (wanted.isEmpty())
        return refuseMissing(box);
    // This catches the direct case early. The way round through other areas is looked for below,
    // once the members are known.
    if (holdsAreas && wanted.contains(typed.Id, Qt::CaseInsensitive))
        return refuse(box, u"NOSELFCHILD"_s);
    if (!checkCharacters(box, holdsAreas ? u"lblLines"_s : u"Processes"_s))
        return false;
    const QHash<QString, QString> known = codes(holdsAreas ? u"Line"_s : u"Mach"_s, wanted);
    QStringList members;
    for (const QString &id : wanted) {
        // Areas are looked up in this list first, as it may hold some that aren't saved yet;
        // machines come from the database alone.
        const QString member = holdsAreas ? codeOfArea(id, known, former) : known.value(id.toUpper());
        if (member.isEmpty()) {
            modGUI_Uti::SafeSetFocus(box);
            VarnekLan::ShowMessage(holdsAreas ? u"NOTAREA"_s : u"NOTMACHINE"_s, id);
            return false;
        }
        members << member;
    }
    if (holdsAreas) {
        QHash<QString, QStringList> below = areasBelow(former);
        // The typed members take their place in the map before the question is asked. If A holds B
        // and B is now typed to hold A, the map has A with B and B with A, and the entry is
        // refused.
        below[typed.Id.toUpper()] = members;
        if (LiLi::IsInItself(typed.Id, below))
            return refuse(box, u"NOSELFCHILD"_s);
    }
    Pieces::StrPiecesOrderAndUnique(members);
    typed.Elements = members.join(u',');
    // One of the two is filled and the other emptied, so a change of kind leaves nothing of the
    // old kind behind.
    typed.Areas = holdsAreas ? typed.Elements : QString();
    typed.Machines = holdsAreas ? QString() : typed.Elements;
    box->setText(typed.Elements);
    return true;
}

// As it is in this list, which may be without those of others. Without its former self.
QString frmConfLines::codeOfArea(const QString &id, const QHash<QString, QString> &known,
                                 const Area *former) const {
    for (const Area &listed : list()) {
        if (listed.Id.compare(id, Qt::CaseInsensitive) == 0 && !(former && former->Id == listed.Id))
            return listed.Id;
    }
    Area wanted;
    wanted.Id = id;
    // A code that isStored knows but the loop above didn't find gives nothing, even if the
    // database still has it, and takeMembers then refuses it. Others are taken as the database
    // spells them.
    return isStored(wanted) ? QString() : known.value(id.toUpper());
}

// As it would be stored, without the area that is changed.
QHash<QString, QStringList> frmConfLines::areasBelow(const Area *former) const {
    QHash<QString, QStringList> below = LiLi::AllAreas();
    requireAnswer();
    // What the list shows replaces what was read, so changes that aren't saved yet count as well.
    for (const Area &listed : list())
        below[listed.Id.toUpper()] = links::ids(listed.Areas);
    if (former)
        below.remove(former->Id.toUpper());
    return below;
}

bool frmConfLines::checkRepresentative(Area &typed, const Area *former) const {
    // This is a reference, so clearing Represent below empties machine too, and the method returns
    // true with no representative. That also happens to an area that holds areas, as its Machines
    // are empty.
    const QString &machine = typed.Represent;
    if (!links::ids(typed.Machines).contains(machine)) // in capitals, as the list offers them
        typed.Represent.clear();
    if (machine.isEmpty() || (former && machine == former->Represent))
        return true;
    QString other;
    for (const Area &listed : list()) {
        if (listed.Represent == machine && !(former && former->Id == listed.Id))
            other = listed.Id;
    }
    // The database is asked for areas beyond this list. For those that isStored knows, the loop
    // above has decided, since a representative may have been changed here without being saved.
    const QStringList all = columnTexts({.table = u"LiMa"_s,
                                         .fields = u"Id_Line"_s,
                                         .where = u"IsRepresent=1 AND Id_Mach="_s + sqlText(machine)},
                                        "Id_Line");
    requireAnswer();
    for (const QString &id : all) {
        Area hidden;
        hidden.Id = id;
        if (!isStored(hidden))
            other = id;
    }
    if (other.isEmpty())
        return true;
    modGUI_Uti::SafeSetFocus(cmbRepresent);
    VarnekLan::ShowMessage(u"ProcessIsRepresentantOf"_s, machine, other);
    return false;
}

// A sum of what stands in it follows a change there; a formula that was typed stays as it is.
void frmConfLines::takeFormula(Area &typed, const Area *before) {
    typed.Alg.remove(u' ');
    const QStringList members = links::ids(typed.Elements);
    // If M1,M2 with the sum "M1"+"M2" becomes M1,M3, the term M2 goes, M3 is added and the sum is
    // "M1"+"M3". A member that was there before but not in the sum stays out of it, because the
    // former elements don't count as added.
    if (before && typed.Alg == before->Alg && isPlainSum(typed.Alg)) {
        QStringList terms = QString(typed.Alg).remove(u'"').split(u'+');
        terms.removeIf([&](const QString &term) { return !members.contains(term); });
        terms << links::ids(Line::AddedElements(links::ids(before->Elements) + terms, typed.Elements));
        typed.Alg = terms.isEmpty() ? QString() : Line::FormulaOf(terms);
    }
    if (typed.Alg.isEmpty())
        typed.Alg = Line::FormulaOf(members);
}

QHash<QString, QStringList> frmConfLines::needs(const Area &area) const {
    // These are the tables in which takeMembers looks the codes up.
    return {{area.holdsAreas() ? u"Line"_s : u"Mach"_s, links::ids(area.Elements)}};
}

// --- What still needs it

void frmConfLines::deleteRecord() {
    if (!tellAreasAbove(*chosen()))
        ConfigurationOf::deleteRecord();
}

// What is typed here counts more than what is stored.
bool frmConfLines::tellAreasAbove(const Area &area) const {
    QStringList above;
    for (const Area &listed : list()) {
        if (links::ids(listed.Areas).contains(area.Id))
            above << listed.Id;
    }
    for (const QString &id : isStored(area) ? LiLi::AllParents(area.Id) : QStringList()) {
        Area hidden;
        hidden.Id = id;
        // The star stands for the top of the plant and is no area that could hold this one back.
        if (id != u"*" && !isStored(hidden))
            above << id;
    }
    if (!above.isEmpty())
        tellUsed(u"TheLine"_s, VarnekLan::TranslateText(u"Area"_s) + u' ' + above.join(u','));
    return !above.isEmpty();
}

QString frmConfLines::usersOf(const Area &area) const {
    // Before :: C++ looks for namespaces and types, not for functions, so this reaches the
    // namespace and not the method of the same name.
    return usersOf::area(area.Id);
}
