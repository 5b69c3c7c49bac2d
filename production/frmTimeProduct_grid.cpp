// The list of productions: reading, selecting and marking its rows.
#include "app/gridColors.h"
#include "app/opinions.h"
#include "core/db/keyRange.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/checkedRows.h"
#include "core/ui/gridBars.h"
#include "core/ui/grids.h"
#include "data/machine/Mtp2.h"
#include "data/order/Scst.h"
#include "data/order/orderOfPieces.h"
#include "data/order/sche.h"
#include "data/people/Pers.h"
#include "data/realTime.h"
#include "data/recordChanges.h"
#include "data/recordTexts.h"
#include "data/recordValues.h"
#include "production/frmTimeProduct.h"

using namespace Qt::StringLiterals;

// --- Rows as records

QList<ListedProduction> frmTimeProduct::selectedRecords() const {
    // The marks in the grid are the selection; there is no second list of it. The records come in
    // the order of the rows, without the heading, and deleteSelected and follow depend on that
    // order.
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

// Searches upwards from the last row. An id that isn't listed gives 0, the row of the heading, so
// callers have to test for less than 1. An empty grid starts at -1 and gives 0 as well.
int frmTimeProduct::rowOf(const QString &id) const {
    int row = mshProducts->rows() - 1;
    while (row > 0 && listed(row).Id != id)
        --row;
    return std::max(row, 0);
}

// Gives -1 while the marked row is one that showNewRows marked and nobody has pressed.
int frmTimeProduct::chosenRow() const {
    return m_hasChosen ? singleRow() : -1;
}

// The entries are for something new again.
void frmTimeProduct::unselectRows() {
    // Makes the heading the current row first, so that repaintRows further down no longer colours
    // a record as the current one.
    endSelection();
    EnableEntryBoxes(true);
    modGUI_Uti::UncheckAllRows(mshProducts, MarkColumn);
    repaintRows();
    followMachine();
}

// --- Reading

void frmTimeProduct::emptyList() {
    RecordingWindow::emptyList();
    // m_rows runs parallel to the rows of the grid and has to be emptied with them.
    m_rows.clear();
    EnableEntryBoxes(true); // several may have been chosen
    // The line before unlocks the quantities for everyone; this locks them again where the machine
    // counts and the person lacks the role.
    EnableQuantityBoxes();
}

void frmTimeProduct::reload() {
    // A machine that produces for orders begins each of them anew.
    const bool looksBack =
        m_machine.LimProdToSche == 0 || sche().ProcessHasOrderInStatus(StrId_Process, Scst::Working);
    // The paused view reads from the lowest possible stamp, without looking back and without
    // history, so old pauses are found too. The ordinary view starts at StrDateTime and may look
    // back beyond it, which is why rows can appear that are too old to be changed.
    const QList<ListedProduction> found =
        modMain::LoadProductions({.machine = StrId_Process,
                                  .from = m_showsPaused ? u"00000000000000"_s : StrDateTime,
                                  .to = StrDateTimeLimit,
                                  .lookBack = looksBack && !m_showsPaused,
                                  .withHistory = !m_showsPaused},
                                 {.onlyPaused = m_showsPaused});
    QStringList rows;
    for (const ListedProduction &record : found)
        rows << record.cells;
    // On a refusal the grid, m_rows and the selection stay as they were.
    if (!mayShow(rows))
        return;
    m_grouper.reset();
    // Has to be read before the grid is cleared, because the marks are in its cells.
    const QList<ListedProduction> chosen = selectedRecords();
    {
        const ui::RedrawOff quiet(*mshProducts);
        mshProducts->clear();
        for (int col = 0; col < mshProducts->cols(); ++col)
            mshProducts->setCellColors(0, col, -1, -1);
        VarnekUti::FillGridFromRows(rows, mshProducts);
        // Cut to what the grid took, so that the two stay parallel. If 500 were found and the grid
        // has 401 rows with its heading, the first 400 are kept.
        m_rows = found.first(std::min<qsizetype>(found.size(), mshProducts->rows() - 1));
        repaintRows(); // the squares before the names take room, too
        VarnekUti::AutoFitGridColumns(mshProducts, {LinkColumn}, 0);
        mshProducts->setTopRow(mshProducts->rows() - 1); // the newest are in view
    }
    // Marks the chosen records again by their ids, as their row numbers may have changed.
    follow(chosen);
    ReadFlashColour();
}

// What was chosen stays so, as long as it is there. The entries show what others have made of it, and keep
// what this person has typed.
void frmTimeProduct::follow(const QList<ListedProduction> &chosen) {
    if (chosen.isEmpty())
        return endSelection();
    // If one of the chosen records is gone, the whole selection is dropped rather than silently
    // made smaller.
    if (std::ranges::any_of(chosen, [this](const auto &record) { return rowOf(record.Id) < 1; }))
        return startAnew();
    for (const ListedProduction &record : chosen)
        mshProducts->setCellText(rowOf(record.Id), MarkColumn, u"1"_s);
    // The lowest of the chosen rows becomes the current one and is brought into view.
    const int row = rowOf(chosen.last().Id);
    mshProducts->setRow(row);
    mshProducts->ensureRowVisible(row);
    repaintRows();
    // With several records the entries show what they have in common and are left alone. A single
    // one is loaded again only if something that people see has changed.
    if (chosen.size() > 1 || record::isSameToPeople<Tspr>(listed(row), chosen.first()))
        return;
    m_entries.follow([&] { LoadRowIntoEntry(row); });
    // The box may hold a typed product again instead of the record's, so its type and percent mark
    // are determined anew.
    txtProductId_LostFocus();
}

// No record is there for the commands.
void frmTimeProduct::endSelection() {
    // The marks in the grid are not touched here; unselectRows is what removes them.
    mshProducts->setRow(0);
    cmdModify->setEnabled(false);
    cmdDelete->setEnabled(false);
    cmdURL->hide();
    graRecommendation->hide();
    m_fields.ResetFieldSet();
    m_fields.ShowFieldsPanel(false);
}

void frmTimeProduct::startAnew() {
    m_entries.remember(); // what was typed was for those records
    unselectRows();
    ClearQuantities();
}

void frmTimeProduct::repaintRows() {
    // The order column is handed over as one that must be filled just for machines that produce
    // for orders; -1 names no column.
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

// Only the editor shows the box.
bool frmTimeProduct::takesSeveral(int shift) const {
    return shift == ui::CtrlKey || (chkMultiselect->isTicked() && m_isEditing);
}

// Ctrl marks the rows from the nearest marked one on; else the row alone, or one more of several.
void frmTimeProduct::markRows(int row, int col, int shift) {
    const auto isMarked = [this](int other) { return mshProducts->cellText(other, MarkColumn) == u"1"_s; };
    const auto mark = [this](int first, int last) {
        for (int other = first; other <= last; ++other)
            mshProducts->setCellText(other, MarkColumn, u"1"_s);
    };
    if (shift != ui::CtrlKey) {
        const bool addsOne = takesSeveral(shift);
        // The one just made was marked by itself.
        const bool wasMarked = m_hasChosen && (addsOne || col != noCell) && isMarked(row);
        // wasMarked was read before the marks go. So a second press on the one marked row takes
        // its mark away, nothing is selected any more, and rowPressed starts anew.
        if (!addsOne)
            modGUI_Uti::UncheckAllRows(mshProducts, MarkColumn);
        mshProducts->setCellText(row, MarkColumn, wasMarked ? u"0"_s : u"1"_s);
        return;
    }
    // A marked row above is preferred to one below: with row 3 marked, Ctrl on row 7 marks 4 to 7.
    // Ctrl doesn't take marks away.
    for (int above = row - 1; above > 0; --above) {
        if (isMarked(above))
            return mark(above + 1, row);
    }
    // Reached when nothing above is marked: with row 9 marked, Ctrl on row 7 marks 7 and 8.
    for (int below = row + 1; below < mshProducts->rows(); ++below) {
        if (isMarked(below))
            return mark(row, below - 1);
    }
    mark(row, row);
}

void frmTimeProduct::rowPressed(int row, int col, int shift) {
    const ui::WaitCursor wait(this);
    {
        // Holds for this block, in which the entries are filled, so that their handlers don't take
        // the texts for typed ones.
        const ScopedValue filling(BolFilling, true);
        if (!takesSeveral(shift)) // else the next press would hit the neighbour
            VarnekUti::KeepGridRowInView(mshProducts);
        markRows(row, col, shift);
        // Set after markRows, which still needs to know whether the previous mark came from a
        // person.
        m_hasChosen = true;
        const QList<ListedProduction> selected = selectedRecords();
        // Example: rows 3 and 5 are marked and row 5 is pressed, which unmarks it. Row 3 is then
        // the one to show.
        if (selected.size() == 1) // not always the one that was pressed
            mshProducts->setRow(rowOf(selected.first().Id));
        repaintRows();
        if (selected.size() == 1) {
            LoadRowIntoEntry(mshProducts->row());
            // A selection of several may have locked the time and the quantities before.
            EnableEntryBoxes(true);
            m_fields.SetFieldsPanelEnabled(true, true);
        } else if (selected.isEmpty()) {
            startAnew();
        } else {
            // The product stays in its box if the pressed row has the same one. Otherwise the box
            // is emptied and validated, so that nothing of the former product remains in force.
            if (listed(row).Id_Prod != txtProductId->text()) {
                txtProductId->setText({});
                txtProductId_LostFocus();
            }
            // Remembered in its present state, so that a product counts as typed only if it is
            // entered for the whole selection. The loop below does the same for the emptied time
            // and quantities.
            ShownTexts::remember(txtProductId);
            for (ui::TextBox *entry : {txtTime, txtQ(0), txtQ(1), txtQ(2)}) {
                entry->setText({});
                ShownTexts::remember(entry);
            }
            showCommon(selected);
            EnableEntryBoxes(false);
            // One record from before StrDateTime is enough to lock both commands. The stamps are
            // compared as texts, which gives the order of time because they have a fixed length
            // with the year first.
            const bool mayChange =
                !m_showsPaused && std::all_of(selected.begin(), selected.end(), [this](const auto &record) {
                    return record.DateTime() >= StrDateTime;
                });
            cmdModify->setEnabled(mayChange);
            cmdDelete->setEnabled(mayChange);
        }
    }
    // When no record is current the id is empty and is passed on as such, not as a bare prefix.
    const QString id = listed(mshProducts->row()).Id;
    modGUI_Uti::ShowLevelBadge(graRecommendation, id.isEmpty() ? id : u"TSPR"_s + id);

    const Pers &person = CurrentPerson();
    const bool mayAssign = person.HasRole(Pers::EditsProduction) || person.HasRole(Pers::Supervisor);
    // If the press has just unmarked the row, this is another row or none, and no order is
    // offered.
    const int only = singleRow();
    if (mayAssign && cmdModify->enabled() && m_machine.LimProdToSche != 0 && only == row &&
        col == OrderColumn && listed(only).PN.isEmpty())
        OfferRunningOrder(listed(only));
}

// A record without an order may belong to the one that the machine worked on then.
void frmTimeProduct::OfferRunningOrder(const ListedProduction &record) {
    // Narrows the orders that were worked on at the record's time to those that get its product.
    // The first of them is offered, and any answer but Yes leaves the record as it is.
    const QList<orderOfPieces::Found> orders =
        orderOfPieces::thatGet(record.Id_Prod, orderOfPieces::workingAt(StrId_Process, record.DateTime()));
    if (orders.isEmpty() ||
        VarnekLan::ShowMessage(u"scst_integrity_05"_s, orders[0].OrderId + u": "_s + orders[0].Comment) !=
            VarnekLan::Yes)
        return;
    txtPN->setText(orders[0].OrderId);
    modify();
}

bool frmTimeProduct::selectRecord(const QString &id) {
    const int row = rowOf(id);
    if (row < 1)
        return false;
    modGUI_Uti::SelectGridRow(mshProducts, row);
    // Without the old marks, rowPressed can't take this call for a second press that unmarks the
    // row. LinkColumn keeps it from offering an order, which takes a press on the order column.
    modGUI_Uti::UncheckAllRows(mshProducts, MarkColumn);
    rowPressed(row, LinkColumn, 0);
    return true;
}

// An order and fields may have been typed for all of them. What is typed into an empty field is for each.
void frmTimeProduct::showCommon(const QList<ListedProduction> &records) {
    // An order that at least one of the records has stays in the box; otherwise the first record's
    // order is shown.
    if (std::ranges::find(records, txtPN->text(), &Tspr::PN) == records.end())
        ShownTexts::show(txtPN, records.first().PN);
    if (m_fields.ValidateFieldValue()) // it stays in the box
        return;
    const auto good = std::ranges::find(records, int(modMain::GoodProduct), &ListedProduction::prodType);
    // Fields that are already loaded are kept. If there are none, the first record of a good
    // product supplies them.
    if (modFields::fields().isEmpty() && good != records.end()) // scrap was selected first
        showFields(*good);
    QStringList ids;
    for (const ListedProduction &record : records)
        ids << record.Id;
    try {
        const auto stored = modFields::ReadFieldValuesOf(ids, modFields::fields(), u"ProF"_s, u"PrFi"_s);
        for (qsizetype i = 0; i < modFields::fields().size(); ++i) {
            Field &field = modFields::fields()[i];
            const auto isOther = [&](const FieldSet &own) {
                return modFields::comparable(own[i].ValueTexts) != modFields::comparable(field.LoadedTexts);
            };
            // A field is emptied if one of the records differs from what was loaded: 10, 10 and 12
            // leave it empty, 10 three times leaves 10. A value that the person has changed stays.
            if (!field.isChanged() && std::ranges::any_of(stored, isOther)) {
                field.ValueTexts.clear();
                // Emptied along with ValueTexts, so that the two agree and the empty field doesn't
                // look like a change.
                field.LoadedTexts.clear();
            }
        }
    } catch (const RunTimeError &) { // then the first one's are shown
    }
    m_fields.RefreshFieldsPanel(StrId_Process);
}

// Nothing is known of a standard: the one of that moment counts.
bool frmTimeProduct::showFields(const ListedProduction &record, QString standard) {
    if (standard.isEmpty())
        standard = Mtp2::GetId(StrId_Process, TimeUsageForStandards(StrId_Process, record.DateTime()),
                               record.Id_Prod, record.DateTime());
    m_leftFields.reset();
    // Archived records have their field values under another table name, so this must be known
    // before the fields are prepared.
    const bool isArchived = realTime::isArchived(u"TSPR"_s, record.Id, record.DateTime());
    const bool hasLinks = modFields::PrepareOwnerFields({.values = isArchived ? u"PrFi_h"_s : u"PrFi"_s,
                                                         .owner = record.Id_Prod,
                                                         .owner2 = standard,
                                                         .record = record.Id,
                                                         .machine = StrId_Process});
    m_fields.RefreshFieldsPanel(StrId_Process);
    modFields::PushFieldSet(this);
    return hasLinks;
}

void frmTimeProduct::LoadRowIntoEntry(int row, QString standard) {
    const ScopedValue filling(BolFilling, true);
    const ListedProduction record = listed(row);
    txtPN->setText(record.PN);
    // Validated before the quantities are filled in, because BolInPct, which scales them, depends
    // on the product.
    if (record.Id_Prod != txtProductId->text()) {
        txtProductId->setText(record.Id_Prod);
        txtProductId_LostFocus();
    }
    // The record's order counts as already looked up, so leaving its box doesn't replace the
    // record's product.
    StrLastOrder = txtPN->text();
    SetTimeBox(record.DateTime());
    const std::array quantities{record.Qa, record.Qb, record.Qc};
    // Percentages are stored as fractions: 0.25 is shown as 25, and CollectBoxQuantities divides
    // by 100 again. Boxes not in use are emptied, so nothing remains of another record.
    for (int box = 0; box < quantityBoxes; ++box)
        txtQ(box)->setText(isInUse(box)
                               ? VarnekUtiCommon::FieldToText(quantities[size_t(box)] * (BolInPct ? 100 : 1))
                               : QString());
    m_entries.remember();
    // Cleared after the boxes are filled: from here on, a quantity counts as given when the person
    // enters it.
    m_isCounted = false;
    lblQa->setCaption(hasSeveralQuantities() ? QString() : quantityTitle(0));
    if (lblTarget->visible())
        ShowTarget();

    const bool hasLinks = showFields(record, std::move(standard));
    // The button appears if the fields have links or the product itself has a URL; the product is
    // looked up only in the absence of the former.
    cmdURL->setVisible(hasLinks ||
                       !modMain::GetFieldValueById(record.Id_Prod, u"Prod"_s, u"Id"_s, u"URL"_s).isEmpty());

    // Records from before StrDateTime and paused ones can be looked at but not changed or deleted.
    const bool mayChange = record.DateTime() >= StrDateTime && !m_showsPaused;
    cmdModify->setEnabled(mayChange);
    cmdDelete->setEnabled(mayChange);
}

// --- New rows

bool frmTimeProduct::fitsColumns(int row) const {
    for (int col = LinkColumn + 1; col < mshProducts->cols(); ++col) {
        // The text, its mark and a margin on both sides must fit. With 60, 10 and a margin of 3
        // that makes 76, too much for a column of 75. Columns of width 0 are hidden and don't
        // count.
        const double needed = mshProducts->textWidth(mshProducts->shownText(row, col)) +
                              mshProducts->markWidth(row, col) + 2 * mshProducts->cellMargin();
        if (mshProducts->colWidth(col) > 0 && needed > mshProducts->colWidth(col))
            return false;
    }
    return true;
}

void frmTimeProduct::addRow(const ListedProduction &added) {
    // Goes up past the records that are later, so one with an equal time lands below those already
    // there. With 10:00, 10:05 and 10:10 listed, a new 10:05 becomes row 3.
    int row = mshProducts->rows();
    while (row > 1 && listed(row - 1).DateTime() > added.DateTime())
        --row;
    // The heading isn't in m_rows, hence the index one lower than the row.
    m_rows.insert(row - 1, added);
    mshProducts->addItem(added.cells, row);
}

// The entries show the new record, also when several were selected before.
void frmTimeProduct::showNewRows(const modScheOperations::ProductionEntry &entry) {
    const QString now = VarnekUtiCommon::GetNowStamp();
    // Built from the entry just recorded instead of reading the list again. MachDate is the
    // machine's id followed by the stamp.
    const Tspr made{.Id = entry.record,
                    .MachDate = StrId_Process + entry.stamp,
                    .PN = entry.orderId,
                    .Id_Prod = entry.product,
                    .Qa = entry.rawQuantities[0],
                    .Qb = entry.rawQuantities[1],
                    .Qc = entry.rawQuantities[2],
                    .Qt = entry.quantity,
                    .Id_Author = CurrentPerson().Id,
                    .Created = now,
                    .Paused = entry.kind,
                    .Id_Paused = entry.pausedRecord};
    QList<Tspr> records{made};
    for (const modScheOperations::RelatedProduction &related : entry.related) {
        // Related products that were not stored have no record and get no row. The stored ones
        // share time, order and author with the main record but have their own id and product and
        // a total of 0.
        if (!related.isStored)
            continue;
        records << made;
        records.last().Id = related.record;
        records.last().Id_Prod = related.product;
        records.last().Qt = 0;
    }
    const QList<ListedProduction> rows = modMain::listedProductions(records);
    int row = 0;
    {
        const ui::RedrawOff quiet(*mshProducts);
        modGUI_Uti::UncheckAllRows(mshProducts, MarkColumn);
        for (const ListedProduction &added : rows)
            addRow(added);
        // Looked up after the rows are in, since related records may have moved it.
        row = rowOf(entry.record);
        mshProducts->setCellText(row, MarkColumn, u"1"_s);
        mshProducts->setRow(row);
        repaintRows(); // the squares before the names take room, too
        // Widths are worked out for the whole grid only if one of the new rows doesn't fit.
        if (!std::ranges::all_of(rows, [this](const auto &added) { return fitsColumns(rowOf(added.Id)); }))
            VarnekUti::AutoFitGridColumns(mshProducts, {LinkColumn}, 0);
    }
    mshProducts->ensureRowVisible(row);
    // Passing on the standard that the entry used saves showFields from looking one up.
    LoadRowIntoEntry(row, entry.standard);
    EnableEntryBoxes(true);
    // The mark was set here and not by a press. So the first press on this row keeps it marked
    // instead of starting anew, and chosenRow gives -1 until then.
    m_hasChosen = false;
}
