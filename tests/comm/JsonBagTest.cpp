#include "comm/JsonBag.h"
#include "core/system/RunTimeError.h"
#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

QString rewritten(const QString &text) {
    JsonBag bag;
    bag.setJSON(text);
    return bag.JSON();
}

// "number-description" of the error that an action raises; the own codes without their common part.
template <typename Action>
std::string errorOf(const Action &action) {
    try {
        action();
    } catch (const RunTimeError &error) {
        const int number = error.number() < 0 ? error.number() & 0xFFFF : error.number();
        return QString(QString::number(number, error.number() < 0 ? 16 : 10) + u'-' + error.description())
            .toStdString();
    }
    return "no error";
}

} // namespace

TEST(JsonBag, ReadsTolerantlyAndWritesCompactly) {
    const std::pair<QStringView, QStringView> cases[] = {
        {u"{}", u"{}"},
        {u" [\t] x", u"[]"},
        {uR"({"a":1,"A":2})", uR"({"a":1,"A":2})"},
        {uR"({"a":1,"b":2,"a":3})", uR"({"b":2,"a":3})"},
        {uR"({"a":1,"a":2,"a":3,"c":4,"b":5,"c":6})", uR"({"a":3,"b":5,"c":6})"},
        {u"[1,]", u"[1]"},
        {u"[1 2]", u"[1,2]"},
        {uR"({"a":1,})", uR"({"a":1})"},
        {u"[TRUE, Null, False]", u"[true,null,false]"},
        {u"[007, -0.5, 2.50, 1e3, 1E+2, 12345678901234567890, 1e-999]",
         u"[7,-0.5,2.5,1000,100,12345678901234567168,0]"},
        {u"[0.1, 1234.5678, 0.30000000000000004, 1e21, 0.000001, 1e-7, 123456789012345, 4294967296]",
         u"[0.1,1234.5678,0.30000000000000004,1e+21,0.000001,1e-07,123456789012345,4294967296]"},
        {u"[\"a\r\nb\"]", u"[\"ab\"]"},
        {uR"(["\u00e9\U00E9\N\/\"\\\t"])", u"[\"éé\\n/\\\"\\\\\\t\"]"},
        {uR"(["\u2028\u0001\u007f\ud83d\ude00"])", uR"(["\u2028\u0001\u007F\uD83D\uDE00"])"},
        {uR"([{"a":1,"b":2},{"a":3,"b":4},{"a":5},{"a":6,"c":7},{"b":8,"a":9},{"a":0,"b":1,"a":2}])",
         uR"([{"a":1,"b":2},{"a":3,"b":4},{"a":5},{"a":6,"c":7},{"b":8,"a":9},{"b":1,"a":2}])"},
    };
    for (const auto &[text, expected] : cases)
        EXPECT_EQ(rewritten(text.toString()), expected) << text.toString().toStdString();
}

TEST(JsonBag, NamesTheFaultAndItsPlace) {
    const std::pair<QStringView, const char *> cases[] = {
        {u"", "99a0-Expected { or [ at character 1"},
        {u"  7", "99a0-Expected { or [ at character 3"},
        {u"\uFEFF{}", "99a0-Expected { or [ at character 1"},
        {u"[,1]", "9920-Empty value at character 1"},
        {u"[1,,2]", "9920-Empty value at character 3"},
        {u"{,}", "9920-Empty value at character 1"},
        {u"{a}", "99a0-Expected , or } at character 1"},
        {uR"({"a" 1})", "99a0-Expected \":\" at character 6"},
        {uR"({"a"::1})", "99c0-Unexpected \":\" at character 6"},
        {u"[+1]", "993c-Bad value at character 2"},
        {u"[.5]", "993c-Bad value at character 2"},
        {u"[NaN]", "993c-Bad value at character 2"},
        {u"[true", "5-JSON text ends inside an array or object"},
        {uR"({"a":)", "5-JSON text ends inside an array or object"},
        {u"[1.5", "9930-Ran off end of JSON text while parsing a number"},
        {u"[-.5]", "9928-Digit expected at character 3"},
        {u"[1.2.3]", "9924-Second decimal point at character 5"},
        {u"[1e+5-2]", "992c-Second exponent sign at character 6"},
        {u"[-]", "9934-Number overflow or parse error at character 2"},
        {u"[1e999]", "9934-Number overflow or parse error at character 2"},
        {u"[\"a\tb\"]", "9938-Invalid string character (hex 0009) at 4"},
        {u"[\"ab", "99a0-Expected \" at character 5"},
        {u"[\"a\\", "99b0-Bad string character escape at character 5"},
        {u"[\"\\x\"]", "99b0-Bad string character escape at character 4"},
        {u"[\"\\u12g4\"]", "99b0-Bad string character escape at character 5"},
        {u"[\"\\u12", "99b0-Bad string character escape at character 5"},
        {u"{\r\n\"a\":\r\n?}", "993c-Bad value at character 6"},
    };
    for (const auto &[text, expected] : cases)
        EXPECT_EQ(errorOf([text = text] { rewritten(text.toString()); }), expected)
            << text.toString().toStdString();
}

TEST(JsonBag, KeepsWhatWasReadBeforeAFault) {
    JsonBag bag;
    EXPECT_EQ(errorOf([&] { bag.setJSON(uR"({"a":1,"b":[2],"c":[3,?]})"_s); }),
              "993c-Bad value at character 23");
    EXPECT_EQ(bag.JSON(), uR"({"a":1,"b":[2]})"_s);
}

TEST(JsonBag, StopsAtAThousandLevels) {
    EXPECT_EQ(rewritten(QString(1000, u'[') + QString(1000, u']')).size(), 2000);
    EXPECT_EQ(errorOf([] { rewritten(QString(100000, u'[')); }),
              "9948-Nested deeper than 1000 levels at character 1002");

    const auto circle = std::make_shared<JsonBag>();
    circle->setItem("self", circle);
    EXPECT_EQ(errorOf([&] { circle->JSON(); }), "9948-Document is nested deeper than 1000 levels");
    EXPECT_EQ(errorOf([&] { circle->Clone(); }), "9948-Document is nested deeper than 1000 levels");
    EXPECT_EQ(errorOf([&] { circle->setWhitespace(true); }),
              "9948-Document is nested deeper than 1000 levels");
    circle->Clear();
}

TEST(JsonBag, FollowsTheKeyRulesOfArrays) {
    JsonBag bag;
    bag.setJSON(u"[10,20,30]"_s);
    bag.setItem(10, 40);
    bag.setItem(2, "zwei");
    bag.setItem(nullptr, JsonValue());
    EXPECT_EQ(bag.JSON(), uR"([10,"zwei",30,40,null])"_s);
    bag.Remove(1);
    bag.Remove(9);
    bag.Remove(nullptr);
    EXPECT_EQ(bag.JSON(), uR"(["zwei",30,40,null])"_s);
    EXPECT_TRUE(bag.Item(5).isNull());
    EXPECT_TRUE(bag.Exists(4) && !bag.Exists(5) && !bag.Exists("1") && !bag.Exists(nullptr));
    EXPECT_EQ(bag.Name(77).toInt(), 77);

    EXPECT_EQ(errorOf([&] { bag.Item(0); }), "9-Subscript out of range");
    EXPECT_EQ(errorOf([&] { bag.CloneItem(5); }), "9-Subscript out of range");
    EXPECT_EQ(errorOf([&] { bag.setItem(0, 1); }), "9-Subscript out of range");
    EXPECT_EQ(errorOf([&] { bag.Item("a"); }), "9908-Array values can only be acessed by index");
    EXPECT_EQ(errorOf([&] { bag.setItem("a", 1); }),
              "990e-Array values can only be changed by index or added via Null");
    EXPECT_EQ(errorOf([&] { bag.Remove("a"); }), "991c-Must remove by index for arrays");
    EXPECT_EQ(errorOf([&] { bag.setIsArray(false); }),
              "9900-Cannot change IsArray setting after items have been added");
}

TEST(JsonBag, FollowsTheKeyRulesOfObjects) {
    JsonBag bag;
    for (int i = 0; i < 12; ++i) // more than are found by a scan
        bag.setItem(u"n%1"_s.arg(i), i);
    bag.setItem("n3", "moved");
    bag.Remove("n0");
    bag.Remove("absent");
    EXPECT_EQ(bag.Count(), 11);
    EXPECT_EQ(bag.Item("n4").toInt(), 4);
    EXPECT_EQ(bag.Item(11).toString(), u"moved"_s);
    EXPECT_EQ(bag.Name(11).toString(), u"n3"_s);
    EXPECT_TRUE(bag.Exists("n11") && !bag.Exists("N11") && !bag.Exists("n0"));

    EXPECT_EQ(errorOf([&] { bag.Item("N1"); }), "990c-Requested Item by key doesn't exist (case mismatch?)");
    EXPECT_EQ(errorOf([&] { bag.Item(nullptr); }), "9904-Key must be provided, a String or an index");
    EXPECT_EQ(errorOf([&] { bag.setItem(1, 1); }),
              "9910-Object values can only be changed or added by key not by index");
    EXPECT_EQ(errorOf([&] { bag.setItem("a", JsonBagPtr()); }),
              "990d-Only JsonBag documents can be stored as objects");
    EXPECT_EQ(errorOf([&] { bag.ItemJSON("n1"); }), "990a-Simple Item cannot be retrieved as JSON text");
    EXPECT_EQ(errorOf([&] { bag.Name(12); }), "9-Subscript out of range");
}

TEST(JsonBag, SharesStoredDocumentsAndCopiesClones) {
    JsonBag first, second;
    const JsonBagPtr shared = first.AddNewObject("child");
    second.setItem("child", shared);
    const JsonBagPtr copy = second.Clone();
    shared->setItem("a", 1);
    EXPECT_EQ(first.JSON(), uR"({"child":{"a":1}})"_s);
    EXPECT_EQ(second.JSON(), first.JSON());
    EXPECT_EQ(copy->JSON(), uR"({"child":{}})"_s);

    // Records of one list share their names until one changes.
    JsonBag list;
    list.setJSON(uR"([{"a":1,"b":2},{"a":3,"b":4}])"_s);
    list.Item(1).toDocument()->Remove("a");
    EXPECT_EQ(list.JSON(), uR"([{"b":2},{"a":3,"b":4}])"_s);

    list.setItemJSON(1, u"[5]"_s);
    EXPECT_ANY_THROW(list.setItemJSON(1, u"[5"_s));
    EXPECT_EQ(list.ItemJSON(1), u"[5]"_s);
}

TEST(JsonBag, IndentsWithTheSettingsOfTheWrittenDocument) {
    JsonBag bag;
    bag.setItem("a", 1);
    bag.AddNewArray("b")->setItem(nullptr, true);
    bag.AddNewObject("c");
    bag.setWhitespace(true);
    EXPECT_EQ(bag.JSON(),
              u"{\r\n    \"a\":1,\r\n    \"b\":[\r\n        true\r\n    ],\r\n    \"c\":{}\r\n}"_s);
    bag.setWhitespaceIndent(1);
    bag.setWhitespaceNewLine(u"\n"_s);
    EXPECT_EQ(bag.ItemJSON("b"), u"[\n true\n]"_s);
    EXPECT_EQ(errorOf([&] { bag.setWhitespaceIndent(33); }), "380-Invalid property value");
    EXPECT_EQ(errorOf([&] { bag.setWhitespaceNewLine({}); }), "380-Invalid property value");
    EXPECT_EQ(bag.WhitespaceIndent(), 1);
}

TEST(JsonBag, WritesEveryKindOfNumberShortest) {
    JsonBag bag;
    bag.setIsArray(true);
    for (const JsonValue &value : {JsonValue(0.1f), JsonValue(16777216.0f), JsonValue(2.0), JsonValue(-0.0),
                                   JsonValue(qint64(1) << 62), JsonValue(1.0 / 3)})
        bag.setItem(nullptr, value);
    EXPECT_EQ(bag.JSON(), u"[0.1,16777216,2,0,4611686018427387904,0.3333333333333333]"_s);

    bag.setItem(1, std::nan(""));
    EXPECT_EQ(errorOf([&] { bag.JSON(); }), "9940-Item \"\" value nan failed to serialize");
    bag.setItem(1, QDateTime(QDate(2024, 1, 1), QTime()));
    EXPECT_EQ(errorOf([&] { bag.JSON(); }), "9944-\"Item \" unknown/unsupported type = 7");
}

TEST(JsonBag, KeepsDecimalsExactly) {
    JsonBag bag;
    bag.setDecimalMode(true);
    bag.setJSON(u"[0.1,-12.50,[1234567890123456789012345678],1.5e3,25e-1,0.12345678901234567890123456789,0,"
                "1e-99999999999999999999]"_s);
    EXPECT_EQ(bag.JSON(),
              u"[0.1,-12.5,[1234567890123456789012345678],1500,2.5,0.1234567890123456789012345679,0,0]"_s);
    EXPECT_EQ(errorOf([&] { bag.setJSON(u"[79228162514264337593543950336]"_s); }),
              "9934-Number overflow or parse error at character 2");
}

TEST(JsonBag, ConvertsValuesForTheirReaders) {
    EXPECT_EQ(JsonValue("0").toInt(), 0);
    EXPECT_EQ(JsonValue(2.5).toInt(), 2);
    EXPECT_EQ(JsonValue(100000000.0).toString(), u"100000000"_s);
    bool ok = true;
    EXPECT_EQ(JsonValue("x").toInt(&ok), 0);
    EXPECT_FALSE(ok);
    EXPECT_EQ(JsonValue(1e10).toInt(&ok), 0);
    EXPECT_FALSE(ok);
    EXPECT_TRUE(JsonValue("True").toBool() && JsonValue(1).toBool() && !JsonValue().toBool());
}
