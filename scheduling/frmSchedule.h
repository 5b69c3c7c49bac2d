// Where planners move, change and release the orders of their areas, on a list or a chart. Everything waits
// in PendingChanges until they apply it.
#pragma once
#include "app/screens.h"
#include "core/lang/MessageWindow.h"
#include "data/order/ScheSet.h"
#include "fields/FieldsPanel.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/Dialogs.h"
#include "platform/ui/FlexGrid.h"
#include "platform/ui/ImageList.h"
#include "platform/ui/Menu.h"
#include "platform/ui/Tree.h"
#include "scheduling/AutoPlanner.h"
#include "scheduling/Gantt.h"
#include "scheduling/OrderImport.h"
#include "scheduling/OrderList.h"
#include "scheduling/OrderPlanner.h"
#include "scheduling/PendingChanges.h"
#include "scheduling/scheduleSelection.h"

class frmSchedule : public Window, public OrderPlanner {
    Q_OBJECT
public:
    frmSchedule();
    // From now on other windows open the plan here. Once at the start of the program.
    static void plugIn();

    // False when it asks for an order that the list does not have.
    bool ShowIt(const Screens::PlanRequest &request);
    bool ShowIn(const QString &order, ui::Form *returnTo);
    void ViewRefresh();
    // One order a row; those that exist may be replaced (frmSchedule_import.cpp).
    void ImportCsvFile(const QString &path);

    // --- What the order dialog hands over (frmSchedule_orders.cpp)
    bool CheckIfOrderIdExistsInTable(const QString &orderId) const override;
    QList<orderHistory::Correction> waitingCorrections() const override { return m_pending.corrections(); }
    bool InsertNew(const PlannedOrder &order) override;
    void replaceOrder(const PlannedOrder &order) override;
    void ordersEntered() override;

protected:
    void closeBoxPressed() override { leave(); }

private:
    // They stand beside the chart: its rows are worth more than its width.
    static constexpr double commandsWidth = 104;

    // --- Window (frmSchedule.cpp)
    layout::Item choices();
    layout::Item plan();
    layout::Item commands();
    layout::Item foot();
    void connectControls();
    void connectCommands();
    void bindFields();
    void showFirstTips();
    void fillChoices();
    void chooseLine();
    void emptyPlan();
    void leave();

    // --- List, issues and views (frmSchedule_grid.cpp)
    enum View { OrdersView, IssuesView, ChartView, TreeView };
    void ShowView(View view);
    void showCommands();
    bool readPlan(const ScheSet::Filter &filter);
    sche::GridRows withWaiting(const sche::GridRows &stored) const;
    void enlarge(bool on);
    bool LocateNext();
    void sortBy(int column);
    void fillIssues(const QStringList &issues);
    void showIssue(const QString &order, const QString &orderId, const QString &issue);
    void issuePressed();
    void rowClicked();
    void selectOrder(int row);
    modGUI_Uti::ScheduleClick clickOfList() const;

    // --- Orders (frmSchedule_orders.cpp)
    bool mayPlan() const { return m_shown.baseline == 0; }
    bool isLocked(const sche &order) const;
    bool IsRowLockedForUser(int row) const { return isLocked(m_orders.order(row)); }
    void insertRow(const PlannedOrder &planned, int replaced = -1);
    void showRow(int row, const sche &order);
    void showBesideTheList(const sche::Row &shown); // on the chart and among the issues
    int chartAreaOf(const sche &order, const QString &description);
    // False after telling the planner why not.
    bool changeRow(const QString &order, const std::function<void(sche &order)> &change);
    static void promiseEnd(sche &order);
    static void planAt(sche &order, const QString &start, const QString &end); // stamps
    static std::optional<modFieldsGen::EnteredValues> askFields(const PlannedOrder &planned,
                                                                const QString &subject = {});
    void focusPlan();
    void showPending();
    void openOrder(bool isNew);
    void deleteSelected();
    void removeOrder(const QString &order);

    // --- Writing (frmSchedule_apply.cpp)
    enum Force { MayDecline, DropsDeclined };
    bool ApplyPendingChanges(Force force); // asks first; false: the planner stays
    bool writeChanges();                   // false: something is left
    void readOrdersAgain();
    void discardChanges();
    void release();
    void releaseTo(int status);
    bool askScheduler(int row, int status, std::optional<int> &answer);

    // --- Chart (frmSchedule_gantt.cpp)
    void connectChart();
    void chartSelected();
    void barMoved(int task);
    void commentEdited(int task, const QString &comment);
    bool mayLink(int from, int to);
    void linkDrawn(const QString &link);
    void deleteLink();
    void forgetLink(const QString &successor, const QString &predecessor); // in the list
    QString orderAt(int task) const;                                       // empty for an area
    int rowOfTask(int task) const; // -1 for an area, or when it may not be changed
    void changeLinks(const QString &successor,
                     const std::function<void(QStringList &, QStringList &)> &change);

    // --- Import (frmSchedule_import.cpp)
    class Importing;
    void importOrders();
    bool ImportFromClipboard(bool asks); // else what is usual counts
    class FileImport;                    // frmSchedule_fileImport.h
    bool goesOn(qsizetype done, qsizetype all, Progress &progress);

    // --- Building on the chart (frmSchedule_structure.cpp)
    void connectStructure();
    bool mayBuild() const;
    void CreateBar(bool isArea);
    bool holdsOnly(int parent, int type, int except) const;
    void indent();
    void unindent();
    void moveBelow(int row, int parent);
    void DeleteChartItem(int row);

    // --- Areas and machines (frmSchedule_tree.cpp)
    void connectTree();
    void fillTree();
    void readPlantAgain();
    void chooseArea(const ui::TreeNode *node);
    void showMachine(const ui::TreeNode *node);
    void EnableTreeMenu(const ui::TreeNode *node);
    enum TreeAction { DeleteNode = 1, AuthorizePersons = 2, CreateBaseline = 3, Synchronize = 5 };
    void RunTreeAction(TreeAction action);
    bool runOn(const ui::TreeNode *node, TreeAction action, int baseline, QString &error);
    void synchronize(const ui::TreeNode *node);

    // --- Automatic planning (frmSchedule_planning.cpp)
    class Searching;
    void PlanAutomatically();
    struct PlanWishes {
        bool keepMachines;
        qint64 from; // seconds since the epoch
    };
    std::optional<PlanWishes> askPlanWishes(); // nothing: the planner left
    void planDrafts(const PlanWishes &wishes);
    void moveFollowers();
    QList<int> rowsToPlan() const;       // chosen drafts that this person may change
    QList<sche::Row> rowsBehind() const; // what may move when they do
    // The row of each one comes along.
    QList<AutoPlanner::Task> tasksToPlan(bool keepMachines, QList<sche::Row> &rows) const;
    void findPredecessors(QList<AutoPlanner::Task> &tasks, const QList<sche::Row> &rows) const;
    QList<sche> ordersNow(const QString &condition) const;
    void search(AutoPlanner &planner, int most);
    bool improve(AutoPlanner &planner, qint64 usedMilliseconds); // false: the planner left
    // The numbers of the orders that it moves.
    QStringList ApplyPlanPossibility(const QList<AutoPlanner::Task> &tasks, const QList<sche::Row> &rows,
                                     const AutoPlanner::Possibility &plan);

    // --- Priorities (frmSchedule_priorities.cpp)
    void PrioritizeByWbs();
    void UpdateOrderByPriority(int step);
    bool postpone(int row);
    void offerNumbers();
    void RenumberPriorities();

    ui::Label *lblLine = nullptr;
    ui::ComboBox *cmbLine = nullptr;
    ui::Label *lblMachine = nullptr;
    ui::ComboBox *cmbMachine = nullptr;
    ui::Label *lblStatus = nullptr;
    ui::ComboBox *cmbStatus = nullptr;
    TarskButton *cmdSearch = nullptr;
    ui::TextBox *txtLocate = nullptr;
    TarskButton *cmdLocate = nullptr;
    ui::CheckBox *chkMultiselect = nullptr;
    TarskButton *cmdInsert = nullptr;
    TarskButton *cmdModify = nullptr;
    TarskButton *cmdDelete = nullptr;
    ui::GanttChart *g2aGantt1 = nullptr;
    ui::ComboBox *g2aGantt2 = nullptr; // products whose need the load shows
    ui::FlexGrid *mshScheIssues = nullptr;
    ui::Tree *treMain = nullptr;
    ui::ImageList *iml1 = nullptr;
    ui::ControlArray<ui::ScrollBar> scrVert; // 0 of the orders, 1 of the issues
    ui::ControlArray<ui::ScrollBar> scrHoriz;
    ui::ControlArray<TarskButton> cmdViewType; // 0 the tree, 1 list or chart
    TarskButton *cmdRequirements = nullptr;
    TarskButton *cmdGraphExpand = nullptr;
    TarskButton *cmdPrioritize = nullptr;
    ui::ControlArray<TarskButton> cmdUpdateOrder;
    TarskButton *cmdReschedule = nullptr;
    TarskButton *cmdStopAutoSche = nullptr;
    TarskButton *cmdRelease = nullptr;
    TarskButton *cmdCalendarTSShow = nullptr;
    TarskButton *cmdInOut = nullptr;
    TarskButton *cmdCancel = nullptr;
    TarskButton *cmdImport = nullptr;
    TarskButton *cmdExport = nullptr;
    ui::Label *lblBaseline = nullptr;
    ui::ComboBox *cmbBaseline = nullptr;
    TarskButton *cmdURL = nullptr;
    TarskButton *cmdApply = nullptr;
    ui::Menu *mnuRoot = nullptr;  // of the tree
    ui::Menu *mnuGantt = nullptr; // of the chart's rows
    ui::Menu *mnuLink = nullptr;  // after a link was drawn
    ui::FileDialog *cdi1 = nullptr;

    OrderList m_orders{this};
    FieldsPanel m_fields{this};
    Gantt m_driver;
    sche m_order; // the selected one
    modGUI_Uti::ScheduleSelection m_selection;
    PendingChanges m_pending;
    QHash<QString, QString> m_endsOfBars; // those of the orders, by id and what the bar showed

    QStringList m_lines; // ids, by the positions in the choices; the first stands for all
    QStringList m_machines;
    QString m_line; // chosen; empty for all
    QString m_machine;
    ScheSet::Filter m_shown;   // of the list; baseline 0: the live plan
    bool m_isOutdated = false; // others have changed what the list shows
    int m_unitScale = 0;
    QStringList m_openNodes; // keys, upper case, in ascending order
    QStringList m_newIds;    // of machines and areas that nobody has written yet
    int m_linkType = 0;      // chosen last
    int m_mostPossibilities = 1000;
    View m_view = OrdersView;
    View m_mainView = OrdersView; // to which the issues lead back
    bool m_isEnlarged = false;
    bool m_locatesFromTop = true; // what is looked for was typed or read anew
    bool m_isChanging = false;    // the window itself changes list and chart
    bool m_isImporting = false;
    bool m_stops = false;       // a long work
    bool m_isSelecting = false; // a press on a row is being handled
};
