#include "data/record/Peri.h"

#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "data/machine/Devi.h"
#include "data/people/Shif.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;

QStringList Peri::Load() {
    constexpr int digits = 10;
    QStringList rows;
    for (const Peri &period : record::load<Peri>({.table = u"Peri"_s})) {
        const QString minutes = QString::number(std::abs(qint64(period.Min))).rightJustified(digits, u'0');
        rows << QStringList{
            period.Id,
            (period.Min < 0 ? u"-"_s : QString()) + minutes,
            QString::number(period.Nat),
            period.Id_Shift,
            {}}.join(u'\t');
    }
    return rows;
}

QStringList Peri::LoadId() {
    return columnTexts({.table = u"Peri"_s, .fields = u"Id"_s});
}

QDateTime Peri::GetDate(const QString &period) {
    Peri found;
    if (!record::loadById(period, found))
        return clockwork::emptyDate();
    const QDateTime now = Regional::SafeNow();
    if (found.Nat == Rolling)
        return now.addSecs(-60 * qint64(found.Min));
    const QString startsAt = Shif::GetTimeStart(found.Id_Shift);
    if (!VarnekUtiCommon::IsValidTimeText(startsAt, false))
        return clockwork::emptyDate();
    QDateTime start, end;
    QString shift;
    const QDateTime shiftStart = Shif::GetTime({}, now, false, start, end, shift);
    const int sunday = 1;
    return modCommon::PeriodStart(shiftStart, found.Min, startsAt, CurrentDevice().FDOW + sunday);
}

bool Peri::GetMaxPeriodIdx(const QList<int> &notUseful, int &number) {
    number = 0;
    int longest = 0;
    int current = 0;
    for (const Peri &period : record::load<Peri>({.table = u"Peri"_s})) {
        ++current;
        if (period.Min > longest && !notUseful.contains(current)) {
            longest = period.Min;
            number = current;
        }
    }
    return number != 0;
}
