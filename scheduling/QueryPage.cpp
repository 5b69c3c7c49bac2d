/*
 * Cuts the stored rows into pages that fit the grid's height and shows the current one with its
 * number and the total.
 */
#include "scheduling/QueryPage.h"

#include "core/common/modCommon.h"
#include "core/ui/grids.h"

using namespace Qt::StringLiterals;

void QueryPage::LoadGrid(ui::GridBase *grid, bool reset) {
    if (reset)
        LngPageAct = LngPageTotal = 0;
    grid->clear();
    // A height of ten rows gives 10 - 2 = 8 per page; at least one, as it is a divisor below.
    LngPageNumRecXPage =
        std::max(1, int(modCommon::RoundUp(double(grid->height()) / std::max(1, grid->rowHeight(0)))) - 2);
    if (!m_rows.isEmpty())
        LngPageTotal = int((m_rows.size() + LngPageNumRecXPage - 1) / LngPageNumRecXPage);
    LngPageAct = std::clamp(LngPageAct, 1, std::max(1, LngPageTotal));
    VarnekUti::FillGridFromRows(
        m_rows.mid(qsizetype(LngPageNumRecXPage) * (LngPageAct - 1), LngPageNumRecXPage), grid);
    txtQueryPageActual->setText(QString::number(LngPageAct));
    lblQueryPageTotal->setCaption(u'/' + QString::number(LngPageTotal));
}
