// The list of productions: reading, selecting and marking its rows.
#include "app/gridColors.h"
#include "app/opinions.h"
#include "core/common/Regional.h"
#include "core/db/keyRange.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/checkedRows.h"
#include "core/ui/gridBars.h"
#include "core/ui/grids.h"
#include "data/machine/Mtp2.h"
#include "data/order/Prpr.h"
#include "data/order/Scst.h"
#include "data/order/sche.h"
#include "data/people/Pers.h"
#include "data/people/crew.h"
#include "data/record/Tspr.h"
#include "data/record/periodRows.h"
#include "data/recordTexts.h"
#include "data/recordValues.h"
#include "production/frmTimeProduct.h"

using namespace Qt::StringLiterals;

// --- Rows as records

ListedProduction frmTimeProduct::listed(int row) const {
    const auto cell = [&](int column) { return mshProducts->cellText(row, column); };
    return {.row = row,
            .id = cell(IdColumn),
            .stamp = cell(StampColumn),
            .orderId = cell(OrderColumn),
            .product = cell(ProductColumn),
            .prodType = cell(TypeColumn).toInt(),
            .author = cell(AuthorColumn),
            .rawQuantities = {cell(FirstRawColumn), cell(FirstRawColumn + 1), cell(FirstRawColumn + 2)}};
}

QList<ListedProduction> frmTimeProduct::selectedRecords() const {
    QList<ListedProduction> records;
    for (int row = 1; row < mshProducts->rows(); ++row) {
        if (mshProducts->cellText(row, MarkColumn) == u"1"_s)
            records << listed(row);
    }
    return records;
}

int frmTimeProduct::singleRow() const {
    return modGUI_Uti::SingleCheckedRow(mshProducts, MarkColumn);
}

int frmTimeProduct::rowOf(const QString &id) const {
    int row = mshProducts->rows() - 1;
    while (row > 0 && mshProducts->cellText(row, IdColumn) != id)
        --row;
    return std::max(row, 0);
}

void frmTimeProduct::unselectRows() {
    EnableEntryBoxes(true);
    modGUI_Uti::UncheckAllRows(mshProducts, MarkColumn);
    repaintRows();
}

// --- Reading

void frmTimeProduct::reload() {
    // A machine that produces for orders begins each of them anew.
    const bool looksBack =
        m_machine.LimProdToSche == 0 || sche().ProcessHasOrderInStatus(StrId_Process, Scst::Working);
    QStringList rows;
    modMain::LoadProductionRows({.machine = StrId_Process,
                                 .from = m_showsPaused ? u"00000000000000"_s : StrDateTime,
                                 .to = StrDateTimeLimit,
                                 .lookBack = looksBack && !m_showsPaused},
                                {.onlyPaused = m_showsPaused}, rows);
    if (!hasRead(rows))
        return;
    m_grouper.reset();
    m_fields.ResetFieldSet();
    m_fields.ShowFieldsPanel(false);
    cmdURL->hide();
    cmdModify->setEnabled(false);
    cmdDelete->setEnabled(false);
    {
        const ui::RedrawOff quiet(*mshProducts);
        emptyList();
        for (int col = 0; col < mshProducts->cols(); ++col)
            mshProducts->setCellColors(0, col, -1, -1);
        VarnekUti::FillGridFromRows(rows, mshProducts);
        repaintRows(); // the squares before the names take room, too
        VarnekUti::AutoFitGridColumns(mshProducts, {LinkColumn}, 0);
        mshProducts->setRow(0);
        mshProducts->setTopRow(mshProducts->rows() - 1); // the newest are in view
    }
    ReadFlashColour();
}

void frmTimeProduct::repaintRows() {
    modMain::ColourProductionGrid(mshProducts, mshProducts->row(),
                                  {.name = ProductColumn,
                                   .type = TypeColumn,
                                   .selected = MarkColumn,
                                   .paused = PausedColumn,
                                   .sync = SyncColumn,
                                   .link = LinkColumn,
                                   .mustBeFilled = m_machine.LimProdToSche != 0 ? int(OrderColumn) : -1});
}

// --- Selecting

// Ctrl marks the rows from the nearest marked one on; else the row alone, or one more of several.
void frmTimeProduct::markRows(int row, int shift) {
    const auto isMarked = [this](int other) { return mshProducts->cellText(other, MarkColumn) == u"1"_s; };
    const auto mark = [this](int first, int last) {
        for (int other = first; other <= last; ++other)
            mshProducts->setCellText(other, MarkColumn, u"1"_s);
    };
    if (shift != ui::CtrlKey) {
        const bool wasMarked = isMarked(row);
        if (!chkMultiselect->isTicked() || !m_isEditing) // only the editor shows the box
            modGUI_Uti::UncheckAllRows(mshProducts, MarkColumn);
        mshProducts->setCellText(row, MarkColumn, wasMarked ? u"0"_s : u"1"_s);
        return;
    }
    for (int above = row - 1; above > 0; --above) {
        if (isMarked(above))
            return mark(above + 1, row);
    }
    for (int below = row + 1; below < mshProducts->rows(); ++below) {
        if (isMarked(below))
            return mark(row, below - 1);
    }
    mark(row, row);
}

void frmTimeProduct::rowPressed(int row, int col, int shift) {
    const ui::WaitCursor wait(this);
    {
        const ScopedValue filling(BolFilling, true);
        VarnekUti::KeepGridRowInView(mshProducts);
        markRows(row, shift);
        m_hasChosen = true;
        const QList<ListedProduction> selected = selectedRecords();
        repaintRows();
        if (selected.size() == 1) {
            LoadRowIntoEntry(selected.first().row);
            EnableEntryBoxes(true);
            m_fields.SetFieldsPanelEnabled(true, true);
        } else if (selected.isEmpty()) {
            SetTimeBox();
            for (ui::TextBox *quantity : txtQ)
                quantity->setText({});
            EnableEntryBoxes(true);
            mshProducts->setRow(0);
        } else {
            if (mshProducts->cellText(row, ProductColumn) != txtProductId->text()) {
                txtProductId->setText({});
                txtProductId_LostFocus();
            }
            txtTime->setText({});
            for (ui::TextBox *quantity : txtQ)
                quantity->setText({});
            EnableEntryBoxes(false);
            const bool mayChange =
                !m_showsPaused && std::all_of(selected.begin(), selected.end(), [this](const auto &record) {
                    return record.stamp >= StrDateTime;
                });
            cmdModify->setEnabled(mayChange);
            cmdDelete->setEnabled(mayChange);
        }
    }
    const QString id = mshProducts->cellText(mshProducts->row(), IdColumn);
    modGUI_Uti::ShowLevelBadge(graRecommendation, id.isEmpty() ? id : u"TSPR"_s + id);

    const Pers &person = CurrentPerson();
    constexpr int editsRecords = 27;
    const bool mayAssign = person.HasRole(editsRecords) || person.HasRole(Pers::Supervisor);
    const int only = singleRow();
    if (mayAssign && m_machine.LimProdToSche != 0 && only > 0 && col == OrderColumn &&
        listed(only).orderId.isEmpty())
        OfferRunningOrder(listed(only));
}

// A record without an order may belong to the one that the machine worked on then.
void frmTimeProduct::OfferRunningOrder(const ListedProduction &record) {
    QString id;
    sche order;
    if (!Scst::ProcessHadOrderInStatus(StrId_Process, record.stamp, Scst::Working, id) ||
        !order.GetRecordById(id))
        return;
    const bool isOfOrder =
        record.prodType == modMain::GoodProduct
            ? record.product == order.Id_Prod
            : Prpr::ProdBadRel(order.Id_Prod, record.prodType).contains(record.product, Qt::CaseInsensitive);
    if (!isOfOrder || VarnekLan::ShowMessage(u"scst_integrity_05"_s,
                                             order.OrderId + u": "_s + order.Comment) != VarnekLan::Yes)
        return;
    txtPN->setText(order.OrderId);
    modify();
}

bool frmTimeProduct::selectRecord(const QString &id) {
    const int row = rowOf(id);
    if (row < 1)
        return false;
    modGUI_Uti::SelectGridRow(mshProducts, row);
    modGUI_Uti::UncheckAllRows(mshProducts, MarkColumn);
    rowPressed(row, LinkColumn, 0);
    return true;
}

void frmTimeProduct::LoadRowIntoEntry(int row, QString standard) {
    const ListedProduction record = listed(row);
    txtPN->setText(record.orderId);
    if (record.product != txtProductId->text()) {
        txtProductId->setText(record.product);
        txtProductId_LostFocus();
    }
    StrLastOrder = txtPN->text();
    SetTimeBox(record.stamp);
    const auto shown = [this](const QString &text) {
        return BolInPct ? VarnekUtiCommon::FieldToText(Regional::CSafeDbl(text) * 100) : text;
    };
    for (int box = 0; box < quantityBoxes; ++box)
        txtQ(box)->setText(isInUse(box) ? shown(record.rawQuantities[box]) : QString());
    lblQa->setCaption(hasSeveralQuantities() ? QString() : quantityTitle(0));
    if (lblTarget->visible())
        ShowTarget();

    if (standard.isEmpty())
        standard = Mtp2::GetId(StrId_Process, TimeUsageForStandards(StrId_Process, record.stamp),
                               record.product, record.stamp);
    const bool hasLinks = modFields::PrepareOwnerFields(
        {.owner = record.product, .owner2 = standard, .record = record.id, .machine = StrId_Process});
    m_fields.RefreshFieldsPanel(StrId_Process);
    modFields::PushFieldSet(this);
    cmdURL->setVisible(hasLinks ||
                       !modMain::GetFieldValueById(record.product, u"Prod"_s, u"Id"_s, u"URL"_s).isEmpty());

    const bool mayChange = record.stamp >= StrDateTime && !m_showsPaused;
    cmdModify->setEnabled(mayChange);
    cmdDelete->setEnabled(mayChange);
}

// --- New rows

bool frmTimeProduct::fitsColumns(int row) const {
    for (int col = LinkColumn + 1; col < mshProducts->cols(); ++col) {
        const double needed = mshProducts->textWidth(mshProducts->shownText(row, col)) +
                              mshProducts->markWidth(row, col) + 2 * mshProducts->cellMargin();
        if (mshProducts->colWidth(col) > 0 && needed > mshProducts->colWidth(col))
            return false;
    }
    return true;
}

void frmTimeProduct::AddResultRow(const NewRow &added, bool select) {
    int row = mshProducts->rows();
    while (row > 1 && mshProducts->cellText(row - 1, StampColumn) > added.stamp)
        --row;
    if (select)
        modGUI_Uti::UncheckAllRows(mshProducts, MarkColumn);

    QStringList cells(ColumnCount);
    cells[TimeColumn] = modMain::DateWithMidnight(added.stamp);
    cells[OrderColumn] = added.orderId;
    cells[QuantityColumn] = modCommon::FormatNumberText(added.quantity, BolInPct);
    cells[ProductColumn] = added.product;
    cells[DescriptionColumn] = added.description;
    cells[TypeTextColumn] = modMain::GetProdTypeText(added.prodType).left(1);
    for (int i = 0; i < quantityBoxes; ++i)
        cells[FirstRawColumn + i] = added.rawQuantities.value(i, u"0"_s);
    const Crew crew = crewAt(StrId_Process, added.stamp);
    cells[TeamColumn] = crew.team;
    cells[PersonsColumn] = crew.persons;
    cells[AuthorColumn] = CurrentPerson().Id;
    cells[CreatedColumn] = modMain::DateWithMidnight(VarnekUtiCommon::GetNowStamp());
    cells[IdColumn] = added.id;
    cells[StampColumn] = added.stamp;
    cells[TypeColumn] = QString::number(added.prodType);
    cells[PausedColumn] = u"0"_s;
    cells[MarkColumn] = select ? u"1"_s : u"0"_s;
    {
        const ui::RedrawOff quiet(*mshProducts);
        mshProducts->addItem(cells.join(u'\t'), row);
        if (select) {
            mshProducts->setRow(row);
            mshProducts->ensureRowVisible(row);
        }
        repaintRows();
        if (!fitsColumns(row))
            VarnekUti::AutoFitGridColumns(mshProducts, {LinkColumn}, 0);
    }
    if (select) {
        LoadRowIntoEntry(row, added.standard);
        EnableEntryBoxes(true); // several rows were selected before
        m_hasChosen = false;
    }
}

void frmTimeProduct::showNewRows(const modScheOperations::ProductionEntry &entry) {
    QStringList raw;
    for (const double quantity : entry.rawQuantities)
        raw << VarnekUtiCommon::FieldToText(quantity);
    AddResultRow({.id = entry.record,
                  .stamp = entry.stamp,
                  .orderId = entry.orderId,
                  .product = entry.product,
                  .description = cmdProduct->caption(),
                  .prodType = entry.prodType,
                  .quantity = entry.quantity,
                  .rawQuantities = raw,
                  .standard = entry.standard},
                 true);
    for (const modScheOperations::RelatedProduction &related : entry.related) {
        if (!related.isStored)
            continue;
        AddResultRow({.id = related.record,
                      .stamp = entry.stamp,
                      .orderId = entry.orderId,
                      .product = related.product,
                      .description = VarnecPDB::LookupFieldValue(u"Prod"_s, u"Id="_s + related.product,
                                                                 u"Desc_"_s + CurrentPerson().Lang),
                      .prodType = related.prodType},
                     false);
    }
}
