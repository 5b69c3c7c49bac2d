/*
 * Sums up the local tables and asks the central station for what is lacking. SyncSums() adds up
 * the tables of each field, with one sum over the period for configuration and one for each time
 * slot for recorded data. GetSyncChecksums() joins the sums into one text, and UpdateRequest()
 * puts the period before it. The order of the two field lists is the order of that text, so sender
 * and receiver must agree on it. Stamps are borders: four of them enclose three slots.
 */
#include "comm/VarnekBuff.h"
#include "comm/VarnekCom.h"
#include "comm/handOver.h"
#include "core/common/Regional.h"
#include "core/common/VarnekUtiCommon.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/OptionState.h"
#include "core/system/ProgramState.h"
#include "core/system/ProgramVersion.h"
#include "core/system/RunTimeError.h"

using namespace Qt::StringLiterals;

namespace modMain {
namespace {

// The tables of each field of the reply.
constexpr const char *configurationFields[] = {"Devi",
                                               "Mach",
                                               "Mach Line",
                                               "GrLi Pers",
                                               "Team",
                                               "TePe Shif",
                                               "Prod",
                                               "ProF PrPr TiUs",
                                               "TiEx MaPr",
                                               "MTP1",
                                               "MTP2 Unit",
                                               "Calc",
                                               "Peri",
                                               "CAut",
                                               "CAuE CAuF CAuP Even",
                                               "Meas",
                                               "PrPg Sour SPCi Comb",
                                               "ComV Rout"};
constexpr const char *recordedFields[] = {"TSTU",      "TSPR TSIO PrFi", "Regi", "Rost",
                                          "Sche Ctrl", "CtFi",           "SPCD"};

// The borders of the time slots that recorded data are summed up by.
QStringList slotStamps(const QString &from, const SumSlots &wanted) {
    // Negative lengths are refused as well, with the same error as zero.
    if (wanted.minutes <= 0)
        throw RunTimeError(RunTimeError::DivisionByZero, u"Division by zero"_s);
    QDateTime border = VarnekUtiCommon::StampToDate(from);
    QStringList stamps{VarnekUtiCommon::DateToStamp(border)};
    // Only whole slots count: 1 day in steps of 480 minutes gives 3 slots and 4 stamps, in steps
    // of 1000 minutes 1 slot, and the remaining 440 minutes are left out. The 64-bit product can't
    // overflow.
    for (qint64 left = qint64(wanted.days) * 1440 / wanted.minutes; left > 0; --left) {
        border = border.addSecs(qint64(wanted.minutes) * 60);
        stamps << VarnekUtiCommon::DateToStamp(border);
    }
    return stamps;
}

bool hasSum(const QString &table) {
    // Splitting compares whole names, so a part of a name doesn't match.
    const auto names = [&](const char *tables) {
        return QString::fromLatin1(tables).split(u' ').contains(table, Qt::CaseInsensitive);
    };
    return std::any_of(std::begin(configurationFields), std::end(configurationFields), names) ||
           std::any_of(std::begin(recordedFields), std::end(recordedFields), names);
}

QString requestWithoutSums(const QString &from, const QString &to) {
    return u"[UM]|"_s + from + u'|' + to;
}

} // namespace

QList<SumField> SyncSums(const QString &from, const QString &to, const SumSlots &wanted,
                         const TableSums &sumsOf) {
    QList<SumField> fields;
    const auto add = [&](const char *tables, const QStringList &stamps) {
        // A single stamp, as with 0 days, makes no slots, and the field's text is then empty.
        SumField field{QString::fromLatin1(tables).split(u' '), QList<int>(stamps.size() - 1, 0)};
        for (const QString &table : std::as_const(field.tables)) {
            // The function must not return more sums than there are slots, since each is added at
            // its own index.
            const QList<int> more = sumsOf(table, stamps);
            for (qsizetype slot = 0; slot < more.size(); ++slot)
                field.sums[slot] = VarnekUtiCommon::AddWrapped(field.sums[slot], more[slot]);
        }
        fields << field;
    };
    // The end of the period doesn't limit recorded data: their slots depend on the start and the
    // wanted days and minutes alone.
    const QStringList stamps = slotStamps(from, wanted);
    for (const char *tables : configurationFields)
        add(tables, {from, to});
    for (const char *tables : recordedFields)
        add(tables, stamps);
    return fields;
}

QString SumField::text() const {
    QStringList texts;
    for (const int sum : sums)
        texts << QString::number(sum);
    return texts.join(u';');
}

QString GetSyncChecksums(const QString &from, const QString &to) {
    VarnekBuff::PrepareBuffer();
    // The defaults give three slots of eight hours. A DivMin that isn't a number becomes 0, and
    // SyncSums() then throws.
    const SumSlots wanted{VarnecPDB::PdbGetValue(u"Opti"_s, u"UpdMax"_s, u"1"_s).toInt(),
                          VarnecPDB::PdbGetValue(u"Opti"_s, u"DivMin"_s, u"480"_s).toInt()};
    // The text has 28 parts: person, version, 18 configuration fields, 7 recorded ones and the
    // total. Slots within a part are separated by semicolons, so they don't change that number.
    QStringList fields{program().person.Id, programversion::version.toString()};
    int total = 0;
    for (const SumField &field : SyncSums(from, to, wanted, &VarnecPDB::TableChecksums)) {
        fields << field.text();
        // Devi has its own field in the text but stays out of the total.
        for (const int sum : field.tables.first() == u"Devi" ? QList<int>() : field.sums)
            total = VarnekUtiCommon::AddWrapped(total, sum);
    }
    fields << QString::number(total);
    return fields.join(u'|');
}

QString UpdateRequest(const QString &from, const QString &to) {
    constexpr qsizetype longestContent = 2048;
    const QString period = requestWithoutSums(from, to);
    const QString request = period + u'|' + GetSyncChecksums(from, to);
    // A request of exactly 2048 characters still goes out with its sums.
    return request.size() > longestContent ? period : request;
}

bool RequestOfflineUpdate() {
    if (!program().device.KI)
        return false;
    // The clock is read once, so that both ends of the period rest on the same moment.
    const QDateTime now = Regional::SafeNow();
    const QString to = VarnekUtiCommon::DateToStamp(now);
    const QString from = VarnekUtiCommon::DateToStamp(now.addDays(-program().options->UpdMax));
    const QStringList &lost = program().link.incompleteCopies;
    // The loss of a table without a field, such as SPCa, wouldn't show in the sums, so one such
    // table makes the request go without them. With an empty list the sums are sent.
    const bool sumsTell = std::all_of(lost.begin(), lost.end(), hasSum);
    return VarnekCom::SendMessage(to, u"CENTRAL"_s,
                                  sumsTell ? UpdateRequest(from, to) : requestWithoutSums(from, to), {});
}

bool RequestAllCopies() {
    // Both borders are empty, which gives [UM]|| and so a period without limits.
    return VarnekCom::SendMessage(VarnekUtiCommon::GetNowStamp(), u"CENTRAL"_s, requestWithoutSums({}, {}),
                                  {});
}

} // namespace modMain
