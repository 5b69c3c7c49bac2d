/*
 * Moves a lot's samples along when the record at whose moment they stand changes or goes. The
 * constructor reads, from the still unchanged database, which measures depend on a field of that
 * record and have samples at its stamp. After the change, follow() looks for the record that now
 * carries the same lot and rewrites the sample keys to its stamp. Constructing after the change
 * would read the new values and find nothing to move.
 */
#include "data/quality/LotSamples.h"

#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "data/quality/MeasSet.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

LotSamples::LotSamples(const Tspr &record) : m_before(record) {
    const QString machine = record.Machine();
    const QList<Meas> measures =
        MeasSet::LoadByProdProgForCombos(record.Id_Prod, {}, machine, record.DateTime());
    requireAnswer();
    for (const Meas &measure : measures) {
        if (measure.FieldVar.isEmpty())
            continue;
        // The key ends with a hyphen, so adding a stamp gives a full sample key: machine M and
        // measure P-G-D-<stamp> make M-P-G-D-, then M-P-G-D-<stamp>.
        const QString key = machine + u'-' + VarnekUtiCommon::WithoutStamp(measure.Id);
        const auto lot = answerTo(
            u"SELECT v.Val FROM z9prfi v JOIN z9prof f ON f.Id=v.Id_Field WHERE v.Id2=%1 AND f.Var=%2 "
            "AND EXISTS (SELECT 1 FROM z9spcd s WHERE s.Id2=%3) ORDER BY v.Id LIMIT 1"_s.arg(
                sqlText(record.Id), sqlText(measure.FieldVar), sqlText(key + record.DateTime())));
        if (lot->rowCount() > 0)
            m_samples.append({key, measure.FieldVar, lot->text(0, 0)});
    }
}

bool LotSamples::follow() const {
    return std::ranges::all_of(m_samples, [this](const Taken &taken) {
        // The sort puts the changed record first if it still has the product and the lot value.
        // Otherwise the nearest record at or before the former moment is taken.
        const auto record = answerTo(
            u"SELECT RIGHT(t.MachDate,14) FROM z9tspr t JOIN z9prfi v ON v.Id2=t.Id JOIN z9prof f ON "
            "f.Id=v.Id_Field WHERE %1 AND (t.Id=%2 OR t.MachDate<=%3) AND t.Id_Prod=%4 AND f.Var=%5 AND "
            "v.Val=%6 ORDER BY t.Id=%2 DESC,t.MachDate DESC LIMIT 1"_s.arg(
                machineRange(m_before.Machine(), {}, {}, u"t.MachDate"_s), sqlText(m_before.Id),
                sqlText(m_before.MachDate), sqlText(m_before.Id_Prod), sqlText(taken.variable),
                sqlText(taken.lot)));
        const QString now = record->rowCount() > 0 ? record->text(0, 0) : m_before.DateTime();
        // An unchanged stamp needs no update and counts as success. The first failed update ends
        // the loop with false, so the caller's transaction fails too.
        return now == m_before.DateTime() ||
               VarnekCom::SendChange(u"Upd SPCD"_s,
                                     ChangeRecord::update(u"SPCD"_s)
                                         .setKey(u"Id2"_s, taken.measure + now)
                                         .where(u"Id2"_s, taken.measure + m_before.DateTime()));
    });
}
