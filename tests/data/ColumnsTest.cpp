// Inserts carry values by position: every record class must have the columns of its table, in their order and
// with types that hold them.
#include <QFile>
#include <gtest/gtest.h>

#include "recordClasses.h" // made from the headers
#include "tests/support/projectFile.h"

using namespace Qt::StringLiterals;

namespace {

// "name type" of each column by table.
const QHash<QString, QStringList> &schema() {
    // The file is read at the first call and kept for the tests of all the record classes.
    static const QHash<QString, QStringList> tables = [] {
        QHash<QString, QStringList> read;
        QFile file(projectFile(u"schema/tables.tsv"_s));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        while (!file.atEnd()) {
            const QStringList fields = QString::fromUtf8(file.readLine()).split(u'\t');
            // Cuts the length off, so "varchar(20)" becomes "varchar", and keeps the columns in
            // the order of the file, which the comparison relies on.
            read[fields.value(0)] << fields.value(1) + u' ' + fields.value(2).section(u'(', 0, 0);
        }
        return read;
    }();
    return tables;
}

// Names the column types a member may stand for. An unsigned int column needs eight bytes here, as
// its values reach 4294967295 and a signed member of four bytes ends at 2147483647.
template <typename Member>
QStringList fittingTypes() {
    // Texts and floating-point numbers are sorted out before the sizes, because a double has eight
    // bytes too.
    if constexpr (std::is_same_v<Member, QString>)
        return {u"varchar"_s, u"char"_s, u"text"_s, u"mediumtext"_s, u"longtext"_s};
    else if constexpr (std::is_floating_point_v<Member>)
        return {u"double"_s};
    else if constexpr (sizeof(Member) == 8)
        return {u"bigint"_s, u"int unsigned"_s};
    else if constexpr (sizeof(Member) == 4)
        return {u"int"_s};
    else if constexpr (sizeof(Member) == 2)
        return {u"smallint"_s};
    else
        return {u"tinyint unsigned"_s};
}

template <typename T>
class ColumnsTest : public testing::Test {};

// Makes one run of the test for each class in the generated list, so a new record class is checked
// without a change here.
TYPED_TEST_SUITE(ColumnsTest, Records);

TYPED_TEST(ColumnsTest, AreThoseOfTheTable) {
    const QStringList expected = schema().value(QLatin1String(TypeParam::table));
    QStringList names;
    for (const QString &column : expected)
        names << column.section(u' ', 0, 0);
    // Stops here on a difference, because the loop below takes the types by position and could run
    // past the end. A table that the schema lacks gives an empty list and fails here as well.
    ASSERT_EQ(record::columnNames<TypeParam>().join(u' ').toStdString(), names.join(u' ').toStdString());

    int next = 0;
    record::forEachColumn<TypeParam>([&](const auto &column) {
        using Member = typename std::decay_t<decltype(column)>::Type;
        // Takes all that follows the name, since a type such as "tinyint unsigned" has a blank
        // itself.
        const QString type = expected[next++].section(u' ', 1);
        EXPECT_TRUE(fittingTypes<Member>().contains(type)) << column.name << " is " << type.toStdString();
    });
}

} // namespace
