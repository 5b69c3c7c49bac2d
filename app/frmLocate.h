// Finds what happened on machines in a period: production, time usages, and who clocked in and out. From
// there the records open in the windows that edit them.
#pragma once
#include "core/ui/Window.h"
#include "data/record/periodRows.h"
#include "fields/FieldsPanel.h"
#include "graphics/Path.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/FlexGrid.h"
#include "platform/ui/PictureBox.h"
#include "platform/ui/ScrollBar.h"

class frmLocate : public Window {
    Q_OBJECT
public:
    frmLocate();

    // The machine may be a comma list. With an order, or refresh, production is searched at once.
    void ShowIt(const ShowRequest &request, const QString &order = {});

protected:
    void closeBoxPressed() override;

private:
    // The records that a view shows; its place in the list is another one.
    // The charts have the numbers that the web server knows them by.
    enum View { ProductionPath, Speed, Consumption, ConsumptionCost, Data, InOut, Results, States };
    struct Period {
        QString from;
        QString to; // included
    };
    struct Found {
        bool isFiltered = false; // by user-defined fields
        bool failed = false;
    };

    // --- What to look for (frmLocate.cpp)
    void connectEntries();
    void fillViews();
    void fillMachines();
    View view() const { return m_views.value(cmbGrdType->listIndex(), Data); }
    void machineChanged();
    void followMachine();
    bool isChart() const { return view() < Data; }
    void viewChanged();
    void placeResults();
    void fillConsumptionTypes();
    void showPeriod(const QString &from, const QString &to);
    bool maySearch();
    bool mayStandIn(ui::TextBox *box, int type);
    void fillFromShift();
    Period period() const;
    void prepareFields();
    void hideFields();

    // --- The search (frmLocate_search.cpp)
    void search();
    bool takeFilter();
    void read();
    void readEdited();
    void searchData();
    QStringList searchedMachines() const;
    Found findProduction();
    void findStates(const Period &period);
    void findInOut();
    void drawChart();
    void show(ui::FlexGrid *grid, const QStringList &rows);

    // --- What was found (frmLocate_records.cpp)
    void productionPressed();
    void statePressed();
    void showBadge(const QString &link);
    void showBadgeMessage();
    void edit(const ui::FlexGrid *grid);
    void editChosen();
    void assignPersons(const ui::FlexGrid *grid);
    Period foundPeriod() const;
    void showRegister();
    void showMeasures();

    ui::Label *lblMach = nullptr;
    ui::Label *lblVisType = nullptr;
    ui::Label *lblOrder = nullptr;
    ui::Label *lblCons = nullptr;
    ui::Label *lblSince = nullptr;
    ui::Label *lblTo = nullptr;
    ui::Label *lblStatus = nullptr;
    ui::ComboBox *cmbMachine = nullptr;
    ui::ComboBox *cmbGrdType = nullptr;
    ui::ComboBox *cmbConsType = nullptr;
    ui::TextBox *txtPN = nullptr;
    ui::TextBox *txtStart = nullptr;
    ui::TextBox *txtStartTime = nullptr;
    ui::TextBox *txtEnd = nullptr;
    ui::TextBox *txtEndTime = nullptr;
    ui::CheckBox *chkOpened = nullptr;
    TarskButton *cmdSearch = nullptr;
    ui::PictureBox *picPath = nullptr;
    ui::FlexGrid *mshProducts = nullptr;
    ui::FlexGrid *mshTimeUsages = nullptr;
    ui::ControlArray<ui::ScrollBar> scrVert;
    ui::ControlArray<ui::ScrollBar> scrHoriz;
    TarskButton *cmdClose = nullptr;
    TarskButton *cmdRegistry = nullptr;
    TarskButton *cmdLocateSPC = nullptr;
    TarskButton *cmdEdit = nullptr;
    TarskButton *graRecommendation = nullptr;
    FieldsPanel m_fields{this};
    Path m_path{this};

    QString m_language;        // of the views and headings
    QList<View> m_views;       // of the items in cmbGrdType
    QStringList m_machineIds;  // of those in cmbMachine behind the first one
    QStringList m_machineList; // those of the opening, as long as none is chosen
    QString m_machine;         // empty: several
    View m_searched = Data;    // what the rows are
    modMain::ProductionFilter m_filter;
    bool m_hasEdited = false; // in another window, which leads back here
    QString m_badgeLink;
};
