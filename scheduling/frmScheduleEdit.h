// One work order: a new one, a copy, one to change or one to read. What is accepted goes to the planning
// screen, which writes it later.
#pragma once
#include "app/frmEnterNumber.h"
#include "data/order/RouteStep.h"
#include "fields/FieldsPanel.h"
#include "platform/ui/CheckBox.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/Dialogs.h"
#include "platform/ui/Shape.h"
#include "scheduling/OrderPlanner.h"
#include "scheduling/scheduleTimes.h"

class frmScheduleEdit : public Window, public TakesEntries {
    Q_OBJECT
public:
    frmScheduleEdit();
    // From now on other windows show orders here. Once at the start of the program.
    static void plugIn();

    enum Mode { New, Copy, Change, View };
    struct Opening {
        Mode mode = New;
        sche order = {}; // to copy, change or read
        QString line;    // of a new one; may be empty
        QString machine;
        ui::Form *returnTo = nullptr;
        OrderPlanner *planner = nullptr; // nobody needs one to read
        OrderBelongings belongings = {}; // what the planner has changed already and not applied
    };
    void ShowIt(const Opening &opening);

    void MyFieldsRefresh();
    void txtProduct_LostFocus();
    void entryTaken(int operation, const QString &text) override;

protected:
    void closeBoxPressed() override { cancel(); }

private:
    // A number whose box may show it rounded. Only what somebody types replaces it.
    struct Measure {
        ui::TextBox *box = nullptr;
        double value = 0;
        QString shown;

        void show(double newValue, double unit, int decimals);
        double in(double unit) const;
        bool isNumber() const;
    };
    enum Decimals { AllDecimals = -1, Three = 3 };

    // --- Window (frmScheduleEdit.cpp)
    layout::Item whatIsMade();
    layout::Item whereAndWhen();
    layout::Item pages();
    void connectControls();
    void connectCommands();
    void ShowPage(int page);
    void markChanged();
    // Who may get others now: a changed order keeps its own until the plan is applied.
    QString ownerOfNew(const QString &present, const QString &handedOver) const;
    bool isNewOrder() const { return m_mode == New || m_mode == Copy; }
    void cancel();
    void CloseDialog();
    void showMaterials();
    void showRoute();
    void showRights();

    // --- Filling (frmScheduleEdit_filling.cpp)
    void fillChoices(const Opening &opening);
    void fillMachines();
    void fillFrom(const sche &order);
    void ClearForNew();
    bool mayChangeStatus() const;
    void FillStatusCombo();
    void FillRouteCombo();
    void selectRoute();
    void chooseLine();
    void chooseMachine();
    void chooseUnit();
    void enableTimes();
    void selectMachine(const QString &machine);
    void selectTimeUsage(const QString &timeUsage);
    void connectChoices();

    // --- Entries (frmScheduleEdit_input.cpp)
    enum EntryEffect { NoEffect = 0, OnEstimate = 1, OnDuration = 2, InPercent = 4 };
    void connectEntries();
    void connectEntry(ui::TextBox *box, const QString &name, int type = VarnekUtiCommon::TextValue,
                      int effects = NoEffect);
    void connectTimes();
    void keyDown(int &code);
    void entryLeft(int effects);
    void takeNumber();
    void settleEntries();
    void confirmThousands(Measure &quantity) const;
    double unitSeconds() const;
    double share() const { return m_inPercent ? 0.01 : 1; } // of one, that a shown one is
    modGUI_Uti::ScheduleInputs typedInputs() const;
    std::optional<sche> orderToEstimate(bool check) const;
    void showEstimate(const QString &end, int seconds);
    void RefreshEstimate(bool check);
    void CalcDueDate(bool check);
    void estimateAgain(bool check);
    void ShowTimes(double cycle, double setup, double teardown, bool recalculate);
    void RecalcDuration();
    void ApplyTypedDuration();
    void ApplyTimeUsageStandard();
    void showTimesOf(const sche &order);
    void showTimesOfChoice(); // of machine and product
    void timeUsageChosen();
    QString GetTimeUsageId(bool orNone) const;
    QString plannedStart() const; // stamp
    QStringList startAndEnd() const;
    QHash<QString, QStringList> typedFields() const;
    QHash<QString, QStringList> copiedFields() const;

    // --- Product, inputs and outputs (frmScheduleEdit_product.cpp)
    void PickProduct();
    bool lookUpProduct();
    void showUnit();
    using MaterialsBasis = std::tuple<QString, double, double>; // product, quantity and target
    MaterialsBasis materialsBasis() const;
    bool RegenerateInputsOutputs(); // false: cancelled
    bool countMaterials();          // for the quantity that is shown

    // --- Checks (frmScheduleEdit_check.cpp)
    class Check;
    bool ValidateOrder();
    bool CheckRequiredInput();
    void ShowInputError(const modGUI_Uti::InputFault &fault);

    // --- Accepting (frmScheduleEdit_save.cpp)
    void accept();
    void tellMissingStandard() const;
    bool confirmStartAndEnd();
    bool confirmOrderId();
    PlannedOrder enteredOrder() const;
    QStringList estimateBasis() const;
    static void forgetWork(sche &order); // of the one that a new order is made from
    bool mayHaveWorked(const sche &order) const;
    bool insertOrder();
    bool SaveOrderChanges(const QString &route);
    bool ConfirmRoute(bool &explode);
    bool CopyRouteToOrder(bool &copied);
    bool ApplyFirstRouteStep();
    void applyStep(const Rost &step, const QString &machine);
    void ExplodeRoute(double target, const QList<Rost> &steps);

    ui::Label *lblOrderActive = nullptr;
    ui::TextBox *txtOrderId = nullptr;
    ui::Label *lblOperation = nullptr;
    ui::TextBox *txtOperation = nullptr;
    ui::Label *lblProd = nullptr;
    ui::TextBox *txtProduct = nullptr;
    ui::Label *lblProduct = nullptr;
    ui::Label *lblTarget = nullptr;
    ui::TextBox *txtTarget = nullptr;
    ui::Label *lblQt = nullptr;
    ui::TextBox *txtQT = nullptr;
    ui::CheckBox *chkUpdQT = nullptr;
    TarskButton *cmdIO = nullptr;
    ui::Label *lblComment = nullptr;
    ui::TextBox *txtComment = nullptr;
    ui::Label *lblLine = nullptr;
    ui::ComboBox *cmbLine = nullptr;
    ui::Label *lblMach = nullptr;
    ui::ComboBox *cmbMachine = nullptr;
    ui::Label *lblPlannedStart = nullptr;
    ui::TextBox *txtDate = nullptr;
    ui::TextBox *txtTime = nullptr;
    ui::Label *lblEstimatedEnd = nullptr;
    ui::Label *lblEstimatedFinishDate = nullptr;
    ui::Label *lblDueDate = nullptr;
    ui::TextBox *txtDueDateDate = nullptr;
    ui::TextBox *txtDueDateTime = nullptr;
    ui::Label *lblStarted = nullptr;
    ui::TextBox *txtStartedDate = nullptr;
    ui::TextBox *txtStartedTime = nullptr;
    ui::Label *lblEnded = nullptr;
    ui::TextBox *txtEndedDate = nullptr;
    ui::TextBox *txtEndedTime = nullptr;
    ui::Shape *shaPage = nullptr;
    ui::Label *lblStatus = nullptr;
    ui::ComboBox *cmbStatus = nullptr;
    ui::Label *lblWBS = nullptr;
    ui::TextBox *txtWBS = nullptr;
    ui::Label *lblTimeUsage = nullptr;
    ui::ComboBox *cmbTimeUsage = nullptr;
    ui::Label *lblRoute = nullptr;
    ui::ComboBox *cmbRoute = nullptr;
    TarskButton *cmdRoute = nullptr;
    ui::Label *lblRef = nullptr;
    ui::TextBox *txtRef = nullptr;
    ui::Label *lblURL = nullptr;
    ui::TextBox *txtURL = nullptr;
    TarskButton *cmdSel = nullptr;
    TarskButton *cmdURL = nullptr;
    ui::CheckBox *chkDuration = nullptr;
    ui::TextBox *txtDuration = nullptr;
    ui::ControlArray<ui::Label> lblSecs;
    ui::Label *lblSetupTime = nullptr;
    ui::TextBox *txtSetupTime = nullptr;
    ui::Label *lblTeardownTime = nullptr;
    ui::TextBox *txtTeardownTime = nullptr;
    ui::Label *lblCycleT = nullptr;
    ui::TextBox *txtCycleT = nullptr;
    ui::Label *lblCycleQ = nullptr;
    ui::TextBox *txtCycleQ = nullptr;
    ui::Label *lblCycleQUnit = nullptr;
    ui::Label *lblTimeUnit = nullptr;
    ui::ComboBox *cmbTimeUnit = nullptr;
    ui::Label *lblPlanning = nullptr;
    ui::ComboBox *cmbPlanning = nullptr;
    ui::Label *lblEstiMethod = nullptr;
    ui::ComboBox *cmbEstiMethod = nullptr;
    ui::CheckBox *chkDueDateCalc = nullptr;
    ui::CheckBox *chkRecurring = nullptr;
    ui::CheckBox *chkDisableNotif = nullptr;
    TarskButton *cmdMore = nullptr;
    TarskButton *cmdCancel = nullptr;
    TarskButton *cmdAccept = nullptr;
    ui::FileDialog *cdi1 = nullptr;
    QList<ui::Widget *> m_firstPage;
    QList<ui::Widget *> m_secondPage;

    FieldsPanel m_fields{this};
    FieldSet m_loadedFields; // as they were read: the others have been typed

    Mode m_mode = New;
    QPointer<ui::Form> m_returnTo;
    OrderPlanner *m_planner = nullptr;
    sche m_order; // as it was handed over
    QString m_id; // of the order that is being made or changed

    // The ids behind the choices, and those that are chosen.
    QStringList m_lines;
    QStringList m_machines;
    QStringList m_timeUsages;
    QStringList m_routes;
    QString m_line;
    QString m_machine;
    QString m_lastMachine;                   // whose times are shown; another area may not have it
    QHash<QString, QString> m_machineInLine; // that was chosen there: it comes back with its area
    bool m_maySetStatus = false;             // in that area

    Measure m_cycleTime; // seconds
    Measure m_setupTime;
    Measure m_teardownTime;
    Measure m_cycleQuantity;
    Measure m_quantity;
    Measure m_target;
    int m_unit = 0;   // of time, that is shown
    QString m_number; // for which the operation stands there
    QString m_shownDuration;
    bool m_isDurationTyped = false; // the cycle follows from it
    QString m_shownComment;         // without the line ends that it may have

    QString m_product; // that was looked up last
    bool m_isProductKnown = false;
    bool m_inPercent = false;

    QString m_estimatedEnd; // stamp; empty: unknown
    int m_plannedSeconds = 0;
    QStringList m_shownStartAndEnd; // right after opening
    bool m_isLoading = false;
    bool m_hasOtherRoute = false;                   // somebody has chosen one
    std::optional<MaterialsBasis> m_materialsBasis; // what they were made for, or are to stay for
    bool m_hasSeenMaterials = false;                // and may have edited them
    // As they were handed over, with what was typed for the fields of other products.
    OrderBelongings m_belongings;
    // Who owns the inputs and outputs, and the steps of the route; the order itself as long as they stay.
    QString m_materials;
    std::optional<double> m_materialsFor; // see OrderBelongings
    QString m_route;
    QStringList m_shownEstimateBasis; // right after opening
};
