/*
 * Builds the window in which inspections are listed and answered, and connects its controls. The
 * constructor makes the widgets once; a change of view then shows, hides and places these same
 * widgets as a list, as a card between its neighbours, or as a single large card. Tasks are
 * addressed by their row, counted from 1 because row 0 is the title, and this number joins the
 * list, the grid of ticks, the cards and the pictures. What is typed is taken from the entry and
 * stored when it is left or the window closes.
 */
#include "inspections/frmAutoCont.h"

#include "app/frmCalendar.h"
#include "app/frmEnterNumber.h"
#include "controls/button/Balloon.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/PlantChanges.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/FieldFormat.h"
#include "core/ui/checkedRows.h"
#include "core/ui/gridBars.h"
#include "core/ui/grids.h"
#include "core/ui/lists.h"
#include "core/ui/modTooltips.h"
#include "data/machine/Devi.h"
#include "data/people/Pers.h"
#include "platform/ui/secondPress.h"

using namespace Qt::StringLiterals;

// The widgets must exist before their signals can be connected, so describe comes first.
frmAutoCont::frmAutoCont() : Window(u"frmAutoCont"_s) {
    describe();
    connectControls();
    connectGrids();
}

void frmAutoCont::plugIn() {
    // The window is reached through these entries, so callers need not know its class. The entry
    // for CTRL gives back null if ShowIn returns false.
    screens().showInspections = [](const Screens::InspectionsRequest &request) {
        return the<frmAutoCont>().ShowIt(request);
    };
    screens().openRecord[u"CTRL"_s] = {Pers::Inspects,
                                       [](const QString &id, ui::Form *owner, int) -> ui::Form * {
                                           auto &window = the<frmAutoCont>();
                                           return window.ShowIn(id, owner) ? &window : nullptr;
                                       }};
}

void frmAutoCont::describe() {
    using namespace layout;
    constexpr double side = 200; // the answers
    // Buttons and ticks have no label above them; the space of 24 brings them down to the line of
    // the fields that have one.
    const auto beside = [](Item control) { return column({space(24), std::move(control)}).spacing(0); };
    const auto tall = [](Item button) { return button.height(stretch); };

    const Item place = row({
        field(label(lblMach, "lblMach"), combo(cmbMach, "cmbMach")),
        field(label(lblTeam, "lblTeam"), combo(cmbId_Team, "cmbId_Team")).width(128),
        field(label(lblStatus, "lblStatus"), combo(cmbStatus, "cmbStatus")).width(152),
        beside(button(cmdSearch, "cmdSearch", IC_Search)).width(136),
        beside(headerIcons(u"AutoctrlWindow.html"_s)),
    });
    const Item persons = row({
        field(label(lblResp, "lblResp").key(u"lblResponsible"_s), combo(cmbResp, "cmbResp")),
        beside(check(chkNotApproved, "chkNotApproved")).width(160),
    });
    // Shares its place with the row of persons, as both lie in the same layers below. One of the
    // two must be hidden at a time, which showMoreFilters sees to.
    const Item values = row({
        field(label(lblFields, "lblFields").key(u"cmdFields"_s), combo(cmbFields, "cmbFields")),
        field(label(lblFilter, "lblFilter"), text(txtSearch, "txtSearch")),
    });
    const Item filters = row({
        field(label(lblFrom, "lblFrom"), text(txtStart, "txtStart")).width(112),
        field(label(lblTo, "lblTo"), text(txtEnd, "txtEnd")).width(112),
        field(label(lblTType, "lblTType"), combo(cmbTType, "cmbTType")).width(144),
        field(label(lblPeriod, "lblPeriod"), combo(cmbPeriod, "cmbPeriod")).width(176),
        layers({persons, values}).width(stretch),
        beside(button(cmdMore, "cmdMore", IC_Move_Last).key({}).tip(u"cmdMoreTU"_s)).width(44),
    });

    // The horizontal bar belongs to the list, the vertical one to the ticks.
    const Item list =
        row({layers({grid(mshAuto, "mshAuto"), horizontalBar(scrHoriz, "scrHoriz")}).width(stretch),
             column(
                 {layers({grid(mshChkAuto, "mshChkAuto"), verticalBar(scrVert, "scrVert")}).height(stretch),
                  space(barSize)})
                 .spacing(0)
                 .width(side + 16 + barSize)})
            .spacing(0);

    // Pictures and the scheduled time stand on their cards.
    const auto card = [this](int slot, double letters, Item content) {
        return inside(widget(txtDescAndComment, slot, "txtDescAndComment", stretch).letters(letters),
                      std::move(content));
    };
    const auto picture = [this](int slot, double width) {
        return row({space(), widget(picRow, slot, "picRow", width).hidden().height(stretch)}).height(stretch);
    };
    // Their pictures stand below the band.
    const auto neighbour = [&](int slot) {
        return card(slot, 13.5, column({space(28), picture(slot, 112)}).margins(8, 4)).height(112);
    };
    const Item scheduled =
        row({space(), label(lblScheduled, "lblScheduled", 160).height(20),
             text(txtScheduled, "txtScheduled", 128).height(30).letters(13.5, QFont::DemiBold)});
    const Item current =
        card(2, 18, column({Item(scheduled).height(42), picture(2, 248), space(0)}).margins(8, 0));
    // The state from 1 to 3 is the index in chkStatus and also the end of the text's key, such as
    // AutoContSt_2. The cast isn't checked at run time, so chkStatus must hold AnswerBoxes.
    const auto answer = [this](int state, int icon, double size, double letters) {
        return widget(chkStatus, state, "chkStatus", size)
            .key(u"AutoContSt_%1"_s.arg(state))
            .letters(letters, QFont::Medium)
            .with([icon](ui::Widget &made) { static_cast<AnswerBox &>(made).setIcon(icon); });
    };
    const Item cards = row({column({neighbour(1), current, neighbour(3)}),
                            column({answer(1, IC_Check, stretch, 21), answer(2, IC_Comment, 128, 15),
                                    answer(3, IC_Sche_Issues, 128, 15)})
                                .width(side)})
                           .spacing(16);

    const Item results = row({fieldsPanel(m_fields, ArrowsBehind).width(488),
                              widget(txtDescAndComment, 0, "txtDescAndComment").height(stretch)});
    // The space at the right is as wide as the column of answers and the gap before it, so the
    // arrows end where the card ends.
    const Item arrows = row({space(), tall(button(cmdUp, "cmdUp", IC_Up, 64).key({})),
                             tall(button(cmdDown, "cmdDown", IC_Down, 64).key({})), space(side + gap)});
    const Item commands = row({
        tall(button(cmdClose, "cmdClose", IC_Close, 88)),
        tall(button(cmdStart, "cmdStart", IC_Time, 72)),
        tall(button(cmdNewLink, "cmdNewLink", IC_Message, 96)),
        tall(button(cmdURL, "cmdURL", IC_Link, 68)),
        tall(button(cmdViewType, "cmdViewType", IC_Autocontrol, 64).key(u"lblVisType"_s)),
        tall(button(cmdApprove, "cmdApprove", IC_Accept, 100)),
        tall(button(cmdRep, "cmdRep", IC_Reschedule, 104)),
        tall(button(cmdDelete, "cmdDelete", IC_Delete, 76)),
        tall(check(chkMultiselect, "chkMultiselect").key(u"SeveralRows"_s)),
        column({check(chkPrior, "chkPrior", 32), check(chkProc0, "chkProc0", 32)}).spacing(4).width(128),
    });

    // The list and the cards lie over one another, and showView decides which is seen. The layer
    // of cards leaves 68 free at the top and at the bottom, for the row with the machine and for
    // the commands, and its arrows stand at the height of the results.
    build(layers({
        column(
            {place, filters, Item(list).height(stretch), Item(results).height(68), Item(commands).height(68)})
            .spacing(12),
        column({space(68), Item(cards).height(stretch), Item(arrows).height(68), space(68)}).spacing(12),
        at(0, 304, 384, 264, fieldsList(m_fields)),
    }));
    // Each grid gets just one bar. The vertical one moves the ticks, and the list follows through
    // the handlers in connectGrids.
    modGUI_Uti::ConnectGridBars(mshAuto, nullptr, scrHoriz, nullptr);
    modGUI_Uti::ConnectGridBars(mshChkAuto, nullptr, nullptr, scrVert);
    lblScheduled->setAlignment(ui::TextRight);
    for (ui::CheckBox *shown : {chkPrior, chkProc0})
        shown->setLocked(true);
    find<ui::TextBox>(u"txtF"_s)->setFontSize(15);
    ui::addBalloon(this);
}

// Cards have the room of the second row of filters; who answers doesn't filter.
void frmAutoCont::showView(View view) {
    using namespace layout;
    const bool isList = view == ListView;
    const bool isSingle = view == SingleView;
    const QList<ui::Widget *> partsOfList{
        lblFrom,   txtStart,       lblTo,   txtEnd,     lblTType,  cmbTType,  lblPeriod,
        cmbPeriod, lblResp,        cmbResp, lblFields,  cmbFields, lblFilter, txtSearch,
        mshAuto,   chkNotApproved, cmdMore, mshChkAuto, cmdRep,    cmdDelete, chkMultiselect};
    for (ui::Widget *ofList : partsOfList)
        ofList->setVisible(isList);
    // The loop above has shown both rows of filters that share one place, so one of them must be
    // hidden again.
    if (isList)
        showMoreFilters(false);
    const QList<ui::Widget *> partsOfCards{txtDescAndComment(2), chkStatus(1), chkStatus(2), chkStatus(3)};
    for (ui::Widget *ofCards : partsOfCards)
        ofCards->setVisible(!isList);
    // Beside its neighbours a card needs no arrows, since a press on a neighbour steps to it; the
    // single card has none to press.
    for (TarskButton *arrow : {cmdUp, cmdDown})
        arrow->setVisible(isSingle);
    cmdViewType->setIcon(isList ? IC_Autocontrol : isSingle ? IC_Table : IC_Task);

    // The panel of results begins at the same place; the card grows.
    const auto made = [this](const char *name) {
        // Looks up a widget that build has already made and only gives it a new place, so its
        // content and its connections stay.
        return placed(find<ui::Widget>(QString::fromLatin1(name)));
    };
    const Item value = layers(
        {row({made("txtF"), made("cmdAutoincrement").width(44)}).spacing(2), made("cmdF").width(stretch)});
    const Item panel =
        column({row({made("lblFDesc"), made("lblV").width(48)}),
                row({value, made("cmdLeft").width(44), made("cmdRight").width(44)}).spacing(4)})
            .spacing(4);
    const Item current = inside(
        placed(txtDescAndComment(2), stretch),
        column({row({space(), placed(lblScheduled, 160).height(20), placed(txtScheduled, 128).height(30)})
                    .height(42),
                row({space(), placed(picRow(2), isSingle ? 440 : 248).height(stretch)}).height(stretch),
                space(0)})
            .margins(8, 0));
    // The spaces of 112 leave room for the neighbours and must match the height that describe
    // gives them. A single card takes that room for itself.
    const Item cards = isSingle ? column({current}) : column({space(112), current, space(112)});
    const double panelWidth = isList ? 488 : isSingle ? 616 : 760;
    // Repeats the frame of the cards from describe: 68 at the top and the bottom, and 200 at the
    // right for the answers. If one of these changes there, it must change here too, or the card
    // runs into its surroundings.
    arrange(column({space(68), row({cards, space(200)}).spacing(16).height(stretch),
                    row({Item(panel).width(panelWidth), space()}).height(68), space(68)})
                .spacing(12));
}

void frmAutoCont::showMoreFilters(bool more) {
    for (ui::Widget *person : std::initializer_list<ui::Widget *>{lblResp, cmbResp, chkNotApproved})
        person->setVisible(!more);
    for (ui::Widget *value : std::initializer_list<ui::Widget *>{lblFields, cmbFields, lblFilter, txtSearch})
        value->setVisible(more);
    cmdMore->setIcon(more ? IC_Move_First : IC_Move_Last);
}

// --- What the controls do

void frmAutoCont::connectControls() {
    connect(&plantChanges(), &PlantChanges::changed, this, [this](PlantChanges::Kind kind) {
        if (kind == PlantChanges::Inspections)
            readLinks(); // a message about one is gone
    });
    // The handler keeps its own copy of the action, because the one that is passed in ends with
    // this call. The wait cursor lives until the action has returned.
    const auto command = [this](TarskButton *button, const std::function<void()> &action) {
        connect(button, &TarskButton::clicked, this, [this, action] {
            const ui::WaitCursor wait(this);
            action();
        });
    };
    command(cmdSearch, [this] { search(); });
    command(cmdViewType, [this] { nextView(); });
    command(cmdStart, [this] { start(); });
    command(cmdApprove, [this] { changeMarked({.kind = Change::Approve}); });
    command(cmdRep, [this] { reschedule(); });
    command(cmdDelete, [this] { deleteMarked(); });
    command(cmdNewLink, [this] { showMessages(); });
    command(cmdURL, [this] { showLinks(); });
    // At the first task this asks for row 0, and the next command asks for one row beyond the
    // last, so stepTo has to cope with rows that don't exist.
    command(cmdUp, [this] { stepTo(currentRow() - 1); });
    command(cmdDown, [this] { stepTo(currentRow() + 1); });
    command(cmdClose, [this] { closeBoxPressed(); });
    cmdClose->setFocusPolicy(Qt::TabFocus); // a press is no reason to check the value that it discards
    // The visible search text tells which row of filters is shown, so no separate flag has to be
    // kept in step with it.
    connect(cmdMore, &TarskButton::clicked, this, [this] { showMoreFilters(!txtSearch->visible()); });
    connect(cmbStatus, &ui::Widget::clicked, this, &frmAutoCont::paintStatusFilter);

    for (ui::TextBox *day : {txtStart, txtEnd}) {
        connect(day, &ui::Widget::gotFocus, this, [day] { VarnekUti::SelectAllText(day); });
        connect(day, &ui::TextBox::changed, this,
                [day] { FieldFormat::OnChange(*day, VarnekUtiCommon::DateValue); });
        connect(day, &ui::Widget::mouseReleased, this, [day] { modGUI_Uti::PickDateForControl(day); });
    }
    connect(txtSearch, &ui::Widget::gotFocus, this, [this] { VarnekUti::SelectAllText(txtSearch); });
    connect(txtSearch, &ui::Widget::mouseReleased, this, [this] {
        modGUI_Uti::ShowInputKeyboard(txtSearch, {.fieldName = VarnekLan::TranslateText(u"cmdSearch"_s)},
                                      true);
    });

    for (AnswerBox *answer : chkStatus) {
        answer->setFocusPolicy(Qt::TabFocus); // a press leaves the caret where values are typed
        connect(answer, &ui::Widget::clicked, this, [this, answer] { answerPressed(answer->index()); });
    }
    for (TaskCard *card : txtDescAndComment) {
        // Card 1 is the task before and card 3 the one after. Card 2 is the current task and card
        // 0 the text beside the results, so a press on these doesn't step.
        const int step = card->index() == 1 ? -1 : card->index() == 3 ? 1 : 0;
        if (step != 0)
            connect(card, &ui::Widget::clicked, this, [this, step] { stepTo(currentRow() + step); });
    }
    // Slot 2 belongs to the current row: with row 5 chosen, the slots 1 to 3 stand for the rows 4
    // to 6. The row is worked out at the press, not when connecting, as it changes with each step.
    for (ui::PictureBox *picture : picRow)
        connect(picture, &ui::Widget::clicked, this,
                [this, picture] { showFullScreen(currentRow() + picture->index() - 2); });
    // Which picture arrived doesn't matter: the three slots are filled anew for the rows they
    // stand for now, since somebody may have stepped on while it was loading.
    connect(&m_pictures, &PictureLoader::arrived, this, [this](const QString &) {
        for (const int slot : {1, 2, 3})
            ShowTaskImage(slot, currentRow() + slot - 2);
    });

    connect(&m_fields, &FieldsPanel::changed, this, [this] { m_hasTyped = true; });
    // A value belongs to a task, so without a chosen row nothing is taken. While m_isChanging is
    // set, leaving the entry takes nothing either.
    connect(&m_fields, &FieldsPanel::left, this, [this] {
        if (currentRow() > 0 && !m_isChanging)
            takeTypedValue();
    });
    // Speaks up only where the task may be changed but doesn't accept values at present; whoever
    // may not change it at all gets no message.
    connect(find<ui::TextBox>(u"txtF"_s), &ui::Widget::mouseReleased, this, [this] {
        if (currentRow() > 0 && mayChangeAll({currentRow()}) && !mayEnter(listed(currentRow())))
            VarnekLan::ShowMessage(u"AutoCtrlNotSt"_s);
    });
    connect(&m_fields, &FieldsPanel::buttonPressed, this, &frmAutoCont::runFieldButton);
    m_fields.letTitleOpen();
    // The form has to see the keys before the control that has the focus, or keyDown could not
    // keep the arrows from it.
    setKeyPreview(true);
    connect(this, &ui::Widget::keyPressed, this, &frmAutoCont::keyDown);
    connect(this, &ui::Form::resized, this, &frmAutoCont::fitRows);
    connect(this, &ui::Form::activated, this, [this] {
        if (std::exchange(m_scheme, CurrentDevice().Theme) != m_scheme && !m_tasks.isEmpty()) {
            for (int row = 1; row <= m_tasks.size(); ++row)
                showRow(row);
            PaintGrids();
            FillTaskCards();
        }
        showBalloons();
    });
}

// Both grids have the same rows; a press on a tick answers.
void frmAutoCont::connectGrids() {
    // The click doesn't say which keys were held, so the press before it remembers them.
    connect(mshAuto, &ui::Widget::mousePressed, this, [this](int, int shift) { m_shift = shift; });
    connect(mshAuto, &ui::Widget::clicked, this, [this] {
        // Row 0 is the title and can't be chosen. With the tick for several rows set, a press
        // counts as one with the Ctrl key, so that rows can be collected without a keyboard.
        if (const int row = mshAuto->mouseRow(); row > 0 && row < mshAuto->rows())
            SelectTaskRow(row, chkMultiselect->isTicked() ? int(ui::CtrlKey) : m_shift);
    });
    modGUI_Uti::chooseByKeys(mshAuto, [this](int row) { stepTo(row); });
    connect(mshChkAuto, &ui::Widget::clicked, this,
            [this] { tickPressed(mshChkAuto->mouseRow(), mshChkAuto->mouseCol()); });
    // The ticks show the marks of mshAuto as well, so a chosen row looks chosen across both grids.
    for (MarkedGrid *grid : {mshAuto, mshChkAuto})
        grid->showMarks(mshAuto, MarkColumn);
    const auto follow = [this](ui::FlexGrid *moved, ui::FlexGrid *follower) {
        connect(moved, &ui::GridBase::scrolled, this, [this, moved, follower] {
            // Moving the follower makes it report a scroll of its own, which would move the first
            // grid again. The flag, set for the time of the move, ends that circle. Without rows
            // below the title there is nothing to follow.
            if (m_isShowing || moved->topRow() < 1)
                return;
            const ScopedValue showing(m_isShowing, true);
            follower->setTopRow(moved->topRow());
        });
    };
    follow(mshAuto, mshChkAuto);
    follow(mshChkAuto, mshAuto);
    // Bars that come and go move one of them without a word.
    for (ui::FlexGrid *grid : {mshAuto, mshChkAuto})
        connect(
            grid, &ui::GridBase::extentChanged, this,
            [this] {
                // The list then takes over the row that the ticks have really reached, so both
                // agree even if the ticks could not scroll as far. The connection is queued so
                // that this happens after the change of size has been dealt with.
                mshChkAuto->setTopRow(mshAuto->topRow());
                mshAuto->setTopRow(mshChkAuto->topRow());
            },
            Qt::QueuedConnection);
}

// The same on both sides: a finger hits a row, and a row its ticks.
void frmAutoCont::fitRows() {
    for (ui::FlexGrid *grid : {mshAuto, mshChkAuto}) {
        const int letters = QFontMetrics(grid->font()).height();
        // Half a row, but never less than the letters need: with a button 44 high and letters of
        // 18 the title gets 22. A grid without rows has no title whose height could be set.
        const int title = grid->rows() > 0 ? std::max(cmdMore->height() / 2, letters) : 0;
        // The title is lower than this minimum, so its own height is set afterwards.
        grid->setRowHeightMin(cmdMore->height());
        if (title > 0)
            grid->setRowHeight(0, title);
    }
    // Their bar may still come or go.
    const int ticks = mshChkAuto->width() - (scrVert->visible() ? 0 : scrVert->width());
    // The three answers share the width that remains beside the bar, even while the bar is hidden,
    // so the columns don't jump when it appears. Of 200 each gets 66, as the division drops the
    // rest.
    for (int answer = 1; answer < mshChkAuto->cols(); ++answer)
        mshChkAuto->setColWidth(answer, ticks / 3);
    VarnekUti::AutoFitGridColumns(mshAuto, {0, 2}, 0);
}

void frmAutoCont::showBalloons() {
    if (modTooltips::TooltipsOff())
        return;
    modTooltips::BindTooltipControls(this);
    // The text is looked up by the control's name, as in tINIcmdStart, so a control that gets
    // another name needs it here and in the texts too.
    for (const char *control : {"cmbStatus", "cmdSearch", "cmdStart", "cmdApprove", "cmdRep", "cmdDelete",
                                "cmdViewType", "cmdNewLink"})
        modTooltips::FindFormTooltip(this, u"tINI"_s + QLatin1StringView(control), u"AutoctrlWindow.html"_s);
    modTooltips::ResumeTooltips(this);
}

// A result that is right is stored; what is wrong holds nobody here.
void frmAutoCont::keepTypedValue() {
    // First the entry hands over or drops what stands in it, and only then are the values stored;
    // the other way round the last one typed would be missing.
    m_fields.TakeOrForget();
    if (m_hasTyped)
        saveValues();
}

void frmAutoCont::closeBoxPressed() {
    modTooltips::HideTooltip();
    // Must come before goBack, while the fields still belong to the task that they were typed for.
    keepTypedValue();
    m_waiting.clear();
    goBack();
}

// Callipers and scales type into the value, and go on after a break. What is answered changes only when
// somebody presses a value there.
void frmAutoCont::focusFirstEntry() {
    // The row of the task whose values the panel shows, which is below 1 if that task is no longer
    // in the list. Then, as in the list view, the window's usual first entry gets the focus.
    const int row = rowOf(m_fieldsOf);
    if (m_view == ListView || row < 1 || !m_fields.IsFieldsPanelVisible())
        return Window::focusFirstEntry();
    // For an open task the caret goes to the first field without a value. For an answered one the
    // first field is shown, but the form itself takes the focus, so that a connected device can't
    // type over a stored result.
    const bool isAnswered = listed(row).control.IsAnswered();
    m_fields.EnterField(isAnswered ? 0 : m_fields.firstEmptyField());
    if (isAnswered)
        setFocus();
}

// --- Views

static constexpr auto viewOption = "AutocontrolInForm"_L1;
// Indexed by View, so the codes must stand in the order of that enumeration. Their number also
// tells nextView where to begin again: after the last of the three comes the first.
static const QStringList viewCodes{u"0"_s, u"1"_s, u"-"_s};

void frmAutoCont::nextView() {
    changeView(View((m_view + 1) % viewCodes.size()));
    VarnecPDB::PdbSetValue(u"Opti"_s, viewOption, viewCodes[m_view]);
}

void frmAutoCont::changeView(View view) {
    m_view = view;
    // The widgets are placed before a row is selected and the cards are filled, so that both work
    // with the new view.
    showView(view);
    ui::tellContentReplaced();
    // On a card stands one task: an answer there is for no other. Of several, people begin with the first.
    if (currentRow() > 0)
        SelectTaskRow(view == CardView && markedRows().size() > 1 ? 1 : currentRow());
    FillTaskCards();
    // The grids may have been hidden until now, so their rows and columns are fitted once they are
    // shown again.
    if (view == ListView)
        fitRows();
}

// --- Keys

void frmAutoCont::keyDown(int &code, int) {
    FieldFormat::OnKeyDown(activeControl(), code);
    // Null if the focus is on something other than a text box. A text that is wholly selected
    // doesn't count as being written in: with all 4 characters of 12.5 selected, left and right
    // scroll the fields; with only a caret in it they stay with the entry. An empty entry lets
    // them scroll too.
    const auto *entry = dynamic_cast<ui::TextBox *>(activeControl());
    // In an entry that somebody writes in, the arrows move the caret.
    const bool isWriting = entry && entry->selLength() < entry->text().size();
    switch (VarnekUti::KeyCodeToCommand(code)) {
    case VarnekUti::CommandF5: {
        const ui::WaitCursor wait(this);
        search();
        break;
    }
    case VarnekUti::CommandLeft:
        // Returns instead of breaking off, so the code isn't set to zero and the key still reaches
        // the entry.
        if (isWriting || !find<TarskButton>(u"cmdLeft"_s)->visible())
            return;
        m_fields.ScrollFieldsLeft();
        break;
    case VarnekUti::CommandRight:
        if (isWriting || !find<TarskButton>(u"cmdRight"_s)->visible())
            return;
        m_fields.ScrollFieldsRight();
        break;
    case VarnekUti::CommandUp:
        // Without a chosen row, up begins at the last task.
        stepTo(currentRow() < 1 ? int(m_tasks.size()) : currentRow() - 1);
        break;
    case VarnekUti::CommandDown:
        stepTo(currentRow() + 1);
        break;
    case VarnekUti::CommandF1:
        if (headerActions().showHelp)
            headerActions().showHelp(control(u"graHelp"_s)->tag());
        break;
    default:
        return;
    }
    // Reached only by keys that were dealt with here; the zero keeps the active control from
    // acting on them a second time.
    code = 0;
}
