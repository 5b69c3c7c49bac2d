/*
 * Checks what the plant's add-on is asked and how its answers, errors and refusals come back; the
 * program folder decides whether an add-on is found.
 */
#include "data/fields/fieldsAddOn.h"
#include "core/lang/VarnekLan.h"
#include "platform/paths.h"
#include "tests/data/fields/FieldsTest.h"

using namespace Qt::StringLiterals;
using namespace modFieldsGen;
using testing::ElementsAre;

TEST_F(FieldsTest, AsksTheAddOn) {
    QString text = u"before"_s;
    EXPECT_FALSE(FieldButtonClick(u"M1"_s, {}, u" "_s, text)); // the field names no action
    EXPECT_EQ(text, u"before"_s);
    useTexts();
    EXPECT_EQ(FieldCalculate(u"M1"_s, u"WEIGHT"_s, u"5"_s), std::nullopt);
    EXPECT_THAT(messages.texts, ElementsAre(VarnekLan::TranslateText(u"FieldAddOnMissing"_s)));

    paths::setProgramFolder(QStringLiteral(TARSK_ADDONS));
    EXPECT_TRUE(FieldButtonClick(u"M1"_s, u"20240501060000"_s, u"start 5"_s, text));
    EXPECT_EQ(text, u"M1 20240501060000 start 5"_s);
    // A failing action replaces the text by its error, while the blank one above left it alone.
    EXPECT_FALSE(FieldButtonClick(u"M1"_s, {}, u"fail"_s, text));
    EXPECT_EQ(text, u"Error in FieldButtonClick in line 80:broken"_s);
    EXPECT_EQ(FieldCalculate(u"M1"_s, u"WEIGHT"_s, u"5"_s), u"M1 WEIGHT 5"_s);
    // A refusal gives no value and a message, so it can't be taken for an empty result.
    EXPECT_EQ(FieldCalculate(u"M1"_s, u"SCALE"_s, {}), std::nullopt);
    EXPECT_EQ(messages.texts.last(), u"no scale"_s);
    paths::setProgramFolder({});
}
