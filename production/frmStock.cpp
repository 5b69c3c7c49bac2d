/*
 * Splits the quantity of one material input over the stock lots it really came from. ShowIt keeps
 * the request, loads the lots and builds the grid; the text box lying over the last column changes
 * the consumed amount of the current lot, and accepting stores one movement per used lot before
 * the replaced one is deleted. Amounts in m_lots stay in base units, and shown() and stored()
 * convert them at the edge to the screen. LoadStockRows must run before BuildGrid, which takes its
 * rows from m_lots. While m_isFilling is set, texts and ticks set by the code aren't taken for
 * entries.
 */
#include "production/frmStock.h"
#include "app/frmEnterNumber.h"
#include "app/gridCells.h"
#include "comm/modInterfaceClient.h"
#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "core/lang/MessageWindow.h"
#include "core/localstore/ServerOptions.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/formSize.h"
#include "core/ui/grids.h"
#include "core/ui/lists.h"
#include "data/fields/fieldTexts.h"
#include "data/order/Prod.h"
#include "data/record/productStock.h"
#include "data/record/tssv.h"
#include "data/recordChanges.h"
#include "production/productionEntry.h"

using namespace Qt::StringLiterals;

namespace {

constexpr int noticeSeconds = 5;
// Goes together with the constant below: 3 decimals hide what is smaller than 0.001, so a change
// of one needs a change of the other.
constexpr int decimals = 3;
constexpr double rounding = 0.001; // what they hide

QString amount(double quantity) {
    return modCommon::TruncateDecimals(quantity, decimals);
}

} // namespace

frmStock::frmStock() : Window(u"frmStock"_s) {
    describe();
    connectControls();
}

void frmStock::plugIn() {
    // The window is asked for inside the lambda, so setting the hook doesn't need it yet.
    screens().showStock = [](const Screens::StockRequest &request) { the<frmStock>().ShowIt(request); };
}

void frmStock::describe() {
    using namespace layout;
    const auto tall = [](Item item) { return item.height(stretch); };
    const auto figure = [](Item name, Item value) {
        return column({name.height(20), value.key({}).height(44).letters(18, QFont::DemiBold)})
            .spacing(4)
            .width(200);
    };
    // The text box shares a layer with the grid so that it can cover a cell. Its place and size
    // here are provisional, as placeEditor takes them from the cell.
    build(column(
              {
                  row({label(lblProdId, "lblProdId", 208).key({}).height(48).letters(18, QFont::DemiBold),
                       label(lblProdDesc, "lblProdDesc").key({}).height(48).letters(13.5), headerIcons()})
                      .height(48),
                  row({figure(label(lblPN, "lblPN"), label(lblOrderId, "lblOrderId")).width(stretch),
                       figure(label(lblTarget, "lblTarget"), label(lblTargetValue, "lblTargetValue")),
                       figure(label(lblQt, "lblQt").key(u"QtConsumed"_s), label(lblQtValue, "lblQtValue")),
                       column({space(), check(chkKg, "chkKg")}).width(88)})
                      .spacing(16)
                      .height(68),
                  layers({withBars(titledGrid(grtStock, "grtStock", grdStock, "grdStock"), scrVert, scrHoriz),
                          at(0, 0, 100, 24, text(txtCell, "txtCell").hidden())}),
                  row({tall(button(cmdCancel, "cmdCancel", IC_Close, 96)), space(8),
                       tall(button(cmdRefresh, "cmdRefresh", IC_Refresh, 152)), space(),
                       tall(button(cmdAccept, "cmdAccept", IC_Accept, 304)), space(188)})
                      .height(68),
              })
              .spacing(12));
    // Lets keyDown handle the arrows and Enter while the focus is in txtCell.
    setKeyPreview(true);
}

void frmStock::connectControls() {
    connect(grdStock, &ui::DrawGrid::drawCell, this,
            [this](ui::Surface &surface, int row, int col, int left, int top, int width, int height,
                   bool selected) {
                modMain::PaintCellLastColumn({grdStock, surface, row, col, left, top, width, height},
                                             selected, m_alignments);
            });
    // Only a click brings up the input keyboard; who moves by keys gets the bare text box.
    connect(grdStock, &ui::Widget::clicked, this, [this] { ShowCellEditor(true); });
    // Rows set by the code are left out, because select() and ShowIt open the editor themselves
    // after setRow.
    connect(grdStock, &ui::DrawGrid::rowChanged, this, [this] {
        if (grdStock->isMovedByKeys())
            ShowCellEditor(false);
    });
    // The text box isn't part of the grid, so it has to be moved whenever the cell below it moves
    // or changes its size.
    connect(grdStock, &ui::GridBase::scrolled, this, &frmStock::placeEditor);
    connect(grdStock, &ui::GridBase::extentChanged, this, &frmStock::placeEditor);
    connect(this, &ui::Form::resized, this, [this] {
        fitGrid();
        placeEditor();
    });
    connect(txtCell, &ui::TextBox::changed, this, &frmStock::typed);
    connect(txtCell, &ui::Widget::lostFocus, this, &frmStock::showAmount); // in place of a refused one
    // Nothing typed is lost: the figures only look otherwise.
    connect(chkKg, &ui::Widget::clicked, this, [this] {
        // ShowIt sets the tick before it loads the lots, and a rebuild at that point would come
        // too early.
        if (!m_isFilling)
            BuildGrid();
    });
    connect(cmdRefresh, &TarskButton::clicked, this, [this] { refresh(true); });
    connect(cmdAccept, &TarskButton::clicked, this, &frmStock::accept);
    connect(cmdCancel, &TarskButton::clicked, this, &frmStock::cancel);
    connect(this, &ui::Form::keyPressed, this, &frmStock::keyDown);
}

void frmStock::ShowIt(const Screens::StockRequest &request) {
    const ui::WaitCursor wait(this);
    setCaption(modGUI_Uti::WindowCaption(VarnekLan::TranslateText(u"cmdStock"_s)));
    m_request = request;
    // Kept as the person sees it now; mayChangeInput compares it with a fresh reading before
    // anything is stored.
    m_input.GetRecord(request.movement);
    lblProdId->setCaption(request.product);
    lblOrderId->setCaption(request.orderId);
    Prod product;
    lblProdDesc->setCaption(product.GetRecord(request.product) ? product.DescByLang(program().person.Lang)
                                                               : QString());
    {
        const ScopedValue filling(m_isFilling, true);
        chkKg->setEnabled(request.weight != 0);
        // Without a weight the box is neither ticked nor enabled, which keeps stored() from
        // dividing by zero.
        chkKg->setValue(request.inKilograms && request.weight != 0 ? ui::CheckTicked : ui::CheckClear);
    }
    LoadStockRows();
    openFrom(request.returnTo);
    BuildGrid();
    if (!m_lots.isEmpty()) {
        // setRow alone doesn't open the editor, as the rowChanged handler reacts only to moves by
        // keys.
        grdStock->setRow(0);
        ShowCellEditor(false);
    }
}

// --- The stock

bool frmStock::askErp(const Screens::StockRequest &request) {
    showNotice(VarnekLan::GetMessageText(u"UpdatingStock"_s, request.product));
    QString error;
    const bool isThere = modInterfaceClient::GetMaterialInformation(
        {.id = request.product, .lot = request.lot, .location = request.location, .unit = request.unit}, 0,
        false, error);
    if (messageWindow().hide)
        messageWindow().hide();
    if (isThere)
        return true;
    // A failed query doesn't prove that there is no stock. The person is told, and the answer
    // still counts as true so that the caller can go on with the figures in our tables.
    if (!error.isEmpty()) {
        showNotice(VarnekLan::GetMessageText(u"StockQueryError"_s, error), noticeSeconds);
        return true;
    }
    // Reached when the ERP system answered without an error but had nothing: while it is blocked,
    // any quantity of our own is enough.
    if (modGUI_Uti::isERPBlocked() && tssv::LoadQtByProduct(request.product) > 0)
        return true;
    showNotice(request.lot.isEmpty()
                   ? VarnekLan::GetMessageText(u"StockEmpty"_s, request.product)
                   : VarnekLan::GetMessageText(u"StockEmptyLot"_s, request.product, request.lot),
               noticeSeconds);
    return false;
}

// The input that is to be replaced gives back what it took.
void frmStock::LoadStockRows() {
    const QString &product = m_request.product;
    // This drops the entered amounts too, which is why refresh() asks first.
    m_lots.clear();
    StockTotals totals;
    for (const StockRecord::Lot &record : productStock(product, m_request.movement)) {
        totals.add(record.fields, record.quantity);
        // A new combination of fields adds a key, and only then a lot is appended, with the id of
        // the first record that had it. For records with the fields A, B, A the keys count 1, 2,
        // 2, so two lots arise and the third record only adds to the quantity of the first.
        if (totals.keys.size() > m_lots.size())
            m_lots.append({record.id, record.fields.split(u'\t')});
    }
    // Keys and lots grew in step, so the same index means the same lot in both.
    for (qsizetype i = 0; i < m_lots.size(); ++i)
        m_lots[i].quantity = totals.quantities[i];
    if (m_lots.isEmpty())
        showNotice(VarnekLan::GetMessageText(u"StockEmpty"_s, product), noticeSeconds);
}

void frmStock::refresh(bool withErp) {
    // The question comes only when entered amounts would be lost, and No leaves everything as it
    // is.
    if (hasEntries() && VarnekLan::ShowMessage(u"6"_s) == VarnekLan::No)
        return;
    const ui::WaitCursor wait(this);
    // The result doesn't matter here: the lots are read again from our tables in either case.
    if (withErp)
        askErp(m_request);
    LoadStockRows();
    BuildGrid();
}

// Turns base units into what the screen shows. With an equivalence of 12 and a weight of 0.5, 30
// base units appear as 2.5 in the unit of the request, or as 15 kg when the box is ticked. The
// equivalence must not be zero.
double frmStock::shown(double quantity) const {
    return chkKg->isTicked() ? quantity * m_request.weight : quantity / m_request.equivalence;
}

// The exact inverse of shown(); both must change together, or an amount would alter by being shown
// and typed again.
double frmStock::stored(double quantity) const {
    return chkKg->isTicked() ? quantity / m_request.weight : quantity * m_request.equivalence;
}

bool frmStock::hasEntries() const {
    // Testing for more than zero is enough, since typed() refuses negative amounts.
    return std::ranges::any_of(m_lots, [](const Lot &lot) { return lot.consumed > 0; });
}

// --- The list

void frmStock::BuildGrid() {
    const ui::WaitCursor wait(this);
    QStringList forms, captions;
    m_lotFields.clear();
    m_unitField = -1;
    {
        // The definitions are loaded into the shared set that modFields::fields() returns, so the
        // guard for the caller's set lives just as long as this block uses it.
        const modFields::KeepFieldSet callers;
        modFields::LoadOwnerFieldDefs(u"ProF"_s, m_request.product, {}, modFields::AllKinds);
        for (const Field &field : std::as_const(modFields::fields())) {
            if (field.Stock != 1)
                continue;
            // Taken before the id is appended, so the size is the index that this field is about
            // to get: with two fields in the list it becomes 2.
            if (field.FClass == modFields::UnitOfMeasure)
                m_unitField = int(m_lotFields.size());
            m_lotFields << field.Id;
            // Hidden fields get a column of width 0 instead of none. That keeps column numbers
            // equal to the indexes in m_lotFields and in the fields of a lot.
            const bool isHidden = field.FClass == modFields::EquivalenceFactor || field.Desc.isEmpty();
            forms << (isHidden ? u"0NR"_s : u"10AL"_s);
            // The captions are joined by commas below, so a comma within one would shift all that
            // follow.
            captions << QString(field.Desc).replace(u',', u' ');
        }
    }
    // These two must stay the last columns: consumedColumn() and showRow() count them from the
    // end.
    for (const QString &key : {u"QtAvailable"_s, u"QtConsumed"_s}) {
        forms << u"10NR"_s;
        captions << VarnekLan::TranslateText(key);
    }
    const int row = grdStock->row();
    grdStock->clear();
    m_alignments =
        VarnekUti::SetupOwnerDrawGridColumns(grdStock, forms.join(u','), grtStock, captions.join(u','), true);
    // Creates one blank row per lot; the texts come from showRow.
    VarnekUti::FillGridFromRows(QStringList(m_lots.size()), grdStock);
    // Should the grid hold fewer rows than there are lots, the rest is dropped, so that each lot
    // has the row of its own index.
    m_lots.resize(std::min<qsizetype>(m_lots.size(), grdStock->rows()));
    for (int i = 0; i < m_lots.size(); ++i)
        showRow(i);
    fitGrid();
    showTotals();
    if (row >= 0 && row < grdStock->rows())
        grdStock->setRow(row);
    // The tick may have changed the unit, so an open editor has to show its amount anew.
    if (txtCell->visible())
        ShowCellEditor(false);
}

// A finger hits each row, and the columns take the whole width.
void frmStock::fitGrid() {
    constexpr double finger = 44 / 16.;
    // The height follows the font: at an em of 16 the row is 44 high.
    grdStock->setDefaultRowHeight(int(finger * txtCell->em()));
    VarnekUti::AutoFitTitledGridColumns(grdStock, grtStock, {});
    int shown = 0, used = 0;
    for (int column = 0; column < grdStock->cols(); ++column) {
        shown += int(grdStock->colWidth(column) > 0);
        used += grdStock->colWidth(column);
    }
    // What is left of the width is shared equally among the visible columns. With a width of 800,
    // 650 used and 4 columns shown, each grows by 150 / 4 = 37 and 2 remain unused. Columns that
    // are already too wide in sum stay as they are.
    const int more = shown > 0 ? std::max(0, grdStock->width() - used) / shown : 0;
    for (int column = 0; column < grdStock->cols(); ++column) {
        if (const int width = grdStock->colWidth(column); width > 0) {
            // Title and grid are separate controls and need the same widths to stay in line.
            grdStock->setColWidth(column, width + more);
            grtStock->setColWidth(column, width + more);
        }
    }
}

void frmStock::showRow(int row) {
    const Lot &lot = m_lots[row];
    // The unit column shows the unit in which the amounts are displayed, not what the lot says. A
    // lot with fewer fields than columns leaves the others blank.
    for (int field = 0; field < grdStock->cols() - 2; ++field)
        grdStock->setCellText(row, field,
                              field != m_unitField ? lot.fields.value(field)
                              : chkKg->isTicked()  ? u"kg"_s
                                                   : m_request.unit);
    // Shows what remains after the entry: of a lot of 10 with 4 consumed, 6 are available.
    grdStock->setCellText(row, consumedColumn() - 1, amount(shown(lot.quantity - lot.consumed)));
    grdStock->setCellText(row, consumedColumn(), amount(shown(lot.consumed)));
}

double frmStock::taken() const {
    double consumed = 0;
    for (const Lot &lot : m_lots)
        consumed += lot.consumed;
    return consumed;
}

void frmStock::showTotals() {
    lblQtValue->setCaption(amount(shown(taken())));
    // The target comes in the unit of the request and is first brought to base units, which
    // shown() expects. With a target of 5, an equivalence of 12 and a weight of 0.5 that is 60,
    // shown as 5 or as 30 kg.
    lblTargetValue->setCaption(amount(shown(m_request.target * m_request.equivalence)));
    cmdAccept->setEnabled(hasEntries());
    cmdAccept->setDefault(hasEntries());
}

// --- Entering

void frmStock::ShowCellEditor(bool byUser) {
    const int row = grdStock->row();
    if (row < 0 || row >= m_lots.size()) {
        txtCell->hide();
        return;
    }
    // typed() falls back to this amount when an entry is refused, so it must be taken before the
    // text changes.
    m_consumedBefore = m_lots[row].consumed;
    showAmount();
    txtCell->setVisible(true);
    placeEditor();
    txtCell->setFocus();
    VarnekUti::SelectAllText(txtCell);
    if (byUser)
        modGUI_Uti::ShowInputKeyboard(txtCell, {.type = VarnekUtiCommon::NumberValue,
                                                .fieldName = VarnekLan::TranslateText(u"Qt"_s),
                                                .maxNumber = shown(m_lots[row].quantity)});
}

void frmStock::showAmount() {
    const int row = grdStock->row();
    // Without the flag typed() could read the shortened text back and replace the exact amount,
    // for instance a third by 0.333.
    const ScopedValue filling(m_isFilling, true);
    if (row >= 0 && row < m_lots.size())
        txtCell->setText(amount(shown(m_lots[row].consumed)));
}

void frmStock::placeEditor() {
    const int row = grdStock->row();
    if (!txtCell->visible() || row < 0)
        return;
    const QRect cell = grdStock->cellRect(row, consumedColumn());
    // The cell's rectangle is relative to the grid, so the grid's position is added; one pixel on
    // each side leaves the cell's border visible.
    txtCell->setGeometry(cell.translated(grdStock->pos()).adjusted(1, 1, -1, -1));
    txtCell->raise();
}

// Of an amount that is too large no beginning counts either.
void frmStock::typed() {
    const int row = grdStock->row();
    // An emptied box counts as 0, so clearing it gives the lot its whole quantity back.
    const QString entry = txtCell->text().isEmpty() ? u"0"_s : txtCell->text();
    if (m_isFilling || row < 0 || row >= m_lots.size() ||
        !VarnekUtiCommon::IsValidValue(entry, VarnekUtiCommon::NumberValue))
        return;
    Lot &lot = m_lots[row];
    const double consumed = stored(Regional::CSafeDbl(entry));
    // The excess is compared as the person sees it, and less than 0.001 is let through. Of a lot
    // shown as 10, an entry of 10.0005 is accepted and 10.002 is refused.
    const bool isRefused = consumed < 0 || shown(consumed - lot.quantity) >= rounding;
    if (isRefused)
        showNotice(VarnekLan::GetMessageText(u"StockShort"_s, m_request.product), noticeSeconds);
    // Typing 125 for a lot of 50 first stores 1 and 12; the third digit is refused and the lot
    // returns to the amount it had when the editor opened, not to 12.
    lot.consumed = isRefused ? m_consumedBefore : consumed;
    showRow(row);
    showTotals();
}

void frmStock::keyDown(int &code) {
    // Sets code to 0 only when the row exists, which marks the key as used. Beyond the first or
    // last row nothing happens and the key keeps its code.
    const auto select = [&](int row) {
        if (row < 0 || row >= grdStock->rows())
            return;
        grdStock->setRow(row);
        grdStock->ensureRowVisible(row);
        ShowCellEditor(false);
        code = 0;
    };
    const bool isTyping = activeControl() == txtCell;
    switch (VarnekUti::KeyCodeToCommand(code)) {
    case VarnekUti::CommandF5:
        // Reads our tables again without asking the ERP system, unlike the button.
        refresh(false);
        break;
    case VarnekUti::CommandLeft:
    case VarnekUti::CommandRight:
        // In the text box these keys are left alone, so that they can move the cursor there.
        if (!isTyping)
            grdStock->setLeftCol(grdStock->leftCol() +
                                 (VarnekUti::KeyCodeToCommand(code) == VarnekUti::CommandLeft ? -1 : 1));
        break;
    case VarnekUti::CommandUp:
        // Without a current row, moving up starts at the last one.
        select(grdStock->row() < 0 ? grdStock->rows() - 1 : grdStock->row() - 1);
        break;
    case VarnekUti::CommandEnter: // ends an amount: the next digits begin another one
        if (isTyping)
            select(std::min(grdStock->row() + 1, grdStock->rows() - 1));
        break;
    case VarnekUti::CommandDown:
        select(grdStock->row() + 1);
        break;
    default:
        break;
    }
}

// --- Saving

// Who takes a second lot may believe that it is added to the first.
bool frmStock::mayStore() const {
    // True when the lots cover the input, also when they exceed it. With an input of 100 and 60
    // taken, 40 are uncovered, and the question below names both amounts.
    if (shown(m_input.Qt - taken()) < rounding)
        return VarnekLan::ShowMessage(u"7"_s) == VarnekLan::Yes;
    const QString unit = chkKg->isTicked() ? u"kg"_s : m_request.unit;
    const auto told = [&](double quantity) { return (amount(shown(quantity)) + u' ' + unit).trimmed(); };
    const QString lot = m_request.lot.isEmpty() ? QString() : u" ("_s + m_request.lot + u')';
    return VarnekLan::ShowMessage(u"StockGoesBack"_s, told(m_input.Qt) + lot, told(taken())) ==
           VarnekLan::Yes;
}

void frmStock::accept() {
    if (!hasEntries() || !mayStore())
        return;
    txtCell->hide();
    const ui::WaitCursor wait(this);
    // After a failure some lots may already be stored and reduced, so the grid is built again from
    // what remains.
    if (SaveConsumptions())
        close();
    else
        BuildGrid();
}

// Somebody else may have said meanwhile what was used. Whoever has heard of it decides.
bool frmStock::mayChangeInput() {
    // m_input is read anew while the old state moves into seen. After a refusal it therefore holds
    // the new state, and the next attempt is compared with that.
    const tsio seen = std::exchange(m_input, {});
    if (m_input.GetRecord(m_request.movement) && record::isSameToPeople(m_input, seen))
        return true;
    tellGone();
    return false;
}

// What was stored counts: only what is left stays to be tried again.
bool frmStock::SaveConsumptions() {
    // Must come before the first new movement, or lots would be stored for an input that has
    // changed meanwhile.
    if (!mayChangeInput())
        return false;
    const auto lookUp = [](const QString &table, const QString &condition, const QString &field) {
        return VarnecPDB::LookupFieldValue(table, condition, field);
    };
    const QString machDate = lookUp(u"TSPR"_s, u"Id="_s + m_request.owner, u"MachDate"_s);
    const QString reference = lookUp(u"Sche"_s, u"OrderId="_s + m_request.orderId, u"Ref"_s);
    if (machDate.isEmpty()) {
        record::tellRefused(VarnekLan::TranslateText(u"TheRelations"_s).toLower());
        return false;
    }
    const modIO::MovementChange how{.orderId = m_request.orderId,
                                    .isRecorded = true,
                                    .isReported = true,
                                    .isWeighed = chkKg->isTicked(),
                                    .weight = m_request.weight,
                                    .equivalence = m_request.equivalence};
    // These pointers lead into m_lots, which must not grow, shrink or be reordered until the loop
    // below is done.
    QList<Lot *> taken;
    for (Lot &lot : m_lots) {
        if (lot.consumed > 0)
            taken << &lot;
    }
    // The next pieces go on with the lot that has most left: it alone gets the target, and comes last.
    std::ranges::sort(taken, {}, [](const Lot *lot) { return lot->quantity - lot->consumed; });
    for (Lot *lot : std::as_const(taken)) {
        // If 0, 5 and 20 remain in three lots, the one with 20 is last and carries the target in
        // base units; the others get 0.
        const double target = lot == taken.last() ? m_request.target * m_request.equivalence : 0;
        // Lots stored before the failure have their consumed amount back at 0, so another attempt
        // doesn't store them twice.
        if (!consume(*lot, target, how, machDate, reference))
            return false;
    }
    // Comes last, so that the old input still exists when storing a lot fails.
    modIO::DeleteMovement(m_input, how); // tells by itself when it can't
    return true;
}

// The new input has the fields of its lot, and of the input that it replaces what the lot doesn't tell.
bool frmStock::consume(Lot &lot, double target, const modIO::MovementChange &how, const QString &machDate,
                       const QString &reference) const {
    tsio movement;
    movement.FillRecord();
    movement.MachDate = machDate;
    movement.Id2 = m_request.owner;
    movement.IO = tsio::Input;
    movement.Id_Prod = m_request.product;
    movement.Qt = lot.consumed;
    movement.Target = target;
    movement.Ref = reference;

    const modFields::KeepFieldSet callers;
    modIO::NewFields fields;
    modFieldsGen::NewValuesRequest &request = fields.request;
    request.owner = m_request.product;
    request.kind = modFields::InputFields;
    request.machine = m_request.machine;
    request.record = m_request.movement;
    modFields::PrepareOwnerFields(request);
    // A copy, because the next PrepareOwnerFields fills the same shared set from the lot's record.
    const FieldSet entered = modFields::fields();
    request.record = lot.record;
    modFields::PrepareOwnerFields(request);
    request.record = movement.Id;
    request.machDate = machDate;
    request.reload = false;
    modFields::SetFieldOwner(request);
    for (const Field &field : std::as_const(modFields::fields())) {
        QStringList values = field.ValueTexts;
        // Only a field that doesn't tell stock apart is taken from the old input; one that does
        // stays empty if the lot has no value. The number of answers so far is the position of the
        // current field, and both sets were prepared for the same owner and kind.
        if (!field.hasValue() && !m_lotFields.contains(field.Id))
            values = entered.value(fields.answers.size()).ValueTexts;
        // For a field that isn't among those of the lot, indexOf gives -1 and value() an empty
        // text, so the values chosen above stay.
        const QString ofLot = lot.fields.value(m_lotFields.indexOf(field.Id));
        if (!ofLot.isEmpty())
            values =
                field.FType == VarnekUtiCommon::MultipleChoiceValue ? ofLot.split(u',') : QStringList(ofLot);
        // Unit and equivalence come from the request, because the amounts were converted with
        // them, and so override even what the lot says.
        if (field.FClass == modFields::UnitOfMeasure && !m_request.unit.isEmpty())
            values = {m_request.unit};
        else if (field.FClass == modFields::EquivalenceFactor)
            values = {VarnekUtiCommon::FieldToText(m_request.equivalence)};
        fields.answers << FieldAnswer{field.Id, field.Var, values};
    }
    for (int i = 0; i < fields.answers.size(); ++i)
        modFields::SetFieldValues(i, fields.answers[i].values); // the ERP system is told of them, too
    QString completeOrder;                                      // asked for inputs by who opened the stock
    if (!modIO::AddMovement(movement, how, fields, completeOrder))
        return false;
    // Only after the movement was stored: a lot of 10 with 4 consumed becomes one of 6 with 0.
    lot.quantity -= lot.consumed;
    lot.consumed = 0;
    return true;
}

// --- Closing

void frmStock::cancel() {
    // Closes at once when nothing was entered; otherwise No keeps the window and its amounts.
    if (!hasEntries() || VarnekLan::ShowMessage(u"6"_s) != VarnekLan::No)
        close();
}

void frmStock::close() {
    txtCell->hide();
    m_lots.clear();
    grdStock->clear();
    goBack();
    // Runs after goBack and after the lots were cleared, so the callback finds this window already
    // left.
    if (m_request.closed)
        m_request.closed();
}
