// Drives the Gantt chart of the scheduling windows: the work orders of a list as bars below their areas. A
// window has one driver as long as it lives and passes its controls to every call.
#pragma once
#include "core/localstore/VarnecPDB.h"
#include "data/order/sche.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/Form.h"
#include "platform/ui/GanttChart.h"

#include <QStringList>

class Gantt {
public:
    enum Column {
        ColId,
        ColName,
        ColOrderId,
        ColDuration,
        ColStart,
        ColFinish,
        ColPred,
        ColResources,
        ColWBS,
        ColPlanning,
        ColProcesses,
        ColDueDate,
        ColWork,
        ColStatus
    };

    // Set it where the window would close or cancel while a refresh runs: it ends at the next order. The
    // window may go only when Loading() is over.
    bool LoadAbort = false;
    bool Loading() const { return m_isLoading; }
    // While code copies a selection between chart and grid.
    bool BolPreventLoops = false;

    // --- Set-up (Gantt.cpp)
    // When a window opens. The results are the products whose need the histogram can show.
    void Initialize(ui::Form *form, ui::GanttChart *chart, ui::ComboBox *results, bool moveAndResize,
                    int unitScale);
    // Empties the chart and gives it its columns. Before every refresh.
    static void GanttColumnsInitialize(ui::GanttChart *chart, bool moveAndResize, int unitScale);
    // A second chart that shows how busy the resources are.
    static void GanttResources(ui::GanttChart *resources);
    // Colours and signs of an order's status.
    static void ShowStatus(ui::GanttChart *chart, int row, int status);

    // --- Filling (Gantt_refresh.cpp)
    struct View {
        ui::Form *form = nullptr;
        ui::GanttChart *chart = nullptr;
        ui::ComboBox *results = nullptr;
        QString line; // chosen area
        QString lineDescription;
        QString machine; // chosen machine
        bool isFiltered = false;
        bool quiet = false; // errors are not shown
        bool showsLoad = false;
        bool readOnly = false;
    };
    // issues: a text for each of the rows. The chart must be empty.
    void GanttRefresh(const View &view, const QList<sche::Row> &rows, QStringList &issues);
    // The row of an area, by its id; a new one stands under the parent.
    static int InsertArea(ui::GanttChart *chart, int parent, const QString &line, const QString &description,
                          bool isMovable, QHash<QString, int> &known);
    // Writes an order's row and bar anew.
    static void ShowOrder(ui::GanttChart *chart, int row, const sche::Row &shown);
    // From and to the edges that a type of Scsc tells.
    static void ShowLinkType(ui::GanttChart *chart, const QString &link, int type);
    // What the list says about an order that is late, will be, or has ended so.
    static QString GanttIssueRefresh(const sche::Row &shown);
    // Who works on the order's machine when it starts, as of the last refresh.
    QStringList FindResourcesById_Sche(const QString &order) const { return m_resources.value(order); }

    // --- Selection (Gantt.cpp)
    void SelectItemById_Sche(ui::GanttChart *chart, const QString &order, bool select, bool scrollTo);
    void UnselectItems(ui::GanttChart *chart);
    static QString GetItemName(const ui::GanttChart *chart, int row);

    // --- Needs of materials (Gantt_needs.cpp)
    // The quantity of a product that the order needs. Adds the products of all its inputs, as
    // "id-description", to a sorted list; without a product the first one of that list counts.
    double WorkingOrderQuantityTargetInput(const QString &order, const QString &product,
                                           QStringList &products);
    // What the stock has of it.
    static double StockQt(const QString &product);
    // The load of the chart becomes the need of this product, its limit the stock.
    void ShowNeed(ui::GanttChart *chart, const QString &product);
    // The same for one order, whose inputs may be others now.
    void ShowNeedOf(ui::GanttChart *chart, int row, const sche &order, const QString &product);

    // --- Plan (Gantt_calendar.cpp)
    // Shows shifts and the days on which no machine works; read again when the plan has changed.
    void CalendarUpdate(ui::GanttChart *chart);
    // For who comes back to the chart, perhaps from the calendar.
    void followCalendar(ui::GanttChart *chart);
    // When the machines are not available, as text for the automatic planning.
    static QString CreateCalendarJson(const QStringList &machines);
    // The machines that can make the product at this step of its route. Without a step, which names the area,
    // those of the order's own one, as long as it has any.
    static QStringList PossibleMachines(const QString &order, const QString &product,
                                        const QString &orderAndStep, bool keepInSameProcess,
                                        const QString &machine, const QString &line = {});
    // The same as text.
    static QString WorkingOrderPossibleProcesses(const QString &order, const QString &product,
                                                 const QString &orderAndStep, bool keepInSameProcess,
                                                 const QString &machine);

private:
    struct Input {
        QString product; // id-description
        double quantity;
    };
    class Refresh;
    void readInputs(const QList<sche> &orders);

    bool m_isLoading = false;
    bool m_isCalendarDone = false;
    VarnecPDB::Watch m_calendar{{QStringLiteral("TSTF"), QStringLiteral("Shif"), QStringLiteral("Mach")}};
    QHash<QString, QStringList> m_resources;
    QHash<QString, QList<Input>> m_inputs;
};
