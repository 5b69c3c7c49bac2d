// What is wrong with the definition of a task.
#include "comm/CommPort.h"
#include "config/machineStandards.h"
#include "core/ui/gridBars.h"
#include "core/ui/typedValues.h"
#include "data/area/links.h"
#include "data/quality/Ctrl.h"
#include "inspections/frmConfAutoCont.h"

#include <cmath>

using namespace Qt::StringLiterals;

// Checks what was typed and completes it on the way. The order counts: complete() sets the code
// and the ids, and mayUseCode() needs them. It comes last because it may have to ask the database.
bool frmConfAutoCont::mayStore(TaskDefinition &typed, const TaskDefinition *former) const {
    // Upper or lower case alone doesn't make another code. A task with a picture can't get another
    // one.
    const bool hasOtherCode = former && typed.Code.compare(former->Code, Qt::CaseInsensitive) != 0;
    if (hasOtherCode && !former->Img.isEmpty())
        return refuse(txtId, u"AutoCtrlDeleteImg"_s);
    if (!complete(typed))
        return false;
    if (!former) { // it resembles the one in the entries
        fillOthers(typed, cmbLang, shown());
        typed.Img = shown().Img;
        typed.ImgWidth = shown().ImgWidth;
        typed.ImgHeight = shown().ImgHeight;
        // The first record stored for the task in the entries; empty if that has none.
        typed.pictureOf = shown().storedIds().value(0);
    }
    return mayUseCode(typed, former);
}

// Lists, by table, the ids of the records that the task refers to.
QHash<QString, QStringList> frmConfAutoCont::needs(const TaskDefinition &task) const {
    return {{u"Mach"_s, task.ProcsId},
            {u"Prod"_s, links::ids(task.Ids_Prod)},
            {u"TiUs"_s, links::ids(task.Ids_TU_St) + QStringList{task.Id_TU_TS0, task.Id_TU_TS1}},
            {u"Team"_s, {task.Id_Team}}};
}

bool frmConfAutoCont::refuseOn(Page page, ui::Widget *entry, const QString &message) const {
    showPage(page);
    return refuse(entry, message);
}

bool frmConfAutoCont::complete(TaskDefinition &typed) const {
    constexpr int dayLength = 8;
    // The shown code keeps its spelling: if "abc" is shown and "ABC" typed, it stays "abc", and so
    // do the ids, which modifyRecord() compares exactly. Any other code is put in capitals.
    const bool isSameCode = typed.Code.compare(shown().Code, Qt::CaseInsensitive) == 0;
    typed.Code = isSameCode ? shown().Code : typed.Code.toUpper();
    static_cast<Descriptions &>(typed) = m_descriptions;
    typed.setMachines(m_machines);
    typed.Ids_Prod = m_products.join(u',');
    typed.Ids_TU_St = m_launchStates.join(u',');
    // Only the day is kept, the first eight characters; the time has a member of its own.
    typed.ScheDate.truncate(dayLength);
    VarnekUtiCommon::IsValidValue(typed.Url, VarnekUtiCommon::PairListValue); // as it is stored
    if (m_machines.isEmpty())
        return refuseMissing(cmdMach);
    if (!checkDescriptions(typed) || !checkLaunchRules(typed))
        return false;
    // Without a time the task starts from now: five past seven gives "0705", the four digits that
    // timeText() takes apart.
    if (typed.ScheTime.isEmpty())
        typed.ScheTime = Regional::SafeNow().toString(u"HHmm"_s);
    if (typed.Comment == shown().Comment || !CommPort::ForbiddenChars(txtComment->text()))
        return true;
    showPage(SecondPage);
    return checkCharacters(txtComment, u"CodTaskOrResults"_s);
}

// What was stored elsewhere and nobody has changed here is no reason to refuse the rest.
bool frmConfAutoCont::checkDescriptions(const TaskDefinition &typed) const {
    // Only the language on show must have a text; the others may stay empty.
    if (txtDesc->text().trimmed().isEmpty()) {
        showPage(FirstPage);
        return refuseMissing(txtDesc);
    }
    for (const int language : chosenFirst(cmbLang)) {
        const QString name = cmbLang->list(language);
        const QString text = typed.DescByLang(name);
        if (text == shown().DescByLang(name) || !CommPort::ForbiddenChars(text))
            continue;
        showPage(FirstPage);
        // The language first, then its text: the box has to hold the refused text when
        // checkCharacters() looks at it.
        cmbLang->setListIndex(language);
        txtDesc->setText(text);
        return checkCharacters(txtDesc, u"CodTaskOrResults"_s);
    }
    return true;
}

bool frmConfAutoCont::checkLaunchRules(const TaskDefinition &typed) const {
    const std::pair<ui::TextBox *, double> minutes[] = {
        {txtEvM, typed.EvM}, {txtEvMinProdM, typed.EvMinProdM}, {txtEvProdM, typed.EvProdM}};
    for (const auto &[box, number] : minutes) {
        // Minutes have to be whole: 30 passes, while 2.5 is refused because its floor is 2. The
        // quantity EvQ isn't in the list and may have decimals.
        if (number == std::floor(number))
            continue;
        showPage(SecondPage);
        modGUI_Uti::SafeSetFocus(box);
        modMain::GetValueTypeText(VarnekUtiCommon::DigitsValue);
        return false;
    }
    const auto isAny = [](std::initializer_list<double> numbers) {
        return std::ranges::any_of(numbers, [](double number) { return number != 0; });
    };
    const bool hasEvent = cmbEvent0->listIndex() > 0;
    // An event, a quantity or minutes need a day to start from. Production minutes in EvProdM
    // alone don't, and neither do launch states.
    if ((hasEvent || isAny({typed.EvQ, typed.EvM, typed.EvMinProdM})) && typed.ScheDate.isEmpty()) {
        showPage(FirstPage);
        return refuseMissing(txtScheDate);
    }
    // At least one thing has to launch the task. EvMinProdM doesn't count: 30 there and 0
    // elsewhere is refused, without an event or a launch state. refuseOn() is only reached if all
    // else is missing.
    return hasEvent || isAny({typed.EvQ, typed.EvM, typed.EvProdM}) || !m_launchStates.isEmpty() ||
           refuseOn(SecondPage, txtEvQ, u"NeedLaunchFreq"_s);
}

// Lists only show inspections whose task is there.
bool frmConfAutoCont::mayDrop(const TaskDefinition &task, const QStringList &machines) const {
    // Begins with the stored ids, not with RealId, as only records in the database can have
    // inspections. Of these it keeps the ones whose machine, the part before the first hyphen, is
    // to go. Without answered inspections nobody is asked.
    QStringList ids = task.storedIds();
    ids.removeIf([&](const QString &id) { return !machines.contains(id.section(u'-', 0, 0)); });
    try {
        const int answered = Ctrl::CountAnswered(ids);
        return answered == 0 || VarnekLan::ShowMessage(u"TaskHasInspections"_s, task.Code,
                                                       QString::number(answered)) == VarnekLan::Yes;
    } catch (const RunTimeError &) { // nobody knows
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return false;
    }
}

// On each of its machines. What was deleted here gives its code free.
bool frmConfAutoCont::mayUseCode(const TaskDefinition &typed, const TaskDefinition *former) const {
    const auto refuseTaken = [this](const QString &id) {
        modGUI_Uti::SafeSetFocus(txtId);
        VarnekLan::ShowMessage(u"REPE"_s, VarnekLan::TranslateText(u"Autocontrol"_s) + u" ("_s + id + u')');
        return false;
    };
    // The codes of all other tasks in the list, stored or not. The task being changed is left out,
    // or it would be in its own way.
    QStringList listed;
    for (const TaskDefinition &task : list()) {
        if (!former || task.Id != former->Id)
            listed += task.RealId;
    }
    QStringList deleted;
    for (const TaskDefinition &gone : changes().removed)
        deleted += gone.RealId;
    QStringList asked;
    // The list is checked before the database. Own ids and deleted ones aren't asked for: if ABC
    // moves from M1 and M2 to M1 and M3, only "M3-ABC" is.
    for (const QString &id : typed.RealId) {
        if (listed.contains(id, Qt::CaseInsensitive))
            return refuseTaken(id);
        const bool isOwn = former && former->RealId.contains(id);
        if (!isOwn && !deleted.contains(id, Qt::CaseInsensitive))
            asked << id;
    }
    const QStringList taken = standards::existing(u"CAut"_s, asked);
    // An empty result means that the ids are free only if the database has answered. If nothing
    // was asked, there is no answer to wait for.
    if (!asked.isEmpty() && !wasAnswered()) {
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
        return false;
    }
    return taken.isEmpty() || refuseTaken(taken.first());
}
