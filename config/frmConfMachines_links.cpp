// What is linked with the chosen machine: persons, devices, areas, fields, consumption, its dashboard.
#include "app/areaDialogs.h"
#include "app/frmEnterNumber.h"
#include "app/linkMenus.h"
#include "app/questions.h"
#include "app/recordLinks.h"
#include "app/screens.h"
#include "config/frmConfFields.h"
#include "config/frmConfMachines.h"
#include "consumption/frmConfCons.h"
#include "consumption/frmConfConsAssign.h"
#include "core/localstore/VarnecPDB.h"
#include "data/area/DeMa.h"
#include "data/area/LiMa.h"
#include "data/area/PeMa.h"
#include "data/area/links.h"
#include "data/listCaches.h"
#include "data/people/Pers.h"
#include "data/people/session.h"
#include "scheduling/scheduleFields.h"

using namespace Qt::StringLiterals;

namespace {

// Opens the dialogs for what hangs on the chosen machine and hands their answers on.
// connectLinks() ties the buttons to them; where a link needs the machine in the database,
// chosenAndStored() is asked first and null ends the action. Persons and devices are saved at once
// through saveAssignment(), whereas schedule fields and a picked picture wait in members until
// mayStore() takes them into the record. sendPictures() hands the picked files over and puts the
// former picture back where one is refused.
QString named(const Mach &machine) {
    return machine.Id + u'-' + machine.Desc;
}

// The title is a key that gets translated here, while the prompt must come in as finished text.
// Callers have to look at cancelled before they use the values.
EntryAnswer chooseSeveral(const QString &prompt, const QString &title, const QStringList &all,
                          const QStringList &chosen) {
    return the<frmEnterNumber>().InputForm({.prompt = prompt,
                                            .title = VarnekLan::TranslateText(title),
                                            .type = VarnekUtiCommon::MultipleChoiceValue,
                                            .values = all,
                                            .chosen = chosen});
}

} // namespace

void frmConfMachines::connectLinks() {
    const auto pressed = [this](TarskButton *button, auto action) {
        connect(button, &TarskButton::clicked, this, action);
    };
    pressed(cmdPers, &frmConfMachines::choosePersons);
    pressed(cmdDevi, &frmConfMachines::chooseDevices);
    pressed(cmdAssignArea, &frmConfMachines::chooseAreas);
    pressed(cmdFieldsSchedule, &frmConfMachines::chooseScheduleFields);
    pressed(cmdFields, &frmConfMachines::openFields);
    pressed(cmdDashboardCreate, &frmConfMachines::createDashboard);
    pressed(cmdSel, &frmConfMachines::selectLinkOrPicture);
    // Takes the link as it stands in the entry, so one that was just typed can be tried before it
    // is stored.
    pressed(cmdURL, [this] { modMain::ShowURLs(txtURL->text(), {.record = txtId->text()}, cmdURL); });
    pressed(cmdCons, [this] {
        if (const Machine *machine = chosenAndStored())
            the<frmConfConsAssign>().ShowIt(this, {ConsumptionOwner::Machine, machine->Id});
    });
    pressed(cmdCons2, [this] {
        if (const Machine *machine = chosenAndStored())
            the<frmConfCons>().ShowIt(this, {ConsumptionOwner::Machine, machine->Id});
    });
}

// Needs a chosen machine, which the callers make sure of with chosenAndStored(). A refusal is
// shown with its reason and leaves areas and caches as they were, since nothing new has to be
// read.
void frmConfMachines::saveAssignment(modMain::AssignedTo kind, const modMain::Choice &holders) {
    QString reason;
    if (!modMain::SaveMachineAssignments(kind, holders, chosen()->Id, &reason)) {
        record::tellRefused(VarnekLan::TranslateText(u"Processes"_s), reason);
        return;
    }
    modGUI_Uti::ReadAreasAgain({}); // who is logged on may be among them, and this terminal
    modMain::ClearMachineListCache();
}

// Without anybody nobody could use the machine: then they stay as they are.
void frmConfMachines::choosePersons() {
    const Machine *machine = chosenAndStored();
    if (!machine)
        return;
    // Index i means the same person in ids and in names, so AddNameAndLastNameToList() must keep
    // the order and the count. The way back from a chosen name to its id rests on this.
    const QStringList ids = CurrentPerson().LoadId_ByRole(Pers::IdentifiesAtTerminals);
    const QStringList present = PeMa::LoadByProc(machine->Id);
    QStringList names = ids;
    CurrentPerson().AddNameAndLastNameToList(names);
    QStringList authorised;
    // Somebody who has the machine but isn't among the ids offered gets no tick, yet still goes to
    // saveAssignment() in before.
    for (const QString &person : present) {
        if (const qsizetype at = ids.indexOf(person); at >= 0)
            authorised << names[at];
    }
    const EntryAnswer answer =
        chooseSeveral(VarnekLan::GetMessageText(u"AuthorizePersonnelProcess"_s, named(*machine)),
                      u"AuthorizePersonnel"_s, names, authorised);
    if (answer.cancelled || answer.values.isEmpty())
        return;
    QStringList persons;
    for (const QString &name : answer.values)
        persons << ids.value(names.indexOf(name));
    saveAssignment(modMain::AssignedTo::Persons, {.offered = ids, .before = present, .chosen = persons});
}

// Device ids are shown as they are, so the answer needs no way back from names. An empty choice
// changes nothing, just like a cancelled one; the last device can't be taken away here.
void frmConfMachines::chooseDevices() {
    const Machine *machine = chosenAndStored();
    if (!machine)
        return;
    const QStringList &all = program().device.DeviceIdList;
    const QStringList assigned = DeMa::GetDevices(machine->Id);
    const EntryAnswer answer =
        chooseSeveral(VarnekLan::GetMessageText(u"AssignDevicesToProcess"_s, named(*machine)),
                      u"MachTrace2"_s, all, assigned);
    if (answer.cancelled || answer.values.isEmpty())
        return;
    saveAssignment(modMain::AssignedTo::Devices,
                   {.offered = all, .before = assigned, .chosen = answer.values});
}

void frmConfMachines::chooseAreas() {
    if (const Machine *machine = chosenAndStored())
        screens().assignToAreas(this,
                                {.machine = machine->Id, .assigned = LiMa::MachineGetLines(machine->Id)});
}

// The machine needn't be stored, because the choice becomes part of its record and isn't written
// on its own.
void frmConfMachines::chooseScheduleFields() {
    if (!chosen()) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    const qint64 present = chosen()->ScheduleFields;
    // While the machine has no fields of its own (0), those of the person logged on are passed
    // instead. The comparison below is still with the machine's own value, so accepting that
    // proposal counts as a change.
    m_scheduleFields = modGUI_Uti::ChooseScheduleFields(
        true, present, present != 0 ? present : CurrentPerson().ScheduleFields);
    if (m_scheduleFields != present)
        modifyRecord();
}

void frmConfMachines::openFields() {
    // A machine that isn't stored yet is saved first. chosen() is asked again after save(), since
    // the choice may not outlast it, and the code is read from that newer answer.
    if (chosen() && (isStored(*chosen()) || (save() && chosen())))
        the<frmConfFields>().ShowIt(this, frmConfFields::Machine, {chosen()->Id});
}

// The central station makes it, and tells when it is there.
void frmConfMachines::createDashboard() {
    const Machine *machine = chosenAndStored();
    if (!machine)
        return;
    const QString id = machine->Id;
    const EntryAnswer devices =
        chooseSeveral(VarnekLan::GetMessageText(u"SelectDevicesForItToBeShown"_s, named(*machine)),
                      u"MachTrace2"_s, program().device.DeviceIdList, DeMa::GetDevices(id));
    // Unlike in chooseDevices(), an empty choice goes on: the last part of the message is then
    // empty.
    if (devices.cancelled)
        return;
    const QStringList areas = LiMa::MachineGetLines(id);
    if (areas.isEmpty()) {
        VarnekLan::ShowMessage(u"ProcessMustBeAssignedToAnArea"_s);
        return;
    }
    // A single area is taken without a question. With several, the answer's place in names gives
    // the area: for areas 3 and 5, choosing the second name gives index 1 and so 5.
    QString area = areas.first();
    if (areas.size() > 1) {
        QStringList names;
        for (const QString &each : areas)
            names << each + u'-' + VarnecPDB::LookupFieldValue(u"Line"_s, u"Id="_s + each, u"Desc"_s);
        const auto chosenArea = questions::choose(u"SelectArea"_s, names);
        if (!chosenArea || !names.contains(*chosenArea))
            return;
        area = areas[names.indexOf(*chosenArea)];
    }
    const ui::WaitCursor wait(this);
    // The parts are told apart by their place between the bars, so their order matters; the device
    // ids share the last part, separated by commas.
    VarnekCom::SendToCentral(VarnekUtiCommon::GetNowStamp(),
                             QStringList{u"[D4]"_s, u"0"_s, program().person.Lang, program().person.Id, area,
                                         id, devices.values.join(u',')}
                                 .join(u'|'));
}

void frmConfMachines::selectLinkOrPicture() {
    // One button serves both pages: a document link on the first, a picture on the second.
    if (isPageShown(FirstPage)) {
        modMain::SelectDocumentURL(txtURL, cdi1);
        return;
    }
    const QString path = modGUI_Uti::ChooseImageFile(cdi1, m_pictureFolder);
    if (path.isEmpty())
        return;
    // The full path waits in m_newPicture, while the entry gets just what follows the last dot:
    // "press.png" shows as "png".
    m_newPicture = path;
    txtImg->setText(path.section(u'.', -1));
    showNextStep();
}

// A machine whose new one is refused keeps its former picture.
bool frmConfMachines::sendPictures() {
    // One refusal doesn't stop the others; the result is false if at least one picture was
    // refused.
    bool isEachTaken = true;
    for (int row = 0; row < list().size(); ++row) {
        // Works on a copy, so the list changes through replace() alone, and afterChange() follows
        // once the row holds the new state.
        Machine machine = list()[row];
        if (machine.newPicture.isEmpty() ||
            modGUI_Uti::StoreImageFile(machine.newPicture, u"Mach"_s, machine.Id))
            continue;
        isEachTaken = false;
        const Machine *former = formerOf(machine);
        // A machine without a former record ends up with no picture. Clearing newPicture keeps the
        // refused file from being sent again next time.
        machine.Img = former ? former->Img : QString();
        machine.newPicture.clear();
        replace(row, machine);
        afterChange(row, Modified);
    }
    return isEachTaken;
}
