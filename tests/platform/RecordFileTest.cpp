/*
 * Exercises the record files and the path helpers on real files in a temporary folder. Records go
 * in as text, are converted to the column types and are read back through a current position that
 * first(), next(), find() and remove() move. Changes can be grouped with begin() and rollBack(),
 * or spread over several files with appendTogether(). The file is closed and opened again, or read
 * raw, where a check is about what reached the disk.
 */
#include "platform/paths.h"
#include "platform/recordstore.h"
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

class RecordFileTest : public testing::Test {
protected:
    QString path(const QString &name = u"Z9Test.pdb"_s) const { return m_folder.filePath(name); }

    // Walks in sort order and leaves the file at its end, so a caller needs find() or first()
    // before it reads or changes a record again.
    static QStringList texts(RecordFile &file, int column = 0) {
        QStringList list;
        for (file.first(); !file.atEnd(); file.next())
            list << file.text(column);
        return list;
    }

    QTemporaryDir m_folder;
};

TEST_F(RecordFileTest, KeepsTypesOrderAndHeaderThroughChanges) {
    RecordFile file;
    ASSERT_TRUE(file.create(path(), u"Id String, Order Integer, Speed Single, Until Date"_s))
        << qPrintable(file.error());
    ASSERT_TRUE(file.append({u"007"_s, u"2"_s, u"0,1"_s, u"20240101000000"_s}));
    // Columns left out at the end get defaults; the Speed of such a record later reads as "0".
    ASSERT_TRUE(file.append({u"b"_s, u"1"_s}));
    EXPECT_FALSE(file.append({u"c"_s, u"many"_s})) << "a text is no number";
    EXPECT_EQ(texts(file), QStringList({u"007"_s, u"b"_s})) << "without a sort order, as added";
    ASSERT_TRUE(file.setSortOrder({u"Order"_s}));
    ASSERT_TRUE(file.append({u"a"_s, u"1"_s}));
    file.close();

    ASSERT_TRUE(file.open(path(u"z9TEST.PDB"_s), RecordFile::ReadWrite)) << "in any letter case";
    // The sort order survives closing. Orders are 1, 1 and 2, and the two equal ones keep the
    // order in which they were added.
    EXPECT_EQ(texts(file), QStringList({u"b"_s, u"a"_s, u"007"_s}));
    ASSERT_TRUE(file.find(file.columnIndex(u"ID"), u"007"_s));
    // Written as "0,1" and read as "0.1": a comma is accepted on the way in, a point comes out.
    EXPECT_EQ(file.text(u"speed"), u"0.1"_s);
    ASSERT_TRUE(file.update({{u"Speed"_s, u"2.5"_s}}));
    // Column 1 is Order, and two records hold 1. The first in sort order is "b", so removing it
    // leaves the position on "a".
    ASSERT_TRUE(file.find(1, u"1"_s));
    ASSERT_TRUE(file.remove());
    EXPECT_EQ(file.text(0), u"a"_s) << "stands on the next one";
    EXPECT_EQ(texts(file, 2), QStringList({u"0"_s, u"2.5"_s}));
    file.close();

    QFile raw(path());
    ASSERT_TRUE(raw.open(QIODevice::ReadOnly));
    // Bytes 60 to 67 of the header must hold this marker.
    EXPECT_EQ(raw.read(68).mid(60), QByteArray("DATADTpo"));
    EXPECT_EQ(raw.permissions() & (QFile::ReadGroup | QFile::ReadOther), 0) << "options hold a password";
}

TEST_F(RecordFileTest, HitsTheRowsThatTheSharedDatabaseWouldHit) {
    RecordFile file;
    ASSERT_TRUE(file.create(path(), u"Id String, Qty Double"_s));
    for (const auto &[id, quantity] : {std::pair{u"M1-20240101000000"_s, u"9"_s},
                                       {u"M1-20240201000000"_s, u"10"_s},
                                       {u"M10-20240301000000"_s, u"11"_s}})
        ASSERT_TRUE(file.append({id, quantity}));
    struct Case {
        RecordFile::Condition condition;
        int hits;
    };
    // Compared as text, "9" would also be at least "10" and the first case would hit 3 rows. (RG)
    // and (RL) both count the row that equals the value, which makes 2 hits each. A plain prefix
    // test for "m1" would also hit the M10 row. An unknown column or operation gives -1, distinct
    // from 0 for no match, and never reaches the rows.
    for (const auto &[condition, hits] : std::vector<Case>{
             {{u"Qty"_s, u">="_s, u"10"_s}, 2}, // as numbers
             {{u"Id"_s, u"(RG)"_s, u"20240201000000"_s}, 2},
             {{u"Id"_s, u"(RL)"_s, u"20240201000000"_s}, 2},
             {{u"Id"_s, u"(S1)"_s, u"m1"_s}, 2},
             {{u"Id"_s, u"(R8)"_s, u"101000000"_s}, 2},
             {{u"Id"_s, u"="_s, u"M1"_s}, 0},
             {{u"Name"_s, u"="_s, u"M1"_s}, -1},
             {{u"Id"_s, u" OR 1="_s, u"1"_s}, -1},
         }) {
        // Rolling back after each case restores the three rows, so the counts do not depend on the
        // order of the cases.
        ASSERT_TRUE(file.begin());
        EXPECT_EQ(file.removeWhere({condition}), hits) << qPrintable(condition.column + condition.operation);
        file.rollBack();
    }
    EXPECT_EQ(file.count(), 3);
}

TEST_F(RecordFileTest, SeveralFilesChangeTogetherOrNotAtAll) {
    // The apostrophe in one name would end a quoted name early if it were not escaped.
    for (const QString &name : {u"a"_s, u"b'b"_s, u"c"_s}) {
        RecordFile file;
        ASSERT_TRUE(file.create(path(name), name == u"c"_s ? u"Number Long"_s : u"Id String"_s));
    }
    QString error;
    EXPECT_TRUE(RecordFile::appendTogether(
        {{path(u"a"_s), {{u"1"_s}, {u"2"_s}}}, {path(u"b'b"_s), {{u"3"_s}}}}, &error))
        << qPrintable(error);
    // The record for "a" is valid by itself, but the text for the Long column in "c" fails, so
    // neither may stay.
    EXPECT_FALSE(
        RecordFile::appendTogether({{path(u"a"_s), {{u"4"_s}}}, {path(u"c"_s), {{u"no number"_s}}}}, &error));
    EXPECT_FALSE(
        RecordFile::appendTogether({{path(u"a"_s), {{u"4"_s}}}, {path(u"missing"_s), {{u"5"_s}}}}, &error));
    EXPECT_FALSE(error.isEmpty());
    // A missing file is an error and must not be created on the way.
    EXPECT_FALSE(QFile::exists(path(u"missing"_s)));
    RecordFile file;
    ASSERT_TRUE(file.open(path(u"a"_s), RecordFile::Read));
    // Just "1" and "2" from the first call; a leftover "4" would raise the count.
    EXPECT_EQ(file.count(), 2);
}

TEST_F(RecordFileTest, TellsDamageFromAbsence) {
    RecordFile file;
    EXPECT_FALSE(file.open(path(), RecordFile::Read));
    // A file that is not there cannot be opened either, but only unreadable content counts as
    // damage.
    EXPECT_FALSE(file.isDamaged());
    QFile raw(path());
    ASSERT_TRUE(raw.open(QIODevice::WriteOnly));
    raw.write(QByteArray(5000, 'x'));
    raw.close();
    EXPECT_FALSE(file.open(path(), RecordFile::Read));
    EXPECT_TRUE(file.isDamaged());
    ASSERT_TRUE(file.create(path(), u"Id String"_s)) << "a damaged file is replaced";
    EXPECT_TRUE(file.isStillThere());
    RecordFile::removeFile(path());
    // The object notices that its file was deleted behind its back.
    EXPECT_FALSE(file.isStillThere());
}

TEST(Paths, TurnsNamesIntoPathsWithCare) {
    QTemporaryDir folder;
    ASSERT_TRUE(QDir(folder.path()).mkpath(u"Resources/Videos"_s));
    QFile(folder.filePath(u"Resources/Videos/A.avi"_s)).open(QIODevice::WriteOnly);
    EXPECT_EQ(paths::toOpen(folder.path() + u"\\resources\\videos\\a.AVI"_s),
              folder.filePath(u"Resources/Videos/A.avi"_s));
    // Parts that exist take their spelling on disk, so RESOURCES becomes Resources; the last part
    // does not exist and stays as typed.
    EXPECT_EQ(paths::toOpen(folder.path() + u"\\RESOURCES\\new.avi"_s),
              folder.filePath(u"Resources/new.avi"_s));
    // Separators, drive colons, parent steps and blank names are refused, whereas accents, inner
    // blanks and dots are fine.
    for (const auto *bad : {"", "..", "a/../b", "a\\b", "c:x", " "})
        EXPECT_FALSE(paths::isSafeName(QString::fromLatin1(bad))) << bad;
    EXPECT_TRUE(paths::isSafeName(u"Línea 1.2"_s));
}
