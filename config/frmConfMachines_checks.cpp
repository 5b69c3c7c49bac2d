// What is wrong with an entry, and what a machine can't be deleted or renamed for.
#include "app/typedIds.h"
#include "config/frmConfMachines.h"
#include "core/common/capitals.h"
#include "core/db/requireAnswer.h"
#include "core/ui/gridBars.h"

using namespace Qt::StringLiterals;

// Decides whether typed entries may go into the list, and whether a machine may be deleted or
// given another code. mayStore() first completes the typed record with values kept outside the
// entries, then runs the checks in turn; the first one that fails stops the rest. Deleting and
// renaming both ask CheckMachineInUse(), which gets the users from referencesTo(); a rename also
// asks tellRecorded(). If the database can't answer, both questions count as a reason to stop.
bool frmConfMachines::mayStore(Machine &typed, const Machine *former) const {
    takeInCapitals(typed);
    static_cast<Targets &>(typed) = m_targets.targets();
    typed.WBS = m_wbs;
    typed.ScheduleFields = m_scheduleFields;
    // Typed values reach the three lowest bits alone; the higher ones stay as they were, or 0 for
    // a new machine. With 10 before and 5 typed: (10 & ~7) | (5 & 7) = 8 | 5 = 13.
    typed.Man = quint8(((former ? former->Man : 0) & ~countingBits) | (typed.Man & countingBits));
    if (!m_newPicture.isEmpty())
        typed.newPicture = m_newPicture;
    else if (!former) // the entries still show another one's
        typed.Img.clear();
    // Copies of copies lead back to a stored machine: if B is entered after the stored A, and C
    // after B while B isn't stored yet, both get A in copyOf.
    if (!former && m_shownRow >= 0) {
        const Machine &other = list()[m_shownRow];
        typed.copyOf = other.storedId.isEmpty() ? other.copyOf : other.storedId;
    }
    if (typed.Id == u"0000")
        return refuse(txtId, u"MACH_RESERVED"_s);
    if (!checkTexts(typed) || !checkCycle(typed) || !checkTargets())
        return false;
    if (typed.PrShort == 0)
        return refuse(txtPrShort, u"lblPrShort"_s, VarnekLan::GetMessageText(u"77"_s, u"1"_s, u"99999"_s));
    if (!checkNextMachines(typed))
        return false;
    // The former record is asked about, because references hold the old code. A machine that isn't
    // stored yet skips both questions.
    const bool isRenamed = former && typed.Id != former->Id;
    return !isRenamed || !isStored(*former) || (!CheckMachineInUse(*former) && !tellRecorded(*former));
}

bool frmConfMachines::checkTexts(Machine &typed) const {
    if (!typed.Resps.isEmpty()) {
        // What is kept is the list as it comes back in known, not as it was typed. An empty list
        // passes.
        QString known;
        if (!modMain::ValidateOperatorList(typed.Resps, known)) {
            modGUI_Uti::SafeSetFocus(txtResps);
            return false;
        }
        typed.Resps = known;
    }
    VarnekUtiCommon::IsValidValue(typed.Url, VarnekUtiCommon::PairListValue); // as it is stored
    return checkCharacters(txtDescription, u"lblDesc"_s) && checkCharacters(txtResps, u"cmdResps"_s);
}

// Keeps CycleOT <= CycleT <= MaxCycleT, where a MaxCycleT of 0 sets no upper limit. With CycleT
// 30, a CycleOT of 30 passes and 31 is refused; a MaxCycleT of 29 is refused, 30 and 0 pass.
bool frmConfMachines::checkCycle(const Machine &typed) const {
    if (typed.Id_Calc.isEmpty())
        return refuseMissing(cmbCalculation);
    if (typed.CycleT < typed.CycleOT)
        return refuse(txtCycleOT, u"CycleOTToBig"_s);
    if (typed.MaxCycleT != 0 && typed.MaxCycleT < typed.CycleT)
        return refuse(txtMaxCycleT, u"CycleTCompare"_s);
    return !typed.Id_Unit.isEmpty() || refuseMissing(cmbUnits);
}

bool frmConfMachines::checkTargets() const {
    ui::TextBox *wrong = m_targets.greenBelowYellow();
    if (!wrong)
        return true;
    m_entries.reveal(wrong);
    return refuse(wrong, u"GREENLOWER"_s);
}

// They may be new in this list, too.
bool frmConfMachines::checkNextMachines(Machine &typed) const {
    QStringList next;
    for (const QString &part : inCapitals(typed.MachNext).split(u',', Qt::SkipEmptyParts)) {
        const QString id = part.trimmed();
        const auto listed = std::ranges::find_if(
            list(), [&](const Machine &machine) { return machine.Id.compare(id, Qt::CaseInsensitive) == 0; });
        Machine wanted;
        wanted.Id = id;
        // A machine may follow itself, even under a code just typed. The database is asked last,
        // and not for a code that isStored() knows though the list no longer has it: that one is
        // refused.
        const bool isKnown = listed != list().end() || id == typed.Id ||
                             (!isStored(wanted) && edb().ExistsRecordById(u"Mach"_s, id));
        if (!isKnown) {
            modGUI_Uti::SafeSetFocus(txtMachNext);
            VarnekLan::ShowMessage(u"NOTMACHINE"_s, id);
            return false;
        }
        next << (listed != list().end() ? listed->Id : id);
    }
    // Works without regard to case because listed machines were added in the list's own spelling.
    next.removeDuplicates();
    typed.MachNext = next.join(u',');
    return true;
}

// Splitting an empty MachNext or Resps gives a list with one empty string, not an empty list.
QHash<QString, QStringList> frmConfMachines::needs(const Machine &machine) const {
    return {{u"Calc"_s, {machine.Id_Calc}},
            {u"Unit"_s, {machine.Id_Unit}},
            {u"TiUs"_s, {machine.Id_StTU}},
            {u"Mach"_s, machine.MachNext.split(u',')},
            {u"Pers"_s, machine.Resps.split(u',')}};
}

// --- What still needs it

void frmConfMachines::deleteRecord() {
    // A machine must be chosen here, as chosen() is used without a test for null.
    if (!CheckMachineInUse(*chosen()))
        ConfigurationOf::deleteRecord();
}

bool frmConfMachines::CheckMachineInUse(const Machine &machine) const {
    try {
        const QString users = referencesTo(machine);
        if (!users.isEmpty())
            VarnekLan::ShowMessage(u"DELREFERENCE"_s,
                                   VarnekLan::TranslateText(u"AMachine"_s) + u' ' + machine.Id, users);
        // True means "don't go on", and the user has been told why by then.
        return !users.isEmpty();
    } catch (const RunTimeError &) { // nobody knows
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return true;
    }
}

// What is typed here about following machines counts more than what is stored.
QString frmConfMachines::referencesTo(const Machine &machine) const {
    QStringList listed;
    QStringList before;
    for (const Machine &other : list()) {
        listed << other.Id;
        // A machine that follows itself doesn't stand in its own way.
        if (other.Id != machine.Id && other.MachNext.split(u',').contains(machine.Id, Qt::CaseInsensitive))
            before << other.Id;
    }
    QStringList users;
    if (isStored(machine))
        users << usersOf::machine(machine.Id, {.ids = listed});
    if (!before.isEmpty())
        users << VarnekLan::TranslateText(u"TheMachines"_s) + u' ' + before.join(u',');
    // Empty parts would leave stray separators, and the caller takes a text that isn't empty for a
    // user.
    users.removeAll(QString());
    return users.join(u"; "_s);
}

// They are found by the machine's code.
bool frmConfMachines::tellRecorded(const Machine &machine) const {
    // False lets the rename go on; a failed query gives true, like a machine that has records.
    try {
        if (!usersOf::isRecorded(machine.Id))
            return false;
        modGUI_Uti::SafeSetFocus(txtId);
        VarnekLan::ShowMessage(u"MachineKeepsCode"_s, machine.Id);
    } catch (const RunTimeError &) { // nobody knows
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
    }
    return true;
}
