#include "core/db/keyRange.h"

#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"

using namespace Qt::StringLiterals;

namespace {

// All records are of this century. Wider limits would also read the rows of M10 to M19 for those of M1: many,
// where nothing of M1 follows.
const QString oldest = u"20"_s;
const QString newest = u"21"_s;

QString range(const QString &machine, const QString &from, const QString &upperComparison, const QString &to,
              const QString &column) {
    return column + u">="_s + sqlText(machine + std::max(from, oldest)) + u" AND "_s + column +
           upperComparison + sqlText(machine + std::min(to, newest)) + u" AND CHAR_LENGTH("_s + column +
           u")="_s + QString::number(machine.toUcs4().size() + VarnekUtiCommon::stampLength);
}

} // namespace

QString machineRange(const QString &machine, const QString &from, const QString &to, const QString &column) {
    return range(machine, from, u"<"_s, to.isEmpty() ? newest : to, column);
}

// Of many machines over a long time the server would compare each row with each of the ranges.
static bool areTooMany(const QStringList &machines, const QString &from, const QString &to) {
    constexpr int few = 10, month = 31 * 24 * 3600;
    return machines.size() > few && (from.size() < VarnekUtiCommon::stampLength || to.isEmpty() ||
                                     VarnekUtiCommon::StampAfter(from, month) < to);
}

QString machineRanges(const QStringList &machines, const QString &from, const QString &to) {
    if (areTooMany(machines, from, to))
        return u"(LEFT(MachDate,CHAR_LENGTH(MachDate)-%1) IN (%2) AND RIGHT(MachDate,%1)>=%3 AND "
               "RIGHT(MachDate,%1)<%4)"_s.arg(QString::number(VarnekUtiCommon::stampLength),
                                              sqlTextList(machines), sqlText(from),
                                              sqlText(to.isEmpty() ? newest : to));
    QStringList ranges;
    for (const QString &machine : machines)
        ranges << machineRange(machine, from, to);
    return u"(("_s + ranges.join(u") OR ("_s) + u"))"_s;
}

QString machineUntil(const QString &machine, const QString &stamp, const QString &column) {
    return range(machine, {}, u"<="_s, stamp, column);
}

QString keyBegins(const QString &beginning, const QString &column) {
    QString pattern;
    for (const QChar c : beginning) {
        if (c == u'_' || c == u'%' || c == u'!')
            pattern += u'!';
        pattern += c;
    }
    return column + u" LIKE "_s + sqlText(pattern + u'%') + u" ESCAPE '!'"_s;
}
