// The main window in front of the example plant.
#include "app/frmMain.h"
#include "app/frmMessage.h"
#include "app/recordLinks.h"
#include "data/VarnekDev_messages.h"
#include "tests/app/ProgramTest.h"

using namespace Qt::StringLiterals;

class MainWindowTest : public ProgramTest {
protected:
    MainWindowTest() {
        database().fillWithExamplePlant(1);
        database().run(
            u"USE `%1`;UPDATE comp SET SrvIP='127.0.0.1',SrvPort=1"_s.arg(database().directorySchema()));
        clockwork::freezeAt(clockwork::localNow());
        openCompany();
        modGUI_Uti::StartUserSession(u"ADMIN"_s, u"test"_s, {});
        window().ShowInit(nullptr, false, true);
        EXPECT_TRUE(hand::waitUntil([] { return list().rows() > 1; }));
    }
    static frmMain &window() { return the<frmMain>(); }
    static ui::FlexGrid &list() { return hand::control<ui::FlexGrid>(window(), u"mshMachines"_s); }
    static void tick(int seconds) {
        clockwork::step(seconds * 1000);
        emit window().findChild<ui::Timer *>(u"tmrControl"_s)->ticked();
    }
    static int rowOf(const QString &machine) {
        int row = 0;
        while (row < list().rows() && list().cellText(row, 0) != machine)
            ++row;
        return row;
    }
    static QColor colourOf(int row, int column) {
        const QRect cell = list().cellRect(row, column);
        return list().grab().toImage().pixelColor(cell.center().x(), cell.top() + 2);
    }
};

TEST_F(MainWindowTest, FollowsTheMachines) {
    constexpr int state = 2, autocontrol = 10;
    const int row = rowOf(u"IM02"_s);
    database().run(u"UPDATE z9macs SET Aut_Col=7,Id_TU='TOOL',TUTypeCurrent=3 WHERE Id='IM02'"_s);
    tick(1);
    EXPECT_NE(list().cellText(row, state), u"Tool or mould"_s);
    list().setRow(row);
    VarnekCom::Message notice;
    notice.content = u"[RE]|1|IM02|20260101000000"_s;
    EXPECT_TRUE(VarnekDev::HandleReceivedMessage(notice));
    tick(1);
    EXPECT_TRUE(hand::waitUntil([&] { return list().cellText(row, state) == u"Tool or mould"_s; }));
    EXPECT_EQ(list().row(), row);
    EXPECT_EQ(ui::fromQColor(colourOf(row, autocontrol)), modCommon::GetThemeColor(0, modCommon::RED))
        << "also in the selected row";

    const auto age = [] { return hand::control<ui::Label>(window(), u"lblAge"_s).caption(); };
    EXPECT_EQ(age(), QString());
    database().run(u"RENAME TABLE z9macs TO elsewhere"_s);
    tick(61);
    EXPECT_TRUE(hand::waitUntil([&] { return age().startsWith(u"Not updated since "_s); }));
    EXPECT_EQ(list().cellText(row, state), u"Tool or mould"_s) << "the last known states stay";
    database().run(u"RENAME TABLE elsewhere TO z9macs"_s);
    EXPECT_TRUE(hand::waitUntil([&] { return age().isEmpty(); }));
}

TEST_F(MainWindowTest, ScrollsThroughALargePlant) {
    database().run(u"INSERT INTO z9mach (Id,`Order`) SELECT CONCAT('X',seq),900+seq FROM seq_100_to_199;"
                   "INSERT INTO z9pema (Id_Pers,Id_Mach) SELECT 'ADMIN',Id FROM z9mach WHERE Id LIKE 'X%'"_s);
    modGUI_Uti::StartUserSession(u"ADMIN"_s, u"test"_s, {});
    window().ShowInit(nullptr, false, true);
    ASSERT_TRUE(hand::waitUntil([] { return list().rows() == 113; }));
    auto &bar = hand::control<ui::ScrollBar>(window(), u"scrMachines"_s);
    EXPECT_TRUE(bar.visible());
    bar.setValue(bar.max());
    EXPECT_TRUE(list().isRowVisible(112));
    tick(61);
    EXPECT_TRUE(list().isRowVisible(112)) << "a refresh leaves the list where it was";
    list().setTopRow(5);
    EXPECT_EQ(bar.value(), 5);
}

using VideoTest = ProgramTest;

TEST_F(VideoTest, TellsWhyAVideoDoesNotPlay) {
    frmMain::ShowMciError({});
    EXPECT_FALSE(the<frmMessage>().visible());
    frmMain::ShowMciError(u"No such file"_s);
    EXPECT_EQ(hand::control<ui::Label>(the<frmMessage>(), u"lblMessage"_s).caption(), u"No such file"_s);
    EXPECT_FALSE(hand::control(the<frmMessage>(), u"cmdOk"_s).isVisible());
}
