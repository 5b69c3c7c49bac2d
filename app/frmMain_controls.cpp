// What the main window is made of. The six screens that operators open all day stand in one column; beside
// them is one place that shows either the plant or one machine.
#include "app/areaTree.h"
#include "app/frmMain.h"
#include "controls/button/Balloon.h"
#include "core/ui/gridBars.h"

using namespace Qt::StringLiterals;
using namespace layout;

namespace {

constexpr const char *signNames[] = {"cmdNotiSche", "cmdNotiProd", "cmdNotiTime",
                                     "cmdNotiCons", "cmdNotiAut",  "cmdNotiSPC"};

Item tool(TarskButton *&made, const char *name, int icon) {
    return button(made, name, icon, 44).key({});
}

// A title and its value.
Item fact(Item title, double titleWidth, Item value, double width) {
    value.key({}).letters(11.25, QFont::DemiBold).hidden();
    return row({title.width(titleWidth).hidden(), value}).width(width);
}

void writeAtTheRight(ui::Widget &made) {
    static_cast<ui::Label &>(made).setAlignment(ui::TextRight);
}

void writeInTheMiddle(ui::Widget &made) {
    static_cast<ui::Label &>(made).setAlignment(ui::TextCentre);
}

} // namespace

Item frmMain::screenColumn() {
    const auto screen = [](TarskButton *&made, const char *name, int icon) {
        return button(made, name, icon, stretch).letters(13.5, QFont::Medium);
    };
    // In the order that their signs have on the tiles.
    return column({
        screen(cmdViewSchedule, "cmdViewSchedule", IC_Schedule),
        screen(cmdProducts, "cmdProducts", IC_Results).key(u"Results"_s),
        screen(cmdTimeSheets, "cmdTimeSheets", IC_Status),
        screen(cmdConsumptions, "cmdConsumptions", IC_Consumption),
        screen(cmdAutocontrol, "cmdAutocontrol", IC_Autocontrol),
        screen(cmdSPCCapture, "cmdSPCCapture", IC_Quality),
        line(linMain, "linMain", 1),
        button(cmdRegistry, "cmdRegistry", IC_Registry),
        button(cmdReports, "cmdReports", IC_Reports),
        button(cmdConfigure, "cmdConfigure", IC_Configure),
    });
}

Item frmMain::tiles() {
    const auto tile = [this](int i) {
        const Item signs = array(0, signKinds - 1, [this, i](int kind) {
            return button(m_signs[size_t(kind)], i, signNames[kind], modGUI_Uti::notificationIcons[kind],
                          stretch)
                .key({})
                .hidden();
        });
        return layers({layout::control(cmdSelect, i, "cmdSelect").key({}).hidden(),
                       column({space(), row({signs}).spacing(4).height(44)}).margins(4)})
            .width(stretch)
            .height(stretch);
    };
    return column({array(0, 3, [&](int i) { return row({array(3 * i, 3 * i + 2, tile)}).height(stretch); })});
}

Item frmMain::machinePanel() {
    Item switches = row({button(cmdInOut, "cmdInOut", IC_In_Out, stretch).height(stretch).hidden(),
                         button(cmdOnOff, "cmdOnOff", IC_On_Off, stretch).height(stretch).hidden()});
    Item machine = row({
        picture(imgProcess, "imgProcess", 64).height(64).hidden(),
        button(cmdURL, "cmdURL", IC_Link, 72).height(64).hidden(),
        combo(cmbMachId, "cmbMachId").height(64).letters(13.5, QFont::DemiBold).hidden(),
        layers({shape(shaMachine, "shaMachine").hidden(), switches.spacing(4).margins(4)})
            .width(248)
            .height(64),
    });
    Item timeUsage = column({
        label(lblMachTU, "lblMachTU", 16).hidden(),
        label(lblTimeUsage, "lblTimeUsage", 28).key({}).letters(16.5, QFont::DemiBold).hidden(),
    });
    Item notice = layers({
        label(lblNotifyNeedProducts, "lblNotifyNeedProducts").key({}).letters(11.25, QFont::Medium).hidden(),
        label(lblAlertNotification, "lblAlertNotification").key({}).letters(11.25, QFont::Medium).hidden(),
    });
    // Without a notice the state has the whole line.
    Item state = layers({
        timeUsage.spacing(0),
        row({
            space(1.5 * stretch),
            notice.width(stretch).height(44),
            tool(cmdGoToAlert, "cmdGoToAlert", IC_Sche_Issues).hidden(),
            tool(cmdOverRideAlerts, "cmdOverRideAlerts", IC_Pause).hidden(),
        }),
    });
    // Measures open upwards, over the chart.
    Item view = row({
        combo(cmbGrdType, "cmbGrdType", 256).hidden(),
        layers({combo(cmbConsType, "cmbConsType").hidden(), list(lstMeasure, "lstMeasure").hidden()})
            .width(256),
        layers({tool(cmdDataToGraph, "cmdDataToGraph", IC_Graphic).hidden(),
                tool(cmdMeasureMore, "cmdMeasureMore", IC_None).hidden()})
            .width(44),
        label(lblInfo, "lblInfo").key({}).with(&writeAtTheRight).hidden(),
    });
    Item chart = layers({
        picture(picPath, "picPath").hidden(),
        withBars(grid(grdData, "grdData").hidden(), scrVert, scrHoriz),
        widget(AFWidget, "AFWidget").hidden(),
        widget(wbrMain, "wbrMain").hidden(),
        widget(ctlDashboard, "ctlDashboard").hidden(),
    });
    return column({
        layers({shape(shaRemark, "shaRemark").hidden(), column({machine, state}).margins(8)}).height(132),
        row({fact(label(lblPN, "lblPN"), 80, label(lblPNActual, "lblPNActual"), stretch),
             fact(label(lblOpers, "lblOpers"), 100, label(lblOperators, "lblOperators"), 240)}),
        row({fact(label(lblProduc, "lblProduc"), 80, label(lblProduct, "lblProduct"), stretch),
             fact(label(lblMachOp, "lblMachOp").key(u"Team"_s), 100, label(lblTeam, "lblTeam"), 240)}),
        chart.height(stretch),
        view.height(44),
    });
}

Item frmMain::selectors() {
    return row({
        combo(cmbPeriod, "cmbPeriod", 256),
        combo(cmbType, "cmbType", 160).hidden(),
        label(lblAge, "lblAge").key({}).letters(8.25),
        tool(cmdAddProcArea, "cmdAddProcArea", IC_Insert).hidden(),
        tool(cmdRefresh, "cmdRefresh", IC_Refresh).key(u"cmdRefreshMain"_s),
        tool(cmdTreeView, "cmdTreeView", IC_Tree),
        tool(cmdGraphExpand, "cmdGraphExpand", IC_Maximize),
    });
}

Item frmMain::header() {
    const auto iconAlone = [](ui::Widget &made) { static_cast<TarskButton &>(made).setSquared(true); };
    return row({
        button(cmdPrev, "cmdPrev", IC_Move_Previous, 48).key({}),
        button(cmdNext, "cmdNext", IC_Move_Next, 48).key({}),
        button(cmdBreadcrumbs, 0, "cmdBreadcrumbs", IC_Home, 44)
            .key({})
            .letters(9.75, QFont::Medium)
            .with(iconAlone),
        space(),
        headerIcons(u"MainWindow.html"_s).spacing(0),
        label(lblNow, "lblNow", 44).height(40).key({}),
        button(cmdUser, "cmdUser", IC_Logout, 152).key({}),
    });
}

frmMain::frmMain() : Window(u"frmMain"_s) {
    const auto areaPicture = [this](int kind) {
        return picture(picMain, kind, "picMain").letters(14).hidden();
    };
    Item place = layers({
        array(0, 3, areaPicture),
        picture(picVideo, "picVideo").hidden(),
        tree(treMain, "treMain").letters(15).hidden(),
        label(lblNothingHere, "lblNothingHere").letters(15).with(&writeInTheMiddle).hidden(),
        tiles(),
        machinePanel(),
    });
    Item work = column({place.height(stretch), selectors().height(44)});
    Item body = row({screenColumn().width(208), work.width(stretch)});
    build(column({header(), body.spacing(16).height(stretch)}).spacing(12), {1024, 768}, 16);
    setTag(name()); // keeps the border
    rememberPlaces();
    iml1 = new ui::ImageList(this);
    iml1->setName(u"iml1"_s);
    treMain->setImageList(iml1);
    lstMeasure->setMultiSelect(true);
    cmdMeasureMore->setCaption(u"+"_s);
    lblAlertNotification->setWordWrap(false);
    lblAlertNotification->setFilled(true);
    ui::addBalloon(this);
    addMenus();
    connectControls();
}

void frmMain::addMenus() {
    mnuRoot = new ui::Menu(this, u"mnuRoot"_s);
    const auto add = [this](const QString &name, void (frmMain::*action)()) {
        connect(mnuRoot->addEntry(name), &ui::MenuEntry::clicked, this, action);
    };
    const auto separate = [this] { mnuRoot->addEntry({}, u"-"_s); };
    add(u"mnuAreaCreate"_s, &frmMain::createArea);
    add(u"mnuAreaRename"_s, &frmMain::renameArea);
    add(u"mnuAreaMove"_s, &frmMain::moveArea);
    add(u"mnuAreaArchive"_s, &frmMain::archiveArea);
    add(u"mnuAreaDelete"_s, &frmMain::deleteArea);
    separate();
    add(u"mnuProcessAssign"_s, &frmMain::assignProcess);
    add(u"mnuOperationTime"_s, &frmMain::enterOperationTime);
    separate();
    add(u"mnuAssignDevices"_s, &frmMain::assignDevices);
    add(u"mnuAssignResources"_s, &frmMain::assignPersons);
    add(u"mnuAssignRoles"_s, &frmMain::assignRoles);
    separate();
    add(u"mnuPersonInvite"_s, &frmMain::invitePerson);
}

void frmMain::connectControls() {
    const auto pressed = [this](ui::Widget *control, auto action) {
        connect(control, &ui::Widget::clicked, this, action);
    };
    // --- Screens. Enter after a touch still opens the first tile.
    for (int screen = OrdersScreen; screen <= SpcScreen; ++screen)
        pressed(screenButton(Screen(screen)), [this, screen] { screenPressed(Screen(screen)); });
    pressed(cmdRegistry, &frmMain::openRegister);
    pressed(cmdReports, &frmMain::openReports);
    pressed(cmdConfigure, &frmMain::openConfiguration);
    const auto buttons = findChildren<TarskButton *>();
    for (TarskButton *button : buttons)
        button->setFocusPolicy(Qt::TabFocus);
    setFocus();
    setKeyPreview(true);
    connect(this, &ui::Widget::keyPressed, this, &frmMain::keyDown);

    // --- The way through the plant
    pressed(cmdPrev, &frmMain::previousLevel);
    pressed(cmdNext, &frmMain::nextPage);
    pressed(cmdBreadcrumbs(0), [this] { breadcrumbPressed(0); });
    pressed(cmdUser, [this] { LogOut(true); });
    for (MachineTile *tile : cmdSelect) {
        const int i = tile->index();
        pressed(tile, [this, i] { tilePressed(i); });
        connect(tile, &ui::Widget::mouseReleased, this, [this, i](int button) {
            if (const PlantWalk::Item *item = m_walk.onTile(i); item && button == ui::RightButton)
                RightClickTarget(item->id, m_walk.areMachines());
        });
        for (int kind = 0; kind < signKinds; ++kind)
            pressed(m_signs[size_t(kind)](i), [this, kind, i] { signPressed(Screen(kind), i); });
    }
    connect(treMain, &ui::Tree::nodeClicked, this, &frmMain::treeNodePressed);
    connect(treMain, &ui::Tree::nodeOpened, this, &frmMain::treeNodeOpened);
    connect(treMain, &ui::Widget::mouseReleased, this,
            [this](int button, int, double x, double y) { treeReleased(button, x, y); });
    treMain->setHoldIsRightButton(true);
    connect(treMain, &ui::Tree::expanded, this, [this](ui::TreeNode *node) { keepOpen(node, true); });
    connect(treMain, &ui::Tree::collapsed, this, [this](ui::TreeNode *node) { keepOpen(node, false); });
    for (ui::PictureBox *picture : picMain)
        connect(picture, &ui::Widget::mousePressed, this,
                [this](int, int, double x, double y) { picturePressed(x, y); });
    const auto menuOf = [this](ui::Widget *control) {
        connect(control, &ui::Widget::mouseReleased, this, [this](int button) {
            if (button != ui::RightButton)
                return;
            if (m_showsMachine)
                RightClickTarget(m_machine, true);
            else
                RightClickWindow();
        });
    };
    for (ui::Widget *control :
         std::initializer_list<ui::Widget *>{this, imgProcess, cmbMachId, lblNothingHere})
        menuOf(control);

    // --- The machine
    pressed(cmdOnOff, &frmMain::switchMachine);
    pressed(cmdInOut, &frmMain::checkInOrOut);
    pressed(cmdURL, &frmMain::showMachineLinks);
    pressed(cmbMachId, &frmMain::machineChosen);
    pressed(lblAlertNotification, &frmMain::noticePressed);
    pressed(cmdGoToAlert, &frmMain::manageAlerts);
    pressed(cmdOverRideAlerts, &frmMain::overrideAlerts);
    pressed(cmbGrdType, &frmMain::viewChosen);
    pressed(cmbConsType, &frmMain::consumptionTypeChosen);
    pressed(cmdDataToGraph, [this] {
        m_showsOeeTable = !m_showsOeeTable;
        ShowMainView();
    });
    pressed(cmdMeasureMore, &frmMain::toggleMeasureList);
    pressed(lstMeasure, &frmMain::ShowMeasures);
    connect(grdData, &ui::DrawGrid::drawCell, this, &frmMain::drawDataCell);
    connect(picPath, &ui::PictureBox::painted, this, &frmMain::askForPath);
    connect(AFWidget, &ui::Widget::mousePressed, this,
            [this](int, int, double x, double y) { chartPressed(x, y); });
    connect(wbrMain, &ui::WebBrowser::pageClicked, this, &frmMain::pagePressed);

    // --- Period and tools
    pressed(cmbPeriod, &frmMain::periodChosen);
    pressed(cmbType, [this] {
        if (!m_isFilling)
            RefreshView(true, true, m_chosenKey);
    });
    pressed(cmdAddProcArea, &frmMain::addToArea);
    pressed(cmdRefresh, &frmMain::RefreshMe);
    pressed(cmdTreeView, &frmMain::switchChoices);
    pressed(cmdGraphExpand, &frmMain::toggleSize);

    connect(this, &ui::Form::activated, this, &frmMain::ActivateWindow);
    connect(this, &ui::Form::resized, this, [this] {
        ShowBreadcrumbs();
        fitDrawing();
        if (m_isDashboardSet)
            ShowDashboard(); // its letters follow the size of the window
    });
    connect(this, &ui::Form::unloading, this, &frmMain::endProgram);
    for (ScreenReader *reader : {&m_plantReader, &m_machineReader, &m_viewReader})
        connect(reader, &ScreenReader::ageChanged, this, [this, reader](const QString &text) {
            m_ages[reader] = text;
            lblAge->setCaption(*std::max_element(m_ages.cbegin(), m_ages.cend())); // one that is old
        });
    startTimers();
    m_path.Initialize(picPath);
    connect(&m_pictures, &PictureLoader::arrived, this, &frmMain::showPictures);
    m_picture = std::make_unique<AreaPicture>(picMain, picVideo, tmrVideo);
    connect(m_picture.get(), &AreaPicture::appeared, this, [this] { showLevel(false); });
    connect(m_picture.get(), &AreaPicture::videoFailed, this, &frmMain::tellVideoError);
}
