// Evaluates formulas of numbers, + - * / ^, comparisons, brackets and functions. Variables are replaced by
// their values before (modCommon::FillQuotedNames). Numbers have the regional form.
#pragma once
#include <QStringList>

class Evaluator {
public:
    enum ErrorCode {
        NoError = 0,
        WrongSeparator = 1,
        WrongSyntax = 2,
        DivisionByZero = 3,
        WrongSign = 4,
        WrongBracket = 8,
        WrongFunction = 16,
    };

    // Answers with the code. On an error the result is 0 and the text tells what is wrong; else it stays as
    // it was.
    int Evaluate(const QString &expression, double &result, QString &error);

    const QString &Expression() const { return m_expression; }
    void setExpression(const QString &expression) { m_expression = expression; }
    double Result(); // of the expression as it stands
    int Error() const { return m_error; }
    bool Assigned() const { return m_assigned; }          // the last result is good
    bool BolDatesBased() const { return m_isDatesBased; } // the last formula compared two dates

    // Parts a comparison before each operator that follows a digit.
    static QStringList SplitToMonomialsN(const QString &text, const QStringList &signs);
    // Least common multiple of the values that are not 0; adds how often each value fits into it.
    static double LCM(const QList<double> &values, QList<double> &factors);
    static QString ReplaceText(QString source, const QString &searched, const QString &inserted);

private:
    struct Operand {
        double value = 0;
        QString rest; // what follows it
    };
    struct Call {
        QString arguments;
        QString rest;
    };

    double fail(ErrorCode code); // the first error counts
    double checked(double value, ErrorCode code = WrongFunction);
    QString message() const;

    double evaluateExpression(const QString &text);
    double evaluateSum(QString text);
    bool comparisonHolds(const QString &left, const QString &right);
    double comparedValue(const QString &side);
    QStringList splitToTerms(const QString &text, QChar sign1, QChar sign2);
    double evaluateTerm(const QString &term);
    double evaluateFactor(const QString &factor, QChar &operation);
    Operand readOperand(const QString &text);
    Operand readNumber(const QString &text);
    Call extractBracket(const QString &text);

    // Evaluator_functions.cpp
    double evaluateFunction(const QString &name, const QString &arguments);
    double extreme(const QStringList &arguments, bool largest);
    double dateDifference(const QStringList &arguments, int seconds);

    QString m_expression;
    int m_error = NoError;
    int m_level = 0; // open brackets
    bool m_assigned = false;
    bool m_isDatesBased = false;
};
