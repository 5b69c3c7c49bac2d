/*
 * Reads the failure rows of a machine and works out from them the mean times and the expected next
 * failure. The readers of figures take their rows from rowsOf, which picks those of the whole
 * machine or of one product, and Minutes turns the sums in a row into means. Nothing is written
 * here.
 */
#include "data/machine/Mtbf.h"

#include "core/db/keyRange.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "platform/regional.h"

using namespace Qt::StringLiterals;

namespace {

QString productOf(const Mtbf &row) {
    // Takes all that follows the second hyphen, so a product may hold hyphens itself: "M1-20-A-7"
    // gives "A-7", and "M1-20-" gives an empty product.
    return row.Id.section(u'-', 2);
}

// Those of the whole machine, or of one of its products.
QList<Mtbf> rowsOf(const QString &machine, const QString &product) {
    QList<Mtbf> rows = record::load<Mtbf>({.table = u"MTBF"_s, .where = keyBegins(machine + u'-')});
    // An empty product keeps just the rows for all products, so that failures are not counted
    // again from the rows of single products.
    rows.removeIf([&](const Mtbf &row) { return row.Id.count(u'-') < 2 || productOf(row) != product; });
    return rows;
}

QString minutesText(double minutes) {
    return localform::fixedText(minutes, 0, localform::Grouping::Thousands);
}

} // namespace

void Mtbf::GetMTBFAndMTTR(const QString &machine, Totals &totals) {
    for (const Mtbf &row : rowsOf(machine, {})) {
        totals.failures += row.MTBFCount;
        totals.longestBetween = std::max(totals.longestBetween, row.MTBFSecs);
        totals.longestRepair = std::max(totals.longestRepair, row.MTTRSecs);
    }
}

std::optional<Mtbf::Times> Mtbf::Minutes() const {
    if (MTBFCount < 2)
        return std::nullopt;
    // Three failures have two gaps between them but three repairs: 7200 seconds between and 1800
    // of repair give 60 and 10 minutes.
    return Times{std::nearbyint(double(MTBFSecs) / (MTBFCount - 1) / 60), double(MTTRSecs) / MTBFCount / 60};
}

std::optional<Mtbf::Times> Mtbf::TimesOf(const QString &machine, const QString &timeUsage) {
    for (const Mtbf &row : rowsOf(machine, {})) {
        if (row.Id.section(u'-', 1, 1) == timeUsage)
            return row.Minutes();
    }
    return std::nullopt;
}

QStringList Mtbf::GetRecord(const QString &machine, const QString &product, bool ofProduct,
                            QString &updated) {
    QMultiMap<QDateTime, QString> causes; // by the next failure
    QList<Mtbf> rows = rowsOf(machine, ofProduct ? product : QString());
    for (const Mtbf &row : std::as_const(rows)) {
        const auto times = row.Minutes();
        if (!times)
            continue;
        const QDateTime last = VarnekUtiCommon::StampToDate(row.Last);
        // The mean is already rounded to whole minutes, so the cast loses nothing.
        const QDateTime next = last.addSecs(qint64(times->between) * 60);
        const QString timeUsage = row.Id.section(u'-', 1, 1);
        const QString description =
            VarnecPDB::LookupFieldValue(u"TiUs"_s, u"Id="_s + timeUsage, u"Desc_"_s + program().person.Lang);
        const QStringList cells{timeUsage + u'-' + description, QString::number(row.MTBFCount),
                                minutesText(times->between),    minutesText(times->repair),
                                localform::dateText(next),      localform::dateText(last)};
        // The position makes equal dates keep the order of the rows; a plain insert would put the
        // newest first.
        causes.insert(causes.upperBound(next), next, cells.join(u'\t'));
        // Stamps compare as text. The value passed in takes part, so it should start empty.
        updated = std::max(updated, row.Upd);
    }
    return causes.values();
}

bool Mtbf::EmptyTable(const QString &machine) {
    const EdbRows rows(
        {.table = u"MTBF"_s, .fields = u"Id"_s, .where = keyBegins(machine + u'-'), .limit = 1});
    // A failed question doesn't count as an empty table.
    return !rows && !rows.failed();
}
