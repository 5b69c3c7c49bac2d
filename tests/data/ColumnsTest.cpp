// Inserts carry values by position: every record class must have the columns of its table, in their order and
// with types that hold them.
#include "data/area/DeLi.h"
#include "data/area/DeMa.h"
#include "data/area/LiLi.h"
#include "data/area/LiMa.h"
#include "data/area/Line.h"
#include "data/area/PeMa.h"
#include "data/area/peli.h"
#include "data/fields/Comb.h"
#include "data/fields/Comv.h"
#include "data/fields/PrFi.h"
#include "data/fields/ProF.h"
#include "data/machine/Devi.h"
#include "data/machine/Mach.h"
#include "data/machine/Mapr.h"
#include "data/machine/Mtb2.h"
#include "data/machine/Mtp1.h"
#include "data/machine/Mtp2.h"
#include "data/machine/Oces.h"
#include "data/machine/TaDe.h"
#include "data/machine/Tiex.h"
#include "data/machine/Tius.h"
#include "data/order/Prod.h"
#include "data/order/Prpg.h"
#include "data/order/Prpr.h"
#include "data/order/RouteStep.h"
#include "data/order/Scsc.h"
#include "data/order/Scst.h"
#include "data/order/rout.h"
#include "data/order/sche.h"
#include "data/people/Pers.h"
#include "data/people/PersonnelFields.h"
#include "data/people/Shif.h"
#include "data/people/Team.h"
#include "data/people/Tepe.h"
#include "data/people/Tspe.h"
#include "data/people/Tste.h"
#include "data/record/Even.h"
#include "data/record/Regi.h"
#include "data/record/Tstu.h"
#include "data/record/Units.h"

#include <QFile>
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

// "name type" of each column by table.
const QHash<QString, QStringList> &schema() {
    static const QHash<QString, QStringList> tables = [] {
        QHash<QString, QStringList> read;
        QFile file(QStringLiteral(TARSK_SOURCE_DIR "/schema/tables.tsv"));
        EXPECT_TRUE(file.open(QIODevice::ReadOnly));
        while (!file.atEnd()) {
            const QStringList fields = QString::fromUtf8(file.readLine()).split(u'\t');
            read[fields.value(0)] << fields.value(1) + u' ' + fields.value(2).section(u'(', 0, 0);
        }
        return read;
    }();
    return tables;
}

template <typename Member>
QStringList fittingTypes() {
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

using Records =
    testing::Types<Comb, Comv, DeLi, DeMa, Devi, Even, GrLi, LiLi, LiMa, Line, Lins, Mach, Macs, Mapr, Mtb2,
                   Mtp1, Mtp2, Oces, OeeL, Oees, PeMa, PrFi, ProF, Pers, PersonnelFieldsAutoctrl,
                   PersonnelFieldsProducts, Prod, Prpg, Prpr, Regi, Rost, Rous, Scsc, Scst, Shif, TaDe, Team,
                   Tepe, Tiex, Tius, Tspe, Tste, Tstu, Units, peli, rout, sche>;
TYPED_TEST_SUITE(ColumnsTest, Records);

TYPED_TEST(ColumnsTest, AreThoseOfTheTable) {
    const QStringList expected = schema().value(QLatin1String(TypeParam::table));
    QStringList names;
    for (const QString &column : expected)
        names << column.section(u' ', 0, 0);
    ASSERT_EQ(record::columnNames<TypeParam>().join(u' ').toStdString(), names.join(u' ').toStdString());

    int next = 0;
    record::forEachColumn<TypeParam>([&](const auto &column) {
        using Member = typename std::decay_t<decltype(column)>::Type;
        const QString type = expected[next++].section(u' ', 1);
        EXPECT_TRUE(fittingTypes<Member>().contains(type)) << column.name << " is " << type.toStdString();
    });
}

} // namespace
