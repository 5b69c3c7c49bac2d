// A quantity on its way: from the operator's press to the station, the machine's live row and the other
// terminals.
#include "app/frmMain.h"
#include "core/system/OptionState.h"
#include "production/frmTimeProduct.h"
#include "tests/production/ProductionTest.h"
#include "tests/support/StationProgram.h"
#include "tests/support/TerminalProgram.h"

using namespace Qt::StringLiterals;

// Follows one quantity from the click in the window through a station program to another terminal
// and into the machine's row. The answers arrive some time after the click, so they are waited
// for: happens ticks the main window's timer by hand until a condition holds or the time is up.
class RoadTest : public ProductionTest {
protected:
    RoadTest() { window.load(); }
    // The main window works meanwhile.
    static bool happens(const std::function<bool()> &condition) {
        auto *control = the<frmMain>().findChild<ui::Timer *>(u"tmrControl"_s);
        return hand::waitUntil(
            [&] {
                // Each look at the condition first lets the main window do its periodic work,
                // without waiting for the timer's own interval.
                emit control->ticked();
                return condition();
            },
            20'000);
    }

    frmTimeProduct window;
};

TEST_F(RoadTest, EverybodyHearsOfAQuantity) {
    const StationProgram station({u"--only=central"_s});
    program().company.CurrentSrvIP = u"127.0.0.1"_s;
    program().company.CurrentSrvPort = station.port();
    const TerminalProgram other(u"TERM2"_s, station.port(), {.changes = 1, .speed = 20});
    program().options->PortCheckTimeOut = 1;
    the<frmMain>().useCompany({});
    // Both must be ready before the quantity is recorded, or the other terminal could miss the
    // message.
    ASSERT_TRUE(happens([&] { return program().link.connected && other.isDone(); }));

    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
    willType({u"5"_s});
    emit hand::control<TarskButton>(window, u"cmdIns1Prod"_s).clicked();
    const QString made = rows(u"SELECT Id FROM z9tspr WHERE Id_Author='SHORVAT' AND QT=5"_s);
    // Rows are parted by line breaks, so none here means that one click has not stored two
    // records.
    EXPECT_EQ(made.count(u'\n'), 0);
    EXPECT_TRUE(happens([&] { return !other.received().filter(u"[RE]|0|PK01|"_s).isEmpty(); }));
    EXPECT_TRUE(happens([&] { return rows(u"SELECT LastResultId FROM z9macs WHERE Id='PK01'"_s) == made; }));
    EXPECT_EQ(told, QStringList());
}
