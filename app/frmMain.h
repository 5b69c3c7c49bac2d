// The main window: the plant at a glance, or one machine, and beside it the way to every other screen. It
// holds the link to the central station, and its timers keep the terminal running.
//
// One class in files by task. What it reads by itself it asks through its readers, and shows the answer when
// it comes: what is known already stands there at once.
#pragma once
#include "app/AreaPicture.h"
#include "app/PlantWalk.h"
#include "app/gridCells.h"
#include "app/machineStatus.h"
#include "app/measureView.h"
#include "app/screens.h"
#include "comm/CentralLink.h"
#include "core/db/ScreenReader.h"
#include "core/localstore/VarnecPDB.h"
#include "core/ui/MachineTile.h"
#include "core/ui/Window.h"
#include "core/ui/formSize.h"
#include "data/consumption/ConsGraph.h"
#include "data/machine/notifications.h"
#include "graphics/Path.h"
#include "graphics/spcDraw.h"
#include "platform/browser/WebBrowser.h"
#include "platform/tcp.h"
#include "platform/ui/ComboBox.h"
#include "platform/ui/DrawGrid.h"
#include "platform/ui/ImageList.h"
#include "platform/ui/Label.h"
#include "platform/ui/ListBox.h"
#include "platform/ui/Menu.h"
#include "platform/ui/PictureBox.h"
#include "platform/ui/ScrollBar.h"
#include "platform/ui/Shape.h"
#include "platform/ui/Timer.h"
#include "platform/ui/Tree.h"

namespace modGUI_Uti {
struct AreaTree;
struct AreaTreeQuestion;
} // namespace modGUI_Uti
namespace modMain {
enum class AssignedTo;
struct Choice;
} // namespace modMain

// A table for the data grid: cells are separated by tabs, the first row are titles.
struct DataTable {
    QStringList rows;
    QList<QStringList> samples; // each column has room for these texts
    modMain::CellColorTable colors;
};

class DashboardControl;
struct Spca;

class frmMain : public Window, public ShowsMachine {
    Q_OBJECT
public:
    frmMain();
    static frmMain *ifLoaded(); // nullptr before its first use

    CentralLink &link() { return m_link; }
    void showPerson(); // and the terminal
    // After a company was opened: the link takes its settings over, and the central station hears of this
    // terminal.
    void useCompany(const QString &demoDateTime);
    void leaveCompany();

    // After a log-on, and when the language has changed. The log-in window is the one to come back from.
    void ShowInit(ui::Form *logIn, bool goToConfiguration, bool show);
    void TransFrmMain();
    void LoadLangDep(); // lists of periods and views, which also follow from the person's roles
    void FrmMainButtonsStatus();
    // Shows another machine and period the next time that it reads.
    void ShowIt(const QString &machine, const QString &from, const QString &to);
    bool ShowIt(const ShowRequest &request) override {
        ShowIt(request.machine, request.from, request.to);
        return true;
    }
    // Reads again what it shows, unless it has just done so.
    void RefreshMe();
    // Machines have been deleted: it doesn't go on showing one of them.
    void LeaveMachines(const QStringList &gone);
    // The area was moved, then `place` is the same, or emptied into that one: the trail leads there.
    void FollowArea(const QString &area, const QString &place);
    // Brings the program to the front.
    static void ShowMax();
    // Ends the person's session; another one may log on then.
    void LogOut(bool showLogIn);
    void exitSoon(bool launchUpdater);
    void ChooseResolution();
    // Why the video of an area does not play; nothing for an empty text.
    static void ShowMciError(const QString &reason);

    void SetGraphPeriod();
    // Does a message wait for this terminal, or for the person?
    void AlertCheck(bool alsoForUsers);
    void AlertActivate();

    // The latest figures, for a terminal with copies: "[UO]" OEE, "[MB]" failures, "[UE]" notifications.
    void AskForIndicators(const QString &request);

    // What follows when the window is unloaded.
    bool BolNewSession = false;
    bool BolLaunchUpd = false;

    QString StrDemoDateTime;      // stamp; empty: the present time
    QString StrAlertsIgnoreUntil; // stamp; empty: alerts are shown
    bool BolAlertVisible = false; // a message waits, and its icon blinks

protected:
    void closeBoxPressed() override;
    void focusFirstEntry() override { setFocus(); } // Enter opens the first tile
    void resizeEvent(QResizeEvent *event) override;
    void changeEvent(QEvent *event) override;

    // What was read, on its way to the screen.
    void FillSelectionItems(const modGUI_Uti::AreaTree &plant);
    void fillTree(const modGUI_Uti::AreaTree &plant);
    void showLevel(bool autoEnter);
    void SelectProcess(const QString &machine);
    void showStatus(const MachineStatus &status, bool withFigures = false);
    void takeMeasures(const MeasureView &measures);
    void takeConsumption(const modCons::ConsGraph &graph);

private:
    static constexpr int signKinds = modGUI_Uti::notificationKinds;
    enum Choices { AsTiles, AsTree };
    // What is shown of a machine; behind these the dashboards of the web server.
    enum View {
        ProductionPath = 0,
        Speed,
        Consumption,
        ConsumptionCost,
        AllConsumption,
        AllConsumptionCost,
        OeeFigures,
        SpcChart,
        SpcHistogram,
        Failures,
        FailuresOfProduct,
        PersonsInOut,
        TeamsInOut,
        Dashboard,
        FirstWebTab
    };
    enum ViewMode { AsPicture, AsGrid, AsDashboard };
    struct ShownView {
        int view = ProductionPath;
        ViewMode mode = AsPicture;
    };
    enum Screen {
        OrdersScreen,
        ProductionScreen,
        TimeSheetScreen,
        ConsumptionScreen,
        InspectionScreen,
        SpcScreen
    };

    // --- Controls and their places (frmMain_controls.cpp)
    layout::Item screenColumn();
    layout::Item header();
    layout::Item tiles();
    layout::Item machinePanel();
    layout::Item selectors();
    void addMenus();
    void connectControls();

    // --- The frame (frmMain.cpp)
    void ActivateWindow();
    void FillGridTypes();
    void fillPeriods(const QStringList &periods);
    void chooseShownPeriod();
    void chooseUsualIndicator() const;
    void paintStates();
    void useStoredChoices();
    static QString ownChoice(const QString &option);
    static void keepOwnChoice(const QString &option, const QString &value);
    void registerTips();
    static void endSessionAndRestart();
    void ResetMainWindow();
    void endProgram();
    void followPeriods();

    // --- Timers (frmMain_timers.cpp)
    void startTimers();
    void controlTick();
    void refreshWhenOld();
    void followConfiguration();
    void comeBack();
    bool shows(const QString &machine) const;
    void logOffWhoLeft();
    void followOwnRights();
    void lookForDatabase();
    void lookForStation();
    bool tellDatabaseAway(); // only while it is away
    void reconnect();
    void askForIndicators();

    // --- The way through the plant, on tiles (frmMain_tiles.cpp)
    void tilePressed(int tile);
    void SelectTile(int tile);
    void openLevel();
    void previousLevel();
    void nextPage();
    void previousPage();
    void AddBreadcrumb(const QString &id, const QString &caption);
    void SetBreadcrumbs(const QStringList &names); // from the area up
    void CutBreadcrumbs(int level);
    void ShowBreadcrumbs();
    void addCrumbButton(int level);
    void breadcrumbPressed(int level);
    void HideChoices(bool all);
    void noteEmpty(bool isEmpty); // the area has been read
    void FlushInput();            // what was pressed meant something else
    void PaintSelectionButtons(const QString &machine);
    void ShowSelectionButton(int tile, const PlantWalk::Item *item); // nullptr hides it
    void hideOrShow(ui::Widget *choice, bool show);
    void EnablePaging();
    void showAddButton();
    QPixmap pictureOf(const QString &machine, const QString &extension);
    void switchChoices(); // tiles or tree
    void addToArea();
    void RightClickTarget(const QString &id, bool isMachine);
    void RightClickWindow();
    void showPictures(); // also those of the tiles

    // --- The panel of a machine (frmMain_process.cpp)
    void ShowProcessPanel(bool show);
    void ShowProcessLabels(bool show);
    void showKnown(const PlantWalk::Item *item);
    ShownPeriod shownPeriod() const;
    void SetSelectedProcess(const QString &machine);
    void FillMachineCombo();
    void RefreshProcessPanel(bool withFigures);
    void showBand(int stateColor, bool isUnexplained);
    void showPicture();
    void showWork();
    void showPresence();
    void showSwitch();
    void showNextPiece();
    void ArmFlashTimer();
    void checkStatus(); // may ask the operator
    void CheckSpcDataRequired(const QString &machine, const QString &product);
    void CheckGoodQuantityOrder();

    // --- What is shown of the machine (frmMain_views.cpp, frmMain_tables.cpp)
    void RefreshView(bool reset, bool autoEnter, const QString &key);
    void readAgain();
    void RefreshAlertButtons();
    ShownView GetGridType() const;
    ShownView ApplyGridType();
    int FindGridTypeIndex(int view) const;
    void ShowMainView();
    void refreshFigures();
    void showInfo(const QString &updated); // stamp
    void showViewSelectors(int view);
    void fillConsumptionTypes(bool withAll);
    void ResetGridForPicture();
    void drawDataCell(ui::Surface &surface, int row, int col, int left, int top, int width, int height);
    void periodChosen();
    void machineChosen();
    void viewChosen();
    void consumptionTypeChosen();
    void showTable(const DataTable &table);
    void setColumns(const QList<QStringList> &samples);
    void ShowOEETable();
    void showOeeAge();
    void ShowMtbfTable(bool ofProduct);
    void ShowInOutGrid(bool ofTeams);

    // --- What the machine consumed (frmMain_consumption.cpp)
    static bool showsConsumption(int view) { return view >= Consumption && view <= AllConsumptionCost; }
    void ShowConsumption();
    void fitDrawing(); // into the place that the window has now

    // --- Measured values (frmMain_measures.cpp)
    void ShowMeasures();
    void toggleMeasureList();
    void placeMeasureList();
    void fitMeasures();
    void chartPressed(double x, double y);

    // --- Other screens (frmMain_screens.cpp)
    TarskButton *screenButton(Screen screen) const;
    QString TargetProcess(Screen screen) const;
    // Does nothing for who may not use the screen. `waiting`: what waits there for the machine.
    void openScreen(Screen screen, const QString &machine, const SignalRoles &waiting = {},
                    const QString &area = {});
    void openTimeSheet(std::optional<int> newState = {});
    void screenPressed(Screen screen);
    void openRegister();
    void openReports();
    void openConfiguration();
    void ResetScreenButtons();
    void keyDown(int &code);
    bool mayWorkAt(Mach &machine);
    void switchMachine();
    bool mayStart(const Mach &machine, const QString &now, bool joins);
    void showSwitched(bool on);
    void checkInOrOut();
    void showMachineLinks();
    void openAreaChoice(const Screens::AreaChoice &choice);

    // --- Notices and blinking signs (frmMain_alerts.cpp)
    void signPressed(Screen screen, int tile);
    void noticePressed();
    void manageAlerts();
    void overrideAlerts();
    void CheckSpcAlert(); // shows the first one that nobody has viewed
    void showSpcAlert(const Spca &alert);
    void endSpcAlert();
    void HideAlertLabel();
    void showNotice(QString text);
    void blinkNotice();
    void ShowFailureForecast(const FailureForecast &forecast);
    void BlinkAlertIcon(ui::Form *form, bool blink);
    void setWaiting(const SignalRoles &waiting);
    void flash();

    // --- The tree (frmMain_tree.cpp)
    void LoadTree(const QString &machine);
    void SelectTreeNode(const QString &area, const QString &machine);
    void followMovedNode();
    void ReselectTreeNode();
    void treeNodePressed(const ui::TreeNode *node);
    void treeNodeOpened(const ui::TreeNode *node);
    void treeReleased(int button, double x, double y);
    void keepOpen(const ui::TreeNode *node, bool open);
    void ShowTreeMenu(const QString &id, bool isArea);
    QSet<QString> areaActions(const QString &id) const; // entries of the menu
    QSet<QString> machineActions(const QString &id) const;

    // --- The area that is shown (frmMain_area.cpp)
    static modGUI_Uti::AreaTree readPlant(const modGUI_Uti::AreaTreeQuestion &question);
    // Reads it; `then` follows when it stands there.
    void LoadAreaView(std::function<void()> then);
    void takePicture(const modGUI_Uti::AreaTree &plant);
    bool PictureHasObjects() const;
    void ClearAreaPicture();
    void picturePressed(double x, double y);
    void tellVideoError(const QString &reason);
    void askForPath(); // the chart of the machine, unless the present one is fresh
    void resetPath();
    bool isPathComing() const;

    // --- Pages of the web server and the dashboard (frmMain_dashboards.cpp)
    bool mayShowDashboard();
    void ShowDashboard();
    void setUpDashboard(QString &step);
    void hideDashboard();
    void showWebTab(int tab);
    void pagePressed();

    // --- What the menu of an area or machine does (frmMain_menus.cpp)
    void createArea();
    void renameArea();
    void moveArea();
    void archiveArea();
    void deleteArea();
    void assignProcess();
    void enterOperationTime();
    void assignDevices();
    void assignPersons();
    void assignRoles();
    bool assignRolesTo(const QString &person, const QString &area);
    void saveAssignment(modMain::AssignedTo kind, const modMain::Choice &holders);
    void invitePerson();
    void sendInvitation(QStringList fields);
    QString targetName() const;

    // --- Normal and enlarged (frmMain_layouts.cpp)
    void rememberPlaces();
    void toggleSize();
    void ToggleChoicesExpanded(bool change); // else: the present one again
    QList<TarskButton *> columnButtons() const;
    QList<modGUI_Uti::DesignedPlace> enlargedPlaces() const;

    // --- Controls
    TarskButton *cmdViewSchedule = nullptr;
    TarskButton *cmdProducts = nullptr;
    TarskButton *cmdTimeSheets = nullptr;
    TarskButton *cmdConsumptions = nullptr;
    TarskButton *cmdAutocontrol = nullptr;
    TarskButton *cmdSPCCapture = nullptr;
    ui::Line *linMain = nullptr;
    TarskButton *cmdRegistry = nullptr;
    TarskButton *cmdReports = nullptr;
    TarskButton *cmdConfigure = nullptr;

    TarskButton *cmdPrev = nullptr;
    TarskButton *cmdNext = nullptr;
    ui::ControlArray<TarskButton> cmdBreadcrumbs;
    ui::Label *lblNow = nullptr;
    TarskButton *cmdUser = nullptr;

    ui::ControlArray<MachineTile> cmdSelect;
    std::array<ui::ControlArray<TarskButton>, signKinds> m_signs; // cmdNoti..., by kind
    ui::Tree *treMain = nullptr;
    ui::Label *lblNothingHere = nullptr;
    ui::ImageList *iml1 = nullptr;
    ui::ControlArray<ui::PictureBox> picMain;
    ui::PictureBox *picVideo = nullptr;

    ui::Shape *shaRemark = nullptr;
    ui::Shape *shaMachine = nullptr;
    ui::PictureBox *imgProcess = nullptr;
    TarskButton *cmdURL = nullptr;
    ui::ComboBox *cmbMachId = nullptr;
    TarskButton *cmdInOut = nullptr;
    TarskButton *cmdOnOff = nullptr;
    ui::Label *lblMachTU = nullptr;
    ui::Label *lblTimeUsage = nullptr;
    ui::Label *lblNotifyNeedProducts = nullptr;
    ui::Label *lblAlertNotification = nullptr;
    TarskButton *cmdGoToAlert = nullptr;
    TarskButton *cmdOverRideAlerts = nullptr;
    ui::Label *lblPN = nullptr;
    ui::Label *lblPNActual = nullptr;
    ui::Label *lblOpers = nullptr;
    ui::Label *lblOperators = nullptr;
    ui::Label *lblProduc = nullptr;
    ui::Label *lblProduct = nullptr;
    ui::Label *lblMachOp = nullptr;
    ui::Label *lblTeam = nullptr;
    ui::PictureBox *picPath = nullptr;
    ui::DrawGrid *grdData = nullptr;
    ui::Widget *AFWidget = nullptr; // over the grid: where a chart was pressed
    ui::WebBrowser *wbrMain = nullptr;
    ui::Widget *ctlDashboard = nullptr; // the place of the dashboard, which is made when it is needed
    ui::ScrollBar *scrVert = nullptr;
    ui::ScrollBar *scrHoriz = nullptr;
    ui::ComboBox *cmbGrdType = nullptr;
    ui::ComboBox *cmbConsType = nullptr;
    ui::ListBox *lstMeasure = nullptr;
    TarskButton *cmdDataToGraph = nullptr;
    TarskButton *cmdMeasureMore = nullptr;
    ui::Label *lblInfo = nullptr;

    ui::ComboBox *cmbPeriod = nullptr;
    ui::ComboBox *cmbType = nullptr;
    ui::Label *lblAge = nullptr; // of what is shown, when it could not be read again
    TarskButton *cmdAddProcArea = nullptr;
    TarskButton *cmdRefresh = nullptr;
    TarskButton *cmdTreeView = nullptr;
    TarskButton *cmdGraphExpand = nullptr;

    ui::Menu *mnuRoot = nullptr;
    ui::Timer *tmrControl = nullptr;
    ui::Timer *tmrAutoConn = nullptr;
    ui::Timer *tmrExitApp = nullptr;
    ui::Timer *tmrFlash = nullptr;
    ui::Timer *tmrVideo = nullptr;

    // --- Link and clocks
    CentralLink m_link;
    // Only see whether the database answers.
    ScreenReader m_databaseReader, m_rightsReader, m_configurationReader, m_popUpReader;
    tcp::Client m_recoveryServer;
    QTimer m_announcement;
    qint64 m_openedAt = 0;               // tick count
    std::optional<qint64> m_refreshedAt; // by RefreshMe; tick count
    std::optional<qint64> m_loadedAt;    // what is shown; tick count
    QHash<QString, qint64> m_indicatorsAsked;
    bool m_isInUse = false; // somebody has seen it since the log-on
    VarnecPDB::Watch m_plantTables{{QStringLiteral("Line"), QStringLiteral("LiLi"), QStringLiteral("LiMa"),
                                    QStringLiteral("Mach"), QStringLiteral("PeLi"), QStringLiteral("PeMa"),
                                    QStringLiteral("DeLi"), QStringLiteral("DeMa")}};
    VarnecPDB::Watch m_persons{{QStringLiteral("Pers")}};
    VarnecPDB::Watch m_periods{{QStringLiteral("Peri")}};
    ScreenReader m_periodReader;
    bool m_isOutOfDate = false; // something has changed at a machine that is shown

    // --- What is shown
    PlantWalk m_walk;
    std::optional<QString> m_emptyArea; // nothing stood there for this person when it was read
    Choices m_choices = AsTiles;
    bool m_isFilling = false;      // controls are filled by the program
    bool m_skipActivation = false; // the window only goes away for a question
    bool m_isEnlarged = false;
    QHash<ui::Widget *, QRectF> m_normalPlaces;
    QString m_chosenKey;      // machine to show selected among the choices
    PictureLoader m_pictures; // of machines
    ScreenReader m_plantReader;
    std::unique_ptr<AreaPicture> m_picture;
    bool m_hasToldVideoError = false;

    // --- The machine
    QString m_machine; // empty: none
    QString m_product; // that runs there
    bool m_showsMachine = false;
    QString m_from; // stamps of the period shown
    QString m_to;
    MachineStatus m_status;
    QString m_state;       // what lblTimeUsage tells, as far as there is room
    QString m_stateFigure; // behind it, always whole
    SignalRoles m_waiting; // at the machine, or in the area: the buttons of the screens blink
    bool m_isOn = false;
    bool m_isIn = false; // the person
    ScreenReader m_machineReader;
    QMap<const ScreenReader *, QString> m_ages; // of the plant, the machine and its view
    QString m_askedFor;                         // machine that the operator was asked about last
    qint64 m_askedAt = 0;

    // --- Its view
    QList<int> m_views;      // that may be chosen, in the order of the list
    int m_lastFixedView = 0; // index in the list; behind it stand dashboards of the web server
    QStringList m_viewNames;
    int m_chosenView = -1;                // index to choose again when the list is filled
    std::optional<int> m_viewBeforeAlert; // the same, for other machines than that of the alert
    bool m_showsOeeTable = false;
    modMain::CellColorTable m_cellColors;
    modMain::DataGridPainter m_cellPainter;
    QString m_consumptionType;
    modCons::ConsGraph m_consumption;
    MeasureView m_measures;
    QStringList m_measuresChosen; // since when each one of the list is chosen
    spcDraw m_measureChart;
    bool m_isMeasureListOpen = false;
    ScreenReader m_viewReader;
    Path m_path;
    DashboardControl *m_dashboard = nullptr;
    bool m_isDashboardSet = false;
    bool m_hasToldApi = false; // that the server API can't be reached

    // --- Notices
    bool m_showsSpcAlert = false;
    QString m_alertShown; // id of the alert whose machine was brought to the front
    QString m_alertMachine;
    QString m_alertMeasure; // what the alert is about, as the list of measures begins
    QString m_noticeText;
    qsizetype m_noticeStart = 0; // the letter that a long one begins with now
    QString m_forecastId;        // of the failure forecast in the notice; empty: none
    ScreenReader m_alertReader;
    ScreenReader m_spcReader;

    // --- The tree and its menu
    QString m_treeKey;          // of the node chosen last
    QStringList m_openTreeKeys; // in ascending order
    QStringList m_treeShape;
    QString m_menuTarget;
    bool m_menuTargetIsArea = false;
    bool m_isMenuOpen = false;
};
