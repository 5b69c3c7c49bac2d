/*
 * Checks the local options, which are rows of key and content in the tables Opti and Opt0, and the
 * folders they live in. CheckOptions lays down what is missing, and PdbSetValue then changes only
 * rows that exist, so it has to come first. Opti follows the company folder set in the program
 * state, while Opt0 and the language tables are shared by the companies. The tests also cover
 * damaged files, clearing the cache and keeping the data of two databases apart.
 */
#include "core/system/options.h"
#include "core/localstore/VarnecPDB.h"
#include "core/localstore/modDatabases.h"
#include "core/system/ProgramState.h"
#include "tests/support/LocalFolder.h"
#include "tests/support/Texts.h"
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

class OptionsTest : public testing::Test {
protected:
    LocalFolder m_folder;
};

TEST_F(OptionsTest, CheckAddsMissingKeysAndKeepsValues) {
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"DeviceName"_s, u"none"_s), u"none"_s) << "no file yet";
    {
        RecordFile file;
        ASSERT_TRUE(VarnecPDB::CreatePdbTable(file, u"Opti"_s, u"Id String, Content String"_s));
        file.append({u"DeviceName"_s, u"PRESS1"_s});
    }
    VarnecPDB::PdbSetValue(u"Opti"_s, u"Theme"_s, u"3"_s);
    // The fallback stands in only while there is no file, as in the first check. A key missing
    // from an existing file gives an empty string and not the 2.
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"Theme"_s, u"2"_s), QString())
        << "unknown keys are not added";

    modDatabases::CheckOptions(true);
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"DeviceName"_s), u"PRESS1"_s);
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"SchedullingUnitScale"_s), u"4096"_s);
    // Theme exists now but is empty. That is enough for the next PdbSetValue to work, and the
    // second CheckOptions must leave its 3 alone.
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"Theme"_s, u"2"_s), QString());
    VarnecPDB::PdbSetValue(u"Opti"_s, u"Theme"_s, u"3"_s);
    modDatabases::CheckOptions(true);
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"Theme"_s), u"3"_s);
}

TEST_F(OptionsTest, EachCompanyHasItsOwnButTheInstallationHasOne) {
    modDatabases::CheckOptions(false);
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"MainDBIP"_s, u"10.0.0.1"_s);
    modDatabases::CheckOptions(true);
    QString error;
    {
        RecordFile texts;
        ASSERT_TRUE(VarnecPDB::CreatePdbTable(texts, u"Lang_en"_s, u"Id String, Msg String, Type Integer"_s));
    }
    EXPECT_TRUE(modDatabases::CreateLocalDirectory(u"0000000001"_s, error));
    useTexts();
    EXPECT_FALSE(modDatabases::CreateLocalDirectory(u"../outside"_s, error));
    EXPECT_TRUE(error.startsWith(u"Could not create local directory "));
    program().company.LocalFolder = u"0000000001"_s;
    // Lang_en was made before a company was chosen and is still found. The Opti of the main folder
    // is not listed any more, so its DeviceName gives the fallback below.
    EXPECT_EQ(VarnecPDB::ListPdbTables({}), QStringList(u"Lang_en"_s));
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opt0"_s, u"MainDBIP"_s), u"10.0.0.1"_s);
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"DeviceName"_s, u"none"_s), u"none"_s);
    // A folder name that leads outside is not followed. The options come from the main folder
    // instead, where CheckOptions has set DeviceName to INIT.
    program().company.LocalFolder = u"../outside"_s;
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"DeviceName"_s), u"INIT"_s) << "no way out of the folder";
}

// After the servers have changed places and back, theirs is the one that the terminal works with.
TEST_F(OptionsTest, TheMainServerIsNotItsOwnRecoveryServer) {
    modDatabases::CheckOptions(false);
    modDatabases::CheckOptions(true);
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"MainDBIP"_s, u"10.0.0.1"_s);
    VarnecPDB::PdbSetValue(u"Opt0"_s, u"MainDBPort"_s, u"3306"_s);
    for (const auto &[sent, kept] :
         {std::pair(u"10.0.0.2"_s, u"10.0.0.2"_s), {u"10.0.0.1"_s, u"10.0.0.2"_s}, {u""_s, u"10.0.0.2"_s}}) {
        // The list has its full length although only two fields are filled, because
        // StoreSentOptions finds the fields by their position.
        QStringList fields(sentOptions);
        fields[RecoveryIP] = sent;
        fields[RecoveryPort] = u"3306"_s;
        modDatabases::StoreSentOptions(fields);
        EXPECT_EQ(program().company.RecoveryServerIP, kept);
        EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"RecoveryIP"_s), kept);
    }
}

// What waits for one database never reaches another with the same company, and is there when that one is
// back.
TEST_F(OptionsTest, EachDatabaseHasItsOwnFolder) {
    const QString company = u"0000000001"_s;
    QString error;
    ASSERT_TRUE(modDatabases::CreateLocalDirectory(company, error));
    const QString packet = VarnecPDB::PdbFolder() + u"/0000000001/packet"_s;
    ASSERT_TRUE(paths::write(packet, "waits"));
    // The empty name leaves the packet where it is, and plant takes over the folder as it stands.
    // With example the packet is out of sight, also when asked a second time, and going back to
    // plant brings it back.
    for (const auto &[database, waits] : {std::pair(u""_s, true),
                                          {u"plant"_s, true},
                                          {u"example"_s, false},
                                          {u"example"_s, false},
                                          {u"plant"_s, true}}) {
        EXPECT_TRUE(modDatabases::KeepApart(company, database, error)) << error.toStdString();
        EXPECT_EQ(QFile::exists(packet), waits) << database.toStdString();
    }
}

TEST_F(OptionsTest, ADamagedFileIsMadeAnewAndTheUserIsToldOnlyWhenAsked) {
    useTexts();
    ShownMessages messages;
    QFile raw(VarnecPDB::PdbPath(u"Opti"_s));
    ASSERT_TRUE(raw.open(QIODevice::WriteOnly));
    raw.write("half a file");
    // Closing writes out the buffered bytes, so that the damaged file is really there when it is
    // opened below.
    raw.close();
    RecordFile file;
    EXPECT_FALSE(VarnecPDB::OpenPdbTable(file, u"Opti"_s, false, RecordFile::Read));
    EXPECT_FALSE(VarnecPDB::OpenPdbTable(file, u"Opti"_s, true, RecordFile::Read));
    // Both attempts fail, but only the one with true as its third argument tells the user.
    EXPECT_EQ(messages.texts, QStringList(u"Opti: could not open"_s));
    // CheckOptions has to replace a file that it can't read, or the terminal would stay without
    // options.
    modDatabases::CheckOptions(true);
    EXPECT_EQ(VarnecPDB::PdbGetValue(u"Opti"_s, u"DeviceName"_s), u"INIT"_s);
}

TEST_F(OptionsTest, ClearingTheCacheKeepsTextsAndWaitingMessages) {
    for (const QString &table : {u"Opti"_s, u"Mach"_s, u"Lang_en"_s, u"A20240101000000AAA"_s, u"Buff"_s}) {
        RecordFile file;
        ASSERT_TRUE(VarnecPDB::CreatePdbTable(file, table, u"Id String, Content String"_s));
    }
    VarnecPDB::DeleteLocalDatabases();
    // Opti and Mach go. Texts stay, and so do the two tables with waiting messages, which would be
    // lost with their files.
    EXPECT_EQ(VarnecPDB::ListPdbTables({}), QStringList({u"A20240101000000AAA"_s, u"Buff"_s, u"Lang_en"_s}));
    EXPECT_EQ(VarnecPDB::ListPdbTables(u"lang"_s), QStringList(u"Lang_en"_s));
    // The path would lead to the table Buff, but a name with a folder in it is refused. This
    // function and ListPdbFiles use names with Z9 in front, ListPdbTables those without.
    EXPECT_FALSE(VarnecPDB::DeletePdbDatabase(u"../PDBS/Z9Buff"_s));
    EXPECT_TRUE(VarnecPDB::DeletePdbDatabase(u"Z9Lang_en"_s));
    EXPECT_EQ(VarnecPDB::ListPdbFiles({}), QStringList({u"Z9A20240101000000AAA"_s, u"Z9Buff"_s}));
}
