#include "data/quality/Spcd.h"

#include "data/realTime.h"

using namespace Qt::StringLiterals;

namespace {

struct Group {
    Spcd::Sample sample;
    double sum = 0;
    int values = 0;
    float lowest = 0;
    float highest = 0;

    explicit Group(const Spcd &latest) : lowest(latest.Value), highest(latest.Value) {
        sample.id2 = latest.Id2;
    }
    void add(const Spcd &value) {
        sum += value.Value;
        ++values;
        lowest = std::min(lowest, value.Value);
        highest = std::max(highest, value.Value);
        sample.average = float(sum / values);
        sample.range = highest - lowest;
        sample.stamp = VarnekUtiCommon::StampOf(value.Id2);
        sample.hasIssue |= !value.Id_Issue.isEmpty();
        sample.hasLink |= !value.Link.isEmpty();
    }
};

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

} // namespace

QList<Spcd::Sample> Spcd::LoadDataCount(const Samples &wanted, int most) {
    const int size = std::max(1, wanted.size);
    const QString key = wanted.key + u'-';
    const QString from = wanted.from.isEmpty() ? realTime::before(wanted.to) : wanted.from;
    const QString where = machineUntil(key, wanted.to, u"Id2"_s) + u" AND Id2>="_s + sqlText(key + from);
    QList<Group> groups;
    bool isCut = true; // older values were not read
    // Samples may have been larger once.
    for (int limit = (most + 1) * size; isCut && groups.size() <= most; limit *= 4) {
        const QList<Spcd> values = record::load<Spcd>({.table = u"SPCD"_s,
                                                       .where = where,
                                                       .orderBy = u"Id2 DESC,SubGroup DESC,Id DESC"_s,
                                                       .limit = limit});
        groups = grouped(values);
        isCut = values.size() == limit;
    }
    if (size == 1) {
        for (qsizetype i = 0; i + 1 < groups.size(); ++i)
            groups[i].sample.range = std::abs(groups[i].sample.average - groups[i + 1].sample.average);
    } else if (!groups.isEmpty() && (isCut || groups.last().values < size)) {
        groups.removeLast();
    }
    QList<Sample> samples;
    for (const Group &group : groups.first(std::min<qsizetype>(most, groups.size())))
        samples.append(group.sample);
    return samples;
}
