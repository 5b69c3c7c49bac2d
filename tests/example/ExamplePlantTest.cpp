// The example plant must be a sound one: screens and tests take it for real.
#include "core/localstore/ServerOptions.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"
#include "core/system/DatabaseSettings.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/projectFile.h"

using namespace Qt::StringLiterals;

// Checks the example data and the install program against a test server. The fixture fills its
// database with the example plant before the body of each of its tests runs, and the tests then
// put questions in SQL whose answer must be empty or zero. The install test stands apart from the
// fixture: it starts a server of its own, runs the installer and follows the server's port from
// the database row through database.ini into the options of the program.
class ExamplePlantTest : public DatabaseTest {
protected:
    ExamplePlantTest() { database().fillWithExamplePlant(); }
};

// MachDate is a machine's Id followed by 14 characters of time, so the queries cut 14 off to get
// the machine. In the gap check, M120240101060000 with EndTime 20240101070000 needs a state
// M120240101070000. An empty EndTime marks the running state, which needs no successor.
TEST_F(ExamplePlantTest, HoldsTogether) {
    struct Case {
        const char *fault;
        // Selects the rows that break the rule, so a sound plant returns nothing. Where a
        // reference may be blank, the query adds '' to the permitted values.
        QString faultyRows;
    } const cases[] = {
        {"a gap between two states", uR"(
            SELECT a.Id FROM z9tstu a
            LEFT JOIN z9tstu b ON b.MachDate = CONCAT(LEFT(a.MachDate, CHAR_LENGTH(a.MachDate) - 14), a.EndTime)
            WHERE a.EndTime <> '' AND b.Id IS NULL)"_s},
        {"a machine whose live row differs from its last state", uR"(
            SELECT m.Id FROM z9mach m LEFT JOIN z9macs s ON s.Id = m.Id
            LEFT JOIN z9tstu t ON t.MachDate = CONCAT(m.Id, s.Id_TUSince) AND t.Id_TU = s.Id_TU AND t.EndTime = ''
            WHERE t.Id IS NULL)"_s},
        {"production of no known product or order", uR"(
            SELECT r.Id FROM z9tspr r LEFT JOIN z9prod p ON p.Id = r.Id_Prod LEFT JOIN z9sche o ON o.OrderId = r.PN
            WHERE p.Id IS NULL OR o.Id IS NULL)"_s},
        {"a state that its machine does not know", uR"(
            SELECT t.Id FROM z9tstu t
            LEFT JOIN z9mtp1 m ON m.Id = CONCAT(LEFT(t.MachDate, CHAR_LENGTH(t.MachDate) - 14), '-', t.Id_TU)
            WHERE m.Id IS NULL)"_s},
        {"a machine or area without figures", uR"(
            SELECT Id FROM z9mach WHERE Id NOT IN (SELECT Id FROM z9oees)
            UNION SELECT Id FROM z9line WHERE Id NOT IN (SELECT Id FROM z9oeel))"_s},
        {"a field that refers to nothing", uR"(
            SELECT Id FROM z9prof WHERE Id2 NOT IN (SELECT Id FROM z9prod)
            OR Id_Comb NOT IN (SELECT '' UNION SELECT Id_Comb FROM z9comv)
            OR Id_Calc NOT IN (SELECT '' UNION SELECT Id FROM z9calc))"_s},
        {"a lot that its product loses where it is used",
         u"SELECT Id FROM z9prof WHERE Stock = 1 AND IO <> 4"_s},
        {"a production without the field that it must have", uR"(
            SELECT r.Id FROM z9tspr r JOIN z9prof d ON d.Id2 = r.Id_Prod AND d.Mandat = 1
            LEFT JOIN z9prfi v ON v.Id2 = r.Id AND v.Id_Field = d.Id WHERE v.Id IS NULL)"_s},
        {"an order outside its machine's area", uR"(
            SELECT o.Id FROM z9sche o LEFT JOIN z9lima l ON l.Id_Line = o.Id_Line
             AND l.Id_Mach = LEFT(o.MachDate, CHAR_LENGTH(o.MachDate) - 14)
            WHERE l.Id_Line IS NULL)"_s},
        {"signals of a machine that people record for", uR"(
            SELECT m.Id FROM z9mach m JOIN z9moni s ON s.Id_Mach = m.Id WHERE m.Man = 0)"_s},
        {"a product that can't become scrap or rework", uR"(
            SELECT DISTINCT Id_Prod FROM z9tspr JOIN z9prod ON z9prod.Id = Id_Prod WHERE ProdType = 0 AND
             (SELECT COUNT(*) FROM z9prpr WHERE Id_Prod2 = Id_Prod AND IO = 1 AND
               Id_Prod1 IN ('SCRAP', 'REWORK')) <> 2)"_s},
        {"a machine that no terminal shows", uR"(
            SELECT Id FROM z9mach WHERE Id NOT IN (SELECT Id_Mach FROM z9dema))"_s},
    };
    // EXPECT goes on after a failure, so one run names each broken rule with the Ids at fault.
    for (const Case &entry : cases)
        EXPECT_EQ(database().run(entry.faultyRows), QString()) << entry.fault;
}

TEST_F(ExamplePlantTest, KeepsPasswordsAsDigests) {
    // Counts the people whose stored value differs from the digest; the output ends with a line
    // break, hence "0\n".
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9pers WHERE Pass <> SHA2('test', 256)"_s), u"0\n"_s);
}

// Its port may be another one after the next start of the machine.
TEST(InstallTest, LeadsTheProgramsToTheServer) {
    const LocalFolder client;
    // Port 5 is outdated on both sides, here and in tarskz9.comp below, so the checks further down
    // pass only if the installer's port replaces it.
    program().account.port = 5;
    modDatabases::CheckOptions(false);
    modGUI_Uti::InitServerOptions();
    const TestServer server;
    server.run(
        u"CREATE DATABASE tarskz9_0000000001; CREATE DATABASE tarskz9; CREATE TABLE tarskz9.comp SELECT '0000000001' Id, 5 DBPort"_s);
    runProgram(projectFile(u"example/install"_s), {server.folder(), client.path()});
    EXPECT_EQ(server.run(u"SELECT DBPort FROM tarskz9.comp"_s).toInt(), server.port());
    EXPECT_EQ(server.run(u"SHOW TABLES FROM tarskz9_0000000001 LIKE 'z9erpl'"_s), u"z9erpl\n"_s)
        << "a later version's own";
    // ASSERT, because the port checks below mean nothing without the file that the installer wrote
    // for the client.
    ASSERT_TRUE(readDatabaseSettings(client.path() + u"/database.ini"_s, program().account));
    modGUI_Uti::InitServerOptions();
    EXPECT_EQ(modGUI_Uti::mainServer().port, server.port());
    // A port stored under MainDBPort outranks the one from database.ini: 7 comes out although the
    // file named the server's port.
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"MainDBPort"_s, u"7"_s); // chosen at the log-in
    modGUI_Uti::InitServerOptions();
    EXPECT_EQ(modGUI_Uti::mainServer().port, 7);
}
