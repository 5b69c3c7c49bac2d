// Entries: how much the machine consumed until a moment.
#include "app/frmEnterNumber.h"
#include "app/recordLinks.h"
#include "consumption/frmTimeCons.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/lang/MessageWindow.h"
#include "core/lang/VarnekLan.h"
#include "core/ui/gridBars.h"
#include "core/ui/typedValues.h"
#include "data/recordTexts.h"
#include "production/CheckIn.h"

using namespace Qt::StringLiterals;
using namespace VarnekUtiCommon;

void frmTimeCons::clearEntry() {
    txtStartTime->setText({});
    txtQtCons->setText({});
}

// False after telling the person how it ended, other than well.
bool frmTimeCons::tell(const consumptionChange::Outcome &outcome, const QString &what) {
    if (outcome.isChangedElsewhere)
        VarnekLan::ShowMessage(u"ChangedElsewhere"_s);
    else if (!outcome.isStored)
        VarnekLan::ShowMessage(u"3"_s, VarnekLan::TranslateText(u"Update"_s),
                               VarnekLan::TranslateText(what).toLower() +
                                   (outcome.reason.isEmpty() ? QString() : u": "_s + outcome.reason));
    if (outcome.hasForeignNeighbour)
        VarnekLan::ShowMessage(u"AdjNotOwner"_s);
    if (outcome.hasUnmatched)
        showNotice(VarnekLan::GetMessageText(u"TUUnmatched"_s), 3);
    return outcome.isStored;
}

bool frmTimeCons::hasType() const {
    if (!m_type.Id.isEmpty())
        return true;
    modGUI_Uti::SafeSetFocus(cmbConsumptions);
    VarnekLan::ShowMessage(u"NOTEMPTY"_s);
    return false;
}

bool frmTimeCons::validateEntry() {
    const auto refuse = [](ui::Widget *entry, const QString &message) {
        modGUI_Uti::SafeSetFocus(entry);
        VarnekLan::ShowMessage(message);
        return false;
    };
    const auto refuseValue = [](ui::Widget *entry, int type) {
        modGUI_Uti::SafeSetFocus(entry);
        modMain::GetValueTypeText(type);
        return false;
    };
    if (!hasType())
        return false;
    if (!IsValidValue(txtStartTime->text().trimmed(), TimeWithSecondsValue))
        return refuseValue(txtStartTime, TimeWithSecondsValue);
    if (txtQtCons->text().trimmed().isEmpty())
        return refuse(txtQtCons, u"NOTEMPTY"_s);
    if (!IsValidValue(txtQtCons->text(), NumberValue))
        return refuseValue(txtQtCons, NumberValue);
    return Regional::CSafeDbl(txtQtCons->text()) >= 0 || refuse(txtQtCons, u"NumberGreatherThan0"_s);
}

QString frmTimeCons::stampIn(const ui::TextBox *box, const QString &stored) const {
    const QString typed = box->text().trimmed();
    const bool isAsShown = typed == (stored.isEmpty() ? QString() : StampToTimeText(stored));
    return isAsShown ? stored : typed.isEmpty() ? QString() : stampOfTime(typed, stored);
}

// Within the shown period, and not still to come: nobody would see it there.
bool frmTimeCons::isPossible(const QString &stamp) {
    if (modMain::ValidatePeriod({.start = stamp, .windowStart = StrDateTime, .windowEnd = StrDateTimeLimit},
                                shaSelect))
        return false;
    if (stamp <= GetNowStamp())
        return true;
    VarnekLan::ShowMessage(u"FuturDateTimeNotAllowed"_s);
    return false;
}

void frmTimeCons::insertEntry() {
    if (!validateEntry())
        return;
    const QString stamp = stampIn(txtStartTime, {});
    if (!isPossible(stamp))
        return;
    const bool isStored =
        tell(consumptionChange::insert({.MachDate = StrId_Process + stamp,
                                        .Cons = float(Regional::CSafeDbl(txtQtCons->text())),
                                        .Id_CoTy = m_type.Id,
                                        .Id_Pers = chosenPerson()},
                                       StrDateTime),
             u"ImputCons"_s);
    reload();
    if (isStored)
        clearEntry();
}

// Only the quantity is asked for.
void frmTimeCons::insertNow() {
    showPresent();
    if (!hasType())
        return;
    cmdIns1Cons->setEnabled(false);
    txtStartTime->setText(DateToTimeText(Regional::SafeNow()));
    QString prompt = VarnekLan::TranslateText(u"Qt"_s);
    if (!m_type.Id_Unit.isEmpty())
        prompt += u" ("_s + m_type.Id_Unit + u')';
    const EntryAnswer answer = the<frmEnterNumber>().InputForm(
        {.prompt = prompt + u':', .title = prompt, .type = NumberValue, .proposal = u"0"_s});
    if (!answer.cancelled) {
        txtQtCons->setText(answer.text);
        insertEntry();
    }
    cmdIns1Cons->setEnabled(true);
}

void frmTimeCons::modifyEntry() {
    const modCons::JudgedConsumption *chosen = chosenEntry();
    if (!chosen) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    if (!validateEntry())
        return;
    const Consumption former = *chosen; // questions let events run
    const QString before = former.GetDate();
    const QString stamp = chosen->IsPrevious ? before : stampIn(txtStartTime, before);
    if ((chosen->IsPrevious || stamp != before) && !isPossible(stamp))
        return;
    Consumption now = former;
    now.MachDate = StrId_Process + stamp;
    if (txtQtCons->text() != modCommon::FormatNumberText(former.Cons)) // else it is only rounded
        now.Cons = float(Regional::CSafeDbl(txtQtCons->text()));
    if (!chosenPerson().isEmpty())
        now.Id_Pers = chosenPerson();
    CheckIn checkIn;
    if (!checkIn.ask(StrId_Process) || !checkIn.apply())
        return;
    const bool isStored = tell(consumptionChange::change(former, now, StrDateTime), u"ImputCons"_s);
    reload();
    if (isStored)
        clearEntry();
}

void frmTimeCons::deleteEntry() {
    const modCons::JudgedConsumption *chosen = chosenEntry();
    if (!chosen) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    if (chosen->IsPrevious && !isPossible(chosen->GetDate()))
        return;
    if (tell(consumptionChange::remove(*chosen, StrDateTime), u"ImputCons"_s))
        clearEntry();
    reload();
}
