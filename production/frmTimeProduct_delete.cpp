// Deletes the selected productions.
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/lang/confirmDeletion.h"
#include "core/system/ScopeGuard.h"
#include "core/ui/gridBars.h"
#include "data/machine/Macs.h"
#include "data/record/presentStamp.h"
#include "data/recordTexts.h"
#include "production/frmTimeProduct.h"
#include "production/productionChange.h"

using namespace Qt::StringLiterals;

// Takes the ticked productions out of the database and the list, and keeps a single deleted one so
// that it can be entered again. deleteSelected asks mayBeDeleted once for the whole selection,
// then works from the bottom row upwards and reads a record again just before it deletes it.
// showDeleted puts a lone record back into the entries and into m_deleted. When a quantity is
// typed later, leaveDeletedRecord settles whether it replaces that record, and fieldsFor hands
// over its field texts.
static bool mayBeDeleted(const QList<ListedProduction> &records) {
    QStringList names;
    for (const ListedProduction &record : records) {
        // One archived record refuses the whole selection, before the question is asked.
        if (RefusesArchived(u"TSPR"_s, record.Id, record.DateTime()))
            return false;
        names << u"%1, %2, %3"_s.arg(modMain::DateWithMidnight(record.DateTime()), record.Id_Prod,
                                     modCommon::FormatNumberText(record.Qt));
    }
    return VarnekLan::ConfirmsDeletion(names);
}

void frmTimeProduct::deleteSelected() {
    const QList<ListedProduction> records = selectedRecords();
    if (records.isEmpty()) {
        VarnekLan::ShowMessage(chkMultiselect->isTicked() ? u"NeedRow"_s : u"NeedRowOnly1"_s);
        return;
    }
    if (!mayBeDeleted(records))
        return;

    readRules();
    // Copied before the deletion, because startAnew further down resets the field set.
    Deleted deleted{.record = records.first(), .fields = modFields::fields()};
    const std::optional<Making> making = followMachineNow();
    if (!making)
        return;
    // Several records are not put back into the entries, so the stored state is read for a single
    // one alone. Without an answer the method stops while nothing is deleted yet.
    if (records.size() == 1) {
        deleted.asRecorded = modIO::ReadBeforeDeletion(deleted.record);
        if (!deleted.asRecorded) {
            VarnekLan::ShowMessage(u"DatabaseAway"_s);
            return;
        }
    }
    // Taken before the loop, which removes rows and so changes which one is last.
    const QString newest = listed(mshProducts->rows() - 1).Id;
    RecordRights rights(place());
    QString firstChanged;
    bool newestIsGone = false;
    bool isOutdated = false;
    for (auto record = records.crbegin(); record != records.crend(); ++record) {
        if (rights.CheckRecordOwnership(
                *record, {.isDeletion = true, .stamp = record->DateTime(), .prodType = record->prodType}))
            break;
        Tspr stored;
        // A record that is no longer as listed ends the loop. Those already deleted stay deleted,
        // and a changed one also has the list read again at the end.
        if (const Present present = readPresent(*record, stored); present != Present::AsListed) {
            isOutdated = present == Present::Changed;
            break;
        }
        const DeleteResult result = DeleteProduction(stored, record->prodType, isReportedToErp());
        if (result == DeleteResult::Failed)
            break;
        if (result == DeleteResult::Kept)
            continue;
        // Overwritten at each deletion. As the loop runs upwards, the topmost one remains: with
        // rows 3, 5 and 8 deleted it is the time of row 3.
        firstChanged = record->DateTime();
        newestIsGone |= record->Id == newest;
        // Looked up by id, since earlier removals may have moved rows. The heading has no entry in
        // m_rows, so row 4 of the grid is m_rows[3], and both must go together.
        if (const int row = rowOf(record->Id); row > 0) {
            mshProducts->removeItem(row);
            m_rows.removeAt(row - 1);
        }
    }
    modFields::ClearFieldSetStack();
    // Empty means that no record was deleted: the selection and the entries then stay as they are.
    if (firstChanged.isEmpty())
        return isOutdated ? reload() : void();

    if (newestIsGone && BolCurrentPeriod && !m_machine.counts(modMain::GoodProduct))
        Macs::QuickUpdSet(StrId_Process, 0, true);
    tellChanged(firstChanged);
    // Has to come before showDeleted, because ClearQuantities in it sets the quantities to 0 and
    // drops m_deleted.
    startAnew();
    // What the machine makes from now on is no quantity: whoever takes that back goes on as before.
    const bool isOfBefore = making->hasLeft || !BolCurrentPeriod;
    // A record with a Qt of 12 is shown again in either case, one with 0 only under the condition
    // above.
    if (records.size() == 1 && (isOfBefore || deleted.record.Qt != 0))
        showDeleted(deleted);
    modGUI_Uti::SafeSetFocus(txtQ(0)); // else Enter would close the window
    if (isOutdated)
        reload();
}

// Who may not change quantities enters the record again: as it was.
void frmTimeProduct::showDeleted(const Deleted &deleted) {
    // Keeps the change handlers from taking these texts for typed ones.
    const ScopedValue filling(BolFilling, true);
    txtProductId->setText(deleted.record.Id_Prod);
    txtProductId_LostFocus();
    txtPN->setText(deleted.record.PN);
    // With this order noted as seen, leaveOrder doesn't look up a product for it.
    StrLastOrder = txtPN->text();
    // SetTimeBox resets both m_isTimeTyped and m_deleted, so the two are set after it.
    SetTimeBox(deleted.record.DateTime());
    m_isTimeTyped = true;
    m_deleted = deleted;
    m_entries.remember();
}

// Also what is empty there. Another product has its own weight and the like.
FieldAnswers frmTimeProduct::Deleted::fieldsFor(const QString &product) const {
    FieldAnswers answers;
    for (const Field &field : fields) {
        const QStringList texts = field.ValueTexts.isEmpty() ? QStringList(QString()) : field.ValueTexts;
        // The same product gets back each field. Another one gets just the fields that have a
        // value and whose texts differ from their Values.
        if (product == record.Id_Prod || (field.hasValue() && texts != QStringList(field.Values)))
            answers.append({field.Id, field.Var, texts});
    }
    return answers;
}

// Does the quantity that was typed replace the deleted one? Else it was made since. False: what the machine
// makes now can't be read, and the person was told.
bool frmTimeProduct::leaveDeletedRecord() {
    const bool asks =
        BolCurrentPeriod && m_deleted && !m_deleted->isReplaced && !ShownTexts::isTyped(txtTime);
    const bool isCounted = std::ranges::any_of(txtQ, ShownTexts::isTyped);
    // SetTimeBox also drops m_deleted, so there is no question about that record later.
    if (asks && !isCounted && ShownTexts::isTyped(txtProductId))
        SetTimeBox(); // the machine makes another product from now on
    if (!asks || !isCounted)
        return true;
    const bool isGood = BytProdType == modMain::GoodProduct;
    // Leaves out empty parts, so that no stray commas appear: an empty product and the order 17
    // give "17".
    const auto named = [](QStringList names) {
        names.removeAll(QString());
        return names.join(u", "_s);
    };
    QString ifMadeNow;
    try {
        const MadeThen now = madeAt(m_machine, modMain::PresentStamp(StrId_Process));
        ifMadeNow = named({isGood && !ShownTexts::isTyped(txtProductId) ? now.product : txtProductId->text(),
                           ShownTexts::isTyped(txtPN) ? txtPN->text() : now.order.OrderId});
    } catch (const RunTimeError &failure) {
        tellNoAnswer(failure);
        return false;
    }
    const ListedProduction &record = m_deleted->record;
    const QString deleted = named({modMain::DateWithMidnight(record.DateTime()), record.Id_Prod, record.PN});
    // Any answer but No replaces the record. The result is kept in m_deleted, so a second call
    // doesn't ask again.
    m_deleted->isReplaced = VarnekLan::ShowMessage(u"ReplacesDeleted"_s, deleted, ifMadeNow) != VarnekLan::No;
    if (m_deleted->isReplaced)
        return true;
    // Resets m_deleted, into which record refers: record must not be used below this line.
    SetTimeBox();
    if (isGood)
        return true;
    const QString bad = txtProductId->text(); // as if it was typed: the machine makes good ones
    // The box is remembered while empty. The text put back afterwards differs from that and so
    // counts as typed.
    txtProductId->setText({});
    ShownTexts::remember(txtProductId);
    txtProductId->setText(bad);
    return true;
}
