/*
 * Edits an ordered outline of issue codes together with the machines that each code is for. A code
 * is spread over two tables, its own row and a CoPi row with a comma list of machines: readAll
 * joins them into one record, while insert, update and remove write to both. The machine list
 * isn't among m_entries, so entriesShown, isEdited and mayStore handle its selection themselves.
 * accept goes on to the base class only after mayKeepOutline has agreed.
 */
#include "consumption/frmConfConsIssues.h"
#include "core/common/unjustified.h"
#include "core/db/valuesByKey.h"
#include "core/ui/gridBars.h"
#include "data/area/links.h"
#include "data/machine/Mach.h"

using namespace Qt::StringLiterals;

namespace {

// The highest level that the entry accepts; the lowest is 1.
constexpr int deepest = 3;

int colourOf(const ConsIssueCodeRow &code) {
    return code.iType == ConsIssueCodeRow::Title
               ? -1
               : modCommon::PresentColor(ModConsData::ConsIssueColorRole(code.iType));
}

// A code without machines has no row, or an empty one.
bool storeMachines(const QString &code, const QStringList &machines, QString *reason) {
    const IssueProcessRow row{code, machines.join(u',')};
    const bool isThere = edb().ExistsRecordById(u"CoPi"_s, code);
    // Without an answer, isThere would say "no" for a row that may exist, and the choice between
    // update and insert below would rest on nothing.
    requireAnswer();
    return isThere ? record::sendUpdate<IssueProcessRow>(code, record::assignments(row), reason)
                   : record::sendNew(row, reason);
}

} // namespace

frmConfConsIssues::frmConfConsIssues()
    : ConfigurationOf(
          u"frmConfConsIssues"_s,
          {.record = "EcoMi",
           .columns = {"grtConsIssues",
                       {{"0NL", &Code::Order},
                        {"3AL", &Code::Level},
                        {"4AL", &Code::Id},
                        {"15AL", &Code::Desc, &colourOf},
                        {"8AL",
                         [](const Code &code) { return ModConsData::GetConsIssueTypeText(code.iType); }}}},
           .isTitle = [](const Code &code) { return code.iType == ConsIssueCodeRow::Title; }}) {
    using namespace layout;
    buildFrame({
        .title = u"ConfConsIssues"_s,
        .helpPage = u"ConfConsIssues.html"_s,
        .records = records("mshConsIssues"),
        .entries = {row({
                        field(label(lblCode, "lblCode"), text(txtId, "txtId")).width(160),
                        field(label(lblDesc, "lblDesc"), text(txtDescription, "txtDescription")),
                    }),
                    row({
                        field(label(lblLevel, "lblLevel"), text(txtLevel, "txtLevel")).width(160),
                        field(label(lblType, "lblType"), combo(cmbConsiType, "cmbConsiType")),
                    })},
        .beside = {field(label(lblMachines, "lblMachines"), layout::list(lstProcess, "lstProcess"))
                       .height(stretch)},
        .hasOrder = true,
    });
    lstProcess->setMultiSelect(true);
    m_entries.text(txtId, &Code::Id, "Code", {.mandatory = true, .isId = true})
        .number(txtLevel, &Code::Level, "Level", {.mandatory = true, .min = 1, .max = deepest})
        .text(txtDescription, &Code::Desc, "lblDescKeyb", neededText)
        .choice(cmbConsiType, &Code::iType);
    // The list isn't bound to m_entries, so its changes are reported here. Selections made while
    // readAll fills the list are left out.
    connect(lstProcess, &ui::ListBox::changed, this, [this] {
        if (!m_isFilling)
            showNextStep();
    });
}

QList<ConfiguredIssueCode> frmConfConsIssues::readAll() {
    const ScopedValue filling(m_isFilling, true);
    cmbConsiType->clear();
    cmbConsiType->addItems(VarnekUti::textsOfCodes(&ModConsData::GetConsIssueTypeText));
    lstProcess->clear();
    // The text before the first tab is the id: "M1\tPress" becomes "M1".
    for (const QString &machine : Mach::LoadIdDesc(true))
        lstProcess->addItem(machine.section(u'\t', 0, 0));
    // Reads the machines of all codes at once, so that the loop below needs no query for each
    // code.
    const auto machines = valuesByKey({.table = u"CoPi"_s}, "Id", "Id_Process");
    // If the lists or machines couldn't be read, no codes are returned; otherwise they would look
    // like codes without machines.
    if (!wasAnswered())
        return {};
    QList<Code> codes = ConfigurationOf::readAll();
    // A code without a CoPi row gets an empty text.
    for (Code &code : codes)
        code.machines = machines.value(code.Id).join(u',');
    return codes;
}

// The machines are compared as text, so the same ones in another order count as a change.
bool frmConfConsIssues::isSame(const Code &one, const Code &other) const {
    return record::isSame<ConsIssueCodeRow>(one, other) && one.machines == other.machines;
}

void frmConfConsIssues::entriesShown() {
    VarnekUti::SelectListItems(lstProcess, shown().machines);
    // Read back from the list instead of copied from the record: a machine that the list doesn't
    // contain can't be selected, and would otherwise make untouched entries look edited.
    m_shownMachines = VarnekUti::GetListSelection(lstProcess);
}

bool frmConfConsIssues::isEdited() const {
    return ConfigurationOf::isEdited() || VarnekUti::GetListSelection(lstProcess) != m_shownMachines;
}

// Machines that this person doesn't see keep the code.
bool frmConfConsIssues::mayStore(Code &typed, const Code *former) const {
    // Comes before the checks, so that they see the code as it will be stored.
    takeInCapitals(typed);
    if (typed.Id == unjustified) // what nobody has explained yet
        return refuse(txtId, u"CodReserved"_s);
    if (typed.Desc.contains(u'-'))
        return refuse(txtDescription, u"CodOrDescrition"_s,
                      VarnekLan::TranslateText(u"CharacterNotAllowed"_s) + u" '-'."_s);
    if (!checkCharacters(txtDescription, u"CodOrDescrition"_s))
        return false;
    // Starts from the selection and adds those former machines that the list doesn't contain. With
    // M1 and M2 in the list, former "M1,M9" and M2 selected, the result is "M2,M9": M1 was
    // deselected, M9 couldn't be.
    QStringList machines = links::ids(VarnekUti::GetListSelection(lstProcess));
    for (const QString &machine : former ? links::ids(former->machines) : QStringList()) {
        if (lstProcess->indexOf(machine) < 0)
            machines << machine;
    }
    typed.machines = machines.join(u',');
    return true;
}

// A name before "::" is looked up among namespaces and types only, so this calls the function in
// the namespace and not this method.
QString frmConfConsIssues::usersOf(const Code &code) const {
    return usersOf::consumptionIssue(code.Id);
}

// --- Saving

bool frmConfConsIssues::insert(const Code &added, QString *reason) {
    // The code's row goes first, and the machines are stored only if that succeeded.
    return ConfigurationOf::insert(added, reason) &&
           storeMachines(added.Id, links::ids(added.machines), reason);
}

bool frmConfConsIssues::update(const Change &change, QString *reason) {
    const auto &[former, now] = change;
    if (!edb().ExistsRecordById(tableName(), now.Id)) // somebody else has deleted it
        return insert(now, reason);
    // Sends just the changed fields, and nothing at all when only the machines differ.
    if (!record::isSame<ConsIssueCodeRow>(former, now) &&
        !record::sendUpdate<ConsIssueCodeRow>(
            now.Id, record::changedAssignments<ConsIssueCodeRow>(former, now), reason))
        return false;
    // An untouched selection leaves the CoPi row alone.
    if (former.machines == now.machines)
        return true;
    // The list is read again because it may have changed since the window was filled. withChanges
    // gets the stored list along with the former and new ones, so the edit is applied to what is
    // there now.
    IssueProcessRow present;
    record::loadById(now.Id, present);
    // Without an answer, present would be empty, and storing would overwrite the machines that are
    // there.
    requireAnswer();
    return storeMachines(
        now.Id, links::withChanges(links::ids(present.Id_Process), former.machines, now.machines), reason);
}

bool frmConfConsIssues::remove(const Code &gone, QString *reason) {
    // The machines go first; if that fails, the code stays.
    return record::sendRemoval<IssueProcessRow>(gone.Id, reason) && ConfigurationOf::remove(gone, reason);
}

// Each title heads a code one level deeper, and there is a code for "no issue".
bool frmConfConsIssues::mayKeepOutline() {
    for (int i = 0; i < list().size(); ++i) {
        // A title on level 1 needs a code or title on level 2 right after it. Being last, or
        // followed by level 1 or 3, counts as empty.
        const bool hasCodes = i + 1 < list().size() && list()[i + 1].Level == list()[i].Level + 1;
        if (list()[i].iType != ConsIssueCodeRow::Title || hasCodes)
            continue;
        // Stops at the first empty title and selects its row, so that the user sees which one the
        // message means.
        VarnekLan::ShowMessage(u"CI0NotEmptyFolders"_s, u": "_s + list()[i].Id);
        chooseRow(i);
        showChosen();
        return false;
    }
    // A title with the id "0" doesn't count; the type must be Normal.
    const bool hasNone = std::ranges::any_of(
        list(), [](const Code &code) { return code.Id == u"0" && code.iType == ConsIssueCodeRow::Normal; });
    if (!hasNone)
        VarnekLan::ShowMessage(u"CI0Mandatory"_s);
    return hasNone;
}

void frmConfConsIssues::accept() {
    if (mayKeepOutline())
        ConfigurationOf::accept();
}
