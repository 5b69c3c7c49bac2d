#include "data/machine/Mach.h"

#include "comm/JsonBag.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/lang/VarnekLan.h"
#include "core/system/ProgramState.h"
#include "data/listCaches.h"
#include "data/machine/Tius.h"
#include "data/machine/indicators.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;

class MachTest : public DatabaseTest {
protected:
    MachTest() {
        modMain::ClearMachineListCache();
        program().person.Id = u"P"_s;
        program().person.Lang = u"en"_s;
        database().run(
            u"INSERT INTO z9mach (Id,`Order`,`Desc`,MachNext,ProcessType,CycleT,CycleQ,Y0,G7) VALUES "
            "('M1',2,'One','M10,M2',0,20,5,60,80),('M2',1,'Two','M12',1,0,5,0,0),"
            "('M10',3,'Ten','',2,1,1,0,0),('M3',4,'Three','M2',0,1,1,0,0);"
            "INSERT INTO z9pema (Id_Pers,Id_Mach) VALUES ('P','M1'),('P','M2'),('P','M10'),('Q','M3')"_s);
    }
};

TEST_F(MachTest, ShowsAPersonItsMachines) {
    const QStringList rows = Mach::Load(false, true);
    const QStringList names = Mach::Properties().split(u'\t');
    ASSERT_EQ(rows.size(), 3);
    EXPECT_TRUE(rows[0].startsWith(u"00001\tM2\tTwo\t"));
    EXPECT_TRUE(rows[1].startsWith(u"00002\tM1\tOne\t"));
    EXPECT_EQ(names.size(), 50);
    EXPECT_EQ(Mach::Properties(true).split(u'\t').size(), 55);
    const QStringList fields = rows[1].split(u'\t');
    ASSERT_EQ(fields.size(), names.size());
    EXPECT_EQ(fields[names.indexOf(u"cycleq"_s)], u"5"_s);
    EXPECT_EQ(fields[names.indexOf(u"imgurl"_s)], u"/tarskz9/img/0000000001/Mach_M1_"_s);

    Mach machine;
    EXPECT_TRUE(machine.GetRecord(u"M1"_s));
    EXPECT_FALSE(machine.GetRecord(u"M3"_s));
    EXPECT_EQ(Mach::Load(false, false).size(), 4);
    EXPECT_EQ(Mach::LoadIdDesc(true).value(0), u"M2\tTwo\t00001\t"_s);
    EXPECT_EQ(Mach::LoadIds(false), QStringList({u"M1"_s, u"M10"_s, u"M2"_s}));
    EXPECT_EQ(Mach::LoadIds(true).size(), 4);
}

TEST_F(MachTest, AnswersShortQuestions) {
    float cycleT = 3;
    float cycleQ = 4;
    EXPECT_EQ(Mach::GetNPC(u"M1"_s, cycleT, cycleQ), 0.25F);
    EXPECT_EQ(Mach::GetNPC(u"M2"_s, cycleT, cycleQ), 0);
    cycleT = 3;
    EXPECT_EQ(Mach::GetNPC(u"M3"_s, cycleT, cycleQ), 0);
    EXPECT_EQ(cycleT, 0);
    Targets targets;
    EXPECT_TRUE(Mach::GetTargets(u"M1"_s, targets));
    EXPECT_EQ(targets.Y0 + targets.G7, 140);
    EXPECT_FALSE(Mach::GetTargets(u"M3"_s, targets));
    EXPECT_EQ(targets.Y0, 0);
    EXPECT_EQ(Mach::FindNext(u"M1"_s), QStringList({u"M10"_s, u"M2"_s}));
    EXPECT_TRUE(Mach::FindNext(u"M10"_s).isEmpty());
    EXPECT_EQ(Mach::FindPrev(u"M2"_s), QStringList(u"M1"_s)); // M12 and M10 are others
    EXPECT_TRUE(Mach::IsProductive(u"M10"_s));
    EXPECT_FALSE(Mach::IsProductive(u"M2"_s));
    EXPECT_TRUE(Mach::IsProductive(u"none"_s));
    EXPECT_TRUE(Mach::InterfIgn(u"none"_s));
    EXPECT_FALSE(Mach::InterfIgn(u"M1"_s));
    EXPECT_FALSE(Mach::GetLimProdToSche(u"none"_s));
    EXPECT_EQ(Mach::GetNotify(u"M1"_s), 0);
    EXPECT_EQ(Mach::GetNotify(u"none"_s), std::nullopt);

    database().run(
        u"INSERT INTO z9tspe (Id,MachDate,OperNames) VALUES ('1','M120240101080000','P,Q'),"
        "('2','M1020240101080000','P'),('3','M1020240101090000','PP'),('4','M220240101100000','P')"_s);
    EXPECT_EQ(Mach::OperGetMachWork(u"P"_s, u"20240101083000"_s, false), u"M1,M10"_s);
    EXPECT_EQ(Mach::OperGetMachWork(u"P"_s, u"20240101093000"_s, false), u"M1"_s);
    EXPECT_EQ(Mach::OperGetMachWork(u"P"_s, u"20240101093000"_s, true), QString());
}

TEST_F(MachTest, FiltersByAreasPersonAndTerminal) {
    database().run(u"INSERT INTO z9line (Id,eType) VALUES ('A',0),('TOP',1),('MID',1);"
                   "INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('P','A'),('P','TOP'),('P','MID');"
                   "INSERT INTO z9lili VALUES ('TOP','MID'),('MID','A'),('MID','TOP');"
                   "INSERT INTO z9lima (Id_Line,Id_Mach) VALUES ('A','M1'),('A','M2'),('A','M3')"_s);
    PersonState &person = program().person;
    const auto list = [](const QString &line, const Mach::ListOptions &options = {}) {
        return Mach::LoadFiltered(line, options).join(u' ');
    };
    EXPECT_EQ(list({}), u"M10"_s); // in no area
    EXPECT_EQ(list({}, {.ignoreLineAndLoadAll = true}), u"M1 M10 M2"_s);
    EXPECT_EQ(Mach::LoadIds(false, u"X,A"_s), QStringList({u"M1"_s, u"M2"_s}));

    person.Processes = u"M1,M10,M2"_s;
    program().device.Processes = u"M2,M1,M3"_s;
    EXPECT_EQ(list({}), u"M1 M2"_s);
    EXPECT_EQ(list(u"NoArea"_s), u"M10"_s);
    EXPECT_EQ(list(u"A"_s), u"M2 M1"_s); // in list order
    EXPECT_EQ(list(u"A"_s, {.addDescription = true, .onlyProductive = true}), u"M1-One"_s);
    EXPECT_EQ(list(u"TOP"_s, {.inDepth = true}), u"M1 M2"_s);
    EXPECT_EQ(list(u"TOP"_s), QString());
    EXPECT_EQ(list(u"none"_s), QString());
    EXPECT_EQ(Mach::Load(true, false).size(), 2);

    // No answer is no list: it is asked again.
    modMain::ClearMachineListCache();
    edb().setBolOnlyOffline(true);
    EXPECT_EQ(list(u"A"_s), QString());
    edb().setBolOnlyOffline(false);
    EXPECT_EQ(list(u"A"_s), u"M2 M1"_s);

    // The same lists and roles, but another person.
    person.Id = u"Q"_s;
    EXPECT_EQ(list(u"A"_s), QString());
    person.Id = u"P"_s;
    program().link.connected = true;
    EXPECT_EQ(list(u"A"_s), u"M2 M1"_s);
    database().changeUnheard(u"DELETE FROM z9lima WHERE Id_Mach='M1'"_s);
    EXPECT_EQ(list(u"A"_s), u"M2 M1"_s);
    modMain::ClearMachineListCache(u"A"_s);
    EXPECT_EQ(list(u"A"_s), u"M2"_s);
}

TEST_F(MachTest, CreatesChangesAndDeletes) {
    Mach::NewRecord(u"NEW"_s, 1.5F, 2, u"CALC"_s);
    Mach machine;
    EXPECT_FALSE(machine.GetRecord(u"NEW"_s)); // nobody is assigned to it yet
    ASSERT_TRUE(record::loadById(u"NEW"_s, machine));
    EXPECT_EQ(machine.Order, 5);
    EXPECT_EQ(machine.CycleT, 1.5F);
    EXPECT_EQ(machine.Resps, u"P"_s);
    EXPECT_EQ(machine.Id_Unit, u"CALC"_s);
    EXPECT_TRUE(
        machine.Update(ChangeRecord::update(u"Mach"_s).set(u"OperationTime"_s, 30).set(u"Desc"_s, u"a|b"_s)));
    ASSERT_TRUE(record::loadById(u"NEW"_s, machine));
    EXPECT_EQ(machine.OperationTime, 30);
    EXPECT_EQ(machine.Desc, u"a b"_s);

    QString error;
    machine.Id = u"Néw"_s; // the same for the database
    EXPECT_FALSE(machine.Create(&error));
    EXPECT_EQ(error, VarnekLan::GetMessageText(u"REPE"_s, machine.Id));
    for (const QString &id : {u"A|B"_s, u"A-B"_s, u"A,B"_s}) {
        machine.Id = id;
        error.clear();
        EXPECT_FALSE(machine.Create(&error)) << id.toStdString();
        EXPECT_FALSE(error.isEmpty());
    }
    machine.Id = u"A/B"_s;
    EXPECT_FALSE(machine.ImageUpload(u"/dev/null"_s, error));

    database().run(u"INSERT INTO z9macs (Id) VALUES ('M1'),('M10');INSERT INTO z9oees (Id) VALUES ('M1');"
                   "INSERT INTO z9dema (Id_Devi,Id_Mach) VALUES ('T','M1'),('T','M10');"
                   "INSERT INTO z9prof (Id,Id2) VALUES ('F1','M1'),('F2','M2');"
                   "INSERT INTO z9prod (Id) VALUES ('M2')"_s); // its fields, too
    EXPECT_TRUE(Mach::ProcessesDelete(u"M1,,M2"_s));
    EXPECT_EQ(database()
                  .run(u"SELECT Id FROM z9macs UNION ALL SELECT Id FROM z9oees UNION ALL SELECT Id_Mach FROM "
                       "z9dema UNION ALL SELECT Id_Mach FROM z9pema"_s)
                  .split(u'\n', Qt::SkipEmptyParts),
              QStringList({u"M10"_s, u"M10"_s, u"M10"_s, u"M3"_s}));
    EXPECT_EQ(database().run(u"SELECT Id FROM z9prof"_s).simplified(), u"F2"_s);
    EXPECT_FALSE(Mach::ProcessesDelete(u"M10|x"_s));
}

TEST_F(MachTest, TravelsAsJson) {
    Mach machine;
    ASSERT_TRUE(machine.GetRecord(u"M1"_s));
    machine.CycleT = 0.1F;
    machine.VisLabel = u"a\r\nb"_s;
    machine.OEE.OEE3Q = 0.98F;
    machine.State.PN = u"\"4711\""_s;
    const QString json = machine.ExportToJSON();
    EXPECT_TRUE(json.contains(u"\"cyclet\":0.1,"));
    JsonBag document;
    document.setJSON(json);
    EXPECT_EQ(document.Count(), 55);
    EXPECT_EQ(document.Name(1).toString(), u"order"_s);
    Mach copy;
    copy.ImportFromJSON(json);
    EXPECT_EQ(copy.ExportToJSON(), json);

    // What can't be read stays; the rest is taken.
    copy.ImportFromJSON(uR"({"id":"X","order":70000,"trace":300,"cyclet":"abc","label":null,"opers":2})"_s);
    EXPECT_EQ(copy.Id, u"X"_s);
    EXPECT_EQ(copy.Order, machine.Order);
    EXPECT_EQ(copy.CycleT, 0.1F);
    EXPECT_EQ(copy.VisLabel, machine.VisLabel);
    EXPECT_EQ(copy.Opers, 2);
    EXPECT_EQ(copy.State.PN, machine.State.PN);
    copy.ImportFromJSON(u"{nonsense"_s);
    EXPECT_EQ(copy.Id, u"X"_s);
}

TEST_F(MachTest, LabelsTheCurrentState) {
    const QString since = VarnekUtiCommon::DateToStamp(Regional::SafeNow().addSecs(-95 * 60 - 5));
    database().run(u"INSERT INTO z9tius (Id,TUType,Desc_en) VALUES ('FAI',3,'Stop'),('IDL',1,'Idle');"
                   "INSERT INTO z9macs (Id,Id_TU,Id_TUSince,Id_Prod) VALUES ('M1','FAI','%1','P1');"
                   "INSERT INTO z9prod (Id,Desc_en,InPct) VALUES ('P1','Part',1)"_s.arg(since));
    Mach machine;
    ASSERT_TRUE(machine.GetRecord(u"M1"_s));
    machine.MachineColorForPeriod(0, 0);
    EXPECT_EQ(machine.VisLabel, u"M1-One\r\nP1-Part\r\n\r\nFAI-Stop (95m.)"_s);
    EXPECT_EQ(machine.VisLabelSimple(), u"FAI-Stop (95m.): M1-One"_s);
    EXPECT_EQ(machine.VisColor, modCommon::GetThemeColor(0, modCommon::WHITE));
    database().run(u"UPDATE z9macs SET Id_TU='IDL'"_s);
    machine.MachineColorForPeriod(0, 1);
    EXPECT_EQ(machine.VisColor, modCommon::GetThemeColor(0, modCommon::YELLOW));
    database().run(u"UPDATE z9macs SET Id_TU='GONE'"_s);
    machine.MachineColorForPeriod(0, 0);
    EXPECT_EQ(machine.VisColor, modCommon::GetThemeColor(0, modCommon::WHITE)) << "it may stand still";

    // A machine without a state, and a period that the view doesn't have.
    ASSERT_TRUE(machine.GetRecord(u"M10"_s));
    machine.VisColor = 7;
    machine.MachineColorForPeriod(-1, 0);
    EXPECT_EQ(machine.VisColor, 7);
    EXPECT_EQ(machine.VisLabel, u"M10-Ten\r\n\r\n\r\n"_s);
    for (const int type : {2, 4}) {
        machine.VisColor = 7;
        machine.MachineColorForPeriod(0, type);
        EXPECT_EQ(machine.VisColor, modCommon::GetThemeColor(0, modCommon::WHITE))
            << "always the present state";
    }

    // Others work on orders here; this one doesn't.
    database().run(u"INSERT INTO z9sche (Id,MachDate,OrderId,Comment,Status) VALUES "
                   "('S','M120240301000000','4711','not this one',2);"
                   "UPDATE z9mach SET LimProdToSche=1 WHERE Id='M10'"_s);
    QList<Mach> both(2);
    ASSERT_TRUE(both[0].GetRecord(u"M1"_s) && both[1].GetRecord(u"M10"_s));
    Mach::ColorMachines(both, 0, 0);
    EXPECT_EQ(both[0].VisToolTip, u"Part"_s);
    EXPECT_EQ(Mach().VisLabelSimple(), u": "_s);
}

TEST_F(MachTest, LabelsTheOrder) {
    database().run(
        u"INSERT INTO z9macs (Id,PN,PNSince,Id_Prod) VALUES ('M1','4711','20240305140700','P1');"
        "INSERT INTO z9prod (Id,Desc_en,InPct) VALUES ('P1','Part',1);"
        "INSERT INTO z9sche (Id,MachDate,OrderId,Qt,Target,Comment,DueDate,Status) VALUES "
        "('S','M120240301000000','4711',250,1000,CONCAT('a\\r\\nb',REPEAT('x',77)),'20240306000000',2),"
        "('T','M1020240301000000','4711',1,1,'other',''  ,2)"_s);
    Mach machine;
    ASSERT_TRUE(machine.GetRecord(u"M1"_s));
    Macs state;
    ASSERT_TRUE(state.GetRecordById(u"M1"_s));
    const Mach::OrderInfoOptions options = {.commentMaxLength = 70};
    Mach::OrderInfo info = machine.OrderCurrentInfo(&state, options);
    EXPECT_EQ(info.label1, u"4711: a b"_s + QString(64, u'x') + u"... (25%)"_s);
    EXPECT_EQ(info.label2, u"5/3 14:07 -> 6/3 00:00"_s);
    EXPECT_FALSE(info.withoutOrderId);

    machine.LimProdToSche = 1;
    // Of several at work the tile and the page show the one that began last.
    database().run(u"INSERT INTO z9sche (Id,MachDate,OrderId,Started,Status) VALUES "
                   "('A','M120240301000000','early','20240301000000',2),"
                   "('L','M120240302000000','late','20240302000000',2)"_s);
    state.PN.clear();
    EXPECT_EQ(machine.OrderCurrentInfo(&state, options).label1, u"late: Part"_s);
    state.PN = u"4711"_s;
    database().run(u"DELETE FROM z9sche WHERE Id IN ('A','L')"_s);

    database().run(u"UPDATE z9sche SET Comment='';UPDATE z9prod SET InPct=0"_s);
    info = machine.OrderCurrentInfo(&state, options);
    EXPECT_EQ(info.label1, u"4711: Part (0"_s + Regional::LocalDecimalSymbol() + u"250)"_s);
    database().run(u"UPDATE z9sche SET Status=3 WHERE Id='S'"_s);
    info = machine.OrderCurrentInfo(&state, options);
    EXPECT_TRUE(info.withoutOrderId);
    EXPECT_EQ(info.label1 + info.label2, QString());
    EXPECT_EQ(info.toolTip, u"Part"_s);

    database().run(
        u"INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES ('1','S','M1',2,'20240301000000'),"
        "('2','S','M2',3,'20240302000000')"_s);
    QString order;
    QString product;
    EXPECT_TRUE(machine.GetActiveOrder(u"20240301120000"_s, order, product));
    EXPECT_EQ(order, u"4711"_s);
    EXPECT_FALSE(machine.GetActiveOrder(u"20240302000000"_s, order, product));
}

// The list of periods begins with the current state, the stored figures with the current shift.
TEST_F(MachTest, ColoursIndicators) {
    program().person.Roles = 1 << 3;
    database().run(
        u"INSERT INTO z9oees (Id,OEE0TT,OEE0A,OEE0O,OEE0P,OEE0Q) VALUES ('M1',9,0.9,0.8,1.05,0.98);"
        "INSERT INTO z9oces (Id,OCE0,OCE1) VALUES ('M1',75,80);"
        "INSERT INTO z9mtb2 (Id,MTBF0,MTBFQ0) VALUES ('M1',100,3);"
        "UPDATE z9mach SET "
        "Y0=80,G0=100,Y1=90,G1=100,Y2=100,G2=100,Y3=80,G3=100,Y7=60,G7=80,G4=2,Y4=3,G5=50,Y5=50 "
        "WHERE Id='M1'"_s);
    struct {
        int period;
        int type;
        int role;
        const char *label;
    } const cases[] = {
        {1, 0, modCommon::YELLOW, "93%<100%"},     {1, 1, modCommon::YELLOW, "82%<100%"},
        {2, 0, modCommon::GREY_MID, "N/A<100%"},   {1, 2, modCommon::YELLOW, "75%<80%"},
        {2, 2, modCommon::GREEN, "80%>80%"},       {1, 3, modCommon::YELLOW, "69%<80%"},
        {1, 4, modCommon::YELLOW, "100 min (3×)"}, {2, 4, modCommon::GREEN, "0×"},
    };
    // Its product counts otherwise there, and has no limits of its own.
    database().run(
        u"REPLACE INTO z9macs (Id,Id_Prod) VALUES ('M1','P1');INSERT INTO z9mapr (Id,Equiv) VALUES ('M1-P1',2)"_s);
    Mach machine;
    ASSERT_TRUE(machine.GetRecord(u"M1"_s));
    for (const auto &c : cases) {
        machine.MachineColorForPeriod(c.period, c.type);
        EXPECT_EQ(machine.VisLabel.section(u"\r\n"_s, 3).toStdString(), c.label) << c.type;
        EXPECT_EQ(machine.VisColor, modCommon::GetThemeColor(0, c.role)) << c.period << c.type;
    }
}
