// A run-time error that callers may trap: a number and a description.
#pragma once
#include <QString>
#include <exception>

class RunTimeError : public std::exception {
public:
    RunTimeError(int number, const QString &description) : m_number(number), m_description(description) {
        m_what = QString(QString::number(number) + QLatin1String("-") + description).toUtf8();
    }

    int number() const { return m_number; }
    const QString &description() const { return m_description; }
    // "number-description", the form in which messages show it.
    const char *what() const noexcept override { return m_what.constData(); }

    // Numbers that conversions use.
    enum Number {
        InvalidArgument = 5,
        Overflow = 6,
        SubscriptOutOfRange = 9,
        DivisionByZero = 11,
        TypeMismatch = 13,
        PathAccess = 75,
        InvalidPropertyValue = 380
    };

private:
    int m_number;
    QString m_description;
    QByteArray m_what;
};
