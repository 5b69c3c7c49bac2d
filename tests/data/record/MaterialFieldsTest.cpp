// What operators enter for the materials of a production.
#include "data/record/materialFields.h"
#include "core/system/ProgramState.h"
#include "tests/support/ScratchDatabase.h"
#include "tests/support/Texts.h"

using namespace Qt::StringLiterals;
using namespace modGUI_Uti;

// Replaces the keypad with a script: each question takes the next text from answers and leaves its
// title, variable and proposal in asked. With answers used up, the operator walks away.
class MaterialFieldsTest : public DatabaseTest {
protected:
    MaterialFieldsTest() {
        useTexts();
        program().person.Id = u"ANN"_s;
        program().person.Lang = u"en"_s;
        // P1 takes in STEEL and gives out BRASS. BRASS has LOT as an input and BOX as an output,
        // so the question asked shows which side was meant.
        database().run(
            u"INSERT INTO z9prod (Id,Desc_en) VALUES ('P1','Pump'),('STEEL','Steel'),('BRASS','Brass');"
            "INSERT INTO z9mach (Id) VALUES ('M1');INSERT INTO z9pema VALUES ('ANN','M1');"
            "INSERT INTO z9prpr (Id_Prod1,IO,Id_Prod2,Qt) VALUES ('P1',1,'STEEL',2),('P1',2,'BRASS',1);"
            "INSERT INTO z9prof (Id,Id2,Var,`Desc`,FType,Mandat,IO,Inherits) VALUES "
            "('F1','STEEL','LOT','Lot',4,1,1,1),"
            "('F2','BRASS','LOT','Lot',4,1,1,1),('F3','BRASS','BOX','Box',4,1,2,0);"
            "INSERT INTO z9tsio (Id,MachDate,Id2,IO,Id_Prod,QT,Confirm) VALUES "
            "('I1','M120240105080000','O1',1,'STEEL',5,1);"
            "INSERT INTO z9prfi (Id,Id2,Id_Field,Val) VALUES ('V1','I1','F1','L6')"_s);
        modFieldsGen::keypad = [this](const modFieldsGen::FieldQuestion &question) {
            // The proposal follows without a separator: Inputs/LOTL6 is the field LOT with L6
            // proposed.
            asked << question.title + u'/' + question.variable + question.proposal;
            return answers.isEmpty() ? std::nullopt : std::optional(QStringList(answers.takeFirst()));
        };
        // Reads the relations inserted above, so it has to come after them.
        question.stored = *modIO::MaterialsOfProduct(u"P1"_s);
        question.machDate = u"M120240105120000"_s;
        question.language = u"en"_s;
    }
    // The handler holds a pointer to this fixture and must not outlive it.
    ~MaterialFieldsTest() override { modFieldsGen::keypad = {}; }

    MaterialQuestion question;
    Materials materials;
    QStringList answers, asked;
    ShownMessages messages;
};

TEST_F(MaterialFieldsTest, AsksForEachMaterialOfTheProduct) {
    answers = {u"L7"_s, u"B9"_s};
    EXPECT_TRUE(AskMaterialFields(question, materials));
    EXPECT_EQ(asked, QStringList({u"Inputs/LOT"_s, u"Outputs/BOX"_s}));
    ASSERT_EQ(materials.inputs.size() + materials.outputs.size(), 2);
    EXPECT_EQ(materials.inputs[0].FieldValues[0].values, QStringList(u"L7"_s));
    EXPECT_EQ(materials.outputs[0].FieldValues[0].values, QStringList(u"B9"_s));

    // The first answer is dropped as well: a question that is broken off leaves no half-filled
    // lists.
    answers = {u"L7"_s}; // leaves at the second question
    EXPECT_FALSE(AskMaterialFields(question, materials));
    EXPECT_TRUE(materials.inputs.isEmpty() && materials.outputs.isEmpty());
    // No answers are left here, so success means that nothing was asked.
    question.source = MaterialQuestion::Given;
    EXPECT_TRUE(AskMaterialFields(question, materials));
}

// Bought materials are made on no machine.
TEST_F(MaterialFieldsTest, TheOperatorTellsWhatWasReallyUsed) {
    // Now the materials come from the record O1, whose STEEL has the stored lot L6.
    question.stored = *modIO::MaterialsOfRecord(u"O1"_s);
    answers = {u"L7"_s};
    EXPECT_TRUE(AskMaterialFields(question, materials));
    EXPECT_EQ(asked, QStringList(u"Inputs/LOTL6"_s)) << "the lot that it had is proposed";
    ASSERT_EQ(materials.inputs.size(), 1);

    question.source = MaterialQuestion::ConfirmedAgain;
    // The first two answers are product codes. The unknown one brings a message and the question
    // again, the second is found in spite of its small letters, and L8 is then the lot of BRASS.
    answers = {u"gold"_s, u"brass"_s, u"L8"_s};
    asked.clear();
    EXPECT_TRUE(AskMaterialFields(question, materials));
    EXPECT_EQ(messages.texts, QStringList(u"Product GOLD does not exist."_s));
    EXPECT_EQ(materials.inputs[0].IORecord.Id_Prod, u"BRASS"_s);
    EXPECT_EQ(materials.inputs[0].FieldValues[0].values, QStringList(u"L8"_s));
    EXPECT_EQ(asked.last(), u"Inputs/LOT"_s) << "not that of the other material";

    // The product confirmed before is taken over, so the single answer goes to the lot.
    question.source = MaterialQuestion::Confirmed;
    question.inputs = question.stored.inputs;
    question.confirmed = materials.inputs;
    answers = {u"L9"_s};
    EXPECT_TRUE(AskMaterialFields(question, materials)); // not asked for the code again
    EXPECT_EQ(materials.inputs[0].IORecord.Id_Prod, u"BRASS"_s);
    // This source asks for the code once more, and without an answer the whole question fails.
    question.source = MaterialQuestion::ConfirmedAgain;
    answers.clear();
    EXPECT_FALSE(AskMaterialFields(question, materials));
}
