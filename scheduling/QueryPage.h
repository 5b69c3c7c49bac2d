// The rows of a long list, of which a grid shows one page at a time. Whoever turns the pages sets the page
// and loads again:
//
//     m_pages.StoreGridData(rows);
//     m_pages.LoadGrid(grdProducts, true);
//     ...
//     ++m_pages.LngPageAct;
//     m_pages.LoadGrid(grdProducts, false);
#pragma once
#include "platform/ui/GridBase.h"
#include "platform/ui/Label.h"
#include "platform/ui/TextBox.h"

class QueryPage {
public:
    int LngPageAct = 0; // from 1; 0: the first
    int LngPageNumRecXPage = 0;
    int LngPageTotal = 0;
    ui::TextBox *txtQueryPageActual = nullptr;
    ui::Label *lblQueryPageTotal = nullptr;

    void StoreGridData(const QStringList &rows) { m_rows = rows; }
    // What fits into the grid. A page that doesn't exist becomes the nearest one. reset: after new rows.
    void LoadGrid(ui::GridBase *grid, bool reset);

private:
    QStringList m_rows;
};
