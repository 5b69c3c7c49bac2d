/*
 * Stores alerts about measures and finds them again by kind, machine, product, program and
 * measure. Viewed and Done are separate marks: the first decides what GetFirst() still shows, the
 * second what MeasuresNotDone() still lists. Most searches read the matching rows in order of time
 * and compare lots or texts in memory, since these are packed into Params. Changes to a single
 * alert go through set(), which updates one column.
 */
#include "data/quality/Spca.h"

#include "core/common/modCommon.h"
#include "core/db/requireAnswer.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/recordChanges.h"

using namespace Qt::StringLiterals;

namespace {

// Lot, moment and marks are left out, so each caller adds those that matter to it.
QString sameMeasure(const Spca &alert) {
    return u"Type=%1 AND Id_Proc=%2 AND Id_Prod=%3 AND Id_Prog=%4 AND Id_Meas=%5"_s.arg(
        QString::number(alert.Type), sqlText(alert.Id_Proc), sqlText(alert.Id_Prod), sqlText(alert.Id_Prog),
        sqlText(alert.Id_Meas));
}

// Earliest first.
QList<Spca> alertsWith(const QString &condition) {
    return record::load<Spca>({.table = u"SPCa"_s, .where = condition, .orderBy = u"DateTime,Id"_s});
}

bool set(const QString &id, const QString &column, const auto &value) {
    return record::sendUpdate<Spca>(id, ChangeRecord::update(u"SPCa"_s).set(column, value));
}

} // namespace

QString Spca::GetId2() const {
    return QStringList{Id, Id_Proc, Id_Prod, Id_Prog, Id_Meas, DateTime}.join(u'-');
}

bool Spca::GetFirst() {
    const auto isFollowed = [](const Spca &alert) {
        return VarnecPDB::LookupFieldValue(u"Mach"_s, u"Id="_s + alert.Id_Proc, u"Trace"_s) == "2"_L1;
    };
    // Whether a machine is followed is looked up for one alert after another until the first fits.
    // Without one, this object keeps its former content.
    const QList<Spca> unseen = alertsWith(u"Viewed=0"_s);
    const auto first = std::find_if(unseen.begin(), unseen.end(), isFollowed);
    if (first == unseen.end())
        return false;
    *this = *first;
    return true;
}

bool Spca::SearchJust(const Spca &wanted, const QString &from, const QString &to) {
    const QList<Spca> found = record::load<Spca>({.table = u"SPCa"_s,
                                                  .where = sameMeasure(wanted) + u" AND DateTime>="_s +
                                                           sqlText(from) + u" AND DateTime<"_s + sqlText(to),
                                                  .orderBy = u"DateTime DESC,Id DESC"_s,
                                                  .limit = 1});
    *this = found.value(0);
    // Without a match this object has been reset to an empty alert, unlike in GetFirst().
    return !found.isEmpty();
}

QString Spca::tendencyText(int kind) {
    static const QHash<int, QString> keys{{ValuesRise, u"SPCAlert11Asc"_s},
                                          {ValuesFall, u"SPCAlert11Des"_s},
                                          {AboveCentre, u"SPCAlert12Des"_s},
                                          {BelowCentre, u"SPCAlert12Asc"_s}};
    return keys.contains(kind) ? VarnekLan::TranslateText(keys[kind]) : QString();
}

std::optional<Spca> Spca::AlertExists(const Spca &wanted) {
    std::optional<Spca> found;
    for (const Spca &alert : alertsWith(sameMeasure(wanted))) {
        // Only the lot is compared, not the count, so an alert for 3 missing samples is still
        // found when 2 are missing.
        if (wanted.Type == SamplesMissing && alert.lotWithMissing() != wanted.lotWithMissing())
            continue;
        // The earliest match is kept unless it was viewed and a later one wasn't; the first
        // unviewed one then replaces it and stays.
        if (!found || (found->Viewed != 0 && alert.Viewed == 0))
            found = alert;
    }
    // A failed read must not pass for no alert, or the caller would create a second one.
    requireAnswer();
    return found;
}

bool Spca::CreateAlert(Spca alert) {
    const QList<Spca> present =
        alertsWith(sameMeasure(alert) + u" AND Viewed=%1 AND Done=%2"_s.arg(alert.Viewed).arg(alert.Done));
    // An alert with the same marks and the same text is not repeated, while another lot has
    // another text and gets its own. Without an answer nothing is created, as a duplicate can't be
    // ruled out.
    if (!wasAnswered() || std::ranges::find(present, alert.Params, &Spca::Params) != present.end())
        return false;
    alert.Id = modCommon::MakeUniqueName(program().device.CurrentDeviceId);
    return record::sendNew(alert);
}

bool Spca::UpdateAlert(const QString &id, const QString &params) {
    return set(id, u"Params"_s, params);
}

bool Spca::DeleteAlertByLot(const Spca &present) {
    // An alert that already has the present moment is left alone. At most one is removed by each
    // call.
    for (const Spca &alert :
         alertsWith(sameMeasure(present) + u" AND DateTime<>"_s + sqlText(present.DateTime))) {
        if (alert.lotWithMissing() == present.lotWithMissing())
            return record::sendRemoval<Spca>(alert.Id);
    }
    return false;
}

bool Spca::DeleteRecord(const QString &id) {
    return set(id, u"Viewed"_s, 1);
}

QList<Spca> Spca::MeasuresNotDone(const QString &machine, const QString &since, const QString &product) {
    return alertsWith(u"Done=0 AND Id_Proc=%1 AND Id_Prod=%2 AND DateTime>=%3"_s.arg(
        sqlText(machine), sqlText(product), sqlText(since)));
}

// Takes the alert off the list of MeasuresNotDone() and leaves Viewed as it is.
bool Spca::MeasureDone(const QString &id) {
    return set(id, u"Done"_s, 1);
}
