// The window in which people record quantities, open for a packing line.
#pragma once
#include "production/frmTimeProduct.h"
#include "tests/production/ProductionTest.h"

using namespace Qt::StringLiterals;

// Opens the production window at PK01 before each test and offers short ways to type, press
// buttons and read the grid. Controls are found by name, so a test works the window as an operator
// does, and what was stored is read back with SQL through rows. A test that needs another machine
// or shift calls ShowIt again on the same window.
class RecordingTest : public ProductionTest {
protected:
    static constexpr qint64 exceeds = 1 << 10, supervisor = 1 << 11; // Pers.Roles

    RecordingTest() {
        // A constructor cannot use ASSERT_TRUE, which contains a return, so a window that fails to
        // open is only reported and the test body still runs.
        window.load();
        EXPECT_TRUE(window.ShowIt({.machine = u"PK01"_s}));
        orderId = rows(u"SELECT PN FROM z9macs WHERE Id='PK01'"_s);
    }
    template <typename T = TarskButton>
    T &control(const QString &name, int index = -1) const {
        return hand::control<T>(window, name, index);
    }
    void press(const QString &name) const { emit control(name).clicked(); }
    void enter(const QString &name, const QString &text, int index = -1) const {
        control<ui::TextBox>(name, index).setText(text);
    }
    void recordGood(const QStringList &quantities) {
        for (const QString &quantity : quantities) {
            // The answer is put ready before the press, because the click asks for the quantity
            // while it is being handled.
            willType({quantity});
            press(u"cmdIns1Prod"_s);
        }
    }
    // It works at PK01 since a minute ago, too.
    static void beginOther(const QString &orderId, const QString &product) {
        // One stamp, sixty seconds back, fills Started, Created and the part of MachDate after
        // PK01.
        rows(u"INSERT INTO z9sche (Id,MachDate,OrderId,Id_Prod,Target,Status,Started) VALUES "
             "('B','PK01%1','%2','%3',99,2,'%1');INSERT INTO z9scst (Id,Id2,Id_Mach,Status,Created) VALUES "
             "('B','B','PK01',2,'%1')"_s.arg(VarnekUtiCommon::StampAfter(VarnekUtiCommon::GetNowStamp(), -60),
                                             orderId, product));
    }
    ui::FlexGrid &grid() const { return control<ui::FlexGrid>(u"mshProducts"_s); }
    QString cells(int row, const QList<int> &columns) const {
        QStringList texts;
        for (const int column : columns)
            texts << grid().cellText(row, column);
        return texts.join(u' ');
    }
    int lastRow() const { return grid().rows() - 1; }
    double made(const QString &order) const {
        // An order with no row, or with several, gives 0, since the text is then no number.
        return rows(u"SELECT QT FROM z9sche WHERE OrderId='%1'"_s.arg(order)).toDouble();
    }
    static QString ownRecords() {
        return rows(u"SELECT PN,Id_Prod,QA,QT FROM z9tspr WHERE Id_Author='SHORVAT'"_s);
    }

    frmTimeProduct window;
    QString orderId;
};
