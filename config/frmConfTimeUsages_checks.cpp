// What is wrong with an entry, and what a time usage can't be deleted for.
#include "app/choices.h"
#include "config/frmConfTimeUsages.h"
#include "core/ui/gridBars.h"

using namespace Qt::StringLiterals;

bool frmConfTimeUsages::mayStore(State &typed, const State *former) const {
    takeInCapitals(typed);
    if (typed.Id == u"0") // so standards call all production
        typed.TUType = Tius::Production;
    VarnekUtiCommon::IsValidValue(typed.Url, VarnekUtiCommon::PairListValue); // as it is stored
    static_cast<Descriptions &>(typed) = m_descriptions;
    if (!former)
        fillOthers(typed, cmbLang, shown());
    if (!checkCode(typed, former))
        return false;
    if (!checkDescriptions(txtDescription, cmbLang, typed, former)) {
        showPage(FirstPage);
        return false;
    }
    if (typed.Id_TUNext == typed.Id && typed.Id != modCommon::StateCodeToText(Tius::Failure)) {
        showPage(FirstPage);
        return refuse(cmbTUNext, u"NextStatusEqual"_s);
    }
    if (typed.TUType > Tius::Title) {
        showPage(FirstPage);
        return refuseMissing(cmbTUType);
    }
    if (!checkSchedule(typed) || !checkDefault(typed, former))
        return false;
    // What is a title now can be no machine's state any more.
    const bool becomesTitle = former && typed.TUType == Tius::Title && former->TUType != Tius::Title;
    const bool isRenamed = former && typed.Id != former->Id;
    if ((becomesTitle || isRenamed) && followsAnother(former->Id))
        return false;
    if (becomesTitle && !isRenamed && tellUsers(*former))
        return false;
    if (former && !becomesTitle && !mayChangeType(typed, *former))
        return false;
    warnOfSharedSchedule(typed, former);
    return true;
}

bool frmConfTimeUsages::checkCode(const Tius &typed, const Tius *former) const {
    return former || !Tius::isReserved(typed.Id) || refuse(txtId, u"CodReserved"_s);
}

// Days and time belong together.
bool frmConfTimeUsages::checkSchedule(const Tius &typed) const {
    if (typed.ScheTime.isEmpty() == (typed.WDays == 0))
        return true;
    showPage(SecondPage);
    return typed.ScheTime.isEmpty() ? refuseMissing(txtScheTime) : refuse(txtScheTime, u"SelectDay"_s);
}

// The reserved ones, which nobody can change, give the mark up by themselves.
bool frmConfTimeUsages::checkDefault(const Tius &typed, const Tius *former) const {
    const bool isTaken = std::ranges::any_of(list(), [&](const Tius &other) {
        return other.TypeDef != 0 && other.TUType == typed.TUType && !Tius::isReserved(other.Id) &&
               !(former && other.Id == former->Id);
    });
    if (typed.TypeDef == 0 || !isTaken)
        return true;
    showPage(SecondPage);
    return refuse(chkTypeDef, u"OnlyOneTypeDef"_s);
}

// What machines did then is judged anew, also in the past.
bool frmConfTimeUsages::mayChangeType(const State &typed, const State &former) const {
    const State *stored = formerOf(former);
    if (!stored || typed.TUType == stored->TUType || typed.TUType == former.TUType)
        return true;
    try {
        return !usersOf::isRecordedState(stored->Id) ||
               VarnekLan::ShowMessage(u"RecordedStateChangesType"_s, stored->Id, typed.TUTypeText()) ==
                   VarnekLan::Yes;
    } catch (const RunTimeError &) { // nobody knows
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return false;
    }
}

void frmConfTimeUsages::warnOfSharedSchedule(const Tius &typed, const Tius *former) const {
    for (const Tius &other : list()) {
        const bool onOtherDays = other.WDays != 0 && (other.WDays & typed.WDays) == 0;
        const bool isShared = !typed.ScheTime.isEmpty() && other.ScheTime == typed.ScheTime && !onOtherDays;
        if (isShared && !(former && other.Id == former->Id))
            VarnekLan::ShowMessage(u"TimeUsagesShareSchedule"_s,
                                   other.Id + u'-' + other.DescByLang(program().person.Lang), typed.Id);
    }
}

// --- What still needs it

bool frmConfTimeUsages::followsAnother(const QString &id) const {
    const auto other = std::ranges::find_if(
        list(), [&](const Tius &state) { return state.Id_TUNext == id && state.Id != id; });
    if (other == list().end())
        return false;
    tellUsed(u"ETIUS"_s, VarnekLan::TranslateText(u"TimeUsage"_s) + u' ' + other->Id);
    return true;
}

void frmConfTimeUsages::deleteRecord() {
    const State &state = *chosen();
    if (Tius::isReserved(state.Id))
        VarnekLan::ShowMessage(u"CannotDeleteReserved"_s);
    else if (!followsAnother(state.Id))
        ConfigurationOf::deleteRecord();
}

QString frmConfTimeUsages::usersOf(const State &state) const {
    return usersOf::timeUsage(state.Id);
}
