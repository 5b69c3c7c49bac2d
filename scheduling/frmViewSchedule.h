// The work orders of an area, a machine and a period, as a list or as a chart, and what the shop floor does
// with them: start, pause and end them, move them to another machine, correct their history.
#pragma once
#include "core/db/ScreenReader.h"
#include "core/system/PlantChanges.h"
#include "core/ui/Window.h"
#include "data/order/ScheSet.h"
#include "data/order/Scst.h"
#include "fields/FieldsPanel.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/FlexGrid.h"
#include "platform/ui/Timer.h"
#include "production/productionEntry.h"
#include "scheduling/Gantt.h"
#include "scheduling/OrderList.h"
#include "scheduling/periodProduction.h"
#include "scheduling/scheduleSelection.h"

class frmViewSchedule : public Window {
    Q_OBJECT
public:
    frmViewSchedule();
    // From now on links to work orders open here. Once at the start of the program.
    static void plugIn();

    // Which state the list shows: 0 to 3 all that are pending, 4 to 6 that status alone.
    enum ShownStatus { EveryStatus = 7, SameStatus = 8 };
    struct Request {
        QString from; // stamps; empty: the present shift
        QString to;
        QString machine; // the same with area: empty for all
        QString line;
        bool refresh = false; // choose these again, whatever the window shows
        int status = SameStatus;
        QString filter;
        bool search = false;          // read the list again
        QString linked = {};          // this order is shown, whatever its state and time
        bool upcoming = false;        // also what is planned after the shift
        ui::Form *returnTo = nullptr; // without one the window only gets ready
    };
    void ShowIt(const Request &request);
    // With one order selected. False, and the person was told, when there is no such order to see.
    bool ShowIn(const QString &order, ui::Form *returnTo);

    // Somebody has changed orders of that machine: the list says so when it shows them.
    void RefreshMng(const QString &machine, const QString &stamp);

protected:
    void closeBoxPressed() override { leave(); }

private:
    // Switches controls off and back to what they were.
    class Disabled {
    public:
        void disable(const QList<ui::Widget *> &controls);
        void restore();

    private:
        QList<std::pair<ui::Widget *, bool>> m_former;
    };

    // --- Window (frmViewSchedule.cpp)
    layout::Item filters();
    layout::Item orders();
    layout::Item commands();
    layout::Item others();
    void connectControls();
    void bindFields();
    void showFirstTips();
    void fillChoices();
    void applyRequest(const Request &request);
    void showPeriod(const QString &from, const QString &to);
    QString shownPeriod() const;
    void followShift();
    void showInstead(bool chart);
    void viewOrder();
    void leave();
    static void tellFailure(const RunTimeError &failure, const char *procedure, int step);

    // --- List (frmViewSchedule_list.cpp)
    bool Search();
    ScheSet::Filter filter() const; // as the entries are
    void ViewRefresh();
    void fillChart();
    void selectAgain(const QStringList &orders, const QString &current);
    void sortBy(int column);
    void rowClicked();
    void chartSelected();
    void moveSelection(int step);
    modGUI_Uti::ScheduleClick clickOfList() const;
    void ApplySelection();
    struct Selected {
        bool isOne = false;
        QString machine; // of all that are marked
        bool enable = false;
        bool productive = false;
        bool mayRestart = false; // after its end: who plans the area
        int status = Scst::Scheduled;
    };
    Selected selectedRows(const QList<int> &rows) const;
    void SetOrderCommands(const Selected &selected);
    void UpdatePeriodsFlash(int row);
    void SelectionCeased();
    void RemoveOrderRow(const QString &order);
    QList<TarskButton *> statusButtons() const;
    void colourStatusButtons();
    void readNewQuantities();

    // --- Filters, entries and keys (frmViewSchedule_filters.cpp)
    void connectEntries();
    void tellToSearch();
    void lineChosen();
    void machineChosen();
    enum DateCheck { OfSearch, OfMovedStart, OfNewPeriod };
    bool ValidateDateBoxes(DateCheck purpose);
    QString WindowStartStamp() const;
    QString WindowEndStamp() const;
    void keyDown(int &code);

    // --- Changes of status (frmViewSchedule_status.h)
    class StatusChange;
    bool ScheSetStatus(int status, const QString &caption); // true: at least one order has changed

    // --- Commands (frmViewSchedule_commands.cpp)
    void connectCommands();
    void changeStatus(int status, int role, const TarskButton *button);
    void openPlan();
    void showProduction();
    void showMaterials();
    void showMessages();
    void launchQuantityUpdate();
    void reassign();
    int singleRowOrTell() const; // -1 after the person was told
    int markedRowOrTell() const; // the same; who has marked none is told that
    void reassignTo(const QString &line, const QString &machine);
    // The machine makes the order's product from now on, in the state that the order asks for, and the order
    // starts with it (ProductionEntry::startOrder). stopOthers: once all is answered. Nothing: the operator
    // left, or knows why not.
    std::optional<StoredProduction>
    ChangeProductForOrder(const sche &order, bool resetQuantity, bool tellsErp,
                          const std::function<bool()> &stopOthers,
                          const std::function<bool(const QString &stamp, QString &error)> &start);
    void InsertTimeUsageStatus(const QString &machine, const QString &stamp, QString timeUsage, bool tellsErp,
                               bool &hasLaunched);

    // --- Periods of an order (frmViewSchedule_periods.cpp)
    void openPeriods();
    void closePeriods();
    void LoadPeriodsGrid(const QString &selected = {});
    void showPeriods(const QStringList &rows, const QString &selected);
    void followQuantities();
    void readPeriods(const QString &selected = {}); // with their order
    bool arePeriodsAsShown(const sche &order) const;
    bool refusesOldPeriods(); // true: they have changed, and the person was told
    bool holdPeriods(QString &error) const;
    void tellOrderChanged();
    void periodClicked();
    void choosePeriod(int row);
    int selectedPeriod() const; // -1: none
    void markPeriod(int period);
    bool InsertPeriod();
    bool MovePeriodStart();
    bool mayStartAt(int selected, const QString &start) const;
    bool writeStart(int selected, const QString &start);
    OrderPeriod productionOf(int period) const;
    QList<OrderPeriod> workGained(int selected, const QString &former) const;
    void recalculate(const QList<OrderPeriod> &work);
    void repairPeriod(int selected);

    // --- Arrangements (frmViewSchedule_layouts.cpp)
    void showControls();
    void enlarge(bool on);

    ui::Label *lblLine = nullptr;
    ui::ComboBox *cmbLine = nullptr;
    ui::Label *lblMach = nullptr;
    ui::ComboBox *cmbMachine = nullptr;
    ui::Label *lblStatus = nullptr;
    ui::ComboBox *cmbStatus = nullptr;
    ui::Label *lblSince = nullptr;
    ui::TextBox *txtDateFrom = nullptr;
    ui::TextBox *txtTimeFrom = nullptr;
    ui::Label *lblTo = nullptr;
    ui::TextBox *txtDateTo = nullptr;
    ui::TextBox *txtTimeTo = nullptr;
    ui::Label *lblFilter = nullptr;
    ui::TextBox *txtFilter = nullptr;
    TarskButton *cmdSearch = nullptr;
    ui::CheckBox *chkMultiselect = nullptr;
    ui::CheckBox *chkCurrentShift = nullptr;
    ui::CheckBox *chkHistogram = nullptr;
    ui::Label *lblRefresh = nullptr;
    TarskButton *cmdInsert = nullptr;
    TarskButton *cmdScheUpdQT = nullptr;
    ui::GanttChart *g2aGantt1 = nullptr;
    ui::ComboBox *g2aGantt2 = nullptr; // products whose need the histogram shows
    ui::FlexGrid *mshSchePeriods = nullptr;
    ui::ControlArray<ui::ScrollBar> scrVert; // 0 of the orders, 1 of the periods
    ui::ControlArray<ui::ScrollBar> scrHoriz;
    TarskButton *cmdViewType = nullptr;
    TarskButton *cmdGraphExpand = nullptr;
    TarskButton *cmdStartWO = nullptr;
    TarskButton *cmdPause = nullptr;
    TarskButton *cmdEnd = nullptr;
    TarskButton *cmdPrefinish = nullptr;
    TarskButton *cmdCancel = nullptr;
    TarskButton *cmdClose = nullptr;
    TarskButton *cmdURL = nullptr;
    TarskButton *cmdIO = nullptr;
    TarskButton *cmdNewLink = nullptr;
    TarskButton *cmdEditResults = nullptr;
    TarskButton *cmdSchePeriods = nullptr;
    TarskButton *cmdViewOrder = nullptr;
    TarskButton *cmdAssign = nullptr;
    TarskButton *cmdCalendarTSShow = nullptr;
    TarskButton *cmdEdit = nullptr;
    ui::Timer *tmrFlash = nullptr;

    OrderList m_orders{this};
    FieldsPanel m_fields{this};
    Gantt m_driver;
    sche m_order; // the selected one
    modGUI_Uti::ScheduleSelection m_selection;

    QStringList m_lines; // ids, by the positions in the choices; the first stands for all
    QStringList m_machines;
    QString m_line; // chosen; empty for all
    QString m_machine;
    QString m_person;         // whose orders these are
    QString m_shiftEnd;       // stamp
    QString m_shift;          // the entries that show the present shift; empty: they show something else
    QString m_linked;         // order that a link has led to
    ScheSet::Filter m_listed; // what the list shows
    int m_unitScale = 0;      // of the chart
    bool m_showsChart = false;
    bool m_isChartOld = true;
    bool m_isOutOfDate = false;        // somebody has changed orders since they were read
    bool m_hasOtherQuantities = false; // since another window was opened over it
    bool m_isEnlarged = false;
    bool m_isFilling = false; // the choices are being filled by the program
    bool m_isRefreshing = false;
    bool m_isSelecting = false; // a press on a row is being handled
    bool m_isBusy = false;      // orders are being changed
    bool m_tellsItself = false; // the others hear what this list knows
    bool m_hasFilter = false;   // typed

    // The order whose periods are shown, and what the entries held before.
    struct ShownPeriods {
        sche order;
        QList<Scst> periods; // by their start
        Disabled others;
        int status = 0; // position in the choice
        QString date;
        QString time;
        QString filter;
        bool haveChanged = false;
    };
    std::optional<ShownPeriods> m_periods;
    ScreenReader m_reader{this}; // of their quantities
};
