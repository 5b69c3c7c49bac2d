// Ready-made dashboards of machines, and the favourite reports on them.
#include "data/people/dashboards.h"
#include "core/db/EDB.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

// Both tests work on two machines set up in the constructor and leave the reason for a failed call
// in the shared error, which they print or compare.
class DashboardsTest : public DatabaseTest {
protected:
    DashboardsTest() {
        database().run(
            u"INSERT INTO z9mach (Id,`Desc`) VALUES ('M_1','Press'),('MA1','Saw');"
            "INSERT INTO z9lang (Id,Target,es) VALUES ('DashboardOEEShift',1,'OEE Turno Actual')"_s);
    }
    // Person and terminals are the same for each call, so two calls differ only by their machine.
    // INIT is passed twice, alone and in the list, yet the tests expect it once per dashboard.
    bool create(const QString &machine) {
        return modCentralWin::Dashboard_Create_For_Process(
            {u"es"_s, u"ANA"_s, u"ALL"_s, machine, u"INIT"_s, {u"INIT"_s, u"T2"_s}}, error);
    }
    static QString rows(const QString &question) { return database().run(question).simplified(); }
    QString error;
};

TEST_F(DashboardsTest, TakeThePlaceOfTheFormerOneAndShareReports) {
    // One group for each dashboard, with its reports in display order: "1,2,3,4 5,6,7,8" means two
    // dashboards of four reports.
    const QString favourites =
        u"SELECT GROUP_CONCAT(Id_Refa ORDER BY `Order`) FROM z9pefv GROUP BY Id_Reta"_s;
    ASSERT_TRUE(create(u"MA1"_s)) << error.toStdString();
    ASSERT_TRUE(create(u"M_1"_s)) << error.toStdString();
    EXPECT_EQ(rows(favourites), u"1,2,3,4 5,6,7,8"_s);
    // Report 5 is the first of the second dashboard. The 14 characters from "tree=" on are just
    // "tree=ALL{M_1}&", and the title begins with the Spanish text from z9lang.
    EXPECT_EQ(
        rows(u"SELECT CONCAT(`Desc`,' ',SUBSTRING(URL,INSTR(URL,'tree='),14)) FROM z9refa WHERE Id=5"_s),
        u"OEE Turno Actual - M_1 tree=ALL{M_1}&"_s);
    // Another period, as somebody has chosen it meanwhile
    database().run(u"UPDATE z9refa SET URL=REPLACE(URL,'2018','2024')"_s);
    // Making the dashboard again must find reports 5 to 8 although the period in their addresses
    // has changed.
    ASSERT_TRUE(create(u"M_1"_s)) << error.toStdString();
    EXPECT_EQ(rows(favourites), u"1,2,3,4 5,6,7,8"_s);
    // The dashboard of M_1 had id 2 and comes back as 3. That of MA1 must survive: an underscore
    // taken as a wildcard would match it too.
    EXPECT_EQ(rows(u"SELECT CONCAT(Id,Name,Id_Pers,Blocked) FROM z9reta ORDER BY Id"_s),
              u"1MA1ANA1 3M_1ANA1"_s);
    EXPECT_EQ(rows(u"SELECT CONCAT(Id_Reta,Id_Devi,Id_Mach) FROM z9tade ORDER BY 1"_s),
              u"1INITMA1 1T2MA1 3INITM_1 3T2M_1"_s);
}

TEST_F(DashboardsTest, AreMadeWholeOrNotAtAll) {
    EXPECT_FALSE(create(u"NONE"_s));
    EXPECT_EQ(error, u"Error: There is no process NONE"_s);
    // Without this table the terminals can't be stored, so whatever was written before them has to
    // be taken back.
    database().run(u"RENAME TABLE z9tade TO gone"_s);
    EXPECT_FALSE(create(u"M_1"_s));
    database().run(u"RENAME TABLE gone TO z9tade"_s);
    EXPECT_TRUE(error.startsWith(u"Error: "_s) && error.contains(u"z9tade"_s)) << error.toStdString();
    EXPECT_EQ(rows(u"SELECT (SELECT COUNT(*) FROM z9reta)+(SELECT COUNT(*) FROM z9refa)"_s), u"0"_s);
}

TEST_F(DashboardsTest, AFavouriteThatCantBeStoredHasNoId) {
    // The highest id the caller knows of; the new favourite is to get the one after it.
    int last = 0;
    const auto favourite = [&](const QString &address) {
        return modCentralWin::Favourite_Select_Or_Create(address, u"Title"_s, 1, u"M_1"_s, last);
    };
    // One address lacks the period, one the id, and one has nothing after the id. Each refusal
    // leaves a row in the log.
    for (const QString &address :
         {u"#id_refa=X&a=1"_s, u"#&selected_period=1&a=1"_s, u"#&selected_period=1&id_refa=X"_s})
        EXPECT_EQ(favourite(address), -1) << address.toStdString();
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9logs WHERE Type=4"_s), u"3"_s);
    database().run(u"INSERT INTO z9refa (Id) VALUES (1)"_s);
    // With last still at 0 the next id would be 1, which now exists. Once last is read anew as 1,
    // the favourite gets 2 and the X in its address becomes 2.
    EXPECT_EQ(favourite(u"#&selected_period=1&id_refa=X&a=1"_s), -1) << "the id is taken";
    last = modCentralWin::MaxColumnValue(u"Id"_s, u"ReFa"_s);
    EXPECT_EQ(favourite(u"#&selected_period=1&id_refa=X&a=1"_s), 2);
    EXPECT_EQ(rows(u"SELECT URL FROM z9refa WHERE Id=2"_s), u"#&selected_period=1&id_refa=2&a=1"_s);
}
