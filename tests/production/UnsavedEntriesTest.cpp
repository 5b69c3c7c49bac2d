// What somebody has typed and not stored isn't left behind without a question.
#include "consumption/frmTimeCons.h"
#include "production/frmIO.h"
#include "production/frmTimeProduct.h"
#include "production/frmTimeSheet.h"
#include "tests/production/ProductionTest.h"

using namespace Qt::StringLiterals;

// tryLeaving() takes a window through three rounds: opened and closed untouched, changed and left
// by each of the ways with No as the answer, then closed after all and opened again. A test
// supplies the window, the entry, a text that differs from the stored one and the steps that open
// a record.
class UnsavedEntriesTest : public ProductionTest {
protected:
    UnsavedEntriesTest() {
        logOn(u"ADMIN"_s);
        clockwork::freezeAt(clockwork::localNow());
        clockwork::step(2000); // the plant's last record is of this second
    }
    static void press(const ui::Form &window, const QString &name) {
        emit hand::control<TarskButton>(window, name).clicked();
    }
    static ui::TextBox &box(const ui::Form &window, const QString &name, int index = -1) {
        return hand::control<ui::TextBox>(window, name, index);
    }
    // open: with entries for the last record.
    void tryLeaving(const ui::Form &window, ui::TextBox &entry, const QString &typed,
                    const std::function<void()> &open, const QStringList &ways) {
        // The first of the ways has to be the one that closes the window, since the untouched and
        // the final round use it alone.
        const QString &close = ways.first();
        const QStringList question(VarnekLan::GetMessageText(u"6"_s));
        open();
        const QString shown = entry.text();
        press(window, close);
        // Comparing through std::exchange also empties told, so the next check sees just the
        // messages that came after this one.
        EXPECT_EQ(std::exchange(told, {}), QStringList()) << "nobody has typed";
        EXPECT_FALSE(window.visible());

        open();
        EXPECT_EQ(entry.text(), shown);
        entry.setText(typed);
        for (const QString &way : ways) {
            // The No is supplied anew for each way, and it must leave both the entry and the typed
            // text as they were.
            answers = {VarnekLan::No};
            press(window, way);
            EXPECT_EQ(std::exchange(told, {}), question) << way.toStdString();
            EXPECT_TRUE(entry.visible());
            EXPECT_EQ(entry.text(), typed);
        }
        // No further No is supplied here, so the window is expected to go, and the typed text with
        // it.
        press(window, close);
        EXPECT_FALSE(window.visible());

        // The closing above may have asked again, and that must not count against the untouched
        // window below.
        told.clear();
        open();
        EXPECT_EQ(entry.text(), shown) << "it was given up";
        press(window, close);
        EXPECT_EQ(std::exchange(told, {}), QStringList());
    }
};

TEST_F(UnsavedEntriesTest, OfProductions) {
    frmTimeProduct window;
    window.load();
    const QString last =
        rows(u"SELECT Id FROM z9tspr WHERE MachDate LIKE 'PK01%' ORDER BY MachDate DESC LIMIT 1"_s);
    auto &quantity = box(window, u"txtQ"_s, 0);
    const auto open = [&] {
        ASSERT_TRUE(window.ShowIn(last, nullptr));
        press(window, u"cmdEditProd"_s);
    };
    const QString unlikeAny = u"4001"_s; // the example has made as much as fits until now
    // cmdEditProd opens the entries and also puts them away, so it has to ask just as cmdClose
    // does.
    tryLeaving(window, quantity, unlikeAny, open, {u"cmdClose"_s, u"cmdEditProd"_s});
    open();
    quantity.setText(u"1"_s);
    press(window, u"cmdModify"_s);
    clockwork::step(2000);
    quantity.setText(u"2"_s);
    // The clock has moved on since the change was stored, so the insertion doesn't fall on the
    // same moment.
    press(window, u"cmdInsert"_s);
    told.clear();
    press(window, u"cmdClose"_s);
    EXPECT_EQ(told, QStringList()) << "all is stored";

    // What the large buttons have left in the entries was no typing.
    ASSERT_TRUE(window.ShowIt({.machine = u"PK01"_s, .refresh = true}));
    willType({});
    press(window, u"cmdIns1Scra"_s);
    choose(rows(u"SELECT Desc_en FROM z9prod WHERE Id='SCRAP'"_s));
    watch.stop();
    the<frmSelect>().hide();
    window.showModeless();
    press(window, u"cmdEditProd"_s);
    press(window, u"cmdClose"_s);
    EXPECT_EQ(told, QStringList());
}

TEST_F(UnsavedEntriesTest, OfStates) {
    frmTimeSheet window;
    window.load();
    // An open state has no end to show, so the last one with an EndTime is taken.
    const QString last = rows(u"SELECT Id FROM z9tstu WHERE MachDate LIKE 'PK01%' AND EndTime<>'' ORDER BY "
                              "MachDate DESC LIMIT 1"_s);
    tryLeaving(window, box(window, u"txtEndTime"_s), u"00:00:01"_s,
               [&] {
                   ASSERT_TRUE(window.ShowIn(last, nullptr));
                   press(window, u"cmdEditTU"_s);
               },
               {u"cmdClose"_s, u"cmdEditTU"_s});
}

TEST_F(UnsavedEntriesTest, OfConsumption) {
    frmTimeCons window;
    window.load();
    const QString last =
        rows(u"SELECT Id FROM z9tsco WHERE MachDate LIKE 'IM01%' ORDER BY MachDate DESC LIMIT 1"_s);
    tryLeaving(window, box(window, u"txtQtCons"_s), u"1234"_s,
               [&] {
                   ASSERT_TRUE(window.ShowIn(last, nullptr));
                   press(window, u"cmdEditC"_s);
               },
               {u"cmdClose"_s, u"cmdEditC"_s, u"cmdEditI"_s});
}

TEST_F(UnsavedEntriesTest, OfMaterials) {
    frmIO window;
    window.load();
    ui::Form caller;
    // A bare form is enough to return to; it just carries the name of the window that frmIO is
    // opened from.
    caller.setObjectName(u"frmTimeProduct"_s);
    // The row is split at its tabs and used by position below: 0 is Id, 1 MachDate, 2 PN and 3
    // Id_Prod.
    const QStringList record =
        rows(u"SELECT Id,MachDate,PN,Id_Prod FROM z9tspr WHERE MachDate LIKE 'IM03%' AND "
             "Id_Prod='HOUS150' ORDER BY MachDate DESC LIMIT 1"_s)
            .split(u'\t');
    tryLeaving(window, box(window, u"txtQT"_s), u"1234"_s,
               [&] {
                   window.ShowIt({.product = record.value(3),
                                  .owner = record.value(0),
                                  .orderId = record.value(2),
                                  .machDate = record.value(1),
                                  .edit = true,
                                  .returnTo = &caller});
                   hand::key(window, Qt::Key_Up);
               },
               {u"cmdAccept"_s});
}
