#include "core/common/Evaluator.h"

#include "platform/regional.h"
#include "tests/support/print.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

class EvaluatorTest : public testing::Test {
protected:
    EvaluatorTest() { localform::setDecimalSymbol(u"."_s); }
    ~EvaluatorTest() override { localform::setDecimalSymbol({}); }
};

TEST_F(EvaluatorTest, Computes) {
    const std::pair<const char *, double> cases[] = {
        {"2*3+1", 7},
        {"1-2*3", -5},
        {"(1+2)*3", 9},
        {"10/4", 2.5},
        {" 2*3 ", 6},
        {".5*2", 1},
        {"1,5*2", 3},
        {"1.5E+3", 1500},
        {"2E-3", 0.002},
        {"7>=5", 1},
        {"3<2", 0},
        {"1<2<3", 1},
        {"1<>2", 0},
        {"(1<2)", 0},
        {"-1>0", 0},
        {"5>-1", 1},
        {"1+2>2", 1},
        {"2 >= 3", 0},
        {"1/0<1", 1},
        {"-2^2", -4},
        {"2^(-1)", 0.5},
        {"2*(-3)", -6},
        {"5+-3", 2},
        {"2*sin(0)+1", 1},
        {"max(1;2;3)", 3},
        {"MAX(4;-1)", 4},
        {"min(2*3;5)", 5},
        {"zero(7)", 0},
        {"int(-1.5)+fix(-1.5)", -3},
        {"arcsec(-1)/pi(1)", 1},
        {"arcsin(1)-arccos(0)", 0},
        {"datediffmin(20240101080000;20240101093000)", 90},
        {"datediffsec(20240101080100;20240101080000)", -60},
        {"datediffmin(;20240101080000)", 0},
    };
    Evaluator evaluator;
    for (const auto &[expression, expected] : cases) {
        double result = -1;
        QString error = u"kept"_s;
        EXPECT_EQ(evaluator.Evaluate(QString::fromLatin1(expression), result, error), 0) << expression;
        EXPECT_NEAR(result, expected, 1e-9) << expression;
        EXPECT_TRUE(evaluator.Assigned());
        EXPECT_EQ(error, u"kept"_s);
        EXPECT_EQ(evaluator.BolDatesBased(), QLatin1StringView(expression).contains("(2024"_L1))
            << expression;
    }
}

TEST_F(EvaluatorTest, TellsWhatIsWrong) {
    const std::pair<QString, int> cases[] = {
        {u""_s, Evaluator::WrongSyntax},
        {u"2 * 3"_s, Evaluator::WrongSign},
        {u"1+2)"_s, Evaluator::WrongBracket},
        {u"(1+2"_s, Evaluator::WrongBracket},
        {u"1.2.3"_s, Evaluator::WrongSeparator},
        {u"1/0"_s, Evaluator::DivisionByZero},
        {u"2e-3"_s, Evaluator::WrongSign},
        {u"abs(1)>2"_s, Evaluator::WrongSign},
        {u"2^3^2"_s, Evaluator::WrongSyntax},
        {u"2^-1"_s, Evaluator::WrongSyntax},
        {u"2*-3"_s, Evaluator::WrongSyntax},
        {u"5--3"_s, Evaluator::WrongSyntax},
        {u"ABS(-2)"_s, Evaluator::WrongSyntax},
        {u"pi()"_s, Evaluator::WrongSyntax},
        {u"sqr(-1)"_s, Evaluator::WrongFunction},
        {u"log(0)"_s, Evaluator::WrongFunction},
        {u"cotan(0)"_s, Evaluator::WrongFunction},
        {u"datediffmin(20240101080000)"_s, Evaluator::WrongFunction},
        {u"max(1;min(2;3))"_s, Evaluator::WrongBracket},
        {QString(100000, u'('), Evaluator::WrongBracket},
        {QString(100000, u'(') + u'1' + QString(100000, u')'), Evaluator::WrongBracket},
    };
    Evaluator evaluator;
    for (const auto &[expression, code] : cases) {
        double result = -1;
        QString error;
        EXPECT_EQ(evaluator.Evaluate(expression, result, error), code) << expression.left(40).toStdString();
        EXPECT_EQ(result, 0);
        EXPECT_TRUE(error.contains(expression)) << error.left(80).toStdString();
        EXPECT_FALSE(evaluator.Assigned());
    }
}

TEST_F(EvaluatorTest, FindsCommonMultiplesAndReplacesTexts) {
    QList<double> factors = {7};
    EXPECT_EQ(Evaluator::LCM({4, 0, 6}, factors), 12);
    EXPECT_EQ(factors, QList<double>({7, 3, 0, 2}));
    EXPECT_EQ(Evaluator::LCM({0}, factors), 0);
    EXPECT_EQ(Evaluator::ReplaceText(u"aa"_s, u"a"_s, u"aa"_s), u"aaaa"_s);
    EXPECT_EQ(Evaluator::ReplaceText(u"aa"_s, {}, u"b"_s), u"aa"_s);
}

} // namespace
