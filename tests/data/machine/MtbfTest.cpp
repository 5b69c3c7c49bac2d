// Failures by cause.
#include "data/machine/Mtbf.h"
#include "core/system/ProgramState.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

class MtbfTest : public DatabaseTest {};

TEST_F(MtbfTest, ListsCausesByTheNextFailure) {
    program().person.Lang = u"en"_s;
    database().run(u"INSERT INTO z9tius (Id,Desc_en) VALUES ('JAM','Jam'),('TOOL','Tool');"
                   "INSERT INTO z9mtbf VALUES "
                   "('M1-JAM-',5430,2,900,'20240506120000','20240506130000'),"
                   "('M1-TOOL-',5400,4,900,'20240506120000','20240506140000'),"
                   "('M1-ONE-',99999,1,9,'20240506120000','20240506150000'),"
                   "('M1-JAM-P-1',60,2,60,'20240506120000','20240506120000'),"
                   "('M10-JAM-',60,2,60,'20240506120000','20240506120000')"_s);
    QString updated;
    EXPECT_EQ(Mtbf::GetRecord(u"M1"_s, {}, false, updated),
              QStringList({u"TOOL-Tool\t4\t30\t4\t06/05/2024 12:30:00\t06/05/2024 12:00:00"_s,
                           u"JAM-Jam\t2\t90\t8\t06/05/2024 13:30:00\t06/05/2024 12:00:00"_s}));
    EXPECT_EQ(updated, u"20240506140000"_s);
    EXPECT_EQ(Mtbf::GetRecord(u"M1"_s, u"P-1"_s, true, updated).size(), 1);

    Mtbf::Totals totals;
    Mtbf::GetMTBFAndMTTR(u"M1"_s, totals);
    EXPECT_EQ(totals.failures, 7);
    EXPECT_EQ(totals.longestBetween, 99999);
    EXPECT_EQ(totals.longestRepair, 900);
    EXPECT_FALSE(Mtbf::EmptyTable(u"M1"_s));
    EXPECT_TRUE(Mtbf::EmptyTable(u"M"_s));
}
