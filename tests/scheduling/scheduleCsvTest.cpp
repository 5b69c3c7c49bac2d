/*
 * Checks that order lists survive the way to a CSV file and back, and that foreign spreadsheet
 * files are understood. Reading turns each record into one row of cells parted by tabs; writing
 * turns such rows into quoted fields parted by semicolons, below a line of headings. The tests use
 * real files in a temporary folder, because encoding and file errors are part of what is checked.
 */
#include "scheduling/scheduleCsv.h"
#include "data/order/sche.h"
#include "tests/support/Texts.h"

#include <QFile>
#include <QTemporaryDir>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

class ScheduleCsvTest : public testing::Test {
protected:
    // Writes the bytes unchanged and closes the file before it is read, so that nothing is left in
    // a buffer. An empty file has to be reported as a failure, which is what the call with {}
    // below relies on.
    QStringList read(const QByteArray &content) const {
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) == content.size());
        file.close();
        QStringList rows;
        EXPECT_EQ(modGUI_Uti::ReadCsvFile(path, rows), !content.isEmpty());
        return rows;
    }
    QTemporaryDir folder;
    const QString path = folder.filePath(u"orders.csv"_s);
};

TEST_F(ScheduleCsvTest, ReadsFieldsAsSpreadsheetsWriteThem) {
    // Pairs of file content and expected cells. A tab within a field becomes a space, since it
    // would otherwise start a new cell, while a line break within quotes stays part of its cell.
    // Commas part fields only where no semicolon does. Both spellings of the last word, UTF-8 and
    // one byte for the umlaut, have to give the same text.
    const std::pair<const char *, const char *> cases[] = {
        {"=\"A\";\"B\"\"x\"\"\";;\"\";5", "A\tB\"x\"\t\t\t5"},
        {"A,\"12,5\",x", "A\t12,5\tx"},
        {"\"one; two\";3", "one; two\t3"},
        {"5\" pipe;\"open", "5 pipe\topen"},
        {"\"two\r\nlines\";x", "two\r\nlines\tx"},
        {"\"tab\there\"", "tab here"},
        {";", "\t"},
        {"Geh\xC3\xA4use;1", "Geh\xC3\xA4use\t1"}, // without the mark, and in the old code page
        {"Geh\xE4use;1", "Geh\xC3\xA4use\t1"},
    };
    for (const auto &[line, row] : cases)
        EXPECT_EQ(read(line).join(u"|"_s).toStdString(), row) << line;
    // The line break at the end must not add an empty third row.
    EXPECT_EQ(read("a;b\r\nc;d\n").join(u"|"_s).toStdString(), "a\tb|c\td");
    read({});
}

TEST_F(ScheduleCsvTest, WritesWhatItCanReadAgain) {
    useTexts();
    QStringList cells(sche::ColumnCount);
    cells[sche::ColLink] = u"left out"_s;
    cells[sche::ColOrderId] = u"0045-10"_s;
    cells[sche::ColComment] = u"Mould \"F\"; new"_s;
    cells[sche::ColTarget] = u"17,5"_s;
    cells[sche::ColLinkTypes] = u"1,0"_s;
    // The first name fits a Western one-byte code page, the second does not, so the file needs an
    // encoding that holds both.
    for (const QString &product : {u"Gehäuse"_s, u"泵壳"_s}) {
        cells[sche::ColProdDesc] = product;
        const QStringList lines = modGUI_Uti::ScheduleRowsToCsv({cells.join(u'\t')});
        ASSERT_EQ(lines.size(), 2);
        EXPECT_TRUE(lines[0].startsWith(u"\"Area\";"_s)) << lines[0].toStdString();
        // Some spreadsheets part fields at commas, too.
        EXPECT_TRUE(lines[1].contains(u";\"17,5\";"_s) && lines[1].endsWith(u";\"1,0\""_s));
        EXPECT_TRUE(modGUI_Uti::WriteLinesToFile(path, lines));
        QStringList rows;
        EXPECT_TRUE(modGUI_Uti::ReadCsvFile(path, rows));
        // The link column is not written, so every cell read back stands one place too far left.
        // The tab in front restores the numbering of the columns.
        const QStringList read = u"\t"_s.append(rows.value(1)).split(u'\t');
        for (const int column : {sche::ColOrderId, sche::ColComment, sche::ColTarget, sche::ColProdDesc})
            EXPECT_EQ(read.value(column), cells[column]);
    }
    QString error;
    // The folder "missing" does not exist, so the file cannot be created.
    EXPECT_FALSE(modGUI_Uti::WriteLinesToFile(folder.filePath(u"missing/orders.csv"_s), {}, &error));
    EXPECT_FALSE(error.isEmpty());
    error.clear();
    QStringList rows;
    // A folder in place of a file cannot be read as one. The error was cleared before, so that the
    // text of the failed writing cannot pass for this one.
    EXPECT_FALSE(modGUI_Uti::ReadCsvFile(folder.path(), rows, &error));
    EXPECT_FALSE(error.isEmpty());
}
