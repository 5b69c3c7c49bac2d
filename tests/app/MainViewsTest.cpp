// What the main window gets from the plant's web server: an area's picture, the chart of a machine,
// dashboards.
#include "app/frmMain.h"
#include "app/reportPages.h"
#include "controls/dashboard/DashboardControl.h"
#include "core/system/ScopeGuard.h"
#include "core/system/upload.h"
#include "platform/process.h"
#include "tests/app/ProgramTest.h"
#include "tests/support/StationProgram.h"

using namespace Qt::StringLiterals;

class MainViewsTest : public ProgramTest {
protected:
    MainViewsTest() {
        database().fillWithExamplePlant(2);
        m_station = std::make_unique<StationProgram>(QStringList{u"--only=http"_s});
        database().run(
            u"USE `%1`;UPDATE comp SET SrvIP='127.0.0.1',SrvPort=1,APIHostClient='%2/',Subdomain='%2'"_s.arg(
                database().directorySchema(), address()));
        openCompany();
    }
    ~MainViewsTest() override {
        window().LogOut(true);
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
    ASSERT_TRUE(modMain::UploadFile(QStringLiteral(TARSK_SOURCE_DIR "/example/pictures/ASSY.svg"),
                                    u"Line_ASSY_svg"_s, reply))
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
    hand::choose(views, VarnekLan::TranslateText(u"VisType1"_s));
    EXPECT_FALSE(place.isVisible());
}

TEST(ReportPagesTest, RemovesArguments) {
    const QString names = u"pres_tab,app_width,pres_m"_s;
    for (const auto &[address, left] : std::initializer_list<std::pair<QString, QString>>{
             {u"http://h/i.php?x=1&pres_tab=3&b=2"_s, u"http://h/i.php?x=1&b=2"_s},
             {u"http://h/i.php?x=1&app_width=3&pres_m=60"_s, u"http://h/i.php?x=1"_s},
             {u"http://h/i.php?pres_tab=3&b=2"_s, u"http://h/i.php?pres_tab=3&b=2"_s}})
        EXPECT_EQ(modGUI_Uti::RemoveUrlArguments(address, names), left);
}
