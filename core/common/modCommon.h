// Shared rules for names, paths, durations, numbers, colours and codes. Each section has a source file.
#pragma once
#include <QDateTime>
#include <QStringList>
#include <optional>

namespace odbc {
class Connection;
}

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
// An element of such a list, taken apart at its last "="; nothing without one.
std::optional<std::pair<QString, QString>> SplitKeyValue(const QString &element);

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
// Hours, minutes and seconds, or seconds alone; two parts count as none. Throws a type mismatch for a text
// that is no duration.
int DurationTextToSeconds(const QString &text);
inline double SafeDivide(double a, double b) {
    return b == 0 ? 0 : a / b;
}

// Numbers, versions and formulas (modCommon_numbers.cpp)

// At most three decimals, no trailing zeros, in the regional form. What would be 0 then has more.
QString FormatNumberText(double value, bool asPercentage = false);
double ParseNumberText(const QString &text); // 0 for a text that is no number
QString TrimDecimals(double value, int decimals);
QString TruncateDecimals(double value, int decimals); // cut, not rounded
// Never with an exponent: such a value gets digits - 2 decimals.
QString PlainNumberText(double value, int digits);
double RoundUp(double value);

QString GetBuildText(); // 2024-07 (Build 684)

// Replaces each name that stands in double quotes by its value, or by 0 when it has none.
QString FillQuotedNames(QString formula, const QString &commaListOfNames, const QStringList &values);

struct DashParts {
    QString head;
    QString tail; // behind the last "-"; empty without one
};
DashParts SplitLastDashPart(const QString &code);

// Periodic tasks (modCommon_periods.cpp)

// Start of the year, month, week or day that holds the date, at that time of day; a period under a day began
// so many minutes before now. Weekdays count from Sunday = 1.
QDateTime PeriodStart(const QDateTime &date, int minutes, QStringView timeOfDay, int weekday);
// Week 1 holds 1 January; each further one begins on the first day of the week (0 Sunday).
int GetWeekNumber(const QDate &date, int firstDay);

// The intervals at which a task comes due. The shortest one above 0 counts for its class, the first one that
// is not 0 for its state.
struct TaskInterval {
    double quantity = 0; // pieces
    double minutes = 0;
    double productionMinutes = 0;
};
// 0 none, 1 launched on events, 2 daily, 3 weekly, 4 every two weeks, 5 monthly, n every n - 4 months.
// The rate is in pieces a second.
int IntervalClass(float rate, const TaskInterval &interval, bool isLaunchedOnEvents);

struct DueTask {
    QDateTime due;
    TaskInterval interval;
    float toleranceAfter = 0; // percent of the interval
    QString team;
    QString userTeams; // comma list
    QDateTime shiftStart;
    QDateTime shiftEnd;
};
struct DueState {
    int colorRole = 0;
    int minutesLeft = 0; // until the tolerance ends
};
// WHITE: the tolerance is over; RED: half of it is; GREEN: for the user's teams in this shift; else YELLOW.
DueState TaskDueState(const QDateTime &now, double rate, const DueTask &task);

// Colours and state texts (modCommon_colors.cpp)

// What a colour is for. Records store roles; each colour scheme has its own colours for them.
enum ColorRole {
    WHITE,
    ORANGE,
    LIGHT_ORANGE,
    GREEN_LIGHT,
    GREEN,
    GREEN_DARK,
    YELLOW,
    RED,
    BLUE,
    BLACK,
    GREY_LIGHT,
    GREY,
    GREY_DARK,
    GREY_DARKER,
    DARK_NIGHT,
    TARSK = 16,
    INDIGO = 18,
    PURPLE,
    GREY_MID,
    BUTTON, // and whatever tells nothing
    TITLE,
    PAPER = 28,
};
constexpr int colorSchemes = 6;
// red + 256 * green + 65536 * blue. Schemes 0, 1 and 4 are light, 2, 3 and 5 dark; roles 21 to 28 follow the
// brightness of the scheme. With noBackground WHITE becomes black.
int GetThemeColor(int scheme, int role, bool noBackground = false);
int PresentColor(int role); // in this terminal's scheme
bool IsDarkScheme(int scheme);
int SchemeWith(int scheme, bool isDark); // the same colours by day or by night

int TimeUseTypeColorRole(int timeUseType);
int ScheduleStateColorRole(int state, bool isMarked);
int ProductStateColorRole(int state);

QString StateCodeToText(int timeUseType); // PRO, IDL, DEP, FAI, UNS
QString FailureCodeText(int index);
bool IsFailureCodeText(const QString &text);

// Scrambled texts and hexadecimal codes (modCommon_codes.cpp). They work on Windows-1252 bytes.

QString EncryptChars(const QString &text, const QString &key); // its own inverse
QString EncryptText(const QString &text, const QString &key);
QString DecryptText(const QString &codes, const QString &key);
QString TextToHexCodes(const QString &text); // "x=" and the codes, for links

// Tables and the statements of change records (modCommon_sql.cpp)

// Configuration, of which every terminal keeps a whole copy. The code is compared exactly.
bool IsLocalCopyTable(const QString &table);

QString EscapeSqlText(QString text);
QString CommaToPoint(QString text);
// The literal of a value for a column of that ODBC type. Throws a type mismatch when a number column gets a
// text that is no number.
QString SqlValueText(int type, const QString &value);
// Conditions or assignments ("column", operator, value; joined by "|") as SQL. Throws for a column that the
// table doesn't have and for an element without an operator.
QString BuildConditionList(odbc::Connection &connection, const QString &list, const QString &table,
                           const QString &separator);
// The statement of one change record; false, and then nothing may be executed, when it names an unknown
// table, column or operation, or holds a value that doesn't fit. With keyFirst an insert that was refused
// becomes the update of the row with the same key.
bool BuildChangeSql(odbc::Connection &connection, const QString &table, const QString &operation,
                    const QString &values, const QString &conditions, bool keyFirst, QString &sql,
                    QString *error = nullptr);
// Picks the row that an insert with these values adds.
QString KeyCondition(odbc::Connection &connection, const QString &table, const QString &values);

// Each "@" is a place, filled in order; without an argument it becomes empty.
QString FillAtPlaceholders(const QString &text, const QStringList &arguments);
// A text of the central message table in a language (empty: the current one), with its places filled; the key
// itself when there is none. Its places are "@1" to "@5" or plain "@".
QString LookupLangText(const QString &key, const QString &language = {}, const QStringList &arguments = {});

// Areas directly below an area, as far as the person (empty: anybody) has rights for the upper one.
QStringList GetChildLines(const QString &personId, const QString &lineId);
// The area itself and all below it.
QStringList AreasWithin(const QString &personId, const QString &lineId);

// Add-ons and the server's state (modCommon_addons.cpp)

QString ServerAvailabilityText(int status); // empty when it is available
bool CheckServerAvailable(int status, QString &message);
// Hands "action arguments" to a component of the company's add-on library, which may write a message. False
// without a library, and when the add-on refused or failed; these two reach the log.
bool InvokeAddOn(const QString &component, const QString &action, const QString &arguments, QString &message);

} // namespace modCommon
