/*
 * Makes up samples for a simulated machine. For each measure offered for its product, take() asks
 * the database whether a sample lies within the measure's interval or one is still asked for; if
 * neither is so, takeSample() writes a whole subgroup in one transaction. Nothing is remembered
 * here: the stored records alone decide what is due.
 */
#include "station/simulatedMeasures.h"

#include "core/common/modCommon.h"
#include "core/db/keyRange.h"
#include "data/quality/MeasSet.h"
#include "data/quality/Spcd.h"
#include "data/recordChanges.h"
#include "station/database.h"

#include <random>

using namespace Qt::StringLiterals;

namespace {

constexpr double mostOutside = 0.05; // of the samples

void takeSample(const Meas &measure, const QString &key, const QString &order, const QString &now) {
    std::minstd_rand chance{std::random_device{}()};
    // With LCL 10 and UCL 20 the middle is 15 and the deviation 3. A sample chosen to be outside
    // scatters around 15 + 6 = 21, just above the upper limit.
    const double middle = (double(measure.LCL) + measure.UCL) / 2, room = double(measure.UCL) - measure.LCL;
    const bool isOutside = std::uniform_real_distribution(0.0, 1.0)(chance) < mostOutside;
    std::normal_distribution value(isOutside ? middle + 0.6 * room : middle, 0.3 * room);
    QString sample;
    DbTransaction transaction;
    // There is one value even if SizeSb is 0. The Id of the first becomes the SubGroup of all, its
    // own included.
    for (int i = 0; i < std::max<int>(1, measure.SizeSb); ++i) {
        Spcd next;
        next.Id = modCommon::MakeUniqueName(u"CENTRAL"_s);
        if (sample.isEmpty())
            sample = next.Id;
        next.Id2 = key + now;
        next.SubGroup = sample;
        next.Id_Author = u"CENTRAL"_s;
        next.PN = order;
        next.Value = float(value(chance));
        database::write(record::insertion(next));
    }
    transaction.commit();
}

} // namespace

void simulatedMeasures::take(const Mach &machine, const QDateTime &now) {
    const QString stamp = VarnekUtiCommon::DateToStamp(now);
    const QStringList offered = MeasSet::LoadByProductAndProcess(machine.State.Id_Prod, machine.Id);
    for (const QString &text : offered) {
        const QString program = text.section(u'-', 0, 0), code = text.section(u'-', 1, 1);
        Meas measure;
        if (!MeasSet::LoadById(machine.State.Id_Prod, program, code, stamp, measure) || measure.Every < 1)
            continue;
        // The empty last part leaves a dash at the end. The CONCAT_WS of the query ends in one
        // too, and the stamp follows it in Id2; both comparisons need the same form.
        const QString key = QStringList{machine.Id, machine.State.Id_Prod, program, code, {}}.join(u'-');
        // With Every at 30 and the time 12:00, samples after 11:30 count as recent. One of exactly
        // 11:30 doesn't, so the next is taken on time.
        const QString due = VarnekUtiCommon::DateToStamp(now.addSecs(-60 * measure.Every));
        // What somebody is asked to take is left to them.
        const auto recent = database::query(
            u"SELECT 1 FROM z9spcd WHERE Id2>? AND Id2<=? UNION ALL SELECT 1 FROM z9spca WHERE Done=0 AND "
            "CONCAT_WS('-',Id_Proc,Id_Prod,Id_Prog,Id_Meas,'')=? LIMIT 1"_s,
            {key + due, key + stamp, key});
        if (recent->rowCount() == 0)
            takeSample(measure, key, machine.State.PN, stamp);
    }
}
