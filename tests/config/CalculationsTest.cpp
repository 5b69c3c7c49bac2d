/*
 * Operates the window for formulas and checks what it accepts, refuses and stores. Fields are
 * typed first, then cmdInsert or cmdModify takes them over into the grid, and only cmdAccept
 * writes the grid to z9calc. The tests step in between these stages: with wrong input, with
 * formulas that are in use, with changes by a second administrator, and with text that never
 * reached the grid.
 */
#include "config/frmConfCalc.h"
#include "tests/config/ConfigurationTest.h"

using namespace Qt::StringLiterals;

using CalculationsTest = ConfigurationTest;

TEST_F(CalculationsTest, FormulasAreTriedBeforeTheyAreListed) {
    frmConfCalc window;
    window.load();
    window.ShowIt();
    struct Case {
        const char *variables;
        const char *units;
        const char *formula;
        bool isRight;
    };
    int number = 0;
    for (const Case &c : {
             // The blank after the comma is accepted but not stored: the row read after cmdAccept
             // has "A,B".
             Case{"A, B", "kg,kg", "\"A\"/(\"A\"-\"B\")", true}, // divides by zero only here
             {"A,B", "kg", "\"A\"", false},
             {"A", "kg", "\"A\"=1", false},
             {"A", "kg", "(\"A\"", false},
             {"A", "kg", "A", false}, // without its quotes
             {"A", "k|g", "\"A\"", false},
             {"A", "kg", "", false},
         }) {
        told.clear();
        const QString id = u"T"_s + QString::number(++number);
        write(window, u"txtId"_s, id);
        write(window, u"txtVars"_s, QString::fromLatin1(c.variables));
        write(window, u"txtUnits"_s, QString::fromLatin1(c.units));
        write(window, u"txtAlg"_s, QString::fromLatin1(c.formula));
        press(window, u"cmdInsert"_s);
        EXPECT_EQ(column(window, u"mshCalcs"_s, 0).contains(id), c.isRight) << c.formula;
        // A refused formula raises exactly one message and an accepted one none.
        EXPECT_EQ(told.size(), c.isRight ? 0 : 1) << c.formula;
        if (c.formula == "A"_L1)
            EXPECT_TRUE(lastTold().contains(u"\"A\""_s));
    }
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(rows(u"SELECT Vars FROM z9calc WHERE Id='T1'"_s), u"A,B"_s);

    // A formula that a row in one of these tables refers to can't be deleted. The window has to
    // say so once and leave the grid as it was.
    for (const char *user : {"mach", "prof", "mtp2"}) {
        database().run(u"UPDATE z9%1 SET Id_Calc='T1' LIMIT 1"_s.arg(QLatin1StringView(user)));
        window.ShowIt();
        const QString before = column(window, u"mshCalcs"_s, 0, 1);
        // The split counts from 0 and the grid counts its formulas from 1, hence the added one.
        chooseRow(window, u"mshCalcs"_s, int(before.split(u' ').indexOf(u"T1"_s)) + 1);
        told.clear();
        press(window, u"cmdDelete"_s);
        EXPECT_EQ(column(window, u"mshCalcs"_s, 0, 1), before) << user;
        EXPECT_EQ(told.size(), 1) << user;
        database().run(u"UPDATE z9mach SET Id_Calc=''"_s);
    }
}

TEST_F(CalculationsTest, TwoAdministratorsChangeTheSameOne) {
    database().run(u"DELETE FROM z9calc; INSERT INTO z9calc (Id,Vars,Units,Alg) VALUES ('A','V','kg','1'),"
                   "('B','V','kg','1')"_s);
    frmConfCalc window;
    window.load();
    window.ShowIt();
    for (const int row : {1, 2}) {
        chooseRow(window, u"mshCalcs"_s, row);
        write(window, u"txtAlg"_s, u"2"_s);
        press(window, u"cmdModify"_s);
    }
    // The second administrator changes a field of A that the first one hasn't touched, and deletes
    // B. The save keeps the new units of A and writes only the formula, giving "Ag2". B is stored
    // again from the grid, and a message names it.
    database().run(u"UPDATE z9calc SET Units='g' WHERE Id='A'; DELETE FROM z9calc WHERE Id='B'"_s);
    press(window, u"cmdAccept"_s);
    EXPECT_EQ(rows(u"SELECT GROUP_CONCAT(Id,Units,Alg ORDER BY Id) FROM z9calc"_s), u"Ag2,Bkg2"_s);
    EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"DeletedMeanwhile"_s, u"B"_s));

    // Both have changed the formula. Who is asked may leave the other's, and keeps the own units.
    const auto changeBoth = [&](VarnekLan::Answer overwrite) {
        // Puts the data back to a single formula with kg and 2, so that both calls start alike and
        // the last query gives one row.
        database().run(u"UPDATE z9calc SET Units='kg',Alg='2'; DELETE FROM z9calc WHERE Id='B'"_s);
        window.ShowIt();
        chooseRow(window, u"mshCalcs"_s, 1);
        write(window, u"txtUnits"_s, u"t"_s);
        write(window, u"txtAlg"_s, u"3"_s);
        press(window, u"cmdModify"_s);
        // Comes after ShowIt and cmdModify, so the formula has changed on both sides, from 2 to 3
        // in the window and to 4 in the table.
        database().run(u"UPDATE z9calc SET Alg='4'"_s);
        told.clear();
        answers = {VarnekLan::Yes, overwrite};
        press(window, u"cmdAccept"_s);
        EXPECT_EQ(told.size(), 2);
        return rows(u"SELECT CONCAT(Units,Alg) FROM z9calc"_s);
    };
    EXPECT_EQ(changeBoth(VarnekLan::No), u"t4"_s);
    EXPECT_EQ(changeBoth(VarnekLan::Yes), u"t3"_s);
}

TEST_F(CalculationsTest, WhatWasTypedButNotTakenOverIsNotLostSilently) {
    frmConfCalc window;
    window.load();
    window.ShowIt();
    chooseRow(window, u"mshCalcs"_s, 1);
    write(window, u"txtAlg"_s, u"2"_s);
    press(window, u"cmdModify"_s);
    // The new formula text is already in the grid, but NEXT stands only in its field. Both buttons
    // have to ask about it, and No keeps the window open.
    write(window, u"txtId"_s, u"NEXT"_s);
    for (const char *exit : {"cmdAccept", "cmdCancel"}) {
        told.clear();
        answers = {VarnekLan::No};
        press(window, QLatin1StringView(exit));
        EXPECT_EQ(told, QStringList{VarnekLan::TranslateText(u"6"_s)}) << exit;
        EXPECT_TRUE(window.visible()) << exit;
    }
}
