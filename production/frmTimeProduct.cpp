/*
 * Builds the window for recording production, connects its controls, opens it for a machine's
 * shift and leads on to other windows. plugIn offers the entry points. Each opening through ShowIt
 * goes through open, reads the machine's settings and the list again where they are out of date,
 * and passes a ready quantity on to quickInsert. Buttons run their actions with m_isAtWork set,
 * and what the machine makes is followed up after they end. The field state in modFields is shared
 * with other windows, so it is put aside in m_leftFields while the materials are open and taken
 * back later.
 */
#include "production/frmTimeProduct.h"

#include "app/opinions.h"
#include "app/recordLinks.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/checkedRows.h"
#include "core/ui/gridBars.h"
#include "core/ui/grids.h"
#include "core/ui/lists.h"
#include "core/ui/modTooltips.h"
#include "data/machine/Macs.h"
#include "data/people/Pers.h"
#include "data/people/Tste.h"
#include "data/people/responsible.h"
#include "data/record/activeProduction.h"
#include "data/recordTexts.h"
#include "scheduling/frmViewSchedule.h"

using namespace Qt::StringLiterals;

namespace {

// Either role is enough. ShowIt asks again at each opening, so the edit button follows the person
// of that moment.
bool mayEdit() {
    return CurrentPerson().HasRole(Pers::EditsProduction) || CurrentPerson().HasRole(Pers::Supervisor);
}

} // namespace

// describe has to come first: the control pointers are null until it has run, and finishLook and
// connectControls use them.
frmTimeProduct::frmTimeProduct() : RecordingWindow(u"frmTimeProduct"_s, ProductionPage) {
    describe();
    finishLook(mshProducts);
    connectControls();
    connectEntries();
}

// Only functions are registered here. The window itself is fetched when one of them is called, not
// at the start of the program.
void frmTimeProduct::plugIn() {
    window(ProductionPage) = []() -> RecordingWindow & { return the<frmTimeProduct>(); };
    screens().showProduction = [](const ShowRequest &request, const std::optional<ReadyQuantity> &ready) {
        return the<frmTimeProduct>().ShowIt(request, ready);
    };
    screens().readyQuantity = [] {
        const auto &window = the<frmTimeProduct>();
        // Entered is asked first and wins if both flags are set. Open means neither: ShowIt clears
        // BolEntered at its beginning and BolCancelled once the window stands.
        return window.EntryWasEntered()     ? Screens::EntryState::Entered
               : window.EntryWasCancelled() ? Screens::EntryState::Cancelled
                                            : Screens::EntryState::Open;
    };
    // The caller gets the window only if ShowIn could show the record, otherwise null.
    screens().openRecord[u"TSPR"_s] = {Pers::RecordsProduction,
                                       [](const QString &id, ui::Form *owner, int) -> ui::Form * {
                                           auto &window = the<frmTimeProduct>();
                                           return window.ShowIn(id, owner) ? &window : nullptr;
                                       }};
}

void frmTimeProduct::describe() {
    using namespace layout;
    const Item often = row({
        button(cmdIns1Prod, "cmdIns1Prod", IC_Check, 320).height(stretch).letters(24),
        button(cmdIns1Scra, "cmdIns1Scra", IC_Delete, 160).height(stretch).letters(18),
        button(cmdIns1Rewo, "cmdIns1Rewo", IC_Refresh, 160).height(stretch).letters(18),
        space(0),
        column({
            button(cmdNextProduct, "cmdNextProduct", IC_Schedule, stretch),
            row({
                    button(cmdProdChange, "cmdProdChange", IC_Sche_Status_Change, stretch).height(stretch),
                    button(cmdPaused, "cmdPaused", IC_Pause, stretch).height(stretch),
                })
                .height(stretch),
        }),
    });

    // A machine has one quantity with its name behind it, or up to three.
    const auto quantity = [this](int box) {
        return text(txtQ, box, "txtQ", 120).letters(15, QFont::DemiBold);
    };
    const Item quantities = row({
        quantity(0),
        layers({row({quantity(1), quantity(2)}), label(lblQa, "lblQa", 44).key({}).letters(12)}),
    });
    const Item product = row({
        text(txtProductId, "txtProductId", 120),
        button(cmdProduct, "cmdProduct", IC_None, stretch).key({}),
    });
    const Item time = layers({
        at(-4, 20, 168, 52, shape(shaSelect, "shaSelect").hidden()), // a ring around the entry
        field(label(lblTime, "lblTime"), text(txtTime, "txtTime")),
    });
    // The item for the time is const, so a copy of it takes the width and the height.
    const Item entries = column({
        row({
            field(label(lblOrder, "lblOrder").key(u"ProductionOrder"_s), text(txtPN, "txtPN")).width(160),
            field(label(lblProductId, "lblProductId").key(u"Product"_s), product),
        }),
        row({
            Item(time).width(160).height(68),
            field(label(lblQuantity, "lblQuantity"), quantities),
            field(label(lblTarg, "lblTarg"), label(lblTarget, "lblTarget", 44).key({}).letters(15)).width(96),
        }),
    });

    // The list of the fields is a second layer at a fixed place. It lies over the strips and takes
    // no room from them.
    build(layers({
        strips(head(lblTeam, "lblTeam", u"resultswindow.html"_s),
               pages(check(chkMultiselect, "chkMultiselect", 184)), list(mshProducts, "mshProducts"),
               layers({often, panel(entries)}),
               tools(button(cmdEditProd, "cmdEditProd", IC_Move_Last, 96),
                     {button(cmdIO, "cmdIO", IC_In_Out, 144)}, fieldsPanel(m_fields).width(304))),
        at(672, 380, 304, 264, fieldsList(m_fields)),
    }));
    tmrFlash = new ui::Timer(this, u"tmrFlash"_s, 500, false);
}

// Nearly all buttons go through command, which adds the wait cursor, the mark that something is at
// work and the follow-up. A button connected without it could have its entries replaced while its
// action still asks the person something.
void frmTimeProduct::connectControls() {
    const auto command = [this](TarskButton *button, const std::function<void()> &action) {
        connect(button, &TarskButton::clicked, this, [this, action] {
            const ui::WaitCursor wait(this);
            {
                // The inner block ends before m_followsLater is looked at, so m_isAtWork has its
                // former value again when followMachine runs. With the mark still set, the entries
                // would have to stay as they are.
                const ScopedValue atWork(m_isAtWork, true);
                action();
            }
            if (m_followsLater)
                followMachine();
        });
    };
    // Beside them stand the fields of the record just made, which only "Modify" saves.
    const auto goingOn = [&](TarskButton *button, const std::function<void()> &action) {
        // The question comes only if something was typed in the fields. If the person wants to
        // keep it, the action doesn't run at all.
        command(button, [this, action] {
            if (!m_fields.hasTyped() || mayDropTyped())
                action();
        });
    };
    goingOn(cmdIns1Prod, [this] { quickInsert(modMain::GoodProduct, false); });
    goingOn(cmdIns1Scra, [this] { quickInsert(modMain::Scrap, false); });
    goingOn(cmdIns1Rewo, [this] { quickInsert(modMain::Rework, false); });
    goingOn(cmdProdChange, [this] { StartProductChange(); });
    goingOn(cmdPaused, [this] { SetPauseState(false); });
    command(cmdNextProduct, [this] { showNextOrders(); });
    command(cmdEditProd, [this] {
        // A record's fields can be typed beside the large buttons, and are saved by "Modify".
        const bool bringsTyped = !m_isEditing && singleRow() > 0 && hasTyped();
        // With one record selected and something typed, the texts go along into the editor. In all
        // other cases they are dropped, after a question if need be, and the entries are filled
        // again before the mode changes. A refusal leaves both the mode and the texts.
        if (!bringsTyped) {
            if (!mayDropTyped())
                return;
            showEntriesAnew();
        }
        SetEditorMode(Toggle);
        followMachine();
    });
    mshProducts->showMarks(mshProducts, MarkColumn);
    command(cmdInsert, [this] { insertFromEntries(); });
    command(cmdModify, [this] { modify(); });
    command(cmdDelete, [this] { deleteSelected(); });
    command(cmdNewLink, [this] { showMessages(); });
    command(cmdIO, [this] { showMaterials(); });
    command(cmdURL, [this] {
        if (singleRow() > 0)
            modMain::ShowRecordLinks(u"Prod"_s, listed(singleRow()).Id_Prod, cmdURL, true);
    });
    command(graRecommendation, [this] {
        const int row = mshProducts->row();
        // Row 0 holds the headings, so without a record the log gets an empty link.
        modMain::ShowLogForLink(this, row < 1 ? QString() : u"TSPR"_s + listed(row).Id);
    });

    connect(chkMultiselect, &ui::Widget::clicked, this, [this] {
        // Only taking the tick away starts anew. Setting it keeps the row that is already selected
        // as the first of several.
        if (!chkMultiselect->isTicked())
            startAnew();
    });
    connect(&m_fields, &FieldsPanel::buttonPressed, this,
            [this] { m_fields.RunFieldButton(StrId_Process, StrDateTime); });
    m_fields.letTitleOpen();
    connect(tmrFlash, &ui::Timer::ticked, this, &frmTimeProduct::flash);
    connect(this, &ui::Form::activated, this, &frmTimeProduct::showBalloons);
    connect(this, &ui::Form::activated, this, &frmTimeProduct::takeFieldsUp);
    connect(&plantChanges(), &PlantChanges::changed, this,
            [this](PlantChanges::Kind kind, const QString &machine, const QString &stamp) {
                const bool isMaking = kind == PlantChanges::Production || kind == PlantChanges::Orders;
                // The window's own records are left out, as are other machines. A hidden window
                // ignores the news, because showEvent follows the machine anyway.
                if (isMaking && machine == StrId_Process && visible() && !isOwn(stamp))
                    followMachine();
            });
    // Nothing tells which machine a missed change was about, so this follows without the
    // conditions above.
    connect(&plantChanges(), &PlantChanges::missed, this, &frmTimeProduct::followMachine);
    connect(this, &ui::Form::loaded, this, [this] {
        paintQuickButtons();
        SetEditorMode(Commands);
    });
}

// Each quantity has a colour of its own; a new scheme has others.
void frmTimeProduct::paintQuickButtons() {
    cmdIns1Rewo->setBackColor(modCommon::PresentColor(modCommon::YELLOW));
    cmdIns1Scra->setBackColor(modCommon::PresentColor(modCommon::RED));
    // From 0 on, the flash colour belongs to this button, and painting it green here would
    // overwrite it.
    if (LngFlashColor < 0)
        cmdIns1Prod->setBackColor(modCommon::PresentColor(modCommon::GREEN));
}

// Back from another window, which had its own.
void frmTimeProduct::takeFieldsUp() {
    // This runs at each activation, and does nothing unless fields were put aside. While the
    // window is hidden they stay in m_leftFields for the next time.
    if (!m_leftFields || !visible())
        return;
    // The exchange empties m_leftFields in the same step, so the state is taken back once. A later
    // activation can't overwrite what has been typed since.
    modFields::fieldsState() = *std::exchange(m_leftFields, {});
    m_fields.RefreshFieldsPanel(StrId_Process);
}

void frmTimeProduct::showEvent(QShowEvent *event) {
    RecordingWindow::showEvent(event);
    followMachine();
    // Back from another window, where an order may have been started. Whoever opens this one reads the list.
    const auto readNews = [this] {
        // A command at work keeps its list and entries, so nothing is read under it.
        if (BolRefreshPending && visible() && !m_isAtWork)
            reload();
    };
    // Queued, so that it runs from the event loop and not inside the show event. A ShowIt that has
    // just shown the window can go on to its own reload first.
    QMetaObject::invokeMethod(this, readNews, Qt::QueuedConnection);
}

void frmTimeProduct::showBalloons() {
    paintQuickButtons();
    if (modTooltips::TooltipsOff())
        return;
    modTooltips::BindTooltipControls(this);
    const QString page = u"resultswindow.html"_s;
    modTooltips::FindFormTooltip(this, u"tINIcmdProdChange"_s, page);
    modTooltips::FindFormTooltip(this, u"tINIcmdNextProduct"_s, u"viewschedule.html"_s);
    modTooltips::FindFormTooltip(this, u"tINIcmdPaused"_s, page);
    modTooltips::FindFormTooltip(this, u"tINIcmdIO"_s, u"IOwindow.html"_s);
    modTooltips::FindFormTooltip(this, u"tINIcmdEditProd"_s, page);
    modTooltips::ResumeTooltips(this);
}

// --- Opening

bool frmTimeProduct::ShowIt(const ShowRequest &request, const std::optional<ReadyQuantity> &ready) {
    const ui::WaitCursor wait(this);
    BolEntered = false;
    // The entry counts as cancelled until the window stands. Both early returns below therefore
    // leave EntryWasCancelled true for the caller.
    BolCancelled = true;
    const auto opened = open(request);
    if (!opened)
        return false;
    try {
        const Pers &person = CurrentPerson();
        cmdIO->setEnabled(person.HasRole(Pers::SeesInputs) || person.HasRole(Pers::SeesOutputs));
        cmdEditProd->setEnabled(mayEdit());
        cmdModify->setEnabled(false);
        cmdDelete->setEnabled(false);
        m_fields.BindFieldsPanel();
        // A list of paused productions isn't that of the shift. It has to be read again even if
        // open found machine and shift unchanged, and the flag must be cleared before
        // applyPauseState.
        const bool showedPaused = std::exchange(m_showsPaused, false);
        const bool isOutOfDate = opened->isOutOfDate || showedPaused;
        applyPauseState();
        if (isOutOfDate) {
            showNews(opened->otherMachine);
            emptyList();
        } else {
            unselectRows();
        }
        ClearQuantities();
        showWhatIsMade();
        EnableProdChangeButton(BolCurrentPeriod);
        // The window is shown with an emptied list before reload fills it, so records of the
        // former machine or shift don't appear under the new one.
        if (request.show)
            openFrom(request.returnTo, request.ignoreHistory);
        if (isOutOfDate)
            reload();
        if (isOutOfDate || ready)
            SetEditorMode(Commands);
        lblQa->setCaption({});
    } catch (const RunTimeError &failure) {
        VarnekLan::ShowMessage(u"79"_s, QString::fromUtf8(failure.what()));
        return false;
    }
    BolCancelled = false;
    // Also assigned when there is none, so a quantity left from an earlier opening can't be taken
    // for this one.
    m_ready = ready;
    if (!ready)
        return true;
    // The kind is the index: 0 gives GoodProduct, 1 Scrap, 2 Rework, and 3 GoodProduct again. It
    // must lie within 0 to 3.
    constexpr std::array kinds{modMain::GoodProduct, modMain::Scrap, modMain::Rework, modMain::GoodProduct};
    SetTimeBox(ready->stamp);
    quickInsert(kinds[size_t(ready->kind)], true);
    // True says that the window has opened, not that the quantity was recorded. The caller learns
    // that from EntryWasEntered and EntryWasCancelled.
    return true;
}

void frmTimeProduct::showNews(bool otherMachine) {
    const ScopedValue filling(BolFilling, true);
    // Quantities that could not be saved belong to the shift shown before, and must not be offered
    // for this one.
    m_notStored.clear();
    if (otherMachine) {
        readSettings();
        chkMultiselect->setValue(ui::CheckClear);
    }
    // Asked for just before the end of the shift, since the end itself may already belong to the
    // next team.
    const QString team =
        Tste::MachineActTeam(StrId_Process, VarnekUtiCommon::StampAfter(StrDateTimeLimit, -1));
    // Team 12 with the description Night gives "12-Night". Without a team nothing is looked up.
    lblTeam->setCaption(
        team.isEmpty() ? QString()
                       : team + u'-' + VarnecPDB::LookupFieldValue(u"Team"_s, u"Id="_s + team, u"Desc"_s));
}

void frmTimeProduct::readSettings() {
    m_calculation = Calcs();
    // The message is for a calculation that isn't there. If the database gave no answer,
    // wasAnswered is false and this message would be wrong.
    if (!m_calculation.GetRecord(m_machine.Id_Calc) && wasAnswered())
        VarnekLan::ShowMessage(u"NeedCalc"_s);
    setUpColumns();
}

// What was typed for something else, and left, is none of it; nor does the time count for the large buttons.
void frmTimeProduct::showEntriesAnew() {
    // singleRow gives -1 both for none and for several, so the second check tells them apart: one
    // record is loaded again, several leave the entries as they are, and none shows what the
    // machine makes.
    if (singleRow() > 0)
        return LoadRowIntoEntry(singleRow());
    if (!selectedRecords().isEmpty())
        return;
    ClearQuantities();
    showWhatIsMade();
}

// Nothing that was typed before, nor of another machine.
void frmTimeProduct::showWhatIsMade() {
    for (ui::TextBox *box : {txtProductId, txtPN})
        box->setText({});
    // Remembered when already empty, so that the texts of before no longer count as typed.
    m_entries.remember();
    StrLastProductId.clear();
    m_making.cancel(); // it may be about another machine
    try {
        // makingThen gives a function, which is called at once. The answer is therefore there
        // before the window goes on, unlike in followMachine, which asks beside it.
        showMaking(makingThen()());
    } catch (const RunTimeError &) { // asked again before anything is recorded
    }
}

// What decides whether a quantity is right is read with each entry: a terminal may show one machine for days.
// Without an answer the entry itself fails. Do the entries still mean what a person has typed there?
bool frmTimeProduct::readRules() {
    // Both records come in one row: the columns of the machine first, then those of its
    // calculation, which are read from columnCount<Mach> on. The order in the SELECT must stay
    // that way.
    const auto rows =
        edb().query(u"SELECT m.*,c.* FROM z9mach m JOIN z9calc c ON c.Id=m.Id_Calc WHERE m.Id="_s +
                    sqlText(StrId_Process));
    Calcs calculation;
    // True as well if there is no answer or no readable row; the former calculation then stays.
    // Otherwise the exchange takes over the new one even if Vars is the same, so changed limits
    // count from now on. Only other variables, such as "A,B" become "B,A", go on below, because a
    // number typed in the first box would then mean something else.
    if (!rows || rows->rowCount() == 0 || !record::readJoined(*rows, 0, 0, m_machine) ||
        !record::readJoined(*rows, 0, int(record::columnCount<Mach>), calculation) ||
        std::exchange(m_calculation, calculation).Vars == calculation.Vars)
        return true;
    // Taken before the columns are set up, which empties the list. After reload, follow finds the
    // same records again.
    const QList<ListedProduction> chosen = selectedRecords();
    setUpColumns(); // empties the list
    reload();
    follow(chosen);
    // The entries are filled anew for the new variables, but what a person has typed stays.
    m_entries.keepTyped([this] { showEntriesAnew(); });
    ShowRecordEditor(m_isEditing);
    return false;
}

bool frmTimeProduct::mayTakeEntries() {
    // To be asked before the entries are used. After a change nothing is recorded, so that the
    // person can look at the entries under their new titles.
    if (readRules())
        return true;
    VarnekLan::ShowMessage(u"ChangedElsewhere"_s);
    return false;
}

// One for each variable of the machine's calculation, as many as there are entries.
void frmTimeProduct::setUpColumns() {
    // "Length, Weight" gives boxes 0 and 1 the tag V, by which isInUse knows them, and the titles
    // "Length,Weight,". Box 2 gets no tag, a column without width and an empty title. Variables
    // beyond the third are left out, and with empty Vars no box is in use.
    const QStringList variables = m_calculation.Vars.split(u',', Qt::SkipEmptyParts);
    QString titles;
    QString forms;
    for (int box = 0; box < quantityBoxes; ++box) {
        txtQ(box)->setTag(box < variables.size() ? u"V"_s : QString());
        forms += box < variables.size() ? u"7NR,"_s : u"0NL,"_s;
        titles += variables.value(box).trimmed() + u',';
    }
    // There are three quantity columns whatever the variables, so the numbers of Column hold:
    // seven columns, then 7 to 9 for the quantities, then the team at 10. A column added here has
    // to be added in Column and in the translated titles too.
    VarnekUti::SetupGridColumns(mshProducts,
                                u"1AL,12AL,25AL,7NR,10AL,20AL,0AC,"_s + forms +
                                    u"3AL,20AL,8AL,12AL,8AL,12AL,0NL,0NL,0NL,0NL,0NL,0NL,0NL,0NL"_s,
                                VarnekLan::TranslateText(u"grtProducts5"_s) + titles +
                                    VarnekLan::TranslateText(u"grtProducts6"_s));
    // The unit replaces the heading of the quantity. Without one the translated title stays.
    if (!m_machine.Id_Unit.isEmpty())
        mshProducts->setCellText(0, QuantityColumn, m_machine.Id_Unit);
}

void frmTimeProduct::commandKey(int command) {
    // In an entry the arrows move the cursor.
    if (dynamic_cast<ui::TextBox *>(activeControl()) || !m_fields.IsFieldsPanelVisible())
        return;
    if (command == VarnekUti::CommandLeft)
        m_fields.ScrollFieldsLeft();
    else if (command == VarnekUti::CommandRight)
        m_fields.ScrollFieldsRight();
}

// --- Other windows

void frmTimeProduct::openInspections() {
    showNewInspections(StrId_Process, this);
}

// The order of a record that somebody has chosen; what was just made leads to what comes next.
void frmTimeProduct::showNextOrders() {
    const bool hasRow = m_hasChosen && mshProducts->row() > 0;
    // The filter is the text of the order entry, not the order of the record, so an order typed
    // over it counts. Without a chosen record the filter is empty and the status is Working.
    the<frmViewSchedule>().ShowIt(
        {.from = StrDateTime,
         .to = StrDateTimeLimit,
         .machine = StrId_Process,
         .refresh = true,
         .status = hasRow ? int(frmViewSchedule::EveryStatus) : int(Scst::Working), // all pending ones
         .filter = hasRow ? txtPN->text() : QString(),
         .search = true,
         .upcoming = true,
         .returnTo = this});
}

void frmTimeProduct::finishOrder(const QString &id) {
    the<frmViewSchedule>().ShowIn(id, this);
}

void frmTimeProduct::showMessages() {
    const int row = mshProducts->row();
    if (row < 1) {
        VarnekLan::ShowMessage(u"SelectInGrid"_s);
        return;
    }
    // A copy, since the function given below uses the record's id later, when the list may have
    // been read again.
    const ListedProduction record = listed(row);
    modMain::ShowLinkedRegisters(
        modMain::LikePattern(record.Link),
        {u"TSPR"_s, record.Id, record.DateTime(),
         modMain::GetMachineResponsible(StrId_Process, record.DateTime()), StrId_Process,
         [this, id = record.Id](const QString &link) {
             // Looked up by id, because the record may stand in another row by now or be gone.
             // Grid row 1 is m_rows[0], hence the minus one.
             if (const int marked = rowOf(id); marked > 0) {
                 m_rows[marked - 1].Link = link;
                 mshProducts->setCellText(marked, LinkColumn, modMain::LikePattern(link));
             }
             repaintRows();
         }},
        this, cmdNewLink);
}

void frmTimeProduct::showMaterials() {
    const int row = singleRow();
    if (row < 1) {
        VarnekLan::ShowMessage(u"NeedRowOnly1"_s);
        return;
    }
    const ListedProduction record = listed(row);
    // Nothing has been changed yet, so an archived record or a wrong field value leaves the window
    // as it was.
    if (RefusesArchived(u"TSPR"_s, record.Id, record.DateTime()) || m_fields.ValidateFieldValue())
        return;
    // Copied before ResetFieldSet, which clears the shared state for the other window.
    const modFields::FieldsState typed = modFields::fieldsState();
    m_fields.ShowFieldsPanel(false);
    m_fields.ResetFieldSet();
    // The reference can be changed only from the last record of the current period. With five
    // records the grid has six rows, and only row 5 qualifies.
    screens().showMaterials({.product = record.Id_Prod,
                             .owner = record.Id,
                             .orderId = record.PN,
                             .machDate = StrId_Process + record.DateTime(),
                             .edit = true,
                             .changeReference = BolCurrentPeriod && row == mshProducts->rows() - 1,
                             .returnTo = this});
    m_leftFields = typed;
    // If the materials have opened, this window isn't visible and the fields wait in m_leftFields
    // until it is activated. If not, they are back at once.
    takeFieldsUp(); // unless the window has opened
}
