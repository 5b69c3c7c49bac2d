/*
 * Turns numbers into JSON text with std::to_chars and back with std::from_chars. Both directions
 * work on plain Latin-1 or byte text and report failure as an empty result, not by throwing.
 * jsonDecimal first lets jsonDouble check the syntax and range, then reads the same digits again
 * into a 128-bit integer, so no digit passes through binary rounding. Exponents are searched for
 * as a lower-case e, so callers must pass them in that form.
 */
#include "comm/JsonNumber.h"
#include <charconv>
#include <cmath>

namespace {

// A template rather than one function for double: the shortest digits depend on the type, so the
// float 0.1f gives 0.1, while widened to double it would give 0.10000000149011612.
template <typename Number>
QString shortestText(Number number) {
    if (!std::isfinite(number))
        return {};
    // Zero lies below 1e-6 and would come out in exponent form; negative zero loses its sign here
    // too.
    if (number == 0)
        return QStringLiteral("0");
    const Number size = std::abs(number);
    const bool plain = size >= Number(1e-6) && size < Number(1e21);
    char buffer[64];
    const auto end = std::to_chars(buffer, buffer + sizeof buffer, number,
                                   plain ? std::chars_format::fixed : std::chars_format::scientific)
                         .ptr;
    return QString::fromLatin1(buffer, end - buffer);
}

constexpr int MaxDecimalPlaces = 28;
constexpr unsigned __int128 MaxDecimal = (static_cast<unsigned __int128>(1) << 96) - 1;

QString digitsOf(unsigned __int128 number) {
    QString digits;
    for (; number > 0; number /= 10)
        digits.prepend(QChar(u'0' + static_cast<int>(number % 10)));
    return digits;
}

} // namespace

QString jsonNumberText(double number) {
    return shortestText(number);
}
QString jsonNumberText(float number) {
    return shortestText(number);
}

std::optional<double> jsonDouble(const QByteArray &text) {
    double number = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
    if (end != text.end() || error == std::errc::invalid_argument)
        return {};
    // The same error stands for too large and too small, and number is not set, so the text has to
    // tell: 1e-400 becomes 0, 1e400 gives none.
    if (error == std::errc::result_out_of_range) {
        const bool tooSmall =
            text.contains('e') ? text.contains("e-") : text.startsWith('0') || text.startsWith("-0");
        return tooSmall ? std::optional(0.0) : std::nullopt;
    }
    return number;
}

std::optional<QString> jsonDecimal(const QByteArray &text) {
    const std::optional<double> value = jsonDouble(text);
    if (!value)
        return {};
    if (*value == 0) // its exponent may be too long for a number
        return QStringLiteral("0");
    const qsizetype exponentAt = text.indexOf('e');
    const QByteArray mantissa = exponentAt < 0 ? text : text.first(exponentAt);
    // Counts the digits after the point; below zero it counts the zeros still to append. 1.5e3
    // starts at -3, the 5 makes it -2, and 15 becomes 1500.
    qint64 places = exponentAt < 0 ? 0 : -text.mid(exponentAt + 1).toLongLong();

    // Digits beyond the 37th cannot matter.
    unsigned __int128 number = 0;
    constexpr unsigned __int128 full = ~static_cast<unsigned __int128>(0) / 100;
    bool afterPoint = false;
    for (const char c : mantissa) {
        if (c == '.') {
            afterPoint = true;
        } else if (c != '-') {
            // A digit that no longer fits is dropped: before the point it lowers places by one to
            // keep the magnitude, after the point it changes nothing.
            const bool taken = number < full;
            if (taken)
                number = number * 10 + (c - '0');
            places += (afterPoint ? 1 : 0) - (taken ? 0 : 1);
        }
    }
    for (; places < 0; ++places) {
        if (number > MaxDecimal / 10)
            return {};
        number *= 10;
    }
    unsigned __int128 divisor = 1;
    // Each round gives up one place until the value fits. 6e-29 has 29 places, so the divisor
    // becomes 10 and (6 + 5) / 10 leaves 1 at the 28th place.
    while (places > MaxDecimalPlaces || number / divisor > MaxDecimal) {
        if (places == 0)
            return {};
        if (divisor > number)
            return QStringLiteral("0");
        divisor *= 10;
        --places;
    }
    number = (number + divisor / 2) / divisor;
    for (; places > 0 && number % 10 == 0; --places)
        number /= 10;

    // The padding puts a digit before the point: 5 with 3 places becomes 0005, then 0.005. It also
    // supplies the 0 where digitsOf returns an empty text.
    QString digits = digitsOf(number).rightJustified(places + 1, u'0');
    if (places > 0)
        digits.insert(digits.size() - places, u'.');
    return text.startsWith('-') ? u'-' + digits : digits;
}
