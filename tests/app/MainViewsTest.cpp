// What the main window gets from the plant's web server: an area's picture, the chart of a machine,
// dashboards.
#include "app/frmMain.h"
#include "app/frmScreenSaver.h"
#include "app/reportPages.h"
#include "app/tickerText.h"
#include "controls/dashboard/DashboardControl.h"
#include "core/system/OptionState.h"
#include "core/system/upload.h"
#include "core/ui/lists.h"
#include "platform/process.h"
#include "tests/app/ProgramTest.h"
#include "tests/support/StationProgram.h"
#include "tests/support/projectFile.h"

#include <QAction>
#include <QSignalSpy>

using namespace Qt::StringLiterals;

class MainViewsTest : public ProgramTest {
protected:
    MainViewsTest() {
        qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1"); // which refuses to work for root
        database().fillWithExamplePlant(2);
        m_station = std::make_unique<StationProgram>(QStringList{u"--only=http"_s});
        database().run(
            u"USE `%1`;UPDATE comp SET SrvIP='127.0.0.1',SrvPort=1,APIHostClient='%2/',Subdomain='%2'"_s.arg(
                database().directorySchema(), address()));
        openCompany();
    }
    ~MainViewsTest() override {
        window().LogOut(true);
        // A session that is still being opened would reach the next test, where the same person logs on.
        ScreenReader::finish();
        QCoreApplication::processEvents();
        screens() = {};
    }
    QString address() const { return u"http://127.0.0.1:%1"_s.arg(m_station->httpPort()); }
    static frmMain &window() { return the<frmMain>(); }
    static void logIn(const QString &person) {
        modGUI_Uti::StartUserSession(person, u"test"_s, {});
        window().ShowInit(nullptr, false, true);
    }
    template <typename T = TarskButton>
    static T &control(const char *name, int index = -1) {
        return hand::control<T>(window(), QString::fromLatin1(name), index);
    }
    static void touch(const QString &id) {
        const auto tile = [&]() -> TarskButton * {
            for (int i = 0; i < PlantWalk::pageSize; ++i) {
                auto &button = control("cmdSelect", i);
                if (button.isVisible() && button.caption().section(u'-', 0, 0) == id)
                    return &button;
            }
            return nullptr;
        };
        ASSERT_TRUE(hand::waitUntil([&] { return tile() != nullptr; })) << id.toStdString();
        hand::click(*tile());
    }

    std::unique_ptr<StationProgram> m_station;
};

TEST_F(MainViewsTest, ShowsAnAreaOnItsPlan) {
    QString reply;
    ASSERT_TRUE(modMain::UploadFile(projectFile(u"example/pictures/ASSY.svg"_s), u"Line_ASSY_svg"_s, reply))
        << reply.toStdString();
    logIn(u"ADMIN"_s);
    touch(u"HALL2"_s);
    touch(u"ASSY"_s);
    auto &picture = control<ui::PictureBox>("picMain", 0);
    ASSERT_TRUE(hand::waitUntil([&] { return picture.isVisible(); }));
    EXPECT_FALSE(control("cmdSelect", 0).isVisible());
    hand::shot(window(), u"areaPicture"_s);

    // Beside the machines nothing happens.
    const auto at = [&](double x, double y) {
        return QPoint(int(picture.width() * x), int(picture.height() * y));
    };
    hand::click(picture, at(0.5, 0.5));
    EXPECT_TRUE(picture.isVisible());
    hand::click(picture, at(0.2, 0.5));
    auto &machine = control<ui::ComboBox>("cmbMachId");
    EXPECT_TRUE(hand::waitUntil([&] { return machine.isVisible(); }));
    EXPECT_TRUE(machine.text().startsWith(u"AS01-"));
    EXPECT_FALSE(picture.isVisible());
    hand::click(control("cmdPrev"));
    EXPECT_TRUE(hand::waitUntil([&] { return picture.isVisible(); })) << "back to the picture";
    hand::click(control("cmdPrev"));
    EXPECT_TRUE(hand::waitUntil([&] { return control("cmdSelect", 0).isVisible(); }));
    EXPECT_FALSE(picture.isVisible());
}

TEST_F(MainViewsTest, ShowsChartAndDashboardOfAMachine) {
    logIn(u"ADMIN"_s);
    touch(u"HALL1"_s);
    touch(u"MOULD"_s);
    touch(u"IM01"_s);
    auto &path = control<ui::PictureBox>("picPath");
    const auto has = [](ui::Widget &widget, QColor color) {
        const QImage image = widget.grab().toImage();
        for (int x = 0; x < image.width(); x += 2) {
            for (int y = 0; y < image.height(); y += 2) {
                if (image.pixelColor(x, y) == color)
                    return true;
            }
        }
        return false;
    };
    const QColor producing = ui::toQColor(modCommon::PresentColor(modCommon::TimeUseTypeColorRole(0)));
    EXPECT_TRUE(hand::waitUntil([&] { return path.isVisible() && has(path, producing); })) << "no chart";
    hand::shot(window(), u"machineChart"_s);

    auto &views = control<ui::ComboBox>("cmbGrdType");
    hand::choose(views, VarnekLan::TranslateText(u"VisType13"_s));
    auto &place = control<ui::Widget>("ctlDashboard");
    EXPECT_TRUE(hand::waitUntil([&] { return place.isVisible() && has(place, producing); }))
        << "no dashboard";
    EXPECT_FALSE(path.isVisible());
    hand::shot(window(), u"machineDashboard"_s);

    // Whoever leaves at another terminal ends the session here, too.
    const auto *dashboard = place.findChild<DashboardControl *>();
    ASSERT_TRUE(dashboard);
    database().run(u"DELETE FROM z9sess"_s);
    clockwork::step(5000);
    hand::click(control("cmdRefresh"));
    EXPECT_TRUE(hand::waitUntil([&] {
        const QString session = database().run(u"SELECT Hash FROM z9sess"_s).trimmed();
        return !session.isEmpty() && dashboard->setting(u"Session"_s) == session;
    }));
    hand::choose(views, VarnekLan::TranslateText(u"VisType1"_s));
    EXPECT_FALSE(place.isVisible());
}

// Dashboards of the web server stand behind the other views, and rotate while nobody works.
TEST_F(MainViewsTest, ShowsPagesOfTheWebServer) {
    logIn(u"ADMIN"_s);
    touch(u"HALL1"_s);
    touch(u"MOULD"_s);
    touch(u"IM01"_s);
    auto &views = control<ui::ComboBox>("cmbGrdType");
    const QString tab = u"Plant-Both halls (ADMIN)"_s;
    ASSERT_TRUE(hand::waitUntil([&] { return VarnekUti::FindListItem(tab, &views, true) >= 0; }));
    auto &page = control<ui::WebBrowser>("wbrMain");
    QSignalSpy loaded(&page, &ui::WebBrowser::documentComplete);
    hand::choose(views, tab);
    EXPECT_TRUE(page.isVisible());
    EXPECT_TRUE(page.tag().contains(u"&pres_tab=1&")) << "not the page of the dashboard";
    ASSERT_TRUE(hand::waitUntil([&] { return !loaded.isEmpty(); }, 20'000));
    EXPECT_TRUE(loaded.first().first().toBool());
    hand::shot(window(), u"webTab"_s);

    QStringList opened;
    process::setDocumentOpener([&](const QString &address) {
        opened << address;
        return true;
    });
    emit page.pageClicked();
    process::setDocumentOpener({});
    ASSERT_EQ(opened.size(), 1);
    EXPECT_FALSE(opened.first().contains(u"pres_tab="));
}

TEST_F(MainViewsTest, ShowsReportsWhileTheTerminalRests) {
    logIn(u"ADMIN"_s);
    Devi device = CurrentDevice();
    screens().showScreenSaver();
    EXPECT_FALSE(screens().isScreenSaverShown()) << "the terminal has no time for each page";
    device.ScrPresent = 30;
    SetCurrentDevice(device);
    program().device.Processes = u"PK09,IM01,IM02"_s;
    database().run(u"DELETE FROM z9tade WHERE Id_Mach='PK09'"_s);
    screens().showScreenSaver();
    EXPECT_FALSE(screens().isScreenSaverShown()) << "the server would refuse its pages";
    program().options->ReportsCachePassword = u"secret"_s;
    screens().showScreenSaver();
    ASSERT_TRUE(hand::waitUntil([] { return screens().isScreenSaverShown(); }));
    auto &saver = the<frmScreenSaver>();
    EXPECT_TRUE(saver.isVisible());
    const auto page = [&] { return saver.find<ui::WebBrowser>(u"wbrMain"_s)->tag(); };
    EXPECT_TRUE(page().contains(u"&pres_tab=1&")) << "no page";
    // Round again, past the one that has none.
    for (int turn = 1; turn <= 3; ++turn) {
        const QString before = page();
        clockwork::step(30'000);
        saver.NextScreenSaverProcess();
        EXPECT_TRUE(hand::waitUntil([&] { return page() != before; })) << turn;
    }
    emit saver.find<ui::WebBrowser>(u"wbrMain"_s)->pageClicked();
    EXPECT_FALSE(saver.isVisible());
    EXPECT_FALSE(screens().isScreenSaverShown());
}

TEST_F(MainViewsTest, OpensTheMessagesOfThePresentShift) {
    logIn(u"ADMIN"_s);
    QStringList opened;
    screens().showRegister = [&](const ShowRequest &request) {
        opened << request.from;
        return true;
    };
    emit control("cmdRegistry").clicked();
    clockwork::step(8 * 3600 * 1000); // nobody has touched the window meanwhile
    emit control("cmdRegistry").clicked();
    ASSERT_EQ(opened.size(), 2);
    EXPECT_LT(opened[0], opened[1]);
}

// The first alert that this person can do something about leads to its machine.
TEST_F(MainViewsTest, LeadsToValuesOutOfControl) {
    database().run(u"UPDATE z9mach SET Trace=IF(Id='IM02',2,1);"
                   "INSERT INTO z9spca (Id,DateTime,Type,Id_Proc,Id_Prod,Id_Prog,Id_Meas) VALUES "
                   "('A1','20260101000000',1,'IM01','HOUS100','P1','M1'),"
                   "('A2','20260101000001',9,'IM02','HOUS100','P1','M1'),"
                   "('A3','20260101000002',3,'IM02','HOUS100','P1','M1')"_s);
    logIn(u"ADMIN"_s);
    const QString usualView = VarnekLan::TranslateText(u"VisType0"_s);
    auto &machine = control<ui::ComboBox>("cmbMachId");
    ASSERT_TRUE(hand::waitUntil([&] { return machine.isVisible() && machine.text().startsWith(u"IM02-"); }));
    EXPECT_EQ(control<ui::ComboBox>("cmbGrdType").text(), VarnekLan::TranslateText(u"VisType7"_s));
    auto &notice = control<ui::Label>("lblAlertNotification");
    EXPECT_TRUE(notice.isVisible() && control("cmdGoToAlert").isVisible());
    EXPECT_TRUE(notice.caption().contains(u"> SPC: ")) << notice.caption().toStdString(); // it may have moved
    const int quiet = notice.backColor();
    EXPECT_TRUE(hand::waitUntil([&] { return notice.backColor() != quiet; })) << "it does not blink";
    EXPECT_TRUE(notice.caption().contains(u"SPC: ")) << notice.caption().toStdString();
    hand::shot(window(), u"spcAlert"_s);

    // Who goes on elsewhere stays there until the notice is pressed.
    machine.setListIndex(0);
    ASSERT_TRUE(machine.text().startsWith(u"IM01-"_s));
    EXPECT_EQ(control<ui::ComboBox>("cmbGrdType").text(), usualView) << "few machines have measures";
    database().run(u"UPDATE z9spca SET Type=1 WHERE Id='A3'"_s);
    clockwork::step(5000);
    emit control("cmdRefresh").clicked();
    const QString news = VarnekLan::TranslateText(u"AvgOutOfCtrlShort"_s).left(5);
    ASSERT_TRUE(hand::waitUntil([&] { return notice.caption().contains(news); }));
    EXPECT_TRUE(machine.text().startsWith(u"IM01-"_s)) << machine.text().toStdString();
    EXPECT_TRUE(notice.caption().contains(u"IM02")) << notice.caption().toStdString();
    clockwork::step(1000);
    hand::click(notice);
    ASSERT_TRUE(hand::waitUntil([&] { return machine.text().startsWith(u"IM02-"_s); }));
    clockwork::step(1000);

    database().run(u"UPDATE z9spca SET Viewed=1 WHERE Id='A3'"_s);
    hand::click(notice);
    EXPECT_TRUE(hand::waitUntil([&] { return !notice.isVisible(); }));
    EXPECT_FALSE(control("cmdGoToAlert").isVisible());

    control<ui::ComboBox>("cmbPeriod").setListIndex(1);
    emit control<ui::ComboBox>("cmbGrdType").clicked();
    ASSERT_FALSE(control<ui::ComboBox>("cmbType").isVisible());
    emit control("cmdPrev").clicked();
    EXPECT_TRUE(control<ui::ComboBox>("cmbType").isVisible()) << "the plant shows a figure of the period";
}

TEST_F(MainViewsTest, MenuOffersWhatIsPossible) {
    logIn(u"ADMIN"_s);
    hand::click(control("cmdTreeView"));
    auto &tree = control<ui::Tree>("treMain");
    ASSERT_TRUE(hand::waitUntil([&] { return tree.isVisible() && tree.count() > 5; }));
    const auto offered = [&](const QString &key) {
        QStringList texts;
        tree.item(key)->ensureVisible();
        int y = 0;
        while (y < tree.height() && tree.nodeAt(0, y) != tree.item(key))
            ++y;
        QTimer::singleShot(0, [&] {
            QWidget *menu = QApplication::activePopupWidget();
            const auto actions = menu ? menu->actions() : QList<QAction *>();
            for (const QAction *action : actions) {
                if (action->isEnabled() && !action->isSeparator())
                    texts << action->text();
            }
            if (menu)
                menu->close();
        });
        hand::click(tree, {tree.width() / 2, y + 5}, Qt::RightButton);
        EXPECT_EQ(tree.selectedItem(), tree.item(key)) << "the menu is that of what is marked";
        return texts;
    };
    const auto text = [](const char *key) { return VarnekLan::TranslateText(QLatin1String(key)); };
    const QStringList forHall = offered(u"|HALL1"_s);
    EXPECT_TRUE(forHall.contains(text("mnuAreaCreate")) && forHall.contains(text("mnuAreaRename")));
    EXPECT_FALSE(forHall.contains(text("mnuProcessAssign"))) << "it holds areas";
    const QStringList forLine = offered(u"|HALL1|MOULD"_s);
    EXPECT_FALSE(forLine.contains(text("mnuAreaCreate"))) << "it holds machines";
    EXPECT_TRUE(forLine.contains(text("mnuProcessAssign")));
    const QStringList forMachine = offered(u"|HALL1|MOULD|IM01"_s);
    EXPECT_TRUE(forMachine.contains(text("mnuProcessAssignToAreas")));
    EXPECT_FALSE(forMachine.contains(text("mnuAreaRename")));
    emit control("cmdTreeView").clicked();
}

// What the own team has to do is no warning.
TEST_F(MainViewsTest, TellsOwnInspectionsFromOthers) {
    database().run(u"UPDATE z9macs SET Aut_Col=6 WHERE Id='IM01';"
                   "INSERT INTO z9caut (Id,Id_Team) VALUES ('IM01-X','B');"
                   "INSERT INTO z9tepe (Id_Team,Id_Pers) VALUES ('A','ADMIN'),('B','ADMIN');"
                   "INSERT INTO z9ctrl (Id,MachDate,Id_Task) VALUES "
                   "('T1',CONCAT('IM01',DATE_FORMAT(NOW(),'%Y%m%d%H%i%s')),'IM01-X')"_s);
    logIn(u"ADMIN"_s);
    EXPECT_EQ(readMachineStatus(u"IM01"_s, {}).machine.State.Aut_Col, modCommon::GREEN);
    database().run(u"UPDATE z9caut SET Id_Team='C' WHERE Id='IM01-X'"_s);
    EXPECT_EQ(readMachineStatus(u"IM01"_s, {}).machine.State.Aut_Col, modCommon::YELLOW);
}

// What people have recorded while the central station is away.
TEST_F(MainViewsTest, ShowsWhatAMachineDoesNow) {
    const QString since = VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), -1);
    database().run(u"INSERT INTO z9tstu (Id,MachDate,Id_TU) VALUES ('NEW','IM01%1','CLEA');"
                   "INSERT INTO z9tspr (Id,MachDate,Id_Prod) VALUES ('NEW','IM01%1','HOUS150');"
                   "UPDATE z9scst SET Status=3 WHERE Id_Mach='IM01';"
                   "UPDATE z9sche SET Status=3 WHERE MachDate LIKE 'IM01%' AND Status=2"_s.arg(since));
    logIn(u"ADMIN"_s);
    const MachineStatus status = readMachineStatus(u"IM01"_s, {});
    EXPECT_EQ(status.machine.State.Id_TU + status.machine.State.Id_TUSince + status.product,
              u"CLEA"_s + since + u"HOUS150"_s);
    EXPECT_EQ(status.machine.VisColor,
              modCommon::PresentColor(modCommon::TimeUseTypeColorRole(status.timeUsageType)));
    EXPECT_EQ(status.order.label1, QString());
}

TEST(TickerTest, GoesRoundOneLetterAtATime) {
    const WidthOf letters = [](const QString &text) { return double(text.size()); };
    for (const auto &[first, shown] : std::initializer_list<std::pair<int, const char *>>{
             {0, "abcd"}, {1, "bcde"}, {4, "ef  "}, {5, "f  a"}})
        EXPECT_EQ(tickerText(u"abcdef"_s, first, 4, letters), QLatin1String(shown));
    EXPECT_EQ(tickerText(u"abcdef"_s, 3, 6, letters), u"abcdef");
}

TEST(ReportPagesTest, RemovesArguments) {
    const QString names = u"pres_tab,app_width,pres_m"_s;
    for (const auto &[address, left] : std::initializer_list<std::pair<QString, QString>>{
             {u"http://h/i.php?x=1&pres_tab=3&b=2"_s, u"http://h/i.php?x=1&b=2"_s},
             {u"http://h/i.php?x=1&app_width=3&pres_m=60"_s, u"http://h/i.php?x=1"_s},
             {u"http://h/i.php?pres_tab=3&b=2"_s, u"http://h/i.php?pres_tab=3&b=2"_s}})
        EXPECT_EQ(modGUI_Uti::RemoveUrlArguments(address, names), left);
}
