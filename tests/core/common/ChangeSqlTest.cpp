#include "core/common/modCommon.h"
#include "core/db/EDB.h"
#include "core/system/ProgramState.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

class ChangeSqlTest : public DatabaseTest {
protected:
    ChangeSqlTest() {
        edb().ConRead()->execute(u"CREATE TEMPORARY TABLE z9test (Id VARCHAR(20) PRIMARY KEY, Real1 DOUBLE, "
                                 "Whole INT, Moment DATETIME, Stamp VARCHAR(40), Money DECIMAL(9,2))"_s);
    }
    static std::string sql(const QString &table, const QString &operation, const QString &values,
                           const QString &conditions, bool keyFirst = false) {
        QString text;
        return modCommon::BuildChangeSql(*edb().ConRead(), table, operation, values, conditions, keyFirst,
                                         text)
                   ? text.toStdString()
                   : "refused";
    }
};

TEST_F(ChangeSqlTest, BuildsTheStatementOfEachOperation) {
    const struct {
        const char *operation, *values, *conditions, *expected;
    } cases[] = {
        {"I", "A|2,5", "",
         "INSERT INTO z9test (`Id`,`Real1`,`Whole`,`Moment`,`Stamp`,`Money`) VALUES "
         "('A',2.5,0,'','',(NULL))"},
        {"IU", "O'Neil\\x", "",
         "REPLACE INTO z9test (`Id`,`Real1`,`Whole`,`Moment`,`Stamp`,`Money`) VALUES "
         "('O''Neil\\\\x',0,0,'','',(NULL))"},
        {"UO", "stamp=a=b|WHOLE=7", "id=7",
         "UPDATE z9test SET z9test.Stamp='a=b',z9test.Whole=7 WHERE z9test.Id='7'"},
        {"DO", "", "Stamp(RG)20240101000000|Stamp(S1)M1",
         "DELETE FROM z9test WHERE Right(z9test.Stamp,14)>='20240101000000' and "
         "substring_index(z9test.Stamp,'-',1)='M1'"},
        {"D", "", "Stamp(R8)x",
         "DELETE FROM z9test WHERE Right(z9test.Stamp,CHAR_LENGTH(z9test.Stamp)-8)<='x'"},
        {"D", "", "", "DELETE FROM z9test"},
        // What must not get through.
        {"U", "Whole=1,5,2", "Id=7", "refused"},
        {"U", "Whole=0 OR 1=1", "Id=7", "refused"},
        {"U", "Whole=1", "", "refused"},
        {"U", "Whole<=1", "Id=7", "refused"},
        {"U", "Whole=1", "1=1 OR Id=7", "refused"},
        {"I", "A|1|2|3|4|5|6", "", "refused"},
        {"I", "A|1); DROP TABLE z9unit", "", "refused"},
        {"X", "", "", "refused"},
    };
    for (const auto &[operation, values, conditions, expected] : cases)
        EXPECT_EQ(sql(u"Z9Test"_s, QString::fromLatin1(operation), QString::fromLatin1(values),
                      QString::fromLatin1(conditions)),
                  expected);
    EXPECT_EQ(sql(u"Z9Test"_s, u"U"_s, u"A|1|2"_s, {}, true),
              "UPDATE z9test SET "
              "z9test.Real1=1,z9test.Whole=2,z9test.Moment='',z9test.Stamp='',z9test.Money=(NULL) "
              "WHERE z9test.Id='A'");
    EXPECT_EQ(sql(u"Z9None"_s, u"D"_s, {}, {}), "refused");
    EXPECT_EQ(sql(u"z9unit WHERE 1=1 OR `Order`"_s, u"D"_s, {}, {}), "refused");
}

TEST_F(ChangeSqlTest, FindsTheAreasWithinAnother) {
    // A holds B and C; B holds D and E; E holds B again; C holds D.
    database().run(u"INSERT INTO z9lili (Id_Line1,Id_Line2) VALUES ('A','B'),('A','C'),('B','D'),('B','E'),"
                   "('E','B'),('E','F'),('C','G');"
                   "INSERT INTO z9peli (Id_Pers,Id_Line) VALUES ('P','A'),('P','C')"_s);
    EXPECT_EQ(modCommon::AreasWithin({}, u"a"_s).join(u' '), u"a B C D E G F"_s);
    EXPECT_EQ(modCommon::AreasWithin(u"P"_s, u"A"_s).join(u' '), u"A B C G"_s);
    EXPECT_EQ(modCommon::GetChildLines(u"P"_s, u"B"_s), QStringList());
    EXPECT_EQ(modCommon::GetChildLines({}, u"A"_s), QStringList({u"B"_s, u"C"_s}));
}

TEST_F(ChangeSqlTest, LooksUpCentralTexts) {
    database().run(
        u"INSERT INTO z9lang (Id,Target,en,es,de) VALUES ('Speed',1,'Speed @1','','@ von @ (@)')"_s);
    EXPECT_EQ(modCommon::LookupLangText(u"Speed"_s, {}, {u"a@b"_s}), u"Speed a@b"_s);
    EXPECT_EQ(modCommon::LookupLangText(u"Speed"_s, u"de"_s, {u"a@b"_s, u"2"_s}), u"a@b von 2 ()"_s);
    EXPECT_EQ(modCommon::LookupLangText(u"Speed"_s, u"es"_s), u"Speed"_s);
    EXPECT_EQ(modCommon::LookupLangText(u"Speed"_s, u"en` FROM z9lang -- "_s), u"Speed"_s);
}
