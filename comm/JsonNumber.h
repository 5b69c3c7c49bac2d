// Numbers of JSON texts: no locale, the shortest digits that read back as the same number.
#pragma once
#include <QString>
#include <optional>

// Plain digits with a point; an exponent only below 1e-6 and from 1e21 on. Empty for what is no finite
// number.
QString jsonNumberText(double number);
QString jsonNumberText(float number);

// None when the text is no number or too large for one; what is too small is 0.
std::optional<double> jsonDouble(const QByteArray &text);
// The number in plain digits, rounded to what 96 bits and 28 places hold; none when it is too large.
std::optional<QString> jsonDecimal(const QByteArray &text);
