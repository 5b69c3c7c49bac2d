#include "scheduling/frmViewSchedule.h"
#include "app/frmSelect.h"
#include "comm/VarnekBuff.h"
#include "comm/VarnekCom.h"
#include "core/common/Regional.h"
#include "core/ui/modTooltips.h"
#include "data/people/logOn.h"
#include "data/people/rights.h"
#include "inspections/frmAutoCont.h"
#include "platform/regional.h"
#include "production/onePiece.h"
#include "production/productionChange.h"
#include "scheduling/QueryPage.h"
#include "scheduling/orderStates.h"
#include "tests/app/ProgramTest.h"
#include "tests/support/WaitingMessages.h"

using namespace Qt::StringLiterals;
using VarnekUtiCommon::DateToStamp;

namespace {

// Orders of the moulding machines. Those of IM03 and IM04 have no monitor that would be waited for.
class ViewScheduleTest : public ProgramTest {
protected:
    ViewScheduleTest() {
        database().fillWithExamplePlant();
        EXPECT_TRUE(openCompany());
        database().run(
            u"DELETE FROM z9sche; DELETE FROM z9scst; DELETE FROM z9prof; UPDATE z9mach SET Man=1"_s);
        EXPECT_TRUE(VarnekUti::ChangeSessionPerson(u"ADMIN"_s, u"test"_s));
        modTooltips::setTooltipsOff(true);
        caller.setName(u"frmCaller"_s);
        caller.showModeless();
        window.load();
    }

    static QString hoursFromNow(double hours) {
        return DateToStamp(Regional::SafeNow().addSecs(qint64(hours * 3600)));
    }
    void enterStart(const QString &stamp) { // midnight may lie between
        control<ui::TextBox>(u"txtDateFrom"_s).setText(Regional::ToDateStd(stamp, true));
        control<ui::TextBox>(u"txtTimeFrom"_s).setText(VarnekUtiCommon::StampToTimeText(stamp));
    }
    // With its history: one period for each status.
    void addOrder(const QString &id, const QString &machine, QList<int> statuses,
                  const QString &more = u"QT=0"_s) {
        const auto startOf = [](qsizetype period) { return hoursFromNow(-0.9 + 0.2 * double(period)); };
        const qsizetype work = statuses.indexOf(Scst::Working);
        QString statements =
            u"INSERT INTO z9sche SET Id='%1',OrderId='N%1-10',MachDate='%2%3',Id_Prod='HOUS150',Target=100,"
            "CycleT=44,CycleQ=2,Status=%4,Id_Line='MOULD',Started='%5',Id_Author='MRUIZ',Esti=60,"
            "EstiDateTime='%6',DueDate='%6';"_s.arg(id, machine, hoursFromNow(-1))
                .arg(statuses.last())
                .arg(work < 0 ? QString() : startOf(work), hoursFromNow(5));
        statements += u"UPDATE z9sche SET %1 WHERE Id='%2';"_s.arg(more, id);
        for (qsizetype i = 0; i < statuses.size(); ++i)
            statements +=
                u"INSERT INTO z9scst SET Id='%1%2',Id2='%1',Id_Mach='%3',Status=%4,Created='%5';"_s.arg(id)
                    .arg(i)
                    .arg(machine)
                    .arg(statuses[i])
                    .arg(startOf(i));
        database().run(statements);
    }
    void open(const QString &machine = {}) {
        window.ShowIt({.from = hoursFromNow(-10),
                       .to = hoursFromNow(10),
                       .machine = machine,
                       .refresh = true,
                       .search = true,
                       .returnTo = &caller});
        QCoreApplication::processEvents();
    }

    template <typename T = ui::Widget>
    T &control(const QString &name, int index = -1) const {
        return hand::control<T>(window, name, index);
    }
    ui::DrawGrid &list() const { return control<ui::DrawGrid>(u"grdSchedule"_s); }
    void press(const QString &name) const {
        auto &button = control<TarskButton>(name);
        ASSERT_TRUE(button.enabled()) << name.toStdString();
        emit button.clicked();
    }
    QString orders() const {
        QStringList ids;
        for (int row = 0; row < list().rows(); ++row)
            ids << list().cellText(row, sche::ColId) +
                       (list().cellText(row, OrderList::markColumn) == u"1" ? u"*"_s : QString());
        return ids.join(u' ');
    }
    void mark(const QString &id) const {
        for (int row = 0; row < list().rows(); ++row) {
            if (list().cellText(row, sche::ColId) != id)
                continue;
            const QRect cell = list().cellRect(row, sche::ColOrderId);
            hand::click(list(), cell.center());
            return;
        }
        FAIL() << id.toStdString() << " is not in " << orders().toStdString();
    }
    QString enabled() const {
        QStringList names;
        for (const char *name : {"cmdStartWO", "cmdPause", "cmdPrefinish", "cmdEnd", "cmdCancel", "cmdAssign",
                                 "cmdSchePeriods"}) {
            if (control<TarskButton>(QString::fromLatin1(name)).enabled())
                names << QString::fromLatin1(name).mid(3);
        }
        return names.join(u' ');
    }
    static QString field(const QString &id, const QString &columns, const QString &table = u"z9sche"_s) {
        return database()
            .run(u"SELECT %1 FROM %2 WHERE %3='%4' ORDER BY Created,Id"_s.arg(
                columns, table, table == u"z9scst" ? u"Id2"_s : u"Id"_s, id))
            .trimmed();
    }
    // The state that IM03 is in; with an end it is over.
    static QString timeUsage() {
        return database()
            .run(
                u"SELECT Id_TU,EndTime FROM z9tstu WHERE MachDate LIKE 'IM03%' ORDER BY MachDate DESC LIMIT 1"_s)
            .trimmed();
    }
    // The steps of a change, as the central log gets them.
    static QString steps() {
        QStringList found;
        for (const QString &packet : VarnekBuff::CollectOutgoing()) {
            const auto part = VarnekCom::ReadPacketMessages(packet, 10'000, 10'000'000);
            const QStringList fields = part ? part->messages.split(u'~') : QStringList();
            for (const QString &message : fields) {
                const QStringList parts = message.split(u'|');
                if (parts.value(0) == u"[T2]" && parts.value(3) == u"ScheSetStatus")
                    found << parts.value(4).section(u';', 2);
            }
        }
        return found.join(u' ');
    }

    ShownMessages messages;
    ui::Form caller;
    frmViewSchedule window;
};

} // namespace

TEST_F(ViewScheduleTest, OpensOnTheShiftOfWhoMayNotLookAtOthers) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled}, u"MachDate='IM03%1'"_s.arg(hoursFromNow(0)));
    addOrder(u"B"_s, u"IM04"_s, {Scst::Scheduled}, u"MachDate='IM04%1'"_s.arg(hoursFromNow(0)));
    addOrder(u"C"_s, u"IM03"_s, {Scst::Working, Scst::Ended}, u"MachDate='IM03%1'"_s.arg(hoursFromNow(0)));
    Pers person = CurrentPerson();
    person.Roles &= ~(1LL << Pers::WorksOutsideShift);
    SetCurrentPerson(person);
    window.ShowIt({.from = u"20260101060000"_s,
                   .to = u"20260131060000"_s,
                   .machine = u"IM03"_s,
                   .status = Scst::Working,
                   .returnTo = &caller});
    EXPECT_FALSE(caller.visible());
    EXPECT_EQ(orders(), u"A"_s);
    EXPECT_EQ(control<ui::TextBox>(u"txtDateFrom"_s).text().size(), 10);
    EXPECT_EQ(control<ui::TextBox>(u"txtTimeTo"_s).text().size(), 5);
    EXPECT_TRUE(control<ui::ComboBox>(u"cmbMachine"_s).text().startsWith(u"IM03-"_s));
    EXPECT_EQ(control<ui::ComboBox>(u"cmbStatus"_s).text(), u"pending"_s);
    EXPECT_EQ(window.activeControl()->name(), u"txtFilter"_s);
    press(u"cmdClose"_s);
    EXPECT_TRUE(caller.visible());
    EXPECT_FALSE(window.visible());
    EXPECT_EQ(messages.texts.join(u'|'), u""_s);
}

// Who leaves the list open finds what is planned for the next shift.
TEST_F(ViewScheduleTest, GoesOnWithTheNextShift) {
    clockwork::freezeAt(QDateTime(QDate(2027, 3, 3), QTime(13, 50), Qt::UTC));
    window.ShowIt({.machine = u"IM03"_s, .refresh = true, .returnTo = &caller});
    const auto &from = control<ui::TextBox>(u"txtTimeFrom"_s);
    EXPECT_EQ(from.text(), u"06:00"_s);
    clockwork::step(20 * 60 * 1000);
    emit plantChanges().changed(PlantChanges::Orders, u"IM03"_s, VarnekUtiCommon::GetNowStamp());
    hand::click(control(u"lblRefresh"_s));
    EXPECT_EQ(from.text(), u"14:00"_s);
    // What somebody has chosen stays.
    control<ui::TextBox>(u"txtTimeFrom"_s).setText(u"10:00"_s);
    clockwork::step(8 * 3600 * 1000);
    press(u"cmdSearch"_s);
    EXPECT_EQ(from.text(), u"10:00"_s);
}

TEST_F(ViewScheduleTest, KeepsTheChosenAreaUntilAnotherIsAskedFor) {
    const QString from = hoursFromNow(-10).left(12) + u"00"_s;
    window.ShowIt({.from = from, .to = hoursFromNow(10), .refresh = true, .returnTo = &caller});
    control<ui::ComboBox>(u"cmbLine"_s).setListIndex(2);
    const QString area = control<ui::ComboBox>(u"cmbLine"_s).text();
    const int machines = control<ui::ComboBox>(u"cmbMachine"_s).listCount();
    press(u"cmdClose"_s);
    window.ShowIt({.from = from, .to = hoursFromNow(10), .returnTo = &caller});
    EXPECT_EQ(control<ui::ComboBox>(u"cmbLine"_s).text(), area);
    EXPECT_EQ(control<ui::ComboBox>(u"cmbMachine"_s).listCount(), machines);
    press(u"cmdClose"_s);
    window.ShowIt({.from = from, .to = hoursFromNow(10), .refresh = true, .returnTo = &caller});
    EXPECT_EQ(control<ui::ComboBox>(u"cmbLine"_s).listIndex(), 0);
}

TEST_F(ViewScheduleTest, OffersWhatTheSelectedOrderAllows) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    addOrder(u"B"_s, u"IM04"_s, {Scst::Working});
    open();
    EXPECT_EQ(enabled(), u"Cancel"_s);
    mark(u"A"_s);
    EXPECT_EQ(enabled(), u"StartWO Prefinish Cancel Assign SchePeriods"_s);
    mark(u"B"_s);
    EXPECT_TRUE(orders().contains(u"B*"_s));
    EXPECT_EQ(enabled(), u"Pause Prefinish End Cancel SchePeriods"_s);
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    mark(u"A"_s);
    EXPECT_EQ(orders().count(u'*'), 2);
    EXPECT_EQ(enabled(), u"Cancel Assign"_s) << "of different machines";
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckClear);
    EXPECT_FALSE(orders().contains(u'*'));
}

TEST_F(ViewScheduleTest, KeepsMarksAndPlaceWhenItReadsAgain) {
    for (int i = 0; i < 60; ++i)
        addOrder(u"O%1"_s.arg(i, 2, 10, QChar(u'0')), u"IM03"_s, {Scst::Scheduled},
                 u"WBS='%1'"_s.arg(i + 100));
    open();
    EXPECT_TRUE(orders().startsWith(u"O00 O01 "_s));
    list().setTopRow(20);
    mark(u"O25"_s);
    database().run(u"DELETE FROM z9sche WHERE Id='O03'"_s);
    window.hide(); // behind the plan
    emit plantChanges().changed(PlantChanges::Orders, u"IM03"_s, hoursFromNow(0));
    window.showModeless();
    EXPECT_TRUE(control(u"lblRefresh"_s).visible());
    hand::click(control(u"lblRefresh"_s));
    EXPECT_FALSE(control(u"lblRefresh"_s).visible());
    EXPECT_TRUE(orders().contains(u" O25* "_s));
    EXPECT_EQ(list().cellText(list().topRow(), sche::ColId), u"O25"_s);
    EXPECT_EQ(list().row(), 24);
    window.hide(); // behind its production
    database().run(u"UPDATE z9sche SET QT=7 WHERE Id='O25'"_s);
    emit plantChanges().changed(PlantChanges::Production, u"IM03"_s, hoursFromNow(0));
    window.showModeless();
    EXPECT_TRUE(hand::waitUntil([&] { return list().cellText(24, sche::ColQt) == u"7"_s; }));
    EXPECT_TRUE(orders().contains(u" O25* "_s));
    database().run(u"DELETE FROM z9sche WHERE Id='O25'"_s);
    press(u"cmdSearch"_s);
    EXPECT_FALSE(orders().contains(u'*'));
    EXPECT_EQ(enabled(), u"Cancel"_s);
}

TEST_F(ViewScheduleTest, StartsAnOrderOnAnIdleMachine) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    database().run(u"INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,Target) SELECT "
                   "'I',MachDate,Id,1,'PA66',50 FROM z9sche"_s);
    open();
    mark(u"A"_s);
    press(u"cmdStartWO"_s);
    EXPECT_EQ(messages.texts.join(u'|'), u"Do you want to start order NA-10 (HOUS150)?"_s);
    EXPECT_EQ(steps(), u"10;True 20;True 40 45 50;True 60;True 70 80;0 90;0"_s);
    EXPECT_EQ(field(u"A"_s, u"Status,Started<>''"_s), u"2\t1"_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s, u"z9scst"_s), u"1\n2"_s);
    // Quantities take their materials from here: what one piece needs.
    EXPECT_EQ(database()
                  .run(u"SELECT t.Target FROM z9tspr p JOIN z9tsio t ON t.Id2=p.Id WHERE p.PN='NA-10'"_s)
                  .trimmed(),
              u"0.5"_s);
    EXPECT_EQ(orders(), u"A*"_s);
    EXPECT_EQ(enabled(), u"Pause Prefinish End Cancel SchePeriods"_s);
}

TEST_F(ViewScheduleTest, AnOrderBringsItsTimeUsage) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled}, u"QT=0,Id_TU='SET'"_s);
    constexpr int opensTimeSheets = 2; // which planners need not
    Pers planner = CurrentPerson();
    planner.Roles &= ~(1LL << opensTimeSheets);
    SetCurrentPerson(planner);
    open();
    mark(u"A"_s);
    press(u"cmdStartWO"_s);
    EXPECT_EQ(timeUsage(), u"SET"_s);
    // Nobody has written a comment that others would have to read.
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9regi WHERE Subject=''"_s).trimmed(), u"0"_s);
}

TEST_F(ViewScheduleTest, TellsOfTheStopThatForbidsTheFirstStart) {
    program().options.AllowOnWithFAIs = false;
    database().run(u"UPDATE z9mach SET Man=0 WHERE Id='IM03'; DELETE FROM z9tstu WHERE MachDate LIKE 'IM03%';"
                   "INSERT INTO z9tstu SET Id='S',MachDate='IM03%1',Id_TU='FAI'"_s.arg(hoursFromNow(-2)));
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    open();
    mark(u"A"_s);
    press(u"cmdStartWO"_s);
    EXPECT_EQ(messages.texts.value(1),
              u"There are stops without a cause. Please enter their causes first."_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"1"_s);
}

TEST_F(ViewScheduleTest, AsksForTheTimeUsageThatAnOrderLeavesOpen) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled}, u"QT=0,Id_TU='-'"_s);
    open();
    mark(u"A"_s);
    QStringList path{u"Waiting"_s, u"Short stop (MICR)"_s};
    QTimer hand;
    QObject::connect(&hand, &QTimer::timeout, [&path] {
        auto &dialog = the<frmSelect>();
        for (int i = 0; i < 20 && dialog.visible() && !path.isEmpty(); ++i) {
            auto &tile = hand::control<ChoiceTile>(dialog, u"cmdSelect"_s, i);
            if (tile.visible() && tile.caption() == path.first()) {
                path.removeFirst();
                emit hand::control<TarskButton>(dialog, u"cmdSelect"_s, i).clicked();
            }
        }
    });
    hand.start(20);
    press(u"cmdStartWO"_s);
    EXPECT_EQ(path, QStringList());
    EXPECT_EQ(timeUsage(), u"MICR"_s);
    EXPECT_TRUE(the<frmAutoCont>().visible()) << "the first piece is to be checked";
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"2"_s);
}

// A recurring order that is complete begins anew, for another date.
TEST_F(ViewScheduleTest, AsksWhenARecurringOrderIsDueNext) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Working, Scst::Paused}, u"QT=100,Recurring=1,Comment='Lids.'"_s);
    open();
    mark(u"A"_s);
    willAnswer(QStringList(QString()));
    press(u"cmdStartWO"_s);
    EXPECT_EQ(titles.join(u'|'), u"Order: NA-10-Lids.Due date:"_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"3"_s) << "left without a date";
    const QString due = hoursFromNow(48);
    willAnswer({VarnekUtiCommon::StampToDate(due).toString(u"dd/MM/yyyy HH:mm:ss"_s)});
    press(u"cmdStartWO"_s);
    EXPECT_EQ(field(u"A"_s, u"Status,QT,DueDate"_s), u"2\t0\t"_s + due)
        << messages.texts.join(u'|').toStdString();
}

TEST_F(ViewScheduleTest, ChangesNothingWhenAnotherTerminalWasFaster) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    open();
    mark(u"A"_s);
    database().run(u"UPDATE z9sche SET Status=2 WHERE Id='A'"_s);
    for (const char *button : {"cmdStartWO", "cmdCancel"}) {
        messages.texts.clear();
        press(QString::fromLatin1(button));
        EXPECT_TRUE(messages.texts.join(u'|').startsWith(u"The order has changed in the meantime."_s));
        EXPECT_EQ(field(u"A"_s, u"Status"_s, u"z9scst"_s), u"1"_s);
    }
    database().run(u"RENAME TABLE z9sche TO z9away"_s);
    messages.texts.clear();
    press(u"cmdCancel"_s);
    EXPECT_EQ(messages.texts, QStringList(VarnekLan::GetMessageText(u"DatabaseAway"_s)));
    press(u"cmdSearch"_s); // what was read stays, with the hint that it is old
    EXPECT_EQ(orders(), u"A*"_s);
    EXPECT_TRUE(control(u"lblRefresh"_s).visible());
    database().run(u"RENAME TABLE z9away TO z9sche"_s);
}

TEST_F(ViewScheduleTest, StopsTheOrderThatWorksBeforeTheNextOneStarts) {
    // Divides by pieces, and there are none yet.
    database().run(u"UPDATE z9calc SET Alg=CONCAT('100*\"',Vars,'\"/\"',Vars,'\"')"_s);
    addOrder(u"A"_s, u"IM03"_s, {Scst::Working}, u"QT=50"_s);
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled}, u"Id_TU='SET'"_s);
    open();
    mark(u"B"_s);
    press(u"cmdStartWO"_s);
    EXPECT_EQ(steps(), u"10;True 20;True 40 45 100 110 120 130 140 150 160;0"_s)
        << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"3"_s);
    EXPECT_EQ(field(u"B"_s, u"Status"_s), u"2"_s);
    EXPECT_EQ(timeUsage(), u"SET"_s) << "the machine is set up first";
}

// Parts of an order have one number, and another terminal starts an order while the question is open.
TEST_F(ViewScheduleTest, AsksAboutEachOrderThatAStartStops) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Working}, u"QT=50,Target=60"_s);
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled}, u"OrderId='NA-10',Target=40"_s);
    addOrder(u"C"_s, u"IM03"_s, {Scst::Scheduled}, u"QT=1"_s);
    open();
    mark(u"B"_s);
    QStringList asked;
    VarnekLan::messageBox = [&](const QString &text, int) {
        asked << text;
        if (asked.size() == 1)
            database().run(
                u"UPDATE z9sche SET Status=2 WHERE Id='C';UPDATE z9scst SET Status=2 WHERE Id2='C'"_s);
        return int(asked.size() < 3 ? VarnekLan::Yes : VarnekLan::No);
    };
    press(u"cmdStartWO"_s);
    ASSERT_EQ(asked.size(), 2) << asked.join(u'|').toStdString();
    EXPECT_EQ(asked[0],
              u"Starting order NA-10 (HOUS150: 40) stops these: NA-10 (60). Do you want to start it?"_s);
    EXPECT_TRUE(asked[1].contains(u"NC-10"_s)) << asked[1].toStdString();
    EXPECT_EQ(field(u"A"_s, u"Status"_s) + field(u"B"_s, u"Status"_s) + field(u"C"_s, u"Status"_s), u"323"_s);
}

TEST_F(ViewScheduleTest, StartsOrdersTogetherAsTheProductThatGroupsThem) {
    for (const char *id : {"A", "B"})
        addOrder(QString::fromLatin1(id), u"IM04"_s, {Scst::Scheduled});
    open();
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    mark(u"A"_s);
    mark(u"B"_s);
    press(u"cmdStartWO"_s);
    EXPECT_TRUE(messages.texts.value(0).startsWith(u"Several orders can only be started together"_s));
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"1"_s);

    database().run(u"UPDATE z9prod SET `Group`=1 WHERE Id='HOUS100'"_s);
    press(u"cmdStartWO"_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s) + field(u"B"_s, u"Status"_s), u"22"_s)
        << messages.texts.join(u'|').toStdString();
    EXPECT_TRUE(steps().endsWith(u"90;0 200;HOUS100 210;True"_s)) << steps().toStdString();
    EXPECT_EQ(database()
                  .run(u"SELECT Id_Prod FROM z9tspr WHERE MachDate LIKE 'IM04%' ORDER BY Id DESC LIMIT 1"_s)
                  .trimmed(),
              u"HOUS100"_s);

    // Each gets its share of what is made then, until it ends.
    database().run(u"UPDATE z9macs SET LastResultId='' WHERE Id='IM04'"_s); // no station keeps it up to date
    const auto made = [&] { return field(u"A"_s, u"QT"_s) + u' ' + field(u"B"_s, u"QT"_s); };
    const auto recorded = [&] {
        Tspr piece;
        EXPECT_TRUE(recordOnePiece(u"IM04"_s).isStored) << messages.texts.join(u'|').toStdString();
        EXPECT_TRUE(piece.GetRecord(
            database()
                .run(u"SELECT Id FROM z9tspr WHERE QT=1 AND MachDate LIKE 'IM04%' ORDER BY Id DESC LIMIT 1"_s)
                .trimmed()));
        return piece;
    };
    ChangedProduction change{.before = recorded()};
    EXPECT_EQ(made(), u"0.5 0.5"_s);
    change.after = change.before;
    change.after.Qt = 40;
    EXPECT_EQ(RewriteProduction(change), ChangeResult::Changed);
    EXPECT_EQ(made(), u"20 20"_s);
    mark(u"B"_s); // no more
    press(u"cmdEnd"_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"5"_s) << messages.texts.join(u'|').toStdString();
    clockwork::freezeAt(Regional::SafeNow().addSecs(2));
    recorded();
    EXPECT_EQ(made(), u"20 21"_s);
    EXPECT_EQ(DeleteProduction(change.after, modMain::GoodProduct, false), DeleteResult::Deleted);
    EXPECT_EQ(made(), u"0 1"_s);
}

TEST_F(ViewScheduleTest, AsksOnceForAMachineWhetherThePersonChecksIn) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled, Scst::Working});
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled, Scst::Working});
    addOrder(u"C"_s, u"IM03"_s, {Scst::Scheduled});
    Pers person = CurrentPerson();
    person.Roles &= ~(1LL << Pers::Supervisor);
    SetCurrentPerson(person);
    program().options.ForceInOut = 1;
    open();
    const auto questions = [&] {
        return messages.texts.filter(VarnekLan::GetMessageText(u"ForceInOut"_s)).size();
    };
    mark(u"C"_s);
    press(u"cmdCancel"_s); // nobody works for that
    EXPECT_EQ(field(u"C"_s, u"Status"_s), u"6"_s);
    EXPECT_EQ(questions(), 0);
    control<ui::CheckBox>(u"chkMultiselect"_s).setValue(ui::CheckTicked);
    mark(u"A"_s);
    mark(u"B"_s);
    press(u"cmdPause"_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s) + field(u"B"_s, u"Status"_s), u"33"_s);
    EXPECT_EQ(questions(), 1) << messages.texts.join(u'|').toStdString();
}

TEST_F(ViewScheduleTest, CancelsAnOrder) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled});
    open();
    mark(u"A"_s);
    messages.answers = {VarnekLan::No, VarnekLan::Yes};
    press(u"cmdCancel"_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"1"_s);
    press(u"cmdCancel"_s);
    EXPECT_EQ(steps(), u"30;True"_s);
    EXPECT_EQ(field(u"A"_s, u"Status,Esti,EstiDateTime,Ended=Modified"_s), u"6\t0\t\t1"_s);
    EXPECT_EQ(field(u"A"_s, u"Status,DueDate<>''"_s, u"z9scst"_s), u"1\t0\n6\t1"_s);
    EXPECT_EQ(orders(), u"B"_s);
    const QString told = messagesToCentral().join(u' '); // other terminals show the machine, too
    EXPECT_TRUE(told.contains(u"[SR]|2|IM03|"_s)) << told.toStdString();
}

TEST_F(ViewScheduleTest, HasQuantitiesCountedAnew) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    open();
    mark(u"A"_s);
    press(u"cmdScheUpdQT"_s);
    EXPECT_TRUE(messagesToCentral().last().startsWith(u"[SU]|IM03|A||ADMIN|1|"_s));
    EXPECT_TRUE(control(u"lblRefresh"_s).visible());
}

TEST_F(ViewScheduleTest, EndsAnOrderAndTellsOfTooLargeQuantities) {
    database().run(u"UPDATE z9mach SET NotifyRatios=16,ExcessOrDefect=10"_s);
    for (const int quantity : {110, 111}) {
        const QString id = u"Q%1"_s.arg(quantity);
        addOrder(id, u"IM03"_s, {Scst::Working}, u"QT=%1"_s.arg(quantity));
        open();
        mark(id);
        press(u"cmdEnd"_s);
        EXPECT_EQ(field(id, u"Status"_s), u"5"_s) << messages.texts.join(u'|').toStdString();
        EXPECT_EQ(field(id, u"Status"_s, u"z9scst"_s), u"2\n5"_s);
    }
    EXPECT_EQ(steps(), u"40 45 170;3 180 190 40 45 170;3 180 190"_s);
    EXPECT_EQ(database()
                  .run(u"SELECT Subject FROM z9regi WHERE Destination='MRUIZ' AND Subject LIKE '%above%'"_s)
                  .trimmed(),
              u"Machine IM03: the quantity of order NQ111-10 is above its target."_s);
}

TEST_F(ViewScheduleTest, WhoLeavesOneInspectionStillGetsTheOthers) {
    database().run(u"DELETE FROM z9caut;DELETE FROM z9cauf;DELETE FROM z9ctrl;"
                   "INSERT INTO z9caut (Id,Active,Events) VALUES ('IM03-A',1,8),('IM03-B',1,8);"
                   "INSERT INTO z9cauf (Id,Id2,Var,FType,Mandat,MaxLength,IO) VALUES "
                   "('F','IM03-A','WHY',4,1,50,4)"_s);
    addOrder(u"A"_s, u"IM03"_s, {Scst::Working});
    open();
    mark(u"A"_s);
    willAnswer({QString()});
    press(u"cmdEnd"_s);
    EXPECT_EQ(titles.size(), 1);
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"5"_s) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(database().run(u"SELECT Id_Task FROM z9ctrl"_s).trimmed(), u"IM03-B"_s);
}

// The ERP system gets the machine's times by order.
TEST_F(ViewScheduleTest, TheStateOfTheMachineIsPartedWhereAnOrderEnds) {
    program().link.Integration = 1;
    program().link.IntegrationURL = u"http://127.0.0.1:1/"_s;
    program().options.ERPMessages = 1;
    database().run(
        u"DELETE FROM z9tstu WHERE MachDate LIKE 'IM03%';UPDATE z9macs SET Id_TU='PRO' WHERE "
        "Id='IM03';INSERT INTO z9tstu SET Id='S',MachDate='IM03%1',Id_TU='PRO'"_s.arg(hoursFromNow(-2)));
    addOrder(u"A"_s, u"IM03"_s, {Scst::Working});
    open();
    mark(u"A"_s);
    press(u"cmdEnd"_s);
    EXPECT_EQ(field(u"A"_s, u"Status"_s), u"5"_s) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(database()
                  .run(u"SELECT Id_TU,EndTime='' FROM z9tstu WHERE MachDate LIKE 'IM03%' ORDER BY MachDate"_s)
                  .trimmed(),
              u"PRO\t0\nPRO\t1"_s);
}

TEST_F(ViewScheduleTest, MovesAnOrderToAnotherMachine) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled}, u"QT=20"_s);
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled});
    open(u"IM03"_s);
    mark(u"A"_s);
    // The rest of the order, as it is proposed, becomes one of its own.
    willAnswer({u"MOULD-Injection moulding"_s, u"IM04-Injection moulder 250 t"_s, u"80"_s});
    press(u"cmdAssign"_s);
    EXPECT_EQ(messages.texts.join(u'|'), u""_s) << titles.join(u'|').toStdString();
    EXPECT_EQ(database().run(u"SELECT LEFT(MachDate,4),Target FROM z9sche ORDER BY MachDate,Id"_s).trimmed(),
              u"IM03\t20\nIM03\t100\nIM04\t80"_s);
    EXPECT_TRUE(control<ui::ComboBox>(u"cmbMachine"_s).text().startsWith(u"IM04-"_s));
    EXPECT_EQ(list().rows(), 1);
    const QString told = messagesToCentral().join(u' ');
    EXPECT_TRUE(told.contains(u"[SR]|2|IM03|"_s) && told.contains(u"[SR]|2|IM04|"_s)) << told.toStdString();

    // Only the materials of a part are new ones: who leaves the question for them leaves the order where it
    // is.
    database().run(
        u"INSERT INTO z9prof (Id,Id2,Var,FType,Mandat,MaxLength,IO) VALUES "
        "('L','PA66','LOT',4,1,50,1);INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,Target) VALUES "
        "('T','IM0320260102030405','B',1,'PA66',5)"_s);
    const QStringList target{u"MOULD-Injection moulding"_s, u"IM04-Injection moulder 250 t"_s};
    for (const auto &[answers, machine] : {std::pair(QStringList{u"50"_s, QString()}, u"IM03"_s),
                                           std::pair(QStringList{u"100"_s}, u"IM04"_s)}) {
        open(u"IM03"_s);
        mark(u"B"_s);
        willAnswer(target + answers);
        press(u"cmdAssign"_s);
        EXPECT_EQ(messages.texts.join(u'|'), u""_s);
        EXPECT_EQ(field(u"B"_s, u"LEFT(MachDate,4)"_s) + field(u"T"_s, u"LEFT(MachDate,4)"_s, u"z9tsio"_s),
                  machine + machine);
    }
}

TEST_F(ViewScheduleTest, MovesOnlyWhatTheListShows) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled, Scst::Working, Scst::Paused}, u"QT=20"_s);
    open(u"IM03"_s);
    mark(u"A"_s);
    database().run(u"UPDATE z9sche SET Status=5 WHERE Id='A'"_s);
    willAnswer({u"MOULD-Injection moulding"_s, u"IM04-Injection moulder 250 t"_s});
    press(u"cmdAssign"_s);
    EXPECT_EQ(messages.texts, QStringList(VarnekLan::GetMessageText(u"UpdateTableRequired"_s)));
    EXPECT_EQ(database().run(u"SELECT Target FROM z9sche"_s).trimmed(), u"100"_s);
}

TEST_F(ViewScheduleTest, OpensForAnAreaWithItsOrders) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled}, u"Id_Line='PACK'"_s);
    open();
    EXPECT_EQ(list().rows(), 2);
    press(u"cmdClose"_s);
    window.ShowIt({.from = hoursFromNow(-10),
                   .to = hoursFromNow(10),
                   .line = u"MOULD"_s,
                   .refresh = true,
                   .returnTo = &caller});
    EXPECT_EQ(orders(), u"A"_s);
}

TEST_F(ViewScheduleTest, OpensOnTheOrderOfALink) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Working, Scst::Ended}, u"DueDate='',MachDate='IM0320260102030405'"_s);
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled});
    EXPECT_TRUE(window.ShowIn(u"A"_s, &caller));
    EXPECT_EQ(orders(), u"A*"_s);
    press(u"cmdClose"_s);
    EXPECT_TRUE(caller.visible());
    EXPECT_FALSE(window.ShowIn(u"NONE"_s, &caller));
    EXPECT_EQ(messages.texts.size(), 1);
    EXPECT_TRUE(caller.visible());
}

TEST_F(ViewScheduleTest, InsertsAPeriodBetweenTwoOthers) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled, Scst::Working, Scst::Prefinished});
    open();
    control<ui::ComboBox>(u"cmbStatus"_s).setListIndex(0);
    press(u"cmdSearch"_s);
    mark(u"A"_s);
    press(u"cmdSchePeriods"_s);
    const struct {
        double hours;
        int status;
        const char *answer;
    } cases[] = {
        {-0.8, Scst::Paused,
         "A period can only be inserted between two periods of an order that has started."},
        {-0.2, Scst::Paused,
         "A period can only be inserted between two periods of an order that has started."},
        {-0.6, Scst::Working, "The new period has the same status as the period before or after it."},
        {-0.6, Scst::Ended, "Choose the status \"Working\" or \"Paused\" for the new period."},
        {-0.6, Scst::Paused, ""},
    };
    for (const auto &[hours, status, answer] : cases) {
        messages.texts.clear();
        const QString stamp = hoursFromNow(hours);
        enterStart(stamp);
        orderStates::choose(&control<ui::ComboBox>(u"cmbStatus"_s), status);
        press(u"cmdInsert"_s);
        EXPECT_EQ(messages.texts.join(u'|').toStdString(), answer) << hours;
    }
    EXPECT_EQ(field(u"A"_s, u"Status"_s, u"z9scst"_s), u"1\n2\n3\n4"_s);
}

TEST_F(ViewScheduleTest, RepairsAPeriodThatBeganEarlier) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled, Scst::Working});
    const QString start = hoursFromNow(-0.8);
    database().run(
        u"DELETE FROM z9tspr; UPDATE z9sche SET IFlag=1 WHERE Id='A';"
        "UPDATE z9scst SET IFlag=1,IDateTime='%1' WHERE Id='A1';"
        "INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QA,QT) VALUES ('P','IM03%2','OTHER','HOUS150',5,5),"
        "('Q','IM03%3','OTHER','HOUS150',5,5)"_s.arg(start, hoursFromNow(-0.75), hoursFromNow(-0.85)));
    open();
    mark(u"A"_s);
    EXPECT_TRUE(control<ui::Timer>(u"tmrFlash"_s).enabled());
    press(u"cmdSchePeriods"_s);
    auto &periods = control<ui::FlexGrid>(u"mshSchePeriods"_s);
    hand::click(periods, periods.cellRect(2, 5).center());
    EXPECT_EQ(messages.texts.size(), 1) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(database().run(u"SELECT Created FROM z9scst WHERE Id='A1'"_s).trimmed(), start);
    EXPECT_EQ(database().run(u"SELECT PN FROM z9tspr ORDER BY Id"_s).trimmed(), u"NA-10\nOTHER"_s);
    EXPECT_TRUE(list().visible()) << "the periods close";
}

TEST_F(ViewScheduleTest, GivesTheListMoreRoomAndTakesItBack) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    open();
    const QRect place = list().geometry(), search = control(u"cmdSearch"_s).geometry();
    press(u"cmdGraphExpand"_s);
    QCoreApplication::processEvents();
    EXPECT_LT(list().geometry().top(), place.top());
    EXPECT_NEAR(list().geometry().bottom(), place.bottom(), 1);
    EXPECT_FALSE(control(u"txtFilter"_s).visible());
    press(u"cmdGraphExpand"_s);
    QCoreApplication::processEvents();
    EXPECT_EQ(list().geometry(), place);
    EXPECT_EQ(control(u"cmdSearch"_s).geometry(), search);
}

TEST_F(ViewScheduleTest, KeysStayWhereTheyAreWhileTheChartIsFilled) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    open();
    press(u"cmdViewType"_s);
    EXPECT_EQ(window.activeControl()->name(), u"txtFilter"_s);
}

TEST_F(ViewScheduleTest, SaysThatItIsOutOfDateWhenItOpensWhileTheChartIsFilled) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled});
    addOrder(u"B"_s, u"IM04"_s, {Scst::Scheduled});
    open();
    QTimer::singleShot(0, &window, [this] { open(); });
    press(u"cmdViewType"_s);
    EXPECT_TRUE(control(u"lblRefresh"_s).visible());
    hand::click(control(u"lblRefresh"_s));
    const auto &chart = control<ui::GanttChart>(u"g2aGantt1"_s);
    EXPECT_EQ(chart.rowCount(), 3) << "an area and its orders";
}

TEST(QueryPageTest, ShowsOnePageAtATime) {
    ui::Form form(u"frmTest"_s);
    auto *grid = new ui::ListGrid(&form);
    grid->setCols(1);
    grid->setHeight(5 * grid->rowHeight(0));
    QueryPage pages;
    pages.txtQueryPageActual = new ui::TextBox(&form);
    pages.lblQueryPageTotal = new ui::Label(&form);
    pages.StoreGridData({u"a"_s, u"b"_s, u"c"_s, u"d"_s, u"e"_s, u"f"_s, u"g"_s});
    pages.LoadGrid(grid, true);
    EXPECT_EQ(grid->rows(), 3);
    EXPECT_EQ(pages.lblQueryPageTotal->caption(), u"/3"_s);
    pages.LngPageAct = 9;
    pages.LoadGrid(grid, false);
    EXPECT_EQ(grid->cellText(0, 0), u"g"_s);
    EXPECT_EQ(pages.txtQueryPageActual->text(), u"3"_s);
    grid->setHeight(1);
    pages.LoadGrid(grid, true);
    EXPECT_EQ(grid->rows(), 1);
}

TEST_F(ViewScheduleTest, CorrectsThePeriodsOfAnOrder) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled, Scst::Working, Scst::Paused, Scst::Ended});
    open();
    control<ui::ComboBox>(u"cmbStatus"_s).setListIndex(0);
    press(u"cmdSearch"_s);
    mark(u"A"_s);
    press(u"cmdSchePeriods"_s);
    auto &periods = control<ui::FlexGrid>(u"mshSchePeriods"_s);
    EXPECT_EQ(periods.rows(), 5);
    EXPECT_FALSE(list().visible());
    EXPECT_FALSE(control(u"cmdStartWO"_s).enabled());

    // The first work began later.
    hand::click(periods, periods.cellRect(2, 5).center());
    EXPECT_EQ(control<ui::ComboBox>(u"cmbStatus"_s).text(), u"Working"_s);
    const QString start = hoursFromNow(-0.6);
    enterStart(start);
    messages.answers = {VarnekLan::Yes, VarnekLan::No}; // it worked then; count nothing anew
    press(u"cmdScheUpdQT"_s);
    EXPECT_EQ(field(u"A"_s, u"Started"_s), start) << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(database().run(u"SELECT Created FROM z9scst WHERE Id='A1'"_s).trimmed(), start);

    // Not behind the next one.
    messages.texts.clear();
    enterStart(hoursFromNow(-0.1));
    press(u"cmdScheUpdQT"_s);
    EXPECT_EQ(messages.texts.join(u'|'), u"The start must be before the start of the next period."_s);

    press(u"cmdSchePeriods"_s);
    EXPECT_TRUE(list().visible());
    EXPECT_EQ(control<ui::ComboBox>(u"cmbStatus"_s).listIndex(), 0);
    EXPECT_EQ(orders(), u"A*"_s);
}

// What follows the start of a period, and what must not happen by it.
TEST_F(ViewScheduleTest, CorrectsStartsWithTheirOrder) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Draft, Scst::Working, Scst::Paused, Scst::Working, Scst::Paused},
             u"Recurring=1"_s);
    const QString began = field(u"A"_s, u"Created"_s, u"z9scst"_s).section(u'\n', 3, 3);
    const QString ended = field(u"A"_s, u"Created"_s, u"z9scst"_s).section(u'\n', 4, 4);
    // It began anew with its second work. A part was split off since it paused.
    database().run(u"UPDATE z9sche SET Started='%1',Ended='%2' WHERE Id='A';"
                   "INSERT INTO z9scst SET Id='A5',Id2='A',Id_Mach='IM03',Status=3,Created='%3';"
                   "DELETE FROM z9tspr;INSERT INTO z9tspr (Id,MachDate,PN,Id_Prod,QT) VALUES "
                   "('P','IM03%1','NA-10','HOUS150',5)"_s.arg(began, ended, hoursFromNow(-0.02)));
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled, Scst::Working, Scst::Ended},
             u"MachDate='IM0320260102030405'"_s);
    const QString otherBegan = hoursFromNow(-0.05);
    database().run(u"UPDATE z9scst SET Created='%1' WHERE Id='B1';UPDATE z9scst SET Created='%2' WHERE "
                   "Id='B2'"_s.arg(otherBegan, hoursFromNow(-0.01)));
    open();
    mark(u"A"_s);
    press(u"cmdSchePeriods"_s);
    auto &periods = control<ui::FlexGrid>(u"mshSchePeriods"_s);
    const auto move = [&](int period, const QString &start, const QList<int> &answers) {
        hand::click(periods, periods.cellRect(period + 1, 5).center());
        enterStart(start);
        messages.texts.clear();
        messages.answers = answers;
        press(u"cmdScheUpdQT"_s);
        return messages.texts.join(u'|');
    };
    constexpr int yes = VarnekLan::Yes, no = VarnekLan::No;
    const QString later = hoursFromNow(-0.25);
    EXPECT_TRUE(
        move(3, later, {yes, no}).endsWith(u"would no longer count: 5. Move the start all the same?"_s))
        << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(field(u"A"_s, u"Started"_s), began);
    move(3, later, {yes, yes, no});
    EXPECT_EQ(field(u"A"_s, u"Started"_s), later) << messages.texts.join(u'|').toStdString();
    // The pause can't begin so late that another order works meanwhile.
    EXPECT_TRUE(move(4, hoursFromNow(-0.03), {no}).contains(u"was working on order NB-10"_s))
        << messages.texts.join(u'|').toStdString();
    EXPECT_EQ(field(u"A"_s, u"Ended"_s), ended);
    const QString end = hoursFromNow(-0.06);
    move(4, end, {no});
    EXPECT_EQ(field(u"A"_s, u"Ended"_s), end) << messages.texts.join(u'|').toStdString();
    // Another number, by a planner.
    database().run(u"UPDATE z9sche SET OrderId='NEW' WHERE Id='A'"_s);
    EXPECT_EQ(move(4, hoursFromNow(-0.07), {}), VarnekLan::GetMessageText(u"UpdateTableRequired"_s));
    EXPECT_EQ(control<ui::TextBox>(u"txtFilter"_s).text(), u"NEW"_s);
}

// A part of the same order counts until the next one begins, and those that work together share their pieces.
TEST_F(ViewScheduleTest, WhatACorrectionGivesToOthersIsCountedForThem) {
    addOrder(u"A"_s, u"IM03"_s, {Scst::Scheduled, Scst::Working, Scst::Paused});
    addOrder(u"B"_s, u"IM03"_s, {Scst::Scheduled, Scst::Working});
    addOrder(u"C"_s, u"IM04"_s, {Scst::Working, Scst::Ended}, u"OrderId='NA-10'"_s);
    addOrder(u"D"_s, u"IM04"_s, {Scst::Working});
    open();
    mark(u"A"_s);
    press(u"cmdSchePeriods"_s);
    auto &periods = control<ui::FlexGrid>(u"mshSchePeriods"_s);
    hand::click(periods, periods.cellRect(2, 5).center());
    enterStart(hoursFromNow(-0.6));
    messages.answers = {VarnekLan::Yes, VarnekLan::No};
    press(u"cmdScheUpdQT"_s);
    QStringList counted;
    for (const QString &message : messagesToCentral()) {
        if (message.startsWith(u"[SU]"_s))
            counted << message.section(u'|', 2, 2);
    }
    counted.removeDuplicates();
    counted.sort();
    EXPECT_EQ(counted.join(u' '), u"A B C"_s) << messages.texts.join(u'|').toStdString();
}
