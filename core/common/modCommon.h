// Shared rules for names, paths, durations, numbers, colours and codes. Each section has a source file.
#pragma once
#include <QDateTime>
#include <QStringList>
#include <optional>

namespace modCommon {

// Names and keys (modCommon_names.cpp)

// Identifiers hold letters without accents, Ñ, digits and . \ / _
bool HasInvalidNameChars(QStringView text);

struct PasswordFaults {
    bool tooShort = false;
    bool noUpper = false;
    bool noLower = false;
    bool noDigit = false;
    bool none() const { return !tooShort && !noUpper && !noLower && !noDigit; }
};
PasswordFaults CheckPasswordRules(QStringView password);

// A new record id: the present stamp, three letters and the suffix.
QString MakeUniqueName(const QString &suffix = {});
QString JoinKeyParts(const QString &a, const QString &b, const QString &c);
// Writes "=" inside the names of a list "name=value,name=value" as %61. An element without "=" makes the
// result empty and is handed out.
QString EscapePairNames(const QString &list, QString *offendingElement = nullptr);

struct DelimitedPiece {
    QString inner; // between the marks; empty without a closing one
    QString rest;  // what follows a piece at the start, or stands before another one
    bool atStart = false;
};
std::optional<DelimitedPiece> ExtractDelimited(const QString &text, const QString &open,
                                               const QString &close);

// "/" and "\" both separate folders.
QString FileNameOfPath(const QString &path, bool keepExtension);
QString FolderOfPath(const QString &path);
QString FileExtension(const QString &name);
// Counts from 1; 0 when the text is not there.
int LastPositionOf(const QString &text, const QString &searched);

// Durations and short times (modCommon_names.cpp)

QString DateToShortText(const QDateTime &date); // 5/3 14:07
QString SecondsToMinSecText(int seconds);       // 2'05''
QString SecondsToDurationText(double seconds);  // 1:02:05
// Throws a type mismatch for a text that is no duration.
int DurationTextToSeconds(const QString &text);
inline double SafeDivide(double a, double b) {
    return b == 0 ? 0 : a / b;
}

} // namespace modCommon
