#include "data/machine/Macs.h"

#include "core/system/ProgramState.h"
#include "data/machine/Oees.h"
#include "tests/support/OtherTransaction.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

class MacsTest : public DatabaseTest {};

TEST_F(MacsTest, ReadsStates) {
    EXPECT_TRUE(Macs::Create(u"M1"_s));
    database().run(
        u"INSERT INTO z9macs (Id,PN,CycleT,Sch_Col,GQT_Col,QuickUpd,`Limit`) VALUES "
        "('M10','ten',1.5,7,3,1023,'x');INSERT INTO z9dema (Id_Devi,Id_Mach) VALUES ('T','M10'),('U','M1')"_s);
    const QStringList rows = Macs::Load();
    ASSERT_EQ(rows.size(), 2);
    EXPECT_EQ(rows[1].split(u'\t')[Macs::Properties().split(u'\t').indexOf(u"CycleT"_s)], u"1.5"_s);
    EXPECT_EQ(Macs::LoadId({u"M10"_s, u"X"_s, u"M1"_s, u"M10"_s}),
              QStringList({u"M10"_s, u"M1"_s, u"M10"_s}));
    EXPECT_EQ(Macs::GetRecordPNAct(u"M10"_s), u"ten"_s);
    EXPECT_EQ(Macs::GetRecordPNAct(u"X"_s), QString());

    Macs colours;
    colours.PN = u"kept"_s;
    EXPECT_TRUE(colours.GetRecord_Colours(u"M10"_s));
    EXPECT_EQ(colours.Sch_Col, 7);
    EXPECT_EQ(colours.GQT_Col, 0);
    EXPECT_EQ(colours.Limit, u"x"_s);
    EXPECT_EQ(colours.PN, u"kept"_s);
    EXPECT_FALSE(colours.GetRecord_Colours(u"X"_s));
    EXPECT_TRUE(Macs::getDevice_Colours().isEmpty());
    program().device.CurrentDeviceId = u"T"_s;
    ASSERT_EQ(Macs::getDevice_Colours().size(), 1);
    Macs highest;
    highest.Sch_Col = 3;
    highest.Co1_Col = 2;
    highest.MaxMacs(Macs::getDevice_Colours().first());
    EXPECT_EQ(highest.Sch_Col, 7);
    EXPECT_EQ(highest.Co1_Col, 2);

    EXPECT_TRUE(Macs::QuickUpdClearAllSendProdBits(u"M10"_s));
    EXPECT_EQ(Macs::QuickUpdGet(u"M10"_s), 1);
    EXPECT_TRUE(Macs::QuickUpdSet(u"M10"_s, 3, true));
    EXPECT_TRUE(Macs::QuickUpdSet(u"M10"_s, 0, false));
    EXPECT_EQ(Macs::QuickUpdGet(u"M10"_s), 8);
    EXPECT_EQ(Macs::QuickUpdGet(u"X"_s), 0);
    EXPECT_TRUE(Macs::TimeUsageNextUpdate(u"M10"_s, u"IDL"_s, u"20240101000000"_s));
    Macs state;
    EXPECT_TRUE(state.GetRecordById(u"M10"_s));
    EXPECT_EQ(state.Id_TUnext + state.Id_TUlimit, u"IDL20240101000000"_s);
    Macs::DeleteByMach(u"M10"_s);
    EXPECT_FALSE(state.GetRecordById(u"M10"_s));
}

TEST_F(MacsTest, RequestsOfOthersStay) {
    database().run(u"INSERT INTO z9macs (Id,QuickUpd) VALUES ('M1',1)"_s);
    meet({.before = {u"UPDATE z9macs SET QuickUpd=QuickUpd|4"_s}},
         [] { EXPECT_TRUE(Macs::QuickUpdSet(u"M1"_s, 1, true)); });
    EXPECT_EQ(Macs::QuickUpdGet(u"M1"_s), 7);
}

TEST_F(MacsTest, NamesItsColumns) {
    const auto added = [](const Macs::Extras &extras) {
        EXPECT_EQ(Macs::Properties(extras).count(u'\t'), Macs::FieldTypes(extras).count(u'\t'));
        return Macs::Properties(extras).split(u'\t').mid(39).join(u' ');
    };
    EXPECT_EQ(added({}), QString());
    EXPECT_EQ(added({.planning = true}), u"next_id_tu next_id_tu_datetime next_id_tu_endtime"_s);
    EXPECT_EQ(added({.area = true, .description = true, .fields = true, .planning = true, .shift = true}),
              u"process status result areas fields next_id_tu next_tu next_id_tu_datetime next_id_tu_endtime "
              "shift_start"_s);
}

// An import stops where it fails; what came before is taken.
TEST_F(MacsTest, ImportsUpToTheFirstFault) {
    Macs state;
    state.Id = u"M1"_s;
    state.AvgCycleT = 0.1F;
    state.QuickUpd = -5;
    const QString json = state.ExportToJSON();
    Macs copy;
    copy.ImportFromJSON(json);
    EXPECT_EQ(copy.ExportToJSON(), json);
    QString bad = json;
    bad.replace(u"\"Sch_Col\":0"_s, u"\"Sch_Col\":300"_s).replace(u"\"M1\""_s, u"\"M2\""_s);
    copy.Pro_Col = 9;
    EXPECT_THROW(copy.ImportFromJSON(bad), RunTimeError);
    EXPECT_EQ(copy.Id, u"M2"_s);
    EXPECT_EQ(copy.Pro_Col, 9);
    EXPECT_THROW(copy.ImportFromJSON(u"{}"_s), RunTimeError);
}

TEST_F(MacsTest, ReadsOee) {
    EXPECT_TRUE(Oees::Create(u"M1"_s));
    database().run(
        u"UPDATE z9oees SET OEE2TT=5,OEE2A=0.9,OEE2O=0.8,OEE2P=1.05,OEE2Q=0.98,OEELastUpdate='1'"_s);
    const float expected[] = {92.61F, 82.32F, 80, 90, 105, 98, 0};
    for (int figure = 0; figure < 7; ++figure) {
        float timeBase = -1;
        QString lastUpdate;
        EXPECT_FLOAT_EQ(Oees::MachineGetOEE(u"M1"_s, 2, figure, timeBase, lastUpdate), expected[figure]);
        EXPECT_EQ(timeBase, figure == 6 ? -1 : 5);
        EXPECT_EQ(lastUpdate, u"1"_s);
    }
}
