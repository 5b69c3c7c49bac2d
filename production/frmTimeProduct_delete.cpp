// Deletes the selected productions.
#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/lang/confirmDeletion.h"
#include "core/ui/gridBars.h"
#include "data/machine/Macs.h"
#include "data/recordTexts.h"
#include "production/frmTimeProduct.h"
#include "production/productionChange.h"

using namespace Qt::StringLiterals;

static bool mayBeDeleted(const QList<ListedProduction> &records) {
    QStringList names;
    for (const ListedProduction &record : records) {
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
    const std::optional<Making> making = followMachineNow();
    if (!making)
        return;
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
        if (const Present present = readPresent(*record, stored); present != Present::AsListed) {
            isOutdated = present == Present::Changed;
            break;
        }
        const DeleteResult result = DeleteProduction(stored, record->prodType, isReportedToErp());
        if (result == DeleteResult::Failed)
            break;
        if (result == DeleteResult::Kept)
            continue;
        firstChanged = record->DateTime();
        newestIsGone |= record->Id == newest;
        if (const int row = rowOf(record->Id); row > 0) {
            mshProducts->removeItem(row);
            m_rows.removeAt(row - 1);
        }
    }
    modFields::ClearFieldSetStack();
    if (firstChanged.isEmpty())
        return isOutdated ? reload() : void();

    if (newestIsGone && BolCurrentPeriod && !m_machine.counts(modMain::GoodProduct))
        Macs::QuickUpdSet(StrId_Process, 0, true);
    tellChanged(firstChanged);
    startAnew();
    // Who may not change quantities enters the record again: at its time, unless the present one will do.
    if (records.size() == 1 && (making->hasLeft || !BolCurrentPeriod)) {
        SetTimeBox(firstChanged);
        m_isTimeTyped = true;
    }
    modGUI_Uti::SafeSetFocus(txtQ(0)); // else Enter would close the window
    if (isOutdated)
        reload();
}
