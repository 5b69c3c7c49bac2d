// A process gets another id, a copy, or goes: in every table that names it.
#include "console/company/processIds.h"
#include "console/company/processChanges.h"
#include "data/machine/formerIds.h"
#include "tests/console/ConsoleTest.h"
#include "tests/support/projectFile.h"

#include <QFile>
#include <QRegularExpression>

using namespace Qt::StringLiterals;
using modCommon::Mention;

namespace {

struct NamingColumn {
    QString name;
    QString value; // with @ for the process
};
struct NamingTable {
    QString code;
    QList<NamingColumn> columns;
    QStringList otherKeys;
};

// What a column holds that names a process; empty for all others. Whoever adds a table describes its columns.
QString namingValue(const QString &table, const QString &column, const QString &meaning) {
    static const QHash<QString, QString> special{{u"Line.Alg"_s, u"2*\"@\"+\"X\""_s},
                                                 {u"GrLi.Id"_s, u"HALL-@"_s},
                                                 {u"ReFa.URL"_s, u"tree=HALL{X,@}"_s},
                                                 {u"Mach.MachNext"_s, u"X,@,Y"_s},
                                                 {u"CoPi.Id_Process"_s, u"@,X"_s},
                                                 {u"SPCD.Id"_s, {}},
                                                 {u"GrLi.Text"_s, {}},
                                                 {u"CAut.Comment"_s, {}}};
    if (const auto known = special.constFind(table + u'.' + column); known != special.constEnd())
        return *known;
    static const QRegularExpression key(
        u"^(machine-|(product, )?standard \\(MTP2.Id|(self-inspection )?task( with the date exception| \\(CAut.Id\\)|$))"_s);
    static const QRegularExpression whole(u"^(own |following )?machine(?! state)|machine id"_s);
    if (key.match(meaning).hasMatch())
        return u"@-0-P1"_s;
    if (column == "DateMach"_L1)
        return u"20260101@"_s;
    if (column == "MachDate"_L1)
        return u"@20260101080000"_s;
    static const QRegularExpression named(u"(Mach|_Proc)"_s);
    return whole.match(meaning).hasMatch() || named.match(column).hasMatch() ? u"@"_s : QString();
}

QList<NamingTable> namingTables() {
    QHash<QString, NamingTable> tables;
    QList<NamingTable> all;
    QFile file(projectFile(u"schema/tables.tsv"_s));
    EXPECT_TRUE(file.open(QIODevice::ReadOnly));
    while (!file.atEnd()) {
        const QStringList fields = QString::fromUtf8(file.readLine()).trimmed().split(u'\t');
        const QString &table = fields[0];
        if (table.contains(u'.'))
            continue; // the directory
        NamingTable &present = tables[table];
        if (fields[1] == "*"_L1) {
            present = tables[fields[2].section(u' ', 1)];
            present.code = table;
        } else if (const QString value = namingValue(table, fields[1], fields[5]); !value.isEmpty()) {
            present.code = table;
            present.columns.append({fields[1], value});
        } else if (fields[3].startsWith("PK"_L1) && fields[4] != "auto"_L1) {
            present.otherKeys << fields[1];
        }
    }
    for (const NamingTable &table : std::as_const(tables)) {
        if (table.columns.isEmpty() || table.code == "OCEL"_L1) // areas
            continue;
        const bool isNumbered = table.code.endsWith("_0..9"_L1);
        for (int number = 0; number < (isNumbered ? 10 : 1); ++number) {
            all << table;
            if (isNumbered)
                all.last().code = table.code.chopped(4) + QString::number(number);
        }
    }
    return all;
}

} // namespace

class ProcessIdsTest : public ConsoleTest {
protected:
    ProcessIdsTest() : session(sessionOf(database())), turn(*session) {}

    static QString rows(const QString &question) { return database().run(question).simplified(); }
    static void insert(const NamingTable &table, const QString &process, int number) {
        QStringList assignments;
        for (const auto &[column, value] : table.columns)
            assignments << sqlColumn(column) + u'=' + sqlText(QString(value).replace(u'@', process));
        for (const QString &key : table.otherKeys)
            assignments << sqlColumn(key) + u'=' + QString::number(number);
        if (table.code == "GrLi"_L1)
            assignments << u"Id_Line='HALL'"_s;
        QString error;
        EXPECT_EQ(edb().execute(u"INSERT INTO %1 SET %2"_s.arg(sqlTable(table.code), assignments.join(u',')),
                                {}, &error),
                  1)
            << error.toStdString();
    }
    static QStringList held(const NamingTable &table) {
        QStringList columns;
        for (const NamingColumn &column : table.columns)
            columns << sqlColumn(column.name);
        QStringList values =
            edb()
                .query(u"SELECT CONCAT_WS(' ',%1) FROM %2"_s.arg(columns.join(u','), sqlTable(table.code)))
                ->texts(0);
        values.sort();
        return values;
    }
    static QStringList expected(const NamingTable &table, const QStringList &processes) {
        QStringList values;
        for (const QString &process : processes) {
            QStringList texts;
            for (const NamingColumn &column : table.columns)
                texts << QString(column.value).replace(u'@', process);
            values << texts.join(u' ');
        }
        values.sort();
        return values;
    }
    // Columns in which the text stands anywhere.
    static QStringList columnsWith(const QString &text) {
        QStringList questions;
        const auto columns = edb().query(u"SELECT TABLE_NAME,COLUMN_NAME FROM information_schema.COLUMNS "
                                         u"WHERE TABLE_SCHEMA=DATABASE() AND "
                                         "CHARACTER_MAXIMUM_LENGTH>=4 ORDER BY 1,2"_s);
        for (int row = 0; row < columns->rowCount(); ++row) {
            const QString table = columns->text(row, 0), column = columns->text(row, 1);
            questions << u"(SELECT '%1.%2' FROM %1 WHERE INSTR(%3,%4)>0 LIMIT 1)"_s.arg(
                table, column, sqlColumn(column), sqlText(text));
        }
        return edb().query(questions.join(u" UNION ALL "_s))->texts(0);
    }
    static bool rename(const QString &former, const QString &now, QString &error) {
        return modCommon::RenameProcess(
            former, now, [](int, int) {}, error);
    }

    std::shared_ptr<console::ServerSession> session;
    const Session::Turn turn;
    QString error;
};

TEST_F(ProcessIdsTest, RenamesInEveryTableThatNamesAProcess) {
    EXPECT_EQ(modCommon::BuildProcessIdChanges(u"A"_s, u"B"_s, false).size(), 69);
    EXPECT_EQ(modCommon::BuildProcessIdChanges(u"A"_s, u"B"_s, true).size(), 29);
    const QList<NamingTable> tables = namingTables();
    const struct {
        QString former, now, alike;
    } cases[] = {{u"M_1"_s, u"O'N\\_"_s, u"MX1"_s},
                 {u"O'N\\%"_s, u"M1"_s, u"O'N\\\\"_s},
                 {u"A,B"_s, u"Ñ_1"_s, u"A"_s}};
    for (const auto &[former, now, alike] : cases) {
        const QStringList others{alike, former + u'0', u'0' + former};
        for (const NamingTable &table : tables) {
            database().run(u"DELETE FROM "_s + sqlTable(table.code));
            int number = 0;
            for (const QString &process : others + QStringList{former})
                insert(table, process, ++number);
        }
        ASSERT_TRUE(rename(former, now, error)) << error.toStdString();
        for (const NamingTable &table : tables)
            EXPECT_EQ(held(table), expected(table, others + QStringList{now})) << table.code.toStdString();
    }
}

TEST_F(ProcessIdsTest, NothingOfTheExamplePlantKeepsTheFormerId) {
    database().fillWithExamplePlant();
    database().run(u"REPLACE INTO z9conf VALUES ('CENTRAL','NotifyTUProcesse','IM02, IM01, PK01'),"
                   "('CENTRAL','ERPInterfaceDefPSR','IM01-0-P-20260101000000')"_s);
    const QString counts =
        u"SELECT (SELECT COUNT(*) FROM z9tspr WHERE MachDate LIKE '%1%'),(SELECT COUNT(*) FROM "
        "z9mtp2 WHERE Id LIKE '%1-%')"_s;
    const QString before = rows(counts.arg(u"IM01"_s));
    int last = 0, all = 0;
    // Typed as people do.
    ASSERT_TRUE(modCommon::RenameProcess(
        u"im01"_s, u"PRESS"_s,
        [&](int step, int of) {
            EXPECT_TRUE(step == last + 1 || step == 0);
            last = step;
            all = of;
        },
        error))
        << error.toStdString();
    EXPECT_EQ(last, all);
    EXPECT_EQ(
        rows(u"SELECT Val FROM z9conf WHERE Var IN ('NotifyTUProcesse','ERPInterfaceDefPSR') ORDER BY Var"_s),
        u"PRESS-0-P-20260101000000 IM02,PRESS,PK01"_s);
    EXPECT_EQ(rows(counts.arg(u"PRESS"_s)), before);
    EXPECT_EQ(columnsWith(u"IM01"_s), (QStringList{u"z9cauf.Id"_s, u"z9ctfi.Id_Field"_s})); // made of it once
    EXPECT_FALSE(rename(u"IM01"_s, u"OTHER"_s, error));
    EXPECT_EQ(error, u"Process id IM01 was not found."_s);
}

TEST_F(ProcessIdsTest, TerminalsWithCopiesHearOfIt) {
    database().run(u"INSERT INTO z9devi SET Id='T1',KI=1;INSERT INTO z9mach SET Id='M1'"_s);
    EXPECT_TRUE(rename(u"m1"_s, u"M2"_s, error) && rename(u"M2"_s, u"M3"_s, error)) << error.toStdString();
    using Ids = QHash<QString, QString>;
    EXPECT_EQ(formerIds::present(), (Ids{{u"M1"_s, u"M3"_s}, {u"M2"_s, u"M3"_s}}));
    EXPECT_TRUE(modCommon::CopyProcess(u"M3"_s, u"M1"_s, {}, error)) << error.toStdString();
    EXPECT_EQ(formerIds::present(), (Ids{{u"M2"_s, u"M3"_s}})); // the copy is another machine
    EXPECT_TRUE(modCentralWin::DeleteRows(u"M1"_s, error)) << error.toStdString();
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Subject ORDER BY Id) FROM z9msgs WHERE Id_Dest='CENTRAL'"_s),
              u"[PR],[PR],[PR]|0,[PR]"_s);
}

TEST_F(ProcessIdsTest, RefusesIdsThatWouldBreakKeysAndThoseInUse) {
    database().fillWithExamplePlant();
    const QString before = rows(u"CHECKSUM TABLE z9mach,z9macs,z9mtp2,z9tspr,z9cauf"_s);
    for (const QString &id :
         {u"A-1"_s, u"A|1"_s, u"A,1"_s, u"A\"1"_s, u"A 1"_s, u"É1"_s, u"A.1"_s, u"ABCDEFGHIJKLMNOPQRSTU"_s}) {
        EXPECT_FALSE(rename(u"IM01"_s, id, error));
        EXPECT_TRUE(error.startsWith(u"Process id "_s + id)) << error.toStdString();
        EXPECT_FALSE(modCommon::CopyProcess(u"IM01"_s, id, {}, error));
        EXPECT_TRUE(error.startsWith(u"Process id "_s + id)) << error.toStdString();
    }
    EXPECT_FALSE(rename(u"IM01"_s, u"IM02"_s, error));
    EXPECT_EQ(error, u"Process id IM02 is used already."_s);
    EXPECT_FALSE(modCommon::CopyProcess(u"IM01"_s, u"im02"_s, {}, error));
    EXPECT_EQ(error, u"Process id im02 is used already."_s);
    EXPECT_FALSE(modCommon::CopyProcess(u"IM99"_s, u"NEW"_s, {}, error));
    EXPECT_EQ(error, u"Process id IM99 was not found."_s);
    EXPECT_FALSE(modCommon::CopyProcess(u"IM01"_s, u"NEW"_s, u"NOWHERE"_s, error));
    EXPECT_EQ(error, u"Area id NOWHERE was not found."_s);
    EXPECT_EQ(rows(u"CHECKSUM TABLE z9mach,z9macs,z9mtp2,z9tspr,z9cauf"_s), before);
}

TEST_F(ProcessIdsTest, CopiesTheWholeConfigurationAndNothingRecorded) {
    database().fillWithExamplePlant();
    database().run(
        u"INSERT INTO z9meas (Id,Id_Mach,`Desc`) VALUES ('P-G-M-20250101000000','IM01','2,5'),"
        "('P-G-M-20260101000000','IM01','1, 2 or 3'),('P-G-N-20260101000000','IM01','');"
        "INSERT INTO z9caut SET Id='IM01-T';INSERT INTO z9capr VALUES ('IM01-T','P');"
        "INSERT INTO z9caue SET Id_Task='IM01-T',DateMach='20260101IM01';"
        "INSERT INTO z9cauf SET Id='F',Id2='IM01-T';INSERT INTO z9prof SET Id='G',Id2='IM01';"
        "INSERT INTO z9copi VALUES ('YY','IM02,IM01'),('ZZ','IM02');"
        "UPDATE z9lima SET IsRepresent=1 WHERE Id_Mach='IM01';UPDATE z9line SET Alg='' WHERE Id='ASSY';"
        "INSERT INTO z9moni (Id_Mach,Topic,Item) VALUES "
        "('IM01','T','A'),('IM01','IM01','B'),('IM01','T','C');"
        "INSERT INTO z9visi (Id_Moni,DriverIP) SELECT Id,Item FROM z9moni WHERE Item IN ('A','B','C');"
        "INSERT INTO z9viar (Id_Moni,Id) SELECT Id,Item FROM z9moni WHERE Item IN ('B','C')"_s);
    const QString copy = u"O\\N_1"_s;
    ASSERT_TRUE(modCommon::CopyProcess(u"im01"_s, copy, u"assy"_s, error)) << error.toStdString();
    const auto ofSource = modCommon::BuildProcessIdChanges(u"IM01"_s, {}, true);
    const auto ofCopy = modCommon::BuildProcessIdChanges(copy, {}, true);
    const auto count = [](const modCommon::ProcessIdChange &change) {
        return rows(u"SELECT COUNT(*) FROM "_s + sqlTable(change.table) + u" WHERE "_s + change.condition);
    };
    for (qsizetype i = 0; i < ofSource.size(); ++i) {
        if (ofSource[i].table != "LiMa"_L1)
            EXPECT_EQ(count(ofCopy[i]), count(ofSource[i])) << ofSource[i].table.toStdString();
    }
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tspr WHERE MachDate LIKE 'O%'"_s), u"0"_s);
    const QString id = sqlText(copy);
    EXPECT_EQ(
        rows(u"SELECT `Desc`=Id AND `Order`=(SELECT COUNT(*) FROM z9mach) FROM z9mach WHERE Id="_s + id),
        u"1"_s);
    EXPECT_EQ(rows(u"SELECT CONCAT(Id_Line,IsRepresent) FROM z9lima WHERE Id_Mach=%1 ORDER BY 1"_s.arg(id)),
              u"ASSY0 MOULD0"_s);
    EXPECT_EQ(rows(u"SELECT Alg FROM z9line WHERE Id='ASSY'"_s), u"\"O\\N_1\""_s);
    EXPECT_EQ(rows(u"SELECT Id_Process FROM z9copi WHERE Id IN ('YY','ZZ') ORDER BY Id"_s),
              u"IM02,IM01,O\\N_1 IM02"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9capr WHERE Id_Caut='O\\\\N_1-T'"_s), u"1"_s);
    EXPECT_EQ(rows(u"SELECT Id_Task FROM z9caue WHERE DateMach='20260101O\\\\N_1'"_s), u"O\\N_1-T"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9prof WHERE Id2=%1 AND Id<>'G'"_s.arg(id)), u"1"_s);
    EXPECT_EQ(
        rows(u"SELECT CONCAT(m.Item,v.DriverIP,COALESCE(a.Id,'')) FROM z9moni m JOIN z9visi v ON "
             "v.Id_Moni=m.Id LEFT JOIN z9viar a ON a.Id_Moni=m.Id WHERE m.Id_Mach=%1 ORDER BY 1"_s.arg(id)),
        u"AA BBB CCC"_s);
    // The versions of a measure keep their order.
    EXPECT_EQ(
        rows(u"SELECT CONCAT(LEFT(Id,5),`Desc`) FROM z9meas WHERE Id_Mach=%1 AND Id LIKE 'P-G%' ORDER BY Id"_s
                 .arg(id)),
        u"P-G-M2.5 P-G-M1, 2 or 3 P-G-N"_s);
    // Another one in the same second
    EXPECT_TRUE(modCommon::CopyProcess(u"IM01"_s, u"THIRD"_s, {}, error)) << error.toStdString();
}

TEST_F(ProcessIdsTest, DeletesAProcessAndLeavesNoTraceInOthers) {
    database().fillWithExamplePlant();
    database().run(u"UPDATE z9line SET Alg='\"IM02\"+\"IM01\"+\"IM03\"' WHERE Id='MOULD';"
                   "UPDATE z9line SET Alg='(\"IM01\"*2+\"IM02\")/3' WHERE Id='ASSY';"
                   "UPDATE z9mach SET MachNext='IM02,IM01' WHERE Id='DB01';"
                   "INSERT INTO z9conf (Id_Devi,Var) VALUES ('BEGUN INSPECTIONS','IM01-T');"
                   "INSERT INTO z9viar (Id,Id_Moni) SELECT 'V',MIN(Id) FROM z9moni WHERE Id_Mach='IM01'"_s);
    const QString others = rows(u"SELECT COUNT(*) FROM z9tspr WHERE MachDate NOT LIKE 'IM01%'"_s);
    ASSERT_TRUE(modCentralWin::DeleteRows(u"IM01"_s, error)) << error.toStdString();
    EXPECT_EQ(columnsWith(u"IM01"_s), QStringList{u"z9caut_a.Id"_s}); // what people have done
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9tspr"_s), others);
    EXPECT_EQ(rows(u"SELECT Alg FROM z9line WHERE Id IN ('MOULD','ASSY') ORDER BY Id"_s),
              u"(0*2+\"IM02\")/3 \"IM02\"+\"IM03\""_s);
    EXPECT_EQ(rows(u"SELECT MachNext FROM z9mach WHERE Id='DB01'"_s), u"IM02"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9viar WHERE Id='V'"_s), u"0"_s);
    EXPECT_FALSE(modCentralWin::DeleteRows(u"IM01"_s, error));
    EXPECT_EQ(error, u"Process id IM01 was not found."_s);
}
