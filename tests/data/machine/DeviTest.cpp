#include "data/machine/Devi.h"

#include "core/system/ProgramState.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

class DeviTest : public DatabaseTest {
protected:
    DeviTest() { SetCurrentDevice({}); }
    ~DeviTest() override {
        edb().setBolOnlyOffline(false);
        SetCurrentDevice({});
    }
};

// Theme and size chosen on the terminal stay; everything else comes from its row.
TEST_F(DeviTest, ReadsThisTerminal) {
    DeviceState &state = program().device;
    state.CurrentDeviceId = u"T1"_s;
    Devi::DevicesUpdate();
    EXPECT_EQ(CurrentDevice().NoKeyb, 1); // no terminals at all: defaults
    Devi chosen = CurrentDevice();
    chosen.Theme = 1;
    SetCurrentDevice(chosen);

    database().run(
        u"INSERT INTO z9devi (Id,KI,Theme,AutoLogOut,HideHelp) VALUES ('T1',0,3,15,1),('T2',1,0,0,0);"
        "INSERT INTO z9deli VALUES ('T1','A'),('T1','B'),('T2','C');"
        "INSERT INTO z9dema VALUES ('T1','M1'),('T2','M2')"_s);
    int hidden = 0;
    hideMessageWindow = [&] { ++hidden; };
    Devi::DevicesUpdate();
    EXPECT_EQ(state.DeviceIdList, QStringList({u"T1"_s, u"T2"_s}));
    EXPECT_EQ(state.DeviceKIList, QList<quint8>({0, 1}));
    EXPECT_EQ(CurrentDevice().AutoLogOut, 15);
    EXPECT_EQ(CurrentDevice().Theme, 1);
    EXPECT_EQ(state.Theme, 1);
    EXPECT_TRUE(state.HideHelp);
    EXPECT_EQ(state.Lines, u"A,B"_s);
    EXPECT_EQ(state.Processes, u"M1"_s);
    EXPECT_FALSE(state.KI);
    EXPECT_FALSE(edb().BolOnlyOffline());
    EXPECT_EQ(hidden, 1);
    hideMessageWindow = {};
    database().run(u"RENAME TABLE z9dema TO away"_s);
    Devi::DevicesUpdate();
    database().run(u"RENAME TABLE away TO z9dema"_s);
    EXPECT_EQ(state.Processes, u"M1"_s) << "bound to its machines also when these can't be read";

    state.CurrentDeviceId = u"T2"_s;
    Devi::DevicesUpdate();
    EXPECT_TRUE(state.KI);
    EXPECT_TRUE(edb().BolOnlyOffline());
    Devi::DevicesUpdate(); // no answer: what was read stays
    EXPECT_EQ(CurrentDevice().Id, u"T2"_s);
    EXPECT_EQ(state.DeviceIdList.size(), 2);
}

TEST_F(DeviTest, StoresAndDeletesWithAssignments) {
    program().person.Id = u"P"_s;
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1'),('M2');INSERT INTO z9pema (Id_Pers,Id_Mach) VALUES "
        "('P','M1'),('P','M2');INSERT INTO z9line (Id) VALUES ('A'),('B'),('C');INSERT INTO z9peli "
        "(Id_Pers,Id_Line) VALUES ('P','A'),('P','B');"
        "INSERT INTO z9lima (Id_Line,Id_Mach) VALUES ('A','M1');"
        "INSERT INTO z9tade VALUES (1,'T1','M1'),(2,'T1','M2'),(1,'T1','M2'),(3,'T2','M1');"
        "INSERT INTO z9reta (Id,Id_Pers) VALUES (1,'P'),(2,'Q'),(3,'P')"_s);
    Devi device;
    device.Id = u"T1"_s;
    device.KI = 1;
    device.LogDetail = 2;
    device.Url = u"Help=http://x|y"_s;
    ASSERT_TRUE(device.Insert({}, {}));
    device.Id = u"T2"_s;
    ASSERT_TRUE(device.Insert(u"A"_s, {}));
    const QStringList rows = Devi::Load();
    ASSERT_EQ(rows.size(), 2);
    const QStringList names = Devi::Properties().split(u'\t');
    const QStringList fields = rows[0].split(u'\t');
    ASSERT_EQ(fields.size(), names.size() + 1);
    const auto field = [&](const QString &name) { return fields[names.indexOf(name)]; };
    EXPECT_EQ(QStringList({field(u"ki"_s), field(u"demo"_s), field(u"area"_s), field(u"process"_s),
                           field(u"logdetail"_s), field(u"url"_s)}),
              QStringList({u"X"_s, QString(), u"A,B"_s, u"M1,M2"_s, u"0"_s, u"Help=http://x%7Cy"_s}));
    EXPECT_TRUE(device.GetRecord(u"T2"_s));
    EXPECT_EQ(device.Processes, u"M1"_s);

    EXPECT_TRUE(device.LoadReta(u"T1"_s, {}, {}));
    EXPECT_EQ(device.RetaSet, QList<int>({1, 2}));
    EXPECT_TRUE(device.LoadReta(u"T1"_s, u"M2"_s, u"P"_s));
    EXPECT_EQ(device.RetaSet, QList<int>({1}));

    EXPECT_TRUE(Devi::Delete(u"T1"_s));
    EXPECT_EQ(Devi::LoadId(), QStringList(u"T2"_s));
    EXPECT_FALSE(device.LoadReta(u"T1"_s, {}, {}));
    EXPECT_EQ(database().run(u"SELECT Id_Devi FROM z9deli UNION SELECT Id_Devi FROM z9dema"_s).trimmed(),
              u"T2"_s);
}
