// The usual monitors of machines, and what monitors tell about a machine.
#include "data/machine/monitors.h"
#include "platform/identity.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

class MonitorsTest : public DatabaseTest {
protected:
    static void insertMachine(const QString &id, int man = 0) {
        edb().execute(u"INSERT INTO z9mach SET Id=?,Man=?"_s, {id, man});
    }
    static void insertMonitor(const QString &machine, const QString &values) {
        edb().execute(u"INSERT INTO z9moni SET Id_Mach=?,"_s + values, {machine});
    }
    static QString rows(const QString &question) { return database().run(question).simplified(); }
};

TEST_F(MonitorsTest, TellWhatAMachineSends) {
    const struct {
        QString monitor;
        int flags;
    } cases[] = {
        {u"PType=0,Qn=1,Id_Vendor=12,Trace=1"_s, 8},    {u"PType=7,Qn=1,Id_Vendor=12,Trace=1"_s, 8},
        {u"PType=0,Qn=0,Id_Vendor=12,Trace=1"_s, 0},    {u"PType=0,Qn=1,Id_Vendor=12,Trace=0"_s, 0},
        {u"PType=0,Qn=1,Id_Vendor=255,Trace=1"_s, 0},   {u"PType=1,Qn=1,Id_Vendor=12,Trace=1"_s, 16},
        {u"PType=9,Qn=1,Id_Vendor=12,Trace=1"_s, 32},   {u"PType=10,Qn=1,Id_Vendor=4,Trace=1"_s, 64},
        {u"PType=10,Qn=0,Id_Vendor=12,Trace=1"_s, 128}, {u"PType=34,Qn=1,Id_Vendor=12,Trace=1"_s, 0}};
    const QString machine = u"O'N_%"_s;
    insertMachine(machine, 255);
    insertMachine(u"OTHER"_s, 0b111);
    for (const auto &[monitor, flags] : cases) {
        edb().execute(u"DELETE FROM z9moni"_s);
        insertMonitor(machine, monitor);
        modCentralWin::RecalcMachineMan();
        EXPECT_EQ(rows(u"SELECT Man FROM z9mach ORDER BY Id"_s), u"%1 7"_s.arg(7 + flags))
            << monitor.toStdString();
    }
    insertMonitor(machine, u"PType=10,Qn=1,Id_Vendor=4,Trace=1"_s);
    insertMonitor(machine, u"PType=0,Qn=1,Id_Vendor=4,Trace=1"_s);
    modCentralWin::RecalcMachineMan();
    EXPECT_EQ(rows(u"SELECT Man FROM z9mach WHERE Id<>'OTHER'"_s), u"79"_s);
}

TEST_F(MonitorsTest, AddWhatAMachineLacks) {
    insertMachine({});
    insertMachine(u"A'1"_s);
    insertMachine(u"B"_s);
    insertMonitor(u"B"_s, u"PType=12,Qn=0"_s); // counts good pieces in another way
    insertMonitor(u"B"_s, u"PType=1,Qn=1"_s);
    insertMonitor(u"B"_s, u"PType=5,Qn=0"_s);
    insertMonitor(u"GONE"_s, u"PType=0,Trace=1"_s);
    insertMonitor({}, u"PType=0,Trace=1"_s);
    modCentralWin::ProcProcessesChanged();
    const QString items =
        u"SELECT CONCAT_WS('-',Item,Id_Vendor,SType,Qn,PType,MinSpeed) FROM z9moni WHERE Item<>'' "
        "AND Topic=Id_Mach AND Trace=1 AND StoreDB=1 AND Id_Mach=%1 ORDER BY Id"_s;
    EXPECT_EQ(rows(items.arg(sqlText(u"A'1"_s))),
              u"C00-4-1-0-0-50 C00-4-1-1-0-0 C01-255-1-0-1-0 C01-255-1-1-1-0 C02-255-1-0-2-0 C02-255-1-1-2-0 "
              "X00-255-2-1-5-0 X01-255-2-1-6-0 X02-4-2-1-10-0 R70-255-2-1-34-0 X03-255-2-1-35-0 "
              "X04-255-2-1-36-0"_s);
    EXPECT_EQ(rows(items.arg(u"'B'"_s)),
              u"C00-4-1-1-0-0 C01-255-1-0-1-0 C02-255-1-0-2-0 C02-255-1-1-2-0 X01-255-2-1-6-0 X02-4-2-1-10-0 "
              "R70-255-2-1-34-0 X03-255-2-1-35-0 X04-255-2-1-36-0"_s);
    EXPECT_EQ(rows(u"SELECT SUM(Trace) FROM z9moni WHERE Id_Mach IN ('','GONE')"_s), u"0"_s);
    const QString count = rows(u"SELECT COUNT(*) FROM z9moni"_s);
    modCentralWin::ProcProcessesChanged();
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9moni"_s), count);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9logs"_s), u"0"_s);
}

TEST_F(MonitorsTest, PeopleSwitchMachinesOnUnlessSignalsDo) {
    const auto add = [&](const QString &machine) {
        insertMachine(machine);
        modCentralWin::AddUsualMonitors(u"HOST"_s);
        return rows(u"SELECT Id_Vendor FROM z9moni WHERE PType=10 AND Id_Mach="_s + sqlText(machine));
    };
    EXPECT_EQ(add(u"A"_s), u"4"_s);
    insertMonitor(u"A"_s, u"PType=1,Qn=1,Id_Vendor=12"_s); // counts scrap
    EXPECT_EQ(add(u"B"_s), u"4"_s);
    database().run(u"UPDATE z9moni SET Id_Vendor=12 WHERE PType=10 AND Id_Mach='B';"
                   "UPDATE z9moni SET Trace=0 WHERE Id_Mach='A'"_s);
    EXPECT_EQ(add(u"C"_s), u"255"_s);
}

// One for each device, also for one that only a life signal still names.
TEST_F(MonitorsTest, RenewTheLifeSignalsOfThisComputersDevices) {
    const QString here = u"Id_Vendor=13,Host="_s + sqlText(identity::computerName());
    insertMonitor({}, here + u",PType=0,URL='10.0.0.1:502'"_s);
    insertMonitor({}, here + u",PType=1,URL='10.0.0.1:502'"_s);
    insertMonitor({}, here + u",PType=34,URL='10.0.0.2:502'"_s);
    insertMonitor({}, u"Id_Vendor=13,Host='ELSEWHERE',PType=34,URL='10.0.0.3:502'"_s);
    insertMonitor(u"GONE"_s, u"PType=0,Trace=1"_s);
    modCentralWin::ProcProcessesChanged();
    EXPECT_EQ(rows(u"SELECT CONCAT(URL,'-',ResetEv,'-',DCOM) FROM z9moni WHERE PType=34 ORDER BY URL"_s),
              u"10.0.0.1:502-32000-FATEK.FatekNetOPCDA.1 10.0.0.2:502-32000-FATEK.FatekNetOPCDA.1 "
              "10.0.0.3:502-0-"_s);
    // Without any machine nobody knows which are gone.
    EXPECT_EQ(rows(u"SELECT Trace FROM z9moni WHERE Id_Mach='GONE'"_s), u"1"_s);
}
