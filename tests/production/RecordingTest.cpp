// Quantities are recorded, corrected, moved and deleted, and all sums follow.
#include "tests/production/ProductionTest.h"

using namespace Qt::StringLiterals;

class RecordingTest : public ProductionTest {
protected:
    RecordingTest() {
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
    ui::FlexGrid &grid() const { return control<ui::FlexGrid>(u"mshProducts"_s); }
    QString cells(int row, const QList<int> &columns) const {
        QStringList texts;
        for (const int column : columns)
            texts << grid().cellText(row, column);
        return texts.join(u' ');
    }
    int lastRow() const { return grid().rows() - 1; }
    double made(const QString &order) const {
        return rows(u"SELECT QT FROM z9sche WHERE OrderId='%1'"_s.arg(order)).toDouble();
    }
    static QString ownRecords() {
        return rows(u"SELECT PN,Id_Prod,QA,QT FROM z9tspr WHERE Id_Author='SHORVAT'"_s);
    }

    QString orderId;
};

TEST_F(RecordingTest, FivePiecesCountOnce) {
    const double before = made(orderId);
    const int rowsBefore = grid().rows();
    willType({u"5"_s});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(asked, QStringList(u"Pieces (pcs):"_s));
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(ownRecords(), orderId + u"\tBOX100\t5\t5"_s);
    EXPECT_EQ(made(orderId), before + 5);
    EXPECT_EQ(grid().rows(), rowsBefore + 1);
    EXPECT_EQ(cells(lastRow(), {2, 3, 4, 22}), orderId + u" 5 BOX100 1"_s);
    EXPECT_TRUE(window.EntryWasEntered());

    // Who leaves the keypad records nothing.
    willType({});
    press(u"cmdIns1Prod"_s);
    EXPECT_EQ(grid().rows(), rowsBefore + 1);
    EXPECT_TRUE(window.EntryWasCancelled());
}

TEST_F(RecordingTest, MistakesAreMended) {
    const QString other =
        rows(u"SELECT OrderId FROM z9sche WHERE MachDate LIKE 'PK01%' AND Started<>'' AND OrderId<>'%1' "
             "ORDER BY Started DESC LIMIT 1"_s.arg(orderId));
    const double before = made(orderId);
    const double beforeOther = made(other);
    willType({u"50"_s});
    press(u"cmdIns1Prod"_s);
    press(u"cmdEditProd"_s);

    enter(u"txtQ"_s, u"5"_s, 0);
    press(u"cmdModify"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(ownRecords(), orderId + u"\tBOX100\t5\t5"_s);
    EXPECT_EQ(made(orderId), before + 5);
    EXPECT_EQ(cells(lastRow(), {3, 7, 14}), u"5 5 SHORVAT"_s);

    enter(u"txtPN"_s, other);
    press(u"cmdModify"_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(made(orderId), before);
    EXPECT_EQ(made(other), beforeOther + 5);

    press(u"cmdDelete"_s);
    EXPECT_EQ(told.size(), 1); // the question
    EXPECT_EQ(ownRecords(), u""_s);
    EXPECT_EQ(made(other), beforeOther);
}
