/*
 * Builds the window that lists materials, opens it for one of several callers and decides what can
 * be done there. ShowIt turns a request into a caller, an owner and permissions; RefreshWindow
 * then arranges the controls for that caller, has the rows read and looks for the former selection
 * again. EnableCommands depends on EditMode, m_hasRead, ActivePage and the row of the active grid,
 * so these have to be right before it runs. Changed product relations are collected in the lists
 * and stored when accept calls storeRelations. BusyFlag is set while the program itself changes
 * check boxes, so that their click handlers do nothing.
 */
#include "production/frmIO.h"

#include "app/productEntries.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "core/system/RunTimeError.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/FieldFormat.h"
#include "core/ui/Visited.h"
#include "core/ui/colors.h"
#include "core/ui/formSize.h"
#include "core/ui/gridBars.h"
#include "core/ui/lists.h"
#include "data/fields/fieldChanges.h"
#include "data/fields/fieldTexts.h"
#include "data/machine/Mach.h"
#include "data/machine/productStandards.h"
#include "data/order/Prod.h"
#include "data/people/Pers.h"
#include "data/recordChanges.h"
#include "production/frmStock.h"

using namespace Qt::StringLiterals;

// The order matters: connectControls uses the control pointers that describe fills.
frmIO::frmIO() : Window(u"frmIO"_s) {
    describe();
    connectControls();
    connectEntries();
}

// Only the way to the window is registered here; the window itself is fetched when a request
// comes.
void frmIO::plugIn() {
    screens().showMaterials = [](const Screens::MaterialsRequest &request) { the<frmIO>().ShowIt(request); };
}

void frmIO::describe() {
    using namespace layout;
    const Item head =
        row({
                text(txtProductId, "txtProductId", 120),
                label(lblProduct, "lblProduct", stretch).height(44).key({}).letters(13, QFont::DemiBold),
                space(16),
                label(lblPN, "lblPN", 80),
                text(txtPN, "txtPN", 144),
                space(16),
                headerIcons(u"IOwindow.html"_s),
            })
            .height(48);
    const auto tab = [](ui::Label *&label, const char *name) {
        return layout::label(label, name, 176).height(44).letters(11.25, QFont::Medium);
    };
    const Item pages = row({
        tab(lblInputs, "lblInputs"),
        tab(lblOutputs, "lblOutputs"),
        space(),
        check(chkResults, "chkResults", 280).hidden(),
        check(chkGroup, "chkGroup", 128).hidden(),
    });
    // Both pages lie in the same place, each with its own pair of scroll bars (index 0 for inputs,
    // 1 for outputs). ShowPage makes one of them visible.
    const Item records = layers({
        withBars(titledGrid(grtInputs, "grtInputs", grdInputs, "grdInputs"), scrVert, scrHoriz, 0),
        withBars(titledGrid(grtOutputs, "grtOutputs", grdOutputs, "grdOutputs"), scrVert, scrHoriz, 1),
    });

    const Item product = row({
        text(txtProductId2, "txtProductId2", 120),
        label(lblProduct2, "lblProduct2", stretch).height(44).key({}).letters(11.25),
    });
    const Item time = row({text(txtDate, "txtDate"), text(txtTime, "txtTime", 96)});
    const Item entries = column({
        row({
            field(label(lblProductId2, "lblProductId2").key(u"Product"_s), product),
            field(label(lblDateTime, "lblDateTime"), time).width(216),
        }),
        row({
            field(label(lblQuantity, "lblQuantity"), text(txtQT, "txtQT").letters(15, QFont::DemiBold))
                .width(104),
            field(label(lblTarget, "lblTarget"), text(txtTarget, "txtTarget")).width(96),
            column({space(), check(chkKg, "chkKg")}).width(56),
            field(label(lblRef, "lblRef"), text(txtRef, "txtRef")),
            column({space(), check(chkConfirm, "chkConfirm")}).width(128),
            column({space(), check(chkProduce, "chkProduce")}).width(136),
        }),
    });
    const auto command = [](TarskButton *&button, const char *name, int icon) {
        return layout::button(button, name, icon, stretch).height(stretch);
    };
    const Item commands = column({
        row({command(cmdIns, "cmdIns", IC_Insert), command(cmdInsX, "cmdInsX", IC_Copy)}).height(stretch),
        row({command(cmdMod, "cmdMod", IC_Modify), command(cmdDel, "cmdDel", IC_Delete)}).height(stretch),
    });

    // The reference and cancel buttons share one place. ArrangeForCaller shows cancel for product
    // relations and the reference button for everybody else, so they never cover each other.
    const Item tools = row({
        button(cmdAccept, "cmdAccept", IC_Close, 112).height(stretch).key(u"cmdClose"_s),
        space(8),
        layers({
                   button(cmdRefPut, "cmdRefPut", IC_Relations).height(68),
                   button(cmdCancel, "cmdCancel", IC_Close).height(68).hidden(),
               })
            .width(136),
        button(cmdStock, "cmdStock", IC_Stock, 136).height(68).hidden(),
        space(),
        fieldsPanel(m_fields).width(304),
    });

    // The list of fields lies over the column and takes no room from it. Its left edge, 672, is
    // the 656 of the entries plus the spacing of 16.
    build(layers({
        column({
                   head,
                   column({pages, records}).spacing(1), // the page's tab joins its titles
                   row({Item(entries).width(656), commands}).spacing(16).height(144),
                   Item(tools).height(68),
               })
            .spacing(12),
        at(672, 380, 304, 264, fieldsList(m_fields)),
    }));
    // These two name the owner and not the entry, so the Tab key passes them by; a click still
    // reaches them.
    for (ui::TextBox *ofOwner : {txtProductId, txtPN})
        ofOwner->setFocusPolicy(Qt::ClickFocus);
    lblPN->setAlignment(ui::TextRight);
    for (ui::Label *page : {lblInputs, lblOutputs})
        page->setAlignment(ui::TextCentre);
}

void frmIO::connectControls() {
    // The wait cursor lives as long as the action runs, also when the action leaves early.
    const auto command = [this](TarskButton *button, const std::function<void()> &action) {
        connect(button, &TarskButton::clicked, this, [this, action] {
            const ui::WaitCursor wait(this);
            action();
        });
    };
    // For a production record the operator is checked first, and nothing is inserted when that
    // check fails. Modify does the same; other callers skip it.
    command(cmdIns, [this] {
        if (m_caller != ProductionRecord || CheckOperatorIn())
            InsertEntry(false);
    });
    command(cmdInsX, [this] { insertSeveral(); });
    command(cmdMod, [this] {
        if (m_caller != ProductionRecord || CheckOperatorIn())
            MyMod();
    });
    command(cmdDel, [this] { deleteSelected(); });
    command(cmdRefPut, [this] { putReference(); });
    command(cmdStock, [this] { showStock(); });
    command(cmdAccept, [this] { accept(); });
    command(cmdCancel, [this] { cancel(); });

    for (const Page page : pages) {
        connect(page == Inputs ? lblInputs : lblOutputs, &ui::Widget::clicked, this,
                [this, page] { SelectPage(page); });
        // A press beside the rows gives a negative mouse row and must not count as a press on the
        // selected one.
        connect(grid(page), &ui::Widget::clicked, this, [this, page] {
            if (grid(page)->mouseRow() >= 0)
                rowPressed();
        });
        // Only moves by keys are handled here. A press with the mouse already comes through
        // clicked, and handling it twice would end the selection it has just made.
        connect(grid(page), &ui::DrawGrid::rowChanged, this, [this, page] {
            if (!grid(page)->isMovedByKeys())
                return;
            SelectedRow = -1;
            rowPressed();
        });
        connect(grid(page), &ui::DrawGrid::drawCell, this,
                [this, page](ui::Surface &surface, int row, int col, int left, int top, int width, int height,
                             bool selected) {
                    paint(page, surface, row, col, {left, top, width, height}, selected);
                });
    }
    // The ticks are saved before the refresh because ArrangeForCaller sets both boxes from the
    // saved values; without that the click would be undone. The same setting of the boxes is why
    // BusyFlag is asked first, else it could start another refresh.
    const auto refresh = [this] {
        if (BusyFlag)
            return;
        const ui::WaitCursor wait(this);
        SavedGroup = chkGroup->isTicked();
        SavedResults = chkResults->isTicked();
        RefreshWindow();
    };
    connect(chkGroup, &ui::Widget::clicked, this, refresh);
    connect(chkResults, &ui::Widget::clicked, this, refresh);
    connect(chkKg, &ui::Widget::clicked, this, &frmIO::changeUnit);
    connect(&m_fields, &FieldsPanel::buttonPressed, this,
            [this] { m_fields.RunFieldButton(MachineId, VarnekUtiCommon::StampOf(MachDate)); });

    // The window gets the keys before the control with the focus, so the arrows can move the list
    // while somebody stands in an entry.
    setKeyPreview(true);
    connect(this, &ui::Widget::keyPressed, this, &frmIO::keyDown);
}

// --- Opening

void frmIO::ShowIt(const Screens::MaterialsRequest &request) {
    const ui::WaitCursor wait(this);
    // The name of the calling window decides what is offered. A name that is not in this table, or
    // no window to return to, gives OtherWindow, for which RefreshWindow reads no list.
    static const QHash<QString, Caller> callers = {{u"frmTimeProduct"_s, ProductionRecord},
                                                   {u"frmScheduleEdit"_s, OrderEditor},
                                                   {u"frmViewSchedule"_s, OrderViewer},
                                                   {u"frmConfProducts"_s, ProductRelations}};
    m_caller = callers.value(request.returnTo ? request.returnTo->name() : QString(), OtherWindow);
    ParentId = request.owner;
    MachDate = request.machDate;
    // An order that was not stored yet can't own anything.
    EditMode = request.edit && (m_caller == ProductRelations || !ParentId.isEmpty());
    // This is independent of EditMode: the reference of an input may be changeable where the rest
    // can only be looked at.
    RefChangeAllowed = request.changeReference;
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"frmIO"_s)));
    if (!MachDate.isEmpty())
        MachineId = VarnekUtiCommon::WithoutStamp(MachDate);
    // Without a MachDate the machine is not asked about, since MachineId may still be that of an
    // earlier opening.
    InterfaceIgnored = MachDate.isEmpty() || !Mach::IsLinkedWithErp(MachineId);
    // A run-time error in any of these steps is told with its number. The window opens all the
    // same, because openFrom stands behind the catch.
    try {
        txtPN->setText(request.orderId);
        txtProductId->setText(request.product);
        if (Prod product; product.GetRecord(request.product)) {
            lblProduct->setCaption(product.DescByLang(program().person.Lang));
            modMain::SetControlColors(product.ProdType, txtProductId, lblProduct);
        }
        m_fields.BindFieldsPanel();
        m_fields.SetFieldsPanelEnabled(EditMode, true);
        // Entries for a work order start with the present moment, those of other callers with the
        // stamp of the owner.
        SetDateTimeFields(m_caller == OrderEditor ? VarnekUtiCommon::GetNowStamp()
                                                  : VarnekUtiCommon::StampOf(MachDate));
        // The page of the last opening stays when the person may see it. Otherwise outputs are
        // chosen only for somebody who sees outputs but not inputs; whoever sees neither gets the
        // inputs page, with both tabs disabled below. This has to come before RefreshWindow, which
        // works with the selected row of the active page.
        if (ActivePage == NoPage || !maySee(ActivePage))
            ActivePage = maySee(Inputs) || !maySee(Outputs) ? Inputs : Outputs;
        RefreshWindow();
        for (const Page page : pages)
            (page == Inputs ? lblInputs : lblOutputs)->setEnabled(maySee(page));
        ShowPage(ActivePage);
        ClearEntry();
        EnableCommands(EditMode, RefChangeAllowed);
    } catch (const RunTimeError &failure) {
        VarnekLan::ShowMessage(u"79"_s, QString::number(failure.number()) + u'-' + failure.description());
    }
    openFrom(request.returnTo);
}

void frmIO::RefreshWindow() {
    // The chosen material is fetched before the lists are emptied, as its row number means nothing
    // after reading. At the end it is looked for again by what it is; one without an Id is not.
    const auto chosen = listed(selectedRow());
    SelectedRow = -1;
    // Reading starts from the assumption that it succeeds. While this is false, CanEditActivePage
    // refuses every change and storeRelations stores nothing.
    m_hasRead = true;
    m_materials.clear();
    for (const Page page : pages)
        grid(page)->clear();
    ArrangeForCaller();
    if (m_caller == ProductRelations)
        LoadProductRelations();
    else if (m_caller == OrderViewer)
        LoadViewerIO();
    else if (m_caller != OtherWindow)
        LoadParentIO();
    EnableCommands(EditMode, false); // nothing is selected now
    if (chosen && !chosen->Id.isEmpty())
        follow(*chosen);
}

void frmIO::ArrangeForCaller() {
    // Runs at every refresh, not only at opening. The flag is held to the end of the method, since
    // the check boxes set below would otherwise call their handlers.
    const ScopedValue busy(BusyFlag, true);
    const bool isViewer = m_caller == OrderViewer;
    const bool isRelation = m_caller == ProductRelations;
    const auto show = [](bool shown, std::initializer_list<ui::Widget *> controls) {
        for (ui::Widget *control : controls)
            control->setVisible(shown);
    };
    show(!isRelation, {lblDateTime, txtDate, txtTime, chkKg, cmdRefPut, lblPN, txtPN, lblTarget, txtTarget});
    show(isRelation, {cmdCancel});
    show(!isViewer, {cmdIns, cmdMod, cmdDel});
    show(m_caller == ProductionRecord || m_caller == OrderEditor, {cmdInsX});
    // The button appears only where a stock window is registered, which is why showStock calls it
    // without asking again.
    show(m_caller == ProductionRecord && !InterfaceIgnored && screens().showStock, {cmdStock});
    show(isViewer, {chkResults, chkGroup});

    // Two locks work together on the target: here the caller decides, and allowEntries locks the
    // text by rights and state.
    txtTarget->setEnabled(m_caller != ProductionRecord);
    const bool hasFlags = EditMode && (m_caller == OrderEditor || isRelation);
    chkConfirm->setEnabled(hasFlags);
    chkProduce->setEnabled(hasFlags);
    // For relations the enabled state of this button is also the sign of unsaved changes, which
    // mayDropChanges reads. Each refresh takes it back, so whatever changes a listed relation has
    // to enable the button again.
    cmdAccept->setEnabled(!isRelation);
    cmdAccept->setIcon(isRelation ? IC_Accept : IC_Close);
    // The tag is set first because the caption is translated from it.
    cmdAccept->setTag(isRelation ? u"cmdAccept"_s : u"cmdClose"_s);
    cmdAccept->setCaption(VarnekLan::TranslateText(cmdAccept->tag()));

    // They belong to the viewer, which groups only all records of an order.
    chkResults->setValue(int(isViewer && SavedResults));
    chkGroup->setValue(int(isViewer && SavedResults && SavedGroup));
    // Grouping can be chosen only with all records of the order. Unticking the results clears the
    // group box too, and ticking them again starts ungrouped, because SavedGroup is then taken
    // from the cleared box.
    chkGroup->setEnabled(chkResults->isTicked());
    const QString since = isViewer ? orderRecordsSince() : QString();
    chkResults->setCaption(since.isEmpty()
                               ? VarnekLan::TranslateText(u"chkResults"_s)
                               : VarnekLan::GetMessageText(u"OrderRecordsSince"_s,
                                                           VarnekUtiCommon::StampToTimeText(since).left(5)));
}

// --- Pages and rights

bool frmIO::maySee(Page page) const {
    return CurrentPerson().HasRole(page == Inputs ? Pers::SeesInputs : Pers::SeesOutputs);
}

void frmIO::ShowPage(Page page) {
    // These are numbers of colours for PresentColor, not colours themselves.
    constexpr int activeTab = 22, otherTab = 25, tabText = 24;
    // Changes what is visible and nothing else: selection, entries and commands are left to the
    // caller.
    ActivePage = page;
    for (const Page other : pages) {
        const bool isShown = other == page;
        titles(other)->setVisible(isShown);
        grid(other)->setVisible(isShown);
        ui::Label *tab = other == Inputs ? lblInputs : lblOutputs;
        tab->setBackColor(modCommon::PresentColor(isShown ? activeTab : otherTab));
        tab->setForeColor(modCommon::PresentColor(tabText));
    }
}

bool frmIO::CanEditActivePage(bool needsRow) const {
    // EditMode is not part of this answer; those who ask add it. Insert needs no row, while
    // modify, delete and the reference do.
    return m_hasRead && (!needsRow || selectedRow() >= 0) &&
           CurrentPerson().HasRole(ActivePage == Inputs ? Pers::ChangesInputs : Pers::ChangesOutputs);
}

// Whoever can't store them types no quantities.
void frmIO::allowEntries(bool changesRow) {
    // Insert buttons and quantity boxes go by the same answer, so nobody can type a quantity that
    // could not be inserted.
    const bool mayInsert = EditMode && changesRow && CanEditActivePage(false);
    for (TarskButton *command : {cmdIns, cmdInsX})
        command->setEnabled(mayInsert);
    for (ui::TextBox *box : {txtQT, txtTarget})
        box->setLocked(!mayInsert);
}

void frmIO::EnableCommands(bool changesRow, bool changesReference) {
    // The row counts on the active page only. With an output selected, modify and delete may be
    // enabled, but the reference button stays off.
    const bool hasRow = CanEditActivePage(true);
    for (TarskButton *command : {cmdMod, cmdDel})
        command->setEnabled(EditMode && changesRow && hasRow);
    allowEntries(changesRow);
    // The reference stands for an input.
    cmdRefPut->setEnabled(changesReference && hasRow && ActivePage == Inputs);
}

// --- The way out

void frmIO::CloseWindow() {
    const ui::WaitCursor wait(this);
    goBack();
    // The window object is used again at the next opening, so rows and selection must not remain
    // in it. ActivePage is kept on purpose of ShowIt, which starts from it.
    for (const Page page : pages)
        grid(page)->clear();
    m_materials.clear();
    SelectedRow = -1;
    modFields::ClearFieldSetStack();
}

// The close box goes the way of cancel, so it never stores relations.
void frmIO::closeBoxPressed() {
    cancel();
}

void frmIO::accept() {
    // Typed entries are settled first; if they are to be kept, nothing is stored. A failed storing
    // keeps the window open, with the changes still in the lists.
    if (mayDropTyped() && (m_caller != ProductRelations || !EditMode || storeRelations()))
        CloseWindow();
}

void frmIO::cancel() {
    // One of the two questions is asked, never both: that about typed entries goes first, and
    // changed relations are asked about when nothing is typed.
    if (hasTyped() ? mayDropTyped() : mayDropChanges())
        CloseWindow();
}

// Relations are stored when all is done.
bool frmIO::mayDropChanges() const {
    const bool hasChanges = m_caller == ProductRelations && cmdAccept->enabled();
    return !hasChanges || VarnekLan::ShowMessage(u"6"_s) != VarnekLan::No;
}

// False: they could not be stored. Who answers No keeps what was there.
bool frmIO::storeRelations() {
    // Lists that could not be read say nothing about the relations, so nothing is stored from them
    // and the window may close.
    if (!m_hasRead || VarnekLan::ShowMessage(u"7"_s) != VarnekLan::Yes)
        return true;
    const QList<Prpr> relations = listedRelations();
    if (!Prpr::SavePrPr(m_relations, relations)) {
        record::tellRefused(VarnekLan::TranslateText(u"TheRelations"_s).toLower());
        return false;
    }
    // Fields belonged to the relations too. For each one that is no longer listed, its unused
    // field definitions are removed, and only after the relations were stored. A failure here is
    // told but does not stop the closing, as the relations themselves are already saved.
    for (const Prpr &former : std::as_const(m_relations)) {
        if (std::any_of(relations.begin(), relations.end(),
                        [&](const Prpr &relation) { return relation.isOfSame(former); }))
            continue;
        // The owner's key joins both products with the direction: product A with B and an IO of 1
        // gives A-1-B.
        const QString owner =
            QStringList{former.Id_Prod1, QString::number(former.IO), former.Id_Prod2}.join(u'-');
        if (!modFields::DeleteUnusedFieldDefs(owner))
            record::tellRefused(VarnekLan::TranslateText(u"Fields"_s).toLower());
    }
    return true;
}

// --- Keys

void frmIO::keyDown(int &code) {
    FieldFormat::OnKeyDown(activeControl(), code);
    ui::DrawGrid *list = grid(ActivePage);
    // In a text box the left and right arrows belong to the cursor, so the list scrolls sideways
    // only when no text box is active.
    const bool isTyping = dynamic_cast<ui::TextBox *>(activeControl()) != nullptr;
    const VarnekUti::Command command = VarnekUti::KeyCodeToCommand(code);
    const auto select = [&](int row) {
        // Beyond either end nothing happens and the key keeps its code. Otherwise the code becomes
        // 0 below, so that the control with the focus does not act on the same key as well.
        if (row < 0 || row >= list->rows())
            return;
        list->setRow(row);
        list->ensureRowVisible(row);
        SelectedRow = -1; // else the same row again would end its selection
        rowPressed();
        code = 0;
    };
    switch (command) {
    case VarnekUti::CommandF5:
        // Reading again replaces the listed relations, so unsaved changes are asked about first.
        if (mayDropChanges()) {
            const ui::WaitCursor wait(this);
            RefreshWindow();
        }
        break;
    case VarnekUti::CommandLeft:
    case VarnekUti::CommandRight:
        if (!isTyping)
            list->setLeftCol(list->leftCol() + (command == VarnekUti::CommandLeft ? -1 : 1));
        break;
    case VarnekUti::CommandUp:
        // With nothing selected, row() is -1: up starts at the last row, and down at -1 + 1 = 0,
        // the first. In an empty list these give -1 and 0, and select refuses both.
        select(list->row() < 0 ? list->rows() - 1 : list->row() - 1);
        break;
    case VarnekUti::CommandDown:
        select(list->row() + 1);
        break;
    case VarnekUti::CommandF1:
        if (headerActions().showHelp)
            headerActions().showHelp(control(u"graHelp"_s)->tag());
        break;
    default:
        break;
    }
}

// --- Stock

void frmIO::showStock() {
    // Stock is taken for inputs only; on the outputs page the person gets the same message as
    // without a selected row.
    const auto row = ActivePage == Inputs ? listed(selectedRow()) : std::nullopt;
    if (!row) {
        VarnekLan::ShowMessage(u"NeedRowOnly1"_s);
        return;
    }
    // When the stock window closes, the lists are read again, as the movement may have changed
    // there.
    Screens::StockRequest stock{.movement = row->Id,
                                .product = row->Id_Prod,
                                .orderId = txtPN->text(),
                                .target = row->counted(row->Target),
                                .owner = ParentId,
                                .machine = MachineId,
                                .inKilograms = chkKg->isTicked(),
                                .returnTo = this,
                                .closed = [this] { RefreshWindow(); }};
    // The current fields are those of the row.
    QStringList places;
    // An empty unit field leaves the unit as it was. Of several lot fields the last one decides,
    // while every filled place is kept.
    for (const Field &field : std::as_const(modFields::fields())) {
        switch (field.FClass) {
        case modFields::UnitOfMeasure:
            stock.unit = field.hasValue() ? field.firstValue() : stock.unit;
            break;
        case modFields::Lot:
            stock.lot = field.firstValue();
            break;
        case modFields::Enterprise:
        case modFields::Site:
        case modFields::Area:
        case modFields::StorageZone:
        case modFields::StorageUnit:
            if (field.hasValue())
                places << field.firstValue() + u'|' + modFields::GetFieldClassName(field.FClass);
            break;
        default:
            break;
        }
    }
    // Each place is its value, a bar and the name of its class; tabs separate the places, in the
    // order of the fields.
    stock.location = places.join(u'\t');
    // For a machine linked with the ERP system askErp has to agree first; otherwise it is not
    // asked at all.
    if (!InterfaceIgnored && !frmStock::askErp(stock))
        return;
    if (!modMain::GetProductWeightAndEquiv(MachineId, stock.product, stock.movement, stock.weight,
                                           stock.equivalence))
        VarnekLan::ShowMessage(u"DatabaseAway"_s);
    else
        screens().showStock(stock);
}

// --- Pieces and kilograms

void frmIO::changeUnit() {
    // Without this, taking the tick back below would convert quantities that were never in
    // kilograms.
    if (BusyFlag)
        return;
    if (chkKg->isTicked()) {
        const auto row = listed(selectedRow());
        double weight = 0, equivalence = 1;
        // Without a weight there is no factor: the tick is taken back and the quantities stay as
        // they are.
        if (!modMain::GetProductWeightAndEquiv(MachineId, txtProductId2->text(), row ? row->Id : QString(),
                                               weight, equivalence) ||
            weight == 0) {
            const ScopedValue busy(BusyFlag, true);
            chkKg->setValue(ui::CheckClear);
            return;
        }
        // The factor is kept for the way back, so unticking divides by what ticking multiplied
        // with, even if another row is selected by then. An equivalence of 0 counts as 1, which
        // also keeps the factor from becoming 0.
        m_kilogramsOfOne = weight * (equivalence == 0 ? 1 : equivalence);
    }
    // With a weight of 0.5 and an equivalence of 4 one piece counts as 2 kg: 10 becomes 20 when
    // ticked, and 20 × 1/2 is 10 again when unticked.
    const double factor = chkKg->isTicked() ? m_kilogramsOfOne : 1 / m_kilogramsOfOne;
    for (ui::TextBox *entry : {txtQT, txtTarget}) {
        // This has to be asked before the text changes, because the converted text differs from
        // the remembered one. A quantity nobody typed is remembered anew, so that the conversion
        // alone does not count as typing.
        const bool isTyped = ShownTexts::isTyped(entry);
        entry->setText(VarnekUtiCommon::FieldToText(Regional::CSafeDbl(entry->text()) * factor));
        if (!isTyped)
            ShownTexts::remember(entry);
    }
}
