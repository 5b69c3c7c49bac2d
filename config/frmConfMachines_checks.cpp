// What is wrong with an entry, and what a machine can't be deleted or renamed for.
#include "app/typedIds.h"
#include "comm/CommPort.h"
#include "config/frmConfMachines.h"
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/ui/gridBars.h"
#include "data/order/Scst.h"

using namespace Qt::StringLiterals;

bool frmConfMachines::isRight(Machine &typed, const Machine *former) const {
    takeInCapitals(typed);
    static_cast<Targets &>(typed) = m_targets;
    typed.WBS = m_wbs;
    typed.ScheduleFields = m_scheduleFields;
    typed.Man = quint8(((former ? former->Man : 0) & ~countingBits) | (typed.Man & countingBits));
    if (!former && !m_pictured.contains(typed.Id)) // the entries still show another one's
        typed.Img.clear();
    if (!checkCode(typed, former) || !checkTexts(typed) || !checkCycle(typed) || !checkTargets())
        return false;
    if (typed.PrShort == 0)
        return refuse(txtPrShort, u"lblPrShort"_s, VarnekLan::GetMessageText(u"77"_s, u"1"_s, u"99999"_s));
    if (!checkNextMachines(typed))
        return false;
    const bool isRenamed = former && typed.Id != former->Id;
    return !isRenamed || !isStored(*former) || (!hasRecords(*former) && !CheckMachineInUse(*former));
}

// Keys join the code to others with "-", lists with ",".
bool frmConfMachines::checkCode(const Machine &typed, const Machine *former) const {
    static const QString separators = u" .[,-"_s;
    const bool hasSeparator =
        std::ranges::any_of(typed.Id, [](QChar character) { return separators.contains(character); });
    if (hasSeparator && !(former && former->Id == typed.Id)) {
        modGUI_Uti::SafeSetFocus(txtId);
        VarnekLan::ShowMessage(u"19"_s, u"\" \" . [ , - "_s + CommPort::ForbiddenChars_String());
        return false;
    }
    return typed.Id != u"0000" || refuse(txtId, u"MACH_RESERVED"_s);
}

bool frmConfMachines::checkTexts(Machine &typed) const {
    if (!typed.Resps.isEmpty()) {
        QString known;
        if (!modMain::ValidateOperatorList(typed.Resps, known)) {
            modGUI_Uti::SafeSetFocus(txtResps);
            return false;
        }
        typed.Resps = known;
    }
    VarnekUtiCommon::IsValidValue(typed.Url, VarnekUtiCommon::PairListValue); // as it is stored
    return checkCharacters(txtId, u"Code"_s) && checkCharacters(txtDescription, u"lblDesc"_s) &&
           checkCharacters(txtResps, u"cmdResps"_s);
}

bool frmConfMachines::checkCycle(const Machine &typed) const {
    if (typed.Id_Calc.isEmpty())
        return refuse(cmbCalculation, u"NOTEMPTY"_s);
    if (typed.CycleT < typed.CycleOT)
        return refuse(txtCycleOT, u"CycleOTToBig"_s);
    if (typed.MaxCycleT != 0 && typed.MaxCycleT < typed.CycleT)
        return refuse(txtMaxCycleT, u"CycleTCompare"_s);
    return !typed.Id_Unit.isEmpty() || refuse(cmbUnits, u"NOTEMPTY"_s);
}

bool frmConfMachines::checkTargets() const {
    for (const int figure : {0, 1}) {
        if (Regional::CSafeSng(txtY(figure)->text()) > Regional::CSafeSng(txtG(figure)->text())) {
            m_entries.reveal(txtG(figure));
            return refuse(txtG(figure), u"GREENLOWER"_s);
        }
    }
    return true;
}

// They may be new in this list, too.
bool frmConfMachines::checkNextMachines(Machine &typed) const {
    QStringList next;
    for (const QString &part : typed.MachNext.toUpper().split(u',', Qt::SkipEmptyParts)) {
        const QString id = part.trimmed();
        const auto listed = std::ranges::find_if(
            list(), [&](const Machine &machine) { return machine.Id.compare(id, Qt::CaseInsensitive) == 0; });
        Machine wanted;
        wanted.Id = id;
        const bool isKnown = listed != list().end() || id == typed.Id ||
                             (!isStored(wanted) && edb().ExistsRecordById(u"Mach"_s, id));
        if (!isKnown) {
            modGUI_Uti::SafeSetFocus(txtMachNext);
            VarnekLan::ShowMessage(u"NOTMACHINE"_s, id);
            return false;
        }
        next << (listed != list().end() ? listed->Id : id);
    }
    next.removeDuplicates();
    typed.MachNext = next.join(u',');
    return true;
}

// --- What still needs it

void frmConfMachines::deleteRecord() {
    if (!CheckMachineInUse(*chosen()))
        ConfigurationOf::deleteRecord();
}

bool frmConfMachines::CheckMachineInUse(const Machine &machine) const {
    try {
        const QString users = referencesTo(machine);
        if (!users.isEmpty())
            VarnekLan::ShowMessage(u"DELREFERENCE"_s,
                                   VarnekLan::TranslateText(u"AMachine"_s) + u' ' + machine.Id, users);
        return !users.isEmpty();
    } catch (const RunTimeError &) { // nobody knows
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return true;
    }
}

QString frmConfMachines::referencesTo(const Machine &machine) const {
    const auto text = [](const QString &key) { return VarnekLan::TranslateText(key); };
    const QString machineWith = text(u"TheRelations"_s) + u' ' + text(u"Machine"_s) + u'-';
    struct Reference {
        QString table;
        QString column;
        QString shown;
        int part; // of the column's text; -1: any
        QString separator;
        QString name;
    };
    const Reference references[] = {
        {u"LiMa"_s, u"Id_Mach"_s, u"Id_Line"_s, -1, u","_s, text(u"TheLines"_s)},
        {u"MTP1"_s, u"Id"_s, u"Id"_s, 0, u"-"_s, machineWith + text(u"TimeUsage"_s)},
        {u"MTP2"_s, u"Id"_s, u"Id"_s, 0, u"-"_s,
         machineWith + text(u"TimeUsage"_s).toLower() + u'-' + text(u"Product"_s)},
        {u"MaPr"_s, u"Id"_s, u"Id"_s, 0, u"-"_s, machineWith + text(u"Product"_s)},
        {u"CAut"_s, u"Id"_s, u"Id"_s, 0, u"-"_s, text(u"AutocontrolTask"_s)},
        {u"Pers"_s, u"Id_Proc"_s, u"Id"_s, -1, u","_s, text(u"ThePersons"_s)},
        {u"Rous"_s, u"Id_Mach"_s, u"Desc"_s, -1, u","_s, text(u"TheRoutes"_s)},
    };
    QStringList users;
    const auto add = [&users](const QString &name, QString ids) {
        constexpr int longest = 100;
        if (ids.size() >= longest)
            ids += u" ..."_s;
        else if (ids.endsWith(u','))
            ids.chop(1);
        if (!ids.isEmpty())
            users << name + u' ' + ids;
    };
    // What is typed here counts more than what is stored.
    QStringList before;
    for (const Machine &other : list()) {
        if (other.Id != machine.Id && other.MachNext.split(u',').contains(machine.Id, Qt::CaseInsensitive))
            before << other.Id;
    }
    for (const Reference &reference :
         isStored(machine) ? std::span(references) : std::span<const Reference>()) {
        QString ids;
        edb().CheckIfInRel(reference.table, reference.column, reference.shown, machine.Id, reference.part,
                           reference.separator, ids);
        requireAnswer();
        add(reference.name, ids);
    }
    QString hidden; // machines of others
    edb().CheckIfInRel(u"Mach"_s, u"MachNext"_s, u"Id"_s, machine.Id, -1, u","_s, hidden);
    requireAnswer();
    for (const QString &id : hidden.split(u',', Qt::SkipEmptyParts)) {
        Machine other;
        other.Id = id;
        if (!isStored(other))
            before << id;
    }
    add(text(u"TheMachines"_s), before.join(u','));
    // Nobody would see them in the plan any more.
    const QStringList orders =
        columnTexts({.table = u"Sche"_s,
                     .fields = u"OrderId"_s,
                     .where = u"Status<%1 AND "_s.arg(Scst::Ended) + machineRange(machine.Id),
                     .limit = 10});
    requireAnswer();
    add(text(u"ViewSchedule"_s), orders.join(u','));
    return users.join(u"; "_s);
}

// They are found by the machine's code. States that the central station has noted by itself don't count.
bool frmConfMachines::hasRecords(const Machine &machine) const {
    for (const auto &[table, condition] : {std::pair{u"TSPR"_s, QString()},
                                           {u"TSTF"_s, u"Id_Author<>'CENTRAL' AND "_s},
                                           {u"TSTU"_s, u"Id_Author<>'CENTRAL' AND "_s}}) {
        const bool isFound = bool(EdbRows(
            {.table = table, .fields = u"Id"_s, .where = condition + machineRange(machine.Id), .limit = 1}));
        if (!isFound && wasAnswered())
            continue;
        modGUI_Uti::SafeSetFocus(txtId);
        isFound ? VarnekLan::ShowMessage(u"MachineKeepsCode"_s, machine.Id)
                : VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return true;
    }
    return false;
}
