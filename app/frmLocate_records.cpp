// What the locate window does with the records that it has found. The last search decides what they are, not
// the view that is chosen now.
#include "app/frmLocate.h"
#include "app/opinions.h"
#include "app/recordLinks.h"
#include "app/screens.h"
#include "core/lang/VarnekLan.h"
#include "data/machine/Mtp2.h"
#include "data/realTime.h"
#include "production/RecordingWindow.h"

using namespace Qt::StringLiterals;

namespace {

enum ProductionColumn { MachineColumn = 1, ProductColumn = 6, ProductionId = 18, ProductionStamp = 19 };
enum StateColumn { StateId = 13 };
enum InOutColumn { Moment = 1 };

bool hasRow(const ui::FlexGrid *grid) {
    return grid->row() > 0 && grid->row() < grid->rows();
}
QString cell(const ui::FlexGrid *grid, int column) {
    return grid->cellText(grid->row(), column);
}

} // namespace

// One record is chosen at a time: the other list has none.
void frmLocate::productionPressed() {
    if (!hasRow(mshProducts))
        return hideFields();
    mshTimeUsages->setRow(0);
    if (m_searched != Data && m_searched != Results)
        return;
    const ui::WaitCursor wait(this);
    const QString machine = cell(mshProducts, MachineColumn);
    const QString product = cell(mshProducts, ProductColumn);
    const QString record = cell(mshProducts, ProductionId);
    m_fields.SetFieldsPanelEnabled(true, true);
    modFields::PrepareOwnerFields(
        {.owner = product,
         .owner2 = Mtp2::GetId(machine, u"0"_s, product, cell(mshProducts, ProductionStamp)),
         .record = record,
         .machine = machine});
    modFields::LoadFieldValues(u"ProF"_s, u"PrFi_h"_s, record, {.matching = true, .keep = true});
    m_fields.RefreshFieldsPanel(machine, true);
    showBadge(u"TSPR"_s + record);
}

void frmLocate::statePressed() {
    if (!hasRow(mshTimeUsages))
        return;
    if (m_searched == Data && hasRow(mshProducts))
        hideFields();
    mshProducts->setRow(0);
    if (m_searched == Data)
        showBadge(u"TSTU"_s + cell(mshTimeUsages, StateId));
}

void frmLocate::showBadge(const QString &link) {
    modGUI_Uti::ShowLevelBadge(graRecommendation, link);
    m_badgeLink = graRecommendation->visible() ? link : QString();
}

void frmLocate::showBadgeMessage() {
    modMain::ShowLogForLink(this, m_badgeLink);
}

// --- Editing

void frmLocate::edit(const ui::FlexGrid *grid) {
    const ui::WaitCursor wait(this);
    if (m_searched == InOut) {
        m_hasEdited = true;
        return assignPersons(grid);
    }
    const bool isProduction = grid == mshProducts;
    const QString id = cell(grid, isProduction ? int(ProductionId) : int(StateId));
    if (edb().ExistsRecordById(isProduction ? u"TSPR_h"_s : u"TSTU_h"_s, id))
        return void(VarnekLan::ShowMessage(u"RecordArchived"_s));
    const auto &window = RecordingWindow::window(isProduction ? RecordingWindow::ProductionPage
                                                              : RecordingWindow::TimeSheetPage);
    if (window)
        m_hasEdited = window().ShowIn(id, this);
}

void frmLocate::editChosen() {
    for (const ui::FlexGrid *grid : {mshTimeUsages, mshProducts}) {
        if (grid->visible() && hasRow(grid))
            return edit(grid);
    }
    VarnekLan::ShowMessage(u"SelectInGrid"_s);
}

void frmLocate::assignPersons(const ui::FlexGrid *grid) {
    const QDateTime moment = VarnekUtiCommon::ParseDateText(cell(grid, Moment), true);
    if (!moment.isValid())
        return;
    if (VarnekUtiCommon::DateToStamp(moment) < realTime::startOfLiveRecords())
        return void(VarnekLan::ShowMessage(u"RecordArchived"_s));
    screens().assignPersons(
        {.machine = m_machine, .from = VarnekUtiCommon::DateToStamp(moment), .returnTo = this}, {}, false);
}

// --- Messages and measures of the same time

// Of the productions that were found, else what the boxes say.
frmLocate::Period frmLocate::foundPeriod() const {
    if (m_searched == InOut || mshProducts->rows() < 2)
        return period();
    Period found;
    for (int row = 1; row < mshProducts->rows(); ++row) {
        const QString stamp = mshProducts->cellText(row, ProductionStamp);
        found.from = found.from.isEmpty() ? stamp : std::min(found.from, stamp);
        found.to = std::max(found.to, stamp);
    }
    return found;
}

void frmLocate::showRegister() {
    const ui::WaitCursor wait(this);
    const Period found = foundPeriod();
    screens().showRegister({.machine = m_machine, .from = found.from, .to = found.to, .returnTo = this});
}

void frmLocate::showMeasures() {
    const ui::WaitCursor wait(this);
    const Period found = foundPeriod();
    const int row = hasRow(mshProducts) ? mshProducts->row() : 1;
    const QString product = m_searched == InOut ? QString() : mshProducts->cellText(row, ProductColumn);
    screens().locateMeasures({.machine = m_machine, .from = found.from, .to = found.to, .returnTo = this},
                             product, {});
}
