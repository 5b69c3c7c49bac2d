/*
 * Works out when a period began and which period is the longest. A rolling one reaches back from
 * now by its minutes, the others need the start time of their shift.
 */
#include "data/record/Peri.h"

#include "core/common/Regional.h"
#include "core/common/modCommon.h"
#include "data/machine/Devi.h"
#include "data/people/Shif.h"
#include "platform/clock.h"

using namespace Qt::StringLiterals;

QStringList Peri::LoadId() {
    return columnTexts({.table = u"Peri"_s, .fields = u"Id"_s});
}

QDateTime Peri::startAt(const QDateTime &now, int firstDay) const {
    constexpr int sunday = 1;
    if (Nat == Rolling)
        return now.addSecs(-60 * qint64(Min));
    const QString startsAt = Shif::GetTimeStart(Id_Shift);
    if (!VarnekUtiCommon::IsValidTimeText(startsAt, false))
        return clockwork::emptyDate();
    // Sunday comes in as 0 and goes on as 1, Monday as 2.
    return modCommon::PeriodStart(now, Min, startsAt, firstDay + sunday);
}

QDateTime Peri::GetDate(const QString &period) {
    Peri found;
    return record::loadById(period, found) ? found.startAt(Regional::SafeNow(), CurrentDevice().FDOW)
                                           : clockwork::emptyDate();
}

bool Peri::GetMaxPeriodIdx(const QList<int> &notUseful, int &number) {
    number = 0;
    int longest = 0;
    int current = 0;
    for (const Peri &period : record::load<Peri>({.table = u"Peri"_s})) {
        // Periods left out are counted, too: of 480, 1440 and 10080 minutes without number 3, the
        // result is 2.
        ++current;
        if (period.Min > longest && !notUseful.contains(current)) {
            longest = period.Min;
            number = current;
        }
    }
    return number != 0;
}
