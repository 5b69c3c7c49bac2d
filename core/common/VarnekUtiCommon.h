// Time stamps, checks of typed texts, bit sets and small conversions, used everywhere.
#pragma once
#include <QDateTime>
#include <QStringList>
#include <QVariant>
#include <optional>

namespace VarnekUtiCommon {

// A stamp is yyyymmddhhnnss, a day stamp yyyymmdd: both sort in time order.
QString DateToStamp(const QDateTime &date);
QString DateToDayStamp(const QDateTime &date);
// The time counts only in a stamp of exactly 14 characters; fields out of range roll over. A text without
// a year gives the empty date.
QDateTime StampToDate(QStringView stamp);
QString StampToTimeText(QStringView stamp); // hh:nn:ss
// A key that ends with a stamp, as MachDate does: the stamp, and what stands before it.
constexpr int stampLength = 14;
inline QString StampOf(const QString &key) {
    return key.right(stampLength);
}
inline QString WithoutStamp(const QString &key) {
    return key.left(std::max<qsizetype>(0, key.size() - stampLength));
}
QString DateToTimeText(const QDateTime &date);
// Whole seconds from one stamp to another, and the stamp so many seconds later.
int SecondsBetween(QStringView start, QStringView end);
QString StampAfter(QStringView stamp, qint64 seconds);

// Stamp of the program's clock.
QString GetNowStamp();
// The same, followed by the milliseconds since midnight of the computer's own clock.
QString GetNowStampMs();

// With dayFirst the text is day/month/year, whatever else would fit. Throws a type mismatch for a text that
// is no date.
QDateTime ParseDateText(QStringView text, bool dayFirst);
// A time on the day of the empty date; hours past 23 roll over.
QDateTime TimeTextToDate(QStringView text);
QDateTime DateWithTimeText(const QDateTime &date, QStringView timeText);

// What a typed text stands for: the types of user-defined fields.
enum ValueType {
    NumberValue = 0,
    DigitsValue = 1,
    DateValue = 2,
    TimeValue = 3,
    TextValue = 4,
    IpAddressValue = 5,
    TimeWithSecondsValue = 6,
    ChoiceValue = 7,
    PairListValue = 8,
    FreeTextValue = 9,
    DateTimeValue = 10,
    DateTimeWithSecondsValue = 11,
    MultipleChoiceValue = 12,
    MacAddressValue = 13,
    PercentValue = 14,
    AutoNumberValue = 15,
    ButtonValue = 16,
    PortValue = 17,
    DateFromTodayValue = 18,
    TimeFromNowValue = 19,
    TimeWithSecondsFromNowValue = 20,
    DateTimeFromNowValue = 21,
    DateTimeWithSecondsFromNowValue = 22,
    EMailValue = 23,
};

// Types without a check are always valid; only a plain text may be empty. A pair list and a percentage are
// rewritten in their stored form.
bool IsValidValue(QString &text, int type);
bool IsValidValue(const QString &text, int type);
int CountColons(QStringView text);
// Hours of one or two digits, minutes and, if asked for, seconds of two.
bool IsValidTimeText(QStringView text, bool withSeconds);

// The three times in the answer to a communication test, each as a stamp and its milliseconds since midnight.
struct ReplyTimes {
    struct Moment {
        QString stamp;
        int milliseconds = 0;
    };
    Moment sent;
    Moment answered;
    Moment received;
};
// Nothing when the line is too short or damaged.
std::optional<ReplyTimes> ParseReplyTimeFields(QStringView line);

struct Condition {
    QString left;
    QString operation; // "<=", "(RG)", ...
    QString right;
};
// Takes a stored condition apart at its first operator. Throws when it has none.
Condition SplitCondition(const QString &text);

// Every word occurs in the text, or begins it; letter case doesn't count.
bool ContainsAllWords(const QString &text, bool asPrefix, const QStringList &words);

QString NumberToBinaryText(double number);
qint64 BinaryTextToNumber(QStringView digits);
// Sets of up to 63 bits. A negative number counts as an empty set.
bool IsBitSet(qint64 number, int bit);
qint64 SetBit(qint64 number, int bit);
qint64 ClearBit(qint64 number, int bit);

// To the range -32767 to 32767, halves to the even neighbour.
int ClampToInteger(double number);
inline int MaxInteger(int first, int second) {
    return second > first ? second : first;
}
// A counter that passes the top of 32 bits goes on at the bottom of the positive range.
int AddWrapped(int first, int second);

struct SingleRange {
    float largest = 0;
    float smallest = 0;
};
SingleRange SingleMinMax(const QList<float> &values);

// AAB, AAC, ... ZZZ, AAA: keeps ids apart that are made within one second.
QString NextLetterCode();
QString ToBase36(qint64 number);
QString PadLeft(const QString &text, int length, const QString &pad);
QString RemoveLineBreaks(QString text);
// Of the text's single-byte form. A long text is summed up piece by piece with the sum so far.
int TextChecksum(QStringView text, int sumSoFar = 0);
// The regional text of a column's value; empty for null.
QString FieldToText(const QVariant &value);

// Index of the last element, -1 for an empty list.
template <typename T>
int SafeUBound(const QList<T> &list) {
    return int(list.size()) - 1;
}

} // namespace VarnekUtiCommon
