// Choosing machines, products and time usages, what belongs to the chosen task, and launching it by hand.
#include "app/frmAudit.h"
#include "app/frmEnterNumber.h"
#include "app/recordLinks.h"
#include "config/frmAssignPers.h"
#include "config/frmConfExcep.h"
#include "config/frmConfFields.h"
#include "config/frmConfGraphLines.h"
#include "config/machineStandards.h"
#include "core/localstore/VarnecPDB.h"
#include "data/machine/Mach.h"
#include "data/machine/machineProducts.h"
#include "data/order/Prod.h"
#include "data/order/productTypes.h"
#include "data/quality/Ctrl.h"
#include "inspections/frmConfAutoCont.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

namespace {

// The two lists run in step: names[i] describes ids[i]. The form only hands back names, so the
// position is the way from an answer to its id. Both must therefore only be filled through add().
struct Candidates {
    QStringList ids;
    QStringList names; // "id-description"

    void add(const QString &id, const QString &description) {
        ids << id;
        names << id + u'-' + description;
    }
};

// Takes the ids of those that the user has ticked; false when nothing was decided. A description may hold
// anything: what belongs to a name, its place tells.
bool choose(const Candidates &candidates, const QString &prompt, const QString &title, QStringList &chosen) {
    QStringList ticked;
    // Ids that aren't among the candidates can't be shown as ticked. Once the user confirms, they
    // are gone from chosen as well, so a caller that wants to keep them has to offer them or add
    // them again afterwards.
    for (const QString &id : std::as_const(chosen)) {
        if (const qsizetype at = candidates.ids.indexOf(id); at >= 0)
            ticked << candidates.names[at];
    }
    const EntryAnswer answer = the<frmEnterNumber>().InputForm({.prompt = prompt,
                                                                .title = title,
                                                                .type = VarnekUtiCommon::MultipleChoiceValue,
                                                                .values = candidates.names,
                                                                .chosen = ticked});
    // Up to here chosen is untouched, so a caller may pass its own member and loses nothing when
    // the user cancels.
    if (answer.cancelled)
        return false;
    // Confirming with nothing ticked is a decision too: chosen becomes empty and the result is
    // true.
    chosen.clear();
    for (const QString &name : answer.values)
        chosen << candidates.ids.value(candidates.names.indexOf(name));
    return true;
}

// Without a time from midnight on, without a date today, without both now.
QString dueStamp(const TaskDefinition &task) {
    // The stamp is put together as text: eight characters for the day, four for the time and two
    // for the seconds. With 0730 as ScheTime and no ScheDate, it is the first eight characters of
    // now, then 0730, then 00.
    const QString now = VarnekUtiCommon::GetNowStamp();
    if (task.ScheDate.isEmpty() && task.ScheTime.isEmpty())
        return now;
    const QString time = task.ScheTime.isEmpty() ? u"0000"_s : task.ScheTime;
    return (task.ScheDate.isEmpty() ? now : task.ScheDate).left(8) + time + u"00"_s;
}

} // namespace

void frmConfAutoCont::connectLinks() {
    // Takes a member function as well as a lambda. Passing this as the context ends the connection
    // when the form is destroyed, so no lambda runs with a dangling this.
    const auto pressed = [this](TarskButton *button, auto action) {
        connect(button, &TarskButton::clicked, this, action);
    };
    pressed(cmdMach, &frmConfAutoCont::chooseMachines);
    pressed(cmdResults, &frmConfAutoCont::chooseProducts);
    pressed(cmdId_TU_St, &frmConfAutoCont::chooseTimeUsages);
    pressed(cmdSel, [this] { modMain::SelectDocumentURL(txtURL, cdi1); });
    pressed(cmdURL, [this] { modMain::ShowURLs(txtURL->text(), {}, cmdURL); });
    pressed(cmdCreate, &frmConfAutoCont::launch);
    // The audit gets a single record, the first of the task, even when the task stands for several
    // machines. Unlike the buttons below, this one doesn't ask to save changes first.
    pressed(cmdAudit, [this] {
        if (chosen())
            the<frmAudit>().ShowIt(this, u"Caut_a"_s, chosen()->RealId.first());
        else
            VarnekLan::ShowMessage(u"SelectInGrid"_s);
    });
    // The callback holds its own copy of the ids, because the task pointer is local to this click.
    // After reading again, the task is recognised by the same ids in the same order.
    pressed(cmdGraphic, [this] {
        if (const TaskDefinition *task = taskToOpen())
            the<frmConfGraphLines>().ShowIt(
                this, {.owner = frmConfGraphLines::Opening::Tasks,
                       .ids = task->RealId,
                       .stored = [this, ids = task->RealId] {
                           readAgain([&](const TaskDefinition &one) { return one.RealId == ids; });
                       }});
    });
    pressed(cmdExcep, [this] {
        if (const TaskDefinition *task = taskToOpen())
            the<frmConfExcep>().ShowIt(this,
                                       {.kind = frmConfExcep::Opening::Task,
                                        .owners = task->RealId,
                                        .name = task->Code + u'-' + task->DescByLang(program().person.Lang),
                                        .machines = task->ProcsId.join(u',')});
    });
    pressed(cmdFields, [this] {
        if (const TaskDefinition *task = taskToOpen())
            the<frmConfFields>().ShowIt(this, frmConfFields::Tasks, task->RealId);
    });
    pressed(cmdResps, [this] {
        if (const TaskDefinition *task = taskToOpen())
            the<frmAssignPers>().ShowIt(this, {.purpose = frmAssignPers::Opening::Responsibles,
                                               .area = {},
                                               .machine = task->ProcsId.join(u','),
                                               .from = {},
                                               .to = {},
                                               .tasks = task->RealId});
    });
}

// Gives the chosen task only when nothing is left unsaved, because the forms opened with it work
// on stored records by their ids. Null means that the caller must do nothing: no task is chosen,
// the user declined to save, or saving failed.
const TaskDefinition *frmConfAutoCont::taskToOpen() {
    if (!chosen()) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return nullptr;
    }
    if (hasChanges() && (VarnekLan::ShowMessage(u"4"_s) != VarnekLan::Yes || !saveWithoutQuestion()))
        return nullptr;
    // Asked for again rather than remembered from above: saving may read the list anew, which
    // would leave an earlier pointer dangling.
    return chosen();
}

// --- Choices

// A machine that this person doesn't see keeps its task.
void frmConfAutoCont::chooseMachines() {
    QStringList ids;
    QStringList descriptions;
    Mach::GetIdDesc(ids, descriptions);
    Candidates machines;
    for (qsizetype i = 0; i < ids.size(); ++i)
        machines.add(ids[i], descriptions[i]);
    // Chosen machines missing from the offered ones are set aside, since choose() would drop them.
    // Those that no longer exist are left out. With A, B and C chosen, only A and B visible and
    // only A ticked, the result is A and C, provided C still exists.
    QStringList unseen = m_machines;
    unseen.removeIf([&](const QString &machine) { return ids.contains(machine); });
    unseen = standards::existing(u"Mach"_s, unseen);
    QStringList chosen = m_machines;
    const QString title = VarnekLan::TranslateText(u"lblProcesses"_s);
    // The leading colons are needed: the class has a choose() of its own, which would hide the
    // function above.
    if (!::choose(machines, title, title, chosen))
        return;
    setMachines(chosen + unseen);
    showNextStep();
}

// Those that can be made there now, and those that were chosen before.
void frmConfAutoCont::chooseProducts() {
    const QString language = program().person.Lang;
    Candidates products;
    // The offer depends on the machines in the entries at this moment, so choosing other machines
    // first changes what is listed here.
    const auto made = Prod::LoadForSelectionFiltered(
        {.machines = m_machines.join(u','), .line = {}, .person = program().person.Id},
        {.type = modMain::GoodProduct, .ids = {}, .descriptions = {}, .language = language});
    for (const MachineProduct &product : made)
        products.add(product.Id, product.Desc);
    // Without these, confirming would silently drop a product that can't be made on the machines
    // now. Offered like this, it stays ticked until the user takes it off.
    for (const QString &id : std::as_const(m_products)) {
        if (!products.ids.contains(id))
            products.add(id, VarnecPDB::LookupFieldValue(u"Prod"_s, u"Id="_s + id, descColumn(language)));
    }
    const QString title = VarnekLan::TranslateText(u"SelectResults"_s);
    if (!::choose(products, title + u':', title, m_products))
        return;
    showChoices();
    showNextStep();
}

// Only the loaded time usages are offered; the choice goes straight into m_launchStates and stays
// as it was when cancelled.
void frmConfAutoCont::chooseTimeUsages() {
    Candidates states;
    for (const Tius &state : std::as_const(m_timeUsages))
        states.add(state.Id, state.DescByLang(program().person.Lang));
    const QString title = VarnekLan::TranslateText(u"SelectOrderTUWhenStarting"_s);
    if (!::choose(states, title, title, m_launchStates))
        return;
    showChoices();
    showNextStep();
}

// --- Launching by hand

// As it stands in the entries, stored or not. Its operator gives the answers.
void frmConfAutoCont::launch() {
    if (!chosen()) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    // Works on a fresh record filled from the entries, so neither the list nor the stored task is
    // changed by launching.
    TaskDefinition task = newRecord();
    if (!m_entries.take(task) || !checkSeparators(m_entries))
        return;
    QString due = dueStamp(task);   // before the time is filled in
    // Equal stamps mean that the schedule is the one already in the list. If it says 0730 today
    // and it is 1015 now, the task is due now; a later moment stays. A time that was just typed
    // differs from the list and is kept, even if it has passed. Comparing text works because
    // stamps of equal length sort by time.
    if (due == dueStamp(*chosen())) // nobody typed it: it may only tell since when the task exists
        due = std::max(due, VarnekUtiCommon::GetNowStamp());
    if (!complete(task))
        return;
    QStringList launched; // a task in the list may be one of several machines
    // Each machine is tried by itself: a refusal is told at once and doesn't stop the others. The
    // message at the end names only those that succeeded.
    for (const QString &machine : std::as_const(m_machines)) {
        if (launchOn(machine, task, due))
            launched << machine;
        else
            record::tellRefused(VarnekLan::TranslateText(u"Autocontrol"_s) + u' ' + machine);
    }
    if (!launched.isEmpty())
        VarnekLan::ShowMessage(u"AutoCGenerated"_s, localform::dateText(VarnekUtiCommon::StampToDate(due)),
                               launched.join(u", "_s));
}

// Launches the task on one machine and tells whether that was accepted. The order is the one
// active at the due moment, which needn't be the one active now.
bool frmConfAutoCont::launchOn(const QString &machine, const TaskDefinition &task, const QString &due) const {
    Mach place;
    place.Id = machine;
    QString order;
    QString product;
    place.GetActiveOrder(due, order, product);
    // Each launch gets a new id, so launching the same task twice gives two separate controls. The
    // task is named by machine and code, as in 12-ABC, which is how the id of a task record is
    // built.
    return Ctrl::TaskGen({.id = newId(),
                          .machine = machine,
                          .task = machine + u'-' + task.Code,
                          .due = due,
                          .orderId = order,
                          .lapsePending = !task.isPeriodic()},
                         {});
}
