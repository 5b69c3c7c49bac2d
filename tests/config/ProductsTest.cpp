/*
 * Works the products window through its filter, pages and buttons and compares what is listed,
 * told and stored. A product is found with the filter first, because the list holds one page at a
 * time; then insert, modify or delete prepares a change and cmdAccept writes all waiting ones
 * together. SQL between the two steps plays another user. save() expects success, so tests of a
 * refused save press cmdAccept themselves.
 */
#include "config/frmConfProducts.h"
#include "tests/config/ConfigurationTest.h"

using namespace Qt::StringLiterals;

namespace {

class ConfProductsTest : public ConfigurationTest {
protected:
    ConfProductsTest() {
        window.load();
        window.ShowIt();
    }
    // Writes both boxes each time, so that a description left from an earlier product does not
    // narrow the search.
    void search(const QString &id, const QString &description = {}) {
        set(u"txtId"_s, id);
        set(u"txtDescription"_s, description);
        press(window, u"cmdFilter"_s);
    }
    // The filter can find more than one code, as z49 finds Z49000; the exact one is then picked
    // from the list.
    void choose(const QString &id) {
        search(id);
        chooseId(window, u"mshProducts"_s, id);
    }
    void set(const QString &entry, const QString &text) { write(window, entry, text); }
    // Prepares the product without saving. Boxes not named here keep their text, so a weight or a
    // replacement can be set before the call.
    void add(const QString &id) {
        set(u"txtId"_s, id);
        set(u"txtDescription"_s, u"Pump "_s + id);
        set(u"cmbProdType"_s, u"0"_s);
        press(window, u"cmdInsert"_s);
    }
    void rename(const QString &before, const QString &after) {
        choose(before);
        set(u"txtId"_s, after);
        press(window, u"cmdModify"_s);
    }
    void save() {
        press(window, u"cmdAccept"_s);
        // An accepted save closes the window. The messages are then cleared, so that later counts
        // start from zero, and the window is shown again for the next step.
        EXPECT_FALSE(window.visible()) << lastTold().toStdString();
        told.clear();
        window.ShowIt();
    }
    QString listed() const { return column(window, u"mshProducts"_s, 0, 1); }
    // The box and the label beside it read as one, "1/ 1" for the first page of one.
    QString page() const {
        return hand::control<ui::TextBox>(window, u"txtQueryPageActual"_s).text() +
               hand::control<ui::Label>(window, u"lblQueryPageTotal"_s).caption();
    }
    // Tells whether a change is waiting to be saved.
    bool canAccept() const { return hand::control<>(window, u"cmdAccept"_s).enabled(); }
    static QString stored(const QString &columns, const QString &id) {
        return rows(u"SELECT CONCAT_WS('|',%1) FROM z9prod WHERE Id='%2'"_s.arg(columns, id));
    }

    frmConfProducts window;
};

} // namespace

TEST_F(ConfProductsTest, ANewProductIsDescribedInAllLanguagesAndMeasuredInDays) {
    set(u"txtReplacement"_s, u"2"_s);
    set(u"txtExpiration"_s, u"0,5"_s);
    add(u" new_1 "_s);
    EXPECT_EQ(told, QStringList());
    EXPECT_EQ(stored(u"Id"_s, u"NEW_1"_s), QString());
    save();
    // Days are stored as seconds: 2 gives 172800, and 0,5 with a decimal comma gives 43200. The
    // description is trimmed at its end, keeps its inner blanks and goes into the other languages
    // too.
    EXPECT_EQ(stored(u"ProdType,Equiv,Replacement,Expiration,Desc_de,Desc_zh"_s, u"NEW_1"_s),
              u"0|1|172800|43200|Pump  new_1|Pump  new_1"_s);

    // What was translated stays, and what was not changed isn't written.
    database().run(u"UPDATE z9prod SET Desc_de='Pumpe',Expiration=100 WHERE Id='NEW_1'"_s);
    choose(u"NEW_1"_s);
    set(u"txtWeight"_s, u"3"_s);
    press(window, u"cmdModify"_s);
    database().run(u"UPDATE z9prod SET MinStock=7 WHERE Id='NEW_1'"_s); // by another administrator
    save();
    // Only the weight is written. 100 seconds are about 0.00116 days, so writing back the text of
    // the box could have changed them.
    EXPECT_EQ(stored(u"Weight,MinStock,Expiration,Desc_de"_s, u"NEW_1"_s), u"3|7|100|Pumpe"_s);
}

// One message doesn't take the same long text in seven languages.
TEST_F(ConfProductsTest, LongDescriptionsAndLinksAreStoredWhole) {
    // LENGTH counts bytes, which equal the characters here because the texts are plain ASCII. The
    // link is 1002 long: "u=" and 1000 letters.
    const QString lengths = u"LENGTH(Desc_de),LENGTH(Desc_en),LENGTH(Desc_zh),LENGTH(URL)"_s;
    set(u"txtURL"_s, u"u="_s + QString(1000, u'y'));
    set(u"txtId"_s, u"LONG"_s);
    set(u"txtDescription"_s, QString(341, u'x'));
    set(u"cmbProdType"_s, u"0"_s);
    press(window, u"cmdInsert"_s);
    save();
    EXPECT_EQ(stored(lengths, u"LONG"_s), u"341|341|341|1002"_s);
}

TEST_F(ConfProductsTest, RefusesWhatProductsCannotBe) {
    for (const char *wrong : {"txtId=", "txtId=A-1", "txtId=A B", "txtId=scrap", "txtId=pump150",
                              "txtDescription=", "txtDescription=A|1", "cmbProdType=-1", "txtEquivalents=0",
                              "txtWeight=", "txtWeight=-1", "txtReplacement=x", "txtURL=page"}) {
        const QStringList parts = QString::fromLatin1(wrong).split(u'=');
        // Fills the boxes anew from a valid product in each round, so the text set below is the
        // one thing wrong. The code pump150 is refused because it is taken, whatever the case of
        // its letters.
        choose(u"PUMP150"_s);
        set(u"txtId"_s, u"NEW"_s);
        set(parts[0], parts[1]);
        told.clear();
        press(window, u"cmdInsert"_s);
        EXPECT_EQ(told.size(), 1) << wrong << told.join(u'\n').toStdString();
    }
    EXPECT_FALSE(canAccept());

    // One correction is enough.
    const QString language = hand::control<ui::ComboBox>(window, u"cmbLang"_s).text();
    search(u"none"_s);
    add(u"NEW|"_s);
    set(u"txtDescription"_s, u"A'B"_s);
    set(u"txtId"_s, u"NEW"_s);
    press(window, u"cmdInsert"_s);
    // The attempts so far must not have switched the language of the description.
    EXPECT_EQ(hand::control<ui::ComboBox>(window, u"cmbLang"_s).text(), language);
    set(u"txtDescription"_s, u"AB"_s);
    press(window, u"cmdInsert"_s);
    EXPECT_TRUE(canAccept());
}

TEST_F(ConfProductsTest, ManyProductsAreFoundByWordsAndTurnedByPages) {
    // The sequence table gives Z00001 to Z50000, each thousandth with the rare description.
    database().run(u"INSERT INTO z9prod (Id,Desc_en,Desc_de) SELECT CONCAT('Z',LPAD(seq,5,'0')),"
                   "IF(seq%1000=0,'Rare 100% valve','Valve'),'V' FROM seq_1_to_50000"_s);
    // Words in one box are alternatives, while both boxes must match. z49 finds a thousand codes,
    // Z49000 alone among them is rare, and Z00001 is not.
    search(u"z49 z00001"_s, u"rare"_s);
    EXPECT_EQ(listed(), u"Z49000"_s);
    EXPECT_EQ(page(), u"1/ 1"_s);
    // Of a chosen product only what was typed over is looked for.
    chooseRow(window, u"mshProducts"_s, 1);
    set(u"txtId"_s, u"z0000"_s);
    // The row chosen is the rare Z49000, whose description now stands in its box. It was not
    // typed, so it does not narrow the search and plain valves are found.
    press(window, u"cmdFilter"_s);
    EXPECT_TRUE(listed().startsWith(u"Z00001 Z00002 Z00003"_s)) << listed().toStdString();
    search(u"no such"_s);
    // With nothing found the page is still 1, of 0.
    EXPECT_EQ(page(), u"1/ 0"_s);

    search({});
    press(window, u"cmdQueryPageLast"_s);
    EXPECT_TRUE(listed().endsWith(u"Z50000"_s));
    press(window, u"cmdQueryPagePrev"_s);
    const QString before = listed();
    set(u"txtQueryPageActual"_s, u"999999"_s);
    // A number beyond the last page is not taken as the last: the list stays on the one before it.
    window.UpdateQueryPageUponTextField();
    EXPECT_EQ(listed(), before);

    // A page is left with its changes saved, or not at all.
    add(u"NEW"_s);
    const QString changed = listed();
    // The first press is answered with No and leaves page and change alone. The second has no
    // answer prepared, goes on, and saves NEW on the way.
    answers = {VarnekLan::No};
    press(window, u"cmdQueryPageFirst"_s);
    EXPECT_EQ(listed(), changed);
    press(window, u"cmdQueryPageFirst"_s);
    EXPECT_NE(listed(), changed);
    EXPECT_EQ(stored(u"Id"_s, u"NEW"_s), u"NEW"_s);
    EXPECT_FALSE(canAccept());

    database().run(u"RENAME TABLE z9prod TO away"_s);
    told.clear();
    press(window, u"cmdQueryPageLast"_s);
    // Renamed back before the check, so that the table is there again even if the check fails.
    database().run(u"RENAME TABLE away TO z9prod"_s);
    EXPECT_EQ(told, QStringList(VarnekLan::TranslateText(u"DatabaseAway"_s)));
}

TEST_F(ConfProductsTest, ACodeInSmallLettersCanBePutBack) {
    database().run(u"INSERT INTO z9prod (Id,Desc_en,Equiv) VALUES ('abc','Old',1)"_s);
    choose(u"abc"_s);
    press(window, u"cmdDelete"_s);
    add(u"abc"_s);
    save();
    // The deletion and the new product are saved together, in that order, as the code would
    // otherwise be taken. It keeps its small letters here, while new_1 was put in capitals.
    EXPECT_EQ(rows(u"SELECT CONCAT(Id,' ',Desc_en) FROM z9prod WHERE Id='abc'"_s), u"abc Pump abc"_s);
}

TEST_F(ConfProductsTest, AProductThatIsNeededStays) {
    choose(u"PUMP150"_s);
    told.clear();
    press(window, u"cmdDelete"_s);
    ASSERT_EQ(told.size(), 1);
    EXPECT_TRUE(told.first().contains(u"PUMP150"_s)) << told.first().toStdString();
    EXPECT_FALSE(canAccept());

    // Each use alone keeps it.
    for (const char *use :
         {"z9prpr (Id_Prod1,IO,Id_Prod2) VALUES ('PUMP150',1,'USED')",
          "z9mtp2 (Id) VALUES ('IM01-0-USED-20260101000000')", "z9mapr (Id) VALUES ('IM01-USED')",
          "z9capr (Id_Caut,Id_Prod) VALUES ('T','USED')", "z9rout (Id,Id_Prod) VALUES ('R','USED')",
          "z9sche (Id,Id_Prod) VALUES ('S','USED')", "z9tspr (Id,Id_Prod) VALUES ('P','USED')",
          "z9tspr_h (Id,Id_Prod) VALUES ('P','USED')", "z9tsio (Id,Id_Prod) VALUES ('I','USED')",
          "z9tsst (Id,Id_Prod) VALUES ('S','USED')", "z9meas (Id) VALUES ('USED-P-M-20260101000000')"}) {
        database().run(u"DELETE FROM z9prod WHERE Id='USED'; INSERT INTO z9prod (Id) VALUES ('USED')"_s);
        // Chosen before the use is recorded, so the deletion has to ask the database when pressed
        // and cannot rely on what was read.
        choose(u"USED"_s);
        database().run(u"INSERT INTO "_s + QString::fromLatin1(use));
        told.clear();
        press(window, u"cmdDelete"_s);
        EXPECT_EQ(told.size(), 1) << use;
        EXPECT_FALSE(canAccept()) << use;
        const QString table = QString::fromLatin1(use).section(u' ', 0, 0);
        // Removes the use again, so that the next one stands alone. Some tables hold the code
        // within a longer Id, such as IM01-USED, hence LIKE and the choice of column.
        database().run(u"DELETE FROM %1 WHERE CONCAT_WS('-',%2) LIKE '%USED%'"_s.arg(
            table, table == u"z9prpr"                                               ? u"Id_Prod2"_s
                   : table == u"z9mtp2" || table == u"z9mapr" || table == u"z9meas" ? u"Id"_s
                                                                                    : u"Id_Prod"_s));
    }
    // The last use is gone and USED is still chosen, so the deletion is accepted now.
    press(window, u"cmdDelete"_s);
    EXPECT_TRUE(canAccept());
    // Somebody uses it before it is gone: nothing happens.
    database().run(u"INSERT INTO z9sche (Id,Id_Prod,OrderId) VALUES ('S','USED','O-77')"_s);
    told.clear();
    press(window, u"cmdAccept"_s);
    // The use is looked for once more at the save. The message names the order, and the deletion
    // stays waiting.
    EXPECT_TRUE(window.visible());
    EXPECT_TRUE(lastTold().contains(u"O-77"_s));
    EXPECT_TRUE(canAccept());
    EXPECT_EQ(stored(u"Id"_s, u"USED"_s), u"USED"_s);
}

TEST_F(ConfProductsTest, AnotherCodeTakesRelationsAndFieldsAlongAndADeletionClearsThem) {
    add(u"OLD"_s);
    save();
    database().run(u"INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2,Qt) VALUES ('OLD',1,'PUMP150',2.5);"
                   "INSERT INTO z9prof (Id,Id2,Var) VALUES ('F1','OLD','COLOR')"_s);
    // The owner of the relation and the owner of the field, with a bar between. MAX and IFNULL
    // turn a missing row into an empty text, where CONCAT would otherwise give NULL.
    const auto owners = [] {
        return rows(
            u"SELECT CONCAT(IFNULL(MAX(Id_Prod1),''),'|',(SELECT IFNULL(MAX(Id2),'') FROM z9prof WHERE "
            "Id='F1')) FROM z9prpr WHERE Id_Prod2='PUMP150' AND Qt=2.5"_s);
    };
    rename(u"OLD"_s, u"NEW"_s);
    // The code is set free and taken again within one save. The relation and the field must go
    // with the renamed product, not stay for the new OLD.
    add(u"OLD"_s); // another one
    save();
    EXPECT_EQ(owners(), u"NEW|NEW"_s);
    EXPECT_EQ(stored(u"Id"_s, u"OLD"_s), u"OLD"_s);

    // They are copied to a product that was never saved.
    choose(u"NEW"_s);
    press(window, u"cmdCopy"_s);
    add(u"COPY"_s);
    // A product just added stands in the first row, as the check below confirms before anything is
    // pasted into it.
    chooseRow(window, u"mshProducts"_s, 1);
    EXPECT_EQ(hand::control<ui::TextBox>(window, u"txtId"_s).text(), u"COPY"_s);
    press(window, u"cmdPaste"_s);
    press(window, u"cmdPaste"_s); // fields are there already
    // The rows are there without save() being called, and pasting twice has not doubled them.
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9prpr WHERE Id_Prod1='COPY' AND Qt=2.5"_s), u"1"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9prof WHERE Id2='COPY' AND Var='COLOR'"_s), u"1"_s);

    choose(u"NEW"_s);
    press(window, u"cmdDelete"_s);
    save();
    EXPECT_EQ(stored(u"Id"_s, u"NEW"_s), QString());
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9prof WHERE Id2='NEW'"_s), u"0"_s);
    choose(u"COPY"_s);
    press(window, u"cmdDelete"_s);
    set(u"txtWeight"_s, u"9"_s);
    // The deletion and a new product of the same code wait together. The weight typed in between
    // belongs to the new one, which must not inherit the old one's field.
    add(u"COPY"_s); // another one
    save();
    EXPECT_EQ(stored(u"Weight"_s, u"COPY"_s), u"9"_s);
    EXPECT_EQ(rows(u"SELECT COUNT(*) FROM z9prof WHERE Id2='COPY'"_s), u"0"_s);
}

TEST_F(ConfProductsTest, FieldsThatAMachineOfThatCodeHasTooStayWithBoth) {
    add(u"IM01"_s);
    save();
    // Fields are found by code alone, and IM01 is a machine too, so this row serves both.
    database().run(u"DELETE FROM z9prof;INSERT INTO z9prof (Id,Id2,Var) VALUES ('F1','IM01','COLOR')"_s);
    const auto fields = [] { return rows(u"SELECT GROUP_CONCAT(Id2,Var ORDER BY Id2) FROM z9prof"_s); };
    rename(u"IM01"_s, u"NEW"_s);
    save();
    // The field is copied to the new code, not moved, since the machine still needs it.
    EXPECT_EQ(fields(), u"IM01COLOR,NEWCOLOR"_s);
    rename(u"NEW"_s, u"IM01"_s);
    save();
    // On the way back the row of NEW goes, and the one already there for IM01 is not doubled.
    EXPECT_EQ(fields(), u"IM01COLOR"_s);
}

TEST_F(ConfProductsTest, ARecipeIsReplacedOnlyByAnotherAndAfterAQuestion) {
    add(u"FULL"_s);
    add(u"EMPTY"_s);
    add(u"BAD"_s);
    save();
    // BAD is given type 1 and a relation to FULL, which is no recipe of its own.
    database().run(
        u"UPDATE z9prod SET ProdType=1 WHERE Id='BAD';INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2,Qt) "
        "VALUES ('FULL',1,'PA66',2),('BAD',1,'FULL',1)"_s);
    // Gives the number of messages told while pasting and then the recipe, product and quantity
    // joined: "1 PA660.42" is one question and 0.42 of PA66.
    const auto paste = [this](const QString &from, const QString &to, VarnekLan::Answer answer) {
        choose(from);
        press(window, u"cmdCopy"_s);
        choose(to);
        told.clear();
        answers = {answer};
        press(window, u"cmdPaste"_s);
        const qsizetype questions = told.size();
        // An answer that was not asked for must not serve a later question.
        answers.clear();
        return QString::number(questions) + u' ' +
               rows(u"SELECT GROUP_CONCAT(Id_Prod2,Qt ORDER BY Id_Prod2) FROM z9prpr WHERE Id_Prod1='%1'"_s
                        .arg(to));
    };
    window.ShowIt();
    // Copying a product without a recipe asks nothing and leaves the 2 of PA66. The next two
    // pastes do ask, and only Yes replaces them with 0.42.
    EXPECT_EQ(paste(u"EMPTY"_s, u"FULL"_s, VarnekLan::Yes), u"0 PA662"_s);
    EXPECT_EQ(paste(u"HOUS100"_s, u"FULL"_s, VarnekLan::No), u"1 PA662"_s);
    EXPECT_EQ(paste(u"HOUS100"_s, u"FULL"_s, VarnekLan::Yes), u"1 PA660.42"_s);
    // No question, because there is no recipe to lose: the tie to FULL stays beside the pasted
    // one.
    EXPECT_EQ(paste(u"HOUS100"_s, u"BAD"_s, VarnekLan::Yes), u"0 FULL1,PA660.42"_s) << "scrap of FULL";
    // Machines use it for any product.
    const QString ties = rows(u"SELECT COUNT(*) FROM z9prpr WHERE Id_Prod1='REWORK' AND IO=1"_s);
    EXPECT_TRUE(paste(u"ROTOR60"_s, u"REWORK"_s, VarnekLan::Yes).startsWith(u"0 "_s));
    // Pasting may add relations but must not reduce those that REWORK had.
    EXPECT_GE(rows(u"SELECT COUNT(*) FROM z9prpr WHERE Id_Prod1='REWORK' AND IO=1"_s).toInt(), ties.toInt());
}

TEST_F(ConfProductsTest, RecordedPiecesStayGoodOnes) {
    choose(u"HOUS100"_s);
    set(u"cmbProdType"_s, u"1"_s);
    told.clear();
    press(window, u"cmdModify"_s);
    EXPECT_EQ(lastTold(), VarnekLan::GetMessageText(u"ProductKeepsType"_s, u"HOUS100"_s));
    // The refusal comes at cmdModify already, so no change of type is left waiting.
    EXPECT_FALSE(canAccept());
}

TEST_F(ConfProductsTest, ARefusedSaveLeavesEverythingAsItWas) {
    add(u"NEW"_s);
    add(u"TWICE"_s);
    // Taken after the window had accepted the code, so the clash appears at the save.
    database().run(u"INSERT INTO z9prod (Id) VALUES ('TWICE')"_s); // by another administrator
    press(window, u"cmdAccept"_s);
    EXPECT_TRUE(window.visible());
    EXPECT_TRUE(lastTold().contains(u"TWICE"_s));
    // NEW had nothing wrong with it, yet it is not stored either: the waiting changes are written
    // together or not at all. Both stay in the window for another attempt.
    EXPECT_EQ(stored(u"Id"_s, u"NEW"_s), QString());
    EXPECT_TRUE(canAccept());
    EXPECT_TRUE(listed().contains(u"NEW"_s));
}

// They come from another system, or from former times.
TEST_F(ConfProductsTest, ProductsWithUnusualCodesCanBeChanged) {
    for (const QString &id : {u"PUMP 7"_s, u"4711-A"_s, u"ÖL1"_s, u"b 2"_s}) {
        database().run(u"INSERT INTO z9prod (Id,Desc_en,Equiv) VALUES ('%1','Pump',1)"_s.arg(id));
        choose(id);
        set(u"txtWeight"_s, u"3"_s);
        press(window, u"cmdModify"_s);
        save();
        // The weight can be saved although such a code would be refused for a new product; A-1 and
        // A B are, further up. An unchanged code is not checked.
        EXPECT_EQ(stored(u"Id,Weight"_s, id), id + u"|3"_s);
        told.clear();
        // A trailing dash makes it another code, which has to meet the rules and is refused with
        // one message.
        rename(id, id + u'-');
        EXPECT_EQ(told.size(), 1) << "another one must be well-formed";
    }
}

TEST_F(ConfProductsTest, EachPersonDescribesInTheOwnLanguage) {
    auto &language = hand::control<ui::ComboBox>(window, u"cmbLang"_s);
    language.setText(u"zh"_s);
    press(window, u"cmdFilter"_s);
    EXPECT_EQ(language.text(), u"zh"_s) << "until the window is left";
    // Leaving the window drops the language chosen there; shown again, it starts with the person's
    // own.
    press(window, u"cmdCancel"_s);
    window.ShowIt();
    EXPECT_EQ(language.text(), program().person.Lang);
}
