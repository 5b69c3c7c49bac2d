/*
 * Counts the rows that the conditions built for machine ids and key beginnings select. The sample
 * ids are chosen so that a plain prefix or an unescaped pattern would pick up neighbours.
 */
#include "core/db/keyRange.h"

#include "core/db/EDB.h"
#include "tests/support/ScratchDatabase.h"

using namespace Qt::StringLiterals;

class KeyRangeTest : public DatabaseTest {};

// Ids that begin alike, hold wildcards, accents or quotes.
TEST_F(KeyRangeTest, KeepsIdsApart) {
    // MachDate is the machine's id followed by 14 digits of date and time. M1 and M10 thus begin
    // alike, and only the digits after them tell them apart.
    database().run(
        u"INSERT INTO z9tstu (Id,MachDate) VALUES ('1','M120240101000000'),('2','M1020240101000000'),"
        "('3','CAÑÓN20240101000000'),('4','O''M20240101000000'),('5','M120240102000000');"
        "INSERT INTO z9mtp1 (Id) VALUES ('K_1-A'),('KA1-A'),('K%-A'),('K!-A')"_s);
    const auto count = [](const QString &table, const QString &where) {
        return EdbRows({.table = table, .where = where}).count();
    };
    EXPECT_EQ(count(u"TSTU"_s, machineRange(u"M1"_s)), 2);
    // The end of a range is excluded: the row at 20240102000000 is left out here, but
    // machineUntil() below includes it.
    EXPECT_EQ(count(u"TSTU"_s, machineRange(u"M1"_s, u"20240101"_s, u"20240102000000"_s)), 1);
    EXPECT_EQ(count(u"TSTU"_s, machineUntil(u"M1"_s, u"20240102000000"_s)), 2);
    EXPECT_EQ(count(u"TSTU"_s, machineRange(u"CAÑÓN"_s)), 1);
    EXPECT_EQ(count(u"TSTU"_s, machineRange(u"O'M"_s)), 1);
    EXPECT_EQ(count(u"TSTU"_s, machineRange({})), 0);
    // The lower-case name must find CAÑÓN.
    QStringList many{u"M1"_s, u"cañón"_s, u"O'M"_s};
    // The list grows from 3 to 22 ids, and the added ones match nothing. The counts must therefore
    // not depend on its length.
    for (int i = 0; i < 20; ++i) {
        EXPECT_EQ(count(u"TSTU"_s, machineRanges(many, u"20240101000000"_s, u"20240102000000"_s)), 3);
        EXPECT_EQ(count(u"TSTU"_s, machineRanges(many, u"20240101000001"_s, u"20250101000000"_s)), 1);
        EXPECT_EQ(count(u"TSTU"_s, machineRanges(many, {}, {})), 4);
        many << u"X%"_s + QString::number(i);
    }
    for (const char *id : {"K_1-", "K%-", "K!-"})
        EXPECT_EQ(count(u"MTP1"_s, keyBegins(QString::fromLatin1(id))), 1) << id;
}
