/*
 * Shows and records what a machine consumes in a period, along with the issues about that
 * consumption. ShowIt opens the period, then fills persons and consumption types; takeType makes
 * the selected type the current one in m_type, on which captions and enabled commands depend.
 * Three panels share one place, and m_panel tells which is open and what the shared insert, modify
 * and delete commands act on. BolFilling is raised while lists are filled by code, so that their
 * handlers don't reload.
 */
#include "consumption/frmTimeCons.h"

#include "app/frmEnterNumber.h"
#include "app/recordLinks.h"
#include "app/screens.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/FieldFormat.h"
#include "core/ui/gridBars.h"
#include "core/ui/lists.h"
#include "core/ui/modTooltips.h"
#include "data/consumption/ConsTypeSet.h"
#include "data/people/Pers.h"
#include "data/people/responsible.h"
#include "data/recordTexts.h"
#include "data/recordValues.h"

using namespace Qt::StringLiterals;

// describe comes first, since the two other steps use the controls it sets up.
frmTimeCons::frmTimeCons() : RecordingWindow(u"frmTimeCons"_s, ConsumptionPage) {
    describe();
    finishLook(mshCons, mshCIssues);
    connectControls();
}

// Registers the window for its page, for direct requests and for links to "TSCO" records. The
// window is asked for inside each function, so registering alone doesn't call for it.
void frmTimeCons::plugIn() {
    window(ConsumptionPage) = []() -> RecordingWindow & { return the<frmTimeCons>(); };
    screens().showConsumption = [](const ShowRequest &request) { return the<frmTimeCons>().ShowIt(request); };
    screens().openRecord[u"TSCO"_s] = {Pers::SeesConsumption,
                                       [](const QString &id, ui::Form *owner, int) -> ui::Form * {
                                           // A null result tells the caller that the record
                                           // couldn't be shown.
                                           auto &window = the<frmTimeCons>();
                                           return window.ShowIn(id, owner) ? &window : nullptr;
                                       }};
}

void frmTimeCons::describe() {
    using namespace layout;
    const Item filter = row({
        combo(cmbConsumptions, "cmbConsumptions", 176),
        combo(cmbId_Pers, "cmbId_Pers", 176),
        button(cmdSearch, "cmdSearch", IC_Refresh, 48).height(44).key({}).tip(u"cmdRefresh"_s),
    });
    const Item lists = row({
        withBars(grid(mshCIssues, "mshCIssues"), scrVertI, scrHorizI).width(476),
        list(mshCons, "mshCons"),
    });

    // These are the commands of the Often panel, which is the one shown after opening.
    const Item often = row({
        button(cmdJustIssue, "cmdJustIssue", IC_Edit_Doc, 320).height(stretch).letters(24),
        button(cmdNewIssue, "cmdNewIssue", IC_Add_Doc, 160).height(stretch).letters(15),
        button(cmdDivide, "cmdDivide", IC_Routes, 160).height(stretch).letters(15),
        space(0),
        button(cmdIns1Cons, "cmdIns1Cons", IC_Consumption, stretch).height(stretch).letters(18),
    });
    const Item code = row({
        text(txtCIssuesId, "txtCIssuesId", 160),
        button(cmdCIssues, "cmdCIssues", IC_None, stretch).key({}),
    });
    const Item issue = column({
        field(label(lblCIssues, "lblCIssues"), code),
        row({
            field(label(lblTimeFrom, "lblTimeFrom").key(u"FromHour"_s), text(txtTimeFrom, "txtTimeFrom")),
            field(label(lblTimeTo, "lblTimeTo").key(u"ToHour"_s), text(txtTimeTo, "txtTimeTo")),
        }),
    });
    const Item entry = row({
        // a reading, as large as on the meter
        field(label(lblStartTime, "lblStartTime").key(u"FromHour"_s),
              text(txtStartTime, "txtStartTime").height(stretch).letters(18))
            .width(200),
        field(label(lblQt, "lblQt"),
              text(txtQtCons, "txtQtCons").height(stretch).letters(28, QFont::DemiBold))
            .width(328),
        column({space(62), label(lblUnit, "lblUnit", 44).key({}).letters(18), space()}).spacing(0),
    });
    // Issue and consumption entries lie on top of each other; showPanel makes one set visible at a
    // time.
    const Item entries = layers({at(-4, 20, 664, 128, shape(shaSelect, "shaSelect").hidden()), issue, entry});

    build(strips(
        head(lblPeriod, "lblPeriod", u"ConsWindow.html"_s), pages(filter), lists,
        layers({often, panel(entries)}),
        tools(button(cmdEditI, "cmdEditI", IC_Move_Last, 144), {},
              row({button(cmdEditC, "cmdEditC", IC_Move_Last, 144).height(stretch), space()}).width(304))));
}

void frmTimeCons::connectControls() {
    // Connects a button to a method without arguments and shows the wait cursor until the method
    // returns.
    const auto command = [this](TarskButton *button, auto action) {
        connect(button, &TarskButton::clicked, this, [this, action] {
            const ui::WaitCursor wait(this);
            (this->*action)();
        });
    };
    command(cmdSearch, &frmTimeCons::reload);
    command(cmdJustIssue, &frmTimeCons::justify);
    command(cmdDivide, &frmTimeCons::divideIssue);
    command(cmdIns1Cons, &frmTimeCons::insertNow);
    command(cmdNewLink, &frmTimeCons::showMessages);
    command(cmdNewIssue, &frmTimeCons::startIssue);
    // Connected by hand, because command can't pass an argument.
    connect(cmdCIssues, &TarskButton::clicked, this, [this] { chooseCode(FillEntry); });

    // One set of commands serves whichever entries are open.
    const auto edit = [this](TarskButton *button, auto issue, auto entry) {
        // m_panel is read at the click, not when connecting. Anything but IssueEntries leads to
        // the consumption method; in the Often panel these buttons are hidden.
        connect(button, &TarskButton::clicked, this, [this, issue, entry] {
            const ui::WaitCursor wait(this);
            m_panel == IssueEntries ? (this->*issue)() : (this->*entry)();
        });
    };
    edit(cmdInsert, &frmTimeCons::insertTypedIssue, &frmTimeCons::insertEntry);
    edit(cmdModify, &frmTimeCons::modifyIssue, &frmTimeCons::modifyEntry);
    edit(cmdDelete, &frmTimeCons::deleteIssue, &frmTimeCons::deleteEntry);
    for (const auto &[button, panel] : {std::pair(cmdEditI, IssueEntries), {cmdEditC, ConsumptionEntries}})
        connect(button, &TarskButton::clicked, this, [this, panel] {
            modTooltips::HideTooltip(); // it may point to a button that goes
            // If the user keeps what was typed, the panel stays. A click on the button of the open
            // panel leads back to Often.
            if (mayDropTyped())
                showPanel(m_panel == panel ? Often : panel);
        });

    connect(cmbConsumptions, &ui::Widget::clicked, this, [this] {
        // Filling by code and choosing the current type again both need no reload.
        if (BolFilling || cmbConsumptions->text() == m_type.Id)
            return;
        // Remembers the user's own choice, apart from m_type, which fillTypes may also change.
        // ShowIt returns to it after a change of machine.
        m_chosenType = cmbConsumptions->text();
        // m_type still holds the former type until this call, so it has to precede the reload.
        takeType();
        reload();
        selectFirstOpenIssue();
    });
    connect(cmbId_Pers, &ui::Widget::clicked, this, [this] {
        if (!BolFilling)
            reload();
    });

    connectEntry();
    connectIssue();
    connect(txtCIssuesId, &ui::TextBox::changed, this, &frmTimeCons::showCode);
    connect(this, &ui::Form::activated, this, &frmTimeCons::showBalloons);
    connect(this, &ui::Form::loaded, this, [this] {
        showCode();
        showPanel(Often);
    });
}

void frmTimeCons::showBalloons() {
    if (modTooltips::TooltipsOff())
        return;
    modTooltips::BindTooltipControls(this);
    // The key of each balloon is "tINI" and the control's name, as in "tINIcmdSearch".
    for (const char *control :
         {"cmbConsumptions", "cmbId_Pers", "cmdSearch", "cmdEditC", "cmdIns1Cons", "cmdRefresh",
          "txtCIssuesId", "cmdCIssues", "cmdEditI", "cmdNewIssue", "cmdJustIssue", "cmdDivide"})
        modTooltips::FindFormTooltip(this, u"tINI"_s + QLatin1StringView(control), u"ConsWindow.html"_s);
    modTooltips::ResumeTooltips(this);
}

// --- Opening

bool frmTimeCons::ShowIt(const ShowRequest &request) {
    const ui::WaitCursor wait(this);
    const auto opened = open(request);
    if (!opened)
        return false;
    // What belongs to the former machine or period is cleared before the new lists are filled.
    if (opened->isOutOfDate) {
        emptyList();
        setUpLists();
    }
    fillPersons();
    // Kept because fillTypes replaces m_type; the comparison below needs the old id.
    const QString former = m_type.Id;
    const bool isPage = request.ignoreHistory; // it goes on with the same
    // On another machine the user's last choice is wanted, otherwise the type shown so far. When
    // paging, that type stays and unexplained issues don't draw the selection away.
    fillTypes(opened->otherMachine && !isPage ? m_chosenType : former, !isPage);
    showPanel(Often);
    if (request.show)
        openFrom(request.returnTo, request.ignoreHistory);
    // Reads again only when the data is out of date or another type got selected.
    if (opened->isOutOfDate || m_type.Id != former) {
        reload();
        selectFirstOpenIssue();
    }
    return true;
}

// A link leads to its record whatever was shown before.
void frmTimeCons::prepareFor(const QString &id) {
    // Kept for the next fillTypes, which uses it once and empties it.
    m_wantedType = modMain::GetFieldValueById(id, tableCode(), u"Id"_s, u"Id_CoTy"_s);
    const ScopedValue filling(BolFilling, true);
    // Index 0 is "All", so the filter on a person can't hide the linked record. The flag keeps
    // this from causing a reload.
    cmbId_Pers->setListIndex(0);
}

void frmTimeCons::fillPersons() {
    const ScopedValue filling(BolFilling, true);
    // Stores the present user and compares with the previous one in a single step. After a change
    // of user the former choice is dropped.
    const bool isSameUser = std::exchange(m_user, program().person.Id) == program().person.Id;
    const QString former = isSameUser ? chosenPerson() : QString(); // what is entered is booked for that one
    cmbId_Pers->clear();
    // Must stay the first item: chosenPerson takes index 0 as no particular person.
    cmbId_Pers->addItem(VarnekLan::TranslateText(u"All"_s));
    cmbId_Pers->addItems(CurrentPerson().LoadId());
    cmbId_Pers->setListIndex(0);
    VarnekUti::SelectListItem(former, cmbId_Pers, true);
}

// Of the machine, whatever it makes now, and what was booked there.
void frmTimeCons::fillTypes(const QString &former, bool showsUnexplained) {
    const ScopedValue filling(BolFilling, true);
    const QString owner = StrId_Process + u'-';
    QStringList types = ConsTypeSet::RelatedTo({{u"CoMp"_s, owner}, {u"CoM1"_s, owner}, {u"CoM2"_s, owner}});
    QStringList booked;
    QStringList unexplained;
    try {
        constexpr int day = 24 * 3600; // the shift may just have begun
        // Looks back one day before the start of the period: for a shift from 06:00, bookings
        // count from 06:00 the day before.
        booked = ConsumptionSet::LoadTypes({.machine = StrId_Process,
                                            .from = VarnekUtiCommon::StampAfter(StrDateTime, -day),
                                            .to = StrDateTimeLimit,
                                            .withHistory = true});
        // Issues are taken from the period itself, without the extra day. Their types count as
        // booked, and pending ones are also noted as unexplained.
        for (const tstc &issue : tstc::LoadByPeriod(StrId_Process, StrDateTime, StrDateTimeLimit)) {
            booked << issue.Id_CoTy;
            if (issue.isPending())
                unexplained << issue.Id_CoTy;
        }
    } catch (const RunTimeError &) {
        booked.clear(); // reading the entries tells it
    }
    ConsTypeSet::LeaveOutCosts(booked);
    // Added after the costs have been left out, so a link can still lead to such a type. The
    // exchange empties m_wantedType, so the wish holds for one filling only.
    QString wanted = std::exchange(m_wantedType, {});
    if (!wanted.isEmpty())
        booked << wanted;
    // Types that were booked but aren't assigned to the machine go to the end, each once.
    for (const QString &type : std::as_const(booked)) {
        if (!types.contains(type))
            types << type;
    }
    cmbConsumptions->clear();
    // Finds the first type in the list's order that was also booked. With types A, B, C and booked
    // C, B it is B, at index 1; with none booked, the first item is selected.
    cmbConsumptions->addItems(types);
    // One that is new for the machine may stand before what it has always consumed.
    const auto usual = std::ranges::find_first_of(types, booked);
    if (!types.isEmpty())
        cmbConsumptions->setListIndex(usual == types.end() ? 0 : int(usual - types.begin()));
    // Costs left out above, and types lost when reading failed, may still be in here but have no
    // item to select.
    unexplained.removeIf([&](const QString &type) { return !types.contains(type); });
    // A link goes first. Otherwise the former type stays if it has an unexplained issue itself; if
    // not, the first unexplained type is taken, or the former one when there is none. With former
    // WATER and unexplained GAS, GAS is selected.
    if (wanted.isEmpty())
        wanted = showsUnexplained && !unexplained.contains(former) ? unexplained.value(0, former) : former;
    VarnekUti::SelectListItem(wanted, cmbConsumptions, true);
    // Called directly, because the handler of the combo box does nothing while BolFilling is set.
    takeType();
}

void frmTimeCons::takeType() {
    m_type = ConsTypeSet::LoadById(cmbConsumptions->text());
    // Keeps m_type.Id equal to the text in the combo box whatever was loaded, as the handler
    // compares the two to notice a change.
    m_type.Id = cmbConsumptions->text();
    lblUnit->setCaption(m_type.Id_Unit);
    // An empty list after a failed query doesn't prove that there are no consumptions, so the text
    // is left empty then.
    const bool isUndefined = m_type.Id.isEmpty() && wasAnswered();
    mshCons->setEmptyText(isUndefined ? VarnekLan::TranslateText(u"NoConsumptions"_s) : QString());
    // Depends on m_type.Id, so it comes after the type has been set.
    enableCommands();
}

QString frmTimeCons::chosenPerson() const {
    // Empty stands for everybody: "All" at index 0, or no selection.
    return cmbId_Pers->listIndex() > 0 ? cmbId_Pers->text() : QString();
}

void frmTimeCons::showPanel(Panel panel) {
    m_panel = panel;
    m_issue.showAgain();
    m_entry.showAgain();
    // Only without an open consumption, so that the time of an open one isn't replaced.
    if (!m_entry.record())
        showMoment(txtStartTime);
    // The button of the open panel gets the opposite icon, as its next click closes the panel.
    cmdEditI->setIcon(panel == IssueEntries ? IC_Move_First : IC_Move_Last);
    cmdEditC->setIcon(panel == ConsumptionEntries ? IC_Move_First : IC_Move_Last);
    const auto show = [](std::initializer_list<ui::Widget *> controls, bool isShown) {
        for (ui::Widget *control : controls)
            control->setVisible(isShown);
    };
    show({cmdJustIssue, cmdNewIssue, cmdDivide, cmdIns1Cons}, panel == Often);
    show({lblCIssues, txtCIssuesId, cmdCIssues, lblTimeFrom, txtTimeFrom, lblTimeTo, txtTimeTo},
         panel == IssueEntries);
    show({lblStartTime, txtStartTime, lblQt, txtQtCons, lblUnit}, panel == ConsumptionEntries);
    // Shared by both entry panels, hence hidden only in Often.
    show({cmdInsert, cmdModify, cmdDelete}, panel != Often);
}

// Without the right, or anything that could be consumed, they would do nothing.
void frmTimeCons::enableCommands() {
    const bool hasType = !m_type.Id.isEmpty();
    const bool mayChange = hasType && CurrentPerson().HasRole(Pers::Supervisor);
    // Inserting needs no special right and isn't bound to the current period, unlike the two quick
    // commands below.
    cmdInsert->setEnabled(hasType);
    // Changing, dividing, justifying or deleting what is there takes the supervisor's role.
    for (TarskButton *button : {cmdJustIssue, cmdDivide, cmdModify, cmdDelete})
        button->setEnabled(mayChange);
    // These record something happening now, so they are off while another period is shown.
    for (TarskButton *button : {cmdNewIssue, cmdIns1Cons})
        button->setEnabled(hasType && BolCurrentPeriod);
}

void frmTimeCons::showMessages() {
    // Nothing happens without an entry to attach messages to.
    const auto entry = m_entry.needed();
    if (!entry)
        return;
    // The responsible person is looked up for the entry's own date, not for today. The function
    // passed along reloads the lists when it is called.
    modMain::ShowLinkedRegisters(modMain::LikePattern(entry->Link),
                                 {u"TsCo"_s, entry->Id, entry->GetDate(),
                                  modMain::GetMachineResponsible(StrId_Process, entry->GetDate()),
                                  StrId_Process, [this](const QString &) { reload(); }},
                                 this, cmdNewLink);
}
