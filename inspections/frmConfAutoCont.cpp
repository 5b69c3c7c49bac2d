/*
 * Shows, searches and changes control tasks, each as one row for all machines that share it,
 * though the database has a record for each machine. search() hands the machines in m_machines to
 * m_searched, and readAll() makes a row of each task found there. When a row is shown,
 * entriesShown() copies what no box holds into m_descriptions, m_products, m_launchStates and
 * m_machines; these copies are edited and later compared with shown(). The entries lie on two
 * pages in the same space, and showPage() decides which widgets are visible. describe() has to
 * come first in the constructor, as the other steps use the widgets it makes.
 */
#include "inspections/frmConfAutoCont.h"
#include "app/choices.h"
#include "config/machineStandards.h"
#include "data/area/links.h"
#include "data/machine/Mach.h"
#include "data/people/Team.h"

using namespace Qt::StringLiterals;

namespace {

constexpr double mostOften = std::numeric_limits<int>::max();
constexpr double mostTolerance = 200; // percent
// One bit for each box of chkWdays, with the box's index as the bit: 1 + 2 + 4 + 8 + 16 + 32 + 64
// = 127 ticks all seven.
constexpr int everyDay = 127;
constexpr float untilNextOne = 100; // percent of the interval

// In the order of cmbEvent0, which begins with none.
constexpr int eventBits[] = {0,
                             1 << Caut::ProductChange,
                             1 << Caut::OrderChange,
                             1 << Caut::ProductChange | 1 << Caut::OrderChange,
                             1 << Caut::ByHand,
                             1 << Caut::OrderStop,
                             1 << Caut::FieldChange};
// The place in eventBits and in cmbEvent0, not a bit. It is also the last place, so fillLists()
// counts up to it: a new event needs its bits, its text and this limit changed together.
constexpr int fieldChange = 6;

// Finds the line of cmbEvent0 for stored bits; the first place whose bits are all set wins. Place
// 3 has to be tried before 1 and 2, because its two bits contain theirs: a task launched by a
// change of product and of order would otherwise show as a change of product alone. Without a
// match, as with 0, it is "none".
int placeOfEvent(int bits) {
    for (const int place : {3, 1, 2, 4, 5, fieldChange}) {
        if ((bits & eventBits[place]) == eventBits[place])
            return place;
    }
    return 0;
}

// Stored times have no colon: "0730" is shown as "07:30". An empty one stays empty instead of
// becoming a lone colon.
QString timeText(const TaskDefinition &task) {
    return task.ScheTime.isEmpty() ? QString() : task.ScheTime.left(2) + u':' + task.ScheTime.mid(2);
}

} // namespace

// --- One task on several machines

void TaskDefinition::setMachines(const QStringList &machines) {
    // Code has to be set before, since the ids are built from it: machines M1 and M2 with code ABC
    // give RealId "M1-ABC" and "M2-ABC", and Id "M1-ABC,M2-ABC". After a change of Code this must
    // be called again, or the ids keep the former one.
    ProcsId = machines;
    RealId.clear();
    for (const QString &machine : machines)
        RealId << machine + u'-' + Code;
    Id = RealId.join(u',');
}

// Only Id becomes that of the single record; ProcsId and RealId of the copy still name all
// machines of the task.
TaskDefinition TaskDefinition::on(const QString &id) const {
    TaskDefinition one = *this;
    one.Id = id;
    return one;
}

// Prefers the stored record of the same machine and otherwise takes the first stored one. The
// hyphen belongs to the prefix, so that M1 doesn't find "M10-ABC". With nothing stored, value(0)
// gives an empty text.
QString TaskDefinition::originOf(const QString &id) const {
    const QStringList stored = storedIds();
    const QString machine = id.section(u'-', 0, 0) + u'-';
    const auto same =
        std::ranges::find_if(stored, [&](const QString &each) { return each.startsWith(machine); });
    return same != stored.end() ? *same : stored.value(0);
}

// --- The window

frmConfAutoCont::frmConfAutoCont()
    : ConfigurationOf(
          u"frmConfAutoCont"_s,
          {.record = "Autocontrol",
           .columns = {"grtAutoCont",
                       {{"4AL", [](const TaskDefinition &task) { return task.ProcsId.join(u','); }},
                        {"10AL", &TaskDefinition::Code},
                        {"1AL", &Caut::Active, &asTick},
                        {"3AL", &Caut::typeText},
                        {"1AL", [](const TaskDefinition &task) { return task.Prior ? u"X"_s : QString(); }},
                        {"10AL", &Caut::Ids_Prod},
                        {"3AL", &Caut::Id_Team},
                        {"25AL",
                         [](const TaskDefinition &task) { return task.DescByLang(program().person.Lang); }},
                        {"25AL", &Caut::Comment},
                        {"7NL", &Caut::EvQ},
                        {"7NL", &Caut::EvM},
                        {"7NL", &Caut::EvMinProdM},
                        {"7NL", &Caut::EvProdM},
                        {"3AL", &Caut::Ids_TU_St},
                        {"3AL", &Caut::Id_TU_TS0},
                        {"3AL", &Caut::Id_TU_TS1},
                        {"0NL", &Caut::Events},
                        {"0NL", &Caut::FieldVar},
                        {"0NL", &Caut::Proc},
                        {"0AL", &Caut::WDays},
                        {"2NL", &Caut::BToler},
                        {"2NL", &Caut::AToler},
                        {"11NL",
                         [](const TaskDefinition &task) { return Regional::ToDateStd(task.ScheDate, true); }},
                        {"5NL", &timeText},
                        {"25AL", &Caut::Url}}},
           .isBefore = [](const TaskDefinition &one, const TaskDefinition &other) {
               // placeOf() looks for places in this same order; change both or neither.
               return one.Id < other.Id;
           }}) {
    // The order counts: describe() creates the widgets and fills m_pages, the next three steps
    // bind and connect those widgets, and showPage() goes through m_pages.
    describe();
    bindEntries();
    connectEntries();
    connectLinks();
    showPage(FirstPage);
}

void frmConfAutoCont::describe() {
    using namespace layout;
    // Puts two items on the same spot, one of each page. Both are there all the time, and
    // showPage() hides one of them.
    const auto pages = [](Item first, Item second) { return layers({std::move(first), std::move(second)}); };
    const auto icon = [](TarskButton *&made, const char *name, int icon) {
        return button(made, name, icon, 44).key({}).tip(QString::fromLatin1(name));
    };
    const auto measured = [](Item entry, Item unit) {
        return row({entry.width(stretch), unit.width(40)}).spacing(4);
    };
    // The index gives the box its caption key, so 2 reads "chkProc2", and in bindEntries() also
    // its bit in Proc. Moving a box to the other page must not change its index.
    const auto option = [this](int index) {
        return unlabelled(
            check(chkProc, index, "chkProc").key(u"chkProc%1"_s.arg(index)).height(46)); // two lines
    };

    // First page: what and for whom, and what follows from the answer.
    const Item marks =
        row({unlabelled(check(chkActive, "chkActive")).width(100), unlabelled(check(chkPrior, "chkPrior"))});
    const Item task = row({
        field(label(lblTask, "lblTask"), row({combo(cmbLang, "cmbLang", 76), text(txtDesc, "txtDesc")})),
        field(label(lblTType, "lblTType"), combo(cmbTType, "cmbTType")).width(160),
        field(label(lblTeam, "lblTeam"), combo(cmbTeam, "cmbTeam")).width(176),
        field(label(lblProd, "lblProd"), button(cmdResults, "cmdResults", IC_Stock).key({}).width(stretch))
            .width(184),
    });
    const Item answers = row({
        field(label(lblOk, "lblOk"), combo(cmbId_TU_TS, 0, "cmbId_TU_TS")),
        field(label(lblError, "lblError"), combo(cmbId_TU_TS, 1, "cmbId_TU_TS")),
        option(2).width(140),
        option(3).width(140),
    });
    const Item links = row({
        field(label(lblSchedule, "lblSchedule").key(u"lblStart"_s),
              row({text(txtScheDate, "txtScheDate", 108), text(txtScheTime, "txtScheTime")}).spacing(4))
            .width(180),
        field(label(lblURL, "lblURL"),
              row({text(txtURL, "txtURL"), icon(cmdSel, "cmdSel", IC_Search_Doc),
                   icon(cmdURL, "cmdURL", IC_Link).disabled(), combo(cmbURL, "cmbURL", 172)})),
    });

    // Second page: when it is launched.
    const Item rules = row({
        field(label(lblEvQ, "lblEvQ"), measured(text(txtEvQ, "txtEvQ"), label(lblCalc, "lblCalc").key({})))
            .width(144),
        field(label(lblEvM, "lblEvM"), text(txtEvM, "txtEvM")).width(128),
        field(label(lblProdM, "lblProdM"),
              measured(text(txtEvProdM, "txtEvProdM"), label(lblEvProdM2, "lblEvProdM2")))
            .width(168),
        field(label(lblEvMinProdM, "lblEvMinProdM"),
              measured(text(txtEvMinProdM, "txtEvMinProdM"), label(lblMin, "lblMin").key(u"lblMinutes"_s)))
            .width(168),
        field(label(lblBToler, "lblBToler"), text(txtBToler, "txtBToler")).width(144),
        field(label(lblAToler, "lblAToler"),
              row({text(txtAToler, "txtAToler"), label(lblPct, "lblPct").width(20)}).spacing(4)),
    });
    const Item events = row({
        field(label(lblEvent0, "lblEvent0"), combo(cmbEvent0, "cmbEvent0")),
        field(label(lblId_TU_St, "lblId_TU_St"),
              button(cmdId_TU_St, "cmdId_TU_St", IC_Status).key({}).width(stretch))
            .width(192),
        pages(field(label(lblPeriod, "lblPeriod"), combo(cmbPeriod, "cmbPeriod")),
              unlabelled(text(txtFieldVar, "txtFieldVar").hidden()))
            .width(184),
    });
    const Item days = row({
        unlabelled(row({array(0, standards::daysOfWeek - 1,
                              [&](int day) { return check(chkWdays, day, "chkWdays", 60).key({}); })})
                       .spacing(0)),
        field(label(lblComment, "lblComment"), text(txtComment, "txtComment")),
    });

    buildFrame({
        .title = u"cmdAutocontrol"_s,
        .helpPage = u"confautocontrol.html"_s,
        .records = records("mshAuto"),
        .entries = {row({
                        field(label(lblMachine, "lblMachine"),
                              button(cmdMach, "cmdMach", IC_Process).key({}).width(stretch)),
                        unlabelled(button(cmdSearch, "cmdSearch", IC_Search)).width(128),
                        unlabelled(check(chkGroup, "chkGroup")).width(108),
                        field(label(lblCode, "lblCode"), text(txtId, "txtId")).width(120),
                        pages(marks, row({option(0).width(90), option(1)})).width(252),
                    }),
                    pages(task, rules), pages(answers, events), pages(links, days)},
        .pageButton = {button(cmdMore1, "cmdMore1", IC_Move_Last).key(u"cmdMoreTU"_s).width(104)},
        .others = {more(cmdFields, "cmdFields", IC_Table, 70), more(cmdResps, "cmdResps", IC_Users, 109),
                   more(cmdExcep, "cmdExcep", IC_Sche_Periods, 98),
                   more(cmdGraphic, "cmdGraphic", IC_Sign, 73), more(cmdAudit, "cmdAudit", IC_Clock, 76),
                   more(cmdCreate, "cmdCreate", IC_Forward, 70)},
    });
    // What showPage() shows and hides as a whole. A new entry has to be added to the list of its
    // page, or it stays visible on top of the other page. lblPeriod, cmbPeriod and txtFieldVar are
    // left out, because their visibility depends on the event as well.
    m_pages[FirstPage] = {chkActive,   chkPrior,    lblTask,     cmbLang,        txtDesc,
                          lblTType,    cmbTType,    lblTeam,     cmbTeam,        lblProd,
                          cmdResults,  lblOk,       lblError,    cmbId_TU_TS(0), cmbId_TU_TS(1),
                          lblSchedule, txtScheDate, txtScheTime, lblURL,         txtURL,
                          cmdSel,      cmdURL,      cmbURL,      chkProc(2),     chkProc(3)};
    m_pages[SecondPage] = {lblEvQ,        txtEvQ,        lblCalc,    lblEvM,     txtEvM,     lblProdM,
                           txtEvProdM,    lblEvProdM2,   lblBToler,  txtBToler,  lblAToler,  txtAToler,
                           lblEvMinProdM, txtEvMinProdM, lblMin,     lblPct,     lblEvent0,  cmbEvent0,
                           lblId_TU_St,   cmdId_TU_St,   lblComment, txtComment, chkProc(0), chkProc(1)};
    for (ui::CheckBox *day : chkWdays)
        m_pages[SecondPage] << day;
    cdi1 = new ui::FileDialog(this);
    cdi1->setName(u"cdi1"_s);
    // Nobody chooses a period here: showPeriod() works it out from the numbers and the event.
    cmbPeriod->setLocked(true);
    chkGroup->setValue(ui::CheckTicked);
}

// Ties each box to the member it shows and fills. Descriptions, machines, products and launch
// states have no binding, so entriesShown() and complete() carry them over by hand.
void frmConfAutoCont::bindEntries() {
    const EntryRule often{.mandatory = true, .min = 0, .max = mostOften};
    const EntryRule tolerance{.mandatory = true, .min = 0, .max = mostTolerance};
    m_entries.text(txtId, &TaskDefinition::Code, "AutoControlCode", {.mandatory = true, .isId = true})
        .check(chkActive, &Caut::Active)
        .check(chkPrior, &Caut::Prior)
        .choice(cmbTType, &Caut::TType)
        .code(cmbTeam, &Caut::Id_Team)
        .number(txtEvQ, &Caut::EvQ, "lblEvQ", often)
        .number(txtEvM, &Caut::EvM, "lblEvM", often)
        .number(txtEvMinProdM, &Caut::EvMinProdM, "lblEvMinProdM", often)
        .number(txtEvProdM, &Caut::EvProdM, "lblProdM", often)
        .number(txtBToler, &Caut::BToler, "lblBToler", tolerance)
        .number(txtAToler, &Caut::AToler, "lblAToler", tolerance)
        .text(txtURL, &Caut::Url, "lblURL", {.type = VarnekUtiCommon::PairListValue})
        .choice(cmbURL, &Caut::URLPopUp)
        .date(txtScheDate, &Caut::ScheDate, "lblStart")
        .time(txtScheTime, &Caut::ScheTime, "FromHour")
        .code(cmbId_TU_TS(0), &Caut::Id_TU_TS0)
        .code(cmbId_TU_TS(1), &Caut::Id_TU_TS1)
        .choice(cmbEvent0, &Caut::Events, &placeOfEvent,
                [](int place) { return place < 0 ? 0 : eventBits[place]; })
        .text(txtFieldVar, &Caut::FieldVar, "FieldVar")
        .text(txtComment, &Caut::Comment, "Comment", freeText);
    // Each box stands for the bit of its index: with only chkProc(0) and chkProc(2) ticked, Proc
    // is 1 + 4 = 5.
    for (ui::CheckBox *option : chkProc)
        m_entries.bit(option, &Caut::Proc, option->index());
    for (ui::CheckBox *day : chkWdays)
        m_entries.bit(day, &Caut::WDays, day->index());
    // Turns to the page where the entry is, so that the user can see it. An entry in neither list,
    // such as txtId, is on both pages and leaves the page as it is.
    m_entries.reveal = [this](ui::Widget *entry) {
        for (const Page page : {FirstPage, SecondPage}) {
            if (m_pages[page].contains(entry))
                showPage(page);
        }
    };
}

void frmConfAutoCont::connectEntries() {
    connectDescription(txtDesc, cmbLang, m_descriptions);
    for (ui::ComboBox *state : cmbId_TU_TS)
        connect(state, &ui::Widget::clicked, this, &frmConfAutoCont::colorTimeUsages);
    // The three numbers showPeriod() reads. txtEvMinProdM isn't among them, as it has no part in
    // the period.
    for (ui::TextBox *interval : {txtEvQ, txtEvM, txtEvProdM})
        connect(interval, &ui::Widget::lostFocus, this, &frmConfAutoCont::showPeriod);
    connect(cmbEvent0, &ui::Widget::clicked, this, &frmConfAutoCont::eventChosen);
    // The link can only be opened once the text has a '=', that is, at least one pair of name and
    // value.
    connect(txtURL, &ui::TextBox::changed, this,
            [this] { cmdURL->setEnabled(txtURL->text().contains(u'=')); });
    // The icon of cmdMore1 is the only record of which page is open: IC_Move_Last stands for the
    // first. showPage() sets it, and entriesShown() relies on it too.
    connect(cmdMore1, &TarskButton::clicked, this,
            [this] { showPage(cmdMore1->icon() == IC_Move_Last ? SecondPage : FirstPage); });
    connect(cmdSearch, &TarskButton::clicked, this, &frmConfAutoCont::search);
}

// --- Opening and searching

void frmConfAutoCont::ShowIt(ui::Form *returnTo) {
    fillLists();
    // Machines from the last time the window was open must not bring their tasks back; readAll()
    // looks for those in m_searched.
    m_searched.clear();
    showPage(FirstPage);
    ConfigurationOf::ShowIt(returnTo);
}

void frmConfAutoCont::fillLists() {
    // Holds until the function returns. Changing cmbEvent0 below could otherwise reach
    // eventChosen(), which would empty txtFieldVar and turn to the second page.
    const ScopedValue filling(m_isFilling, true);
    // The first line stays empty, so that "none" can be chosen.
    const auto fill = [](ui::ComboBox *list, const QStringList &texts) {
        list->clear();
        list->addItem({});
        list->addItems(texts);
    };
    modGUI_Uti::FillLanguageCombo(cmbLang);
    modGUI_Uti::FillTaskTypeList(cmbTType, true);
    modGUI_Uti::FillAutoCtrlPeriodList(cmbPeriod, false);
    modGUI_Uti::FillURLCombo(cmbURL);
    // One text holds the names of all days, separated by blanks, in the order of the boxes. If it
    // has too few words, value() leaves the remaining captions empty.
    const QStringList dayNames = VarnekLan::TranslateText(u"DayWeekDays"_s).split(u' ');
    for (ui::CheckBox *day : chkWdays)
        day->setCaption(dayNames.value(day->index()));
    // The lines have to follow eventBits, because the line chosen is the place looked up there.
    // The keys have three digits: event 1 is "cmbEvent001".
    cmbEvent0->clear();
    cmbEvent0->addItem(VarnekLan::TranslateText(u"lang_none"_s));
    for (int event = 1; event <= fieldChange; ++event)
        cmbEvent0->addItem(VarnekLan::TranslateText(u"cmbEvent%1"_s.arg(event, 3, 10, QChar(u'0'))));
    fill(cmbTeam, {});
    VarnekUti::FillListFromRows(Team::Load(), cmbTeam);
    // Kept as well as listed: colorTimeUsages() finds the type of a state here by the id that
    // stands before the first hyphen of the line.
    m_timeUsages = Tius::Load(true);
    QStringList states;
    for (const Tius &state : std::as_const(m_timeUsages))
        states << state.Id + u'-' + state.DescByLang(program().person.Lang);
    for (ui::ComboBox *list : cmbId_TU_TS)
        fill(list, states);
}

// Reads the tasks of m_searched, not of m_machines, which may have been changed since the search.
// chkGroup decides whether LoadEquals() or Load() fetches them. After an error nothing is
// returned, not even the tasks already read.
QList<TaskDefinition> frmConfAutoCont::readAll() {
    QList<TaskDefinition> tasks;
    try {
        const bool isGrouped = chkGroup->value() == ui::CheckTicked;
        for (const Caut &found : isGrouped ? Caut::LoadEquals(m_searched) : Caut::Load(m_searched)) {
            TaskDefinition task;
            // Assigns only the part that comes from the database; Code and Id belong to
            // TaskDefinition and are set next.
            static_cast<Caut &>(task) = found;
            task.Code = found.taskCode();
            task.Id = found.RealId.join(u',');
            tasks << task;
        }
    } catch (const RunTimeError &) { // readRecords tells
        return {};
    }
    return tasks;
}

void frmConfAutoCont::search() {
    // Asks for machines only if none are chosen yet. If there are still none afterwards, the user
    // has chosen nothing and the list stays as it is.
    if (m_machines.isEmpty())
        chooseMachines();
    if (m_machines.isEmpty())
        return;
    // Reading replaces the list, so its unsaved changes are settled first. Yes saves and goes on
    // only if that succeeds, No goes on without them, and any other answer ends the search.
    if (hasChanges()) {
        const int answer = VarnekLan::ShowMessage(u"5"_s);
        if ((answer != VarnekLan::Yes && answer != VarnekLan::No) ||
            (answer == VarnekLan::Yes && !saveWithoutQuestion()))
            return;
    }
    // A second question, for what is typed in the entries but not yet taken over into the list.
    if (differsFromShown() && VarnekLan::ShowMessage(u"6"_s) != VarnekLan::Yes)
        return;
    const ui::WaitCursor wait(this);
    // Has to come before readRecords(), since readAll() takes the machines from here.
    m_searched = m_machines;
    if (!readRecords())
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
    // Whenever entries are shown, entriesShown() replaces m_machines by those of the shown task,
    // which are none for a new one. This puts the searched ones back.
    setMachines(m_searched);
    showNextStep();
}

// First of all it takes machines.
void frmConfAutoCont::showNextStep() {
    // The base class goes first; the two buttons are then set for the case it doesn't know, an
    // empty list with nothing typed. cmdMach is the default until machines are chosen, then
    // cmdSearch.
    ConfigurationOf::showNextStep();
    const bool isBeginning = list().isEmpty() && !hasChanges() && !differsFromShown();
    cmdMach->setDefault(isBeginning && m_machines.isEmpty());
    cmdSearch->setDefault(isBeginning && !m_machines.isEmpty());
}

// --- One task

// Without a tolerance nobody but who approves could answer it: it would be late as soon as it is due.
TaskDefinition frmConfAutoCont::newRecord() const {
    TaskDefinition task;
    task.Active = 1;
    task.WDays = everyDay;
    task.AToler = untilNextOne;
    return task;
}

void frmConfAutoCont::entriesShown() {
    m_descriptions = shown();
    showDescription(txtDesc, cmbLang, m_descriptions);
    // Products and launch states before setMachines(), because that ends by writing all three
    // captions.
    m_products = links::ids(shown().Ids_Prod);
    m_launchStates = links::ids(shown().Ids_TU_St);
    setMachines(shown().ProcsId);
    colorTimeUsages();
    // These act on a task in the list, so they are off while the entries are for a new one and
    // m_shownRow is negative.
    for (TarskButton *ofShown : {cmdCreate, cmdGraphic, cmdAudit})
        ofShown->setEnabled(m_shownRow >= 0);
    // Stays on the open page. The call is still needed, because the event of the new task decides
    // whether the period or the field is visible.
    showPage(cmdMore1->icon() == IC_Move_Last ? FirstPage : SecondPage);
}

void frmConfAutoCont::setMachines(const QStringList &machines) {
    m_machines = machines;
    Mach first;
    const bool isKnown = !machines.isEmpty() && first.GetRecord(machines.first());
    // Pieces a second, needed to compare quantities with minutes: 20 pieces in a cycle of 4
    // seconds are 5. It is 0 if there is no machine, it can't be read or its cycle time is 0,
    // which also avoids dividing by zero.
    m_rate = isKnown && first.CycleT != 0 ? first.CycleQ / first.CycleT : 0;
    // With several machines the unit is left out, as the first one's need not hold for the others.
    lblCalc->setCaption(isKnown && machines.size() == 1 ? first.Id_Unit : QString());
    showChoices();
    showPeriod();
}

void frmConfAutoCont::showChoices() {
    cmdMach->setCaption(m_machines.join(u','));
    cmdResults->setCaption(m_products.join(u','));
    cmdId_TU_St->setCaption(m_launchStates.join(u','));
}

bool frmConfAutoCont::differsFromShown() const {
    return ConfigurationOf::isEdited() || !record::isSame<Descriptions>(m_descriptions, shown()) ||
           m_products != links::ids(shown().Ids_Prod) || m_launchStates != links::ids(shown().Ids_TU_St);
}

// Who only says which tasks to search has typed nothing.
bool frmConfAutoCont::isEdited() const {
    // Other machines count as an edit only while a task of the list is shown. For a new one, with
    // m_shownRow at -1, they may just be meant for a search.
    return differsFromShown() || (m_shownRow >= 0 && m_machines != shown().ProcsId);
}

void frmConfAutoCont::showPeriod() {
    const auto number = [](const ui::TextBox *box) { return Regional::CSafeDbl(box->text()); };
    cmbPeriod->setListIndex(modCommon::IntervalClass(
        m_rate,
        {.quantity = number(txtEvQ), .minutes = number(txtEvM), .productionMinutes = number(txtEvProdM)},
        cmbEvent0->listIndex() > 0));
}

// Only the change of a field needs to know which one.
void frmConfAutoCont::eventChosen() {
    // The user hasn't chosen anything while fillLists() is at work.
    if (m_isFilling)
        return;
    // The name of a field left over from before would otherwise be stored with an event that
    // doesn't use it.
    if (cmbEvent0->listIndex() != fieldChange)
        txtFieldVar->setText({});
    showPage(SecondPage);
    showPeriod();
}

void frmConfAutoCont::colorTimeUsages() const {
    for (ui::ComboBox *box : cmbId_TU_TS) {
        // An empty line or an unknown id is not found and gets type -1.
        const auto state = std::ranges::find(m_timeUsages, box->text().section(u'-', 0, 0), &Tius::Id);
        standards::colorByType(box, state == m_timeUsages.end() ? -1 : state->TUType, cmbURL);
    }
}

void frmConfAutoCont::showPage(Page page) const {
    for (const Page each : {FirstPage, SecondPage}) {
        for (ui::Widget *entry : m_pages[each])
            entry->setVisible(each == page);
    }
    // An event has no period: its field stands there.
    const bool watchesField = cmbEvent0->listIndex() == fieldChange;
    txtFieldVar->setVisible(page == SecondPage && watchesField);
    // The type is spelled out because a label and a combo box have no common pointer type that
    // could be deduced.
    for (ui::Widget *period : std::initializer_list<ui::Widget *>{lblPeriod, cmbPeriod})
        period->setVisible(page == SecondPage && !watchesField);
    cmdMore1->setIcon(page == FirstPage ? IC_Move_Last : IC_Move_First);
}

// --- The list

int frmConfAutoCont::placeOf(const TaskDefinition &typed, int) const {
    // The first task that doesn't come before the typed one marks its place: between "M1-A" and
    // "M1-C", "M1-B" gets 1. If there is none, the place is the end of the list. This needs the
    // list sorted by Id.
    const auto next =
        std::ranges::find_if(list(), [&](const TaskDefinition &task) { return task.Id >= typed.Id; });
    return int(next - list().begin());
}

void frmConfAutoCont::choose(int row, Step step) {
    // After a deletion no other row is chosen. Only a modified task is shown again; every other
    // step leaves the entries for a new one.
    if (step != Deleted)
        chooseRow(row);
    showEntries(step == Modified ? row : -1);
}

// Another code, or one more machine, is stored at once.
void frmConfAutoCont::modifyRecord() {
    // A copy, as the comparisons below need the task as it was before the entries are taken over.
    const TaskDefinition former = *chosen();
    TaskDefinition typed = former;
    if (!take(typed, &former))
        return;
    // A task on M1 and M2 that is changed to M1 and M3 has one new id, that of M3, and leaves M2.
    // With another code every id is new, though no machine is left.
    const bool hasNew =
        std::ranges::any_of(typed.RealId, [&](const QString &id) { return !former.RealId.contains(id); });
    QStringList left = former.ProcsId;
    left.removeIf([&](const QString &machine) { return typed.ProcsId.contains(machine); });
    // Both questions come before anything is changed, so a refusal leaves the list as it was. The
    // second is only asked if something would be stored at once.
    if (!mayDrop(former, left) || (hasNew && VarnekLan::ShowMessage(u"4"_s) != VarnekLan::Yes))
        return;
    ConfigurationOf::modifyRecord();
    if (hasNew)
        saveWithoutQuestion();
}

// Of the machines in the entries; on the others it stays.
void frmConfAutoCont::deleteRecord() {
    const int row = chosenRow();
    if (row != m_shownRow) { // a second press, or the entries are for a new one: see first what would go
        showChosen();
        return;
    }
    // Again a copy: the task in the list keeps its machines until replace().
    TaskDefinition rest = *chosen();
    if (!mayDrop(rest, m_machines))
        return;
    // A task on M1, M2 and M3 with M1 and M2 in the entries stays on M3. If no machine is left,
    // the whole task goes; if none of its machines is in the entries, nothing happens.
    QStringList machines = rest.ProcsId;
    machines.removeIf([this](const QString &machine) { return m_machines.contains(machine); });
    if (machines.isEmpty()) {
        ConfigurationOf::deleteRecord();
    } else if (machines != rest.ProcsId) {
        rest.setMachines(machines);
        replace(row, rest);
        afterChange(row, Inserted); // chosen, with empty entries
    }
}
