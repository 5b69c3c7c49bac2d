/*
 * Edits the list of time usages, the states that a machine's time is booked to, on an entry area
 * with two pages. The constructor makes the widgets, binds them to the fields and then connects
 * them, in that order. When a state is shown, its descriptions are copied to be edited apart from
 * the other entries, and reserved states are locked except for their descriptions. Each type has a
 * state that stands for it, and this mark is kept consistent over the whole list. Storing moves or
 * removes what belongs to a state and then renews the planned calendar.
 */
#include "config/frmConfTimeUsages.h"
#include "app/choices.h"
#include "app/frmEnterNumber.h"
#include "app/linkMenus.h"
#include "app/recordLinks.h"
#include "app/screens.h"
#include "config/frmConfExcep.h"
#include "config/machineStandards.h"
#include "core/common/Pieces.h"
#include "core/ui/gridBars.h"
#include "data/belongings.h"
#include "data/machine/plannedCalendar.h"

using namespace Qt::StringLiterals;

namespace {

const modGUI_Uti::NumberedTexts classes{u"TUClass_"_s, 0, 19};

// The code is padded to three digits for the key: 3 asks for cmbBlocks003.
QString blocksText(int code) {
    return VarnekLan::TranslateText(u"cmbBlocks%1"_s.arg(code, 3, 10, QChar(u'0')));
}
QString startText(int code) {
    static const QStringList keys{u"TUWork_None"_s, u"TUWork_Start"_s, u"TUWork_End"_s};
    // A code past the last key gives an empty text instead of reading beyond the list.
    return code < keys.size() ? VarnekLan::TranslateText(keys[code]) : QString();
}
// What says nothing stays empty in the list.
QString unless0(int code, QString (*text)(int)) {
    return code == 0 ? QString() : text(code);
}
// Stored without a colon: 0630 is shown as 06:30.
QString timeText(const Tius &state) {
    return state.ScheTime.isEmpty() ? QString() : state.ScheTime.left(2) + u':' + state.ScheTime.mid(2);
}
QString classText(const Tius &state) {
    // The key has two digits, so class 7 asks for TUClass_07. Class 0 says nothing and stays
    // empty.
    return state.TUClass == 0
               ? QString()
               : VarnekLan::TranslateText(classes.prefix + u"%1"_s.arg(state.TUClass, 2, 10, QChar(u'0')));
}
QString described(const Tius &state) {
    // The list shows descriptions in the language of the current person, while the entry can
    // switch between languages.
    return state.DescByLang(program().person.Lang);
}

int colourOf(const Tius &state) {
    // Titles have no colour of a type and give -1, the same value that applyType passes for an
    // unknown state.
    return state.TUType < Tius::Title ? modCommon::PresentColor(modCommon::TimeUseTypeColorRole(state.TUType))
                                      : -1;
}

} // namespace

frmConfTimeUsages::frmConfTimeUsages()
    : ConfigurationOf(
          u"frmConfTimeUsages"_s,
          {.record = "ETIUS",
           .columns = {"grtTimeUsages2",
                       {{"0NL", &Tius::Order},
                        {"4AL", &Tius::Level},
                        {"4AL", &Tius::Id},
                        {"30AL", &described, &colourOf},
                        {"5NR",
                         [](const Tius &state) {
                             return state.MaxTime ? QString::number(state.MaxTime) : QString();
                         }},
                        {"10AL",
                         [](const Tius &state) {
                             return state.TUType == Tius::Title ? QString() : state.TUTypeText();
                         }},
                        {"4AL", &Tius::Id_TUNext},
                        {"5NR",
                         [](const Tius &state) {
                             return state.ActPct != 0 ? VarnekUtiCommon::FieldToText(state.ActPct)
                                                      : QString();
                         }},
                        {"15AL", &Tius::Url},
                        {"8AL", [](const Tius &state) { return unless0(state.pStart, &startText); }},
                        {"8AL", [](const Tius &state) { return standards::daysText(state.WDays); }},
                        {"5AL", &timeText},
                        {"8AL", [](const Tius &state) { return unless0(state.Blocks, &blocksText); }},
                        {"2AL", &Tius::TypeDef, &asTick},
                        {"8AL", &classText},
                        {"2AL", &Tius::ReqCom, &asTick},
                        {"2AL", &Tius::ReqRes, &asTick}}},
           .isTitle = [](const Tius &state) { return state.TUType == Tius::Title; }}) {
    // This has to come first: binding and connecting need the widgets it makes, and showPage needs
    // the page lists and the button.
    describe();
    bindEntries();
    connectEntries();
    showPage(FirstPage);
}

void frmConfTimeUsages::describe() {
    using namespace layout;
    // Two groups of entries share one place, and showPage decides which of them is seen.
    const auto pages = [](Item first, Item second) { return layers({std::move(first), std::move(second)}); };
    const auto measured = [](Item entry, Item unit) {
        return row({entry.width(stretch), unit.width(40)}).spacing(4);
    };
    const auto icon = [](TarskButton *&made, const char *name, int icon) {
        return button(made, name, icon, 44).key({}).tip(QString::fromLatin1(name));
    };
    // Code and level stay while the pages turn.
    const Item description = row({combo(cmbLang, "cmbLang", 76), text(txtDescription, "txtDescription"),
                                  icon(cmdSelect, "cmdSelect", IC_Search)});
    const Item links = row({text(txtURL, "txtURL"), icon(cmdSel, "cmdSel", IC_Search_Doc),
                            icon(cmdURL, "cmdURL", IC_Link).disabled()});
    const Item first = row(
        {field(label(lblDesc, "lblDesc"), description), field(label(lblURL, "lblURL"), links).width(304)});
    const Item type = row({
        field(label(lblType, "lblType"), combo(cmbTUType, "cmbTUType")),
        field(label(lblMaxTime, "lblMaxTime"), measured(text(txtMaxTime, "txtMaxTime"), label(lblM, "lblM")))
            .width(140),
        field(label(lblSigte, "lblSigte"), combo(cmbTUNext, "cmbTUNext")).width(216),
        field(label(lblActPct, "lblActPct"), measured(text(txtActPct, "txtActPct"), label(lblPct, "lblPct")))
            .width(112),
    });
    const Item required = row({
        field(label(lblBlocks, "lblBlocks"), combo(cmbBlocks, "cmbBlocks")).width(200),
        unlabelled(check(chkReqCom, "chkReqCom")),
        unlabelled(check(chkReqRes, "chkReqRes")),
    });
    const Item second = row({
        field(label(lblTUClass, "lblTUClass"), combo(cmbTUClass, "cmbTUClass")).width(304),
        unlabelled(check(chkTypeDef, "chkTypeDef")),
    });
    const Item days = row({array(0, standards::daysOfWeek - 1,
                                 [&](int day) { return check(chkWdays, day, "chkWdays").key({}); })});
    const Item schedule = row({field(label(lblSchedule, "lblSchedule"), days),
                               field(label(lblTime, "lblTime"), text(txtScheTime, "txtScheTime")).width(96)});
    const Item work = field(label(lblPStart, "lblPStart"), combo(cmbPStart, "cmbPStart")).width(304);
    buildFrame({
        .title = u"TIUS"_s,
        .helpPage = u"conftimeusages.html"_s,
        .records = records("mshTimeUsages"),
        .entries = {row({field(label(lblCod, "lblCod"), text(txtId, "txtId")).width(88),
                         field(label(lblLevel, "lblLevel"), text(txtLevel, "txtLevel")).width(64),
                         pages(first, second)}),
                    pages(type, schedule), pages(required, work)},
        .pageButton = {button(cmdMore, "cmdMore", IC_Move_Last).key(u"cmdMoreTU"_s).width(104)},
        .others = {more(cmdExceptions, "cmdExceptions", IC_Sche_Periods),
                   more(cmdCalendarTSShow, "cmdCalendarTSShow", IC_Calendar)},
        .hasOrder = true,
    });
    // Labels and units belong in these lists as well, since showPage switches each widget
    // separately. One that is left out would stay visible on both pages.
    m_pages[FirstPage] = {lblDesc,   cmbLang,   txtDescription, cmdSelect, lblURL,     txtURL,
                          cmdSel,    cmdURL,    lblType,        cmbTUType, lblMaxTime, txtMaxTime,
                          lblM,      lblSigte,  cmbTUNext,      lblActPct, txtActPct,  lblPct,
                          lblBlocks, cmbBlocks, chkReqCom,      chkReqRes};
    m_pages[SecondPage] = {lblTUClass, cmbTUClass,  chkTypeDef, lblSchedule,
                           lblTime,    txtScheTime, lblPStart,  cmbPStart};
    // The boxes of the days are made as an array and are added one by one.
    for (ui::CheckBox *day : chkWdays)
        m_pages[SecondPage] << day;
    cdi1 = new ui::FileDialog(this);
    cdi1->setName(u"cdi1"_s);
}

void frmConfTimeUsages::bindEntries() {
    // Levels run from 1 to 3.
    constexpr int deepest = 3;
    txtId->setMaxLength(4);
    txtMaxTime->setMaxLength(4);
    // The class has two converters of its own: its position is found from the code, and the code
    // is read back from the chosen text instead of from the position.
    m_entries.text(txtId, &Tius::Id, "Code", {.mandatory = true, .isId = true})
        .number(txtLevel, &Tius::Level, "Level", {.mandatory = true, .min = 1, .max = deepest})
        .choice(cmbTUType, &Tius::TUType)
        .number(txtMaxTime, &Tius::MaxTime, "TimeMax", {.mandatory = true, .min = 0, .max = 9999})
        .code(cmbTUNext, &Tius::Id_TUNext)
        .number(txtActPct, &Tius::ActPct, "ActPctDesc", {.mandatory = true})
        .text(txtURL, &Tius::Url, "lblURL", {.type = VarnekUtiCommon::PairListValue})
        .choice(cmbBlocks, &Tius::Blocks)
        .check(chkReqCom, &Tius::ReqCom)
        .check(chkReqRes, &Tius::ReqRes)
        .choice(
            cmbTUClass, &Tius::TUClass,
            [](int code) { return modGUI_Uti::NumberedTextPosition(code, classes); },
            [this](int) { return modGUI_Uti::NumberedTextCode(cmbTUClass->text(), classes); })
        .check(chkTypeDef, &Tius::TypeDef)
        .time(txtScheTime, &Tius::ScheTime, "FromHour")
        .choice(cmbPStart, &Tius::pStart);
    // Each day is one bit of the same field: days 0 and 2 together give 1 + 4 = 5.
    for (int day = 0; day < standards::daysOfWeek; ++day)
        m_entries.bit(chkWdays(day), &Tius::WDays, day);
    // An entry that needs attention may be on the hidden page, so its page is turned up first.
    // Code and level are in neither list and leave the page as it is.
    m_entries.reveal = [this](ui::Widget *entry) {
        for (const Page page : {FirstPage, SecondPage}) {
            if (m_pages[page].contains(entry))
                showPage(page);
        }
    };
}

void frmConfTimeUsages::connectEntries() {
    // The text box shows one language at a time, while m_descriptions holds them all.
    connectDescription(txtDescription, cmbLang, m_descriptions);
    // The type and the next state both show colours, so either choice has them worked out again.
    for (ui::ComboBox *colored : {cmbTUType, cmbTUNext})
        connect(colored, &ui::Widget::clicked, this, &frmConfTimeUsages::applyType);
    // Links are pairs of name and target, so without an equals sign there is nothing to open.
    connect(txtURL, &ui::TextBox::changed, this,
            [this] { cmdURL->setEnabled(txtURL->text().contains(u'=')); });
    connect(cmbTUClass, &ui::Widget::clicked, this,
            [this] { cmbTUClass->setToolTipText(cmbTUClass->text()); });
    // The icon itself remembers the page: showPage sets it, and here it tells which page comes
    // next.
    connect(cmdMore, &TarskButton::clicked, this,
            [this] { showPage(cmdMore->icon() == IC_Move_Last ? SecondPage : FirstPage); });
    connect(cmdSelect, &TarskButton::clicked, this, &frmConfTimeUsages::search);
    connect(cmdSel, &TarskButton::clicked, this, [this] { modMain::SelectDocumentURL(txtURL, cdi1); });
    connect(cmdURL, &TarskButton::clicked, this,
            [this] { modMain::ShowURLs(txtURL->text(), {.record = txtId->text()}, cmdURL); });
    connect(cmdExceptions, &TarskButton::clicked, this, &frmConfTimeUsages::openExceptions);
    connect(cmdCalendarTSShow, &TarskButton::clicked, this, &frmConfTimeUsages::openCalendar);
}

// --- Opening

QList<Renamable<Tius>> frmConfTimeUsages::readAll() {
    const auto fill = [](ui::ComboBox *list, const QStringList &texts) {
        list->clear();
        list->addItems(texts);
    };
    // Filling the lists changes their selection. The flag marks this as no user's input and is put
    // back when the method ends, on whatever way.
    const ScopedValue filling(m_isFilling, true);
    modGUI_Uti::FillLanguageCombo(cmbLang);
    // The texts are filled in order of their codes, so that the position in the list can serve as
    // the type; applyType reads it that way.
    fill(cmbTUType, VarnekUti::textsOfCodes(&Tius::TimeUsageDecodeType));
    fill(cmbBlocks, VarnekUti::textsOfCodes(&blocksText));
    fill(cmbPStart, VarnekUti::textsOfCodes(&startText));
    modGUI_Uti::FillNumberedTextList(cmbTUClass, classes);
    for (ui::CheckBox *day : chkWdays)
        day->setCaption(standards::dayName(day->index()));
    const QList<State> states = ConfigurationOf::readAll();
    // The choice of the next state comes from the states just read. Later, choose fills it again
    // from the current list.
    standards::fillNextTimeUsages(cmbTUNext, {states.begin(), states.end()});
    return states;
}

// Those that stand for all of their type: the program itself uses them.
QList<Renamable<Tius>> frmConfTimeUsages::firstRecords() const {
    QList<State> states;
    // One state for each type below Title, with the type as the source of its code, order and
    // description. Type 2 would get order 3.
    for (int type = Tius::Production; type < Tius::Title; ++type) {
        State state;
        state.Id = modCommon::StateCodeToText(type);
        state.Order = qint16(type + 1);
        state.Level = 1;
        state.TUType = quint8(type);
        // Each is the only state of its type here and so stands for it, which is also what
        // adjustOthers expects of a reserved one.
        state.TypeDef = 1;
        state.pStart = type == Tius::Production ? 1 : 0;
        state.ActPct = 100;
        // The description in the person's language has to be there before the other languages are
        // filled from it.
        state.setDescription(program().person.Lang, Tius::TimeUsageDecodeType(type));
        state.fillOthers(program().person.Lang);
        states << state;
    }
    return states;
}

// --- One time usage

Renamable<Tius> frmConfTimeUsages::newRecord() const {
    State state;
    state.TUType = Tius::NoType; // nothing is chosen
    return state;
}

void frmConfTimeUsages::entriesShown() {
    // A negative row means a new entry that isn't in the list yet.
    const State shown = m_shownRow < 0 ? newRecord() : list()[m_shownRow];
    // A working copy: typing changes this one, and isEdited compares it with the record.
    m_descriptions = shown;
    showDescription(txtDescription, cmbLang, m_descriptions);
    // A new entry starts with an empty level instead of the number in the blank record, so that it
    // must be typed.
    if (m_shownRow < 0)
        txtLevel->setText({});
    // Others rely on the reserved ones: only what they are called may change.
    m_isReserved = Tius::isReserved(shown.Id);
    for (ui::Widget *entry : std::initializer_list<ui::Widget *>{txtId, txtLevel, txtMaxTime, txtActPct,
                                                                 txtURL, cmdSel, txtScheTime, cmbTUType,
                                                                 cmbTUNext, cmbPStart, cmbBlocks, cmbTUClass})
        entry->setEnabled(!m_isReserved);
    for (ui::CheckBox *day : chkWdays)
        day->setEnabled(!m_isReserved);
    // Comes last, as it depends on the type now shown and on the reserved flag, and sets the boxes
    // that were left out above.
    applyType();
}

bool frmConfTimeUsages::isEdited() const {
    // The descriptions are compared here because they are edited outside the bound entries.
    const State shown = m_shownRow < 0 ? newRecord() : list()[m_shownRow];
    if (!record::isSame<Descriptions>(m_descriptions, shown))
        return true;
    // In a new entry the emptied level already differs from the blank record. While code and level
    // are both empty it therefore counts as untouched, even if a type was chosen.
    return ConfigurationOf::isEdited() &&
           !(m_shownRow < 0 && txtLevel->text().isEmpty() && txtId->text().isEmpty());
}

// A title is no state; and the entries show the colours of their types.
void frmConfTimeUsages::applyType() {
    // The position in the list is the type's code.
    const bool isTitle = cmbTUType->listIndex() >= Tius::Title;
    for (ui::CheckBox *box : {chkTypeDef, chkReqCom, chkReqRes}) {
        box->setEnabled(!isTitle && !m_isReserved);
        // A title also loses marks set before, so that it can't stand for a type or require
        // anything.
        if (isTitle)
            box->setValue(ui::CheckClear);
    }
    standards::colorByType(cmbTUType, cmbTUType->listIndex(), cmbBlocks);
    // The entries begin with the code, so ABC-Cleaning gives ABC. With nothing chosen the code is
    // empty, no state is found and the colour is that of -1.
    const QString next = cmbTUNext->text().section(u'-', 0, 0);
    const auto state = std::ranges::find(list(), next, &Tius::Id);
    standards::colorByType(cmbTUNext, state == list().end() ? -1 : state->TUType, cmbBlocks);
}

void frmConfTimeUsages::showPage(Page page) const {
    for (const Page each : {FirstPage, SecondPage}) {
        for (ui::Widget *entry : m_pages[each])
            entry->setVisible(each == page);
    }
    // The button's click handler reads this icon, so it has to change together with the page.
    cmdMore->setIcon(page == FirstPage ? IC_Move_Last : IC_Move_First);
}

void frmConfTimeUsages::choose(int row, Step step) {
    {
        // States may have been added, removed or renamed since the last choice, so the list is
        // filled again before the base class shows the row and looks for its next state. The inner
        // block ends the filling flag before that.
        const ScopedValue filling(m_isFilling, true);
        standards::fillNextTimeUsages(cmbTUNext, {list().begin(), list().end()});
    }
    ConfigurationOf::choose(row, step);
}

// By what stands in the code or in the description.
void frmConfTimeUsages::search() {
    const QString id = txtId->text().trimmed();
    const QString description = txtDescription->text().trimmed();
    // With both entries empty there is nothing to look for.
    if (id.isEmpty() && description.isEmpty())
        return;
    // An empty part must match nothing. Otherwise a search by code alone would stop at the first
    // state, because of its empty description.
    const auto contains = [](const QString &text, const QString &part) {
        return !part.isEmpty() && Pieces::StrIncludesWords(text, false, {part});
    };
    // The first state from the top wins, whether its code or its description matches.
    const auto found = std::ranges::find_if(list(), [&](const Tius &state) {
        return contains(state.Id, id) || contains(described(state), description);
    });
    if (found == list().end()) {
        VarnekLan::ShowMessage(u"RecordNotFound"_s);
        return;
    }
    chooseRow(int(found - list().begin()));
    // Scrolls the found row to the top, as it may lie outside the visible part.
    m_flex->setTopRow(m_flex->row());
    showChosen();
}

// Each type has one state that stands for it: the reserved one, unless another one was chosen.
void frmConfTimeUsages::adjustOthers() {
    for (int i = 0; i < list().size(); ++i) {
        // A copy is changed and put back by its index.
        State reserved = list()[i];
        if (!Tius::isReserved(reserved.Id))
            continue;
        // Only states that aren't reserved are asked, so the outcome doesn't depend on the order
        // in which the reserved ones are set. If an own state is marked for a type, the reserved
        // one of that type gets 0; when that mark goes, it gets 1 again.
        const bool isTaken = std::ranges::any_of(list(), [&](const Tius &other) {
            return other.TypeDef != 0 && other.TUType == reserved.TUType && !Tius::isReserved(other.Id);
        });
        reserved.TypeDef = isTaken ? 0 : 1;
        replace(i, reserved);
    }
}

// --- Saving, and the planned states

bool frmConfTimeUsages::insert(const State &added, QString *reason) {
    // For a new code, the state is inserted first and then takes over what belonged to the stored
    // code.
    return ConfigurationOf::insert(added, reason) &&
           (!added.isRenamed() ||
            belongings::move(belongings::Of::TimeUsage, added.storedId, added.Id, reason));
}

bool frmConfTimeUsages::remove(const State &gone, QString *reason) {
    // What belongs to the state goes first; if that fails, the state stays.
    return belongings::remove(belongings::Of::TimeUsage, gone.Id, reason) &&
           ConfigurationOf::remove(gone, reason);
}

// Machines for which time usages were chosen offer no others.
bool frmConfTimeUsages::storeRecords(QString &reason) {
    // Copied before storing, so that the check below doesn't depend on what counts as a change
    // afterwards.
    const QList<State> added = changes().added;
    if (!ConfigurationOf::storeRecords(reason))
        return false;
    // The machines' choices are looked up only when states were added. If nothing was chosen
    // anywhere, no state is missing and no message comes.
    const QStringList chosen = added.isEmpty() ? QStringList() : standards::chosenTimeUsages();
    QStringList missing;
    for (const State &state : added) {
        // Titles can't be used by a machine and are left out. Codes are compared without regard to
        // capitals.
        if (state.TUType < Tius::Title && !chosen.isEmpty() &&
            !chosen.contains(state.Id, Qt::CaseInsensitive))
            missing << state.Id;
    }
    // This only informs: the states are already stored, and the result stays true.
    if (!missing.isEmpty())
        VarnekLan::ShowMessage(u"TimeUsagesOfNoMachine"_s, missing.join(u", "_s),
                               VarnekLan::TranslateText(u"MEPRelations"_s));
    return true;
}

// The central station plans the fixed times anew.
bool frmConfTimeUsages::store(const Changes &changes, QString &reason) {
    // Unlike the shifts, the calendar is renewed after any successful storing, without comparing
    // what was changed.
    return ConfigurationOf::store(changes, reason) && plannedCalendar::renew(&reason);
}

void frmConfTimeUsages::openExceptions() {
    // Exceptions belong to a stored code, so without a chosen and stored state nothing opens.
    if (const State *state = chosenAndStored())
        the<frmConfExcep>().ShowIt(this, {.kind = frmConfExcep::Opening::TimeUsage,
                                          .owners = {state->Id},
                                          .name = state->Id + u'-' + described(*state)});
}

void frmConfTimeUsages::openCalendar() {
    // Changes are saved first, and the plan isn't shown if that fails or is refused. It starts
    // from now, is read afresh and leads back to this form.
    if (hasChanges() && !save())
        return;
    screens().showShiftPlan({.from = VarnekUtiCommon::GetNowStamp(), .refresh = true, .returnTo = this}, {});
}
