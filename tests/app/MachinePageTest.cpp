// What the main window shows of a machine.
#include "core/system/OptionState.h"
#include "core/ui/colors.h"
#include "data/fields/newFieldValues.h"
#include "data/machine/Tius.h"
#include "data/record/Regi.h"
#include "platform/regional.h"
#include "platform/ui/DrawGrid.h"
#include "tests/app/MainWindowTest.h"
#include "tests/support/WaitingMessages.h"
#include "tests/support/ui/Finger.h"

class MachinePageTest : public MainWindowTest {};

// A screen opens from its button, from the sign on a tile, and not at all for who may not use it.
TEST_F(MachinePageTest, OpensScreensWhereSomethingWaits) {
    database().run(u"UPDATE z9macs SET Pro_Col=7 WHERE Id='IM03'"_s);
    QStringList opened;
    screens().showProduction = [&](const ShowRequest &request, const auto &) {
        opened << request.machine;
        return true;
    };
    open(u"IM01"_s);
    hand::click(control("cmdProducts"));
    EXPECT_TRUE(hand::waitUntil([&] { return opened == QStringList{u"IM01"_s}; }));
    clockwork::step(1000);
    hand::click(control("cmdPrev"));
    TarskButton &sign = control("cmdNotiProd", 2);
    ASSERT_TRUE(hand::waitUntil([&] { return sign.isVisible(); }));
    clockwork::step(1000);
    hand::click(sign);
    EXPECT_TRUE(hand::waitUntil([&] { return opened.size() == 2; }));
    hand::click(control("cmdProducts"));
    EXPECT_TRUE(hand::waitUntil([&] { return opened.size() == 3; }));
    EXPECT_EQ(opened.mid(1), QStringList(2, u"IM03"_s));
    control("cmdProducts").setEnabled(false);
    clockwork::step(1000);
    hand::click(sign);
    hand::key(window(), Qt::Key_F3);
    EXPECT_EQ(opened.size(), 3);
}

TEST_F(MachinePageTest, NoButtonStaysAlightForAnotherMachine) {
    database().run(u"UPDATE z9macs SET Pro_Col=7 WHERE Id='IM03'"_s);
    const TarskButton &products = control("cmdProducts");
    const int quiet = products.backColor();
    open(u"IM03"_s);
    ASSERT_TRUE(hand::waitUntil([&] { return products.backColor() != quiet; }));
    auto &machines = control<ui::ComboBox>("cmbMachId");
    machines.setListIndex(machines.listIndex() == 0 ? 1 : 0);
    EXPECT_EQ(products.backColor(), quiet);
}

// Who records must be there, and the operator may be the first.
TEST_F(MachinePageTest, SwitchesAMachineForWhoIsThere) {
    database().run(u"UPDATE z9mach SET Man=64,MinOpers=1,RequireNotify=0 WHERE Id='IM01';"
                   "UPDATE z9tstu SET Id_TU='TOOL' WHERE MachDate LIKE 'IM01%' AND EndTime='';"
                   "DELETE FROM z9tspe WHERE MachDate LIKE 'IM01%';"
                   "DELETE FROM z9mtp1 WHERE Id LIKE 'IM01-%' AND Id<>'IM01-PRO'"_s);
    QStringList told;
    const auto shown = std::exchange(VarnekLan::messageBox, [&](const QString &text, int) {
        told << text;
        return int(VarnekLan::Yes);
    });
    program().options->AllowInOutByArea = false;
    Pers operating = CurrentPerson(); // others get a window to assign persons
    operating.Roles &= ~(qint64(1) << Pers::ExceedsOperatorLimit);
    SetCurrentPerson(operating);
    open(u"IM01"_s);
    auto &onOff = control("cmdOnOff");
    ASSERT_TRUE(hand::waitUntil([&] { return onOff.isVisible(); }));
    const auto press = [](TarskButton &button) {
        clockwork::step(1000);
        emit button.clicked();
    };
    const auto switches = [] { return messagesToCentral().filter(u"[OS]|IM01|1|"_s).size(); };
    press(onOff);
    EXPECT_EQ(told, QStringList(VarnekLan::GetMessageText(u"MinOp"_s, u"1"_s)));
    EXPECT_EQ(switches(), 0);

    // Gloves press twice: nobody is in and out, or on and off, by that.
    const auto takesOneOfTwo = [](TarskButton &button, const std::function<bool()> &isDone) {
        int taken = 0;
        const auto counting = QObject::connect(&button, &TarskButton::pressBegan, [&] { ++taken; });
        hand::Finger finger(hand::Panel::Mouse);
        finger.press(button);
        const bool done = hand::waitUntil(isDone);
        hand::Finger::wait(100);
        finger.down(button);
        finger.up();
        QObject::disconnect(counting);
        return done && taken == 1;
    };
    EXPECT_TRUE(takesOneOfTwo(control("cmdInOut"), [] {
        return ask(u"SELECT Id_Pers FROM z9tspe WHERE MachDate LIKE 'IM01%'"_s) == u"ADMIN"_s;
    }));
    EXPECT_TRUE(tells("lblOperators", u"ADMIN"_s));
    QList<int> chosen; // kinds of states in the time sheet
    screens().enterTimeUsage = [&](const ShowRequest &, int kind) { return chosen << kind, true; };
    program().link.connected = true;
    press(onOff); // the central station has just gone: the terminal records it by itself
    EXPECT_EQ(chosen, QList<int>{Tius::Production});
    EXPECT_EQ(switches(), 0);
    program().link.isHeard = true;
    EXPECT_TRUE(takesOneOfTwo(onOff, [&] { return switches() == 1; }));
    // The window may read the machine before the central station has recorded that. The next press stops it.
    database().run(u"UPDATE z9mach SET Url='Drawing=https://plant.example' WHERE Id='IM01'"_s);
    hand::key(window(), Qt::Key_F5);
    EXPECT_TRUE(hand::waitUntil([] { return control("cmdURL").isVisible(); }));
    EXPECT_EQ(onOff.backColor(), modCommon::PresentColor(modCommon::TimeUseTypeColorRole(0)));

    // One of several ways to work is chosen in the time sheet, by who may open it.
    database().run(u"INSERT INTO z9mtp1 (Id) VALUES ('IM01-TRIA')"_s);
    program().options->AllowOnWithFAIs = true;
    chosen.clear();
    for (const int starts : {1, 2}) {
        if (starts == 2) {
            operating.Roles &= ~(qint64(1) << Pers::RecordsTimeUsages);
            SetCurrentPerson(operating);
        }
        press(onOff); // stops it
        press(onOff);
        EXPECT_EQ(chosen, QList<int>{Tius::Production});
        EXPECT_EQ(switches(), starts);
    }
    VarnekLan::messageBox = shown;
}

// Also from among the areas.
TEST_F(MachinePageTest, ShowsTheMachineThatAnotherWindowHasChosen) {
    window().ShowIt(u"IM03"_s, {}, {});
    EXPECT_FALSE(control<ui::ComboBox>("cmbMachId").isVisible()) << "when the window comes back";
    emit window().activated();
    EXPECT_TRUE(control<ui::ComboBox>("cmbMachId").text().startsWith(u"IM03-"_s));
    EXPECT_TRUE(tells("lblPNActual", u":"_s));
    window().ShowIt(u"IM02"_s, {}, {});
    emit window().activated();
    EXPECT_TRUE(control<ui::ComboBox>("cmbMachId").text().startsWith(u"IM02-"_s));
    hand::click(control("cmdPrev"));
    EXPECT_TRUE(shows(u"HALL1"_s));

    window().ShowIt(u"IM02"_s, {}, {});
    emit window().activated();
    window().LeaveMachines({u"IM02"_s}); // it was deleted
    emit window().activated();
    EXPECT_FALSE(control<ui::ComboBox>("cmbMachId").isVisible());
    EXPECT_TRUE(shows(u"HALL1"_s));

    // By others, or the console has given it another code.
    open(u"IM03"_s);
    database().run(u"DELETE FROM z9mach WHERE Id='IM03'"_s);
    emit control("cmdInOut").clicked();
    EXPECT_TRUE(hand::waitUntil([] { return !control<ui::ComboBox>("cmbMachId").isVisible(); }));
    EXPECT_EQ(ask(u"SELECT COUNT(*) FROM z9tspe WHERE MachDate LIKE 'IM03%' AND Id_Pers='ADMIN'"_s), u"0"_s);
}

// Who works at the machine says why a measure is missing; once is enough.
TEST_F(MachinePageTest, AsksWhyMeasuresAreMissing) {
    const QString now = VarnekUtiCommon::GetNowStamp();
    database().run(u"UPDATE z9macs SET SPC0_Col=7,SPCReq='HOUS100-DIM-D1',Id_Prod='HOUS100' WHERE Id='IM01';"
                   "INSERT INTO z9meas (Id,Id_Mach,Every) VALUES ('HOUS100-DIM-D1-20190101000000','IM01',0),"
                   "('HOUS100-DIM-D1-20200101000000','IM01',30);"
                   "INSERT INTO z9spca (Id,DateTime,Type,Id_Proc,Id_Prod,Id_Prog,Id_Meas) VALUES "
                   "('A','%1',9,'IM01','HOUS100','DIM','D1')"_s.arg(VarnekUtiCommon::StampAfter(now, -600)));
    window().LogOut(true);
    logIn(u"TWEBER"_s);
    ASSERT_TRUE(hand::waitUntil([] { return idsOnTiles().contains(u"MOULD"); }));
    touch(u"MOULD"_s);
    ASSERT_TRUE(hand::waitUntil([] { return idsOnTiles().contains(u"IM01"); }));
    // An empty answer comes back.
    QStringList answers{QString(), u"Gauge broken"_s};
    QTimer operating;
    QObject::connect(&operating, &QTimer::timeout, [&] {
        auto &keypad = the<frmEnterNumber>();
        if (!keypad.visible() || answers.isEmpty())
            return;
        hand::control<ui::TextBox>(keypad, u"txtText"_s).setText(answers.takeFirst());
        emit hand::control<TarskButton>(keypad, u"cmdEnter"_s).clicked();
    });
    operating.start(10);
    touch(u"IM01"_s);
    EXPECT_TRUE(hand::waitUntil(
        [] { return database().run(u"SELECT Params FROM z9spca"_s).trimmed() == u"Gauge broken"_s; }));
    EXPECT_EQ(database().run(u"SELECT Subject FROM z9regi WHERE Level=9 AND Id_Mach='IM01'"_s).trimmed(),
              u"IM01-HOUS100-DIM-D1: Gauge broken"_s);
}

// Fields take the same on the keypad as beside their record.
TEST_F(MachinePageTest, LotsMayHaveApostrophes) {
    auto &keypad = the<frmEnterNumber>();
    QTimer::singleShot(0, &keypad, [&] {
        hand::control<ui::TextBox>(keypad, u"txtText"_s).setText(u"L'77]"_s);
        emit hand::control<TarskButton>(keypad, u"cmdEnter"_s).clicked();
        if (keypad.visible())
            keypad.close();
    });
    EXPECT_EQ(keypad.InputForm({.variable = u"LOT"_s}).text, u"L'77]"_s);
}

// Measured values are a chart; what stands there leads on.
TEST_F(MachinePageTest, APressOnAChartLeadsToItsSamples) {
    const auto ago = [now = VarnekUtiCommon::GetNowStamp()](int minutes) {
        return VarnekUtiCommon::StampAfter(now, -60 * minutes);
    };
    database().run(
        u"DELETE FROM z9spcd;DELETE FROM z9meas;DELETE FROM z9regi;"
        "UPDATE z9tspr SET Id_Prod='BOX100' WHERE MachDate LIKE 'PK01%';"
        "INSERT INTO z9meas (Id,`Desc`,SizeSb,Id_Mach,UL,LL,UCL,LCL,Every) VALUES "
        "('BOX100-T-D1-20200101000000','One',1,'PK01',20,0,15,5,30),"
        "('BOX100-T-D2-20200101000000','Two',1,'PK01',20,0,15,5,30);"
        "INSERT INTO z9spcd (Id,Id2,SubGroup,Value) VALUES ('1','PK01-BOX100-T-D1-%1','1',10),"
        "('2','PK01-BOX100-T-D1-%2','2',18),('3','PK01-BOX100-T-D2-%2','3',3);"
        "INSERT INTO z9regi (Id,Id_Mach,Level,DateTime,Subject) VALUES ('R','PK01',9,'%3','PK01-BOX100-T-D1: x')"_s
            .arg(ago(100), ago(10), ago(50)));
    window().ShowIt(u"PK01"_s, {}, {});
    emit window().activated();
    hand::choose(control<ui::ComboBox>("cmbGrdType"), VarnekLan::TranslateText(u"VisType7"_s));
    auto &measures = control<ui::ListBox>("lstMeasure");
    ASSERT_TRUE(hand::waitUntil([&] { return measures.listCount() == 2; }));
    EXPECT_EQ(measures.list(0), u"T-D1-One"_s);

    QSet<QString> opened;
    const auto pressEverywhere = [&] {
        opened.clear();
        auto &chart = control<ui::Widget>("AFWidget");
        for (int x = 0; x < chart.width(); x += 6) {
            for (int y = 0; y < chart.height(); y += 6)
                emit chart.mousePressed(ui::LeftButton, 0, x, y);
        }
        return QStringList(opened.begin(), opened.end());
    };
    screens().justifyMeasure = [&](const ShowRequest &, const QString &sample, const QString &) {
        opened << u"justify "_s + sample;
    };
    screens().locateMeasures = [&](const ShowRequest &request, const QString &product,
                                   const QString &measure) {
        opened << QStringList{u"locate"_s, request.machine, product, measure, request.from}.join(u' ');
    };
    const auto viewer = std::exchange(Regi::windows.openViewer, [&](const QString &message) {
        opened << u"message "_s + message;
        return true;
    });
    const QStringList ofFirst{u"justify PK01-BOX100-T-D1-"_s + ago(10),
                              u"locate PK01 BOX100 T-D1 "_s + ago(100), u"message R"_s};
    EXPECT_EQ(pressEverywhere().size(), 3);
    EXPECT_EQ(opened, QSet<QString>(ofFirst.begin(), ofFirst.end()));

    // The second measure joins it; a histogram has the one that was touched last, and leads nowhere.
    clockwork::step(1000);
    measures.setSelected(1, true);
    emit measures.clicked();
    EXPECT_TRUE(hand::waitUntil([&] { return pressEverywhere().size() == 4; }));
    EXPECT_TRUE(opened.contains(u"justify PK01-BOX100-T-D2-"_s + ago(10)));
    hand::choose(control<ui::ComboBox>("cmbGrdType"), VarnekLan::TranslateText(u"VisType8"_s));
    EXPECT_TRUE(measures.isSelected(1) && !measures.isSelected(0));
    EXPECT_TRUE(pressEverywhere().isEmpty());
    Regi::windows.openViewer = viewer;
}

// What is missing becomes scrap, which must not be recorded twice: an answer that can't be taken books
// nothing.
TEST_F(MachinePageTest, TakesTheGoodQuantityOnce) {
    database().run(
        u"UPDATE z9macs SET GQT_Col=7 WHERE Id='IM01';"
        "UPDATE z9scst SET NeedGoodQt=1 WHERE Id_Mach='IM01' AND Status=2 ORDER BY Id DESC LIMIT 1;"
        "CREATE TRIGGER closed BEFORE UPDATE ON z9scst FOR EACH ROW SIGNAL SQLSTATE '45000'"_s);
    int questions = 0;
    const auto keypad = std::exchange(modFieldsGen::keypad, [&](const modFieldsGen::FieldQuestion &question) {
        ++questions;
        return std::optional(QStringList(question.proposal));
    });
    ShownMessages messages;
    const auto told = [] { return messagesToCentral().filter(u"[SU]|IM01|"_s).size(); };
    open(u"IM01"_s);
    EXPECT_TRUE(hand::waitUntil([&] { return messages.texts.size() == 1; })) << "the mark is refused";
    EXPECT_EQ(told(), 0);
    database().run(u"DROP TRIGGER closed"_s);
    tick(61);
    EXPECT_TRUE(hand::waitUntil([] {
        return database().run(u"SELECT COUNT(*) FROM z9scst WHERE NeedGoodQt<>0"_s).trimmed() == u"0"_s;
    }));
    EXPECT_EQ(told(), 1) << VarnekCom::ListPackets().join(u' ').toStdString() << '\n'
                         << messagesToCentral().join(u'\n').toStdString() << '\n'
                         << database().run(u"SELECT * FROM z9scst WHERE Id_Mach='IM01'"_s).toStdString();
    EXPECT_EQ(questions, 2);
    modFieldsGen::keypad = keypad;
}

// The figures of a machine by period, red where they are too low.
TEST_F(MachinePageTest, ShowsFiguresBesideTheirObjectives) {
    database().run(u"UPDATE z9mach SET G0=90,G1=80,G2=95,G3=100,G7=50 WHERE Id='IM01';"
                   "DELETE FROM z9mtp2 WHERE Id LIKE 'IM01-%';"
                   "REPLACE INTO z9mtbf (Id,MTBFSecs,MTBFCount,MTTRSecs,Last,Upd) VALUES "
                   "('IM01-TOOL-',36000,2,1200,'20260101000000','20260102030405');"
                   "REPLACE INTO z9oees (Id,OEE0A,OEE0O,OEE0P,OEE0Q,OEELastUpdate) VALUES "
                   "('IM01',0.9,0.9,0.8,0.95,'20260102030405')"_s);
    open(u"IM01"_s);
    auto &views = control<ui::ComboBox>("cmbGrdType");
    views.setListIndex(VarnekUti::FindListItem(VarnekLan::TranslateText(u"Vistype6"_s), &views, true));
    hand::click(control("cmdDataToGraph"));
    const auto &grid = control<ui::DrawGrid>("grdData");
    ASSERT_TRUE(hand::waitUntil([&] { return grid.isVisible() && grid.rows() > 1; }));
    EXPECT_EQ(grid.cols(), 17);
    EXPECT_EQ(grid.cellText(0, 1), grid.cellText(0, 2));
    EXPECT_EQ(grid.cellText(1, 1), localform::fixedText(68.4, 1));
    EXPECT_EQ(grid.cellText(1, 6), localform::fixedText(90, 1));
    EXPECT_EQ(grid.cellText(1, 16), localform::fixedText(38, 1)) << "as the tile judges it";
    EXPECT_TRUE(control<ui::Label>("lblInfo").caption().endsWith(u"2/1 03:04"_s));
    hand::shot(window(), u"frmMain_figures"_s);
    for (const char *view : {"Vistype9", "Vistype11"}) {
        views.setListIndex(
            VarnekUti::FindListItem(VarnekLan::TranslateText(QString::fromLatin1(view)), &views, true));
        EXPECT_TRUE(hand::waitUntil([&] { return grid.rows() > 1; })) << view;
        hand::shot(window(), u"frmMain_"_s + QString::fromLatin1(view));
    }

    // Who comes meanwhile is listed after the next refresh.
    const int rows = grid.rows();
    const QString now = VarnekUtiCommon::GetNowStamp();
    database().run(
        u"INSERT INTO z9tspe (Id,MachDate,Id_Pers,`InOut`,OperNames) VALUES ('new','IM01%1','GUEST',1,'GUEST')"_s
            .arg(now));
    clockwork::step(5000);
    emit control("cmdRefresh").clicked();
    EXPECT_TRUE(hand::waitUntil([&] { return grid.rows() == rows + 1; }));

    // Also of a day that goes on, for who comes back from the window where it was entered.
    hand::choose(control<ui::ComboBox>("cmbPeriod"), u"DAY"_s);
    ScreenReader::finish();
    QCoreApplication::processEvents();
    const int ofDay = grid.rows();
    clockwork::step(20'000);
    database().run(
        u"INSERT INTO z9tspe (Id,MachDate,Id_Pers,`InOut`,OperNames) VALUES ('next','IM01%1','GUEST',0,'')"_s
            .arg(VarnekUtiCommon::GetNowStamp()));
    clockwork::step(2000);
    emit window().activated();
    EXPECT_TRUE(hand::waitUntil([&] { return grid.rows() == ofDay + 1; }));
}

TEST_F(MachinePageTest, ShowsTheAlertIconWhenNothingBlinksAnyMore) {
    database().run(u"DELETE FROM z9regi"_s);
    control("graAlert").setIcon(IC_None); // blinked last while another window was in front
    window().AlertCheck(true);
    EXPECT_TRUE(hand::waitUntil([&] { return control("graAlert").icon() == IC_Message; }));
}
