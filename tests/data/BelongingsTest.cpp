// What goes with a machine, a person or a standard, and moves along with another id.
#include "data/belongings.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;
using belongings::Of;

class BelongingsTest : public DatabaseTest {
protected:
    struct Row {
        QString table;
        QString column;
        QString value; // with @ for the id
        // Goes on with the SET list and therefore begins with a comma, for columns that need a
        // value of their own.
        QString others = {};
    };
    static void insert(const Row &row, const QString &id) {
        database().run(u"INSERT INTO %1 SET %2='%3'%4"_s.arg(
            row.table, row.column, QString(row.value).replace(u'@', id), row.others));
    }
    // Puts the sorted values on one line with single blanks between them, so two rows read as
    // "A10-KWH B1-KWH".
    static QString held(const Row &row) {
        return database().run(u"SELECT %1 FROM %2 ORDER BY 1"_s.arg(row.column, row.table)).simplified();
    }
};

TEST_F(BelongingsTest, GoAndMoveWithTheirRecord) {
    const std::pair<Of, QList<Row>> all[] = {
        {Of::Machine,
         {{u"z9pema"_s, u"Id_Mach"_s, u"@"_s},
          {u"z9comp"_s, u"Id"_s, u"@-KWH-20260101000000"_s},
          {u"z9com2"_s, u"Id"_s, u"@-0-P1-20260101000000-KWH-20260101000000"_s},
          {u"z9tiex"_s, u"DateMach"_s, u"20260101@"_s},
          {u"z9shie"_s, u"DateMach"_s, u"20260101@"_s}}},
        {Of::Person,
         {{u"z9peli"_s, u"Id_Pers"_s, u"@"_s},
          {u"z9cope"_s, u"Id"_s, u"@-KWH"_s},
          {u"z9tspf"_s, u"Id_Pers"_s, u"@"_s, u",Id=UUID()"_s}}},
        {Of::TimeUsage, {{u"z9tiex"_s, u"Id_TU"_s, u"@"_s}}},
        {Of::Standard, {{u"z9com2"_s, u"Id"_s, u"@-KWH-20260101000000"_s}}},
    };
    for (const auto &[kind, rows] : all) {
        for (const Row &row : rows) {
            // Some tables appear under more than one kind, so each starts empty.
            database().run(u"DELETE FROM "_s + row.table);
            // A1 is to move, A10 only begins like it and must stay, and B1 already has a row under
            // the new id.
            for (const QString &id : {u"A1"_s, u"A10"_s, u"B1"_s})
                insert(row, id);
        }
        // The row that B1 had gives way to the one from A1; otherwise three rows would remain.
        ASSERT_TRUE(belongings::move(kind, u"A1"_s, u"B1"_s)); // whose owner has gone
        // The first @ becomes A10 and the other B1, in the order of the sorted query: "@-KWH"
        // gives "A10-KWH B1-KWH".
        for (const Row &row : rows)
            EXPECT_EQ(held(row), QString(row.value + u' ' + row.value)
                                     .replace(row.value.indexOf(u'@'), 1, u"A10"_s)
                                     .replace(u'@', u"B1"_s))
                << row.table.toStdString();
        ASSERT_TRUE(belongings::remove(kind, u"B1"_s));
        for (const Row &row : rows)
            EXPECT_EQ(held(row), QString(row.value).replace(u'@', u"A10"_s)) << row.table.toStdString();
    }
}

TEST_F(BelongingsTest, NobodyElseReadsTheMessages) {
    database().run(u"INSERT INTO z9regi (Id,Destination,Id_Mach,Viewed) VALUES ('1','P1','M1',''),"
                   "('2','P1','M1','20260101000000');"
                   "INSERT INTO z9copi (Id,Id_Process) VALUES ('C','M10,M1,M2')"_s);
    ASSERT_TRUE(belongings::move(Of::Person, u"P1"_s, u"P2"_s));
    // The unread message goes along to P2, while the one already viewed stays with P1.
    EXPECT_EQ(database().run(u"SELECT Destination FROM z9regi ORDER BY Id"_s), u"P2\nP1\n"_s);
    ASSERT_TRUE(belongings::move(Of::Machine, u"M1"_s, u"M3"_s));
    // The ids are compared as whole entries of the list, so M10 is not touched when M1 changes.
    EXPECT_EQ(database().run(u"SELECT Id_Process FROM z9copi"_s), u"M10,M3,M2\n"_s);
    ASSERT_TRUE(belongings::remove(Of::Machine, u"M3"_s));
    // The comma goes with the id, so no empty entry is left.
    EXPECT_EQ(database().run(u"SELECT Id_Process FROM z9copi"_s), u"M10,M2\n"_s);
    // Message 1 was unread and followed the machine to M3; once that is removed, no unread message
    // may remain.
    EXPECT_EQ(database().run(u"SELECT COUNT(*) FROM z9regi WHERE Viewed=''"_s), u"0\n"_s);
}
