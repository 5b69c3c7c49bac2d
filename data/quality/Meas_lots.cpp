/*
 * Checks whether the samples of a production lot are enough and good, and raises or closes alerts
 * accordingly. Saving a field calls the hook set by plugIn(), which finds the measure that checks
 * this field and passes it to SPCCheckAlerts_RD(). That function determines which lot was made at
 * the moment and how much of it, then lets a Lot object collect sample averages, judge them and
 * report what is missing. Failed reads end the check through an exception, so that no alert is
 * based on half an answer.
 */
#include "core/db/keyRange.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "data/fields/fieldChanges.h"
#include "data/quality/MeasSet.h"
#include "data/quality/Sour.h"
#include "data/quality/Spca.h"
#include "data/quality/Spcd.h"
#include "data/quality/modSPCCommon.h"
#include "data/record/Tspr.h"
#include "data/record/activeProduction.h"
#include "data/record/presentStamp.h"
#include "data/record/stockFields.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

// Every field that is saved asks for them.
QList<Meas> versionsOn(const QString &product, const QString &machine) {
    static VarnecPDB::Kept<QHash<QStringList, QList<Meas>>> known({u"Meas"_s});
    const auto kept = known.now();
    const QStringList key{product, machine};
    const auto found = kept->constFind(key);
    if (found != kept->constEnd())
        return *found;
    const QList<Meas> versions = MeasSet::LoadByProdProgProc(product, {}, machine);
    // An unanswered query gives an empty list too. Keeping that would make later calls believe
    // that the product has no measures.
    if (wasAnswered())
        kept->insert(key, versions);
    return versions;
}

// The check of one lot.
class Lot {
public:
    // The key takes the product of the lot that was made, which may differ from the one in the
    // check when the machine has just changed over.
    Lot(const Meas::LotToCheck &check, const Meas &measure, const Tspr::LotQuantity &made)
        : m_check(check), m_measure(measure), m_made(made),
          m_key(QStringList{check.machine, made.product, check.program, check.measure}.join(u'-')) {}

    // Judges with the first sample size and, if that leaves the lot undecided, once more with
    // twice as many. What is missing is counted last, against the size that was finally required.
    Meas::MissingSamples run() {
        const qint64 quantity = std::llrint(m_made.quantity);
        int required = modSPCCommon::SPCSampleSize(quantity);
        QList<float> averages = latestAverages(required);
        // Removes an alert about the same lot that speaks of another moment, before tellMissing()
        // looks for one. The count 0 doesn't matter here, because only the lot is compared.
        Spca::DeleteAlertByLot(alert(Spca::SamplesMissing, missingText(0)));
        if (m_check.withTendency)
            Spcd::CheckTendency(m_key, m_made.starts.value(0), m_measure, averages);
        modSPCCommon::Judgement judgement = judge(required, averages);
        if (judgement.verdict == modSPCCommon::Undecided && quantity >= modSPCCommon::smallestSampledLot) {
            // If 5 samples leave it undecided, 10 are required and the averages are read again, as
            // the first read was limited to 5. With 7 present the second verdict rests on those,
            // and 3 are reported missing.
            required *= 2;
            averages = latestAverages(required);
            judgement = judge(required, averages);
            if (judgement.verdict == modSPCCommon::Undecided) // there is no third sample
                judgement.verdict = modSPCCommon::Rejected;
        }
        if (judgement.verdict == modSPCCommon::Rejected)
            reject(judgement.outside);
        return tellMissing(required - int(averages.size()));
    }

private:
    // Samples as they were put together when the first one was taken, newest first; one that isn't complete
    // is left out.
    QList<float> latestAverages(int most) const {
        // The oldest sample of the lot tells which version of the settings was in force when
        // sampling began.
        const QList<Spcd> first =
            record::load<Spcd>({.table = u"SPCD"_s, .where = whileMade(), .orderBy = u"Id2"_s, .limit = 1});
        requireAnswer();
        if (first.isEmpty() || most < 1) // less than half a piece needs none
            return {};
        // Starts as the present version, which remains if none is found for the moment of the
        // first sample. Only its SizeSb is used; limits still come from m_measure.
        Meas former = m_measure;
        MeasSet::LoadById(m_made.product, m_check.program, m_check.measure,
                          VarnekUtiCommon::StampOf(first[0].Id2), former);
        requireAnswer();
        // At least 1, since a size of 0 would keep the loop below from ever advancing.
        const int size = std::max<int>(1, former.SizeSb);
        const QList<Spcd> samples = record::load<Spcd>({.table = u"SPCD"_s,
                                                        .where = whileMade(),
                                                        .orderBy = u"Id2 DESC,SubGroup DESC,Id DESC"_s,
                                                        .limit = size * most});
        requireAnswer();
        QList<float> values, averages;
        for (const Spcd &sample : samples)
            values << sample.Value;
        // With 12 values and a size of 5, values 0 to 4 and 5 to 9 give two averages, and the 2
        // oldest are dropped.
        for (qsizetype i = 0; i + size <= values.size(); i += size)
            averages << modSPCCommon::averageOf(values.constData() + i, size);
        return averages;
    }

    // The record before a run belongs to another lot, and so do the samples of its moment.
    QString whileMade() const {
        // One range of sample keys for each run of the lot. The entry in finishes is the lower
        // bound and the one in starts the upper. The lower bound is included only for the last
        // entry, and only when beginsWithOwn says that this moment belongs to the lot itself.
        QStringList runs;
        for (qsizetype i = 0; i < m_made.starts.size(); ++i) {
            const bool isFirstOfAll = m_made.beginsWithOwn && i + 1 == m_made.starts.size();
            runs << u"Id2%1%2 AND Id2<=%3"_s.arg(isFirstOfAll ? u">="_s : u">"_s,
                                                 sqlText(m_key + u'-' + m_made.finishes[i]),
                                                 sqlText(m_key + u'-' + m_made.starts[i]));
        }
        // AND binds tighter than OR, so the ranges need no brackets of their own; the outer pair
        // keeps them together beside other conditions.
        return u'(' + runs.join(u" OR "_s) + u')';
    }

    // Without a tolerance there is nothing to hold the averages against, so a default judgement is
    // returned.
    modSPCCommon::Judgement judge(int sampleSize, const QList<float> &averages) const {
        if (!m_measure.hasTolerance())
            return {};
        return modSPCCommon::SPCSamplingVerdict(m_measure.UL, m_measure.LL, sampleSize, averages);
    }

    // The message appears whether or not CreateAlert() adds a row, so a lot that is rejected again
    // is announced again.
    void reject(int outside) const {
        Spca::CreateAlert(alert(Spca::LotRejected, m_made.lot));
        VarnekLan::ShowMessage(u"SPCAlertReject"_s, QString::number(outside), m_made.lot);
    }

    Meas::MissingSamples tellMissing(int missing) const {
        const Spca wanted = alert(Spca::SamplesMissing, missingText(missing));
        // A lot of another product is finished in any case. For the same product this needs a
        // known current lot that differs.
        const bool isFinished = m_made.product != m_check.product ||
                                (!m_check.currentLot.isEmpty() && m_check.currentLot != m_made.lot);
        const std::optional<Spca> present = Spca::AlertExists(wanted);
        const bool isOpen = present && present->Viewed == 0;
        // Nothing is missing any more, so an alert still open is marked as viewed and its row
        // stays.
        if (missing <= 0) {
            if (isOpen)
                Spca::DeleteRecord(present->Id);
            return {};
        }
        if (isFinished)
            VarnekLan::ShowMessage(u"SPCAlertInsufSamp"_s, QString::number(missing), m_made.lot);
        // The first shortage gets an alert even while the lot is being made. One that was already
        // viewed is raised anew only once the lot is finished; until then just its count is kept
        // up to date, as for an open one.
        if (!present || (isFinished && !isOpen))
            Spca::CreateAlert(wanted);
        else if (present->Params != wanted.Params)
            Spca::UpdateAlert(present->Id, wanted.Params);
        return {missing, m_made.lot};
    }

    // 3 missing samples of lot A,1 give "3,A,1". The count stands first, so that everything behind
    // the first comma is the lot.
    QString missingText(int missing) const { return QString::number(missing) + u',' + m_made.lot; }
    // The texts must have their stored form, because CreateAlert() and tellMissing() compare them
    // with what was read. Done is 1 to keep these alerts out of MeasuresNotDone(), which lists
    // those with 0.
    Spca alert(Spca::Kind kind, const QString &params) const {
        return {.DateTime = m_made.starts.value(0),
                .Type = kind,
                .Id_Proc = m_check.machine,
                .Id_Prod = m_made.product,
                .Id_Prog = m_check.program,
                .Id_Meas = m_check.measure,
                .Params = ChangeRecord::withBlanks(params), // as it is stored
                .Done = 1};
    }

    Meas::LotToCheck m_check;
    Meas m_measure;
    Tspr::LotQuantity m_made;
    QString m_key;
};

} // namespace

QString Meas::Unit() const {
    return Sour::GetIdUnit(Id_Sour);
}

std::optional<Meas> Meas::GetValidation_RD(const QString &product, const QString &machine,
                                           const QString &variable, const QString &stamp) {
    // Versions are reduced before field and check bit are tested. A measure whose version in force
    // has lost the bit is therefore not found through an older one. If several measures check the
    // field, the last in order of id wins.
    const QList<Meas> measures = MeasSet::InForce(versionsOn(product, machine), stamp);
    const auto found = std::find_if(measures.rbegin(), measures.rend(), [&](const Meas &measure) {
        return measure.FieldVar == variable && VarnekUtiCommon::IsBitSet(measure.Validations, LotCheck);
    });
    return found == measures.rend() ? std::nullopt : std::optional(*found);
}

QList<Meas::FieldValue> Meas::GetFieldValues(const QString &variable, const QString &product,
                                             const QString &machine) {
    const auto rows = edb().query(u"SELECT v.Val,RIGHT(t.MachDate,14) FROM z9tspr t JOIN z9prfi v ON "
                                  u"v.Id2=t.Id WHERE %1 AND t.Id_Prod=%2 "
                                  "AND v.Id_Field IN (%3) ORDER BY t.MachDate DESC,t.Id DESC,v.Id"_s.arg(
                                      machineUntil(machine, VarnekUtiCommon::GetNowStamp(), u"t.MachDate"_s),
                                      sqlText(product), fieldsCalled(variable)));
    QList<FieldValue> values;
    QSet<QString> known;
    // Rows come newest first, so the first one with a value carries its latest stamp. Values B, B,
    // A, empty, C give B, A and the empty one; C is not reached. Without an answer the list is
    // empty.
    for (int row = 0; rows && row < rows->rowCount(); ++row) {
        const QString value = rows->text(row, 0);
        if (known.contains(value))
            continue;
        known.insert(value);
        values.append({value, rows->text(row, 1)});
        if (value.isEmpty())
            break; // there were no lots yet
    }
    return values;
}

Meas::MissingSamples Meas::SPCCheckAlerts_RD(const LotToCheck &check) {
    try {
        Meas measure;
        const bool isKnown =
            MeasSet::LoadById(check.product, check.program, check.measure, check.stamp, measure);
        requireAnswer();
        if (!isKnown)
            return {};
        // The lot is told apart by the field of the measure just loaded, so that measure has to be
        // known first.
        const Tspr::LotQuantity made = Tspr::GetQuantityLot(check.stamp, check.machine, measure.FieldVar);
        requireAnswer();
        // The product before may have no such measure, or nobody wants its lots to be checked.
        const bool isWanted =
            made.product == check.product ||
            (MeasSet::LoadById(made.product, check.program, check.measure, check.stamp, measure) &&
             VarnekUtiCommon::IsBitSet(measure.Validations, LotCheck));
        // For a lot of another product, the condition above has also replaced the settings in
        // measure by those of that product, and Lot judges by them. A read that failed is caught
        // here, before it can pass for a measure that nobody wants checked.
        requireAnswer();
        return isWanted && made.quantity > 0 ? Lot(check, measure, made).run() : MissingSamples();
    } catch (const RunTimeError &) { // without an answer no lot lacks anything
        return {};
    }
}

void Meas::plugIn() {
    modFields::checkMeasure = [](const QString &product, const QString &machine, const QString &variable,
                                 const QString &value, const modFields::ValueOf &of) {
        const QString now = modMain::PresentStamp(machine);
        const std::optional<Meas> measure = GetValidation_RD(product, machine, variable, now);
        // The lots of orders, materials and corrected records say nothing of the one that is made.
        const auto isPresent = [&] {
            // Asked only when a measure was found, which spares a query for fields that tell no
            // lots apart.
            const auto last = modMain::GetMachineActiveProduction(machine, now);
            // A value without a record counts if it has no stamp or one from the start of the
            // active production on. A value with a record counts only if that record is the active
            // production.
            return of.record.isEmpty() ? of.stamp.isEmpty() || of.stamp >= last.start : of.record == last.Id;
        };
        if (measure && isPresent())
            SPCCheckAlerts_RD({.machine = machine,
                               .product = product,
                               .program = measure->Id_Prog(),
                               .measure = measure->Id_Meas(),
                               .currentLot = value,
                               .stamp = now});
    };
}
