// Shows who changed a record, when and to what: its stored versions in an audit table.
#pragma once
#include "core/ui/Window.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/FlexGrid.h"
#include "platform/ui/Label.h"
#include "platform/ui/ScrollBar.h"

class frmAudit : public Window {
    Q_OBJECT
public:
    frmAudit();

    // Another record of the table ("Caut_a") can be chosen there.
    void ShowIt(ui::Form *returnTo, const QString &table, const QString &id = {});
    void RefreshGrid(const QString &id);

private:
    ui::Label *lblId = nullptr;
    ui::ComboBox *cmbId = nullptr;
    TarskButton *cmdSearch = nullptr;
    TarskButton *cmdClose = nullptr;
    ui::FlexGrid *mshAudit = nullptr;
    ui::ScrollBar *scrVert = nullptr;
    ui::ScrollBar *scrHoriz = nullptr;

    QString m_table;
};
