/*
 * Reads measured values from the live and history tables and turns them into samples, lists and
 * questions to the operator. For samples, latestValues fetches rows newest first, grouped folds
 * neighbouring rows into groups, and LoadDataCount reads further back until it has enough of them.
 * The other queries lean on the order of the parts in Id2, whose stamp comes last. CheckTendency
 * judges averages and hands its question to the shared askWhy, which has to be set beforehand.
 */
#include "data/quality/Spcd.h"

#include "core/common/Descriptions.h"
#include "core/lang/VarnekLan.h"
#include "core/localstore/VarnecPDB.h"
#include "core/system/ProgramState.h"
#include "data/quality/MeasSet.h"
#include "data/quality/Spca.h"
#include "data/quality/modSPCCommon.h"
#include "data/realTime.h"
#include "data/record/timeUsageAt.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace {

// Gathers one sample while its rows come in from newest to oldest, so id2 is set once and stamp is
// overwritten until the first value taken remains. Both extremes start at a real value: from 0, a
// sample of 5.1 and 5.3 would get the range 5.3 instead of 0.2.
struct Group {
    Spcd::Sample sample;
    QList<float> values;
    float lowest = 0;
    float highest = 0;

    explicit Group(const Spcd &latest) : lowest(latest.Value), highest(latest.Value) {
        sample.id2 = latest.Id2;
        sample.subGroup = latest.SubGroup;
    }
    void add(const Spcd &value) {
        values << value.Value;
        lowest = std::min(lowest, value.Value);
        highest = std::max(highest, value.Value);
        sample.size = int(values.size());
        sample.average = modSPCCommon::averageOf(values.constData(), int(values.size()));
        sample.range = highest - lowest;
        sample.stamp = VarnekUtiCommon::StampOf(value.Id2);
        sample.hasIssue |= !value.Id_Issue.isEmpty();
        sample.hasLink |= !value.Link.isEmpty();
    }
};

// Joins only neighbours, so the rows must come sorted; a SubGroup that turns up again after
// another one opens a second Group.
QList<Group> grouped(const QList<Spcd> &values) {
    QList<Group> groups;
    QString subGroup;
    for (const Spcd &value : values) {
        if (groups.isEmpty() || value.SubGroup != subGroup)
            groups.append(Group(value));
        subGroup = value.SubGroup;
        groups.last().add(value);
    }
    return groups;
}

// Newest first.
QList<Spcd> latestValues(const QStringList &tables, const QString &condition, int most) {
    // Stands in each part and again around the union: the newest rows overall are among the newest
    // of each table, so the parts can be cut first.
    const QString latest = u" ORDER BY Id2 DESC,SubGroup DESC,Id DESC LIMIT "_s + QString::number(most);
    QStringList parts;
    for (const QString &table : tables)
        parts << u"(SELECT * FROM "_s + sqlTable(table) + u" WHERE "_s + condition + latest + u')';
    return record::loadFrom<Spcd>(parts.join(u" UNION ALL "_s) + latest);
}

} // namespace

QList<Spcd::Sample> Spcd::LoadDataCount(const Samples &wanted, int most) {
    const int size = std::max(1, wanted.size);
    // The second extra group makes up for the one that may be dropped below as incomplete.
    const int groupsToRead = most + 2; // the range of single values tells of the one before
    const QStringList tables =
        wanted.from.isEmpty() ? QStringList(u"SPCD"_s) : realTime::tablesSince(u"SPCD"_s, wanted.from);
    QList<Group> groups;
    bool isCut = true; // older values were not read
    // Samples may have been larger once.
    for (int limit = groupsToRead * size; isCut && groups.size() < groupsToRead; limit *= 4) {
        const QList<Spcd> values =
            latestValues(tables, machineUntil(wanted.key + u'-', wanted.to, u"Id2"_s), limit);
        groups = grouped(values);
        // As many rows as asked for means that there may be older ones. With most 10 and size 5
        // the limits are 60, 240, 960 and so on, until twelve groups are there or the rows run
        // out.
        isCut = values.size() == limit;
    }
    if (isCut)
        groups.removeLast(); // it may have more values
    const QString from = wanted.from.isEmpty() ? realTime::before(wanted.to) : wanted.from;
    groups.removeIf([&](const Group &group) { return group.sample.stamp < from; });
    // Two neighbours of one value each: 5.3 after 5.1 gets the range 0.2. The oldest sample left
    // has none to compare with and keeps its own range.
    for (qsizetype i = 0; i + 1 < groups.size(); ++i) {
        if (groups[i].sample.size == 1 && groups[i + 1].sample.size == 1)
            groups[i].sample.range = std::abs(groups[i].sample.average - groups[i + 1].sample.average);
    }
    QList<Sample> samples;
    for (const Group &group : groups.first(std::min<qsizetype>(most, groups.size())))
        samples.append(group.sample);
    return samples;
}

// UNION drops repeated Id2s, so each comes once even if several values share it. A query without
// an answer gives an empty list, just as no match does.
static QStringList id2sWhere(const QString &condition) {
    const auto found = edb().query(
        u"SELECT Id2 FROM z9spcd WHERE %1 UNION SELECT Id2 FROM z9spcd_h WHERE %1"_s.arg(condition));
    return found ? found->texts(0) : QStringList();
}

QString Spcd::GetId2(const QString &id) {
    return id2sWhere(u"Id="_s + sqlText(id)).value(0);
}

QStringList Spcd::AlreadyTaken(const QStringList &id2s) {
    return id2sWhere(u"Id2 IN (%1)"_s.arg(sqlTextList(id2s)));
}

QList<Spcd> Spcd::LoadDataById2s(const QString &alerts) {
    const QString alert = alerts.section(u';', 0, 0);
    // Six parts are needed: the first is dropped and five make the Id2, as A-M-P-G-E-S becomes
    // M-P-G-E-S.
    if (alert.count(u'-') != 5)
        return {};
    return record::load<Spcd>({.table = u"SPCD"_s,
                               .where = u"Id2="_s + sqlText(alert.section(u'-', 1)),
                               .orderBy = u"Id2,SubGroup,Id"_s});
}

QList<Spcd> Spcd::LoadSample(const QString &id2, const QString &subGroup) {
    // The stamps within a sample may differ, and so may the Id2s; SubGroup ties the values
    // together, and the search goes back one day from the latest.
    constexpr int longest = -24 * 3600; // seconds
    const QString key = VarnekUtiCommon::WithoutStamp(id2), last = VarnekUtiCommon::StampOf(id2);
    return record::load<Spcd>({.table = u"SPCD"_s,
                               .where = machineUntil(key, last, u"Id2"_s) + u" AND Id2>="_s +
                                        sqlText(key + VarnekUtiCommon::StampAfter(last, longest)) +
                                        u" AND SubGroup="_s + sqlText(subGroup),
                               .orderBy = u"Id2,Id"_s});
}

QList<Spcd::Row> Spcd::GetData(const QString &beginning, const QString &from, const QString &to) {
    constexpr int partsBeforeStamp = 4;
    const QString key = beginning + u'-';
    // With all four parts given, the stamp follows the key directly and one range over Id2 is
    // enough. With fewer, other parts stand in between, so the last 14 characters are compared on
    // their own.
    const QString where =
        key.count(u'-') == partsBeforeStamp
            ? machineRange(key, from, to, u"v.Id2"_s)
            : keyBegins(key, u"v.Id2"_s) +
                  u" AND RIGHT(v.Id2,14)>=%1 AND RIGHT(v.Id2,14)<%2"_s.arg(sqlText(from), sqlText(to));
    QStringList parts;
    // The columns are read by position below: those of Spcd, then the description, then 0 or 1 for
    // history. The condition is appended after arg has run, so a percent sign in a key is not
    // taken for a placeholder.
    for (const QString &table : realTime::tablesSince(u"SPCD"_s, from))
        parts << u"SELECT v.*,i.%1,%2 FROM %3 v LEFT JOIN z9spci i ON i.Id=v.Id_Issue WHERE "_s.arg(
                     descColumn(program().person.Lang), table == u"SPCD" ? u"0"_s : u"1"_s, sqlTable(table)) +
                     where;
    const auto found = edb().query(parts.join(u" UNION ALL "_s) + u" ORDER BY Id2,SubGroup,Id"_s);
    QList<Row> rows;
    for (int row = 0; found && row < found->rowCount(); ++row) {
        Row next;
        if (!record::readJoined<Spcd>(*found, row, 0, next))
            continue;
        if (!next.Id_Issue.isEmpty())
            next.issue = next.Id_Issue + u'-' + found->text(row, int(record::columnCount<Spcd>));
        next.isOld = found->text(row, int(record::columnCount<Spcd>) + 1) == u"1";
        rows.append(next);
    }
    return rows;
}

bool Spcd::MachineActPrgMea(const QString &machine, const QString &stamp, const QString &product,
                            QString &program, QString &measure) {
    // Id2 sorts by program before the stamp: of programs 10 and 20 the 20 wins, even if 10 was
    // measured later.
    const EdbRows latest({.table = u"SPCD"_s,
                          .fields = u"Id2"_s,
                          .where = keyBegins(machine + u'-' + product + u'-', u"Id2"_s) +
                                   u" AND RIGHT(Id2,%1)<="_s.arg(VarnekUtiCommon::stampLength) +
                                   sqlText(stamp),
                          .orderBy = u"Id2 DESC"_s,
                          .limit = 1});
    if (!latest)
        return false;
    program = latest.text("Id2").section(u'-', 2, 2);
    measure = latest.text("Id2").section(u'-', 3, 3);
    return true;
}

int Spcd::GetProduction(const QString &beginning, const QString &now, const QString &machine, int every) {
    constexpr double slack = 1.2;
    const EdbRows latest({.table = u"SPCD"_s,
                          .fields = u"Id2"_s,
                          .where = machineUntil(beginning, now, u"Id2"_s),
                          .orderBy = u"Id2 DESC"_s,
                          .limit = 1});
    // Zero from the start, which is the result without a sample. If every is 32, the limit passed
    // on is 39 minutes, 38.4 rounded up.
    modMain::TypeSeconds seconds{};
    if (latest)
        modMain::SumTimeUsageSecs(machine, now,
                                  {.from = VarnekUtiCommon::StampOf(latest.text("Id2")),
                                   .limitMinutes = int(std::ceil(slack * every))},
                                  seconds);
    return int(std::lround(seconds[0] / 60));
}

// --- Tendencies

Spcd::Question Spcd::askWhy;

namespace {

// 0: none. The averages run back in time.
int tendencyOf(const QList<float> &averages, const Meas &measure) {
    // The list runs from new to old, so averages that rise with their index have fallen in time.
    // This test needs no limits and comes first; the centre line is only tried when it finds
    // nothing.
    if (const auto run = modSPCCommon::SPCRunTest(averages))
        return run == modSPCCommon::UpOrAbove ? Spca::ValuesFall : Spca::ValuesRise;
    if (measure.IgnCheck != 0 || measure.LCL >= measure.UCL) // limits that are equal were never set
        return 0;
    const auto run = modSPCCommon::SPCRunTest(averages, (measure.UCL + measure.LCL) / 2);
    return run == modSPCCommon::NoRun       ? 0
           : run == modSPCCommon::UpOrAbove ? Spca::AboveCentre
                                            : Spca::BelowCentre;
}

} // namespace

void Spcd::CheckTendency(const QString &key, const QString &stamp, Meas measure,
                         const QList<float> &averages) {
    MeasSet::LoadOnMachine(key, stamp, measure);
    const QString tendency = Spca::tendencyText(tendencyOf(averages, measure));
    if (tendency.isEmpty() || !askWhy)
        return;
    constexpr int alertLevel = 10;
    const QString name = key.section(u'-', 3) + u'-' + measure.Desc;
    const EdbRows latest({.table = u"SPCD"_s,
                          .fields = u"Id"_s,
                          .where = machineUntil(key + u'-', stamp, u"Id2"_s),
                          .orderBy = u"Id2 DESC,Id DESC"_s,
                          .limit = 1});
    // The link joins the table name and the Id of the latest value up to the stamp; without such a
    // value it stays empty.
    askWhy(key.section(u'-', 0, 0), key, VarnekLan::GetMessageText(u"SPCAlert1"_s, tendency, name),
           alertLevel, latest ? u"SPCD"_s + latest.text("Id") : QString());
}
