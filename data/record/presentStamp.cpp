#include "data/record/presentStamp.h"

#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/db/EDB.h"
#include "core/db/keyRange.h"

using namespace Qt::StringLiterals;

QString modMain::PresentStamp(const QString &machine) {
    static QString latest; // of those that went ahead of the clock: it reaches them later
    const QString now = VarnekUtiCommon::GetNowStamp();
    if (!Regional::IsTimeRepeated() && now > latest)
        return now;
    const QString end = VarnekUtiCommon::StampAfter(now, longestSetback);
    const QString ahead = machineRange(machine, now, end);
    const auto last =
        edb().query(u"SELECT MAX(MachDate) FROM z9tstu WHERE %1 UNION ALL "
                    "SELECT MAX(MachDate) FROM z9tspr WHERE %1 UNION ALL "
                    "SELECT MAX(Created) FROM z9scst WHERE Id_Mach=%2 AND Created>=%3 AND Created<%4"_s.arg(
                        ahead, sqlText(machine), sqlText(now), sqlText(end)));
    QString stamp = now;
    for (int row = 0; last && row < last->rowCount(); ++row) {
        const QString record = VarnekUtiCommon::StampOf(last->text(row, 0));
        if (record >= now)
            stamp = std::max(stamp, VarnekUtiCommon::StampAfter(record, 1));
    }
    if (stamp > now)
        latest = std::max(latest, stamp);
    return stamp;
}
