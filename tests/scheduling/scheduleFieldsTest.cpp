/*
 * Checks how the order list chooses its columns, where a new row is inserted, and when a machine
 * is asked for missing results. The first two work on rows and column texts built in the tests;
 * the last one depends on the database, on the time and on a screen. The fixture therefore stops
 * the clock and replaces the production screen with a counter, both of which are global and are
 * put back at the end.
 */
#include "scheduling/scheduleFields.h"
#include "app/screens.h"
#include "platform/clock.h"
#include "tests/data/order/OrderPlant.h"

using namespace Qt::StringLiterals;
using namespace modGUI_Uti;

namespace {

class ScheduleFieldsTest : public OrderPlant {
protected:
    ScheduleFieldsTest() {
        // All times in the tests are measured against this noon: a result from 11:00 is exactly
        // 3600 seconds old.
        clockwork::freezeAt(QDateTime(QDate(2024, 1, 5), QTime(12, 0), Qt::UTC));
        screens().showProduction = [this](const ShowRequest &, const auto &) {
            ++shown;
            return true;
        };
    }
    ~ScheduleFieldsTest() override {
        // The replaced handler refers to this fixture and would point to a destroyed object if it
        // stayed in place.
        screens() = {};
        clockwork::unfreeze();
    }
    int shown = 0;
    ShownMessages messages;
};

} // namespace

TEST_F(ScheduleFieldsTest, HideTheColumnsThatWereNotChosen) {
    const QStringList all = sche::GridColumns(true).split(u',');
    const QStringList none = ScheduleColumnsForFields(0).split(u',');
    ASSERT_EQ(none.size(), all.size());
    EXPECT_EQ(none[0], all[0]);
    // A hidden column keeps the last two characters of its entry and gets a 0 in place of what
    // stood before them. The first column is left out of the loop because it stays as it is even
    // when nothing is chosen.
    for (int i = 1; i < none.size(); ++i)
        EXPECT_EQ(none[i], u'0' + all[i].right(2));
    // Bit 4 stands for the order number: that column keeps its full entry, while the quantity
    // stays hidden.
    const QStringList one = ScheduleColumnsForFields(1 << 4).split(u',');
    EXPECT_EQ(one[sche::ColOrderId], all[sche::ColOrderId]);
    EXPECT_EQ(one[sche::ColQt], none[sche::ColQt]);
}

TEST_F(ScheduleFieldsTest, RowsKeepTheOrderOfTheGrid) {
    const auto row = [](const QString &id, const QString &orderId) {
        sche::Row row;
        row.order.Id = id;
        row.order.OrderId = orderId;
        return row;
    };
    const QList<sche::Row> rows{row(u"O1"_s, u"A-10"_s), row(u"O3"_s, u"C-10"_s)};
    // B-10 belongs between A-10 and C-10, hence 1, or 2 when the end is asked for. An id that is
    // already listed gives -1 and one message instead of a second row.
    const auto place = [&](const QString &id, bool atEnd) {
        return ScheduleGridInsertRow(false, rows, row(id, u"B-10"_s), sche::ColOrderId, atEnd);
    };
    EXPECT_EQ(place(u"O2"_s, false), 1);
    EXPECT_EQ(place(u"O2"_s, true), 2);
    EXPECT_EQ(place(u"O3"_s, false), -1);
    EXPECT_EQ(messages.texts.size(), 1);
}

// As the next search will have them: dates by time, numbers by size, and what has nothing there at the end.
TEST_F(ScheduleFieldsTest, NewOrdersStandWhereTheListWillHaveThem) {
    // Sets the given member in every row, takes the last row out again as the new one and asks for
    // its place. The id "new" keeps it from being taken for one of the others, which have none.
    const auto placeOf = [](int column, auto member, const auto &value, const auto &others) {
        QList<sche::Row> rows;
        const auto add = [&](const auto &one) {
            rows << sche::Row();
            rows.last().order.*member = one;
        };
        for (const auto &other : others)
            add(other);
        add(value);
        sche::Row row = rows.takeLast();
        row.order.Id = u"new"_s;
        return ScheduleGridInsertRow(false, rows, row, column, false);
    };
    using Texts = QStringList;
    // An empty value goes behind the empty one that is there, and "03" behind "02" but before the
    // empty one. 0.0004 and 0.0003 must not be rounded to the same number, and 15 January lies
    // between 31 December and 1 February although the years differ.
    EXPECT_EQ(placeOf(sche::ColWBS, &sche::WBS, QString(), Texts{u"01"_s, {}}), 2);
    EXPECT_EQ(placeOf(sche::ColWBS, &sche::WBS, u"03"_s, Texts{u"01"_s, u"02"_s, {}}), 2);
    EXPECT_EQ(placeOf(sche::ColTarget, &sche::Target, 0.0004, QList<double>{0.0003, 100}), 1);
    EXPECT_EQ(placeOf(sche::ColPlanned, &sche::MachDate, u"M120240115080000"_s,
                      Texts{u"M120231231080000"_s, u"M120240201080000"_s}),
              1);
}

TEST_F(ScheduleFieldsTest, MachinesOweResultsAfterTheirLongestCycle) {
    database().run(u"UPDATE z9mach SET MaxCycleT=3600;INSERT INTO z9tspr (Id,MachDate,Id_Prod,PN) VALUES "
                   "('R1','M120240105110000','P1','A-10')"_s);
    EXPECT_TRUE(ScheduleNeedsResults(nullptr, u"M1"_s));
    EXPECT_FALSE(ScheduleNeedsResults(nullptr, u"M10"_s)); // makes nothing
    // Begun at 11:00:01, the order has run for 3599 seconds, one less than the longest cycle.
    // Moved to 11:00:00 it reaches 3600 and results are due; with a cycle of 3601 they are not.
    add(u"O1"_s, u"M120240105080000"_s, u"A-10"_s, Scst::Working, u"20240105110001"_s);
    EXPECT_FALSE(ScheduleNeedsResults(nullptr, u"M1"_s)); // the order has just begun
    database().run(u"UPDATE z9sche SET Started='20240105110000'"_s);
    EXPECT_TRUE(ScheduleNeedsResults(nullptr, u"M1"_s));
    database().run(u"UPDATE z9mach SET MaxCycleT=3601"_s);
    EXPECT_FALSE(ScheduleNeedsResults(nullptr, u"M1"_s));
    // Some were just recorded, which the central station hasn't heard of.
    database().run(u"UPDATE z9mach SET MaxCycleT=3600;REPLACE INTO z9macs (Id,Id_Prod,LastResultId,"
                   "LastResultWhen) VALUES ('M1','P1','R1','20240105110000');INSERT INTO z9tspr "
                   "(Id,MachDate,Id_Prod,PN,QT) VALUES ('R2','M120240105115900','P1','A-10',12)"_s);
    // R2 is one minute old, while z9macs still names R1 from 11:00 as the last result. The newer
    // record counts.
    EXPECT_FALSE(ScheduleNeedsResults(nullptr, u"M1"_s));
    // Two of the calls returned true, and the screen was opened for just those.
    EXPECT_EQ(shown, 2);
}
