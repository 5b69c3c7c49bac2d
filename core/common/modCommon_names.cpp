// Names, keys, paths and durations.
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/common/modCommon.h"
#include "core/system/RunTimeError.h"
#include "platform/regional.h"
#include <QRegularExpression>
#include <cmath>

using namespace Qt::StringLiterals;

namespace modCommon {
namespace {

bool isBetween(QChar character, char16_t first, char16_t last) {
    return character >= first && character <= last;
}
bool isUpper(QChar character) {
    return isBetween(character, u'A', u'Z');
}
bool isLower(QChar character) {
    return isBetween(character, u'a', u'z');
}
bool isDigit(QChar character) {
    return isBetween(character, u'0', u'9');
}

qsizetype lastSeparator(const QString &path) {
    return std::max(path.lastIndexOf(u'/'), path.lastIndexOf(u'\\'));
}

QString twoDigits(int number) {
    return VarnekUtiCommon::PadLeft(QString::number(number), 2, u"0"_s);
}

QString grouped(qint64 number) {
    return localform::fixedText(double(number), 0, localform::Grouping::Thousands);
}

double numberOf(const QString &text) {
    const auto number = localform::toNumber(text);
    if (!number)
        throw RunTimeError(RunTimeError::TypeMismatch, u"Type mismatch"_s);
    return *number;
}

} // namespace

bool HasInvalidNameChars(QStringView text) {
    return std::any_of(text.begin(), text.end(), [](QChar character) {
        return !isDigit(character) && !isLower(character) && !isUpper(character) &&
               !QStringView(u"Ññ.\\/_").contains(character);
    });
}

PasswordFaults CheckPasswordRules(QStringView password) {
    return {password.size() < 7, std::none_of(password.begin(), password.end(), isUpper),
            std::none_of(password.begin(), password.end(), isLower),
            std::none_of(password.begin(), password.end(), isDigit)};
}

QString MakeUniqueName(const QString &suffix) {
    return VarnekUtiCommon::GetNowStamp() + VarnekUtiCommon::NextLetterCode() + suffix;
}

QString JoinKeyParts(const QString &a, const QString &b, const QString &c) {
    return a + u'_' + b + u'_' + c;
}

QString EscapePairNames(const QString &list, QString *offendingElement) {
    if (list.isEmpty())
        return {};
    QStringList pairs = list.split(u',');
    for (QString &pair : pairs) {
        const qsizetype valueAt = pair.lastIndexOf(u'=');
        if (valueAt < 0) {
            if (offendingElement)
                *offendingElement = pair;
            return {};
        }
        pair = pair.left(valueAt).replace(u'=', u"%61"_s) + pair.mid(valueAt);
    }
    return pairs.join(u',');
}

std::optional<std::pair<QString, QString>> SplitKeyValue(const QString &element) {
    const qsizetype valueAt = element.lastIndexOf(u'=');
    if (valueAt < 0)
        return std::nullopt;
    return std::pair(element.left(valueAt).trimmed().replace(u"%61"_s, u"="_s),
                     element.mid(valueAt + 1).trimmed());
}

std::optional<DelimitedPiece> ExtractDelimited(const QString &text, const QString &open,
                                               const QString &close) {
    const qsizetype openAt = text.indexOf(open);
    if (openAt < 0)
        return std::nullopt;
    const qsizetype innerAt = openAt + open.size();
    const qsizetype closeAt = text.indexOf(close, innerAt);
    DelimitedPiece piece;
    piece.atStart = openAt == 0;
    if (closeAt >= 0)
        piece.inner = text.mid(innerAt, closeAt - innerAt);
    if (!piece.atStart)
        piece.rest = text.left(openAt);
    else
        piece.rest = closeAt < 0 ? text : text.mid(closeAt + close.size());
    return piece;
}

QString FileNameOfPath(const QString &path, bool keepExtension) {
    const QString name = path.mid(lastSeparator(path) + 1);
    return keepExtension ? name : name.section(u'.', 0, 0);
}

QString FolderOfPath(const QString &path) {
    return path.left(std::max<qsizetype>(lastSeparator(path), 0));
}

QString FileExtension(const QString &name) {
    return name.mid(name.lastIndexOf(u'.') + 1);
}

int LastPositionOf(const QString &text, const QString &searched) {
    return int(text.lastIndexOf(searched)) + 1;
}

QString DateToShortText(const QDateTime &date) {
    return date.toString(u"d/M HH:mm"_s);
}

QString SecondsToMinSecText(int seconds) {
    const qint64 length = std::abs(qint64(seconds));
    return (seconds < 0 ? u"-"_s : QString()) + grouped(length / 60) + u'\'' + twoDigits(length % 60) +
           u"''"_s;
}

QString SecondsToDurationText(double seconds) {
    const qint64 length = Regional::CSafeLng(std::abs(seconds));
    return (seconds < 0 && length > 0 ? u"-"_s : QString()) + grouped(length / 3600) + u':' +
           twoDigits(length / 60 % 60) + u':' + twoDigits(length % 60);
}

// Hours are whole and may be grouped: 1,234:05:06.
static QString withoutGroups(QString hours) {
    static const QRegularExpression groupMark(u"[.,\\s](?=\\d{3}(\\D|$))"_s);
    return hours.remove(groupMark);
}

int DurationTextToSeconds(const QString &text) {
    if (text.isEmpty())
        return 0;
    const QStringList parts = text.split(u':');
    if (parts.size() == 2) // minutes or hours? Nobody can tell.
        return 0;
    const double seconds = parts.size() < 3 ? numberOf(text)
                                            : numberOf(withoutGroups(parts[0])) * 3600 +
                                                  numberOf(parts[1]) * 60 + numberOf(parts[2]);
    return Regional::CSafeLng(seconds);
}

} // namespace modCommon
