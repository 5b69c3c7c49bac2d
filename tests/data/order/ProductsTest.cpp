// Products and what they are made of.
#include "core/system/ProgramState.h"
#include "data/machine/machineProducts.h"
#include "data/order/ProdSet.h"
#include "data/order/Prpr.h"
#include "data/order/modPr.h"
#include "platform/regional.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;

class ProductsTest : public DatabaseTest {
protected:
    // The cache and the decimal sign are global and outlive a test. So the cache is emptied before
    // new products go in, and the destructor resets the sign.
    ProductsTest() {
        modGUI_Uti::ClearMachineProductsCache();
        localform::setDecimalSymbol(u","_s);
        useTexts();
        program().person.Id = u"P"_s;
        program().person.Lang = u"es"_s;
        database().run(
            u"INSERT INTO z9prod (Id,Desc_en,Desc_es,ProdType,Weight,InPct,`Group`,Replacement) VALUES "
            "('A1','Bolt','Perno',0,0.5,0,0,43200),('b2','Nut','Tuerca',0,1,1,0,0),"
            "('G','Group','Grupo',0,0,0,1,0),('S1','Bad bolt','Malo',1,0,0,0,0),"
            "('R1','Bolt again','L''otro',2,0,0,0,0)"_s);
    }
    ~ProductsTest() override { localform::setDecimalSymbol({}); }

    static QString ids(const QList<MachineProduct> &products) {
        QStringList found;
        for (const MachineProduct &product : products)
            found << product.Id;
        return found.join(u' ');
    }
};

TEST_F(ProductsTest, FiltersByWordsAndType) {
    // Blanks separate the words, and one that fits is enough, whatever its case. Ids fit from
    // their beginning, so B2 s finds b2 and S1; descriptions fit anywhere, so bolt finds Bad bolt.
    // A language without descriptions falls back on English, as the last case shows.
    const struct {
        Prod::Filter filter;
        QString found;
    } cases[] = {
        {{}, u"A1 b2 G R1 S1"_s},
        {{.type = 0}, u"A1 b2 G"_s},
        {{.ids = u"B2 s"_s}, u"b2 S1"_s},
        {{.ids = u"a1  "_s}, u"A1"_s}, // blanks are no words
        {{.descriptions = u"bolt"_s, .language = u"en"_s}, u"A1 R1 S1"_s},
        {{.descriptions = u"perno"_s, .language = u"es"_s}, u"A1"_s},
        {{.descriptions = u"l’o"_s, .language = u"es"_s}, u"R1"_s}, // with any apostrophe
        {{.descriptions = u"bolt"_s, .language = u"x,Id FROM z9pers --"_s}, u"A1 R1 S1"_s},
    };
    for (const auto &c : cases) {
        EXPECT_EQ(ids(Prod::LoadForSelectionNotFiltered(c.filter)), c.found);
        // The expected Ids are joined by blanks, so their number is one more than the blanks; this
        // holds as long as no case expects an empty list.
        EXPECT_EQ(ProdSet::Load(c.filter).size(), c.found.count(u' ') + 1);
    }
    const QStringList cells = ProdSet::Load({.ids = u"A1"_s}).value(0).split(u'\t');
    ASSERT_EQ(cells.size(), 36);
    // Numbers come as text with the decimal comma set by the fixture: a Weight of 0.5 reads 0,5.
    EXPECT_EQ(cells[9] + u' ' + cells[10] + u' ' + cells[31], u"0 0,5 0,5"_s);
    EXPECT_EQ(ProdSet::LoadByType(1).size(), 1);
    EXPECT_EQ(ProdSet::LoadByType(1, u"A1"_s).size(), 0);
}

TEST_F(ProductsTest, ListsWhatMachinesCanMakeOnce) {
    // The Id of a standard names machine, product and date. Both machines make A1 and b2, M2 also
    // the group G, and P belongs to M2.
    database().run(
        u"INSERT INTO z9mach (Id) VALUES ('M1'),('M2');INSERT INTO z9macs (Id) VALUES ('M1'),('M2');"
        "INSERT INTO z9pema (Id_Pers,Id_Mach) VALUES ('P','M2');"
        "INSERT INTO z9mtp2 (Id,CycleT,CycleQ) VALUES ('M1-0-A1-20240101000000',1,1),"
        "('M1-0-b2-20240101000000',1,1),('M2-0-A1-20240101000000',1,1),"
        "('M2-0-b2-20240101000000',1,1),('M2-0-G-20240101000000',1,1)"_s);
    EXPECT_EQ(ids(Prod::LoadForSelectionFiltered({.machines = u"M1,M2"_s}, {.type = 0, .ids = u"a b"_s})),
              u"A1 b2"_s);
    // Capitals come first here, G before b2, unlike in the unfiltered list, where case does not
    // matter for the order.
    EXPECT_EQ(ids(Prod::LoadForSelectionFiltered({.person = u"P"_s}, {})), u"A1 G b2"_s);
    EXPECT_EQ(Prod::GetGrouper(u"M2"_s, u"0"_s, u"20240506000000"_s), u"G"_s);
    // The standard for G begins in 2024, so M2 has no grouper a year earlier; M1 has no standard
    // for a group.
    EXPECT_EQ(Prod::GetGrouper(u"M2"_s, u"0"_s, u"20230506000000"_s), QString());
    EXPECT_EQ(Prod::GetGrouper(u"M1"_s, u"0"_s, u"20240506000000"_s), QString());
}

TEST_F(ProductsTest, ChangesProducts) {
    Prod product;
    ASSERT_TRUE(product.GetRecord(u"A1"_s));
    product.Weight = 1.25;
    // With true an existing record is overwritten. Without it, further down, Insert refuses Á1,
    // which the database takes for A1.
    EXPECT_TRUE(product.Insert(true));
    EXPECT_TRUE(product.Update(ChangeRecord::update(u"Prod"_s).set(u"MinStock"_s, 7)));
    // The text goes to the language of the person, es, and the | becomes a blank.
    EXPECT_TRUE(Prod::UpdateDesc(u"A1"_s, u"Tornillo|grande"_s));
    ASSERT_TRUE(product.GetRecord(u"A1"_s));
    EXPECT_EQ(product.Weight, 1.25F);
    EXPECT_EQ(product.MinStock, 7);
    EXPECT_EQ(product.DescByLang(u"es"_s), u"Tornillo grande"_s);
    EXPECT_EQ(product.DescByLang(u"ES"_s), u"Bolt"_s);
    product.Id = u"\u00C11"_s;
    EXPECT_FALSE(product.Insert()) << "the same for the database";
    EXPECT_TRUE(Prod::Delete(u"A1"_s));
    EXPECT_EQ(Prod::GetType(u"A1"_s), Prod::NoType);
}

class RelationsOfProductsTest : public ProductsTest {
protected:
    RelationsOfProductsTest() {
        // IO 1 is an input and 2 an output. S1 and R1 have A1 as their input, which is how they
        // are found as its scrap and rework below.
        database().run(u"INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2,Qt,Confirm) VALUES ('A1',1,'b2',0.25,1),"
                       "('A1',2,'G',3,0),('S1',1,'A1',1,1),('R1',1,'A1',1,0)"_s);
    }
};

TEST_F(RelationsOfProductsTest, FindsScrapAndItsProduct) {
    QList<quint8> flags;
    // The number selects the ProdType, 1 for S1 and 2 for R1; the flags are the Confirm of the
    // products found.
    EXPECT_EQ(Prpr::ProdBadRel(u"A1"_s, 1, &flags), QStringList(u"S1"_s));
    EXPECT_EQ(flags, QList<quint8>{1});
    EXPECT_EQ(Prpr::ProdBadRel(u"A1"_s, 2), QStringList(u"R1"_s));
    EXPECT_EQ(Prpr::ProdFather(u"S1"_s), u"A1"_s);
    EXPECT_EQ(Prpr::ProdFather(u"b2"_s), QString());
    EXPECT_EQ(Prpr::CheckIfId_Prod2(u"A1"_s), u"R1,S1,"_s);
}

// Only what differs is written, all or nothing: others may have changed the rest.
TEST_F(RelationsOfProductsTest, SavesWhatDiffers) {
    const auto stored = [] {
        return database()
            .run(u"SELECT GROUP_CONCAT(IO,Id_Prod2,' ',Qt ORDER BY IO,Id_Prod2) FROM z9prpr "
                 "WHERE Id_Prod1='A1'"_s)
            .trimmed();
    };
    const auto inputs = Prpr::Load(u"A1"_s, Prpr::Input);
    ASSERT_TRUE(inputs && inputs->size() == 1);
    EXPECT_EQ(inputs->first().Qt, 0.25);
    const Prpr nut{.Id_Prod1 = u"A1"_s, .IO = 1, .Id_Prod2 = u"b2"_s, .Qt = 0.25, .Confirm = 1};
    Prpr bad = nut, ink = nut;
    bad.Id_Prod2 = u"b|2"_s;
    ink.Id_Prod2 = u"INK"_s;
    ink.Qt = 0.0004;
    QString error;
    // The good row comes before the bad one, whose Id_Prod2 can't be stored because of its |. The
    // table must look untouched all the same.
    EXPECT_FALSE(Prpr::SavePrPr({nut}, {ink, bad}, &error));
    EXPECT_FALSE(error.isEmpty());
    EXPECT_EQ(stored(), u"1b2 0.25,2G 3"_s);
    database().run(u"UPDATE z9prpr SET Qt=7 WHERE Id_Prod2='b2'"_s);
    // The nut is the same in both lists, so the 7 written by somebody else stays, though the nut
    // given here says 0.25.
    EXPECT_TRUE(Prpr::SavePrPr({nut}, {nut, ink}));
    EXPECT_EQ(stored(), u"1b2 7,1INK 0.0004,2G 3"_s);
    // G is in the first list and missing in the second, so its row is deleted.
    EXPECT_TRUE(Prpr::SavePrPr({nut, {.Id_Prod1 = u"A1"_s, .IO = 2, .Id_Prod2 = u"G"_s}}, {nut}));
    EXPECT_FALSE(Prpr::CheckIfRelationExists(u"A1"_s, u"G"_s, Prpr::Output));
    EXPECT_FALSE(Prpr::Delete(u"A1"_s, 3));
    // As a material it stays in the recipes of others.
    const Prpr recipe{.Id_Prod1 = u"b2"_s, .IO = Prpr::Input, .Id_Prod2 = u"A1"_s, .Qt = 2};
    EXPECT_TRUE(recipe.Create());
    // The rows of A1 go and so does that of its scrap S1, while b2, an ordinary product, keeps A1
    // as its input.
    EXPECT_TRUE(Prpr::Delete(u"A1"_s, Prpr::WithRelated));
    EXPECT_TRUE(Prpr::ProdBadRel(u"A1"_s, 1).isEmpty());
    EXPECT_TRUE(Prpr::CheckIfRelationExists(u"b2"_s, u"A1"_s, Prpr::Input));
}
